// What an element's place in its formula says about its size, posture and letters. Most of it comes down from the
// parent, so the writer keeps it with every open element.
#pragma once

#include <cstdint>
#include <optional>

class ldomElementBuilder;
enum class MathVariant : uint8_t;

struct MathContext {
    bool hasDisplayStyle = false;
    bool isCramped = false;                  // something stands above it: superscripts stay low
    uint8_t scriptLevel = 0;                 // kDeepScriptLevel for all that lie deeper
    std::optional<MathVariant> variant = {}; // the alphabet that the formula asks for

    static constexpr uint8_t kDeepScriptLevel = 2;
};

// For an element whose own attributes are complete. The layout finds the first three in its attributes MD, MS and MN.
void noteMathContext(ldomElementBuilder& element);

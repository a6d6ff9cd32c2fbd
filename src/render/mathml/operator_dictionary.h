// What MathML knows about each operator: the room around it, and whether it stretches, grows large or is an accent.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

enum class OperatorForm : int8_t { Infix = 1, Prefix = 2, Postfix = 3 };

enum OperatorProperty : uint16_t {
    OperatorStretchy = 0x1,
    OperatorSymmetric = 0x2,
    OperatorHorizontal = 0x4, // the way it stretches, if it does
    OperatorVertical = 0x8,
    OperatorMovableLimits = 0x10,
    OperatorAccent = 0x20,
    OperatorLarge = 0x40,
    OperatorIntegral = 0x80,
    OperatorMirrorable = 0x100,
    OperatorFence = 0x200,
    OperatorSeparator = 0x400,
};

struct OperatorDictEntry {
    static constexpr int kMaxLength = 3;

    char16_t text[kMaxLength]; // filled up with 0
    OperatorForm form;
    int8_t lspace; // in eighteenths of an em
    int8_t rspace;
    uint16_t properties;
};

extern const std::span<const OperatorDictEntry> operatorDictionary; // sorted by text

// Null when the operator is unknown or doesn't take this form.
const OperatorDictEntry* findOperator(std::u32string_view text, OperatorForm form);

// A book of mathematics sets the same few pieces again and again: an equals sign, an x with its index, a fraction. Two
// inline boxes or cells of formulas that agree in all their elements, styles and texts are twins, and what measuring
// and layout have found out about one holds for the other.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <unordered_map>
#include <vector>

#include "core/fingerprint.h"
#include "dom/tree/render_box.h"
#include "render/block/line_widths.h"
#include "style/render_method.h"
#include "style/style_record.h"

class TextLanguageConfig;

// How far what a cell draws reaches above and below its baseline, and from its middle to that of the cell.
struct MathInk {
    int ascent = 0;
    int depth = 0;
    int toMiddle = 0; // to the right
};

// What is known of the boxes met lately. Lives as long as one layout of the document, and is asked through TwinSearch.
class FormulaTwins {
public:
    // Of a cell just laid out, whose `layout` is what TwinSearch::layoutIn() has given. Nothing when it draws nothing.
    std::optional<MathInk> recallOrMeasureInk(Fingerprint layout,
                                              const std::function<std::optional<MathInk>()>& measure);

private:
    friend class TwinSearch;
    class FingerprintWalk;

    // The indexes of the style table are used again, so a style is known by a number of its own.
    struct NumberedStyle {
        StyleRef record;
        uint32_t number = 0;
    };

    struct Sighting {
        Fingerprint fingerprint;
        std::optional<ContentWidths> widths = {};
        uint32_t flagsOfWidths = 0;
        bool wasLaidOut = false;
    };

    // Layout also changes styles (the borders of a fraction) and methods (of what has no room).
    struct LaidOutElement {
        ldomRenderBox box;
        StyleRef style;
        RenderMethod method;
    };

    struct Layout {
        std::vector<LaidOutElement> elements; // in document order
        bool wasCopied = false;               // since room was last made
    };

    struct KnownInk {
        Fingerprint layout;
        std::optional<MathInk> ink;
    };

    void makeRoomFor(size_t elementCount);

    std::vector<NumberedStyle> _styles; // by style index
    uint32_t _lastStyleNumber = 0;
    std::vector<Sighting> _sightings; // a newcomer takes the place of its fingerprint
    std::vector<KnownInk> _inks;      // likewise
    std::unordered_map<uint64_t, Layout> _layouts;
    size_t _laidOutElementCount = 0;
};

// For one inline box or cell that is not laid out yet. It finds and remembers nothing when that is no part of a
// formula, is too large to be met again, or holds something whose layout depends on the rest of the book.
class TwinSearch {
public:
    TwinSearch(ldomNode* element, LineDirection direction, const TextLanguageConfig* language);

    // `flags` are the block rendering flags that the widths are measured under.
    ContentWidths recallOrMeasure(uint32_t flags, const std::function<ContentWidths()>& measure) const;

    // `room` is the width of the lines that an inline box stands in, or a cell's own.
    void copyOrLayOut(int room, const std::function<void()>& layOut) const;

    // Stands for what that gives in this room; nothing when there can be no twin.
    std::optional<Fingerprint> layoutIn(int room) const
    {
        return _twins ? std::optional(_fingerprint.with(uint64_t(room))) : std::nullopt;
    }

private:
    using Layout = FormulaTwins::Layout;

    FormulaTwins::Sighting& sighting() const;
    Layout* findLayout(int room) const;
    void copyLayout(const Layout& layout) const;
    void rememberLayout(int room, bool isModest) const;

    ldomNode* _element;
    FormulaTwins* _twins = nullptr; // null when it can have none
    Fingerprint _fingerprint;
    int _elementCount = 0;
};

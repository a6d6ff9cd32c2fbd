// The pages of a laid-out book. A page is a band of the document's one tall coordinate space, with the slices of the
// footnotes shown below it. The page splitter fills the list, the view turns and draws from it, the cache file keeps
// it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

class PackBuffer;

// A slice of a footnote's body, in document coordinates.
struct FootnoteFragment {
    int32_t start = 0;
    int32_t height = 0;

    bool operator==(const FootnoteFragment&) const = default;
};

// The bits of PageEntry::type.
constexpr uint8_t PAGE_NORMAL = 0x01;
constexpr uint8_t PAGE_COVER = 0x02;
constexpr uint8_t PAGE_MOSTLY_RTL = 0x10;
constexpr uint8_t PAGE_FOOTNOTES_MOSTLY_RTL = 0x20;

struct PageEntry {
    int32_t start = 0;
    int32_t index = 0; // its place in the list
    int16_t height = 0;
    uint8_t type = PAGE_NORMAL;
    uint16_t nonLinear = 0;                    // the number of the non-linear fragment it begins in, else 0
    std::vector<FootnoteFragment> footnotes{}; // in the order they are shown

    int end() const { return start + height; }
    bool isCover() const { return type & PAGE_COVER; }

    bool serialize(PackBuffer& buffer) const;
    [[nodiscard]] bool deserialize(PackBuffer& buffer);

    bool operator==(const PageEntry&) const = default;
};

class PageList {
public:
    int count() const { return int(_pages.size()); }
    bool isEmpty() const { return _pages.empty(); }
    const PageEntry& operator[](int index) const { return _pages[size_t(index)]; }
    auto begin() const { return _pages.begin(); }
    auto end() const { return _pages.end(); }

    // The page that holds y; with a positive direction the one after it, with a negative one the one before. A y
    // between two pages gives the later one, a y behind all pages the last one, an empty list 0.
    int pageIndexAtY(int y, int direction = 0) const;

    void add(PageEntry page); // sets its index
    void addCover(int pageHeight);
    void clear() { _pages.clear(); }

    // Whether the book has fragments outside its reading order. Once true, it stays true.
    bool hasNonLinear() const { return _hasNonLinear; }
    void markNonLinear() { _hasNonLinear = true; }

    bool serialize(PackBuffer& buffer) const;
    [[nodiscard]] bool deserialize(PackBuffer& buffer);

private:
    std::vector<PageEntry> _pages;
    bool _hasNonLinear = false;
};

// The two ways into a book: its table of contents, and its page map, the page numbers of the printed edition.
// Writers and importers fill them, the view adds pages, and the cache file keeps them. An entry that was given only a
// path finds its position when it is first asked for.
#pragma once

#include "core/arrays.h"
#include "dom/place/position.h"

class PackBuffer;
class ldomDocument;

// A place in the document, known by its position, by the path that leads there, or by both.
class BookPlace {
public:
    BookPlace(ldomDocument* document, const ldomXPointerBase& position, const String32& path)
        : _document(document), _position(position), _path(path)
    {
    }

    ldomDocument* document() const { return _document; }
    const String32& path(); // made from the position when there is none

protected:
    const ldomXPointerBase& findPosition(const char* kindInLog);

    ldomDocument* _document;
    ldomXPointerBase _position;
    String32 _path;
};

class TocEntry : public BookPlace {
public:
    explicit TocEntry(ldomDocument* document) : BookPlace(document, {}, {}) {} // the root, which has no name

    // Position or path may be empty.
    TocEntry* addChild(const String32& name, const ldomXPointerBase& position, const String32& path);
    void clearChildren();
    int childCount() const { return _children.count(); }
    TocEntry* childAt(int index) const { return _children[index]; }
    const LVOwnedPtrList<TocEntry>& children() const { return _children; }
    TocEntry* parent() const { return _parent; }
    int level() const { return _level; } // 0 for the root
    int index() const { return _index; } // among its siblings

    const String32& name() const { return _name; }
    ldomXPointerBase resolvePosition() { return findPosition("TOC"); } // unset when the path leads nowhere
    int documentY();                                                   // -1 when it isn't laid out

    // Given by the view; -1 for none. The root's percent is 0 after a new layout and -1 once the view has numbered the
    // entries.
    int page() const { return _page; }
    int percent() const { return _percent; } // of the book's height, in hundredths
    void setPage(int page) { _page = page; }
    void setPercent(int percent) { _percent = percent; }

    // With all entries below. Reading wants a buffer that doesn't grow, as does that of the page map.
    [[nodiscard]] bool serialize(PackBuffer& buffer);
    [[nodiscard]] bool deserialize(ldomDocument* document, PackBuffer& buffer);

private:
    TocEntry* appendEmptyChild();
    bool deserializeTree(PackBuffer& buffer, int depth);

    TocEntry* _parent = nullptr;
    int32_t _level = 0;
    int32_t _index = 0;
    int32_t _page = 0;
    int32_t _percent = 0;
    String32 _name;
    LVOwnedPtrList<TocEntry> _children;
};

// The start of one printed page.
class LVPageMapItem : public BookPlace {
public:
    using BookPlace::BookPlace;

    int index() const { return _index; }
    const String32& label() const { return _label; }
    int page() const { return _page; } // of the layout, given by the view
    void setPage(int page) { _page = page; }

    ldomXPointerBase resolvePosition() { return findPosition("LVPageMapItem"); }
    // Remembered once found. A mark in hidden content takes the place of the nearest visible text; -1 without any.
    int documentY(bool recompute = false);

    [[nodiscard]] bool serialize(PackBuffer& buffer);
    [[nodiscard]] bool deserialize(PackBuffer& buffer);

private:
    friend class LVPageMap;

    int32_t _index = 0;
    int32_t _page = 0;
    int32_t _documentY = -1;
    String32 _label;
};

class LVPageMap {
public:
    explicit LVPageMap(ldomDocument* document) : _document(document) {}

    LVPageMapItem* addPage(const String32& label, const ldomXPointerBase& position, const String32& path);
    int itemCount() const { return _items.count(); }
    LVPageMapItem* itemAt(int index) const { return _items[index]; }

    const String32& source() const { return _source; } // the edition that the numbers are from
    void setSource(const String32& source) { _source = source; }

    // Whether the items' pages are those of the present layout.
    bool hasValidPages() const { return _hasValidPages; }
    void markPagesValid() { _hasValidPages = true; }
    void forgetLayout();

    [[nodiscard]] bool serialize(PackBuffer& buffer);
    [[nodiscard]] bool deserialize(ldomDocument* document, PackBuffer& buffer);

private:
    ldomDocument* _document;
    bool _hasValidPages = false;
    String32 _source;
    LVOwnedPtrList<LVPageMapItem> _items;
};

// The text of the "title" child of a section or a body; empty without one.
String32 sectionTitleText(const ldomNode* section);

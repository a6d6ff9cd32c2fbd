// In the cache file, with all numbers in 32 bits:
//
//   an entry of the contents   level, index, page, percent, number of children, name, path; then its children
//   the page map               whether its pages are valid, number of items, source; then its items
//   an item                    index, page, y, label, path

#include "dom/toc.h"

#include "core/log.h"
#include "core/pack_buffer.h"
#include "core/text/string_convert.h"
#include "dom/document.h"
#include "dom/page/shown_place.h"
#include "dom/title_text.h"

namespace {

// Bounds the recursion when contents are read, so that damaged data can't exhaust the stack.
constexpr int kMaxStoredDepth = 1000;

// -1 for a position that is unset or has no rectangle.
int topOf(const ldomXPointerBase& position)
{
    Rect rect;
    return position.isSet() && position.computeRect(rect) ? rect.top : -1;
}

} // namespace

// Empty for a null section and for one without a title.
String32 sectionTitleText(const ldomNode* section)
{
    int counter = 0;
    const ldomNode* title = section ? section->findChildByIdThroughBoxes(1, ElementId::title, counter) : nullptr;
    return title ? titleText(*title) : String32();
}

// -- BookPlace --------------------------------------------------------------------------------------------------------

const String32& BookPlace::path()
{
    if (_path.isEmpty() && _position.isSet())
        _path = _position.toStoredPathString();
    return _path;
}

// The way back: an entry read from the cache has only its path, and the document is searched when
// the position is first needed. A path that isn't found is looked up again at the next call.
const ldomXPointerBase& BookPlace::findPosition(const char* kindInLog)
{
    if (!_position.isSet() && !_path.isEmpty()) {
        _position = _document->positionFromString(_path);
        if (ZRLog::isLevelOn(ZRLog::TRACE))
            ZRLog::writeTrace("%s node is %s for path %s", kindInLog, _position.isSet() ? "found" : "not found",
                              string32ToUtf8(_path).data());
    }
    return _position;
}

// -- TocEntry ---------------------------------------------------------------------------------------------------------

TocEntry* TocEntry::addChild(const String32& name, const ldomXPointerBase& position, const String32& path)
{
    TocEntry* child = appendEmptyChild();
    child->_name = name;
    child->_position = position;
    child->_path = path;
    _document->markChanged();
    return child;
}

// Links the child to its parent, level and document. The index is taken before the child is added,
// so the first one gets 0. Reading uses this directly, without marking the document as changed.
TocEntry* TocEntry::appendEmptyChild()
{
    auto* child = new TocEntry(_document);
    child->_parent = this;
    child->_level = _level + 1;
    child->_index = childCount();
    _children.add(child);
    return child;
}

void TocEntry::clearChildren()
{
    _children.clear();
    _document->markChanged();
}

// Measured anew at each call, unlike the kept value of an LVPageMapItem.
int TocEntry::documentY()
{
    return topOf(resolvePosition());
}

bool TocEntry::serialize(PackBuffer& buffer)
{
    buffer.putInt32(_level).putInt32(_index).putInt32(_page).putInt32(_percent).putInt32(childCount());
    // Calls path() rather than reading the field, since an entry made from a position may not have
    // its path yet.
    buffer.putString32(_name).putString32(path());
    for (TocEntry* child : _children) {
        if (!child->serialize(buffer))
            return false;
    }
    return !buffer.hasError();
}

bool TocEntry::deserialize(ldomDocument* document, PackBuffer& buffer)
{
    // Set before the tree is read, because new children take the document from their parent.
    _document = document;
    _children.clear();
    return deserializeTree(buffer, 0);
}

// Reads the fields in the order in which serialize() writes them. The level and index that
// appendEmptyChild() gave are overwritten by the stored ones.
bool TocEntry::deserializeTree(PackBuffer& buffer, int depth)
{
    uint32_t count = 0;
    buffer.getInt32(_level).getInt32(_index).getInt32(_page).getInt32(_percent).getUInt32(count);
    buffer.getString32(_name).getString32(_path);
    // Tested before any child is made. Depth and level may both be 1000 but not 1001. A count that
    // is too large ends at the first child for which the buffer has no data. After a failure the
    // entries read so far remain in the tree.
    if (buffer.hasError() || depth > kMaxStoredDepth || _level < 0 || _level > kMaxStoredDepth)
        return false;
    for (uint32_t i = 0; i < count; ++i) {
        if (!appendEmptyChild()->deserializeTree(buffer, depth + 1))
            return false;
    }
    return true;
}

// -- LVPageMapItem ----------------------------------------------------------------------------------------------------

int LVPageMapItem::documentY(bool recompute)
{
    // A negative value means not known. The kept one is used until `recompute` asks for a new one
    // or forgetLayout() clears it.
    if (!recompute && _documentY >= 0)
        return _documentY;
    _documentY = shownTopOf(resolvePosition());
    return _documentY;
}

bool LVPageMapItem::serialize(PackBuffer& buffer)
{
    // The y position is stored too, so an item from the cache can answer documentY() without
    // measuring.
    buffer.putInt32(_index).putInt32(_page).putInt32(_documentY).putString32(_label).putString32(path());
    return !buffer.hasError();
}

bool LVPageMapItem::deserialize(PackBuffer& buffer)
{
    buffer.getInt32(_index).getInt32(_page).getInt32(_documentY).getString32(_label).getString32(_path);
    return !buffer.hasError();
}

// -- LVPageMap --------------------------------------------------------------------------------------------------------

LVPageMapItem* LVPageMap::addPage(const String32& label, const ldomXPointerBase& position, const String32& path)
{
    auto* item = new LVPageMapItem(_document, position, path);
    // Taken before the item is added, so the first page gets index 0.
    item->_index = itemCount();
    item->_label = label;
    _items.add(item);
    _document->markChanged();
    return item;
}

// For when the layout no longer holds: the pages are marked as not valid, and each item measures
// its y again when asked. Labels, paths and positions don't depend on the layout and stay.
void LVPageMap::forgetLayout()
{
    _hasValidPages = false;
    for (LVPageMapItem* item : _items)
        item->_documentY = -1;
}

bool LVPageMap::serialize(PackBuffer& buffer)
{
    buffer.putUInt32(_hasValidPages).putInt32(itemCount()).putString32(_source);
    for (LVPageMapItem* item : _items) {
        if (!item->serialize(buffer))
            return false;
    }
    return !buffer.hasError();
}

bool LVPageMap::deserialize(ldomDocument* document, PackBuffer& buffer)
{
    _document = document;
    _items.clear();
    uint32_t hasValidPages = 0;
    uint32_t count = 0;
    buffer.getUInt32(hasValidPages).getUInt32(count).getString32(_source);
    _hasValidPages = hasValidPages != 0;
    for (uint32_t i = 0; i < count; ++i) {
        // Held by the unique_ptr until it has been read, so a failed item is freed on return.
        // After that the list takes it over.
        auto item = std::make_unique<LVPageMapItem>(_document, ldomXPointerBase(), String32());
        if (!item->deserialize(buffer))
            return false;
        _items.add(item.release());
    }
    return !buffer.hasError();
}

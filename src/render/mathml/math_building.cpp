/*
 * Reshapes a formula's tree while the writer is still building it, by writing extra elements
 * through that same writer. Events enter at mathmlFixupOnWriterEvent(), which wraps the innermost
 * open element in a short-lived TreeFixup and picks a handler. What a handler writes raises events
 * in turn, so the handlers have to recognise their own output. Between events, only the caller's
 * skip flag is kept.
 */
#include "render/mathml/math_building.h"

#include <algorithm>
#include <string>

#include "dom/build/document_writer.h"
#include "dom/tree/node.h"
#include "render/mathml/math_context.h"
#include "render/mathml/math_element.h"
#include "render/mathml/math_names.h"
#include "render/mathml/math_operators.h"

namespace {

// Answers one event of the writer. What it writes comes back to it as further events.
class TreeFixup {
public:
    TreeFixup(ldomDocumentWriter& writer, uint8_t& skipNext, const ldomElementBuilder& current)
        : _writer(writer), _skipNext(skipNext), _current(current.builtNode()), _currentId(current.nameId()),
          _parentId(current.parentBuilder()->nameId()) // a formula is never the root
    {
    }

    // All return whether they wrote something.
    bool afterStartTag();
    bool beforeChild(uint16_t childId);
    bool beforeEndTag(uint16_t tagId);
    bool afterEndTag();

private:
    bool isInFencedRow() const { return _currentId == ElementId::mrow && _parentId == ElementId::mfenced; }
    bool writeSeparator();
    void writeOperator(const String32& text);
    void writeGlyphImage();

    void open(const Char32* name)
    {
        _writer.OnTagOpen(U"", name);
        _writer.OnTagBody();
    }
    void close(const Char32* name) { _writer.OnTagClose(U"", name, false); }

    ldomDocumentWriter& _writer;
    uint8_t& _skipNext;
    ldomNode* _current;
    uint16_t _currentId;
    uint16_t _parentId;
};

bool TreeFixup::afterStartTag()
{
    // An msqrt gets one box for all its children, left open until its end tag. An mfenced gets its
    // opening fence and then an mrow, also left open, so that the arguments that follow land
    // inside it.
    switch (_currentId) {
    case ElementId::msqrt:
        open(U"mathBox");
        return true;
    case ElementId::mfenced:
        writeOperator(mathAttributeOr(_current, AttributeId::open, U"("));
        open(U"mrow");
        return true;
    case ElementId::mglyph:
        writeGlyphImage();
        return true;
    default:
        return false;
    }
}

bool TreeFixup::beforeChild(uint16_t childId)
{
    if (isInFencedRow())
        return writeSeparator();

    // A mathBox passes because opening one below raises this same event again and would otherwise
    // nest boxes without end. The mprescripts divider stays a direct child of its script element.
    const bool isDivider = childId == ElementId::mprescripts && isMathScriptId(_currentId);
    if (!boxesEachChild(_currentId) || childId == ElementId::mathBox || isDivider)
        return false;
    open(U"mathBox");
    return true;
}

bool TreeFixup::beforeEndTag(uint16_t tagId)
{
    // The end tag arrives while the box from afterStartTag() is still innermost, so that box has
    // to be closed before the empty one can become its sibling.
    if (tagId == ElementId::msqrt && _currentId == ElementId::mathBox && _parentId == ElementId::msqrt) {
        close(U"mathBox");
        open(U"mathBox"); // the cell of the radical sign
        close(U"mathBox");
        return true;
    }
    if (tagId == ElementId::mfenced && isInFencedRow()) {
        const String32 fence = mathAttributeOr(_current->parentNode(), AttributeId::close, U")");
        close(U"mrow");
        writeOperator(fence);
        return true;
    }
    return false;
}

bool TreeFixup::afterEndTag()
{
    // The child just closed leaves its box innermost, and closing it here lets the next child open
    // a fresh one. The box of an msqrt fails this test and goes on collecting children.
    if (_currentId != ElementId::mathBox || !boxesEachChild(_parentId))
        return false;
    close(U"mathBox");
    return true;
}

// Arguments and separators alternate in the row; the last separator serves for all further arguments.
bool TreeFixup::writeSeparator()
{
    std::u32string separators(mathAttributeOr(_current->parentNode(), AttributeId::separators, U",").view());
    std::erase(separators, U' ');
    const int children = _current->childCount();
    if (children == 0 || separators.empty())
        return false;

    // With separators ";," the second argument finds 1 child and takes index 0, the third finds 3
    // and takes index 1, the fourth finds 5, where 2 is cut back to 1.
    const size_t position = std::min(size_t(children - 1) / 2, separators.size() - 1);
    _skipNext = 1; // or the separator would get one before it
    writeOperator(String32(&separators[position], 1));
    _skipNext = 0;
    return true;
}

void TreeFixup::writeOperator(const String32& text)
{
    open(U"mo");
    _writer.OnTextData(text.data(), text.length(), 0);
    close(U"mo");
}

void TreeFixup::writeGlyphImage()
{
    const String32 source = _current->attributeValue(AttributeId::src);
    _writer.OnTagOpen(U"", U"img");
    _writer.OnTagAttribute(U"", U"src", source.data());
    _writer.OnTagBody();
    close(U"img");
}

void completeAttributes(ldomElementBuilder& element)
{
    noteMathContext(element);
    ldomNode* node = element.builtNode();
    if (element.nameId() == ElementId::mtd && node->hasAttribute(AttributeId::columnspan))
        setMathAttribute(node, AttributeId::colspan, node->attributeValue(AttributeId::columnspan).data());
}

} // namespace

bool mathmlFixupOnWriterEvent(uint8_t* skipNext, ldomDocumentWriter* writer, MathWriterEvent event, uint16_t tagId)
{
    ldomElementBuilder* current = writer->currentElement();
    // A body start leaves the flag alone, while another event uses it up. So the flag silences
    // just the opening of the separator's own mo.
    if (!current || (event != MATHML_BODY_START && std::exchange(*skipNext, 0)))
        return false;

    TreeFixup fixup(*writer, *skipNext, *current);
    switch (event) {
    case MATHML_BODY_START:
        completeAttributes(*current);
        return false;
    case MATHML_BODY_END:
        return fixup.afterStartTag();
    case MATHML_CHILD_OPEN:
        return fixup.beforeChild(tagId);
    case MATHML_TAG_CLOSE:
        return fixup.beforeEndTag(tagId);
    case MATHML_AFTER_CLOSE:
        return fixup.afterEndTag();
    }
    return false;
}

void mathmlMarkElementOnce(ldomNode* math)
{
    if (math->hasAttribute(AttributeId::MT))
        return;
    // Marked before the work starts, so that a further call finds the attribute and returns at
    // once.
    setMathAttribute(math, AttributeId::MT, U"ok");
    mathmlSetupOperators(math, false);
}

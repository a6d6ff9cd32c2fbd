// Places in a document: a node and an offset in it. Reading positions, bookmarks, links and search hits are positions.
// Both kinds are small values that own nothing, and are good for as long as their node is. What must outlive the
// document is kept as text: toPathString() and ldomDocument::positionFromString() lead back to the same character.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

#include "core/basic_types.h"
#include "core/text/string_classes.h"

class ldomDocument;
class ldomNode;

class ldomXPointerBase {
public:
    static constexpr int kWholeNode = -1; // as an offset: the node itself

    ldomXPointerBase() = default; // unset
    // The offset counts characters in a text node and children in an element. A null node gives an unset position.
    ldomXPointerBase(ldomNode* node, int offset) : _node(node), _offset(offset) {}

    bool isSet() const { return _node != nullptr; }
    ldomNode* node() const { return _node; }
    ldomDocument* document() const; // null when unset
    int offset() const { return _offset; }
    void setOffset(int offset) { _offset = offset; }
    bool operator==(const ldomXPointerBase&) const = default;

    // -- what stands here ---------------------------------------------------------------------------------------------

    bool atTextNode() const;
    bool atElement() const;
    bool atFinalNode() const;
    ldomNode* enclosingFinalNode() const; // the node or its nearest ancestor that is laid out as lines
    String32 nodeText(Char32 delimiter = 0) const;

    // The target of the nearest "a" element around the position, percent-decoded unless it names an id.
    String32 getLinkHref() const;
    String32 getLinkHrefAndElement(ldomXPointerBase& link) const;

    // -- text forms; empty when unset ---------------------------------------------------------------------------------

    // "/body/section[2]/p/text().5". Internal boxes don't count, so the text holds under every stylesheet.
    String32 toPathString() const;
    String32 toPathStringLegacy() const; // of older DOM versions: boxes are steps like any other
    String32 toStoredPathString() const; // the one of these two that the document's positionFromString() reads
    String32 toIndexPathString() const;  // "/1/3/2.5"
    ldomXPointerBase resolveRelativePath(const String32& path) const; // read from this node downwards

    // -- on the laid-out page, in document coordinates ----------------------------------------------------------------

    // A caret; `extended`: the character's own rectangle, which `adjusted` fits to the glyph's side bearings.
    bool computeRect(Rect& rect, bool extended = false, bool adjusted = false) const;
    Point screenPoint(bool extended = false) const; // that rectangle's top left; (-1, -1) without one

protected:
    ldomNode* _node = nullptr;
    int _offset = 0;
};

// A position that knows its way from the root, so that it can walk and be ordered.
// A step gives true when it arrived, with offset 0 where it says nothing else. One that fails may leave the position
// moved: step a copy when the old place matters.
class ldomXPointerEx : public ldomXPointerBase {
public:
    ldomXPointerEx() = default;
    ldomXPointerEx(ldomNode* node, int offset) : ldomXPointerBase(node, offset) { rebuildIndexPath(); }
    ldomXPointerEx(const ldomXPointerBase& position) : ldomXPointerBase(position) { rebuildIndexPath(); }

    void rebuildIndexPath();             // after the tree has changed
    int level() const { return _level; } // 1 on the root, 0 when unset
    int indexAtLevel(int depth) const    // depth 0 is the root
    {
        return depth < kUsualLevels ? _path[size_t(depth)] : _deepPath[size_t(depth - kUsualLevels)];
    }
    int indexInParent() const { return _level > 0 ? indexAtLevel(_level - 1) : 0; }
    int ancestorLevel(uint16_t nameId) const; // level of the nearest element of that name from here up; 0 for none

    // -1, 0 or 1 in document order. A position on an element lies before everything inside it, whatever its offset;
    // seen from inside, that offset counts, so that it can end a range.
    int comparePosition(const ldomXPointerEx& other) const;

    // -- through the tree ---------------------------------------------------------------------------------------------

    bool stepToChild(int index);
    bool stepToFirstChild() { return stepToChild(0); }
    bool stepToLastChild();
    bool stepToFirstElementChild();
    bool stepToLastElementChild();
    bool stepToSibling(int index);
    bool stepToNextSibling() { return stepToSibling(indexInParent() + 1); }
    bool stepToPrevSibling() { return stepToSibling(indexInParent() - 1); }
    bool stepToNextElementSibling();
    bool stepToPrevElementSibling();
    bool stepToParent(); // from the root to an unset position, and false
    bool stepToParentIfAny() { return _level > 1 && stepToParent(); }
    bool ensureElement(); // from a text node to its parent
    bool stepToLastDescendant(bool toTextEnd);
    bool stepToLastTextDescendant(bool toTextEnd);

    // -- in document order --------------------------------------------------------------------------------------------

    bool stepPastSubtree(); // to the next node that is not inside this one
    bool stepToNextElement();
    bool stepToPrevElement();
    bool stepToNextElementSkippingChildren();
    void forEachElement(const std::function<void(const ldomXPointerEx&)>& visit) const; // this one and all below it

    bool stepToNextText(bool thisBlockOnly = false);
    bool stepToPrevText(bool thisBlockOnly = false);
    bool stepToNextVisibleText(bool thisBlockOnly = false); // with thisBlockOnly a failed step stays where it was
    bool stepToPrevVisibleText(bool thisBlockOnly = false);

    // -- blocks -------------------------------------------------------------------------------------------------------

    bool isVisible() const;
    // The nearest block, table, row group or row that is no box in a text: what "this block" means.
    ldomNode* finalBlockNode() const;
    bool isFirstTextInBlock() const;
    bool isLastTextInBlock() const;
    bool atFinalBlock() const; // on a visible final block that lies in no other
    bool climbToFinalBlock();  // to the outermost one
    bool stepToNextFinalBlock();
    bool stepToPrevFinalBlock();

    // -- characters and words of the visible text ---------------------------------------------------------------------
    // Punctuation parts words, only spaces part spaced words; every CJK character begins a new one of either.

    // Nothing in the reader calls these five.
    bool stepToPrevChar(bool thisBlockOnly = false);
    bool stepToNextChar(bool thisBlockOnly = false);
    bool atWordChar() const;
    bool atWordStart() const;
    bool atWordEnd() const;

    bool stepToPrevWordStart(bool thisBlockOnly = false);
    bool stepToPrevWordEnd(bool thisBlockOnly = false);
    bool stepToNextWordStart(bool thisBlockOnly = false);
    bool stepToNextWordEnd(bool thisBlockOnly = false);
    bool stepToWordEnd(); // of the word here or the next one, within this text node

    bool stepToPrevSpacedWordStart(bool thisBlockOnly = false);
    bool stepToPrevSpacedWordEnd(bool thisBlockOnly = false);
    bool stepToNextSpacedWordStart(bool thisBlockOnly = false);
    bool stepToNextSpacedWordEnd(bool thisBlockOnly = false);
    bool stepToSpacedWordEnd();

    // -- sentences ----------------------------------------------------------------------------------------------------

    bool atSentenceStart() const;
    bool atSentenceEnd() const;
    bool seekSentenceStart(); // of the sentence that holds the position
    bool seekSentenceEnd();
    bool stepToPrevSentenceStart();
    bool stepToPrevSentenceEnd();
    bool stepToNextSentenceStart();
    bool stepToNextSentenceEnd();

private:
    enum Direction : int { kBackward = -1, kForward = 1 };

    static constexpr int kUsualLevels = 24;

    void setIndexAtLevel(int depth, int index);
    bool stepToElementSibling(Direction direction);
    bool stepToOuterSibling(Direction direction);
    bool stepToText(Direction direction);
    bool stepToVisibleText(Direction direction, bool thisBlockOnly);

    int _level = 0;
    std::array<int32_t, kUsualLevels> _path{}; // the index of each ancestor in its parent, root first
    std::vector<int32_t> _deepPath;            // its further levels: unclosed tags can nest a whole book
};

// One step of a path, always with its rank among the direct siblings: "p[3]", "text()[1]". Empty for the root.
String32 nodePathStep(const ldomNode* node);

// The character tests of the sentence steps. Each gives 0 where there is no such character.
Char32 charAtOrZero(const String32& text, int index);
Char32 prevNonSpaceChar(const String32& text, int position, int skipCount); // before the position
Char32 nextNonSpaceChar(const String32& text, int position, int skipCount); // after the character at the position
bool isSentenceEndChar(Char32 c);
bool isClosingQuoteChar(Char32 c);

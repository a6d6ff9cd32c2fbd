// StyleSelector: one selector of a CSS rule, with the rule's declarations. Made by StyleRuleSet, tried by the cascade.
// It sees the tree as the book wrote it: the wrappers of layout and pseudo-elements count only where it names them.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "core/ref.h"
#include "style/css/style_declaration.h"

class ldomDocument;
class ldomNode;
class RememberedSearches;

enum class PseudoClass : uint8_t {
    root,
    dir,
    firstChild,
    firstOfType,
    nthChild,
    nthOfType,
    // These ask about what follows the element's start tag.
    lastChild,
    lastOfType,
    nthLastChild,
    nthLastOfType,
    onlyChild,
    onlyOfType,
    empty,
    unsupported, // no element has it
};

enum class PseudoElement : uint8_t { none, before, after };

// The positions step * n + offset, for n from 0 on. The default matches none, since positions begin at 1.
struct NthFormula {
    int32_t step = 0;
    int32_t offset = 0;
};

bool matchNthFormula(NthFormula formula, int position);

// A condition on an element, or a combinator that leads to the element that the next conditions are about.
struct StyleSelectorRule {
    enum class Type : uint8_t {
        parent,              // A > B
        ancestor,            // A B
        predecessor,         // A + B
        sibling,             // A ~ B
        attributePresent,    // [a]
        attributeEquals,     // [a=v]
        attributeHasWord,    // [a~=v]
        attributeDashPrefix, // [a|=v]
        attributePrefix,     // [a^=v]
        attributeSuffix,     // [a$=v]
        attributeContains,   // [a*=v]
        id,
        className,
        pseudoClass,
    };

    Type type = Type::parent;
    PseudoClass pseudoClass = PseudoClass::root;
    bool ignoreCase = false; // `value` is in lower case
    uint16_t elementId = 0;  // of the A of a combinator; 0 for any
    uint16_t attributeId = 0;
    NthFormula formula = {};
    String8 value = {};

    bool isCombinator() const { return type <= Type::sibling; }
    bool check(const ldomNode& element) const; // of a condition
};

// A set of attribute names, of which several share a bit.
using AttributeBits = uint64_t;

constexpr AttributeBits attributeBitOf(uint16_t attributeId)
{
    return AttributeBits(1) << attributeId % 61;
}

// What a selector asks of an element and its nearest relatives, as far as names tell; 0 where it asks nothing.
struct SelectorNeeds {
    AttributeBits attributes = 0;
    AttributeBits attributesOfParent = 0;
    AttributeBits attributesOfGrandparent = 0;
    uint16_t parent = 0;
    uint16_t predecessor = 0;
    std::array<uint16_t, 3> ancestors{}; // slots of the AncestorFilter, the most telling first
};

// The names around one element, each looked up once for all the selectors that are tried on it. Most of them fail here.
class ElementSurroundings {
public:
    explicit ElementSurroundings(const ldomNode& element);

    const ldomNode& element() const { return _element; }
    uint16_t name() const { return _name; }
    bool hasId() const { return _hasId; }
    uint32_t classValueId() const { return _classValueId; }
    uint32_t typeValueId() const { return _typeValueId; }
    uint16_t parentName() { return parent().name; }

    // False only when the selector can't match an element whose parent has the name it asks for. Ancestors are left to
    // the AncestorFilter.
    bool mayMeet(const SelectorNeeds& needs)
    {
        return !(needs.attributes & ~_attributes) && mayMeetFurtherNeeds(needs);
    }

private:
    struct Relative {
        const ldomNode* node = nullptr;
        uint16_t name = 0;
        std::optional<AttributeBits> attributes{}; // once they were asked for
    };

    static Relative parentOf(const ldomNode* element);
    static AttributeBits attributesOf(Relative& relative);
    Relative& parent() { return _parent ? *_parent : _parent.emplace(parentOf(&_element)); }
    Relative& grandparent() { return _grandparent ? *_grandparent : _grandparent.emplace(parentOf(parent().node)); }
    bool mayMeetFurtherNeeds(const SelectorNeeds& needs);
    uint16_t predecessorName();

    const ldomNode& _element;
    const uint16_t _name;
    bool _hasId = false;
    uint32_t _classValueId;
    uint32_t _typeValueId;
    AttributeBits _attributes = 0;
    std::optional<Relative> _parent;
    std::optional<Relative> _grandparent;
    std::optional<uint16_t> _predecessorName;
};

class StyleSelector {
public:
    static constexpr size_t kMaxRules = 255; // matching descends once for each combinator

    // Stops at the "," or "{" behind the selector, or right behind a pseudo-element. The names it meets become known to
    // the document.
    bool parse(const Char8*& cursor, ldomDocument& document);
    void setDeclaration(LVRef<StyleDeclaration> declaration) { _declaration = std::move(declaration); }

    // With a pseudo-element it matches both the element it names and that one's pseudoElem children.
    bool check(const ldomNode& element, RememberedSearches& searches) const;
    void apply(const ldomNode& element, StyleRecord& style) const; // of an element that it matches

    uint16_t elementId() const { return _elementId; } // of the rightmost compound; 0 for any
    const std::vector<StyleSelectorRule>& rules() const { return _rules; }
    const SelectorNeeds& needs() const { return _needs; }
    uint32_t specificity() const { return _specificity; }
    uint32_t serial() const { return _serial; } // tells it from the other selectors of the process
    bool looksAhead() const;                    // it can't be decided while the document is still being built
    bool asksOnlyForClassAndType() const;       // besides the name: elements that share all get the same answer
    bool matchesNothing() const;                // it asks for what is unsupported
    uint32_t hash() const;

private:
    // How far the failure of a part reaches: trying it at further ancestors or siblings is often in vain.
    enum class Match { found, notHere, notAmongSiblings, notAmongAncestors };

    bool parseElementName(const Char8*& cursor, ldomDocument& document);
    bool parseConditions(const Char8*& cursor, ldomDocument& document);
    bool parsePseudoElement(const Char8*& cursor);
    bool parseCompounds(const Char8*& cursor, ldomDocument& document);
    uint32_t searchNumber(size_t ruleIndex) const { return _serial * uint32_t(kMaxRules + 1) + uint32_t(ruleIndex); }
    void collectNeeds();
    void collectNeededAncestors();

    Match matchFrom(size_t ruleIndex, const ldomNode* element, RememberedSearches& searches) const;
    Match matchAncestors(size_t ruleIndex, const ldomNode& element, RememberedSearches& searches) const;
    Match matchSiblings(size_t ruleIndex, const ldomNode& element, RememberedSearches& searches) const;
    void applyPseudoElementStyle(const ldomNode& element, StyleRecord& style) const;

    std::vector<StyleSelectorRule> _rules; // from right to left
    LVRef<StyleDeclaration> _declaration;  // shared by the selectors of a rule
    SelectorNeeds _needs;
    uint32_t _specificity = 0;
    uint32_t _serial = 0;
    uint16_t _elementId = 0;
    PseudoElement _pseudoElement = PseudoElement::none;
};

// What selectors see of an attribute: UTF-8, good until the document gets another value. Empty when it is absent.
std::string_view comparedValueOf(const ldomNode& element, uint16_t attributeId);

// The id that selectors see. In a book merged from several files, the file's prefix and a space stand before it.
std::string_view idWithoutPrefix(std::string_view id);

#include "render/mathml/formula_twins.h"

#include <algorithm>

#include "dom/document.h"
#include "render/mathml/math_names.h"
#include "style/block_rendering_flags.h"
#include "style/style_tables.h"

namespace {

constexpr int kMaxElementsOfTwin = 64;
constexpr int kElementsOfSmallTwin = 16;
constexpr size_t kSightingCount = 16384;
constexpr size_t kKnownInkCount = 4096;
constexpr size_t kMaxLaidOutElements = 24576; // two megabytes

// Ids differ from formula to formula. Classes, styles and unknown attributes act through the computed style alone.
bool mattersToLayout(uint16_t attributeId)
{
    return attributeId != AttributeId::id && attributeId != AttributeId::classAttribute &&
           attributeId != AttributeId::style && attributeId < kFirstUnknownNameId;
}

// Floats and list items name other nodes in their render boxes.
bool staysWithinItself(const StyleRecord& style)
{
    return !style.isFloating() && style.display != Display::ListItem && style.display != Display::ListItemFinal;
}

bool hasPercentageOfRoom(const ldomNode* element)
{
    const StyleRecord& style = *element->style();
    return std::ranges::any_of(style.margin, &StyleLength::isPercent) ||
           std::ranges::any_of(style.padding, &StyleLength::isPercent) || style.width.isPercent() ||
           style.minWidth.isPercent() || style.maxWidth.isPercent();
}

// Whether its room matters only when it is too small. Lengths further inside refer to the box itself.
bool takesWhatItNeeds(const ldomNode* box)
{
    return box->nameId() == ElementId::inlineBox && box->document()->hasBlockRenderingFlag(BRF_BEYOND_PASS_EDGES) &&
           !box->hasAttribute(AttributeId::T) && !hasPercentageOfRoom(box) && !hasPercentageOfRoom(box->childAt(0));
}

// Operators stretch only in a row, and for those in a wrapper it is the element around it that decides.
bool isCellOfRow(const ldomNode* element)
{
    const ldomNode* owner = element->nameId() != ElementId::inlineBox ? element->parentThroughBoxes() : nullptr;
    return owner && setsChildrenInRow(owner->nameId());
}

} // namespace

// Inline boxes nest deeply. Each is walked once: until it is laid out, the result waits in its render box, the
// fingerprint in the two overflows and the element count in the height.
class FormulaTwins::FingerprintWalk {
public:
    struct Result {
        Fingerprint fingerprint;
        int elementCount = 0;

        bool canHaveTwin() const { return elementCount <= kMaxElementsOfTwin; }
        void ruleOut() { elementCount = kMaxElementsOfTwin + 1; }
    };

    FingerprintWalk(FormulaTwins& twins, ldomDocument& document) : _twins(twins), _document(document) {}

    void add(Result& result, ldomNode& node);

private:
    Result ofInlineBox(ldomNode& inlineBox);
    void addElement(Result& result, const ldomNode& element, uint16_t nameId);
    void addStyle(Result& result, const ldomNode& element);

    FormulaTwins& _twins;
    ldomDocument& _document;
};

FormulaTwins::FingerprintWalk::Result FormulaTwins::FingerprintWalk::ofInlineBox(ldomNode& inlineBox)
{
    ldomRenderBox notes;
    inlineBox.readRenderBox(notes);
    Result result;
    if (notes.flags & kBoxLaidOut) {
        result.ruleOut();
    } else if (notes.height != 0) {
        result = {{uint64_t(notes.overflowTop) << 32 | uint32_t(notes.overflowBottom)}, notes.height};
    } else {
        addElement(result, inlineBox, ElementId::inlineBox);
        notes.overflowTop = int32_t(result.fingerprint.bits >> 32);
        notes.overflowBottom = int32_t(result.fingerprint.bits);
        notes.height = result.elementCount;
        inlineBox.writeRenderBox(notes);
    }
    return result;
}

void FormulaTwins::FingerprintWalk::addElement(Result& result, const ldomNode& element, uint16_t nameId)
{
    if (!isMathElementId(nameId) && !isBoxElementId(nameId))
        return result.ruleOut();
    ++result.elementCount;
    addStyle(result, element);
    for (const ldomAttributeEntry& attribute : element.attributeEntries()) {
        if (mattersToLayout(attribute.nameId))
            result.fingerprint.add(attribute.nameId, attribute.valueId);
    }

    const int childCount = element.childCount();
    result.fingerprint.add(uint32_t(childCount), uint32_t(element.renderMethod()) << 16 | nameId);
    for (int i = 0; i < childCount && result.canHaveTwin(); ++i)
        add(result, *element.childAt(i));
}

void FormulaTwins::FingerprintWalk::add(Result& result, ldomNode& node)
{
    if (node.isText()) {
        const std::string_view text = node.textView();
        result.fingerprint.add(~uint64_t(text.size()));
        for (const char byte : text)
            result.fingerprint.add(uint8_t(byte));
    } else if (const uint16_t nameId = node.nameId(); nameId != ElementId::inlineBox) {
        addElement(result, node, nameId);
    } else {
        const Result inner = ofInlineBox(node);
        result.fingerprint.add(inner.fingerprint.bits);
        result.elementCount += inner.elementCount;
    }
}

void FormulaTwins::FingerprintWalk::addStyle(Result& result, const ldomNode& element)
{
    const NodeStyleSlot slot = _document.nodeStyleSlot(element.nodeIndex());
    const StyleRef& style = _document.styleTable().valueAt(slot.styleIndex);
    if (!style || !staysWithinItself(*style))
        return result.ruleOut();

    if (slot.styleIndex >= _twins._styles.size())
        _twins._styles.resize(slot.styleIndex + 1u);
    NumberedStyle& known = _twins._styles[slot.styleIndex];
    if (known.record != style)
        known = {style, ++_twins._lastStyleNumber};
    result.fingerprint.add(known.number, slot.fontIndex);
}

// What was of use since the last time stays, as long as that leaves half of the room.
void FormulaTwins::makeRoomFor(size_t elementCount)
{
    if (_laidOutElementCount + elementCount > kMaxLaidOutElements) {
        _laidOutElementCount = 0;
        for (auto entry = _layouts.begin(); entry != _layouts.end();) {
            Layout& layout = entry->second;
            const bool stays = std::exchange(layout.wasCopied, false) && _laidOutElementCount < kMaxLaidOutElements / 2;
            _laidOutElementCount += stays ? layout.elements.size() : 0;
            entry = stays ? std::next(entry) : _layouts.erase(entry);
        }
    }
    _laidOutElementCount += elementCount;
}

std::optional<MathInk> FormulaTwins::recallOrMeasureInk(Fingerprint layout,
                                                        const std::function<std::optional<MathInk>()>& measure)
{
    _inks.resize(kKnownInkCount);
    KnownInk& known = _inks[layout.bits % kKnownInkCount];
    if (known.layout != layout)
        known = {layout, measure()};
    return known.ink;
}

// -- TwinSearch -------------------------------------------------------------------------------------------------------

TwinSearch::TwinSearch(ldomNode* element, LineDirection direction, const TextLanguageConfig* language)
    : _element(element)
{
    ldomDocument& document = *element->document();
    FormulaTwins* twins = document.formulaTwins();
    if (!twins)
        return;
    FormulaTwins::FingerprintWalk::Result found;
    FormulaTwins::FingerprintWalk(*twins, document).add(found, *element);
    if (!found.canHaveTwin() || element->parentNode()->style()->display == Display::Ruby)
        return;
    _twins = twins;
    _elementCount = found.elementCount;
    _twins->_sightings.resize(kSightingCount);
    _fingerprint = found.fingerprint;
    _fingerprint.add(uint32_t(direction), isCellOfRow(element));
    _fingerprint.add(reinterpret_cast<uintptr_t>(language));
}

FormulaTwins::Sighting& TwinSearch::sighting() const
{
    FormulaTwins::Sighting& sighting = _twins->_sightings[_fingerprint.bits % kSightingCount];
    if (sighting.fingerprint != _fingerprint)
        sighting = {_fingerprint};
    return sighting;
}

ContentWidths TwinSearch::recallOrMeasure(uint32_t flags, const std::function<ContentWidths()>& measure) const
{
    if (!_twins)
        return measure();
    if (const FormulaTwins::Sighting& known = sighting(); known.widths && known.flagsOfWidths == flags)
        return *known.widths;

    const ContentWidths widths = measure();
    FormulaTwins::Sighting& own = sighting(); // a box inside this one may have taken its place meanwhile
    own.widths = widths;
    own.flagsOfWidths = flags;
    return widths;
}

// A layout that holds wherever it fits is filed under the fingerprint alone, any other under fingerprint and room.
TwinSearch::Layout* TwinSearch::findLayout(int room) const
{
    auto& layouts = _twins->_layouts;
    auto found = layouts.find(_fingerprint.bits);
    if (found == layouts.end() || found->second.elements.front().box.width > room)
        found = layouts.find(_fingerprint.with(uint64_t(room)).bits);
    return found != layouts.end() ? &found->second : nullptr;
}

void TwinSearch::copyOrLayOut(int room, const std::function<void()>& layOut) const
{
    if (!_twins)
        return layOut();
    if (Layout* layout = findLayout(room)) {
        layout->wasCopied = true;
        return copyLayout(*layout);
    }

    // A large one that is met for the first time is seldom met again.
    const bool isWorthKeeping = std::exchange(sighting().wasLaidOut, true) || _elementCount <= kElementsOfSmallTwin;
    const bool isModest = isWorthKeeping && takesWhatItNeeds(_element); // layout turns its percentages into pixels
    layOut();
    if (isWorthKeeping)
        rememberLayout(room, isModest);
}

// The boxes keep the twin's language node, which names the same language.
void TwinSearch::copyLayout(const Layout& layout) const
{
    auto model = layout.elements.begin();
    _element->visitElements([&](ldomNode* element) {
        if (model == layout.elements.end()) // two different boxes had one fingerprint
            return;
        element->writeRenderBox(model->box);
        element->assignRenderMethod(model->method);
        if (element->style() != model->style.get())
            element->assignStyle(model->style);
        ++model;
    });
}

void TwinSearch::rememberLayout(int room, bool isModest) const
{
    std::vector<FormulaTwins::LaidOutElement> elements;
    elements.reserve(size_t(_elementCount));
    _element->visitElements([&elements](const ldomNode* element) {
        elements.push_back({{}, element->computedStyle(), element->renderMethod()});
        element->readRenderBox(elements.back().box);
    });

    // The lines of a block without any width are as wide as the room.
    const auto tookAllRoom = [](const auto& element) { return element.box.innerWidth > element.box.width; };
    const bool fitsOtherRoom =
        isModest && elements.front().box.width < room && std::ranges::none_of(elements, tookAllRoom);

    _twins->makeRoomFor(elements.size());
    _twins->_layouts[fitsOtherRoom ? _fingerprint.bits : _fingerprint.with(uint64_t(room)).bits] = {
        std::move(elements)};
}

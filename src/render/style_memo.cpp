/*
 * Finds the slot where the style for one set of inputs is kept. The inputs are gathered into a
 * flat list of numbers and hashed together with the parent style, and the slot is compared in full
 * before its style is handed out, so a hash collision costs a recomputation, not a wrong style.
 */
#include "render/style_memo.h"

#include "dom/document.h"
#include "render/style_metrics.h"

ComputedStyle& StyleMemo::placeFor(const ldomNode& element, const std::vector<MatchedRule>& rules,
                                   const std::vector<uint32_t>& treeInputs, const StyleRef& parentStyle,
                                   const LVFont& parentFont)
{
    const ldomDocument& document = *element.document();
    _inputs = {element.nameId(),
               element.attributeValueId(NamespaceId::any, AttributeId::style),
               uint32_t(parentFont.fontSize()),
               document.requestedDomVersion(),
               document.docFlags(),
               document.blockRenderingFlags(),
               uint32_t(document.interlineScale()),
               uint32_t(renderDpi),
               uint32_t(rules.size())};
    for (const MatchedRule& rule : rules)
        _inputs.push_back(rule.serial);
    // The number of rules stands before their serials, so a serial can't pass for a tree input.
    _inputs.insert(_inputs.end(), treeInputs.begin(), treeInputs.end());

    uint32_t hash = parentStyle->computeHash();
    for (const uint32_t input : _inputs)
        hash = hash * 31 + input;
    // Shifting by 23 leaves 9 bits, an index from 0 to 511. The typeface isn't hashed: inputs that
    // differ only in it replace each other.
    Slot& slot = _slots[hash * 0x9E3779B1u >> (32 - kSlotBits)];

    const String8 parentTypeface = parentFont.typefaceName();
    if (slot.parentStyle != parentStyle || slot.inputs != _inputs || slot.parentTypeface != parentTypeface) {
        slot.inputs = _inputs;
        slot.parentStyle = parentStyle;
        slot.parentTypeface = parentTypeface;
        slot.style = {};
    }
    return slot.style;
}

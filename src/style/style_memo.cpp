/*
 * Gathers what a style is computed from into a fingerprint, which picks the slot where the caller
 * finds the finished style or an empty place to fill.
 */
#include "style/style_memo.h"

#include "dom/document.h"
#include "style/style_metrics.h"

ComputedStyle& StyleMemo::placeFor(const ldomNode& element, const std::vector<MatchedRule>& rules, Fingerprint inputs,
                                   const StyleRef& parentStyle, const LVFont& parentFont)
{
    const ldomDocument& document = *element.document();
    inputs.add(element.nameId(), element.attributeValueId(NamespaceId::any, AttributeId::style));
    inputs.add(parentStyle->computeHash(), uint32_t(parentFont.fontSize()));
    inputs.add(document.requestedDomVersion(), document.docFlags());
    inputs.add(document.blockRenderingFlags(), uint32_t(document.interlineScale()));
    inputs.add(uint32_t(renderDpi), uint32_t(rules.size()));
    inputs.add(uint32_t(document.defaultFont() ? document.defaultFont()->fontSize() : 0));
    for (const MatchedRule& rule : rules)
        inputs.add(rule.serial);

    Slot& slot = _slots[inputs.bits % _slots.size()];
    const String8 parentTypeface = parentFont.typefaceName();
    // Different inputs can share a slot, so it is compared before use. A mismatch drops the former
    // style, and the empty record tells the caller to compute one.
    if (slot.inputs != inputs || slot.parentStyle != parentStyle || slot.parentTypeface != parentTypeface)
        slot = {inputs, parentStyle, parentTypeface, {}};
    return slot.style;
}

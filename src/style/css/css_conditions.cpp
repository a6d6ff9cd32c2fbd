/*
 * Decides whether the conditions of "-zr-only-if" hold. parseOnlyIfConditions walks the list, and
 * parseCondition reads one word and looks it up in a table of tests. Those see the document only
 * through a CssEnvironment, which holds its DOM version, flags and format.
 */
#include "style/css/css_conditions.h"

#include "core/doc_format.h"
#include "core/doc_properties.h"
#include "dom/document.h"
#include "style/block_rendering_flags.h"
#include "style/css/css_scan.h"

namespace {

template <uint32_t flag>
bool hasFlag(const CssEnvironment& environment)
{
    return environment.blockRenderingFlags & flag;
}

struct DocumentCondition {
    std::string_view name;
    bool (*holdsIn)(const CssEnvironment&);
};

// "full-featured" asks for exactly that set of flags, while the hasFlag rows test their own flag
// whatever the others are.
constexpr DocumentCondition kDocumentConditions[] = {
    {"legacy", [](const CssEnvironment& e) { return !hasFlag<BRF_ENHANCED_LAYOUT>(e); }},
    {"enhanced", hasFlag<BRF_ENHANCED_LAYOUT>},
    {"float-floatboxes", hasFlag<BRF_FLOAT_BOXES>},
    {"box-inlineboxes", hasFlag<BRF_BOX_INLINE_BLOCKS>},
    {"ensure-style-width", hasFlag<BRF_CSS_WIDTHS>},
    {"ensure-style-height", hasFlag<BRF_CSS_HEIGHTS>},
    {"allow-style-w-h-absolute-units", hasFlag<BRF_SIZES_IN_ANY_UNIT>},
    {"full-featured", [](const CssEnvironment& e) { return e.blockRenderingFlags == BRF_FULL_FEATURED; }},
    {"epub-document", [](const CssEnvironment& e) { return e.formatId == DocFormatEpub; }},
    {"fb2-document", [](const CssEnvironment& e) { return e.formatId == DocFormatFb2 || e.formatId == DocFormatFb3; }},
};

// Nothing for an unknown word.
std::optional<bool> parseCondition(const Char8*& cursor, const ldomDocument* document)
{
    if (matchKeywordIgnoreCase("any", cursor) || matchKeywordIgnoreCase("always", cursor))
        return true;
    if (matchKeywordIgnoreCase("never", cursor))
        return false;
    for (const DocumentCondition& condition : kDocumentConditions) {
        // Without a document every word of the table is false, so "-epub-document" then holds.
        if (matchKeywordIgnoreCase(condition.name, cursor))
            return document && condition.holdsIn(CssEnvironment::of(*document));
    }
    return std::nullopt;
}

} // namespace

CssEnvironment CssEnvironment::of(const ldomDocument& document)
{
    const PropsHandle& properties = document.docProps();
    return {document.requestedDomVersion(), document.blockRenderingFlags(),
            properties ? properties->intOr(DocProperty::kFormatId, DocFormatNone) : DocFormatNone};
}

bool parseOnlyIfConditions(const Char8*& cursor, const ldomDocument* document)
{
    for (skipSpacesAndComments(cursor); *cursor != ';'; skipSpacesAndComments(cursor)) {
        const bool wanted = !matchChar('-', cursor);
        // An unknown word gives nothing, which differs from both true and false, so it fails with
        // or without the "-". The end of the text fails the same way. On failure the cursor stays
        // inside the list.
        if (parseCondition(cursor, document) != wanted)
            return false;
    }
    return true;
}

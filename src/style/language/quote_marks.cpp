/*
 * Finds the quotation marks for a language tag in a table that is searched to its end. The longest
 * name that matches the tag wins, so a variety can differ from its language wherever the two stand
 * in the table. A tag that matches nothing gets the marks of the first row.
 */
#include "style/language/quote_marks.h"

#include "core/text/text_tools.h"
#include "style/language/text_language.h"

namespace {

struct QuoteCustom {
    QuoteMarks marks;
    std::u32string_view languages; // separated by spaces
};

// The first row is also the answer for unknown languages, so it has to stay in front. The order of
// the others is free as long as no name stands in two rows.
constexpr QuoteCustom kQuoteCustoms[] = {
    {{U'“', U'”', U'‘', U'’'},
     U"af ak asa az bem bez bn brx cgg chr dav da dje dz ebu ee en eo fil fo ga gd gl guz gu ha hi id ig jmc kam "
     U"kde kea khq ki kln km kn ko ksb lg ln lo lrc luo lu mas mer mfe mgo ml mn mr ms mt my naq nd ne nus nyn "
     U"pa pt-br rof rwk saq sbp seh ses si so sw ta teo te th to tr twq tzm uz-cyrl vai-latn vai vi vun xog yo "
     U"yue-hans zh zu"},
    {{U'„', U'”', U'‚', U'’'}, U"agq ff"},
    {{U'«', U'»', U'‹', U'›'}, U"am az-cyrl eu fa fr-ch gsw jgo kkj mzn rm"},
    {{U'”', U'“', U'’', U'‘'}, U"ar ur"},
    {{U'«', U'»', U'“', U'”'},
     U"ast bm br ca dyo el es ewo fr fur it kab kk la-lit la mg mua nnh oc pms pt-pt pt sg sq"},
    {{U'«', U'»', U'„', U'“'}, U"bas be ky ru sah uk"},
    {{U'„', U'“', U'‘', U'’'}, U"bg ka"},
    {{U'„', U'“', U'‚', U'‘'}, U"bs-cyrl cs de dsb hr hsb is lb lt luy sk sl"},
    {{U'„', U'”', U'‘', U'’'}, U"bs"},
    {{U'‘', U'’', U'“', U'”'}, U"cy nl ti-er"},
    {{U'«', U'»', U'‘', U'’'}, U"dua ksf nb nn rw"},
    {{U'„', U'“', U'«', U'»'}, U"et"},
    {{U'”', U'”', U'’', U'’'}, U"fi he lag rn sn sv"},
    {{U'„', U'”', U'»', U'«'}, U"hu"},
    {{U'«', U'»', U'«', U'»'}, U"hy yav"},
    {{U'「', U'」', U'『', U'』'}, U"ja yue zh-hant"},
    {{U'“', U'”', U'„', U'”'}, U"lv"},
    {{U'„', U'“', U'’', U'‘'}, U"mk"},
    {{U'„', U'”', U'«', U'»'}, U"nmg pl ro"},
    {{U'«', U'»', U'„', U'”'}, U"shi-latn shi zgh"},
    {{U'„', U'“', U'‘', U'‘'}, U"sr-latn"},
    {{U'„', U'”', U'’', U'’'}, U"sr"},
    {{U'“', U'”', U'“', U'”'}, U"tk"},
    {{U'“', U'”', U'’', U'‘'}, U"uz"},
};

} // namespace

QuoteMarks quoteMarksOf(std::u32string_view tag)
{
    QuoteMarks marks = kQuoteCustoms[0].marks;
    size_t longestMatch = 0;
    for (const QuoteCustom& custom : kQuoteCustoms) {
        for (std::u32string_view rest = custom.languages; !rest.empty();) {
            const std::u32string_view name = takeSpaceSeparatedWord(rest);
            // For "zh-hant" the name "zh" matches first with 2 characters, and "zh-hant" replaces
            // it later with 7. For "pt-br" the later "pt" is shorter and changes nothing.
            if (name.size() > longestMatch && langTagMatches(tag, name)) {
                longestMatch = name.size();
                marks = custom.marks;
            }
        }
    }
    return marks;
}

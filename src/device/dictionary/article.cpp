/*
 * Turns the raw bytes of a dictionary article into FB2 markup for a page, one line of plain text
 * for a list, or the word that a bare cross-reference points to. The three functions don't depend
 * on one another, and the one thing kept between calls is the compiled reference pattern.
 */
#include "device/dictionary/article.h"

#include <regex.h>

#include <array>
#include <cctype>

#include "app/fb2_fragment.h"
#include "core/text/string_convert.h"

namespace {

enum ArticleCode : Char8 { CodePlain = 1, CodeItalic = 2, CodeBold = 3, CodeParagraph = '\n' };

constexpr int kPreviewLength = 256;

// A part of speech, perhaps one word like "imp.", a keyword and the word referred to.
class ReferencePattern {
public:
    ReferencePattern() { _isCompiled = regcomp(&_regex, kExpression, REG_EXTENDED | REG_ICASE) == 0; }
    ~ReferencePattern()
    {
        if (_isCompiled)
            regfree(&_regex);
    }
    // A regex_t owns memory that regfree releases, so a copy would release it twice.
    ReferencePattern(const ReferencePattern&) = delete;
    ReferencePattern& operator=(const ReferencePattern&) = delete;

    String8 wordIn(const String8& article) const
    {
        std::array<regmatch_t, kWordGroup + 1> groups;
        if (!_isCompiled || regexec(&_regex, article.data(), groups.size(), groups.data(), 0) != 0)
            return {};
        // In "\n(n.) See Color.\n" group 3 runs from 10 to 15 and gives "Color". An article that
        // goes on after that word doesn't match, since $ stands for the end of the whole text, and
        // the result is empty.
        const regmatch_t& word = groups[kWordGroup];
        return article.substr(int(word.rm_so), int(word.rm_eo - word.rm_so));
    }

private:
    static constexpr char kExpression[] =
        "^[\n\t ]+\\([^)]+\\)[\t ]+([a-z.]+ )?(to|of|see|from)[\t ]+([a-z]+)[. \t\n]+$";
    static constexpr size_t kWordGroup = 3;

    regex_t _regex;
    bool _isCompiled;
};

// Etymologies write "< Latin" and "<OE" for "from", which the parser would swallow with all that follows.
bool beginsTag(std::string_view text)
{
    const size_t end = text.find_first_of("<>\n", 1);
    // So "<b>" and "</b>" pass, "< Latin>" fails on its space, and "<OE, <L>" fails because
    // another "<" comes before any ">".
    return end != text.npos && text[end] == '>' && (text[1] == '/' || std::isalpha(uint8_t(text[1])));
}

} // namespace

String8 formatArticle(const DictionaryEntry& entry)
{
    String8 fb2 = String8("<title><p>") + fb2Text(entry.word) + "</p></title><section><p>";
    fb2.reserve(fb2.length() + 2 * entry.article.length());

    const Char8* closingTag = "";
    for (int i = 0; i < entry.article.length(); ++i) {
        switch (const Char8 byte = entry.article[i]) {
        case CodePlain:
            // The exchange empties closingTag, so a 1 with no style open adds nothing.
            fb2 += std::exchange(closingTag, "");
            break;
        case CodeItalic:
            fb2 += "<emphasis>";
            closingTag = "</emphasis>";
            break;
        case CodeBold:
            fb2 += "<strong>";
            closingTag = "</strong>";
            break;
        case CodeParagraph:
            fb2 += "</p><p>";
            break;
        case '<':
            fb2 += beginsTag(entry.article.view().substr(size_t(i))) ? "<" : "&lt;";
            break;
        default:
            fb2 += byte;
        }
    }
    return fb2 + closingTag + "</p></section>";
}

String32 articlePreview(const String8& article)
{
    // Decoded before the cut, so that the limit counts characters and can't split a UTF-8
    // sequence.
    const String32 text = utf8String8ToString32(article);
    String32 preview;
    preview.reserve(kPreviewLength);
    for (const Char32 character : text.view().substr(0, kPreviewLength)) {
        // Tested first, because the line feed, 10, would pass the next test, which drops the style
        // codes 1 to 3.
        if (character == CodeParagraph)
            preview += U' ';
        else if (character > CodeBold)
            preview += character;
    }
    return preview;
}

String32 websterReference(const String8& article)
{
    static const ReferencePattern pattern;
    return utf8String8ToString32(pattern.wordIn(article));
}

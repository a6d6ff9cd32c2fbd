#include "app/dictionary/local_dictionary.h"

#include "app/fb2_fragment.h"
#include "core/log.h"
#include "core/text/string_convert.h"
#include "core/translation/translator.h"

LVRef<ZRDictionary> localDictionary;

namespace {

// Articles are plain text, where "<n>" stands for a noun, or markup in some dictionaries: that closes its tags.
String8 asMarkup(const String8& article)
{
    return article.findChars("</") >= 0 ? article : fb2Text(article);
}

// Empty when the dictionary lacks the word.
std::string articlesOf(TinyDictionary& dictionary, const String8& key)
{
    // One letter finds megabytes in a large dictionary, all to be laid out. The word's own articles come first.
    constexpr size_t kEnoughBytes = 256 * 1024;
    std::string text;
    for (const TinyDictEntry& entry : dictionary.index.find(key.view(), false)) {
        if (text.size() > kEnoughBytes)
            return text + "<hr/><p>…</p>";
        text += text.empty() ? "" : "<hr/>";
        text += "<code style=\"text-align: left; text-indent: 0; font-size: 22\">";
        text += asMarkup(dictionary.data.readArticle(entry).value_or(translateUiText("[cannot read article]"))).view();
        text += "</code>";
    }
    return text;
}

} // namespace

ZRTinyDict::ZRTinyDict(const String32& folder) : _dictionaries(openDictionariesIn(folder))
{
    ZRLog::writeInfo("%d dictionaries opened", int(_dictionaries.size()));
}

String8 ZRTinyDict::translate(const String8& word)
{
    if (isEmpty())
        return fb2Title("No dictionaries found");
    String32 lowerCase = utf8String8ToString32(word);
    lowerCase.toLowerCase();
    const String8 key = string32ToUtf8(lowerCase);

    String8 text;
    for (TinyDictionary& dictionary : _dictionaries) {
        if (const std::string articles = articlesOf(dictionary, key); !articles.empty())
            text += fb2Title(translateToString8("From dictionary ") + string32ToUtf8(dictionary.name) + ":") +
                    articles.c_str();
    }
    return text.isEmpty() ? fb2Title(String8("Article for word ") + key + " not found") : text;
}

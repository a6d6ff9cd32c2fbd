#include "formats/book_language.h"

#include <algorithm>

#include "core/doc_properties.h"
#include "dom/document.h"
#include "style/language/language_guess.h"
#include "style/language/text_language.h"

namespace {

constexpr int kSampleLength = 20000;

// A word processor names the language that it was set up for.
bool namesOwnLanguage(DocFormat format)
{
    constexpr DocFormat kOthers[] = {DocFormatRtf, DocFormatDoc, DocFormatDocx, DocFormatOdt};
    return std::ranges::count(kOthers, format) == 0;
}

// As web pages do it.
String32 languageOfTopElement(const ldomNode& root)
{
    for (int i = 0; i < root.childCount(); ++i) {
        if (const ldomNode* top = root.childAt(i); !top->isText() && top->hasAttribute(AttributeId::lang))
            return top->attributeValue(AttributeId::lang);
    }
    return {};
}

// Empty when nobody knows.
String32 findLanguage(const ldomNode& root, const String32& named, DocFormat format)
{
    if (!named.isEmpty() && namesOwnLanguage(format))
        return named;
    const String32 guess = guessLanguage(root.textContent(' ', kSampleLength).view());
    const bool saysMore = langTagMatches(named.view(), guess.view()); // "en-GB" than "en"
    return guess.isEmpty() || saysMore ? named : guess;
}

// Layout takes the language of a text from the elements around it, and most books name theirs only in the metadata.
void markLanguage(ldomNode& root, const String32& language)
{
    for (int i = 0; i < root.childCount(); ++i) {
        if (ldomNode* top = root.childAt(i); !top->isText() && !top->hasAttribute(AttributeId::lang))
            top->assignAttribute(NamespaceId::none, AttributeId::lang, language);
    }
}

} // namespace

void settleLanguage(ldomDocument& document, DocFormat format)
{
    ldomNode* root = document.rootElement();
    if (!root)
        return;
    ZRPropAccessor& properties = *document.docProps();
    String32 named = properties.textOr(DocProperty::kLanguage, "");
    if (named.isEmpty())
        named = languageOfTopElement(*root);
    if (named.startsWithIgnoreCase(U"und")) // undetermined
        named.clear();
    const String32 language = findLanguage(*root, named, format);
    if (language.isEmpty())
        return;
    properties.putText(DocProperty::kLanguage, language);
    markLanguage(*root, language);

    const TextLanguageConfig& config = *TextLanguageManager::getConfigForLang(language);
    if (document.hasQuotesWithoutLanguage() && !config.hasQuotesOf(*TextLanguageManager::getMainConfig()))
        document.forceRestyle();
}

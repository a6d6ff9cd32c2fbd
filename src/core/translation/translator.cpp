/*
 * Finds the translation of an English message by asking the main translator, then the fallback,
 * and gives the message back when neither has one. Without a main translator gettext answers
 * instead, and the fallback is not asked. The string and context forms all go through
 * translateUiText.
 */
#include "core/translation/translator.h"

#include <libintl.h>

#include <string>

#include "core/log.h"
#include "core/text/string_convert.h"

namespace {

std::unique_ptr<ZRI18NTranslator> mainTranslator;
std::unique_ptr<ZRI18NTranslator> fallbackTranslator;

} // namespace

String32 interfaceLanguage;

void ZRI18NTranslator::installMain(ZRI18NTranslator* translator)
{
    // The old translator is destroyed here, and with it the texts its lookup has handed out from
    // its own entries.
    mainTranslator.reset(translator);
}

void ZRI18NTranslator::installFallback(ZRI18NTranslator* translator)
{
    fallbackTranslator.reset(translator);
}

const char* translateUiText(const char* message)
{
    if (!*message) // catalogues keep their header under the empty text
        return message;
    if (!mainTranslator) {
        const char* translation = gettext(message);
        ZRLog::writeTrace("gettext(%s) is %s", message, translation);
        return translation;
    }
    for (const auto* translator : {&mainTranslator, &fallbackTranslator}) {
        const char* translation = *translator ? (*translator)->lookup(message) : nullptr;
        if (translation && *translation)
            return translation;
    }
    return message;
}

String8 translateToString8(const char* message)
{
    return String8(translateUiText(message));
}

String32 translateToString32(const char* message)
{
    return String32(translateUiText(message));
}

const char* translateInContext(const char* context, const char* message)
{
    constexpr char contextSeparator = '\4';
    const std::string key = std::string(context) + contextSeparator + message;
    const char* translation = translateUiText(key.c_str());
    // Compared by content: an untranslated key comes back as itself, with context and separator,
    // and must not be shown. It may also point into the local key, which ends here.
    return translation == key ? message : translation;
}

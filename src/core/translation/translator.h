// The texts of menus and messages in the reader's language. The code holds them in English and asks for them through
// translateUiText; what has no translation is shown as it is.
#pragma once

#include <memory>

#include "core/arrays.h"
#include "core/bucket_map.h"
#include "core/text/string_classes.h"

class ZRI18NTranslator {
public:
    virtual ~ZRI18NTranslator() = default;
    // The translation of a UTF-8 message; null or empty when there is none.
    virtual const char* lookup(const char* message) const = 0;

    // Take the translator over and destroy the one before; null leaves none.
    static void installMain(ZRI18NTranslator* translator);
    static void installFallback(ZRI18NTranslator* translator);
};

const char* translateUiText(const char* message);
String8 translateToString8(const char* message);
String32 translateToString32(const char* message);
// For a word that has several meanings: the context tells the translator which.
const char* translateInContext(const char* context, const char* message);

// Marks a text of a table for the catalogue; it is translated where it is shown.
constexpr const char* N_(const char* message)
{
    return message;
}

// The language of the device's own interface, like "en" or "zh"; set at start-up.
extern String32 interfaceLanguage;

// A GNU gettext catalogue (".mo"), of either byte order. A missing message is answered with itself.
class ZRMoFileTranslator : public ZRI18NTranslator {
public:
    bool openMoFile(const char* utf8Path);
    const char* lookup(const char* message) const override;

private:
    struct Entry {
        String8 message;
        String8 translation;
    };

    void addEntry(const String8& message, const String8& translation);
    void sortEntries();

    LVValueArray<Entry> _entries; // in the order of cstrCompare8
};

// A text file of key=value lines. Nothing in the reader reads one.
class ZRIniFileTranslator : public ZRI18NTranslator {
public:
    static std::unique_ptr<ZRIniFileTranslator>
    create(const char* utf8Path); // null, with a line in the log, on failure
    const char* lookup(const char* message) const override;

private:
    bool load(const char* utf8Path);

    LVBucketMap<String8, String8> _values{3000};
};

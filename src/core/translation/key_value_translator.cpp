/*
 * Reads pairs of message and translation from a file into a table and answers lookups from it.
 * Creation fails with a log line and null when the file can't be read or holds no pair.
 */
#include "core/log.h"
#include "core/properties/key_value_text.h"
#include "core/translation/translator.h"
#include "stream/open_path.h"

std::unique_ptr<ZRIniFileTranslator> ZRIniFileTranslator::create(const char* utf8Path)
{
    std::unique_ptr<ZRIniFileTranslator> translator(new ZRIniFileTranslator);
    if (translator->load(utf8Path))
        return translator;
    ZRLog::writeError("Cannot load language resources from %s", utf8Path);
    return nullptr;
}

bool ZRIniFileTranslator::load(const char* utf8Path)
{
    KeyValueText text;
    if (!text.read(LVOpenPathStreamUtf8(utf8Path, OpenRead).get()))
        return false;
    std::string_view key, value;
    while (text.next(key, value))
        _values.set(String8(key.data(), int(key.size())), String8(value.data(), int(value.size())));
    return _values.count() > 0;
}

const char* ZRIniFileTranslator::lookup(const char* message) const
{
    // The pointer returned belongs to the table's own string, so the caller must not free it or
    // use it after the translator is gone. Null means no translation.
    const String8* value = _values.find(String8(message));
    return value ? value->data() : nullptr;
}

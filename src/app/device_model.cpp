/*
 * Reduces the device's model name and firmware text to forms that can be compared, and checks them
 * against the table of supported models. A model name is stripped to its bare number and must then
 * equal a row's number exactly. A firmware text is read from its end, number by number, and
 * becomes a level such as 610. Text that can't be read gives level 0, which is below what each row
 * asks for.
 */
#include "app/device_model.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <string>

#include <dravik.h>

#include "core/log.h"
#include "core/text/string_convert.h"

namespace {

constexpr uint32_t kMinorsPerMajor = 100;

// Takes the number behind the last dot off the text. Something must stand before that dot.
bool takeLastNumber(std::string_view& text, uint32_t& number)
{
    const size_t dot = text.rfind('.');
    if (dot == text.npos || dot == 0 || !parseDecimal(text.substr(dot + 1), number))
        return false;
    // Cutting the text here lets the next call find the number before this one.
    text = text.substr(0, dot);
    return true;
}

} // namespace

String8 normalizeModelName(const char* model)
{
    std::string name = model ? model : "";
    // "Quorvel Reader (QV100a)" is cut to "QV100a"; without a closing bracket the name stays
    // whole.
    if (const size_t open = name.rfind("(QV"); open != name.npos) {
        if (const size_t close = name.find(')', open); close != name.npos)
            name = name.substr(open + 1, close - open - 1);
    }
    std::erase_if(name, [](unsigned char byte) { return std::isspace(byte); });
    // Blanks are gone by now and the prefixes are taken off in this order, so "Quorvel QV100A"
    // also ends as "100A". Their case must match, since capitals are made only afterwards.
    for (const std::string_view prefix : {"Quorvel", "QV"}) {
        if (name.starts_with(prefix))
            name.erase(0, prefix.size());
    }
    String8 number = name.c_str();
    number.toUpperCase();
    return number;
}

const SupportedModel* findSupportedModel(const char* model)
{
    const String8 number = normalizeModelName(model);
    const auto row =
        std::ranges::find_if(kSupportedModels, [&](const auto& known) { return number == known.modelNumber; });
    return row != kSupportedModels.end() ? &*row : nullptr;
}

String32 getQvModelNumber()
{
    ZRLog::writeTrace("getQvModelNumber()");
    const String8 number = normalizeModelName(GetDeviceModel());
    ZRLog::writeTrace("getQvModelNumber(): %s", number.data());
    return utf8String8ToString32(number);
}

bool parseDecimal(std::string_view text, uint32_t& value)
{
    constexpr size_t kMaxDigits = 10;
    const char* end = text.data() + text.size();
    // For an unsigned value this takes no sign or leading blank, and it reports an empty text or
    // one above 4294967295 as an error. "12a" returns false too, but has already set the value to
    // 12.
    const auto [stop, error] = std::from_chars(text.data(), end, value);
    return text.size() <= kMaxDigits && error == std::errc() && stop == end;
}

bool parseSoftwareVersion(const char* text, SoftwareVersion& version)
{
    constexpr size_t kMaxLength = 256;
    constexpr uint32_t kMaxMajor = UINT32_MAX / kMinorsPerMajor - 1; // so that any minor can be added

    // Cleared first, so that a text that fails leaves zeros and no older version.
    version = {};
    std::string_view rest = text ? text : "";
    uint32_t major = 0;
    uint32_t minor = 0;
    uint32_t build = 0;
    // "U100A.6.11.20" yields 20, 11 and 6 in turn and leaves "U100A"; a bare "6.11.20" fails for
    // want of a prefix.
    if (rest.size() > kMaxLength || !takeLastNumber(rest, build) || !takeLastNumber(rest, minor) ||
        !takeLastNumber(rest, major))
        return false;
    if (major < 1 || major > kMaxMajor || minor >= kMinorsPerMajor)
        return false;
    version = {int(major), int(minor), build};
    return true;
}

unsigned firmwareApi(const char* versionText)
{
    SoftwareVersion version;
    if (!parseSoftwareVersion(versionText, version))
        return 0;
    const uint32_t level = uint32_t(version.major) * kMinorsPerMajor + uint32_t(version.minor);
    // 6.9 gives 609 and so 0, while 6.12 gives 612 and is lowered to 611.
    return level < kFirmwareApi610 ? 0 : std::min(level, kFirmwareApi611);
}

bool isSupportedDevice(const char* model, const char* versionText)
{
    const SupportedModel* row = findSupportedModel(model);
    return row && firmwareApi(versionText) >= row->minFirmwareApi;
}

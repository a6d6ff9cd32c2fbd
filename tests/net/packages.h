// Small update packages, sound or not, and their manifests.
#pragma once

#include <openssl/sha.h>

#include <string>
#include <vector>

#include "core/text/string_convert.h"
#include "support/zip_writer.h"

// The names lack the "system/share/zrq/" that zipPackage puts before them.
inline std::vector<ZipMember> soundPackageFiles()
{
    // Together these pass staging as version 1.0.7. The tests drop or replace one at a time to see
    // it refused; even the empty defaults file has to be there.
    return {{"release-version.txt", "1.0.7\n"},
            {"package-family.txt", "quorvel-armv7-softfp\n"},
            {"firmware-api-compatibility.txt", "100A 610\n"},
            {"bin/zrq-qv.app", "program"},
            {"zrq-defaults.ini", ""},
            {"skins/touch.zrqskin", "skin"}};
}

inline std::string zipPackage(std::vector<ZipMember> files)
{
    // The list was taken by value, so the caller's names stay without the prefix.
    for (ZipMember& file : files)
        file.name.insert(0, "system/share/zrq/");
    // Each package carries this member outside the prefix, so that a test can see that it is never
    // unpacked.
    files.push_back({"system/outside.txt", "is ignored"});
    return makeZip(files);
}

inline std::string sha256Of(const std::string& bytes)
{
    unsigned char digest[SHA256_DIGEST_LENGTH];
    SHA256(reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size(), digest);
    std::string digits;
    // The high half comes first, two digits a byte, 64 in all.
    for (const unsigned char byte : digest)
        digits += {hexDigitChar(byte >> 4), hexDigitChar(byte)};
    return digits;
}

inline std::string manifestOf(const std::string& package, const std::string& version = "1.0.7",
                              const std::string& entries = "100A 610")
{
    return "ZRQ-OTA-SHARED-2 quorvel-armv7-softfp " + version + " " + sha256Of(package) + "\n" + entries + "\n";
}

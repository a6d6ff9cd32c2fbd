// ZRQvIniFile: a file of "[section]" headers and "name = value" lines in UTF-8, such as "devices.ini".
// "#" begins a comment line. A repeated section replaces the earlier one; a last line without a line end is dropped.
#pragma once

#include <string_view>

#include "core/bucket_map.h"
#include "core/properties/properties.h"

class ZRQvIniFile {
public:
    bool load(const char* utf8Path);
    bool loadFromStream(LVStream& stream); // lines that make no sense are logged and skipped

    // A null default gives the empty text.
    String32 getValue(const char* section, const String8& key, const char* defaultValue) const;

private:
    PropsHandle openSection(std::string_view header); // empty for a header without a name

    LVBucketMap<String8, PropsHandle> _sections{16};
};

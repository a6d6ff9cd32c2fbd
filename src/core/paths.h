// Taking paths apart and putting them together, without looking at the file system.
// Both "/" and "\" delimit; a path keeps the one it uses.
#pragma once

#include "core/text/string_classes.h"

constexpr bool isPathDelimiter(Char32 unit)
{
    return unit == '/' || unit == '\\';
}

// Up to and including the last delimiter; without one "./" or, when `dotForNone` is false, the empty text.
String32 LVPathDirectoryPart(const String32& path, bool dotForNone);
String8 LVPathDirectoryPartUtf8(const String8& path, bool dotForNone);
String32 LVPathFileName(const String32& path);
String8 LVPathFileNameUtf8(const String8& path);
// The file name without an extension of up to six characters; a leading "." starts no extension.
String32 LVPathNameWithoutExtension(const String32& path);
bool LVPathIsAbsolute(const String32& path);

// The first delimiter in the path, "/" when it has none.
Char32 LVPathDelimiterOf(const String32& path);
Char8 LVPathDelimiterOfUtf8(const String8& path);

void LVPathAddTrailingDelimiter(String32& path);
void LVPathAddTrailingDelimiterUtf8(String8& path);
void LVPathRemoveTrailingDelimiter(String32& path);
void LVPathRemoveTrailingDelimiterUtf8(String8& path);
void LVPathRemoveTrailingDelimiterKeepRoot(String32& path);
void LVPathRemoveTrailingDelimiterKeepRootUtf8(String8& path);
void LVPathReplaceDelimiters(String32& path, Char32 delimiter);

// Take the first or the last segment off the path and return it.
String32 LVPathSplitFirstSegment(String32& path);
String32 LVPathPopLastSegment(String32& path);

// A path relative to a directory, and one relative to another file, with "." and ".." resolved.
String32 LVJoinRelativePath(const String32& base, const String32& relative);
String32 LVResolveDotSegments(const String32& baseFile, const String32& relativeFile);

#include "core/paths.h"

#include <algorithm>

#include "core/string_convert.h"

namespace {

constexpr int kLongestExtension = 6;

// The UTF-8 and the 32-bit paths go through the same code: every delimiter is an ASCII unit.
template <class String>
int lastDelimiter(const String& path)
{
    int i = path.length() - 1;
    while (i >= 0 && !isPathDelimiter(Char32(path[i])))
        --i;
    return i;
}

template <class String>
int firstDelimiter(const String& path)
{
    const auto* found = std::find_if(path.begin(), path.end(), [](auto unit) { return isPathDelimiter(Char32(unit)); });
    return found == path.end() ? -1 : int(found - path.begin());
}

template <class String>
String directoryPart(const String& path, bool dotForNone)
{
    const int last = lastDelimiter(path);
    if (last >= 0)
        return path.substr(0, last + 1);
    String none;
    if (dotForNone) {
        none += '.';
        none += '/';
    }
    return none;
}

template <class Unit>
Unit delimiterOf(const BasicString<Unit>& path)
{
    const int first = firstDelimiter(path);
    return first >= 0 ? path[first] : Unit('/');
}

template <class String>
void addTrailingDelimiter(String& path)
{
    if (path.isEmpty() || (path.length() == 1 && path[0] == '@'))
        return;
    const auto delimiter = delimiterOf(path);
    if (path.lastChar() != delimiter)
        path += delimiter;
}

template <class String>
void removeTrailingDelimiter(String& path)
{
    if (isPathDelimiter(Char32(path.lastChar())))
        path.truncate(path.length() - 1);
}

// "/", "\", "C:\" and the like name a root only with their delimiter.
template <class String>
bool isRoot(const String& path)
{
    const int length = path.length();
    const auto beforeLast = length > 1 ? path[length - 2] : 0;
    return length < 2 || (path[length - 1] == '\\' && (beforeLast == ':' || beforeLast == '\\'));
}

template <class String>
void removeTrailingDelimiterKeepRoot(String& path)
{
    if (!isRoot(path))
        removeTrailingDelimiter(path);
}

bool isDrivePath(const String32& path)
{
    return path.length() > 2 && path[1] == ':' && path[2] == '\\';
}

// Takes out the first "segment/../"; false when there is none. A segment that begins with "." is never taken for the
// one that ".." leaves: what stands before it goes as well.
bool foldFirstParent(String32& path, Char32 delimiter)
{
    if (path.length() <= 4)
        return false;
    int segment = 0;
    for (int i = 1; i + 3 <= path.length(); ++i) {
        if (path[i - 1] != delimiter)
            continue;
        if (path[i] != '.') {
            segment = i;
        } else if (path[i + 1] == '.' && path[i + 2] == delimiter) {
            path.erase(segment, i + 3 - segment);
            return true;
        }
    }
    return false;
}

// Cuts "a/b/" to "a/" and "a/" to nothing.
void removeLastSegment(String32& path)
{
    removeTrailingDelimiter(path);
    path.truncate(lastDelimiter(path) + 1);
}

} // namespace

String32 LVPathDirectoryPart(const String32& path, bool dotForNone)
{
    return directoryPart(path, dotForNone);
}

String8 LVPathDirectoryPartUtf8(const String8& path, bool dotForNone)
{
    return directoryPart(path, dotForNone);
}

String32 LVPathFileName(const String32& path)
{
    return path.substr(lastDelimiter(path) + 1);
}

String8 LVPathFileNameUtf8(const String8& path)
{
    return path.substr(lastDelimiter(path) + 1);
}

String32 LVPathNameWithoutExtension(const String32& path)
{
    const String32 name = LVPathFileName(path);
    const int dot = name.findLast(String32(U"."));
    const bool isExtension = dot > 0 && name.length() - dot - 1 <= kLongestExtension;
    return isExtension ? name.substr(0, dot) : name;
}

bool LVPathIsAbsolute(const String32& path)
{
    return isPathDelimiter(path[0]);
}

Char32 LVPathDelimiterOf(const String32& path)
{
    return delimiterOf(path);
}

Char8 LVPathDelimiterOfUtf8(const String8& path)
{
    return delimiterOf(path);
}

void LVPathAddTrailingDelimiter(String32& path)
{
    addTrailingDelimiter(path);
}

void LVPathAddTrailingDelimiterUtf8(String8& path)
{
    addTrailingDelimiter(path);
}

void LVPathRemoveTrailingDelimiter(String32& path)
{
    removeTrailingDelimiter(path);
}

void LVPathRemoveTrailingDelimiterUtf8(String8& path)
{
    removeTrailingDelimiter(path);
}

void LVPathRemoveTrailingDelimiterKeepRoot(String32& path)
{
    removeTrailingDelimiterKeepRoot(path);
}

void LVPathRemoveTrailingDelimiterKeepRootUtf8(String8& path)
{
    removeTrailingDelimiterKeepRoot(path);
}

void LVPathReplaceDelimiters(String32& path, Char32 delimiter)
{
    if (firstDelimiter(path) >= 0)
        std::replace_if(path.mutableData(), path.mutableData() + path.length(), isPathDelimiter, delimiter);
}

String32 LVPathSplitFirstSegment(String32& path)
{
    const int start = isPathDelimiter(path[0]) ? 1 : 0;
    int end = start;
    while (end < path.length() && !isPathDelimiter(path[end]))
        ++end;
    const String32 segment = path.substr(start, end - start);
    path = path.substr(end + 1);
    return segment;
}

String32 LVPathPopLastSegment(String32& path)
{
    removeTrailingDelimiter(path);
    const int last = lastDelimiter(path);
    const String32 segment = path.substr(last + 1);
    path.truncate(std::max(last, 0));
    return segment;
}

String32 LVJoinRelativePath(const String32& base, const String32& relative)
{
    if (LVPathIsAbsolute(relative) || isDrivePath(relative))
        return relative;

    String32 joined(base);
    addTrailingDelimiter(joined);
    joined += relative;
    const Char32 delimiter = delimiterOf(joined);
    LVPathReplaceDelimiters(joined, delimiter);

    while (foldFirstParent(joined, delimiter)) {
    }
    const Char32 here[] = {delimiter, '.', delimiter, 0};
    while (joined.replaceFirst(String32(here), String32(&delimiter, 1))) {
    }
    if (joined.length() > 2 && joined[0] == '.' && joined[1] == delimiter)
        joined.erase(0, 2);
    return joined;
}

String32 LVResolveDotSegments(const String32& baseFile, const String32& relativeFile)
{
    if (LVPathIsAbsolute(relativeFile))
        return relativeFile;

    const Char32 delimiter = LVPathDelimiterOf(baseFile);
    String32 resolved = LVPathDirectoryPart(baseFile, true);
    String32 rest = LVPathDirectoryPart(relativeFile, true);
    while (!rest.isEmpty()) {
        const String32 segment = LVPathSplitFirstSegment(rest);
        if (segment == U"..") {
            removeLastSegment(resolved);
        } else if (segment != U".") {
            resolved += segment;
            resolved += delimiter;
        }
    }
    addTrailingDelimiter(resolved);
    return resolved + LVPathFileName(relativeFile);
}

/*
 * Cuts, joins and resolves paths as plain text. Small templates find and change the delimiters for
 * both string widths, and the public functions are mostly thin covers over them. ".." is resolved
 * in two ways: LVJoinRelativePath() joins directory and path first and then folds the whole text,
 * while LVResolveDotSegments() starts from the directory of a file and walks the segments of the
 * other path one by one. Both return a relative path that begins with a delimiter unchanged.
 */
#include "core/paths.h"

#include <algorithm>
#include <string>

#include "core/text/string_convert.h"

namespace {

constexpr int kLongestExtension = 6;

// The UTF-8 and the 32-bit paths go through the same code: every delimiter is an ASCII unit.
template <class String>
int lastDelimiter(const String& path)
{
    // Gives -1 for a path without a delimiter, so that last + 1 is the start of the file name in
    // either case.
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
    // Put together unit by unit, as a literal would fit only one of the two string types.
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
    // With a delimiter an empty path would become the root, so a relative path joined to it would
    // turn absolute. A lone "@" stays too, so that what is joined follows it directly.
    if (path.isEmpty() || (path.length() == 1 && path[0] == '@'))
        return;
    const auto delimiter = delimiterOf(path);
    if (path.lastChar() != delimiter)
        path += delimiter;
}

template <class String>
void removeTrailingDelimiter(String& path)
{
    // Takes off one delimiter at most; "/" becomes empty, which the KeepRoot variant prevents.
    if (isPathDelimiter(Char32(path.lastChar())))
        path.truncate(path.length() - 1);
}

// "/", "\", "C:\" and the like name a root only with their delimiter.
template <class String>
bool isRoot(const String& path)
{
    const int length = path.length();
    const auto beforeLast = length > 1 ? path[length - 2] : 0;
    // A single unit is left alone whatever it is. Otherwise the last two units decide: "C:\" ends
    // in ":\" and stays, "C:\a\" doesn't and loses its last "\".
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

// Where the segment begins that a ".." at the end of the path leaves. A segment that begins with "." is never taken for
// it: what stands before it goes as well.
size_t lastSegmentStart(std::u32string_view path, Char32 delimiter)
{
    // The path ends with a delimiter, which is passed over because the test looks for one with a
    // unit behind it. In "a/b/" it is met at i = 2, which leaves "a/"; in "a/" there is none, and
    // 0 leaves nothing.
    for (size_t i = path.size(); i-- > 1;) {
        if (path[i - 1] == delimiter && path[i] != '.')
            return i;
    }
    return 0;
}

// Takes out every "segment/../", from the left.
std::u32string foldParents(std::u32string_view path, Char32 delimiter)
{
    const std::u32string parent{'.', '.', delimiter};
    std::u32string folded;
    folded.reserve(path.size());
    while (!path.empty()) {
        // A parent counts only at the start of a segment, hence the delimiter before it. In
        // "a/b/../../c" the first one cuts "a/b/" to "a/", which again ends with a delimiter, so
        // the second cuts that too and "c" is left.
        if (!folded.empty() && folded.back() == delimiter && path.starts_with(parent) &&
            folded.size() + path.size() > 4) {
            folded.resize(lastSegmentStart(folded, delimiter));
            path.remove_prefix(parent.size());
        } else {
            folded += path[0];
            path.remove_prefix(1);
        }
    }
    return folded;
}

// Takes out every "./" behind a delimiter, and one at the start of a longer path.
String32 dropDotSegments(std::u32string_view path, Char32 delimiter)
{
    String32 dropped;
    dropped.reserve(int(path.size()));
    for (Char32 unit : path) {
        const int length = dropped.length();
        // In "a/./b" the second "/" finds "/." before it: the dot is cut and this delimiter left
        // out, as the one before the dot remains. ".." doesn't match, since a dot stands before
        // its last dot.
        if (unit == delimiter && length >= 2 && dropped[length - 1] == '.' && dropped[length - 2] == delimiter)
            dropped.truncate(length - 1);
        else
            dropped += unit;
    }
    // Comes last, when "././a" has already shrunk to "./a". A bare "./" stays, so that the path
    // doesn't become empty.
    if (dropped.length() > 2 && dropped[0] == '.' && dropped[1] == delimiter)
        dropped.erase(0, 2);
    return dropped;
}

// Takes the first segment off, with the delimiters around it.
std::u32string_view splitFirstSegment(std::u32string_view& path)
{
    if (!path.empty() && isPathDelimiter(path[0]))
        path.remove_prefix(1);
    const auto* end = std::find_if(path.begin(), path.end(), isPathDelimiter);
    const std::u32string_view segment = path.substr(0, size_t(end - path.begin()));
    // The last segment has no delimiter behind it, so the cut is limited to what is left. Each
    // call on a path that isn't empty shortens it, which ends the loop in LVResolveDotSegments().
    path.remove_prefix(std::min(segment.size() + 1, path.size()));
    return segment;
}

// Cuts "a/b/" to "a/" and "a/" to nothing.
void removeLastSegment(String32& path)
{
    removeTrailingDelimiter(path);
    // Without a delimiter -1 + 1 cuts to nothing.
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
    // "book.fb2.zip" gives "book.fb2", as only the last dot counts. "notes.january" stays whole:
    // seven characters are too many for an extension.
    const bool isExtension = dot > 0 && name.length() - dot - 1 <= kLongestExtension;
    return isExtension ? name.substr(0, dot) : name;
}

bool LVPathIsAbsolute(const String32& path)
{
    // A drive path such as "C:\a" is not absolute here; LVJoinRelativePath() asks isDrivePath()
    // for it as well.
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
    // Without a delimiter there is nothing to replace, and the text isn't opened for writing.
    if (firstDelimiter(path) >= 0)
        std::replace_if(path.mutableData(), path.mutableData() + path.length(), isPathDelimiter, delimiter);
}

String32 LVPathSplitFirstSegment(String32& path)
{
    std::u32string_view rest = path.view();
    const std::u32string_view segment = splitFirstSegment(rest);
    // Copied before the path is assigned, because the segment is a view into it.
    const String32 first(segment.data(), int(segment.size()));
    // The rest is always the tail of the path, so its length tells where it begins: of "a/b/c" the
    // tail "b/c" has 3 units, and 5 - 3 = 2.
    path = path.substr(path.length() - int(rest.size()));
    return first;
}

String32 LVPathPopLastSegment(String32& path)
{
    removeTrailingDelimiter(path);
    const int last = lastDelimiter(path);
    const String32 segment = path.substr(last + 1);
    // Cuts the delimiter as well, unlike removeLastSegment(): "a/b/" returns "b" and leaves "a".
    // Without a delimiter `last` is -1 and the path becomes empty.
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
    // Must come before the folding, which knows just one delimiter. "books\a" with "../b/c.txt"
    // becomes "books\a\..\b\c.txt" and then "books\b\c.txt".
    LVPathReplaceDelimiters(joined, delimiter);

    return dropDotSegments(foldParents(joined.view(), delimiter), delimiter);
}

String32 LVResolveDotSegments(const String32& baseFile, const String32& relativeFile)
{
    if (LVPathIsAbsolute(relativeFile))
        return relativeFile;

    const Char32 delimiter = LVPathDelimiterOf(baseFile);
    String32 resolved = LVPathDirectoryPart(baseFile, true);
    // Kept in a variable because the loop reads it through a view. A bare file name gives "./",
    // whose only segment is skipped.
    const String32 directory = LVPathDirectoryPart(relativeFile, true);
    resolved.reserve(resolved.length() + relativeFile.length() + 1);
    for (std::u32string_view rest = directory.view(); !rest.empty();) {
        const std::u32string_view segment = splitFirstSegment(rest);
        // With "a/b/c.html" and "../img/x.png", "a/b/" is cut to "a/" and grows to "a/img/"; the
        // file name is added after the loop.
        if (segment == U"..") {
            removeLastSegment(resolved);
        } else if (segment != U".") {
            resolved.append(segment);
            resolved += delimiter;
        }
    }
    // A path that ".." has emptied stays empty, so "a/c.html" with "../x.png" gives "x.png" and
    // not "/x.png".
    addTrailingDelimiter(resolved);
    return resolved + LVPathFileName(relativeFile);
}

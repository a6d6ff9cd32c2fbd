/*
 * Runs tables of sample paths through the functions that split a path, add or drop its last
 * delimiter, take off segments, and join or resolve relative links. Both '/' and '\' count as
 * delimiters, even mixed in one path. Results are compared as UTF-8, and a failing row prints one
 * of its inputs. The last test feeds in a very long link, so that slow growth shows as running
 * time.
 */
#include "core/paths.h"

#include <gtest/gtest.h>

#include "core/text/string_convert.h"
#include "support/texts.h"

TEST(Paths, ComeApart)
{
    // The extension is what follows the last dot, so "war.fb2.zip" gives "war.fb2". The leading
    // dot of ".profile" starts no extension, and ".longextension" is too long to count as one. The
    // flag true turns a missing directory into "./"; with false it stays empty.
    struct {
        const char* path;
        const char* directory;
        const char* file;
        const char* name;
    } const cases[] = {
        {"/books/war.fb2", "/books/", "war.fb2", "war"},
        {"war.fb2.zip", "./", "war.fb2.zip", "war.fb2"},
        {"C:\\books\\a.b/x", "C:\\books\\a.b/", "x", "x"},
        {".profile", "./", ".profile", ".profile"},
        {"a/notes.longextension", "a/", "notes.longextension", "notes.longextension"},
        {"/", "/", "", ""},
    };
    for (const auto& c : cases) {
        const String32 path(c.path);
        EXPECT_EQ(c.directory, utf8(LVPathDirectoryPart(path, true))) << c.path;
        EXPECT_STREQ(c.directory, LVPathDirectoryPartUtf8(String8(c.path), true).data()) << c.path;
        EXPECT_EQ(c.file, utf8(LVPathFileName(path))) << c.path;
        EXPECT_EQ(c.name, utf8(LVPathNameWithoutExtension(path))) << c.path;
    }
    EXPECT_EQ("", utf8(LVPathDirectoryPart(String32("war.fb2"), false)));
}

TEST(Paths, GainAndLoseTheirLastDelimiter)
{
    // Adding can append a second delimiter: "a\b/" ends in '/' but gains a '\', the kind used
    // earlier in it. Empty text and "@" gain none. The plain removal turns "/" into "" and "C:\"
    // into "C:", while the variant that keeps the root leaves both whole.
    struct {
        const char* path;
        const char* with;
        const char* without;
        const char* keepingRoot;
    } const cases[] = {
        {"", "", "", ""},          {"@", "@", "@", "@"},
        {"/x", "/x/", "/x", "/x"}, {"a\\b/", "a\\b/\\", "a\\b", "a\\b"},
        {"/", "/", "", "/"},       {"C:\\", "C:\\", "C:", "C:\\"},
    };
    for (const auto& c : cases) {
        String32 with(c.path), without(c.path);
        String8 keepingRoot(c.path);
        LVPathAddTrailingDelimiter(with);
        LVPathRemoveTrailingDelimiter(without);
        LVPathRemoveTrailingDelimiterKeepRootUtf8(keepingRoot);
        EXPECT_EQ(c.with, utf8(with)) << c.path;
        EXPECT_EQ(c.without, utf8(without)) << c.path;
        EXPECT_STREQ(c.keepingRoot, keepingRoot.data()) << c.path;
    }
}

TEST(Paths, GiveTheirSegmentsFromBothEnds)
{
    // Both functions shorten the path they are given, so the order of these calls matters. A
    // delimiter at the near end is skipped first: "/a\b/c/" yields "a", and "b/c/" yields "c" and
    // leaves "b". An emptied path yields empty segments.
    String32 path("/a\\b/c/");
    EXPECT_EQ("a", utf8(LVPathSplitFirstSegment(path)));
    EXPECT_EQ("b/c/", utf8(path));
    EXPECT_EQ("c", utf8(LVPathPopLastSegment(path)));
    EXPECT_EQ("b", utf8(path));
    EXPECT_EQ("b", utf8(LVPathPopLastSegment(path)));
    EXPECT_EQ("", utf8(path));
    EXPECT_EQ("", utf8(LVPathSplitFirstSegment(path)));
}

TEST(Paths, JoinDirectories)
{
    // The base is a directory here. The result takes over its delimiter, as in "C:\dir\sub\f.css",
    // and a relative part that starts at a root or drive replaces the base.
    struct {
        const char* base;
        const char* relative;
        const char* joined;
    } const cases[] = {
        {"/books/a", "../img/c.png", "/books/img/c.png"},
        {"", "./x/./y", "x/y"},
        {"C:\\dir", "sub/f.css", "C:\\dir\\sub\\f.css"},
        {"/a", "/abs/p", "/abs/p"},
        {"/a", "D:\\p", "D:\\p"},
        {"dir", "../", ""},
        {"x/y/..", "../b", "b"},
        {"/a/.x", "../b", "/b"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.joined, utf8(LVJoinRelativePath(String32(c.base), String32(c.relative)))) << c.relative;
}

TEST(Paths, ResolveLinksBetweenFiles)
{
    // The base is a file here, so its last segment goes before the link applies:
    // "/books/a/book.html" with "../css/s.css" starts at "/books/a/" and climbs to "/books/".
    struct {
        const char* base;
        const char* relative;
        const char* resolved;
    } const cases[] = {
        {"/books/a/book.html", "../css/s.css", "/books/css/s.css"},
        {"/books/a/book.html", "s.css", "/books/a/s.css"},
        {"/a/b/c.html", "../../x/./y.css", "/x/y.css"},
        {"OEBPS/ch1.xhtml", "../images/i.png", "images/i.png"},
        {"/a/b", "/c", "/c"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.resolved, utf8(LVResolveDotSegments(String32(c.base), String32(c.relative)))) << c.relative;
}

// A picture written into its link has a "/" every few dozen characters: the time must not grow with their square.
TEST(Paths, ResolveLongLinks)
{
    // Each "a/../" enters a directory and leaves it again, so a million characters must resolve to
    // the unchanged base. The base ends in a delimiter, which lets both functions start from the
    // same directory.
    constexpr int kSegments = 200'000;
    String32 link;
    link.reserve(5 * kSegments);
    for (int i = 0; i < kSegments; ++i)
        link += U"a/../";
    const String32 base(U"/books/a/");
    EXPECT_EQ("/books/a/", utf8(LVResolveDotSegments(base, link)));
    EXPECT_EQ("/books/a/", utf8(LVJoinRelativePath(base, link)));
}

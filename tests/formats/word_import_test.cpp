// Word documents as the view opens them. What becomes of their content is tested in tests/worddoc.
#include <gtest/gtest.h>

#include "bench/support/book_viewer.h"
#include "worddoc/word_files.h"

using namespace word_files;

TEST(WordImport, TheViewOpensADocumentWhateverItsName)
{
    BookViewer viewer;
    ASSERT_TRUE(viewer.open(streamOf(Word97File().paragraph(u"one\r").paragraph(u"два\r").bytes()), U"book.txt"));
    EXPECT_EQ(viewer.visibleText(), "one\nдва\n");
    EXPECT_EQ(utf8(viewer.view.bookTitle()), ""); // so that the file's name stands in its place
}

TEST(WordImport, TheViewSaysThatADocumentIsProtected)
{
    Word97File file;
    put(file.header, 11, "\3");
    BookViewer viewer;
    EXPECT_FALSE(viewer.open(streamOf(file.paragraph(u"secret\r").bytes()), U"book.doc"));
    EXPECT_EQ(utf8(viewer.failure), "This book has copy protection and can't be opened.");
    viewer.failure = {};

    const Bytes docx = compoundFile({{u"EncryptionInfo", "info"}, {u"EncryptedPackage", "secret"}});
    EXPECT_FALSE(viewer.open(streamOf(docx), U"book.docx"));
    EXPECT_EQ(utf8(viewer.failure), "This book has copy protection and can't be opened.");
}

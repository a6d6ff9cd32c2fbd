// A view on small books that the tests make, in files of a temporary folder.
#pragma once

#include <gtest/gtest.h>

#include "bench/support/book_viewer.h"
#include "support/temporary_directory.h"
#include "support/texts.h"

// A FictionBook whose chapters have titles and numbered paragraphs; each chapter begins with a link to the next one.
inline std::string novel(int chapters = 4, int paragraphs = 30)
{
    std::string xml =
        "<?xml version='1.0' encoding='utf-8'?><FictionBook xmlns:l='http://www.w3.org/1999/xlink'>"
        "<description><title-info><author><first-name>Ann</first-name><last-name>Lee</last-name></author>"
        "<book-title>Tides</book-title><sequence name='Sea' number='2'/></title-info></description><body>";
    for (int chapter = 1; chapter <= chapters; ++chapter) {
        const std::string c = std::to_string(chapter);
        // The remainder leads the link of the last chapter back to the first: with 4 chapters,
        // chapter 4 links to 4 % 4 + 1 = 1.
        xml += "<section id='c" + c + "'><title><p>Chapter " + c + "</p></title><p>See <a l:href='#c" +
               std::to_string(chapter % chapters + 1) +
               "'>the next</a> or <a l:href='https://example.org/'>more</a>.</p>";
        for (int paragraph = 1; paragraph <= paragraphs; ++paragraph) {
            // The space behind the number ends it, so a search for "c1p1 " does not find paragraph
            // 11.
            xml +=
                "<p>Paragraph c" + c + "p" + std::to_string(paragraph) +
                " begins here. The water rose over the stones and fell back again. Incomprehensibly, nobody spoke.</p>";
        }
        xml += "</section>";
    }
    return xml + "</body></FictionBook>";
}

// GoogleTest makes a new object for each test, so the folder and the viewer are not shared. SetUp
// opens the novel, and a later open() replaces it in the same viewer.
class ViewFixture : public testing::Test {
protected:
    bool open(const std::string& name, const std::string& bytes)
    {
        writeFile(folder.file(name), bytes);
        return viewer.open(folder.file(name));
    }
    void SetUp() override { ASSERT_TRUE(open("tides.fb2", novel())); }

    bool shows(const std::string& words) { return utf8(view.pageText()).find(words) != std::string::npos; }
    void set(const Char8* key, const char* value) { EXPECT_TRUE(view.applyOneProp(key, String32(value))) << key; }

    std::string pixels()
    {
        // The reference keeps the picture alive while its rows are copied into the returned
        // string, which stays valid when the view draws again.
        const LVRef<PageImageHolder> image = view.pageImageFor(0);
        const LVDrawBuf& buffer = *image->drawBuffer();
        return {reinterpret_cast<const char*>(buffer.rowPointer(0)), size_t(buffer.rowBytes() * buffer.bufferHeight())};
    }

    // The order of these members matters: the folder is destroyed after the viewer that has a file
    // of it open, and the reference can be bound only once the viewer exists.
    TemporaryDirectory folder;
    BookViewer viewer{400, 600, 20};
    LVDocView& view = viewer.view;
};

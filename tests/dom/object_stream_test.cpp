/*
 * Opens the objects that a book refers to and checks their bytes: blobs, base64 elements, data
 * URLs and files of the book's archive. An image node is tested on top of this, since its source
 * is found through the same references and then measured and decoded. Helpers read a stream to its
 * end, collect decoded pixels and give a document an archive built in memory.
 */
#include "dom/object_stream.h"

#include <gtest/gtest.h>

#include "stream/zip/zip_archive.h"
#include "support/parsed_document.h"
#include "support/texts.h"
#include "support/zip_writer.h"

namespace {

// A black picture of 3 x 2 pixels.
const std::string kGifInBase64 = "R0lGODlhAwACAIAAAAAAAP///ywAAAAAAwACAAACAoRfADs=";

std::string contentOf(const LVStreamRef& stream)
{
    // A missing stream gets a text of its own, so it cannot be mistaken for an object without
    // content.
    if (!stream)
        return "(none)";
    // The buffer is sized for the whole stream and then cut to what was read. After a move to
    // 20001 it therefore holds only the rest.
    std::string bytes(stream->GetLength(), '\0');
    bytes.resize(stream->ReadFully(bytes.data(), uint32_t(bytes.size())));
    return bytes;
}

std::vector<Color32> decodedPixels(LVImageSource& image)
{
    // Appends each row as it arrives, so the length of the result is width times height if every
    // line was delivered.
    struct Collector : LVImageDecoderCallback {
        void beginDecode(LVImageSource&) override {}
        bool lineDecoded(LVImageSource& source, int, const Color32* row) override
        {
            pixels.insert(pixels.end(), row, row + source.imageWidth());
            return true;
        }
        void endDecode(LVImageSource&, bool) override {}

        std::vector<Color32> pixels;
    } collector;
    EXPECT_TRUE(image.decodeTo(&collector));
    return collector.pixels;
}

void giveFiles(ldomDocument& document, const std::vector<ZipMember>& files)
{
    document.setContainer(LVOpenArchiveFromStream(streamOf(makeZip(files))));
}

} // namespace

TEST(ObjectStream, OpensEveryKindOfReference)
{
    // The texts of the last element join to QUJDQUI=QUJD, with the line break, the space and the
    // inner tags ignored. The padding ends the data, so the result is ABC and AB, and the final
    // QUJD is not read.
    const auto book = parseXml("<a><binary id='whole'>QUJD</binary><binary id='empty'> </binary>"
                               "<binary id='split'>QU\n<b>J</b>D Q<b/>UI=QUJD</binary></a>");
    book->addBlob(reinterpret_cast<const uint8_t*>("blob"), 4, U"@blob#x");
    book->docProps()->putCharsText("doc.file.name", "book.html");
    book->docProps()->putCharsText("doc.file.code.base", "text/");
    // File names are looked up below the code base "text/", then in a folder named after the book,
    // book_img for book.html. The file at the root of the archive is not found.
    giveFiles(*book, {{"text/a.png", "beside"}, {"text/book_img/b.png", "apart"}, {"c.png", "elsewhere"}});

    // A data URL needs base64 or the plain marker: the PNG with neither is refused, as is the one
    // with an overlong type.
    const std::pair<std::string, std::string> cases[] = {
        {"@blob#x", "blob"},
        {"@blob#y", "(none)"},
        {"#whole", "ABC"},
        {"#split", "ABCAB"},
        {"#empty", "(none)"},
        {"#absent", "(none)"},
        {"#", "(none)"},
        {"data:image/png;base64,QQ==", "A"},
        {"data:image/svg;-zr-plain,é", "é"},
        {"data:image/png,QQ==", "(none)"},
        {"data:image/" + std::string(40, 'x') + ";base64,QQ==", "(none)"},
        {"a.png", "beside"},
        {"b.png", "apart"},
        {"c.png", "(none)"},
    };
    for (const auto& [name, content] : cases)
        EXPECT_EQ(contentOf(book->openObjectStream(text32(name))), content) << name;
}

TEST(ObjectStream, SeeksBackInALongBase64Element)
{
    std::string encoded, decoded;
    for (int i = 0; i < 30000; ++i) {
        // Every seventh group ends with a line break, so the place of a byte in the text cannot be
        // had by multiplying its offset by 4/3.
        encoded += i % 7 ? "QUJD" : "eHl6\n";
        decoded += i % 7 ? "ABC" : "xyz";
    }
    const auto book = parseXml("<binary id='long'>" + encoded + "</binary>");
    const LVStreamRef stream = book->openObjectStream(U"#long");
    ASSERT_EQ(contentOf(stream), decoded);
    // The stream has just been read to its end, so this goes backwards, to the start of group
    // 6667.
    ASSERT_EQ(stream->MoveTo(20001), 20001u);
    EXPECT_EQ(contentOf(stream), decoded.substr(20001));
}

TEST(NodeImage, KnowsItsSizeAndDecodesWhenAsked)
{
    const auto book = parseXml("<a><image id='one' href='#pic'/><image id='again' href='#pic'/><image id='lost' "
                               "href='#none'/><p id='text' href='#pic'/><binary id='pic'>" +
                               kGifInBase64 + "</binary></a>");
    const ImageSourceRef image = book->elementById(U"one")->openImageSource();
    ASSERT_TRUE(image);
    EXPECT_EQ(image->imageWidth(), 3);
    EXPECT_EQ(image->imageHeight(), 2);
    EXPECT_EQ(decodedPixels(*image), std::vector<Color32>(6, 0x000000));

    // Two nodes with the same reference share one image object.
    EXPECT_EQ(book->elementById(U"again")->openImageSource(), image) << "a picture is measured once";
    EXPECT_FALSE(book->elementById(U"lost")->openImageSource());
    // An href alone is not enough: the paragraph points at the same picture but is not an image
    // element.
    EXPECT_FALSE(book->elementById(U"text")->openImageSource());
}

TEST(NodeImage, TriesItsReferenceDecodedAndThenAsItStands)
{
    const auto book = parseXml("<a><img id='decoded' src='a%20b.gif'/><img id='raw' src='c%20d.gif'/></a>");
    // Taken from a data URL, which works before the document has an archive.
    const std::string gif = contentOf(book->openObjectStream(text32("data:image/gif;base64," + kGifInBase64)));
    // The first name matches once %20 has become a space. The second exists only with the %20 in
    // it, so the decoded name fails and the reference has to be tried as written.
    giveFiles(*book, {{"a b.gif", gif}, {"c%20d.gif", gif}});

    EXPECT_EQ(contentOf(book->elementById(U"decoded")->openImageStream()), gif);
    for (const Char32* id : {U"decoded", U"raw"}) {
        const ImageSourceRef image = book->elementById(id)->openImageSource();
        ASSERT_TRUE(image);
        EXPECT_EQ(decodedPixels(*image).size(), 6u);
    }
}

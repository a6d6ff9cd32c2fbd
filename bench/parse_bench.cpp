// How fast a book's text comes from its file to whoever receives it: opening, encoding detection, decoding, parsing.
//
//     parse_bench [--text OUT] FILE...
//
// A member of an archive is named "book.epub@/OEBPS/chapter.xhtml". OUT gets the text as it was received, as UTF-8.
#include <chrono>
#include <cstdio>
#include <memory>
#include <string_view>

#include "core/text/string_convert.h"
#include "stream/open_path.h"
#include "stream/parser/html_parser.h"
#include "stream/parser/xml_parser.h"
#include "stream/plain_text/text_parser.h"
#include "stream/plain_text/text_parser_variants.h"
#include "stream/tcr_stream.h"
#include "stream/zip/zip_archive.h"

namespace {

class CountingReceiver : public LVXMLParserCallback {
public:
    explicit CountingReceiver(FILE* textFile) : _textFile(textFile) {}

    ldomNode* OnTagOpen(const Char32*, const Char32*) override
    {
        ++events;
        return nullptr;
    }
    void OnTagAttribute(const Char32*, const Char32*, const Char32*) override { ++events; }
    void OnTagBody() override { ++events; }
    void OnTagClose(const Char32*, const Char32*, bool) override { ++events; }
    void OnTextData(const Char32* text, int length, uint32_t) override
    {
        ++events;
        characters += length;
        if (_textFile) {
            const String8 utf8 = string32ToUtf8(String32(text, length));
            fwrite(utf8.data(), 1, size_t(utf8.length()), _textFile);
        }
    }

    long events = 0;
    long characters = 0;

private:
    FILE* _textFile; // null when only the numbers are wanted
};

LVStreamRef openBook(const String32& path)
{
    String32 archivePath;
    String32 member;
    LVStreamRef stream;
    if (LVSplitArchiveItemPath(path, archivePath, member)) {
        LVContainerRef archive = LVOpenArchiveFromStream(LVOpenPathStream(archivePath, OpenRead));
        if (archive)
            stream = archive->OpenItemStream(member, OpenRead);
    } else {
        stream = LVOpenPathStream(path, OpenRead);
    }
    LVStreamRef unpacked = stream ? LVWrapTcrStream(stream) : nullptr;
    return unpacked ? unpacked : stream;
}

// The first parser that recognises the text, as when a book is opened. The last one accepts everything.
std::unique_ptr<LVTextFileBase> findParser(const LVStreamRef& stream, LVXMLParserCallback* receiver)
{
    std::unique_ptr<LVTextFileBase> parsers[] = {
        std::make_unique<LVXMLParser>(stream, receiver, true, false),
        std::make_unique<LVHTMLParser>(stream, receiver),
        std::make_unique<LVTextParser>(stream, receiver, false),
        std::make_unique<LVTextRobustParser>(stream, receiver, false),
    };
    for (std::unique_ptr<LVTextFileBase>& parser : parsers) {
        if (parser->detectFormat())
            return std::move(parser);
    }
    return nullptr;
}

bool measure(const char* path, FILE* textFile)
{
    const auto start = std::chrono::steady_clock::now();
    const LVStreamRef stream = openBook(utf8ToString32(path));
    CountingReceiver receiver(textFile);
    const std::unique_ptr<LVTextFileBase> parser = stream ? findParser(stream, &receiver) : nullptr;
    if (!parser || !parser->parseDocument()) {
        fprintf(stderr, "%s: cannot be read\n", path);
        return false;
    }
    const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - start;

    printf("%s: encoding %s, %ld events, %ld characters, %.1f MB/s\n", path,
           string32ToUtf8(parser->encodingName()).data(), receiver.events, receiver.characters,
           stream->GetLength() / seconds.count() / 1e6);
    return true;
}

} // namespace

int main(int argc, char** argv)
{
    int firstFile = 1;
    FILE* textFile = nullptr;
    if (argc > 2 && std::string_view(argv[1]) == "--text") {
        textFile = fopen(argv[2], "w");
        if (!textFile) {
            perror(argv[2]);
            return 1;
        }
        firstFile = 3;
    }
    if (firstFile >= argc || argv[firstFile][0] == '-') {
        fprintf(stderr, "usage: parse_bench [--text OUT] FILE...\n");
        return 1;
    }

    bool isAllRead = true;
    for (int i = firstFile; i < argc; ++i)
        isAllRead = measure(argv[i], textFile) && isAllRead;
    if (textFile && fclose(textFile) != 0) {
        perror(argv[2]);
        return 1;
    }
    return isAllRead ? 0 : 1;
}

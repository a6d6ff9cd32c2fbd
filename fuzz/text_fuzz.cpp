// XML, HTML, plain text and PML in any encoding, through each parser that accepts them.
#include "harness.h"
#include "stream/parser/html_parser.h"
#include "stream/plain_text/text_parser.h"

namespace {

void parse(LVFileFormatParser&& parser)
{
    if (parser.detectFormat())
        parser.parseDocument();
}

} // namespace

int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    LVXMLParserCallback receiver;
    parse(LVXMLParser(inputStream(data, size), &receiver, true, false));
    parse(LVHTMLParser(inputStream(data, size), &receiver));
    parse(LVTextParser(inputStream(data, size), &receiver, size % 2 == 0));
    return 0;
}

// The XML reader with HTML's habits: names in lower case, the encoding of a meta element, recognition by content or by
// the file's extension.
#pragma once

#include "stream/parser/xml_parser.h"

class LVHTMLParser : public LVXMLParser {
public:
    LVHTMLParser(LVStreamRef stream, LVXMLParserCallback* callback);

    bool detectFormat() override;
};

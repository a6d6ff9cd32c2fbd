/*
 * Builds FB2 markup from UTF-8 strings; plain text is escaped by way of UTF-32, while
 * wrapTextAsFb2() inserts its fragment as it is, so text must be escaped beforehand.
 */
#include "app/fb2_fragment.h"

#include "core/text/string_convert.h"
#include "stream/parser/text_references.h"

String8 wrapTextAsFb2(const String8& fragment)
{
    return String8("<?xml version=\"1.0\" encoding=\"UTF-8\"?><FictionBook><body>") + fragment +
           "</body></FictionBook>";
}

String8 fb2Text(const String8& text)
{
    return fb2Text(utf8String8ToString32(text));
}

String8 fb2Text(const String32& text)
{
    return string32ToUtf8(escapeMarkup(text));
}

String8 fb2Title(const String8& text)
{
    return String8("<title><p>") + fb2Text(text) + "</p></title>";
}

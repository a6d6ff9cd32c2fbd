// The names that every book knows, with their fixed ids: elements, attributes and namespaces. An id is spelled like its
// name (`ElementId::emptyLine` for "empty-line"); the numbers stand in cache files, so new names go to the end.
#pragma once

#include <cstdint>

enum class Display : uint8_t;
enum class WhiteSpace : uint8_t;

// clang-format off
namespace ElementId {
enum : uint16_t {
    autoBoxing = 1, tabularBox, rubyBox, mathBox, floatBox, inlineBox, pseudoElem, DocFragment, xml, xmlStylesheet,
    html, head, title, style, script, base, basefont, bgsound, meta, link, body, hr, svg, form, pre, blockquote, div,
    h1, h2, h3, h4, h5, h6, p, output, section, ol, ul, li, dl, dt, dd, table, caption, colgroup, col, thead, tbody,
    tfoot, tr, th, td, address, article, aside, canvas, fieldset, figcaption, figure, footer, header, hgroup, legend,
    main, nav, noscript, video, center, dir, menu, noframes, listing, textarea, plaintext, xmp, details, dialog,
    summary, frame, frameset, iframe, noembed, templateElement, select, button, marquee, applet, object, optgroup,
    option, map, area, track, embed, input, keygen, param, audio, source, picture, wbr, img, a, b, big, code, em,
    font, i, nobr, s, small, strike, strong, tt, u, acronym, bdi, bdo, br, cite, del, dfn, emphasis, ins, kbd, q,
    samp, span, sub, sup, var, ruby, rbc, rb, rtc, rt, rp, switchElement, caseElement, defaultElement, FictionBook,
    annotation, author, coverpage, epigraph, part, poem, stanza, binary, description, genre, stylesheet, spacing,
    strikethrough, underline, image, city, date, email, history, id, isbn, keywords, lang, nickname, publisher,
    sequence, subtitle, v, version, year, documentInfo, emptyLine, publishInfo, srcTitleInfo, titleInfo, firstName,
    lastName, middleName, bookName, bookTitle, customInfo, homePage, programUsed, srcLang, srcOcr, srcUrl, textAuthor,
    math, mglyph, mi, mn, mo, mtext, mspace, ms, mrow, mstyle, merror, mphantom, mpadded, menclose, mfenced, mfrac,
    msqrt, mroot, munder, mover, munderover, msub, msup, msubsup, mmultiscripts, mprescripts, none, mtable, mtr,
    mlabeledtr, mtd, maligngroup, malignmark, mstack, mlongdiv, msgroup, msrow, mscarries, mscarry, msline, maction,
    semantics, annotationXml,
};
}

namespace AttributeId {
enum : uint16_t {
    id = 1, classAttribute, value, name, number, href, type, mode, price, style, width, height, colspan, rowspan,
    rbspan, align, valign, currency, version, encoding, l, xmlns, genre, xlink, link, xsi, schemaLocation, include,
    includeAll, contentType, StyleSheet, title, subtitle, suptitle, start, reversed, role, dir, lang, recindex,
    requiredNamespace, T, Before, After, ParserHint, NonLinear, acceptCharset, alt, background, bgcolor, border,
    cellpadding, cellspacing, clear, color, cols, disabled, face, hidden, hspace, httpEquiv, nowrap, readonly, rel,
    rows, rules, scheme, selected, src, tabindex, target, vspace, wrap, MT, MD, MS, MN, ML, MR, Memb, Mform, Mlargeop,
    Mtransform, Msymmetric, hasHstretch, Msubsup, Maccent, Maccentunder, display, mathcolor, mathbackground, mathsize,
    mathvariant, form, stretchy, symmetric, largeop, movablelimits, accent, lspace, rspace, maxsize, minsize,
    linebreak, depth, lquote, rquote, linethickness, bevelled, numalign, denalign, displaystyle, open, close,
    separators, notation, voffset, accentunder, columnalign, columnlines, columnspan, frame, rowalign, rowlines,
};
}

namespace NamespaceId {
enum : uint16_t {
    none = 0, l, xsi, xmlns, xlink, xs, epub,
    any = 0xFFFF, // in a query: whatever namespace
};
}
// clang-format on

constexpr uint16_t kFirstUnknownNameId = 512; // of the elements and attributes that a book brings along

// The wrappers that layout puts around content, autoBoxing to inlineBox.
constexpr bool isBoxElementId(uint16_t id)
{
    return id >= ElementId::autoBoxing && id <= ElementId::inlineBox;
}

// What an element is like before any stylesheet speaks.
struct ElementDefaultProps {
    bool allowText; // character data written into it stays in the document
    bool isObject;  // an image
    Display display;
    WhiteSpace whiteSpace;

    bool operator==(const ElementDefaultProps&) const = default;
};

// Lists of names end with an entry of id 0.
struct ElementNameEntry {
    uint16_t id;
    const char* name;
    ElementDefaultProps defaults;
};

struct NameEntry {
    uint16_t id;
    const char* name;
};

extern const ElementNameEntry builtinElementNames[];
extern const NameEntry builtinAttributeNames[];
extern const NameEntry builtinNamespaceNames[];

#!/usr/bin/env python3
"""Writes src/graphics/fonts/generated/iso_code_tables.cpp and orthographies.cpp.

Reads alphabets.txt and what the Debian packages iso-codes, unicode-data and unicode-cldr-core install.
"""

import json
import re
import unicodedata
from pathlib import Path
from xml.etree import ElementTree

TOOLS = Path(__file__).resolve().parent
FONTS = TOOLS.parent / "src/graphics/fonts/generated"
ISO_CODES = Path("/usr/share/iso-codes/json")
UNICODE = Path("/usr/share/unicode")
CLDR_LOCALES = UNICODE / "cldr/common/main"

CHARS_PER_PAGE = 256

# Codes that the standards have withdrawn and books still carry.
WITHDRAWN_LANGUAGES = [{"alpha_3": "mol", "alpha_2": "mo", "name": "Moldavian"}]
WITHDRAWN_REGIONS = ["AN"]


# -- the code tables ---------------------------------------------------------------------------------------------------

def iso_table(standard):
    return json.loads((ISO_CODES / f"iso_{standard}.json").read_text())[standard]


def text_table(name, rows):
    """A table as one text of sorted lines: no pointers to relocate, and its rows are found by bisection."""
    lines = "\n".join(f'    "{row}\\n"' for row in sorted(rows, key=lambda row: row.encode()))
    return f"\nconstinit const std::string_view {name} =\n{lines};\n"


def code_tables():
    languages = iso_table("639-3") + WITHDRAWN_LANGUAGES
    known = {row["alpha_3"] for row in languages}
    groups = [row for row in iso_table("639-2") if row["alpha_3"] not in known and len(row["alpha_3"]) == 3]
    in_639_2 = {row["alpha_3"] for row in iso_table("639-2")}

    # A code stands for one language whatever column it is from, so that the order of the columns does not matter.
    assert not known & {row.get("bibliographic") for row in languages}

    codes = []
    for row in languages:
        code = row["alpha_3"]
        bibliographic = row.get("bibliographic", code if code in in_639_2 else "")
        if bibliographic or "alpha_2" in row:
            codes.append(f'{code} {bibliographic} {row.get("alpha_2", "")}')

    aliases = dict(re.findall(r"^sc *; *(\w{4}) *; *(\w+)", (UNICODE / "PropertyValueAliases.txt").read_text(), re.M))
    scripts = [f'{row["alpha_4"]} {row["numeric"]} {aliases.get(row["alpha_4"], "")} {row["name"]}'
               for row in iso_table("15924")]

    withdrawn = [row for row in iso_table("3166-3") if row["alpha_2"] in WITHDRAWN_REGIONS]
    regions = [f'{row["alpha_2"]} {row["alpha_3"]} {row["numeric"]} {row["name"]}'
               for row in iso_table("3166-1") + withdrawn]

    return [text_table("kIsoLanguages", (f'{row["alpha_3"]} {row["name"]}' for row in languages)),
            text_table("kIsoLanguageCodes", codes),
            text_table("kIsoLanguageGroups", (f'{row["alpha_3"]} {row.get("alpha_2", "")} {row["name"]}'
                                              for row in groups)),
            text_table("kIsoScripts", scripts),
            text_table("kIsoRegions", regions)]


# -- the characters of a language --------------------------------------------------------------------------------------

def parse_character_set(text):
    """The code points of a set in CLDR's notation: "[a-c {ch} \\u0301]"."""
    text = re.sub(r"\\u([0-9A-F]{4})", lambda match: chr(int(match[1], 16)), text.strip()[1:-1])
    chars = set()
    for sequence, first, last, single in re.findall(r"\{([^}]*)\}|([^\s\\])-([^\s\\])|\\?(\S)", text):
        if first:
            chars.update(map(chr, range(ord(first), ord(last) + 1)))
        else:
            chars.update(unicodedata.normalize("NFC", sequence or single))
    return {char for char in chars if unicodedata.category(char) != "Cn"}


def cldr_characters(locale):
    root = ElementTree.parse(CLDR_LOCALES / f"{locale}.xml").getroot()
    main = [element.text for element in root.iterfind("characters/exemplarCharacters") if "type" not in element.attrib]
    if not main:
        raise SystemExit(f"{locale}: CLDR has no characters")
    # Digits and signs are not what tells a language, and books write the apostrophe letters as quotation marks.
    return {char for char in parse_character_set(main[0])
            if unicodedata.category(char)[0] in "LM" and char not in "\u02BB\u02BC"}


def with_capitals(chars):
    capitals = {char.upper() for char in chars}
    capitals = {char for char in capitals if len(char) == 1}
    capitals -= set(map(chr, range(0x1C90, 0x1CC0)))  # Georgian is written without capitals
    if "ı" in chars:
        capitals.add("İ")
    return {char.replace("ӏ", "Ӏ") for char in chars | capitals}  # the palochka looks alike in both cases


def codec_characters(codec, lead_bytes, trail_bytes=range(0x40, 0xFF)):
    chars = set()
    for lead in lead_bytes:
        for trail in trail_bytes:
            chars.update(bytes([lead, trail]).decode(codec, errors="ignore"))
    return {char for char in chars if not char.isascii()}


def ideographs(codec, lead_bytes):
    return {char for char in codec_characters(codec, lead_bytes)
            if unicodedata.name(char, "").startswith("CJK UNIFIED IDEOGRAPH") and char <= "\uFFFF"}


def japanese():  # kana and the first level of JIS X 0208
    return set("\u3000、。々〇ー") | codec_characters("euc_jp", [0xA4, 0xA5]) | ideographs("euc_jp", range(0xB0, 0xD0))


def korean():  # the syllables of KS X 1001 and the letters they are made of
    return codec_characters("euc_kr", range(0xB0, 0xC9)) | codec_characters("euc_kr", [0xA4], range(0xA1, 0xD4))


def emoji():  # the first generations, which every font with emoji has
    data = (UNICODE / "emoji/emoji-data.txt").read_text()
    chars = set()
    for first, last in re.findall(r"^(\w+)(?:\.\.(\w+))? *; Emoji_Presentation *# E(?:0\.|1\.0)", data, re.M):
        chars.update(map(chr, range(int(first, 16), int(last or first, 16) + 1)))
    return chars


SPECIAL_SETS = {
    "japanese": japanese,
    "korean": korean,
    "emoji": emoji,
    "simplified_chinese": lambda: ideographs("gb2312", range(0xB0, 0xF8)),
    "traditional_chinese": lambda: ideographs("big5", range(0xA4, 0xFA)),
    "hong_kong_chinese": lambda: ideographs("big5hkscs", range(0x87, 0xFF)),
}


def read_orthographies():
    orthographies = {}
    for line in (TOOLS / "alphabets.txt").read_text().splitlines():
        if line.startswith("#"):
            continue
        tag, _, source = line.partition(" ")
        if source.startswith("["):
            chars = with_capitals(parse_character_set(source))
        elif source.startswith("@"):
            chars = SPECIAL_SETS[source[1:]]()
        else:
            names = source.removeprefix("= ").split() or [tag]
            chars = set()
            for name in names:
                chars |= orthographies.get(name) or with_capitals(cldr_characters(name))
        orthographies[tag] = chars
    return orthographies


def orthography_tables(orthographies):
    """Orthographies as lists of pages, a page as a bitmap; equal lists and equal bitmaps are stored once."""
    bitmaps, pages, page_lists, rows = {}, [], {}, []
    for tag, chars in orthographies.items():
        masks = {}
        for char in sorted(map(ord, chars)):
            page, bit = divmod(char, CHARS_PER_PAGE)
            masks[page] = masks.get(page, 0) | 1 << bit
        page_list = tuple((page, bitmaps.setdefault(mask, len(bitmaps))) for page, mask in masks.items())
        if page_list not in page_lists:
            page_lists[page_list] = len(pages)
            pages += page_list
        rows.append(f'{{"{tag}", {page_lists[page_list]}, {len(page_list)}}}, // {len(chars)} characters')

    words = [", ".join(f"0x{mask >> shift & 0xFFFFFFFF:08X}" for shift in range(0, CHARS_PER_PAGE, 32))
             for mask in bitmaps]
    page_rows = [", ".join(f"{{0x{page:03X}, {bitmap}}}" for page, bitmap in pages[start:start + 8]) + ","
                 for start in range(0, len(pages), 8)]
    return [data_table("Orthography kOrthographies", rows),
            f"const size_t kOrthographyCount = {len(rows)};\n",
            data_table("OrthographyPage kOrthographyPages", page_rows),
            data_table("CharBitmap kOrthographyBitmaps", (f"{{{row}}}," for row in words))]


def data_table(declaration, rows):
    return f"\nconst {declaration}[] = {{\n" + "".join(f"    {row}\n" for row in rows) + "};\n"


def write_source(name, tables):
    (FONTS / f"{name}.cpp").write_text("// Made by tools/make_language_tables.py: change that, or tools/alphabets.txt.\n"
                                       "// clang-format off\n"
                                       f'#include "graphics/fonts/{name}.h"\n' + "".join(tables))


if __name__ == "__main__":
    write_source("iso_code_tables", code_tables())
    write_source("orthographies", orthography_tables(read_orthographies()))

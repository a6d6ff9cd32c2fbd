#!/usr/bin/env python3
"""Makes the reader's hyphenation dictionaries, and their licences, from Debian's hyphen-* packages.

usage: make_hyphenation_patterns.py OUTPUT_FOLDER
"""

import re
import shutil
import sys
from pathlib import Path
from xml.sax.saxutils import escape

SOURCES = Path("/usr/share/hyphen")
PACKAGE_DOCUMENTS = Path("/usr/share/doc")
MAX_LETTERS = 35  # MAX_PATTERN_SIZE of the reader
FEWEST_LETTERS = 2  # before and after a break

# Package, source file, language tag, title. A book finds its dictionary by the tag, so the usual variety of a language
# has the bare code; only "en-US" is known to the reader by its full tag.
DICTIONARIES = [
    ("be", "be_BY", "be", "Belarusian"),
    ("bg", "bg_BG", "bg", "Bulgarian"),
    ("ca", "ca_ES", "ca", "Catalan"),
    ("cs", "cs_CZ", "cs", "Czech"),
    ("da", "da_DK", "da", "Danish"),
    ("de", "de_DE", "de", "German"),
    ("el", "el_GR", "el", "Greek"),
    ("en-gb", "en_GB", "en-GB", "English (UK)"),
    ("en-us", "en_US", "en-US", "English (US)"),
    ("es", "es_ES", "es", "Spanish"),
    ("fr", "fr", "fr", "French"),
    ("hr", "hr_HR", "hr", "Croatian"),
    ("hu", "hu_HU", "hu", "Hungarian"),
    ("it", "it_IT", "it", "Italian"),
    ("lt", "lt_LT", "lt", "Lithuanian"),
    ("lv", "lv_LV", "lv", "Latvian"),
    ("nl", "nl_NL", "nl", "Dutch"),
    ("no", "nb_NO", "no", "Norwegian"),  # many books don't say which
    ("no", "nb_NO", "nb", "Norwegian (Bokmål)"),
    ("no", "nn_NO", "nn", "Norwegian (Nynorsk)"),
    ("pl", "pl_PL", "pl", "Polish"),
    ("pt-br", "pt_BR", "pt-BR", "Portuguese (Brazil)"),
    ("pt-pt", "pt_PT", "pt", "Portuguese"),
    ("ro", "ro_RO", "ro", "Romanian"),
    ("ru", "ru_RU", "ru", "Russian"),
    ("sk", "sk_SK", "sk", "Slovak"),
    ("sl", "sl_SI", "sl", "Slovenian"),
    ("sr", "sr_RS", "sr", "Serbian"),
    ("sr", "sr-Latn_RS", "sr-Latn", "Serbian (Latin)"),
    ("sv", "sv_SE", "sv", "Swedish"),
    ("uk", "uk_UA", "uk", "Ukrainian"),
]

KEYWORD_LINE = re.compile(r"(COMPOUND)?(LEFT|RIGHT)HYPHENMIN|NOHYPHEN|NEXTLEVEL")
WITHOUT_DIGITS = str.maketrans("", "", "0123456789")


def read_lines(path):
    """The lines behind the first, which names their encoding."""
    encoding, _, body = path.read_bytes().partition(b"\n")
    return [line.strip() for line in body.decode(encoding.decode().strip()).split("\n")]


def minimum(lines, keyword):
    given = [int(line.split()[1]) for line in lines if line.startswith(keyword)]
    return max(given[:1] + [FEWEST_LETTERS])


def is_pattern(line):
    """Comments are none, nor is a line without digits. A pattern with a "/" changes letters at the break."""
    if KEYWORD_LINE.match(line) or any(mark in line for mark in "%#/"):
        return False
    letters = line.translate(WITHOUT_DIGITS)
    return letters != line and len(letters) <= MAX_LETTERS and any(letter.isalpha() for letter in letters)


def patterns(lines):
    """The level before NEXTLEVEL only splits compounds into their words."""
    if "NEXTLEVEL" in lines:
        lines = lines[lines.index("NEXTLEVEL"):]
    return [line.replace(".", " ") for line in lines if is_pattern(line)]


def pattern_file(lines, tag, title):
    description = (f'<HyphenationDescription title="{title}" lang="{tag}" '
                   f'lefthyphenmin="{minimum(lines, "LEFTHYPHENMIN")}" '
                   f'righthyphenmin="{minimum(lines, "RIGHTHYPHENMIN")}"/>')
    elements = [f"<pattern>{escape(pattern)}</pattern>" for pattern in patterns(lines)]
    return "\n".join(['<?xml version="1.0" encoding="UTF-8"?>', "<hyphenation>", description, *elements,
                      "</hyphenation>\n"])


def main(output):
    for suffix, name, tag, title in DICTIONARIES:
        package = f"hyphen-{suffix}"
        source = SOURCES / f"hyph_{name}.dic"
        if not source.exists():
            sys.exit(f"{source} is missing: install the package {package}")
        licence_folder = output / "licenses" / package
        licence_folder.mkdir(parents=True, exist_ok=True)
        shutil.copyfile(PACKAGE_DOCUMENTS / package / "copyright", licence_folder / "copyright")
        text = pattern_file(read_lines(source), tag, title)
        (output / f"hyph-{tag.lower()}.pattern").write_text(text, encoding="utf-8")


if __name__ == "__main__":
    if len(sys.argv) != 2:
        sys.exit(__doc__)
    main(Path(sys.argv[1]))

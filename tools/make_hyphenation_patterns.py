#!/usr/bin/env python3
"""Makes the reader's hyphenation dictionaries, and their licences.

usage: make_hyphenation_patterns.py OUTPUT_FOLDER

Most come from TeX's collection, hyph-utf8: its plain files stand in data/hyphenation/ under our language tags.
LibreOffice's, in Debian's hyphen-* packages, serve where they are the better ones: the German and Spanish of these tear
words ("schwa-rz", "pr-óxima"), and the Greek doesn't know accents.
"""

import re
import shutil
import sys
from pathlib import Path
from xml.sax.saxutils import escape

TEX_SOURCES = Path(__file__).parent.parent / "data/hyphenation"
OFFICE_SOURCES = Path("/usr/share/hyphen")
PACKAGE_DOCUMENTS = Path("/usr/share/doc")
MAX_LETTERS = 35  # MAX_PATTERN_SIZE of the reader
FEWEST_LETTERS = 2  # before and after a break

# Language tag and title. A book finds its dictionary by the tag, so the usual variety of a
# language has the bare code; only "en-US" is known to the reader by its full tag.
TEX_DICTIONARIES = [
    ("be", "Belarusian"),
    ("bg", "Bulgarian"),
    ("ca", "Catalan"),
    ("cs", "Czech"),
    ("da", "Danish"),
    ("de", "German"),
    ("el", "Greek"),
    ("en-GB", "English (UK)"),
    ("es", "Spanish"),
    ("et", "Estonian"),
    ("eu", "Basque"),
    ("fi", "Finnish"),
    ("fr", "French"),
    ("gl", "Galician"),
    ("hr", "Croatian"),
    ("hu", "Hungarian"),
    ("is", "Icelandic"),
    ("it", "Italian"),
    ("la", "Latin"),
    ("lt", "Lithuanian"),
    ("lv", "Latvian"),
    ("nl", "Dutch"),
    ("pl", "Polish"),
    ("pt", "Portuguese"),
    ("ro", "Romanian"),
    ("ru", "Russian"),
    ("sk", "Slovak"),
    ("sl", "Slovenian"),
    ("sr", "Serbian"),
    ("sr-Latn", "Serbian (Latin)"),
    ("tr", "Turkish"),
    ("uk", "Ukrainian"),
]

# Language tag, title, package, its file.
OFFICE_DICTIONARIES = [
    ("en-US", "English (US)", "hyphen-en-us", "en_US"),
    ("no", "Norwegian", "hyphen-no", "nb_NO"),  # many books don't say which
    ("nb", "Norwegian (Bokmål)", "hyphen-no", "nb_NO"),
    ("nn", "Norwegian (Nynorsk)", "hyphen-no", "nn_NO"),
    ("pt-BR", "Portuguese (Brazil)", "hyphen-pt-br", "pt_BR"),
    ("sv", "Swedish", "hyphen-sv", "sv_SE"),
]

FEWEST_LETTERS_BEHIND = {"en-GB": 3, "en-US": 3}

# Books of before 2007 write Romanian with cedillas.
OLDER_LETTERS = {"ro": str.maketrans("șț", "şţ")}

OFFICE_KEYWORD = re.compile(r"(COMPOUND)?(LEFT|RIGHT)HYPHENMIN|NOHYPHEN|NEXTLEVEL")
WITHOUT_DIGITS = str.maketrans("", "", "0123456789")


def is_pattern(text):
    letters = text.translate(WITHOUT_DIGITS)
    return letters != text and len(letters) <= MAX_LETTERS and any(letter.isalpha() for letter in letters)


def exception_pattern(word):
    """A hyphenated word as a pattern that outdoes all others."""
    return "." + re.sub(r"(?<=[^-])(-?)(?=[^-])", lambda gap: "9" if gap[1] else "8", word) + "."


def tex_patterns(tag):
    exceptions = TEX_SOURCES / f"{tag}.exceptions.txt"
    words = exceptions.read_text(encoding="utf-8").split() if exceptions.exists() else []
    patterns = (TEX_SOURCES / f"{tag}.patterns.txt").read_text(encoding="utf-8").split()
    return patterns + [exception_pattern(word) for word in words]


def office_patterns(name):
    """The first line names the encoding; comments and options follow."""
    encoding, _, body = (OFFICE_SOURCES / f"hyph_{name}.dic").read_bytes().partition(b"\n")
    lines = [line.strip() for line in body.decode(encoding.decode().strip()).split("\n")]
    return [line for line in lines if not OFFICE_KEYWORD.match(line) and not any(mark in line for mark in "%#/")]


def write_dictionary(output, tag, title, patterns):
    if tag in OLDER_LETTERS:
        patterns = list(dict.fromkeys(patterns + [pattern.translate(OLDER_LETTERS[tag]) for pattern in patterns]))
    description = (f'<HyphenationDescription title="{title}" lang="{tag}" lefthyphenmin="{FEWEST_LETTERS}" '
                   f'righthyphenmin="{FEWEST_LETTERS_BEHIND.get(tag, FEWEST_LETTERS)}"/>')
    elements = [f"<pattern>{escape(pattern.replace('.', ' '))}</pattern>" for pattern in patterns
                if is_pattern(pattern)]
    text = "\n".join(['<?xml version="1.0" encoding="UTF-8"?>', "<hyphenation>", description, *elements,
                      "</hyphenation>\n"])
    (output / f"hyph-{tag.lower()}.pattern").write_text(text, encoding="utf-8")


def main(output):
    licences = output / "licenses"
    licences.mkdir(parents=True, exist_ok=True)

    for tag, title in TEX_DICTIONARIES:
        write_dictionary(output, tag, title, tex_patterns(tag))
        shutil.copyfile(TEX_SOURCES / f"{tag}.licence.txt", licences / f"hyph-{tag.lower()}.txt")

    for tag, title, package, name in OFFICE_DICTIONARIES:
        if not (OFFICE_SOURCES / f"hyph_{name}.dic").exists():
            sys.exit(f"install the package {package}")
        write_dictionary(output, tag, title, office_patterns(name))
        shutil.copyfile(PACKAGE_DOCUMENTS / package / "copyright", licences / f"hyph-{tag.lower()}.txt")


if __name__ == "__main__":
    if len(sys.argv) != 2:
        sys.exit(__doc__)
    main(Path(sys.argv[1]))

#!/usr/bin/env python3
"""Makes the reader's hyphenation dictionaries, and their licences, from Debian's packages.

usage: make_hyphenation_patterns.py OUTPUT_FOLDER

Most come from TeX's own collection, which a package of Rust sources carries as plain files. LibreOffice's, in the
hyphen-* packages, serve where they are the better ones: the German and Spanish of these tear words ("schwa-rz",
"pr-óxima"), and the Greek doesn't know accents.
"""

import re
import shutil
import sys
from pathlib import Path
from xml.sax.saxutils import escape

TEX_PACKAGE = "librust-hyphenation-dev"
TEX_SOURCES = Path("/usr/share/cargo/registry")
OFFICE_SOURCES = Path("/usr/share/hyphen")
PACKAGE_DOCUMENTS = Path("/usr/share/doc")
MAX_LETTERS = 35  # MAX_PATTERN_SIZE of the reader
FEWEST_LETTERS = 2  # before and after a break

# Language tag, title, file in the collection. A book finds its dictionary by the tag, so the usual variety of a
# language has the bare code; only "en-US" is known to the reader by its full tag.
TEX_DICTIONARIES = [
    ("be", "Belarusian", "be"),
    ("bg", "Bulgarian", "bg"),
    ("ca", "Catalan", "ca"),
    ("cs", "Czech", "cs"),
    ("da", "Danish", "da"),
    ("de", "German", "de-1996"),
    ("el", "Greek", "el-monoton"),
    ("en-GB", "English (UK)", "en-gb"),
    ("es", "Spanish", "es"),
    ("et", "Estonian", "et"),
    ("eu", "Basque", "eu"),
    ("fi", "Finnish", "fi"),
    ("fr", "French", "fr"),
    ("gl", "Galician", "gl"),
    ("hr", "Croatian", "hr"),
    ("hu", "Hungarian", "hu"),
    ("is", "Icelandic", "is"),
    ("it", "Italian", "it"),
    ("la", "Latin", "la"),
    ("lt", "Lithuanian", "lt"),
    ("lv", "Latvian", "lv"),
    ("nl", "Dutch", "nl"),
    ("pl", "Polish", "pl"),
    ("pt", "Portuguese", "pt"),
    ("ro", "Romanian", "ro"),
    ("ru", "Russian", "ru"),
    ("sk", "Slovak", "sk"),
    ("sl", "Slovenian", "sl"),
    ("sr", "Serbian", "sh-cyrl"),
    ("sr-Latn", "Serbian (Latin)", "sh-latn"),
    ("tr", "Turkish", "tr"),
    ("uk", "Ukrainian", "uk"),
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


def tex_patterns(folder, name):
    def words(kind):
        return (folder / f"hyph-{name}.{kind}.txt").read_text(encoding="utf-8").split()

    return words("pat") + [exception_pattern(word) for word in words("hyp")]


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

    collection = next(TEX_SOURCES.glob("hyphenation-[0-9]*/patterns"), None)
    if not collection:
        sys.exit(f"install the package {TEX_PACKAGE}")
    for tag, title, name in TEX_DICTIONARIES:
        write_dictionary(output, tag, title, tex_patterns(collection, name))
        shutil.copyfile(collection / f"hyph-{name}.lic.txt", licences / f"hyph-{tag.lower()}.txt")

    for tag, title, package, name in OFFICE_DICTIONARIES:
        if not (OFFICE_SOURCES / f"hyph_{name}.dic").exists():
            sys.exit(f"install the package {package}")
        write_dictionary(output, tag, title, office_patterns(name))
        shutil.copyfile(PACKAGE_DOCUMENTS / package / "copyright", licences / f"hyph-{tag.lower()}.txt")


if __name__ == "__main__":
    if len(sys.argv) != 2:
        sys.exit(__doc__)
    main(Path(sys.argv[1]))

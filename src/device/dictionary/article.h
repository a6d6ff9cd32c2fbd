// The entries of the device's dictionaries, and what is made of their text.
// In an article the character 2 begins italics, 3 bold type, 1 ends either, and a line feed ends a paragraph.
#pragma once

#include "core/text/string_classes.h"

// UTF-8. These are copies: what the device gives out is gone with its next look-up.
struct DictionaryEntry {
    String8 word;
    String8 article;
};

// For the body of an FB2 document. Markup in the article stays markup: some dictionaries rely on that.
String8 formatArticle(const DictionaryEntry& entry);

// Its beginning, as one line of plain text.
String32 articlePreview(const String8& article);

// The word that an article of Webster's dictionary refers to when it says nothing else, like "(n.) See Color."
String32 websterReference(const String8& article);

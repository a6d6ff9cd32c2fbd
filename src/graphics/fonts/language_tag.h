// A BCP 47 language tag ("sr-Latn-RS", also "sr_latn_rs") taken apart with the ISO code tables.
// Used to ask which languages a font covers.
#pragma once

#include "core/text/string_classes.h"

struct LanguageTag {
    explicit LanguageTag(const String8& text);

    String8 toString() const; // the canonical form, "sr-Latn-RS"; empty for a tag without subtags

    // How near the other tag is: 0 another language, about 100 the same one, more and less by script and region.
    int matchScore(const LanguageTag& other) const;

    bool valid = false; // the whole tag was understood; an unknown language has the fields of "und"
    String8 text;

    String8 language;   // ISO 639-3, "srp"; for a group of languages ISO 639-2
    String8 language2B; // ISO 639-2, bibliographic and terminology code; may be empty, as all that follows
    String8 language2T;
    String8 language1; // ISO 639-1, "sr"
    String8 languageName;

    String8 script; // ISO 15924, "Latn"
    String8 scriptName;
    String8 scriptAlias; // Unicode's name for it
    int scriptNumber = 0;

    String8 regionName;
    String8 region2; // ISO 3166-1, "RS"
    String8 region3; // "SRB"
    int regionNumber = 0;

private:
    void parse();
    bool takeLanguage(std::string_view subtag);
    bool takeScript(std::string_view subtag);
    bool takeRegion(std::string_view subtag);
    void assignLanguage(std::string_view row);
};

/*
 * Builds the list of hyphenation choices and looks up entries in it. open() goes through a
 * directory: each item is judged by the ending of its name, a pattern file is also parsed for its
 * description, and add() takes the result unless its id is listed already; then the whole list is
 * sorted. The patterns themselves are not kept here, so the loader opens the file again when the
 * data of an id is asked for. The id is what ties a list entry to the method in use.
 */
#include "style/language/hyph_dictionary.h"

#include <algorithm>
#include <optional>

#include "core/log.h"
#include "core/paths.h"
#include "core/text/string_convert.h"
#include "core/translation/translator.h"
#include "stream/open_path.h"
#include "stream/stream_fragment.h"
#include "style/language/hyph_pattern_file.h"
#include "style/language/hyphenation_manager.h"
#include "style/language/text_language.h"

namespace {

using Kind = HyphDictionary::Kind;

// The titles of the installed pattern files, which hold them in English.
[[maybe_unused]] constexpr const char* kLanguageNames[] = {
    N_("Basque"),
    N_("Belarusian"),
    N_("Bulgarian"),
    N_("Catalan"),
    N_("Croatian"),
    N_("Czech"),
    N_("Danish"),
    N_("Dutch"),
    N_("English (UK)"),
    N_("English (US)"),
    N_("Estonian"),
    N_("Finnish"),
    N_("French"),
    N_("Galician"),
    N_("German"),
    N_("Greek"),
    N_("Hungarian"),
    N_("Icelandic"),
    N_("Italian"),
    N_("Latin"),
    N_("Latvian"),
    N_("Lithuanian"),
    N_("Norwegian"),
    N_("Norwegian (Bokmål)"),
    N_("Norwegian (Nynorsk)"),
    N_("Polish"),
    N_("Portuguese"),
    N_("Portuguese (Brazil)"),
    N_("Romanian"),
    N_("Russian"),
    N_("Serbian"),
    N_("Serbian (Latin)"),
    N_("Slovak"),
    N_("Slovenian"),
    N_("Spanish"),
    N_("Swedish"),
    N_("Turkish"),
    N_("Ukrainian"),
};

constexpr std::u32string_view kPalmSuffix = U"_hyphen_(Palm).pdb";
constexpr const Char32* kPalmTitleSuffix = U" (Palm)";

// The parser samples a long stretch of whatever it is given; the description is at the very beginning.
constexpr uint32_t kUsualHeaderSize = 1024;

// Nothing for a file that is no XML.
std::optional<HyphDescription> readDescription(const LVStreamRef& file)
{
    // A pattern met within the first 1024 bytes shows that the description before it was read
    // whole. With a longer header none is met, and the file is read in full below.
    if (file->GetLength() > kUsualHeaderSize) {
        HyphPatternReader reader;
        if (reader.read(LVStreamRef(new LVStreamFragment(file, 0, kUsualHeaderSize))) && reader.hasMetPattern())
            return reader.description();
        // The fragment read from this same stream, so the full read has to start again at the
        // first byte.
        file->MoveTo(0);
    }
    HyphPatternReader reader;
    return reader.read(file) ? std::optional(reader.description()) : std::nullopt;
}

std::optional<HyphDictionary> describePatternFile(const String32& name, const String32& path)
{
    const LVStreamRef file = LVOpenPathStream(path, OpenRead);
    if (!file) {
        ZRLog::writeError("Failed to open hyphenation dictionary: %s\n", string32ToUtf8(path).data());
        return std::nullopt;
    }
    const std::optional<HyphDescription> description = readDescription(file);
    // A file that is no XML is passed over without a log entry, unlike one whose description is
    // incomplete.
    if (!description)
        return std::nullopt;
    if (!description->isValid()) {
        ZRLog::writeError("Invalid/incomplete hyphenation dictionary in file \"%s\"!", string32ToUtf8(name).data());
        return std::nullopt;
    }
    // The title in the file is the key of its translation, so the list is later sorted by what the
    // reader sees.
    const String32 title = translateToString32(string32ToUtf8(description->title).data());
    return HyphDictionary{Kind::patternFile, title, name, description->language, path};
}

std::optional<HyphDictionary> describeFile(const String32& name, const String32& path)
{
    if (name.view().ends_with(kPalmSuffix)) {
        // "Russian_hyphen_(Palm).pdb" gets the title "Russian (Palm)" and the language "Ru", the
        // first two characters of its name. Nothing is read from the file here.
        const String32 title = name.substr(0, name.length() - int(kPalmSuffix.size())) + kPalmTitleSuffix;
        return HyphDictionary{Kind::palmDatabase, title, name, name.substr(0, 2), path};
    }
    return name.endsWithChars(U".pattern") ? describePatternFile(name, path) : std::nullopt;
}

bool comesBefore(const std::unique_ptr<HyphDictionary>& a, const std::unique_ptr<HyphDictionary>& b)
{
    // Two files compare by title, whichever of the two formats they have. Any other pair compares
    // by kind, which relies on the enum naming the built-in kinds before those of files.
    return a->isFile() && b->isFile() ? a->title < b->title : a->kind < b->kind;
}

} // namespace

bool HyphDictionary::activate() const
{
    TextLanguageManager::applyHyphenationDictionary(id);
    return true;
}

void HyphDictionaryList::addBuiltIns()
{
    const auto addBuiltIn = [this](Kind kind, const String32& id, const char* title) {
        // The id stands in for language and path as well. It begins with "@", so a search for an
        // ordinary language tag never ends at a built-in entry.
        add({kind, translateToString32(title), id, id, id});
    };
    addBuiltIn(Kind::none, kHyphIdNone, N_("[No Hyphenation]"));
    addBuiltIn(Kind::algorithm, kHyphIdAlgorithm, N_("[Algorithmic Hyphenation]"));
    addBuiltIn(Kind::softHyphens, kHyphIdSoftHyphens, N_("[Soft-hyphens Hyphenation]"));
}

bool HyphDictionaryList::open(const String32& directory, bool clear)
{
    ZRLog::writeInfo("HyphDictionaryList::open(%s)", string32ToUtf8(directory).data());
    // Clearing destroys the entries, so pointers from earlier searches dangle afterwards. The
    // built-in ones are put back at once and remain even if the directory can't be opened.
    if (clear) {
        _entries.clear();
        addBuiltIns();
    }
    // No directory is a valid choice and no failure: the list stays as it is by now.
    if (directory.isEmpty())
        return true;

    // Without the delimiter at its end the directory counts as missing, because the paths below
    // are made by simply appending the name.
    const LVContainerRef files = isPathDelimiter(directory.lastChar()) ? LVOpenDirectoryAt(directory) : nullptr;
    if (!files) {
        ZRLog::writeInfo("no hyphenation dictionary items found in hyph directory %s",
                         string32ToUtf8(directory).data());
        return false;
    }
    ZRLog::writeInfo("%d items found in hyph directory", files->GetItemCount());
    for (int i = 0; i < files->GetItemCount(); ++i) {
        const String32 name = files->GetItemInfo(i)->GetItemName();
        if (const std::optional<HyphDictionary> dictionary = describeFile(name, directory + name))
            add(*dictionary);
    }
    // Sorts the entire list, since entries from an earlier call may be in it when clear is false.
    // Files with equal titles keep the order in which they were added.
    std::ranges::stable_sort(_entries, comesBefore);
    ZRLog::writeInfo("%d dictionaries added to list", count());
    return true;
}

bool HyphDictionaryList::add(HyphDictionary dictionary)
{
    // The first entry with an id wins: a file of the same name from a second directory is dropped.
    if (findById(dictionary.id))
        return false;
    // Each entry has its own allocation, so growing and sorting the vector move only the pointers,
    // and addresses handed out by the searches stay valid.
    _entries.push_back(std::make_unique<HyphDictionary>(std::move(dictionary)));
    return true;
}

const HyphDictionary* HyphDictionaryList::findById(const String32& id) const
{
    const auto found = std::ranges::find_if(_entries, [&](const auto& entry) { return entry->id == id; });
    return found == _entries.end() ? nullptr : found->get();
}

const HyphDictionary* HyphDictionaryList::findByLanguage(const String32& tag) const
{
    const String32 wanted = lowerCased(tag);
    // With several dictionaries for one language the first in list order is taken, which after
    // open() is the first by title among files.
    const auto found =
        std::ranges::find_if(_entries, [&](const auto& entry) { return lowerCased(entry->language) == wanted; });
    return found == _entries.end() ? nullptr : found->get();
}

bool HyphDictionaryList::activate(const String32& id) const
{
    ZRLog::writeTrace("HyphDictionaryList::activate(%s)", string32ToUtf8(id).data());
    const HyphDictionary* dictionary = findById(id);
    return dictionary && dictionary->activate();
}

const HyphDictionary* HyphDictionaryList::getSelectedDictionary() const
{
    // Null when the method in use has an id that is not listed.
    return findById(TextLanguageManager::getMainHyphMethod()->id());
}

LVStreamRef HyphDataLoaderFromFile::openDictionaryStream(const String32& id)
{
    const HyphDictionary* dictionary = HyphenationManager::findDictionary(id);
    // A built-in entry has only its id as path, so it must not get as far as opening a file.
    return dictionary && dictionary->isFile() ? LVOpenPathStream(dictionary->filePath, OpenRead) : nullptr;
}

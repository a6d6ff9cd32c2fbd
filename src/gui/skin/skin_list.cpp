/*
 * Collects the skin files of one directory after another into a single list, to be found by name
 * later and opened one at a time. A scan strips the extension to get the names and puts it back
 * for the path, so opening needs nothing but the stored item. Each scan sorts its own names and
 * appends them after those of earlier scans.
 */
#include "gui/skin/skin_list.h"

#include "core/log.h"
#include "core/paths.h"
#include "gui/skin/skin_file.h"
#include "stream/open_path.h"

namespace {

// The data() of this view is passed on as a null-terminated string, which holds because it covers
// a whole literal.
constexpr std::u32string_view kExtension = U".zrqskin";

// Without their extension, and sorted: the order of a directory is an accident.
std::vector<String32> skinNamesIn(const LVContainer& directory)
{
    std::vector<String32> names;
    for (int i = 0; i < directory.GetItemCount(); ++i) {
        const String32 fileName(directory.GetItemInfo(i)->GetItemName());
        // A file called just ".zrqskin" gives 0 here and is left out.
        const int nameLength = fileName.length() - int(kExtension.size());
        if (nameLength > 0 && fileName.view().ends_with(kExtension))
            names.push_back(fileName.substr(0, nameLength));
    }
    std::sort(names.begin(), names.end());
    return names;
}

} // namespace

ZRSkinRef ZRSkinListItem::openSkin(int panelWidth) const
{
    return ::openSkin(_path, panelWidth);
}

bool ZRSkinList::scanDirectory(const char* prefix, const String32& directory)
{
    if (directory.isEmpty())
        return true;
    String32 folder = directory;
    LVPathAddTrailingDelimiter(folder);
    const LVContainerRef files = LVOpenDirectoryAt(folder);
    if (!files)
        return false;

    const std::vector<String32> names = skinNamesIn(*files);
    ZRLog::writeInfo("%d items found in skin directory", int(names.size()));
    for (const String32& name : names) {
        const auto prefixed = [&](const Char32* joint) { return prefix ? String32(prefix) + joint + name : name; };
        _items.emplace_back(prefixed(U":"), prefixed(U"_"), folder + name + kExtension.data());
    }
    return !_items.empty();
}

const ZRSkinListItem* ZRSkinList::findByName(const String32& name) const
{
    const auto found = std::find_if(begin(), end(), [&](const ZRSkinListItem& item) { return item.getName() == name; });
    return found != end() ? &*found : nullptr;
}

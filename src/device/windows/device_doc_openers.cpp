// The reader's own windows that the book's window opens in a form of the device's: contents, links, dictionary.
#include "device/windows/device_doc_window.h"

#include <vector>

#include <dravik.h>

#include "app/dialogs/links_dialog.h"
#include "app/menus/toc_menu.h"
#include "app/messages.h"
#include "core/files.h"
#include "core/text/string_convert.h"
#include "core/translation/translator.h"
#include "device/dictionary/dialog.h"
#include "device/dictionary/proxy_window.h"
#include "dom/toc.h"
#include "style/css/style_sheet_import.h"
#include "view/doc_view.h"

namespace {

constexpr size_t kFewestChapters = 2; // a single chapter leads nowhere
constexpr int kTopLevel = 1;

struct Chapter {
    int level;
    int page; // from 1
    String8 name;
};

Chapter makeChapter(int level, int page, String32 name)
{
    name.replaceChar('\r', ' ');
    name.replaceChar('\n', ' ');
    return {level, page, string32ToUtf8(name)};
}

std::vector<Chapter> chaptersOf(LVDocView& view)
{
    std::vector<TocEntry*> items;
    view.collectTocItems(items);
    std::vector<Chapter> chapters;
    for (const TocEntry* item : items) {
        if (!item->name().isEmpty())
            chapters.push_back(makeChapter(item->level(), item->page() + 1, item->name()));
    }
    return chapters;
}

// For a book without contents: "Start", "Section 1" and so on, one for each page where any begins, and "End".
std::vector<Chapter> sectionsOf(LVDocView& view)
{
    const std::vector<int>& sectionPages = view.getSectionPages();
    if (sectionPages.size() < kFewestChapters)
        return {};
    std::vector<Chapter> chapters{makeChapter(kTopLevel, 1, translateToString32("Start"))};
    for (const int index : sectionPages) {
        if (index + 1 != chapters.back().page) {
            const String32 name = translateToString32("Section") + U" " + String32::fromInt(int(chapters.size()));
            chapters.push_back(makeChapter(kTopLevel, index + 1, name));
        }
    }
    chapters.push_back(makeChapter(kTopLevel, view.totalPages(), translateToString32("End")));
    return chapters;
}

} // namespace

void ZRQuorvelDocView::showContents()
{
    std::vector<Chapter> chapters = chaptersOf(*_docview);
    if (chapters.size() < kFewestChapters)
        chapters = sectionsOf(*_docview);
    if (chapters.empty()) {
        showMessage(ICON_INFORMATION, "@No_contents");
        return;
    }
    std::vector<QvTocEntry> entries;
    for (const Chapter& chapter : chapters)
        entries.push_back({chapter.level, chapter.page, chapter.page, chapter.name.data()});
    openTocMenu(entries.data(), int(entries.size()), _docview->currentPageIndex() + 1);
}

bool ZRQuorvelDocView::showLinksDialog(bool toolbarFirst)
{
    ZRLinksDialog* dialog = ZRLinksDialog::create(_wm, this, toolbarFirst);
    if (!dialog)
        return false;
    dialog->setAccelerators(_wm->getAccTables().find("dialog"));
    _wm->activateWindow(dialog);
    return true;
}

void ZRQuorvelDocView::showDictionary(std::optional<Point> finger)
{
    auto* run = new ZRQvDictionaryProxyWindow(getDictionaryDialog());
    _wm->activateWindow(run);
    if (finger)
        run->startWordSelectionUnder(*finger);
    else
        run->startWordSelection();
}

ZRQvDictionaryDialog* ZRQuorvelDocView::getDictionaryDialog()
{
    if (!_dictionaryDialog) {
        String8 styleSheet;
        const String32 path = styleSheetDir() + String32(kDictionaryStyleSheetName);
        if (!styleSheetDir().isEmpty() && LVIsExistingFile(path))
            readStyleSheetFile(path, styleSheet);
        _dictionaryDialog = std::make_unique<ZRQvDictionaryDialog>(_wm, this, styleSheet);
    }
    return _dictionaryDialog.get();
}

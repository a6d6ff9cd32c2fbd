/*
 * Builds the rows once, in the constructor, so the caller may discard the chapters afterwards. The
 * current row is found first, because its label carries the mark, and the menu then opens at the
 * page that holds it. Without anti-aliasing, a full update is also requested for a moment later.
 */
#include "app/menus/toc_menu.h"

#include "app/commands.h"
#include "core/setting_keys.h"
#include "core/text/string_convert.h"
#include "core/translation/translator.h"
#include "dravik.h"
#include "gui/screen_flags.h"

namespace {

constexpr int kFullUpdateDelayMs = 150;

String32 labelOf(const QvTocEntry& chapter, bool isCurrent)
{
    constexpr int kBlanksPerLevel = 5;
    String32 label;
    // Level 1 isn't indented and level 3 gets 10 blanks; a level below 1 counts as 1.
    label.appendRepeated(' ', kBlanksPerLevel * std::max(chapter.level - 1, 0));
    label += isCurrent ? U">  " : U"";
    label += utf8ToString32(chapter.text);
    label.replaceChar('\t', ' ');
    return label;
}

} // namespace

ZRTocMenu::ZRTocMenu(ZRGUIWindowManager* wm, const PropsHandle& settings, int id,
                     LVRef<KeyAcceleratorTable> accelerators, const Rect& rect, std::span<const QvTocEntry> chapters,
                     int64_t currentPosition)
    : ZRFullScreenMenu(wm, id, translateToString32("Contents"), kDefaultPageSize, rect)
{
    setSkinName(U"#touch-toc");
    setAccelerators(std::move(accelerators));
    for (size_t row = 0; row < chapters.size(); ++row) {
        // There is no early exit, as the last match counts: positions 0, 50, 50 and 90 with a
        // current one of 60 give row 2. Before the first chapter it stays row 0.
        if (chapters[row].position <= currentPosition)
            _currentRow = int(row);
    }
    // itemCount() is read before the row is added, so it is the index of the row being made.
    for (const QvTocEntry& chapter : chapters)
        addItem(std::make_unique<ZRMenuItem>(this, ACMD_PAGE_BASE + chapter.page,
                                             labelOf(chapter, itemCount() == _currentRow)));
    if (chapters.empty())
        addItem(std::make_unique<ZRMenuItem>(this, ACMD_PAGE_BASE + 1, U"Empty TOC"));
    reconfigure(SCREEN_CHANGE_SKIN);
    // Pages count from 0: row 23 with 10 rows to a page opens page 2.
    setCurPage(_currentRow / _pageSize);

    // Text without grays can be shown at once in black and white, and cleaned up a moment later.
    if (settings->valueOf(Setting::kAntialiasing) == 0) {
        menuFullUpdatePending = true;
        SetWeakTimer("FullUpdate", FullUpdate, kFullUpdateDelayMs);
    }
}

ZRTocMenu::~ZRTocMenu()
{
    // The request for the update ends with the menu, even if it closes before the delay is over.
    menuFullUpdatePending = false;
}

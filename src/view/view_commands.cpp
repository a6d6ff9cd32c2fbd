/*
 * Turns a numeric command and its parameter into a call on the view, and reports whether the
 * command was carried out. Moves go by pages in page mode and by pixels in scroll mode, so the
 * same line step can turn a page or scroll by one font size. Commands that leave a place for good
 * save it to the navigation history before they move, since afterwards the old position is gone.
 * Settings are changed through applyIntProp() or the view's own setters. A command unknown here
 * gives false, which leaves it to the caller.
 */
#include "view/doc_view.h"

#include "core/setting_keys.h"
#include "style/style_metrics.h"

bool LVDocView::doCommand(int command, int parameter)
{
    // Zero and negative parameters count as one step, so a step command can't run against its own
    // direction.
    const int count = std::max(parameter, 1);
    const auto scrollBy = [this](int64_t pixels) {
        const int oldY = getDocY();
        // The sum is made in 64 bits and then cut to 0..INT32_MAX: from y = 100, a scroll by -250
        // ends at 0 instead of at -150.
        const int y = int(std::clamp<int64_t>(oldY + pixels, 0, INT32_MAX));
        if (isPageMode())
            jumpToY(y);
        else
            scrollTo(y, lastScrollY(), true);
        // Compares positions rather than trusting the request, so a scroll that is stopped at an
        // edge of the book gives false.
        return getDocY() != oldY;
    };

    switch (command) {
    case DCMD_STEP_PAGES_BACK:
        return moveByScreens(-count);
    case DCMD_STEP_PAGES_FORWARD:
        return moveByScreens(count);
    case DCMD_STEP_LINE_BACK:
        // Widened before the multiplication, as a large count times the font size may not fit an
        // int. Three lines at font size 24 are -72 pixels.
        return isPageMode() ? moveByScreens(-count) : scrollBy(-int64_t(count) * _fontSize);
    case DCMD_STEP_LINE_FORWARD:
        return isPageMode() ? moveByScreens(count) : scrollBy(int64_t(count) * _fontSize);
    case DCMD_SCROLL_BY:
        return scrollBy(parameter);
    case DCMD_TO_START:
    case DCMD_TO_FINISH:
        saveCurrentPosToNavigationHistory();
        // -INT32_MAX and not INT32_MIN, whose negation would overflow an int.
        moveByScreens(command == DCMD_TO_START ? -INT32_MAX : INT32_MAX);
        return true;
    case DCMD_TO_Y:
        jumpToY(parameter);
        return true;
    case DCMD_TO_PAGE_INDEX:
        saveCurrentPosToNavigationHistory();
        return jumpToPage(parameter);
    // The same jump as above, but without an entry to step back to.
    case DCMD_TO_PAGE_INDEX_QUIET:
        return jumpToPage(parameter);
    case DCMD_TO_SCREEN_INDEX:
        return jumpToScrollPos(parameter);
    case DCMD_CHAPTER_STEP:
        return jumpToChapter(parameter);

    case DCMD_HISTORY_FORWARD:
        return navigateForward();
    case DCMD_HISTORY_BACK:
        return navigateBack();
    case DCMD_LINK_SELECT_NEXT:
        return stepLinkForward(true) != nullptr;
    case DCMD_LINK_SELECT_PREV:
        return stepLinkBackward(true) != nullptr;
    case DCMD_LINK_SELECT_FIRST:
        return pickFirstPageLink() != nullptr;
    case DCMD_LINK_FOLLOW:
        return followSelectedLink();

    case DCMD_SHORTCUT_MARK_SAVE:
        return saveShortcutBookmark(parameter) != nullptr;
    case DCMD_SHORTCUT_MARK_GO:
        // An empty slot is filled with the current place. When the slot has a bookmark but the
        // jump to it fails, the bookmark is kept and the result is false.
        return goToShortcutBookmark(parameter) || (!hasShortcutBookmark(parameter) && saveShortcutBookmark(parameter));
    case DCMD_SENTENCE_SELECT_FIRST:
    case DCMD_SENTENCE_SELECT_NEXT:
    case DCMD_SENTENCE_SELECT_PREV:
    case DCMD_SELECTION_START_BY_WORDS:
    case DCMD_SELECTION_END_BY_WORDS:
        return moveSelection(DocViewCommand(command), parameter);

    case DCMD_FONT_STEP_UP:
    case DCMD_FONT_STEP_DOWN:
        stepFontSize(command == DCMD_FONT_STEP_UP ? 1 : -1);
        return true;
    case DCMD_BASE_WEIGHT_SET:
        return applyBaseWeight(parameter);
    case DCMD_BOLD_TOGGLE:
        // Every weight other than the regular one goes back to regular, so a weight between the
        // two needs two toggles to become bold.
        return applyBaseWeight(getBaseFontWeight() == kRegularWeight ? kBoldWeight : kRegularWeight);
    case DCMD_VIEW_MODE_SWITCH:
        setViewMode(isPageMode() ? ViewMode::Scroll : ViewMode::Pages);
        return true;
    case DCMD_TEXT_FORMAT_TOGGLE:
        return applyIntProp(Setting::kPreformattedText, !_props->valueOf(Setting::kPreformattedText));
    case DCMD_SET_TEXT_FORMAT:
        return applyIntProp(Setting::kPreformattedText, parameter != 0);
    case DCMD_SET_INTERNAL_STYLES:
        return applyIntProp(Setting::kEmbeddedStyles, parameter != 0);
    case DCMD_SET_DOC_FONTS:
        return applyIntProp(Setting::kEmbeddedFonts, parameter != 0);
    case DCMD_SET_REQUESTED_DOM_VERSION:
        return applyIntProp(Setting::kRequestedDomVersion, parameter);
    case DCMD_RENDER_BLOCK_RENDERING_FLAGS:
        return applyIntProp(Setting::kBlockRenderingFlags, parameter);

    case DCMD_SAVE_TO_CACHE:
        swapToCacheAndMark();
        return true;
    case DCMD_RENDER_REQUEST:
        requestRender();
        return true;
    case DCMD_REDO_CURRENT_PAGE:
        dropPageImageCache();
        return true;
    default:
        return false; // rotation and the history file belong to the windows
    }
}

// Takes the keys and touches while the reader steps through the hits of a search, round the ends of the book. It shows
// nothing of its own. A tap on the screen's left third goes back, one on the right third on, one between them ends it;
// a swipe goes the way it turns pages.
#pragma once

#include "app/dialogs/strip_window.h"

class ZRSelNavigationDialog : public BackgroundFitWindow {
public:
    ZRSelNavigationDialog(ZRGUIWindowManager* wm, ZRViewDialog* pageWindow, const String32& pattern);

    bool onCommand(int command, int param) override;
    bool onTouchEvent(int x, int y, int action) override;

private:
    void place() override { placeStrip(0); }
    void onTapOutside(Point point) override;
    void moveToHit(int direction);

    const String32 _pattern;
    Point _downPoint;
};

// Help, information or an article, framed and over the whole screen. A tap on a link follows it; any other turns the
// page, back on the left third, and so does a swipe. A long tap opens the links dialog, which knows the way back.
#pragma once

#include "app/view_dialog.h"

class ZRTextPage : public ZRViewDialog {
public:
    ZRTextPage(ZRGUIWindowManager* wm, const String32& title, const String8& fb2);

    bool onClientTouch(Point point, int action) override;

private:
    void onRelease(Point point);
    bool followLinkAt(Point point);
    void turnPage(bool forward);

    Point _downPoint;
};

// A window that shows a page of a document in its client area and hands the view's commands to it.
#pragma once

#include <memory>

#include "gui/window_base.h"

class LVDocView;

class ZRDocViewWindow : public ZRGUIWindowBase {
public:
    explicit ZRDocViewWindow(ZRGUIWindowManager* wm);
    ~ZRDocViewWindow() override;

    LVDocView* getDocView() const { return _docview.get(); }

    bool onCommand(int command, int param) override;
    bool canScroll(bool forward) override;
    void setRect(const Rect& rect) override;
    bool isDirty() override; // also while the view has no image of the page
    void draw() override;

protected:
    std::unique_ptr<LVDocView> _docview;
};

// PageGestures: what fingers do on the page of the book. A tap or a long press runs the action of its zone or follows
// a link, a sideways swipe turns the page, an upright one changes the front light, and a pinch the size of the text.
#pragma once

#include "core/basic_types.h"
#include "core/text/string_classes.h"

class ZRQuorvelDocView;

class PageGestures {
public:
    explicit PageGestures(ZRQuorvelDocView& window) : _window(window) {}

    bool onTouch(Point point, int action); // a TouchAction, or kMultiTouchAction; true when it has done something

private:
    enum class State { Idle, FingerDown, Pinching };

    bool onMove(Point point);
    bool onEnd(Point point, bool isLongPress);
    bool turnPageBySwipe(Point end) const;

    bool onMultiTouch(int handle, int fingers);
    int pinchedFontSize() const;
    void finishPinch();

    bool onTap(Point point, bool isLongPress);
    void offerLinkOrAction(Point point, int command, int parameter);

    ZRQuorvelDocView& _window;
    State _state = State::Idle;
    Point _downPoint;
    bool _isFrontLightSwipe = false;
    double _startDistance = 0; // between the fingers of a pinch
    double _latestDistance = 0;
    String8 _linkLabel; // the device's menu borrows these two while it is open
    String8 _actionLabel;
};

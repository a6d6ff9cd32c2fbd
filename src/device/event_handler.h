// The one function that the device's event loop calls. It turns keys and touches into input of the window manager, and
// keeps the timers in step with what the reader does.
#pragma once

int main_handler(int type, int par1, int par2); // 1 when it has taken a key

const char* eventName(int type); // the number of an unknown one, valid until the next call
int touchTypeOf(int type);       // a TouchAction, or kMultiTouchAction

// Given to the document window's onClientTouch alone. The point holds the handle for GetTouchInfoI and the number of
// fingers.
constexpr int kMultiTouchAction = 5;

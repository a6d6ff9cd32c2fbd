// What happens to the windows: a key, a command, a touch, or the wish to bring the screen up to date.
// Events are posted to the window manager, which owns and routes them.
#pragma once

class ZRGUIWindow;
class ZRGUIWindowManager;

class ZRGUIEvent {
public:
    enum class Type { KeyDown = 1, Command = 3, Touch = 4, Update = 100 };

    virtual ~ZRGUIEvent() = default;

    Type type() const { return _type; }
    ZRGUIWindow* target() const { return _target; } // the only window that may handle it; null: any
    int param1() const { return _param1; }
    int param2() const { return _param2; }

    bool isForManager() const { return _type == Type::Update; }
    bool isForWindow() const { return !isForManager(); }
    bool stopsAtFirstWindow() const { return _type == Type::KeyDown; }

    // True when the window took the event; an update is posted then. The window may be gone afterwards.
    bool handle(ZRGUIWindow* window);
    virtual bool handleByManager(ZRGUIWindowManager*) { return false; }

protected:
    ZRGUIEvent(Type type, ZRGUIWindow* target, int param1, int param2)
        : _type(type), _target(target), _param1(param1), _param2(param2)
    {
    }

private:
    virtual bool deliverTo(ZRGUIWindow&) { return false; }

    Type _type;
    ZRGUIWindow* _target;
    int _param1;
    int _param2;
};

class ZRGUIKeyDownEvent : public ZRGUIEvent {
public:
    ZRGUIKeyDownEvent(int key, int flags, ZRGUIWindow* target = nullptr) : ZRGUIEvent(Type::KeyDown, target, key, flags)
    {
    }

private:
    bool deliverTo(ZRGUIWindow& window) override;
};

class ZRGUICommandEvent : public ZRGUIEvent {
public:
    ZRGUICommandEvent(int command, int param, ZRGUIWindow* target = nullptr)
        : ZRGUIEvent(Type::Command, target, command, param)
    {
    }

private:
    bool deliverTo(ZRGUIWindow& window) override;
};

class ZRGUITouchEvent : public ZRGUIEvent {
public:
    ZRGUITouchEvent(int x, int y, int action, ZRGUIWindow* target = nullptr)
        : ZRGUIEvent(Type::Touch, target, x, y), _action(action)
    {
    }

    int action() const { return _action; }

private:
    bool deliverTo(ZRGUIWindow& window) override;

    int _action;
};

class ZRGUIUpdateEvent : public ZRGUIEvent {
public:
    explicit ZRGUIUpdateEvent(bool full) : ZRGUIEvent(Type::Update, nullptr, full, 0) {}

    bool handleByManager(ZRGUIWindowManager* manager) override;
};

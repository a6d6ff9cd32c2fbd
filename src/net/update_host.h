// What the updater needs of the reader around it. The device gives it when it starts the engine.
#pragma once

class UpdateHost {
public:
    virtual ~UpdateHost() = default;

    virtual bool isShown() const = 0;          // in the foreground, awake and not ending
    virtual bool isIdle() const = 0;           // and nothing lies over the page
    virtual bool wantsDailyChecks() const = 0; // as the person has set it
    virtual bool connect() const = 0;          // has the device go online; true when it is then
    virtual void redraw() const = 0;           // all windows, unless a box of the device's is open
    virtual void restart() const = 0;          // into the version that waits beside the installation
};

inline constinit const UpdateHost* updateHost = nullptr; // set before any update is asked for

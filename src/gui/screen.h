// The surface that windows are drawn on. They draw into the canvas; a flush sends what has changed to the panel, which
// only a subclass knows. The front buffer holds what the panel shows, so that unchanged rows are never sent.
#pragma once

#include "core/basic_types.h"
#include "core/ref.h"
#include "graphics/draw_buf.h"

class ZRGUIScreen {
public:
    virtual ~ZRGUIScreen() = default;

    virtual int getWidth() const = 0;
    virtual int getHeight() const = 0;
    Rect getRect() const { return {0, 0, getWidth(), getHeight()}; }
    virtual bool setSize(int width, int height) = 0; // false when it is the size already; else the pixels are lost

    virtual LVRef<LVDrawBuf> getCanvas() const = 0;
    virtual void drawImage(const LVDrawBuf* image, int x, int y) = 0;
    virtual void invalidateRect(const Rect& rect) = 0; // the next flush looks at it
    virtual void flush(bool full) = 0;

    virtual bool isTouchSupported() const { return false; }

    // For panels with a mode of fast updates.
    virtual void setTurboUpdateEnabled(bool) {}
    virtual bool isTurboUpdateEnabled() const { return false; }
    virtual bool isTurboUpdateActive() const { return false; }
    virtual void setTurboUpdateMode(int) {}
};

class ZRGUIScreenBase : public ZRGUIScreen {
public:
    ZRGUIScreenBase(int width, int height); // without buffers when one of them is 0

    int getWidth() const override { return _width; }
    int getHeight() const override { return _height; }
    bool setSize(int width, int height) override;

    LVRef<LVDrawBuf> getCanvas() const override { return _canvas; }
    void drawImage(const LVDrawBuf* image, int x, int y) override;
    void invalidateRect(const Rect& rect) override;
    void flush(bool full) override;

    // Sends a rectangle to the panel; a full update flashes, and leaves no ghosts.
    virtual void update(const Rect& rect, bool full) = 0;

    // Every so many updates a full one is due; below 1 never.
    void setFullUpdateInterval(int interval);
    int getFullUpdateInterval() const { return _fullUpdateInterval; }
    bool checkFullUpdate(); // counts one update; true when it is to be full
    void resetFullUpdateCounter() { _fullUpdateCounter = _fullUpdateInterval; }

protected:
    virtual LVDrawBuf* createCanvas(int width, int height); // the caller owns it

    int _width;
    int _height;
    Rect _updateRect;
    LVRef<LVDrawBuf> _canvas;
    LVRef<LVDrawBuf> _front;
    int _fullUpdateInterval = 1;
    int _fullUpdateCounter = 1;

private:
    void flushAll();
    Rect copyChangedRows(const Rect& rect);
};

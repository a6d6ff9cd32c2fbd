// The strip above or below the text: a line of progress with the chapters on it; authors and title at the left; at the
// right the clock, the position, the front light and the battery. It belongs to one view, and has it repaint or lay out
// whatever a change makes stale.
#pragma once

#include <cstdint>

#include "core/text/string_classes.h"
#include "graphics/fonts/font.h"
#include "graphics/images/image_source.h"

class LVDocView;
class LVDrawBuf;
class ZRPropAccessor;

enum class HeaderPosition : int { None = 0, Top = 1, Bottom = 2 };

enum HeaderItem : uint32_t {
    HeaderPageNumber = 0x001,
    HeaderPageCount = 0x002,
    HeaderAuthors = 0x004,
    HeaderTitle = 0x008,
    HeaderClock = 0x010,
    HeaderBattery = 0x020,
    HeaderChapterMarks = 0x040,
    HeaderPercent = 0x080,
    HeaderChapterRemains = 0x100,
    HeaderFrontLight = 0x200,
};

// What the header shows, as the settings have it.
struct StatusMode {
    enum Line : int { AtTop = 0, AtBottom = 1, Hidden = 2 };

    int line = AtTop;
    bool clock = false;
    bool title = false;
    bool battery = false;
    bool chapterMarks = false;
    bool percent = false;
    bool pageNumber = false;
    bool pageCount = false;
    bool chapterRemains = false;
};

enum BatteryState : int { BatteryCharging = -1, BatteryUnknown = -2, BatteryDischarging = -3 };

// Each value is -1 when the device doesn't tell it.
struct FrontLightStatus {
    bool operator==(const FrontLightStatus&) const = default;

    int state = -1; // 0 off, 1 on
    int brightness = -1;
    int temperature = -1;
};

class PageHeader {
public:
    static constexpr int kInset = 4; // from the edges of the page

    explicit PageHeader(LVDocView& view) : _view(view) {}

    void setStatusMode(const StatusMode& mode);
    void setHeaderPosition(HeaderPosition position) { show(position, _items); }
    void setHeaderItems(uint32_t items) { show(_position, items); } // of HeaderItem; 0: no header
    void setHeaderFontSize(int size);
    void setStatusFontFace(const String8& faces);
    void setColor(Color32 color) { _color = color; }                                    // for what is drawn from now on
    void setBatteryIconSet(const ImageSourceRefArray& icons) { _batteryIcons = icons; } // charging, levels, frame
    void updateFont();

    // What the device reports. Both are true when something has changed.
    bool updateBatteryState(int state, int chargingConnection, int level);
    bool setFrontLightState(int state, int brightness, int temperature);

    int batteryState() const { return _batteryState; }
    int batteryLevel() const { return _batteryLevel; } // percent
    String32 frontLightText() const;
    String32 formatClockText() const;

    bool hasFont() const { return !_font.isNull(); }
    bool isShown() const { return _position != HeaderPosition::None && _items != 0; }
    bool isAtTop() const { return _position == HeaderPosition::Top; }
    uint32_t headerItems() const { return _items; }
    int headerHeight() const; // 0 when it isn't shown
    int topHeight() const { return isAtTop() ? headerHeight() : 0; }
    Rect areaOn(Rect page) const;

    void paintHeaderLine(LVDrawBuf& buffer, const Rect& area, int pageIndex, uint32_t items, int pageCount);
    void paintBatteryIcon(LVDrawBuf& buffer, const Rect& area);

private:
    ZRPropAccessor& settings() const;
    void show(HeaderPosition position, uint32_t items);
    bool showsFrontLight() const;
    bool showsBatteryAsText() const;

    void paintProgressLine(LVDrawBuf& buffer, const Rect& area, int y, int pageIndex, uint32_t items);
    int paintHeaderBattery(LVDrawBuf& buffer, const Rect& area, int lineY);
    int paintFrontLightStatus(LVDrawBuf& buffer, const Rect& area, int textTop);
    void paintHeaderTitle(LVDrawBuf& buffer, const Rect& area, int textTop, int pageIndex, uint32_t items);
    String32 headerPositionText(int pageIndex, uint32_t items, int pageCount);

    LVDocView& _view;
    HeaderPosition _position = HeaderPosition::Top;
    uint32_t _items = HeaderPageNumber | HeaderPageCount | HeaderAuthors | HeaderTitle | HeaderBattery;
    String8 _fontFace = "Arial Narrow, Arial, DejaVu Sans";
    int _fontSize = 22;
    FontRef _font;
    Color32 _color = kBlackColor;
    ImageSourceRefArray _batteryIcons;
    int _batteryState = BatteryUnknown;
    int _batteryConnection = 1;
    int _batteryLevel = 0;
    FrontLightStatus _frontLight;
};

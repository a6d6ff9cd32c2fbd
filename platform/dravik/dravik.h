/* The device's library, libdravik.so, as far as the reader uses it: screen, events, timers, boxes, facts about the
 * device, dictionaries. The rest of this folder stands in for it on a desktop.
 * Everything is called on one thread. Texts are UTF-8, colours 0xRRGGBB. */
#pragma once

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Events and timers */

enum {
    EVT_INIT = 21,
    EVT_EXIT = 22,
    EVT_SHOW = 23,
    EVT_HIDE = 24,
    EVT_KEYPRESS = 25,   /* p1: the key */
    EVT_KEYRELEASE = 26, /* p2: the number of repeats before it */
    EVT_KEYREPEAT = 28,  /* p2: counts from 1 */
    EVT_POINTERUP = 29,  /* p1, p2: x and y */
    EVT_POINTERDOWN = 30,
    EVT_POINTERMOVE = 31,
    EVT_ORIENTATION = 32, /* p1: how the device is held now */
    EVT_POINTERLONG = 34,
    EVT_POINTERHOLD = 35,
    EVT_ACTIVATE = 38,
    EVT_MTSYNC = 39, /* p1: for GetTouchInfoI, p2: the number of fingers */
    EVT_POINTERDRAG = 44,
    EVT_SNAPSHOT = 71,
    EVT_MP_STATECHANGED = 81,
    EVT_MP_TRACKCHANGED = 82,
    EVT_PREVPAGE = 91,
    EVT_NEXTPAGE = 92,
    EVT_OPENDIC = 93,
    EVT_FOREGROUND = 151,
    EVT_BACKGROUND = 152
};

enum {
    DK_KEY_MINUS = 12,
    DK_KEY_PLUS = 22,
    DK_KEY_PREV = 24,
    DK_KEY_NEXT = 25,
    DK_KEY_PREV2 = 28,
    DK_KEY_NEXT2 = 29,
    DK_KEY_MUSIC = 30,
    DK_KEY_UP = 103,
    DK_KEY_LEFT = 105,
    DK_KEY_RIGHT = 106,
    DK_KEY_DOWN = 108,
    DK_KEY_DELETE = 111,
    DK_KEY_POWER = 116,
    DK_KEY_MENU = 139,
    DK_KEY_BACK = 158,
    DK_KEY_OK = 352,
    DK_MAPPED_KEY_COUNT = 32 /* GetKeyMapping tells of the keys below this code */
};

typedef int (*DravikHandler)(int type, int p1, int p2);
typedef void (*DravikTimerProc)(void);

void DravikMain(DravikHandler handler); /* sends EVT_INIT and EVT_SHOW; returns after EVT_EXIT */
void CloseApp(void);                    /* asks for EVT_EXIT; harmless before DravikMain */
void SendEvent(DravikHandler handler, int type, int p1, int p2); /* after the present event */
DravikHandler GetEventHandler(void);                             /* not the program's while a box is open */
int IsTaskActive(void);                                          /* in the foreground */
void FlushEvents(void);                                          /* drops the input that waits */

/* A timer fires once, between events. It is known by its callback: arming it again replaces it. */
void SetWeakTimer(const char* name, DravikTimerProc proc, int ms);
void SetHardTimer(const char* name, DravikTimerProc proc, int ms);
void ClearTimer(DravikTimerProc proc);

typedef struct DravikTouch {
    unsigned char active;
    int x;
    int y;
    int reserved[7];
} DravikTouch;

DravikTouch* GetTouchInfoI(int handle); /* the records of two fingers */

/* The screen: drawing changes a buffer, an update takes it to the panel */

enum { DK_BLACK = 0x000000, DK_WHITE = 0xFFFFFF };

void OpenScreen(void); /* before all else of the screen */
int ScreenWidth(void); /* in the present orientation */
int ScreenHeight(void);
int GetHardwareDepth(void);

/* Pixels of depth 2 lie four in a byte, of depth 4 two, of depths 3 and 8 one, in its high bits; 0 is black. */
void Stretch(const unsigned char* src, int depth, int sw, int sh, int rowBytes, int x, int y, int w, int h, int flags);
void ClearScreen(void);
void FillArea(int x, int y, int w, int h, int color);
void DimArea(int x, int y, int w, int h, int color); /* mixes the area with the colour */
void DrawCircle(int x, int y, int r, int color);     /* the outline */
void ShowPureHourglassForce(void);
void PageSnapshot(void); /* stores the buffer as a picture */

void FullUpdate(void);
void SoftUpdate(void); /* all of it, without the flash */
void PartialUpdate(int x, int y, int w, int h);
void PartialUpdateBW(int x, int y, int w, int h);

/* Bitmaps: each is one block, released with free() */

typedef struct ibitmap {
    unsigned short width;
    unsigned short height;
    unsigned short depth;
    unsigned short scanline; /* bytes in a row */
    unsigned char data[];
} ibitmap;

ibitmap* NewBitmap(int w, int h);                        /* in the hardware depth */
ibitmap* LoadBitmap(const char* path);                   /* null when missing */
int SaveBitmap(const char* path, const ibitmap* bitmap); /* not 0: saved */
ibitmap* BitmapFromScreen(int x, int y, int w, int h);
ibitmap* GetBookCover(const char* book, int w, int h); /* null when the device has none */
ibitmap* GetResource(const char* name);                /* a picture of the theme, or null */
void DrawBitmap(int x, int y, const ibitmap* bitmap);
void StretchBitmap(int x, int y, int w, int h, const ibitmap* bitmap, int flags);

/* Text */

typedef struct DravikFont {
    int color;
    int size;
    int height;
    int antialias;
} DravikFont;

extern DravikFont* header_font; /* may be null */

const char* dk_get_default_font(int kind);
DravikFont* OpenFont(const char* face, int size, int antialias);
void CloseFont(DravikFont* font);
void SetFont(DravikFont* font, int color);
void DrawString(int x, int y, const char* text); /* y is the top */
int StringWidth(const char* text);

/* Boxes. A text that begins with "@" goes through GetLangText. All but Message return at once; a box has put back
 * the pixels under it and the handler before it by the time it calls back. */

enum { ICON_INFORMATION = 1, ICON_WARNING = 3, ICON_ERROR = 4 };
enum { ITEM_END = 0, ITEM_ACTIVE = 2, ITEM_INACTIVE = 3 };
enum { KBD_NORMAL = 0, KBD_NUMERIC = 4 };

typedef struct DravikMenuItem {
    int kind; /* ITEM_... */
    int command;
    const char* text;
} DravikMenuItem;

void Message(int icon, const char* title, const char* text, int ms);
/* The first button is 1; the second may be null. */
void Dialog(int icon, const char* title, const char* text, const char* button1, const char* button2,
            void (*done)(int button));
void OpenProgressbar(int icon, const char* title, const char* text, int percent, void (*cancel)(void));
void UpdateProgressbar(const char* text, int percent);
void CloseProgressbar(void);
/* These three call back only for a choice. `selected` is a command. */
void OpenMenu(const DravikMenuItem* items, int selected, int x, int y, void (*done)(int command));
void OpenPageSelector(void (*done)(int page));
void OpenRotateBox(void (*done)(int orientation));
void OpenMenu3x3(const ibitmap* picture, const char* labels[9], void (*done)(int index)); /* -1: cancelled */
/* Starts with the text of the buffer and fills it; calls back with null when cancelled. */
void OpenKeyboard(const char* title, char* buffer, int size, int flags, void (*done)(char* text));
void OpenCustomKeyboard(const char* layoutFile, const char* title, char* buffer, int size, int flags,
                        void (*done)(char* text));

/* The system's panel, over the lowest rows of the screen */

enum { PANEL_DISABLED = 0, PANEL_MEASURING = 1, PANEL_ENABLED = 2 };

void SetPanelType(int type);
int GetPanelType(void);
int PanelHeight(void); /* also while it is hidden */
void DrawPanel(const ibitmap* icon, const char* text, const char* title, int percent);

/* The device */

enum { ROTATE_BY_SENSOR = -1, ROTATE0 = 0, ROTATE90 = 1, ROTATE270 = 2, ROTATE180 = 3 };

const char* GetDeviceModel(void); /* these three may be null */
const char* GetSoftwareVersion(void);
const char* GetHardwareType(void);
int _device_keyboard(void);
int _device_display(void);
int _device_gyroscope(void);
int QueryTouchpanel(void);
int MultitaskingSupported(void);
/* Names of actions ("@KA_next") by key code, null for a key without one. */
void GetKeyMapping(const char* shortPress[DK_MAPPED_KEY_COUNT], const char* longPress[DK_MAPPED_KEY_COUNT]);
int GetBatteryPower(void); /* percent */
int IsCharging(void);

int GetOrientation(void);
void SetOrientation(int orientation);
int GetGlobalOrientation(void);
void SetGlobalOrientation(int orientation); /* all but ROTATE_BY_SENSOR also turn the screen */
void ReadGSensor(int* x, int* y, int* z);

int GetFrontlightState(void); /* 0 to 100; -1: off */
void SetFrontlightState(int level);
int GetFrontlightEnabled(void);
void SetFrontlightEnabled(int enabled); /* the level survives off and on */
void SwitchFrontlightState(void);
int GetFrontlightColor(void); /* 0 to 100; older libraries lack these two: find them with dlsym */
void SetFrontlightColor(int color);

void SetAutoPowerOff(int enabled);
void LockDevice(void);
int GetVolume(void);
void SetVolume(int volume);
void OpenPlayer(void);
void TogglePlaying(void);
void OpenMainMenu(void);
void OpenTaskList(void);
void OpenControlPanel(void* unused);
void OpenBook(const char* path, const char* anchor, int flags);

/* Files, settings, texts */

typedef struct DravikConfig DravikConfig;

/* A null configuration gives the defaults. What ReadString gives lives as long as the configuration. */
DravikConfig* OpenConfig(const char* path, void* editor);
const char* ReadString(DravikConfig* config, const char* name, const char* defaultValue);
int ReadInt(DravikConfig* config, const char* name, int defaultValue);
void WriteString(DravikConfig* config, const char* name, const char* value);
void SaveConfig(DravikConfig* config);
void CloseConfig(DravikConfig* config); /* saves what was changed */
void CloseConfigNoSave(DravikConfig* config);
void NotifyConfigChanged(void);

const char* GetThemeString(const char* key, const char* defaultValue);
const char* GetLangText(const char* key); /* never null, valid for ever; an unknown key comes back */

enum { MARKER_OPENED = 0, MARKER_FINISHED = 'z' };

void BookReady(const char* path);
const char* GetAssociatedFile(const char* book, int suffix); /* valid until the next call */
int copy_file(const char* from, const char* to);             /* these two: 0, or -1 for a failure */
int dk_unlink(const char* path);

/* Dictionaries. A word and an article that were found are valid until the next call. */

enum { LOOKUP_NONE = 0, LOOKUP_NEAREST = 1, LOOKUP_ARTICLE = 2 };

char** EnumDictionaries(void);        /* ends with null */
int OpenDictionary(const char* name); /* not 0: opened */
void CloseDictionary(void);
int LookupWordExact(const char* word, char** found, char** article);
int LookupWord(const char* word, char** found, char** article);
int LookupNext(char** found, char** article); /* from the entry found last; LOOKUP_NONE at the end */
int LookupPrevious(char** found, char** article);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif

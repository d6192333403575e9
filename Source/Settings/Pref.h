#pragma once
#include <span>

#include "Base/Key.h"
#include "Settings/PrefId.h"

// What the player has chosen: options, key bindings, where the windows are. A preference belongs to the account, to
// the character or to this machine, and is written there some seconds after it was changed. What reads a preference
// all the time keeps a copy and hears of changes through the interface.
//
//   if (PrefGetFlag(PREF_FLAG_CHAT_TIMESTAMPS)) ...
//   PrefSetValue(PREF_VALUE_VOL_MUSIC, 40);
//
// Only the thread of the interactive event context calls, and at start-up the main thread.

// ---- The world around ----
// Preferences know neither screen nor servers. The rooms that do set these at their start; null does nothing.
struct PrefHooks {
    void (*enumChanged)(u32 pref, u32 index) = nullptr;
    void (*flagChanged)(u32 pref, u32 value) = nullptr;
    void (*valueSet)(u32 pref, u32 value) = nullptr;  // for every PrefSetValue
    void (*windowChanged)(u32 pref, const struct PrefWindow& window) = nullptr;
    void (*keysChanged)(std::span<const u32, KEYS> keys) = nullptr;

    // The settings that a server keeps: at most PREF_ACCOUNT_BYTES and PREF_CHARACTER_BYTES.
    void (*sendAccount)(std::span<const u8> blob) = nullptr;
    void (*sendCharacter)(std::span<const u8> blob) = nullptr;

    u32 (*getHomeTerritory)() = nullptr;  // the account's; 0 before the login
};
extern PrefHooks g_prefHooks;

constexpr u32 PREF_ACCOUNT_BYTES = 2048;
constexpr u32 PREF_CHARACTER_BYTES = 256;

// ---- Life ----
void PrefStartup();      // once, when the data archive is open
void PrefFlushLocal();   // writes at once what waits for this machine; at the end of the program
void PrefFlushRemote();  // and what waits for the servers, before they are left
void PrefResetLogin();   // for another account: back to the defaults, without writing
// What a server kept. A damaged blob costs the damaged values and those that can't be found behind them.
void PrefLoadAccount(std::span<const u8> blob);
void PrefLoadCharacter(std::span<const u8> blob);

// ---- Options ----
u32 PrefGetFlag(u32 pref);
void PrefSetFlag(u32 pref, u32 value);
bool PrefIsFlagOfAccount(u32 pref);  // without an account a change of it doesn't last
u32 PrefGetEnum(u32 pref);           // the value, not its index
void PrefSetEnum(u32 pref, u32 value);
u32 PrefGetValue(u32 pref);
void PrefSetValue(u32 pref, u32 value);  // asserts the range where the interface must keep it
const char16_t* PrefGetString(u32 pref);
void PrefSetString(u32 pref, const char16_t* text);  // keeps 255 characters

constexpr u32 PREF_CHAT_FILTER_FORCED = 3;
u32 PrefGetChatFilterLevel();  // 0 off, 1 on, 2 strong, 3 forced by the account's territory
void PrefSetChatFilterLevel(u32 level);
u32 PrefGetPostProcessMask();  // for PostProcInit

// Choices whose order in lists isn't that of their stored numbers. Empty for all other values.
struct PrefMapping {
    u32 value;
    u32 stored;
};
std::span<const PrefMapping> PrefGetMapping(u32 pref);  // of a value preference

// ---- Keys ----
std::span<const u32, KEYS> PrefGetKeys();  // as ConstKeyGetDefaultBindings
void PrefSetKeys(std::span<const u32, KEYS> keys);

// ---- Windows ----
enum EPrefWindow : u32 {
    PREF_WINDOW_VISIBLE = 0x1,
    PREF_WINDOW_DEFAULT = 0x2,  // where the interface puts it
    PREF_WINDOW_LEFT = 0x4,     // anchors
    PREF_WINDOW_TOP = 0x8,
    PREF_WINDOW_RIGHT = 0x10,
    PREF_WINDOW_BOTTOM = 0x20,
    PREF_WINDOW_MAXIMIZED = 0x40,
};
struct PrefWindow {
    u32 flags = PREF_WINDOW_DEFAULT;
    f32 left = 0, top = 0, right = 0, bottom = 0;  // as in a FramePosition
};
bool PrefWindowEqual(const PrefWindow& a, const PrefWindow& b);  // to whole units

PrefWindow PrefGetWindow(u32 pref);
void PrefSetWindow(u32 pref, const PrefWindow& window);
void PrefResetWindow(u32 pref);
bool PrefIsWindowDefault(u32 pref);
bool PrefGetWindowVisible(u32 pref);
void PrefSetWindowVisible(u32 pref, bool isVisible);
bool PrefGetWindowMaximized(u32 pref);

struct FramePosition;
PrefWindow PrefWindowFromFrame(u32 pref, const FramePosition& position);  // visible as it is stored
FramePosition PrefWindowToFrame(const PrefWindow& window);

// ---- Graphics ----
struct PrefGraphics {
    bool isFilteringForced;
    bool hasPostProcess;
    bool hasAdvancedPostProcess;
    u32 reflections;  // values of the preferences of these names
    u32 shadowQuality;
    u32 terrainQuality;
    u32 textureLod;
};
PrefGraphics PrefRecommendGraphics(bool useDevice);  // false: for the first adapter, without a device

/*
 * Holds the options in memory and decides when changes are written to the local profile or sent
 * for the account or the character. The PrefStore functions change the memory and call a hook
 * where there is one. Setters such as PrefSetFlag go through them and, if something did change,
 * mark the option's location as dirty. Each location has one timer, at whose end Write clears the
 * mark and writes everything of that location. PrefStartup must come first: it fills in defaults
 * and reads the profile. The blobs of account and character are read over that later.
 */
#include "Settings/Pref.h"

#include <algorithm>
#include <cstring>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Base/Str.h"
#include "Base/Time.h"
#include "Event/Event.h"
#include "Frame/FrApi.h"
#include "Graphics/GrDevice.h"
#include "Settings/Param.h"
#include "Settings/PrefInternal.h"
#include "Text/ConstKey.h"

// The store, and when it is written.

PrefHooks g_prefHooks;

namespace {

constexpr u32 STRING_CHARS = 256;

bool s_initialized = false;
u32 s_enums[PREF_ENUMS];  // indexes
u32 s_flags[PREF_FLAGS];
char16_t s_strings[PREF_STRINGS][STRING_CHARS];
u32 s_values[PREF_VALUES];
PrefWindow s_windows[PREF_WINDOWS];
u32 s_keys[KEYS];

// A hook that isn't set is skipped, so options can be stored before SetHooks has run and after
// UiShutdown has cleared the hooks. It takes only hooks that return nothing; getHomeTerritory
// needs its own test.
template <class... Parameters, class... Arguments>
void Call(void (*hook)(Parameters...), const Arguments&... arguments) {
    if (hook) hook(arguments...);
}

// ---- Writing changes ----

enum EVolatility : u32 {
    CHANGES_SELDOM,
    CHANGES_OFTEN,  // while a window is dragged
};
// Indexed by EVolatility: 3 seconds for a changed option, 30 for windows, where a drag reports
// many positions.
constexpr u32 s_delay[] = {3000, 30000};  // milliseconds

// Changes in quick succession are written together, counted from the first of them.
struct Pending {
    bool isDirty;
    u32 firstChangeMs;
    u32 delayMs;
};
// The address of an entry is the argument of its timer, and so also tells the location.
Pending s_pending[PREF_LOCATION_COUNT];

void Write(u32 location) {
    // Cleared before the write, so the change counts as done even if no hook is set to send it.
    s_pending[location] = {};
    if (location == PREF_LOCATION_LOCAL) return PrefProfileWrite();
    TArray<u8> blob;
    PrefBlobWrite(location, blob);
    Call(location == PREF_LOCATION_ACCT ? g_prefHooks.sendAccount : g_prefHooks.sendCharacter,
         std::span<const u8>(blob.Span()));
}

void OnWriteTimer(const EventTimer& timer) {
    // The distance of the argument from the start of the array is the location.
    Write(static_cast<u32>(static_cast<Pending*>(timer.argument) - s_pending));
}

void MarkDirty(u32 location, EVolatility volatility) {
    ASSERT(location < PREF_LOCATION_COUNT);
    // A run that is played back changes its options in memory only, so it doesn't write over the
    // user's settings.
    if (EventContextIsPlayback()) return;
    const u32 now = TimeGetMs();
    Pending& pending = s_pending[location];
    // The old timer goes before a new one is made, so a location never has two. The time of the
    // first change is kept.
    if (pending.isDirty)
        EventTimerCancel(OnWriteTimer, &pending);
    else
        pending = {true, now, s_delay[volatility]};
    const u32 elapsed = now - pending.firstChangeMs;
    // Time already waited is taken off, so a row of changes can't delay the write for ever. An
    // option changed at 0 and again at 1000 ms gives min(3000, 3000 - 1000), so 2000 ms more. An
    // option changed 5000 ms after a window moved gives min(30000, 3000 - 3000), so 0. The inner
    // min keeps the unsigned subtraction from wrapping.
    pending.delayMs = std::min(pending.delayMs, s_delay[volatility] - std::min(elapsed, s_delay[volatility]));
    EventTimerCreate(static_cast<f32>(pending.delayMs) / 1000, OnWriteTimer, &pending);
}

// The changed options keep their values in memory; only the timer and the mark are dropped.
void DropChanges(u32 location) {
    if (!s_pending[location].isDirty) return;
    EventTimerCancel(OnWriteTimer, &s_pending[location]);
    s_pending[location] = {};
}

void Flush(u32 location) {
    if (!s_pending[location].isDirty) return;
    // Cancels the timer first, or it would write the same location again later.
    DropChanges(location);
    Write(location);
}

// ---- Defaults ----

void ResetWindows() {
    for (u32 pref = 0; pref < PREF_WINDOWS; ++pref)
        s_windows[pref] = PrefGetDefaultWindow(pref);
}

// Covers the enums, flags and values of one location, and for the account also the slot order and
// the keys. Windows are left alone, so callers reset those themselves. An option marked PREF_KEEP
// stays as it is.
void ResetLocation(u32 location) {
    for (u32 pref = 0; pref < PREF_ENUMS; ++pref) {
        const PrefEnumInfo& info = PrefInfoEnum(pref);
        if (info.location == location && info.reset != PREF_KEEP)
            PrefStoreEnumIndex(pref, static_cast<u32>(info.reset));
    }
    for (u32 pref = 0; pref < PREF_FLAGS; ++pref) {
        const PrefFlagInfo& info = PrefInfoFlag(pref);
        if (info.location == location && info.reset != PREF_KEEP) PrefStoreFlag(pref, static_cast<u32>(info.reset));
    }
    for (u32 pref = 0; pref < PREF_VALUES; ++pref) {
        const PrefValueInfo& info = PrefInfoValue(pref);
        if (info.location == location && info.reset != PREF_KEEP) PrefStoreValue(pref, static_cast<u32>(info.reset));
    }
    if (location == PREF_LOCATION_ACCT) {
        PrefStoreString(PREF_STRING_SLOT_ORDER, u"");
        PrefStoreKeys(ConstKeyGetDefaultBindings());
    }
}

// PrefStartup calls this after ResetLocation, so the recommendation for this machine wins over the
// defaults of the tables.
void ResetGraphics() {
    const PrefGraphics graphics = PrefRecommendGraphics(false);
    PrefStoreEnumIndex(PREF_ENUM_REFLECTIONS, graphics.reflections);
    PrefStoreEnumIndex(PREF_ENUM_SHADOW_QUALITY, graphics.shadowQuality);
    PrefStoreEnumIndex(PREF_ENUM_TERRAIN_QUALITY, graphics.terrainQuality);
    PrefStoreFlag(PREF_FLAG_POST_PROCESS, graphics.hasPostProcess);
    PrefStoreValue(PREF_VALUE_TEXTURE_LOD, graphics.textureLod);
}

}  // namespace

// ---- Storing without writing ----

bool PrefStoreEnumIndex(u32 pref, u32 index) {
    ASSERT(index < PrefInfoEnum(pref).count);
    // The hook is called after the new index is in place, so a listener that asks for the option
    // gets the new one.
    if (std::exchange(s_enums[pref], index) == index) return false;
    Call(g_prefHooks.enumChanged, pref, index);
    return true;
}

bool PrefStoreFlag(u32 pref, u32 value) {
    ASSERT(pref < arrsize(s_flags));
    // Compared as on or off: with 1 stored, a 2 is no change and the 1 stays.
    if (!s_flags[pref] == !value) return false;
    s_flags[pref] = value;
    Call(g_prefHooks.flagChanged, pref, value);
    return true;
}

bool PrefStoreString(u32 pref, const char16_t* text) {
    constexpr u32 chars = STRING_CHARS - 1;
    const char16_t* old = s_strings[pref];
    // Where case doesn't count, a text that differs only in capitals is no change and the old
    // spelling stays. The comparison stops at 255 characters, as the last of the 256 is for the
    // terminator.
    if (!(PrefInfoString(pref).tellsCase ? StrCmp(old, text, chars) : StrCmpI(old, text, chars))) return false;
    StrCopy(s_strings[pref], text, STRING_CHARS);
    return true;
}

bool PrefStoreValue(u32 pref, u32 value) {
    // Clamped before it is compared, so a value beyond the limit is no change when the limit is
    // already stored. The hook for values is called by PrefSetValue, not here.
    value = PrefClampValue(pref, value);
    return std::exchange(s_values[pref], value) != value;
}

bool PrefStoreWindow(u32 pref, const PrefWindow& window) {
    ASSERT(pref < arrsize(s_windows));
    if (PrefWindowEqual(s_windows[pref], window)) return false;
    s_windows[pref] = window;
    Call(g_prefHooks.windowChanged, pref, s_windows[pref]);
    return true;
}

bool PrefStoreKeys(std::span<const u32, KEYS> keys) {
    if (!std::memcmp(s_keys, keys.data(), sizeof s_keys)) return false;
    std::memcpy(s_keys, keys.data(), sizeof s_keys);
    Call(g_prefHooks.keysChanged, std::span<const u32, KEYS>(s_keys));
    return true;
}

u32 PrefGetEnumIndex(u32 pref) {
    ASSERT(pref < PREF_ENUMS);
    return s_enums[pref];
}

PrefWindow PrefGetDefaultWindow(u32 pref) {
    return {PREF_WINDOW_DEFAULT | (PrefInfoWindow(pref).isVisible ? u32{PREF_WINDOW_VISIBLE} : 0)};
}

u32 PrefGetStoredForm(u32 pref) {
    // Translates from the value in use to the one that is saved. A value without a row is saved as
    // it is.
    for (const PrefMapping& row : PrefGetMapping(pref))
        if (row.value == s_values[pref]) return row.stored;
    return s_values[pref];
}

void PrefSetStoredForm(u32 pref, u32 stored) {
    const std::span<const PrefMapping> mapping = PrefGetMapping(pref);
    const auto row = std::ranges::find(mapping, stored, &PrefMapping::stored);
    // A stored form that the table doesn't know becomes the value of its first row. Without a
    // table the number is taken as it is and clamped on storing. Nothing is marked dirty.
    if (!mapping.empty()) stored = row == mapping.end() ? mapping[0].value : row->value;
    PrefStoreValue(pref, stored);
}

// ---- Life ----

void PrefStartup() {
    ASSERT(!s_initialized);
    ResetWindows();
    for (u32 location = 0; location < PREF_LOCATION_COUNT; ++location)
        ResetLocation(location);
    ResetGraphics();
    // The defaults above go through the PrefStore functions, which work without this mark; the
    // public getters and setters assert it.
    s_initialized = true;
    PrefProfileRead();
    // After the profile, so that the command line wins over the saved size. Storing marks nothing
    // dirty, so this alone causes no write. ParamParse must have run, or the flag still reads 0.
    if (ParamGetFlag(PARAM_UISIZENORMAL)) {
        PrefStoreEnumIndex(PREF_ENUM_UI_SCALE, static_cast<u32>(PrefInfoEnum(PREF_ENUM_UI_SCALE).reset));
        PrefStoreValue(PREF_VALUE_MOBILE_UI_SCALE, 2);
    }
}

void PrefFlushLocal() {
    Flush(PREF_LOCATION_LOCAL);
}

// Needs the two send hooks: without them the changes lose their mark and go nowhere.
void PrefFlushRemote() {
    Flush(PREF_LOCATION_ACCT);
    Flush(PREF_LOCATION_CHAR);
}

void PrefResetLogin() {
    ASSERT(s_initialized);
    ResetWindows();
    for (const u32 location : {PREF_LOCATION_ACCT, PREF_LOCATION_CHAR}) {
        // A timer left running would send the restored defaults as if the user had chosen them.
        // Whoever wants to keep pending changes must call PrefFlushRemote before.
        DropChanges(location);
        ResetLocation(location);
    }
}

void PrefLoadAccount(std::span<const u8> blob) {
    ASSERT(s_initialized);
    PrefBlobRead(PREF_LOCATION_ACCT, blob);
    // Called whatever the blob held, so the key mapping of the frames agrees with the store even
    // when no key has changed.
    Call(g_prefHooks.keysChanged, PrefGetKeys());
}

void PrefLoadCharacter(std::span<const u8> blob) {
    ASSERT(s_initialized);
    DropChanges(PREF_LOCATION_CHAR);
    ResetLocation(PREF_LOCATION_CHAR);  // the one before may have chosen otherwise
    // ResetLocation doesn't touch windows, so this one is put back on its own before the blob is
    // read.
    PrefStoreWindow(PREF_MINIONS_WINDOW, PrefGetDefaultWindow(PREF_MINIONS_WINDOW));
    PrefBlobRead(PREF_LOCATION_CHAR, blob);
}

// ---- Options ----

u32 PrefGetFlag(u32 pref) {
    ASSERT(s_initialized);
    ASSERT(pref < PREF_FLAGS);
    return s_flags[pref];
}
void PrefSetFlag(u32 pref, u32 value) {
    ASSERT(s_initialized);
    if (PrefStoreFlag(pref, value)) MarkDirty(PrefInfoFlag(pref).location, CHANGES_SELDOM);
}

bool PrefIsFlagOfAccount(u32 pref) {
    return PrefInfoFlag(pref).location == PREF_LOCATION_ACCT;
}

u32 PrefGetEnum(u32 pref) {
    ASSERT(s_initialized);
    ASSERT(pref < PREF_ENUMS);
    return static_cast<u32>(PrefInfoEnum(pref).first) + s_enums[pref];
}
void PrefSetEnum(u32 pref, u32 value) {
    ASSERT(s_initialized);
    const PrefEnumInfo& info = PrefInfoEnum(pref);
    // A value below the first wraps to a large number, so one comparison catches both ends: with a
    // first of 3, a 2 becomes 0xFFFFFFFF and falls back to index 0.
    const u32 index = value - static_cast<u32>(info.first);
    if (PrefStoreEnumIndex(pref, index < info.count ? index : 0)) MarkDirty(info.location, CHANGES_SELDOM);
}

u32 PrefGetValue(u32 pref) {
    ASSERT(s_initialized);
    ASSERT(pref < PREF_VALUES);
    return s_values[pref];
}
void PrefSetValue(u32 pref, u32 clientValue) {
    ASSERT(s_initialized);
    const PrefValueInfo& info = PrefInfoValue(pref);
    const u32 clampedValue = PrefClampValue(pref, clientValue);
    // A strict value must be in range already, and one that isn't is logged and asserted; others
    // are clamped silently.
    if (info.isStrict && clampedValue != clientValue) {
        LogMsg(LOG_ERROR, "Pref: Client value out of range (pref: %u, value: %u, clamped: %u)", pref, clientValue,
               clampedValue);
        ASSERT(clampedValue == clientValue);
    }
    const std::span<const PrefMapping> mapping = PrefGetMapping(pref);
    // An option with a table accepts only the values in it. This tests what the caller gave, not
    // the clamped value.
    ASSERT(mapping.empty() || std::ranges::find(mapping, clientValue, &PrefMapping::value) != mapping.end());
    if (PrefStoreValue(pref, clampedValue)) MarkDirty(info.location, CHANGES_SELDOM);
    // Called even if nothing changed, unlike the hooks for enums and flags, and with the value as
    // it was stored.
    Call(g_prefHooks.valueSet, pref, s_values[pref]);
}

const char16_t* PrefGetString(u32 pref) {
    ASSERT(s_initialized);
    ASSERT(pref < PREF_STRINGS);
    return s_strings[pref];
}
void PrefSetString(u32 pref, const char16_t* string) {
    ASSERT(s_initialized);
    ASSERT(string);
    if (PrefStoreString(pref, string)) MarkDirty(PrefInfoString(pref).location, CHANGES_SELDOM);
}

u32 PrefGetChatFilterLevel() {
    // Without the hook the territory is 0 and the user's flags decide. Strong gives 2 whatever the
    // other flag says; otherwise it is 1, or 0 with the filter off.
    const u32 territory = g_prefHooks.getHomeTerritory ? g_prefHooks.getHomeTerritory() : 0;
    if (territory == 5 || territory == 6) return PREF_CHAT_FILTER_FORCED;
    return PrefGetFlag(PREF_FLAG_FILTER_STRONG) ? 2 : !PrefGetFlag(PREF_FLAG_FILTER_OFF);
}
void PrefSetChatFilterLevel(u32 level) {
    // Level 1 clears both flags, so the getter gives 1 again.
    PrefSetFlag(PREF_FLAG_FILTER_STRONG, level == 2);
    PrefSetFlag(PREF_FLAG_FILTER_OFF, level == 0);
}

u32 PrefGetPostProcessMask() {
    // The bits of 0x1D are always on; with all three options the mask is 0x7F.
    u32 mask = 0x1D;
    if (PrefGetFlag(PREF_FLAG_POST_PROC_BLOOM_HD)) mask |= 0x02;
    if (PrefGetFlag(PREF_FLAG_POST_PROC_FXAA)) mask |= 0x20;
    if (PrefGetFlag(PREF_FLAG_POST_PROC_SSAO)) mask |= 0x40;
    return mask;
}

// ---- Keys ----

std::span<const u32, KEYS> PrefGetKeys() {
    ASSERT(s_initialized);
    return s_keys;
}
void PrefSetKeys(std::span<const u32, KEYS> keys) {
    ASSERT(s_initialized);
    if (PrefStoreKeys(keys)) MarkDirty(PREF_LOCATION_ACCT, CHANGES_SELDOM);
}

// ---- Windows ----

bool PrefWindowEqual(const PrefWindow& a, const PrefWindow& b) {
    // Edges are compared in whole units, so 10.2 and 10.4 are the same place. Such a small move is
    // neither stored nor written.
    return a.flags == b.flags && MathRound(a.left) == MathRound(b.left) && MathRound(a.top) == MathRound(b.top) &&
           MathRound(a.right) == MathRound(b.right) && MathRound(a.bottom) == MathRound(b.bottom);
}

PrefWindow PrefGetWindow(u32 pref) {
    ASSERT(s_initialized);
    ASSERT(pref < PREF_WINDOWS);
    return s_windows[pref];
}
void PrefSetWindow(u32 pref, const PrefWindow& window) {
    ASSERT(s_initialized);
    if (PrefStoreWindow(pref, window)) MarkDirty(PrefInfoWindow(pref).location, CHANGES_OFTEN);
}
void PrefResetWindow(u32 pref) {
    PrefSetWindow(pref, PrefGetDefaultWindow(pref));
}
bool PrefIsWindowDefault(u32 pref) {
    return PrefWindowEqual(PrefGetWindow(pref), PrefGetDefaultWindow(pref));
}
bool PrefGetWindowVisible(u32 pref) {
    return PrefGetWindow(pref).flags & PREF_WINDOW_VISIBLE;
}
void PrefSetWindowVisible(u32 pref, bool isVisible) {
    PrefWindow window = PrefGetWindow(pref);
    window.flags = (window.flags & ~PREF_WINDOW_VISIBLE) | (isVisible ? u32{PREF_WINDOW_VISIBLE} : 0);
    PrefSetWindow(pref, window);
}
bool PrefGetWindowMaximized(u32 pref) {
    return PrefGetWindow(pref).flags & PREF_WINDOW_MAXIMIZED;
}

// Read in one direction by PrefWindowFromFrame and in the other by PrefWindowToFrame, so a new
// anchor needs just a row here. Visibility has none, as a frame's position doesn't hold it.
static constexpr struct {
    u32 window, frame;
} s_anchors[] = {
    {PREF_WINDOW_DEFAULT, FRAME_ANCHOR_FORM},  {PREF_WINDOW_LEFT, FRAME_ANCHOR_LEFT},
    {PREF_WINDOW_TOP, FRAME_ANCHOR_TOP},       {PREF_WINDOW_RIGHT, FRAME_ANCHOR_RIGHT},
    {PREF_WINDOW_BOTTOM, FRAME_ANCHOR_BOTTOM}, {PREF_WINDOW_MAXIMIZED, FRAME_ANCHOR_MAXIMIZED},
};

PrefWindow PrefWindowFromFrame(u32 pref, const FramePosition& position) {
    // Visibility is taken over from the stored window; the anchor bits start empty and come from
    // the frame alone.
    PrefWindow window{PrefGetWindow(pref).flags & PREF_WINDOW_VISIBLE, position.left, position.top, position.right,
                      position.bottom};
    for (const auto& anchor : s_anchors)
        if (position.anchors & anchor.frame) window.flags |= anchor.window;
    return window;
}

FramePosition PrefWindowToFrame(const PrefWindow& window) {
    // The vertical edges change places: a frame position lists left, bottom, right, top, a
    // PrefWindow left, top, right, bottom.
    FramePosition position{0, window.left, window.bottom, window.right, window.top};
    for (const auto& anchor : s_anchors)
        if (window.flags & anchor.window) position.anchors |= anchor.frame;
    return position;
}

// ---- Graphics ----

PrefGraphics PrefChooseGraphics(u32 caps, u32 videoMemory, u32 vendorFamily, u32 vendorFamily2) {
    // True only if all the wanted bits are there; testing for a result other than 0 would accept a
    // part of them.
    const auto has = [&](u32 wanted) { return (caps & wanted) == wanted; };
    const u32 megabytes = videoMemory >> 20;
    PrefGraphics graphics{};
    // The limits differ on purpose between the options: exactly 32 MB is enough for reflections,
    // while the best terrain and shadows need more than 32. Where the test fails, reflections stay
    // 0.
    if (has(GR_CAPS_HARDWARE_TRANSFORM) && megabytes >= 32) graphics.reflections = std::min(vendorFamily2, 2u) + 1;
    if (!(has(GR_CAPS_HARDWARE_TRANSFORM) && megabytes >= 16) || (!vendorFamily && !vendorFamily2))
        graphics.terrainQuality = 1;
    else
        graphics.terrainQuality = megabytes > 32 && has(GR_CAPS_PIXEL_SHADER_1_1) ? 3 : 2;
    graphics.shadowQuality = megabytes > 32 && vendorFamily2 ? 2 : 1;
    graphics.hasPostProcess =
        has(GR_CAPS_PIXEL_SHADER_1_1 | GR_CAPS_VERTEX_SHADER_2) && megabytes >= 64 && vendorFamily;
    graphics.hasAdvancedPostProcess = graphics.hasPostProcess && megabytes >= 128 &&
                                      has(GR_CAPS_PIXEL_SHADER_3_0 | GR_CAPS_DEPTH_TEXTURES) && vendorFamily >= 2;
    graphics.isFilteringForced = has(GR_CAPS_PIXEL_SHADER_1_1 | GR_CAPS_VERTEX_SHADER_2) && vendorFamily >= 2;
    graphics.textureLod = megabytes <= 8 ? 2 : megabytes <= 16 ? 1 : 0;
    return graphics;
}

PrefGraphics PrefRecommendGraphics(bool useDevice) {
    if (useDevice) {
        const auto metric = [](u32 id) { return GrDeviceGetMetric({}, id); };
        return PrefChooseGraphics(metric(GR_METRIC_CAPS), metric(GR_METRIC_VIDEO_MEMORY),
                                  metric(GR_METRIC_VENDOR_FAMILY), metric(GR_METRIC_VENDOR_FAMILY2));
    }
    u32 caps = 0, videoMemory = 0;
    GrDeviceGetAdapterInfo(GR_INTERFACE_CHOSEN, 0, {}, &caps, &videoMemory);
    // With both families taken as 1, advanced post-processing and forced filtering stay off, as
    // they need 2. An adapter with 512 MB and all the caps gets reflections min(1, 2) + 1 = 2,
    // terrain 3, shadows 2, post-processing and texture level 0.
    return PrefChooseGraphics(caps, videoMemory, 1, 1);
}

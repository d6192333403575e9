/*
 * Brings up the graphics device from the saved preferences and asks the player whether to go on
 * with an old card. UiDeviceCreate first stores the settings for both window and full screen on
 * the device, then tries one mode after another until one validates. UiDeviceCheckHardware comes
 * after it, as it reads the card's ids from the finished device.
 */
#include <algorithm>

#include "Download/DnSplash.h"
#include "Graphics/GrDevice.h"
#include "Platform/PlatWindow.h"
#include "Screens/UiStartInternal.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Setup/Alert.h"
#include "Text/ConstTxtEmb.h"

// The graphics device: which mode it starts in, which cards it warns of, and how many pictures a second it draws.

namespace {

// ---- Modes ----

struct ScreenMode {
    u32 width, height;
    u32 refreshRate;  // 0: the display's
};
constexpr ScreenMode SAFE_MODE = {800, 600, 0};

// Looks for the preferred size among the modes that the device lists. If only the refresh rate is
// missing, the size is kept with rate 0: 1280 x 1024 at 75, offered only at 60, becomes 1280 x
// 1024 at 0. If the size is missing too, SAFE_MODE remains.
ScreenMode ChooseScreenMode(bool useSafeMode) {
    if (useSafeMode) return SAFE_MODE;
    constexpr u32 COLOR_BITS = 24;
    const ScreenMode wanted{PrefGetValue(PREF_VALUE_SCREEN_SIZE_X), PrefGetValue(PREF_VALUE_SCREEN_SIZE_Y),
                            PrefGetValue(PREF_VALUE_REFRESH)};
    ScreenMode chosen = SAFE_MODE;
    u32 width, height, colorBits, refreshRate;
    for (u32 i = 0; GrDeviceEnumMode(GR_INTERFACE_CHOSEN, 0, i, &width, &height, &colorBits, &refreshRate); ++i) {
        if (width != wanted.width || height != wanted.height || colorBits != COLOR_BITS) continue;
        if (refreshRate == wanted.refreshRate) return wanted;
        // The search goes on, because a later mode of this size may still have the wanted rate.
        chosen = {width, height, 0};
    }
    return chosen;
}

// Fills in both modes whichever is tried first, so that falling back from full screen to a window
// needs only a change of mode.
void SetMetrics(HGrDevice device, const ScreenMode& screen) {
    const auto set = [&](u32 mode, u32 metric, u32 value) { GrDeviceSetModeMetric(device, mode, metric, value); };
    set(GR_MODE_WINDOWED, GR_METRIC_WINDOW_X, PrefGetValue(PREF_VALUE_WINDOW_POS_X));
    set(GR_MODE_WINDOWED, GR_METRIC_WINDOW_Y, PrefGetValue(PREF_VALUE_WINDOW_POS_Y));
    set(GR_MODE_WINDOWED, GR_METRIC_WIDTH, PrefGetValue(PREF_VALUE_WINDOW_SIZE_X));
    set(GR_MODE_WINDOWED, GR_METRIC_HEIGHT, PrefGetValue(PREF_VALUE_WINDOW_SIZE_Y));
    set(GR_MODE_FULL_SCREEN, GR_METRIC_WIDTH, screen.width);
    set(GR_MODE_FULL_SCREEN, GR_METRIC_HEIGHT, screen.height);
    set(GR_MODE_FULL_SCREEN, GR_METRIC_REFRESH_RATE, screen.refreshRate);
    set(GR_MODE_FULL_SCREEN, GR_METRIC_COLOR_BITS, 24);
    for (const u32 mode : {GR_MODE_WINDOWED, GR_MODE_FULL_SCREEN}) {
        set(mode, GR_METRIC_GAMMA, PrefGetValue(PREF_VALUE_FULLSCREEN_GAMMA));
        set(mode, GR_METRIC_VSYNC, PrefGetFlag(PREF_FLAG_VERTICAL_SYNC));
        set(mode, GR_METRIC_ANTIALIAS, PrefGetEnum(PREF_ENUM_MULTI_SAMPLE));
        set(mode, GR_METRIC_SHADER_QUALITY, PrefGetEnum(PREF_ENUM_SHADER_QUALITY));
        set(mode, GR_METRIC_ANISOTROPIC, PrefGetValue(PREF_VALUE_TEX_FILTER_MODE));
    }
}

bool StartMode(HGrDevice device, u32 mode) {
    GrDeviceSetMode(device, mode);
    return GrDeviceValidate(device);
}

// The last resort, used when the window fails too. It drops antialiasing and the refresh rate,
// then tries fixed full-screen sizes from large to small, even if the player prefers a window.
bool StartAnyMode(HGrDevice device) {
    for (const u32 mode : {GR_MODE_WINDOWED, GR_MODE_FULL_SCREEN})
        GrDeviceSetModeMetric(device, mode, GR_METRIC_ANTIALIAS, 0);
    GrDeviceSetModeMetric(device, GR_MODE_FULL_SCREEN, GR_METRIC_REFRESH_RATE, 0);
    constexpr struct {
        u32 width, height, colorBits;
    } MODES[] = {{1024, 768, 32}, {1024, 768, 16}, {800, 600, 32}, {800, 600, 16}, {640, 480, 16}};
    // Stops at the first mode that validates and leaves the device in it; each try overwrites size
    // and colour depth of the one before.
    return std::ranges::any_of(MODES, [&](const auto& mode) {
        GrDeviceSetModeMetric(device, GR_MODE_FULL_SCREEN, GR_METRIC_WIDTH, mode.width);
        GrDeviceSetModeMetric(device, GR_MODE_FULL_SCREEN, GR_METRIC_HEIGHT, mode.height);
        GrDeviceSetModeMetric(device, GR_MODE_FULL_SCREEN, GR_METRIC_COLOR_BITS, mode.colorBits);
        return StartMode(device, GR_MODE_FULL_SCREEN);
    });
}

// ---- Cards that are too old ----

struct CardRange {
    u32 vendor;
    u32 firstDevice, lastDevice;
};
constexpr CardRange WARN_ALWAYS[] = {
    {0x10DE, 0x0020, 0x0020}, {0x10DE, 0x0028, 0x002D}, {0x10DE, 0x002E, 0x002F},
    {0x10DE, 0x00A0, 0x00A0}, {0x5333, 0x8A26, 0x8A26}, {0x5333, 0x8D04, 0x8D04},
};
constexpr CardRange WARN_ONCE[] = {
    {0x1002, 0x4337, 0x4337}, {0x1002, 0x4C59, 0x4C5A}, {0x1002, 0x4C57, 0x4C57}, {0x1002, 0x5159, 0x515A},
    {0x1002, 0x5144, 0x5144}, {0x1002, 0x5157, 0x5157}, {0x8086, 0x7800, 0x7800}, {0x8086, 0x7120, 0x712A},
    {0x8086, 0x1132, 0x1132}, {0x8086, 0x2562, 0x2562}, {0x8086, 0x3582, 0x3582}, {0x8086, 0x2572, 0x2572},
    {0x10DE, 0x0100, 0x010F}, {0x10DE, 0x0110, 0x011F}, {0x10DE, 0x0150, 0x015F},
};

// Both ends of a range belong to it, so 0x7120 to 0x712A takes in 0x712A. A single card is a range
// with equal ends.
bool ContainsCard(std::span<const CardRange> ranges, u32 vendor, u32 device) {
    return std::ranges::any_of(ranges, [&](const CardRange& range) {
        return range.vendor == vendor && device >= range.firstDevice && device <= range.lastDevice;
    });
}

// Notes the card, so that it is asked about once.
bool IsCardUnsupported(u32 vendor, u32 device) {
    // Comes before the noted card is looked at, so these cards are reported on every start and
    // never noted.
    if (ContainsCard(WARN_ALWAYS, vendor, device)) return true;
    if (PrefGetValue(PREF_VALUE_LAST_DEVICE) == device) return false;
    // Notes any other card, listed or not. A listed one is thus reported on its first start and
    // not on the next, but again after a different card has been used in between.
    PrefSetValue(PREF_VALUE_LAST_DEVICE, device);
    return ContainsCard(WARN_ONCE, vendor, device);
}

}  // namespace

bool UiDeviceCreate(HGrDevice* device, bool useSafeMode) {
    *device = GrDeviceCreate();
    if (!*device) return false;
    SetMetrics(*device, ChooseScreenMode(useSafeMode));
    GrDeviceSetTitle(*device, DN_TITLE);

    const bool isWindowed = PrefGetFlag(PREF_FLAG_WINDOWED) || ParamGetFlag(PARAM_WINDOWED);
    // PARAM_MCE asks for full screen even if a window is preferred. If full screen fails, the code
    // goes on to the window instead of giving up.
    if (ParamGetFlag(PARAM_MCE) || !isWindowed) {
        if (StartMode(*device, GR_MODE_FULL_SCREEN)) return true;
    }
    // Carries the old flag over into the newer value and clears it, so this happens once. It must
    // come before the value is read for GR_METRIC_BORDERLESS below.
    if (PrefGetFlag(PREF_FLAG_WINDOWED_FULLSCREEN)) {  // what it was called before
        constexpr u32 WHOLE_MONITOR = 2;
        PrefSetValue(PREF_VALUE_SCREEN_BORDERLESS, WHOLE_MONITOR);
        PrefSetFlag(PREF_FLAG_WINDOWED_FULLSCREEN, 0);
    }
    GrDeviceSetModeMetric(*device, GR_MODE_WINDOWED, GR_METRIC_BORDERLESS, PrefGetValue(PREF_VALUE_SCREEN_BORDERLESS));
    // If this fails as well, the result is false but *device still holds the handle; it is empty
    // only when GrDeviceCreate failed.
    return StartMode(*device, GR_MODE_WINDOWED) || StartAnyMode(*device);
}

bool UiDeviceCheckHardware(HGrDevice device) {
    if (!IsCardUnsupported(GrDeviceGetMetric(device, GR_METRIC_PCI_VENDOR),
                           GrDeviceGetMetric(device, GR_METRIC_PCI_DEVICE)))
        return true;
    PlatWindow* const window = static_cast<PlatWindow*>(GrDeviceGetWindow(device));
    // Gets the window out of the way of the question. If the player declines, it stays minimised.
    if (window) PlatWindowMinimize(window);
    constexpr u32 URL_REQUIREMENTS = 2;
    if (!AlertAsk(ConstTxtEmbGet(TXT_EMB_OLD_VIDEO_CARD), ConstTxtEmbGet(TXT_EMB_ALERT_CONTINUE), URL_REQUIREMENTS))
        return false;
    if (window) PlatWindowRestore(window);
    // The window was minimised and restored in the meantime, so the device is validated anew; a
    // failure gives the same result as declining.
    return GrDeviceValidate(device);
}

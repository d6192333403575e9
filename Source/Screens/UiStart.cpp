/*
 * Brings the interface up and takes it down again. UiInitialize makes the graphics device, starts
 * the frames on it, connects the preferences to frames and network, and then loads languages,
 * fonts and settings; each step leans on the ones before. UiCreateRoot comes after it, since it
 * uses the gamepad tuning and the forms loaded there. UiShutdown undoes the work, and s_isStarted
 * tells it how far the start got. The login block is copied into s_login, from where the settings
 * are applied and other code reads it.
 */
#include <utility>

#include "Base/Log.h"
#include "Event/Event.h"
#include "Frame/Controls/CtlEdit.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/FrApi.h"
#include "Frame/FrMarkup.h"
#include "Game/Char/CharCli.h"
#include "Game/Mission/MsCliConfig.h"
#include "Game/UiMsg.h"
#include "Graphics/GrDevice.h"
#include "Graphics/PostProc.h"
#include "Map/MapApi.h"
#include "Model/MdlApi.h"
#include "Net/NetCli.h"
#include "Net/NetLogin.h"
#include "Platform/PlatWindow.h"
#include "Screens/UiContext.h"
#include "Screens/UiRoot.h"
#include "Screens/UiStartInternal.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Setup/Alert.h"
#include "Sound/SndMain.h"
#include "Text/ConstFile.h"
#include "Text/ConstFont.h"
#include "Text/ConstTxtEmb.h"
#include "Text/TextApi.h"
#include "Text/TextMarkup.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiIcon.h"
#include "Ui/Core/UiInput.h"
#include "Ui/Core/UiLanguage.h"
#include "View/AvApi.h"
#include "Windows/Core/GmCam.h"

// Start and end of the interface.

namespace {

// A copy, so the caller's block needn't outlive UiInitialize. It is filled before the device is
// made and can be read even when the start fails.
LoginBlock s_login;
// True from the moment the device has passed the hardware check until UiShutdown. Before that
// there is only the context to destroy.
bool s_isStarted;

void OnDriverError(const EventInfo&, const void*) {
    constexpr u32 URL_DRIVERS = 6;
    AlertShow(ConstTxtEmbGet(TXT_EMB_DRIVER_ERROR), URL_DRIVERS);
    LogMsg(LOG_ERROR, "Driver internal error encountered.");
    EventQuit();
}

// ---- What lower rooms need of the interface ----

void SetHooks() {
    FrameSetTextDecoder({TextDecode, TextDecodeCancel});
    FrameSetMarkupDecoder(TextDecodeMarkup);

    // The message lives on the stack of the hook, here and in the hooks below, so a frame that
    // receives it must copy what it wants to keep.
    g_prefHooks.enumChanged = [](u32 pref, u32 index) {
        const UiMsgPref msg{pref, index};
        FrameBroadcastMsg(UI_MSG_PREF_ENUM_CHANGED, &msg);
    };
    g_prefHooks.flagChanged = [](u32 pref, u32 value) {
        const UiMsgPref msg{pref, value};
        FrameBroadcastMsg(UI_MSG_PREF_FLAG_CHANGED, &msg);
    };
    // PrefSetValue calls this one even when the value stays the same, so frames can get the
    // message without a change.
    g_prefHooks.valueSet = [](u32 pref, u32 value) {
        const UiMsgPref msg{pref, value};
        FrameBroadcastMsg(UI_MSG_PREF_VALUE_CHANGED, &msg);
    };
    // The message carries a pointer, not a copy; PrefStoreWindow passes its own stored entry,
    // which later changes overwrite.
    g_prefHooks.windowChanged = [](u32 pref, const PrefWindow& window) {
        const UiMsgPrefWindow msg{pref, &window};
        FrameBroadcastMsg(UI_MSG_PREF_WINDOW_CHANGED, &msg);
    };
    g_prefHooks.keysChanged = FrameSetKeyRemap;
    g_prefHooks.sendAccount = [](std::span<const u8> blob) {
        NetGameClientSendAccountSettings(static_cast<u32>(blob.size()), blob.data());
    };
    g_prefHooks.sendCharacter = CharSendSettings;
    // A negative territory becomes 0, because the hook returns an unsigned number and a cast alone
    // would make a huge one of it.
    g_prefHooks.getHomeTerritory = [] {
        const i32 territory = NetGameClientGetHomeTerritory();
        return territory < 0 ? 0 : static_cast<u32>(territory);
    };
}

// ---- Settings ----

void SetLanguages() {
    // Tries the wanted language, then each one from 0 up to LANG_RUSSIAN until one is accepted. If
    // none is, the setting stays as it was.
    const auto set = [](u32 wanted, u32 use) {
        if (UiLanguageSet(wanted, use)) return;
        for (u32 language = 0; language <= LANG_RUSSIAN; ++language) {
            if (UiLanguageSet(language, use)) return;
        }
    };
    const u32 language = PrefGetValue(PREF_VALUE_LANGUAGE);
    set(language, LANGUAGE_USE_TEXT);
    // The audio starts from the language that was asked for, not from the one the text may have
    // fallen back to.
    const bool areAlike = PrefGetFlag(PREF_FLAG_LANGUAGE_AUDIO_MATCH_TEXT);
    set(areAlike ? language : PrefGetValue(PREF_VALUE_LANGUAGE_AUDIO), LANGUAGE_USE_AUDIO);
}

void RegisterFonts() {
    // The glyph ranges are converted once, and the same list goes to every font.
    const std::span<const ConstFontRange> cache = ConstFontGetGlyphCache();
    TArray<FrameFontRange> ranges;
    for (const ConstFontRange& range : cache)
        ranges.Add({range.first, range.last});
    for (u32 index = 0; index < CONST_FONT_ROWS; ++index) {
        const ConstFont& font = ConstFontGet(index);
        FrameFontRegister(font.language, font.sizeStep, font.font, font.flags, font.extents, font.files,
                          {ranges.begin(), ranges.Count()}, font.offset);
    }
    for (u32 index = 0; index < TEXT_STYLES; ++index) {
        const ConstTxtStyle& style = ConstTxtStyleGet(index);
        // Opaque, with red on top: red 255, green 128 and blue 0 give 0xFFFF8000. Red and green
        // are widened to u32 before they are shifted.
        const GrColor color = 0xFF000000 | u32{style.red} << 16 | u32{style.green} << 8 | style.blue;
        FrameTextStyleRegister(style.style, style.font, style.flags, color, style.tag);
    }
}

void ApplySoundSettings() {
    // The block holds percentages and the sound takes factors: 75 becomes 0.75.
    const auto toVolume = [](u32 percent) { return static_cast<f32>(percent) / 100; };
    SndSetMasterScale(toVolume(s_login.volumeMaster));
    SndSetTypeVolume(SND_TYPE_MUSIC, toVolume(s_login.volumeMusic));
    SndSetTypeVolume(SND_TYPE_BACKGROUND, toVolume(s_login.volumeBackground));
    SndSetTypeVolume(SND_TYPE_EFFECT, toVolume(s_login.volumeEffect));
    SndSetTypeVolume(SND_TYPE_DIALOG, toVolume(s_login.volumeDialog));
    SndSetTypeVolume(SND_TYPE_UI, toVolume(s_login.volumeUi));
    SndSetQuality(s_login.soundQuality);
    SndSetForceStereo(s_login.isStereoOptimized);
    SndSetHardware3d(s_login.hasHardware3d);
    SndSetEax(s_login.hasEax);
    SndSetUseOpenAL(s_login.hasSoftware3d);
    SndSetGlobalFocus(s_login.isHeardInBackground);
}

// Nearly everything here comes from s_login rather than from the preference store, so the block
// must be filled before.
void ApplySettings() {
    if (s_login.hasPostProcess) PostProcInit(PrefGetPostProcessMask());
    MapSetPref(MAP_PREF_REFLECTIONS, s_login.reflections);
    MapSetPref(MAP_PREF_TEX_QUALITY, s_login.terrainQuality);
    MapSetPref(MAP_PREF_FULL_DETAIL, s_login.isInFullDetail);
    // After the map preferences above, so that the new terrain quality is already set when the
    // textures follow it.
    MapApplyTexturePrefs();
    GmCamApplyPrefs();
    AvSetPrefValue(AV_PREF_SHADOWS, s_login.shadowQuality);
    ApplySoundSettings();
    // Set for both modes, so that a switch between window and full screen keeps the texture
    // detail.
    for (const u32 mode : {GR_MODE_WINDOWED, GR_MODE_FULL_SCREEN})
        GrDeviceSetModeMetric({}, mode, GR_METRIC_TEXTURE_DETAIL, s_login.textureLod);
}

}  // namespace

bool UiInitialize(const LoginBlock& login) {
    UiContextCreate();
    UiScreensRegister();
    s_login = login;
    HGrDevice device;
    if (!UiDeviceCreate(&device, login.safeVideoMode)) {
        constexpr u32 URL_NO_3D = 1;
        PlatWindowTakeBackQuit();  // of the device that has failed
        AlertShow(ConstTxtEmbGet(TXT_EMB_NO_3D), URL_NO_3D);
        HandleCloseSafe(device);
        EventQuit();
        // s_isStarted is still false, so after this return UiShutdown destroys the context and
        // touches nothing else.
        return false;
    }
    if (!UiDeviceCheckHardware(device)) {
        HandleClose(device);
        EventQuit();
        return false;
    }
    // From here on UiShutdown has to do its full work, even though most of the start is still to
    // come.
    s_isStarted = true;
    EventRegisterHandler(EVENT_DRIVER_ERROR, OnDriverError, 0);
    GrDeviceMakeDefault(device);
    constexpr u32 SHADER_CAPS = GR_CAPS_VERTEX_SHADER_1 | GR_CAPS_VERTEX_SHADER_2 | GR_CAPS_PIXEL_SHADER_1_1;
    if (ParamGetFlag(PARAM_NOSHADERS)) GrDeviceSetDisableMask(device, SHADER_CAPS);

    FrameInitialize(device);
    SndSetWindow(static_cast<PlatWindow*>(GrDeviceGetWindow(device)));
    HandleClose(device);
    FrameSetDpiScaling(PrefGetFlag(PREF_FLAG_DPI_SCALING));
    // After FrameInitialize, because the hooks broadcast to frames, and before anything below that
    // changes a preference.
    SetHooks();
    SetLanguages();
    UiLanguageInitTextFiles();
    RegisterFonts();
    const bool isSteamDeck = GcPlatformIsSteamDeck();
    FrameSetTextSize(isSteamDeck);
    FrameSetResolutionStep(0);  // now that there are fonts
    FrameSetResolutionStep(UiGetInterfaceSize());
    if (ParamGetFlag(PARAM_NOUI)) {
        FrameShowCachedFrames(false);
        AvHideLabels();
    }
    // The hook reports only later changes of the keys, so the present ones are handed over once
    // here.
    FrameSetKeyRemap(PrefGetKeys());
    UiGamepadStart();
    ApplySettings();
    CtlTextMlSetBullet(ConstFileName(FILE_INLINE_ICONS), {16, 16}, {0, 0}, {16, 16}, {0, 3});
    UiLoadGamepadTuning(FILE_GAMEPAD_PROFILE);
    FrameLoadForms(ConstFileName(FILE_FORMS));
    ImpostorInitSheets();
    ModelEffectsStartup(FILE_MODEL_EFFECTS, nullptr);
    return true;
}

void UiCreateRoot() {
    const UiGamepadTuning& tuning = UiGetGamepadTuning();
    // The offset of minus half the diameter puts the middle of the image on the pointer's
    // position: a diameter of 32 gives a 32 x 32 image moved by -16, -16.
    const f32 diameter = static_cast<f32>(tuning.cursorDiameter);
    GamepadSetPointerImage(ConstFileName(FILE_GAMEPAD_CURSOR), {diameter, diameter}, {-diameter / 2, -diameter / 2},
                           static_cast<f32>(tuning.cursorOverlaySize));
    if (FeatureIsEnabled(FEATURE_ON_SCREEN_KEYBOARD)) CtlEditEnableOsk(true);
    FrameCreate(FRAME_ROOT, 0, 0, UiRootFrameProc, {}, u"Root");
    FrameSetForm(FRAME_ROOT, u"SCREEN");
}

void UiShutdown() {
    // After a failed start there are no frames, icons or handlers to release.
    if (!std::exchange(s_isStarted, false)) {
        UiContextDestroy();
        return;
    }
    CtlTextMlSetBullet(nullptr, {}, {}, {}, {});
    UiInputReleaseIcons();
    UiIconShutdown();
    EventUnregisterHandler(EVENT_DRIVER_ERROR, OnDriverError);
    SndSetWindow(nullptr);
    PostProcShutdown();
    ImpostorReleaseGraphics();
    FrameShutdown();
    // Must come before the hooks are cleared. Without them a flush would still drop the mark of
    // the change, but send nothing.
    PrefFlushRemote();
    UiContextDestroy();
    // The hooks reach into frames that are gone now. Once they are empty, a later change of a
    // preference just stays in the store.
    g_prefHooks = {};
}

const LoginBlock& UiGetLoginBlock() {
    return s_login;
}

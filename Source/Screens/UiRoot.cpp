#include "Screens/UiRoot.h"

#include <algorithm>

#include "Base/OsHardwareTest.h"
#include "Event/Event.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Frame/FrApi.h"
#include "Frame/FrMouse.h"
#include "Game/Chat/ChatLog.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliConnect.h"
#include "Game/UiMsg.h"
#include "Graphics/GrDevice.h"
#include "Image/ImgFormat.h"
#include "Net/NetCli.h"
#include "Net/NetGame.h"
#include "Platform/PlatWindow.h"
#include "Screens/UiScreen.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Sound/SndMain.h"
#include "Text/ConstFile.h"
#include "Text/ConstKey.h"
#include "Ui/Core/DnStat.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiArt.h"
#include "Ui/Core/UiLanguage.h"
#include "View/AvApi.h"

namespace {

u32 s_count;
bool s_isUiHidden;

// ---- Cursors ----

struct CursorArt {
    u32 cursor;
    u32 file;
    Coord2i hotSpot;
};
constexpr CursorArt s_cursors[] = {
    {0, 8957, {0, 0}},     {1, 134682, {8, 0}},   {2, 134688, {16, 16}},
    {3, 134690, {16, 16}}, {4, 134692, {16, 16}}, {5, 134694, {16, 16}},
};

// ---- Keys ----

struct RootKey {
    u32 key;
    u32 flags;
};
constexpr RootKey s_keys[] = {
    {CONST_KEY_SCREENSHOT, FRAME_KEY_PRIORITY | FRAME_KEY_ANY_MODIFIERS | FRAME_KEY_ALWAYS},
    {CONST_KEY_OTHER_LANGUAGE, FRAME_KEY_PRIORITY | FRAME_KEY_ANY_MODIFIERS},
    {'H', FRAME_KEY_PRIORITY | FRAME_KEY_CTRL | FRAME_KEY_SHIFT | FRAME_KEY_ALWAYS},  // a question would stay unseen
};

void OnKeyDown(FrameId frameId, const FrameMsgKey& key) {
    constexpr u32 CTRL_SHIFT = FRAME_MODIFIER_CTRL | FRAME_MODIFIER_SHIFT;
    switch (key.key) {
        case CONST_KEY_SCREENSHOT:
            UiScreenBegin(!(key.modifiers & FRAME_MODIFIER_SHIFT));
            FrameSubscribeMsg(frameId, FRAME_MSG_RENDER_END);
            break;
        case CONST_KEY_OTHER_LANGUAGE:
            UiLanguageShowAlternate();
            break;
        case 'H':
            if ((key.modifiers & CTRL_SHIFT) != CTRL_SHIFT) break;
            s_isUiHidden = !s_isUiHidden;
            FrameShowCachedFrames(!s_isUiHidden);
            if (s_isUiHidden)
                AvHideLabels();
            else
                AvShowLabels();
            break;
    }
}

// ---- The window ----

bool HasFrame() {
    return GrDeviceGetMode({}) == GR_MODE_WINDOWED && !GrDeviceGetMetric({}, GR_METRIC_BORDERLESS);
}

// Where a window with a frame was. Without one it covers the display.
void OnWindowMove(const EventInfo&, const void*) {
    if (!HasFrame()) return;
    const auto save = [](u32 pref, u32 metric) {  // a preference can't be negative
        PrefSetValue(pref, static_cast<u32>(std::max(static_cast<i32>(GrDeviceGetMetric({}, metric)), 0)));
    };
    save(PREF_VALUE_WINDOW_POS_X, GR_METRIC_WINDOW_X);
    save(PREF_VALUE_WINDOW_POS_Y, GR_METRIC_WINDOW_Y);
}

void SaveWindow() {
    const u32 width = GrDeviceGetMetric({}, GR_METRIC_WIDTH), height = GrDeviceGetMetric({}, GR_METRIC_HEIGHT);
    const bool isWindowed = GrDeviceGetMode({}) == GR_MODE_WINDOWED;
    PrefSetFlag(PREF_FLAG_WINDOWED, isWindowed);
    if (!isWindowed) {
        PrefSetValue(PREF_VALUE_SCREEN_SIZE_X, width);
        PrefSetValue(PREF_VALUE_SCREEN_SIZE_Y, height);
        return;
    }
    PrefSetValue(PREF_VALUE_SCREEN_BORDERLESS, GrDeviceGetMetric({}, GR_METRIC_BORDERLESS));
    if (!HasFrame()) return;
    constexpr Coord2u LEAST{640, 480};  // when all monitors are off little is left of it
    PrefSetValue(PREF_VALUE_WINDOW_SIZE_X, std::max(width, LEAST.x));
    PrefSetValue(PREF_VALUE_WINDOW_SIZE_Y, std::max(height, LEAST.y));
}

void MinimizeWindow() {
    if (auto* window = static_cast<PlatWindow*>(GrDeviceGetWindow({}))) PlatWindowMinimize(window);
}

// A window with a frame has buttons of its own.
void OnLayout(FrameId frameId) {
    for (const i32 button : {UI_ROOT_BTN_EXIT, UI_ROOT_BTN_RESTORE, UI_ROOT_BTN_MIN})
        FrameShow(FrameGetChild(frameId, button), !HasFrame() && !GcPlatformIsSteamDeck());
    SaveWindow();
}

void OnScreenChanged() {
    const i32 size = UiGetInterfaceSize();
    if (size != FrameGetResolutionStep()) FrameSetResolutionStep(size);
}

void OnTitleButton(i32 button) {
    switch (button) {
        case UI_ROOT_BTN_EXIT:
            EventQuit();
            break;
        case UI_ROOT_BTN_RESTORE:
            UiSetWindowStyle(0);
            GrDeviceSetMode({}, GR_MODE_WINDOWED);
            break;
        case UI_ROOT_BTN_MIN:
            MinimizeWindow();
            break;
    }
}

// ---- The program's work for each frame ----

void OnRenderBegin(const FrameMsgRenderBegin& msg) {
    UiUpdateServices(msg.rawElapsed);
    SndUpdate();
    if (const u32 budgetMs = ParamGetValue(PARAM_STRESS); budgetMs && !OsHardwareTest(budgetMs)) {
        GrDeviceSetMode({}, GR_MODE_WINDOWED);
        GrDeviceValidate({});
        OsHardwareFailure();
    }
}

// While the game is shown its view does this work.
void OnGameShown(FrameId frameId) {
    if (UiGetState() != UI_STATE_GAME) return;
    FrameUnsubscribeMsg(frameId, FRAME_MSG_RENDER_BEGIN);
    ChatLogEnterGame();
}

void OnGameLeave(FrameId frameId) {
    ChatLogLeaveGame();
    PrefFlushRemote();
    GcFlushMessages(0);
    // Whoever closes the program in the middle of a mission finds it again, unless he has only watched it.
    const bool isKept = FrameIsDestroying(frameId) && MissionCliGetMap() == MISSION_MAP_GAME && !MissionCliIsObserver();
    if (!isKept) MissionCliPendingStep();
    // The view tells once more when it is gone.
    if (UiGetState() != UI_STATE_GAME_LEAVING) FrameSubscribeMsg(frameId, FRAME_MSG_RENDER_BEGIN);
}

void OnCreate(FrameId frameId) {
    ASSERT(!s_count++);
    EventRegisterHandler(EVENT_WINDOW_MOVE, OnWindowMove, 0);
    OsSetAppCaption("Ostrevale Vessary");
    for (const CursorArt& cursor : s_cursors)
        FrameSetSystemCursorArt(cursor.cursor, ConstFileName(cursor.file), cursor.hotSpot);
    constexpr u32 FILE_MESSAGE_ICONS = 144535;
    const HFrameImageList icons = FrameImageListCreateFromArt(GR_FORMAT_ARGB8888, GR_TEXOP_BLEND, 0, {64, 64},
                                                              {256, 64}, ConstFileName(FILE_MESSAGE_ICONS), 3);
    DlgMsgSetImageList(icons);
    HandleClose(icons);
    for (const RootKey& key : s_keys)
        FrameRegisterKey(frameId, key.key, key.flags);
    FrameSubscribeMsg(frameId, FRAME_MSG_RENDER_BEGIN);
    DnStatSetEnabled(true);

    constexpr u32 BUTTON = CTL_BTN_STYLE_NO_BOX;
    FrameCreate(frameId, BUTTON, UI_ROOT_BTN_EXIT, UiTitleButtonProc, {}, u"BtnExit");
    FrameCreate(frameId, BUTTON | UI_TITLE_BUTTON_STYLE_RESTORE, UI_ROOT_BTN_RESTORE, UiTitleButtonProc, {},
                u"BtnRestore");
    FrameCreate(frameId, BUTTON | UI_TITLE_BUTTON_STYLE_MINIMIZE, UI_ROOT_BTN_MIN, UiTitleButtonProc, {}, u"BtnMin");
    for (const i32 button : {UI_ROOT_BTN_EXIT, UI_ROOT_BTN_RESTORE, UI_ROOT_BTN_MIN})
        FrameSetMouseFlags(FrameGetChild(frameId, button), FRAME_MOUSE_ALWAYS, 0);  // like those of a window's frame
    FrameSetLayer(FrameCreate(frameId, 0, UI_ROOT_GAME, UiGameFrameProc, {}, u"Game"), -1);
    for (const FrameMsgProc proc : {UiRootMenuProc, UiRootUrlProc, UiRootChatProc, UiRootNetProc, UiRootNoticeProc})
        FrameSubclass(frameId, proc);
    FrameSetForm(frameId, u"UiRoot");
    // After the Game frame, which hears of a game first.
    for (const u32 msgId : {u32{FRAME_MSG_SCREEN_CHANGED}, u32{UI_MSG_AGENT_INIT}, u32{UI_MSG_AGENT_INIT_REPORTING},
                            u32{UI_MSG_GAME_LEAVE}})
        FrameSubscribeMsg(frameId, msgId);
}

void OnDestroy() {
    ASSERT(!--s_count);
    EventUnregisterHandler(EVENT_WINDOW_MOVE, OnWindowMove);
}

}  // namespace

u32 UiRootFrameProc(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameId frameId = hdr->frameId;
    switch (hdr->msgId) {
        case FRAME_MSG_CREATE:
            OnCreate(frameId);
            break;
        case FRAME_MSG_DESTROY:
            OnDestroy();
            break;
        case FRAME_MSG_LAYOUT:
            OnLayout(frameId);
            break;
        case FRAME_MSG_SCREEN_CHANGED:
            OnScreenChanged();
            break;
        case FRAME_MSG_RENDER_BEGIN:
            OnRenderBegin(*static_cast<const FrameMsgRenderBegin*>(msg));
            break;
        case UI_MSG_AGENT_INIT:
        case UI_MSG_AGENT_INIT_REPORTING:
            OnGameShown(frameId);
            break;
        case UI_MSG_GAME_LEAVE:
            OnGameLeave(frameId);
            break;
        case FRAME_MSG_RENDER_END:
            UiScreenComplete();
            FrameUnsubscribeMsg(frameId, FRAME_MSG_RENDER_END);
            break;
        case FRAME_MSG_KEY_DOWN:
            OnKeyDown(frameId, *static_cast<const FrameMsgKey*>(msg));
            break;
        case FRAME_MSG_KEY_UP:
            if (static_cast<const FrameMsgKey*>(msg)->key == CONST_KEY_OTHER_LANGUAGE) UiLanguageRestore();
            break;
        case FRAME_MSG_NOTIFY: {
            const auto& notify = *static_cast<const FrameMsgNotify*>(msg);
            if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) OnTitleButton(notify.childCode);
            break;
        }
    }
    return FrameDefProc(hdr, msg, out);
}

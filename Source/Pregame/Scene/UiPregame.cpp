/*
 * Runs the pregame frame: it creates, shows and destroys the screens for login, character
 * selection and PvP choice in front of one CPregameScene. UiPregameProc takes the frame's
 * messages; what the child screens report passes through OnNotify, which either changes the scene
 * or raises a notification of this frame's own. No variable holds the current state: GetState
 * derives it from the screens that exist, so creating or destroying one changes the state. The
 * helpers rely on s_scene, which exists from the create message to the destroy message.
 */
#include "Pregame/Scene/UiPregame.h"

#include "Base/File.h"
#include "Download/DnApi.h"
#include "Frame/FrApi.h"
#include "Game/Chat/ChatLog.h"
#include "Game/UiMsg.h"
#include "Net/NetLogin.h"
#include "Pregame/Scene/PregameCharacters.h"
#include "Pregame/Scene/UiPvpChoice.h"
#include "Settings/Pref.h"
#include "Sound/SndMain.h"
#include "Text/ConstFile.h"
#include "Ui/Core/DnStat.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiScreens.h"

namespace {

constexpr f32 FADE_SECONDS = 0.25f;
constexpr u32 FILE_MUSIC = 134812;
constexpr u32 FILE_WIND = 96693;

// There is one at a time: OnCreate asserts that none exists, and the destroy message deletes it.
CPregameScene* s_scene;

// ---- The screens in it ----

FrameId GetScreen(i32 childCode) {  // 0 also for one that is on its way out
    const FrameId id = FrameGetChild(s_scene->frameId, childCode);
    return id && !FrameIsDestroying(id) ? id : 0;
}

// Looks the child up directly, not through GetScreen, so that one on its way out is found as well.
void DestroyScreen(i32 childCode) {
    if (const FrameId id = FrameGetChild(s_scene->frameId, childCode)) FrameDestroy(id);
}

// Enabling goes along with showing, so that a hidden screen takes no input. A screen that does not
// exist is skipped.
void ShowScreen(i32 childCode, bool show) {
    const FrameId id = FrameGetChild(s_scene->frameId, childCode);
    if (!id) return;
    FrameEnable(id, show);
    FrameShow(id, show);
}

u32 GetState() {
    // Tested first, because the selection still exists, hidden, behind the PvP choice and would
    // otherwise be reported.
    if (GetScreen(PREGAME_CHILD_PVP_CHOICE)) return UI_STATE_PREGAME_CHAR_CREATE_PREPARE;
    if (GetScreen(PREGAME_CHILD_CHAR_SELECT)) return UI_STATE_PREGAME_CHAR_SELECT;
    return GetScreen(PREGAME_CHILD_LOGIN) ? UI_STATE_PREGAME_LOGIN : UI_STATE_PREGAME_NONE;
}

// ReturnToLogin drops all keys of the frame, so each way into the selection registers them again.
void RegisterArrowKeys() {
    for (const u32 key : {KEY_DOWN, KEY_LEFT, KEY_RIGHT, KEY_UP})
        FrameRegisterKey(s_scene->frameId, key, FRAME_KEY_ANY_MODIFIERS);
}

void EnterSelection() {
    RegisterArrowKeys();
    UiScreenCreate(UI_SCREEN_CHAR_SELECT, s_scene->frameId, FRAME_STYLE_FILL, PREGAME_CHILD_CHAR_SELECT);
    FrameBroadcastMsg(UI_MSG_RATING_TIMER_START);
    // If the scene is still in login mode, as it is when new, this also resets pitch, distance and
    // yaw.
    PregameSetCameraMode(*s_scene, PREGAME_CAMERA_SELECT);
}

void StartCreation(u32 slot) {
    ASSERT(slot < s_scene->charSlots.size());
    // Kept for PrepareCreation, which does nothing without it.
    s_scene->createSlot = slot;
    s_scene->focusSlot = PREGAME_NO_SLOT;
    // Hidden but not destroyed: ReturnToSelection asks this screen which slot is selected.
    ShowScreen(PREGAME_CHILD_CHAR_SELECT, false);
    FrameCreate(s_scene->frameId, FRAME_STYLE_FILL, PREGAME_CHILD_PVP_CHOICE, PvpChoiceProc);
    PregameSetCameraMode(*s_scene, PREGAME_CAMERA_LOGIN);
}

// The way back from StartCreation. It ends early if there is no selection to show, but by then the
// PvP choice has been told to go.
void ReturnToSelection() {
    DestroyScreen(PREGAME_CHILD_PVP_CHOICE);
    RegisterArrowKeys();
    const FrameId selectionId = FrameGetChild(s_scene->frameId, PREGAME_CHILD_CHAR_SELECT);
    if (!selectionId) return;
    // Preset, so that it still means none if the screen gives no answer.
    u32 selected = PREGAME_NO_SLOT;
    FrameSendMsg(selectionId, CHAR_SELECT_MSG_GET_SLOT, {}, &selected);
    // Taken only if the slot exists: with three slots, 2 is focused, while 3 leaves nothing in
    // focus.
    s_scene->focusSlot = selected < s_scene->charSlots.size() ? selected : PREGAME_NO_SLOT;
    if (CUiChModel* model = PregameGetFramed(*s_scene)) model->MakeControlled();
    ShowScreen(PREGAME_CHILD_CHAR_SELECT, true);
    // StartCreation left the camera in login mode, so unless that has changed since, this resets
    // the view as well.
    PregameSetCameraMode(*s_scene, PREGAME_CAMERA_SELECT);
}

// Ends the session: keys, selection, characters, chat log and connection go before the new login
// screen is made.
void ReturnToLogin() {
    const FrameId frameId = s_scene->frameId;
    FrameUnregisterKeys(frameId);
    DestroyScreen(PREGAME_CHILD_CHAR_SELECT);
    PregameClearCharacters(*s_scene);
    ChatLogReset();
    NetGameClientLogout();
    DestroyScreen(PREGAME_CHILD_LOGIN);  // it may still be fading away
    UiScreenCreate(UI_SCREEN_LOGIN, frameId, FRAME_STYLE_FILL, PREGAME_CHILD_LOGIN);
    PregameSetCameraMode(*s_scene, PREGAME_CAMERA_LOGIN);
    // The counterpart of the start message in EnterSelection.
    FrameBroadcastMsg(UI_MSG_RATING_TIMER_STOP);
}

void OnLoggedIn() {
    // A selection from before is discarded, so that EnterSelection builds a new one under the same
    // child code.
    DestroyScreen(PREGAME_CHILD_CHAR_SELECT);
    if (const FrameId loginId = FrameGetChild(s_scene->frameId, PREGAME_CHILD_LOGIN)) {
        // Input stops at once, while the picture takes a quarter of a second to fade and then
        // destroys itself.
        FrameEnable(loginId, false);
        FrameFade(loginId, 1, 0, FADE_SECONDS, FRAME_FADE_DESTROY);
    }
    EnterSelection();
}

void PrepareCreation() {
    // No slot has been chosen through StartCreation, so there is nothing to prepare.
    if (s_scene->createSlot == PREGAME_NO_SLOT) return;
    ShowScreen(PREGAME_CHILD_PVP_CHOICE, false);
    ShowScreen(PREGAME_CHILD_CHAR_SELECT, false);
    PregamePrepareCreation(*s_scene);
}

void OnCreationCancelled() {
    // The PvP choice may still exist, hidden by PrepareCreation. Then the player goes back one
    // step, to that choice, and the new character is dropped; otherwise the selection comes back.
    if (GetScreen(PREGAME_CHILD_PVP_CHOICE)) {
        ShowScreen(PREGAME_CHILD_PVP_CHOICE, true);
        PregameCancelCreation(*s_scene);
    } else {
        ReturnToSelection();
    }
    s_scene->focusSlot = PREGAME_NO_SLOT;
}

void OnLeaveGame() {
    // ReturnToLogin does not remove the PvP choice. ReturnToSelection does so first, or GetState
    // would go on reporting the preparation behind the new login screen.
    if (GetState() == UI_STATE_PREGAME_CHAR_CREATE_PREPARE) {
        DestroyScreen(PREGAME_CHILD_CHAR_SELECT);
        ReturnToSelection();
    }
    ReturnToLogin();
}

// ---- Life ----

void OnCreate(FrameId frameId, const char16_t* accountName) {
    ASSERT(!s_scene);
    SndStopAll(500);
    // Comes before any screen is created, since the helpers that create them and the handlers of
    // their notifications use s_scene.
    s_scene = new CPregameScene(frameId);
    FrameSetCacheBit(frameId, false);  // a hidden interface leaves it
    FrameSubscribeMsg(frameId, FRAME_MSG_PREPARE);
    FrameSetMouseFlags(frameId, FRAME_MOUSE_MIDDLE | FRAME_MOUSE_RIGHT | FRAME_MOUSE_WHEEL, 0);
    // With an account name the login screen opens and receives it; null leads straight to the
    // selection.
    if (accountName)
        UiScreenCreate(UI_SCREEN_LOGIN, frameId, FRAME_STYLE_FILL, PREGAME_CHILD_LOGIN, accountName);
    else
        EnterSelection();
    FrameSetLayer(FrameCreate(frameId, 0, PREGAME_CHILD_DOWNLOAD_STATUS, DnStatProc, {}, u"DnStat"), 1);
    FrameSetForm(frameId, u"UiPregame");

    // The music may not be on disk yet. It is requested here, and the timer below looks for it.
    constexpr u32 music = FILE_MUSIC;
    DownloadRequest({&music, 1}, DOWNLOAD_FLAG_HIGH_PRIORITY | DOWNLOAD_FLAG_CANCELABLE);
    SndPlay(ConstFileName(FILE_WIND), SND_TYPE_EFFECT | SND_FLAG_NO_HANDLE);
    FrameSetTimer(frameId, PREGAME_TIMER_MUSIC, 0);
    PregameSetHaze();
    FrameSubscribeMsg(frameId, UI_MSG_TRAVEL_CANCELLED);
    FrameSubscribeMsg(frameId, UI_MSG_GAME_LEAVE);
}

// Looks for the file and sets the timer again until it is there. Once the music has been started,
// the timer is left alone.
void OnMusicTimer() {
    if (FileExistsId({}, FILE_MUSIC, 0))
        SndPlay(ConstFileName(FILE_MUSIC), SND_TYPE_MUSIC | SND_FLAG_NO_HANDLE);
    else
        FrameSetTimer(s_scene->frameId, PREGAME_TIMER_MUSIC, 1);
}

// ---- Messages ----

void Raise(u32 notifyId, FrameParam param = {}) {
    // Sends a notification in the name of this frame, so its owner never deals with the child
    // screens directly.
    FrameNotify(s_scene->frameId, notifyId, param);
}

// Translates the login's notifications into this frame's own; others are dropped.
void OnLoginNotify(const FrameMsgNotify& notify) {
    switch (notify.notifyId) {
        case LOGIN_NOTIFY_DONE:
            return Raise(PREGAME_NOTIFY_LOGGED_IN, notify.param);
        case LOGIN_NOTIFY_CREATE_ACCOUNT:
            return Raise(PREGAME_NOTIFY_CREATE_ACCOUNT, notify.param);
        case LOGIN_NOTIFY_FORGOT_PASSWORD:
            return Raise(PREGAME_NOTIFY_FORGOT_PASSWORD);
    }
}

// What the parameter holds depends on the notification, so each cast has to match what the
// selection sends with that id.
void OnSelectionNotify(const FrameMsgNotify& notify) {
    switch (notify.notifyId) {
        case CHAR_SELECT_NOTIFY_EDIT_ACCOUNT:
            return Raise(PREGAME_NOTIFY_EDIT_ACCOUNT);
        case CHAR_SELECT_NOTIFY_CREATE:
            return StartCreation(notify.param.Value());
        case CHAR_SELECT_NOTIFY_ADD:
            return PregameAddCharacter(*s_scene, *notify.param.As<const CharSelectSlot>());
        case CHAR_SELECT_NOTIFY_CLEAR:
            return PregameClearCharacters(*s_scene);
        case CHAR_SELECT_NOTIFY_REMOVE:
            return PregameRemoveCharacter(*s_scene, notify.param.As<const char16_t>());
        case CHAR_SELECT_NOTIFY_RENAME:
            return PregameRenameCharacter(*s_scene, *notify.param.As<const CharacterNames>());
        case CHAR_SELECT_NOTIFY_FOCUS:
            return PregameFocusCharacter(*s_scene, notify.param.As<const char16_t>());
        case CHAR_SELECT_NOTIFY_LOGOUT:
            // Both are cleared before ReturnToLogin creates the login screen, which would
            // otherwise find the old values.
            PrefSetValue(PREF_VALUE_LAST_LOGIN_METHOD, 0);
            PrefSetFlag(PREF_FLAG_PLATFORM_AUTO_LOGIN, 0);
            return ReturnToLogin();
        case CHAR_SELECT_NOTIFY_STORE:
            return Raise(PREGAME_NOTIFY_STORE, notify.param);
        case CHAR_SELECT_NOTIFY_PLAY:
            return Raise(PREGAME_NOTIFY_PLAY, notify.param);
        case CHAR_SELECT_NOTIFY_ACCOUNT_NAME:
            return Raise(PREGAME_NOTIFY_ACCOUNT_NAME, notify.param);
    }
}

void OnPvpChoice(const FrameMsgNotify& notify) {
    if (notify.notifyId == PVP_CHOICE_NOTIFY_BACK) ReturnToSelection();
    // The choice stays on screen here; PREGAME_MSG_CREATION_PREPARE is what hides it.
    if (notify.notifyId == PVP_CHOICE_NOTIFY_DONE) Raise(PREGAME_NOTIFY_CREATE_CHARACTER, notify.param);
}

void OnNotify(const FrameMsgNotify& notify) {
    switch (notify.childCode) {
        case PREGAME_CHILD_PVP_CHOICE:
            return OnPvpChoice(notify);
        case PREGAME_CHILD_LOGIN:
            return OnLoginNotify(notify);
        case PREGAME_CHILD_CHAR_SELECT:
            return OnSelectionNotify(notify);
    }
}

// Zero stands for no new character, or for one whose height is still zero.
f32 GetCreationHeight() {
    const CUiChModel* const model = PregameGetCreation(*s_scene);
    return model ? model->GetHeight() : 0;
}

// The screen that is showing makes room for what covers the scene, and comes back.
void OnShowScreen(bool show) {
    // Indexed by the state minus UI_STATE_PREGAME_LOGIN, so the order must follow the state
    // values. The range check below keeps the index within the array.
    constexpr i32 SCREENS[] = {PREGAME_CHILD_LOGIN, PREGAME_CHILD_CHAR_SELECT, PREGAME_CHILD_PVP_CHOICE};
    const u32 state = GetState();
    if (state < UI_STATE_PREGAME_LOGIN || state > UI_STATE_PREGAME_CHAR_CREATE_PREPARE) return;
    FrameShow(GetScreen(SCREENS[state - UI_STATE_PREGAME_LOGIN]), show);
    if (state != UI_STATE_PREGAME_CHAR_SELECT) return;
    // Hiding the selection also takes its character out of the scene. With slot 2 in focus,
    // savedFocus becomes 2 and the focus none; showing it again focuses slot 2 and clears
    // savedFocus, so a second call to show changes no focus.
    if (!show)
        s_scene->savedFocus = std::exchange(s_scene->focusSlot, PREGAME_NO_SLOT);
    else if (s_scene->savedFocus != PREGAME_NO_SLOT)  // none when the list has been made anew
        PregameFocusSlot(*s_scene, std::exchange(s_scene->savedFocus, PREGAME_NO_SLOT));
}

void OnAutologin(const PregameAutologin& login) {
    const auto IsStateLogin = [] { return !FrameGetChild(s_scene->frameId, PREGAME_CHILD_CHAR_SELECT); };
    ASSERT(IsStateLogin());
    const FrameId loginId = GetScreen(PREGAME_CHILD_LOGIN);
    // Without a login screen or its dialog, the request is dropped.
    if (const FrameId dialogId = loginId ? FrameGetChild(loginId, LOGIN_CHILD_DIALOG) : 0)
        FrameSendMsg(dialogId, LOGIN_DIALOG_MSG_LOGIN, login.password);
}

}  // namespace

u32 UiPregameProc(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameId frameId = hdr->frameId;
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->styles |= FRAME_STYLE_NORMALIZED_INPUT;
            break;
        case FRAME_MSG_CREATE:
            OnCreate(frameId, static_cast<const FrameMsgCreate*>(msg)->createParam.As<const char16_t>());
            break;
        case FRAME_MSG_DESTROY:
            // The pointer is already null while the destructor runs, so nothing can reach the
            // scene through it by then.
            delete std::exchange(s_scene, nullptr);
            break;
        case FRAME_MSG_ENABLE:
            // Passes the frame's own state on to its children. The loop needs the child codes from
            // the login to the download status to be consecutive.
            for (i32 child = PREGAME_CHILD_LOGIN; child <= PREGAME_CHILD_DOWNLOAD_STATUS; ++child)
                if (const FrameId id = FrameGetChild(frameId, child)) FrameEnable(id, FrameParam(msg).Value());
            break;
        case FRAME_MSG_MOUSE_DOWN:
            return PregameOnMouseDown(*static_cast<const FrameMsgMouse*>(msg));
        case FRAME_MSG_MOUSE_DELTA:
            PregameOnMouseDelta(*s_scene, *static_cast<const FrameMsgMouse*>(msg));
            break;
        case FRAME_MSG_MOUSE_WHEEL:
            PregameOnWheel(*s_scene, *static_cast<const FrameMsgMouse*>(msg));
            break;
        case FRAME_MSG_NOTIFY:
            OnNotify(*static_cast<const FrameMsgNotify*>(msg));
            break;
        case FRAME_MSG_RENDER_3D:
            PregameRender(*s_scene, static_cast<const FrameMsgRender3d*>(msg)->elapsed);
            break;
        case FRAME_MSG_LAYOUT:
            // A new layout can change how much the camera shows. Composites are not processed from
            // here.
            PregameFrameCamera(*s_scene, false);
            break;
        case FRAME_MSG_TIMER:
            // Any code other than the music's counts as the one for deferred characters.
            if (static_cast<const FrameMsgTimer*>(msg)->code == PREGAME_TIMER_MUSIC)
                OnMusicTimer();
            else
                PregameLoadDeferred(*s_scene);
            break;
        case FRAME_MSG_PREPARE:
            // Moves the camera and animates the characters; the render message then draws the
            // result.
            PregameUpdate(*s_scene, *static_cast<const f32*>(msg));
            break;
        case PREGAME_MSG_CREATION_CANCELLED:
            OnCreationCancelled();
            break;
        case PREGAME_MSG_CREATION_PREPARE:
            PrepareCreation();
            break;
        case PREGAME_MSG_GET_CREATION_HEIGHT:
            *static_cast<f32*>(out) = GetCreationHeight();
            break;
        case PREGAME_MSG_GET_CREATION_SPAN:
            *static_cast<PregameSpan*>(out) = PregameCreationSpan(*s_scene);
            break;
        case PREGAME_MSG_SET_APPEARANCE:
            PregameSetCreationAppearance(*s_scene, *static_cast<const u32*>(msg));
            break;
        case PREGAME_MSG_SET_ITEM: {
            const auto& item = *static_cast<const PregameItem*>(msg);
            // An item that arrives when no character is being created is ignored.
            if (CUiChModel* const model = PregameGetCreation(*s_scene)) model->SetItem(item.itemId, item.slot);
            break;
        }
        case PREGAME_MSG_FOCUS_CREATION:
            // Without a new character charCreation is PREGAME_NO_SLOT, so asking for focus then
            // leaves none.
            s_scene->focusSlot = FrameParam(msg).Value() ? s_scene->charCreation : PREGAME_NO_SLOT;
            break;
        case PREGAME_MSG_GET_CREATION_SLOT:
            *static_cast<u32*>(out) = s_scene->charCreation;
            break;
        case PREGAME_MSG_GET_STATE: {
            u32* state = static_cast<u32*>(out);
            ASSERT(state);
            *state = GetState();
            break;
        }
        case PREGAME_MSG_AUTOLOGIN:
            OnAutologin(*static_cast<const PregameAutologin*>(msg));
            break;
        case PREGAME_MSG_LOGGED_IN:
            OnLoggedIn();
            break;
        case PREGAME_MSG_SET_CAMERA_MODE:
            PregameSetCameraMode(*s_scene, FrameParam(msg).Value());
            break;
        case PREGAME_MSG_STORE_CLOSED:
            if (const FrameId id = GetScreen(PREGAME_CHILD_CHAR_SELECT)) FrameSendMsg(id, CHAR_SELECT_MSG_STORE_CLOSED);
            break;
        case PREGAME_MSG_SHOW_SCREEN:
            OnShowScreen(FrameParam(msg).Value());
            break;
        case UI_MSG_GAME_LEAVE:
            // The frame also receives the broadcast from the case below, which says that the
            // player stays. Without this test, a cancelled journey would log the player out.
            if (static_cast<const UiMsgGameLeave*>(msg)->isLeaving) OnLeaveGame();
            break;
        case UI_MSG_TRAVEL_CANCELLED: {
            constexpr UiMsgGameLeave STAY{};
            FrameBroadcastMsg(UI_MSG_GAME_LEAVE, &STAY);
            break;
        }
    }
    // Only the mouse button message above gives an answer of its own.
    return 0;
}

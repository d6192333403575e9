#include <algorithm>
#include <cmath>

#include "Base/ErrReport.h"
#include "Base/Log.h"
#include "Download/DnApi.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Frame/FrApi.h"
#include "Game/Agent/AgApi.h"
#include "Game/Chat/ChatLog.h"
#include "Game/Friend/Friend.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliConnect.h"
#include "Game/UiMsg.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrFont.h"
#include "Map/MapApi.h"
#include "Net/NetCharacter.h"
#include "Net/NetEvent.h"
#include "Net/NetLogin.h"
#include "Pregame/Loading/LdFrame.h"
#include "Pregame/Scene/UiPregame.h"
#include "Pregame/Scene/UiReconnect.h"
#include "Screens/UiContext.h"
#include "Screens/UiGameInternal.h"
#include "Screens/UiRoot.h"
#include "Screens/UiTravel.h"
#include "Settings/Pref.h"
#include "Setup/InInstall.h"
#include "Sound/SndMain.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/DnStat.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiDistrictCounts.h"
#include "Ui/Core/UiError.h"
#include "Ui/Core/UiLanguage.h"
#include "Ui/Dialog/DlgNetCancel.h"
#include "View/AvApi.h"
#include "View/CpsApi.h"
#include "Windows/Core/GmCam.h"
#include "Windows/Skill/GmCtlSkImage.h"

// The Game frame shows the screens of the game one after the other, as the servers and the player want it, and tells
// which one is showing.

namespace {

enum EGameFlag : u32 {
    GAME_CREATION = 0x1,      // a character is being created, or will be when the server answers
    GAME_CREATION_PVP = 0x2,  //
    GAME_TO_LOGIN = 0x4,      // at the end of this game
    GAME_LEAVING = 0x8,
};

u32 s_instance;
FrameId s_frameId;
u32 s_flags;
u32 s_missionConnectFlags;
constexpr u32 MISSION_WITHOUT_LOADING = 0x1;  // of these: the game view doesn't wait for the loading screen

class CGame : public CUiCtl {
    void OnFrameCreate(FrameParam) override;
    void OnFrameDestroy() override;
    void OnFrameUpdate(const FrameMsgUpdate&) override;
    void OnFrameNotify(const FrameMsgNotify& notify) override;

    void OnMapChangeStart(const UiMsgMapChange& change);
    void OnMapLoad(const UiMsgMapLoad& load);
    void OnSkillIcons(const UiMsgSkillIcons& icons) { GmSkImageCachePreload({icons.fileIds, icons.count}); }
    void OnAgentInit();
    void OnAgentInitReporting();
    void OnCinematicStart();
    void OnPendingStep() { MissionCliPendingStep(); }
    void OnDisconnect(const u32& reason);
    void OnConnectResult(const UiMsgConnectResult& result);
    void OnCharCreateOpen();
    void OnServerText(const UiMsgText& message);
    void OnServerQuestion(const UiMsgQuestion& message);
    void OnGameLeave(const UiMsgGameLeave& leave);
    void OnSummarySend(const UiMsgSummarySend& send) { UiGameSendCharacterSummary(send.mapId, send.locationWord); }
    void PlayDirect();
    void TravelToMap(const UiMsgDistrict& district);
    void TravelToMap549() { UiGameTravel({.mapId = 549, .kind = UI_TRAVEL_TO_MAP}, 1); }
    void TravelToReturnMap();
    void TravelToHall(const GameKey& key) { UiGameTravel({.gameKey = key, .kind = UI_TRAVEL_TO_GAME}, 1); }
    void LeaveHall() { UiGameTravel({.kind = UI_TRAVEL_RETURN}, 1); }
    u32 GetState();

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<UI_MSG_MAP_CHANGE_START, &CGame::OnMapChangeStart>(),
        UiOn<UI_MSG_MAP_LOAD, &CGame::OnMapLoad>(),
        UiOn<UI_MSG_SKILL_ICONS_PRELOAD, &CGame::OnSkillIcons>(),
        UiOn<UI_MSG_AGENT_INIT, &CGame::OnAgentInit>(),
        UiOn<UI_MSG_AGENT_INIT_REPORTING, &CGame::OnAgentInitReporting>(),
        UiOn<UI_MSG_CINEMATIC_START, &CGame::OnCinematicStart>(),
        UiOn<UI_MSG_MISSION_PENDING_STEP, &CGame::OnPendingStep>(),
        UiOn<UI_MSG_MISSION_RESET, &CGame::OnDisconnect>(),
        UiOn<UI_MSG_CONNECT_RESULT, &CGame::OnConnectResult>(),
        UiOn<UI_MSG_CHAR_CREATE_OPEN, &CGame::OnCharCreateOpen>(),
        UiOn<UI_MSG_SERVER_TEXT, &CGame::OnServerText>(),
        UiOn<UI_MSG_SERVER_QUESTION, &CGame::OnServerQuestion>(),
        UiOn<UI_MSG_GAME_LEAVE, &CGame::OnGameLeave>(),
        UiOn<UI_MSG_CHAR_SUMMARY_SEND, &CGame::OnSummarySend>(),
        UiOn<UI_MSG_PLAY_DIRECT, &CGame::PlayDirect>(),
        UiOn<UI_MSG_TRAVEL, &CGame::TravelToMap>(),
        UiOn<UI_MSG_TRAVEL_MAP_549, &CGame::TravelToMap549>(),
        UiOn<UI_MSG_TRAVEL_RETURN_MAP, &CGame::TravelToReturnMap>(),
        UiOn<UI_MSG_GUILD_TRAVEL_HALL, &CGame::TravelToHall>(),
        UiOn<UI_MSG_GUILD_LEAVE_HALL, &CGame::LeaveHall>(),
        UiOn<UI_MSG_GET_STATE, &CGame::GetState>(),
    };
};

constexpr u32 TEXT_OTHER_TERRITORY = 1260;
constexpr u32 TEXT_LANGUAGE_REFUSED = 1382;
constexpr u32 TEXT_RECONNECT_LOST = 47342;
constexpr u32 TEXT_RECONNECT_FAILED = 47343;
constexpr u32 TEXT_RECONNECT_LOGIN = 47344;
constexpr u32 TEXT_RECONNECT_IMPOSSIBLE = 47358;
constexpr u32 TEXT_MAP_MISSING = 61290;

// ---- Children ----

void DestroyChild(i32 childCode) {
    if (const FrameId id = FrameGetChild(s_frameId, childCode)) FrameDestroy(id);
}

void SendToChild(i32 childCode, u32 msgId, FrameParam msg = {}) {
    if (const FrameId id = UiGameGetScreen(childCode)) FrameSendMsg(id, msgId, msg);
}

void UiGameEnablePlayScreens(bool enable) {
    for (const i32 child : {GAME_CHILD_CHAR_CREATE, GAME_CHILD_PREGAME, GAME_CHILD_VIEW})
        if (const FrameId id = FrameGetChild(s_frameId, child)) FrameEnable(id, enable);
}

// An error with a text, where the player waited for something else.
void ShowError(i32 childCode, u32 textId) {
    UiErrorShowText(s_frameId, childCode, TextEncodeId(textId), false, false);
}

void AskReconnect(i32 childCode, bool withTimer, u32 textId) {
    const ReconnectParam param{withTimer, TextEncodeId(textId)};
    FrameCreate(s_frameId, FRAME_STYLE_POPUP, childCode, DlgReconnectProc, &param);
}

u32 AskAll(u32 msgId) {  // whoever knows answers
    u32 answer = 0;
    FrameBroadcastMsg(msgId, {}, &answer);
    return answer;
}

u32 CGame::GetState() {
    if (UiGameGetScreen(GAME_CHILD_CHAR_CREATE)) return UI_STATE_CHAR_CREATE;
    if (UiGameGetScreen(GAME_CHILD_STORE)) return UI_STATE_STORE;
    if (UiGameGetScreen(GAME_CHILD_VIEW)) return s_flags & GAME_LEAVING ? UI_STATE_GAME_LEAVING : UI_STATE_GAME;
    if (UiGameGetScreen(GAME_CHILD_LOADING)) return UI_STATE_LOADING;
    if (UiGameGetScreen(GAME_CHILD_ACCOUNT_EDIT)) return UI_STATE_ACCOUNT;
    u32 state = UI_STATE_NONE;
    if (const FrameId id = UiGameGetScreen(GAME_CHILD_PREGAME)) FrameSendMsg(id, PREGAME_MSG_GET_STATE, {}, &state);
    return state;
}

// ---- Files are fetched in the order in which the screen needs them ----
// That begins when it has been drawn once: with the second update.

u32 s_downloadMode;
u32 s_downloadModeFrameCount;

void CGame::OnFrameUpdate(const FrameMsgUpdate&) {
    ASSERT(s_downloadModeFrameCount < 2);
    if (++s_downloadModeFrameCount < 2) return;
    DownloadSetMode(s_downloadMode);
    if (s_downloadMode == DOWNLOAD_MODE_PREGAME) DownloadQueueBackgroundManifests();
    FrameUnsubscribeMsg(s_frameId, FRAME_MSG_UPDATE);
}

// ---- Before the game ----

void SetAccountName(const char16_t* name) {
    MissionCliSetAccountName(name);
    ErrSetReplyAddress(name);
}

void BroadcastPlaying(u32 isPlaying) {
    const UiMsgCharPrepare msg{isPlaying, 0};
    FrameBroadcastMsg(UI_MSG_CHAR_PREPARE, &msg);
}

void CreatePregame(const char16_t* accountName) {
    s_flags = 0;
    UiGameSetDownloadMode(DOWNLOAD_MODE_PREGAME);
    FrameDestroyChildren(s_frameId);
    FrameCreate(s_frameId, FRAME_STYLE_FILL, GAME_CHILD_PREGAME, UiPregameProc, accountName);
}

void UiGameShowPregame() {
    const char16_t* const name = MissionCliGetAccountName();
    CreatePregame(name);
    const LoginBlock& login = UiGetLoginBlock();
    if (name[0] && login.password[0] && login.securityCharacterName[0]) {
        const PregameAutologin autologin{name, login.password, login.securityCharacterName};
        SendToChild(GAME_CHILD_PREGAME, PREGAME_MSG_AUTOLOGIN, &autologin);
    }
    FrameBroadcastMsg(UI_MSG_RATING_TIMER_STOP);
}

void UiGameReturnToPregame() {  // the login stays
    FriendSetStatus(FRIEND_STATUS_OFFLINE);
    BroadcastPlaying(0);
    CreatePregame(nullptr);
    FrameBroadcastMsg(UI_MSG_RATING_TIMER_STOP);
}

void UiGameLogout() {
    ChatLogReset();
    FriendSetStatus(FRIEND_STATUS_OFFLINE);
    NetGameClientLogout();
    BroadcastPlaying(0);
    UiGameShowPregame();
}

void UiGameOpenAccountCreate(FrameParam territory) {
    constexpr u32 URL_ACCOUNT_CHINA = 26;
    const u32 install = InInstallGetTerritory();
    if (UiLanguageGet(LANGUAGE_USE_TEXT) == LANG_CHINESE_SIMPLIFIED &&
        (install == TERRITORY_CHS || install == TERRITORY_CHINA))
        return UiOpenUrl(URL_ACCOUNT_CHINA);
    SendToChild(GAME_CHILD_PREGAME, PREGAME_MSG_SHOW_SCREEN, false);
    UiScreenCreate(UI_SCREEN_ACCOUNT_CREATE, s_frameId, 0, GAME_CHILD_ACCOUNT_CREATE, territory);
}

void UiGameOpenAccountEdit(u32 styles) {
    SendToChild(GAME_CHILD_PREGAME, PREGAME_MSG_SHOW_SCREEN, false);
    UiScreenCreate(UI_SCREEN_ACCOUNT_EDIT, s_frameId, styles, GAME_CHILD_ACCOUNT_EDIT);
}

// A language that is free at the login may be closed to the account.
void CheckLanguage() {
    const u32 language = UiLanguageGet(LANGUAGE_USE_TEXT);
    u32 refusal;
    if (UiLanguageSet(language, LANGUAGE_USE_TEXT, &refusal)) return;
    UiLanguageReset();
    if (refusal != LANGUAGE_REFUSAL_OTHER_TERRITORY) return;
    const char16_t* text =
        TextEncodeIdArgs(TEXT_LANGUAGE_REFUSED, {{TEXT_CODED1, TextEncodeId(LangGetNameText(language))}});
    UiErrorShowText(FRAME_ROOT, 0, text, false, false);
}

void OnLoggedIn(const NetLogin& login) {
    UiContextReset(login.loginKey);
    PrefResetLogin();
    ClientResetLoginState();
    SetAccountName(login.accountName);
    TArray<u8> settings;
    NetGameClientGetAccountPrefData(&settings);
    PrefLoadAccount(settings.Span());

    SendToChild(GAME_CHILD_PREGAME, PREGAME_MSG_LOGGED_IN, &login);
    const i32 territory = NetGameClientGetHomeTerritory();
    const bool hasTerritories = std::ranges::any_of(login.territories, [](i32 word) { return word != 0; });
    if (territory == TERRITORY_UNKNOWN && !hasTerritories) UiGameOpenAccountEdit(ACCOUNT_EDIT_STYLE_CONTENT);
    InInstallSetTerritory(static_cast<u32>(territory));
    PrefSetValue(PREF_VALUE_TERRITORY, static_cast<u32>(territory));
    CheckLanguage();
    if (MissionCliReconnectRecordMatches(login.loginKey)) {
        if (login.hasGame)
            AskReconnect(GAME_CHILD_RECONNECT_LOGIN, false, TEXT_RECONNECT_LOGIN);
        else
            MissionCliDeleteReconnectRecord();
    }
    if (PrefGetFlag(PREF_FLAG_CONCISE_OFFER))
        UiScreenCreate(UI_SCREEN_CONCISE_SKILLS, s_frameId, 0, GAME_CHILD_CONCISE_SKILLS);
}

// What it needs itself comes first. The rest goes on behind that: the first map waits for it.
void OpenStore(const StoreCreateParam& param) {
    UiGameSetDownloadMode(DOWNLOAD_MODE_SHOP);
    FrameEnableRender3d(UiGameGetScreen(GAME_CHILD_PREGAME), false);
    SendToChild(GAME_CHILD_PREGAME, PREGAME_MSG_SHOW_SCREEN, false);
    UiDestroyChild(s_frameId, GAME_CHILD_STORE);  // one that still fades would end the new one's visit, too
    UiScreenCreate(UI_SCREEN_STORE, s_frameId, FRAME_STYLE_NORMALIZED_INPUT, GAME_CHILD_STORE, &param);
}

void OnStoreClosed() {
    FrameEnableRender3d(UiGameGetScreen(GAME_CHILD_PREGAME), true);
    SendToChild(GAME_CHILD_PREGAME, PREGAME_MSG_SHOW_SCREEN, true);
    SendToChild(GAME_CHILD_PREGAME, PREGAME_MSG_STORE_CLOSED);
    UiGameSetDownloadMode(DOWNLOAD_MODE_PREGAME);
}

// ---- Into the game ----

void Play(const GameKey& gameKey, const char16_t* name, u32 mapId, u32 status, std::span<const u8> summary) {
    MissionCliSetGameKey(gameKey);
    MissionCliSetPlayerName(name);
    UiGameStartPlay(mapId, {}, status, summary);
}

void CGame::OnMapChangeStart(const UiMsgMapChange& change) {
    if (s_flags & GAME_CREATION) return;
    PrefFlushRemote();  // the next map gets them from the server
    s_flags = 0;
    DnStatSetEnabled(false);
    FrameDestroyChildren(s_frameId);
    const FrameId id = FrameCreate(s_frameId, FRAME_STYLE_FILL, GAME_CHILD_LOADING, LdFrameProc, &change);
    FrameSetLayer(id, 0);
    UiGameSetDownloadMode(DOWNLOAD_MODE_LOADING);
}

// Draws what the player will see first, so that everything for it is there when the loading screen fades.
void WarmUp(const UiMsgMapLoad& load) {
    const Rect4f rect = MapGetRect();
    const bool isOnMap = load.startX > rect.left && load.startX < rect.right && load.startY > rect.bottom &&
                         load.startY < rect.top && std::isfinite(load.startFacing);
    if (!isOnMap) {
        LogMsg(LOG_ERROR, "The game server sends the player to (%f,%f), which isn't on map %u", load.startX,
               load.startY, load.mapId);
        return;
    }
    Coord3f eye, target, direction;
    GmCamGetPreviewView({load.startX, load.startY}, load.startFacing, &eye, &target);
    MapUpdate(0, eye, target, {0, 0, -1}, &direction);
    ModelSuspendMaterialWait(true);
    MapRenderReflection(0, {});
    ModelSetView(eye, direction);
    ModelList models;
    MapRender(0, &models, nullptr, nullptr, nullptr);
    ModelSuspendMaterialWait(false);
    GrDeviceFlush({});
}

void CGame::OnMapLoad(const UiMsgMapLoad& load) {
    FrameUnsubscribeMsg(s_frameId, FRAME_MSG_UPDATE);
    DownloadSetMode(DOWNLOAD_MODE_MAP);
    SndStopAll(500);
    AvShutdown();  // the views of the old map
    const bool isCreated = MapOpenOrCreate(load.fileName, {load.startX, load.startY});
    const_cast<UiMsgMapLoad&>(load).isCreated = isCreated;  // the answer
    if (!isCreated) return;
    s_missionConnectFlags = load.connectFlags;
    MapSetId(load.mapId);
    constexpr u32 SOUND_VALUE_MAP = 0x9F0460BA;
    SndSetValue(SOUND_VALUE_MAP, static_cast<i32>(load.mapId));
    SndSetMusicState(load.mapType == MISSION_MAP_OUTPOST, 0);
    AgWorldSetBounds(MapGetRect());
    AvStartup();
    WarmUp(load);
}

// The next journey to a town prefers its districts.
void KeepDistrict() {
    const u32 category = MissionCliGetMapCategory();
    if (MissionCliGetMap() != MISSION_MAP_OUTPOST || category == MISSION_CATEGORY_GUILD_HALL ||
        category == MISSION_CATEGORY_INTERNATIONAL)
        return;
    const u32 districtLanguage = MissionCliGetDistrictLanguage();
    const i32 districtTerritory = MissionCliGetDistrictTerritory();
    ASSERT(districtLanguage < LANGUAGES);
    ASSERT((districtTerritory < TERRITORIES) || (districtTerritory == TERRITORY_INTERNATIONAL));
    PrefSetValue(PREF_VALUE_DISTRICT_LANGUAGE, districtLanguage);
    PrefSetValue(PREF_VALUE_DISTRICT_TERRITORY, static_cast<u32>(districtTerritory));
    if (districtTerritory == TERRITORY_INTERNATIONAL) return;
    PrefSetValue(PREF_VALUE_HOME_DISTRICT_LANGUAGE, districtLanguage);
    PrefSetValue(PREF_VALUE_HOME_DISTRICT_TERRITORY, static_cast<u32>(districtTerritory));
}

void CGame::OnAgentInit() {
    ASSERT(!FrameGetChild(s_frameId, GAME_CHILD_VIEW));
    const FrameId loading = FrameGetChild(s_frameId, GAME_CHILD_LOADING);
    if (!loading || !MapIsCreated()) {
        LogMsg(LOG_ERROR, "The game server shows the player to somebody who isn't on the way into a game");
        return;
    }
    for (i32 child = GAME_CHILD_LOADING + 1; child <= GAME_CHILD_LAST; ++child)
        DestroyChild(child);
    if (const FrameId id =
            UiScreenCreate(UI_SCREEN_GAME_VIEW, s_frameId, FRAME_STYLE_FILL, GAME_CHILD_VIEW, s_missionConnectFlags))
        FrameSetLayer(id, -1);
    if (!(s_missionConnectFlags & MISSION_WITHOUT_LOADING)) FrameSendMsg(loading, LD_MSG_FINISH);
    DnStatSetEnabled(true);
    KeepDistrict();
    if (!MapIsDefault()) return;
    const UiMsgText notice{TextEncodeId(TEXT_MAP_MISSING)};
    FrameBroadcastMsg(UI_MSG_SERVER_TEXT, &notice);
}

void CGame::OnAgentInitReporting() {
    if (!FrameGetChild(s_frameId, GAME_CHILD_VIEW)) OnAgentInit();
}

void CGame::OnCinematicStart() {
    if (s_missionConnectFlags & MISSION_WITHOUT_LOADING) SendToChild(GAME_CHILD_LOADING, LD_MSG_FINISH);
}

// ---- Out of the game ----

void UiGameEnd() {
    if (!(s_flags & GAME_CREATION) && !AskAll(UI_MSG_CHAR_CREATE_QUERY_CANCELLED))
        UiGameSendCharacterSummary(MISSIONS, 0);
    CpsSetControlledPlayer({});
    AvShutdown();
    if (MapIsCreated()) MapDestroy();
    GrFontReleaseCaches();
}

void CGame::OnDisconnect(const u32& reason) {
    const GameKey gameKey = MissionCliGetGameKey();
    DestroyChild(GAME_CHILD_VIEW);
    GmSkImageCacheTrim();
    DistrictCountsPrune();
    UiGameEnd();
    if (AskAll(UI_MSG_CHAR_CREATE_QUERY_PENDING) || MissionCliIsBusy()) return;
    if (UiGetState() == UI_STATE_PREGAME_LOGIN) return;  // the player was logged out before
    if (AskAll(UI_MSG_CHAR_CREATE_QUERY_CANCELLED)) {
        const FrameId createFrame = FrameGetChild(s_frameId, GAME_CHILD_CHAR_CREATE);
        ASSERT(createFrame);
        FrameDestroy(createFrame);
        const FrameId pregameFrame = FrameGetChild(s_frameId, GAME_CHILD_PREGAME);
        ASSERT(pregameFrame);
        FrameSendMsg(pregameFrame, PREGAME_MSG_CREATION_CANCELLED);
        UiGameSetDownloadMode(DOWNLOAD_MODE_PREGAME);
    } else if (reason == NET_ERR_NO_SERVER && MissionCliReconnectRecordMatches(gameKey)) {
        return AskReconnect(GAME_CHILD_RECONNECT, false, TEXT_RECONNECT_LOST);
    } else if (s_flags & (GAME_CREATION | GAME_TO_LOGIN)) {
        s_flags &= ~(GAME_CREATION | GAME_TO_LOGIN);
        UiGameLogout();
    } else {
        UiGameReturnToPregame();
    }
    if (reason != NET_SUCCESS && reason != NET_CANCELLED)
        UiErrorShowNet(s_frameId, GAME_CHILD_LOST_ERROR, NET_EVENT_GAME_LOST, {.code = reason});
}

void StayInPregame() {  // friends see whoever is on his way into a game as there already
    if (UiGameGetScreen(GAME_CHILD_PREGAME)) FriendSetStatus(FRIEND_STATUS_OFFLINE);
}

void ForgetCreation() {
    s_flags &= ~(GAME_CREATION | GAME_CREATION_PVP);
}

// Nobody has refused anything: the game may be waiting for the player all the same.
bool IsOfTheLine(u32 code) {
    constexpr u32 GAME_OUT_OF_REACH = 187;
    return code == NET_ERR_CONNECTION || code == NET_ERR_GAME_LOST || code == NET_ERR_NO_SERVER ||
           code == GAME_OUT_OF_REACH;
}

void CGame::OnConnectResult(const UiMsgConnectResult& result) {
    DestroyChild(GAME_CHILD_TRAVEL_WAIT);
    if (result.code == NET_SUCCESS) return;
    DestroyChild(GAME_CHILD_CREATION_WAIT);
    constexpr u32 EDIT_ACCOUNT_TERRITORY = 116;
    if (!IsOfTheLine(result.code)) {
        MissionCliDeleteReconnectRecord();
    } else if (MissionCliReconnectRecordMatches(MissionCliGetGameKey())) {
        ForgetCreation();
        return AskReconnect(GAME_CHILD_RECONNECT, true, TEXT_RECONNECT_FAILED);
    }
    switch (result.code) {
        case NET_CANCELLED:
            if (!(s_flags & GAME_CREATION)) UiGameLogout();
            break;
        case NET_ERR_GAME_ENDED:  // to which the player wanted to return; there are others
            if (!UiGameGetScreen(GAME_CHILD_PREGAME)) UiGameReturnToPregame();
            ShowError(GAME_CHILD_LOST_ERROR, TEXT_RECONNECT_IMPOSSIBLE);
            break;
        case NET_ERR_EDIT_ACCOUNT:
        case EDIT_ACCOUNT_TERRITORY:
            UiGameOpenAccountEdit(ACCOUNT_EDIT_STYLE_CONTENT);
            ShowError(GAME_CHILD_TERRITORY_ERROR, TEXT_OTHER_TERRITORY);
            break;
        default:
            UiErrorShowNet(s_frameId, GAME_CHILD_CONNECT_ERROR, NET_EVENT_GAME_CONNECTED,
                           {.code = result.code, .address = &result.server, .flag = result.flag != 0});
            return;  // the player may try it again
    }
    ForgetCreation();
    StayInPregame();
}

// ---- A new character ----

void RequestCharacterCreation(u32 option) {
    UiGameWait(GAME_CHILD_CREATION_WAIT);
    s_flags = (s_flags & ~GAME_CREATION_PVP) | GAME_CREATION | (option ? u32{GAME_CREATION_PVP} : 0);
    MissionCliRequestCharacterCreation(option);
}

void CGame::OnCharCreateOpen() {
    DestroyChild(GAME_CHILD_CREATION_WAIT);
    const bool isOpen = FrameGetChild(s_frameId, GAME_CHILD_CHAR_CREATE);  // a server may say so twice
    if (!(s_flags & GAME_CREATION) || isOpen) return;
    if (UiGetState() != UI_STATE_PREGAME_CHAR_CREATE_PREPARE) {  // the player has gone elsewhere meanwhile
        ForgetCreation();
        return MissionCliCancelRequest();
    }
    UiGameSetDownloadMode(DOWNLOAD_MODE_SHOP);
    SendToChild(GAME_CHILD_PREGAME, PREGAME_MSG_CREATION_PREPARE);
    const CharCreateParam param{(s_flags & GAME_CREATION_PVP) != 0, FrameGetChild(s_frameId, GAME_CHILD_PREGAME)};
    if (const FrameId id =
            UiScreenCreate(UI_SCREEN_CHAR_CREATE, s_frameId, FRAME_STYLE_FILL, GAME_CHILD_CHAR_CREATE, &param))
        FrameSetLayer(id, 1);
}

// ---- What the children tell ----

void OnCharCreateNotify(const FrameMsgNotify& notify) {
    switch (notify.notifyId) {
        case CHAR_CREATE_NOTIFY_ENDED:
            return UiGameLogout();
        case CHAR_CREATE_NOTIFY_CANCELLED: {
            ForgetCreation();
            constexpr UiMsgGameLeave STAY{};
            return FrameBroadcastMsg(UI_MSG_GAME_LEAVE, &STAY);
        }
        case CHAR_CREATE_NOTIFY_DONE: {
            ForgetCreation();
            const auto& created = *notify.param.As<const UiMsgCharCreated>();
            ASSERT(created.summaryBytes <= sizeof created.summary);
            return Play(created.gameKey, created.name, created.mapId, FRIEND_STATUSES,
                        {created.summary, created.summaryBytes});
        }
    }
}

void OnPregameNotify(const FrameMsgNotify& notify) {
    switch (notify.notifyId) {
        case PREGAME_NOTIFY_CREATE_ACCOUNT:
            return UiGameOpenAccountCreate(notify.param);
        case PREGAME_NOTIFY_EDIT_ACCOUNT:
            return UiGameOpenAccountEdit(0);
        case PREGAME_NOTIFY_FORGOT_PASSWORD:
            return UiGameOpenAccountEdit(ACCOUNT_EDIT_STYLE_PASSWORD);
        case PREGAME_NOTIFY_STORE:
            return OpenStore(*notify.param.As<const StoreCreateParam>());
        case PREGAME_NOTIFY_LOGGED_IN:
            return OnLoggedIn(*notify.param.As<const NetLogin>());
        case PREGAME_NOTIFY_PLAY: {
            const auto& info = *notify.param.As<const CharacterPlayInfo>();
            ASSERT(info.summaryBytes <= sizeof info.summary);
            return Play(info.gameKey, info.characterName, MISSIONS, info.onlineStatus,
                        {info.summary, info.summaryBytes});
        }
        case PREGAME_NOTIFY_ACCOUNT_NAME:
            return SetAccountName(notify.param.As<const char16_t>());
        case PREGAME_NOTIFY_CREATE_CHARACTER:
            return RequestCharacterCreation(notify.param.Value());
    }
}

void GiveUpGame() {  // and the party, which hears of it
    MissionCliDeleteReconnectRecord();
    NetGameClientGameLeave();
}

void OnReconnectNotify(u32 notifyId) {
    switch (notifyId) {
        case RECONNECT_NOTIFY_NO:
            GiveUpGame();
            return UiGameLogout();
        case RECONNECT_NOTIFY_YES:
            DestroyChild(GAME_CHILD_RECONNECT);
            if (MissionCliReconnect()) return UiGameWait(GAME_CHILD_TRAVEL_WAIT);
            UiGameLogout();
            return ShowError(GAME_CHILD_LOST_ERROR, TEXT_RECONNECT_IMPOSSIBLE);
    }
}

void OnReconnectLoginNotify(u32 notifyId) {
    if (notifyId != RECONNECT_NOTIFY_YES && notifyId != RECONNECT_NOTIFY_NO) return;
    DestroyChild(GAME_CHILD_RECONNECT_LOGIN);
    if (notifyId == RECONNECT_NOTIFY_NO) return GiveUpGame();
    CharacterInfo info;
    NetGameClientCharacterGetSummary(nullptr, &info);
    MissionCliSetGameKey(info.gameKey);
    MissionCliSetPlayerName(info.characterName);
    UiGameSetCharacterSummary({info.summary, info.summaryBytes});
    BroadcastPlaying(1);
    FriendSetStatus(FRIEND_STATUS_ONLINE);
    if (MissionCliReconnect())
        UiGameWait(GAME_CHILD_TRAVEL_WAIT);
    else
        ShowError(GAME_CHILD_LOST_ERROR, TEXT_RECONNECT_IMPOSSIBLE);
}

// The player doesn't want to wait for a game any more.
void Withdraw() {
    MissionCliCancelRequest();
    DestroyChild(GAME_CHILD_CREATION_WAIT);
    DestroyChild(GAME_CHILD_TRAVEL_WAIT);
    if (!UiGameGetScreen(GAME_CHILD_CHAR_CREATE)) ForgetCreation();
    StayInPregame();
}

void OnWaitNotify(const FrameMsgNotify& notify) {
    if (notify.notifyId == FRAME_NOTIFY_DESTROY) UiGameEnablePlayScreens(true);
    if (notify.notifyId != DLG_MSG_NOTIFY_BTN_2) return;
    Withdraw();
    if (notify.childCode == GAME_CHILD_CREATION_WAIT) return;
    FrameBroadcastMsg(UI_MSG_TRAVEL_CANCELLED);
    if (UiGameGetScreen(GAME_CHILD_CHAR_CREATE)) return UiGameReturnToPregame();  // the character has been made
    if (UiGameGetScreen(GAME_CHILD_VIEW)) return;
    const bool isInPregame = UiGameGetScreen(GAME_CHILD_PREGAME);
    if (!MissionCliReconnectRecordMatches(MissionCliGetGameKey())) {
        if (!isInPregame) UiGameReturnToPregame();  // he has waited for so long that the way back has closed
    } else if (isInPregame) {
        AskReconnect(GAME_CHILD_RECONNECT_LOGIN, false, TEXT_RECONNECT_LOGIN);
    } else {
        AskReconnect(GAME_CHILD_RECONNECT, false, TEXT_RECONNECT_LOST);
    }
}

void CGame::OnFrameNotify(const FrameMsgNotify& notify) {
    const u32 notifyId = notify.notifyId;
    switch (notify.childCode) {
        case GAME_CHILD_ACCOUNT_EDIT:
            if (notifyId == ACCOUNT_WIZARD_NOTIFY_WEBSITE) {
                constexpr u32 URL_ACCOUNT = 48;
                return UiOpenUrl(URL_ACCOUNT);
            }
            [[fallthrough]];
        case GAME_CHILD_ACCOUNT_CREATE:
            if (notifyId == ACCOUNT_WIZARD_NOTIFY_CLOSED)
                SendToChild(GAME_CHILD_PREGAME, PREGAME_MSG_SHOW_SCREEN, true);
            return;
        case GAME_CHILD_CHAR_CREATE:
            return OnCharCreateNotify(notify);
        case GAME_CHILD_STORE:
            if (notifyId == STORE_NOTIFY_CLOSED) OnStoreClosed();
            return;
        case GAME_CHILD_PREGAME:
            return OnPregameNotify(notify);
        case GAME_CHILD_CREATION_WAIT:
        case GAME_CHILD_TRAVEL_WAIT:
            return OnWaitNotify(notify);
        case GAME_CHILD_RECONNECT:
            return OnReconnectNotify(notifyId);
        case GAME_CHILD_RECONNECT_LOGIN:
            return OnReconnectLoginNotify(notifyId);
        case GAME_CHILD_SERVER_QUESTION:
            if (notifyId == DLG_MSG_NOTIFY_BTN_6) UiGameTravelAgain();
            if (notifyId == DLG_MSG_NOTIFY_BTN_4) FrameBroadcastMsg(UI_MSG_TRAVEL_CANCELLED);
            return;
        case GAME_CHILD_CONNECT_ERROR:
            if (notifyId == UI_ERROR_NOTIFY_CLOSED) {
                UiGameLogout();
                FrameBroadcastMsg(UI_MSG_TRAVEL_CANCELLED);
            } else if (notifyId == UI_ERROR_NOTIFY_ACCEPTED) {
                UiGameWait(s_flags & GAME_CREATION ? GAME_CHILD_CREATION_WAIT : GAME_CHILD_TRAVEL_WAIT);
                MissionCliRetry();
            }
            return;
    }
}

// ---- What servers say ----

void CGame::OnServerText(const UiMsgText& message) {
    if (!message.text) return;
    const FrameId id = FrameCreate(s_frameId, DLG_MSG_STYLE_BTN_5 | DLG_MSG_STYLE_IMAGE_0, GAME_CHILD_SERVER_MESSAGE,
                                   UiCtlDlgMsgProc, message.text);
    FrameSubclass(id, UiCtlDlgProc);
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_5, TextEncodeId(TEXT_OK));
    DlgMsgInvalidatePresses(id);
}

void CGame::OnServerQuestion(const UiMsgQuestion& message) {
    if (!message.text) return;
    constexpr u32 STYLES = DLG_MSG_STYLE_BTN_4 | DLG_MSG_STYLE_BTN_6 | DLG_MSG_STYLE_IMAGE_0;
    const FrameId id = FrameCreate(s_frameId, STYLES, GAME_CHILD_SERVER_QUESTION, UiCtlDlgMsgProc, message.text);
    FrameSubclass(id, UiCtlDlgProc);
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_4, TextEncodeId(TEXT_NO));
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_6, TextEncodeId(TEXT_YES));
    DlgMsgInvalidatePresses(id);
}

void CGame::OnGameLeave(const UiMsgGameLeave& leave) {
    if (!leave.isLeaving) return;
    // On the way back into a lost game, or into the first one of a new character, no connection is left whose end would
    // lead on.
    const bool isCreated = UiGameGetScreen(GAME_CHILD_CHAR_CREATE) && !(s_flags & GAME_CREATION);
    Withdraw();
    s_flags = (s_flags & ~GAME_TO_LOGIN) | GAME_LEAVING | (leave.toCharacters ? 0 : u32{GAME_TO_LOGIN});
    if (isCreated || UiGetState() == UI_STATE_NONE) leave.toCharacters ? UiGameReturnToPregame() : UiGameLogout();
}

void CGame::TravelToMap(const UiMsgDistrict& district) {
    UiGameTravel({.district = district.district,
                  .language = static_cast<i32>(district.language),
                  .mapId = district.mapId,
                  .territory = district.territory,
                  .kind = UI_TRAVEL_TO_MAP},
                 1);
}

void CGame::TravelToReturnMap() {
    if (const u32 mapId = MissionCliGetReturnMap(); mapId != MISSIONS)
        UiGameTravel({.mapId = mapId, .kind = UI_TRAVEL_TO_MAP}, 1);
}

// The player of the command line begins at once.
void CGame::PlayDirect() {
    const char16_t* const name = UiGetLoginBlock().email;
    SetAccountName(name);
    MissionCliSetPlayerName(name);
    UiGameStartPlay(MISSIONS, {}, FRIEND_STATUSES, {});
}

// ---- Life ----

void CGame::OnFrameCreate(FrameParam) {
    ASSERT(!s_instance++);
    s_frameId = m_frameId;
    FriendAttachUi();
    MissionCliAttachUi();
    ASSERT(!MapIsCreated());
    SetAccountName(UiGetLoginBlock().email);
    GmSkImageCacheAddRef();
    UiGameShowPregame();
}

void CGame::OnFrameDestroy() {
    ASSERT(!--s_instance);
    UiGameEnd();
    MissionCliDetachUi();
    FriendDetachUi();
    GmSkImageCacheRelease();
    s_frameId = 0;
}

}  // namespace

FrameId UiGameGetScreen(i32 childCode) {
    const FrameId id = FrameGetChild(s_frameId, childCode);
    return id && !FrameIsDestroying(id) ? id : 0;
}

void UiGameWait(i32 childCode) {
    FrameCreate(s_frameId, 0, childCode, DlgNetCancelProc);
    UiGameEnablePlayScreens(false);
}

void UiGameSetDownloadMode(u32 mode) {
    s_downloadMode = mode;
    s_downloadModeFrameCount = 0;
    FrameSubscribeMsg(s_frameId, FRAME_MSG_UPDATE);
}

u32 UiGameFrameProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGame>(hdr, msg, out);
}

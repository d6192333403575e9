#include "Base/Time.h"
#include "Game/Chat/ChatEdit.h"
#include "Game/Cinematic/CinematicCli.h"
#include "Game/Mission/MsCli.h"
#include "GameView/GmProximity.h"
#include "GameView/GmViewInternal.h"
#include "Graphics/GrDevice.h"
#include "Ui/Core/UiIcon.h"
#include "View/AvApi.h"
#include "Windows/AgentText/AtApi.h"
#include "Windows/Core/GmCam.h"
#include "Windows/Core/GmCinematicEffects.h"
#include "Windows/Help/HelpGuide.h"
#include "Windows/Skill/GmCtlSkListContext.h"

GmViewState g_gmView;

namespace {

void GmViewInitState() {
    constexpr u32 TRADE_AGO_MS = 15000;
    g_gmView = {.lastTradeMs = TimeGetMs() - TRADE_AGO_MS};
    g_gmView.Set(GM_VIEW_FLAG_REFLECT_AGENTS, GmViewIsGameMap() && MissionCliGetMapFlags() & MISSION_NO_FOE_COLORS);
    GmViewOpenScene();
    GmViewApplyPrefs();
    GmSkListPrefsRefreshAll();
    GmViewOpenRender();
}

void GmViewOnCreate(FrameId view, u32 connectFlags) {
    ChatEditRefresh();
    FrameSetCacheBit(view, false);
    GmViewStartAgentTexts(view);
    GmViewInitState();
    ASSERT(!FrameGetChild(view, CONTROL_PARTY_MAIN));

    GmViewCreateHud(view);
    GmViewSetGamepadActive(view, FrameIsGamepadActive());
    DialogReopenRemembered(view);
    FrameSetForm(view, u"GmView");
    GmViewApplyCustomizeAll(view);

    // No root of the gamepad's navigation: there the sticks would move the pointer and not the character.
    if (g_gmView.hasGamepad) FrameSetGamepadFlags(view, FRAME_GAMEPAD_STICK_ROOT, 0);
    GmViewRegisterKeys(view);
    GmViewSubscribe(view);
    for (const u32 msgId : {FRAME_MSG_RENDER_BEGIN, FRAME_MSG_UPDATE, FRAME_MSG_PREPARE, FRAME_MSG_CURSOR_SHOW,
                            FRAME_MSG_GAMEPAD_MODE, FRAME_MSG_GAMEPAD_POINTER, FRAME_MSG_KEYMAP_CHANGED})
        FrameSubscribeMsg(view, msgId);
    FrameSetMouseFlags(
        view, FRAME_MOUSE_LEFT | FRAME_MOUSE_MIDDLE | FRAME_MOUSE_RIGHT | FRAME_MOUSE_DROP | FRAME_MOUSE_WHEEL, 0);

    const bool awaitsCinematic = connectFlags & GM_VIEW_OPENS_WITH_CINEMATIC;
    if (awaitsCinematic) {
        g_gmView.Set(GM_VIEW_FLAG_AWAITS_CINEMATIC | GM_VIEW_FLAG_LABEL_AFTER_CINEMATIC, true);
        GmViewSetShowAll(view, SHOW_TYPE_CINEMATIC, false);
    }
    constexpr i32 LAYER_CINEMATIC = 5;
    const u32 styles = FRAME_STYLE_FILL | (awaitsCinematic ? GM_CINEMATIC_STYLE_BLACK : 0);
    FrameSetLayer(FrameCreate(view, styles, CONTROL_CINEMATIC, GmCinematicEffectsProc), LAYER_CINEMATIC);
    if (!awaitsCinematic) GmViewIntroduceMatch(view);
    GmViewNameMap(view);
    GmViewPostArrivalNotices();
    constexpr u32 CATEGORY_WITHOUT_HELP = 14;
    if (MissionCliGetMapCategory() != CATEGORY_WITHOUT_HELP)
        HelpGuideAddRecentMission(MissionCliGetMapId(), MissionCliGetMap());
}

void OnDestroy() {
    if (g_gmView.Has(GM_VIEW_FLAG_FREE_POINTER)) FrameGamepadToggleOverride();
    ProximityClear();
    GmViewCloseScene();
    GmViewCloseRender();
    AgentTextShutdown();
    UiIconShutdown();
    constexpr UiMsgGameLeave STAY{};
    FrameBroadcastMsg(UI_MSG_GAME_LEAVE, &STAY);
}

void PlaceScoreSummary(FrameId view, Size2f size) {
    const FrameId id = FrameGetChild(view, CONTROL_SCORE_SUMMARY);
    if (!id) return;
    const f32 baseline = size.height - (g_gmView.Has(GM_VIEW_FLAG_AWAITS_CINEMATIC) ? 195 : 95);
    const Size2f wanted = FrameMeasure(id, {size.width * 0.4f, size.height});
    FrameSetRect(id, {(size.width - wanted.width) / 2, baseline - wanted.height}, wanted);
}

void OnLayout(FrameId view, Size2f size) {
    PlaceScoreSummary(view, size);
    if (g_gmView.isMobile) GmViewMobileLayout(view, size);
    FrameSetForm(view, GrDeviceGetMode({}) == GR_MODE_WINDOWED ? u"GmView-Windowed" : u"GmView-FullScreen");
    constexpr Size2f WIDE{1440, 860};
    constexpr f32 CHAT_AND_SKILLS = 1016;  // from here on the chat fits beside the skill bar
    const bool isWide = size.width >= WIDE.width && size.height >= WIDE.height;
    FrameSetForm(view, isWide ? u"GmView-Wide" : size.width >= CHAT_AND_SKILLS ? u"GmView-Narrow" : u"GmView-Tight");
}

}  // namespace

bool GmViewIsOutpost() {
    return MissionCliGetMap() == MISSION_MAP_OUTPOST;
}

bool GmViewIsGameMap() {
    return MissionCliGetMap() == MISSION_MAP_GAME;
}

i32 GmViewAgentCode(i32 rangeBegin, u32 agentId) {
    ASSERT(agentId < CONTROL_AGENT_FLOATER);
    return rangeBegin + static_cast<i32>(agentId);
}

bool GmViewSend(FrameId view, i32 code, u32 msgId, FrameParam msg, void* out) {
    const FrameId child = FrameGetChild(view, code);
    if (child) FrameSendMsg(child, msgId, msg, out);
    return child;
}

void GmViewDestroyChild(FrameId view, i32 code) {
    for (FrameId child; (child = FrameGetChild(view, code)) && !FrameIsDestroying(child);)
        FrameDestroy(child);
}

u32 GmViewFrameProc(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameId view = hdr->frameId;
    const FrameParam param = msg;
    // Whatever picks or projects finds the camera of the world, whoever has drawn last.
    if (view && g_gmView.eye != g_gmView.target)
        GmViewSetupCamera(view, g_gmView.eye, g_gmView.target, g_gmView.fieldOfView);

    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *param.As<const FrameMsgClassCreate>()->styles |= FRAME_STYLE_NORMALIZED_INPUT;
            break;
        case FRAME_MSG_CREATE:
            GmViewOnCreate(view, param.As<const FrameMsgCreate>()->createParam.Value());
            break;
        case FRAME_MSG_DESTROY:
            OnDestroy();
            break;
        case FRAME_MSG_LAYOUT:
            OnLayout(view, param.As<const FrameMsgLayout>()->size);
            break;
        case FRAME_MSG_TIMER:
            GmViewOnTimer(view, param.As<const FrameMsgTimer>()->code);
            break;
        case FRAME_MSG_NOTIFY:
            GmViewOnNotify(view, *param.As<const FrameMsgNotify>());
            break;

        case FRAME_MSG_UPDATE:
            GmViewOnUpdate(view, *param.As<const FrameMsgUpdate>());
            break;
        case FRAME_MSG_RENDER_BEGIN:
            GmViewOnRenderBegin(view, *param.As<const FrameMsgRenderBegin>());
            break;
        case FRAME_MSG_PREPARE:
            GmViewRenderWorld(view, *param.As<const f32>());
            break;
        case FRAME_MSG_RENDER_3D:
            GmViewOnRender3d();
            break;

        case FRAME_MSG_KEY_DOWN:
            GmViewOnKeyCommand(view, *param.As<const FrameMsgKey>());
            break;
        case FRAME_MSG_KEY_UP:
            GmViewOnKeyRelease(view, *param.As<const FrameMsgKey>());
            break;
        case FRAME_MSG_KEYMAP_CHANGED:
            DialogShowHotkeys(view);
            break;
        case FRAME_MSG_MOUSE_DOWN:
            GmViewOnMouseDown(view, *param.As<const FrameMsgMouse>());
            break;
        case FRAME_MSG_MOUSE_UP:
            GmViewOnMouseUp(*param.As<const FrameMsgMouse>());
            break;
        case FRAME_MSG_MOUSE_DELTA:
            GmCamInput(param.As<const FrameMsgMouse>()->buttonState, param.As<const FrameMsgMouse>()->point);
            break;
        case FRAME_MSG_MOUSE_WHEEL:
            GmViewOnMouseWheel(*param.As<const FrameMsgMouse>());
            break;
        case FRAME_MSG_MOUSE_MOVE:
            GmViewOnMouseMove(*param.As<const FrameMsgMouse>());
            break;
        case FRAME_MSG_CURSOR_SHOW:
        case FRAME_MSG_MOUSE_HOVER:  // it can leave straight for a window, without a move over the world
            if (!param) g_gmView.Set(GM_VIEW_FLAG_MOUSE_MOVED, true);
            break;
        case FRAME_MSG_DRAG_OVER:
            GmViewDragQuery(view, *param.As<const FrameMsgDrag>());
            break;
        case FRAME_MSG_DROP:
            GmViewOnDrop(view, *param.As<const FrameMsgDrag>());
            break;
        case FRAME_MSG_GAMEPAD_STICK:
            GmViewOnStick(view, *param.As<const FrameMsgGamepadStick>());
            break;
        case FRAME_MSG_GAMEPAD_MODE:
            GmViewSetGamepadActive(view, param.As<const FrameMsgGamepadMode>()->active);
            break;
        case FRAME_MSG_GAMEPAD_POINTER:
            if (param && !CinematicCliIsRunning()) GmViewReleaseSticks();
            break;

        default:
            if (hdr->msgId >= FRAME_MSG_EX) GmViewOnUiMsg({view, hdr->msgId, param, out});
    }
    return 0;
}

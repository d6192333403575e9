#include "Frame/Dialog/DlgMsg.h"
#include "Frame/FrApi.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Net/NetLogin.h"
#include "Screens/UiRoot.h"
#include "Settings/Pref.h"
#include "Text/ConstFile.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiCtl.h"

// What the player is told wherever he is: the rating of the game, each hour where the law wants it, and that a purchase
// takes effect at the selection of characters. A class that is added to the root frame.

namespace {

constexpr f32 FADE_SECONDS = 0.25f;

u32 s_leaveConfirm;  // what the last question was about; 1 when the player has agreed

// ---- The rating ----

u32 UiRatingNoticeProc(const FrameHdr* hdr, const void* msg, void* out) {
    constexpr f32 SHOWN_SECONDS = 3.5f;
    constexpr Coord2u ART{256, 128};
    constexpr u32 FILE_RATING = 106033;
    switch (hdr->msgId) {
        case FRAME_MSG_CREATE:
            FrameSetMouseFlags(hdr->frameId, 0, FRAME_ALL_FLAGS);
            FrameSetTimer(hdr->frameId, 0, SHOWN_SECONDS);
            break;
        case FRAME_MSG_DRAW:
            FrameAddArt(hdr->frameId, static_cast<const FrameMsgDraw*>(msg)->frameRect, ConstFileName(FILE_RATING), ART,
                        {0, 0}, ART, GR_TEXOP_BLEND, 0, FRAME_IMAGE_LAYER);
            break;
        case FRAME_MSG_TIMER:
            FrameFade(hdr->frameId, 1, 0, FADE_SECONDS, FRAME_FADE_DESTROY);
            break;
    }
    return FrameDefProc(hdr, msg, out);
}

void ShowRating(FrameId rootId) {
    constexpr f32 INTERVAL_SECONDS = 3600;
    FrameRestartTimer(rootId, UI_ROOT_TIMER_RATING, INTERVAL_SECONDS);
    if (NetGameClientGetHomeTerritory() != TERRITORY_KOREA || !PrefGetFlag(PREF_FLAG_KOREAN_RATINGS)) return;
    FrameId id = FrameGetChild(rootId, UI_ROOT_RATING);
    if (!id) id = FrameCreate(rootId, FRAME_STYLE_POPUP, UI_ROOT_RATING, UiRatingNoticeProc, {}, u"RatingKorea");
    FrameSetLayer(id, 1);
    FrameFade(id, 0, 1, FADE_SECONDS, FRAME_FADE_FROM_SOURCE);
    FrameSetForm(rootId, u"UiRoot");
}

// ---- The question ----

void AskToLeave(FrameId rootId, u32 value) {
    constexpr u32 TEXT_ASK = 87737;
    s_leaveConfirm = value;
    if (!value) return;
    if (const FrameId old = FrameGetChild(rootId, UI_ROOT_LEAVE_CONFIRM)) FrameDestroy(old);
    const FrameId id = FrameCreate(rootId, DLG_MSG_STYLE_BTN_2 | DLG_MSG_STYLE_BTN_5 | DLG_MSG_STYLE_IMAGE_0,
                                   UI_ROOT_LEAVE_CONFIRM, UiCtlDlgMsgProc, TextEncodeId(TEXT_ASK));
    FrameSubclass(id, UiCtlDlgProc);
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_5, TextEncodeId(TEXT_OK));
    DlgMsgSetBtnText(id, DLG_MSG_CHILD_BTN_2, TextEncodeId(TEXT_CANCEL));
}

void Leave() {
    s_leaveConfirm = 1;
    MissionCliResetChapterMasks();
    constexpr UiMsgGameLeave TO_CHARACTERS{true, true};
    FrameBroadcastMsg(UI_MSG_GAME_LEAVE, &TO_CHARACTERS);
}

class CRootNotice : public CUiCtl {
    void OnFrameTimer(const FrameMsgTimer& timer) override {
        if (timer.code == UI_ROOT_TIMER_RATING) ShowRating(m_frameId);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == UI_ROOT_LEAVE_CONFIRM && notify.notifyId == DLG_MSG_NOTIFY_BTN_5) Leave();
    }
    void StartRating() { FrameRestartTimer(m_frameId, UI_ROOT_TIMER_RATING, 1); }
    void StopRating() { FrameKillTimer(m_frameId, UI_ROOT_TIMER_RATING); }
    void Ask(u32 value) { AskToLeave(m_frameId, value); }
    u32 GetAnswer() { return s_leaveConfirm; }
    void Close() { UiDestroyChild(m_frameId, UI_ROOT_LEAVE_CONFIRM); }

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<UI_MSG_RATING_TIMER_START, &CRootNotice::StartRating>(),
        UiOn<UI_MSG_RATING_TIMER_STOP, &CRootNotice::StopRating>(), UiOn<UI_MSG_LEAVE_CONFIRM, &CRootNotice::Ask>(),
        UiOn<UI_MSG_GAME_LEAVE, &CRootNotice::Close>(), UiOn<UI_MSG_GET_LEAVE_CONFIRM, &CRootNotice::GetAnswer>()};
};

}  // namespace

u32 UiRootNoticeProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CRootNotice>(hdr, msg, out);
}

/*
 * Shows one spoken line with the speaker's name, its text and, if the agent has a composite, a
 * portrait, and passes the line on to the chat once it appears. Creation builds the children and
 * starts the duration if the line brings one; otherwise the duration waits until the text control
 * reports its text as decoded. The frame may wait in a queue first, so OnShow tries the portrait
 * again, notes the time and broadcasts the line. After that, Hurry can cut the stay short when
 * another line queues up behind.
 */
#include "Windows/Hud/GmAgentDialogue.h"

#include "Base/Time.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Chat/CommCli.h"
#include "Text/ConstFont.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Core/UiApi.h"
#include "View/AvApi.h"
#include "Windows/Core/GmApi.h"
#include "Windows/Hud/GmTransient.h"
#include "Windows/Item/GmDoll.h"

namespace {

constexpr u32 FILE_SPEECH_SOUND = 175322;
constexpr f32 HURRIED_SECONDS = 4;  // for which it stays while another line waits
constexpr f32 PORTRAIT_SIZE = 70, PORTRAIT_GAP = 4;

class CGmAgentDialogue : public CGmTransient {
    enum EChild : i32 { CHILD_NAME, CHILD_TEXT, CHILD_PORTRAIT };

    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        const auto& line = *createParam.As<const UiMsgNpcLine>();
        m_agentId = line.agentId;
        m_seconds = static_cast<f32>(line.ms) / 1000;
        constexpr u32 STYLES = UI_STYLE_IN_LAYOUT;
        m_nameId = UiCreatePassive(m_frameId, STYLES, CHILD_NAME, CtlTextMlProc, line.speaker);
        FrameSetTextStyle(m_nameId, TEXT_STYLE_HEADER_2);
        m_textId = UiCreatePassive(m_frameId, STYLES, CHILD_TEXT, CtlTextMlProc);
        FrameSetTextStyle(m_textId, TEXT_STYLE_HEADER_1);
        BuildPortrait();
        // OnFrameNotify reads the text back through m_textId and tests m_seconds, so both have to
        // be set before the text goes in.
        CtlTextMlSetCodedText(m_textId, line.text);
        if (line.ms) SetDuration(m_seconds);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // A line that came with its own time keeps it. Once m_seconds is no longer 0, decoding the
        // text again doesn't restart the timer.
        if (notify.childCode != CHILD_TEXT || notify.notifyId != CTL_TEXT_ML_NOTIFY_DECODED || m_seconds) return;
        TArray<char16_t> text;
        CtlTextMlGetText(m_textId, &text);
        m_seconds = GmTextWidthEstimate(text.IsEmpty() ? u"" : text.Data());
        SetDuration(m_seconds);
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (GmTransientIsDismissal(mouse)) FrameDestroy(m_frameId);
    }

    f32 GetPortraitWidth() const { return m_portraitId ? PORTRAIT_SIZE + PORTRAIT_GAP : 0; }
    void Arrange(CUiRoom& room) override {
        const u32 side =
            FrameTestStyles(m_frameId, AGENT_DIALOGUE_STYLE_PORTRAIT_RIGHT) ? FRAME_MARGIN_RIGHT : FRAME_MARGIN_LEFT;
        room.Place(CHILD_PORTRAIT, FRAME_MARGIN_TOP | side, {PORTRAIT_SIZE, PORTRAIT_SIZE});
        // The portrait is placed at a corner, and this inset on the same side keeps name and text
        // clear of it: 74 with a portrait, 0 without.
        room.Inset(GetPortraitWidth(), side);
        room.Top(CHILD_NAME);
        room.Gap(FrameGetTextHeight(m_frameId));
        room.Top(CHILD_TEXT);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        // The texts are measured in the width that Arrange will leave them: of 300, a portrait
        // leaves 226. The floor of 1 keeps the width positive in a very narrow parent.
        const Size2f room{std::max(measure.maxSize.width - GetPortraitWidth(), 1.0f), 0};
        const Size2f name = FrameMeasure(m_nameId, room), text = FrameMeasure(m_textId, room);
        *measure.size = {
            GetPortraitWidth() + std::max(name.width, text.width),
            std::max(name.height + FrameGetTextHeight(m_frameId) + text.height, m_portraitId ? PORTRAIT_SIZE : 0)};
    }

    void BuildPortrait() {
        if (m_portraitId) return;
        HModel model;
        HComposite composite;
        AvGetPortraitModels(m_agentId, &model, &composite);
        // The model isn't needed, so its handle is released before the early return, and neither
        // path keeps it. Without a composite m_portraitId stays 0, which lets OnShow try again.
        HandleCloseSafe(model);
        if (!composite) return;

        const u32 styles = DOLL_STYLE_CLEAR_FIRST | (AvIsPlayer(m_agentId) ? DOLL_STYLE_NO_ITEMS : 0);
        m_portraitId = UiCreatePassive(m_frameId, styles, CHILD_PORTRAIT, GmDollProc);
        FrameSubclass(m_portraitId, UiCtlPanelProc, 1);
        const DollControl still{false, false, DOLL_FOCUS_MODES};
        FrameSendMsg(m_portraitId, DOLL_MSG_SET_CONTROL, &still);
        // An agent with a model override is dressed part by part from that appearance, and its
        // composite goes unused. The composite handle is closed after either branch.
        if (const u32 appearance = CharCliAgentGetModelOverride(m_agentId))
            Dress(appearance);
        else
            FrameSendMsg(m_portraitId, DOLL_MSG_SET_COMPOSITE, &composite);
        HandleClose(composite);
        const DollFocus face{DOLL_FOCUS_PORTRAIT, true};
        FrameSendMsg(m_portraitId, DOLL_MSG_SET_FOCUS, &face);
        Rearrange();
    }
    void Dress(u32 appearance) const {
        FrameSendMsg(m_portraitId, DOLL_MSG_SET_APPEARANCE, appearance);
        for (u32 i = 0; i < CHAR_LOOK_PARTS; ++i)
            GmDollSetPart(m_portraitId, CharCliAgentGetPart(m_agentId, i), CharCliAgentGetPartDye(m_agentId, i));
    }

    void OnShow() override {
        BuildPortrait();
        // If another line is already waiting, a long one starts with the short time. Shorter ones
        // keep their own.
        if (m_seconds > HURRIED_SECONDS && UiFrameQueueItemIsFollowed(m_frameId))
            FrameRestartTimer(m_frameId, 0, HURRIED_SECONDS);
        UiPlaySound(FILE_SPEECH_SOUND);
        m_isShown = true;
        m_shownMs = TimeGetMs();

        TArray<char16_t> name, text;
        CtlTextMlGetCodedText(m_nameId, &name);
        CtlTextMlGetCodedText(m_textId, &text);
        // The message points into the two local arrays, so they have to live until the broadcast
        // returns.
        const UiMsgChatAgent line{COMM_PARTY, text.Data(), name.Data(), m_agentId, true};
        FrameBroadcastMsg(UI_MSG_CHAT_AGENT, &line);
    }
    // Limits the whole stay to 4 seconds, counted from OnShow. If a 10 second line has been up for
    // 1.5 seconds, the timer restarts with 2.5; after 6 seconds the line ends at once, by the
    // timer's own path. A 3 second line is left to its running timer.
    void Hurry() {
        if (!m_isShown || !UiFrameQueueItemIsActive(m_frameId)) return;
        const f32 shown = static_cast<f32>(TimeGetMs() - m_shownMs) / 1000;
        if (shown >= HURRIED_SECONDS)
            OnFrameTimer({});
        else if (m_seconds > HURRIED_SECONDS)
            FrameRestartTimer(m_frameId, 0, HURRIED_SECONDS - shown);
    }

    FrameId m_nameId = 0;
    FrameId m_textId = 0;
    FrameId m_portraitId = 0;  // or none
    u32 m_agentId = 0;
    f32 m_seconds = 0;  // 0 until its text has said how long it takes to read
    u32 m_shownMs = 0;
    bool m_isShown = false;

public:
    // This table hides the one of the base class, so the base's handlers have to be included here.
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_QUEUE_ITEM_MSG_FOLLOWED, &CGmAgentDialogue::Hurry>(),
                                             UiOnAll(CGmTransient::HANDLERS)};
};

}  // namespace

u32 GmAgentDialogueProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmAgentDialogue>(hdr, msg, out);
}

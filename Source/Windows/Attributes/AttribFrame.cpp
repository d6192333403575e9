/*
 * Builds the character window from a portrait, a name, the professions, stats and three tabbed
 * pages, and places them. The parts are made once at creation; after that the window itself renews
 * only the professions line, when a message names the controlled agent. The selected tab outlives
 * the window in s_lastPage, which is stored when the page control goes and used when the next
 * window makes its pages.
 */
#include "Windows/Attributes/AttribFrame.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Char/CharCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlPage.h"
#include "View/AvApi.h"
#include "Windows/Attributes/AttribFrameInternal.h"
#include "Windows/Item/GmAgentDoll.h"
#include "Windows/Skill/GmSkHelpers.h"

namespace {

enum EWindowText : u32 {
    TEXT_BOTH_PROFESSIONS = 767,
    TEXT_FACTIONS_TAB = 27539,
    TEXT_TITLES_TAB = 27540,
    TEXT_ACCOUNT_TAB = 61659,
};
constexpr f32 PORTRAIT_SIDE = 52;

// Holds an EAttribPage code for as long as the program runs; the first window opens on the
// factions.
i32 s_lastPage = ATTRIB_PAGE_FACTIONS;

const char16_t* GetProfessionsText() {
    u32 primary = CHAR_PROFESSION_NONE, secondary = CHAR_PROFESSION_NONE;
    if (const u32 agentId = CharCliAgentGetControlled()) AvGetProfessions(agentId, &primary, &secondary);
    // Rejects 0 and anything from CHAR_PROFESSIONS up.
    const auto isSet = [](u32 profession) { return profession && profession < CHAR_PROFESSIONS; };
    // A secondary profession without a primary one is not shown: the text is empty.
    if (!isSet(primary)) return TextEncodeId(TEXT_EMPTY);
    if (!isSet(secondary)) return GmSkGetProfessionText(primary);
    return TextEncodeIdArgs(TEXT_BOTH_PROFESSIONS, {{TEXT_CODED1, GmSkGetProfessionText(primary)},
                                                    {TEXT_CODED2, GmSkGetProfessionText(secondary)}});
}

class CAttribFrame : public CUiCtl {
public:
    void OnFrameCreate(FrameParam) override {
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, ATTRIB_CHILD_STATS, AttribStatsProc);
        CreatePortrait();
        CreatePages();
        CreateText(ATTRIB_CHILD_PROFESSIONS, TEXT_STYLE_HEADER_1, GetProfessionsText());
        CreateText(ATTRIB_CHILD_NAME, TEXT_STYLE_HEADER_2, CharCliPlayerGetCodedName(MissionCliGetPlayerId()));
    }
    void OnProfessions(const UiMsgProfessions& professions) {
        if (professions.agentId == CharCliAgentGetControlled())
            CtlTextSetCodedText(Child(ATTRIB_CHILD_PROFESSIONS), GetProfessionsText());
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // The page control is still asked for its selection at this notification; once it is gone,
        // the choice would be lost.
        if (notify.childCode == ATTRIB_CHILD_PAGES && notify.notifyId == FRAME_NOTIFY_DESTROY)
            s_lastPage = CtlPageGetSelectedPage(notify.frameId);
    }
    void Arrange(CUiRoom& room) override {
        // The header is a copy, so placing the portrait and both texts in it takes nothing from
        // room. The room then skips the height that the header used plus 2, for example 62 for a
        // used height of 60, and the stats and pages follow below.
        CUiRoom header = room;
        header.TopLeft(ATTRIB_CHILD_PORTRAIT, {PORTRAIT_SIDE, PORTRAIT_SIDE});
        header.Inset(10, FRAME_MARGIN_LEFT);
        header.Gap(8);
        header.TopNarrow(ATTRIB_CHILD_NAME);
        header.Gap(6);
        header.TopNarrow(ATTRIB_CHILD_PROFESSIONS);
        room.Gap(header.GetUsed().height + 2);
        room.Top(ATTRIB_CHILD_STATS);
        room.Gap(4);
        room.Rest(ATTRIB_CHILD_PAGES);
    }

private:
    void CreateText(i32 code, i32 textStyle, const char16_t* codedText) const {
        constexpr u32 STYLES = FRAME_STYLE_PARENT_LAYOUT | CTLTEXT_STYLE_SINGLE_LINE;
        FrameSetTextStyle(FrameCreate(m_frameId, STYLES, code, CtlTextProc, codedText), textStyle);
    }
    void CreatePortrait() const {
        const FrameId dollId = FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT | AGENT_DOLL_STYLE_BORDER,
                                           ATTRIB_CHILD_PORTRAIT, GmAgentDollProc);
        const DollFocus focus{DOLL_FOCUS_PORTRAIT, true};
        const DollControl control{false, false, DOLL_FOCUS_MODES};
        // The window names the agent only here, so a later change of the controlled agent is not
        // passed on to the portrait by this class.
        FrameSendMsg(dollId, AGENT_DOLL_MSG_SET_AGENT, CharCliAgentGetControlled());
        FrameSendMsg(dollId, AGENT_DOLL_MSG_SET_FOCUS, &focus);
        FrameSendMsg(dollId, AGENT_DOLL_MSG_SET_CONTROL, &control);
    }
    void CreatePages() const {
        const FrameId pagesId = FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, ATTRIB_CHILD_PAGES, UiCtlPageProc);
        // The account page sits inside a scrolling view: the view is what gets added as the page,
        // and this struct tells it what to create within. The other two pages are added directly.
        const CtlViewChildCreate account{0, AttribAccountProc, {}};
        CtlPageAddPage(pagesId, {TextEncodeId(TEXT_FACTIONS_TAB), 0, ATTRIB_PAGE_FACTIONS, AttribFactionsProc, {}});
        CtlPageAddPage(pagesId, {TextEncodeId(TEXT_TITLES_TAB), 0, ATTRIB_PAGE_TITLES, AttribTitlesProc, {}});
        CtlPageAddPage(pagesId, {TextEncodeId(TEXT_ACCOUNT_TAB), CTL_VIEW_STYLE_SCROLL_ON_RIGHT, ATTRIB_PAGE_ACCOUNT,
                                 UiCtlViewProc, &account});
        // Must follow the adding, as the remembered code has to name a page that exists.
        CtlPageSelectPage(pagesId, s_lastPage);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_AGENT_PROFESSIONS_CHANGED, &CAttribFrame::OnProfessions>()};
};

}  // namespace

u32 AttribFrameProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAttribFrame>(hdr, msg, out);
}

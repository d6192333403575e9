/*
 * The page for one tournament: its details, a drop list of its instances, a menu for the view
 * mode, and the list of parties. Clicks and choices change nothing here by themselves; they are
 * reported to the parent, and the state changes only through messages. The tournament is set
 * before the instance, because the instance message hands both to the party list. The refresh then
 * fills the party list and the detail and writes the title. If the tournament disappears, the page
 * asks its parent to leave.
 */
#include "Frame/Controls/CtlText.h"
#include "Settings/Pref.h"
#include "Text/ConstFont.h"
#include "Ui/Controls/UiCtlDropList.h"
#include "Ui/Controls/UiCtlDropMenu.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Party/PtInternal.h"
#include "Windows/Tournament/AtnInternal.h"

namespace {

// ---- The button that chooses how the parties are listed, and the entries of its menu; value: EAtnViewMode ----

class CAtnViewMenuItem : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = UiCtlMenuBtnProc;
    // The image lists are static and shared by all frames of this class. Register has to run
    // before the first of them draws, and Unregister after the last one is gone.
    static void Register() {
        // Two pictures for each view mode, the normal one and the one for a pressed button.
        s_iconImageList = UiCutImages(293024, {128, 32}, {24, 24}, 2 * ATN_VIEW_MODES);
        s_backgroundImageList = UiCutImages(293022, {64, 64}, {24, 24}, 3);
    }
    static void Unregister() {
        // The exchange empties the member along with closing the handle, so no closed handle stays
        // behind.
        HandleClose(std::exchange(s_iconImageList, {}));
        HandleClose(std::exchange(s_backgroundImageList, {}));
    }

private:
    void OnFrameDrawPart(const FrameMsgDrawPart& part) override {
        HGrModel* const model = part.data.As<HGrModel>();
        const auto add = [&](HFrameImageList images, u32 image) {
            FrameAddImage(m_frameId, part.rect, images, image, part.layer, model);
        };
        switch (part.part) {
            case UI_MENU_BTN_PART_BODY:
                return add(s_backgroundImageList, 1);
            case UI_MENU_BTN_PART_BODY_DOWN:
                return add(s_backgroundImageList, 2);
            case UI_MENU_BTN_PART_HIGHLIGHT:
                return PtAddHighlight(m_frameId, part.rect, part.layer, model);
            case UI_MENU_BTN_PART_PICTURE:
            case UI_MENU_BTN_PART_PICTURE_DOWN:
                // A state that is no view mode draws no picture. Otherwise the pictures run flat,
                // flat pressed, pairs, pairs pressed: a pressed button for pairs takes 2 + 1 = 3.
                if (part.state < ATN_VIEW_MODES)
                    add(s_iconImageList,
                        (part.state == ATN_VIEW_PAIRS ? 2 : 0) + (part.part == UI_MENU_BTN_PART_PICTURE_DOWN));
        }
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {24, 24}; }

    static inline HFrameImageList s_iconImageList, s_backgroundImageList;
};
constexpr FrameMsgProc AtnViewMenuItemProc = UiCtlProc<CAtnViewMenuItem>;

// ---- The page ----

class CAtnViewParties : public CUiCtl {
    enum EChild : i32 { CHILD_DETAIL, BTN_BACK, BTN_CLOSE, CHILD_TITLE, CHILD_INSTANCES, CHILD_MENU, CHILD_PARTIES };
    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_CLOSE = 40;
        constexpr UiCtlDropMenuCreate MENU{AtnViewMenuItemProc, ATN_VIEW_PAIRS};
        FrameSetTextStyle(
            FrameCreate(m_frameId, CTLTEXT_STYLE_SINGLE_LINE | FRAME_STYLE_PARENT_LAYOUT, CHILD_TITLE, CtlTextProc),
            TEXT_STYLE_HEADER_2);
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_INSTANCES, UiCtlDropListProc);
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_MENU, UiCtlDropMenuProc, &MENU);
        AddButton(BTN_BACK, TEXT_BACK);
        AddButton(BTN_CLOSE, TEXT_CLOSE);
        FrameCreate(m_frameId, 0, CHILD_PARTIES, AtnPartyListProc);
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_DETAIL, AtnTournamentDetailProc);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        switch (notify.childCode) {
            case BTN_BACK:
            case BTN_CLOSE:
                if (notify.notifyId == CTL_BTN_NOTIFY_CLICK)
                    FrameNotify(m_frameId,
                                notify.childCode == BTN_BACK ? ATN_PARTIES_NOTIFY_BACK : ATN_PARTIES_NOTIFY_CLOSE);
                return;
            // Items count from 0 and instances from 1, so choosing the third item, index 2,
            // reports instance 3. m_instanceId does not change until SetInstance is called.
            case CHILD_INSTANCES:
                if (notify.notifyId == CTL_DROPLIST_NOTIFY_SELECT)
                    FrameNotify(m_frameId, ATN_PARTIES_NOTIFY_INSTANCE, notify.param.Value() + 1);
                return;
            case CHILD_MENU:
                // The entries are added when the menu asks for them, not at creation.
                if (notify.notifyId == UI_DROP_MENU_NOTIFY_FILL) FillMenu();
                if (notify.notifyId == UI_DROP_MENU_NOTIFY_CHOOSE)
                    FrameNotify(m_frameId, ATN_PARTIES_NOTIFY_VIEW_MODE, notify.param);
                return;
        }
    }
    void FillMenu() const {
        constexpr u32 TEXT_PAIRS = 64051, TEXT_FLAT = 64053;
        const auto add = [&](EAtnViewMode mode, u32 textId) {
            UiCtlDropMenuAdd(Child(CHILD_MENU), {mode, nullptr, AtnViewMenuItemProc, mode, TextEncodeId(textId)});
        };
        add(ATN_VIEW_FLAT, TEXT_FLAT);
        add(ATN_VIEW_PAIRS, TEXT_PAIRS);
    }
    void Arrange(CUiRoom& room) override {
        const f32 line = FrameGetTextHeight(m_frameId);
        room.Top(CHILD_DETAIL);
        room.Gap(line);
        // Placed from the right: the menu is outermost, the instances are next to it, and the
        // title starts at the left of the same row.
        room.Right(CHILD_MENU);
        room.Right(CHILD_INSTANCES);
        room.Left(CHILD_TITLE);
        room.EndRow(FRAME_MARGIN_TOP);
        room.Gap(line / 2);
        // Close comes first and so takes the corner, with Back beside it. The parties are placed
        // last and get the space between this row and the one above.
        for (const i32 button : {BTN_CLOSE, BTN_BACK})
            room.BottomRight(button, {.minWidth = 120});
        room.EndRow(FRAME_MARGIN_BOTTOM);
        room.Inset(line, FRAME_MARGIN_BOTTOM);
        room.Rest(CHILD_PARTIES);
    }

    // Not a plain lookup: if the tournament is gone, it notifies the parent, as Back if that
    // button is shown and otherwise as Close. Callers have to stop on null.
    const MissionTournament* GetTournament() const {  // null: it is gone, and so is the reason to stand here
        const MissionTournament* const tournament = MissionCliGetTournament(m_tournId);
        if (!tournament) FrameNotify(m_frameId, IsShown(BTN_BACK) ? ATN_PARTIES_NOTIFY_BACK : ATN_PARTIES_NOTIFY_CLOSE);
        return tournament;
    }
    void Refresh() const {
        constexpr u32 TEXT_REGISTERED = 59858, TEXT_ALL = 59860, TEXT_MATCH = 73505;
        // Waits until both are set. With the tournament alone, the party list would not yet have
        // an instance to fill from.
        if (!m_tournId || !m_instanceId) return;
        const MissionTournament* const tournament = GetTournament();
        if (!tournament) return;
        // The party list already has to know its instance and view mode, since this makes it
        // rebuild its rows from them.
        Send(CHILD_PARTIES, ATN_PARTY_LIST_MSG_REFILL);
        Send(CHILD_DETAIL, ATN_DETAIL_MSG_REFRESH);
        const u32 period = tournament->period;
        // Announced and finished tournaments share one title, registration has its own, and all
        // other periods name the current match.
        CtlTextSetCodedText(Child(CHILD_TITLE),
                            period == ATN_PERIOD_ANNOUNCED || period == ATN_PERIOD_OVER ? TextEncodeId(TEXT_ALL)
                            : period == ATN_PERIOD_REGISTRATION
                                ? TextEncodeId(TEXT_REGISTERED)
                                : TextEncodeIdArgs(TEXT_MATCH, {{TEXT_CODED1, AtnGetMatchText(*tournament)}}));
    }
    void ShowBack(bool isShown) const { Show(BTN_BACK, isShown); }
    // The party list is not told here: it learns the id only from SetInstance, which must
    // therefore follow. The drop list is built now only if the tournament is known already.
    void SetTournament(u32 tournamentId) {
        m_tournId = tournamentId;
        Send(CHILD_DETAIL, ATN_DETAIL_MSG_SET_TOURNAMENT, tournamentId);
        if (const MissionTournament* const tournament = MissionCliGetTournament(tournamentId)) SetUpRounds(*tournament);
    }
    // New data always refreshes the detail, but the drop list is rebuilt only if the number of
    // instances or the round type changed. The rows of the parties wait for Refresh.
    void OnTournamentData() {
        const MissionTournament* const tournament = m_tournId ? GetTournament() : nullptr;
        if (!tournament) return;
        Send(CHILD_DETAIL, ATN_DETAIL_MSG_REFRESH);
        if (tournament->instanceCount != m_instanceCount || AtnGetRoundType(*tournament) != m_roundType)
            SetUpRounds(*tournament);
    }

    // Instances count from 1, and 0 stands for none chosen. The member is set first because
    // SelectInstance reads it.
    void SetInstance(u32 instance) {
        ASSERT(instance);
        m_instanceId = instance;
        SelectInstance();
        const AtnInstance shown{m_tournId, instance};
        Send(CHILD_PARTIES, ATN_PARTY_LIST_MSG_SET_INSTANCE, &shown);
    }
    void SelectInstance() const {
        // The subtraction is unsigned, so an instance of 0 wraps to the largest value and fails
        // the comparison. The one test covers both no instance and one beyond the end of the list.
        if (m_instanceId - 1 < CtlDropListGetItemCount(Child(CHILD_INSTANCES)))
            CtlDropListSelect(Child(CHILD_INSTANCES), m_instanceId - 1);
    }
    // Both members are stored first, as filling the drop list reads them. The menu is hidden
    // during registration, when the view mode makes no difference, and when there are no
    // instances.
    void SetUpRounds(const MissionTournament& tournament) {
        m_instanceCount = tournament.instanceCount;
        m_roundType = AtnGetRoundType(tournament);
        Show(CHILD_MENU, m_roundType != ATN_ROUNDS_NONE && m_instanceCount);
        AtnViewPartiesFillInstances();
    }
    void AtnViewPartiesFillInstances() const {
        constexpr u32 TEXT_LIST = 63454, TEXT_INSTANCE = 63059, TEXT_OWN_INSTANCE = 63060;
        const FrameId listId = Child(CHILD_INSTANCES);
        // Is 0 if the player has not joined, which matches no item because the loop starts at 1.
        const u32 own = MissionCliGetJoinedTournamentInstance(m_tournId);
        CtlDropListClear(listId);
        Show(CHILD_INSTANCES, m_instanceCount);
        // During registration all items get the same wording. Otherwise the player's own instance
        // stands out: with 3 instances and own at 2, the items 1 and 3 use the common text and 2
        // its own.
        for (u32 i = 1; i <= m_instanceCount; ++i)
            CtlDropListAddItem(listId,
                               TextEncodeIdArgs(m_roundType == ATN_ROUNDS_NONE ? TEXT_LIST
                                                : i == own                     ? TEXT_OWN_INSTANCE
                                                                               : TEXT_INSTANCE,
                                                {{TEXT_NUM1, i}}),
                               0);
        // The items are new, so the current instance has to be selected again.
        SelectInstance();
    }
    // Saves the mode as a preference and updates the button, its tip and the party list. The list
    // only stores it, so the rows change with the next Refresh.
    void SetViewMode(u32 mode) const {
        constexpr u32 TIPS[ATN_VIEW_MODES] = {64052, 64054};
        PrefSetValue(PREF_VALUE_AUTO_TOURN_PARTY_SORT, mode);
        Send(CHILD_MENU, UI_DROP_MENU_MSG_SET_BUTTON_STATE, mode);
        // A mode outside the table, such as an odd stored value, gets an empty tip instead of
        // reading past the end.
        UiTipSetText(Ask(CHILD_MENU, UI_DROP_MENU_MSG_GET_BUTTON),
                     TextEncodeId(mode < ATN_VIEW_MODES ? TIPS[mode] : TEXT_NONE));
        Send(CHILD_PARTIES, ATN_PARTY_LIST_MSG_SET_VIEW_MODE, mode);
    }

    u32 m_tournId = 0;
    u32 m_instanceId = 0;
    u32 m_instanceCount = 0;
    // Starts as a value that AtnGetRoundType does not return, so the first data to arrive counts
    // as a change and sets up the rounds.
    u32 m_roundType = ATN_ROUND_TYPES;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<ATN_PARTIES_MSG_SHOW_BACK, &CAtnViewParties::ShowBack>(),
        UiOn<ATN_PARTIES_MSG_REFRESH, &CAtnViewParties::Refresh>(),
        UiOn<ATN_PARTIES_MSG_SET_INSTANCE, &CAtnViewParties::SetInstance>(),
        UiOn<ATN_PARTIES_MSG_SET_VIEW_MODE, &CAtnViewParties::SetViewMode>(),
        UiOn<ATN_PARTIES_MSG_TOURNAMENT_DATA, &CAtnViewParties::OnTournamentData>(),
        UiOn<ATN_PARTIES_MSG_SET_TOURNAMENT, &CAtnViewParties::SetTournament>()};
};

}  // namespace

u32 AtnViewPartiesProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAtnViewParties>(hdr, msg, out);
}

/*
 * Lists the parties of one tournament instance, grouped into categories and, if wanted, with
 * opponents side by side. Messages that set the instance and the view mode only prepare; the
 * refill message then rebuilds all rows from the mission client's data. The refill derives the
 * round type, which decides the categories to show, and walks the parties by index. Each party
 * goes through AddRow, which creates its category frame on first use. If the instance has no
 * parties, a panel with a text takes the place of the list.
 */
#include <vector>

#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlView.h"
#include "Text/ConstFont.h"
#include "Ui/Controls/UiCtlDivider.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Tournament/AtnInternal.h"

namespace {

// ---- The names of the columns ----

constexpr u32 HEADER_MSG_SET_TYPE = FRAME_MSG_EX;  // value: of the tournament

// Sits above the list as its view header. Four columns have fixed names; only that of the name
// column, with its tip, depends on the tournament's type.
class CAtnPartyListHeader : public CUiCtl {
    enum EChild : i32 { CHILD_DIVIDER, CHILD_PLACE, CHILD_NAME, CHILD_POINTS, CHILD_RESULTS, CHILD_STATUS };
    void OnFrameCreate(FrameParam) override {
        FrameSetTextStyle(m_frameId, TEXT_STYLE_CONTROL);
        FrameCreate(m_frameId, 0, CHILD_DIVIDER, UiCtlDividerProc);
        // Created without text: SetType supplies it once the list knows its tournament.
        FrameCreate(m_frameId, CTLTEXT_STYLE_SINGLE_LINE, CHILD_NAME, CtlTextProc);
        constexpr struct {
            EChild child;
            u32 text, tip;
        } COLUMNS[] = {{CHILD_PLACE, 59851, 61752},
                       {CHILD_POINTS, 59853, 61751},
                       {CHILD_RESULTS, 59852, 61753},
                       {CHILD_STATUS, 61754, 61755}};
        for (const auto& [child, text, tip] : COLUMNS) {
            FrameCreate(m_frameId, CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_CENTER, child, CtlTextProc,
                        TextEncodeId(text));
            SetTip(child, tip);
        }
    }
    // Type 1 gets the wording for guilds, and any other value the second wording.
    void SetType(u32 type) const {
        const bool isOfGuilds = type == 1;
        CtlTextSetCodedText(Child(CHILD_NAME), TextEncodeId(isOfGuilds ? 59849 : 59850));
        SetTip(CHILD_NAME, isOfGuilds ? 61749 : 61750);
    }
    // Hover is switched on together with the tip, as the tip belongs to a plain text frame. The
    // child must already exist.
    void SetTip(EChild child, u32 textId) const {
        FrameSetMouseFlags(Child(child), FRAME_MOUSE_HOVER, 0);
        UiTipSetText(Child(child), TextEncodeId(textId), UI_TIP_STYLE_NARROW);
        FrameSetTipPlacement(Child(child), FRAME_TIP_TOP | FRAME_TIP_LEFT, FRAME_TIP_BOTTOM | FRAME_TIP_LEFT, {});
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = {measure.maxSize.width, FrameGetTextHeight(m_frameId) + 6};
    }
    void Arrange(CUiRoom& room) override {
        // Placed before the inset, so the line spans the full width while the column names keep
        // the same distance of 4 from the sides as the rows do.
        room.Place(CHILD_DIVIDER, FRAME_MARGIN_FILL_H | FRAME_MARGIN_BOTTOM);
        room.Inset(4, UI_EDGES_H);
        room.TopLeft(CHILD_PLACE, {.width = 40});
        room.Inset(2, FRAME_MARGIN_LEFT);
        // The same widths in the same order from the right as in CAtnPartyRow::Arrange. The name
        // is placed last and fills the space between.
        for (const auto& [child, width] :
             {std::pair(CHILD_STATUS, 122.f), {CHILD_RESULTS, 80.f}, {CHILD_POINTS, 80.f}}) {
            room.TopRight(child, {.width = width});
            room.Inset(2, FRAME_MARGIN_RIGHT);
        }
        room.Place(CHILD_NAME, FRAME_MARGIN_TOP | FRAME_MARGIN_FILL_H);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<HEADER_MSG_SET_TYPE, &CAtnPartyListHeader::SetType>()};
};
constexpr FrameMsgProc AtnPartyListHeaderProc = UiCtlProc<CAtnPartyListHeader>;

// ---- The list, or that it is empty ----

class CAtnPartyList : public CUiCtl {
    enum EChild : i32 { CHILD_LIST, CHILD_EMPTY };
    void OnFrameCreate(FrameParam) override {
        const FrameId listId = PtCreateView(m_frameId, 0, CHILD_LIST, 0, CtlFrameListProc);
        FrameSubclass(listId, UiCtlPanelProc);
        CtlViewSetHeader(listId, 0, AtnPartyListHeaderProc);
        FrameSubclass(PtCreateView(m_frameId, FRAME_STYLE_HIDDEN, CHILD_EMPTY, 0, CtlTextProc), UiCtlPanelProc);
    }
    // A refill shows exactly one of the two children, and that one gets the whole area.
    void Arrange(CUiRoom& room) override { room.Rest(IsShown(CHILD_LIST) ? CHILD_LIST : CHILD_EMPTY); }

    // Returns null past the last party. The loops below end on that and do not ask for the count.
    const MissionTournamentParty* GetParty(u32 index) const {
        return MissionCliGetTournamentParty(m_shown.tournamentId, m_shown.instance, index);
    }

    // Rows of the previous instance are removed at once, while new ones appear only with the next
    // refill. If the tournament is not known, the header keeps the wording it had.
    void SetInstance(const AtnInstance& instance) {
        m_shown = instance;
        CtlFrameListClear(Child(CHILD_LIST));
        if (const MissionTournament* const tournament = MissionCliGetTournament(m_shown.tournamentId))
            FrameSendMsg(CtlViewGetHeader(Child(CHILD_LIST)), HEADER_MSG_SET_TYPE, tournament->type);
    }
    void SetViewMode(u32 viewMode) { m_viewMode = viewMode; }
    // Does nothing if the tournament is not known: rows that are already there stay.
    void Refill() {
        if (const MissionTournament* const tournament = MissionCliGetTournament(m_shown.tournamentId))
            AtnPartyListRefill(AtnGetRoundType(*tournament));
    }
    void AtnPartyListRefill(EAtnRoundType roundType) {
        constexpr u32 TEXT_NOBODY_REGISTERED = 61758, TEXT_NOBODY = 61759;
        const FrameId listId = Child(CHILD_LIST);
        const bool isEmpty = !MissionCliGetTournamentPartyCount(m_shown.tournamentId, m_shown.instance);
        // Stored before any row is added, because AddRow hands it to the category and to each row.
        m_roundType = roundType;
        CtlFrameListClear(listId);
        // During registration the rows consist of a name alone, so there are no columns to label.
        CtlViewShowHeader(listId, !isEmpty && roundType != ATN_ROUNDS_NONE);
        Show(CHILD_LIST, !isEmpty);
        Show(CHILD_EMPTY, isEmpty);
        if (isEmpty)
            return CtlTextSetCodedText(
                CtlViewGetPage(Child(CHILD_EMPTY)),
                TextEncodeId(roundType == ATN_ROUNDS_NONE ? TEXT_NOBODY_REGISTERED : TEXT_NOBODY));
        // Registration gives one flat group without a header. A finished tournament shows category
        // 2 only, following the view mode. Before the first round there is category 1 only; while
        // rounds are under way category 2 follows it, and is then flat in either view mode.
        switch (roundType) {
            case ATN_ROUNDS_NONE:
                return AtnPartyListAddFlat(ATN_CATEGORY_NONE);
            case ATN_ROUNDS_OVER:
                return AddByViewMode(ATN_CATEGORY_2);
            default:
                AddByViewMode(ATN_CATEGORY_1);
                if (roundType == ATN_ROUNDS_UNDER_WAY) AtnPartyListAddFlat(ATN_CATEGORY_2);
        }
    }
    // Anything but ATN_VIEW_FLAT lists pairs, including the initial value that stands until a view
    // mode has been set.
    void AddByViewMode(EAtnCategory category) const {
        if (m_viewMode == ATN_VIEW_FLAT)
            AtnPartyListAddFlat(category);
        else
            AtnPartyListAddPaired(category);
    }

    // Category 2 holds all parties: those of the first are shown there once more.
    static bool BelongsTo(EAtnCategory category, const MissionTournamentParty& party) {
        return category != ATN_CATEGORY_1 || party.isCategory1;
    }
    // Keeps the order of the client's list and marks every row as unpaired, so none of them gets a
    // tint or bracket.
    void AtnPartyListAddFlat(EAtnCategory category) const {
        for (u32 index = 0; const MissionTournamentParty* const party = GetParty(index); ++index)
            if (BelongsTo(category, *party)) AddRow(category, ATN_PAIR_NONE, *party);
    }
    // Adds opponents as neighbouring rows at the place of the one that comes first, and puts
    // everyone else after all pairs. With the opponents 2, -1, 0, 4, 3 for the parties 0 to 4, the
    // rows are 0 and 2, then 3 and 4, then 1.
    void AtnPartyListAddPaired(EAtnCategory category) const {
        constexpr u32 STATUS_OUT = 5;
        // Marks parties already added as someone's opponent. It is indexed only with indices for
        // which GetParty returned a party, so the count must cover all of those.
        std::vector<bool> isDone(MissionCliGetTournamentPartyCount(m_shown.tournamentId, m_shown.instance));
        std::vector<const MissionTournamentParty*> unpaired;
        u32 position = 0;
        for (u32 index = 0; const MissionTournamentParty* const party = GetParty(index); ++index) {
            if (!BelongsTo(category, *party) || isDone[index]) continue;
            const u32 other = static_cast<u32>(party->opponent);  // -1 is out of every list
            // A party that names itself as its opponent counts as having none.
            const MissionTournamentParty* const opponent = other == index ? nullptr : GetParty(other);
            // Both must name each other. If only one did, the other could appear in two pairs or
            // once more by itself. Two parties that are both out are not shown as a pair, but one
            // that is out still stands next to an opponent who is not.
            if (!opponent || opponent->opponent != static_cast<i32>(index) ||
                (party->status == STATUS_OUT && opponent->status == STATUS_OUT)) {
                unpaired.push_back(party);
                continue;
            }
            AddRow(category, position, *party);
            // The opponent is added without asking BelongsTo, so a pair stays complete even if
            // only one of the two is in the category.
            AddRow(category, position + 1, *opponent);
            isDone[other] = true;
            // Alternates between 0 and 2, so the rows run 0, 1, 2, 3, 0, 1 and so on. The row
            // derives its tint from this, and from odd or even whether it is the upper or the
            // lower one.
            position = position ? 0 : 2;
        }
        for (const MissionTournamentParty* const party : unpaired)
            AddRow(category, ATN_PAIR_NONE, *party);
    }

    // Category frames are list items whose code is the category. They are created with their first
    // party, so a category without parties leaves no header behind. SET is sent before the first
    // ADD, as the category requires.
    void AddRow(EAtnCategory category, u32 pairPosition, const MissionTournamentParty& party) const {
        const FrameId listId = Child(CHILD_LIST);
        FrameId categoryId = CtlFrameListGetItemFrameId(listId, category);
        if (!categoryId) {
            const AtnCategoryKind kind{category, m_roundType};
            categoryId = CtlFrameListAddItem(listId, 0, category, AtnPartyCategoryProc);
            FrameSendMsg(categoryId, ATN_CATEGORY_MSG_SET, &kind);
        }
        // Lives on the stack and is passed by address. The receiver has to take what it needs
        // before the send returns.
        const AtnPartyRow row{category, m_roundType, pairPosition, &party};
        FrameSendMsg(categoryId, ATN_CATEGORY_MSG_ADD, &row);
    }

    AtnInstance m_shown{};
    u32 m_roundType = ATN_ROUND_TYPES;
    u32 m_viewMode = ATN_VIEW_MODES;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ATN_PARTY_LIST_MSG_REFILL, &CAtnPartyList::Refill>(),
                                             UiOn<ATN_PARTY_LIST_MSG_SET_INSTANCE, &CAtnPartyList::SetInstance>(),
                                             UiOn<ATN_PARTY_LIST_MSG_SET_VIEW_MODE, &CAtnPartyList::SetViewMode>()};
};

}  // namespace

u32 AtnPartyListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAtnPartyList>(hdr, msg, out);
}

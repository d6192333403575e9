/*
 * Shows one group of tournament parties as a header that folds the group, with a row for each
 * party below it. ATN_CATEGORY_MSG_SET has to come first: it fixes the category, the title and
 * whether the rows are open. Each ATN_CATEGORY_MSG_ADD then makes one row from an AtnPartyRow. A
 * row builds its texts once, at creation, and keeps only its pair position, so changed scores need
 * new rows. Folding the group is stored as a preference flag, which the next SET reads back.
 */
#include "Base/Str.h"
#include "Frame/Controls/CtlText.h"
#include "Settings/Pref.h"
#include "Ui/Controls/UiCtlGroupHeader.h"
#include "Windows/Tournament/AtnInternal.h"

namespace {

// ---- One party; the create parameter is an AtnPartyRow ----

class CAtnPartyRow : public CUiCtl {
    enum EChild : i32 { CHILD_NAME, CHILD_PLACE, CHILD_RESULTS, CHILD_POINTS, CHILD_STATUS };

    // The AtnPartyRow and the party behind it are read only during this call. What is needed
    // later, the pair position for insets and drawing, is copied into the member.
    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 STYLES = CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_VCENTER;
        const auto& row = *createParam.As<const AtnPartyRow>();
        const MissionTournamentParty& party = *row.party;
        m_pairPosition = row.pairPosition;
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        // Category 2 is greyed only while rounds are still under way. Once the tournament is over
        // the same category is drawn in the normal text colour.
        const bool isPast = row.roundType == ATN_ROUNDS_UNDER_WAY && row.category == ATN_CATEGORY_2;
        const auto add = [&](EChild child, const char16_t* text) {
            const FrameId id = FrameCreate(m_frameId, child == CHILD_NAME ? STYLES : STYLES | CTLTEXT_STYLE_CENTER,
                                           child, CtlTextProc, text);
            CtlTextSetColor(id, isPast ? &UI_COLOR_DISABLED : &UI_COLOR_TEXT);
        };
        add(CHILD_NAME, GetName(party, row.roundType));
        // Without rounds a row is just a name. Arrange tells the two layouts apart by whether
        // CHILD_PLACE exists.
        if (row.roundType == ATN_ROUNDS_NONE) return;
        constexpr u32 TEXT_NO_PLACE = 63455, TEXT_RESULTS = 59857, TEXT_POINTS = 59855;
        // The comparison serves as an index: category 1 reads scores[1], every other category
        // scores[0].
        const auto& scores = party.scores[row.category == ATN_CATEGORY_1];
        // Holds three digits and the terminator, so scores[4] has to stay below 1000. The zero
        // padding keeps the fraction right: 12 and 7 give the arguments 12 and "007", not "7".
        char16_t thousandths[4];
        StrPrintf(thousandths, u"%03u", scores[4]);
        // Place 0 means that the party has no place yet, and gets a text of its own instead of the
        // number.
        add(CHILD_PLACE,
            party.place ? TextEncodeIdArgs(TEXT_NUMBER, {{TEXT_NUM1, party.place}}) : TextEncodeId(TEXT_NO_PLACE));
        // scores[0] and scores[3] are shown as one sum: 3 and 1 appear as 4, followed by scores[1]
        // and scores[2] unchanged.
        add(CHILD_RESULTS,
            TextEncodeIdArgs(TEXT_RESULTS,
                             {{TEXT_NUM1, scores[0] + scores[3]}, {TEXT_NUM2, scores[1]}, {TEXT_NUM3, scores[2]}}));
        add(CHILD_POINTS, TextEncodeIdArgs(TEXT_POINTS, {{TEXT_NUM1, scores[5]}, {TEXT_STR1, thousandths}}));
        add(CHILD_STATUS, TextEncodeId(GetStatusText(party.status)));
    }
    // Builds the name in two steps: first the plain name, with the tag if there is one, then a
    // text wrapped around it. A nonzero numberX decides the wrapping before the round type is
    // looked at, so it shows even when there are no rounds. The literal form turns the raw name
    // into coded text, which the wrapping texts take as an argument.
    static const char16_t* GetName(const MissionTournamentParty& party, u32 roundType) {
        constexpr u32 TEXT_NAME_AND_TAG = 2654, TEXT_WITH_NUMBER = 61757, TEXT_WITHOUT = 64873;
        const char16_t* const name =
            *party.tag ? TextEncodeIdArgs(TEXT_NAME_AND_TAG, {{TEXT_STR1, party.name}, {TEXT_STR2, party.tag}})
                       : TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, party.name}});
        if (party.numberX) return TextEncodeIdArgs(TEXT_WITH_NUMBER, {{TEXT_CODED1, name}, {TEXT_NUM1, party.numberX}});
        return roundType == ATN_ROUNDS_NONE ? name : TextEncodeIdArgs(TEXT_WITHOUT, {{TEXT_CODED1, name}});
    }
    // The status is the index into the table, so the order of the entries matters. Statuses 0 and
    // 11, and those from 14 on, have no text.
    static u32 GetStatusText(u32 status) {
        constexpr u32 TEXTS[] = {TEXT_NONE, 61760, 61761, 61762, 61763,     63121, 63126,
                                 61764,     61765, 63123, 63122, TEXT_NONE, 63125, 63247};
        return status < arrsize(TEXTS) ? TEXTS[status] : TEXT_NONE;
    }

    void OnFrameGetInsets(Rect4f& insets) override {
        // The values are left, bottom, right and top. An even position gets its gap of 4 above and
        // an odd one below, so the two rows of a pair touch while pairs stay apart. The 11 on the
        // left makes room for the bracket.
        if (m_pairPosition != ATN_PAIR_NONE) insets = m_pairPosition % 2 ? Rect4f{11, 4, 0, 0} : Rect4f{11, 0, 0, 4};
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {measure.maxSize.width, 32}; }
    void Arrange(CUiRoom& room) override {
        constexpr u32 LEFT = FRAME_MARGIN_LEFT | FRAME_MARGIN_FILL_V | FRAME_MARGIN_STACK_H;
        constexpr u32 RIGHT = FRAME_MARGIN_RIGHT | FRAME_MARGIN_FILL_V | FRAME_MARGIN_STACK_H;
        room.Inset(4);
        // These widths and gaps repeat those of CAtnPartyListHeader, so that the values stand
        // under their column names. Change both together.
        if (Child(CHILD_PLACE)) {
            room.Place(CHILD_PLACE, LEFT, {.width = 40});
            room.Inset(2, FRAME_MARGIN_LEFT);
            // Placed from the right edge inwards: status ends up outermost, then results, then
            // points. The name takes what is left between them and the place.
            for (const auto& [child, width] :
                 {std::pair(CHILD_STATUS, 122.f), {CHILD_RESULTS, 80.f}, {CHILD_POINTS, 80.f}}) {
                room.Place(child, RIGHT, {.width = width});
                room.Inset(2, FRAME_MARGIN_RIGHT);
            }
        }
        room.Rest(CHILD_NAME);
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {  // the first row of a pair draws for both
        // Indexed by pair position. Only 0 and 2 get past the check below, so neighbouring pairs
        // alternate between two tints and the middle entry just keeps the index simple.
        constexpr GrColor COLORS[] = {0x40FFFFFF, 0, 0x20FFFFFF};
        constexpr u32 FILE_BRACKET = 294240, BRACKET_LAYER = 2;
        if (m_pairPosition != 0 && m_pairPosition != 2) return;
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER)) {
            const Rect4f& row = draw.frameRect;
            // Reaches one row height below this row's own bottom edge: a row from 32 to 64 tints 0
            // to 64. This relies on the opponent's row following directly, which is how
            // AtnPartyListAddPaired adds them.
            UiAddTint(m_frameId, {row.left + 4, row.bottom - row.Height(), row.right - 4, row.top},
                      COLORS[m_pairPosition], FRAME_BACKGROUND_LAYER);
        }
        if (UiIsLayer(draw, BRACKET_LAYER)) {
            // The bracket is centred on the edge between the two rows. With a height of 32 the
            // reach is 29, so the art runs from -29 to 29.
            const f32 reach = draw.size.height - 3;
            FrameAddArt(m_frameId, {0, -reach, 48, reach}, ConstFileName(FILE_BRACKET), {64, 64}, {16, 0}, {48, 64},
                        GR_TEXOP_BLEND, 0, BRACKET_LAYER);
        }
    }

    u32 m_pairPosition = ATN_PAIR_NONE;
};
constexpr FrameMsgProc AtnPartyRowProc = UiCtlProc<CAtnPartyRow>;

// ---- A category ----

u32 AtnGetCategoryTitle(const AtnCategoryKind& kind) {
    constexpr u32 TEXT_PLAYING = 73507, TEXT_RESULTS = 73508, TEXT_RESULTS_SO_FAR = 73509;
    if (kind.category == ATN_CATEGORY_1) return TEXT_PLAYING;
    return kind.roundType == ATN_ROUNDS_UNDER_WAY ? TEXT_RESULTS_SO_FAR : TEXT_RESULTS;
}

class CAtnPartyCategory : public CUiCtl {
    enum EChild : i32 { CHILD_HEADER, CHILD_ROWS };
    void OnFrameCreate(FrameParam) override {
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_HEADER, UiCtlGroupHeaderProc);
        UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_ROWS, CtlFrameListProc);
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_HEADER || notify.notifyId != UI_GROUP_HEADER_NOTIFY_OPEN) return;
        // The header reports whether it is open, but the flag stores whether it is collapsed,
        // hence the negation. An unset flag therefore means open.
        PrefSetFlag(GetCollapsedPref(), !notify.param);
        Show(CHILD_ROWS, notify.param.Value());
    }
    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_HEADER);
        room.Top(CHILD_ROWS);
    }

    // Category 1 uses the first flag and category 2 the one after it, so the flags must stay
    // consecutive and in category order. It may only be asked for a category that has a header.
    u32 GetCollapsedPref() const { return PREF_FLAG_TOURNAMENT_COLLAPSE1 + m_category - ATN_CATEGORY_1; }
    void Add(const AtnPartyRow& row) const { CtlFrameListAddItem(Child(CHILD_ROWS), 0, 0, AtnPartyRowProc, &row); }
    // Must run before the header can be used, because m_category starts as a value that is no
    // category and GetCollapsedPref counts from it.
    void Set(const AtnCategoryKind& kind) {
        m_category = kind.category;
        const bool hasHeader = m_category != ATN_CATEGORY_NONE;
        // Without a header there is nothing to unfold the rows with, so they are shown whatever
        // the preferences say. The short circuit also keeps GetCollapsedPref from being asked for
        // ATN_CATEGORY_NONE.
        const bool isOpen = !hasHeader || !PrefGetFlag(GetCollapsedPref());
        Show(CHILD_HEADER, hasHeader);
        if (hasHeader) {
            Send(CHILD_HEADER, UI_GROUP_HEADER_MSG_SET_NAME, TextEncodeId(AtnGetCategoryTitle(kind)));
            Send(CHILD_HEADER, UI_GROUP_HEADER_MSG_OPEN, isOpen);
        }
        Show(CHILD_ROWS, isOpen);
    }

    u32 m_category = ATN_CATEGORIES;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ATN_CATEGORY_MSG_ADD, &CAtnPartyCategory::Add>(),
                                             UiOn<ATN_CATEGORY_MSG_SET, &CAtnPartyCategory::Set>()};
};

}  // namespace

u32 AtnPartyCategoryProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAtnPartyCategory>(hdr, msg, out);
}

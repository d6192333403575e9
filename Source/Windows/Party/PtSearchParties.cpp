#include <algorithm>
#include <tuple>

#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Chat/ChatFilter.h"
#include "Game/Party/PartyCli.h"
#include "Game/Party/PartySearch.h"
#include "Settings/Pref.h"
#include "Text/ConstFont.h"
#include "Text/Lang.h"
#include "Ui/Controls/UiCtlDivider.h"
#include "Ui/Controls/UiCtlGroupHeader.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Windows/Hud/GmAgentStatus.h"
#include "Windows/Party/PtParts.h"
#include "Windows/Party/PtSearchInternal.h"

// The page of parties: a category for each type of entry. Rows keep nothing but their id, and read the rest anew.

namespace {

constexpr f32 COLUMN_WIDTHS[] = {200, 64, 60};  // leader, size, district; the description has the rest

void PlaceColumns(CUiRoom& room, std::span<const i32, 4> children) {
    for (u32 i = 0; i < arrsize(COLUMN_WIDTHS); ++i) {
        room.Left(children[i], {.width = COLUMN_WIDTHS[i]});
        room.Inset(2, FRAME_MARGIN_LEFT);
    }
    room.RestOfRow(children.back());
}

enum ERequest : u32 { REQUEST_FROM = 0x1, REQUEST_TO = 0x2 };

u32 GetRequests(u32 searchId) {
    return PartyCliSearchHasRequestFrom(searchId) * REQUEST_FROM | PartyCliSearchHasRequestTo(searchId) * REQUEST_TO;
}

// ---- One party ----

constexpr u32 ENTRY_STYLE_DETAIL = 0x1000;  // the tooltip of a row
constexpr u32 ENTRY_MSG_REFRESH = FRAME_MSG_EX + 4;

u32 PtSearchPartyProc(const FrameHdr* hdr, const void* msg, void* out);  // the create parameter is the value of its id

class CPtSearchParty : public CPtListItem, public TPtImages<CPtSearchParty> {
    enum EChild : i32 { CHILD_ICON, CHILD_LEADER, CHILD_STATUS, CHILD_SIZE, CHILD_DISTRICT, CHILD_DESCRIPTION };

public:
    static constexpr PtSheet SHEET{265576, {128, 16}, {32, 16}, 3};

private:
    bool IsDetail() const { return FrameTestStyles(m_frameId, ENTRY_STYLE_DETAIL); }
    bool IsOwn() const { return m_searchId == PartyCliSearchGetOwnId(); }

    void OnFrameCreate(FrameParam createParam) override {
        m_searchId = createParam.Value();
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTLTEXT_STYLE_SINGLE_LINE, CHILD_LEADER, CtlTextProc);
        for (const i32 child : {CHILD_SIZE, CHILD_DISTRICT, CHILD_DESCRIPTION}) {
            const u32 styles = child == CHILD_DESCRIPTION && IsDetail() ? 0 : CTL_TEXT_ML_STYLE_SINGLE_LINE;
            UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT | styles, child, CtlTextMlProc);
        }
        CtlTextMlSetOption(Child(CHILD_DESCRIPTION), true);
        if (IsDetail()) {
            FrameSetTextStyle(Child(CHILD_LEADER), TEXT_STYLE_HEADER_2);
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_STATUS, CtlTextProc);
        } else {
            const CtlImageListImage icon{sm_buttonImageList, 0};
            FrameCreate(m_frameId, 0, CHILD_ICON, CtlImageListProc, &icon);
        }
        Refresh();
    }
    void Dress() const {
        if (IsDetail()) FrameSubclass(m_frameId, UiCtlTipProc);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_DESCRIPTION && notify.notifyId == CTL_TEXT_ML_NOTIFY_FILTER)
            CtFilterApply(notify.data.As<TArray<char16_t>>()->begin(), PrefGetChatFilterLevel());
    }
    void OnFrameRectChanged(const FrameMsgRect&) override {
        UiPlaceTipBeside(m_frameId, UiGetScreenPlace(m_frameId).x <= 0.5f);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        if (!IsDetail()) return CPtListItem::OnFrameMeasure(measure);
        CUiCtl::OnFrameMeasure({{std::min(measure.maxSize.width, 300.0f), measure.maxSize.height}, measure.size});
    }
    void Arrange(CUiRoom& room) override {
        if (IsDetail()) {
            room.Top(CHILD_LEADER);
            room.Top(CHILD_STATUS);
            room.Gap(FrameGetTextHeight(m_frameId));
            for (const i32 child : {CHILD_SIZE, CHILD_DISTRICT, CHILD_DESCRIPTION})
                room.Top(child);
            return;
        }
        constexpr i32 COLUMNS[] = {CHILD_LEADER, CHILD_SIZE, CHILD_DISTRICT, CHILD_DESCRIPTION};
        room.Inset(4);
        room.Place(CHILD_ICON, FRAME_MARGIN_LEFT | FRAME_MARGIN_CENTER);
        room.Inset(SHEET.cell.x + 2, FRAME_MARGIN_LEFT);
        PlaceColumns(room, COLUMNS);
    }

    void OnSelect() override {
        if (IsDetail()) return;
        const GrColor color = GetColor(IsOwn());
        CtlTextSetColor(Child(CHILD_LEADER), &color);
        for (const i32 child : {CHILD_SIZE, CHILD_DISTRICT, CHILD_DESCRIPTION})
            CtlTextMlSetThirdColor(Child(child), &color);
    }
    void FilterAnew() const { CtlTextMlFilter(Child(CHILD_DESCRIPTION)); }
    void Refresh() {
        const PartySearchEntry* const party = PartyCliGetSearchEntry(m_searchId);
        if (!party) return;
        OnSelect();
        const char16_t* const professions =
            GmProfessionLevelText({party->primaryProfession, party->secondaryProfession, party->level});
        CtlTextSetCodedText(Child(CHILD_LEADER), TextEncodeIdArgs(PT_TEXT_MEMBER, {{TEXT_CODED1, professions},
                                                                                   {TEXT_STR2, party->leaderName}}));
        ShowSize(*party);
        ShowDistrict(*party);
        ShowDescription(*party);
        ShowRequests(*party);
        if (!IsDetail()) FrameSetTip(m_frameId, ENTRY_STYLE_DETAIL, PtSearchPartyProc, m_searchId);  // also an open one
    }
    void SetLine(EChild child, u32 labelId, const char16_t* text) const {
        CtlTextMlSetCodedText(Child(child), IsDetail() ? TextEncodeIdArgs(labelId, {{TEXT_CODED1, text}}) : text);
    }
    void ShowSize(const PartySearchEntry& party) const {
        // Rows: it fits, it fills the own party, it is too large. Columns: one number, two in detail, two in short.
        constexpr u32 TEXTS[3][3] = {{52271, 57787, 57788}, {52272, 57789, 57790}, {52273, 57791, 57792}};
        constexpr u32 TEXT_LABEL = 57778;
        const u32 joined = PtGetPartySizeNoHenchmen(PT_OWN_PARTY) + party.size, most = PtGetMapMaxPartySize();
        const u32 fit = IsOwn() || joined < most ? 0 : joined == most ? 1 : 2;
        const u32 kind = !party.secondSize ? 0 : IsDetail() ? 1 : 2;
        SetLine(CHILD_SIZE, TEXT_LABEL,
                TextEncodeIdArgs(TEXTS[fit][kind],
                                 {{TEXT_NUM1, party.size}, {TEXT_NUM2, most}, {TEXT_NUM3, party.secondSize}}));
    }
    void ShowDistrict(const PartySearchEntry& party) const {
        constexpr u32 TEXTS[2][2] = {{52269, 57761},
                                     {52270, 57762}};  // elsewhere or here; without or with the language
        constexpr u32 TEXT_LABEL = 57776;
        const bool isHere =
            !IsOwn() && party.district == MissionCliGetDistrict() && party.language == MissionCliGetDistrictLanguage();
        const u32 language = party.language >= LANGUAGES ? TEXT_UNKNOWN
                             : IsDetail()                ? LangGetNameText(party.language)
                                                         : LangGetShortNameText(party.language);
        SetLine(CHILD_DISTRICT, TEXT_LABEL,
                TextEncodeIdArgs(TEXTS[isHere][PtIsTerritory2()],
                                 {{TEXT_CODED1, TextEncodeId(language)}, {TEXT_NUM1, party.district}}));
    }
    void ShowDescription(const PartySearchEntry& party) const {
        constexpr u32 TEXT_QUOTED = 57775, TEXT_HARD_OWN = 64898, TEXT_HARD_TOO = 64057, TEXT_HARD = 64056;
        const bool isHard = party.flags & 1;
        const u32 textId = !isHard             ? TEXT_LITERAL
                           : IsOwn()           ? TEXT_HARD_OWN
                           : PartyCliGetMode() ? TEXT_HARD_TOO
                                               : TEXT_HARD;
        Show(CHILD_DESCRIPTION, isHard || party.description[0]);
        CtlTextMlSetCodedText(
            Child(CHILD_DESCRIPTION),
            TextEncodeIdArgs(textId, {{TEXT_CODED1, TextEncodeIdArgs(TEXT_QUOTED, {{TEXT_STR1, party.description}})}}));
    }
    void ShowRequests(const PartySearchEntry& party) const {
        constexpr u32 TEXT_FIRST_REQUEST = 57770;  // from that party, to it, both: as the icons
        const u32 requests = GetRequests(m_searchId);
        Show(IsDetail() ? CHILD_STATUS : CHILD_ICON, requests);
        if (!requests) return;
        if (IsDetail())
            CtlTextSetCodedText(Child(CHILD_STATUS),
                                TextEncodeIdArgs(TEXT_FIRST_REQUEST + requests - 1, {{TEXT_STR1, party.leaderName}}));
        else
            CtlImageListSetImageIndex(Child(CHILD_ICON), requests - 1);
    }

    u32 m_searchId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_POST_CREATE, &CPtSearchParty::Dress>(),
                                             UiOn<ENTRY_MSG_REFRESH, &CPtSearchParty::Refresh>(),
                                             UiOn<UI_MSG_CHAT_FILTER_CHANGED, &CPtSearchParty::FilterAnew>()};
};

u32 PtSearchPartyProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtSearchParty>(hdr, msg, out);
}

// ---- The parties of one type; it raises the notifications of a page ----

enum ECategoryMsg : u32 {
    CATEGORY_MSG_UPDATE = FRAME_MSG_EX,  // value: an entry that has come, changed or gone; 0: any may have
    CATEGORY_MSG_GET_FIRST,              // out u32: of those that are shown, 0 none
    CATEGORY_MSG_SELECT,                 // value, 0 none
};

bool IsFilteredOut(const PartySearchEntry& party) {
    return PtIsTerritory2() && !GetRequests(party.searchId) && !PrefGetFlag(PREF_FLAG_SEARCH_LANGUAGES) &&
           party.language != MissionCliGetDistrictLanguage();
}

bool ComesBehind(FrameId itemA, FrameId itemB) {
    const auto getPlace = [](FrameId itemId) {
        const u32 searchId = static_cast<u32>(FrameGetChildCode(itemId));
        const PartySearchEntry* const party = PartyCliGetSearchEntry(searchId);
        return std::tuple(~GetRequests(searchId), party ? party->sortKey : 0);
    };
    return getPlace(itemA) > getPlace(itemB);
}

// The create parameter is the value of the type.
class CPtSearchPartyCategory : public CUiCtl {
    enum EChild : i32 { CHILD_HEADER, CHILD_LIST };

    FrameId GetList() const { return Child(CHILD_LIST); }
    u32 GetCollapsedPref() const { return PREF_FLAG_SEARCH_COLLAPSE1 + (m_type + 1) % PT_SEARCH_TYPES; }

    void OnFrameCreate(FrameParam createParam) override {
        m_type = createParam.Value();
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_HEADER, UiCtlGroupHeaderProc);
        UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_LIST, CtlFrameListSelectProc);
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        CtlFrameListSetSortFunc(GetList(), ComesBehind);
        const bool isOpen = !PrefGetFlag(GetCollapsedPref());
        Send(CHILD_HEADER, UI_GROUP_HEADER_MSG_OPEN, isOpen);
        Show(CHILD_LIST, isOpen);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_LIST) return PtPassListNotify(m_frameId, notify);
        if (notify.notifyId != UI_GROUP_HEADER_NOTIFY_OPEN) return;
        PrefSetFlag(GetCollapsedPref(), !notify.param);
        Show(CHILD_LIST, notify.param.Value());
    }
    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_HEADER);
        room.Top(CHILD_LIST);
    }

    u32 GetFirst() const {
        u32 first = 0;
        CtlFrameListGetRelatedShownItem(GetList(), CTL_FRAME_LIST_FIRST, 0, nullptr, &first);
        return first;
    }
    void Select(u32 searchId) const {
        if (searchId)
            CtlFrameListSelect(GetList(), searchId);
        else
            CtlFrameListClearSelection(GetList());
    }
    void Update(u32 searchId) const {
        if (searchId)
            UpdateEntry(searchId);
        else
            UpdateAll();
        UpdateTitle();
    }
    void UpdateEntry(u32 searchId) const {
        const PartySearchEntry* const party = searchId ? PartyCliGetSearchEntry(searchId) : nullptr;
        const FrameId itemId = CtlFrameListGetItemFrameId(GetList(), searchId);
        if (!party || party->type != m_type) {
            if (itemId) CtlFrameListDeleteItem(GetList(), searchId);
            return;
        }
        if (itemId)
            FrameSendMsg(itemId, ENTRY_MSG_REFRESH);
        else
            CtlFrameListAddItem(GetList(), 0, searchId, PtSearchPartyProc, searchId);
        CtlFrameListResortItem(GetList(), searchId);
        CtlFrameListShowItem(GetList(), searchId, !IsFilteredOut(*party));
    }
    void UpdateAll() const {
        for (u32 index = 0; const PartySearchEntry* const party = PartyCliSearchEnum(&index);)
            UpdateEntry(party->searchId);
    }
    void UpdateTitle() const {
        constexpr u32 TEXT_ALL = 57884, TEXT_SOME = 57885;
        u32 countTotal = 0, countUnfiltered = 0;
        for (const FrameId id : CtlFrameListGetItems(GetList())) {
            ++countTotal;
            countUnfiltered += FrameIsShown(id);
        }
        Send(CHILD_HEADER, UI_GROUP_HEADER_MSG_SET_NAME,
             TextEncodeIdArgs(countUnfiltered < countTotal ? TEXT_SOME : TEXT_ALL,
                              {{TEXT_CODED1, TextEncodeId(PtSearchTypeTextId(m_type))},
                               {TEXT_NUM1, countUnfiltered},
                               {TEXT_NUM2, countTotal}}));
    }

    u32 m_type = PT_SEARCH_TYPES;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<CATEGORY_MSG_UPDATE, &CPtSearchPartyCategory::Update>(),
                                             UiOn<CATEGORY_MSG_GET_FIRST, &CPtSearchPartyCategory::GetFirst>(),
                                             UiOn<CATEGORY_MSG_SELECT, &CPtSearchPartyCategory::Select>()};
};

// ---- The page ----

class CPtSearchPartyHeader : public CUiCtl {
    static constexpr i32 CHILD_DIVIDER = 0, COLUMNS[] = {1, 2, 3, 4};

    void OnFrameCreate(FrameParam) override {
        FrameSetTextStyle(m_frameId, TEXT_STYLE_CONTROL);
        FrameCreate(m_frameId, 0, CHILD_DIVIDER, UiCtlDividerProc);
        u32 textId = 47766;
        for (const i32 column : COLUMNS)
            FrameCreate(m_frameId, CTLTEXT_STYLE_SINGLE_LINE | FRAME_STYLE_PARENT_LAYOUT, column, CtlTextProc,
                        TextEncodeId(textId++));
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = {measure.maxSize.width, FrameGetTextHeight(m_frameId) + 6};
    }
    void Arrange(CUiRoom& room) override {
        room.Place(CHILD_DIVIDER, FRAME_MARGIN_FILL_H | FRAME_MARGIN_BOTTOM);
        room.Inset(38, FRAME_MARGIN_LEFT);  // the icons
        PlaceColumns(room, COLUMNS);
    }
};

class CPtSearchPartyList : public CUiCtl {
    enum EChild : i32 { CHILD_HEADER, CHILD_CATEGORIES, CHILD_EMPTY };

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_NOBODY = 824;
        FrameCreate(m_frameId, 0, CHILD_HEADER, UiCtlProc<CPtSearchPartyHeader>);
        const FrameId listId = PtCreateView(m_frameId, 0, CHILD_CATEGORIES, UI_STYLE_IN_LAYOUT, CtlFrameListProc);
        FrameSubclass(listId, UiCtlPanelProc);
        for (u32 index = 0; index < PT_SEARCH_TYPES; ++index) {
            const u32 type = PtSearchTypeFromIndex(index);
            CtlFrameListAddItem(listId, UI_STYLE_IN_LAYOUT, type, UiCtlProc<CPtSearchPartyCategory>, type);
        }
        AddText(CHILD_EMPTY, TEXT_NOBODY, {.color = UI_COLOR_DISABLED});
        UpdateAll();
        for (u32 type = 0; type < PT_SEARCH_TYPES && !m_selected; ++type)
            if (const u32 first = GetFirst(type)) FrameSendMsg(GetCategory(type), CATEGORY_MSG_SELECT, first);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const FrameMsgNotify* const category =
            notify.childCode == CHILD_CATEGORIES ? CtlFrameListGetItemNotify(notify) : nullptr;
        if (!category) return;
        if (category->notifyId == SEARCH_LIST_NOTIFY_ACTIVATE) FrameNotify(m_frameId, SEARCH_LIST_NOTIFY_ACTIVATE);
        if (category->notifyId == SEARCH_LIST_NOTIFY_SELECT)
            OnSelect(static_cast<u32>(category->childCode), category->param.Value());
    }
    void Arrange(CUiRoom& room) override {
        room.Inset(FrameGetInsets(Child(CHILD_CATEGORIES)).left, FRAME_MARGIN_LEFT);
        room.Top(CHILD_HEADER);
        room.Widen();
        CUiRoom nobody = room;
        nobody.Gap(2 * FrameGetTextHeight(m_frameId));
        nobody.TopMiddle(CHILD_EMPTY);
        room.Rest(CHILD_CATEGORIES);
    }

    FrameId GetCategory(u32 type) const { return CtlFrameListGetItemFrameId(Child(CHILD_CATEGORIES), type); }
    u32 GetFirst(u32 type) const {
        u32 first = 0;
        FrameSendMsg(GetCategory(type), CATEGORY_MSG_GET_FIRST, {}, &first);
        return first;
    }
    u32 GetSelection() const { return m_selected; }
    void OnEntry(const UiMsgSearchEntry& change) const {
        const u32 searchId = change.entry->searchId;
        Update(searchId == PartyCliSearchGetOwnId() ? 0 : searchId);  // the others are compared with it
    }
    void UpdateAll() const { Update(0); }
    void Update(const u32& searchId) const {
        bool isEmpty = true;
        for (u32 type = 0; type < PT_SEARCH_TYPES; ++type) {
            FrameSendMsg(GetCategory(type), CATEGORY_MSG_UPDATE, searchId);
            CtlFrameListShowItem(Child(CHILD_CATEGORIES), type, GetFirst(type));
            isEmpty &= !GetFirst(type);
        }
        Show(CHILD_EMPTY, isEmpty);
    }
    void OnSelect(u32 type, u32 searchId) {
        if (!searchId && type != m_selectedType) return;
        const u32 before = std::exchange(m_selectedType, type);
        m_selected = searchId;
        if (before != type && before != PT_SEARCH_TYPES) FrameSendMsg(GetCategory(before), CATEGORY_MSG_SELECT, 0);
        FrameNotify(m_frameId, SEARCH_LIST_NOTIFY_SELECT, searchId);
    }

    u32 m_selected = 0;
    u32 m_selectedType = PT_SEARCH_TYPES;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<SEARCH_LIST_MSG_GET_SELECTION, &CPtSearchPartyList::GetSelection>(),
                                             UiOn<SEARCH_LIST_MSG_REFRESH, &CPtSearchPartyList::UpdateAll>(),
                                             UiOn<UI_MSG_SEARCH_OWN_SET, &CPtSearchPartyList::UpdateAll>(),
                                             UiOn<UI_MSG_SEARCH_ENTRY_ADDED, &CPtSearchPartyList::OnEntry>(),
                                             UiOn<UI_MSG_SEARCH_ENTRY_CHANGED, &CPtSearchPartyList::OnEntry>(),
                                             UiOn<UI_MSG_SEARCH_ENTRY_REMOVED, &CPtSearchPartyList::Update>(),
                                             UiOn<UI_MSG_SEARCH_REQUEST_IN, &CPtSearchPartyList::Update>(),
                                             UiOn<UI_MSG_SEARCH_REQUEST_CLEARED, &CPtSearchPartyList::Update>(),
                                             UiOn<UI_MSG_SEARCH_REQUEST_OUT, &CPtSearchPartyList::Update>()};
};

}  // namespace

u32 PtSearchPartyListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtSearchPartyList>(hdr, msg, out);
}

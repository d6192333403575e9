/*
 * Lets the player browse parties, heroes and henchmen and act on the entry selected in the active
 * list. The window keeps just that list and the selected id; the lists report selections through
 * the page control, GetButtons works out from the pair which buttons are shown and enabled, and
 * Press acts on the same pair. The description control holds text and type of the own party's
 * entry, so posting goes through it. When the game reports a change, header and buttons are worked
 * out again from the current game data.
 */
#include <string_view>

#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlEdit.h"
#include "Frame/Controls/CtlPage.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Party/PartyCli.h"
#include "Game/Party/PartySearch.h"
#include "Settings/Pref.h"
#include "Text/ConstMission.h"
#include "Ui/Controls/GmCtlEditReleaseFocus.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDropList.h"
#include "Ui/Controls/UiCtlPage.h"
#include "Windows/Core/GmContext.h"
#include "Windows/Party/PtInternal.h"
#include "Windows/Party/PtSearchInternal.h"
#include "Windows/Party/PtWindows.h"

// The window in which the player finds parties, heroes and henchmen.

namespace {

// Null when the own id is 0 and also when no entry is found for it, so callers test the result
// each time.
const PartySearchEntry* GetOwnEntry() {
    return PartyCliSearchGetOwnId() ? PartyCliGetSearchEntry(PartyCliSearchGetOwnId()) : nullptr;
}

bool MapHasBoard() {
    // Guild halls and maps for a single party or a single player have no list of parties. There
    // the first page is a plain text, so list messages go to it only after this test.
    const MissionRow& row = ConstMissionGetData(MissionCliGetMapId());
    return row.category != MISSION_CATEGORY_GUILD_HALL && row.maxParty != 1 && row.maxPlayers != 1;
}

// ---- What the own party says of itself ----

enum EDescriptionMsg : u32 {
    DESCRIPTION_MSG_POST = FRAME_MSG_EX,  // value: the entry that it asks to join, or 0
    DESCRIPTION_MSG_REFRESH,              // value: without the text
};
constexpr u32 DESCRIPTION_NOTIFY_ENTER = FRAME_NOTIFY_EX;

class CPtSearchDescription : public CUiCtl {
    enum EChild : i32 { CHILD_TEXT, CHILD_TYPE };
    static constexpr u32 CHARS = sizeof PartySearchEntry::description / sizeof(char16_t);

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_HINT = 57316;
        const FrameId textId = FrameCreate(m_frameId, CTL_EDIT_STYLE_ENABLE_IME, CHILD_TEXT, GmCtlEditReleaseFocusProc);
        CtlEditSetMaxChars(textId, CHARS);
        CtlEditSetHintText(textId, TextEncodeId(TEXT_HINT));
        const FrameId typeId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTL_DROPLIST_STYLE_ITEM_TEXT_FLAG,
                                           CHILD_TYPE, UiCtlDropListProc);
        for (u32 index = 0; index < PT_SEARCH_TYPES; ++index)
            CtlDropListAddItem(typeId, TextEncodeId(PtSearchTypeTextId(PtSearchTypeFromIndex(index))), index);
        CtlDropListSelect(typeId, 0);
        Refresh(false);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_TEXT && notify.notifyId == CTL_EDIT_NOTIFY_ENTER)
            FrameNotify(m_frameId, DESCRIPTION_NOTIFY_ENTER);
        // With no entry listed, choosing a type whose value is 0 posts nothing. Any other choice
        // is posted at once, even if that creates the entry.
        if (notify.childCode == CHILD_TYPE && notify.notifyId == CTL_DROPLIST_NOTIFY_SELECT &&
            (GetOwnEntry() || GetType()))
            PtSearchPostOwn(0);
    }
    void Arrange(CUiRoom& room) override {
        room.Left(CHILD_TYPE, {.minWidth = 110});
        room.RestOfRow(CHILD_TEXT);
    }

    u32 GetType() const { return PtSearchTypeFromIndex(CtlDropListGetSelection(Child(CHILD_TYPE))); }
    // Takes text and type back from the own entry. With no entry and clear false it returns early,
    // so what the player has typed stays. With clear true the text is emptied even if there is an
    // entry, while the type still follows it.
    void Refresh(bool clear) const {
        const PartySearchEntry* const own = GetOwnEntry();
        if (!own && !clear) return;
        CtlEditSetText(Child(CHILD_TEXT), clear ? u"" : own->description);
        CtlDropListSelect(Child(CHILD_TYPE), own ? static_cast<u32>(PtSearchIndexFromType(own->type)) : 0);
    }
    // Sends no more than needed: a missing entry or another text posts everything, the same text
    // with another type sends just the type, and no difference sends nothing. targetId goes out
    // only with a full post.
    void PtSearchPostOwn(u32 targetId) const {
        char16_t description[CHARS];
        CtlEditGetText(Child(CHILD_TEXT), CHARS, description);
        const PartySearchEntry* const own = GetOwnEntry();
        if (!own || std::u16string_view(own->description) != description)
            PartyCliSearchPost(GetType(), description, targetId);
        else if (own->type != GetType())
            PartyCliSearchSetType(GetType());
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<DESCRIPTION_MSG_POST, &CPtSearchDescription::PtSearchPostOwn>(),
                                             UiOn<DESCRIPTION_MSG_REFRESH, &CPtSearchDescription::Refresh>()};
};

// ---- The window ----

enum EList : u32 { LIST_PARTIES, LIST_HEROES, LIST_HENCHMEN, LISTS };

// The values serve as child ids and, below BTNS, also as bit positions in Buttons and indexes into
// CAPTIONS. The check boxes begin at BTNS, so loops from 0 to BTNS touch only buttons.
enum EChild : i32 {
    BTN_ACCEPT,
    BTN_ADD_HERO,
    BTN_ADD_HENCHMAN,
    BTN_DECLINE,
    BTN_CLOSE,
    BTN_JOIN,
    BTN_REMOVE,
    BTN_WITHDRAW,
    BTN_WHISPER,
    BTN_REPORT,
    BTNS,
    CHECK_LANGUAGES = BTNS,
    CHECK_LISTED,
    CHILD_DESCRIPTION,
    CHILD_PAGES,
    CHILD_HEADER,
};
// Follows the order of EChild. A button inserted there needs its caption at the same place here,
// or those behind it get the wrong ones.
constexpr u32 CAPTIONS[BTNS] = {PT_TEXT_ACCEPT,   57768, 57765, PT_TEXT_DECLINE, 40, 1210, PT_TEXT_REMOVE,
                                PT_TEXT_WITHDRAW, 39926, 77606};

// Shown and enabled are kept apart so that a button can be visible but greyed out. BTN_JOIN is 5,
// so Offer(BTN_JOIN, false) sets 0x20 in shown alone. Offer never clears a bit, and BTN_CLOSE is
// set in both from the start.
struct Buttons {  // a bit for each child
    void Offer(EChild button, bool isEnabled = true) {
        shown |= 1u << button;
        enabled |= u32{isEnabled} << button;
    }
    u32 shown = 1u << BTN_CLOSE, enabled = 1u << BTN_CLOSE;
};

Buttons PtSearchPartyButtons(u32 searchId) {
    Buttons buttons;
    const PartySearchEntry* const party = PartyCliGetSearchEntry(searchId);
    if (!party) return buttons;
    const bool isOwn = searchId == PartyCliSearchGetOwnId();
    // The own entry names the own leader, so the button is greyed for that leader but still lets
    // the other members reach him.
    buttons.Offer(BTN_WHISPER, !isOwn || !PartyCliIsLeader());
    if (isOwn) return buttons;
    buttons.Offer(BTN_REPORT, party->district == MissionCliGetDistrict());
    const bool isSent = PartyCliSearchHasRequestTo(searchId), isReceived = PartyCliSearchHasRequestFrom(searchId);
    if (!PartyCliIsLeader() || (isSent && isReceived)) return buttons;
    // Henchmen of the own party are left out of the sum. With a maximum of 8 and an own size of 5,
    // an entry of 3 fits and an entry of 4 greys out joining or accepting. Withdrawing and
    // declining do not depend on it.
    const bool fits = PtGetPartySizeNoHenchmen(PT_OWN_PARTY) + party->size <= PtGetMapMaxPartySize();
    if (isSent)
        buttons.Offer(BTN_WITHDRAW);
    else
        buttons.Offer(isReceived ? BTN_ACCEPT : BTN_JOIN, fits);
    if (isReceived) buttons.Offer(BTN_DECLINE);
    return buttons;
}

Buttons GetButtons(u32 list, u32 id) {
    Buttons buttons;
    // Id 0 means that nothing is selected. That leaves only the close button, and so does the list
    // of henchmen for anyone but the leader.
    if (!id || (list == LIST_HENCHMEN && !PartyCliIsLeader())) return buttons;
    if (list == LIST_PARTIES) return PtSearchPartyButtons(id);
    const CharHeroData* const heroData = list == LIST_HEROES ? CharCliHeroFind(id) : nullptr;
    // Finding the hero is not enough, since it is in the party only with a nonzero agentId. Adding
    // and removing are both shown, and exactly one of them is enabled.
    const bool isMember = list == LIST_HEROES ? heroData && heroData->agentId : PartyCliFindHenchman(PT_OWN_PARTY, id);
    buttons.Offer(list == LIST_HEROES ? BTN_ADD_HERO : BTN_ADD_HENCHMAN, !isMember);
    buttons.Offer(BTN_REMOVE, isMember);
    return buttons;
}

// The order of the tests matters: heroes first, as their text does not depend on who leads, then
// the leader, then a member whose party is listed. What remains is a member looking at henchmen or
// at an unlisted party, who is given the leader's name.
const char16_t* GetHeaderText(u32 list) {
    constexpr u32 TEXT_HEROES = 57769, TEXT_HENCHMEN = 57766, TEXT_LEADER_HIRES = 57767, TEXT_PARTIES = 52135,
                  TEXT_LISTED_AS = 57317, TEXT_LISTED = 57764, TEXT_LEADER_LISTS = 57318;
    if (list == LIST_HEROES) return TextEncodeId(TEXT_HEROES);
    if (PartyCliIsLeader()) return TextEncodeId(list == LIST_HENCHMEN ? TEXT_HENCHMEN : TEXT_PARTIES);
    if (const PartySearchEntry* const own = GetOwnEntry(); own && list == LIST_PARTIES)
        return TextEncodeIdArgs(own->description[0] ? TEXT_LISTED_AS : TEXT_LISTED,
                                {{TEXT_STR1, own->leaderName}, {TEXT_STR2, own->description}});
    return TextEncodeIdArgs(list == LIST_HENCHMEN ? TEXT_LEADER_HIRES : TEXT_LEADER_LISTS,
                            {{TEXT_CODED1, PtGetLeaderName(PT_OWN_PARTY)}});
}

bool HasEntries(u32 list) {
    // Only a start for the enumerators, as one result is enough to know that a list is not empty.
    u32 index = 0;
    if (list == LIST_HEROES) return PtMapAllowsHeroes() && CharCliAvailableHeroEnum(&index);
    return list == LIST_HENCHMEN ? CharCliAvailableHenchmanEnum(&index) != 0 : MapHasBoard();
}

class CPtSearch : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_LANGUAGES = 57829, TEXT_LIST_PARTY = 53637;
        constexpr u32 TAB_PARTIES = 52140, TAB_HEROES = 52139, TAB_HENCHMEN = 52138;
        constexpr u32 CHECK = CTL_BTN_STYLE_TOGGLE | FRAME_STYLE_PARENT_LAYOUT;
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_HEADER, CtlTextProc);
        FrameCreate(m_frameId, CHECK, CHECK_LANGUAGES, UiCtlBtnProc, TextEncodeId(TEXT_LANGUAGES));
        FrameCreate(m_frameId, CHECK, CHECK_LISTED, UiCtlBtnProc, TextEncodeId(TEXT_LIST_PARTY));
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_DESCRIPTION, UiCtlProc<CPtSearchDescription>);
        for (i32 button = 0; button < BTNS; ++button)
            FrameSetClassFlags(AddButton(button, CAPTIONS[button]), UiCtlBtnProc, UI_BTN_SLIDES, 0);

        const FrameId pagesId = FrameCreate(m_frameId, 0, CHILD_PAGES, UiCtlPageProc);
        // Without a board a text page still takes this place, so that the page numbers go on
        // matching EList.
        CtlPageAddPage(
            pagesId,
            {TextEncodeId(TAB_PARTIES), 0, LIST_PARTIES, MapHasBoard() ? PtSearchPartyListProc : CtlTextProc, {}});
        CtlPageAddPage(pagesId, {TextEncodeId(TAB_HEROES), 0, LIST_HEROES, PtSearchHeroListProc, {}});
        CtlPageAddPage(pagesId, {TextEncodeId(TAB_HENCHMEN), 0, LIST_HENCHMEN, PtSearchHenchmanListProc, {}});
        // Until here m_activeList is LISTS, which makes OnPagesNotify ignore what comes while
        // pages are added. EnablePages starts from the remembered tab and updates header and
        // buttons, so those must exist by now.
        m_activeList = GmContextGet().partySearchTab;
        EnablePages();
        SetUpLanguages();
        FrameBroadcastMsg(UI_MSG_PARTY_SEARCH_OPENED);
    }
    void OnFrameDestroy() override { FrameBroadcastMsg(UI_MSG_PARTY_SEARCH_CLOSED); }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_PAGES) return OnPagesNotify(notify);
        if (notify.childCode == CHILD_DESCRIPTION) {
            if (notify.notifyId != DESCRIPTION_NOTIFY_ENTER) return;
            // Enter in the text does not toggle the check box, so it is set here to match the
            // entry being posted.
            CtlBtnSetChecked(Child(CHECK_LISTED), true);
            return PostOwn(0);
        }
        if (notify.childCode == CHILD_HEADER || notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        if (notify.childCode == CHECK_LANGUAGES)
            PrefSetFlag(PREF_FLAG_SEARCH_LANGUAGES, CtlBtnIsChecked(notify.frameId));
        else if (notify.childCode == CHECK_LISTED)
            CtlBtnIsChecked(notify.frameId) ? PostOwn(0) : PartyCliSearchRemove();
        else
            Press(notify.childCode);
    }
    void Arrange(CUiRoom& room) override {
        const f32 line = FrameGetTextHeight(m_frameId);
        room.Top(CHILD_HEADER);
        room.Gap(line);
        if (IsShown(CHECK_LISTED)) {
            const f32 height = FrameMeasure(Child(CHILD_DESCRIPTION), {}).height;
            room.TopLeft(CHECK_LISTED, {.height = height});
            room.Inset(line, FRAME_MARGIN_LEFT);
            room.Place(CHILD_DESCRIPTION, FRAME_MARGIN_FILL_H | FRAME_MARGIN_TOP);
            room.EndRow(FRAME_MARGIN_TOP);
        }
        room.TopNarrow(CHECK_LANGUAGES);
        room.Gap(line);
        for (const i32 button : {BTN_WHISPER, BTN_REPORT})
            room.BottomLeft(button, {.minWidth = 100});
        for (const i32 button :
             {BTN_CLOSE, BTN_REMOVE, BTN_ADD_HENCHMAN, BTN_ADD_HERO, BTN_JOIN, BTN_WITHDRAW, BTN_DECLINE, BTN_ACCEPT})
            room.BottomRight(button, {.minWidth = 100});
        room.EndRow(FRAME_MARGIN_BOTTOM);
        room.Rest(CHILD_PAGES);
    }

    // ---- What the game tells ----

    u32 IsOpen() const { return true; }
    void OnRefused(const UiMsgPartyRefused& refusal) const {
        const bool isAboutTheEntry = refusal.code == 63 || refusal.code == 73;
        if (!isAboutTheEntry) return;
        // A refused change is undone by showing again what the own entry says. UpdateHeader then
        // sets the check box by whether there is an own id, whatever the click had made of it.
        Send(CHILD_DESCRIPTION, DESCRIPTION_MSG_REFRESH, false);
        UpdateHeader();
    }
    void OnPref(const UiMsgPref& change) const {
        if (change.pref != PREF_FLAG_SEARCH_LANGUAGES) return;
        SetUpLanguages();
        RefreshParties();
    }
    void OnMembership(const u32& party) const {
        if (party != PT_OWN_PARTY) return;
        RefreshParties();
        UpdateButtons();
    }

    // ---- Pages ----

    FrameId GetPage(u32 list) const { return CtlPageGetPageFrame(Child(CHILD_PAGES), static_cast<i32>(list)); }

    void EnablePages() {
        const FrameId pagesId = Child(CHILD_PAGES);
        for (u32 list = 0; list < LISTS; ++list)
            (HasEntries(list) ? CtlPageEnablePage : CtlPageDisablePage)(pagesId, static_cast<i32>(list));
        u32 list = m_activeList;
        // Searches onward from the active list and round the end: from LIST_HENCHMEN, which is 2,
        // it tries 0 and then 1. The bound on tries ends the search if all are empty, after three
        // steps and back where it began.
        for (u32 tries = 0; tries < LISTS && !HasEntries(list); ++tries)
            list = (list + 1) % LISTS;
        CtlPageSelectPage(pagesId, static_cast<i32>(list));
        OnPageSelected(list);
    }
    void OnPageSelected(u32 list) {
        GmContextGet().partySearchTab = m_activeList = list;
        // Cleared first, because a list without entries is not asked, and an id left from the
        // former list would mean something else in this one.
        m_selection = 0;
        if (HasEntries(list)) FrameSendMsg(GetPage(list), SEARCH_LIST_MSG_GET_SELECTION, {}, &m_selection);
        UpdateButtons();
        UpdateHeader();
    }
    void OnPagesNotify(const FrameMsgNotify& notify) {
        if (m_activeList == LISTS) return;  // they are being made
        if (notify.notifyId == CTL_PAGE_NOTIFY_SELECT) return OnPageSelected(notify.param.Value());
        if (notify.notifyId != CTL_PAGE_NOTIFY_PAGE) return;
        const auto& page = *notify.param.As<const CtlPageNotification>();
        if (static_cast<u32>(page.code) != m_activeList) return;
        if (page.notifyId == SEARCH_LIST_NOTIFY_SELECT) {
            m_selection = page.param.Value();
            UpdateButtons();
        } else if (page.notifyId == SEARCH_LIST_NOTIFY_ACTIVATE) {
            // Activating an entry clicks the first enabled button in this order, so a hero outside
            // the party is added and one inside it is removed. Testing for enabled is enough,
            // since UpdateButtons disables the hidden buttons too.
            for (const i32 button : {BTN_JOIN, BTN_ACCEPT, BTN_ADD_HERO, BTN_ADD_HENCHMAN, BTN_REMOVE})
                if (FrameIsEnabled(Child(button))) return CtlBtnClick(Child(button));
        }
    }
    void RefreshParties() const {
        if (MapHasBoard()) FrameSendMsg(GetPage(LIST_PARTIES), SEARCH_LIST_MSG_REFRESH);
    }

    // ---- What stands around them ----

    void SetUpLanguages() const {
        Show(CHECK_LANGUAGES, PtIsTerritory2());
        CtlBtnSetChecked(Child(CHECK_LANGUAGES), PrefGetFlag(PREF_FLAG_SEARCH_LANGUAGES));
    }
    void UpdateHeader() const {
        const bool canList = MapHasBoard() && PartyCliIsLeader();
        CtlBtnSetChecked(Child(CHECK_LISTED), PartyCliSearchGetOwnId());
        // Has to come before Show, which changes what IsShown tells. The text is cleared only on
        // the step from hidden to shown, so later updates leave alone what the player is typing.
        if (canList && !IsShown(CHILD_DESCRIPTION)) Send(CHILD_DESCRIPTION, DESCRIPTION_MSG_REFRESH, true);
        Show(CHECK_LISTED, canList);
        Show(CHILD_DESCRIPTION, canList);
        CtlTextSetCodedText(Child(CHILD_HEADER), GetHeaderText(m_activeList));
    }
    void UpdateButtons() const {
        const Buttons buttons = GetButtons(m_activeList, m_selection);
        for (i32 button = 0; button < BTNS; ++button) {
            Show(button, buttons.shown >> button & 1);
            Enable(button, buttons.enabled >> button & 1);
        }
    }
    void Update() const {
        UpdateHeader();
        UpdateButtons();
    }
    void PostOwn(u32 targetId) const { Send(CHILD_DESCRIPTION, DESCRIPTION_MSG_POST, targetId); }

    // Acts on m_selection, whose meaning follows the active list: a search entry, a hero or an
    // agent. The switch returns for every button but BTN_WHISPER and BTN_REPORT, which share the
    // lookup below it.
    void Press(i32 button) const {
        switch (button) {
            case BTN_CLOSE:
                return FrameClose(m_frameId);
            case BTN_ADD_HERO:
                return CharCliHeroAdd(m_selection);
            case BTN_ADD_HENCHMAN:
                return PartyCliInviteAgent(m_selection);
            case BTN_REMOVE:
                return m_activeList == LIST_HEROES ? CharCliHeroRemove(m_selection) : PartyCliKickAgent(m_selection);
            case BTN_JOIN:
                // With no own entry yet, one is posted with the selection as its target instead of
                // sending a bare request.
                return PartyCliSearchGetOwnId() ? PartyCliSearchRequest(m_selection) : PostOwn(m_selection);
            case BTN_ACCEPT:
                return PartyCliSearchRequest(m_selection);
            case BTN_DECLINE:
            case BTN_WITHDRAW:
                // One call serves both directions: it turns down a request received and takes back
                // one sent.
                return PartyCliSearchDecline(m_selection);
        }
        // Looked up afresh, because the entry may have gone since the buttons were last updated.
        const PartySearchEntry* const party = PartyCliGetSearchEntry(m_selection);
        if (!party) return;
        if (button == BTN_WHISPER) return FrameBroadcastMsg(UI_MSG_CHAT_WHISPER, party->leaderName);
        const UiMsgVoteOpen vote{false, party->leaderName};
        FrameBroadcastMsg(UI_MSG_VOTE_OPEN, &vote);
    }

    u32 m_activeList = LISTS;
    u32 m_selection = 0;  // in that list

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_PARTY_SEARCH_QUERY, &CPtSearch::IsOpen>(),
                                             UiOn<UI_MSG_HENCHMAN_ADDED, &CPtSearch::EnablePages>(),
                                             UiOn<UI_MSG_HENCHMAN_REMOVED, &CPtSearch::EnablePages>(),
                                             UiOn<UI_MSG_HERO_AVAILABLE, &CPtSearch::EnablePages>(),
                                             UiOn<UI_MSG_PARTY_REFUSED, &CPtSearch::OnRefused>(),
                                             UiOn<UI_MSG_PREF_FLAG_CHANGED, &CPtSearch::OnPref>(),
                                             UiOn<UI_MSG_PARTY_CHANGED, &CPtSearch::Update>(),
                                             UiOn<UI_MSG_PARTY_LEADER_CHANGED, &CPtSearch::Update>(),
                                             UiOn<UI_MSG_SEARCH_OWN_SET, &CPtSearch::Update>(),
                                             UiOn<UI_MSG_SEARCH_ENTRY_CHANGED, &CPtSearch::Update>(),
                                             UiOn<UI_MSG_HERO_ADDED, &CPtSearch::UpdateButtons>(),
                                             UiOn<UI_MSG_HERO_REMOVED, &CPtSearch::UpdateButtons>(),
                                             UiOn<UI_MSG_SEARCH_REQUEST_IN, &CPtSearch::UpdateButtons>(),
                                             UiOn<UI_MSG_SEARCH_REQUEST_CLEARED, &CPtSearch::UpdateButtons>(),
                                             UiOn<UI_MSG_SEARCH_REQUEST_OUT, &CPtSearch::UpdateButtons>(),
                                             PtOnMembership<&CPtSearch::OnMembership>()};
};

}  // namespace

u32 PtSearchProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtSearch>(hdr, msg, out);
}

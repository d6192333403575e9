/*
 * Lists the observed games in collapsible categories, with a card for the selected game beneath. A
 * game given to the outer list goes to its category, made on demand, which adds an entry under the
 * game's key. Child codes are thus category numbers on the outer level and game keys on the inner
 * one. Selections travel the other way, from the entries through the category to the outer list,
 * which keeps the key, feeds the card and tells its parent. Removal asks each category in turn and
 * drops those left empty.
 */
#include <vector>

#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlView.h"
#include "Graphics/GrFont.h"
#include "Settings/Pref.h"
#include "Text/ConstFont.h"
#include "Text/ConstHudFile.h"
#include "Text/ConstMission.h"
#include "Text/ConstObserve.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlGroupHeader.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Controls/UiCtlRow.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Windows/Observe/ObInternal.h"

namespace {

constexpr u32 NAMED_EVENTS = 24;  // 1 to 24

// One unsigned comparison covers both ends: event 0 wraps around to a huge number and fails, 24
// gives 23 and passes, 25 gives 24 and fails.
bool HasEvent(const MissionObserve& game) {
    return game.event - 1 < NAMED_EVENTS;
}

// An event without a text of its own is shown by its number.
const char16_t* ObGameEventText(const MissionObserve& game) {
    constexpr u32 TEXT_EVENT = 2670;
    const u32 name = ConstObserveEventText(game.event);
    return name == TEXT_NONE ? TextEncodeIdArgs(TEXT_EVENT, {{TEXT_NUM1, game.event}}) : TextEncodeId(name);
}

// The names of the teams are coded text already and go in as they are. With any other count than
// two teams, the wild is the opponent.
const char16_t* ObGameTitleText(const MissionObserve& game) {
    constexpr u32 TEXT_VERSUS = 835;
    const char16_t* const second = game.teamCount == 2 ? game.teams[1].name : TextEncodeId(OB_TEXT_THE_WILD);
    return TextEncodeIdArgs(TEXT_VERSUS, {{TEXT_CODED1, game.teams[0].name}, {TEXT_CODED2, second}});
}

// ---- Categories, in the order of the list ----

constexpr u32 CATEGORY_EVENTS = 0;
constexpr u32 CATEGORIES_KEPT = 9;  // those before it stay collapsed from window to window
constexpr u32 CATEGORY_NO_EVENT = 10, CATEGORY_OTHER_EVENTS = 12;

// The kind decides, except for kind 0, which is split by event. Kind 2 gives category 3; kind 0
// gives 0 with event 5, 10 with event 0 and 12 with event 30. The kind is used as an index and
// must be below OBSERVE_KINDS.
u32 ObGameCategoryOf(const MissionObserve& game) {
    constexpr u32 OF_KIND[OBSERVE_KINDS] = {CATEGORY_EVENTS, 7, 3, 4, 5, 8, 9, 6, 2, 1};
    if (game.kind || HasEvent(game)) return OF_KIND[game.kind];
    return game.event ? CATEGORY_OTHER_EVENTS : CATEGORY_NO_EVENT;
}

// From CATEGORY_NO_EVENT on, the header has the event text of the game it was made from, because
// kind 0 alone doesn't tell these categories apart.
const char16_t* ObGameCategoryText(const MissionObserve& game) {
    constexpr u32 TEXT_EVENTS = 2663;
    const u32 category = ObGameCategoryOf(game);
    if (category == CATEGORY_EVENTS) return TextEncodeId(TEXT_EVENTS);
    return category < CATEGORY_NO_EVENT ? TextEncodeId(ConstObserveCategoryName(game.kind)) : ObGameEventText(game);
}

// ---- One game; const MissionObserve* ----

constexpr u32 ICONS = 31;

// The event goes before the map: events 1 to 14 have icons of their own, later ones fall through
// to the map. There the category is tested before the single map, and the icon group comes last.
u32 GetIcon(const MissionObserve& game) {  // ICONS: none
    constexpr u32 OF_EVENT[] = {ICONS, 22, 23, 24, 4, 5, 6, 7, 8, 9, 10, 11, 12, 29, 28};
    constexpr u32 CATEGORY_ARENA = 3, ICON_ARENA = 0, ICON_PVP = 30, MAP_OF_HEROES = 75, ICON_HEROES = 3;
    if (game.event && game.event < arrsize(OF_EVENT)) return OF_EVENT[game.event];
    const MissionRow& map = ConstMissionGetData(game.mapId);
    if (map.category == CATEGORY_ARENA) return ICON_ARENA;
    if (map.category == MISSION_CATEGORY_PVP) return ICON_PVP;
    if (game.mapId == MAP_OF_HEROES) return ICON_HEROES;
    // Groups from 7 on give icon 2, groups 1 to 6 give icon 1, and group 0 has none.
    return map.iconGroup >= 7 ? 2 : map.iconGroup ? 1 : ICONS;
}

class CObGameEntry : public CUiRow {
    enum EChild : i32 { CHILD_ICON, CHILD_EVENT, CHILD_TITLE };

public:
    static void Register() {
        ASSERT(!s_imageList);
        s_imageList = UiCutImages(FILE_OBSERVE_ICONS, {256, 128}, {24, 24}, ICONS);
    }
    static void Unregister() { HandleClose(std::exchange(s_imageList, {})); }

private:
    // The game is read here and not kept; what needs it later looks it up by the child code, which
    // is its key. A game with a named event gets a line for it above a title held to a single
    // line, and a form of its own to match.
    void OnFrameCreate(FrameParam createParam) override {
        const auto& game = *createParam.As<const MissionObserve>();
        if (const CtlImageListImage icon{s_imageList, GetIcon(game)}; icon.imageIndex != ICONS)
            FrameCreate(m_frameId, 0, CHILD_ICON, CtlImageListProc, &icon, u"Icon");
        u32 titleStyles = CTLTEXT_STYLE_VCENTER;
        if (HasEvent(game)) {
            titleStyles |= CTLTEXT_STYLE_SINGLE_LINE;
            const FrameId eventId =
                FrameCreate(m_frameId, titleStyles, CHILD_EVENT, CtlTextProc, ObGameEventText(game), u"TxtEvent");
            FrameSetTextStyle(eventId, TEXT_STYLE_HEADER_1);
        }
        const FrameId titleId =
            FrameCreate(m_frameId, titleStyles, CHILD_TITLE, CtlTextProc, ObGameTitleText(game), u"TxtTitle");
        CtlTextSetFlags(titleId, GR_TEXT_HALO);
        CtlTextSetColor(titleId, &UI_COLOR_TEXT);
        FrameSetForm(m_frameId, HasEvent(game) ? u"ObGameEntry-SpecialEvent" : u"ObGameEntry");
    }
    void OnSelect() override {
        CtlTextSetColor(Child(CHILD_TITLE), IsSelected() ? &UI_COLOR_SELECTED : &UI_COLOR_TEXT);
    }

    static inline HFrameImageList s_imageList;
};

// True if A has run for more minutes, such as 40 against 12. The games are looked up by key, and
// one that is no longer found counts as 0 minutes.
bool HasBegunEarlier(FrameId entryA, FrameId entryB) {
    const auto getMinutes = [](FrameId entryId) {
        const MissionObserve* const game = MissionCliObserveFind(static_cast<u32>(FrameGetChildCode(entryId)));
        return game ? game->minutes : 0;
    };
    return getMinutes(entryA) > getMinutes(entryB);
}

// ---- The games of one category; const MissionObserve*: the first of them ----

enum ECategoryMsg : u32 {                                     // beside those of an item
    CATEGORY_MSG_ADD = CTL_FRAME_LIST_ITEM_MSG_SELECTED + 1,  // MissionObserve
    CATEGORY_MSG_COLLECT,                                     // as the list
    CATEGORY_MSG_REMOVE,                                      // value: key; out u32: it has no games left
    CATEGORY_MSG_SELECT_FIRST,
};
enum ECategoryNotify : u32 {  // beside those of an item
    CATEGORY_NOTIFY_ACTIVATE = CTL_FRAME_LIST_ITEM_NOTIFY_SELECT + 1,
    CATEGORY_NOTIFY_COLLAPSE,
    CATEGORY_NOTIFY_SELECT,  // param: key
};

// Is an item of the outer list and holds a list itself, so it handles the messages an item gets
// and tells its parent what happens inside. Its category is fixed by the game it is created with.
class CObGameCategory : public CUiCtl {
    enum EChild : i32 { CHILD_HEADER, CHILD_LIST };

public:
    // Handled here and not in HANDLERS because `out` is one vector that several categories add to.
    // The value is a mask: a category joins in if the bit for its present state, expanded or
    // collapsed, is set.
    bool OnMessage(u32 msgId, FrameParam msg, void* out) override {
        if (msgId != CATEGORY_MSG_COLLECT) return false;  // all add to one answer
        if (msg.Value() & (IsShown(CHILD_LIST) ? OB_GAMES_EXPANDED : OB_GAMES_COLLAPSED))
            Collect(static_cast<std::vector<u32>*>(out));
        return true;
    }

private:
    // This also bounds the preference flags, which are counted from PREF_FLAG_OBSERVER_COLLAPSE1
    // by category: 0 to 8 have one, later categories start open.
    bool IsKept() const { return m_category < CATEGORIES_KEPT; }

    // The game only gives category and header here. It isn't entered in the list until
    // CATEGORY_MSG_ADD follows, which CObGameList::Add sends right after.
    void OnFrameCreate(FrameParam createParam) override {
        const auto& game = *createParam.As<const MissionObserve>();
        m_category = ObGameCategoryOf(game);
        const UiCtlGroupHeaderCreate header{ObGameCategoryText(game)};
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_HEADER, UiCtlGroupHeaderProc, &header);
        UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_LIST, CtlFrameListSelectProc);
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        CtlFrameListSetSortFunc(Child(CHILD_LIST), HasBegunEarlier);
        // The flag means collapsed, hence the negation. Header and list are set to the same state,
        // as the header's notification does later.
        const bool isOpen = !IsKept() || !PrefGetFlag(PREF_FLAG_OBSERVER_COLLAPSE1 + m_category);
        Send(CHILD_HEADER, UI_GROUP_HEADER_MSG_OPEN, isOpen);
        FrameShow(Child(CHILD_LIST), isOpen);
    }
    // When the header is toggled, the new state is stored for kept categories and the list shown
    // or hidden before the layout is redone, since the height depends on it. The parent is told
    // last and so finds the new state when it collects.
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_HEADER && notify.notifyId == UI_GROUP_HEADER_NOTIFY_OPEN) {
            if (IsKept()) PrefSetFlag(PREF_FLAG_OBSERVER_COLLAPSE1 + m_category, !notify.param);
            FrameShow(Child(CHILD_LIST), notify.param.Value());
            Rearrange();
            FrameNotify(m_frameId, CATEGORY_NOTIFY_COLLAPSE);
        } else if (notify.childCode == CHILD_LIST && notify.notifyId == CTL_FRAME_LIST_NOTIFY_SELECT) {
            FrameNotify(m_frameId, CATEGORY_NOTIFY_SELECT, notify.param);
        } else if (notify.childCode == CHILD_LIST && UiRowIsActivated(notify)) {
            FrameNotify(m_frameId, CATEGORY_NOTIFY_ACTIVATE);
        }
    }
    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_HEADER);
        room.Top(CHILD_LIST);
    }

    // Key 0 is refused because it stands for no game in the selection. A key that is already
    // listed is left alone, so adding a game twice makes one entry.
    void Add(const MissionObserve& game) const {
        if (!game.gameKey || CtlFrameListGetItemFrameId(Child(CHILD_LIST), game.gameKey)) return;
        CtlFrameListAddItem(Child(CHILD_LIST), UI_STYLE_IN_LAYOUT, game.gameKey, UiCtlProc<CObGameEntry>, &game);
    }
    // The answer is whether the list is empty now, not whether the key was found, so a category
    // can be asked about games it never had.
    u32 Remove(u32 gameKey) const {
        const FrameId listId = Child(CHILD_LIST);
        if (CtlFrameListGetItemFrameId(listId, gameKey)) CtlFrameListDeleteItem(listId, gameKey);
        return CtlFrameListIsEmpty(listId);
    }
    void SelectFirst() const {
        // Stays 0 if the list is empty, and then nothing is selected.
        u32 first = 0;
        CtlFrameListGetRelatedItem(Child(CHILD_LIST), CTL_FRAME_LIST_FIRST, 0, nullptr, &first);
        if (first) CtlFrameListSelect(Child(CHILD_LIST), first);
    }
    // Runs when the outer list takes the selection from this category, so that no entry here stays
    // marked beside one in another category.
    void Deselect() const { CtlFrameListClearSelection(Child(CHILD_LIST)); }
    // Appends to what earlier categories have put in and doesn't clear the vector.
    void Collect(std::vector<u32>* keys) const {
        UiForEachChild(Child(CHILD_LIST),
                       [=](FrameId entryId) { keys->push_back(static_cast<u32>(FrameGetChildCode(entryId))); });
    }

    u32 m_category = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<CTL_FRAME_LIST_ITEM_MSG_DESELECTED, &CObGameCategory::Deselect>(),
                                             UiOn<CATEGORY_MSG_ADD, &CObGameCategory::Add>(),
                                             UiOn<CATEGORY_MSG_REMOVE, &CObGameCategory::Remove>(),
                                             UiOn<CATEGORY_MSG_SELECT_FIRST, &CObGameCategory::SelectFirst>()};
};

// ---- All of them, and the card ----

bool ComesBehind(FrameId itemA, FrameId itemB) {
    return FrameGetChildCode(itemA) > FrameGetChildCode(itemB);
}

class CObGameList : public CUiCtl {
    enum EChild : i32 { CHILD_CATEGORIES, CHILD_CARD };

public:
    // Hands the same mask and the same vector to each category, which add their keys one after the
    // other. The vector belongs to the caller.
    bool OnMessage(u32 msgId, FrameParam msg, void* out) override {
        if (msgId != OB_LIST_MSG_COLLECT) return false;
        UiForEachChild(CtlViewGetPage(Child(CHILD_CATEGORIES)),
                       [=](FrameId id) { FrameSendMsg(id, CATEGORY_MSG_COLLECT, msg, out); });
        return true;
    }

private:
    void OnFrameCreate(FrameParam) override {
        // The list is page 0 of a scrolling view. The list functions in this class take the id of
        // the view, whereas walking through the categories needs the page itself.
        const CtlViewChildCreate page{0, CtlFrameListSelectProc, {}};
        const FrameId viewId =
            FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_CATEGORIES, UiCtlViewProc, &page);
        FrameSubclass(viewId, UiCtlPanelProc);
        CtlFrameListSetSortFunc(viewId, ComesBehind);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_CARD, ObGameCardProc);
    }
    // The list wraps the category's notification in its own, so the param is a second
    // FrameMsgNotify, whose child code is the category and whose param is the game key. Activating
    // and collapsing are passed on without a key.
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_CATEGORIES || notify.notifyId != CTL_FRAME_LIST_NOTIFY_ITEM) return;
        const auto& category = *notify.param.As<const FrameMsgNotify>();
        if (category.notifyId == CATEGORY_NOTIFY_ACTIVATE) FrameNotify(m_frameId, OB_LIST_NOTIFY_ACTIVATE);
        if (category.notifyId == CATEGORY_NOTIFY_COLLAPSE) FrameNotify(m_frameId, OB_LIST_NOTIFY_COLLAPSE);
        if (category.notifyId != CATEGORY_NOTIFY_SELECT) return;
        // The key is stored before the category is selected, which makes the one selected before
        // drop its mark. Card and parent are told at the end, when both levels agree.
        m_gameKey = category.param.Value();
        CtlFrameListSelect(Child(CHILD_CATEGORIES), static_cast<u32>(category.childCode));
        OnSelected();
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = measure.maxSize; }
    void Arrange(CUiRoom& room) override {
        constexpr f32 GAP = 8;
        const Rect4f& all = room.GetRect();
        // The card is measured first and shown only if it takes at most half the height. At a
        // height of 600 a card of 200 fits and leaves 392 for the list after the gap; at 300 it is
        // hidden and the list gets everything. IsShown then goes by what was just set.
        const f32 cardHeight = FrameMeasure(Child(CHILD_CARD), {all.Width(), all.Height()}).height;
        FrameShow(Child(CHILD_CARD), cardHeight <= all.Height() / 2);
        if (IsShown(CHILD_CARD)) {
            room.Bottom(CHILD_CARD, {.height = cardHeight});
            room.Inset(GAP, FRAME_MARGIN_BOTTOM);
        }
        room.Rest(CHILD_CATEGORIES);
    }

    FrameId GetCategory(const MissionObserve& game) const {  // which is made if need be
        const u32 category = ObGameCategoryOf(game);
        // The category number serves as the item's code, so there is at most one category of each
        // number.
        const FrameId id = CtlFrameListGetItemFrameId(Child(CHILD_CATEGORIES), category);
        return id ? id
                  : CtlFrameListAddItem(Child(CHILD_CATEGORIES), UI_STYLE_IN_LAYOUT, category,
                                        UiCtlProc<CObGameCategory>, &game);
    }
    void Add(const MissionObserve& game) const { FrameSendMsg(GetCategory(game), CATEGORY_MSG_ADD, &game); }
    // Goes by the first category that is shown, and does nothing if there is none.
    void SelectFirst() const {
        FrameId firstId = 0;
        CtlFrameListGetRelatedShownItem(Child(CHILD_CATEGORIES), CTL_FRAME_LIST_FIRST, 0, &firstId, nullptr);
        if (firstId) FrameSendMsg(firstId, CATEGORY_MSG_SELECT_FIRST);
    }
    // A key doesn't tell its category, and the game itself may be gone by now, so each category is
    // asked.
    void Remove(u32 gameKey) {
        std::vector<FrameId> categories;
        // The ids are gathered first, because deleting a category while walking through the
        // children would change what is being walked through.
        UiForEachChild(CtlViewGetPage(Child(CHILD_CATEGORIES)), [&](FrameId id) { categories.push_back(id); });
        for (const FrameId id : categories) {
            u32 isEmpty = false;
            FrameSendMsg(id, CATEGORY_MSG_REMOVE, gameKey, &isEmpty);
            if (isEmpty) CtlFrameListDeleteItem(Child(CHILD_CATEGORIES), static_cast<u32>(FrameGetChildCode(id)));
        }
        // The rest is for the selected game alone. The key is set to 0 before OnSelected, which
        // passes it on to the card and the parent.
        if (gameKey != m_gameKey) return;
        m_gameKey = 0;
        CtlFrameListClearSelection(Child(CHILD_CATEGORIES));
        OnSelected();
    }
    // Sends the key to the card first and then to the parent. Key 0 tells both that nothing is
    // selected.
    void OnSelected() const {
        Send(CHILD_CARD, OB_CARD_MSG_SHOW, m_gameKey);
        FrameNotify(m_frameId, OB_LIST_NOTIFY_SELECT, m_gameKey);
    }

    u32 m_gameKey = 0;  // that is selected, 0 none

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<OB_LIST_MSG_ADD, &CObGameList::Add>(),
                                             UiOn<OB_LIST_MSG_REMOVE, &CObGameList::Remove>(),
                                             UiOn<OB_LIST_MSG_SELECT_FIRST, &CObGameList::SelectFirst>()};
};

}  // namespace

u32 ObGameListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CObGameList>(hdr, msg, out);
}

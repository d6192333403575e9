/*
 * Runs the character selection screen: it lists the account's slots, keeps track of the chosen
 * character, and starts playing, creating, deleting and renaming. Rebuild fills the list, and
 * Select is the way a choice reaches the info lines, the buttons, the parent and the selector. The
 * parent and the selector are told of the same slots and models, so additions, removals and
 * renames go to both. Playing and deleting disable the screen behind a wait child until a network
 * event ends the wait. While the screen is hidden a rebuild is put off until it is shown again.
 */
#include "Pregame/Character/UiChSelect.h"

#include <algorithm>
#include <array>
#include <utility>

#include "Base/Str.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Friend/Friend.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Net/NetEvent.h"
#include "Net/NetLogin.h"
#include "Net/NetShop.h"
#include "Pregame/Character/ChSlots.h"
#include "Pregame/Character/UiChDelete.h"
#include "Pregame/Character/UiChInfo.h"
#include "Pregame/Character/UiChModel.h"
#include "Pregame/Character/UiChRename.h"
#include "Pregame/Character/UiChSelector.h"
#include "Settings/Pref.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlDropList.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiArt.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiError.h"
#include "Ui/Dialog/DlgNetCancel.h"

namespace {

constexpr f32 FADE_SECONDS = 0.25f;

// ---- The list that tells how the slots are sorted, behind its label ----

class ChSort : public CUiCtl {
    enum EChild : i32 { CHILD_LIST = 0, CHILD_LABEL = 1 };

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_LABEL = 36213, TEXT_SORTS[CH_SORTS] = {33901, 33903, 34767};
        const FrameId listId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_LIST, UiCtlDropListProc);
        // The sort value goes along as the item's data, and comes back to the screen when an item
        // is selected.
        for (u32 sort = 0; sort < CH_SORTS; ++sort)
            CtlDropListAddItem(listId, TextEncodeId(TEXT_SORTS[sort]), sort);
        CtlDropListSelect(listId, PrefGetEnum(PREF_ENUM_CHAR_SORT_ORDER));
        AddText(CHILD_LABEL, TEXT_LABEL,
                {.textStyle = TEXT_STYLE_HEADER_2, .styles = CTLTEXT_STYLE_RIGHT | CTLTEXT_STYLE_VCENTER});
    }

    void Arrange(CUiRoom& room) override {
        room.FitWidth();
        room.Left(CHILD_LABEL);
        room.Inset(FrameGetTextHeight(m_frameId) / 2, FRAME_MARGIN_LEFT);
        room.RestOfRow(CHILD_LIST);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // Passed on under this control's own child code, so the screen needs to know nothing of
        // the list inside. Ids below FRAME_NOTIFY_EX are the frame's own and stay here.
        if (notify.childCode == CHILD_LIST && notify.notifyId >= FRAME_NOTIFY_EX)
            FrameNotify(m_frameId, notify.notifyId, notify.param);
    }
};

// What lies behind the lines about the character; the buttons below them stand on it, too.
u32 InfoBackdropProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_DRAW) {
        constexpr u32 FILE_BACKDROP = 164437;
        constexpr f32 BELOW = 36;
        const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
        Rect4f rect = draw.frameRect;
        // Lowers the bottom edge, since y grows upwards here: a bottom of 0 becomes -36. This is
        // the strip that the buttons stand on.
        rect.bottom -= BELOW;
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            UiAddBorder(hdr->frameId, rect, FILE_BACKDROP, {128, 128}, FRAME_BACKGROUND_LAYER);
    }
    // Drawing goes on to the default as well, so the info control still draws its lines.
    return FrameDefProc(hdr, msg, out);
}

// ---- The screen ----

class CUiChSelect : public CUiCtl {
    enum EChild : i32 {
        CHILD_LOGOUT = 6,
        CHILD_PLAY = 7,
        CHILD_PLAY_NO_CHAR = 8,
        CHILD_CREATE = 10,
        CHILD_CREATE_NO_CHAR = 11,
        CHILD_DELETE = 12,
        CHILD_EDIT_ACCOUNT = 13,
        CHILD_INFO = 14,
        CHILD_DELETE_DIALOG = 15,
        CHILD_RENAME = 16,
        CHILD_STATUS = 17,
        CHILD_PAID_RENAME_DIALOG = 19,
        CHILD_RENAME_DIALOG = 20,
        CHILD_SELECTOR = 21,
        CHILD_SLOT_COUNT = 22,
        CHILD_SORT = 23,
        CHILD_DELETE_WAIT = 24,
        CHILD_PLAY_WAIT = 25,
        CHILD_ERROR = 26,
        CHILD_STORE = 27,
    };

    void OnFrameCreate(FrameParam) override;
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER)) UiArtAddBanner(m_frameId, draw.size, FRAME_BACKGROUND_LAYER);
    }
    void OnFrameEnable(bool) override { UpdateButtons(); }
    void OnFrameGamepadTarget(Coord2f, FrameGamepadTarget& target) override {
        // A gamepad lands on Play when a character is chosen, and otherwise on the selector to
        // choose one.
        target.redirectId = Child(GetSelected() ? CHILD_PLAY : CHILD_SELECTOR);
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override { PlaceButtons(layout.size.width); }
    void OnFrameShow(bool isShown) override {
        FrameShow(Child(CHILD_SELECTOR), isShown);
        // The rebuild comes first, as it may choose a character itself. The exchange clears the
        // mark, and Rebuild sets it again if it still can't run.
        if (isShown && std::exchange(m_isOutdated, false)) Rebuild(m_sort);
        // Create has emptied the choice. If it is still empty after the rebuild, the character
        // that was chosen before comes back.
        if (isShown && !GetSelected() && m_leftChar[0]) SelectListed(m_leftChar);  // no new one was made
        if (isShown) FrameFade(m_frameId, 0, 1, FADE_SECONDS, FRAME_FADE_FROM_SOURCE);
    }
    void OnFrameNet(const FrameMsgNet& net) override;
    void OnFrameNotify(const FrameMsgNotify& notify) override;
    void OnClick(i32 childCode);

    void DestroyChild(i32 child) const {
        if (const FrameId id = Child(child)) FrameDestroy(id);
    }

    // The middle value is 0 until the shop's answer has arrived in OnFrameNet.
    std::array<u32, 3> GetPromotions() const { return {0, m_promotionBits, 0}; }
    void ShowCounts();
    void ShowRenameButton();
    void PlaceButtons(f32 width) const;
    void AddSlot(const CharacterInfo* character);
    void Rebuild(u32 sort);
    void RefreshAccount();
    void UpdateButtons();

    // ---- The choice ----
    const char16_t* GetSelected() const { return m_selectedChar[0] ? m_selectedChar : nullptr; }
    void Select(const char16_t* name, bool tellSelector = true);  // or null
    // Refuses a name that is unknown or not in the listed state, and leaves the choice as it was.
    // Null is accepted and clears the choice.
    bool SelectListed(const char16_t* name);
    void SelectByName(const char16_t* name) { SelectListed(name); }
    void PlayByName(const char16_t* name) {
        // The name is tested too, because SelectListed succeeds with null and Play asserts that
        // there is a choice.
        if (SelectListed(name) && name) Play();
    }
    i32 GetSlot() const { return m_selectedSlot; }
    void ShowInfo(const char16_t* name);  // or null
    i32 GetSelectedSlot() const {
        // Stays -1 unless the selector fills in a slot. Callers turn a negative slot into a usable
        // one.
        i32 slot = -1;
        Send(CHILD_SELECTOR, CH_SELECTOR_MSG_GET_SELECTED, {}, &slot);
        return slot;
    }

    // ---- What the player does with it ----
    void OpenDialog(i32 childCode, FrameMsgProc proc);
    // Used before a request is sent, so that the wait child exists when the answer comes.
    // OnFrameNet takes its absence as a sign that a play event isn't for this screen.
    void Wait(i32 childCode) {
        FrameEnable(m_frameId, false);
        FrameCreate(m_frameId, 0, childCode, DlgNetCancelProc);
    }
    void EndWait(i32 childCode) {
        DestroyChild(childCode);
        // Follows the removal of the wait child, so the buttons are updated with no request
        // pending.
        FrameEnable(m_frameId, true);
    }
    void Create();
    void Play();
    void EnterGame();
    void OnDeleted(const char16_t* name);
    void OnRenamed(const CharacterNames& names);

    u32 m_charCount = 0;
    u32 m_slotCount = 0;
    u32 m_sort = CH_SORT_SLOT;
    // The slot chosen last, never negative. Create falls back on it when the selector has none
    // chosen.
    i32 m_selectedSlot = 0;
    u32 m_promotionBits = 0;
    bool m_isOutdated = false;  // the list: it is made anew when it is shown
    char16_t m_selectedChar[NET_NAME_CHARS] = {};
    char16_t m_leftChar[NET_NAME_CHARS] = {};  // chosen before a new one is made

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<CHAR_SELECT_MSG_GET_SLOT, &CUiChSelect::GetSlot>(),
                                             UiOn<CHAR_SELECT_MSG_PLAY, &CUiChSelect::PlayByName>(),
                                             UiOn<CHAR_SELECT_MSG_SELECT, &CUiChSelect::SelectByName>(),
                                             UiOn<UI_MSG_CHAPTER_MASKS_CHANGED, &CUiChSelect::RefreshAccount>(),
                                             UiOn<UI_MSG_GET_PROMOTIONS, &CUiChSelect::GetPromotions>(),
                                             UiOn<FRAME_MSG_NET, &CUiChSelect::OnFrameNet>()};
};

void CUiChSelect::OnFrameCreate(FrameParam) {
    FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
    constexpr u32 BUTTON = CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_ASPECT_4_5;
    // Play and Create exist twice because the CTL_BTN_STYLE_KEYS style moves: it is on Play while
    // a character is chosen and on Create while none is. UpdateButtons shows one of each pair.
    constexpr struct {
        i32 child;
        const char16_t* name;
        u32 styles;
        u32 textId;
    } BUTTONS[] = {
        {CHILD_PLAY, u"Play", BUTTON | CTL_BTN_STYLE_KEYS, 451},
        {CHILD_CREATE, u"CharCreate", BUTTON, TEXT_CREATE_CHARACTER},
        {CHILD_PLAY_NO_CHAR, u"PlayNoChar", BUTTON, 451},
        {CHILD_CREATE_NO_CHAR, u"CharCreateNoChar", BUTTON | CTL_BTN_STYLE_KEYS, TEXT_CREATE_CHARACTER},
        {CHILD_DELETE, u"CharDelete", BUTTON | FRAME_STYLE_DISABLED, 448},
        {CHILD_LOGOUT, u"Logout", BUTTON | CTL_BTN_STYLE_KEY_9, 450},
        {CHILD_EDIT_ACCOUNT, u"EditAcct", BUTTON, 449},
        {CHILD_RENAME, u"CharRename", BUTTON | FRAME_STYLE_DISABLED, 87533},
        {CHILD_STORE, u"Store", BUTTON, 33141},
    };
    for (const auto& button : BUTTONS)
        FrameCreate(m_frameId, button.styles, button.child, UiCtlBtnProc, TextEncodeId(button.textId), button.name);
    for (const i32 child : {CHILD_DELETE, CHILD_RENAME})
        FrameSetLayer(Child(child), 2);  // above the backdrop of the lines about the character
    ShowRenameButton();

    const FrameId statusId = FrameCreate(m_frameId, 0, CHILD_STATUS, UiCtlDropListProc, {}, u"StatusOverride");
    // Pairs of text and status. The status is not the row number: the first row carries 1 and the
    // last one 0, so EnterGame has to read the item's data.
    constexpr u32 STATUSES[FRIEND_STATUSES][2] = {{71971, 1}, {71968, 3}, {71969, 2}, {71970, 0}};
    for (const auto& [textId, status] : STATUSES)
        CtlDropListAddItem(statusId, TextEncodeId(textId), status);
    CtlDropListSelect(statusId, 0);
    if (const i32 territory = NetGameClientGetHomeTerritory();
        territory >= TERRITORY_AMERICA && territory <= TERRITORY_CHT)
        NetGameClientShopPromotionBits();

    // Layers set what covers what: the selector at -1 lies behind the rest, the info lines are at
    // 1, and the sort list and the buttons on the backdrop at 2.
    FrameSetLayer(FrameCreate(m_frameId, 0, CHILD_SELECTOR, UiChSelectorProc, {}, u"Selector"), -1);
    FrameSetLayer(FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_SORT, UiCtlProc<ChSort>, {}, u"Sort"), 2);
    CtlTextSetFlags(FrameCreate(m_frameId, CTLTEXT_STYLE_CENTER, CHILD_SLOT_COUNT, CtlTextProc, {}, u"SlotCount"),
                    GR_TEXT_OUTLINE);
    FrameSetForm(m_frameId, u"UiCharSelect");
    // Needs the children above, since it sets the counts, fills the selector and updates the
    // buttons.
    Rebuild(PrefGetEnum(PREF_ENUM_CHAR_SORT_ORDER));
    FrameFade(m_frameId, 0, 1, FADE_SECONDS, FRAME_FADE_FROM_SOURCE);

    FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_NAVIGABLE, 0);
    FrameGamepadEnable(m_frameId);
    // An account without characters goes straight to creation. Clicking the button takes the same
    // path as the player would, through OnClick and Create.
    if (!m_charCount) CtlBtnClick(Child(CHILD_CREATE_NO_CHAR));
}

// ---- What is shown ----

void CUiChSelect::ShowCounts() {
    constexpr u32 TEXT_SLOTS = 41843;
    CtlTextSetCodedText(Child(CHILD_SLOT_COUNT),
                        TextEncodeIdArgs(TEXT_SLOTS, {{TEXT_NUM1, m_slotCount}, {TEXT_NUM2, m_charCount}}));
}

void CUiChSelect::ShowRenameButton() {
    // Opacity alone wouldn't stop a click; UpdateButtons disables the button by the same count.
    FrameSetOpacity(Child(CHILD_RENAME), ChGetRenamesLeft() ? 1 : 0);
}

// The bottom line of a narrow screen has no room for the buttons that change the character.
void CUiChSelect::PlaceButtons(f32 width) const {
    constexpr f32 ALL_BUTTONS = 976;
    // The full form is applied each time, with the narrow one on top of it below 976, so that a
    // screen made wide again loses the narrow placement. A width of exactly 976 keeps the full
    // form.
    FrameSetForm(m_frameId, u"UiCharSelect");
    if (width < ALL_BUTTONS) FrameSetForm(m_frameId, u"UiCharSelect-Narrow");
}

void CUiChSelect::AddSlot(const CharacterInfo* character) {
    // A free slot has neither character nor model, and both receivers get null for it.
    CUiChModel* const model = character ? new CUiChModel : nullptr;
    // Holds the model during the two calls. Whoever wants to keep it takes a reference of its own,
    // and the one held here is dropped at the end.
    if (model) model->AddRef();
    const CharSelectSlot slot{character, model};
    FrameNotify(m_frameId, CHAR_SELECT_NOTIFY_ADD, &slot);
    Send(CHILD_SELECTOR, CH_SELECTOR_MSG_ADD, &slot);
    if (model) model->Release();
}

void CUiChSelect::Rebuild(u32 sort) {
    // Stored even if the rebuild is put off, as OnFrameShow passes it in again.
    m_sort = sort;
    m_isOutdated = !FrameIsShown(m_frameId);  // a new character may be in the making among its slots
    if (m_isOutdated) return;
    ChSlots slots = ChSlotsGet();
    // Free slots are counted out: 8 slots with 3 of them free give 5 characters. UpdateButtons
    // compares this with the slot count to allow creation.
    m_charCount = static_cast<u32>(std::ranges::count_if(slots, [](const ChSlot& slot) { return !slot.IsFree(); }));
    m_slotCount = ChSlotsCount();
    ShowCounts();
    ChSlotsSort(&slots, sort);

    // Both must be emptied before the first AddSlot, or the old cards and models would stay beside
    // the new ones.
    FrameNotify(m_frameId, CHAR_SELECT_NOTIFY_CLEAR);
    Send(CHILD_SELECTOR, CH_SELECTOR_MSG_CLEAR);
    for (const ChSlot& slot : slots)
        AddSlot(slot.IsFree() ? nullptr : &slot.info);

    const auto isListed = [&slots](const char16_t* name) {
        return std::ranges::any_of(slots,
                                   [name](const ChSlot& slot) { return !StrCmp(slot.info.characterName, name); });
    };
    CharacterInfo current;
    // The choice is kept if it is still in the list. Next comes the client's current character if
    // it is listed, then the first taken slot in sorted order, then none. After Create the choice
    // is empty, so the current character is tried first.
    if (GetSelected() && isListed(m_selectedChar))
        Select(m_selectedChar);
    else if (NetGameClientCharacterGetSummary(nullptr, &current) && current.state == CHARACTER_LISTED)
        Select(current.characterName);
    else if (const auto first = std::ranges::find_if_not(slots, &ChSlot::IsFree); first != slots.end())
        Select(first->info.characterName);
    else
        Select(nullptr);
    // The selector knows its slot once Select has told it the name. With nothing chosen, -1
    // becomes 0.
    m_selectedSlot = std::max(GetSelectedSlot(), 0);
}

void CUiChSelect::RefreshAccount() {
    FrameInvalidateLayout(m_frameId);
    const bool hasGrown = m_slotCount < ChSlotsCount();
    // New slots are added as free cards at the end, without a rebuild: going from 4 to 6 adds two,
    // and the existing models stay.
    for (; m_slotCount < ChSlotsCount(); ++m_slotCount)
        AddSlot(nullptr);
    if (hasGrown)  // the new cards may have pushed the chosen one out of sight
        Send(CHILD_SELECTOR, CH_SELECTOR_MSG_SELECT, GetSelected());
    // Also takes over a count that has become smaller, for which the loop does nothing.
    m_slotCount = ChSlotsCount();
    ShowRenameButton();
    UpdateButtons();
    ShowCounts();
}

// Derives the state of all buttons from the choice, the counts and whether the screen is enabled,
// so whatever changes one of these calls it. Disabling the screen thus disables the controls too.
void CUiChSelect::UpdateButtons() {
    const bool isEnabled = FrameIsEnabled(m_frameId), isSelected = GetSelected();
    const auto enable = [this](i32 child, bool enabled) {
        if (const FrameId id = Child(child)) FrameEnable(id, enabled);
    };
    FrameShow(Child(CHILD_PLAY), isSelected);
    FrameShow(Child(CHILD_PLAY_NO_CHAR), !isSelected);
    FrameShow(Child(CHILD_CREATE), isSelected);
    FrameShow(Child(CHILD_CREATE_NO_CHAR), !isSelected);
    enable(CHILD_PLAY, isEnabled && isSelected);
    // There is nothing to play without a character; this button just fills the place of the other.
    enable(CHILD_PLAY_NO_CHAR, false);
    // Creation needs a free slot: with 5 characters in 5 slots both create buttons are disabled.
    enable(CHILD_CREATE, isEnabled && m_charCount < m_slotCount);
    enable(CHILD_CREATE_NO_CHAR, isEnabled && m_charCount < m_slotCount);
    enable(CHILD_DELETE, isEnabled && m_charCount && isSelected);
    enable(CHILD_RENAME, isEnabled && m_charCount && isSelected && ChGetRenamesLeft());
    enable(CHILD_EDIT_ACCOUNT, isEnabled);
    enable(CHILD_STORE, isEnabled);
    enable(CHILD_LOGOUT, isEnabled);
    enable(CHILD_STATUS, isEnabled && isSelected);
    enable(CHILD_SORT, isEnabled);
    enable(CHILD_SELECTOR, isEnabled);
}

// ---- The choice ----

void CUiChSelect::Select(const char16_t* name, bool tellSelector) {
    char16_t copy[NET_NAME_CHARS] = {};  // the name may be the one that is written here
    CharacterInfo info;
    // A name without a summary leaves the copy empty, so the result is no choice rather than a
    // name that can't be played.
    if (name && NetGameClientCharacterGetSummary(name, &info)) StrCopy(copy, name, arrsize(copy));
    StrCopy(m_selectedChar, copy, arrsize(m_selectedChar));
    // The member is already set here, so the info lines, the buttons and the receivers see the new
    // choice.
    ShowInfo(GetSelected());
    UpdateButtons();
    FrameNotify(m_frameId, CHAR_SELECT_NOTIFY_FOCUS, GetSelected());
    // Left out when the choice came from the selector itself, which would otherwise be told null
    // for a free slot and lose it.
    if (tellSelector) Send(CHILD_SELECTOR, CH_SELECTOR_MSG_SELECT, GetSelected());
}

bool CUiChSelect::SelectListed(const char16_t* name) {
    CharacterInfo info;
    if (name && (!NetGameClientCharacterGetSummary(name, &info) || info.state != CHARACTER_LISTED)) return false;
    Select(name);
    // Asked after Select, because the selector has to move to the name before it can tell the
    // slot.
    m_selectedSlot = std::max(GetSelectedSlot(), 0);
    return true;
}

void CUiChSelect::ShowInfo(const char16_t* name) {
    FrameId id = Child(CHILD_INFO);
    if (!name) {
        // Faded out and kept, not destroyed, so that the next character can reuse it.
        if (id) FrameFade(id, 1, 0, FADE_SECONDS);
        return;
    }
    if (id) {
        FrameSendMsg(id, CH_INFO_MSG_SHOW, name);
        return FrameFade(id, 0, 1, FADE_SECONDS);
    }
    id = FrameCreate(m_frameId, 0, CHILD_INFO, UiChInfoProc, name, u"Info");
    // The info control is made after the form was first applied, so the form is applied again to
    // place it.
    FrameSetForm(m_frameId, u"UiCharSelect");
    // Puts the backdrop's drawing in front of the control's own procedure.
    FrameSubclass(id, InfoBackdropProc);
    FrameSetLayer(id, 1);
    FrameFade(id, 0, 1, FADE_SECONDS, FRAME_FADE_FROM_SOURCE);
}

// ---- Playing ----

void CUiChSelect::Play() {
    ASSERT(m_selectedChar[0]);
    CharacterInfo info, current;
    NetGameClientCharacterGetSummary(m_selectedChar, &info);
    // The server demands a new name before this character can be played, so the rename dialog
    // opens instead. Other errors in the status are shown as a message.
    if (info.status == NET_ERR_RENAME_CHARACTER) return OpenDialog(CHILD_RENAME_DIALOG, UiChRenameProc);
    if (info.status) {
        UiErrorShowCodeOnly(m_frameId, CHILD_ERROR, info.status);
        return;
    }
    if (NetGameClientCharacterGetSummary(nullptr, &current) && !StrCmp(current.characterName, m_selectedChar))
        return EnterGame();
    // The wait has to exist before the request goes out, since the played event is dropped without
    // it.
    Wait(CHILD_PLAY_WAIT);
    constexpr UiMsgCharPrepare NOT_PLAYING{};
    FrameBroadcastMsg(UI_MSG_CHAR_PREPARE, &NOT_PLAYING);
    NetGameClientCharacterPlay(m_selectedChar);
}

void CUiChSelect::EnterGame() {
    CharacterInfo info;
    NetGameClientCharacterGetSummary(m_selectedChar, &info);
    ASSERT(!StrCmp(info.characterName, m_selectedChar));
    const FrameId statusId = Child(CHILD_STATUS);
    CharacterPlayInfo play{};
    play.gameKey = info.gameKey;
    StrCopy(play.characterName, info.characterName, arrsize(play.characterName));
    // Limits the copy to the room in the play info, so a longer summary is cut off. The byte count
    // is stored after the limit and matches what was copied.
    play.summaryBytes = std::min<u32>(info.summaryBytes, sizeof play.summary);
    std::copy_n(info.summary, play.summaryBytes, play.summary);
    // Reads the data of the selected row, as the row number isn't the status.
    play.onlineStatus = CtlDropListGetItemData(statusId, CtlDropListGetSelection(statusId));
    ASSERT(play.onlineStatus < FRIEND_STATUSES);
    FrameNotify(m_frameId, CHAR_SELECT_NOTIFY_PLAY, &play);
}

// ---- Creating, deleting, renaming ----

void CUiChSelect::Create() {
    // The selector may have no slot chosen and give -1. With 3 remembered, the new character then
    // goes to slot 3.
    const i32 selected = GetSelectedSlot(), slot = selected < 0 ? m_selectedSlot : selected;
    // Saved before the choice is emptied, so that OnFrameShow can go back to it when no character
    // was made.
    StrCopy(m_leftChar, m_selectedChar, arrsize(m_leftChar));
    m_selectedChar[0] = 0;
    FrameNotify(m_frameId, CHAR_SELECT_NOTIFY_CREATE, slot);
}

void CUiChSelect::OpenDialog(i32 childCode, FrameMsgProc proc) {
    // The dialog gets the chosen name as its parameter, so there must be a choice; the buttons
    // that lead here are disabled without one.
    const FrameId id = FrameCreate(m_frameId, FRAME_STYLE_POPUP | FRAME_STYLE_MODAL, childCode, proc, m_selectedChar);
    FrameSubclass(id, UiCtlDlgProc);
}

void CUiChSelect::OnDeleted(const char16_t* name) {
    ASSERT(m_charCount);
    const FrameId frameId = m_frameId;
    FrameNotify(frameId, CHAR_SELECT_NOTIFY_REMOVE, name);
    // A receiver may destroy this screen. The id was copied beforehand, and no member may be used
    // once it is invalid.
    if (!FrameIsValid(frameId)) return;
    Send(CHILD_SELECTOR, CH_SELECTOR_MSG_REMOVE, name);
    if (!FrameIsValid(frameId)) return;
    // Emptied before the rebuild, so that it chooses another character instead of looking for the
    // deleted one.
    if (!StrCmp(m_selectedChar, name)) m_selectedChar[0] = 0;
    // Must come before Rebuild, which reads the slots again and would otherwise list the character
    // once more.
    ChSlotsRemove(name);
    Rebuild(m_sort);
    if (m_charCount) return;
    // The last character is gone, so the choice is cleared and creation begins at slot 0.
    Select(nullptr);
    FrameNotify(frameId, CHAR_SELECT_NOTIFY_CREATE, 0);
}

void CUiChSelect::OnRenamed(const CharacterNames& names) {
    // The stored slots change first, so that a later rebuild finds the character under its new
    // name.
    ChSlotsRename(names.oldName, names.newName);
    if (!StrCmp(m_selectedChar, names.oldName)) {
        // Without this the choice would keep a name that no longer has a summary, and playing or
        // deleting would use the old one.
        StrCopy(m_selectedChar, names.newName, arrsize(m_selectedChar));
        ShowInfo(m_selectedChar);
    }
    FrameNotify(m_frameId, CHAR_SELECT_NOTIFY_RENAME, &names);
    Send(CHILD_SELECTOR, CH_SELECTOR_MSG_RENAME, &names);
}

// ---- Messages ----

void CUiChSelect::OnFrameNet(const FrameMsgNet& net) {
    const auto showError = [&](u32 result, const ExeAddress* server = nullptr) {
        // The player asked for a cancellation, so it needs no message.
        if (result != NET_CANCELLED)
            UiErrorShowNet(m_frameId, CHILD_ERROR, net.code,
                           {.code = result, .name = m_selectedChar, .address = server});
    };
    switch (net.code) {
        case NET_EVENT_CHARACTER_CREATED:
            // While creation covers this screen it is hidden, and this just marks the list as
            // outdated; OnFrameShow then does the work.
            return Rebuild(m_sort);
        case NET_EVENT_CHARACTER_DELETED: {
            // Copied whole, because OnDeleted passes the name to several receivers, and it must
            // not depend on the event's data while they run.
            const NetCharacterDeleted deleted = *static_cast<const NetCharacterDeleted*>(net.data);
            // The deletion is handled even when no wait is open, as the list has to follow it in
            // either case.
            if (Child(CHILD_DELETE_WAIT)) EndWait(CHILD_DELETE_WAIT);
            return deleted.result ? showError(deleted.result) : OnDeleted(deleted.name);
        }
        case NET_EVENT_CHARACTER_RENAMED:
        case NET_EVENT_CHARACTER_PAID_RENAME: {
            const auto& renamed = *static_cast<const NetCharacterRenamed*>(net.data);
            if (renamed.result) return;  // its dialog tells
            CharacterNames names{};
            StrCopy(names.oldName, renamed.oldName, arrsize(names.oldName));
            StrCopy(names.newName, renamed.newName, arrsize(names.newName));
            return OnRenamed(names);
        }
        case NET_EVENT_CHARACTER_PLAYED: {
            if (!Child(CHILD_PLAY_WAIT)) return;  // somebody else's
            const auto& played = *static_cast<const NetCharacterPlayed*>(net.data);
            // Ends the wait in success and failure alike, so that an error finds the screen
            // enabled again.
            EndWait(CHILD_PLAY_WAIT);
            if (played.result) return showError(played.result, &played.server);
            // The choice is checked again because it may have been cleared while the request was
            // running.
            if (GetSelected()) EnterGame();
            return;
        }
        case NET_EVENT_ACCOUNT_UPGRADED:
        case NET_EVENT_RIGHTS_UPDATED:
            // Either event can change the number of slots or of renames left, so both are read
            // again.
            return RefreshAccount();
        case NET_EVENT_SHOP_PROMOTION_BITS:
            m_promotionBits = static_cast<const NetShopPromotionBits*>(net.data)->bits;
            return;
    }
}

void CUiChSelect::OnClick(i32 childCode) {
    constexpr u32 SOUND_CLICK = 175328;
    UiPlaySound(SOUND_CLICK);
    switch (childCode) {
        case CHILD_PLAY:
            return Play();
        case CHILD_CREATE:
        case CHILD_CREATE_NO_CHAR:
            return Create();
        case CHILD_DELETE:
            return OpenDialog(CHILD_DELETE_DIALOG, UiChDeleteProc);
        case CHILD_RENAME:
            // This button leads to the bought rename. The dialog for a forced one opens from Play
            // alone.
            return OpenDialog(CHILD_PAID_RENAME_DIALOG, UiChPaidRenameProc);
        case CHILD_STORE: {
            const StoreCreateParam param{0, m_promotionBits, false};
            return FrameNotify(m_frameId, CHAR_SELECT_NOTIFY_STORE, &param);
        }
        case CHILD_EDIT_ACCOUNT:
            return FrameNotify(m_frameId, CHAR_SELECT_NOTIFY_EDIT_ACCOUNT);
        case CHILD_LOGOUT:
            return FrameNotify(m_frameId, CHAR_SELECT_NOTIFY_LOGOUT);
    }
}

void CUiChSelect::OnFrameNotify(const FrameMsgNotify& notify) {
    switch (notify.childCode) {
        case CHILD_SELECTOR: {
            if (notify.notifyId != CH_SELECTOR_NOTIFY_SELECT) return;
            const ChSelectorChoice& choice = *notify.param.As<const ChSelectorChoice>();
            // Read before Select, whose notifications might end the life of the choice that the
            // selector passed.
            const bool isActivated = choice.isActivated;
            // Set before a click can follow, so that activating a free slot creates the character
            // there.
            m_selectedSlot = std::max(choice.slot, 0);
            Select(choice.name, false);  // a free slot, too, stays in view
            // A free slot has no name, so after Select nothing is chosen and the click goes to
            // Create. Clicking the button keeps this on the same path as the mouse.
            if (isActivated) CtlBtnClick(Child(GetSelected() ? CHILD_PLAY : CHILD_CREATE_NO_CHAR));
            return;
        }
        case CHILD_SORT:
            if (notify.notifyId != CTL_DROPLIST_NOTIFY_SELECT) return;
            // Saved before the rebuild, so the screen opens with the same order next time.
            PrefSetEnum(PREF_ENUM_CHAR_SORT_ORDER, notify.param.Value());
            return Rebuild(notify.param.Value());
        case CHILD_DELETE_WAIT:
        case CHILD_PLAY_WAIT:
            // Just asks for the cancellation; the wait child stays until the event for the request
            // ends it.
            if (notify.notifyId == DLG_MSG_NOTIFY_BTN_2)
                NetGameClientCancel(notify.childCode == CHILD_PLAY_WAIT ? NET_REQUEST_CHARACTER_PLAY
                                                                        : NET_REQUEST_CHARACTER_DELETE);
            return;
        case CHILD_DELETE_DIALOG:
        case CHILD_PAID_RENAME_DIALOG:
        case CHILD_RENAME_DIALOG:
            // The screen is disabled for as long as one of these dialogs exists, and its end
            // enables it again unless a deletion is waiting.
            if (notify.notifyId == FRAME_NOTIFY_CREATE) return FrameEnable(m_frameId, false);
            if (notify.notifyId == FRAME_NOTIFY_DESTROY)  // it may go because a request has begun
                return FrameEnable(m_frameId, !Child(CHILD_DELETE_WAIT));
            // The delete dialog sends the name with this notification. The rename dialogs need
            // nothing here, since they send their own requests and the network event brings the
            // result.
            if (notify.notifyId != FRAME_NOTIFY_EX || notify.childCode != CHILD_DELETE_DIALOG) return;
            // Opened before the request, and before the dialog goes, so that the destroy case
            // above finds it and leaves the screen disabled.
            Wait(CHILD_DELETE_WAIT);
            return NetGameClientCharacterDelete(notify.param.As<const char16_t>());
    }
    // Reached by the plain buttons, as the cases above return in the end whatever they were
    // notified of.
    if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) OnClick(notify.childCode);
}

}  // namespace

u32 UiChSelectProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CUiChSelect>(hdr, msg, out);
}

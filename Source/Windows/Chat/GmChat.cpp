#include "Windows/Chat/GmChat.h"

#include <algorithm>
#include <utility>

#include "Base/Str.h"
#include "Frame/Controls/CtlPage.h"
#include "Frame/FrKeyPress.h"
#include "Game/Chat/ChatEdit.h"
#include "Game/Chat/ChatFilter.h"
#include "Game/Chat/CommCli.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Net/GmChatText.h"
#include "Net/NetLogin.h"
#include "Settings/Pref.h"
#include "Text/ConstKey.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "View/AvApi.h"
#include "Windows/Chat/GmChatInternal.h"

namespace {

constexpr u32 TEXT_NOT_IN_TERRITORY = 714;
constexpr u32 TEXT_INVALID = 715;
constexpr u32 TEXT_FIRST_HINT = 728;
constexpr u32 TEXT_WHISPER_HINT = 729;
constexpr u32 TEXT_NAME_HINT = 730;
constexpr u32 TEXT_TOO_LONG = 63457;

constexpr u32 MESSAGE_LENGTH = 120;  // a whisper shares it with the name and a comma

// ---- Channels ----

struct Colors {
    GrColor text;
    GrColor name = text;
};
constexpr Colors CHANNEL_COLORS[COMM_TYPES + 1] = {
    {0xFFE0E0E0, 0xFFFFC060},  // alliance
    {0xFFE0E0E0, 0xFF60A0FF},  // agents
    {0xFFC0D0FF},              // reminders
    {0xFFFFFFFF, 0xFFFFFF80},  // all
    {0xFFB0B0B0, 0xFFCCCCCC},  //
    {0xFF50FFDF},              // game masters
    {0xFFFFFFFF},              // emotes
    {0xFFCCCCCC},              // errors
    {0xFF50FFDF, 0xFFCCCCCC},  //
    {0xFFE0E0E0, 0xFF00FF60},  // guild
    {0xFF80FF80},              // system
    {0xFFE0E0E0, 0xFF80C0FF},  // party
    {0xFFFFC4C0, 0xFFFFC0C4},  // trade
    {0xFFFF9020},              // advisories
    {0xFFE0E0E0, 0xFF80C0FF},  // whispers
    {0xFFCCCCCC},              // any other
};

enum EChatTab : i32 {  // also the codes of their pages
    CHAT_TAB_ALL,
    CHAT_TAB_ALLIANCE,
    CHAT_TAB_GUILD,
    CHAT_TAB_PARTY,
    CHAT_TAB_TRADE,
    CHAT_TAB_WHISPER,
    CHAT_TABS,
    CHAT_TAB_NONE = CHAT_TABS,
};
constexpr i32 TAB_ORDER[CHAT_TABS] = {CHAT_TAB_ALL,   CHAT_TAB_GUILD,    CHAT_TAB_PARTY,
                                      CHAT_TAB_TRADE, CHAT_TAB_ALLIANCE, CHAT_TAB_WHISPER};

struct ChatTabRow {
    enum ENeeds { NOTHING, PLAYING, GUILD };
    u32 commType;
    char16_t designator;
    ENeeds needs;
    GrColor color;  // of what is being typed
    u32 text;
    u32 observerText = text;
};
constexpr ChatTabRow TABS[CHAT_TABS] = {
    {COMM_ALL, u'!', ChatTabRow::PLAYING, 0xFFFFFFFF, 722},
    {COMM_ALLIANCE, u'%', ChatTabRow::GUILD, 0xFFFFC060, 16194},
    {COMM_GUILD, u'@', ChatTabRow::GUILD, 0xFF00FF60, 723},
    {COMM_PARTY, u'#', ChatTabRow::NOTHING, 0xFF80C0FF, 725, 724},
    {COMM_TRADE, u'$', ChatTabRow::PLAYING, 0xFFFFC0C4, 726},
    {COMM_WHISPER, u'"', ChatTabRow::NOTHING, 0xFFE0E0E0, 727},
};

i32 GmChatSignToTab(char16_t sign) {  // CHAT_TABS for any other
    return static_cast<i32>(std::ranges::find(TABS, sign, &ChatTabRow::designator) - TABS);
}

bool IsDesignator(char16_t first) {
    return first == u'/' || GmChatSignToTab(first) != CHAT_TABS;
}

// ---- The window ----

enum EChatState : u32 {
    CHAT_STATE_CLOSED = 0,
    CHAT_STATE_OPEN = 1,
    CHAT_STATE_TEMPORARY = 2,  // closes again when the line is done with
    CHAT_STATE_NONE = 3,
};

enum EChild : i32 { CHILD_BUTTON, CHILD_MESSAGE, CHILD_NAME, CHILD_FILTERS, CHILD_LOG, CHILD_TABS };

// Over the panel, unless the window is open: nothing is drawn, and the pointer reaches the world.
u32 GmChatPassiveProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_HIT_TEST || hdr->msgId == FRAME_MSG_HIT_TEST_FRAME) {
        *static_cast<const FrameMsgHitTest*>(msg)->element = FRAME_ELEMENT_NONE;
        return 0;
    }
    return hdr->msgId == FRAME_MSG_DRAW ? 0 : FrameDefProc(hdr, msg, out);
}

std::u16string GetText(FrameId lineId) {
    std::u16string text(CtlEditGetTextLength(lineId), 0);
    CtlEditGetText(lineId, static_cast<u32>(text.size()) + 1, text.data());
    return text;
}

void SetText(FrameId lineId, const char16_t* text) {  // with the cursor behind it
    CtlEditSetText(lineId, text);
    const u32 length = CtlEditGetTextLength(lineId);
    CtlEditSetSelection(lineId, length, length);
}

void OfferNames(FrameId lineId, const TArray<char16_t>& names) {  // one after the other
    TArray<char16_t> words;
    for (const char16_t* name = names.begin(); name != names.end(); name += StrLen(name) + 1) {
        const char16_t* const coded = TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, name}});
        words.Append(coded, StrLen(coded) + 1);
    }
    CtlEditAutoCompleteSetWords(lineId, words.Span());
}

bool IsFirstTime() {
    return MissionCliGetMap() == MISSION_MAP_OUTPOST && PrefGetFlag(PREF_FLAG_CHAT_HINT);
}

class CGmChat : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        m_hasGuild = GuildCliGetPlayerGuild();
        CreateChildren();
        BuildTabs();
        FrameSubclass(m_frameId, UiCtlPanelProc, UI_PANEL_DARK);
        m_stateClass = FrameSubclass(m_frameId, nullptr);
        Restore();

        TArray<char16_t> names;
        CtEditGetRecentNames(&names);
        OfferNames(m_nameId, names);
        FrameRegisterKey(m_frameId, u'/', FRAME_KEY_SIGN);
        for (const ChatTabRow& tab : TABS)
            FrameRegisterKey(m_frameId, tab.designator, FRAME_KEY_SIGN);
        // Both also stand on keys that type one of the signs elsewhere: in the same frame the sign comes first.
        for (const u32 command : {CONST_KEY_CHAT, CONST_KEY_CHAT_COMMAND})
            FrameRegisterKey(m_frameId, command, FRAME_KEY_ANY_MODIFIERS);
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = measure.maxSize; }

    void OnFrameKeyDown(const FrameMsgKey& key) override {
        if (key.key == CONST_KEY_CHAT) return Toggle();
        const i32 tab = GmChatSignToTab(static_cast<char16_t>(key.key));
        if (IsTabEnabled(tab)) return OpenTab(tab);
        // A command, or a channel that is barred: the realm says why, and what follows doesn't run as keys.
        const char16_t sign[] = {tab == CHAT_TABS ? u'/' : TABS[tab].designator, u'\0'};
        Open(CHAT_STATE_TEMPORARY, m_tab);
        FrameSetFocus(m_messageId);
        SetMessage(sign);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        switch (notify.childCode) {
            case CHILD_BUTTON:
                if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) Toggle();
                break;
            case CHILD_MESSAGE:
            case CHILD_NAME:
                OnLineNotify(notify);
                break;
            case CHILD_LOG:
                if (notify.notifyId == GM_CHAT_LOG_NOTIFY_WHISPER) Whisper(notify.data.As<const char16_t>());
                break;
            case CHILD_TABS:
                if (notify.notifyId != CTL_PAGE_NOTIFY_SELECT) break;
                SetState(m_state, static_cast<i32>(notify.param.Value()));
                m_tab == CHAT_TAB_WHISPER ? AskName() : Focus();
                m_awaitsEnter = IsFirstTime();
                break;
        }
    }

    // ---- What it is told ----

    void Close() { SetState(CHAT_STATE_CLOSED, m_tab); }
    void OpenWindow() { Open(CHAT_STATE_OPEN, m_tab); }
    void OpenLine() { Open(CHAT_STATE_TEMPORARY, m_tab); }
    void OnNames(const TArray<char16_t>& names) const { OfferNames(m_nameId, names); }
    void OnGuildJoined() { SetHasGuild(true); }
    void OnGuildLeft() { SetHasGuild(false); }
    void SetHasGuild(bool hasGuild) {
        m_hasGuild = hasGuild;
        EnableTabs();
        SetState(m_state, ChooseTab(m_tab));
    }

    // ---- Making it ----

    void CreateChildren() {
        constexpr u32 NAME_STYLES = CTL_EDIT_STYLE_ALPHA | CTL_EDIT_STYLE_NUMERIC | CTL_EDIT_STYLE_MULTIWORD |
                                    CTL_EDIT_STYLE_LOWERCASE | CTL_EDIT_STYLE_UPPERCASE | CTL_EDIT_STYLE_ENABLE_IME |
                                    CTL_EDIT_AUTO_STYLE_SHOW_ALL;
        FrameCreate(m_frameId, CTL_BTN_STYLE_CLICK_ON_PRESS, CHILD_BUTTON, GmChatBtnProc, {}, u"BtnStateSwitch");
        m_messageId = FrameCreate(m_frameId, CTL_EDIT_STYLE_KEEP_SELECTION | CTL_EDIT_STYLE_ENABLE_IME, CHILD_MESSAGE,
                                  UiCtlEditProc, {}, u"EditMessage");
        m_nameId = FrameCreate(m_frameId, NAME_STYLES, CHILD_NAME, UiCtlEditAutoCompleteProc, {}, u"EditName");
        FrameSubclass(m_messageId, GmChatEditProc);
        FrameSubclass(m_nameId, GmChatEditProc);
        CtlEditSetMaxChars(m_nameId, NET_NAME_CHARS);
        CtlEditSetHintText(m_nameId, TextEncodeId(TEXT_NAME_HINT));
        FrameCreate(m_frameId, 0, CHILD_FILTERS, GmChatFiltersProc, {}, u"Filters");
        FrameSetLayer(FrameCreate(m_frameId, 0, CHILD_LOG, GmChatLogProc, {}, u"Log"), -1);
    }

    void BuildTabs() {
        m_tabsId = FrameCreate(m_frameId, 0, CHILD_TABS, GmChatPageProc, {}, u"Tabs");
        FrameSetLayer(m_tabsId, -1);
        FrameSetForm(m_frameId, u"GmChat");
        for (const i32 tab : TAB_ORDER) {
            const u32 text = MissionCliIsObserver() ? TABS[tab].observerText : TABS[tab].text;
            CtlPageAddPage(m_tabsId, {TextEncodeId(text), 0, tab, nullptr, {}});
        }
        EnableTabs();
    }

    void EnableTabs() const {
        for (const i32 tab : TAB_ORDER) {
            const bool isBarred = (TABS[tab].needs == ChatTabRow::PLAYING && MissionCliIsObserver()) ||
                                  (TABS[tab].needs == ChatTabRow::GUILD && !m_hasGuild);
            (isBarred ? CtlPageDisablePage : CtlPageEnablePage)(m_tabsId, tab);
        }
    }

    void Restore() {  // as the player has left it
        TArray<char16_t> message, name;
        bool hadMessageFocus, hadNameFocus;
        CtEditGetMessageFragment(&message, &hadMessageFocus);
        CtEditGetNameFragment(&name, &hadNameFocus);
        const char16_t* const lastName = CtEditGetLastWhisperName();
        SetText(m_messageId, message.Data());
        SetName(name[0] || !lastName ? name.Data() : lastName);

        u32 state = PrefGetValue(PREF_VALUE_CHAT_STATE);
        if (state >= CHAT_STATE_NONE) state = CHAT_STATE_CLOSED;
        if (state == CHAT_STATE_CLOSED && IsFirstTime()) state = CHAT_STATE_TEMPORARY;
        i32 tab = static_cast<i32>(PrefGetValue(PREF_VALUE_CHAT_TAB));
        if (tab == CHAT_TAB_WHISPER && !CtlEditGetTextLength(m_nameId)) tab = CHAT_TAB_ALL;
        SetState(state, ChooseTab(tab));

        if (message[0] && hadMessageFocus) FrameSetFocus(m_messageId);
        if (name[0] && hadNameFocus) FrameSetFocus(m_nameId);
    }

    // ---- States and tabs ----

    bool IsTabEnabled(i32 tab) const { return tab >= 0 && tab < CHAT_TABS && CtlPageIsPageEnabled(m_tabsId, tab); }

    i32 ChooseTab(i32 tab) const {  // who watches speaks to the others who do
        if (IsTabEnabled(tab)) return tab;
        return IsTabEnabled(CHAT_TAB_ALL) ? CHAT_TAB_ALL : CHAT_TAB_PARTY;
    }
    void KeepTab() const {  // at home he goes on as before
        if (!MissionCliIsObserver()) PrefSetValue(PREF_VALUE_CHAT_TAB, static_cast<u32>(m_tab));
    }

    void SetState(u32 state, i32 tab) {
        ASSERT(tab < CHAT_TABS);
        const u32 oldState = std::exchange(m_state, state);
        const i32 oldTab = std::exchange(m_tab, tab);
        if (state == oldState && tab == oldTab) return;
        const bool isOpen = state == CHAT_STATE_OPEN, hasLine = state != CHAT_STATE_CLOSED;
        const bool isWhisper = tab == CHAT_TAB_WHISPER;

        FrameSetSubclass(m_frameId, m_stateClass, isOpen ? nullptr : GmChatPassiveProc);
        if (hasLine) FrameSetForm(m_frameId, isWhisper ? u"GmChat-NameAndMessage" : u"GmChat-MessageOnly");
        FrameShow(Child(CHILD_FILTERS), isOpen);
        FrameShow(m_tabsId, hasLine);
        FrameShow(m_messageId, hasLine);
        FrameShow(m_nameId, hasLine && isWhisper);
        Send(CHILD_LOG, GM_CHAT_LOG_MSG_EXPAND, isOpen);
        Send(CHILD_BUTTON, GM_CHAT_BTN_MSG_SET_OPEN, hasLine);
        CtlPageSelectPage(m_tabsId, tab);
        Redraw();
        FrameInvalidateLayout(m_frameId);
        UpdateHint();
        UpdateMessageLimit();

        if (state != oldState) PrefSetValue(PREF_VALUE_CHAT_STATE, state);
        if (oldTab != CHAT_TAB_NONE && tab != oldTab) KeepTab();
    }

    void Toggle() { SetState(m_state == CHAT_STATE_CLOSED ? CHAT_STATE_OPEN : CHAT_STATE_CLOSED, m_tab); }
    void Open(u32 stateIfClosed, i32 tab) { SetState(m_state == CHAT_STATE_CLOSED ? stateIfClosed : m_state, tab); }

    void OpenTab(i32 tab) {
        if (tab == CHAT_TAB_WHISPER) return Whisper(nullptr);
        if (!IsTabEnabled(tab)) return;
        Open(CHAT_STATE_TEMPORARY, tab);
        SetMessage(u"");
        Focus();
    }

    void Whisper(const char16_t* name) {
        Open(CHAT_STATE_TEMPORARY, CHAT_TAB_WHISPER);
        if (name && *name) {
            char16_t plainName[NET_NAME_CHARS];
            CtCopyPlainName(plainName, name, arrsize(plainName));
            SetName(plainName);
        } else if (!CtlEditGetTextLength(m_nameId) && CtEditGetLastWhisperName()) {
            SetName(CtEditGetLastWhisperName());
        }
        SetMessage(u"");
        if (name && *name) return Focus();
        AskName();
    }

    void SetName(const char16_t* name) const {
        CtlEditSetText(m_nameId, name);
        ShowNameStart();
    }
    void ShowNameStart() const { CtlEditSetSelection(m_nameId, 0, 0); }  // a long one has no room in a small window

    // Whoever begins to whisper may name somebody else next, as "Ann, hello", and nobody but her may hear it. The last
    // name is selected: typing replaces it, while Enter, Tab and a comma keep it.
    void AskName() const {
        if (!FrameIsVisible(m_nameId)) return;
        FrameSetFocus(m_nameId);
        CtlEditSetSelection(m_nameId, 0, CtlEditGetTextLength(m_nameId));
    }

    void Focus() const {
        const FrameId lineId = FrameIsShown(m_nameId) && !CtlEditGetTextLength(m_nameId) ? m_nameId : m_messageId;
        if (FrameIsVisible(lineId)) FrameSetFocus(lineId);
    }

    void Leave() {
        FrameSetFocus(0);
        LeaveLine();
    }
    void LeaveLine() {
        if (m_state == CHAT_STATE_TEMPORARY) Close();
    }

    // ---- The lines ----

    void OnLineNotify(const FrameMsgNotify& notify) {
        const bool isMessage = notify.childCode == CHILD_MESSAGE;
        switch (notify.notifyId) {
            case FRAME_NOTIFY_DESTROY:
                return (isMessage ? CtEditSetMessageFragment : CtEditSetNameFragment)(GetText(notify.frameId).c_str(),
                                                                                      FrameHasFocus(notify.frameId));
            case CTL_EDIT_NOTIFY_CHANGED:
                return isMessage ? CheckText() : UpdateMessageLimit();
            case CTL_EDIT_NOTIFY_FOCUS:
                if (isMessage) UpdateHint();
                return;
            case CTL_EDIT_NOTIFY_BLUR:
                m_awaitsEnter = false;
                return isMessage ? UpdateHint() : ShowNameStart();
            case FRAME_NOTIFY_MOUSE_DOWN:
                m_awaitsEnter = isMessage && IsFirstTime();
                return;
            case CTL_EDIT_AUTO_NOTIFY_CHOSEN:
                return FrameSetFocus(m_messageId);
            case GM_CHAT_EDIT_NOTIFY_COLOR:
                if (!CtlEditGetTextLength(notify.frameId))  // its hint
                    *notify.param.As<GrColor>() = UI_COLOR_DISABLED;
                else if (isMessage)
                    *notify.param.As<GrColor>() = GetMessageColor();
                return;
            case GM_CHAT_EDIT_NOTIFY_CHAR: {
                auto& ch = *notify.param.As<GmChatChar>();
                const std::u16string text = GetText(notify.frameId);
                const CtlEditRange selected = CtlEditGetSelection(notify.frameId);
                const bool isAllSelected = selected.max - selected.min >= text.size();
                if (isAllSelected && (isMessage || !CtlEditGetTextLength(m_messageId))) {
                    const i32 tab = GmChatSignToTab(ch.typed);  // a sign that begins a line chooses its channel
                    ch.isTaken = IsTabEnabled(tab);
                    if (ch.isTaken) return OpenTab(tab);
                }
                if (isMessage || text.empty() || ch.typed != u',') return;  // which ends a name, as in the line sent
                ch.isTaken = true;
                if (!isAllSelected && selected.min < selected.max) {  // what was only completed isn't his name
                    SetText(m_nameId, std::u16string(text).erase(selected.min, selected.max - selected.min).c_str());
                    UpdateMessageLimit();
                }
                return FrameSetFocus(m_messageId);
            }
            case GM_CHAT_EDIT_NOTIFY_KEY: {
                const auto& key = *notify.param.As<const FrameMsgKey>();
                // The key that has opened the line may still be held.
                const bool ends = key.key == KEY_ENTER || key.key == KEY_KEYPAD_ENTER || key.key == KEY_ESCAPE;
                if (ends && key.repeat) return;
                return isMessage ? OnMessageKey(key.key) : OnNameKey(key.key);
            }
        }
    }

    void OnMessageKey(u32 key) {
        switch (key) {
            case KEY_ENTER:
            case KEY_KEYPAD_ENTER:
                if (m_checkFlags) return;
                if (std::exchange(m_awaitsEnter, false) && !CtlEditGetTextLength(m_messageId)) return;
                SendLine();
                [[fallthrough]];
            case KEY_ESCAPE:
                SetMessage(u"");
                CtEditHistoryReset();
                return Leave();
            case KEY_TAB:
                if (FrameIsVisible(m_nameId)) FrameSetFocus(m_nameId);
                return;
            case KEY_UP:
            case KEY_DOWN:
                if (const char16_t* text = key == KEY_UP ? CtEditHistoryOlder() : CtEditHistoryNewer())
                    SetMessage(text);
                return;
        }
    }

    void OnNameKey(u32 key) {
        const bool isEnter = key == KEY_ENTER || key == KEY_KEYPAD_ENTER;
        if (key == KEY_TAB || (isEnter && CtlEditGetTextLength(m_nameId)))
            FrameSetFocus(m_messageId);
        else if (key == KEY_ESCAPE || isEnter)
            Leave();
    }

    const ChatTabRow& GetChannel(const std::u16string& message) const {  // where it goes, also with a pasted sign
        const i32 tab = GmChatSignToTab(message[0]);
        return TABS[tab == CHAT_TABS ? m_tab : tab];
    }
    GrColor GetMessageColor() const {
        const std::u16string message = GetText(m_messageId);
        return m_checkFlags || message.starts_with(u'/') ? 0xFFFFFFFF : GetChannel(message).color;
    }

    void SetMessage(const char16_t* text) {
        SetText(m_messageId, text);
        UpdateMessageLimit();
    }

    void InsertText(const char16_t* text) {
        Open(CHAT_STATE_OPEN, m_tab);
        const std::u16string message = GetText(m_messageId) + text;
        if (message.size() > GetMessageLimit()) return CommCliPostCodedText(COMM_ERROR, TextEncodeId(TEXT_TOO_LONG));
        SetMessage(message.c_str());
        Focus();
    }

    void UpdateHint() const {  // Enter, which the first one names, would close a line that has the keyboard
        const bool isFirst = IsFirstTime() && !FrameHasFocus(m_messageId);
        CtlEditSetHintText(m_messageId, m_tab == CHAT_TAB_WHISPER ? TextEncodeId(TEXT_WHISPER_HINT)
                                        : isFirst                 ? TextEncodeId(TEXT_FIRST_HINT)
                                                                  : nullptr);
        FrameInvalidate(m_messageId);
    }

    u32 GetMessageLimit() const {
        return MESSAGE_LENGTH - (m_tab == CHAT_TAB_WHISPER ? CtlEditGetTextLength(m_nameId) + 1 : 0);
    }
    void UpdateMessageLimit() {
        CtlEditSetMaxChars(m_messageId, GetMessageLimit() + 1);
        CheckText();
    }

    void CheckText() {  // marks the characters that may not be sent
        const std::u16string typed = GetText(m_messageId);
        const u32 commType = GetChannel(typed).commType;
        const bool isPublic = commType == COMM_ALL || commType == COMM_PARTY || commType == COMM_TRADE;
        char16_t checked[MESSAGE_LENGTH + 2] = {};
        u32 flags;
        GmChatTextSanitize(checked, typed.c_str(), arrsize(checked), NetGameClientGetTerritory(),
                           !isPublic || MissionCliIsObserver() || MissionCliIsChatUnrestricted(), &flags);

        TArray<u32> marks;
        for (u32 i = 0; flags && i < typed.size(); ++i)
            marks.Add(i >= arrsize(checked) || checked[i] != typed[i]);
        CtlEditSetHighlights(m_messageId, marks.Span());
        if (std::exchange(m_checkFlags, flags) == flags) return;
        FrameSendMsg(m_messageId, GM_CHAT_EDIT_MSG_SET_HINT,
                     flags & CHAT_FAILURE_INVALID     ? TEXT_INVALID
                     : flags & CHAT_FAILURE_TERRITORY ? TEXT_NOT_IN_TERRITORY
                                                      : TEXT_NONE);
    }

    // ---- Sending ----

    std::u16string GetWhisperName() const { return m_tab == CHAT_TAB_WHISPER ? GetText(m_nameId) : u""; }

    std::u16string ComposeText(const std::u16string& message) const {
        if (IsDesignator(message[0])) return message;
        return TABS[m_tab].designator + (m_tab == CHAT_TAB_WHISPER ? GetWhisperName() + u',' : u"") + message;
    }

    void SendLine() const {
        const std::u16string message = GetText(m_messageId);
        if (message.empty()) return;
        const std::u16string text = ComposeText(message);
        if (text.find_first_not_of(u"\t\n\v\f\r ", 1) == text.npos) return;

        CtEditHistoryAdd(message.c_str());
        if (!GmChatRunLocalCommand(message.c_str()) &&
            !GmChatRunWebCommand(message.c_str(), GetWhisperName().c_str())) {
            KeepTab();
            CommCliSendChat(text.c_str(), message[0] == u'/' && AvGetManualTarget() ? AvGetTarget() : 0);
        }
        if (!IsFirstTime()) return;
        PrefSetFlag(PREF_FLAG_CHAT_HINT, false);
        UpdateHint();
    }

    FrameId m_messageId = 0, m_nameId = 0, m_tabsId = 0;
    u32 m_state = CHAT_STATE_NONE;
    i32 m_tab = CHAT_TAB_NONE;
    u32 m_stateClass = 0;
    u32 m_checkFlags = 0;  // EChatFailure, of the message
    bool m_hasGuild = false;
    bool m_awaitsEnter = false;  // from whoever has clicked there because of the first hint, which names that key

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<GM_CHAT_MSG_CLOSE, &CGmChat::Close>(),
                                             UiOn<GM_CHAT_MSG_FOCUS, &CGmChat::Focus>(),
                                             UiOn<GM_CHAT_MSG_LEAVE_LINE, &CGmChat::LeaveLine>(),
                                             UiOn<GM_CHAT_MSG_OPEN, &CGmChat::OpenWindow>(),
                                             UiOn<GM_CHAT_MSG_OPEN_TEMPORARY, &CGmChat::OpenLine>(),
                                             UiOn<GM_CHAT_MSG_WHISPER, &CGmChat::Whisper>(),
                                             UiOn<UI_MSG_CHAT_NAMES_CHANGED, &CGmChat::OnNames>(),
                                             UiOn<UI_MSG_CHAT_INSERT_TEXT, &CGmChat::InsertText>(),
                                             UiOn<UI_MSG_GUILD_JOINED, &CGmChat::OnGuildJoined>(),
                                             UiOn<UI_MSG_GUILD_RESET, &CGmChat::OnGuildLeft>()};
};

}  // namespace

u32 GmChatProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmChat>(hdr, msg, out);
}

GrColor GmChatGetTextColor(u32 commType) {
    return CHANNEL_COLORS[std::min<u32>(commType, COMM_TYPES)].text;
}

GrColor GmChatGetNameColor(u32 commType) {
    return CHANNEL_COLORS[std::min<u32>(commType, COMM_TYPES)].name;
}

bool GmChatIsCalloutKeyDown() {
    if (MissionCliIsObserver()) return false;
    for (u32 cursor = 0, key; FrameEnumKeyRemap(CONST_KEY_SHOW_TARGET_NAMES, &cursor, &key);) {
        if (FrameIsKeyDown(key)) return true;
    }
    return false;
}

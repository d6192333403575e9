#include "Windows/Friend/GmFriendsList.h"

#include "Base/Str.h"
#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlEdit.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Char/CharCli.h"
#include "Game/Chat/CommCli.h"
#include "Game/Friend/Friend.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Net/GmName.h"
#include "Net/NetEvent.h"
#include "Net/NetLogin.h"
#include "Text/ConstFont.h"
#include "Text/ConstMission.h"
#include "Text/TextApi.h"
#include "Ui/Controls/GmCtlEditReleaseFocus.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlDropList.h"
#include "Ui/Controls/UiCtlGroupHeader.h"
#include "Ui/Core/UiArt.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiError.h"
#include "Ui/Core/UiReauth.h"
#include "Windows/Hud/GmCharAction.h"

namespace {

constexpr u32 STATUS_BUSY = 2, STATUS_AWAY = 3;
constexpr u32 LINE_STYLES = CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_VCENTER;

enum EAction : u32 { WHISPER, BEFRIEND, REMOVE, IGNORE, STOP_IGNORING, RENAME };

struct GroupDef {
    u32 category;
    u32 actions;  // bit n: action n
    u32 header;
    GrColor color;
    u32 hint = 0;  // of the box that adds a name; 0: it has none
    u32 limit = 0;

    bool CanWhisper() const { return actions >> WHISPER & 1; }
};
constexpr u32 OF_FRIENDS = 1 << REMOVE | 1 << IGNORE | 1 << RENAME;
constexpr u32 OF_STRANGERS = 1 << WHISPER | 1 << BEFRIEND | 1 << IGNORE;
constexpr GroupDef s_groups[] = {
    {FRIEND_CATEGORY_FRIEND, OF_FRIENDS | 1 << WHISPER, 486, PERSON_COLOR_ONLINE, 497, 100},
    {FRIEND_CATEGORY_FRIEND, OF_FRIENDS, 487, PERSON_COLOR_OFFLINE},
    {FRIEND_CATEGORY_IGNORED, 1 << BEFRIEND | 1 << STOP_IGNORING | 1 << RENAME, 488, PERSON_COLOR_PLAIN, 498, 20},
    {FRIEND_CATEGORY_PARTY, OF_STRANGERS, 59771, PERSON_COLOR_PLAIN},
    {FRIEND_CATEGORY_TRADE, OF_STRANGERS, 59772, PERSON_COLOR_PLAIN},
};
bool s_isCollapsed[arrsize(s_groups)];

const GroupDef* GetGroup(const FriendRecord& record) {  // null: he isn't shown
    if (record.category == FRIEND_CATEGORY_NONE) return nullptr;
    const bool isOnline = record.status != FRIEND_STATUS_OFFLINE && record.status < FRIEND_STATUSES;
    return &s_groups[record.category == FRIEND_CATEGORY_FRIEND && isOnline ? 0 : record.category];
}

const FriendRecord* FindFriend(FrameId entryId) {
    const u32 friendId = static_cast<u32>(FrameGetChildCode(entryId));
    u32 iterator = friendId;
    const FriendRecord* const record = FriendEnum(&iterator);
    return record && record->friendId == friendId ? record : nullptr;
}

// ---- One name; const FriendRecord* ----

constexpr u32 ENTRY_NOTIFY_ACTION = FRAME_NOTIFY_EX;  // value: EAction

class CEntry : public CUiCtl {
    enum EChild : i32 { CHILD_ACTION, CHILD_NAME, CHILD_STATUS };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_AWAY = 495, TEXT_BUSY = 496;
        const auto& record = *createParam.As<const FriendRecord>();
        m_group = GetGroup(record);
        const GmCharActionCreate action{m_group->actions, record.friendName};
        FrameSubclass(FrameCreate(m_frameId, 0, CHILD_ACTION, GmCharActionProc, &action), UiArtToggleButtonProc);
        FrameCreate(m_frameId, LINE_STYLES, CHILD_NAME, CtlTextProc, GetName(record));
        CtlTextSetFlags(Child(CHILD_NAME), GR_TEXT_SHADOW_DOWN_RIGHT);
        OnFrameMouseHover(false);
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_RIGHT, 0);
        if (record.status != STATUS_BUSY && record.status != STATUS_AWAY) return;
        FrameCreate(m_frameId, LINE_STYLES | UI_STYLE_IN_LAYOUT, CHILD_STATUS, CtlTextProc,
                    TextEncodeId(record.status == STATUS_BUSY ? TEXT_BUSY : TEXT_AWAY));
        CtlTextSetColor(Child(CHILD_STATUS), &PERSON_COLOR_PLAIN);
    }

    const char16_t* GetName(const FriendRecord& record) const {
        constexpr u32 TEXT_PLAYS_AS = 489, TEXT_WHERE = 2067;
        const bool isThere = m_group->CanWhisper();
        const bool hasOtherName = isThere && *record.characterName && StrCmp(record.characterName, record.friendName);
        const char16_t* const name =
            hasOtherName
                ? TextEncodeIdArgs(TEXT_PLAYS_AS, {{TEXT_STR1, record.friendName}, {TEXT_STR2, record.characterName}})
                : TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, record.friendName}});
        if (!isThere || record.mapId >= MISSIONS) return name;
        const u32 mapName = ConstMissionGetData(record.mapId).name;
        if (mapName == TEXT_NONE) return name;
        return TextConcatIdArgs(name, TEXT_WHERE, {{TEXT_STR1, u""}, {TEXT_CODED2, TextEncodeId(mapName)}});
    }

    void OnFrameMouseHover(bool isHovered) override {
        const GrColor color = isHovered && m_group->CanWhisper() ? GrColor{0xFFFFF5DF} : m_group->color;
        CtlTextSetColor(Child(CHILD_NAME), &color);
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (mouse.button) return Send(CHILD_ACTION, CHAR_ACTION_MSG_OPEN);
        if (UiIsDoubleClick(mouse) && m_group->CanWhisper()) FrameNotify(m_frameId, ENTRY_NOTIFY_ACTION, WHISPER);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId == CHAR_ACTION_NOTIFY_CHOSEN) FrameNotify(m_frameId, ENTRY_NOTIFY_ACTION, notify.param);
    }
    void OnFrameGetInsets(Rect4f& insets) override { insets = {0, 1, 0, 1}; }
    void Arrange(CUiRoom& room) override {
        room.Left(CHILD_ACTION);
        room.Inset(4, FRAME_MARGIN_LEFT);
        room.Right(CHILD_STATUS);
        room.RestOfRow(CHILD_NAME);
    }

    const GroupDef* m_group = nullptr;
};

bool GoesBehind(FrameId entryA, FrameId entryB) {
    const FriendRecord *const a = FindFriend(entryA), *const b = FindFriend(entryB);
    return a && b && StrCmpI(a->friendName, b->friendName) > 0;
}

// ---- One group; value: its index ----

class CGroup : public CUiCtl {
    enum EChild : i32 { CHILD_BOX = 1, CHILD_LIST = 3, CHILD_HEADER, CHILD_RENAME };

    const GroupDef& Def() const { return s_groups[m_index]; }

    void OnFrameCreate(FrameParam index) override {
        m_index = index.Value();
        const UiCtlGroupHeaderCreate header{TextEncodeId(Def().header)};
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_HEADER, UiCtlGroupHeaderProc, &header);
        if (Def().hint) {
            FrameCreate(m_frameId, PERSON_NAME_EDIT_STYLES, CHILD_BOX, GmCtlEditReleaseFocusProc);
            CtlEditSetMaxChars(Child(CHILD_BOX), CHAR_NAME_CHARS);
            CtlEditSetHintText(Child(CHILD_BOX), TextEncodeId(Def().hint));
        }
        CtlFrameListSetSortFunc(FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_LIST, CtlFrameListProc), GoesBehind);
        Send(CHILD_HEADER, UI_GROUP_HEADER_MSG_OPEN, !s_isCollapsed[m_index]);
        PutAll();
    }

    void OnAdded(const UiMsgFriend& added) {
        Put(*added.record);
        ShowNews();
    }
    void OnChanged(const UiMsgFriendChanged& changed) {
        Put(*changed.record);
        ShowNews();
    }
    void OnRemoved(const u32& friendId) {
        Remove(friendId);
        ShowNews();
    }
    void OnRefused() { Enable(CHILD_BOX, true); }  // the name stays, to be corrected
    void ShowNews() {
        // Of other friends, they leave alone what the player is typing.
        if (Child(CHILD_BOX) && !FrameIsEnabled(Child(CHILD_BOX))) {
            Enable(CHILD_BOX, true);
            CtlEditSetText(Child(CHILD_BOX), u"");
        }
        ShowRows();
    }

    void Remove(u32 friendId) { UiDestroyChild(Child(CHILD_LIST), static_cast<i32>(friendId)); }
    void Put(const FriendRecord& record) {
        Remove(record.friendId);
        if (GetGroup(record) == &Def())
            CtlFrameListAddItem(Child(CHILD_LIST), 0, record.friendId, UiCtlProc<CEntry>, &record);
    }
    void PutAll() {
        CtlFrameListClear(Child(CHILD_LIST));
        for (u32 iterator = 0; const FriendRecord* const record = FriendEnum(&iterator);)
            Put(*record);
        ShowRows();
    }
    void ShowRows() {
        const bool hasRoom = FriendGetCategoryCount(Def().category) < Def().limit;
        if (Child(CHILD_BOX)) FrameShow(Child(CHILD_BOX), hasRoom && !s_isCollapsed[m_index]);
        FrameShow(Child(CHILD_LIST), !s_isCollapsed[m_index]);
        const FrameId renameId = Child(CHILD_RENAME);  // which would vanish with the group
        const bool isRenaming = renameId && !FrameIsDestroying(renameId);
        CtlFrameListShowItem(FrameGetParent(m_frameId), static_cast<u32>(FrameGetChildCode(m_frameId)),
                             hasRoom || isRenaming || !CtlFrameListIsEmpty(Child(CHILD_LIST)));
        Rearrange();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_HEADER && notify.notifyId == UI_GROUP_HEADER_NOTIFY_OPEN) {
            s_isCollapsed[m_index] = !notify.param;
            ShowRows();
        } else if (notify.childCode == CHILD_LIST && notify.notifyId == CTL_FRAME_LIST_NOTIFY_ITEM) {
            const auto& entry = *notify.param.As<const FrameMsgNotify>();
            if (const FriendRecord* const record = FindFriend(entry.frameId)) Act(*record, entry.param.Value());
        } else if (notify.childCode == CHILD_BOX && notify.notifyId == CTL_EDIT_NOTIFY_ENTER) {
            AddTypedName();
        } else if (notify.childCode == CHILD_BOX && notify.notifyId == CTL_EDIT_NOTIFY_ESCAPE) {
            CtlEditSetText(notify.frameId, u"");
        } else if (notify.childCode == CHILD_RENAME && notify.notifyId == FRAME_NOTIFY_DESTROY) {
            if (!FrameIsDestroying(m_frameId)) ShowRows();
        }
    }

    void Act(const FriendRecord& record, u32 action) {
        switch (action) {
            case WHISPER:
                return FrameBroadcastMsg(UI_MSG_CHAT_WHISPER, record.characterName);
            case BEFRIEND:
                return FriendSetCategory(record.friendId, FRIEND_CATEGORY_FRIEND);
            case IGNORE:
                return FriendSetCategory(record.friendId, FRIEND_CATEGORY_IGNORED);
            case REMOVE:
            case STOP_IGNORING:
                return FriendRemove(record.friendId);
            case RENAME:
                FrameCreate(m_frameId, FRAME_STYLE_POPUP | FRAME_STYLE_MODAL, CHILD_RENAME, GmFriendRenameDlgProc,
                            &record);
        }
    }

    void AddTypedName() {
        char16_t name[CHAR_NAME_CHARS];
        CtlEditGetText(Child(CHILD_BOX), arrsize(name), name);
        GmNameNormalize(name);
        if (!*name) return;
        Enable(CHILD_BOX, false);  // until the answer comes
        if (const FriendRecord* const known = FriendFindByName(name))
            FriendSetCategory(known->friendId, Def().category);
        else
            FriendAdd(name, name, Def().category);
    }

    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_HEADER);
        room.Inset(4, UI_EDGES_H);
        if (IsShown(CHILD_BOX)) {
            room.Gap(2);
            room.Top(CHILD_BOX);
            room.Gap(3);
        }
        room.Top(CHILD_LIST);
        room.Gap(6);
    }

    u32 m_index = 0;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<UI_MSG_FRIEND_ADDED, &CGroup::OnAdded>(), UiOn<UI_MSG_FRIEND_CHANGED, &CGroup::OnChanged>(),
        UiOn<UI_MSG_FRIEND_REMOVED, &CGroup::OnRemoved>(), UiOn<UI_MSG_FRIEND_RENAMED, &CGroup::PutAll>(),
        UiOn<UI_MSG_FRIEND_REFUSED, &CGroup::OnRefused>()};
};

// ---- The player's own status ----

class CStatus : public CUiCtl {
    enum EChild : i32 { CHILD_NAME, CHILD_LABEL, CHILD_LIST };
    static constexpr u32 CHOICES[] = {FRIEND_STATUS_ONLINE, STATUS_AWAY, STATUS_BUSY, FRIEND_STATUS_OFFLINE};

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_STATUS = 490;
        const FrameId nameId = FrameCreate(m_frameId, LINE_STYLES, CHILD_NAME, CtlTextProc,
                                           CharCliPlayerGetCodedName(MissionCliGetPlayerId()), u"CharName");
        CtlTextSetColor(nameId, &PERSON_COLOR_ONLINE);
        CtlTextSetFlags(nameId, GR_TEXT_SHADOW_DOWN_RIGHT);
        FrameSetTextStyle(nameId, TEXT_STYLE_HEADER_2);
        FrameCreate(m_frameId, LINE_STYLES, CHILD_LABEL, CtlTextProc, TextEncodeId(TEXT_STATUS), u"StatusLabel");
        const FrameId listId = FrameCreate(m_frameId, 0, CHILD_LIST, UiCtlDropListProc, {}, u"StatusList");
        for (const u32 status : CHOICES) {
            CtlDropListAddItem(listId, TextEncodeId(GmFriendGetStatusText(status)), status);
            if (status == FriendGetStatus()) CtlDropListSelect(listId, CTL_DROPLIST_INDEX_NULL);
        }
        FrameSetForm(m_frameId, u"FriendsListStatus");
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_LIST && notify.notifyId == CTL_DROPLIST_NOTIFY_SELECT)
            FriendSetStatus(CHOICES[notify.param.Value()]);
    }
};

// ---- The window ----

// In the chat, so that the name can be corrected at once.
void TellRefusal(const NetFriendChanged& answer) {
    constexpr u32 TEXT_NO_SUCH_PLAYER = 501, TEXT_IGNORES_FULL = 60764, TEXT_OWN_CHARACTER = 60766;
    if (answer.result == NET_SUCCESS) return;
    const bool isIgnoring = answer.category == FRIEND_CATEGORY_IGNORED;
    const char16_t* text = UiErrorGetCodeText(answer.result);
    if (answer.result == NET_ERR_CHARACTER_UNKNOWN) text = TextEncodeId(TEXT_NO_SUCH_PLAYER);
    if (answer.result == NET_ERR_NOT_NOW) text = TextEncodeId(TEXT_OWN_CHARACTER);  // all others can be listed
    if (answer.result == NET_ERR_FRIENDS_FULL && isIgnoring) text = TextEncodeId(TEXT_IGNORES_FULL);
    CommCliPostCodedText(COMM_SYSTEM, text);
}

class CFriendsList : public CUiCtl {
    enum EChild : i32 { CHILD_CONTENT, CHILD_REAUTH };
    enum EItem : u32 { ITEM_STATUS = 1, ITEM_GROUPS };

    void OnFrameCreate(FrameParam) override { Fill(NetGameClientIsAuthConnected()); }
    void OnFrameNet(const FrameMsgNet& net) override {
        // The connection comes back before the password is checked, or by itself while somebody types it.
        const FrameId reauthId = Child(CHILD_REAUTH);
        const bool isTyping = reauthId && UiGet<bool>(reauthId, UI_REAUTH_MSG_IS_OPEN);
        if (net.code == NET_EVENT_AUTH_CONNECTION && !isTyping) Fill(UiMsgAs<u32>(net.data));
        if (net.code == NET_EVENT_FRIEND_CHANGED) TellRefusal(UiMsgAs<NetFriendChanged>(net.data));
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_REAUTH && notify.notifyId == UI_REAUTH_NOTIFY_CLOSED)
            Fill(NetGameClientIsAuthConnected());
    }
    void Fill(bool isConnected) {
        FrameDestroyChildren(m_frameId);
        if (!isConnected) {
            FrameCreate(m_frameId, FRAME_STYLE_FILL, CHILD_REAUTH, UiReauthProc);
            return;
        }
        const CtlViewChildCreate page{0, CtlFrameListProc, {}};
        const FrameId listId = FrameCreate(m_frameId, FRAME_STYLE_FILL | CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_CONTENT,
                                           UiCtlViewProc, &page);
        CtlFrameListAddItem(listId, 0, ITEM_STATUS, UiCtlProc<CStatus>);
        for (u32 index = 0; index < arrsize(s_groups); ++index)
            CtlFrameListAddItem(listId, 0, ITEM_GROUPS + index, UiCtlProc<CGroup>, index);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_NET, &CFriendsList::OnFrameNet>()};
};

}  // namespace

u32 GmFriendsListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CFriendsList>(hdr, msg, out);
}

u32 GmFriendGetStatusText(u32 status) {
    constexpr u32 TEXTS[FRIEND_STATUSES] = {493, 494, 492, 491};
    return status < FRIEND_STATUSES ? TEXTS[status] : TEXT_NONE;
}

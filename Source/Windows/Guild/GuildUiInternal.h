#pragma once
#include <optional>
#include <vector>

#include "Game/Guild/GuildCli.h"
#include "Game/UiMsg.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlRow.h"

// What the pages of the guild window share.

struct GuildContext {
    u32 page = 0;
    u32 allianceCollapsed = 0;  // bit n: the category of state n
    u32 memberCollapsed = 0;    // of rank n
};
GuildContext& GuildContextGet();

bool GuildUiCanTravel();
bool GuildUiIsVisitingHall();  // another guild's

const char16_t* GuildUiFormatName(const char16_t* name, const char16_t* tag);  // both may be null
const char16_t* GuildUiFormatDate(u32 compactDate);
const char16_t* GuildUiAbout(u32 text, const char16_t* name);  // the name may be null
void GuildUiShowTabard(FrameId tabardId, u32 guild);           // hidden without one

FrameId GuildUiCreateButton(FrameId parentId, i32 childCode, const char16_t* name, u32 text);
FrameId GuildUiCreateLine(FrameId parentId, i32 childCode, const char16_t* name, i32 textStyle,
                          const char16_t* codedText = nullptr, u32 styles = 0);
FrameId GuildUiCreateList(FrameId parentId, i32 childCode, const char16_t* name, FrameMsgProc listProc,
                          u32 listStyles = 0);  // that scrolls on a panel

// ---- Commands: the player hears how each has ended, as long as the window stays open ----
enum EGuildTransaction : u32 {
    TRANSACTION_NONE,
    TRANSACTION_DEMOTE_OFFICER,
    TRANSACTION_TRANSFER_LEADERSHIP,
    TRANSACTION_DISBAND,
    TRANSACTION_ACCEPT_ALLIANCE_INVITE,
    TRANSACTION_ACCEPT_MEMBERSHIP,
    TRANSACTION_INVITE_ALLIANCE,
    TRANSACTION_DECLINE_ALLIANCE_INVITE,
    TRANSACTION_DECLINE_MEMBERSHIP,
    TRANSACTION_INVITE_GUEST,
    TRANSACTION_INVITE_MEMBER,
    TRANSACTION_REMOVE_GUEST,
    TRANSACTION_REMOVE_ALLIANCE_GUILD,
    TRANSACTION_KICK_MEMBER,
    TRANSACTION_LEAVE_ALLIANCE,
    TRANSACTION_LEAVE,
    TRANSACTION_PROMOTE_OFFICER,
    TRANSACTION_CANCEL_ALLIANCE_INVITE,
    TRANSACTION_CANCEL_MEMBER_INVITE,
    TRANSACTIONS,
};
// `name` is the player or guild that it is about, or null; `index` the invitation or guild of those that need one.
// Answers the id that the reply will have, or 0 when it has ended already.
u32 GuildTransactionBegin(u32 type, const char16_t* name, u32 index = 0);
void GuildTransactionOnReply(const UiMsgGuildReply& reply);
void GuildTransactionDropAll();

// ---- Pages and their parts ----
u32 GuildRosterProc(const FrameHdr* hdr, const void* msg, void* out);
u32 GuildStatusPageProc(const FrameHdr* hdr, const void* msg, void* out);
u32 GuildInvitationsPageProc(const FrameHdr* hdr, const void* msg, void* out);
u32 GuildAllianceProc(const FrameHdr* hdr, const void* msg, void* out);

u32 GuildMemberRowProc(const FrameHdr* hdr, const void* msg, void* out);       // value: member id
u32 GuildInvitationListProc(const FrameHdr* hdr, const void* msg, void* out);  // value: EGuildInvitation
u32 GuildInviteEditProc(const FrameHdr* hdr, const void* msg, void* out);      // the same

u32 GuildMemberGetOfflineSeconds(const GuildMember& member);  // 0: online, or unknown

// ---- Categories and rows ----

constexpr u32 GUILD_MSG_REFRESH = FRAME_MSG_EX + 3;          // to a category or a row: read the guild's state again
constexpr u32 GUILD_CATEGORY_MSG_SELECT = FRAME_MSG_EX + 4;  // value: that row if it has it, else none
constexpr u32 GUILD_CATEGORY_NOTIFY_ACTIVATE = FRAME_NOTIFY_EX + 2;
constexpr u32 GUILD_CATEGORY_NOTIFY_SELECT = FRAME_NOTIFY_EX;  // value: the row

// The rows of one rank or state below a header that folds them away; an item of a frame list, in which it hides itself
// while it has nothing to show. The create parameter is that rank or state.
class CGuildCategory : public CUiCtl {
protected:
    struct Contents {
        const char16_t* title = nullptr;
        std::vector<u32> rows = {};  // their codes, which are also their create parameters
        bool isKept = false;         // without rows
        u32 help = 0;                // string id
        std::optional<EGuildInvitation> editor = {};
    };
    CGuildCategory(u32* collapsedBits, FrameMsgProc rowProc, bool (*goesBehind)(FrameId, FrameId))
        : m_collapsedBits(collapsedBits), m_rowProc(rowProc), m_goesBehind(goesBehind) {}
    virtual Contents GetContents(u32 key) const = 0;

private:
    enum EChild : i32 { CHILD_HEADER, CHILD_EDITOR, CHILD_ROWS, CHILD_HELP };

    void OnFrameCreate(FrameParam key) override;
    void OnFrameNotify(const FrameMsgNotify& notify) override;
    void Arrange(CUiRoom& room) override;
    void Select(u32 code);
    void Refresh();
    void SetRows(const std::vector<u32>& codes);
    void Fold();

    u32* const m_collapsedBits;
    const FrameMsgProc m_rowProc;
    bool (*const m_goesBehind)(FrameId, FrameId);
    u32 m_key = 0;
    std::vector<u32> m_rows;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<GUILD_MSG_REFRESH, &CGuildCategory::Refresh>(),
                                             UiOn<GUILD_CATEGORY_MSG_SELECT, &CGuildCategory::Select>()};
};

// A row whose title lights up when it is selected.
class CGuildRow : public CUiRow {
protected:
    void SetTitle(FrameId titleId) {
        m_titleId = titleId;
        OnSelect();
    }
    virtual void Refresh() = 0;

private:
    void OnSelect() override;

    FrameId m_titleId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<GUILD_MSG_REFRESH, &CGuildRow::Refresh>()};
};

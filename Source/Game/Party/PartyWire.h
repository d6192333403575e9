#pragma once
#include "Game/Char/CharConstWire.h"
#include "Net/Msg/MsgField.h"

// Parties between client and game server. A party has a number, from 1 on, which on a game map also names it there
// (MissionMsgParty). In commands and answers the own party goes without saying.
//
// The members of a party come before whatever else names it, such as an invitation.

// ==== From the server ====

struct PartyMsgOwn {
    static constexpr MsgField FIELDS[] = {296, MSG_U16, MSG_U8, MSG_U8, MSG_U8, MSG_U32};
    u32 id = FIELDS[0];
    u32 party;  // 0 none
    u32 isLeader;
    u32 isActive;  // waits for a battle
    u32 mode;
    u32 entering;  // a mission; 0 not
};
enum EPartyPlayerFlag : u32 {
    PARTY_PLAYER_PRESENT = 0x1,
    PARTY_PLAYER_READY = 0x2,
};
struct PartyMsgPlayer {  // new or changed; the leader is the first of his party
    static constexpr MsgField FIELDS[] = {297, MSG_NEEDED | MSG_U16, MSG_NEEDED | MSG_U16, MSG_AGENT_OR_0, MSG_U8};
    u32 id = FIELDS[0];
    u32 party;
    u32 playerNumber;
    u32 calledTarget;  // agent id, 0 none
    u32 flags;         // EPartyPlayerFlag
};
struct PartyMsgPlayerGone {
    static constexpr MsgField FIELDS[] = {298, MSG_U16, MSG_U16};
    u32 id = FIELDS[0];
    u32 party;
    u32 playerNumber;
};
struct PartyMsgHenchman {
    static constexpr MsgField FIELDS[] = {299, MSG_NEEDED | MSG_U16, MSG_AGENT, MsgText(20), MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 party;
    u32 agentId;
    char16_t name[20];
    u32 words[2];
};
struct PartyMsgHenchmanGone {
    static constexpr MsgField FIELDS[] = {300, MSG_U16, MSG_U32};
    u32 id = FIELDS[0];
    u32 party;
    u32 agentId;  // 0: all of them
};
struct PartyMsgHero {
    static constexpr MsgField FIELDS[] = {301,     MSG_NEEDED | MSG_U16,     MSG_AGENT,
                                          MSG_U16, MsgBelow(HEROES, MSG_U8), MSG_U8};
    u32 id = FIELDS[0];
    u32 party;
    u32 agentId;
    u32 ownerNumber;
    u32 heroId;
    u32 level;
};
struct PartyMsgHeroGone {
    static constexpr MsgField FIELDS[] = {302, MSG_U16, MSG_U32};
    u32 id = FIELDS[0];
    u32 party;
    u32 agentId;
};
struct PartyMsgTeamAgent {  // who fights with the party without being listed, such as a pet
    static constexpr MsgField FIELDS[] = {303, MSG_NEEDED | MSG_U16, MSG_AGENT, MSG_U8};
    u32 id = FIELDS[0];
    u32 party;
    u32 agentId;
    u32 isMember;
};
struct PartyMsgPairedAgent {
    static constexpr MsgField FIELDS[] = {304, MSG_NEEDED | MSG_U16, MSG_AGENT, MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    u32 party;
    u32 agentId;
    u32 value;
    u32 isMember;
};
struct PartyMsgExtraSize {
    static constexpr MsgField FIELDS[] = {305, MSG_NEEDED | MSG_U16, MSG_U8};
    u32 id = FIELDS[0];
    u32 party;
    u32 count;
};
struct PartyMsgGone {
    static constexpr MsgField FIELDS[] = {306, MSG_U16};
    u32 id = FIELDS[0];
    u32 party;
};

struct PartyMsgInvitation {
    static constexpr MsgField FIELDS[] = {307, MSG_U16, MSG_U8};
    u32 id = FIELDS[0];
    u32 party;  // the other one
    u32 isOutgoing;
};
struct PartyMsgInvitationGone {
    static constexpr MsgField FIELDS[] = {308, MSG_U16, MSG_U8};
    u32 id = FIELDS[0];
    u32 party;
    u32 kind;  // 0 and 2 incoming, 1 and 3 outgoing
};
struct PartyMsgRefused {  // a request about the party, or a travel
    static constexpr MsgField FIELDS[] = {309, MSG_U32};
    u32 id = FIELDS[0];
    u32 result;
};
struct PartyMsgLock {  // while it isn't 0 nobody joins or leaves
    static constexpr MsgField FIELDS[] = {310, MSG_U8};
    u32 id = FIELDS[0];
    u32 count;
};
struct PartyMsgDataReady {  // the parties of an observed game are known
    static constexpr MsgField FIELDS[] = {311};
    u32 id = FIELDS[0];
};

struct PartyMsgEntry {  // the party is about to enter; an empty text removes the notice
    static constexpr MsgField FIELDS[] = {312, MsgCoded(128), MSG_U32, MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    char16_t codedText[128];
    u32 word;
    u32 seconds;
    u32 hasCancelButton;
};
struct PartyMsgMissionList {
    static constexpr MsgField FIELDS[] = {313, MsgList(64, MsgBelow(MISSIONS)), MsgList(16), MsgList(16, MSG_TEXT_ID),
                                          MsgList(16, MSG_TEXT_ID)};
    u32 id = FIELDS[0];
    u32 mapCount;
    u32 mapIds[64];
    u32 foeCount;  // kinds of foes to choose from
    u32 foes[16];
    u32 nameCount;  // one for each
    u32 names[16];
    u32 descriptionCount;  // and one of these
    u32 descriptions[16];
};
struct PartyMsgRedirect {
    static constexpr MsgField FIELDS[] = {314, MSG_U8};
    u32 id = FIELDS[0];
    u32 isOffered;
};
struct PartyMsgEnterAnswer {
    static constexpr MsgField FIELDS[] = {315, MSG_U32, MSG_U8, MsgCoded(256)};
    u32 id = FIELDS[0];
    u32 result;
    u32 kind;                 // 8 refused, else a question:
    char16_t codedText[256];  // PartyCmdEnter with isFirst 0 says yes
};
struct PartyMsgBattle {
    static constexpr MsgField FIELDS[] = {316,     MSG_U32, MsgBelow(11, MSG_U8), MsgText(64), MSG_U32, MSG_U32,
                                          MSG_U32, MSG_U32, MsgBelow(32, MSG_U8)};
    u32 id = FIELDS[0];
    u32 battleId;
    u32 type;
    char16_t name[64];
    u32 number;
    u32 tournamentId;
    u32 numbers[2];
    u32 ticketType;
};
struct PartyMsgBattleGone {
    static constexpr MsgField FIELDS[] = {317, MSG_U32};
    u32 id = FIELDS[0];
    u32 battleId;  // 0: all
};

struct PartyMsgSearchEntry {  // new or changed
    static constexpr MsgField FIELDS[] = {
        318,    MSG_U32,     MsgBelow(5, MSG_U8), MSG_U8,         MSG_U16,        MSG_U8, MSG_U8,
        MSG_U8, MsgText(32), MsgText(20),         MSG_PROFESSION, MSG_PROFESSION, MSG_U8, MSG_U32};
    u32 id = FIELDS[0];
    u32 searchId;
    u32 type;
    u32 flags;
    u32 district;
    u32 language;
    u32 size;
    u32 secondSize;
    char16_t description[32];
    char16_t leaderName[20];
    u32 primaryProfession;
    u32 secondaryProfession;
    u32 level;
    u32 sortKey;
};
struct PartyMsgSearchGone {
    static constexpr MsgField FIELDS[] = {319, MSG_U32};
    u32 id = FIELDS[0];
    u32 searchId;
};
struct PartyMsgSearchOwn {
    static constexpr MsgField FIELDS[] = {320, MSG_U32};
    u32 id = FIELDS[0];
    u32 searchId;  // 0 none
};
enum EPartySearchRequest : u32 {
    PARTY_SEARCH_REQUEST_NONE = 0,
    PARTY_SEARCH_REQUEST_FROM = 1,  // that party asks the own one
    PARTY_SEARCH_REQUEST_TO = 2,
};
struct PartyMsgSearchRequest {
    static constexpr MsgField FIELDS[] = {321, MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    u32 searchId;
    u32 request;  // EPartySearchRequest
};

// ==== To the server ====

struct PartyCmdActivate {
    static constexpr MsgField FIELDS[] = {152};
    u32 id = FIELDS[0];
};
struct PartyCmdDeactivate {
    static constexpr MsgField FIELDS[] = {153};
    u32 id = FIELDS[0];
};
struct PartyCmdMissionList {
    static constexpr MsgField FIELDS[] = {154};
    u32 id = FIELDS[0];
};
struct PartyCmdMode {
    static constexpr MsgField FIELDS[] = {155, MSG_U8};
    u32 id = FIELDS[0];
    u32 mode;
};
struct PartyCmdAcceptInvitation {
    static constexpr MsgField FIELDS[] = {156, MSG_U16};
    u32 id = FIELDS[0];
    u32 party;
};
struct PartyCmdCancelInvitation {
    static constexpr MsgField FIELDS[] = {157, MSG_U16};
    u32 id = FIELDS[0];
    u32 party;
};
struct PartyCmdDeclineInvitation {
    static constexpr MsgField FIELDS[] = {158, MSG_U16};
    u32 id = FIELDS[0];
    u32 party;
};
struct PartyCmdInviteAgent {
    static constexpr MsgField FIELDS[] = {159, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
};
struct PartyCmdInvitePlayer {
    static constexpr MsgField FIELDS[] = {160, MSG_U16};
    u32 id = FIELDS[0];
    u32 playerNumber;
};
struct PartyCmdInviteName {
    static constexpr MsgField FIELDS[] = {161, MsgText(20)};
    u32 id = FIELDS[0];
    char16_t name[20];
};
struct PartyCmdLeave {
    static constexpr MsgField FIELDS[] = {162};
    u32 id = FIELDS[0];
};
struct PartyCmdCancelEnter {
    static constexpr MsgField FIELDS[] = {163};
    u32 id = FIELDS[0];
};
struct PartyCmdJoinBattle {
    static constexpr MsgField FIELDS[] = {164, MSG_U32, MsgText(64)};
    u32 id = FIELDS[0];
    u32 battleId;
    char16_t text[64];
};
struct PartyCmdEnter {
    static constexpr MsgField FIELDS[] = {165, MSG_U8};
    u32 id = FIELDS[0];
    u32 isFirst;  // 0: after a question, which is answered with yes
};
struct PartyCmdEnterAt {
    static constexpr MsgField FIELDS[] = {166, MSG_U16, MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    u32 mapId;
    u32 foeValue;
    u32 isFirst;
};
struct PartyCmdAcceptRedirect {
    static constexpr MsgField FIELDS[] = {167};
    u32 id = FIELDS[0];
};
struct PartyCmdKickAgent {
    static constexpr MsgField FIELDS[] = {168, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
};
struct PartyCmdKickPlayer {
    static constexpr MsgField FIELDS[] = {169, MSG_U16};
    u32 id = FIELDS[0];
    u32 playerNumber;
};
struct PartyCmdSearchPost {
    static constexpr MsgField FIELDS[] = {170, MSG_U8, MsgText(32), MSG_U32};
    u32 id = FIELDS[0];
    u32 type;
    char16_t description[32];
    u32 targetId;  // 0 none
};
struct PartyCmdSearchRemove {
    static constexpr MsgField FIELDS[] = {171};
    u32 id = FIELDS[0];
};
struct PartyCmdSearchRequest {
    static constexpr MsgField FIELDS[] = {172, MSG_U32};
    u32 id = FIELDS[0];
    u32 searchId;
};
struct PartyCmdSearchDecline {
    static constexpr MsgField FIELDS[] = {173, MSG_U32};
    u32 id = FIELDS[0];
    u32 searchId;
};
struct PartyCmdSearchType {
    static constexpr MsgField FIELDS[] = {174, MSG_U8};
    u32 id = FIELDS[0];
    u32 type;
};
struct PartyCmdReady {
    static constexpr MsgField FIELDS[] = {175, MSG_U8};
    u32 id = FIELDS[0];
    u32 isReady;
};

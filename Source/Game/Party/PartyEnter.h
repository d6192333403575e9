#pragma once
#include "Base/Array.h"

// How a party enters missions and battles. One request at a time; a refusal is UI_MSG_PARTY_REFUSED or
// UI_MSG_PARTY_ENTER_ANSWER.

void PartyCliRequestActivate();  // queues the party for battles
void PartyCliRequestDeactivate();
void PartyCliRequestMissionList();                                  // UI_MSG_MISSION_LIST
void PartyCliEnterMission(u32 isFirst);                             // 0 after a question of the server
void PartyCliEnterMissionAt(u32 mapId, u32 foeValue, u32 isFirst);  // one of the list
void PartyCliCancelEnter();
void PartyCliAcceptRedirect();

struct PartyBattle {
    u32 battleId;
    u32 type;  // 0 to 10; 8 and 9 are never listed
    char16_t name[64];
    u32 number;
    u32 tournamentId;  // 0 none
    u32 numbers[2];
    u32 ticketType;
};
const PartyBattle* PartyCliBattleEnum(u32* index);  // from 0 on; null at the end
const PartyBattle* PartyCliBattleGet(u32 battleId);
void PartyCliJoinBattle(u32 battleId, const char16_t* text);
void PartyCliJoinBattleByKey(u32 tournamentId);

// What UI_MSG_MISSION_LIST points to.
struct PartyMissionList {
    struct Foe {
        u32 value;
        u32 name;  // string ids
        u32 description;
    };
    TArray<u32> mapIds;
    TArray<Foe> foes;
};

struct UiMsgPartyEntry {
    const char16_t* text;  // coded; empty removes the notice
    u32 word;
    u32 seconds;
    u32 hasCancelButton;
};
struct UiMsgPartyEnterAnswer {
    u32 code;
    u32 kind;  // 8 refused, else a question
    const char16_t* text;
};
constexpr u32 PARTY_ANSWER_REFUSED = 8;
struct UiMsgMissionList {
    const PartyMissionList* list;
};

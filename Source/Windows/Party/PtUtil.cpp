/*
 * Small stateless helpers that the party windows share: they read the map, party and character
 * clients and turn the answers into yes/no checks, counts, coded texts and requests. Members are
 * addressed by a type and an id, and a hero's id packs its owner's player number together with its
 * agent id. The checks stand apart from the actions: PtInviteAgent runs its own check first, while
 * PtRemoveSelection acts on any valid selection and leaves the question of permission to
 * PtCanActOnSelection.
 */
#include "Windows/Party/PtUtil.h"

#include <algorithm>

#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliMatch.h"
#include "Game/Party/PartyCli.h"
#include "Game/UiMsg.h"
#include "Net/NetLogin.h"
#include "Text/ConstHero.h"
#include "Text/ConstMission.h"
#include "Text/TextApi.h"
#include "View/AvApi.h"
#include "Windows/Hud/GmAgentStatus.h"

namespace {

constexpr u32 TEXT_OUT_OF_SIGHT = 704, TEXT_RANKED_PARTY = 2655;

// Position is the index in the list, value is the type, so index 0 shows type 1 and index 2 shows
// type 0. The last element maps PT_SEARCH_TYPES to itself, which gives "none" a place too.
constexpr u32 SEARCH_TYPE_ORDER[] = {1, 2, 0, 4, 3, PT_SEARCH_TYPES};

// Null and empty names both become the placeholder text, which is how the name getters below keep
// from returning null.
const char16_t* OrOutOfSight(const char16_t* name) {
    return name && name[0] ? name : TextEncodeId(TEXT_OUT_OF_SIGHT);
}

// Only heroes of the local player are removed; for another player's hero, or one that is no longer
// found, it returns false and requests nothing.
bool RemoveHero(u32 packed) {
    const auto [playerId, heroAgentId] = PtUnpackHeroAgentId(packed);
    const CharHero* const charHero = CharCliHeroFindByAgent(heroAgentId);
    if (playerId != MissionCliGetPlayerId() || !charHero) return false;
    CharCliHeroRemove(charHero->hero);
    return true;
}

}  // namespace

// The player takes the upper half and the agent the lower: player 3 with agent 5 gives 0x30005.
// Anything above 16 bits is cut off in either part, so only smaller ids come back unchanged.
u32 PtPackHeroAgentId(u32 playerId, u32 heroAgentId) {
    return playerId << 16 | (heroAgentId & 0xFFFF);
}

PtHeroAgent PtUnpackHeroAgentId(u32 packed) {
    return {packed >> 16, packed & 0xFFFF};
}

// ---- The map ----

bool PtMapAllowsParty() {
    return !(MissionCliGetMapFlags() & MISSION_NO_PARTY_FORMING);
}

bool PtMapAllowsHeroes() {
    return !(MissionCliGetMapFlags() & MISSION_NO_HEROES);
}

bool PtMapHasEnterButton() {
    constexpr u32 CATEGORIES = 0x9BF3;  // a bit for each from which a mission or a battle begins
    const u32 category = MissionCliGetMapCategory();
    // The range test must come first, since shifting a u32 by 32 or more is undefined. Category 4
    // shifts the mask to 0x9BF, whose lowest bit is set; category 2 gives 0x26FC, whose lowest bit
    // is clear, so there is no button.
    return category < 32 && CATEGORIES >> category & 1 && !(MissionCliGetMapFlags() & MISSION_NO_ENTER_BUTTON);
}

bool PtIsQueueOutpost() {
    const u32 category = MissionCliGetMapCategory();
    return (category == MISSION_CATEGORY_GUILD_HALL || category == MISSION_CATEGORY_BATTLE_OUTPOST) &&
           MissionCliGetMap() == MISSION_MAP_OUTPOST;
}

bool PtIsTerritory2() {
    return NetGameClientGetTerritory() == TERRITORY_EUROPE;
}

u32 PtGetMapMaxPartySize() {
    return ConstMissionGetData(MissionCliGetMapId()).maxParty;
}

// ---- Members ----

bool PtCanInviteAgent(u32 agentId, u32* playerId) {
    const u32 player = AvGetPlayerId(agentId);
    // Written before any check, so the caller gets the player number even when the answer is
    // false; 0 means that the agent belongs to no player.
    if (playerId) *playerId = player;
    if (player) return !PartyCliFindPlayer(PT_OWN_PARTY, player) && !PartyCliIsPlayerInvited(player);
    return AvIsHero(agentId) && !PartyCliFindHenchman(PT_OWN_PARTY, agentId) &&
           !PartyCliFindHero(PT_OWN_PARTY, agentId);
}

void PtInviteAgent(u32 agentId) {
    u32 playerId;
    if (!PtCanInviteAgent(agentId, &playerId)) return;
    if (playerId)
        PartyCliInvitePlayer(playerId);
    else
        PartyCliInviteAgent(agentId);
}

bool PtCanActOnSelection(const PartySelection& selection) {
    if (!selection.valid) return false;
    // Owning a hero is enough to act on it, leader or not. Everything else needs the leader, who
    // cannot pick himself.
    if (selection.memberType == MEMBER_TYPE_HERO)
        return PtUnpackHeroAgentId(selection.id).playerId == MissionCliGetPlayerId();
    return PartyCliIsLeader() && !selection.Names(MEMBER_TYPE_PLAYER, MissionCliGetPlayerId());
}

bool PtRemoveSelection(const PartySelection& selection) {
    if (!selection.valid || !selection.id) return false;
    switch (selection.memberType) {
        case MEMBER_TYPE_HENCHMAN:
            PartyCliKickAgent(selection.id);
            return true;
        case MEMBER_TYPE_HERO:
            return RemoveHero(selection.id);
        case MEMBER_TYPE_INVITE_OUT:
            PartyCliCancelInvitation(selection.id);
            return true;
        case MEMBER_TYPE_PLAYER:
            PartyCliKickPlayer(selection.id);
            return true;
    }
    // Reached by MEMBER_TYPE_INVITE_IN, for example, which has no removal here.
    return false;
}

TArray<u32> PtGetAvailableHeroes() {
    TArray<u32> heroIds;
    for (u32 index = 0; const CharHeroData* const hero = CharCliAvailableHeroEnum(&index);)
        heroIds.Add(hero->hero);
    // The stable sort keeps heroes of the same primary profession in the order in which they were
    // enumerated.
    std::ranges::stable_sort(heroIds, {}, [](u32 heroId) { return CharCliHeroFind(heroId)->primary; });
    return heroIds;
}

u32 PtGetPartySize(u32 partyId) {
    return PtGetPartySizeNoHenchmen(partyId) + PartyCliGetHenchmanCount(partyId);
}

u32 PtGetPartySizeNoHenchmen(u32 partyId) {
    return PartyCliGetPlayerCount(partyId) + PartyCliGetHeroCount(partyId) + PartyCliGetExtraSize(partyId);
}

// ---- Texts ----

const char16_t* PtGetPlayerName(u32 playerId) {
    return OrOutOfSight(CharCliPlayerGetCodedName(playerId));
}

const char16_t* PtGetAgentName(u32 agentId) {
    return OrOutOfSight(CharCliAgentGetName(agentId));
}

const char16_t* PtGetLeaderName(u32 partyId) {
    // The player at index 0 of a party counts as its leader.
    const PartyPlayer* const leader = PartyCliGetPlayer(partyId, 0);
    return leader ? PtGetPlayerName(leader->playerNumber) : OrOutOfSight(nullptr);
}

const char16_t* PtGetPartyTitle(u32 partyIndex) {
    const char16_t* const name = MissionCliGetPartyName(partyIndex);
    if (!name || !name[0]) return u"";
    const u32 rank = MissionCliGetPartyRank(partyIndex);
    // Rank 0 means unranked: the name is then returned as it is, without the surrounding text.
    return rank ? TextEncodeIdArgs(TEXT_RANKED_PARTY, {{TEXT_NUM1, rank}, {TEXT_CODED1, name}}) : name;
}

const char16_t* PtDescribeAgent(u32 agentId) {
    return TextEncodeIdArgs(PT_TEXT_MEMBER, {{TEXT_CODED1, GmAgentProfessionLevelText(agentId, true)},
                                             {TEXT_CODED2, PtGetAgentName(agentId)}});
}

const char16_t* PtDescribeHero(u32 heroId) {
    const CharHeroData* const hero = CharCliHeroFind(heroId);
    if (!hero) return TextEncodeId(TEXT_UNKNOWN);
    // A name stored with the hero goes in as a plain string, the default name as a coded text, so
    // the two need different parameter kinds.
    const TextParam name = hero->name[0] ? TextParam(TEXT_STR2, hero->name)
                                         : TextParam(TEXT_CODED2, TextEncodeId(ConstHeroGetData(heroId).name));
    return TextEncodeIdArgs(
        PT_TEXT_MEMBER, {{TEXT_CODED1, GmProfessionLevelText({hero->primary, hero->secondary, hero->level})}, name});
}

// ---- The kinds of entries in the party search ----

u32 PtSearchTypeFromIndex(u32 index) {
    // Indexes past the end are clamped to the last element, so 9 reads place 5 and yields
    // PT_SEARCH_TYPES.
    return SEARCH_TYPE_ORDER[std::min(index, PT_SEARCH_TYPES)];
}

i32 PtSearchIndexFromType(u32 type) {
    const u32* const place = std::ranges::find(SEARCH_TYPE_ORDER, type);
    // Type 4 stands at index 3. PT_SEARCH_TYPES is found as well, at index 5; only larger values
    // give -1.
    return place == std::end(SEARCH_TYPE_ORDER) ? -1 : static_cast<i32>(place - SEARCH_TYPE_ORDER);
}

u32 PtSearchTypeTextId(u32 type) {
    constexpr u32 TEXTS[PT_SEARCH_TYPES] = {57782, 57784, 57785, 57786, 57833};
    return type < PT_SEARCH_TYPES ? TEXTS[type] : TEXT_NONE;
}

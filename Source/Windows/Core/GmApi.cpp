/*
 * Answers small questions for the windows by combining the state of character, party and mission
 * with fixed tables. Nothing here keeps state, so each answer reflects the moment of the call. The
 * two watch checks work together: an agent that belongs to a player is judged by the rule for
 * players, any other by the rule for heroes and henchmen.
 */
#include "Windows/Core/GmApi.h"

#include <algorithm>

#include "Base/Str.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliMap.h"
#include "Game/Mission/MsCli.h"
#include "Game/Party/PartyCli.h"
#include "View/AvApi.h"
#include "Windows/Skill/GmSkHelpers.h"

namespace {

// The last mission of the first campaign opens when three others are done, in either mode.
constexpr u32 MISSION_FINAL = 38;
constexpr u32 MISSIONS_BEFORE_FINAL[] = {116, 117, 118};

bool IsDone(u32 missionId) {
    return CharCliGetMissionCompleteBits()->IsSet(missionId) || CharCliGetMissionCompleteBitsAlt()->IsSet(missionId);
}

struct UpgradeNames {  // string ids
    u32 itemType;
    u32 first;  // of the kinds of upgrade; 0: the type has no such kind, and the flag doesn't count
    u32 second;
    u32 other;
};
constexpr UpgradeNames s_upgradeNames[] = {
    {0, 53717, 8629, 8629},        {4, 53717, 8629, 8629},        {7, 53717, 8629, 8629},
    {13, 53717, 8629, 8629},       {16, 53717, 8629, 8629},       {19, 53717, 8629, 8629},
    {2, 8624, TEXT_NONE, 8636},    {5, 8625, TEXT_NONE, 8637},    {15, 8626, TEXT_NONE, 8638},
    {26, 8627, TEXT_NONE, 8639},   {32, 21694, TEXT_NONE, 21697}, {35, 39535, TEXT_NONE, 39539},
    {36, 39536, TEXT_NONE, 39540}, {27, 8628, 8640, TEXT_NONE},   {12, 0, TEXT_NONE, 39659},
    {22, 0, TEXT_NONE, 39660},     {24, 0, TEXT_NONE, 39661},
};

// Agent 0 counts as not dead, so a player without a character gains no right to watch others.
bool IsDead(u32 agentId) {
    return agentId && AvGetCharFlags(agentId) & CHAR_STATUS_DEAD;
}

// The first null ends the search, so this relies on the heroes being numbered without gaps.
bool IsHeroOfParty(u32 agentId) {
    for (u32 i = 0; const PartyHero* const hero = PartyCliGetHero(0, i); ++i)
        if (hero->agentId == agentId) return true;
    return false;
}

}  // namespace

u32 GmMissionGetMarkerType(u32 missionId) {
    if (missionId == MISSION_FINAL)
        return std::ranges::all_of(MISSIONS_BEFORE_FINAL, IsDone) ? MISSION_CATEGORY_MISSION
                                                                  : MISSION_CATEGORY_UNAVAILABLE;
    const MissionRow& row = ConstMissionGetData(missionId);
    const bool opensByQuest = (row.world == 4 || row.world == 5) && row.flags & MISSION_ASK_SMALL_PARTY;
    // Closed only when every condition holds. QUESTS means that the row has no quest; it must be
    // ruled out before IsSet, as it is no index into the bits.
    const bool isClosed = opensByQuest && !CharCliGetMissionCompletionAlt(missionId) && row.quest != QUESTS &&
                          !CharCliGetQuestBits()->IsSet(row.quest);
    return isClosed ? u32{MISSION_CATEGORY_UNAVAILABLE} : row.category;
}

// Grows with the number of code units, whatever the glyphs: ten give 1.75.
f32 GmTextWidthEstimate(const char16_t* text) {
    ASSERT(text);
    return static_cast<f32>(StrLen(text)) * 0.075f + 1;
}

u32 GmItemTypeGetTextId(u32 itemType, u32 itemFlags) {
    constexpr u32 INSCRIPTION = 0x4000000, FIRST_KIND = 0x10000, SECOND_KIND = 0x100000;
    constexpr u32 TEXT_INSCRIPTION = 39906;
    // An inscription is named alike for every type, even one that has no row in the table.
    if (itemFlags & INSCRIPTION) return TEXT_INSCRIPTION;
    const auto row = std::ranges::find(s_upgradeNames, itemType, &UpgradeNames::itemType);
    if (row == std::end(s_upgradeNames)) return TEXT_NONE;
    // With a first of 0 the flag is passed over: type 12 with FIRST_KIND goes on and gives 39659,
    // while type 2 gives 8624.
    if (itemFlags & FIRST_KIND && row->first) return row->first;
    return itemFlags & SECOND_KIND ? row->second : row->other;
}

bool GmApiCanWatchPlayer(u32 player) {
    if (!player) return false;
    if (MissionCliIsObserver()) return true;
    const u32 own = MissionCliGetPlayerId();
    // One's own player may be watched alive or dead, others of the party only while one's own
    // character is dead.
    return own && (player == own || (IsDead(CharCliPlayerGetAgent(own)) && PartyCliFindPlayer(0, player)));
}

bool GmApiCanWatchAgent(u32 agentId) {
    if (!agentId) return false;
    // Must come before the checks for heroes and henchmen, which know nothing of players.
    if (const u32 player = AvGetPlayerId(agentId)) return GmApiCanWatchPlayer(player);
    if (MissionCliIsObserver()) return true;
    const u32 own = CharCliAgentGetControlled();
    return own && (agentId == own || (IsDead(own) && (IsHeroOfParty(agentId) || PartyCliFindHenchman(0, agentId))));
}

const char16_t* GmApiSkillNameText(u32 skillId, bool isConcise) {
    return GmSkGetDescription(skillId, 0, GmSkGetDefaultTopLevel(skillId), isConcise);
}

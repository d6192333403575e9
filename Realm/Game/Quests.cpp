/*
 * Keeps each player's quest log and tells his client about it. A quest's stage is not stored:
 * QuestGetStage works it out from the entry in the player's sheet, so whatever changes an entry
 * must tell the client afterwards. QuestAccept makes the entry; kills, fetched items and talks
 * then move it through SetProgress; QuestReward marks it as paid and takes it out of the log. An
 * entry has to exist before TellQuest or TellDetails runs. On arrival in a zone TellAll sends the
 * whole log again.
 */
#include "Realm/Game/Quests.h"

#include <cmath>

#include "Game/Char/CharAskWire.h"
#include "Game/Mission/MissionWire.h"
#include "Realm/Game/Achievements.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Members.h"
#include "Realm/Game/Talk.h"
#include "Realm/Game/Travel.h"
#include "Realm/Realm.h"
#include "Text/ConstEffectWire.h"
#include "Text/ConstMission.h"

namespace {

const World& GetWorld(const Player& player) {
    return player.zone->realm.world;
}

bool IsInLog(const Player& player, const Quest& quest) {
    const QuestStage stage = QuestGetStage(player, quest);
    return stage == QuestStage::OPEN || stage == QuestStage::DONE;
}

// Where somebody begins his day.
std::pair<u32, Coord2f> FindHome(const World& world, const Person* person) {
    // The first map in the world's order that has a spawn of this person wins, and of its route
    // the first point, so a route must not be empty.
    for (const MapInfo& map : world.maps)
        if (const auto spawn = std::ranges::find(map.spawns, person, &Spawn::person); spawn != map.spawns.end())
            return {map.id, spawn->route.front()};
    // Nobody found gives map 0 and the point (0, 0), which TellQuest treats as no marker.
    return {};
}

// Written by MoveMarker and read by TellQuest, so that a quest told again keeps its mark on the
// same foe. The value is an agent's id, or 0 for none.
const TState<std::map<u32, u32>> s_nextFoes;  // of players: by quest, to whom its mark has moved on

// Follows the chain of quests forward through Quest::after. If quest 3 has credits and follows 2,
// and 2 follows 1, all three count as main. The chain must not run in a circle, or this would not
// end.
bool IsMain(const World& world, const Quest& quest) {  // it leads to the end of a campaign
    return quest.credits || std::ranges::any_of(world.quests, [&](const Quest& next) {
               return next.after == quest.number && IsMain(world, next);
           });
}

// An open quest leads to its own map and marker, a done one to the home of whoever gives the
// reward.
std::pair<u32, Coord2f> FindGoal(const Player& player, const Quest& quest) {
    const bool isDone = QuestGetStage(player, quest) == QuestStage::DONE;
    return isDone ? FindHome(GetWorld(player), quest.receiver) : std::pair(quest.mapId, quest.marker);
}

// Reads the progress with at(), which throws when the player has no entry for the quest. The
// callers therefore come here only for quests that are in the log.
void TellDetails(const Player& player, const Quest& quest) {
    const bool isDone = QuestGetStage(player, quest) == QuestStage::DONE;
    const CText task(quest.texts + QUEST_TEXT_TASK,
                     {{TEXT_NUM1, player.sheet.quests.at(quest.number).progress}, {TEXT_NUM2, quest.count}});
    // A done quest shows its task as finished and gets the way back as a second, open step.
    CText tasks(isDone ? TEXT_STEP_DONE : TEXT_STEP, {{TEXT_CODED1, task.Get()}});
    if (isDone) tasks.Add(TEXT_STEP, {{TEXT_CODED1, CText(quest.texts + QUEST_TEXT_WAY_BACK).Get()}});
    CharMsgQuestDetails details{.quest = quest.number, .mapId = FindGoal(player, quest).first};
    QuestDescribe(quest).CopyTo(details.description);
    tasks.CopyTo(details.tasks);
    player.session->Say(details);
}

// Picks the marker in steps, each overruling the one before: the goal of the quest, then the
// living foe that MoveMarker noted, then the way out of this map if the goal lies on another one.
void TellQuest(Player& player, const Quest& quest) {
    const bool isDone = QuestGetStage(player, quest) == QuestStage::DONE;
    auto [mapId, marker] = FindGoal(player, quest);
    const u32 here = player.zone->map.id;
    const Agent* const next = isDone ? nullptr : player.zone->Find(s_nextFoes[player][quest.number]);
    // The noted foe may have died or gone since, and then the quest's own marker serves.
    if (next && next->IsAlive()) marker = next->point;
    if (mapId != here) marker = TravelFindWay(GetWorld(player), here, mapId).value_or(Coord2f{});
    // The point (0, 0) stands for no marker here, and the client is sent infinity in its place.
    if (marker == Coord2f{}) marker = {INFINITY, INFINITY};
    // The heading is the quest's own map, even while a done quest sends the player to another one.
    const CText place(ConstMissionGetData(quest.mapId).name);

    CharMsgQuest entry{
        .quest = quest.number,
        .flags = (isDone ? QUEST_DECORATED : 0u) | (IsMain(GetWorld(player), quest) ? QUEST_GROUP_2 : 0u),
        .marker = {marker.x, marker.y},
        .mapId = mapId};
    place.CopyTo(entry.category);
    CText(quest.texts + QUEST_TEXT_NAME).CopyTo(entry.name);
    player.session->Say(entry);
    TellDetails(player, quest);
}

// One person can matter to several quests, but shows one sign. A reward that waits beats
// everything and returns at once; between talk and offer, the later quest in the world's order
// wins. NPC_MARKERS as the result means no sign.
u32 GetMarker(const Player& player, const Person* person) {
    u32 marker = NPC_MARKERS;
    for (const Quest& quest : GetWorld(player).quests) {
        const QuestStage stage = QuestGetStage(player, quest);
        if (quest.receiver == person && stage == QuestStage::DONE) return NPC_MARKER_QUEST_DONE;
        if (quest.talkTo == person && stage == QuestStage::OPEN) marker = NPC_MARKER_TALK;
        if (quest.giver == person && stage == QuestStage::OFFERED) marker = NPC_MARKER_QUEST;
    }
    return marker;
}

void TellMarkers(Player& player) {
    for (const auto& [id, agent] : player.zone->agents) {
        if (!agent.spawn || agent.team != TEAM_TOKEN_TALKER) continue;
        // The old sign goes first, because the person may have none now and GetMarker reports only
        // what is to be shown.
        player.session->Say(CharMsgEvent{.agentId = id, .event = CHAR_EVENT_NO_NPC_MARKER});
        if (const u32 marker = GetMarker(player, agent.person); marker != NPC_MARKERS)
            player.session->Say(CharMsgEvent{.agentId = id, .event = CHAR_EVENT_NPC_MARKER, .value = marker});
    }
}

// Quest 0 means that none is followed. The sheet keeps the 0, while the client is sent QUESTS for
// it.
void SetActive(Player& player, u32 quest) {
    player.sheet.activeQuest = quest;
    player.session->Say(CharMsgQuestActive{.quest = quest ? quest : QUESTS});
}

// With talkTo set, the item in fetch is an errand that the player is handed, not something he has
// to collect.
bool IsGathered(const Quest& quest) {
    return quest.fetch && !quest.talkTo;
}
// Needs quest.fetch, so ask IsGathered first. Nine items for a quest that wants five count as
// five.
u32 CountGathered(const Player& player, const Quest& quest) {
    return std::min(player.sheet.inventory.Count(*quest.fetch), quest.count);
}

// All progress after acceptance passes through here. It may also fall: a gathered quest that was
// done opens again when the player gives items away.
void SetProgress(Player& player, const Quest& quest, u32 progress) {
    progress = std::min(progress, quest.count);
    // Without a change nothing is said, which keeps QuestStep quiet while the bags stay as they
    // are. At 5 of 5, another kill asks for 6, is cut to 5 and ends here.
    if (std::exchange(player.sheet.quests[quest.number].progress, progress) == progress) return;
    TellQuest(player, quest);
    TellMarkers(player);
    TellPlayer(player, CText(TEXT_QUEST_UPDATED, {{TEXT_CODED1, CText(quest.texts + QUEST_TEXT_NAME).Get()}}));
}

// Another one is followed in its place.
void TakeFromLog(Player& player, const Quest& quest) {
    // The entry must be erased or marked as rewarded before this call. Otherwise the search below
    // would still find the quest in the log and could make it the active one again.
    const bool wasActive = player.sheet.activeQuest == quest.number;
    if (wasActive) player.sheet.activeQuest = 0;
    player.session->Say(CharMsgQuestGone{.quest = quest.number});
    TellMarkers(player);
    const auto& quests = GetWorld(player).quests;
    // The first quest of the log in the world's order takes over. If none is left, activeQuest
    // stays 0.
    const auto next = std::ranges::find_if(quests, [&](const Quest& other) { return IsInLog(player, other); });
    if (wasActive && next != quests.end()) SetActive(player, next->number);
}

void Celebrate(Player& player, const Quest& quest) {
    constexpr u32 REWARD_SIMPLE = 4;
    CharMsgComplete complete{
        .kind = CHAR_COMPLETE_REWARD, .rewardCount = 4, .rewards = {REWARD_SIMPLE, quest.experience, quest.gold}};
    CText(TEXT_QUEST_FINISHED, {{TEXT_CODED1, CText(quest.texts + QUEST_TEXT_NAME).Get()}}).CopyTo(complete.notes);
    player.session->Say(complete);
}

void Hand(Player& player, const Stack& stack) {
    // A quest without an errand or a reward item comes here with an empty stack, and nothing is
    // said or given.
    if (!stack.kind) return;
    TellPlayer(player, CText(TEXT_RECEIVED, {{TEXT_CODED1, ItemGetName(*stack.kind, stack.quantity).Get()}}));
    ItemsGive(player, MakeItem(stack, player.sheet.build.primary));
}

// What he is to bring to somebody.
bool HandErrand(Player& player, const Quest& quest) {
    // Only quests with talkTo hand something out; for the others the stack is empty and the result
    // is true.
    const Stack errand{quest.talkTo ? quest.fetch : nullptr};
    // Room is checked before anything is given, so after a refusal the player has neither the item
    // nor the quest.
    if (errand.kind && !player.sheet.inventory.HasRoom(errand)) {
        Refuse(player, TEXT_BAGS_FULL);
        return false;
    }
    Hand(player, errand);
    return true;
}

// ---- The log ----

const Quest* FindInLog(Player& player, u32 number) {
    // The number comes from the client, so it may name no quest at all or one that is not in the
    // log. Both get the same refusal.
    const Quest* const quest = GetWorld(player).FindQuest(number);
    if (quest && IsInLog(player, *quest)) return quest;
    Refuse(player, TEXT_NO_SUCH_QUEST);
    return nullptr;
}

void OnAbandon(Player& player, const CharAskQuestAbandon& wish) {
    const Quest* const quest = FindInLog(player, wish.quest);
    if (!quest) return;
    // An errand's item goes back, while things the player has gathered himself stay with him.
    if (quest->talkTo && quest->fetch) ItemsConsume(player, {quest->fetch});
    // Without an entry the quest counts as offered again, provided the one before it is rewarded.
    // TakeFromLog relies on this having happened, and its new markers show the offer.
    player.sheet.quests.erase(quest->number);
    TakeFromLog(player, *quest);
}

void OnDetails(Player& player, const CharAskQuestDetails& wish) {
    if (const Quest* const quest = FindInLog(player, wish.quest)) TellDetails(player, *quest);
}

void OnActive(Player& player, const CharAskQuestActive& wish) {
    if (FindInLog(player, wish.quest)) SetActive(player, wish.quest);
}

void OnNone(Player& player, const CharAskQuestNone&) {
    SetActive(player, 0);
}

// One bit for each quest, 32 to a word: quest 70 is bit 6 of word 2. A quest's number must
// therefore stay below 32 times the length of the array.
void TellRewarded(const Player& player) {
    CharMsgQuestBits rewarded{.questCount = arrsize(rewarded.quests)};
    for (const Quest& quest : GetWorld(player).quests)
        if (QuestGetStage(player, quest) == QuestStage::REWARDED)
            rewarded.quests[quest.number / 32] |= 1u << quest.number % 32;
    player.session->Say(rewarded);
}

void TellAll(Player& player) {
    for (const Quest& quest : GetWorld(player).quests) {
        if (!IsInLog(player, quest)) continue;
        TellQuest(player, quest);
        // The client hears which quest is active only after it has been told the quest itself.
        if (player.sheet.activeQuest == quest.number) SetActive(player, quest.number);
    }
    TellRewarded(player);
    TellMarkers(player);
}

// The mark moves on to the nearest foe that is left.
void MoveMarker(const Player& player, const Quest& quest) {
    const Agent* next = nullptr;
    for (const auto& [id, agent] : player.zone->agents)
        if (agent.person == quest.defeat && agent.IsAlive() &&
            (!next || GetDistance(agent.point, player.agent->point) < GetDistance(next->point, player.agent->point)))
            next = &agent;
    // Noted even when nobody is left, so that TellQuest doesn't go back to an earlier foe.
    s_nextFoes[player][quest.number] = next ? next->id : 0;
    if (next)
        player.session->Say(CharMsgQuestMarker{.quest = quest.number,
                                               .marker = {next->point.x, next->point.y},
                                               .plane = player.zone->ground.GetPlane(next->point),
                                               .mapId = player.zone->map.id});
}

// A kill counts for every quest that names the fallen person, and for each member of the party who
// has that quest in his log.
void Fall(Agent& fallen, Agent&) {
    for (const Quest& quest : fallen.zone->realm.world.quests) {
        // A quest without a foe has a null defeat, which would otherwise match any fallen agent
        // that is no person.
        if (!quest.defeat || quest.defeat != fallen.person) continue;
        for (Player* const member : MembersFindAll(*fallen.zone))
            MemberGain(*member, [&quest](Player& player) {
                if (!IsInLog(player, quest)) return;
                SetProgress(player, quest, player.sheet.quests[quest.number].progress + 1);
                // Once the last foe has fallen, SetProgress has already pointed the marker at the
                // one who gives the reward, and it must not move back to a foe.
                if (QuestGetStage(player, quest) == QuestStage::OPEN) MoveMarker(player, quest);
            });
    }
}

const CGameModule s_module({GameReceive<OnAbandon>(), GameReceive<OnDetails>(), GameReceive<OnActive>(),
                            GameReceive<OnNone>()},
                           {.live = QuestStep, .arrive = TellAll, .fall = Fall});

// ---- The tale with which a campaign ends: who has missed some of it asks for it again ----

constexpr u32 TEXT_TELL_AGAIN = 62350;

// The first rewarded quest with credits whose reward came from this person. Null keeps the answer
// out of the talk.
const Quest* FindTale(const Player& player, const Person& person) {
    for (const Quest& quest : GetWorld(player).quests)
        if (quest.credits && quest.receiver == &person && QuestGetStage(player, quest) == QuestStage::REWARDED)
            return &quest;
    return nullptr;
}
void Tell(Player& player, const Quest& quest) {
    if (quest.credits) player.session->Say(MissionMsgCredits{.chapter = quest.credits});
}
// The choice uses the result of FindTale without a check, so it may run only where isOffered has
// just said yes.
const CTalkAnswer s_tale(
    {.label = TEXT_TELL_AGAIN,
     .choose = [](Player& player, const Person& person) { Tell(player, *FindTale(player, person)); },
     .isOffered = [](const Player& player, const Person& person) { return FindTale(player, person) != nullptr; }});

}  // namespace

// Without an entry the quest is offered if there is none before it or that one is rewarded;
// otherwise it comes later. The call for the one before goes back along the chain until it meets
// an entry or the first quest. With an entry, a count of 5 is open at 4 and done at 5.
QuestStage QuestGetStage(const Player& player, const Quest& quest) {
    const auto found = player.sheet.quests.find(quest.number);
    if (found == player.sheet.quests.end()) {
        const Quest* const before = GetWorld(player).FindQuest(quest.after);
        return !before || QuestGetStage(player, *before) == QuestStage::REWARDED ? QuestStage::OFFERED
                                                                                 : QuestStage::LATER;
    }
    // Asked before the progress, since a rewarded quest has usually reached its count and would
    // pass for done.
    if (found->second.isRewarded) return QuestStage::REWARDED;
    return found->second.progress < quest.count ? QuestStage::OPEN : QuestStage::DONE;
}

CText QuestDescribe(const Quest& quest) {
    CText text(quest.texts + QUEST_TEXT_DESCRIPTION);
    text.Add(TEXT_REWARD, {{TEXT_NUM1, quest.experience}, {TEXT_NUM2, quest.gold}});
    if (quest.reward.kind) text.Add(TEXT_REWARD_ITEM, {{TEXT_CODED1, ItemGetName(*quest.reward.kind).Get()}});
    return text;
}

// Works for the thanks and the received text only. For those who have solved the mission both move
// on by 2: 4 becomes 6, and 5 becomes 7. Any other text would land on one that means something
// else.
u32 QuestGetAnswer(const Player& player, const Quest& quest, EQuestText text) {
    const bool isSolved = AchievementHas(player, quest.solved);
    return quest.texts + text + (isSolved ? QUEST_TEXT_SOLVED - QUEST_TEXT_THANKS : 0);
}

bool QuestAccept(Player& player, const Quest& quest) {
    // Comes first, so that a refusal leaves the log as it was.
    if (!HandErrand(player, quest)) return false;
    // What he has already is no news later on.
    player.sheet.quests[quest.number] = {.progress = IsGathered(quest) ? CountGathered(player, quest) : 0};
    // Needs the entry written above, because TellDetails reads the progress from it.
    TellQuest(player, quest);
    SetActive(player, quest.number);
    TellMarkers(player);
    return true;
}

void QuestReward(Player& player, const Quest& quest) {
    Hand(player, quest.reward);
    // From here on the quest is out of the log. QuestStep no longer counts the items that are
    // taken below, which would open the quest again, and TakeFromLog cannot choose it as the next
    // to follow.
    player.sheet.quests[quest.number].isRewarded = true;
    TellRewarded(player);
    if (IsGathered(quest)) ItemsConsume(player, {quest.fetch, quest.count});
    ItemsAddGold(player, static_cast<i32>(quest.gold));
    BuildGainExperience(player, quest.experience);
    TakeFromLog(player, quest);
    Celebrate(player, quest);
    Tell(player, quest);
}

// Goes through all the errands and talks in the log, so one talk can finish several quests. The
// last that fits this person is returned, or null.
const Quest* QuestOnTalk(Player& player, const Person& person) {
    const Quest* done = nullptr;
    for (const Quest& quest : GetWorld(player).quests) {
        if (!quest.talkTo || !IsInLog(player, quest)) continue;
        const bool isDone = QuestGetStage(player, quest) == QuestStage::DONE;
        // Only an open quest can have lost its item, since the item is taken when the talk makes
        // the quest done.
        const bool hasLost = !isDone && quest.fetch && !player.sheet.inventory.Count(*quest.fetch);
        if (hasLost && quest.giver == &person) HandErrand(player, quest);
        // Still skipped right after a new item was handed out, because hasLost was worked out
        // before. The errand then counts at the next talk.
        if (quest.talkTo != &person || hasLost) continue;
        // Already delivered: the quest is returned so that its answer can be heard again, but
        // nothing is taken or counted.
        if (isDone) {
            done = &quest;
            continue;
        }
        if (quest.fetch) ItemsConsume(player, {quest.fetch});
        // One talk is enough whatever the count is, so the progress jumps to its end.
        SetProgress(player, quest, quest.count);
        done = &quest;
    }
    return done;
}

// Counts the bags afresh each time and adds nothing up, so items that are used or given away lower
// the progress too.
void QuestStep(Player& player) {
    for (const Quest& quest : GetWorld(player).quests)
        if (IsGathered(quest) && IsInLog(player, quest)) SetProgress(player, quest, CountGathered(player, quest));
}

/*
 * Holds the client's copy of the quests, the mission's objectives and the blurbs, all in
 * CharGetState().quests. Server messages reach the On... handlers, which change that copy first
 * and then broadcast a UI message; the CharCli... getters read from the same copy. Requests go the
 * other way: details and abandoning only send a message and leave the copy as it is, while setting
 * or clearing the active quest changes it at once and then tells the server. Quests and objectives
 * stay sorted by id, which every lookup needs; blurbs stay in order of arrival.
 */
#include "Game/Char/CharCliQuest.h"

#include <algorithm>
#include <cmath>

#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharInternal.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Char/CharWire.h"
#include "Game/Mission/MsCli.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/NetGame.h"

constexpr u32 BLURB_CLEAR = 2;
constexpr u32 MAX_BLURBS = 100;

// ---- Quests ----

template <class T>
static T* FindById(std::vector<T>& all, u32 T::*id, u32 value) {
    // A binary search, so the vector must be sorted by the same id. The pointer it yields holds
    // only until something is inserted or erased.
    const auto it = std::lower_bound(all.begin(), all.end(), value, [&](const T& each, u32 v) { return each.*id < v; });
    return it != all.end() && (*it).*id == value ? &*it : nullptr;
}

// Inserts where the search stops, which keeps the order: with ids 3, 7 and 9, a new 5 goes in
// before 7. Apart from its id, a new entry has default values, and the caller fills in the rest.
template <class T>
static T& EnsureById(std::vector<T>& all, u32 T::*id, u32 value) {
    if (T* const known = FindById(all, id, value)) return *known;
    const auto place =
        std::lower_bound(all.begin(), all.end(), value, [&](const T& each, u32 v) { return each.*id < v; });
    T& added = *all.insert(place, T{});
    added.*id = value;
    return added;
}

// Null for an unknown id. The handlers use this one and refuse what they can't find, while calls
// from the client's side go through GetQuest, which asserts.
static CQuest* FindQuest(u32 quest) {
    return FindById(CharGetState().quests.quests, &CQuest::quest, quest);
}

static CQuest& GetQuest(u32 challenge) {
    CQuest* const quest = FindQuest(challenge);
    if (!quest) ASSERT_FAIL("context->challengeSortArray.Find(challenge)");
    return *quest;
}

static void PostQuest(TUiMsg<const UiMsgQuest&> uiMsg, const CQuest& quest) {
    const UiMsgQuest msg{quest.quest, quest.marker, quest.mapId};
    FrameBroadcastMsg(uiMsg, &msg);
}

// The index is the caller's place in the list and starts at 0. Quests come in ascending order of
// id; one that is added or removed between two calls shifts the places after it.
i32 CharCliQuestEnum(u32* index) {
    const auto& quests = CharGetState().quests.quests;
    return *index < quests.size() ? static_cast<i32>(quests[(*index)++].quest) : QUEST_NONE;
}

void CharCliQuestGetInfo(u32 questId, CharQuestInfo* info) {
    const CQuest& quest = GetQuest(questId);
    *info = {CharGetText(quest.category), CharGetText(quest.name), quest.flags};
}

// The output is filled in either case; only the result tells whether OnQuestDetails has been here
// for this quest.
bool CharCliQuestGetDetails(u32 questId, CharQuestDetails* details) {
    const CQuest& quest = GetQuest(questId);
    *details = {CharGetText(quest.description), CharGetText(quest.tasks), CharGetText(quest.location),
                quest.detailsMapId};
    return quest.flags & QUEST_HAS_DETAILS;
}

void CharCliQuestRequestDetails(u32 questId) {
    GcSendMessage(CharAskQuestDetails{.quest = GetQuest(questId).quest});
}

// The quest stays in the list, and active if it was, until OnQuestGone takes it out.
void CharCliQuestAbandon(u32 questId) {
    GcSendMessage(CharAskQuestAbandon{.quest = GetQuest(questId).quest});
}

bool CharCliQuestGetActive(u32* questId, MarkerPoint* marker, u32* mapId) {
    // Without an active quest the outputs are still written, with the defaults of an empty quest,
    // and the result is false.
    static const CQuest s_none;
    const CQuest* const active = FindQuest(CharGetState().quests.active);
    const CQuest& quest = active ? *active : s_none;
    if (questId) *questId = quest.quest;
    if (marker) *marker = quest.marker;
    if (mapId) *mapId = quest.mapId;
    return active;
}

// The lookup comes first, so that an unknown id asserts before the active quest changes. The UI
// hears of a marker only if one is placed; otherwise the server is told that it's lacking.
void CharCliQuestSetActive(u32 questId) {
    const CQuest& quest = GetQuest(questId);
    CharGetState().quests.active = questId;
    const bool hasMarker = quest.marker.IsPlaced();
    if (hasMarker) PostQuest(UI_MSG_QUEST_MARKER, quest);
    GcSendMessage(CharAskQuestActive{.quest = questId, .hasNoMarker = !hasMarker});
}

// QUESTS stands for no active quest, here and in the server's message alike.
void CharCliQuestClearActive() {
    CharGetState().quests.active = QUESTS;
    FrameBroadcastMsg(UI_MSG_QUEST_ACTIVE_CLEARED);
    GcSendMessage(CharAskQuestNone{});
}

// ---- Objectives and blurbs ----

i32 CharCliObjectiveEnum(u32* index) {
    const auto& objectives = CharGetState().quests.objectives;
    return *index < objectives.size() ? static_cast<i32>(objectives[(*index)++].objective) : QUEST_NONE;
}

void CharCliObjectiveGet(u32 objectiveId, CharObjective* data) {
    const CObjective* const objective = FindById(CharGetState().quests.objectives, &CObjective::objective, objectiveId);
    ASSERT(objective);
    *data = {CharGetText(objective->text), objective->flags};
}

u32 CharCliGetObjectiveCount() {
    return CharGetState().quests.objectiveCount;
}

u32 CharCliGetObjectiveValue() {
    return CharGetState().quests.objectiveValue;
}

// The text points into the stored line. The next blurb may clear, shift or reallocate the list, so
// use or copy the text before then.
bool CharCliEnumBlurbs(u32* index, CharBlurb* blurb) {
    const auto& blurbs = CharGetState().quests.blurbs;
    if (*index >= blurbs.size()) return false;
    const CBlurb& next = blurbs[(*index)++];
    *blurb = {next.text.c_str(), next.flags};
    return true;
}

// ---- What the server says of quests ----

static MarkerPoint TakePoint(const f32 (&point)[2], u32 plane) {
    // One coordinate that isn't finite is enough to give a default point instead.
    if (!std::isfinite(point[0]) || !std::isfinite(point[1])) return {};
    return {point[0], point[1], plane, 0};
}

// Serves new and known quests alike, with the same UI message. Description, tasks and location are
// left alone, so the flag that vouches for them has to outlive the update.
static void OnQuest(const CharMsgQuest& msg) {
    CQuest& quest = EnsureById(CharGetState().quests.quests, &CQuest::quest, msg.quest);
    // The details have a message of their own.
    quest.flags = (msg.flags & ~QUEST_HAS_DETAILS) | (quest.flags & QUEST_HAS_DETAILS);
    quest.category = msg.category;
    quest.name = msg.name;
    quest.marker = TakePoint(msg.marker, msg.plane);
    quest.mapId = msg.mapId;
    PostQuest(UI_MSG_QUEST_UPDATED, quest);
}

static void OnQuestDetails(const CharMsgQuestDetails& msg) {
    CQuest* const quest = FindQuest(msg.quest);
    if (!quest) return (void)CharRefuse("quest", msg.quest);
    quest->flags |= QUEST_HAS_DETAILS;
    quest->description = msg.description;
    quest->tasks = msg.tasks;
    quest->location = msg.location;
    quest->detailsMapId = msg.mapId;
    CharPost(UI_MSG_QUEST_DETAILS, msg.quest);
}

static void OnQuestGone(const CharMsgQuestGone& msg) {
    CharQuests& quests = CharGetState().quests;
    // A quest that isn't in the list is passed over silently, not refused. The active quest is
    // reset before either message goes out, so a listener that asks for it doesn't get the removed
    // one.
    if (!std::erase_if(quests.quests, [&](const CQuest& quest) { return quest.quest == msg.quest; })) return;
    const bool wasActive = quests.active == msg.quest;
    if (wasActive) quests.active = QUESTS;
    CharPost(UI_MSG_QUEST_REMOVED, msg.quest);
    if (wasActive) FrameBroadcastMsg(UI_MSG_QUEST_ACTIVE_CLEARED);
}

static void OnQuestActive(const CharMsgQuestActive& msg) {
    u32& active = CharGetState().quests.active;
    if (msg.quest == QUESTS) {
        active = QUESTS;
        return FrameBroadcastMsg(UI_MSG_QUEST_ACTIVE_CLEARED);
    }
    const CQuest* const quest = FindQuest(msg.quest);
    if (!quest) return (void)CharRefuse("quest", msg.quest);
    // Set only once the quest is found: a refused message leaves the former one active.
    active = msg.quest;
    PostQuest(UI_MSG_QUEST_ACTIVE_SET, *quest);
}

static void OnQuestMarker(const CharMsgQuestMarker& msg) {
    CQuest* const quest = FindQuest(msg.quest);
    if (!quest) return (void)CharRefuse("quest", msg.quest);
    quest->marker = TakePoint(msg.marker, msg.plane);
    quest->mapId = msg.mapId;
    PostQuest(UI_MSG_QUEST_MARKER_SET, *quest);
}

// ---- What it says of everything else ----

static void OnObjective(const CharMsgObjective& msg) {
    auto& objectives = CharGetState().quests.objectives;
    // Has to be asked before EnsureById, which adds the objective and would make it look known.
    const bool isNew = !FindById(objectives, &CObjective::objective, msg.objective);
    CObjective& objective = EnsureById(objectives, &CObjective::objective, msg.objective);
    std::u16string text = msg.text;
    const bool isTextNew = objective.text != text;
    // True only on the step to completed, so it's worked out before the flags are overwritten.
    // From 1 to 3 it gives 3 & ~1 & 2 = 2; from 3 to 3 it gives 0.
    const bool isCompleted = msg.flags & ~objective.flags & OBJECTIVE_COMPLETED;
    objective.text = std::move(text);
    objective.flags = msg.flags;
    // A new objective posts this one message, even if it arrives completed: text and flags travel
    // along. A known one may post both of those below, or none.
    if (isNew) {
        const UiMsgObjective added{msg.objective, CharGetText(objective.text), msg.flags};
        return FrameBroadcastMsg(UI_MSG_OBJECTIVE_ADDED, &added);
    }
    if (isTextNew) CharPost(UI_MSG_OBJECTIVE_CHANGED, msg.objective);
    if (isCompleted) CharPost(UI_MSG_OBJECTIVE_COMPLETED, msg.objective);
}

static void OnObjectiveValues(const CharMsgObjectiveValues& msg) {
    CharGetState().quests.objectiveCount = msg.count;
    CharGetState().quests.objectiveValue = msg.value;
    CharPost(UI_MSG_OBJECTIVE_VALUES_CHANGED, msg.count, msg.value);
}

static void OnBlurb(const CharMsgBlurb& msg) {
    std::vector<CBlurb>& blurbs = CharGetState().quests.blurbs;
    std::u16string text = msg.text;
    // An empty text is an order to clear the list, whatever the flags say.
    if (text.empty()) {
        blurbs.clear();
        return FrameBroadcastMsg(UI_MSG_BLURBS_CLEARED);
    }
    if (msg.flags & BLURB_CLEAR) blurbs.clear();
    // At 100 lines the oldest makes room. Only one is added at a time, so the test for equality is
    // enough.
    if (blurbs.size() == MAX_BLURBS) blurbs.erase(blurbs.begin());
    // The clear bit is an instruction and isn't stored, but the broadcast below still carries it.
    // That broadcast reads the text from the list, as the local string has been moved from.
    blurbs.push_back({msg.flags & ~BLURB_CLEAR, std::move(text)});
    const UiMsgBlurb blurb{blurbs.back().text.c_str(), msg.flags};
    FrameBroadcastMsg(UI_MSG_BLURB_ADDED, &blurb);
}

static void OnComplete(const CharMsgComplete& msg) {
    // Indexed by the kind of the message, so the order here must follow the values of the kinds.
    constexpr TUiMsg<const UiMsgComplete&> UI_MSGS[] = {
        UI_MSG_QUEST_COMPLETE, UI_MSG_QUEST_COMPLETE_REWARD, UI_MSG_QUEST_COMPLETE_MISSION_MEDAL,
        UI_MSG_QUEST_COMPLETE_MISSION_NON_MEDAL, UI_MSG_QUEST_COMPLETE_OBJECTIVES};
    const u32 world = MissionCliGetMapWorld();
    const bool isMedalWorld = world == 2 || world == 4 || world == 5;
    // A medal needs world 2, 4 or 5, a plain mission world 0 or 1; the other kinds fit anywhere.
    const bool fits =
        msg.kind == CHAR_COMPLETE_MISSION_MEDAL ? isMedalWorld : msg.kind != CHAR_COMPLETE_MISSION || world <= 1;
    // The count is in array elements, four to a reward: 8 makes two rewards, 6 is refused.
    if (!fits || msg.rewardCount % 4) return (void)CharRefuse("completion", msg.kind);
    CharReward rewards[arrsize(msg.rewards) / 4];
    // Copies the whole array, used or not; the count passed on tells the listener how many rewards
    // are real.
    std::memcpy(rewards, msg.rewards, sizeof rewards);
    const u32 result = msg.kind == CHAR_COMPLETE_MISSION_MEDAL ? msg.medal : msg.flags;
    const UiMsgComplete complete{GameShowText(msg.notes), msg.rewardCount / 4, rewards, result, msg.gained};
    FrameBroadcastMsg(UI_MSGS[msg.kind], &complete);
}

// Lists each request sent and each handler defined above; a new one needs its entry here too.
static const CMsgModule s_messages(MSG_CHANNEL_GAME,
                                   {MsgSend<CharAskQuestDetails>(), MsgSend<CharAskQuestAbandon>(),
                                    MsgSend<CharAskQuestActive>(), MsgSend<CharAskQuestNone>()},
                                   {MsgReceive<OnQuest>(), MsgReceive<OnQuestDetails>(), MsgReceive<OnQuestGone>(),
                                    MsgReceive<OnQuestActive>(), MsgReceive<OnQuestMarker>(), MsgReceive<OnObjective>(),
                                    MsgReceive<OnObjectiveValues>(), MsgReceive<OnBlurb>(), MsgReceive<OnComplete>()});

/*
 * Runs one mission as a row of tasks, with its state in one Mine for each zone. Prepare sets out
 * the things, and their handlers act only while IsTurnOf says that their task is on. Lighting the
 * lamps ends its task at once; the water and the flying stone set endsAt, and Pass ends those
 * tasks when the time has come. Fall ends the last one with the digger's death. Every step goes
 * through FinishTask, and Hold builds what the clients see from the Mine alone.
 */
#include <cmath>

#include "Game/Mission/MissionWire.h"
#include "Realm/Game/Bundles.h"
#include "Realm/Game/Companions.h"
#include "Realm/Game/Facts.h"
#include "Realm/Game/Gadgets.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Minds.h"
#include "Realm/Game/Missions.h"
#include "Realm/Game/Scores.h"
#include "Realm/Realm.h"
#include "Text/ConstEffectWire.h"

// The salt mine: lamps to light, water to let out, a wall to break, and the one who waits behind it. One task follows
// the other.

namespace {

constexpr u32 SALT_MINE = 3;
constexpr u32 LAMPS = 3;
constexpr char16_t CASK[] = u"OilCask";  // that holds enough for them
constexpr char16_t FLASK[] = u"LampOil";
constexpr const char16_t *MINER = u"Miner", *DIGGER = u"Digger";  // who waits behind the wall
constexpr f32 WATER_SECONDS = 15, FLIGHT_SECONDS = 1.5f;
constexpr f32 MAP_TITLE_SECONDS = 2;

// The values are the order of play, and the code compares them with < and >. TASKS, here 4, is
// also the state after the last task.
enum ETask : u32 { TASK_LAMPS, TASK_WATER, TASK_WALL, TASK_DIGGER, TASKS };
enum ETaskText : u32 { TEXT_TASK, TEXT_TITLE, TEXT_LETTER, TASK_TEXTS };
// The title of the wall task is 62180 + 2 * 3 + 1 = 62187. Four tasks fill 62180 to 62191, right
// up to TEXT_LAMP, so a fifth would run into the texts of the gadgets.
constexpr u32 TEXT_TASKS = 62180;  // + task * TASK_TEXTS + ETaskText
constexpr u32 TEXT_LAMP = 62192, TEXT_WINCH = 62193, TEXT_THROWER = 62194, TEXT_WALL = 62195;
constexpr u32 TEXT_NOTHING_TO_DO = 62196, TEXT_WATER = 62197, TEXT_WATER_SINKS = 62198, TEXT_WATER_GONE = 62199,
              TEXT_BAD_AIR = 62200, TEXT_NO_OIL = 62058;

// The task only ever goes up, one step at a time in FinishTask.
struct Mine {
    u32 task = TASK_LAMPS;
    u32 lit = 0;     // lamps
    f64 endsAt = 0;  // what is going on: the water sinks, or the stone flies; 0: nothing
    // Kept as an id and looked up when needed. It is good from Prepare until BreakWall removes the
    // wall.
    u32 wall = 0;    // agent
    // Set by the first player to arrive, so that those who come later don't call the foes again.
    bool hasFoes = false;
};
const TState<Mine> s_mines;      // of zones
const TState<f64> s_announceAt;  // of players: when the newcomer can read what the task is; 0: he has

// Says the same task in two ways: as a title across the screen and as a headline with a letter. It
// serves the whole zone when a task begins and a single newcomer from Pass.
void Announce(const Audience& audience, u32 task) {
    // FinishTask comes here after the last task too, with a number that has no texts.
    if (task >= TASKS) return;  // all is done
    constexpr u32 HEADLINE = 1, INSTEAD_OF_ALL = 2;
    constexpr f32 TITLE_SECONDS = 4;
    const u32 texts = TEXT_TASKS + task * TASK_TEXTS;
    MissionMsgLabel title{.codedTitle = {}, .codedSubtitle = {}, .isHeader = 0, .seconds = TITLE_SECONDS, .color = 0};
    CText(texts + TEXT_TITLE).CopyTo(title.codedTitle);
    SayTo(audience, title);
    CharMsgBlurb headline{.flags = HEADLINE | INSTEAD_OF_ALL}, letter;
    CText(texts + TEXT_TITLE).CopyTo(headline.text);
    CText(texts + TEXT_LETTER).CopyTo(letter.text);
    SayTo(audience, headline);
    SayTo(audience, letter);
}

void Notify(const CZone& zone, u32 text) {
    MissionMsgNotify notice{.codedText = {}};
    CText(text).CopyTo(notice.codedText);
    zone.Say(notice);
}

// Two miners and the spirit of a lamp come to the light and fight beside the party.
void CallHelpers(Player& player) {
    // The miner is called twice. Each key must exist in the world, since the result of FindPerson
    // is used unchecked.
    for (const char16_t* const key : {MINER, MINER, u"LampSpirit"})
        CompanionCall(player, *player.zone->realm.world.FindPerson(key));
}

// Stops the clock before the next task begins. With the old endsAt left in place, IsTurnOf would
// refuse the next thing and Pass would end that task at once.
void FinishTask(CZone& zone) {
    Mine& mine = s_mines[zone];
    mine.endsAt = 0;
    Announce(zone.GetAudience(), ++mine.task);
}

// ---- Its things ----

bool IsTurnOf(const Player& player, ETask task) {
    // Refuses as well while the clock runs. The winch's task lasts until the water is gone, and in
    // that time a second pull must not start the clock again.
    const Mine& mine = s_mines[*player.zone];
    const bool isTurn = mine.task == task && !mine.endsAt;
    if (!isTurn) Refuse(player, TEXT_NOTHING_TO_DO);
    return isTurn;
}

// Declared early because the gadgets name their handlers and Light in turn places a gadget.
void Light(Player& player, Agent& lamp);
void LightWith(Player& player, Agent& lamp, u32 itemId);
void OpenSluice(Player& player, Agent& winch);
void Throw(Player& player, Agent& thrower);

const Gadget DARK_LAMP{.modelFileId = FILE_PROPS + PROP_DARK_LAMP, .name = TEXT_LAMP, .use = Light, .take = LightWith};
const Gadget LIT_LAMP{.modelFileId = FILE_PROPS + PROP_LAMP, .name = TEXT_LAMP, .flags = 0};
const Gadget WINCH{.modelFileId = FILE_PROPS + PROP_WELL, .name = TEXT_WINCH, .use = OpenSluice};
const Gadget THROWER{.modelFileId = FILE_PROPS + PROP_THROWER, .name = TEXT_THROWER, .use = Throw};
const Gadget WALL{.modelFileId = FILE_PROPS + PROP_BOULDER, .name = TEXT_WALL, .flags = 0, .scale = 180};

// The cask in the player's hands goes before a flask from his bags. False means that he has
// neither, and nothing has been used up.
bool TakeOil(Player& player) {  // also from his bags
    if (BundleUse(*player.agent, CASK)) return true;
    const Stack flask{player.zone->realm.world.FindItem(FLASK), 1};
    if (!player.sheet.inventory.Count(*flask.kind)) return false;
    ItemsConsume(player, flask);
    return true;
}

void Light(Player& player, Agent& lamp) {
    CZone& zone = *player.zone;
    // The turn is checked before the oil, so that a refusal costs none.
    if (!IsTurnOf(player, TASK_LAMPS)) return;
    if (!TakeOil(player)) return Refuse(player, TEXT_NO_OIL);
    // The lit lamp is placed first, since its point is read from the dark one, which must not be
    // touched after Remove.
    GadgetPlace(zone, LIT_LAMP, lamp.point);
    zone.Remove(lamp);
    // The first and second lamp end here; the third brings the count to LAMPS and goes on to
    // finish the task.
    if (++s_mines[zone].lit < LAMPS) return;
    CallHelpers(player);
    FinishTask(zone);
}

void LightWith(Player& player, Agent& lamp, u32 itemId) {
    const std::optional<Place> place = ItemsReach(player, itemId);
    if (!place) return;
    if (player.sheet.inventory.At(*place)->kind.key != FLASK) return Refuse(player, TEXT_CANNOT_USE);
    // The chosen flask only has to be of the right kind. Light looks for the oil itself, so a cask
    // in the player's hands is still used first.
    Light(player, lamp);
}

void OpenSluice(Player& player, Agent& winch) {
    CZone& zone = *player.zone;
    if (!IsTurnOf(player, TASK_WATER)) return;
    // The task stays TASK_WATER for these 15 seconds; Pass finishes it afterwards.
    s_mines[zone].endsAt = zone.now + WATER_SECONDS;
    MissionCallFoes(player);  // the noise has woken others
    GadgetOpen(winch);
}

void Throw(Player& player, Agent& thrower) {
    CZone& zone = *player.zone;
    if (!IsTurnOf(player, TASK_WALL)) return;
    // The wall is sure to be there: only BreakWall removes it, and that happens at the end of this
    // same task.
    const Coord2f wall = zone.Find(s_mines[zone].wall)->point;
    // The clients get the same flight time below, so the wall breaks just as the stone arrives.
    s_mines[zone].endsAt = zone.now + FLIGHT_SECONDS;
    zone.Say(GadgetMsgEvent{.agentId = thrower.id,
                            .event = GADGET_EVENT_PROJECTILE,
                            .value = EFFECT_FIRE_BALL,
                            .seconds = FLIGHT_SECONDS,
                            .point = {wall.x, wall.y}});
    zone.Say(GadgetMsgEvent{.agentId = thrower.id, .event = GADGET_EVENT_LAUNCH});
    GadgetDisable(thrower);
}

// ---- What happens there ----

void Prepare(CZone& zone) {
    if (zone.map.id != SALT_MINE) return;
    const CSection& mission = *MissionFind(zone);
    // A point takes two numbers, so lamps 0, 1 and 2 are read from positions 0, 2 and 4 of the
    // list.
    for (u32 lamp = 0; lamp < LAMPS; ++lamp)
        GadgetPlace(zone, DARK_LAMP, mission.Point(u"Lamps", 2 * lamp));
    // Made with one measure for each lamp.
    BundleLay(zone, MakeItem({zone.realm.world.FindItem(CASK), LAMPS}, 0), mission.Point(u"Cask"));
    GadgetPlace(zone, WINCH, mission.Point(u"Winch"));
    const Coord2f wall = mission.Point(u"Wall"), thrower = mission.Point(u"Thrower");
    s_mines[zone].wall = GadgetPlace(zone, WALL, wall).id;
    // Turns the thrower towards the wall. With the wall straight along x the angle is 0, straight
    // along y it is a quarter turn.
    GadgetPlace(zone, THROWER, thrower, std::atan2(wall.y - thrower.y, wall.x - thrower.x));
}

void Welcome(Player& player) {
    CZone& zone = *player.zone;
    if (zone.map.id != SALT_MINE) return;
    if (!std::exchange(s_mines[zone].hasFoes, true)) MissionCallFoes(player);
    const auto isMiner = [](const auto& entry) { return entry.second.person && entry.second.person->key == MINER; };
    // The helpers come when the lamps are lit, so before that nobody is missing. The test for a
    // miner keeps a second player from calling them twice.
    if (s_mines[zone].task > TASK_LAMPS && std::ranges::none_of(zone.agents, isMiner))
        CallHelpers(player);  // who had gone with the last of the party
    s_announceAt[player] = zone.now + MAP_TITLE_SECONDS;
}

void BreakWall(CZone& zone) {
    constexpr f32 SHAKE = 14, SHAKE_SECONDS = 2;
    constexpr u32 FADE_MS = 3000;
    // The wall must still be in the zone, and its point is needed for the shaking before it is
    // removed.
    Agent& wall = *zone.Find(s_mines[zone].wall);
    zone.Say(CharMsgShake{.amplitude = SHAKE, .seconds = SHAKE_SECONDS, .point = {wall.point.x, wall.point.y}});
    zone.Remove(wall);
    Notify(zone, TEXT_BAD_AIR);
    for (const Agent* const digger : MindsCall(zone, DIGGER)) {
        // Made invisible first and then faded in over three seconds, so that he seems to step out
        // of the dust.
        zone.SayEvent(*digger, {.event = CHAR_EVENT_FADE, .number = 0});
        zone.SayEvent(*digger, {.event = CHAR_EVENT_FADE, .value = FADE_MS, .number = 1});
    }
}

// While the zone is empty nothing moves on. A time that runs out meanwhile takes effect once a
// player is back.
void Pass(CZone& zone, f32) {
    if (zone.map.id != SALT_MINE || zone.GetPlayers().empty()) return;
    Mine& mine = s_mines[zone];
    for (Player* const player : zone.GetPlayers()) {
        f64& announceAt = s_announceAt[*player];
        if (!announceAt || zone.now < announceAt) continue;
        // The 0 marks this player as told, until Welcome sets a new time.
        announceAt = 0;
        Announce({player}, mine.task);
    }
    // Only the water and the wall ever set endsAt, so whatever is not the wall below is the water.
    if (!mine.endsAt || zone.now < mine.endsAt) return;
    if (mine.task == TASK_WALL)
        BreakWall(zone);
    else
        Notify(zone, TEXT_WATER_GONE);
    FinishTask(zone);
}

// The digger is called only when the wall breaks, so his task is the one that is on. FinishTask
// raises the number to TASKS, which Hold shows as everything completed, and then the mission
// itself ends.
void Fall(Agent& fallen, Agent&) {
    CZone& zone = *fallen.zone;
    if (zone.map.id != SALT_MINE || !fallen.person || fallen.person->key != DIGGER) return;
    FinishTask(zone);
    MissionComplete(zone);
}

// ---- What everybody knows ----

void ListTask(CFacts& facts, u32 task) {
    constexpr u32 WITH_BULLET = 1, COMPLETED = 2;
    const Mine& mine = s_mines[facts.zone];
    // Numbered from 1. Tasks below the current one are ticked off: during the wall task, 2, the
    // lamps and the water are.
    CharMsgObjective objective{.objective = task + 1, .flags = WITH_BULLET | (task < mine.task ? COMPLETED : 0u)};
    CText(TEXT_TASKS + task * TASK_TEXTS + TEXT_TASK, {{TEXT_NUM1, mine.lit}, {TEXT_NUM2, LAMPS}})
        .CopyTo(objective.text);
    facts.Say(objective, CharMsgObjective{.objective = task + 1});
}

void ListPlace(CFacts& facts, u32 task) {  // where it begins
    constexpr u32 FIRST_MARK = 16;
    // In the order of ETask, one place for each task. Hold asks only for tasks below TASKS.
    static constexpr const char16_t* PLACES[TASKS] = {u"Cask", u"Winch", u"Thrower", u"Wall"};
    const CZone& zone = facts.zone;
    const Coord2f point = MissionFind(zone)->Point(PLACES[task]);
    CharMsgMarker mark{.marker = FIRST_MARK + task,
                       .point = {point.x, point.y},
                       .plane = zone.ground.GetPlane(point),
                       .flags = MAP_MARKER_UNEXPLORED | MAP_MARKER_SHOWN,
                       .iconFileId = MissionFind(zone)->Number(u"Sign")};
    CText(TEXT_TASKS + task * TASK_TEXTS + TEXT_TITLE).CopyTo(mark.tip);
    facts.Say(mark, CharMsgMarkerGone{.marker = mark.marker});
}

// The bar starts full and runs down by itself at 1/15 a second. The first message is the same at
// every call and only news depends on the time: with 6 seconds left it starts at 0.4.
void ListWater(CFacts& facts, f64 endsAt) {
    MissionMsgProgress water{.progressId = 1,
                             .word = 0,
                             .codedContent = {},
                             .codedTooltip = {},
                             .colorId = 1,
                             .rate = -1 / WATER_SECONDS,
                             .value = 1,
                             .colorA = 0xFF3070B0,
                             .colorB = 0xFF60A0E0};
    CText(TEXT_WATER).CopyTo(water.codedContent);
    CText(TEXT_WATER_SINKS).CopyTo(water.codedTooltip);
    MissionMsgProgress news = water;
    news.value = static_cast<f32>(endsAt - facts.zone.now) / WATER_SECONDS;
    facts.Say(water, MissionMsgProgressGone{.progressId = 1}, news);
}

// The fallen see everything in grey, which it would replace.
void ListAir(CFacts& facts) {
    constexpr u32 NONE = 0, BAD_AIR = 2;
    const u32 task = s_mines[facts.zone].task;
    // The air turns bad when the wall breaks. A player who has no agent yet is not taken for a
    // fallen one.
    if (task < TASK_DIGGER || (facts.player.agent && !facts.player.agent->IsAlive())) return;
    // After the digger's death the effect is still sent, but as NONE, which clears the screen.
    const CharMsgWindow air{
        .window = CHAR_WINDOW_SCREEN_EFFECT, .words = {task == TASK_DIGGER ? BAD_AIR : NONE}, .strength = 0.7f};
    facts.SayPassing(air, air);
}

void Hold(CFacts& facts) {
    constexpr u32 EARTHY = 0xFF4A3020;
    if (facts.zone.map.id != SALT_MINE) return;
    const Mine& mine = s_mines[facts.zone];
    // Finished tasks and the current one are listed, later ones stay hidden. When all is done the
    // second condition stops the loop at the last task.
    for (u32 task = 0; task <= mine.task && task < TASKS; ++task)
        ListTask(facts, task);
    if (mine.task < TASKS) ListPlace(facts, mine.task);
    if (mine.task == TASK_WATER && mine.endsAt) ListWater(facts, mine.endsAt);
    ListAir(facts);
    for (const auto& [id, agent] : facts.zone.agents)
        if (agent.person && agent.person->key == DIGGER)
            facts.SayOf(CharMsgEvent{.agentId = id, .event = CHAR_EVENT_TINT, .value = EARTHY},
                        {.agentId = id, .event = CHAR_EVENT_TINT});
}

// The hooks are not bound to a map, so each of them checks for SALT_MINE itself. The handlers of
// the gadgets need no such check, because Prepare places them only there.
const CGameModule s_module({}, {.begin = Prepare, .pass = Pass, .arrive = Welcome, .fall = Fall, .hold = Hold});

}  // namespace

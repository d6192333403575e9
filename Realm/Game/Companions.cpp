#include "Realm/Game/Companions.h"

#include <cmath>

#include "Base/Str.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharConst.h"
#include "Game/Item/ItemWire.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Bundles.h"
#include "Realm/Game/Facts.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Looks.h"
#include "Realm/Game/Members.h"
#include "Realm/Game/Mercenaries.h"
#include "Realm/Game/Minds.h"
#include "Realm/Game/Talk.h"
#include "Realm/Game/Unlocks.h"
#include "Realm/Game/Walking.h"
#include "Realm/Realm.h"
#include "Text/ConstMission.h"

namespace {

constexpr u32 HERO_UNLOCKED = 2;

bool Has(const Player& player, const Person& person) {
    return std::ranges::count(player.sheet.companions, person.number);
}

// Every player has heroes of his own, but a henchman is one man.
bool IsTaken(const Player& player, const Person& person) {
    return std::ranges::any_of(PartyGetMembers(*player.party), [&](const Player* member) {
        return (member == &player || !person.hero) && Has(*member, person);
    });
}

void TellHero(CGameSession& session, const Agent& hero) {
    const u32 inventoryId = ItemGetHeroInventory(*hero.person);
    BuildTell(session, hero);
    session.Say(
        ItemMsgInventory{.inventoryId = inventoryId, .isPlayer = 0, .gold = 0, .storageGold = 0, .activeSet = 0});
    for (const u32 hand : {ITEM_EQUIP_PRIMARY_HAND, ITEM_EQUIP_SECONDARY_HAND})
        if (const Item* const item = ItemGetWorn(hero, hand))
            session.Say(
                ItemMsgEquipped{.inventoryId = inventoryId, .equipSlot = hand, .itemId = item->id, .isActive = 1});
    session.Say(
        CharMsgHero{.hero = hero.person->hero, .agentId = hero.id, .inventoryId = inventoryId, .aiMode = hero.aiMode});
}

// How they are to behave: for each whom he has told so one number, of who it is and behind that the mode.
const CNote s_modes(u"AiModes");

u32 GetMode(const Player& player, const Person& person) {
    for (const u32 mode : s_modes.GetAll(player.sheet.notes))
        if (mode / CHAR_AI_MODES == person.number) return mode % CHAR_AI_MODES;
    return CHAR_AI_MODE_AGGRESSIVE;
}

void SetMode(Player& player, const Person& person, u32 mode) {
    std::vector<u32> modes = s_modes.GetAll(player.sheet.notes);
    std::erase_if(modes, [&](u32 other) { return other / CHAR_AI_MODES == person.number; });
    modes.push_back(person.number * CHAR_AI_MODES + mode);
    s_modes.Set(player.sheet.notes, modes);
}

const TState<std::map<u32, f64>> s_fallen;  // of players: when which of those died who went with them

u32 Summon(Player& player, const Person& person) {
    CZone& zone = *player.zone;
    for (const auto& [id, standing] : zone.agents)
        if (standing.spawn && standing.person == &person) return id;
    Agent agent = MindsMakeAgent(person, WalkFindRoom(zone, {player.agent->point, player.agent->angle}));
    agent.leader = &player;
    agent.team = player.agent->team;
    agent.angle = player.agent->angle;
    agent.aiMode = GetMode(player, person);
    if (person.hero) {
        agent.build = &player.sheet.heroBuilds.at(person.hero);
        const auto [hands, isNew] = player.sheet.heroHands.try_emplace(person.hero);
        if (isNew) hands->second[ITEM_EQUIP_PRIMARY_HAND] = std::move(agent.item);
    }
    FightFillVitals(agent);
    if (const auto fallen = s_fallen[player].extract(person.number)) FightLayDown(agent, fallen.mapped());
    const Agent& added = zone.Add(std::move(agent));
    if (person.hero) TellHero(*player.session, added);
    return added.id;
}

void Add(Player& player, const Person& person) {
    player.companions.push_back({&person, Summon(player, person)});
}

void SendAway(Player& player, const Companion& companion) {
    if (companion.person->hero) {
        player.session->Say(CharMsgHeroGone{.agentId = companion.agentId});
        player.session->Say(ItemMsgInventoryGone{.inventoryId = ItemGetHeroInventory(*companion.person)});
    }
    Agent& agent = *player.zone->Find(companion.agentId);
    if (!agent.leader) return;  // he stays where he stands
    BundleDrop(agent);
    player.zone->Remove(agent);
}

// One of everybody's, or of his own.
const Person* Find(const Player& player, u32 value, u32 Person::*member) {
    if (!value) return nullptr;  // as all have who are no heroes
    for (const Person& person : player.zone->realm.world.people)
        if (person.*member == value) return &person;
    for (const Person& person : MercenariesOf(player))
        if (person.*member == value) return &person;
    return nullptr;
}

bool IsAvailable(const Player& player, const Person& hero) {
    return UnlocksHasHero(player, hero) && (hero.name || hero.plainName != player.character);
}

void TellRosterOf(Player& player, const Person& hero) {
    const Build& build = player.sheet.heroBuilds.try_emplace(hero.hero, hero.build).first->second;
    CharMsgHeroData data{.hero = hero.hero,
                         .level = hero.level,
                         .primary = build.primary,
                         .secondary = build.secondary,
                         .isFemale = CharCliAppearanceGet(CHAR_APPEARANCE_SEX, hero.appearance),
                         .flags = IsAvailable(player, hero) ? HERO_UNLOCKED : 0,
                         .appearance = hero.appearance};
    const CharMsgLook look = LooksOfPerson(hero, 0);
    std::ranges::copy(look.parts, data.items);
    std::ranges::copy(look.dyes, data.dyes);
    StrCopy(data.name, hero.plainName.c_str(), arrsize(data.name));
    player.session->Say(data);
}

// ---- What players ask of their heroes, and of their pets ----

void OnAdd(Player& player, const CharAskHeroAdd& wish) {
    const Person* const hero = Find(player, wish.hero, &Person::hero);
    if (!hero || !IsAvailable(player, *hero)) return Refuse(player, TEXT_BAD_TARGET);
    if (!player.zone->map.isOutpost) return Refuse(player, TEXT_ONLY_IN_OUTPOSTS);
    const std::size_t before = player.companions.size();
    CompanionHire(player, *hero);
    if (player.companions.size() > before && hero->greeting)
        TalkSpeak(*player.zone->Find(player.companions.back().agentId), hero->greeting);
}

void OnRemove(Player& player, const CharAskHeroRemove& wish) {
    if (!player.zone->map.isOutpost) return Refuse(player, TEXT_ONLY_IN_OUTPOSTS);
    for (const Companion& companion : std::vector(player.companions))
        if (companion.person->hero && (wish.hero == HEROES || wish.hero == companion.person->hero))
            CompanionDismiss(player, companion.agentId);
}

Agent* FindCommanded(Player& player, u32 agentId) {
    Agent* const agent = player.zone->Find(agentId);
    if (agent && agent->leader == &player && agent->person->TakesOrders()) return agent;
    Refuse(player, TEXT_BAD_TARGET);
    return nullptr;
}

void OnAiMode(Player& player, const CharAskHeroAiMode& wish) {
    Agent* const agent = FindCommanded(player, wish.agentId);
    if (!agent) return;
    agent->aiMode = wish.mode;
    SetMode(player, *agent->person, wish.mode);
}

void OnTarget(Player& player, const CharAskHeroTarget& wish) {
    Agent* const agent = FindCommanded(player, wish.agentId);
    if (!agent) return;
    agent->lockedTarget = wish.targetAgent;
}

// A flag that isn't in the map is taken away.
void SetFlag(Player& player, u32 agentId, const f32 (&point)[2], std::optional<Coord2f>* flag) {
    const Coord2f at{point[0], point[1]};
    *flag = CGround::Contains(at) ? std::optional(at) : std::nullopt;
    const Coord2f told = flag->value_or(Coord2f{INFINITY, INFINITY});
    player.session->Say(
        CharMsgFlag{.agentId = agentId, .point = {told.x, told.y}, .plane = player.zone->ground.GetPlane(at)});
}

void OnHeroFlag(Player& player, const CharAskHeroFlag& wish) {
    if (Agent* const hero = MemberFindHero(player, wish.agentId)) SetFlag(player, hero->id, wish.point, &hero->flag);
}

void OnPartyFlag(Player& player, const CharAskPartyFlag& wish) {
    SetFlag(player, 0, wish.point, &player.flag);
}

const CTalkAnswer s_hire({TEXT_CHOICE_HIRE, CompanionHire, [](const Player& player, const Person& person) {
                              return person.role == u"Henchman" && !IsTaken(player, person);
                          }});

void Hold(CFacts& facts) {
    const CZone& zone = facts.zone;
    for (const Companion& companion : facts.player.companions) {
        const Agent& agent = zone.agents.at(companion.agentId);
        if (!companion.person->TakesOrders()) continue;
        facts.SayOf(CharMsgOrder{.agentId = agent.id,
                                 .aiMode = agent.aiMode,
                                 .lockedTarget = FightFindFoe(agent, agent.lockedTarget) ? agent.lockedTarget : 0},
                    {.agentId = agent.id});
    }
}

const CGameModule s_module({GameReceive<OnAdd>(), GameReceive<OnRemove>(), GameReceive<OnAiMode>(),
                            GameReceive<OnTarget>(), GameReceive<OnHeroFlag>(), GameReceive<OnPartyFlag>()},
                           {.hold = Hold});

}  // namespace

void CompanionHire(Player& player, const Person& person) {
    if (IsTaken(player, person)) return Refuse(player, TEXT_IN_PARTY);
    if (!player.party->HasRoom()) return Refuse(player, TEXT_PARTY_FULL);
    player.sheet.companions.push_back(person.number);
    Add(player, person);
}

bool CompanionDismiss(Player& player, u32 agentId) {
    const auto found = std::ranges::find(player.companions, agentId, &Companion::agentId);
    if (found == player.companions.end() || !found->person->IsMember()) return false;
    std::erase(player.sheet.companions, found->person->number);
    CompanionSendHome(player, agentId);
    return true;
}

u32 CompanionCall(Player& player, const Person& person) {
    Add(player, person);
    return player.companions.back().agentId;
}

void CompanionSendHome(Player& player, u32 agentId) {
    const auto found = std::ranges::find(player.companions, agentId, &Companion::agentId);
    const Companion companion = *found;
    player.companions.erase(found);
    SendAway(player, companion);
}

void CompanionsTellRoster(Player& player) {
    player.session->Say(CharMsgHeroLimit{.limit = ConstMissionGetData(player.zone->map.id).maxParty - 1});
    for (const Person& person : player.zone->realm.world.people)
        if (person.hero) TellRosterOf(player, person);
    for (const Person& mercenary : MercenariesOf(player))
        TellRosterOf(player, mercenary);
    BuildTellUnlocked(player);  // with them come their skills
}

void CompanionsArrive(Player& player) {
    MercenariesArrive(player);
    CompanionsTellRoster(player);
    for (const u32 number : std::vector(player.sheet.companions)) {
        std::erase(player.sheet.companions, number);
        const Person* const person = Find(player, number, &Person::number);
        if (person && !IsTaken(player, *person) && player.party->HasRoom()) CompanionHire(player, *person);
    }
}

void CompanionsDepart(Player& player) {
    for (const Companion& companion : std::exchange(player.companions, {})) {
        const std::optional<f64> diedAt = player.zone->Find(companion.agentId)->diedAt;
        if (diedAt) s_fallen[player][companion.person->number] = *diedAt;
        SendAway(player, companion);
    }
}

void CompanionsStay(Player& player) {
    const auto stays = [&](const Player* member) { return member != &player && !member->isLeaving; };
    const std::vector<Player*>& members = player.party->players;
    const auto heir = std::ranges::find_if(members, stays);
    if (heir == members.end()) return;
    std::erase_if(player.companions, [&](const Companion& companion) {
        const Person& person = *companion.person;
        if (person.TakesOrders()) return false;
        if (person.IsMember()) {
            std::erase(player.sheet.companions, person.number);
            (*heir)->sheet.companions.push_back(person.number);
        }
        Agent& agent = *player.zone->Find(companion.agentId);
        if (agent.leader) agent.leader = *heir;
        (*heir)->companions.push_back(companion);
        return true;
    });
}

void CompanionsDropTwins(Player& player) {
    for (const Companion& companion : std::vector(player.companions)) {
        const auto hasHim = [&](const Player* member) { return Has(*member, *companion.person); };
        if (companion.person->role != u"Henchman" || std::ranges::count_if(player.party->players, hasHim) < 2) continue;
        std::erase(player.sheet.companions, companion.person->number);
        if (player.zone->Find(companion.agentId)->leader)
            CompanionSendHome(player, companion.agentId);  // he isn't from here: each of them has brought one
        else                                               // the party goes on listing him
            std::erase_if(player.companions, [&](const Companion& own) { return own.person == companion.person; });
    }
}

/*
 * Tells a client what the agents around it are and how they look. Show is the main path: Introduce
 * sends what the new agent refers to and answers its data word, then the creation goes out, and
 * Complete adds the events that need an agent to exist. Hold states the facts of a zone, which are
 * the records of its players and the teams of roused beasts. The LooksOf functions build messages
 * from the current state without sending them, so that both paths and other callers can share
 * them.
 */
#include "Realm/Game/Looks.h"

#include "Base/Str.h"
#include "Game/Agent/AgentWire.h"
#include "Game/Char/CharConst.h"
#include "Game/Item/ItemWire.h"
#include "Realm/Game/Facts.h"
#include "Realm/Game/Guilds.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Scores.h"
#include "Realm/Game/Titles.h"
#include "Realm/Realm.h"
#include "Text/ConstLookWire.h"

namespace {

// A gadget's number is its index in a list that grows as new ones are met: the third one met gets
// 2. The list is shared by all sessions and goes by address, so a Gadget must stay where it is.
// The index is taken before push_back, which may invalidate the iterator.
u32 GetKind(const Gadget& gadget) {  // by which clients know it
    static std::vector<const Gadget*> s_kinds;
    const auto found = std::ranges::find(s_kinds, &gadget);
    const u32 kind = static_cast<u32>(found - s_kinds.begin());
    if (found == s_kinds.end()) s_kinds.push_back(&gadget);
    return kind;
}

u32 IntroduceGadget(CGameSession& session, const Gadget& gadget) {
    GadgetMsgKind kind{
        .kind = GetKind(gadget), .modelFileId = gadget.modelFileId, .flags = gadget.flags, .scale = gadget.scale};
    CText(gadget.name).CopyTo(kind.name);
    session.Say(kind);
    return kind.kind;
}

void ShowWorn(CGameSession& session, const Agent& agent) {
    for (u32 slot = 0; slot < ITEM_EQUIP_SLOTS; ++slot) {
        const Item* const item = ItemGetShown(agent, slot);
        if (!item) continue;
        ItemDescribe(session, *item);
        session.Say(CharMsgEquip{.agentId = agent.id, .slot = slot, .itemId = item->id});
    }
}

u32 IntroducePlayer(CGameSession& session, const Agent& agent) {
    FactsSayNow(session.GetPlayer(), LooksOfPlayer(*agent.player), CharMsgPlayerGone{.player = agent.player->number});
    ShowWorn(session, agent);
    return CHAR_CLASS_PLAYER + agent.player->number;
}

u32 IntroducePerson(CGameSession& session, const Agent& agent) {
    const Person& person = *agent.person;
    CharMsgClass personClass = LooksOfClass(person, agent.level);
    // LooksOfClass has filled in the person's text already; this replaces it, because a person
    // without one goes by his plain name.
    LooksGetName(agent).CopyTo(personClass.name);
    session.Say(personClass);
    if (person.appearance) session.Say(LooksOfPerson(person, agent.id));
    ShowWorn(session, agent);
    return personClass.classId;
}

bool IsWild(const Agent& agent) {
    return agent.person && agent.person->role == u"Wild";
}

void Hold(CFacts& facts) {
    // Show brings a wild agent as neutral. While it has a foe its real team is stated here, paired
    // with the neutral token that it had at first.
    for (const auto& [id, agent] : facts.zone.agents)
        if (IsWild(agent) && agent.foe)
            facts.SayOf(AgentMsgTeam{.agentId = id, .teamToken = agent.team},
                        {.agentId = id, .teamToken = TEAM_TOKEN_NEUTRAL});
    for (const Player* const player : facts.zone.GetPlayers())
        facts.Say(LooksOfPlayer(*player), CharMsgPlayerGone{.player = player->number});
}

// What the data word means depends on the agent: the kind of a gadget, the class of a character,
// or the id of an item that lies there. An agent that is neither of the first two must have an
// item.
u32 Introduce(CGameSession& session, const Agent& agent) {  // before it comes; answers its data word
    if (agent.gadget) return IntroduceGadget(session, *agent.gadget);
    if (agent.IsCharacter()) {
        for (u32 vital = 0; vital < VITALS; ++vital)
            session.Say(LooksOfVital(agent, vital));
        if (const CharMsgStatus status = LooksOfStatus(agent); status.status) session.Say(status);
        return agent.player ? IntroducePlayer(session, agent) : IntroducePerson(session, agent);
    }
    ItemDescribe(session, *agent.item);
    session.Say(
        ItemMsgAgentExpected{.agentId = agent.id, .sourceAgent = agent.sourceAgent, .ownerAgent = agent.ownerAgent});
    return agent.item->id;
}

// Takes the sheet apart from the player, so that it serves both the one in play and one loaded
// from the account. A sheet without a chapter is that of a PvP character.
CharMsgPlayer Describe(const Player& player, const Sheet& sheet) {
    CharMsgPlayer record{.player = player.number,
                         .appearance = sheet.appearance,
                         .primary = sheet.build.primary,
                         .secondary = sheet.build.secondary,
                         .level = sheet.GetLevel(),
                         .isPvp = !sheet.chapter};
    StrCopy(record.name, player.character.c_str(), arrsize(record.name));
    return record;
}

u32 GetTeamColor(const Agent& agent) {  // 0: no teams fight there
    return agent.zone->starts.empty() ? 0 : ScoreGetColor(ScoreGetSide(agent.team));
}

void Complete(CGameSession& session, const Agent& agent) {  // a character that has come
    session.Say(CharMsgEvent{.agentId = agent.id, .event = CHAR_EVENT_LEVEL, .value = agent.level});
    if (const u32 color = GetTeamColor(agent))
        session.Say(CharMsgEvent{.agentId = agent.id, .event = CHAR_EVENT_TEAM_COLOR, .value = color});
    // Just a hidden cape is told; a visible one needs no event.
    if (agent.player && !(ItemGetVisibility(*agent.player) & CHAR_VISIBLE_CAPE))
        session.Say(CharMsgEvent{.agentId = agent.id, .event = CHAR_EVENT_CAPE, .value = 0});
    for (const Effect& effect : agent.effects) {
        const SkillKind& kind = agent.zone->realm.world.GetSkill(effect.skill);
        if (kind.becomes) {
            // The class of the new form has to be known before the event names it by its id.
            session.Say(LooksOfClass(*kind.becomes, agent.level));
            session.Say(CharMsgEvent{
                .agentId = agent.id, .event = CHAR_EVENT_TRANSFORM, .value = CHAR_CLASS_NPC + kind.becomes->number});
        }
        if (kind.aura)
            session.Say(CharMsgEvent{.agentId = agent.id, .event = CHAR_EVENT_AURA, .value = kind.aura, .word = 1});
    }
    if (agent.leader && agent.person->role == u"Pet") {
        CharMsgName name{.agentId = agent.id};
        CText(TEXT_PET_OF,
              {{TEXT_STR1, agent.leader->character.c_str()}, {TEXT_CODED2, CText(agent.person->name).Get()}})
            .CopyTo(name.name);
        session.Say(name);
    }
    if (agent.spawn && agent.person->role == u"Henchman")
        session.Say(CharMsgHenchman{.agentId = agent.id, .isOffered = 1});
}

void Show(CGameSession& session, const Agent& agent) {
    const CGround& ground = agent.zone->ground;
    // Introduce runs while this record is being filled, so its messages leave before the creation
    // is sent below. Moving the call behind that would let the agent come with a data word the
    // client doesn't know.
    AgentMsgCreate create{.agentId = agent.id,
                          .data = Introduce(session, agent),
                          .definition = agent.definition,
                          .point = {agent.point.x, agent.point.y},
                          .plane = ground.GetPlane(agent.point),
                          .angle = agent.angle,

                          .speed = agent.speed,
                          .teamToken = IsWild(agent) ? TEAM_TOKEN_NEUTRAL : agent.team,
                          .speedFactor = 1};
    // Of a walk in progress just the last corner is told: with three corners the goal is the
    // third, on the plane found there.
    if (!agent.walk.corners.empty()) {
        create.kind = agent.walk.kind;
        create.goalPlane = ground.GetPlane(agent.walk.corners.back());
        create.goal[0] = agent.walk.corners.back().x;
        create.goal[1] = agent.walk.corners.back().y;
    }
    session.Say(create);
    if (agent.IsCharacter()) Complete(session, agent);
    if (agent.isOpened) LooksShowOpened(session, agent);
}

const CGameModule s_module({}, {.show = Show, .hold = Hold});

}  // namespace

CharMsgPlayer LooksOfPlayer(const Player& player) {
    CharMsgPlayer record = Describe(player, player.sheet);
    // He can be in the zone's list without an agent, and then the id is 0.
    record.agentId = player.agent ? player.agent->id : 0;
    record.guild = GuildGetIndex(player);
    record.groupCount = player.party->CountMembers();
    record.titleTier = TitleGetShownTier(player.sheet);
    return record;
}

CharMsgPlayer LooksOfAbsent(const Player& player) {
    // The sheet is loaded from the account, not taken from the player. If the account no longer
    // has the character, an empty sheet still gives a record with his number and name.
    const Character* const character = player.account->Find(player.character.c_str());
    return Describe(player, character ? SheetLoadHead(*character) : Sheet());
}

CharMsgFacts LooksOfFacts(const Sheet& sheet) {
    constexpr u32 MODE_CAN_BE_CHOSEN = 1;
    return {.visibility = sheet.visibility, .modeOption = MODE_CAN_BE_CHOSEN};
}

CharMsgClass LooksOfClass(const Person& person, u32 level) {
    // The size goes into the top byte of the look: 100 becomes 0x64000000. A member is flagged as
    // a henchman; anybody else needs a section to read the flags from.
    CharMsgClass personClass{.classId = CHAR_CLASS_NPC + person.number,
                             .flags = person.IsMember() ? u32{CHAR_CLASS_HENCHMAN} : person.section->Number(u"Class"),
                             .profession = person.build.primary,
                             .level = level,
                             .look = person.size << 24,
                             .appearance = person.appearance,
                             .modelFileId = person.modelFileId};
    CText(person.name).CopyTo(personClass.name);
    return personClass;
}

// Parts and dyes run in parallel: dye n belongs to part n. What the person is listed as wearing
// comes first; with nothing listed, four pieces are made up from the profession in the appearance
// and the suit, and the person's colour goes on the chest alone.
CharMsgLook LooksOfPerson(const Person& person, u32 agentId) {
    CharMsgLook look{.agentId = agentId, .appearance = person.appearance};
    for (const auto& [fileId, color] : person.worn) {
        look.parts[look.partCount++] = fileId;
        look.dyes[look.dyeCount++] = color;
    }
    if (look.partCount) return look;
    const u32 profession = CharCliAppearanceGet(CHAR_APPEARANCE_PROFESSION, person.appearance);
    for (const EConstArmor piece : {ARMOR_FEET, ARMOR_CHEST, ARMOR_HANDS, ARMOR_LEGS}) {
        look.parts[look.partCount++] = ConstCompositeArmor(profession, person.suit, piece);
        look.dyes[look.dyeCount++] = piece == ARMOR_CHEST ? person.color : 0;
    }
    return look;
}

CharMsgStatus LooksOfStatus(const Agent& agent) {
    CharMsgStatus status{.agentId = agent.id, .status = agent.status};
    // The conditions of running effects are added to a copy, not to the agent, so they vanish with
    // the effect. A status of 0x1 with an effect that brings 0x4 gives 0x5.
    for (const Effect& effect : agent.effects)
        status.status |= agent.zone->realm.world.GetSkill(effect.skill).conditions;
    return status;
}

CharMsgVital LooksOfVital(const Agent& agent, u32 vital) {
    const Vital& state = agent.vitals[vital];
    // The value and the rate are sent as shares of the maximum: 120 of 480 gives 0.25, and a rate
    // of 12 gives 0.025. The maximum must not be 0.
    return {.agentId = agent.id,
            .stat = vital,
            .maximum = static_cast<u32>(state.most),
            .fraction = state.value / state.most,
            .rate = state.rate / state.most};
}

// Plain strings, a character's name or that of a person without a text, are wrapped in
// TEXT_LITERAL. Otherwise the text of the person, the gadget or the item is used, in that order.
CText LooksGetName(const Agent& agent) {
    const char16_t* const plainName = agent.player                          ? agent.player->character.c_str()
                                      : agent.person && !agent.person->name ? agent.person->plainName.c_str()
                                                                            : nullptr;
    if (plainName) return CText(TEXT_LITERAL, {{TEXT_STR1, plainName}});
    if (agent.person) return agent.person->name;
    return agent.gadget ? agent.gadget->name : agent.item->kind.name;
}

// The agent must have a gadget. Its name changes only if there is another one for the opened
// state.
void LooksShowOpened(CGameSession& session, const Agent& gadget, u32 play) {
    session.Say(GadgetMsgEvent{.agentId = gadget.id, .event = GADGET_EVENT_OPEN, .value = play});
    if (!gadget.gadget->openedName) return;
    GadgetMsgName name{.agentId = gadget.id};
    CText(gadget.gadget->openedName).CopyTo(name.name);
    session.Say(name);
}

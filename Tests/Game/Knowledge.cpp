#include "Game/Knowledge.h"

#include <cstdarg>
#include <cstdio>

#include "Game/Account/AcctInternal.h"
#include "Game/Agent/AgApi.h"
#include "Game/Agent/AgInternal.h"
#include "Game/Char/CharInternal.h"
#include "Game/Gadget/GadgetCli.h"
#include "Game/Guild/GuildInternal.h"
#include "Game/Item/ItemInternal.h"
#include "Game/Mission/MsCliInternal.h"
#include "Game/Party/PartyInternal.h"
#include "Game/Trade/TradeCli.h"

namespace {

__attribute__((format(printf, 1, 2))) std::string Line(const char* format, ...) {
    char text[4000];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    return text;
}

// Coded texts have unprintable characters.
std::string Text(std::u16string_view text) {
    std::string printable;
    for (const char16_t c : text)
        if (c) printable += c >= ' ' && c <= '~' ? std::string(1, static_cast<char>(c)) : Line("\\%x", c);
    return printable;
}

std::string Words(std::span<const u32> words) {
    std::string text;
    while (!words.empty() && !words.back())
        words = words.first(words.size() - 1);
    for (const u32 word : words)
        text += Line("%x,", word);
    return text;
}

std::string Thing(u32 itemId) {
    const Item* const item = itemId ? ItemFind(itemId) : nullptr;
    if (!item) return itemId ? "an unknown thing" : "nothing";
    return Line("%u %s of %u, colour %u, with %s for %s", item->quantity, Text(item->name).c_str(), item->data.type,
                item->data.dye, Words(item->modifiers).c_str(), Text(item->customizedFor).c_str());
}

std::string PlayerName(u32 number) {
    const char16_t* const name = CharCliPlayerGetName(number);
    return name ? Text(name) : "somebody unknown";
}

std::string PartyName(u32 number) {
    const Party* const party = PartyFind(number);
    return party && !party->players.empty() ? PlayerName(party->players[0].playerNumber) : "nobody";
}

std::string GuildName(u32 index) {
    const auto* const guild = index ? GuildFind(index) : nullptr;
    return guild ? Text(guild->name) : "none";
}

void KnowSkills(Knowledge& known, const std::string& who, const CharSkillState& skills) {
    known.insert(Line("%s: professions %u and %u, %u of %u points", who.c_str(), skills.primary, skills.secondary,
                      skills.pointsFree, skills.pointsTotal));
    for (const CharAttrib& attrib : skills.attribs)
        if (attrib.base) known.insert(Line("%s: attribute %u at %u", who.c_str(), attrib.attrib, attrib.base));
    for (u32 slot = 0; slot < CHAR_SKILL_HOTKEYS; ++slot)
        known.insert(Line("%s: skill %u is %u%s", who.c_str(), slot, skills.slots[slot].info.skill,
                          skills.slots[slot].isDisabled ? ", disabled" : ""));
}

}  // namespace

Knowledge KnowWorld() {
    Knowledge known;
    const CharState& state = CharGetState();
    for (const auto& character : state.chars) {
        if (!character || !character->classId) continue;
        const std::string who = Line("agent %u", character->agentId);
        known.insert(Line("%s: %s, body %x, status %x, appearance %x, look %x, team %x", who.c_str(),
                          Text(character->name).c_str(), character->classId, character->status, character->appearance,
                          character->look, AgentGetTeamToken(character->agentId)));
        known.insert(Line("%s: parts %s, dyes %s", who.c_str(), Words(character->parts).c_str(),
                          Words(character->partDyes).c_str()));
        known.insert(Line("%s: heart %u, counter %u, carries %s", who.c_str(), character->percent, character->counter,
                          Thing(character->bundle).c_str()));
        for (u32 slot = 0; slot < CHAR_EQUIP_SLOTS; ++slot)
            if (character->items[slot])
                known.insert(Line("%s: wears %s", who.c_str(), Thing(character->items[slot]).c_str()));
    }
    for (u32 number = 0; number < state.players.size(); ++number) {
        const auto& player = state.players[number];
        if (!player) continue;
        known.insert(Line("player %s: agent %u, professions %u and %u, title %u, guild %s", PlayerName(number).c_str(),
                          player->agentId, player->data.primary, player->data.secondary, player->titleTier,
                          GuildName(player->guild).c_str()));
    }
    for (const auto& [number, party] : g_party->parties) {
        std::string line = Line("party of %s:", PartyName(number).c_str());
        for (const PartyPlayer& player : party.players)
            line +=
                Line(" %s, %x, calls %u;", PlayerName(player.playerNumber).c_str(), player.flags, player.calledTarget);
        Knowledge company;
        for (const auto& hero : party.heroes)
            company.insert(
                Line(" hero %u of %s, level %u", hero.heroId, PlayerName(hero.ownerNumber).c_str(), hero.level));
        for (const auto& henchman : party.henchmen)
            company.insert(" henchman " + Text(henchman.name));
        for (const std::string& companion : company)
            line += companion;
        known.insert(line + Line(", %zu beasts, awaits %u", party.teamAgents.size(), party.extraSize));
    }
    for (const auto& entry : g_party->searchEntries)
        known.insert(Line("search: %s, level %u, professions %u and %u, %u and %u heroes, %s",
                          Text(entry.leaderName).c_str(), entry.level, entry.primaryProfession,
                          entry.secondaryProfession, entry.size, entry.secondSize, Text(entry.description).c_str()));
    for (const auto& marker : state.map.markers)
        known.insert(Line("marker %u at %.0f, %.0f: %s", marker.data.marker, static_cast<f64>(marker.data.x),
                          static_cast<f64>(marker.data.y), Text(marker.tip).c_str()));
    for (const auto& [box, score] : g_mission->facts.scores)
        known.insert(Line("score %s: %s", Text(score.label).c_str(), Text(score.value).c_str()));
    if (!g_mission->facts.scores.empty())  // else they may remember those of another battle
        for (const TArray<u32>& scores : state.titles.teamScores)
            known.insert("course of the battle " + Words(scores.Span()));
    for (const auto& [number, team] : g_mission->facts.parties)
        if (PartyFind(number))  // clients remember the others, too
            known.insert(Line("team record %u: team %x, colour %u, %s", number, team.teamToken, team.colorId,
                              Text(team.name).c_str()));
    for (const CAgent& agent : AgentGetContext().agents) {
        known.insert(Line("agent %u: speed %.0f", agent.agentId, static_cast<f64>(agent.speed)));
        if (const char16_t* const name = GadgetCliGetName(agent.agentId))
            known.insert(Line("agent %u: thing %s", agent.agentId, Text(name).c_str()));
    }
    if (g_mission->facts.map == MISSION_MAP_GAME) {  // where all of them are in one party
        for (const auto& objective : state.quests.objectives)
            known.insert(Line("task %u, %x: %s", objective.objective, objective.flags, Text(objective.text).c_str()));
        for (const auto& [number, progress] : g_mission->facts.progress)
            known.insert("progress: " + Text(progress.content));
        known.insert(Line("clock %d, foes left %u, dead %u, may move on %d, notice %s", g_mission->facts.clock.isShown,
                          state.quests.objectiveCount, state.quests.objectiveValue, g_party->hasRedirect,
                          Text(g_party->entryText).c_str()));
    }
    return known;
}

Knowledge KnowOwn() {
    Knowledge known;
    const CharState& state = CharGetState();
    for (u32 stat = 0; stat < CHAR_STATS; ++stat)
        known.insert(Line("stat %u is %u", stat, state.own.stats[stat]));
    for (u32 skill = 0; skill < state.own.learnedCounts.Count(); ++skill)
        if (state.own.learnedCounts[skill]) known.insert(Line("has learned skill %u", skill));
    if (const CharSkillState* const skills = CharFindSkills(CharCliGetPlayerAgent())) KnowSkills(known, "own", *skills);
    for (const CharHero& hero : state.company.heroes) {
        const std::string who = Line("hero %u", hero.hero);
        known.insert(Line("%s: behaves as %u", who.c_str(), hero.aiMode));
        if (const CharSkillState* const skills = CharFindSkills(hero.agentId)) KnowSkills(known, who, *skills);
    }
    for (const auto& hero : state.company.roster)
        if (hero && hero->level)  // else a place that no mercenary has
            known.insert(Line("can take hero %u, %s, level %u, professions %u and %u%s", hero->hero,
                              Text(hero->name).c_str(), hero->level, hero->primary, hero->secondary,
                              hero->agentId ? ", who is there" : ""));
    for (const auto& pet : state.company.pets)
        known.insert("beast " + Text(pet.name));

    for (const auto& quest : state.quests.quests)
        known.insert(Line("quest %u, %x, on map %u", quest.quest, quest.flags & ~QUEST_HAS_DETAILS, quest.mapId));
    known.insert(Line("follows quest %u", state.quests.active));
    known.insert("has done quests " + Words(state.map.quests.Words()));
    known.insert(Line("maps %s, %s, %s, %s", Words(state.map.primary.Words()).c_str(),
                      Words(state.map.complete.Words()).c_str(), Words(state.map.extra.Words()).c_str(),
                      Words(state.map.unlocked.Words()).c_str()));
    const MissionMapFacts& facts = g_mission->facts;
    known.insert(Line("called %s, from %u", Text(facts.redirect.text).c_str(), facts.returnMap));
    known.insert("scores " + Words({state.titles.scores.Data(), state.titles.scores.Count()}));
    known.insert(Line("visible %x, hero limit %u", state.own.visibility, state.company.heroLimit));
    for (u32 title = 0; title < TITLES; ++title)
        if (const CharTitle& own = state.titles.titles[title]; own.points)
            known.insert(Line("title %u: tier %u, %u points", title, own.tier, own.points));

    if (const ItemInventory* const inventory = ItemFindPlayerInventory()) {
        known.insert(
            Line("%u gold, %u stored, weapons %u", inventory->gold, inventory->storageGold, inventory->activeSet));
        for (u32 bag = 0; bag < ITEM_BAG_SLOTS; ++bag)
            for (u32 cell = 0; cell < inventory->bags[bag].cells.size(); ++cell)
                if (const u32 itemId = inventory->bags[bag].cells[cell])
                    known.insert(Line("place %u.%u: %s", bag, cell, Thing(itemId).c_str()));
        for (u32 slot = 0; slot < ITEM_EQUIP_SLOTS; ++slot)
            if (inventory->equipped[slot])
                known.insert(Line("wears on %u: %s", slot, Thing(inventory->equipped[slot]).c_str()));
        for (const auto& set : inventory->sets)
            known.insert("weapons: " + Thing(set.mainItem) + " and " + Thing(set.offItem));
    }

    known.insert(Line("party of %s, leads it %d, mode %u", PartyName(g_party->partyId).c_str(), g_party->isLeader,
                      g_party->mode));
    known.insert(Line("player flags %x, mode option %u", facts.playerFlags, state.own.modeOption));
    for (const u32 henchman : state.company.henchmen)
        known.insert(Line("henchman offered %u", henchman));
    if (const CChar* const own = CharFind(CharCliGetPlayerAgent())) known.insert(Line("own heart %u", own->percent));
    for (const auto& text : g_guild->announcements)
        known.insert("announcement " + Text(text));
    for (const auto& [index, ally] : g_guild->alliance)
        known.insert(Line("ally %s, %u", GuildName(index).c_str(), ally.state));
    known.insert(Line("guild history %zu, hall %u, front %u", g_guild->history.size(), g_guild->hallMapId,
                      g_guild->factionFront));
    const GuildState& guild = *g_guild;
    known.insert(Line("guild %s, rank %u: %s", GuildName(guild.playerGuild).c_str(), guild.playerRank,
                      Text(guild.motd).c_str()));
    for (const auto& [index, member] : guild.members)
        known.insert(Line("guild member %s, rank %u", Text(member.name).c_str(), member.rank));
    for (const auto& [index, invitation] : guild.invitations)
        known.insert("may join the guild " + Text(invitation.guildName));

    for (const auto& [number, tournament] : g_mission->tournaments)
        known.insert(Line("tournament %u: round %u, takes part %u", number, tournament.round,
                          MissionCliGetJoinedTournamentInstance(number)));

    const AccountContext& account = AccountGetContext();
    for (u32 feature = 0; feature < ACCOUNT_FEATURES; ++feature)
        if (const auto& count = account.counts[feature]; count.total)
            known.insert(Line("account has %u of feature %u, %u used", count.total, feature, count.used));
    known.insert("account has unlocked " + Words(account.skills.Words()) + " and " + Words(account.pvpUnlocks.Words()));
    return known;
}

Knowledge KnowRequests() {
    Knowledge known;
    for (const u32 party : g_party->invitesIn)
        known.insert("invited by " + PartyName(party));
    for (const u32 party : g_party->invitesOut)
        known.insert("has invited " + PartyName(party));
    known.insert("on the board as the party of " + PartyName(g_party->ownSearchId));
    for (const u32 party : g_party->searchRequestsFrom)
        known.insert("on the board: asked by " + PartyName(party));
    for (const u32 party : g_party->searchRequestsTo)
        known.insert("on the board: has asked " + PartyName(party));
    known.insert(Line("chooses a battle %d, sets out %u", g_party->isActive, g_party->entering));
    for (const PartyBattle& battle : g_party->battles)
        known.insert(Line("battle of type %u %s", battle.type, Text(battle.name).c_str()));
    return known;
}

u32 KnowQuantity(u32 itemId) {
    const Item* const item = ItemFind(itemId);
    return item ? item->quantity : 0;
}

std::string KnowWhatIsOpen() {
    std::string open;
    if (g_party->isRequestPending) open += " party";
    if (g_party->isModeAsked) open += " mode";
    if (TradeCliIsBusy()) open += " trade";
    if (CharGetState().own.controlled.flags & CHAR_TRANSACTION) open += " transaction";
    if (CharGetState().own.awaitedAgent) open += " control";
    for (const auto& character : CharGetState().chars) {
        if (!character || !character->skills) continue;
        if (character->skills->changes.Count()) open += " attributes";
        for (const CharSlot& slot : character->skills->slots)
            if (slot.isPending) open += " skill";
    }
    return open;
}

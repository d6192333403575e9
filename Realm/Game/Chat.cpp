/*
 * Takes a line of chat, cleans it and lets its first character choose the way: party, zone, guild,
 * one named player, or a gesture. Call-outs become coded texts for the party, built from the
 * server's own values and names, so that a client sends little more than ids. Dances are the state
 * kept here: Command stores one, ListDances shows it for as long as it is stored, and EndDances
 * clears it in the pass after the dancer has done something else.
 */
#include <cmath>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Base/Str.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Chat/ChatConstWire.h"
#include "Game/Chat/ChatWire.h"
#include "Net/GmChatText.h"
#include "Realm/Game/Effects.h"
#include "Realm/Game/Facts.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Guilds.h"
#include "Realm/Game/Looks.h"
#include "Realm/Game/Members.h"
#include "Realm/Game/Walking.h"
#include "Realm/Realm.h"
#include "Text/ConstEffectWire.h"

// What players say, call out and draw on the compass.

namespace {

constexpr u32 STATUS_SITTING = 0x2000;

// The sender isn't left out: he reads his own line because he is among the hearers. Whoever
// ignores his account gets nothing, and he isn't told.
void SayTo(const std::vector<Player*>& hearers, const Player& player, ECommType type, const char16_t* text) {
    ChatMsgPlayer line{.commType = type, .text = {}, .playerNumber = player.number};
    StrCopy(line.text, text, arrsize(line.text));
    for (const Player* const hearer : hearers)
        if (!hearer->account->Ignores(*player.account)) hearer->session->Say(line);
}

// Those who play don't know them, nor hear them.
void SayToObservers(const Player& player, const char16_t* text) {
    ChatMsgName line{.commType = COMM_PARTY, .text = {}, .sender = {}, .second = {}};
    StrCopy(line.text, text, arrsize(line.text));
    StrCopy(line.sender, player.character.c_str(), arrsize(line.sender));
    for (const Player* const hearer : player.zone->observers)
        if (!hearer->account->Ignores(*player.account)) hearer->session->Say(line);
}

// Both see the line; he who whispers with the name of the other one behind his own, and also when he is ignored.
void Whisper(Player& player, std::u16string_view nameAndText) {
    // The first comma ends the name, later ones belong to the text: "Ann,hi, all" sends "hi, all"
    // to Ann. Without a comma the whole line is taken as the name, and the answer below tells
    // whether somebody is called that.
    const std::size_t comma = nameAndText.find(u',');
    const std::u16string name(nameAndText.substr(0, comma));
    const auto& players = player.zone->realm.players.GetAll();
    const auto hearer = std::ranges::find_if(players, [&](const auto& other) {
        // Status 0 hides a player from everybody but his own account, so whispering to him gets
        // the same answer as if he weren't online.
        const bool isShown = other->account->onlineStatus || other->account == player.account;
        return IsThere(*other) && isShown && !StrCmpI(other->character.c_str(), name.c_str());
    });
    if (comma == nameAndText.npos || hearer == players.end()) {
        const bool isKnown = player.zone->realm.accounts.FindByCharacter(name.c_str());
        return TellPlayer(player, isKnown ? TEXT_NOT_ONLINE : TEXT_NO_SUCH_PLAYER);
    }
    constexpr u32 DO_NOT_DISTURB = 2;
    if ((*hearer)->account->onlineStatus == DO_NOT_DISTURB) return TellPlayer(player, TEXT_BUSY);
    ChatMsgName line{.commType = COMM_WHISPER, .text = {}, .sender = {}, .second = {}};
    // The view's end isn't passed on here, so the text behind it must be terminated by a zero, as
    // the one from OnSend is.
    StrCopy(line.text, nameAndText.data() + comma + 1, arrsize(line.text));
    StrCopy(line.sender, player.character.c_str(), arrsize(line.sender));
    // One line serves both, so the order matters: the hearer gets it while `second` is still
    // empty, then the sender with the name filled in. Who whispers to himself gets just the second
    // one.
    if (hearer->get() != &player && !(*hearer)->account->Ignores(*player.account)) (*hearer)->session->Say(line);
    StrCopy(line.second, (*hearer)->character.c_str(), arrsize(line.second));
    player.session->Say(line);
}

struct Dance {
    u32 emote = 0;  // 0: none
    Coord2f point;
    f32 angle = 0;
};
const TState<Dance> s_dances;  // of players' agents: until they do anything else

void EndDances(CZone& zone, f32) {
    constexpr f32 ROUNDING = 0.01f;
    for (const Player* const player : zone.GetPlayers()) {
        const Agent& agent = *player->agent;
        Dance& dance = s_dances[agent];
        // The difference has to be wrapped: 3.14 and -3.14 are 6.28 apart as numbers, but only
        // about 0.003 as directions, which is within the rounding.
        const bool hasTurned = std::abs(MathWrapAngle(agent.angle - dance.angle)) > ROUNDING;
        if (agent.point != dance.point || hasTurned || agent.foe || agent.action || agent.status || agent.diedAt)
            dance = {};
    }
}

// Command sends no event when a dance begins, it only stores the dance; what others see of it
// comes from here.
void ListDances(CFacts& facts) {
    for (const Player* const player : facts.zone.GetPlayers())
        if (const u32 emote = s_dances[*player->agent].emote) {
            const CharMsgEvent event{
                .agentId = player->agent->id, .event = CHAR_EVENT_EMOTE, .value = emote, .word = EMOTE_FLAG_LOOPED};
            facts.SayPassing(event, event);
        }
}

void Command(Player& player, const char16_t* word) {
    constexpr struct {
        const char16_t* word;
        u32 emote;
        bool isLooped = false;
        u32 status = 0;
    } GESTURES[] = {
        {u"dance", EMOTE_DANCE, true},      {u"wave", EMOTE_WAVE}, {u"bow", EMOTE_BOW}, {u"cheer", EMOTE_CHEER},
        {u"sit", 0, false, STATUS_SITTING}, {u"stand", 0}};
    Agent& agent = *player.agent;
    // Handled before FightBegin, so it doesn't depend on whether he may act just now. It places
    // him at the point where he already is.
    if (!StrCmpI(word, u"stuck")) return WalkPlace(agent, agent.point);
    const auto gesture = std::ranges::find_if(GESTURES, [word](const auto& row) { return !StrCmpI(word, row.word); });
    if (gesture == std::end(GESTURES)) return TellPlayer(player, TEXT_UNKNOWN_COMMAND);
    if (!FightBegin(agent)) return;
    WalkHalt(agent);
    // Gestures other than sitting carry status 0 and so make him get up. A dance needs that, as
    // EndDances drops it while there is a status.
    FightSetStatus(agent, gesture->status);
    // Clears the old dance and remembers whether there was one. Standing up after a dance sends
    // emote 0 to end it, but without a dance it sends nothing. Sitting down sends no emote either
    // way, since its status is set.
    const bool hasDanced = std::exchange(s_dances[agent], {}).emote;
    if (gesture->isLooped)
        s_dances[agent] = {gesture->emote, agent.point, agent.angle};
    else if (gesture->emote || (hasDanced && !gesture->status))  // no gesture: he stands
        player.zone->SayEvent(agent, {.event = CHAR_EVENT_EMOTE, .value = gesture->emote});
}

void OnSend(CGameSession& session, const ChatCmdSend& wish) {
    Player& player = session.GetPlayer();
    if (!IsThere(player)) return;
    char16_t clean[std::extent_v<decltype(wish.text)>];
    u32 failures;
    GmChatTextSanitize(clean, wish.text, arrsize(clean), TERRITORY_AMERICA, true, &failures);
    // "!hello" is "hello" for everybody in the zone. A sign without text behind it is dropped
    // silently, and an empty line is caught before `text` is read.
    const char16_t* const text = clean + 1;
    if (!*clean || !*text) return;
    // These ways are open to observers too. Anything else falls through to the check below, and
    // only those who play reach the second switch.
    switch (*clean) {
        case u'#':
            return player.isObserver ? SayToObservers(player, text)
                                     : SayTo(player.party->players, player, COMM_PARTY, text);
        case u'"':
            return Whisper(player, text);
        case u'@':
        case u'%':
            return GuildSay(player, *clean == u'%', text);
    }
    if (player.isObserver) return Refuse(player, TEXT_NOT_WHILE_WATCHING);
    switch (*clean) {
        case u'!':
            return SayTo(player.zone->GetPlayers(), player, COMM_ALL, text);
        case u'$':
            return SayTo(player.zone->GetPlayers(), player, COMM_TRADE, text);
        case u'/':
            return Command(player, text);
        default:
            return TellPlayer(player, TEXT_UNKNOWN_COMMAND);
    }
}

// ---- Call-outs ----

constexpr u32 TEXT_CALL_UPKEEP = 62110, TEXT_CALL_WEAPON = 62111;  // the next one for two

void OnCallout(Player& player, const CharAskCallout& wish) {
    const Agent* const named = player.zone->Find(wish.agentId);
    // An id that isn't in the zone counts as the player himself. Experience is the caller's own in
    // either case, though the name told is that of the agent.
    const Agent& agent = named ? *named : *player.agent;
    // Fractions are cut off: 41.9 of 60 health is called out as 41 of 60.
    const auto call = [&](u32 text, f32 first = 0, f32 second = 0) {
        MemberTell(player, CText(text, {{TEXT_CODED1, LooksGetName(agent).Get()},
                                        {TEXT_NUM1, static_cast<u32>(first)},
                                        {TEXT_NUM2, static_cast<u32>(second)}}));
    };
    const Vital &health = agent.vitals[VITAL_HEALTH], &energy = agent.vitals[VITAL_ENERGY];
    switch (wish.kind) {
        case CHAR_CALLOUT_DEAD:
            return call(TEXT_CALL_DEAD);
        case CHAR_CALLOUT_ENERGY:
            return call(TEXT_CALL_ENERGY, energy.value, energy.most);
        case CHAR_CALLOUT_HEALTH:
            return call(TEXT_CALL_HEALTH, health.value, health.most);
        case CHAR_CALLOUT_EXPERIENCE:
            return call(TEXT_CALL_EXPERIENCE, static_cast<f32>(player.sheet.experience));
        case CHAR_CALLOUT_GOING:
            return call(TEXT_CALL_GOING);
        case CHAR_CALLOUT_ALIVE:
            return call(TEXT_CALL_LOOK);
        default:
            return Refuse(player, TEXT_NOT_IN_THIS_REALM);
    }
}

void CallSkill(Player& player, u32 text, u32 agentId, u32 skill) {
    const Agent* const agent = player.zone->Find(agentId);
    // The skill is a number from the client or 0, so it must be a playable one before its name
    // goes out to the party.
    if (!agent || !ConstSkillGetData(skill).isPlayable) return Refuse(player, TEXT_BAD_TARGET);
    MemberTell(player, CText(text, {{TEXT_CODED1, LooksGetName(*agent).Get()},
                                    {TEXT_CODED2, CText(ConstSkillGetData(skill).name).Get()}}));
}

void OnSkillCallout(Player& player, const CharAskSkillCallout& wish) {
    CallSkill(player, TEXT_CALL_SKILL, wish.agentId, wish.skill);
}

void OnEffectCallout(Player& player, const CharAskEffectCallout& wish) {
    CallSkill(player, TEXT_CALL_EFFECT, wish.agentId, wish.skill);
}

void OnUpkeepCallout(Player& player, const CharAskUpkeepCallout& wish) {
    const Agent* const agent = player.zone->Find(wish.agentId);
    const Effect* const held = agent ? EffectFindHeld(*agent, wish.buffId) : nullptr;
    // If the agent holds no such upkeep, 0 goes on as the skill; if there is no agent, CallSkill
    // refuses by itself.
    CallSkill(player, TEXT_CALL_UPKEEP, wish.agentId, held ? held->skill : 0);
}

void OnWeaponCallout(Player& player, const CharAskWeaponCallout& wish) {
    CText names[] = {TEXT_EMPTY, TEXT_EMPTY};
    u32 count = 0;
    // Names fill up from the front, so an off-hand item alone lands in the first place. One name
    // gives text 62111, two give 62112. Ids that aren't in his own inventory are passed over.
    for (const u32 itemId : {wish.mainItem, wish.offItem})
        if (const std::optional<Place> place = player.sheet.inventory.Find(itemId))
            names[count++] = player.sheet.inventory.At(*place)->kind.name;
    if (!count) return Refuse(player, TEXT_NOT_YOURS);
    MemberTell(player,
               CText(TEXT_CALL_WEAPON + count - 1, {{TEXT_CODED1, names[0].Get()}, {TEXT_CODED2, names[1].Get()}}));
}

void OnStroke(Player& player, const CharAskStroke& wish) {
    CharMsgStroke stroke{.sender = player.number, .stroke = wish.stroke, .knotCount = wish.knotCount};
    std::ranges::copy(wish.knotData, stroke.knots);
    // Unlike a line of chat, a stroke isn't sent back to whoever made it.
    for (const Player* const member : player.party->players)
        if (member != &player) member->session->Say(stroke);
}

// Whoever runs the realm finds reports in its log.
void OnVote(Player& player, const CharAskVote& wish) {
    constexpr u32 TEXT_REPORTED = 60796;
    Account* const account = player.zone->realm.accounts.FindByCharacter(wish.name);
    if (!account || account == player.account || wish.reason >= CHAR_VOTES) return Refuse(player, TEXT_NO_SUCH_PLAYER);
    // Taken from the account, so that log and answer show the name as it is kept there and not as
    // it was typed.
    const char16_t* const name = account->Find(wish.name)->name.c_str();
    LogMsg(LOG_PERF, "%s reports %s for reason %u", player.character.c_str(), name, wish.reason);
    TellPlayer(player, CText(TEXT_REPORTED, {{TEXT_STR1, name}}));
}

const CGameModule s_module({MsgReceive<OnSend>(), GameReceive<OnCallout>(), GameReceive<OnSkillCallout>(),
                            GameReceive<OnEffectCallout>(), GameReceive<OnUpkeepCallout>(),
                            GameReceive<OnWeaponCallout>(), GameReceive<OnStroke>(), GameReceiveFromAll<OnVote>()},
                           {.pass = EndDances, .hold = ListDances});

}  // namespace

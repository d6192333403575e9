#include "Game/Char/CharAskWire.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Quests.h"
#include "Realm/Game/Services.h"
#include "Realm/Game/Talk.h"
#include "Realm/Game/Walking.h"
#include "Realm/Realm.h"

// What people talk about with a player: their quests, their business, and the answers of other modules.

namespace {

constexpr f32 PARTING_DISTANCE = 3 * TALK_REACH;

// A choice is one of these in its highest byte, and a number below. From 10 to 16 it is a service, on whose page
// something has been chosen.
enum EChoice : u32 {
    CHOICE_BACK = 1,
    CHOICE_READ_QUEST,
    CHOICE_ACCEPT_QUEST,
    CHOICE_FINISH_QUEST,
    CHOICE_FIRST_OF_PAGES = CHAR_TRANSACTION_LEARN_SKILL,
    CHOICE_LAST_OF_PAGES = CHAR_TRANSACTION_UNLOCK_SKILL,
};
constexpr u32 CHOICE_SHIFT = 24;

void Offer(const Player& player, ETalkIcon icon, const CText& label, EChoice choice, u32 number = 0) {
    TalkOfferChoice(player, icon, label, choice << CHOICE_SHIFT | number);
}

bool HasBusiness(const Player& player, const Person& person, const Quest& quest) {
    const QuestStage stage = QuestGetStage(player, quest);
    return stage == QuestStage::OFFERED ? quest.giver == &person
                                        : stage == QuestStage::DONE && quest.receiver == &person;
}

void SpeakOfQuests(Player& player, const Person& person, u32 opening) {
    TalkSay(player, opening);
    for (const Quest& quest : player.zone->realm.world.quests) {
        if (!HasBusiness(player, person, quest)) continue;
        const bool isDone = QuestGetStage(player, quest) == QuestStage::DONE;
        Offer(player, isDone ? ICON_REWARD : ICON_QUEST, quest.texts + QUEST_TEXT_NAME,
              isDone ? CHOICE_FINISH_QUEST : CHOICE_READ_QUEST, quest.number);
    }
}

void Converse(Player& player, const Person& person, u32 opening) {
    SpeakOfQuests(player, person, opening);
    for (const u32 label : TalkFindAnswers(player, person))
        TalkOffer(player, label);
}

void OpenService(Player& player, const Person& person) {
    player.session->Say(CharMsgPartner{.agentId = player.talk.partner});
    ServiceFind(person.role)->open(player, person);
}

// Over his head it can be read beside his window.
void SayAloud(const Player& player, u32 text) {
    CharMsgSpeech speech{.agentId = player.talk.partner, .kind = CHAR_SPEECH_BUBBLE};
    CText(text).CopyTo(speech.text);
    player.session->Say(speech);
}

void ChooseService(Player& player, const Person& person) {
    if (const Quest* const quest = QuestOnTalk(player, person))
        SayAloud(player, QuestGetAnswer(player, *quest, QUEST_TEXT_RECEIVED));
    OpenService(player, person);
}

bool HasGuilds(const Player&, const Person& person) {
    return person.role == u"Registrar";
}
bool HasGoods(const Player& player, const Person& person) {
    return ServiceFind(person.role) && !HasGuilds(player, person);
}
const CTalkAnswer s_business({TEXT_CHOICE_SERVICE, ChooseService, HasGoods});
const CTalkAnswer s_guilds({TEXT_CHOICE_GUILDS, ChooseService, HasGuilds});

// Who has nothing to talk about comes to business at once.
void Greet(Agent& self, Agent& other) {
    Player& player = *self.player;
    const Person& person = *other.person;
    if (player.talk.partner && player.talk.partner != other.id) TalkEnd(player);
    player.talk = {.partner = other.id};
    WalkHalt(other);
    WalkFace(other, self.point);
    if (const Quest* const quest = QuestOnTalk(player, person))
        return Converse(player, person, QuestGetAnswer(player, *quest, QUEST_TEXT_RECEIVED));
    if (!ServiceFind(person.role) || TalkFindAnswers(player, person).size() > 1 ||
        std::ranges::any_of(self.zone->realm.world.quests,
                            [&](const Quest& quest) { return HasBusiness(player, person, quest); }))
        return Converse(player, person, person.greeting);
    SayAloud(player, person.greeting);
    OpenService(player, person);
}

// Heroes go with him, and have no business beside that.
u32 GetWords(const Player& player, const Agent& hero) {
    if (hero.GetMaster() != &player || hero.player) return 0;
    return hero.person->greeting ? hero.person->greeting : hero.person->section->Number(u"Words");
}
void Address(Agent& self, Agent& hero) {
    WalkFace(hero, self.point);
    TalkSpeak(hero, GetWords(*self.player, hero));
}

void OnInteract(Player& player, const CharAskInteract& wish) {
    const Agent* const other = player.zone->Find(wish.agentId);
    if (other && GetWords(player, *other)) {
        if (FightBegin(*player.agent)) WalkToAgent(*player.agent, {other->id, TALK_REACH, Address});
        return;
    }
    if (!other || !other->person || !other->spawn || !other->person->greeting) return Refuse(player, TEXT_BAD_TARGET);
    if (FightBegin(*player.agent)) WalkToAgent(*player.agent, {other->id, TALK_REACH, Greet});
}

// False: it isn't one that he was given.
bool ChooseQuest(Player& player, const Person& person, u32 choice, const Quest& quest) {
    const QuestStage wanted = choice == CHOICE_FINISH_QUEST ? QuestStage::DONE : QuestStage::OFFERED;
    QuestStep(player);
    if (!HasBusiness(player, person, quest) || QuestGetStage(player, quest) != wanted) return false;
    if (choice == CHOICE_READ_QUEST) {
        TalkSay(player, QuestDescribe(quest));
        Offer(player, ICON_ACCEPT, TEXT_CHOICE_ACCEPT, CHOICE_ACCEPT_QUEST, quest.number);
        Offer(player, ICON_DECLINE, TEXT_CHOICE_DECLINE, CHOICE_BACK);
    } else if (choice == CHOICE_ACCEPT_QUEST) {
        QuestAccept(player, quest);
        TalkEnd(player);
    } else {
        QuestReward(player, quest);
        SpeakOfQuests(player, person, QuestGetAnswer(player, quest, QUEST_TEXT_THANKS));
        // Not the answers themselves: one may lead away, and would lie where he may click on his reward again.
        if (!TalkFindAnswers(player, person).empty()) Offer(player, ICON_TALK, TEXT_CHOICE_MORE, CHOICE_BACK);
    }
    return true;
}

bool Choose(Player& player, const Person& person, u32 choice, u32 number) {
    const World& world = player.zone->realm.world;
    if (choice >= CHOICE_READ_QUEST && choice <= CHOICE_FINISH_QUEST) {
        const Quest* const quest = world.FindQuest(number);
        return quest && ChooseQuest(player, person, choice, *quest);
    }
    if (choice == CHOICE_BACK) {
        Converse(player, person, person.greeting);
        return true;
    }
    if (choice >= CHOICE_FIRST_OF_PAGES && choice <= CHOICE_LAST_OF_PAGES) {
        const auto choose = ServiceServes(player, choice) ? ServiceFind(person.role)->choose : nullptr;
        choose ? choose(player, choice, number) : ServiceAnswer(player, choice, TEXT_TOO_FAR);
        return true;
    }
    return choice == TALK_ANSWERS >> CHOICE_SHIFT && TalkChoose(player, person, number);
}

void OnChoice(Player& player, const CharAskChoice& wish) {
    const Person* const person = TalkGetPartner(player);
    if (!person || !Choose(player, *person, wish.choice >> CHOICE_SHIFT, wish.choice % (1 << CHOICE_SHIFT)))
        Refuse(player, person ? TEXT_NOT_NOW : TEXT_TOO_FAR);
}

void Live(Player& player) {
    const Agent* const partner = player.zone->Find(player.talk.partner);
    if (!partner || GetDistance(partner->point, player.agent->point) < PARTING_DISTANCE) return;
    TalkEnd(player);
    player.talk = {};
}

const CGameModule s_module({GameReceive<OnInteract>(), GameReceive<OnChoice>()}, {.live = Live});

}  // namespace

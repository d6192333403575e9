#include "Realm/Game/Talk.h"

#include "Game/Char/CharAskWire.h"
#include "Realm/Game/Companions.h"
#include "Realm/Game/Contests.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Quests.h"
#include "Realm/Game/Services.h"
#include "Realm/Game/Travel.h"
#include "Realm/Game/Walking.h"
#include "Realm/Realm.h"

namespace {

constexpr f32 PARTING_DISTANCE = 3 * TALK_REACH;

// A choice is one of these in its highest byte, and a number below.
enum EChoice : u32 {
    CHOICE_BACK = 1,
    CHOICE_READ_QUEST,
    CHOICE_ACCEPT_QUEST,
    CHOICE_FINISH_QUEST,
    CHOICE_SERVICE,
    CHOICE_TRAVEL,
    CHOICE_HIRE,
    CHOICE_LADDER,
    CHOICE_TOURNAMENTS,
    CHOICE_LEARN_SKILL = 0x0A,  // the trainer's page sends it
};
constexpr u32 CHOICE_SHIFT = 24;
enum EIcon : u32 { ICON_TALK = 11, ICON_DECLINE = 15, ICON_ACCEPT = 16, ICON_QUEST = 18, ICON_REWARD = 23 };

void Speak(const Player& player, const CText& text) {
    CharMsgTalk talk;
    text.CopyTo(talk.text);
    player.session->Say(talk);
    player.session->Say(CharMsgTalkEnd{.agentId = player.partner});
}

void Offer(const Player& player, EIcon icon, const CText& label, EChoice choice, u32 number = 0) {
    CharMsgAnswer answer{.icon = icon, .choice = choice << CHOICE_SHIFT | number};
    label.CopyTo(answer.label);
    player.session->Say(answer);
}

void Close(const Player& player) {
    player.session->Say(CharMsgTalkEnd{.agentId = player.partner});
}

bool HasBusiness(const Player& player, const Person& person, const Quest& quest) {
    const QuestStage stage = QuestGetStage(player, quest);
    return quest.giver == &person && (stage == QuestStage::OFFERED || stage == QuestStage::DONE);
}

void Converse(Player& player, const Person& person, u32 opening) {
    Speak(player, opening);
    for (const Quest& quest : player.zone->realm.world.quests) {
        if (!HasBusiness(player, person, quest)) continue;
        const bool isDone = QuestGetStage(player, quest) == QuestStage::DONE;
        Offer(player, isDone ? ICON_REWARD : ICON_QUEST, quest.texts + QUEST_TEXT_NAME,
              isDone ? CHOICE_FINISH_QUEST : CHOICE_READ_QUEST, quest.number);
    }
    if (ServiceIsOffered(person)) Offer(player, ICON_TALK, TEXT_CHOICE_SERVICE, CHOICE_SERVICE);
    if (person.role == Role::GUIDE) Offer(player, ICON_TALK, TEXT_CHOICE_TRAVEL, CHOICE_TRAVEL);
    if (person.role == Role::HENCHMAN) Offer(player, ICON_TALK, TEXT_CHOICE_HIRE, CHOICE_HIRE);
    if (person.role == Role::HERALD) {
        Offer(player, ICON_TALK, TEXT_CHOICE_LADDER, CHOICE_LADDER);
        Offer(player, ICON_TALK, TEXT_CHOICE_TOURNAMENTS, CHOICE_TOURNAMENTS);
    }
}

// Who has nothing to talk about comes to business at once.
void Greet(Agent& self, Agent& other) {
    Player& player = *self.player;
    const Person& person = *other.person;
    player.partner = other.id;
    WalkHalt(other);
    WalkFace(other, self.point);
    if (const Quest* const quest = QuestOnTalk(player, person))
        return Converse(player, person, quest->texts + QUEST_TEXT_RECEIVED);
    const auto& quests = self.zone->realm.world.quests;
    if (!ServiceIsOffered(person) ||
        std::ranges::any_of(quests, [&](const Quest& q) { return HasBusiness(player, person, q); }))
        return Converse(player, person, person.greeting);
    CharMsgSpeech speech{.agentId = other.id, .kind = CHAR_SPEECH_BUBBLE};
    CText(person.greeting).CopyTo(speech.text);
    player.session->Say(speech);
    ServiceOpen(player, person);
}

void OnInteract(Player& player, const CharAskInteract& wish) {
    const Agent* const other = player.zone->Find(wish.agentId);
    if (!other || !other->person || !other->spawn || !other->person->greeting) return Refuse(player, TEXT_BAD_TARGET);
    if (FightBegin(*player.agent)) WalkToAgent(*player.agent, {other->id, TALK_REACH, Greet});
}

// False: it isn't one that he was given.
bool ChooseQuest(Player& player, const Person& person, u32 choice, const Quest& quest) {
    const QuestStage wanted = choice == CHOICE_FINISH_QUEST ? QuestStage::DONE : QuestStage::OFFERED;
    QuestStep(player);
    if (quest.giver != &person || QuestGetStage(player, quest) != wanted) return false;
    if (choice == CHOICE_READ_QUEST) {
        Speak(player, QuestDescribe(quest));
        Offer(player, ICON_ACCEPT, TEXT_CHOICE_ACCEPT, CHOICE_ACCEPT_QUEST, quest.number);
        Offer(player, ICON_DECLINE, TEXT_CHOICE_DECLINE, CHOICE_BACK);
    } else if (choice == CHOICE_ACCEPT_QUEST) {
        QuestAccept(player, quest);
        Close(player);
    } else {
        Converse(player, person, QuestReward(player, quest) ? quest.texts + QUEST_TEXT_THANKS : person.greeting);
    }
    return true;
}

bool Choose(Player& player, const Person& person, u32 choice, u32 number) {
    const World& world = player.zone->realm.world;
    if (choice >= CHOICE_READ_QUEST && choice <= CHOICE_FINISH_QUEST) {
        const Quest* const quest = world.FindQuest(number);
        return quest && ChooseQuest(player, person, choice, *quest);
    }
    const MapInfo* const next = world.FindMap(player.zone->map.nextMap);
    if (choice == CHOICE_BACK) {
        Converse(player, person, person.greeting);
    } else if (choice == CHOICE_LEARN_SKILL) {
        ServiceTeach(player, number);
    } else if (choice == CHOICE_SERVICE && ServiceIsOffered(person)) {
        Close(player);
        ServiceOpen(player, person);
    } else if (choice == CHOICE_TRAVEL && person.role == Role::GUIDE && next) {
        Close(player);
        TravelTo(player, *next, next->start);
    } else if (choice == CHOICE_HIRE && person.role == Role::HENCHMAN) {
        Close(player);
        CompanionHire(player, person);
    } else if ((choice == CHOICE_LADDER || choice == CHOICE_TOURNAMENTS) && person.role == Role::HERALD) {
        Close(player);
        player.session->Say(
            CharMsgWindow{.window = choice == CHOICE_LADDER ? CHAR_WINDOW_FEATS : CHAR_WINDOW_TOURNAMENT,
                          .agentId = player.partner,
                          .words = {FEAT_LADDER}});
    } else {
        return false;
    }
    return true;
}

void OnChoice(Player& player, const CharAskChoice& wish) {
    const Person* const person = TalkGetPartner(player);
    if (!person || !Choose(player, *person, wish.choice >> CHOICE_SHIFT, wish.choice % (1 << CHOICE_SHIFT)))
        Refuse(player, person ? TEXT_NOT_NOW : TEXT_TOO_FAR);
}

const CGameModule s_module({GameReceive<OnInteract>(), GameReceive<OnChoice>()});

}  // namespace

const Person* TalkGetPartner(const Player& player) {
    const Agent* const partner = player.zone->Find(player.partner);
    return partner ? partner->person : nullptr;
}

void TalkStep(Player& player) {
    const Agent* const partner = player.zone->Find(player.partner);
    if (!partner || GetDistance(partner->point, player.agent->point) < PARTING_DISTANCE) return;
    Close(player);
    player.partner = 0;
}

#pragma once
#include "Realm/Game/Gadgets.h"

// Talking to people. A player has one partner at a time, until he walks away. A module gives them something to talk
// about with an answer that the player finds below a greeting:
//
//   bool IsHenchman(const Player&, const Person& person) { return person.role == u"Henchman"; }
//   const CTalkAnswer s_hire({.label = TEXT_CHOICE_HIRE, .choose = CompanionHire, .isOffered = IsHenchman});
//
// What is chosen may lead on: TalkSay a text, then TalkOffer further answers, which have no `isOffered` of their own.

struct TalkAnswer {
    u32 label;                                             // string id, by which it is known, too
    void (*choose)(Player& player, const Person& person);  // the talk is over, unless he says something
    bool (*isOffered)(const Player& player, const Person& person) = nullptr;
    ETalkIcon icon = ICON_TALK;
};
class CTalkAnswer {
public:
    explicit CTalkAnswer(const TalkAnswer& answer);
};

void TalkSpeak(const Agent& agent, u32 text);        // over its head, for everybody
const Person* TalkGetPartner(const Player& player);  // null: none
void TalkSay(Player& player, const CText& text);
void TalkOffer(Player& player, u32 label);

// For the conversation itself, which Conversations.cpp leads.
constexpr u32 TALK_ANSWERS = 32 << 24;  // a choice is an answer's label behind this, or one of its own before it
void TalkOfferChoice(const Player& player, ETalkIcon icon, const CText& label, u32 choice);
std::vector<u32> TalkFindAnswers(const Player& player, const Person& person);  // labels, for below a greeting
bool TalkChoose(Player& player, const Person& person, u32 label);              // false: it wasn't offered to him
void TalkEnd(const Player& player);

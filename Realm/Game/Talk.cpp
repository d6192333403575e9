#include "Realm/Game/Talk.h"

static std::vector<TalkAnswer>& GetAnswers() {
    static std::vector<TalkAnswer> s_answers;
    return s_answers;
}

static const TState<std::vector<u32>> s_offered;  // labels, of talks

CTalkAnswer::CTalkAnswer(const TalkAnswer& answer) {
    ASSERT(!std::ranges::count(GetAnswers(), answer.label, &TalkAnswer::label));
    GetAnswers().push_back(answer);
}

void TalkSpeak(const Agent& agent, u32 text) {
    CharMsgSpeech speech{.agentId = agent.id, .kind = CHAR_SPEECH_BUBBLE};
    CText(text).CopyTo(speech.text);
    agent.zone->Say(speech);
}

const Person* TalkGetPartner(const Player& player) {
    const Agent* const partner = player.zone->Find(player.talk.partner);
    return partner ? partner->person : nullptr;
}

void TalkSay(Player& player, const CText& text) {
    CharMsgTalk talk;
    text.CopyTo(talk.text);
    player.session->Say(talk);
    TalkEnd(player);
}

void TalkOffer(Player& player, u32 label) {
    const auto answer = std::ranges::find(GetAnswers(), label, &TalkAnswer::label);
    ASSERT(answer != GetAnswers().end());
    s_offered[player.talk].push_back(label);
    TalkOfferChoice(player, answer->icon, label, TALK_ANSWERS + label);
}

void TalkOfferChoice(const Player& player, ETalkIcon icon, const CText& label, u32 choice) {
    CharMsgAnswer answer{.icon = icon, .choice = choice};
    label.CopyTo(answer.label);
    player.session->Say(answer);
}

std::vector<u32> TalkFindAnswers(const Player& player, const Person& person) {
    std::vector<u32> labels;
    for (const TalkAnswer& answer : GetAnswers())
        if (answer.isOffered && answer.isOffered(player, person)) labels.push_back(answer.label);
    return labels;
}

bool TalkChoose(Player& player, const Person& person, u32 label) {
    if (!std::ranges::count(s_offered[player.talk], label)) return false;
    TalkEnd(player);
    std::ranges::find(GetAnswers(), label, &TalkAnswer::label)->choose(player, person);
    return true;
}

void TalkEnd(const Player& player) {
    s_offered[player.talk].clear();
    player.session->Say(CharMsgTalkEnd{.agentId = player.talk.partner});
}

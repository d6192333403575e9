#pragma once
#include "Realm/Game/Zone.h"

// A player's quests, and the signs over the heads of those who have to do with them.

enum class QuestStage { LATER, OFFERED, OPEN, DONE, REWARDED };
enum EQuestText : u32 {  // behind Quest::texts
    QUEST_TEXT_NAME,
    QUEST_TEXT_DESCRIPTION,
    QUEST_TEXT_TASK,
    QUEST_TEXT_WAY_BACK,
    QUEST_TEXT_THANKS,
    QUEST_TEXT_RECEIVED,  // by the one whom Quest::talkTo names
    QUEST_TEXT_SOLVED,    // from here on the last two for those who have done the mission before
};

QuestStage QuestGetStage(const Player& player, const Quest& quest);
CText QuestDescribe(const Quest& quest);                                        // with its reward
u32 QuestGetAnswer(const Player& player, const Quest& quest, EQuestText text);  // the thanks, or what was received

// False, and a refusal, when the bags have no room for what comes with it.
bool QuestAccept(Player& player, const Quest& quest);  // an offered one
void QuestReward(Player& player, const Quest& quest);  // one that is done

// The one that has led him here. Until he has his reward, its answer can be heard again. Whoever has lost what he was to
// bring to somebody gets it once more from the giver.
const Quest* QuestOnTalk(Player& player, const Person& person);
void QuestStep(Player& player);  // counts what he has fetched

#pragma once
#include "Frame/Controls/CtlView.h"
#include "Game/Char/CharCliAction.h"
#include "GameView/GmNpc.h"
#include "GameView/GmView.h"
#include "Interface/Hands.h"
#include "Interface/InGame.h"
#include "Realm/Game/Walking.h"

// Steps and questions of tests in which the player talks to somebody.

inline GameStep TalkTo(const char16_t* person) {
    return Do([person] {
        const Agent& other = GetRealmAgent(person);
        WalkPlace(*GetRealmPlayer().agent, other.point + Coord2f{TALK_REACH / 2, 0});
        CharCliActionInteract(other.id, 0);
    });
}

inline FrameId GetTalk() {
    return DialogGetFrame(GetGameView(), DLG_NPC_INTERACT);
}

inline std::vector<FrameId> GetChildren(FrameId parentId) {
    std::vector<FrameId> children;
    for (FrameId id = FrameGetRelative(parentId, FRAME_REL_CHILD_FIRST); id;
         id = FrameGetRelative(parentId, FRAME_REL_CHILD_NEXT, id))
        children.push_back(id);
    return children;
}

inline std::vector<FrameId> GetAnswers() {
    if (!GetTalk()) return {};
    std::vector<FrameId> answers = GetChildren(CtlViewGetPage(FrameGetChild(GetTalk(), GM_NPC_CHILD_VIEW)));
    std::erase_if(answers, [](FrameId id) { return FrameGetChildCode(id) == GM_NPC_PAGE_CHILD_TEXT; });
    return answers;
}

inline GameStep Settle() {
    return Do([] {});
}

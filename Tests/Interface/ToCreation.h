#pragma once
#include "Frame/Controls/CtlBtn.h"
#include "Interface/InGame.h"
#include "Pregame/Scene/UiPvpChoice.h"

// From the login to the first page of a new character of the story.

inline bool AskForCreation() {
    constexpr i32 CHILD_CREATE = 10;
    const FrameId selectionId = FrameGetChild(UiGameGetScreen(GAME_CHILD_PREGAME), PREGAME_CHILD_CHAR_SELECT);
    const FrameId createId = selectionId ? FrameGetChild(selectionId, CHILD_CREATE) : 0;
    if (!createId || !FrameIsEnabled(createId)) return false;
    CtlBtnClick(createId);
    return true;
}

inline GameStep OpenCreation() {
    return Until("the creation", [isAsked = false, isChosen = false]() mutable {
        if (!isAsked) {
            isAsked = AskForCreation();
        } else if (!isChosen) {
            const FrameId choiceId = FrameGetChild(UiGameGetScreen(GAME_CHILD_PREGAME), PREGAME_CHILD_PVP_CHOICE);
            if (choiceId) FrameNotify(choiceId, PVP_CHOICE_NOTIFY_DONE, 0);
            isChosen = choiceId != 0;
        }
        return UiGameGetScreen(GAME_CHILD_CHAR_CREATE) != 0;
    });
}

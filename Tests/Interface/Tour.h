#pragma once
#include "GameView/GmView.h"
#include "Interface/Talking.h"

// Steps that a player can take himself: he looks around, clicks, chooses and types. None of them puts words into the
// realm's mouth, or somebody into another place.

struct TourStop {
    const char* name;
    CInGame::Options start;  // who he is, and where
    std::vector<GameStep> steps;
    bool (*sees)();
};
inline void PrintTo(const TourStop& stop, std::ostream* out) {
    *out << stop.name;
}

// He turns until he sees the name of somebody of Content/World/People.txt, clicks it, and goes there to talk.
inline GameStep Meet(const char16_t* person) {
    return {"somebody to meet", [=, isLooking = false]() mutable {
                if (!std::exchange(isLooking, true)) {
                    KeyOnDownEvent({KEY_ALT, 0, 0});  // shows all names
                    KeyOnDownEvent({'D', 0, 0});
                }
                const i32 code = GmViewAgentCode(CONTROL_AGENT_NAME, GetRealmAgent(person).id);
                const FrameId name = FrameGetChild(GetGameView(), code);
                if (!name || !FrameIsShown(name)) return false;
                KeyOnUpEvent({'D', 0, 0});
                ClickOn(name);
                PressKey(KEY_SPACE);
                KeyOnUpEvent({KEY_ALT, 0, 0});
                return true;
            }};
}

// He gives an answer, which is a string of Content/Text, as soon as he can.
inline GameStep Answer(u32 text) {
    return Until("an answer to give", [=] {
        constexpr u32 TEXT_BITS = 0xFFFFFF;
        const std::vector<FrameId> answers = GetAnswers();
        const auto meant = std::ranges::find_if(
            answers, [=](FrameId id) { return (FrameGetUserData(id).Value() & TEXT_BITS) == text; });
        if (meant != answers.end()) ClickOn(*meant);
        return meant != answers.end();
    });
}

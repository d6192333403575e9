#pragma once
#include "GameView/GmView.h"
#include "Interface/Talking.h"
#include "Realm/Game/Gadgets.h"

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

// He turns until he sees its name, clicks that, and goes there to do what one does with it.
inline GameStep GoTo(std::function<const Agent&()> find) {
    return {"somebody to meet, or something to use", [=, isLooking = false]() mutable {
                if (!std::exchange(isLooking, true)) {
                    KeyOnDownEvent({KEY_ALT, 0, 0});  // shows all names
                    KeyOnDownEvent({'D', 0, 0});
                }
                const i32 code = GmViewAgentCode(CONTROL_AGENT_NAME, find().id);
                const FrameId name = FrameGetChild(GetGameView(), code);
                if (!name || !FrameIsShown(name)) return false;
                const f32 x = FrameScreenFraction(GetMiddle(name)).x;
                if (x < 0.25f || x > 0.65f) return false;  // a panel may cover it
                KeyOnUpEvent({'D', 0, 0});
                ClickOn(name);
                PressKey(KEY_SPACE);
                KeyOnUpEvent({KEY_ALT, 0, 0});
                return true;
            }};
}
inline GameStep Meet(const char16_t* person) {  // of Content/World/People.txt
    return GoTo([=]() -> const Agent& { return GetRealmAgent(person); });
}
inline GameStep Use(u32 thing) {  // by the string that names it
    return GoTo([=]() -> const Agent& {
        for (const auto& [id, agent] : GetRealmPlayer().zone->agents)
            if (agent.gadget && agent.gadget->name == thing) return agent;
        std::abort();
    });
}

inline GameStep Take(std::u16string_view thing) {  // that lies somewhere, by its key in Content/World/Items.txt
    return GoTo([=]() -> const Agent& {
        for (const auto& [id, agent] : GetRealmPlayer().zone->agents)
            if (agent.item && agent.definition == QZ_AGENTDEF_ITEM && agent.item->kind.key == thing) return agent;
        std::abort();
    });
}

// He clicks on it as soon as he can and has seen it.
inline GameStep Click(std::function<FrameId()> find) {
    return Until("something to click on", [=, frames = 0u]() mutable {
        constexpr u32 REACTION = 12;
        const FrameId id = find();
        frames = id && FrameIsVisible(id) && FrameIsEnabled(id) ? frames + 1 : 0;
        if (frames < REACTION) return false;
        ClickOn(id);
        return true;
    });
}
inline GameStep DoubleClick(std::function<FrameId()> find) {
    return Until("something to use", [=] {
        const FrameId id = find();
        if (id) DoubleClickOn(id);
        return id != 0;
    });
}
inline GameStep Type(std::u16string_view text) {
    return Do([=] { TypeText(text); });
}
inline GameStep Press(u32 key) {
    return Do([=] { PressKey(key); });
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

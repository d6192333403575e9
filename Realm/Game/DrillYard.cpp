#include "Realm/Game/Talk.h"
#include "Text/ConstEffectWire.h"

// The master of the drill yard explains what one needs in a fight, and shows it.

namespace {

struct Lesson {
    u32 question, text;  // string ids
    u32 hint;            // 6 to 13 show the skills of one's own bar, 18 nothing
    u32 gesture;
    ECharEvent event = CHAR_EVENT_COUNTED_ANIMATION;
};
constexpr Lesson LESSONS[] = {{62213, 62214, 18, EMOTE_BOW},
                              {62215, 62216, 6, EMOTE_CHEER},
                              {62217, 62218, 18, EMOTE_WAVE},
                              {62123, 62124, 18, EMOTE_CHEER, CHAR_EVENT_TIMED_ANIMATION}};

template <const Lesson& lesson>
void Teach(Player& player, const Person&) {
    constexpr u32 TIMES = 2;
    constexpr f32 STRENGTH = 12;
    CharMsgHint hint{.itemCode = lesson.question, .hint = lesson.hint};
    CText(lesson.text).CopyTo(hint.text);
    player.session->Say(hint);
    if (const Agent* const master = player.zone->Find(player.partner))
        player.zone->SayEvent(*master,
                              {.event = lesson.event, .value = lesson.gesture, .word = TIMES, .number = STRENGTH});
}

bool IsMaster(const Player&, const Person& person) {
    return person.role == u"DrillMaster";
}

const CTalkAnswer s_blows({LESSONS[0].question, Teach<LESSONS[0]>, IsMaster});
const CTalkAnswer s_skills({LESSONS[1].question, Teach<LESSONS[1]>, IsMaster});
const CTalkAnswer s_company({LESSONS[2].question, Teach<LESSONS[2]>, IsMaster});
const CTalkAnswer s_tove({LESSONS[3].question, Teach<LESSONS[3]>, IsMaster});

}  // namespace

/*
 * Fixed tables that lead from the number of an effect, aura, marker or streak to what is drawn for
 * it. The getters check the number and return references into these tables, which last as long as
 * the program.
 */
#include "Text/ConstEffect.h"

#include "Text/ConstTable.h"

namespace {

// The file id follows from the number: EFFECT_SNARE, 14, gives 405714. This only suits effects
// below 40, since the files of auras begin at 405740.
constexpr ConstTableRow<EffectRow> OwnEffect(u32 effect) {
    return {effect, {FILE_EFFECTS + effect}};
}
// Effects with high numbers borrow a model by name: both rituals use that of casting, 405709.
constexpr auto s_effects = MakeConstTable<EFFECTS, EffectRow>({
    {EFFECT_ARROW, {FILE_ARROW}},
    OwnEffect(EFFECT_BOLT),
    OwnEffect(EFFECT_FIRE_BALL),
    OwnEffect(EFFECT_FLAMES),
    OwnEffect(EFFECT_FROST),
    OwnEffect(EFFECT_HEALING),
    OwnEffect(EFFECT_WARD),
    OwnEffect(EFFECT_CURSE),
    OwnEffect(EFFECT_CASTING),
    OwnEffect(EFFECT_SHOCK),
    OwnEffect(EFFECT_LIGHTNING),
    OwnEffect(EFFECT_RING_OF_LIGHT),
    OwnEffect(EFFECT_RING_OF_FIRE),
    OwnEffect(EFFECT_SNARE),
    {EFFECT_THROWN_SPEAR, {FILE_ARROW}},
    {EFFECT_QUICK_RITUAL, {FILE_EFFECTS + u32{EFFECT_CASTING}}},
    {EFFECT_LONG_RITUAL, {FILE_EFFECTS + u32{EFFECT_CASTING}}},
});

constexpr ConstTableRow<AuraRow> OwnAura(u32 aura) {
    return {aura, {FILE_AURAS + aura}};
}
constexpr auto s_auras =
    MakeConstTable<AURAS, AuraRow>({OwnAura(AURA_WARD), OwnAura(AURA_BURNING), OwnAura(AURA_CURSE)});

// All three groups of classes get the same model.
constexpr NpcBangRow OwnMarker(u32 marker) {
    return {{FILE_NPC_MARKERS + marker, FILE_NPC_MARKERS + marker, FILE_NPC_MARKERS + marker}};
}
// Three of the eight markers are listed; the others keep file id 0, so their numbers pass the
// check but show nothing.
constexpr NpcBangRow s_npcBang[NPC_MARKERS] = {OwnMarker(NPC_MARKER_QUEST), OwnMarker(NPC_MARKER_QUEST_DONE),
                                               OwnMarker(NPC_MARKER_TALK)};

constexpr u32 SMOOTH = 9192, ROUGH = 85014;  // pictures
// The position of a row is its class, so inserting one in the middle would renumber those behind
// it. Row 0 is all zeros. Hue, saturation and value are signed bytes, and a number outside -128 to
// 127 wouldn't compile here.
constexpr StreakClass s_streakClass[STREAK_CLASSES] = {
    {},
    {128, 0.1f, 0, 0, -100, 100, 32},
    {128, 0.1f, 0, 0, -100, 100, 64},
    {128, 0.3f, 0, 19, 0, -10, 128},
    {128, 0.3f, 0, 6, 50, 10, 128},
    {128, 0.2f, SMOOTH, 35, 10, 30, 192},
    {128, 0.2f, SMOOTH, 0, 0, 0, 192},
    {128, 0.2f, ROUGH, 91, 4, -7, 192},
    {128, 0.2f, ROUGH, 39, 98, 0, 192},
    {128, 1.5f, SMOOTH, -120, -120, -120, 200},
    {128, 0.5f, 0, 46, 20, 125, 100},
    {128, 1, SMOOTH, -2, 120, 120, 128},
    {128, 1, SMOOTH, 83, 100, 50, 128},
    {128, 1, SMOOTH, 33, 100, 50, 128},
    {128, 1, SMOOTH, 65, 100, 75, 128},
    {128, 1, SMOOTH, 0, 100, 75, 128},
    {128, 1, SMOOTH, 10, 100, 58, 128},
    {128, 1, SMOOTH, 40, 100, 58, 128},
    {128, 1, SMOOTH, 72, 42, 91, 128},
    {128, 1, SMOOTH, 50, 100, 78, 128},
    {128, 1, SMOOTH, 17, 43, 97, 128},
    {128, 1, SMOOTH, 3, 27, 71, 128},
};

}  // namespace

const EffectRow& ConstEffectGetData(u32 effect) {
    ASSERT(effect < EFFECTS);
    return s_effects[effect];
}

const AuraRow& ConstAuraGetData(u32 aura) {
    ASSERT(aura < AURAS);
    return s_auras[aura];
}

const NpcBangRow& ConstNpcBangGet(u32 index) {
    ASSERT(index < arrsize(s_npcBang));
    return s_npcBang[index];
}

const StreakClass& ConstStreakGetClass(u32 index) {
    ASSERT(index < arrsize(s_streakClass));
    return s_streakClass[index];
}

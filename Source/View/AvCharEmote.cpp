/*
 * Plays gestures on a character's model and looks after what goes with them. PlayEmote picks a
 * sequence variant and starts it; the emotes, greetings and scripted moves go through it under
 * different animation kinds. Emote adds props or a ghost partner, and UpdateEmote takes them away
 * once the current animation no longer counts as an emote. The sound methods hold two handles, one
 * for the voice and one for the lips, which UpdateSounds must poll so that both get closed.
 */
#include <algorithm>
#include <utility>

#include "Game/Char/CharCli.h"
#include "Text/ConstChar.h"
#include "Text/ConstEffectWire.h"
#include "Text/ConstFile.h"
#include "View/AvChar.h"
#include "View/AvUtil.h"

// What a character acts out: emotes with their props and partners, greetings, the lines of a script.

namespace {

constexpr u32 SEQUENCE_MOUTH = 0x339EC012;

struct Manners {
    u32 emoteProp;
    u32 greetings[2];  // by sex
    u32 danceProp = 0;
    u32 partners[2] = {};
};
constexpr u32 PLAIN_PROP = 144780;
// Indexed by the profession number, so the rows must keep its order. Row 0 also serves professions
// out of range.
constexpr Manners s_manners[CHAR_PROFESSIONS] = {
    {PLAIN_PROP, {EMOTE_BOW, EMOTE_BOW}},
    {144781, {EMOTE_BOW, EMOTE_WAVE}},
    {144782, {EMOTE_WAVE, EMOTE_WAVE}},
    {PLAIN_PROP, {0x51A96BA6, 0x4EF90442}},
    {144779, {EMOTE_WAVE, 0x352AB742}},
    {144776, {0x352AB742, 0x4FA342D5}},
    {175338, {EMOTE_WAVE, 0x51A96BB6}},
    {175337, {0x352AB742, EMOTE_CHEER}, 0, {193187, 193192}},
    {175343, {EMOTE_CHEER, EMOTE_CHEER}, 0, {193193, 193194}},
    {275022, {0xD18C4B3A, 0xD18C4B39}, 272500},
    {275021, {0xD559E6F2, 0xD559E6F2}, 272495},
};
const Manners& GetManners(const CharClass& data) {
    return s_manners[data.profession < CHAR_PROFESSIONS ? data.profession : 0];
}

}  // namespace

bool CAvChar::IsFemale() const {
    return CharCliAppearanceGet(CHAR_APPEARANCE_SEX, GetClass().appearance) == 1;
}

// ---- Emotes ----

bool CAvChar::PlayEmote(u32 sequenceId, u32 offset, u32 animation) {
    // Without a matching variant the current animation stays as it was, and the caller learns of
    // it by the false result.
    const u32 index = AvSeqPickVariant(GetModel(), sequenceId, offset);
    if (index != AV_SEQ_NONE) PlayAnimation(animation, {sequenceId, index});
    return index != AV_SEQ_NONE;
}

void CAvChar::Emote(u32 sequenceId, u32 flags, u32 offset) {
    const bool isLooped = flags & EMOTE_FLAG_LOOPED, continues = flags & EMOTE_FLAG_CONTINUE;
    // This comes before any change, so a refused emote leaves props and partner alone.
    if (AvCharAnimGet(m_animation).priority > AvCharAnimGet(CHAR_ANIMATION_EMOTE).priority) return;
    // A repeated request to go on with the same loop must not start it afresh.
    if (isLooped && continues && sequenceId == m_sequence.id) return;
    if (!continues) RemoveDancer();
    if (sequenceId == EMOTE_DANCE_SPECIAL) {
        // Without partner or props the character falls back to the plain dance.
        if (!BeginSpecialDance(flags)) sequenceId = EMOTE_DANCE;
    } else if (flags & EMOTE_FLAG_PROPS && !TestState(AV_CHAR_EMOTE_PROPS) && !m_transformedClass) {
        AddLinkObject(AV_LINK_EMOTE_PROP, 0, GetManners(GetClass()).emoteProp);
        SetState(AV_CHAR_EMOTE_PROPS, true);
    }
    // Or-ed in, so that a later emote does not clear a restart still pending.
    m_isSequenceRestarted |= isLooped && !continues;
    if (!PlayEmote(sequenceId, offset, isLooped ? CHAR_ANIMATION_EMOTE_LOOPED : CHAR_ANIMATION_EMOTE))
        PlayAnimationDefault(GetIdleAnimation());
}

// False when it has neither a partner nor props for it.
bool CAvChar::BeginSpecialDance(u32 flags) {
    if (m_transformedClass) return false;
    const Manners& manners = GetManners(GetClass());
    if (const u32 partner = manners.partners[IsFemale()]; partner && flags & EMOTE_FLAG_PARTNER) {
        // A dancer already there is kept and counts as success. If there is none and its model is
        // missing, the null pointer gives false.
        if (m_dancer || !AvUtilHasModel(partner)) return m_dancer;
        m_dancer = AvGhostCreateFromFile(ConstFileName(partner), EMOTE_DANCE_SPECIAL, NATURAL, GetPosition(),
                                         GHOST_FLAG_AT_ONCE);
        AvGhostSetFacing(m_dancer, GetFacing());
        return true;
    }
    if (!manners.danceProp || !(flags & EMOTE_FLAG_DANCE_PROPS)) return false;
    AddLinkObject(AV_LINK_AURA, 0, manners.danceProp);
    // The same state as for emote props, so UpdateEmote clears either kind.
    SetState(AV_CHAR_EMOTE_PROPS, true);
    return true;
}

void CAvChar::RemoveDancer() {
    // The member is emptied before the kill, so it never points to a dead ghost.
    if (m_dancer) AvGhostKill(std::exchange(m_dancer, nullptr));
}

void CAvChar::UpdateEmote() {
    if (m_animationFlags & AV_ANIM_EMOTES) return;
    RemoveDancer();
    if (!TestState(AV_CHAR_EMOTE_PROPS)) return;
    SetState(AV_CHAR_EMOTE_PROPS, false);
    // Both kinds go, whichever was added. Key 0 spares auras that RefreshAuras added under other
    // keys.
    m_links.Remove(AV_LINK_EMOTE_PROP, 0);
    m_links.Remove(AV_LINK_AURA, 0);
}

void CAvChar::Greet(u32 ghostChoice) {
    constexpr u32 FILES[] = {0, 352171, 352174};
    PlayEmote(GetManners(GetClass()).greetings[IsFemale()], 0, CHAR_ANIMATION_EMOTE);
    u32 mouths, first;
    ModelFindSequence(GetModel(), SEQUENCE_MOUTH, &mouths, &first);
    // The filter flag makes PlaySound start the lip sync too, hence the test for a mouth.
    if (mouths) PlaySound(ConstFileName(FILE_SOUND_GREETINGS), SND_FLAG_FILTER);
    SpawnGhost(FILES[std::min<std::size_t>(ghostChoice, std::size(FILES) - 1)]);
}

void CAvChar::PlayTimed(u32 sequenceId, f32 strength) {
    constexpr u32 FILES[] = {143808, 143811, 151825, 157995, 345363};
    constexpr f32 STEP = 3, LAST = std::size(FILES) - 1;
    PlayEmote(sequenceId, 0, CHAR_ANIMATION_EMOTE);
    // Each 3 of strength moves one file on: 10 gives 2.33, cut to index 2, file 151825. Clamping
    // before the cast keeps strengths below 3 at index 0 and those from 15 up at index 4.
    SpawnGhost(FILES[static_cast<u32>(std::clamp((strength - STEP) / STEP, 0.0f, LAST))]);
}

void CAvChar::PlayCounted(u32 sequenceId, u32 count) {
    constexpr u32 FILES[] = {0,      344776, 344787, 344798, 344801, 344804, 344807,
                             344810, 344813, 344816, 344819, 344822, 344825};
    PlayEmote(sequenceId, 0, CHAR_ANIMATION_EMOTE);
    // Counts above 12 share the last file.
    SpawnGhost(FILES[std::min<std::size_t>(count, std::size(FILES) - 1)]);
}

// ---- Scripts ----

bool CAvChar::PlayScripted(u32 sequenceId, bool isLooped, u32 offset) {
    // Equal priority passes, so one scripted move can replace another.
    return AvCharAnimGet(m_animation).priority <= AvCharAnimGet(CHAR_ANIMATION_SCRIPTED).priority &&
           PlayEmote(sequenceId, offset, isLooped ? CHAR_ANIMATION_SCRIPTED_LOOPED : CHAR_ANIMATION_SCRIPTED);
}

void CAvChar::StopScripted() {
    if (m_animation == CHAR_ANIMATION_SCRIPTED_LOOPED) PlayRest();
}

void CAvChar::SetLipSync(HSound sound) {
    // Holds a duplicate, so this handle and m_sound can be closed independently. It is made before
    // the old one is closed.
    HandleCloseSafe(std::exchange(m_lipSyncSound, HandleDuplicate(sound)));
    ModelPlayDeformer(GetModel(), SEQUENCE_MOUTH, 1, 0);
}

void CAvChar::StopLipSync() {
    if (!m_lipSyncSound) return;
    SndStop(m_lipSyncSound, 0);
    HandleClose(std::exchange(m_lipSyncSound, {}));
    ModelStopDeformer(GetModel(), SEQUENCE_MOUTH);
}

void CAvChar::PlaySound(const char16_t* file, u32 flags) {
    // A new sound is dropped, not queued, while the last one still plays.
    if (m_sound && SndIsPlaying(m_sound)) return;
    // The handle is needed to move the sound along and to drive the lips, so a request for none is
    // overruled.
    const u32 own = (flags & ~SND_FLAG_NO_HANDLE) | SND_FLAG_MOVING | (m_player ? u32{SND_FLAG_PRIORITY} : 0);
    HandleCloseSafe(std::exchange(m_sound, SndPlayAt(file, own, GetPosition(), 0)));
    if (m_sound && flags & SND_FLAG_FILTER) SetLipSync(m_sound);
}

void CAvChar::UpdateSounds() {
    // A failed move is taken to mean that the sound is over.
    if (m_sound && !SndSetPosition(m_sound, GetPosition())) HandleClose(std::exchange(m_sound, {}));
    if (!m_lipSyncSound) return;
    // The loudness stands in for the deformer's time, so the mouth follows the voice.
    if (SndIsPlaying(m_lipSyncSound))
        ModelSetDeformerTime(GetModel(), SEQUENCE_MOUTH, SndGetAmplitude(m_lipSyncSound));
    else
        StopLipSync();
}

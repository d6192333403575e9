/*
 * Turns the library's channel state into what a sound card takes: a position with fade distances,
 * levels in millibels and EAX property records. A voice's place comes from getCardPlace(); its
 * settings go from getCardReverb() to EaxReverb::setSource(). EaxReverb picks the property set and
 * the record's length by m_level, and does nothing while that is 0. On levels 4 and 5
 * setProperties() loads a slot on first use and notes it in m_loadedSlots, by which mute() knows
 * what to silence.
 */
#include "Mixer/Output/CardInternal.h"

#include <algorithm>
#include <cmath>

namespace Smix {

// ---- Places ----
Listener getCardListener(const SystemI& system) {
    return system.m_listenerCount == 1 ? system.m_listeners[0] : Listener{};
}

// The card applies just its default distance curve, so a voice with linear or custom rolloff, or
// without exactly one listener, is left to the library's fading.
bool isFadedByCard(const ChannelReal& voice) {
    return voice.m_mode & Mode3D && !(voice.m_mode & (ModeLinearRolloff | ModeCustomRolloff)) &&
           voice.m_system->m_listenerCount == 1;
}

CardPlace getCardPlace(const ChannelReal& voice) {
    const ChannelI& owner = *voice.m_owner;
    const Listener listener = getCardListener(*voice.m_system);
    if (voice.m_system->m_listenerCount != 1) return {listener.forward};
    const Coord3f& at = owner.m_position;
    Coord3f offset = at - listener.position;
    // A head-relative position counts along the listener's own axes, so (1, 0, 0) becomes the
    // right vector and has to be turned into the system's space first.
    if (voice.m_mode & ModeHeadRelative) {
        Coord3f right = listener.right;  // which is always in a left-handed space
        if (voice.m_system->getInitFlags() & InitRightHanded3D) right.z = -right.z;
        offset = right * at.x + listener.up * at.y + listener.forward * at.z;
    }
    if (isFadedByCard(voice)) return {listener.position + offset, owner.m_3D.minDistance, owner.m_3D.maxDistance};
    // The direction is kept at length 1, where distances of 1 bring no fading: an offset of (0, 3,
    // 4) has length 5 and becomes (0, 0.6, 0.8). A source right on the listener stays there, which
    // avoids a division by zero.
    const f32 distance = MathLength(offset);
    return {distance > 0 ? listener.position + offset * (1 / distance) : listener.position};
}

i32 toMillibels(f32 gain) {
    // A gain of 1 gives 0, 0.5 gives -602 and 0.1 gives -2000. The floor of 1e-5 keeps zero and
    // negative gains away from log10 and sets the lowest result, -10000; gains above 1 come out
    // positive.
    return static_cast<i32>(2000 * std::log10(std::max(gain, 1e-5f)));
}

ChannelReverb getCardReverb(const ChannelReal& voice, i32 instance) {
    const ChannelI& owner = *voice.m_owner;
    const ChannelGroupI& group = voice.m_system->m_group;
    const i32 direct = toMillibels((1 - owner.m_directOcclusion) * group.directGain);
    const i32 room = toMillibels((1 - owner.m_reverbOcclusion) * group.reverbGain);
    // This is a copy, so the channel's own settings stay free of occlusion and group gains, which
    // would otherwise add up from call to call. The instance is used as an index and must be in
    // range.
    ChannelReverb reverb = owner.m_reverb[static_cast<u32>(instance)];
    // Half occlusion at a group gain of 1 makes direct -602. The level falls by a quarter of that,
    // which the shift rounds down to -151, but the high frequencies fall by the whole, so an
    // obstacle muffles more than it quietens.
    reverb.direct = std::max(reverb.direct + (direct >> 2), -10000);
    reverb.directHf = std::max(reverb.directHf + direct, -10000);
    reverb.room = std::max(reverb.room + room, -10000);
    return reverb;
}

// ---- EAX ----
constexpr i32 SILENCE = -10000;  // mB
constexpr u32 MAX_SENDS = 2;     // slots that hear one source
// Bit 3 stands for slot 0, bit 4 for slot 1 and so on.
constexpr u32 FIRST_SLOT_BIT = 3;
constexpr u32 OWN_FLAGS = 7;            // of a source, that a channel's record has, too
constexpr u32 FLAG_SPEAKERS_3D = 0x20;  // the levels of the speakers hold for a source that has a place

template <class T>
static bool set(IPlatEax& eax, const PlatGuid& name, u32 property, const T& value) {
    return eax.Set(name, property, {reinterpret_cast<const u8*>(&value), sizeof value});
}
template <class T>
static bool get(IPlatEax& eax, const PlatGuid& name, u32 property, T* value) {
    return eax.Get(name, property, {reinterpret_cast<u8*>(value), sizeof *value});
}
static i32 toResult(bool isDone) {
    return isDone ? ResultOk : ResultOutputDriverCall;
}

std::span<const PlatGuid> EaxReverb::getSlots() const {
    if (m_level == 5) return PLAT_EAX_5_SLOTS;
    return std::span(PLAT_EAX_4_SLOTS).first(3);
}

// A slot that another program has locked will do if it holds a reverb.
i32 EaxReverb::loadSlot(IPlatEax& card, u32 slot) {
    // Slot 0 of level 4 leaves here without its bit being set, which is why mute() treats slot 0
    // apart.
    if (m_loadedSlots >> slot & 1 || (m_level == 4 && !slot)) return ResultOk;  // which always has one
    // The order of the fields is the card's layout: a 16-byte GUID and three words make the 28
    // bytes of level 4, and two more words bring level 5 to 36.
    struct Parameters {
        PlatGuid effect = PLAT_EAX_REVERB;
        i32 volume = 0, lock = 1, flags = 1;
        i32 occlusion = 0;  // from here on of level 5
        f32 occlusionLfRatio = 0.25f;
    } parameters;
    static_assert(sizeof parameters == 36);
    if (m_level == 5) parameters.flags = 3;
    const std::span<const u8> bytes(reinterpret_cast<const u8*>(&parameters), m_level == 5 ? 36 : 28);
    const PlatGuid& name = getSlots()[slot];
    i32 lock = 0;
    const bool isLocked = get(card, name, PLAT_EAX_SLOT_LOCK, &lock) && lock;
    if (isLocked || !card.Set(name, PLAT_EAX_SLOT_ALL, bytes)) {
        // A failed load takes the same path as a lock: the slot passes if it holds a reverb
        // already.
        PlatGuid effect;
        if (!get(card, name, PLAT_EAX_SLOT_EFFECT, &effect) || effect != PLAT_EAX_REVERB) return ResultReverbInstance;
    }
    m_loadedSlots |= 1u << slot;
    return ResultOk;
}

i32 EaxReverb::setProperties(IPlatEax& card, const ReverbProperties& p) {
    if (!m_level) return ResultOk;
    const i32 environment = std::max(p.environment, 0), flags = static_cast<i32>(p.flags & 0xFF);
    if (m_level == 2) {
        const PlatEaxWord record[] = {p.room,
                                      p.roomHf,
                                      p.roomRolloffFactor,
                                      p.decayTime,
                                      p.decayHfRatio,
                                      p.reflections,
                                      p.reflectionsDelay,
                                      p.reverb,
                                      p.reverbDelay,
                                      environment,
                                      p.environmentSize,
                                      p.environmentDiffusion,
                                      p.airAbsorptionHf,
                                      flags};
        return toResult(card.Set(PLAT_EAX_2_LISTENER, PLAT_EAX_ALL, PlatEaxToBytes(record)));
    }
    const PlatEaxWord record[] = {environment,
                                  p.environmentSize,
                                  p.environmentDiffusion,
                                  p.room,
                                  p.roomHf,
                                  p.roomLf,
                                  p.decayTime,
                                  p.decayHfRatio,
                                  p.decayLfRatio,
                                  p.reflections,
                                  p.reflectionsDelay,
                                  p.reflectionsPan.x,
                                  p.reflectionsPan.y,
                                  p.reflectionsPan.z,
                                  p.reverb,
                                  p.reverbDelay,
                                  p.reverbPan.x,
                                  p.reverbPan.y,
                                  p.reverbPan.z,
                                  p.echoTime,
                                  p.echoDepth,
                                  p.modulationTime,
                                  p.modulationDepth,
                                  p.airAbsorptionHf,
                                  p.hfReference,
                                  p.lfReference,
                                  p.roomRolloffFactor,
                                  flags};
    static_assert(sizeof record == 112);
    if (m_level == 3) return toResult(card.Set(PLAT_EAX_3_LISTENER, PLAT_EAX_ALL, PlatEaxToBytes(record)));
    const u32 instance = static_cast<u32>(p.instance), slot = instance < getSlots().size() ? instance : 0;
    SMIX_TRY(loadSlot(card, slot));
    return toResult(card.Set(getSlots()[slot], PLAT_EAX_ALL, PlatEaxToBytes(record)));
}

bool EaxReverb::mute(IPlatEax& card) const {
    constexpr u32 ROOM_2 = 2, ROOM = 5;
    if (m_level == 2) return set(card, PLAT_EAX_2_LISTENER, ROOM_2, SILENCE);
    if (m_level == 3) return set(card, PLAT_EAX_3_LISTENER, ROOM, SILENCE);
    // A slot that fails doesn't keep the others from being silenced. The joint result can serve as
    // a test of whether the level works; at level 0 the loop doesn't run and the answer is true.
    bool isDone = true;
    for (u32 slot = 0; m_level && slot < getSlots().size(); ++slot) {
        if (!slot || m_loadedSlots >> slot & 1) isDone &= set(card, getSlots()[slot], ROOM, SILENCE);
    }
    return isDone;
}

// ---- EAX: sources ----
i32 EaxReverb::setSource(IPlatEax& source, const ChannelReverb& r) const {
    if (!m_level) return ResultOk;
    if (m_level == 2) {
        const PlatEaxWord record[] = {r.direct,
                                      r.directHf,
                                      r.room,
                                      r.roomHf,
                                      r.roomRolloffFactor,
                                      r.obstruction,
                                      r.obstructionLfRatio,
                                      r.occlusion,
                                      r.occlusionLfRatio,
                                      r.occlusionRoomRatio,
                                      r.outsideVolumeHf,
                                      r.airAbsorptionFactor,
                                      static_cast<i32>(r.flags)};
        return toResult(source.Set(PLAT_EAX_2_SOURCE, PLAT_EAX_ALL, PlatEaxToBytes(record)));
    }

    const PlatGuid& name = m_level == 5 ? PLAT_EAX_5_SOURCE : m_level == 4 ? PLAT_EAX_4_SOURCE : PLAT_EAX_3_SOURCE;
    u32 flags = r.flags;
    if (m_level > 3) {  // the bits above the card's own name the slots
        // Of flags 0x17 the low 7 are the source's own and bit 4 names slot 1, so active[0]
        // becomes slot 1 and 7 remains. A third slot bit ends the call before anything has been
        // sent.
        PlatGuid active[4];
        u32 count = 0;
        for (u32 slot = 0; slot < getSlots().size(); ++slot) {
            if (!(r.flags >> (FIRST_SLOT_BIT + slot) & 1)) continue;
            if (count == MAX_SENDS) return ResultUnimplemented;
            active[count++] = getSlots()[slot];
        }
        // A source that names no slot feeds slot 0.
        if (!count) active[0] = getSlots()[0];
        flags &= OWN_FLAGS;
        if (m_level == 5) {
            // The level 5 bits above the low three are set elsewhere, as FLAG_SPEAKERS_3D is by
            // setSpeakers(). They are read back and put in again, since the record below
            // overwrites the whole word.
            u32 now = 0;
            if (!get(source, name, PLAT_EAX_SOURCE_FLAGS, &now)) return ResultOutputDriverCall;
            flags |= now & ~OWN_FLAGS;
        }
        const std::span<const u8> bytes(reinterpret_cast<const u8*>(active), sizeof active / (m_level == 5 ? 1 : 2));
        if (!source.Set(name, PLAT_EAX_SOURCE_SLOTS, bytes)) return ResultOutputDriverCall;
    }
    const PlatEaxWord record[] = {r.direct,
                                  r.directHf,
                                  r.room,
                                  r.roomHf,
                                  r.obstruction,
                                  r.obstructionLfRatio,
                                  r.occlusion,
                                  r.occlusionLfRatio,
                                  r.occlusionRoomRatio,
                                  r.occlusionDirectRatio,
                                  r.exclusion,
                                  r.exclusionLfRatio,
                                  r.outsideVolumeHf,
                                  r.dopplerFactor,
                                  r.rolloffFactor,
                                  r.roomRolloffFactor,
                                  r.airAbsorptionFactor,
                                  static_cast<i32>(flags),
                                  1.0f};  // of level 5 alone
    // These are 19 words of 4 bytes; levels 3 and 4 get the first 18, without the last value.
    static_assert(sizeof record == 76);
    return toResult(source.Set(name, PLAT_EAX_ALL, PlatEaxToBytes(record).first(m_level == 5 ? 76 : 72)));
}

i32 EaxReverb::resetSource(IPlatEax& source) const {
    ChannelReverb reverb;
    reverb.flags = OWN_FLAGS;
    if (m_level == 2) reverb.occlusionRoomRatio = 0.5f;
    if (m_level > 3) {
        reverb.dopplerFactor = 1;
        reverb.airAbsorptionFactor = 0;
    }
    // setSource() keeps the flags above the low three as it finds them, so level 5 needs a known
    // start first. Of 23 the 16 survives, while the low bits come from reverb.flags; setSpeakers()
    // clears FLAG_SPEAKERS_3D.
    if (m_level == 5) {
        constexpr u32 FLAGS = 23;
        constexpr f32 SILENT[MAX_SPEAKERS] = {};
        if (!set(source, PLAT_EAX_5_SOURCE, PLAT_EAX_SOURCE_FLAGS, FLAGS)) return ResultOutputDriverCall;
        SMIX_TRY(setSpeakers(source, 0, SILENT, false));
    }
    return setSource(source, reverb);
}

i32 EaxReverb::muteSource(IPlatEax& source) const {
    constexpr u32 ROOM_2 = 4, ROOM = 7;
    static constexpr const PlatGuid* SOURCES[] = {&PLAT_EAX_2_SOURCE, &PLAT_EAX_3_SOURCE, &PLAT_EAX_4_SOURCE,
                                                  &PLAT_EAX_5_SOURCE};
    if (!m_level) return ResultOk;
    return toResult(set(source, *SOURCES[m_level - 2], m_level == 2 ? ROOM_2 : ROOM, SILENCE));
}

i32 EaxReverb::setSpeakers(IPlatEax& source, i32 first, std::span<const f32> levels, bool is3D) const {
    static constexpr i32 NAMES[MAX_SPEAKERS] = {1, 3, 2, 9, 7, 5, 8, 4};
    struct Speaker {
        i32 name, level;
    } speakers[MAX_SPEAKERS];
    // Levels past the last speaker are dropped: with eight speakers and first at 6, four levels
    // give a count of 2. The value of first must not exceed MAX_SPEAKERS, or the difference goes
    // negative and the cast makes it a huge limit.
    const std::size_t count = std::min(levels.size(), static_cast<std::size_t>(MAX_SPEAKERS - first));
    for (std::size_t i = 0; i < count; ++i)
        speakers[i] = {NAMES[static_cast<std::size_t>(first) + i], toMillibels(levels[i])};
    // The other flags are kept by reading them first. The levels are sent after the flag that says
    // how they are meant, and not at all if setting it fails.
    u32 flags = 0;
    if (!get(source, PLAT_EAX_5_SOURCE, PLAT_EAX_SOURCE_FLAGS, &flags)) return ResultOutputDriverCall;
    flags = is3D ? flags | FLAG_SPEAKERS_3D : flags & ~FLAG_SPEAKERS_3D;
    const std::span<const u8> bytes(reinterpret_cast<const u8*>(speakers), count * sizeof(Speaker));
    return toResult(set(source, PLAT_EAX_5_SOURCE, PLAT_EAX_SOURCE_FLAGS, flags) &&
                    source.Set(PLAT_EAX_5_SOURCE, PLAT_EAX_SOURCE_SPEAKERS, bytes));
}

}  // namespace Smix

/*
 * Keeps the places of speakers and listeners and drives the reverbs. Speaker positions become
 * angles in whole degrees, and a ring of the active speakers is sorted by them after every change.
 * Listener vectors are stored with flags that tell a move from a turn. The system's main and
 * ambient reverbs share one routine that makes a mixer unit on first need. The 3D update blends
 * the zones around listener 0 with the ambient setting and sends the result down the ambient path.
 */
#include <algorithm>
#include <cmath>

#include "Mixer/System/SystemInternal.h"

namespace Smix {

// An arc tangent good enough for ears: within four degrees, and exact at each eighth of the circle.
i32 getSpeakerAngle(f32 x, f32 y) {
    constexpr i32 EIGHTH = 804, HALF = 3216;  // pi / 4 and pi with 10 bits behind the point
    // A point within 1/256 of the centre on both axes truncates to 0 and gets angle 0. The factor
    // 1024 matches the shift of the divisors below, so each quotient is a ratio with 10 bits
    // behind the point.
    const i32 across = static_cast<i32>(x * 256) * 1024, ahead = static_cast<i32>(y * 256) * 1024;
    if (!across && !ahead) return 0;
    const i32 width = std::abs(across) + 1;
    i32 turn = 0;
    if (ahead >= 0) {
        // The ratio falls from 1 straight ahead to -1 at the side. For x = 0.5 and y = 1 it is
        // 131071 / 384 = 341, turn is 804 - 267 = 537, and the result is 30 degrees where the true
        // angle is 26.6.
        turn = EIGHTH - ((ahead - width) / std::max((width + ahead) >> 10, 1) * EIGHTH >> 10);
    } else {
        turn = 3 * EIGHTH - ((width + ahead) / std::max((width - ahead) >> 10, 1) * EIGHTH >> 10);
    }
    // The left mirrors the right: x = -1, y = 0 gives -90, which the next line turns into 270.
    const i32 degrees = (across < 0 ? -turn : turn) * 180 / HALF;
    return (degrees + 360) % 360;
}

i32 SystemI::setSpeakerPosition(i32 speaker, f32 x, f32 y, bool isActive) {
    if (speaker < 0 || speaker >= MAX_SPEAKERS) return ResultBadParam;
    m_speakers[static_cast<u32>(speaker)] = {speaker, x, y, getSpeakerAngle(x, y), isActive};
    // The ring points into m_speakers, so its pointers stay good, but its order and members depend
    // on the angle and flag just written.
    buildSpeakerRing();
    return ResultOk;
}

void SystemI::buildSpeakerRing() {
    m_speakerRing.clear();
    for (const Speaker& speaker : m_speakers) {
        if (speaker.isActive && speaker.index != LowFrequency) m_speakerRing.push_back(&speaker);
    }
    std::ranges::stable_sort(m_speakerRing, {}, [](const Speaker* speaker) { return speaker->angle; });
}

// ---- Listeners ----
i32 SystemI::set3DSettings(f32 dopplerScale, f32 distanceFactor, f32 rolloffScale) {
    // Put as a negated "and" so that NaN, which fails every comparison, is refused too.
    if (!(dopplerScale >= 0 && distanceFactor > 0 && rolloffScale >= 0)) return ResultBadParam;
    m_dopplerScale = dopplerScale;
    m_distanceFactor = distanceFactor;
    m_rolloffScale = rolloffScale;
    return ResultOk;
}

i32 SystemI::set3DListenerAttributes(i32 index, const Coord3f* position, const Coord3f* velocity,
                                     const Coord3f* forward, const Coord3f* up) {
    if (index < 0 || index >= MAX_LISTENERS) return ResultBadParam;
    // All vectors are checked before one is stored, so a refused call leaves the listener as it
    // was.
    for (const Coord3f* vector : {position, velocity, forward, up})
        if (vector && !isNumber(*vector)) return ResultBadParam;
    Listener& listener = m_listeners[static_cast<u32>(index)];
    const auto set = [](Coord3f& value, const Coord3f* wanted, bool& hasChanged) {
        if (!wanted || *wanted == value) return;
        value = *wanted;
        hasChanged = true;
    };
    set(listener.position, position, listener.hasMoved);
    set(listener.velocity, velocity, listener.hasMoved);
    set(listener.forward, forward, listener.hasTurned);
    set(listener.up, up, listener.hasTurned);
    Coord3f ahead = listener.forward, above = listener.up;
    // Only these copies are flipped; the listener keeps the caller's own vectors. Forward {0, 0,
    // -1} with up {0, 1, 0} thus gives right {1, 0, 0}.
    if (m_setup.initFlags & InitRightHanded3D) {
        ahead.z = -ahead.z;
        above.z = -above.z;
    }
    listener.right = MathCross(above, ahead);
    return ResultOk;
}

// ---- Reverb ----
i32 SystemI::setReverb(ReverbI& reverb, const ReverbProperties& properties, bool force) {
    const i32 instance = properties.instance;
    if (instance < 0 || instance >= REVERB_INSTANCES) return ResultReverbInstance;
    const bool hasMixer = !(m_setup.initFlags & InitSoftwareDisable);
    // Environment -1 alone makes no unit. Voices already in use must be told of a new one here,
    // before it becomes active.
    if (hasMixer && !reverb.getUnit(instance) && (force || properties.environment != -1)) {
        SMIX_TRY(reverb.createInstanceUnit(instance));
        SMIX_TRY(m_graph.getTargetUnit()->addInputQueued(reverb.getUnit(instance)));
        for (ChannelI* channel = m_usedChannels.Head(); channel; channel = m_usedChannels.Next(channel)) {
            for (i32 i = 0; i < channel->m_voiceCount; ++i)
                channel->m_voices[static_cast<u32>(i)]->setReverb(instance);
        }
        reverb.getUnit(instance)->setActive(true);
    }
    return reverb.setProperties(properties);
}

i32 SystemI::setReverbProperties(const ReverbProperties& properties, bool force) {
    if (!m_isInitialised) return ResultUninitialised;
    SMIX_TRY(setReverb(*m_reverb, properties, force));
    return m_output->hasSamples() ? m_output->setReverbProperties(properties) : ResultOk;
}

i32 SystemI::setReverbAmbientProperties(const ReverbProperties& properties, bool force) {
    if (!m_isInitialised) return ResultUninitialised;
    return properties.instance ? ResultReverbInstance : setReverb(*m_ambientReverb, properties, force);
}

void SystemI::setAmbientProperties(const ReverbProperties& properties) {
    m_ambient = properties;
    if (properties.environment != -1) m_isAmbientActive = true;
}

i32 SystemI::createReverbZone(EReverbKind kind, ReverbI** zone) {
    if (!zone || kind == ReverbOwn) return ResultBadParam;
    if (!m_isInitialised) return ResultUninitialised;
    *zone = m_reverbZones.emplace_back(std::make_unique<ReverbI>(this, kind)).get();
    m_allReverbs.push_back(*zone);
    if (kind == ReverbZoneBlend) m_isAmbientActive = true;
    return ResultOk;
}

i32 SystemI::releaseReverbZone(ReverbI* zone) {
    // The pointer is only compared, not followed, so an unknown one just gives ResultBadHandle.
    if (!std::erase(m_allReverbs, zone)) return ResultBadHandle;
    std::erase_if(m_reverbZones, [&](const auto& each) { return each.get() == zone; });
    const bool isBlending =
        std::ranges::any_of(m_reverbZones, [](const auto& each) { return each->getKind() == ReverbZoneBlend; });
    if (!isBlending) m_isAmbientActive = false;
    return ResultOk;
}

void SystemI::update3DReverbs() {
    ReverbBlend blend;
    f32 total = 0;
    const Coord3f& listener = m_listeners[0].position;
    for (const auto& zone : m_reverbZones) {
        f32 gain = 0, presence = 0;
        zone->zoneGain(listener, &gain, &presence);
        if (gain > 0) {
            f32 direct = 0, reverb = 0;
            m_geometry.lineTest(listener, zone->getPosition(), &direct, &reverb);
            gain *= 1 - reverb;
            presence *= 1 - reverb;
        }
        if (zone->getKind() == ReverbZoneOwn) {
            zone->m_gain = gain;
        } else if (presence >= 0.001f) {
            ReverbProperties properties;
            zone->getProperties(&properties);
            blend.add(properties, presence);
            total += presence;
        }
    }
    if (!m_isAmbientActive) return;
    // The ambient setting fills what the zones leave: presences of 0.3 and 0.2 leave it a weight
    // of 0.5, and a total of 1 or more leaves it none.
    if (total < 1) m_ambient.environment == -1 ? blend.addRoom(-10000, 1 - total) : blend.add(m_ambient, 1 - total);
    setReverbAmbientProperties(blend.get(), true);
}

}  // namespace Smix

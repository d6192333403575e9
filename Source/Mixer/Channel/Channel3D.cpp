/*
 * Turns the place and movement of a 3D channel, and what lies between it and the listener, into
 * volumes and a pitch, and ranks the channel by what is left to hear. The setters for place,
 * distances and cone store values and mark the channel dirty. update then moves the occlusion,
 * calculates distance, cone and Doppler, lets the voices take them over, and sorts last, because
 * the rank is made from those results.
 */
#include <algorithm>

#include "Mixer/System/SystemInternal.h"

namespace Smix {

constexpr f32 SPEED_OF_SOUND = 340;
constexpr f32 FARTHEST = 1e9f;  // that a listener can be away
constexpr f32 OCCLUSION_PER_MS = 0.002f;

// Null leaves that part as it was. Both are checked before either is stored, so a bad velocity
// changes nothing.
i32 ChannelI::set3DAttributes(const Coord3f* position, const Coord3f* velocity) {
    if (!m_voiceCount) return ResultBadHandle;
    if (!(getMode() & Mode3D)) return ResultNeeds3D;
    if ((position && !isNumber(*position)) || (velocity && !isNumber(*velocity))) return ResultBadParam;
    if (position && *position != m_position) {
        m_position = *position;
        setFlag(Channel3DDirty, true);
    }
    if (velocity && *velocity != m_velocity) {
        m_velocity = *velocity;
        setFlag(Channel3DDirty, true);
    }
    return ResultOk;
}

i32 ChannelI::set3DMinMaxDistance(f32 min, f32 max) {
    if (!m_voiceCount) return ResultBadHandle;
    if (!(getMode() & Mode3D)) return ResultNeeds3D;
    // Negated as a whole, so that NaN fails as well.
    if (!(min >= 0 && max >= min)) return ResultBadParam;
    m_3D.minDistance = min;
    m_3D.maxDistance = max;
    setFlag(Channel3DDirty, true);
    return getMode() & (ModeLinearRolloff | ModeCustomRolloff) ? refresh3D(0) : ResultOk;
}

i32 ChannelI::set3DConeOrientation(const Coord3f& orientation) {
    if (!m_voiceCount) return ResultBadHandle;
    if (!(getMode() & Mode3D)) return ResultNeeds3D;
    m_coneOrientation = orientation;
    setFlag(Channel3DDirty, true);
    return ResultOk;
}

i32 ChannelI::set3DOcclusion(f32 direct, f32 reverb) {
    if (!m_voiceCount) return ResultBadHandle;
    if (!(getMode() & Mode3D)) return ResultNeeds3D;
    // With value and target equal, updateOcclusion has nothing to fade. Where geometry counts, its
    // next line test sets new targets.
    m_directOcclusion = m_directTarget = std::clamp(direct, 0.0f, 1.0f);
    m_reverbOcclusion = m_reverbTarget = std::clamp(reverb, 0.0f, 1.0f);
    for (i32 i = 0; i < m_voiceCount; ++i)
        m_voices[static_cast<u32>(i)]->setOcclusion();
    sort();
    return ResultOk;
}

// All voices are updated even if one fails; the first error is the answer.
i32 ChannelI::refresh3D(u32 elapsedMs) {
    calculate3D(elapsedMs);
    i32 result = ResultOk;
    for (i32 i = 0; i < m_voiceCount; ++i) {
        const i32 answer = m_voices[static_cast<u32>(i)]->update();
        if (!result) result = answer;
    }
    return result;
}

i32 ChannelI::update(u32 elapsedMs) {
    if (has(ChannelHeld)) return ResultOk;
    const bool is3D = getMode() & Mode3D;
    bool hasListenerMoved = false;
    for (i32 i = 0; i < m_system->m_listenerCount; ++i) {
        const Listener& listener = m_system->m_listeners[static_cast<u32>(i)];
        hasListenerMoved |= listener.hasMoved || listener.hasTurned;
    }
    // Before the sort, which reads the new occlusion and needs the dirty mark that this may set.
    if (is3D) updateOcclusion(elapsedMs);
    // With 30 ms left and 50 elapsed this gives 0, where a plain subtraction would wrap.
    if (has(ChannelEnding)) m_endDelay -= std::min(m_endDelay, elapsedMs);
    const i32 result = is3D ? refresh3D(elapsedMs) : i32{ResultOk};  // its time runs all the same
    updateSyncPoints();
    for (i32 i = 0; i < m_voiceCount; ++i)
        m_voices[static_cast<u32>(i)]->advance(elapsedMs);
    if (is3D && m_voiceCount && (has(Channel3DDirty) || hasListenerMoved)) sort();
    setFlag(Channel3DDirty, false);
    m_isJustStarted = false;
    return result;
}

void ChannelI::updateOcclusion(u32 elapsedMs) {
    GeometryManager& geometry = m_system->m_geometry;
    if (!(getMode() & ModeIgnoreGeometry) && !geometry.isEmpty()) {
        const Coord3f& listener = m_system->m_listeners[0].position;
        // A head-relative position is an offset from the listener, but the line test needs both
        // ends in the world.
        const Coord3f source = getMode() & ModeHeadRelative ? m_position + listener : m_position;
        geometry.lineTest(listener, source, &m_directTarget, &m_reverbTarget);
        for (i32 i = 0; i < m_voiceCount; ++i) {
            for (const auto& zone : m_system->m_reverbZones) {
                ReverbI::Send* send = zone->getSend(0, m_voices[static_cast<u32>(i)]->m_index);
                if (!send || isVirtual()) continue;
                f32 gain = 0, presence = 0, direct = 0, reverb = 0;
                zone->zoneGain(source, &gain, &presence);
                geometry.lineTest(source, zone->getPosition(), &direct, &reverb);
                // Walls between source and zone take their part: a gain of 0.8 with a reverb
                // occlusion of 0.25 leaves 0.6.
                send->presence = gain * (1 - reverb);
            }
        }
    }
    // Just after the start the step spans the whole range, so a sound that begins behind a wall is
    // muffled at once. Later 20 ms allow 0.04, and from open to closed takes 500 ms.
    const f32 step = m_isJustStarted ? 1 : OCCLUSION_PER_MS * static_cast<f32>(elapsedMs);
    const auto approach = [&](f32 value, f32 target) { return value + std::clamp(target - value, -step, step); };
    const f32 direct = approach(m_directOcclusion, m_directTarget);
    const f32 reverb = approach(m_reverbOcclusion, m_reverbTarget);
    if (direct == m_directOcclusion && reverb == m_reverbOcclusion) return;
    m_directOcclusion = direct;
    m_reverbOcclusion = reverb;
    setFlag(Channel3DDirty, true);
}

f32 ChannelI::getRolloff(f32 distance) const {
    const u32 mode = getMode();
    if (mode & ModeCustomRolloff) {
        const std::span<const RolloffPoint> points = m_3D.rolloff;
        if (points.empty()) return 1;
        // The points must ascend by distance. With volume 1 at 10 and 0.5 at 20, a distance of 15
        // gives 0.75; outside the points the nearest end counts.
        const auto next =
            std::ranges::find_if(points, [&](const RolloffPoint& point) { return point.distance > distance; });
        if (next == points.begin() || next == points.end())
            return next == points.end() ? points.back().volume : next->volume;
        const RolloffPoint& last = *(next - 1);
        const f32 share = (distance - last.distance) / (next->distance - last.distance);
        return last.volume + (next->volume - last.volume) * share;
    }
    const f32 min = m_3D.minDistance, max = m_3D.maxDistance;
    const f32 clamped = std::clamp(distance, min, max);
    // From 10 to 110, a distance of 35 gives 75 / 100 = 0.75. Equal distances would divide by 0.
    if (mode & ModeLinearRolloff) return max > min ? (max - clamped) / (max - min) : 1;
    // With a minimum of 1 and a distance of 4, scale 1 gives 1/4 and scale 2 gives 1/7. Beyond the
    // maximum the volume falls no further.
    const f32 scaled = clamped > min ? min + m_system->m_rolloffScale * (clamped - min) : clamped;
    return clamped > min ? min / std::max(scaled, 1e-6f) : 1;
}

void ChannelI::calculate3D(u32 elapsedMs) {
    // The nearest listener hears it.
    const u32 mode = getMode();
    const auto listeners = std::span(m_system->m_listeners).first(static_cast<u32>(m_system->m_listenerCount));
    f32 distance = FARTHEST;
    Coord3f offset;
    for (const Listener& listener : listeners) {
        const Coord3f relative = mode & ModeHeadRelative ? m_position : m_position - listener.position;
        const f32 length = MathLength(relative);
        if (length >= distance) continue;
        distance = length;
        offset = relative;
    }
    m_distanceVolume = std::clamp(getRolloff(distance), 0.0f, 1.0f);

    m_coneVolume = 1;
    if (distance > 0 && (m_3D.insideAngle < 360 || m_3D.outsideAngle < 360)) {
        const f32 facing = std::clamp(-MathDot(m_coneOrientation, offset) / distance, -1.0f, 1.0f);
        // Linear in the cosine, not in the angle: 0 when the cone points at the listener, 90 at 60
        // degrees off, 180 sideways, 360 when it points away.
        const f32 angle = (1 - facing) * 180;
        if (angle >= m_3D.outsideAngle && angle >= m_3D.insideAngle) {
            m_coneVolume = m_3D.outsideVolume;
        } else if (angle >= m_3D.insideAngle) {
            // The outside angle is the larger one here, so the divisor is above 0. From 90 to 270
            // with an outside volume of 0.2, an angle of 180 gives 0.6.
            const f32 share = (angle - m_3D.insideAngle) / (m_3D.outsideAngle - m_3D.insideAngle);
            m_coneVolume = share * m_3D.outsideVolume + (1 - share);
        }
    }

    const f32 scale = m_system->m_dopplerScale * m_dopplerLevel;
    m_dopplerPitch = 1;
    if (listeners.size() == 1 && scale > 0 && distance < FARTHEST) {
        // refresh3D(0) comes here too, and 0 would be divided by below; a whole second stands in
        // for it.
        const f32 seconds = elapsedMs >= 1 && elapsedMs <= 1000 ? static_cast<f32>(elapsedMs) / 1000 : 1;
        Coord3f before = m_position - m_velocity * seconds;
        if (!(mode & ModeHeadRelative)) before = before - (listeners[0].position - listeners[0].velocity * seconds);
        const f32 speed = SPEED_OF_SOUND * m_system->m_distanceFactor;
        // Coming nearer by 34 a second, with both scales and the distance factor at 1, gives 374 /
        // 340 = 1.1. Receding at the speed of sound would give 0 or less, hence the floor.
        m_dopplerPitch = std::max((speed - (distance - MathLength(before)) / seconds * scale) / speed, 1e-6f);
    }
}

f32 ChannelI::getAudibility() const {
    const f32 volume = m_system->m_group.volume * m_volume;
    if (!(getMode() & Mode3D)) return volume;
    return volume * m_coneVolume * m_distanceVolume * (1 - m_directOcclusion) * m_system->m_group.directGain *
           m_directGain;
}

void ChannelI::sort() {
    if (!m_voiceCount || has(ChannelHeld)) return;
    const f32 audibility = getAudibility();
    if (m_system->getInitFlags() & InitVolumeVirtual) {
        // Full direct occlusion makes the audibility 0, yet the reverb may still be heard, so such
        // a channel keeps its voice.
        const bool isInReverb = m_directOcclusion >= 1 && m_reverbOcclusion < 1;
        const bool isInaudible = audibility <= m_system->m_virtualVolumeThreshold && !isInReverb;
        ChannelReal* voice = nullptr;
        if (isInaudible && !isVirtual() && !m_system->getEmulatedPool()->allocate(&voice, 1, nullptr, false)) {
            moveTo(&voice, 1);
        }
        setFlag(ChannelInaudible, isInaudible);
    }
    // Priority comes first, loudness second: at priority 128 the key runs from 128128 for
    // audibility 1 to 129128 for 0, and 129 begins at 129129.
    m_system->sortChannel(this, m_priority * 1001 - static_cast<i32>(audibility * 1000) + 1000);
}

}  // namespace Smix

/*
 * Works out how loud each channel of a 3D source is in each speaker, and hands that to the voice.
 * ChannelPanned3D::update takes the direction from the listener, fills a table of levels from it,
 * blends in the flat 2D panning where the 3D level is below 1, and passes the table on as a
 * speaker mix or row by row. Frequency and volume are set again each time, since the channel's
 * distance, cone and Doppler results change without a call to the voice.
 */
#include <algorithm>
#include <cmath>

#include "Mixer/System/SystemInternal.h"

namespace Smix {

// Degrees in one radian: multiply to get degrees, divide to get radians.
constexpr f32 DEGREES = 57.295776f;

namespace {
// Speakers that nobody writes to stay at 0, which is silence.
struct Levels {  // one column for each channel of the source
    f32 level[MAX_SPEAKERS][MAX_MATRIX] = {};
};

// Between the two speakers on both sides of the angle, at the same loudness all the way.
void panBetween(std::span<const Speaker* const> ring, i32 angle, i32 channel, Levels& levels) {
    // A lone speaker would be its own neighbour, and the second level below would overwrite the
    // first.
    if (ring.size() == 1) {
        levels.level[ring[0]->index][channel] = 1;
        return;
    }
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const Speaker& lower = *ring[i];
        const Speaker& upper = *ring[(i + 1) % ring.size()];
        // The ring must ascend by angle; the last pair goes over 360. From 330 to 30 the width is
        // 60, and an angle of 10 has the offset 40.
        const i32 width = upper.angle - lower.angle + (i + 1 == ring.size() ? 360 : 0);
        const i32 offset = angle - lower.angle + (angle < lower.angle ? 360 : 0);
        // The angle lies between another pair. Two speakers at one angle have the width 0 and are
        // passed over here, before the division.
        if (offset >= width) continue;
        // Between 30 and 110, an angle of 50 gives a share of 0.25 and levels of 0.866 and 0.5,
        // whose squares add up to 1.
        const f32 share = static_cast<f32>(offset) / static_cast<f32>(width);
        levels.level[lower.index][channel] = std::sqrt(1 - share);
        levels.level[upper.index][channel] = std::sqrt(share);
        return;
    }
}
}  // namespace

f32 getSpreadShare(i32 channel, i32 channels) {
    static constexpr f32 QUAD[] = {-1, 1, 0, 0};
    static constexpr f32 SIX[] = {-0.5f, 0.5f, 0, 0, -1, 1};
    static constexpr f32 EIGHT[] = {-0.333f, 0.333f, 0, 0, -1, 1, -0.667f, 0.667f};
    switch (channels) {
        case 4:
            return QUAD[channel];
        case 6:
            return SIX[channel];
        case 8:
            return EIGHT[channel];
        default:
            // Even steps from left to right: three channels lie at -1, 0 and 1. A single channel
            // would divide by 0, so callers must leave it out.
            return 2.0f * static_cast<f32>(channel) / static_cast<f32>(channels - 1) - 1;
    }
}

SpeakerMix getPanMix(f32 pan, i32 channels, u32 channelMask) {
    const f32 share = (pan + 1) / 2;
    // One channel is moved at equal power: a pan of 0 gives 0.707 on both sides.
    if (channels == 1) return {std::sqrt(1 - share), std::sqrt(share), 0, 0, 0, 0, 0, 0};
    // More channels are balanced: one side is lowered and the other stays full. A pan of 0.5 gives
    // left 0.5 and right 1, and 0 leaves both at 1.
    const f32 left = share > 0.5f ? 2 * (1 - share) : 1, right = share > 0.5f ? 1 : 2 * share;
    if (channels == 2 && channelMask != CHANNEL_MASK_ALL_MONO) return {left, right, 0, 0, 0, 0, 0, 0};
    return {left, right, 1, 1, left, right, left, right};
}

namespace {
// How far right and how far ahead of the listener it is, on a ball of radius 1.
Coord2f getDirection(SystemI& system, const ChannelI& channel, bool isHeadRelative) {
    const Listener& listener = system.m_listeners[0];
    Coord3f offset = isHeadRelative ? channel.m_position : channel.m_position - listener.position;
    Coord3f forward = isHeadRelative ? Coord3f{0, 0, 1} : listener.forward;
    const Coord3f right = isHeadRelative ? Coord3f{1, 0, 0} : listener.right;
    // The two signs cancel in the product with forward, so this changes only the product with
    // right, and only where right has a z part.
    if (system.getInitFlags() & InitRightHanded3D) {
        forward.z = -forward.z;
        offset.z = -offset.z;
    }
    // A source at the listener's own place keeps the offset 0, which panAround takes as no
    // direction. So does one straight above.
    if (const f32 distance = MathLength(offset); distance > 0) offset = offset * (1 / distance);
    return {MathDot(offset, right), MathDot(offset, forward)};
}

// A sound without a direction comes from all speakers.
void panAround(const SystemI& system, const ChannelI& owner, Coord2f direction, i32 channels, Levels& levels) {
    const f32 lowFrequency = system.m_speakers[LowFrequency].isActive ? owner.m_speakerMix.lfe : 0;
    std::fill_n(levels.level[LowFrequency], channels, lowFrequency);
    const std::span<const Speaker* const> ring = system.m_speakerRing;
    if (owner.m_level3D <= 0 || ring.empty()) return;

    const auto [x, y] = direction;
    for (i32 channel = 0; channel < channels; ++channel) {
        if (x == 0 && y == 0) {
            for (const Speaker& speaker : system.m_speakers) {
                if (speaker.index == LowFrequency || !speaker.isActive) continue;
                // In a ring of two this is 0.707 each, the same as midway between them in
                // panBetween.
                levels.level[speaker.index][channel] = 1.4142135f / static_cast<f32>(ring.size());
            }
            continue;
        }
        i32 angle = getSpeakerAngle(x, y);
        if (owner.m_spread3D != 0 && channels > 1) {
            // Half the spread to each side: for a stereo source straight ahead and a spread of 60,
            // the left channel turns to 30 degrees left and the right one to 30 degrees right.
            const f32 turn = -getSpreadShare(channel, channels) * owner.m_spread3D / DEGREES / 2;
            angle = getSpeakerAngle(std::cos(turn) * x - std::sin(turn) * y, std::cos(turn) * y + std::sin(turn) * x);
        }
        panBetween(ring, angle, channel, levels);
    }
}

// What a channel's 3D level leaves over comes from the panning that a 2D channel has.
void blendFlat(const MixFormat& format, const ChannelI& owner, i32 channels, u32 channelMask, Levels& levels) {
    f32 flat[MAX_MATRIX * MAX_MATRIX] = {};
    i32 columns = 0;
    const auto inputs = static_cast<u32>(format.maxInputChannels);
    if (owner.m_panMode != PanSpeakerLevels) {
        const SpeakerMix mix =
            owner.m_panMode == PanSpeakerMix ? owner.m_speakerMix : getPanMix(owner.m_pan, channels, channelMask);
        if (channels == 1) {
            // Must stand in the order that getOutputSpeakers gives for Speaker7Point1, because the
            // row number below is the index into it.
            const f32 column[] = {mix.frontLeft, mix.frontRight, mix.center,   mix.lfe,
                                  mix.backLeft,  mix.backRight,  mix.sideLeft, mix.sideRight};
            std::copy_n(column, MAX_SPEAKERS, flat);
            columns = 1;
        } else {
            buildSpeakerMix(mix, format.speakerMode, channels, 0, flat, &columns);
        }
    }
    const auto blend = [&](i32 speaker, i32 channel, f32 level) {
        f32& mixed = levels.level[speaker][channel];
        // With a 3D level of 0.25, 0.8 from the position and 0.4 from the flat panning make 0.5.
        // The low frequency level is no matter of direction and stays as panAround set it.
        if (speaker != LowFrequency) mixed = owner.m_level3D * mixed + (1 - owner.m_level3D) * level;
    };
    const std::span<const i32> rows = getOutputSpeakers(channels == 1 ? Speaker7Point1 : format.speakerMode);
    for (i32 channel = 0; channel < channels; ++channel) {
        if (owner.m_panMode == PanSpeakerLevels && owner.m_speakerLevels) {
            const f32* column = owner.m_speakerLevels.data() + channel;
            for (i32 speaker = 0; speaker < MAX_SPEAKERS; ++speaker)
                blend(speaker, channel, column[static_cast<u32>(speaker) * inputs]);
        } else if (channel < columns) {
            for (u32 row = 0; row < rows.size(); ++row)
                blend(rows[row], channel, flat[row * static_cast<u32>(columns) + static_cast<u32>(channel)]);
        }
    }
}

i32 setLevels(ChannelReal& voice, i32 speakerMode, i32 channels, Levels& levels) {
    if (channels == 1) {
        const auto at = [&](i32 speaker) { return levels.level[speaker][0]; };
        return voice.setSpeakerMix({at(FrontLeft), at(FrontRight), at(Center), voice.m_owner->m_speakerMix.lfe,
                                    at(BackLeft), at(BackRight), at(SideLeft), at(SideRight)});
    }
    // A matrix output carries everything on two channels, so the eight levels of each source
    // channel are folded into the front pair before the rows are read.
    for (i32 channel = 0; channel < channels && speakerMode == SpeakerMatrix; ++channel) {
        const auto at = [&](i32 speaker) { return levels.level[speaker][channel]; };
        f32 folded[MAX_MATRIX] = {};
        i32 columns = 0;
        buildSpeakerMix({at(FrontLeft), at(FrontRight), at(Center), at(LowFrequency), at(BackLeft), at(BackRight),
                         at(SideLeft), at(SideRight)},
                        SpeakerMatrix, 1, 0, folded, &columns);
        levels.level[FrontLeft][channel] = folded[0];
        levels.level[FrontRight][channel] = folded[1];
    }
    const std::span<const i32> rows = getOutputSpeakers(speakerMode);
    for (u32 row = 0; row < rows.size(); ++row)
        SMIX_TRY(voice.setSpeakerLevels(static_cast<i32>(row), levels.level[rows[row]], channels));
    return ResultOk;
}
}  // namespace

i32 ChannelPanned3D::update() {
    if (!(m_mode & Mode3D)) return ResultOk;
    if (!m_sound || !m_owner) return ResultBadHandle;
    Coord2f direction;
    if (m_system->m_listenerCount == 1) {
        direction = getDirection(*m_system, *m_owner, m_mode & ModeHeadRelative);
        // Products of unit vectors stay within 1 but for rounding. Nothing has been set on the
        // voice yet when this fails.
        if (std::abs(direction.x) > 1.01f || std::abs(direction.y) > 1.01f) return ResultBadLevel;  // bad vectors
        // 0 is straight ahead, 90 beside and 180 behind. Without the clamp, a rounded 1.005 would
        // give NaN.
        m_panAngle = std::acos(std::clamp(direction.y, -1.0f, 1.0f)) * DEGREES;
    }
    setFrequency(m_owner->m_frequency);  // the Doppler pitch may have changed

    const MixFormat& format = m_system->getFormat();
    if (format.speakerMode != SpeakerRaw && format.speakerMode != SpeakerMono) {
        // The table has no more columns than MAX_MATRIX.
        const i32 channels = std::min(m_sound->m_channels, MAX_MATRIX);
        Levels levels;
        panAround(*m_system, *m_owner, direction, channels, levels);
        if (m_owner->m_level3D < 1) blendFlat(format, *m_owner, channels, m_sound->m_channelMask, levels);
        SMIX_TRY(setLevels(*this, format.speakerMode, channels, levels));
    }
    return setVolume(m_owner->has(ChannelMuted) ? 0 : m_owner->m_volume);
}

}  // namespace Smix

/*
 * Plays one sound on one or more voices and holds the settings that belong to it, so that they
 * outlive a change of voices. A start goes through setVoices and setSound, which resets the
 * settings, starts the voices paused and lets setPaused release them. Setters store a value first
 * and then pass it to each voice, which lets moveTo repeat them on new voices. The end runs
 * through stop, which gives the channel back before it tells the callback. Sync points are
 * followed by a cursor that has to be seated again after a jump or a change of direction.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "Base/Time.h"
#include "Mixer/File/CodecInternal.h"
#include "Mixer/Sound/StreamInternal.h"
#include "Mixer/System/SystemInternal.h"

namespace Smix {

// A channel handle: 4 bits system, 12 bits channel, 16 bits generation, which is never 0.
constexpr u32 GENERATION = 0xFFFF;
// Only the low 16 bits count up, and they wrap past 0, which checkHandle accepts without a
// comparison: 0x1005FFFF is followed by 0x10050001.
static u32 nextHandle(u32 handle) {
    const u32 generation = (handle & GENERATION) + 1;
    return (handle & ~GENERATION) | (generation > GENERATION ? 1 : generation);
}

// Tells every voice, and answers the first failure.
template <class Call>
static i32 forEach(const ChannelI& channel, Call call) {
    // A failure doesn't end the loop, so the voices stay in step with each other. Without voices
    // the answer is ResultBadHandle, on which many callers rely instead of checking for
    // themselves.
    i32 result = ResultOk;
    for (i32 i = 0; i < channel.m_voiceCount; ++i) {
        const i32 answer = call(*channel.m_voices[static_cast<u32>(i)]);
        if (!result) result = answer;
    }
    return channel.m_voiceCount ? result : ResultBadHandle;
}

void ChannelI::init(SystemI* system, i32 index) {
    m_system = system;
    m_index = index;
    // System 1 and channel 5 give 0x10050001. The system index has to stay below 16 and the
    // channel index below 4096, or the fields would run into each other.
    m_handle = m_currentHandle = system->m_index << 28 | static_cast<u32>(index) << 16 | 1;
}

i32 ChannelI::checkHandle(u32 handle) const {
    const u32 generation = handle & GENERATION;
    if (!generation || handle == m_handle) return ResultOk;
    // One generation behind means that the sound has ended and nothing followed. After generation
    // 7, stop leads to 8 and renewHandle to 9, so an old 7 is then two behind and reported as
    // stolen. The subtraction is unsigned, so a generation ahead of the current one gives a large
    // number and counts as stolen too.
    return (m_handle & GENERATION) - generation < 2 ? ResultBadHandle : ResultChannelStolen;
}

// Brings both handles together again. After a stop m_handle is already one ahead, while
// m_currentHandle still names the sound that ended.
void ChannelI::renewHandle() {
    m_handle = m_currentHandle = nextHandle(m_handle);
}

// Only replaces the pointers: voices that were here before have to be stopped first. The count
// must fit into m_voices.
void ChannelI::setVoices(ChannelReal* const* voices, i32 count) {
    std::copy_n(voices, count, m_voices.begin());
    m_voiceCount = count;
}

// ---- Start and stop ----
i32 ChannelI::setSound(SoundI* sound, bool isPaused, bool isNew) {
    // A sound that only holds subsounds can be played when a sentence puts them in order and gives
    // a length.
    if (sound->getNumSubSounds() && (!sound->m_length || sound->getSentence().empty())) return ResultUnsupported;
    m_sound = sound;
    i32 part = 0;
    SMIX_TRY(forEach(*this, [&](ChannelReal& voice) {
        // Parts are numbered from 0 in the order of the voices; applyPan later sends even parts
        // left and odd ones right.
        voice.attach(this, sound, part++);
        return voice.alloc();
    }));
    if (isNew) {
        // ChannelHeld stays until the first setPaused(false), so a sound started paused is held
        // rather than flagged ChannelPaused.
        m_flags = ChannelHeld | (m_flags & ChannelNoVoice);
        m_effects.clear();
        m_endDelay = 0;
        m_startClock = m_endClock = 0;
        m_3D = sound->m_3D;
        m_distanceVolume = m_coneVolume = m_dopplerPitch = m_dopplerLevel = m_level3D = 1;
        m_spread3D = 0;
        m_coneOrientation = {0, 0, 1};
        m_position = m_system->m_listeners[0].position;
        m_velocity = {};
        m_directOcclusion = m_reverbOcclusion = m_directTarget = m_reverbTarget = 0;
        m_reverb = {};
        m_directGain = 1;
        m_isJustStarted = true;
        m_syncPoint = 0;
        m_syncPosition = 0;
        SMIX_TRY(applyDefaults());
    }
    SMIX_TRY(forEach(*this, [](ChannelReal& voice) {
        voice.setFlag(VoicePaused, true);  // until it has all settings
        const i32 result = voice.start();
        // The flags change even when the start has failed; the failure is answered after that.
        voice.setFlag(VoicePending, false);
        voice.setFlag(VoiceStarted, true);
        return result;
    }));
    return isPaused ? ResultOk : setPaused(false);
}

i32 ChannelI::applyDefaults() {
    static CRandom s_random;
    const auto vary = [](f32 value, f32 variation) {
        // Spreads evenly around the value: 44100 with a variation of 100 and a random 0.75 gives
        // 44150.
        return variation > 0 ? value + variation * (2 * s_random.Float() - 1) : value;
    };
    const SoundDefaults& defaults = m_sound->m_defaults;
    const SoundVariations& variations = m_sound->m_variations;
    m_priority = defaults.priority;
    m_panMode = PanSimple;
    // Pan runs from -1 to 1, a range of 2, hence the doubled variation. A result beyond the ends
    // is clamped, not drawn again.
    m_pan = std::clamp(vary(defaults.pan, 2 * variations.pan), -1.0f, 1.0f);
    m_speakerMix = {1, 1, 1, 1, 1, 1, 1, 1};
    SMIX_TRY(setFrequency(vary(defaults.frequency, variations.frequency)));
    SMIX_TRY(setVolume(vary(defaults.volume, variations.volume)));

    // A file may name the speakers that it is made for.
    const u32 mask = m_sound->m_channelMask;
    if (!mask || mask & (CHANNEL_MASK_ALL_MONO | CHANNEL_MASK_ALL_STEREO)) return applyPan();
    const auto has = [&](u32 speakers) { return mask & speakers ? 1.0f : 0.0f; };
    // Named speakers get level 1 and the others 0. Bit 0x100 is in both back masks, so it sets the
    // left and the right one.
    const SpeakerMix mix{has(0x1), has(0x2), has(0x4), has(0x8), has(0x110), has(0x120), has(0x200), has(0x400)};
    // With mask 0x60F the back levels would be 0 and the side levels 1; the mix then takes the
    // side levels for the back as well.
    const bool isSideOnly = mask & 0x600 && !(mask & 0x130);  // whose channels stand where those of the back do
    return setSpeakerMix(!isSideOnly ? mix
                                     : SpeakerMix{mix.frontLeft, mix.frontRight, mix.center, mix.lfe, mix.sideLeft,
                                                  mix.sideRight, mix.sideLeft, mix.sideRight});
}

// StopVoices only takes the voices away and leaves sound, settings, handle and callbacks for
// moveTo. The other ways end the sound and free the channel.
i32 ChannelI::stop(EStop how) {
    if (!m_sound && !m_voiceCount) return ResultBadHandle;
    // Reports the points passed since the last update while the voices can still tell their frame.
    if (how == StopForGood) updateSyncPoints();
    for (DSPI* effect : m_effects)
        effect->queueDisconnect(nullptr);
    const i32 result = forEach(*this, [](ChannelReal& voice) { return voice.stop(); });
    m_voiceCount = 0;
    if (how == StopVoices) return result;

    m_sound = nullptr;
    m_effects.clear();
    m_flags = 0;
    m_system->freeChannel(this);
    // Copied, as the next line clears the table and whatever the callback starts here may fill it
    // again.
    const Callback callback = m_callbacks[CallbackEnd];
    m_callbacks = {};
    const u32 ended = m_currentHandle;
    m_handle = nextHandle(ended);  // the callback may play something else here
    // Comes last: from here on the members may belong to another sound, so only the saved result
    // is used afterwards.
    if (callback.call) callback.call(ended, CallbackEnd, callback.userData, 0);
    return result;
}

// Carries a running sound over to other voices, between virtual and real ones for instance.
// Position and loop are taken from the first voice, the rest from the settings of the channel.
i32 ChannelI::moveTo(ChannelReal* const* voices, i32 count) {
    if (!m_voiceCount) return ResultBadHandle;
    if (m_sound->isStream()) {  // which goes on reading ahead
        m_voices[0]->setFlag(VoicePaused, true);
        SMIX_TRY(static_cast<Stream*>(m_sound)->getChannel().replaceVoices(voices, count));
    } else {
        ChannelReal& old = *m_voices[0];
        // Read before the stop, while the old voice still belongs to this sound, and put back once
        // setSound has attached the new ones.
        const u32 mode = old.m_mode, loopStart = old.m_loopStart, loopLength = old.m_loopLength;
        const i32 loopCount = old.m_loopCount;
        const u32 frame = old.getFrame();
        stop(StopVoices);
        setVoices(voices, count);
        SMIX_TRY(setSound(m_sound, true, false));
        forEach(*this, [&](ChannelReal& voice) {
            voice.m_mode = mode;
            voice.m_loopStart = loopStart;
            voice.m_loopLength = loopLength;
            voice.m_loopCount = loopCount;
            return voice.setFrame(frame);
        });
    }
    setFlag(ChannelNoVoice, isVirtual() && (m_flags & ChannelHeld));
    // Nothing below is new to the channel: its stored settings are sent once more because the new
    // voices don't have them yet.
    insertEffects();
    SMIX_TRY(setFrequency(m_frequency));
    applyVolume();
    SMIX_TRY(applyPan());
    SMIX_TRY(forEach(*this, [](ChannelReal& voice) { return voice.setDelay(); }));
    if (getMode() & Mode3D) SMIX_TRY(forEach(*this, [](ChannelReal& voice) { return voice.update(); }));
    const bool isPaused = m_flags & (ChannelHeld | ChannelPaused);
    // Pausing is settled after all other settings, so the new voices are not heard with wrong
    // ones. A channel still held stays silent too.
    SMIX_TRY(forEach(*this, [&](ChannelReal& voice) { return voice.setPaused(isPaused); }));
    const Callback& callback = m_callbacks[CallbackVirtual];
    if (callback.call) callback.call(m_currentHandle, CallbackVirtual, callback.userData, isVirtual());
    return ResultOk;
}

bool ChannelI::isAlive() {
    bool isPlaying = false;
    for (i32 i = 0; i < m_voiceCount; ++i)
        isPlaying |= m_voices[static_cast<u32>(i)]->isPlaying();
    // When all voices have fallen silent, an end delay keeps the channel alive and marks it as
    // ending. Without voices the delay has no effect.
    if (!isPlaying && m_voiceCount && m_endDelay) {
        setFlag(ChannelEnding, true);
        return true;
    }
    return isPlaying;
}

i32 ChannelI::isPlaying(bool* isPlaying) {
    if (!isPlaying) return ResultBadParam;
    *isPlaying = isAlive();
    return m_voiceCount ? ResultOk : ResultBadHandle;
}

i32 ChannelI::setPaused(bool isPaused) {
    i32 result = ResultOk;
    setFlag(ChannelPaused, isPaused);
    // Runs once for each sound, at its first release. A failed 3D update doesn't keep the voices
    // paused, but it is the result that is returned.
    if (!isPaused && has(ChannelHeld)) {  // the first thing that is heard comes from its place already
        setFlag(ChannelHeld, false);
        if (getMode() & Mode3D) result = update(0);
        sort();
    }
    const i32 answer = forEach(*this, [&](ChannelReal& voice) { return voice.setPaused(isPaused); });
    return result ? result : answer;
}

// ---- Sound ----
void ChannelI::applyVolume() {
    // Muting sends 0 and leaves m_volume alone, so unmuting brings back the last volume, even one
    // set in the meantime.
    forEach(*this, [&](ChannelReal& voice) { return voice.setVolume(has(ChannelMuted) ? 0 : m_volume); });
}

i32 ChannelI::setVolume(f32 volume) {
    if (!m_voiceCount) return ResultBadHandle;
    // std::clamp would let NaN through, as each comparison with it is false.
    if (std::isnan(volume)) return ResultBadParam;
    const f32 old = std::exchange(m_volume, std::clamp(volume, 0.0f, 1.0f));
    applyVolume();
    // The order of the channels is only worked out again when the clamped volume differs: going
    // from 1 to 1.5 changes nothing.
    if (m_volume != old) sort();
    return ResultOk;
}

i32 ChannelI::setMute(bool isMuted) {
    if (!m_voiceCount) return ResultBadHandle;
    setFlag(ChannelMuted, isMuted);
    applyVolume();
    return ResultOk;
}

i32 ChannelI::setFrequency(f32 frequency) {
    if (!m_voiceCount) return ResultBadHandle;
    if (std::isnan(frequency)) return ResultBadParam;
    const bool wasForward = m_frequency > 0;
    // The limits come from the first voice and may allow negative values, which play backwards.
    // moveTo passes the stored frequency in again, which fits it to the limits of the new voices.
    m_frequency = std::clamp(frequency, m_voices[0]->m_minFrequency, m_voices[0]->m_maxFrequency);
    // The cursor stands before the next point in the old direction, so a turn needs a new one.
    // Frequency 0 counts as backwards, here as in the sync point code.
    if ((m_frequency > 0) != wasForward) seatSyncPoint();
    return forEach(*this, [&](ChannelReal& voice) { return voice.setFrequency(m_frequency); });
}

// Takes over from a speaker mix or speaker levels: the last of the three setters decides
// m_panMode.
i32 ChannelI::setPan(f32 pan) {
    if (!m_voiceCount) return ResultBadHandle;
    if (std::isnan(pan)) return ResultBadParam;
    m_pan = std::clamp(pan, -1.0f, 1.0f);
    m_panMode = PanSimple;
    return applyPan();
}

i32 ChannelI::setSpeakerMix(const SpeakerMix& mix) {
    if (!m_voiceCount) return ResultBadHandle;
    // Levels up to 5 are allowed, so a mix can amplify, unlike setSpeakerLevels, which ends at 1.
    const auto clamp = [](f32 level) { return std::clamp(level, 0.0f, 5.0f); };
    m_speakerMix = {clamp(mix.frontLeft), clamp(mix.frontRight), clamp(mix.center),   clamp(mix.lfe),
                    clamp(mix.backLeft),  clamp(mix.backRight),  clamp(mix.sideLeft), clamp(mix.sideRight)};
    m_panMode = PanSpeakerMix;
    return applyPan();
}

// Sets one row of a matrix with a row for each speaker and a column for each input channel.
// Columns from count on keep what they had.
i32 ChannelI::setSpeakerLevels(i32 speaker, const f32* levels, i32 count) {
    if (!m_voiceCount) return ResultBadHandle;
    if (!levels || speaker < 0 || speaker >= MAX_SPEAKERS || count < 0) return ResultBadParam;
    const MixFormat& format = m_system->getFormat();
    if (count > format.maxInputChannels) return ResultTooManyChannels;
    const std::span<const i32> speakers = getOutputSpeakers(format.speakerMode);
    // An empty list means that the speaker mode names no speakers, and then each number in range
    // is accepted.
    if (!speakers.empty() && std::ranges::find(speakers, speaker) == speakers.end()) return ResultBadSpeaker;

    const auto columns = static_cast<u32>(format.maxInputChannels);
    if (!m_speakerLevels && !m_speakerLevels.alloc(MAX_SPEAKERS * columns)) return ResultNoMemory;
    // Coming from another pan mode, the old rows are wiped, so speakers that aren't set again stay
    // silent.
    if (m_panMode != PanSpeakerLevels) std::fill_n(m_speakerLevels.data(), m_speakerLevels.count(), 0.0f);
    // With 6 input channels, speaker 2 starts at element 12. Rows go by speaker number, not by
    // output channel; applyPan translates.
    f32* row = m_speakerLevels.data() + static_cast<u32>(speaker) * columns;
    std::transform(levels, levels + count, row, [](f32 level) { return std::clamp(level, 0.0f, 1.0f); });
    m_panMode = PanSpeakerLevels;
    return applyPan();
}

i32 ChannelI::getSpeakerLevels(i32 speaker, f32* levels, i32 count) const {
    const i32 columns = m_system->getFormat().maxInputChannels;
    if (!levels || speaker < 0 || speaker >= MAX_SPEAKERS || count < 0) return ResultBadParam;
    for (i32 i = 0; i < count; ++i) {
        // Answers the stored matrix even when another pan mode is in force, and 0 for columns it
        // doesn't have or before it exists.
        levels[i] = m_speakerLevels && i < columns ? m_speakerLevels.data()[speaker * columns + i] : 0;
    }
    return ResultOk;
}

// A 3D channel takes these into account by itself.
i32 ChannelI::applyPan() {
    // The setters have stored their values by now, and setMode calls this again when the channel
    // returns to 2D.
    if (getMode() & Mode3D) return ResultOk;
    if (m_panMode == PanSpeakerMix) {
        return forEach(*this, [&](ChannelReal& voice) { return voice.setSpeakerMix(m_speakerMix); });
    }
    if (m_panMode == PanSpeakerLevels) {
        const MixFormat& format = m_system->getFormat();
        const std::span<const i32> speakers = getOutputSpeakers(format.speakerMode);
        for (i32 row = 0; row < format.outputChannels; ++row) {
            const i32 speaker = speakers.empty() ? row : speakers[static_cast<u32>(row)];
            const f32* levels = m_speakerLevels.data() + speaker * format.maxInputChannels;
            SMIX_TRY(forEach(*this, [&](ChannelReal& voice) {
                return voice.setSpeakerLevels(row, levels, format.maxInputChannels);
            }));
        }
        return ResultOk;
    }
    // The two halves of a stereo sound go hard left and right, and m_pan is not used for them.
    // Otherwise all voices share m_pan.
    const bool isPair = m_voiceCount == 2 || (m_voiceCount > 2 && m_sound->m_channelMask == CHANNEL_MASK_ALL_STEREO);
    return forEach(*this, [&](ChannelReal& voice) {
        return voice.setPan(!isPair ? m_pan : voice.m_part & 1 ? 1.0f : -1.0f);
    });
}

i32 ChannelI::setReverbProperties(const ChannelReverb& properties) {
    if (!m_voiceCount) return ResultBadHandle;
    const i32 instance = properties.getInstance();
    m_reverb[static_cast<u32>(instance)] = properties;
    // The value is in hundredths of a decibel: 0 gives a gain of 1 and -2000 gives 0.1. There is
    // one gain for all instances, so the last call sets it.
    m_directGain = std::pow(10.0f, static_cast<f32>(properties.direct) / 2000);
    return forEach(*this, [&](ChannelReal& voice) { return voice.setReverb(instance); });
}

i32 ChannelI::getReverbProperties(ChannelReverb* properties) const {
    if (!properties) return ResultBadParam;
    *properties = m_reverb[static_cast<u32>(properties->getInstance())];
    return ResultOk;
}

// ---- Effects lie between the head and what was there before ----
i32 ChannelI::addDSP(DSPI* unit) {
    if (!m_voiceCount) return ResultBadHandle;
    if (!unit) return ResultBadParam;
    // The newest effect lies closest to the head. It stays in the list even if the voice has no
    // head now, and moveTo inserts it later.
    m_effects.push_back(unit);
    unit->reset();
    insertEffects();
    return ResultOk;
}

// Only removes the unit from the list; the connections are left as they are.
void ChannelI::forgetDSP(DSPI* unit) {
    std::erase(m_effects, unit);
}

// Rebuilds the whole chain of the first voice: with effects A and B it runs from source to A to B
// to head.
void ChannelI::insertEffects() {
    DSPFilter* head = m_effects.empty() ? nullptr : m_voices[0]->getDSPHead();
    if (!head) return;
    for (DSPI* effect : m_effects)
        effect->queueDisconnect(nullptr);
    DSPI* below = m_voices[0]->getDSPSource();
    // The direct way has to go, or the head would get the untreated sound beside the treated one.
    if (below) head->queueDisconnect(below);
    for (DSPI* effect : m_effects) {
        if (below) effect->addInputQueued(below);
        effect->setActive(true);
        below = effect;
    }
    head->addInputQueued(below);
}

// ---- Time ----
i32 ChannelI::setEndDelay(u32 ms) {
    m_endDelay = ms;
    return m_voiceCount ? ResultOk : ResultBadHandle;
}

i32 ChannelI::setClocks(u64 start, u64 end) {
    // Stored first, because setDelay gets no arguments; moveTo calls it again for new voices.
    m_startClock = start;
    m_endClock = end;
    return forEach(*this, [](ChannelReal& voice) { return voice.setDelay(); });
}

// Turns each unit into a frame of the whole sound. Units within a sentence entry count from the
// start of the entry that is playing now, while UnitSentence takes the number of an entry and goes
// to its start.
i32 ChannelI::setPosition(u32 position, u32 unit) {
    if (!m_voiceCount) return ResultBadHandle;
    u32 frame = 0;
    const auto sentence = m_sound->getSentence();
    const bool isInEntry = unit & (UnitSentenceMs | UnitSentencePcm | UnitSentencePcmBytes);
    if (isInEntry || unit == UnitSentence) {
        if (sentence.empty()) return ResultBadParam;
        u32 inEntry = 0, entry = position;
        if (isInEntry) {
            u32 current = 0;
            SMIX_TRY(getPosition(&current, UnitPcm));
            entry = m_sound->findEntry(current, &inEntry);
            // The sentence units lie 16 bits above the plain ones, so the shift gives the unit
            // that toFrames expects.
            SMIX_TRY(m_sound->toFrames(position, unit >> 16, &frame));
        }
        if (entry >= sentence.size() || frame >= sentence[entry].length) return ResultBadParam;
        // With entries of 1000 and 500 frames, frame 200 in the second one becomes 1200.
        for (u32 i = 0; i < entry; ++i)
            frame += sentence[i].length;
    } else {
        SMIX_TRY(m_sound->toFrames(position, unit, &frame));
    }
    if (frame >= m_sound->m_length) return ResultBadParam;
    const ChannelReal& voice = *m_voices[0];
    // A looping voice can start before its loop but not at or behind its end.
    if (!(voice.m_mode & ModeLoopOff) && frame >= voice.m_loopStart + voice.m_loopLength) return ResultBadParam;
    const i32 result = forEach(*this, [&](ChannelReal& each) { return each.setFrame(frame); });
    // Without this the next update would take the jump for playback and report the points in
    // between.
    seatSyncPoint();
    return result;
}

i32 ChannelI::getPosition(u32* position, u32 unit) {
    if (!position) return ResultBadParam;
    *position = 0;
    if (!m_voiceCount) return ResultBadHandle;
    const u32 frame = m_voices[0]->getFrame();
    if (const u32 ofEntry =
            UnitSentenceMs | UnitSentencePcm | UnitSentencePcmBytes | UnitSentence | UnitSentenceSubSound;
        unit & ofEntry) {
        const auto sentence = m_sound->getSentence();
        if (sentence.empty()) return ResultBadParam;
        u32 inEntry = 0;
        const u32 entry = m_sound->findEntry(frame, &inEntry);
        if (unit & UnitSentence) *position = entry;
        if (unit & UnitSentenceSubSound) *position = static_cast<u32>(sentence[entry].subSound);
        // Entry and subsound numbers are answered as they are; the other units measure the time
        // within the entry.
        return unit & (UnitSentence | UnitSentenceSubSound) ? ResultOk
                                                            : m_sound->fromFrames(inEntry, unit >> 16, position);
    }
    if (unit == UnitRawBytes && m_sound->m_codec) return m_sound->m_codec->getPosition(position, unit);
    return m_sound->fromFrames(frame, unit, position);
}

i32 ChannelI::setLoopPoints(u32 start, u32 startUnit, u32 end, u32 endUnit) {
    if (!m_voiceCount) return ResultBadHandle;
    u32 first = 0, last = 0;
    SMIX_TRY(m_sound->toFrames(start, startUnit, &first));
    SMIX_TRY(m_sound->toFrames(end, endUnit, &last));
    if (first >= last) return ResultBadParam;
    // The end belongs to the loop: 100 to 199 gives a length of 100. As first has to be below
    // last, the shortest loop has two frames.
    return forEach(*this, [&](ChannelReal& voice) { return voice.setLoopPoints(first, last - first + 1); });
}

i32 ChannelI::getLoopPoints(u32* start, u32 startUnit, u32* end, u32 endUnit) {
    if (!m_voiceCount) return ResultBadHandle;
    const u32 first = m_voices[0]->m_loopStart, length = m_voices[0]->m_loopLength;
    if (start) SMIX_TRY(m_sound->fromFrames(first, startUnit, start));
    // Takes back the 1 that setLoopPoints added, so both speak of the last frame played.
    return end ? m_sound->fromFrames(first + length - 1, endUnit, end) : ResultOk;
}

i32 ChannelI::setLoopCount(i32 count) {
    return forEach(*this, [&](ChannelReal& voice) { return voice.setLoopCount(count); });
}

i32 ChannelI::setMode(u32 flags) {
    if (!m_voiceCount) return ResultBadHandle;
    const u32 old = getMode();
    SMIX_TRY(forEach(*this, [&](ChannelReal& voice) { return voice.setMode(flags); }));
    const u32 mode = getMode();
    if (old & Mode3D && mode & Mode2D) {
        // The factors of the last 3D update would otherwise go on colouring a 2D sound. Volume,
        // frequency and pan are then sent again without them.
        m_distanceVolume = m_coneVolume = m_dopplerPitch = 1;
        applyVolume();
        SMIX_TRY(setFrequency(m_frequency));
        return applyPan();
    }
    if (!(mode & Mode3D)) return ResultOk;
    setFlag(Channel3DDirty, true);
    return refresh3D(0);
}

i32 ChannelI::setCallback(i32 type, ChannelCallback callback, void* userData) {
    if (type < 0 || type >= static_cast<i32>(m_callbacks.size())) return ResultBadParam;
    // A null callback turns the type off. stop clears the whole table, so callbacks have to be set
    // anew for each sound.
    m_callbacks[static_cast<u32>(type)] = {callback, userData};
    return ResultOk;
}

// ---- Sync points. The cursor is the next one that the playback will reach ----
void ChannelI::seatSyncPoint() {
    if (!m_sound || !m_voiceCount) return;
    const auto points = m_sound->getSyncPoints();
    const i32 count = static_cast<i32>(points.size());
    const u32 position = m_voices[0]->getFrame();
    if (m_frequency > 0) {
        for (m_syncPoint = 0; m_syncPoint < count && points[static_cast<u32>(m_syncPoint)]->offset < position;) {
            ++m_syncPoint;
        }
    } else {
        for (m_syncPoint = count - 1; m_syncPoint >= 0 && points[static_cast<u32>(m_syncPoint)]->offset > position;) {
            --m_syncPoint;
        }
    }
    m_syncPosition = position;
}

void ChannelI::updateSyncPoints() {
    if (!m_sound || !m_voiceCount || m_sound->getSyncPoints().empty()) return;
    const auto points = m_sound->getSyncPoints();
    const i32 count = static_cast<i32>(points.size());
    const u32 position = m_voices[0]->getFrame();
    const bool isForward = m_frequency > 0;
    // Moving against the direction of play since the last update means that a loop has started
    // over; one such turn is noticed per call.
    bool hasWrapped = isForward ? position < m_syncPosition : position > m_syncPosition;
    m_syncPosition = position;
    while (true) {
        // After a wrap the points up to the end are reported first, then those from the start.
        // With points at 100 and 900, a move from 800 to 150 reports 900 and then 100.
        if (m_syncPoint < 0 || m_syncPoint >= count) {
            if (!hasWrapped) return;
            hasWrapped = false;
            m_syncPoint = isForward ? 0 : count - 1;
        }
        const u32 offset = points[static_cast<u32>(m_syncPoint)]->offset;
        if (!hasWrapped && (isForward ? offset >= position : offset <= position)) return;
        // The cursor moves on before the call, so a callback that sets a new position has its own
        // cursor kept.
        const i32 passed = std::exchange(m_syncPoint, m_syncPoint + (isForward ? 1 : -1));
        const Callback callback = m_callbacks[CallbackSyncPoint];
        if (callback.call) callback.call(m_currentHandle, CallbackSyncPoint, callback.userData, passed);
        // m_syncPosition was set to position above, so a difference shows that the callback has
        // seated the cursor elsewhere.
        if (!m_voiceCount || m_syncPosition != position) return;  // the caller has stopped it, or plays elsewhere
    }
}

}  // namespace Smix

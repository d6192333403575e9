#include <algorithm>

#include "Mixer/Sound/StreamInternal.h"
#include "Mixer/System/SystemInternal.h"

// Who plays on what. See Channel/ChannelInternal.h.

namespace Smix {

static i32 countVoices(SoundI& sound) {
    const Sample& sample = sound.isStream() ? *static_cast<Stream&>(sound).getRing() : static_cast<Sample&>(sound);
    return std::max(static_cast<i32>(sample.m_parts.size()), 1);
}

i32 SystemI::getChannel(i32 index, u32* handle) const {
    if (!handle || index < 0 || index >= m_channelCount) return ResultBadParam;
    *handle = m_index << 28 | static_cast<u32>(index) << 16;
    return ResultOk;
}

i32 SystemI::findChannel(u32 handle, ChannelI** channel) {
    const u32 index = handle >> 16 & 0xFFF;
    if (!m_isInitialised) return ResultUninitialised;
    if (index >= static_cast<u32>(m_channelCount)) return ResultBadHandle;
    *channel = &m_channels[index];
    return (*channel)->checkHandle(handle);
}

// ---- The channels in their order ----
void SystemI::sortChannel(ChannelI* channel, i32 key) {
    if (channel->m_sortKey == key) return;
    channel->m_sortKey = key;
    m_playing.Unlink(channel);
    if (key < 0) return;
    // Most changes are small, and new channels mostly matter least.
    ChannelI* before = m_playing.Tail();
    while (before && before->m_sortKey > key)
        before = m_playing.Prev(before);
    m_playing.Link(channel, LIST_LINK_AFTER, before);
}

void SystemI::freeChannel(ChannelI* channel) {
    sortChannel(channel, -1);
    m_freeChannels.Link(channel);
}

// ---- Play ----
i32 SystemI::playSound(i32 channelId, SoundI* sound, bool isPaused, u32* handle) {
    const u32 given = handle ? *handle : 0;
    if (handle) *handle = 0;
    if (!m_isInitialised) return ResultUninitialised;
    if (!sound) return ResultBadParam;
    if (sound->m_openState != OpenReady) return ResultNotReady;

    ChannelI* reused = nullptr;
    if (channelId == CHANNEL_REUSE && findChannel(given, &reused)) reused = nullptr;
    ChannelI* channel = nullptr;
    if (channelId == CHANNEL_REUSE && !reused) channelId = CHANNEL_FREE;
    if (const i32 result = allocateChannel(channelId, sound, reused, &channel)) {
        if (reused) reused->stop();
        return result;
    }
    // The handle comes first, so that callbacks tell the new one.
    if (!reused || channel->checkHandle(given)) channel->renewHandle();
    if (const i32 result = channel->setSound(sound, isPaused, true)) {
        channel->stop();
        return result;
    }
    if (handle) *handle = channel->getHandle();
    return ResultOk;
}

i32 SystemI::allocateChannel(i32 channelId, SoundI* sound, ChannelI* reused, ChannelI** result) {
    if (sound->m_mode & ModeSingleInstance || sound->isStream()) stopSound(sound);  // a stream has one position

    ChannelI* channel = reused;
    if (channelId == CHANNEL_FREE) {
        channel = m_freeChannels.Head();
        if (!channel) channel = m_playing.Tail();
    } else if (!reused) {
        if (channelId < 0 || channelId >= m_channelCount) return ResultBadParam;
        channel = &m_channels[static_cast<u32>(channelId)];
    }
    if (!channel) return ResultNoFreeChannel;
    channel->stop(reused ? ChannelI::StopVoices : ChannelI::StopForGood);

    ChannelReal* voices[MAX_VOICES] = {};
    i32 count = countVoices(*sound);
    bool isVirtual = false;
    if (count > MAX_VOICES) return ResultTooManyChannels;
    if (getVoices(sound->m_mode, count, false, voices)) {
        SMIX_TRY(m_emulatedPool.allocate(voices, count = 1, nullptr, false));
        isVirtual = true;
    }
    if (sound->isStream()) {
        ChannelStream& stream = static_cast<Stream*>(sound)->getChannel();
        stream.setVoices(voices, count);
        voices[0] = &stream;
        count = 1;
    }
    m_usedChannels.Link(channel);
    channel->setVoices(voices, count);
    channel->setFlag(ChannelNoVoice, isVirtual);
    *result = channel;
    return ResultOk;
}

i32 SystemI::getVoices(u32 mode, i32 count, bool includeHeld, ChannelReal** voices) {
    if (mode & ModeSoftware || !m_output->hasSamples()) {
        return m_softwarePool.allocate(voices, count, nullptr, includeHeld);
    }
    return m_output->getFreeChannel(mode, voices, count, nullptr, includeHeld);
}

i32 SystemI::stopSound(SoundI* sound) {
    for (i32 i = 0; i < m_channelCount; ++i) {
        ChannelI& channel = m_channels[static_cast<u32>(i)];
        if (!channel.getSound()) continue;
        const bool isPart = channel.getSound() == sound->m_parent && !channel.getSound()->getSentence().empty();
        if (channel.getSound() == sound || isPart) channel.stop();
    }
    // The mixer may still be reading the last block.
    m_graph.lockDSP();
    m_graph.unlockDSP();
    return ResultOk;
}

void SystemI::updateSentence(SoundI* sound, std::span<const SoundI::Entry> old) {
    for (i32 i = 0; i < m_channelCount; ++i) {
        ChannelI& channel = m_channels[static_cast<u32>(i)];
        if (channel.getSound() != sound) continue;
        ChannelReal& voice = *channel.m_voices[0];
        u32 inEntry = voice.getFrame(), frame = 0;
        const auto now = sound->getSentence();
        for (std::size_t entry = 0; entry < now.size(); ++entry) {
            if (entry + 1 >= old.size() || inEntry < old[entry].length) {
                frame += std::min(inEntry, now[entry].length);
                break;
            }
            inEntry -= old[entry].length;
            frame += now[entry].length;
        }
        voice.setLoopPoints(0, sound->m_length);
        voice.setFrame(frame);
    }
}

// ---- Once for each update ----
i32 SystemI::updateChannels(u32 elapsedMs) {
    i32 result = ResultOk;
    for (i32 i = 0; i < m_channelCount; ++i) {  // callbacks may stop any of them
        ChannelI& channel = m_channels[static_cast<u32>(i)];
        if (channel.isAlive()) {
            const i32 answer = channel.update(elapsedMs);
            if (!result) result = answer;
        }
        if (!channel.isAlive()) channel.stop();
    }
    const i32 answer = assignVoices();
    return result ? result : answer;
}

// Voices of different kinds can't replace each other.
i32 SystemI::getVoiceKind(u32 mode) const {
    if (mode & ModeSoftware || !m_output->hasSamples()) return 2;
    return m_output->m_channelPool2D != m_output->m_channelPool3D && !(mode & Mode3D) ? 1 : 0;
}

// The channels that matter most get voices, if need be those of the channels that matter least.
i32 SystemI::assignVoices() {
    ChannelI* next = nullptr;
    for (ChannelI* channel = m_playing.Head(); channel; channel = next) {
        next = m_playing.Next(channel);
        if (!channel->isVirtual()) continue;
        if (channel->has(ChannelInaudible)) {
            channel->setFlag(ChannelNoVoice, false);
            continue;
        }
        const u32 mode = channel->getSound()->m_mode;
        const i32 kind = getVoiceKind(mode), count = countVoices(*channel->getSound());
        ChannelReal* voices[MAX_VOICES] = {};
        for (ChannelI* victim = m_playing.Tail(); getVoices(mode, count, true, voices);) {
            while (victim != channel && (victim->isVirtual() || getVoiceKind(victim->getSound()->m_mode) != kind)) {
                victim = m_playing.Prev(victim);
            }
            if (victim == channel) {
                channel->setFlag(ChannelNoVoice, false);  // its time runs without it
                voices[0] = nullptr;
                break;
            }
            ChannelReal* silent = nullptr;
            SMIX_TRY(m_emulatedPool.allocate(&silent, 1, nullptr, false));
            SMIX_TRY(victim->moveTo(&silent, 1));
        }
        if (voices[0]) SMIX_TRY(channel->moveTo(voices, count));
    }
    return ResultOk;
}

}  // namespace Smix

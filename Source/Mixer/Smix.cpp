/*
 * Turns the library's free functions into method calls on SystemI, SoundI and ChannelI and gives
 * their result codes back unchanged. Systems and sounds are named by pointers, channels by a
 * 32-bit number that also tells which system they belong to. withSystem and withChannel look the
 * object up and run the given lambda on the spot, so it may refer to the caller's arguments. No
 * state is kept here; which systems live is for SystemI to know. Sounds are only tested for null,
 * so a sound pointer must not be used after FreeSound.
 */
#include "Mixer/Smix.h"

#include "Mixer/System/SystemInternal.h"

// Each call checks its handle and hands on to the object behind it.

namespace Smix {

// The pointer is followed only after isAlive has agreed. Otherwise the lambda doesn't run, and
// whatever it would have filled in stays as the caller left it.
template <class Call>
static i32 withSystem(SystemI* system, Call call) {
    return SystemI::isAlive(system) ? call(*system) : ResultBadHandle;
}

template <class Call>
static i32 withChannel(u32 handle, Call call) {
    // The top four bits of a handle are the number of its system: 0x30000005 >> 28 is 3.
    SystemI* system = SystemI::find(handle >> 28);
    if (!system) return ResultBadHandle;
    ChannelI* channel = nullptr;
    // The whole handle goes in, system bits included. A failure is returned as it is, so the
    // lambda only ever sees a channel that was found.
    SMIX_TRY(system->findChannel(handle, &channel));
    return call(*channel);
}

// ---- The system ----
i32 CreateSystem(SystemI** system) {
    // There is no handle to check yet, so this goes straight to SystemI.
    return SystemI::create(system);
}
i32 ReleaseSystem(SystemI* system) {
    return withSystem(system, [](SystemI& it) { return it.release(); });
}
i32 SelectOutput(SystemI* system, i32 outputType) {
    return withSystem(system, [&](SystemI& it) { return it.setOutput(outputType); });
}
i32 CountDrivers(SystemI* system, i32* count) {
    return withSystem(system, [&](SystemI& it) { return it.getNumDrivers(count); });
}
i32 DescribeDriver(SystemI* system, i32 id, char* name, i32 nameLength, Guid* guid) {
    return withSystem(system, [&](SystemI& it) { return it.getDriverInfo(id, name, nameLength, guid); });
}
i32 QueryDriverCaps(SystemI* system, i32 id, u32* caps, i32* minRate, i32* maxRate, i32* speakerMode) {
    return withSystem(system, [&](SystemI& it) { return it.getDriverCaps(id, caps, minRate, maxRate, speakerMode); });
}
i32 GetSelectedDriver(SystemI* system, i32* driver) {
    return withSystem(system, [&](SystemI& it) { return it.getDriver(driver); });
}
i32 SetSoftwareChannelLimit(SystemI* system, i32 count) {
    return withSystem(system, [&](SystemI& it) { return it.setSoftwareChannels(count); });
}
i32 SetMixBufferSize(SystemI* system, u32 blockLength, i32 blockCount) {
    return withSystem(system, [&](SystemI& it) { return it.setDSPBufferSize(blockLength, blockCount); });
}
i32 SetSpeakerLayout(SystemI* system, i32 speakerMode) {
    return withSystem(system, [&](SystemI& it) { return it.setSpeakerMode(speakerMode); });
}
i32 InitSystem(SystemI* system, i32 maxChannels, u32 initFlags, void* extraDriverData) {
    return withSystem(system, [&](SystemI& it) { return it.init(maxChannels, initFlags, extraDriverData); });
}
i32 UpdateSystem(SystemI* system) {
    return withSystem(system, [](SystemI& it) { return it.update(); });
}
i32 Set3DSettings(SystemI* system, f32 dopplerScale, f32 distanceFactor, f32 rolloffScale) {
    return withSystem(system,
                      [&](SystemI& it) { return it.set3DSettings(dopplerScale, distanceFactor, rolloffScale); });
}
i32 PlaceListener(SystemI* system, i32 listener, const Coord3f* position, const Coord3f* velocity,
                  const Coord3f* forward, const Coord3f* up) {
    return withSystem(
        system, [&](SystemI& it) { return it.set3DListenerAttributes(listener, position, velocity, forward, up); });
}
i32 CountHardwareChannels(SystemI* system, i32* num2D, i32* num3D, i32* total) {
    return withSystem(system, [&](SystemI& it) { return it.getHardwareChannels(num2D, num3D, total); });
}

// ---- Sounds ----
i32 OpenSound(SystemI* system, const void* nameOrData, u32 mode, const CreateSoundExInfo* info, SoundI** sound) {
    return withSystem(system, [&](SystemI& it) { return it.createSound(nameOrData, mode, info, sound); });
}
i32 FreeSound(SoundI* sound) {
    return sound ? sound->release() : ResultBadHandle;
}
i32 LockSoundData(SoundI* sound, u32 offset, u32 length, void** p1, void** p2, u32* len1, u32* len2) {
    if (!sound) return ResultBadHandle;
    // In any state but OpenReady the sound is left alone, and p1, p2, len1 and len2 are not
    // written.
    return sound->m_openState != OpenReady ? ResultNotReady : sound->lock(offset, length, p1, p2, len1, len2);
}
i32 UnlockSoundData(SoundI* sound, void* p1, void* p2, u32 len1, u32 len2) {
    // Null has to be ruled out first, as the state is read from the sound itself.
    if (!sound) return ResultBadHandle;
    return sound->m_openState != OpenReady ? ResultNotReady : sound->unlock(p1, p2, len1, len2);
}

// ---- Channels ----
i32 StartSound(SystemI* system, i32 channelId, SoundI* sound, bool paused, u32* channel) {
    // channel is handed on as it came, not cleared first: with CHANNEL_REUSE it is also an input.
    return withSystem(system, [&](SystemI& it) { return it.playSound(channelId, sound, paused, channel); });
}
i32 GetChannel(SystemI* system, i32 index, u32* channel) {
    return withSystem(system, [&](SystemI& it) { return it.getChannel(index, channel); });
}
i32 StopChannel(u32 channel) {
    return withChannel(channel, [](ChannelI& it) { return it.stop(); });
}
i32 PauseChannel(u32 channel, bool paused) {
    return withChannel(channel, [&](ChannelI& it) { return it.setPaused(paused); });
}
// Ranges are not looked at in this layer; volume, frequency and pan reach the channel as given.
i32 SetChannelVolume(u32 channel, f32 volume) {
    return withChannel(channel, [&](ChannelI& it) { return it.setVolume(volume); });
}
i32 SetChannelFrequency(u32 channel, f32 frequency) {
    return withChannel(channel, [&](ChannelI& it) { return it.setFrequency(frequency); });
}
i32 SetChannelPan(u32 channel, f32 pan) {
    return withChannel(channel, [&](ChannelI& it) { return it.setPan(pan); });
}
i32 GetChannelPosition(u32 channel, u32* position, u32 unit) {
    // Cleared before the lookup, so a caller with a dead handle who ignores the result reads 0 and
    // not something left over.
    if (position) *position = 0;
    return withChannel(channel, [&](ChannelI& it) { return it.getPosition(position, unit); });
}
i32 SetChannel3DAttributes(u32 channel, const Coord3f* position, const Coord3f* velocity) {
    return withChannel(channel, [&](ChannelI& it) { return it.set3DAttributes(position, velocity); });
}
i32 SetChannel3DMinMaxDistance(u32 channel, f32 min, f32 max) {
    return withChannel(channel, [&](ChannelI& it) { return it.set3DMinMaxDistance(min, max); });
}
i32 IsChannelPlaying(u32 channel, bool* playing) {
    // As in GetChannelPosition: a handle that leads nowhere reads as not playing, even when the
    // result is ignored.
    if (playing) *playing = false;
    return withChannel(channel, [&](ChannelI& it) { return it.isPlaying(playing); });
}
i32 SetChannelLoopCount(u32 channel, i32 loopCount) {
    return withChannel(channel, [&](ChannelI& it) { return it.setLoopCount(loopCount); });
}

}  // namespace Smix

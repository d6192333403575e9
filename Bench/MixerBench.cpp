#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

#include "Mixer/Smix.h"

// 64 looping mono sounds of 44.1 kHz, each at a pitch of its own, mixed to 48 kHz stereo in blocks of 1,024 frames.

namespace {

constexpr i32 VOICES = 64, BLOCK = 1024;

std::vector<i16> MakeSound() {
    std::vector<i16> samples(44100);
    for (u32 i = 0; i < samples.size(); ++i)
        samples[i] = static_cast<i16>(400 * std::sin(static_cast<f32>(i) * 0.05f));
    return samples;
}

f32 GetPitch(i32 voice) {
    return 0.9f + 0.003f * static_cast<f32>(voice);
}

void MixOurs(benchmark::State& state) {
    const std::vector<i16> samples = MakeSound();
    Smix::SystemI* system = nullptr;
    Smix::CreateSystem(&system);
    Smix::SelectOutput(system, Smix::OutputTypeNoSoundNrt);  // each update mixes a block
    Smix::SetMixBufferSize(system, BLOCK, 4);
    if (Smix::InitSystem(system, VOICES, 0, nullptr)) return state.SkipWithError("no mixer");
    Smix::CreateSoundExInfo info{.length = static_cast<u32>(samples.size() * 2), .channels = 1, .frequency = 44100};
    info.format = Smix::FormatPcm16;
    Smix::SoundI* sound = nullptr;
    Smix::OpenSound(system, samples.data(),
                    Smix::ModeOpenMemory | Smix::ModeOpenRaw | Smix::ModeSoftware | Smix::ModeLoopNormal, &info,
                    &sound);
    u32 channel = 0;
    for (i32 i = 0; i < VOICES; ++i) {
        Smix::StartSound(system, Smix::CHANNEL_FREE, sound, false, &channel);
        Smix::SetChannelFrequency(channel, 44100 * GetPitch(i));
    }
    for (auto _ : state)
        Smix::UpdateSystem(system);
    bool isPlaying = false;
    Smix::IsChannelPlaying(channel, &isPlaying);
    if (!isPlaying) state.SkipWithError("silent");
    Smix::ReleaseSystem(system);
}
BENCHMARK(MixOurs)->Name("Mix64Voices/ours");

void MixOpenal(benchmark::State& state) {
    const auto open =
        reinterpret_cast<LPALCLOOPBACKOPENDEVICESOFT>(alcGetProcAddress(nullptr, "alcLoopbackOpenDeviceSOFT"));
    const auto render = reinterpret_cast<LPALCRENDERSAMPLESSOFT>(alcGetProcAddress(nullptr, "alcRenderSamplesSOFT"));
    ALCdevice* device = open(nullptr);
    const ALCint format[] = {
        ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT, ALC_SHORT_SOFT, ALC_FREQUENCY, 48000, 0};
    ALCcontext* context = alcCreateContext(device, format);
    alcMakeContextCurrent(context);
    const std::vector<i16> samples = MakeSound();
    ALuint buffer = 0, sources[VOICES];
    alGenBuffers(1, &buffer);
    alBufferData(buffer, AL_FORMAT_MONO16, samples.data(), static_cast<ALsizei>(samples.size() * 2), 44100);
    alGenSources(VOICES, sources);
    for (i32 i = 0; i < VOICES; ++i) {
        alSourcei(sources[i], AL_BUFFER, static_cast<ALint>(buffer));
        alSourcei(sources[i], AL_LOOPING, AL_TRUE);
        alSourcef(sources[i], AL_PITCH, GetPitch(i));
        alSourcei(sources[i], AL_SOURCE_RESAMPLER_SOFT, 1);  // linear, as ours
    }
    alSourcePlayv(VOICES, sources);
    i16 mixed[BLOCK * 2];
    for (auto _ : state)
        render(device, mixed, BLOCK);
    if (alGetError()) state.SkipWithError("refused");
    alSourceStopv(VOICES, sources);
    alDeleteSources(VOICES, sources);
    alDeleteBuffers(1, &buffer);
    alcMakeContextCurrent(nullptr);
    alcDestroyContext(context);
    alcCloseDevice(device);
}
BENCHMARK(MixOpenal)->Name("Mix64Voices/openal");

}  // namespace

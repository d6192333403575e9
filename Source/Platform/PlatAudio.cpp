/*
 * Opens an OpenAL device with its context, closes both, and answers whether the device is still
 * connected, whether one could be opened and which EAX level it offers. After
 * PlatAudioSetLoopback, PlatAudioOpen creates a loopback device instead, whose mix comes out
 * through PlatAudioRender. The static variables hold that mode, the open loopback device and the
 * answers that tests put in place of the real ones.
 */
#include "Platform/PlatAudio.h"

#include <AL/alext.h>

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

static u32 s_loopbackRate;
static ALCdevice* s_loopback;
static bool s_isPulledOut;
static PlatAudioEax s_eax;

template <class F>
static F Find(const char* name) {
    return reinterpret_cast<F>(alcGetProcAddress(nullptr, name));
}

static ALCdevice* OpenDevice(const char* name) {
    s_isPulledOut = false;
    if (!s_loopbackRate) return alcOpenDevice(name);
    return s_loopback = Find<LPALCLOOPBACKOPENDEVICESOFT>("alcLoopbackOpenDeviceSOFT")(nullptr);
}

static void CloseDevice(ALCdevice* device) {
    // Forgotten before it is closed, so that PlatAudioRender falls back to silence instead of
    // using a dead device.
    if (device == s_loopback) s_loopback = nullptr;
    alcCloseDevice(device);
}

ALCcontext* PlatAudioOpen(std::span<const ALCint> attributes, const char** error, const char* name) {
    *error = "failed to open default device";
    ALCdevice* device = OpenDevice(name);
    if (!device) return nullptr;
    *error = "failed to create and select a context";
    std::vector<ALCint> all;
    // A loopback device has no format of its own, so the context must name one. Stereo floats are
    // what PlatAudioRender expects.
    if (s_loopbackRate)
        all = {ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT,
               ALC_FLOAT_SOFT,           ALC_FREQUENCY,   static_cast<ALCint>(s_loopbackRate)};
    all.insert(all.end(), attributes.begin(), attributes.end());
    // Ends the list for OpenAL, so callers pass their attributes without a closing 0.
    all.push_back(0);
    ALCcontext* context = alcCreateContext(device, all.data());
    if (context && alcMakeContextCurrent(context)) return context;
    if (context) alcDestroyContext(context);
    CloseDevice(device);
    return nullptr;
}

void PlatAudioClose(ALCcontext* context) {
    if (!context) return;
    ALCdevice* device = alcGetContextsDevice(context);
    // The order matters: a context is released before it is destroyed, and a device can be closed
    // only when it has no contexts left.
    alcMakeContextCurrent(nullptr);
    alcDestroyContext(context);
    CloseDevice(device);
}

bool PlatAudioIsGone() {
    ALCcontext* context = alcGetCurrentContext();
    if (!context) return false;
    if (s_loopbackRate) return s_isPulledOut;
    ALCdevice* device = alcGetContextsDevice(context);
    ALCint isConnected = ALC_TRUE;
    // Without the extension the device counts as connected.
    if (alcIsExtensionPresent(device, "ALC_EXT_disconnect")) alcGetIntegerv(device, ALC_CONNECTED, 1, &isConnected);
    return !isConnected;
}

bool PlatAudioIsThere() {
    static std::string s_refused;
    if (s_loopbackRate) return true;
    // Without a card there is one name only, the default's, and each time that it can't be opened the library complains
    // on the terminal.
    const char* const names = alcGetString(nullptr, ALC_ALL_DEVICES_SPECIFIER);
    // The names are separated by zeros and end with an empty one: "A\0\0" holds one name,
    // "A\0B\0\0" two, which leaves `only` empty.
    const std::string only = names && *names && !names[std::strlen(names) + 1] ? names : "";
    if (!only.empty() && only == s_refused) return false;
    ALCdevice* other = alcOpenDevice(nullptr);
    // Remembers the lone name that failed. The device is tried again once the list looks
    // different.
    s_refused = other ? "" : only;
    if (other) alcCloseDevice(other);
    return other;
}

PlatAudioEax PlatAudioGetEax() {
    if (s_eax.level) return s_eax;
    constexpr const char* LEVELS[] = {"EAX2.0", "EAX3.0", "EAX4.0", "EAX5.0"};
    PlatAudioEax eax{.set = reinterpret_cast<PlatAudioEax::Call>(alGetProcAddress("EAXSet")),
                     .get = reinterpret_cast<PlatAudioEax::Call>(alGetProcAddress("EAXGet"))};
    // The loop doesn't stop at a match, so the highest level wins: EAX2.0 at index 0 gives 2,
    // EAX5.0 at index 3 gives 5. If either call is missing, the level stays 0.
    for (u32 i = 0; i < std::size(LEVELS) && eax.set && eax.get; ++i)
        if (alIsExtensionPresent(LEVELS[i])) eax.level = i + 2;
    return eax;
}

void PlatAudioPullOut() {
    s_isPulledOut = true;
}

void PlatAudioSetEax(const PlatAudioEax& eax) {
    s_eax = eax;
}

void PlatAudioSetLoopback(u32 samplesPerSecond) {
    s_loopbackRate = samplesPerSecond;
}

void PlatAudioRender(std::span<f32> stereo) {
    static const auto s_render = Find<LPALCRENDERSAMPLESSOFT>("alcRenderSamplesSOFT");
    if (!s_loopback) return std::fill(stereo.begin(), stereo.end(), 0.0f);
    // The library counts frames of two samples, so 960 floats are 480 frames.
    s_render(s_loopback, stereo.data(), static_cast<ALCsizei>(stereo.size() / 2));
}

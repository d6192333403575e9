/*
 * Maps the engine's sounds onto OpenAL sources. A CSource refers either to a buffer shared with
 * its duplicates or to a stream ring of its own, and gets its OpenAL source from Duplicate when a
 * call first needs one. For a stream, LockSound hands out a part of the ring, and UnlockSound
 * copies what was written into pool buffers, queues them and takes back those that have been
 * played. The private helpers for sounds and streams expect their caller to hold m_lock.
 */
#include <algorithm>

#include "Base/Lock.h"
#include "Base/Log.h"
#include "Base/Math.h"
#include "Platform/PlatFault.h"
#include "Sound/OpenAL/OpenALReverbInternal.h"
#include "Sound/SndReportInternal.h"
#include "Sound/SndUtilityInternal.h"

// Plays through OpenAL. The voices of a sound share one buffer. A stream keeps its ring here, and hands what is
// written into it to its source as a queue of buffers, which come from a pool.

constexpr u32 VOICES = 28;  // that the engine may count on
constexpr u32 MIN_EAX_LEVEL = 3;
constexpr ALCint CONTEXT_FLAGS = 0x19CF, CONTEXT_DEBUG = 1;
constexpr ALenum DEBUG_TYPE_IGNORED = 0x19BD;
constexpr ALuint NO_SOURCE = 0xA001;
constexpr f32 PAN_ANGLE = MATH_PI / 6;  // to either side

namespace {

// Users are the CSources that point here; the last one to go deletes it, see Destroy.
struct CStaticBuffer {
    u32 users;
    ALuint buffer;
    u32 samplesPerSecond;
    u32 bytes;
};

// Belongs to one CSource, since DuplicateSound takes only static sounds. The lock is the start of
// the part handed out, or null.
struct CStreamingBuffer {
    ALenum format;
    u32 samplesPerSecond;
    u32 playedBytes;  // by the buffers that are done, around the ring
    std::vector<u8> ring;
    u8* lock;
};

// Stays in the pool until Shutdown, to be filled again. As the vector may move its entries when it
// grows, hold no pointer to one across Enqueue.
struct CQueueBuffer {
    ALuint buffer;
    u32 bytes;
    const CStreamingBuffer* owner;  // null when it's free
};

struct CSource : SndDeviceSound {
    u32 users = 1;
    ALuint alSource = NO_SOURCE;  // made when it's first needed
    CStaticBuffer* data = nullptr;
    CStreamingBuffer* stream = nullptr;  // exactly one of the two is set
};

class COpenALDevice final : public ISndDevice {
public:
    void SetEaxLimit(u32 level) override { m_eaxLimit = level; }
    bool Init() override;
    void Shutdown() override;
    const char* GetDeviceName() override { return m_deviceName; }
    const char* GetVendorName() override { return m_vendorName; }
    // With a bound reverb, limits 1 and 5 give levels 3 and 5. Limit 0 leaves it unbound, which is
    // settled in Open, so the limit has to be set before Init.
    u32 GetEaxLevel() override { return m_reverb.IsBound() ? std::max(m_eaxLimit, MIN_EAX_LEVEL) : 0; }
    u32 Get2dChannelCount() override { return VOICES; }
    u32 Get3dChannelCount() override { return VOICES; }
    u32 GetHardwareBufferCount() override { return m_sounds; }

    void SetListener(const Coord3f& position, const Coord3f& forward) override;
    void Set3dSettings(f32 rolloff, f32 minFactor, f32 maxFactor, f32 defaultRange) override {
        m_settings = {rolloff, minFactor, maxFactor, defaultRange};
    }
    void SetEnvironment(const SndEnvironment& environment) override;

    SndDeviceSound* CreateSound(u32 flags, const SndWaveFormat& format, u32 bytes, const void* pcm) override;
    SndDeviceSound* DuplicateSound(SndDeviceSound* sound) override;
    void AddRefSound(SndDeviceSound* sound) override;
    void ReleaseSound(SndDeviceSound* sound) override;
    void PlaySound(const SndPlayInfo& info, const SndWaveFormat&, SndDeviceSound* sound) override;
    bool IsPlaying(SndDeviceSound* sound) override;
    void StopLooping(SndDeviceSound* sound) override;
    void SetVolume(SndDeviceSound* sound, i32 millibels) override;
    void SetPan(SndDeviceSound* sound, f32 pan) override;
    void SetFrequency(SndDeviceSound* sound, u32 samplesPerSecond) override;
    void Set3dPosition(SndDeviceSound* sound, const Coord3f& position) override;
    void SetSoundEnvironment(SndDeviceSound* sound, const SndSourceEnvironment& environment) override;

    bool GetPlayPosition(SndDeviceSound* sound, u32* bytes) override;
    bool LockSound(SndDeviceSound* sound, u32 offset, u32 bytes, SndLock* lock) override;
    void UnlockSound(SndDeviceSound* sound, const SndLock& lock, u32 bytesWritten) override;

private:
    bool Open();
    bool Duplicate(CSource* source);
    void Enqueue(CSource* source, std::span<const u8> pcm);
    void Unqueue(CSource* source);
    void Free(CQueueBuffer* buffer);
    void Destroy(CSource* source);
    static CSource* Get(SndDeviceSound* sound) { return static_cast<CSource*>(sound); }

    CCritSect m_lock;  // the library has only one place for errors, and the pool is everybody's
    ALCcontext* m_context = nullptr;
    COpenALReverb m_reverb;
    u32 m_eaxLimit = 5;
    char m_deviceName[48] = "Unknown Device";
    char m_vendorName[48] = "Unknown Vendor";
    Snd3dSettings m_settings;
    std::vector<CQueueBuffer> m_pool;

    u32 m_sounds = 0;  // these counts tell what the library ran out of
    u32 m_sources = 0;
    u32 m_staticBuffers = 0, m_staticBytes = 0;
    u32 m_streamingBuffers = 0, m_streamingBytes = 0;
};

}  // namespace

// Whatever fails here but isn't handled is a mistake of this file.
static void Check() {
    // Reading the error also clears it. One left behind would be blamed on a later call, perhaps
    // one that handles errors itself.
    const ALenum result = alGetError();
    if (result == AL_NO_ERROR) return;
    char text[64];
    StrPrintf(text, "result != AL_NO_ERROR, result = 0x%04x", result);
    ASSERT_FAIL(text);
}

// ---- The device ----

static void OnDebugMessage(ALenum source, ALenum type, ALuint id, ALenum severity, ALsizei, const char* message,
                           void*) {
    if (type == DEBUG_TYPE_IGNORED) return;
    LogMsg(LOG_DEBUG, "OpenAL Debug: source=0x%x type=0x%x id=%u severity=0x%x message=%s", source, type, id, severity,
           message);
}

bool COpenALDevice::Open() {
    constexpr ALCint ATTRIBUTES[] = {CONTEXT_FLAGS, CONTEXT_DEBUG};
    const char* error;
    m_context = PlatAudioOpen(ATTRIBUTES, &error);
    if (!m_context) {
        LogMsg(LOG_ERROR, "OpenAL: %s", error);
        return false;
    }
    ALCdevice* device = alcGetContextsDevice(m_context);
    if (m_eaxLimit) m_reverb.Bind(device);
    using SetDebugCallback = void (*)(decltype(&OnDebugMessage), void*);
    if (const auto set = reinterpret_cast<SetDebugCallback>(alGetProcAddress("alDebugMessageCallbackEXT"))) {
        LogMsg(LOG_DEBUG, "OpenAL: enabling debug logging");
        set(OnDebugMessage, this);
    }
    // Gain is ref / (ref + rolloff * (distance - ref)), with the distance held between reference
    // and maximum: at reference 100 and rolloff 1, a sound 200 units away has gain one half.
    alDistanceModel(AL_INVERSE_DISTANCE_CLAMPED);
    StrCopy(m_deviceName, alcGetString(device, ALC_DEVICE_SPECIFIER), sizeof m_deviceName);
    StrCopy(m_vendorName, alGetString(AL_VENDOR), sizeof m_vendorName);
    // Drops what the optional calls above may have left, or the first Check would report it.
    alGetError();
    TArray<char> report;
    StrAppendPrintf(report, "Description  = %s\r\nCompany      = %s\r\n", m_deviceName, m_vendorName);
    SndAddDeviceReport(this, report, GetEaxLevel(), 1);
    return true;
}

// PlatGuardRun takes a plain function and one pointer, so the device and the result travel in
// Call. When it returns false, Open was broken off and isOpen says nothing.
bool COpenALDevice::Init() {
    struct Call {
        COpenALDevice* device;
        bool isOpen;
    } call{this, false};
    const auto open = [](void* argument) {
        Call* call = static_cast<Call*>(argument);
        call->isOpen = call->device->Open();
    };
    if (PlatGuardRun(open, &call, nullptr)) return call.isOpen;
    LogMsg(LOG_ERROR, "OpenAL initialization exception caught");
    LogMsg(LOG_ERROR, "OpenAL: Exception during initialization");
    PlatAudioClose(m_context);
    m_context = nullptr;
    return false;
}

void COpenALDevice::Shutdown() {
    if (!m_context) return;
    // Buffers and effects need the context, so they go before it is closed.
    for (const CQueueBuffer& buffer : m_pool)
        alDeleteBuffers(1, &buffer.buffer);
    m_pool.clear();
    m_staticBuffers = m_staticBytes = m_streamingBuffers = m_streamingBytes = 0;
    m_reverb.Release();
    PlatAudioClose(m_context);
    m_context = nullptr;
}

void COpenALDevice::SetListener(const Coord3f& position, const Coord3f& forward) {
    CAutoLock lock(m_lock);
    // Forward first, then up: z points upwards in the world.
    const f32 orientation[] = {forward.x, forward.y, forward.z, 0, 0, 1};
    alListener3f(AL_POSITION, position.x, position.y, position.z);
    alListenerfv(AL_ORIENTATION, orientation);
    Check();
}

void COpenALDevice::SetEnvironment(const SndEnvironment& environment) {
    CAutoLock lock(m_lock);
    if (!m_reverb.IsBound()) return;
    m_reverb.SetEnvironment(environment);
    Check();
}

// ---- Sounds ----

SndDeviceSound* COpenALDevice::CreateSound(u32, const SndWaveFormat& format, u32 bytes, const void* pcm) {
    if (format.channels != 1 && format.channels != 2) {
        LogMsg(LOG_ERROR, "COpenALDevice::CreateSound() failed (unsupported channel count %d)", format.channels);
        return nullptr;
    }
    if (format.bitsPerSample != 8 && format.bitsPerSample != 16) {
        LogMsg(LOG_ERROR, "COpenALDevice::CreateSound() failed (unsupported bitrate %d)", format.bitsPerSample);
        return nullptr;
    }
    constexpr ALenum FORMATS[2][2] = {{AL_FORMAT_MONO8, AL_FORMAT_MONO16}, {AL_FORMAT_STEREO8, AL_FORMAT_STEREO16}};
    // 8 / 16 is 0 and 16 / 16 is 1; the checks above keep both indices within the table.
    const ALenum alFormat = FORMATS[format.channels - 1][format.bitsPerSample / 16];
    const u32 rate = format.samplesPerSecond;

    CAutoLock lock(m_lock);
    CSource* source = nullptr;
    // Without samples the sound is a stream, whatever the flags say. It needs nothing from the
    // library until something is written or set.
    if (!pcm) {
        source = new CSource;
        source->stream = new CStreamingBuffer{alFormat, rate, 0, std::vector<u8>(bytes), nullptr};
    } else {
        ALuint buffer;
        alGenBuffers(1, &buffer);
        if (const ALenum error = alGetError()) {
            LogMsg(LOG_ERROR, "COpenALDevice::CreateSound() failed %#x", error);
            return nullptr;
        }
        // The library makes a copy, so pcm may go once this returns. Running out of memory can
        // happen here, hence the error is handled instead of left to Check.
        alBufferData(buffer, alFormat, pcm, static_cast<ALsizei>(bytes), static_cast<ALsizei>(rate));
        if (const ALenum error = alGetError()) {
            LogMsg(LOG_ERROR, "COpenALDevice::CreateSound() alBufferData failed %#x", error);
            alDeleteBuffers(1, &buffer);
            return nullptr;
        }
        ++m_staticBuffers;
        m_staticBytes += bytes;
        source = new CSource;
        source->data = new CStaticBuffer{1, buffer, rate, bytes};
    }
    ++m_sounds;
    return source;
}

// Volume, pitch and position are the duplicate's own; the samples are shared. Two counts are at
// work: users of a CSource counts the handles to one voice, users of its data counts the voices.
SndDeviceSound* COpenALDevice::DuplicateSound(SndDeviceSound* sound) {
    CAutoLock lock(m_lock);
    CStaticBuffer* data = Get(sound)->data;
    ASSERT(data);
    ++data->users;
    ++m_sounds;
    CSource* source = new CSource;
    source->data = data;
    return source;
}

void COpenALDevice::AddRefSound(SndDeviceSound* sound) {
    CAutoLock lock(m_lock);
    ++Get(sound)->users;
}

void COpenALDevice::ReleaseSound(SndDeviceSound* sound) {
    CAutoLock lock(m_lock);
    if (--Get(sound)->users) return;
    --m_sounds;
    Destroy(Get(sound));
}

void COpenALDevice::Destroy(CSource* source) {
    // The source goes first, because OpenAL refuses to delete a buffer that a source still holds,
    // and a queued buffer can't be refilled either.
    if (source->alSource != NO_SOURCE) {
        alDeleteSources(1, &source->alSource);
        --m_sources;
    }
    if (CStaticBuffer* data = source->data; data && !--data->users) {
        alDeleteBuffers(1, &data->buffer);
        --m_staticBuffers;
        m_staticBytes -= data->bytes;
        delete data;
    }
    if (source->stream) {
        // Must come before the stream is deleted: a later one might get the same address and would
        // pass for the owner.
        for (CQueueBuffer& buffer : m_pool)
            if (buffer.owner == source->stream) Free(&buffer);
        delete source->stream;
    }
    delete source;
    Check();
}

// The library's own source. It may run out of them; then the sound is silent.
bool COpenALDevice::Duplicate(CSource* source) {
    // Settings made before PlaySound thus land on the source that will play. After a failure
    // alSource stays unset, and the next call tries again.
    if (source->alSource != NO_SOURCE) return true;
    ALuint alSource;
    alGenSources(1, &alSource);
    if (const ALenum error = alGetError()) {
        LogMsg(LOG_ERROR,
               "COpenALDevice::CSource::Duplicate() alGenSources failed %#x; static buffers: %d (%dk), "
               "streaming buffers: %d (%dk), total sources: %d",
               error, m_staticBuffers, m_staticBytes / 1024, m_streamingBuffers, m_streamingBytes / 1024, m_sources);
        return false;
    }
    ++m_sources;
    source->alSource = alSource;
    if (source->data) alSourcei(alSource, AL_BUFFER, static_cast<ALint>(source->data->buffer));
    Check();
    return true;
}

void COpenALDevice::PlaySound(const SndPlayInfo& info, const SndWaveFormat&, SndDeviceSound* sound) {
    CAutoLock lock(m_lock);
    CSource* source = Get(sound);
    if (!Duplicate(source)) return;
    // SetVolume and SetPan take m_lock again, so it has to let the same thread in twice.
    SetVolume(sound, info.effVolume);
    if (info.flags & SND_FLAG_PAN) SetPan(sound, info.pan);
    const ALuint alSource = source->alSource;
    if (info.flags & SND_FLAG_PITCH) alSourcef(alSource, AL_PITCH, info.pitch);
    if (info.flags & SND_FLAG_3D) {
        const f32 range = m_settings.GetRange(info);
        alSourcef(alSource, AL_REFERENCE_DISTANCE, range * m_settings.minFactor);
        alSourcef(alSource, AL_MAX_DISTANCE, range * m_settings.maxFactor);
        alSourcef(alSource, AL_ROLLOFF_FACTOR, m_settings.rolloff);
        alSource3f(alSource, AL_POSITION, info.position.x, info.position.y, info.position.z);
    } else {
        // Makes the position relative to the listener, so what SetPan sets stays to the same side
        // as the listener moves.
        alSourcei(alSource, AL_SOURCE_RELATIVE, AL_TRUE);
    }
    // A stream mustn't loop: the library would repeat its queue and count no buffer as processed,
    // so Unqueue would get none back.
    alSourcei(alSource, AL_LOOPING, source->data && info.flags & SND_FLAGS_REPEATING);
    alSourcePlay(alSource);
    Check();
}

bool COpenALDevice::IsPlaying(SndDeviceSound* sound) {
    CAutoLock lock(m_lock);
    if (Get(sound)->alSource == NO_SOURCE) return false;
    ALint state;
    alGetSourcei(Get(sound)->alSource, AL_SOURCE_STATE, &state);
    Check();
    return state == AL_PLAYING;
}

// A stream ends by itself when its queue is empty.
void COpenALDevice::StopLooping(SndDeviceSound* sound) {
    CAutoLock lock(m_lock);
    if (!Get(sound)->data || Get(sound)->alSource == NO_SOURCE) return;
    // The sound isn't cut off, but plays on to the end of its samples.
    alSourcei(Get(sound)->alSource, AL_LOOPING, AL_FALSE);
    Check();
}

void COpenALDevice::SetVolume(SndDeviceSound* sound, i32 millibels) {
    CAutoLock lock(m_lock);
    if (!Duplicate(Get(sound))) return;
    alSourcef(Get(sound)->alSource, AL_GAIN, SndMillibelsToVolume(millibels));
    Check();
}

void COpenALDevice::SetPan(SndDeviceSound* sound, f32 pan) {
    CAutoLock lock(m_lock);
    if (!Duplicate(Get(sound))) return;
    // Places the sound on a circle of radius 1, so panning doesn't change its distance. Pan 1 is
    // 30 degrees: x = 0.5, z = 0.866.
    const f32 x = std::sin(pan * PAN_ANGLE);
    alSource3f(Get(sound)->alSource, AL_POSITION, x, 0, std::sqrt(1 - x * x));
    Check();
}

void COpenALDevice::SetFrequency(SndDeviceSound* sound, u32 samplesPerSecond) {
    CAutoLock lock(m_lock);
    CSource* source = Get(sound);
    if (!Duplicate(source)) return;
    const u32 rate = source->data ? source->data->samplesPerSecond : source->stream->samplesPerSecond;
    // Pitch scales the speed too: 22050 for a sound of 44100 gives 0.5. It replaces the pitch that
    // PlaySound may have set.
    alSourcef(source->alSource, AL_PITCH, static_cast<f32>(samplesPerSecond) / static_cast<f32>(rate));
    Check();
}

void COpenALDevice::Set3dPosition(SndDeviceSound* sound, const Coord3f& position) {
    CAutoLock lock(m_lock);
    if (!Duplicate(Get(sound))) return;
    alSource3f(Get(sound)->alSource, AL_POSITION, position.x, position.y, position.z);
    Check();
}

void COpenALDevice::SetSoundEnvironment(SndDeviceSound* sound, const SndSourceEnvironment& environment) {
    CAutoLock lock(m_lock);
    if (!m_reverb.IsBound() || !Duplicate(Get(sound))) return;
    ALint isRelative;
    // PlaySound marks sounds without a place in the world as relative, and these are left out. The
    // mark isn't there earlier, so this call has to follow PlaySound.
    alGetSourcei(Get(sound)->alSource, AL_SOURCE_RELATIVE, &isRelative);
    if (!isRelative) m_reverb.SetSource(Get(sound)->alSource, environment);
    Check();
}

// ---- Streams ----

bool COpenALDevice::GetPlayPosition(SndDeviceSound* sound, u32* bytes) {
    CAutoLock lock(m_lock);
    const CSource* source = Get(sound);
    ALint offset = 0;
    // For a stream this counts from the oldest buffer still queued, done or not. playedBytes holds
    // those already taken out: in a ring of 1000, 900 played and an offset of 300 give 200.
    if (source->alSource != NO_SOURCE) alGetSourcei(source->alSource, AL_BYTE_OFFSET, &offset);
    Check();
    *bytes = static_cast<u32>(offset);
    if (const CStreamingBuffer* stream = source->stream)
        *bytes = (stream->playedBytes + *bytes) % static_cast<u32>(stream->ring.size());
    return true;
}

bool COpenALDevice::LockSound(SndDeviceSound* sound, u32 position, u32 size, SndLock* lock) {
    CStreamingBuffer* stream = Get(sound)->stream;
    ASSERT(stream);
    ASSERT(!stream->lock);
    ASSERT(size <= stream->ring.size());
    ASSERT(position < stream->ring.size());
    const std::span<u8> ring = stream->ring;
    // A part that runs over the end comes in two pieces: in a ring of 1000, 300 bytes from 900 are
    // 100 at the end and 200 at the beginning. Otherwise second is empty.
    lock->first = ring.subspan(position, std::min<std::size_t>(size, ring.size() - position));
    lock->second = ring.first(size - lock->first.size());
    stream->lock = lock->first.data();
    return true;
}

void COpenALDevice::UnlockSound(SndDeviceSound* sound, const SndLock& lock, u32 bytesWritten) {
    CSource* source = Get(sound);
    ASSERT(source->stream);
    ASSERT(source->stream->lock);
    ASSERT(lock.first.data() == source->stream->lock);
    ASSERT(bytesWritten <= lock.first.size() + lock.second.size());
    source->stream->lock = nullptr;
    if (!bytesWritten) return;
    CAutoLock guard(m_lock);
    // Without a source what was written is not queued, and the play position stands still.
    if (!Duplicate(source)) return;
    const std::size_t firstBytes = std::min<std::size_t>(bytesWritten, lock.first.size());
    Enqueue(source, lock.first.first(firstBytes));
    // A buffer needs its bytes in one piece, so a write over the end of the ring takes two.
    if (bytesWritten > firstBytes) Enqueue(source, lock.second.first(bytesWritten - firstBytes));
    // Apart from Destroy, this is where buffers return to the pool, so a stream has to be written
    // to for that.
    Unqueue(source);
}

void COpenALDevice::Enqueue(CSource* source, std::span<const u8> pcm) {
    auto free = std::ranges::find(m_pool, nullptr, &CQueueBuffer::owner);
    if (free == m_pool.end()) {
        ALuint buffer;
        alGenBuffers(1, &buffer);
        Check();
        // Appended, as free is the end here. The result is needed because growing may have moved
        // the pool.
        free = m_pool.insert(free, {buffer, 0, nullptr});
    }
    free->owner = source->stream;
    free->bytes = static_cast<u32>(pcm.size());
    ++m_streamingBuffers;
    m_streamingBytes += free->bytes;
    // Copies the bytes, so the ring may be written again at once. The buffer must be in no queue,
    // which its null owner stood for.
    alBufferData(free->buffer, source->stream->format, pcm.data(), static_cast<ALsizei>(pcm.size()),
                 static_cast<ALsizei>(source->stream->samplesPerSecond));
    alSourceQueueBuffers(source->alSource, 1, &free->buffer);
    Check();
}

void COpenALDevice::Unqueue(CSource* source) {
    ALint count;
    alGetSourcei(source->alSource, AL_BUFFERS_PROCESSED, &count);
    // The library gives back the oldest played buffer first; its name leads to the pool entry.
    while (count--) {
        ALuint name;
        alSourceUnqueueBuffers(source->alSource, 1, &name);
        const auto buffer = std::ranges::find(m_pool, name, &CQueueBuffer::buffer);
        ASSERT(buffer != m_pool.end() && buffer->owner == source->stream);
        CStreamingBuffer* stream = source->stream;
        // The byte offset falls by as much when a buffer leaves the queue, so the sum in
        // GetPlayPosition doesn't jump. Free sets bytes to 0 and so has to come after.
        stream->playedBytes = (stream->playedBytes + buffer->bytes) % static_cast<u32>(stream->ring.size());
        Free(&*buffer);
    }
    Check();
}

// The OpenAL buffer itself stays for a later Enqueue. To keep the counts right, call this once for
// each Enqueue.
void COpenALDevice::Free(CQueueBuffer* buffer) {
    --m_streamingBuffers;
    m_streamingBytes -= buffer->bytes;
    buffer->bytes = 0;
    buffer->owner = nullptr;
}

ISndDevice* SndGetOpenALDevice() {
    static COpenALDevice s_device;
    return &s_device;
}

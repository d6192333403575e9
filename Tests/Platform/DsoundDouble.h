#pragma once
#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>
#include <set>

#include "Platform/PlatDsound.h"

// In place of DirectSound as long as it lives. Buffers keep their bytes; their play positions move when the test says
// so. Everything succeeds unless the test says otherwise.

class CDsoundDouble final : public IPlatDsound {
public:
    struct Buffer;

    CDsoundDouble() { PlatDsoundSet(this); }
    ~CDsoundDouble() {
        EXPECT_TRUE(m_buffers.empty());
        PlatDsoundSet(nullptr);
    }
    void Advance(u32 ms);

    // What the card can do.
    u32 m_version = 9;
    u32 m_hardwareBuffers = 0;  // that it has room for
    bool m_takesNewDesc = true;
    bool m_has3d = true;
    std::vector<PlatGuid> m_properties;  // sets that it knows
    std::atomic<bool> m_hasDriver = true;
    EPlatDsoundResult m_lockResult = PLAT_DSOUND_OK;  // of the next lock
    bool m_failsToCommit = false;                     // with a bad memory access

    template <class F>
    bool HasBuffer(F condition) const {
        const std::lock_guard guard(m_lock);
        return std::ranges::any_of(m_buffers, condition);
    }
    Coord3f m_listener, m_front;
    u32 m_level = 0;
    std::map<std::pair<u32, u32>, std::vector<u8>> m_values;  // of properties, by the first word of the set's name

    std::vector<PlatDsoundDriver> GetDrivers() override {
        return {{"Test card", "test.sys", true, true, 0x10002, 0x30004, "Tester", {1}},
                {"Other", "other.sys", false, {}, {}, {}, {}, {2}}};
    }
    u32 GetVersion() override { return m_version; }
    EPlatDsoundResult CreateDevice(IPlatDsoundDevice** device, const PlatGuid*) override;

private:
    struct Device;
    u32 CountHardware() const;

    mutable std::mutex m_lock;    // sounds are made by another thread
    std::set<Buffer*> m_buffers;  // all that live
};

struct CDsoundDouble::Buffer final : IPlatDsoundBuffer, IPlatDsoundListener, IPlatEax {
    Buffer(CDsoundDouble* card, const PlatDsoundDesc& desc) : card(card), desc(desc), bytes(desc.bytes) {
        const std::lock_guard guard(card->m_lock);
        card->m_buffers.insert(this);
    }
    ~Buffer() {
        const std::lock_guard guard(card->m_lock);
        card->m_buffers.erase(this);
    }

    CDsoundDouble* const card;
    PlatDsoundDesc desc;
    std::vector<u8> bytes;
    u32 users = 1;
    u32 position = 0;
    bool isPlaying = false, loops = false, isLost = false;
    i32 volume = 0, pan = 0;
    u32 frequency = 0;
    f32 minDistance = 0, maxDistance = 0;
    Coord3f place;

    void AddRef() override { ++users; }
    u32 Release() override {
        const u32 left = --users;
        if (!left) delete this;
        return left;
    }
    u32 GetFlags() override { return desc.flags; }
    PlatDsoundFormat GetFormat() override { return desc.format; }
    u32 GetBytes() override { return desc.bytes; }
    void SetFormat(const PlatDsoundFormat& format) override { desc.format = format; }
    EPlatDsoundResult Lock(u32 offset, u32 count, PlatDsoundArea* area) override {
        if (isLost) return PLAT_DSOUND_BUFFER_LOST;
        if (const EPlatDsoundResult result = std::exchange(card->m_lockResult, PLAT_DSOUND_OK)) return result;
        const std::span<u8> all = bytes;
        area->first = all.subspan(offset, std::min<std::size_t>(count, bytes.size() - offset));
        area->second = all.first(count - area->first.size());
        return PLAT_DSOUND_OK;
    }
    EPlatDsoundResult Unlock(const PlatDsoundArea&) override { return PLAT_DSOUND_OK; }
    EPlatDsoundResult Restore() override {
        isLost = false;
        return PLAT_DSOUND_OK;
    }
    EPlatDsoundResult Play(bool isLooping) override {
        if (!card->m_hasDriver) return PLAT_DSOUND_NO_DRIVER;
        isPlaying = true;
        loops = isLooping;
        return PLAT_DSOUND_OK;
    }
    void Stop() override { isPlaying = false; }
    EPlatDsoundResult IsPlaying(bool* answer) override {
        *answer = isPlaying;
        return card->m_hasDriver ? PLAT_DSOUND_OK : PLAT_DSOUND_NO_DRIVER;
    }
    EPlatDsoundResult GetPosition(u32* answer, u32* write) override {
        *answer = position;
        if (write) *write = position;
        return PLAT_DSOUND_OK;
    }
    EPlatDsoundResult SetPosition(u32 wanted) override {
        position = wanted;
        return PLAT_DSOUND_OK;
    }
    void SetVolume(i32 millibels) override { volume = millibels; }
    void SetPan(i32 millibels) override { pan = millibels; }
    void SetFrequency(u32 samplesPerSecond) override { frequency = samplesPerSecond; }
    bool Is3d() override { return desc.flags & PLAT_DSOUND_3D; }
    void SetDistances(f32 min, f32 max) override { minDistance = min, maxDistance = max; }
    void SetPosition3d(const Coord3f& position3d) override { place = position3d; }
    IPlatDsoundListener* GetListener() override { return Is3d() ? this : nullptr; }
    IPlatEax* GetEax() override { return card->m_properties.empty() ? nullptr : this; }

    void SetPosition(const Coord3f& listener) override { card->m_listener = listener; }
    void SetOrientation(const Coord3f& front, const Coord3f&) override { card->m_front = front; }
    void SetDistanceFactor(f32) override {}
    void SetRolloffFactor(f32) override {}
    void Commit() override {
        static u32* volatile s_nowhere;
        if (card->m_failsToCommit) *s_nowhere = 0;
    }

    bool CanGetAndSet(const PlatGuid& set, u32) override {
        return std::ranges::find(card->m_properties, set) != card->m_properties.end();
    }
    bool Set(const PlatGuid& set, u32 property, std::span<const u8> value) override {
        card->m_values[{set.data1, property}].assign(value.begin(), value.end());
        return true;
    }
    bool Get(const PlatGuid& set, u32 property, std::span<u8> value) override {
        const auto found = card->m_values.find({set.data1, property});
        const bool isKnown = found != card->m_values.end() && found->second.size() == value.size();
        if (isKnown) std::ranges::copy(found->second, value.begin());
        return isKnown;
    }
};

struct CDsoundDouble::Device final : IPlatDsoundDevice {
    explicit Device(CDsoundDouble* card) : card(card) {}
    CDsoundDouble* const card;
    u32 speakers = PLAT_DSOUND_SPEAKERS_5_1;

    u32 users = 1;

    void AddRef() override { ++users; }
    u32 Release() override {
        const u32 left = --users;
        if (!left) delete this;
        return left;
    }
    PlatDsoundCaps GetCaps() override {
        const u32 buffers = card->m_hardwareBuffers;
        return {.free2d = buffers, .free3d = buffers, .max3d = buffers};
    }
    u32 GetSpeakers() override { return speakers; }
    void SetSpeakers(u32 value) override { speakers = value; }
    EPlatDsoundResult SetLevel(void*, EPlatDsoundLevel level) override {
        card->m_level = level;
        return PLAT_DSOUND_OK;
    }
    EPlatDsoundResult CreateBuffer(const PlatDsoundDesc& desc, IPlatDsoundBuffer** buffer) override {
        if (!card->m_hasDriver) return PLAT_DSOUND_NO_DRIVER;
        if (desc.size == PLAT_DSOUND_DESC_BYTES && !card->m_takesNewDesc) return PLAT_DSOUND_BAD_ARGUMENT;
        if (desc.flags & PLAT_DSOUND_3D && !card->m_has3d) return PLAT_DSOUND_FAILED;
        if (desc.flags & PLAT_DSOUND_HARDWARE && card->CountHardware() >= card->m_hardwareBuffers)
            return PLAT_DSOUND_FAILED;
        *buffer = new Buffer(card, desc);
        return PLAT_DSOUND_OK;
    }
    EPlatDsoundResult DuplicateBuffer(IPlatDsoundBuffer* original, IPlatDsoundBuffer** buffer) override {
        if (!card->m_hasDriver) return PLAT_DSOUND_NO_DRIVER;
        Buffer* copy = new Buffer(card, static_cast<Buffer*>(original)->desc);
        copy->bytes = static_cast<Buffer*>(original)->bytes;
        *buffer = copy;
        return PLAT_DSOUND_OK;
    }
};

inline EPlatDsoundResult CDsoundDouble::CreateDevice(IPlatDsoundDevice** device, const PlatGuid*) {
    *device = new Device(this);
    return PLAT_DSOUND_OK;
}

inline u32 CDsoundDouble::CountHardware() const {
    const std::lock_guard guard(m_lock);
    return static_cast<u32>(std::ranges::count_if(
        m_buffers, [](const Buffer* buffer) { return (buffer->desc.flags & PLAT_DSOUND_HARDWARE) != 0; }));
}

inline void CDsoundDouble::Advance(u32 ms) {
    const std::lock_guard guard(m_lock);
    for (Buffer* buffer : m_buffers) {
        const PlatDsoundFormat& format = buffer->desc.format;
        if (!buffer->isPlaying || buffer->bytes.empty()) continue;
        const u32 rate = buffer->frequency ? buffer->frequency : format.samplesPerSecond;
        const u64 position = buffer->position + u64{rate} * ms / 1000 * format.channels * format.bitsPerSample / 8;
        buffer->isPlaying = buffer->loops || position < buffer->bytes.size();
        buffer->position = buffer->isPlaying ? static_cast<u32>(position % buffer->bytes.size()) : 0;
    }
}

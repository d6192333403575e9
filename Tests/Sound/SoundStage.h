#pragma once
#include <gtest/gtest.h>

#include <atomic>
#include <cmath>
#include <filesystem>
#include <functional>
#include <mutex>
#include <span>

#include "Base/Io.h"
#include "Base/Log.h"
#include "Platform/PlatAudio.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatTime.h"
#include "Sound/SndMain.h"
#include "SoundFile.h"

inline std::vector<u8> ToProfile(const std::u16string& text) {
    const std::u16string marked = u'\uFEFF' + text;
    const u8* bytes = reinterpret_cast<const u8*>(marked.data());
    return {bytes, bytes + marked.size() * 2};
}

// The sound engine with a clock of the test's own. What it plays is rendered, not heard.
//
//   CSoundStage stage;
//   HSound tone = SndPlay(stage.Write("Tone", MakeLoop()), SND_FLAG_LOOPING);
//   EXPECT_NEAR(stage.Play(100).left, 0.35f, 0.01f);

class CSoundStage {
public:
    static constexpr u32 RATE = 44100;

    explicit CSoundStage(u32 device = SND_DEVICE_OPENAL) {
        std::string name = testing::TempDir() + "SoundXXXXXX";
        m_native = mkdtemp(name.data());
        static constexpr PlatClock CLOCK{[] { return s_ms.load(); }, [] { return u64{s_ms} * 10'000; },
                                         [] { return u64{s_ms} * 10'000; }};
        PlatTimeSetClock(&CLOCK);
        s_log.clear();
        LogSinkRegister(Log);
        PlatAudioSetLoopback(RATE);
        SndSetDeviceChoice(device);
        SndInit(1);
    }
    ~CSoundStage() {
        SndShutdown();
        SndResetOptions();
        SndSetDeviceChoice(SND_DEVICE_DEFAULT);
        PlatAudioSetLoopback(0);
        IoShutdown();
        LogSinkUnregister(Log);
        PlatTimeSetClock(nullptr);
        std::filesystem::remove_all(m_native);
    }

    const char16_t* Write(const char* name, std::span<const u8> data) {
        std::ofstream file(m_native + "/" + name, std::ios::binary);
        file.write(reinterpret_cast<const char*>(data.data()), static_cast<std::streamsize>(data.size()));
        m_path = PlatPathFromNative(m_native + "/" + name);
        return m_path.c_str();
    }

    // The decode thread has the machine's own clock.
    static bool WaitFor(const std::function<bool()>& isDone) {
        for (u32 i = 0; i < 10'000; ++i) {
            if (isDone()) return true;
            SndUpdate();
            PlatSleep(1);
        }
        return false;
    }

    struct Loudness {
        f32 left, right;  // root mean square
    };
    static Loudness Play(u32 ms) {
        f64 left = 0, right = 0;
        u32 count = 0;
        for (u32 passed = 0; passed < ms; passed += 10) {
            s_ms += 10;
            SndUpdate();
            f32 samples[RATE / 100 * 2];
            PlatAudioRender(samples);
            for (u32 i = 0; i < arrsize(samples); i += 2, ++count) {
                left += f64{samples[i]} * samples[i];
                right += f64{samples[i + 1]} * samples[i + 1];
            }
        }
        return {static_cast<f32>(std::sqrt(left / count)), static_cast<f32>(std::sqrt(right / count))};
    }
    static void Advance(u32 ms) {  // without rendering
        s_ms += ms;
        SndUpdate();
    }

    static inline std::vector<std::u16string> s_log;  // errors

private:
    static void Log(ELogSeverity severity, const char16_t* text) {
        static std::mutex s_lock;  // the decode thread has errors, too
        const std::lock_guard guard(s_lock);
        if (severity >= LOG_ERROR) s_log.emplace_back(text);
    }

    static inline std::atomic<u32> s_ms = 1000;
    std::string m_native;
    std::u16string m_path;
};

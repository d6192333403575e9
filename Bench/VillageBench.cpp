/*
 * Measures the client by running it whole and reading counters around its frames. A realm server
 * runs in a forked child process, RunClient sets up the client and blocks until it exits, and a
 * callback on the update event decides when to measure and when to quit. The callback leaves its
 * numbers in s_results, and the benchmark functions read them by position. Two OpenGL functions
 * are defined here as well, which count uploaded bytes before they pass the call on. The statics
 * of WatchFrame are never reset, so one process gives one measurement.
 */
#include <GLES3/gl3.h>
#include <benchmark/benchmark.h>
#include <dlfcn.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <unistd.h>

#include <cmath>

#include "Apart.h"
#include "Base/Io.h"
#include "Base/Str.h"
#include "Client/MainCli.h"
#include "Download/DnApi.h"
#include "Event/Event.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharCli.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrPerf.h"
#include "Net/NetCli.h"
#include "OwnTime.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatFile.h"
#include "Platform/PlatSystem.h"
#include "Platform/PlatTime.h"
#include "Platform/PlatWindow.h"
#include "Realm/Realm.h"
#include "Screens/UiGameInternal.h"
#include "Settings/LoginBlock.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Setup/InInstall.h"
#include "Ui/Core/UiScreens.h"

// The whole client, as it runs without a graphics card: 1280 x 720 at the settings that it chooses itself. The times
// are the processor's for one frame in the village, among so many people: the program's own on the main thread; behind
// it all of the main thread, with what the driver does there, and all threads. Start is the time until the first
// picture stands on the screen, without that for the archive, which only the very first start unpacks.

namespace {

constexpr char16_t EMAIL[] = u"anna@example.org", CHARACTER[] = u"Anna Of The Tarn", PASSWORD[] = u"secret7";
constexpr u32 SETTLE_MS = 10'000, FRAMES = 200;

u64 s_uploaded, s_archiveTime;

// The unnamed pointer only lets the compiler deduce F. RTLD_NEXT searches the libraries after this
// program, so the driver's function is found and not the one here, which would call itself without
// end.
template <class F>
F* GetNext(F*, const char* name) {
    return reinterpret_cast<F*>(dlsym(RTLD_NEXT, name));
}

}  // namespace

// The client's calls go through these.
extern "C" void glBufferSubData(GLenum target, GLintptr offset, GLsizeiptr bytes, const void* data) {
    static const auto next = GetNext(glBufferSubData, "glBufferSubData");
    s_uploaded += static_cast<u64>(bytes);
    next(target, offset, bytes, data);
}
extern "C" void glTexSubImage2D(GLenum target, GLint level, GLint x, GLint y, GLsizei width, GLsizei height,
                                GLenum format, GLenum type, const void* pixels) {
    static const auto next = GetNext(glTexSubImage2D, "glTexSubImage2D");
    // Counts four bytes a texel whatever the format and type, so this is an estimate where texels
    // have another size: 256 x 256 counts as 262144 bytes.
    s_uploaded += static_cast<u64>(width) * static_cast<u64>(height) * 4;
    next(target, level, x, y, width, height, format, type, pixels);
}

namespace {

// ---- The realm ----

// The people of the village, and others who look like them, in rings around the square.
void Populate(World& world, u32 people) {
    MapInfo& village = world.maps[0];
    // A copy, because the loop appends to village.spawns, and growing that vector would invalidate
    // references into it. If the village already has enough people, the loop adds none.
    const std::vector<Spawn> known = village.spawns;
    for (u32 i = static_cast<u32>(known.size()); i < people; ++i) {
        Person& person = world.people.emplace_back(*known[i % known.size()].person);
        person.number = 1000 + i;
        person.color = 2 + i % 8;
        // A turn of 2.4 radians is close to the golden angle, and the root keeps the density even
        // from the middle outwards. Number 100 stands 600 units from the centre.
        const f32 turn = static_cast<f32>(i) * 2.4f, distance = 60 * std::sqrt(static_cast<f32>(i));
        Spawn& spawn = village.spawns.emplace_back(known[i % known.size()]);
        // The spawn keeps the address of its person, so the elements of world.people must stay
        // where they are while it grows.
        spawn.person = &person;
        spawn.route = {{6500 + distance * std::cos(turn), 5300 + distance * std::sin(turn)}};
        spawn.facing = turn;
    }
}

// In a process of its own that ends with this one. Answers its port.
u16 StartRealm(u32 people) {
    int ends[2];
    u16 port = 0;
    if (pipe(ends)) return 0;
    // The parent waits in read until the child writes its port. That happens after the server
    // listens and the people are in place, so the client finds a finished world. A result of 0
    // means that no port came.
    if (fork()) {
        if (read(ends[0], &port, sizeof port) != sizeof port) port = 0;
        return port;
    }
    // The loop at the end of the child never returns, so the kernel is asked to kill it when its
    // parent dies.
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    CRealm realm;
    CServer server(&realm);
    const std::string programs = std::getenv("BENCH_PROGRAMS");
    if (!realm.LoadWorld(PlatPathFromNative(programs + "/../../../Content/World").c_str(), u"") ||
        !realm.LoadGround(PlatFileRead(PlatPathFromNative(programs + "/Qz.ground").c_str())) ||
        !server.Listen({0x7F000001, 0}))
        std::_Exit(1);
    Populate(realm.world, people);
    realm.motd.clear();
    std::vector<Character>& characters = realm.accounts.Find(EMAIL)->characters;
    // Moves the wanted character to the front of the account's list. The account and the character
    // must both exist in the loaded world, since neither result is checked.
    std::swap(characters[0], *realm.accounts.Find(EMAIL)->Find(CHARACTER));
    port = realm.port = server.GetPort();
    if (write(ends[1], &port, sizeof port) != sizeof port) std::_Exit(1);
    for (;;) {
        server.Run(50);
        realm.Step();
    }
}

// ---- The client ----

f64 GetUsedByAll() {
    rusage usage;
    // User and system time of all threads in this process. The realm is a child process, so its
    // work is not included.
    getrusage(RUSAGE_SELF, &usage);
    const auto seconds = [](const timeval& time) { return static_cast<f64>(time.tv_sec) + 1e-6 * time.tv_usec; };
    return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

f64 GetTime() {
    return static_cast<f64>(PlatTimeCounter()) / PLAT_COUNTER_FREQUENCY;
}

void RunClient(void (*onUpdate)(const EventInfo&, const void*)) {
    static void (*s_onUpdate)(const EventInfo&, const void*);
    // The lambda below must convert to a plain function pointer and so cannot capture; the static
    // carries the callback to it.
    s_onUpdate = onUpdate;
    PlatMemoryKeep();
    const char* texts[IN_STRS];
    std::ranges::fill(texts, "Qz");
    InInstallInit(texts);
    DownloadSetEnabled(false);
    const u64 beforeArchive = PlatTimeCounter();
    if (!DownloadStartup()) std::_Exit(1);
    // Kept in counter ticks, the unit in which Start subtracts it.
    s_archiveTime = PlatTimeCounter() - beforeArchive;
    ParamSetFlag(PARAM_NOPATCHUI, 1);
    ParamSetFlag(PARAM_MUTE, 1);
    ParamSetString(PARAM_EMAIL, EMAIL);
    ParamSetString(PARAM_PASSWORD, PASSWORD);
    PrefStartup();
    PlatDisplaySetOffscreenSize({1280, 720});

    LoginBlock login{};
    StrCopy(login.email, EMAIL, arrsize(login.email));
    StrCopy(login.password, PASSWORD, arrsize(login.password));
    StrCopy(login.securityCharacterName, CHARACTER, arrsize(login.securityCharacterName));
    login.hasPostProcess = PrefGetFlag(PREF_FLAG_POST_PROCESS);
    login.reflections = PrefGetEnum(PREF_ENUM_REFLECTIONS);
    login.shadowQuality = PrefGetEnum(PREF_ENUM_SHADOW_QUALITY);
    login.terrainQuality = PrefGetEnum(PREF_ENUM_TERRAIN_QUALITY);
    login.textureLod = PrefGetValue(PREF_VALUE_TEXTURE_LOD);
    EventContextCreate(
        [](const EventInfo& info, const void* payload) {
            // These settings are made before MainOnCreate runs, so that it already finds the
            // window's size. The callback is registered after it.
            PrefSetFlag(PREF_FLAG_WINDOWED, true);
            PrefSetValue(PREF_VALUE_SCREEN_BORDERLESS, 0);
            PrefSetValue(PREF_VALUE_WINDOW_SIZE_X, 1280);
            PrefSetValue(PREF_VALUE_WINDOW_SIZE_Y, 720);
            MainOnCreate(info, payload);
            EventRegisterHandler(EVENT_UPDATE, s_onUpdate, 2);
        },
        {reinterpret_cast<const u8*>(&login), sizeof login}, nullptr);
    IoWaitForExit();
}

// ---- Measuring ----

void ClickPlay() {
    constexpr i32 CHILD_PLAY = 7;
    const FrameId pregame = UiGameGetScreen(GAME_CHILD_PREGAME);
    const FrameId selection = pregame ? FrameGetChild(pregame, PREGAME_CHILD_CHAR_SELECT) : 0;
    const FrameId play = selection ? FrameGetChild(selection, CHILD_PLAY) : 0;
    // Runs on each update until the character is in the world, so a screen that is not there yet,
    // or a disabled button, just means another try at the next update.
    if (!play || !FrameIsEnabled(play)) return;
    FrameSendMsg(selection, CHAR_SELECT_MSG_SELECT, CHARACTER);
    CtlBtnClick(play);
}

std::vector<f64> s_results;

void WatchFrame(const EventInfo&, const void*) {
    static u32 s_since, s_frame;
    static u64 s_draws, s_triangles;
    static f64 s_all, s_begin;
    if (!GrDeviceExists()) return;  // nor the interface
    if (!CharCliAgentGetControlled() || UiGameGetScreen(GAME_CHILD_LOADING)) return ClickPlay();
    if (!s_since) s_since = PlatTimeMs();
    if (PlatTimeMs() - s_since < SETTLE_MS) return;
    // The first call after settling takes the starting values and makes s_frame 1. The 201st call
    // makes it 201 and closes the measurement, so exactly 200 frame intervals lie between.
    if (!s_frame++) {
        OwnTimeStart();
        s_uploaded = 0;
        s_all = GetUsedByAll();
        s_begin = GetTime();
        s_draws = GrPerfGetCounter(GR_COUNTER_DRAW_CALLS, GR_PERIOD_START);
        s_triangles = GrPerfGetCounter(GR_COUNTER_TRIANGLES, GR_PERIOD_START);
    } else if (s_frame > FRAMES) {
        const OwnTime used = OwnTimeGet();
        const auto count = [](u32 counter, u64 before) {
            // Cutting the difference to 32 bits keeps it right when a 32-bit counter has wrapped:
            // from 4294967290 to 10 gives 16.
            return static_cast<f64>(static_cast<u32>(GrPerfGetCounter(counter, GR_PERIOD_START) - before));
        };
        // Village reads these by index and expects seven: own and whole main thread time, time of
        // all threads, draws, triangles, bytes, and elapsed seconds. Dividing by FRAMES makes each
        // a mean for one frame.
        s_results = {used.own,
                     used.all,
                     GetUsedByAll() - s_all,
                     count(GR_COUNTER_DRAW_CALLS, s_draws),
                     count(GR_COUNTER_TRIANGLES, s_triangles),
                     static_cast<f64>(s_uploaded),
                     GetTime() - s_begin};
        for (f64& result : s_results)
            result /= FRAMES;
        EventQuit();
    }
}

// The number is a template argument so that Play<50> is a function without parameters, as Start
// is. The realm has to be running before the client starts, because its port goes into the server
// address.
template <u32 people>
std::vector<f64> Play() {
    char16_t address[32];
    StrPrintf(address, u"127.0.0.1:%u", u32{StartRealm(people)});
    NetSetAuthServer(address);
    RunClient(WatchFrame);
    return s_results;
}

std::vector<f64> Start() {
    RunClient([](const EventInfo&, const void*) {
        // Waits for the first counted frame. The test for earlier results keeps a further update,
        // after EventQuit, from replacing them.
        if (!s_results.empty() || !GrDeviceExists() || !GrPerfGetCounter(GR_COUNTER_FRAMES, GR_PERIOD_START)) return;
        s_results = {static_cast<f64>(PlatTimeCounter() - s_archiveTime) / PLAT_COUNTER_FREQUENCY, GetUsedByAll()};
        EventQuit();
    });
    return s_results;
}

void FirstPicture(benchmark::State& state, const CApart& start) {
    std::vector<f64> results;
    for (auto _ : state) {
        results = start.Measure();
        if (results.size() != 2) return state.SkipWithError("it fails");
        state.SetIterationTime(results[0]);
    }
    state.SetLabel("processor time " + std::to_string(static_cast<u32>(results[1] * 1e3)) + " ms");
}

void Village(benchmark::State& state, const CApart& game) {
    std::vector<f64> results;
    for (auto _ : state) {
        results = game.Measure();
        if (results.size() != 7) return state.SkipWithError("it fails");
        state.SetIterationTime(results[0]);
    }
    char label[160];
    std::snprintf(
        label, sizeof label,
        "%.0f frames a second, main thread %.1f ms, all %.0f ms, %.0f draws, %.0f triangles, %.0f KB uploaded",
        1 / results[6], results[1] * 1e3, results[2] * 1e3, results[3], results[4], results[5] / 1024);
    state.SetLabel(label);
}

const CApart s_start("Start", Start);
const CApart s_village("Village", Play<14>), s_village50("Village50", Play<50>), s_village200("Village200", Play<200>);

}  // namespace

// With manual time the benchmark reports what SetIterationTime received, not the time that Measure
// took. One iteration suffices, since the village results are already means over many frames.
BENCHMARK_CAPTURE(FirstPicture, , s_start)->Name("Start/ours")->UseManualTime()->Iterations(1);
BENCHMARK_CAPTURE(Village, , s_village)->Name("Village14/ours")->UseManualTime()->Iterations(1);
BENCHMARK_CAPTURE(Village, , s_village50)->Name("Village50/ours")->UseManualTime()->Iterations(1);
BENCHMARK_CAPTURE(Village, , s_village200)->Name("Village200/ours")->UseManualTime()->Iterations(1);

/*
 * Samples the calling thread with a timer signal and shares out its processor time. OwnTimeStart
 * notes where the modules lie and starts the timer; at each signal OnSignal walks the stack with
 * Look and adds the time since the last look to s_own if the program was at work. The ranges are
 * taken once, so a library loaded later counts as neither program nor helper.
 */
#include "OwnTime.h"

#include <link.h>
#include <signal.h>
#include <time.h>
#include <ucontext.h>
#include <unistd.h>
#include <unwind.h>

#include <algorithm>
#include <cstring>

namespace {

struct Range {
    u64 first, end;
    bool Has(u64 address) const { return first <= address && address < end; }
};
Range s_program;
Range s_helpers[8];  // the C library and its kin
u32 s_helperCount;
f64 s_own, s_start, s_last;

f64 GetUsed() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<f64>(time.tv_sec) + 1e-9 * static_cast<f64>(time.tv_nsec);
}

int AddModule(dl_phdr_info* info, std::size_t, void*) {
    // Starts inside out, so a module without executable parts contains no address, and the first
    // part sets both ends.
    Range range = {~0ull, 0};
    for (u32 i = 0; i < info->dlpi_phnum; ++i) {
        const ElfW(Phdr)& part = info->dlpi_phdr[i];
        if (part.p_type != PT_LOAD || !(part.p_flags & PF_X)) continue;
        range.first = std::min<u64>(range.first, info->dlpi_addr + part.p_vaddr);
        range.end = std::max<u64>(range.end, info->dlpi_addr + part.p_vaddr + part.p_memsz);
    }
    // The loader reports the main program with an empty name.
    if (!*info->dlpi_name) s_program = range;
    // The slash and the dot keep out libraries whose names only begin alike: "/libc." does not
    // match libcrypto.
    for (const char* name : {"/libc.", "/libm.", "/libstdc++.", "/ld-linux", "linux-vdso"})
        if (std::strstr(info->dlpi_name, name) && s_helperCount < arrsize(s_helpers))
            s_helpers[s_helperCount++] = range;
    return 0;
}

struct Walk {
    u64 from;  // the signal's own frames lie above it
    bool hasBegun, isOwn;
};

// Called for each frame from the innermost outwards. Helpers are passed over, so a memcpy belongs
// to its caller: to the program if that called it, to nobody here if a driver did. If no frame
// decides, isOwn stays false.
_Unwind_Reason_Code Look(_Unwind_Context* context, void* argument) {
    Walk& walk = *static_cast<Walk*>(argument);
    const u64 address = _Unwind_GetIP(context);
    walk.hasBegun |= address == walk.from;
    if (!walk.hasBegun) return _URC_NO_REASON;
    for (u32 i = 0; i < s_helperCount; ++i)
        if (s_helpers[i].Has(address)) return _URC_NO_REASON;
    walk.isOwn = s_program.Has(address);
    return _URC_END_OF_STACK;
}

void OnSignal(int, siginfo_t*, void* context) {
    // Read before the walk, so that the cost of the walk is not added to s_own.
    const f64 used = GetUsed();
    Walk walk = {static_cast<u64>(static_cast<ucontext_t*>(context)->uc_mcontext.gregs[REG_RIP]), false, false};
    _Unwind_Backtrace(Look, &walk);
    if (walk.isOwn) s_own += used - s_last;
    s_last = GetUsed();  // the look itself counts for nobody
}

}  // namespace

void OwnTimeStart() {
    dl_iterate_phdr(AddModule, nullptr);
    struct sigaction action = {};
    action.sa_sigaction = OnSignal;
    action.sa_flags = SA_SIGINFO | SA_RESTART;
    // Must come before the timer starts, since an unhandled SIGPROF ends the process.
    sigaction(SIGPROF, &action, nullptr);
    sigevent event = {};
    event.sigev_notify = SIGEV_THREAD_ID;
    event.sigev_signo = SIGPROF;
    event._sigev_un._tid = gettid();
    timer_t timer;
    timer_create(CLOCK_MONOTONIC, &event, &timer);
    s_start = s_last = GetUsed();
    // First signal after a millisecond, then one each millisecond. A first value of zero would
    // leave the timer off.
    const itimerspec every = {{0, 1'000'000}, {0, 1'000'000}};
    timer_settime(timer, 0, &every, nullptr);
}

OwnTime OwnTimeGet() {
    return {s_own, GetUsed() - s_start};
}

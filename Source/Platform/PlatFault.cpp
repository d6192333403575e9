/*
 * Turns faults, aborts and time limits into decisions of the program. OnFault describes the fault
 * and asks the filter of the thread's innermost guard, or the program's own when there is no
 * guard; then it goes on, jumps back into PlatGuardRun, or ends the process. For a report each
 * thread walks its own stack and names the functions; other threads are made to do so by a signal.
 * Since this may run inside a handler with a damaged heap, memory comes from mmap and names go
 * into fixed buffers.
 */
#include "Platform/PlatFault.h"

#include <dlfcn.h>
#include <elf.h>
#include <errno.h>
#include <fcntl.h>
#include <pthread.h>
#include <setjmp.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/uio.h>
#include <sys/wait.h>
#include <time.h>
#include <ucontext.h>
#include <unistd.h>
#include <unwind.h>

#include <atomic>
#include <cstdio>
#include <cstring>

extern "C" const char __ehdr_start;  // the linker's name for the first byte of the program

namespace {

constexpr std::size_t FAULT_STACK_BYTES = 64 * 1024;
constexpr u32 MAX_FRAMES = sizeof PlatThreadState::frame / sizeof(PlatStackFrame);
constexpr u64 NEAR_STACK_BYTES = 64 * 1024;

constexpr int FAULT_SIGNALS[] = {SIGSEGV, SIGBUS, SIGILL, SIGFPE, SIGTRAP, SIGABRT};
int LimitSignal() {
    return SIGRTMIN + 1;
}
int FreezeSignal() {
    return SIGRTMIN + 2;
}

// Lives in the stack frame of PlatGuardRun, linked from the innermost guard outwards. `timer` has
// a value only when isLimited is true.
struct Guard {
    Guard* outer;
    PlatFaultFilter filter;
    timer_t timer;
    bool isLimited;
    sigjmp_buf place;
};
thread_local Guard* t_guard;
PlatFaultFilter s_filter;

// SA_ONSTACK lets a handler run when the thread's stack is used up. SA_NODEFER keeps the signal
// open meanwhile, so that a fault inside a filter reaches OnFault again.
void SetHandler(int signal, void (*handler)(int, siginfo_t*, void*)) {
    struct sigaction action = {};
    action.sa_sigaction = handler;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER | SA_RESTART;
    sigaction(signal, &action, nullptr);
}

void RegistersFrom(const ucontext_t& context, PlatRegisters* registers) {
    constexpr int PLACES[PLAT_REGISTERS] = {REG_RAX, REG_RBX, REG_RCX, REG_RDX, REG_RSI, REG_RDI,
                                            REG_R8,  REG_R9,  REG_R10, REG_R11, REG_R12, REG_R13,
                                            REG_R14, REG_R15, REG_RIP, REG_RSP, REG_RBP, REG_EFL};
    for (u32 i = 0; i < PLAT_REGISTERS; ++i)
        registers->value[i] = static_cast<u64>(context.uc_mcontext.gregs[PLACES[i]]);
}

PlatFault Describe(int signal, const siginfo_t& info, const ucontext_t& context) {
    PlatFault fault = {};
    RegistersFrom(context, &fault.registers);
    fault.instruction = fault.registers.value[PLAT_RIP];
    switch (signal) {
        case SIGTRAP:
            fault.code = PLAT_FAULT_BREAKPOINT;
            // Only the description is set back. For a breakpoint at 0x1000 the context says 0x1001
            // and the report 0x1000, so returning from the handler goes on behind the breakpoint.
            fault.registers.value[PLAT_RIP] = --fault.instruction;  // the system names the next one
            break;
        case SIGSEGV:
        case SIGBUS: {
            // The system doesn't know the address when it isn't one that could exist.
            fault.address = info.si_code == SI_KERNEL ? ~u64{0} : reinterpret_cast<u64>(info.si_addr);
            fault.isWrite = context.uc_mcontext.gregs[REG_ERR] & 2;
            // Everything near the stack pointer is there, unless the stack has come to its end.
            const u64 stack = fault.registers.value[PLAT_RSP];
            // With the stack pointer at 0x7ffe0000, 0x7ffdfff8 is near and null isn't. The unknown
            // address ~0 wraps round to 0xffff in the first sum, so it counts as a bad access.
            const bool isNear = fault.address + NEAR_STACK_BYTES >= stack && fault.address < stack + NEAR_STACK_BYTES;
            fault.code = isNear ? PLAT_FAULT_STACK : PLAT_FAULT_ACCESS;
            break;
        }
        case SIGILL:
            fault.code = PLAT_FAULT_ILLEGAL;
            break;
        case SIGFPE:
            fault.code = PLAT_FAULT_ARITHMETIC;
            break;
        default:
            fault.code = PLAT_FAULT_ABORT;
            break;
    }
    return fault;
}

void OnFault(int signal, siginfo_t* info, void* context) {
    const int lastError = errno;
    ucontext_t& place = *static_cast<ucontext_t*>(context);
    const PlatFault fault = Describe(signal, *info, place);
    // After a call through a bad pointer a stack walk can only begin at the caller.
    u64 caller;
    // A jump to nowhere faults at the address of the instruction itself. The return address is
    // read through the system, as the stack pointer may be bad too; `fault` keeps the registers as
    // they were.
    if (fault.code == PLAT_FAULT_ACCESS && fault.address == fault.instruction &&
        PlatMemoryRead(fault.registers.value[PLAT_RSP], &caller, sizeof caller)) {
        place.uc_mcontext.gregs[REG_RIP] = static_cast<greg_t>(caller);
        place.uc_mcontext.gregs[REG_RSP] += sizeof caller;
    }
    Guard* const guard = t_guard;
    // A guard without a filter doesn't pass the question on to s_filter: the fault just ends its
    // PlatGuardRun.
    const PlatFaultFilter filter = guard ? guard->filter : s_filter;
    EPlatFilter answer = PLAT_FILTER_LEAVE;
    if (filter) {
        if (guard) t_guard = guard->outer;  // where a fault of the filter itself goes
        answer = filter(fault);
        t_guard = guard;
    }
    // Only a breakpoint can be continued, because the context already points behind it. For other
    // faults this answer counts as leaving.
    if (answer == PLAT_FILTER_CONTINUE && fault.code == PLAT_FAULT_BREAKPOINT) {
        errno = lastError;
        return;
    }
    if (guard) siglongjmp(guard->place, 1);
    if (filter) _exit(1);
    ::signal(signal, SIG_DFL);  // the same happens again at once, and the system deals with it
    if (signal == SIGTRAP) raise(signal);
}

// The timer's signal can come after its guard has gone, so the pointer is only compared with the
// thread's guards and not followed until it is found among them.
void OnLimit(int, siginfo_t* info, void*) {
    Guard* const limited = static_cast<Guard*>(info->si_value.sival_ptr);
    for (Guard* guard = t_guard; guard; guard = guard->outer)
        if (guard == limited) siglongjmp(limited->place, 1);
}

// The stack that handlers run on.
class CFaultStack {
public:
    CFaultStack() {
        stack_t old;
        if (sigaltstack(nullptr, &old) || !(old.ss_flags & SS_DISABLE)) return;  // a sanitizer has set one
        m_pages = PlatPagesAlloc(FAULT_STACK_BYTES);
        if (!m_pages) return;
        stack_t stack = {};
        stack.ss_sp = m_pages;
        stack.ss_size = FAULT_STACK_BYTES;
        sigaltstack(&stack, nullptr);
    }
    ~CFaultStack() {
        if (!m_pages) return;
        stack_t none = {};
        none.ss_flags = SS_DISABLE;
        sigaltstack(&none, nullptr);
        PlatPagesFree(m_pages, FAULT_STACK_BYTES);
    }
    // Does nothing itself: a thread_local object is constructed when the thread first uses it, and
    // this call is that use.
    void Use() {}

private:
    void* m_pages = nullptr;
};
thread_local CFaultStack t_faultStack;

// ---- Names of functions ----

// The program's own table of symbols also has the functions that no other file can see.
struct SymbolTable {
    const Elf64_Sym* symbols = nullptr;
    std::size_t count = 0;
    const char* names = nullptr;
    u64 base = 0;
};
SymbolTable ReadSymbols() {
    SymbolTable table;
    const int file = open("/proc/self/exe", O_RDONLY | O_CLOEXEC);
    struct stat info;
    if (file < 0 || fstat(file, &info)) return table;
    void* pages = mmap(nullptr, static_cast<std::size_t>(info.st_size), PROT_READ, MAP_PRIVATE, file, 0);
    close(file);
    if (pages == MAP_FAILED) return table;
    const char* bytes = static_cast<const char*>(pages);
    const Elf64_Ehdr* head = static_cast<const Elf64_Ehdr*>(pages);
    const Elf64_Shdr* sections = reinterpret_cast<const Elf64_Shdr*>(bytes + head->e_shoff);
    for (u32 i = 0; i < head->e_shnum; ++i) {
        if (sections[i].sh_type != SHT_SYMTAB) continue;
        table.symbols = reinterpret_cast<const Elf64_Sym*>(bytes + sections[i].sh_offset);
        table.count = sections[i].sh_size / sizeof(Elf64_Sym);
        table.names = bytes + sections[sections[i].sh_link].sh_offset;
        // Values in a position independent program count from its load address: 0x1240 with a base
        // of 0x555555554000 is 0x555555555240. Otherwise they are addresses already.
        table.base = head->e_type == ET_DYN ? PlatProgramBase() : 0;
    }
    return table;
}

const char* FindSymbol(u64 address, u64* start) {
    static SymbolTable table;
    if (!table.symbols) table = ReadSymbols();
    for (std::size_t i = 0; i < table.count; ++i) {
        const Elf64_Sym& symbol = table.symbols[i];
        const u64 from = symbol.st_value + table.base;
        if (ELF64_ST_TYPE(symbol.st_info) != STT_FUNC || address < from || address >= from + symbol.st_size) continue;
        *start = from;
        return table.names + symbol.st_name;
    }
    // The dynamic linker knows the exported functions of shared libraries. Without a name, `start`
    // becomes the library's load address, so the offset still leads to the place.
    Dl_info info;
    if (!dladdr(reinterpret_cast<void*>(address), &info)) return nullptr;
    *start = reinterpret_cast<u64>(info.dli_sname ? info.dli_saddr : info.dli_fbase);
    if (info.dli_sname) return info.dli_sname;
    const char* const slash = std::strrchr(info.dli_fname, '/');  // better than nothing: the library
    return slash ? slash + 1 : info.dli_fname;
}

// Names such as "_ZN6TArrayIjE3AddERKj" become "TArray::Add". The C++ library's own function for it would
// need the heap. What it can't read stays as it is.
class CNameReader {
public:
    CNameReader(const char* mangled, char* out, u32 chars) : m_at(mangled), m_out(out), m_end(out + chars - 1) {}

    // In "_ZN6TArrayIjE3AddERKj" N opens a nested name, 6 letters give "TArray", IjE is skipped, 3
    // letters give "::Add", and E ends it before the parameters. After false the buffer may hold a
    // part.
    bool Read() {
        if (std::strncmp(m_at, "_Z", 2)) return false;
        m_at += 2;
        if (*m_at == 'L') ++m_at;  // known in its own file only
        const bool isNested = *m_at == 'N';
        if (isNested) ++m_at;
        while (*m_at == 'K' || *m_at == 'V' || *m_at == 'L' || *m_at == 'R' || *m_at == 'O')
            ++m_at;
        for (;;) {
            if (*m_at == 'L') ++m_at;
            if (*m_at >= '0' && *m_at <= '9') {
                ReadWord();
            } else if (*m_at == 'S' && m_at[1] == 't') {
                Put("std", 3);
                m_at += 2;
            } else if (*m_at == 'C' || *m_at == 'D') {  // constructor, destructor
                // These repeat the last word, which is saved because Put replaces m_last:
                // "_ZN3FooD1Ev" gives "Foo", then "::~", then "Foo" joined to it.
                if (!m_last) return false;
                const char* const name = m_last;
                const u32 length = m_lastLength;
                Put(*m_at == 'D' ? "~" : "", *m_at == 'D');
                if (*m_at == 'D') m_isJoined = true;
                Put(name, length);
                m_at += 2;
            } else {
                return false;  // operators and what is rarer
            }
            if (*m_at == 'I' && !SkipArguments()) return false;
            if (!isNested || *m_at == 'E') return true;
        }
    }

private:
    u32 ReadNumber() {
        u32 number = 0;
        while (*m_at >= '0' && *m_at <= '9' && number < 10000)
            number = number * 10 + static_cast<u32>(*m_at++ - '0');
        return number;
    }
    void ReadWord() {
        const u32 length = ReadNumber();
        // The word for an unnamed namespace is left out: "_ZN12_GLOBAL__N_17OnFaultE" becomes
        // "OnFault".
        if (std::strncmp(m_at, "_GLOBAL__N_", 11)) Put(m_at, length);
        for (u32 i = 0; i < length && *m_at; ++i)
            ++m_at;
    }
    void Put(const char* text, u32 length) {
        if (m_isStarted && !m_isJoined && length) PutChars("::", 2);
        m_isJoined = false;
        m_isStarted |= length != 0;
        m_last = text;
        m_lastLength = length;
        PutChars(text, length);
    }
    void PutChars(const char* text, u32 length) {
        while (length-- && *text && m_out < m_end)
            *m_out++ = *text++;
        *m_out = 0;
    }
    // Counts the letters that open something, so that an inner 'E' doesn't end the list of
    // arguments early.
    bool SkipArguments() {
        u32 depth = 0;
        do {
            switch (*m_at) {
                case 0:
                    return false;
                case 'I':
                case 'N':
                case 'X':
                case 'L':
                case 'J':
                case 'F':
                    ++depth;
                    ++m_at;
                    break;
                case 'E':
                    --depth;
                    ++m_at;
                    break;
                default:
                    // A word is passed over by its length, so its letters don't count: in "I3FooE"
                    // the F opens nothing.
                    if (*m_at >= '1' && *m_at <= '9') {
                        for (u32 length = ReadNumber(); length && *m_at; --length)
                            ++m_at;
                    } else {
                        ++m_at;
                    }
            }
        } while (depth);
        return true;
    }

    const char* m_at;
    char* m_out;
    char* m_end;
    const char* m_last = nullptr;
    u32 m_lastLength = 0;
    bool m_isStarted = false;
    bool m_isJoined = false;
};

// `inside` selects the function, `address` gives the offset. When a function at 0x1000 with 0x40
// bytes ends in a call, the return address 0x1040 is already outside, but 0x103f finds it and the
// name ends in "+0x40".
void NameFunction(u64 address, u64 inside, PlatStackFrame* frame) {
    u64 start;
    const char* symbol = FindSymbol(inside, &start);
    if (!symbol) return;
    constexpr u32 CHARS = sizeof frame->name - 12;
    if (!CNameReader(symbol, frame->name, CHARS).Read()) std::snprintf(frame->name, CHARS, "%s", symbol);
    const std::size_t length = std::strlen(frame->name);
    std::snprintf(frame->name + length, sizeof frame->name - length, "+0x%x", static_cast<u32>(address - start));
}

struct Walk {
    PlatThreadState* state;
    u64 start;  // frames before this place are the report's own
    bool isStarted;
};

// The caller sees to it that there is room. The frame is counted before its name is searched, so a
// fault in the search doesn't lose it.
void AddFrame(PlatThreadState* state, u64 instruction, u64 inside, u64 stackPointer) {
    PlatStackFrame& frame = state->frame[state->frames++];
    frame.instruction = instruction;
    frame.stackPointer = stackPointer;
    frame.name[0] = 0;
    NameFunction(instruction, inside, &frame);
}

_Unwind_Reason_Code OnFrame(_Unwind_Context* context, void* argument) {
    Walk& walk = *static_cast<Walk*>(argument);
    int isExact = 0;  // else the address is the one behind a call, perhaps in the next function already
    const u64 instruction = _Unwind_GetIPInfo(context, &isExact);
    // The unwinder begins in the report's own functions. If no frame stands at `start`, nothing is
    // added and PlatStackWalk tries another way.
    walk.isStarted |= instruction == walk.start;
    if (!walk.isStarted) return _URC_NO_REASON;
    if (!instruction) return _URC_END_OF_STACK;
    AddFrame(walk.state, instruction, isExact ? instruction : instruction - 1, _Unwind_GetCFA(context));
    return walk.state->frames < MAX_FRAMES ? _URC_NO_REASON : _URC_END_OF_STACK;
}

// Damaged stacks lead the unwinder astray, so that it may fault: then the frames up to there remain.
void WalkFrom(PlatThreadState* state, u64 start) {
    Walk walk = {state, start, false};
    PlatGuardRun([](void* argument) { _Unwind_Backtrace(OnFrame, argument); }, &walk, nullptr);
}

// ---- Stopping threads ----
std::atomic<i32> s_freezeId;  // the thread that is asked to stop; negative when it has heard
std::atomic<PlatThreadState*> s_freezeState;
std::atomic<bool> s_isFrozen;

void OnFreeze(int, siginfo_t*, void* context) {
    const int lastError = errno;
    i32 id = gettid();
    // Takes the request only if it is still for this thread. A signal that arrives after
    // PlatThreadFreeze has given up finds 0 and changes nothing.
    if (s_freezeId.compare_exchange_strong(id, -id)) {
        PlatThreadState* const state = s_freezeState;
        RegistersFrom(*static_cast<ucontext_t*>(context), &state->registers);
        PlatStackWalk(state);
        s_freezeId = 0;
        while (s_isFrozen)
            usleep(1000);
    }
    errno = lastError;
}

constexpr int RERUN_FILE = 3;

}  // namespace

// True when `proc` came back by itself, false when a fault or the limit cut it short. The jump out
// runs no destructors, so locks and memory that `proc` holds then stay taken.
bool PlatGuardRun(void (*proc)(void* argument), void* argument, PlatFaultFilter filter, u32 limitMs) {
    Guard guard;
    guard.outer = t_guard;
    guard.filter = filter;
    guard.isLimited = false;
    if (limitMs) {
        SetHandler(LimitSignal(), OnLimit);
        sigevent event = {};
        event.sigev_notify = SIGEV_THREAD_ID;
        event.sigev_signo = LimitSignal();
        event.sigev_value.sival_ptr = &guard;
        // The signal has to reach this very thread: its guards are in a thread_local list, and it
        // can only jump within its own stack.
        event._sigev_un._tid = gettid();
        itimerspec time = {};
        time.it_value.tv_sec = limitMs / 1000;
        // 2500 ms become 2 s and 500'000'000 ns. it_interval stays 0, so the timer runs out once.
        time.it_value.tv_nsec = limitMs % 1000 * 1'000'000;
        guard.isLimited = !timer_create(CLOCK_MONOTONIC, &event, &guard.timer);
        if (guard.isLimited) timer_settime(guard.timer, 0, &time, nullptr);
    }
    // Comes back a second time, with 1, from siglongjmp. The signal mask needn't be saved, since
    // the handlers block nothing.
    const bool isWhole = !sigsetjmp(guard.place, 0);
    if (isWhole) {
        t_guard = &guard;
        proc(argument);
    }
    // Unlinked before the timer is deleted: if it runs out in between, OnLimit no longer finds the
    // guard and doesn't jump back here.
    t_guard = guard.outer;
    if (guard.isLimited) timer_delete(guard.timer);
    return isWhole;
}

// Handlers count for the whole process, but the fault stack only for the calling thread; other
// threads need PlatFaultThreadStart for a stack overflow to be handled.
void PlatFaultStart(PlatFaultFilter filter) {
    PlatFaultThreadStart();
    s_filter = filter;
    for (const int signal : FAULT_SIGNALS)
        SetHandler(signal, OnFault);
}

void PlatFaultThreadStart() {
    t_faultStack.Use();
}

// Each offset is 8 times the register's index in RegistersFrom, so both orders must change
// together: RIP is 14 there and 112 here. rax is stored first, serves as scratch and is loaded
// again at the end.
[[gnu::naked]] void PlatRegistersRead(PlatRegisters*) {
    // rdi is the argument; what the call itself has changed is put right: the stack pointer and the place.
    asm("mov %rax, 0(%rdi); mov %rbx, 8(%rdi); mov %rcx, 16(%rdi); mov %rdx, 24(%rdi)\n"
        "mov %rsi, 32(%rdi); mov %rdi, 40(%rdi); mov %r8, 48(%rdi); mov %r9, 56(%rdi)\n"
        "mov %r10, 64(%rdi); mov %r11, 72(%rdi); mov %r12, 80(%rdi); mov %r13, 88(%rdi)\n"
        "mov %r14, 96(%rdi); mov %r15, 104(%rdi)\n"
        "mov (%rsp), %rax; mov %rax, 112(%rdi); lea 8(%rsp), %rax; mov %rax, 120(%rdi)\n"
        "mov %rbp, 128(%rdi); pushfq; pop %rax; mov %rax, 136(%rdi); mov 0(%rdi), %rax; ret");
}

// Needs the registers filled in and has to run on the thread they belong to, since the unwinder
// starts from the current stack.
void PlatStackWalk(PlatThreadState* state) {
    state->id = gettid();
    state->frames = 0;
    const u64 instruction = state->registers.value[PLAT_RIP];
    const u64 stack = state->registers.value[PLAT_RSP];
    WalkFrom(state, instruction);
    if (state->frames) return;
    // The place isn't code, as after a call through a bad pointer. The caller's address lies on the stack.
    AddFrame(state, instruction, instruction, stack);
    u64 caller;
    if (PlatMemoryRead(stack, &caller, sizeof caller)) WalkFrom(state, caller);
}

// False when the thread is this one, is gone, or hasn't heard within about a second. After true it
// stands still until PlatThreadsThaw, perhaps holding the heap's lock, so the caller mustn't
// allocate meanwhile.
bool PlatThreadFreeze(i32 id, PlatThreadState* state) {
    if (id == gettid()) return false;  // nobody would be left to thaw it
    SetHandler(FreezeSignal(), OnFreeze);
    // s_freezeId is set last, because it lets the handler go on: by then the state must be in
    // place and s_isFrozen true.
    s_isFrozen = true;
    s_freezeState = state;
    s_freezeId = id;
    if (tgkill(getpid(), id, FreezeSignal())) {
        s_freezeId = 0;
        return false;
    }
    for (u32 ms = 0; ms < 1000 && s_freezeId == id; ++ms)
        usleep(1000);
    i32 unheard = id;
    // Takes the request back in one step. If that fails, the thread has heard it and may still be
    // writing to `state`, so it is waited for.
    if (s_freezeId.compare_exchange_strong(unheard, 0)) return false;
    while (s_freezeId)
        usleep(100);
    return true;
}

void PlatThreadsThaw() {
    s_isFrozen = false;
}

// The system copies the bytes, so a bad address gives an error instead of a fault. A range that is
// readable only in part counts as a failure.
bool PlatMemoryRead(u64 address, void* buffer, u32 bytes) {
    const iovec to = {buffer, bytes};
    const iovec from = {reinterpret_cast<void*>(address), bytes};
    return process_vm_readv(getpid(), &to, 1, &from, 1, 0) == static_cast<ssize_t>(bytes);
}

i32 PlatProcessId() {
    return getpid();
}

u64 PlatProgramBase() {
    return reinterpret_cast<u64>(&__ehdr_start);
}

void* PlatPagesAlloc(std::size_t bytes) {
    void* pages = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    return pages == MAP_FAILED ? nullptr : pages;
}

void PlatPagesFree(void* pages, std::size_t bytes) {
    munmap(pages, bytes);
}

bool PlatFileAppend(const char* nativePath, const void* data, u32 bytes) {
    const int file = open(nativePath, O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
    if (file < 0) return false;
    const bool isWhole = write(file, data, bytes) == static_cast<ssize_t>(bytes);
    return !close(file) && isWhole;
}

// Hands `data` to a new run of the program, which gets it from PlatRerunData, and waits. True only
// for exit code 0.
bool PlatRerun(const char* argument, const void* data, u32 bytes) {
    const int file = memfd_create("report", MFD_CLOEXEC);
    if (file < 0) return false;
    if (write(file, data, bytes) != static_cast<ssize_t>(bytes)) {
        close(file);
        return false;
    }
    const pid_t child = _Fork();  // unlike fork it takes no locks
    if (!child) {
        // dup2 gives a descriptor that survives execve, but does nothing when both numbers are
        // equal; then the close-on-exec flag has to be cleared.
        if (dup2(file, RERUN_FILE) < 0) _exit(1);
        if (file == RERUN_FILE) fcntl(file, F_SETFD, 0);
        close_range(RERUN_FILE + 1, ~0u, 0);
        for (const int signal : FAULT_SIGNALS)
            ::signal(signal, SIG_DFL);
        sigset_t none;
        sigemptyset(&none);
        // A new program inherits the signal mask, so what this thread has blocked would stay
        // blocked there.
        sigprocmask(SIG_SETMASK, &none, nullptr);
        char program[] = "/proc/self/exe";
        char* const arguments[] = {program, const_cast<char*>(argument), nullptr};
        execve(program, arguments, environ);
        _exit(1);
    }
    close(file);
    int status = 0;
    while (child > 0 && waitpid(child, &status, 0) < 0 && errno == EINTR) {
    }
    return child > 0 && WIFEXITED(status) && !WEXITSTATUS(status);
}

// Null unless descriptor 3 holds exactly `bytes` bytes, as PlatRerun leaves them. The mapping
// stays until the process ends or the caller unmaps it.
const void* PlatRerunData(u32 bytes) {
    struct stat info;
    if (fstat(RERUN_FILE, &info) || info.st_size != static_cast<off_t>(bytes)) return nullptr;
    void* data = mmap(nullptr, bytes, PROT_READ, MAP_PRIVATE, RERUN_FILE, 0);
    return data == MAP_FAILED ? nullptr : data;
}

void PlatCoreDump() {
    rlimit limit;
    if (getrlimit(RLIMIT_CORE, &limit) || !limit.rlim_cur) return;
    // A copy of the process aborts in place of this one, so the memory is dumped as it is now and
    // the program can go on.
    const pid_t copy = _Fork();
    if (!copy) {
        ::signal(SIGABRT, SIG_DFL);
        raise(SIGABRT);
        _exit(1);
    }
    if (copy > 0) waitpid(copy, nullptr, 0);
}

// Runs no atexit functions or static destructors, and unwritten stdio buffers are lost.
void PlatProcessEnd(i32 exitCode) {
    _exit(exitCode);
}

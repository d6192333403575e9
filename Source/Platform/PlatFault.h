#pragma once
#include "Base/Types.h"

// What goes wrong in the processor: bad memory accesses, stack overflows, breakpoints. A procedure can run
// under a guard that outlives its faults; everything else reaches the program's own handler, which reports.
//
//   if (!PlatGuardRun(BindLibrary, &binding, nullptr)) LogMsg(LOG_ERROR, "...");

enum EPlatFault : u32 {
    PLAT_FAULT_BREAKPOINT = 0x80000003,
    PLAT_FAULT_ACCESS = 0xC0000005,
    PLAT_FAULT_ILLEGAL = 0xC000001D,
    PLAT_FAULT_ARITHMETIC = 0xC0000094,
    PLAT_FAULT_STACK = 0xC00000FD,
    PLAT_FAULT_ABORT = 0xC0000409,  // the C library gave up, as it does for a damaged heap
};

enum EPlatRegister : u32 {
    PLAT_RAX,
    PLAT_RBX,
    PLAT_RCX,
    PLAT_RDX,
    PLAT_RSI,
    PLAT_RDI,
    PLAT_R8,
    PLAT_R9,
    PLAT_R10,
    PLAT_R11,
    PLAT_R12,
    PLAT_R13,
    PLAT_R14,
    PLAT_R15,
    PLAT_RIP,
    PLAT_RSP,
    PLAT_RBP,
    PLAT_EFLAGS,
    PLAT_REGISTERS,
};
struct PlatRegisters {
    u64 value[PLAT_REGISTERS] = {};
};

struct PlatFault {
    u32 code;
    bool isWrite;     // of a bad memory access
    u64 instruction;  // the address of the instruction itself
    u64 address;      // that it could not reach
    PlatRegisters registers;
};

// ---- Guards ----
enum EPlatFilter : i32 {
    PLAT_FILTER_LEAVE = 1,      // end the guarded procedure where it stands
    PLAT_FILTER_CONTINUE = -1,  // go on behind the instruction; for breakpoints only
};
// Runs on a small stack of its own, inside the failed thread.
using PlatFaultFilter = EPlatFilter (*)(const PlatFault& fault);

// True when the procedure ran to its end; false when it was left, without its destructors. No filter leaves
// at every fault, a limit also when the time has run out. Guards nest.
// A limit stops code that can't be trusted to end, as after damage to the heap.
constexpr u32 PLAT_NO_LIMIT = 0;
bool PlatGuardRun(void (*proc)(void* argument), void* argument, PlatFaultFilter filter, u32 limitMs = PLAT_NO_LIMIT);

// For faults outside of every guard, from now on. After the filter the process ends with exit code 1, unless
// it answers PLAT_FILTER_CONTINUE. Called by the program's entry only: tests under a sanitizer keep its own.
void PlatFaultStart(PlatFaultFilter filter);
// Every thread that may overflow its stack calls this first; those of PlatThread.h do.
void PlatFaultThreadStart();

// ---- Looking into a thread ----
struct PlatStackFrame {
    u64 instruction;   // or the one behind the call that the thread is in
    u64 stackPointer;  // there
    char name[112];    // of the function, as "CArray::Add+0x12"; empty when nobody knows
};
struct PlatThreadState {
    i32 id;  // the kernel's number
    PlatRegisters registers;
    u32 frames;
    PlatStackFrame frame[100];
};

void PlatRegistersRead(PlatRegisters* registers);
// The same, but at the place that called the function in which this stands.
[[gnu::always_inline]] inline void PlatRegistersOfCaller(PlatRegisters* registers) {
    PlatRegistersRead(registers);
    u64* const frame = static_cast<u64*>(__builtin_frame_address(0));
    registers->value[PLAT_RIP] = frame[1];
    registers->value[PLAT_RSP] = reinterpret_cast<u64>(frame + 2);
    registers->value[PLAT_RBP] = frame[0];
}
// Fills in the frames of the calling thread from the place in state->registers on; also through a fault.
void PlatStackWalk(PlatThreadState* state);

// Stops another thread, by the kernel's number, and fills in its state. False when it doesn't stop within a
// second. Until the thaw the caller must not wait for a lock that the thread may hold.
bool PlatThreadFreeze(i32 id, PlatThreadState* state);
void PlatThreadsThaw();

// ---- What still works in a failed process ----
bool PlatMemoryRead(u64 address, void* buffer, u32 bytes);  // false when it can't be read whole; never faults
i32 PlatProcessId();
u64 PlatProgramBase();                    // where the program is loaded
void* PlatPagesAlloc(std::size_t bytes);  // zeroed, not from the heap; null when there is none
void PlatPagesFree(void* pages, std::size_t bytes);
bool PlatFileAppend(const char* nativePath, const void* data, u32 bytes);  // creates the file when it's missing

// Starts this program once more, with one argument and a copy of the data, and waits for its end.
bool PlatRerun(const char* argument, const void* data, u32 bytes);
const void* PlatRerunData(u32 bytes);  // in that other process; null when it wasn't started so

void PlatCoreDump();                             // when the user's limits ask for one; the process goes on
[[noreturn]] void PlatProcessEnd(i32 exitCode);  // at once, without exit handlers

/*
 * Turns failed assertions, faults and deadlock checks into a text report appended to a log file,
 * and hands the first two to a second process of the program that shows a dialog. ErrStart
 * prepares names, log path and hooks beforehand. BeginReport then admits one thread, CreateWork
 * gets the memory, and the writers run one after another through Section, appending to the same
 * text, so that a failing writer costs its own part. Registers and stack frames have to be in the
 * Work before WriteThread describes them.
 */
#include "Base/ErrReport.h"

#include <atomic>
#include <cstdio>

#include "Base/Log.h"
#include "Base/OsTime.h"
#include "Base/Path.h"
#include "Base/Prop.h"
#include "Base/Str.h"
#include "Base/Thread.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatMessage.h"
#include "Platform/PlatSystem.h"
#include "Platform/PlatTime.h"

namespace {

// As the sole argument it makes ErrStart show a report instead of preparing the program for its
// own.
constexpr const char* SHOW_REPORT = "--show-report";
constexpr u32 SECTION_LIMIT_MS = 5000;
constexpr u32 MAX_SECTIONS_BYTES = 0x10000;

// Holds pointers, so a text given to ErrSetText has to outlive the last report. FinishReport
// copies each into a slot of 512 bytes.
const char* s_texts[ERR_TEXTS] = {
    "&Send report to Halcyra",
    "Don't send",
    "A serious error has occurred that prevents the program from continuing to run; however, your help can help "
    "prevent this error from occurring in the future by reporting the error to Halcyra. Please press the send button "
    "to report this error.",
    ("Your assistance in tracking this error is greatly appreciated, and your email address will not be used for any "
     "purpose other than in relation to this error report."),
    "&Please enter any notes you think might be helpful to solving this problem.",
    "&Include email reply address",
    "Your error log has been sent to Halcyra. Your help is appreciated!",
    "An error prevented your email from being sent to Halcyra!",
    "Cancel send:%u",
    "Sho&w details >>",
};

// All of this is prepared while the heap can be trusted.
bool s_isStarted = false;
ErrDialog s_dialog;
char s_program[64];
char s_logFile[1024];  // as the system names it
char16_t s_baseFolder[PATH_CHARS];
char s_replyAddress[128];
char s_sections[MAX_SECTIONS_BYTES];
// Counts claimed bytes, not filled ones: a report may come between the claim and the copy. Bytes
// still missing are zero then, and Put drops zeros.
std::atomic<u32> s_sectionsUsed{0};

// ---- One report at a time ----
thread_local constinit u8 t_self = 0;
// Points to the t_self of the reporting thread, whose address is unique among living threads; null
// while nobody reports.
std::atomic<u8*> s_reporter{nullptr};
bool s_isInSection = false;  // of the reporting thread

// Waits until no other thread reports, then makes this one the reporter. A failed exchange puts
// the holder into `other`, so that goes back to null before the next try. ErrExceptionFilter and
// ErrDeadlockReport clear s_reporter at their end, while ErrFatalReport ends the process.
void BeginReport() {
    for (u8* other = nullptr; !s_reporter.compare_exchange_weak(other, &t_self); other = nullptr) {
        // This thread holds s_reporter itself, so waiting for it to be cleared would never end.
        if (other == &t_self) {                   // failed while reporting
            if (s_isInSection) __builtin_trap();  // the guard ends the section
            PlatProcessEnd(1);
        }
        PlatSleep(10);  // most often the other one ends the program
    }
}

// ---- Writing ----
struct Work {
    ErrReport report;
    PlatThreadState thread;
    char16_t threadName[16];
    // When false, WriteRegisters leaves out the memory around the registers' values.
    bool hasMemory;
};

// Appends until the report is full and drops the rest. Zero bytes are left out, and a line feed
// without a carriage return before it becomes a space, so "a\nb" stays one line as "a b". The
// check looks at the report's last byte, so CR and LF may come in separate calls.
void Put(ErrReport& report, const char* text, u32 bytes) {
    for (u32 i = 0; i < bytes && report.used < ERR_TEXT_BYTES; ++i) {
        const bool isBare = text[i] == '\n' && (!report.used || report.text[report.used - 1] != '\r');
        if (text[i]) report.text[report.used++] = isBare ? ' ' : text[i];
    }
}

// One call has room for 2048 bytes of formatted text; longer pieces go straight to Put, as in
// WriteLogLines.
template <class... Args>
void Print(ErrReport& report, const char* format, const Args&... args) {
    char line[2048];
    Put(report, line, StrPrintf(line, format, args...));
}

void PrintHeading(ErrReport& report, const char* title) {
    Print(report, "*--> %s <--*\r\n", title);
}

// Runs a part of the report, which costs no more than itself when it fails.
void Section(Work* work, void (*write)(Work&)) {
    // The guarded function gets a single pointer, so the work and its writer travel together. The
    // struct may lie on the stack because it is used only during PlatGuardRun.
    struct Call {
        Work* work;
        void (*write)(Work&);
    } call = {work, write};
    const auto run = [](void* argument) {
        const Call& call = *static_cast<Call*>(argument);
        call.write(*call.work);
    };
    // BeginReport reads this when the writer itself fails an assertion or faults: inside a section
    // it traps, outside it ends the process.
    s_isInSection = true;
    const bool isWhole = PlatGuardRun(run, &call, nullptr, SECTION_LIMIT_MS);
    s_isInSection = false;
    // What the writer has put so far stays in front of this mark.
    if (!isWhole) Print(work->report, "(failed)\r\n\r\n");
}

void WriteHeader(Work& work) {
    ErrReport& report = work.report;
    OsTimeDesc now;
    OsTimeToLocalDesc(PlatTimeFile(), &now);
    Print(report,
          "App: %s\r\nBaseAddr: %016x\r\nProgramId: %u\r\nBuild: %u\r\nWhen: %d/%d/%d %02d:%02d:%02d\r\nFlags: 0\r\n"
          "DumpFile: none\r\n\r\n",
          ProductGetShortName(), PlatProgramBase(), ProductGetProgramId(), ProductGetBuild(), now.month, now.day,
          now.year, now.hour, now.minute, now.second);
}

void WriteSystem(Work& work) {
    ErrReport& report = work.report;
    PrintHeading(report, "System");
    char name[65];
    PlatHostName(name, sizeof name);
    Print(report, "Name: %s\r\nIpAddr:", name);
    u32 addresses[16];
    const u32 count = PlatHostAddresses(addresses);
    // The first number of an address stands in the top byte: 0x7F000001 is printed as 127.0.0.1.
    for (const u32 address : std::span(addresses, count))
        Print(report, " %u.%u.%u.%u", address >> 24, address >> 16 & 0xFF, address >> 8 & 0xFF, address & 0xFF);
    const PlatCpu cpu = PlatCpuGet();
    const PlatVersion version = PlatKernelVersion();
    // The signature is shown as three groups of four bits, so 0x6A7 becomes 6:10:7. The precision
    // in %.12s keeps the vendor to twelve characters even without a zero behind them.
    Print(report, "\r\nProcessors: %u [%.12s:%d:%d:%d]\r\nOSVersion: %d.%d (64 bit)\r\n\r\n", PlatCpuCount(),
          cpu.vendor, cpu.signature >> 8 & 15, cpu.signature >> 4 & 15, cpu.signature & 15, version.major,
          version.minor);
}

constexpr const char* REGISTER_NAMES[PLAT_REGISTERS] = {"rax", "rbx", "rcx", "rdx", "rsi", "rdi", "r8",  "r9",  "r10",
                                                        "r11", "r12", "r13", "r14", "r15", "rip", "rsp", "rbp", "efl"};
// Relies on rip being the first name behind the general registers. Those may hold pieces of text
// and are masked; rip and what follows it are shown as they are.
constexpr u32 GENERAL_REGISTERS = PLAT_RIP;

// The user's password may lie in what a report looks at. So it shows what can't be a part of a text: addresses,
// and numbers below a limit.
void PrintWord(ErrReport& report, u64 word, u64 limit) {
    u8 byte;
    // A word counts as an address when one byte can be read there. The eight letters "password"
    // make the word 0x64726f7773736170, which is neither small nor readable and becomes dots.
    if (word < limit || PlatMemoryRead(word, &byte, sizeof byte))
        Print(report, "%016x", word);
    else
        Print(report, "................");
}

// Reads all 16 bytes before it prints, so a false answer leaves the report as it was.
bool PrintMemoryRow(ErrReport& report, u64 address) {
    u64 words[2];
    if (!PlatMemoryRead(address, words, sizeof words)) return false;
    Print(report, "%016x ", address);
    for (const u64 word : words) {
        Print(report, " ");
        PrintWord(report, word, 0x10000);
    }
    Print(report, "\r\n");
    return true;
}

void WriteRegisters(Work& work) {
    ErrReport& report = work.report;
    const u64* const values = work.thread.registers.value;
    Print(report, "*--> %sThread %#x <--*\r\n", work.threadName, work.thread.id);
    for (u32 i = 0; i < PLAT_REGISTERS; ++i) {
        Print(report, "%3s=", REGISTER_NAMES[i]);
        // The limit lets any 32-bit number in a general register through. The largest u64 does the
        // same for the others, whatever they hold.
        PrintWord(report, values[i], i < GENERAL_REGISTERS ? 0x1'0000'0000 : ~u64{0});
        Print(report, i % 4 == 3 || i + 1 == PLAT_REGISTERS ? "\r\n" : " ");
    }
    Print(report, "\r\n");
    if (!work.hasMemory) return;
    for (u32 i = 0; i < GENERAL_REGISTERS; ++i) {
        const u64 centre = values[i] & ~u64{7};
        // The rows reach from 32 bytes below the centre to 64 above it, and neither end may wrap
        // around. This also skips registers that are zero or hold a small number.
        if (centre < 32 || centre > ~u64{0} - 64) continue;
        for (i32 offset = -32; offset <= 48; offset += 16) {
            // The label is printed before it is known whether the row can be read; going back to
            // this length removes it again.
            const u32 used = report.used;
            Print(report, "%3s%+4d ", REGISTER_NAMES[i], offset);
            if (!PrintMemoryRow(report, centre + static_cast<u64>(i64{offset}))) report.used = used;
        }
    }
    Print(report, "\r\n");
}

void WriteCode(Work& work) {
    ErrReport& report = work.report;
    PrintHeading(report, "Code");
    // Six rows of 16 bytes begin 32 bytes before the instruction, which therefore opens the third
    // row.
    const u64 start = work.thread.registers.value[PLAT_RIP] - 32;
    for (u32 i = 0; i < 6 && work.thread.frame[0].name[0]; ++i) {  // without a name it may be anything
        u8 row[16];
        // An unreadable row is skipped rather than ending the loop, as the instruction may lie at
        // the start of readable memory.
        if (!PlatMemoryRead(start + 16 * i, row, sizeof row)) continue;
        Print(report, "%016x ", start + 16 * i);
        for (u32 byte = 0; byte < sizeof row; ++byte)
            Print(report, byte % 4 ? "%02x" : " %02x", row[byte]);
        Print(report, "  ");
        for (const u8 byte : row)
            Print(report, "%c", byte >= 0x20 && byte <= 0x7E ? static_cast<char>(byte) : '.');
        Print(report, "\r\n");
    }
    Print(report, "\r\n");
}

void WriteTrace(Work& work) {
    ErrReport& report = work.report;
    PrintHeading(report, "Trace");
    const PlatThreadState& thread = work.thread;
    for (u32 i = 0; i < thread.frames; ++i) {
        // A frame returns to where the next one stands; the outermost known frame gets 0.
        const u64 caller = i + 1 < thread.frames ? thread.frame[i + 1].instruction : 0;
        Print(report, "Pc:%016x Fr:%016x Rt:%016x %s\r\n", thread.frame[i].instruction, thread.frame[i].stackPointer,
              caller, thread.frame[i].name);
    }
    Print(report, "\r\n");
}

void WriteStack(Work& work) {
    ErrReport& report = work.report;
    PrintHeading(report, "Stack");
    // Shows up to 1024 bytes upwards from the stack pointer and ends at the first row that can't
    // be read, such as at the stack's end.
    for (u64 row = work.thread.registers.value[PLAT_RSP], i = 0; i < 64 && PrintMemoryRow(report, row); ++i)
        row += 16;
    Print(report, "\r\n");
}

// Gives each of the four parts a section of its own, so that a failure among the registers still
// leaves the trace and the stack. Expects work->thread to be filled.
void WriteThread(Work* work, const char16_t* name, bool hasMemory) {
    StrCopy(work->threadName, name, arrsize(work->threadName));
    work->hasMemory = hasMemory;
    for (const auto write : {WriteRegisters, WriteCode, WriteTrace, WriteStack})
        Section(work, write);
}

void WriteLogLines(Work& work) {
    ErrReport& report = work.report;
    PrintHeading(report, "Error Logs");
    // A ring of the last four lines shown. The lines A B A B C come out as A B C, but A appears
    // again once four others have followed it. The slots start empty, so empty log lines count as
    // repeated.
    char recent[4][3072] = {};  // what repeats itself is shown once
    u32 next = 0;
    LogQueue* const queue = LogQueueCreate(LOG_QUEUE_FROM_START);
    ELogSeverity severity;
    while (const char16_t* const text = LogQueueRead(queue, &severity)) {
        char line[arrsize(recent[0])];
        StrToUtf8(line, text, sizeof line);
        bool isRepeated = false;
        for (const char* old : recent)
            isRepeated |= !std::strcmp(old, line);
        if (isRepeated) continue;
        Print(report, "(%u) ", severity);
        // Print would not do here, since a line may be longer than its buffer.
        Put(report, line, StrLen(line));
        Print(report, "\r\n");
        std::memcpy(recent[next++ % arrsize(recent)], line, sizeof line);
    }
    LogQueueDestroy(queue);
    Print(report, "\r\n");
}

// The report alone takes more than half a megabyte, so it gets pages of its own instead of stack
// or heap. They must come zeroed, because `used` isn't set before the first heading. On null the
// callers go on without a report.
Work* CreateWork(const char* kind, const char* file, u32 line) {
    Work* const work = static_cast<Work*>(PlatPagesAlloc(sizeof(Work)));
    if (!work) return nullptr;
    StrCopy(work->report.kind, kind, sizeof work->report.kind);
    StrCopy(work->report.file, file, sizeof work->report.file);
    work->report.line = line;
    PrintHeading(work->report, "Crash");
    return work;
}

// Everything after the first lines, and what the user gets to see.
void FinishReport(Work* work, bool hasMemory) {
    ErrReport& report = work->report;
    Section(work, WriteHeader);
    Section(work, WriteSystem);
    // Must come before WriteThread: WriteCode needs the first frame's name and WriteTrace lists
    // the frames. It is a section too, since a damaged stack can make the walk fail.
    Section(work, [](Work& work) { PlatStackWalk(&work.thread); });
    WriteThread(work, u"", hasMemory);
    Section(work, WriteLogLines);
    Put(report, s_sections, s_sectionsUsed);
    PlatCoreDump();
    // The file comes before the dialog, so the report is kept even if the second process doesn't
    // start.
    if (PlatFileAppend(s_logFile, report.text, report.used))
        std::fprintf(stderr, "The report stands in %s\n", s_logFile);
    if (!s_dialog) return;
    // Tells the second process whose windows to hide while the dialog is open.
    report.process = PlatProcessId();
    StrCopy(report.program, s_program, sizeof report.program);
    StrCopy(report.replyAddress, s_replyAddress, sizeof report.replyAddress);
    for (u32 i = 0; i < ERR_TEXTS; ++i)
        StrCopy(report.texts[i], s_texts[i], sizeof report.texts[i]);
    PlatWindowsStop();
    PlatRerun(SHOW_REPORT, &report, sizeof report);
}

// Converts the path ahead of time, as the conversion yields a string object that a report should
// not have to create.
void SetLogFolder(const char16_t* folder) {
    char16_t path[PATH_CHARS];
    PathJoin(path, folder, u"Halcyra.log", PATH_CHARS);
    StrCopy(s_logFile, PlatPathToNative(path).c_str(), sizeof s_logFile);
}

}  // namespace

bool ErrStart(int argc, char** argv, ErrDialog dialog) {
    // In the dialog's process the answer is true even when no report arrives, so the program
    // proper doesn't start there.
    if (argc == 2 && !std::strcmp(argv[1], SHOW_REPORT)) {
        const ErrReport* const report = static_cast<const ErrReport*>(PlatRerunData(sizeof(ErrReport)));
        if (!report || !dialog) return true;
        PlatWindowsHide(report->process);
        dialog(*report);
        return true;
    }
    char16_t program[PATH_CHARS];
    PathGetProgramFile(program, PATH_CHARS);
    StrCopy(s_program, PlatToUtf8(PathGetFileName(program)).c_str(), sizeof s_program);
    // Sets the log's folder but leaves s_baseFolder empty, so a later OsSetBaseFolder can still
    // move the log.
    if (!s_baseFolder[0]) {
        PathGetProgramDir(program, PATH_CHARS);
        SetLogFolder(program);
    }
    OsTimeDesc now;
    OsTimeToLocalDesc(PlatTimeFile(), &now);  // reads the time zone
    s_dialog = dialog;
    // Comes after names and paths are in place and before the hook and the fault handler can ask
    // for a report.
    s_isStarted = true;
    g_threadHooks.deadlockReport = ErrDeadlockReport;
    PlatFaultStart(ErrExceptionFilter);
    return false;
}

// Claims a range of s_sections first and fills it afterwards, so threads adding at the same time
// write to separate ranges. A section that doesn't fit whole is dropped.
void ErrAddReportSection(const char* title, const char* text) {
    // No lock and no heap: the event loop adds one on its way into a report.
    const char* const parts[] = {"*--> ", title, " <--*\r\n", text, "\r\n"};
    u32 bytes = 0;
    for (const char* part : parts)
        bytes += StrLen(part);
    u32 at = s_sectionsUsed;
    do {
        // Written as a subtraction because `at` never exceeds the limit, whereas a sum could
        // overflow. With 0xFFF0 bytes used, 16 more fit and 17 don't. A failed exchange reloads
        // `at`, so the room is checked anew.
        if (bytes > MAX_SECTIONS_BYTES - at) return;
    } while (!s_sectionsUsed.compare_exchange_weak(at, at + bytes));
    for (const char* part : parts) {
        std::memcpy(s_sections + at, part, StrLen(part));
        at += StrLen(part);
    }
}

void ErrSetText(u32 index, const char* text) {
    if (index < ERR_TEXTS) s_texts[index] = text;
}

void ErrSetReplyAddress(const char16_t* address) {
    OsStrToAnsi(s_replyAddress, address, sizeof s_replyAddress);
}

void OsSetBaseFolder(const char16_t* path) {
    if (s_baseFolder[0]) return;
    StrCopy(s_baseFolder, path, PATH_CHARS);
    PathCreateDirectory(path, PATH_FLAG_PARENTS);
    SetLogFolder(path);
}

void OsGetBaseFolder(u32 chars, char16_t* dest) {
    // Asking settles the folder: from then on OsSetBaseFolder changes nothing, so it has to be
    // called before the first question.
    if (!s_baseFolder[0]) {
        char16_t folder[PATH_CHARS];
        PathGetProgramDir(folder, PATH_CHARS);
        OsSetBaseFolder(folder);
    }
    StrCopy(dest, s_baseFolder, chars);
}

void ErrFatalReport(const char* expression, const char* file, u32 line, const PlatRegisters& registers) {
    // Without a file the expression is a message meant for the user, and this source file stands
    // in as the place.
    const char* const message = file ? "" : expression;
    if (!file) file = __FILE__;
    if (s_isStarted) BeginReport();
    std::fprintf(stderr, "Assertion: %s\n%s(%u)\n", expression, file, line);
    if (!s_isStarted) PlatProcessEnd(1);

    if (Work* const work = CreateWork("Assertion", file, line)) {
        Print(work->report, "%s: %s\r\n%s(%d)\r\n", "Assertion", expression, file, line);
        StrCopy(work->report.message, message, sizeof work->report.message);
        work->thread.registers = registers;
        FinishReport(work, true);
    }
    PlatProcessEnd(1);
}

EPlatFilter OsBreakpointFilter(const PlatFault& fault) {
    constexpr u8 BREAKPOINT = 0xCC, RETURN = 0xC3;
    if (fault.code != PLAT_FAULT_BREAKPOINT) return PLAT_FILTER_LEAVE;
    // The zeros stay when the read fails; they match no stub, so the filter answers to continue.
    u8 code[2] = {};
    PlatMemoryRead(fault.instruction, code, sizeof code);
    // CC C3 and CC CC count as stubs and are left to others; CC 90 is not one and is continued.
    const bool isStub = code[0] == BREAKPOINT && (code[1] == RETURN || code[1] == BREAKPOINT);
    return isStub ? PLAT_FILTER_LEAVE : PLAT_FILTER_CONTINUE;
}

EPlatFilter ErrExceptionFilter(const PlatFault& fault) {
    if (fault.code == PLAT_FAULT_BREAKPOINT) return PLAT_FILTER_CONTINUE;
    BeginReport();
    std::fprintf(stderr, "Exception: %08x\n", fault.code);
    if (Work* const work = CreateWork("Exception", __FILE__, __LINE__)) {
        Print(work->report, "%s: %08x %s\r\n", "Exception", fault.code, "");
        if (fault.code == PLAT_FAULT_ACCESS)
            Print(work->report, "Memory at address %016x could not be %s\r\n", fault.address,
                  fault.isWrite ? "written" : "read");
        work->thread.registers = fault.registers;
        // After a stack fault the memory around the registers is left out.
        FinishReport(work, fault.code != PLAT_FAULT_STACK);
        PlatPagesFree(work, sizeof *work);
    }
    // Lets the next waiting thread report, now that this one is done with the shared state.
    s_reporter = nullptr;
    return PLAT_FILTER_LEAVE;
}

void ErrDeadlockReport(const TList<ThreadRec>& threads) {
    BeginReport();
    if (Work* const work = CreateWork("Deadlock", __FILE__, __LINE__)) {
        Print(work->report, "%s\r\n", "Check Deadlock");
        // Header and system data are written while all threads still run, so these calls may wait
        // for locks.
        Section(work, WriteHeader);
        Section(work, WriteSystem);
        // Nothing here may wait for a lock before the thaw: a stopped thread can hold it.
        for (ThreadRec* thread = threads.Head(); thread; thread = threads.Next(thread))
            if (PlatThreadFreeze(PlatThreadGetId(thread->m_thread), &work->thread))
                WriteThread(work, thread->m_name, true);
        PlatThreadsThaw();
        // The file is written after the thaw, since that may need a lock held by a stopped thread.
        // No dialog follows.
        PlatFileAppend(s_logFile, work->report.text, work->report.used);
        PlatPagesFree(work, sizeof *work);
    }
    s_reporter = nullptr;
}

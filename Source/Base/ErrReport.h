#pragma once
#include "Base/List.h"
#include "Platform/PlatFault.h"

struct ThreadRec;

// Failed assertions, faults and hanging threads become reports in a text file of the user's, and a dialog in
// which the user can mail it. Nothing here uses the heap while it reports, and whatever goes wrong then costs
// only the section it happens in. Reports show no text from memory, which may be a password. A program
// that never calls ErrStart just prints its failed assertions.
//
//   int main(int argc, char** argv) {
//       if (ErrStart(argc, argv, ShowReportDialog)) return 0;
//       ...

constexpr u32 ERR_TEXT_BYTES = 0x80000;

// The dialog's texts, in the user's code page.
enum EErrText : u32 {
    ERR_TEXT_SEND,
    ERR_TEXT_DONT_SEND,
    ERR_TEXT_INTRODUCTION,
    ERR_TEXT_THANKS,
    ERR_TEXT_NOTES,
    ERR_TEXT_REPLY_ADDRESS,
    ERR_TEXT_SENT,
    ERR_TEXT_NOT_SENT,
    ERR_TEXT_CANCEL,  // with the seconds left
    ERR_TEXT_DETAILS,
    ERR_TEXTS,
};

struct ErrReport {
    i32 process;    // that failed, and waits for the dialog
    char kind[12];  // "Assertion" or "Exception"
    char program[64];
    char file[260];  // where it failed
    u32 line;
    char message[256];       // for the user, who may know what to do; empty for a fault of the program
    char replyAddress[128];  // of the user; empty when unknown
    char texts[ERR_TEXTS][512];
    u32 used;                       // bytes of the text
    char text[ERR_TEXT_BYTES + 1];  // lines end with CR LF
};

// The dialog runs in a second process of this program: ErrStart shows it there and then answers true.
// Without a dialog reports only go to the file.
using ErrDialog = void (*)(const ErrReport& report);
bool ErrStart(int argc, char** argv, ErrDialog dialog);

// ---- What reports say ----
void ErrAddReportSection(const char* title, const char* text);  // in every report from now on; any thread
void ErrSetText(u32 index, const char* text);                   // keeps the pointer
void ErrSetReplyAddress(const char16_t* address);

// The folder of "Halcyra.log", where reports are appended. Set once; without that it's the program's folder.
void OsSetBaseFolder(const char16_t* path);
void OsGetBaseFolder(u32 chars, char16_t* dest);

// ---- Reporting ----
[[noreturn]] void ErrFatalReport(const char* expression, const char* file, u32 line, const PlatRegisters& registers);
// Filters for PlatGuardRun. The first only lets stray breakpoints pass, the second reports everything else.
EPlatFilter OsBreakpointFilter(const PlatFault& fault);
EPlatFilter ErrExceptionFilter(const PlatFault& fault);
void ErrDeadlockReport(const TList<ThreadRec>& threads);  // the program goes on

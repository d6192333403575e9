#pragma once
#include <span>

#include "Base/Array.h"

// Fetches files from the file servers into the data archive, in the background. Whoever wants files asks the download
// layer (Download/DnApi.h), which asks here.
//
//   FcStart(archive, nullptr, false);
//   const u32 task = FcRequestFiles(fileIds, 2);
//   while (FcTaskGetState(task) < FILECLI_STATE_DONE) ...
//
// Each request begins with the question whether the archive has what the server has; only what differs travels. A
// connection that breaks is made anew, and the file under way goes on where it was. Without any server the program
// runs on what it has, once it has the files of the start-up manifest, and goes on looking for one.

enum EFileCliState : u32 {
    FILECLI_STATE_NONE,  // no connection, and no need of one
    FILECLI_STATE_CONNECTING,
    FILECLI_STATE_CONNECTED,
    FILECLI_STATE_DONE,
    FILECLI_STATE_CONNECT_FAILURE,
};

struct FcProgress {  // since the start
    u32 currentBytes;
    u32 currentSize;     // of the file that is coming in; both 0 when none is
    u32 downloadIndex;   // requested files that have come in or were there
    u32 presentCount;    // those that were there, and those that can't be had
    u32 bloatIndex;      // requested files that are ready for use
    u32 totalFileCount;  // requested files
    u32 receivedBytes;
    u32 indeterminate;  // 1: it isn't known yet whether a new program has to come first
};

// What turns a file that came in into the form that the archive keeps. The room that knows the types sets these before
// the start.
struct FcHooks {
    // Is it a file that only the thread of the client's event context may process?
    bool (*isForClient)(std::span<const u8> data) = nullptr;
    // False for a file that is no good. What is written to `replacement` is stored in place of the data.
    bool (*process)(u32 fileId, std::span<const u8> data, TArray<u8>* replacement) = nullptr;
};
extern FcHooks g_fcHooks;

class CExeArchiveFile;

// The thread of the client's event context. Without a start everything below is at rest and does nothing.
void FcStart(CExeArchiveFile* archive, CExeArchiveFile* snapshot,
             bool isQualified);  // of the snapshot there may be none
void FcStop();                   // any thread that may wait

// ---- The program itself ----
EFileCliState FcGetProgramFileId(u32* fileId);  // done: the id that this program should have
u32 FcRequestProgramFile();
// Whether it is a program for this machine, and the announced one, whose signature was good.
bool FcCheckProgram(std::span<const u8> image);

// ---- Files ----
constexpr u32 FILECLI_NUM_PRIORITY = 3;
constexpr u32 FC_REQUEST_NEEDED = 4;  // what the archive lacks waits until there is a server, as long as it takes
u32 FcRequestFiles(std::span<const u32> fileIds, u32 flags);  // bits 0-1: the priority, 2 the highest. Answers a task
EFileCliState FcTaskGetState(u32 taskId);                     // 0: of the first one
void FcTaskCancel(u32 taskId);
EFileCliState FcGetProgress(FcProgress* progress);

enum EFcMode : u32 {
    FC_MODE_FAST = 1,
    FC_MODE_GENTLE = 2,                // leaves the processor to others half of the time
    FC_MODE_IN_TURNS = 0x40000000,     // one file at a time for FcArchiveWork
    FC_MODE_SMALL_WINDOW = 0x80000000  // leaves the line to others
};
void FcSetMode(u32 mode);

// Processes what is left to the thread of the client's event context. True when there is more.
bool FcArchiveWork();

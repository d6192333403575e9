#pragma once
#include <unordered_set>

#include "Base/ExeTimer.h"
#include "Base/FilePackage.h"
#include "Base/Hash.h"
#include "Base/Lock.h"
#include "Net/FileCli/FileCli.h"
#include "Net/FileWire.h"
#include "Net/NetInternal.h"

// The file client's parts: FileCli.cpp keeps the books, FcConnect.cpp talks to the servers, FcArchive.cpp reads and
// writes the archive. What takes time happens on the timer thread, without the lock.

enum EFcStage : u32 {
    FC_STAGE_WAITING,
    FC_STAGE_ASKED,
    FC_STAGE_RECEIVED,
    FC_STAGE_FOR_CLIENT,  // waits for FcArchiveWork
};

struct FcFile : THashKeyVal<u32> {  // by its id
    explicit FcFile(u32 id) : THashKeyVal<u32>(id) {}

    THashLink m_hashLink;
    TLink m_link;  // of its stage
    EFcStage m_stage = FC_STAGE_WAITING;
    u32 m_priority = 0;
    bool m_isNeeded = false;
    TArray<u32> m_tasks;        // once for each request
    bool m_isBusy = false;      // a thread works on it without the lock; it mustn't go away
    bool m_isOwnKnown = false;  // the next one
    FileVersion m_own = {};     // what the archive has
    u32 m_sequence = 0;         // of the request to the server
    FileHeader m_header = {};   // its answer
    TArray<u8> m_data;          // packed, as it comes in
    u32 m_faults = 0;
};

struct FcFileList : TList<FcFile> {
    FcFileList() : TList(&FcFile::m_link) {}
};

struct FcTask {
    u32 id;
    u32 filesLeft;
};

struct FcState {
    CCritSect lock;  // guards everything below, but for the archives, which stay as they are until the end

    CExeArchiveFile* archive = nullptr;
    CExeArchiveFile* snapshot = nullptr;
    CEventContext* context = nullptr;  // null: not started
    bool isPlayback = false;
    PropContext* property = nullptr;
    CExeTimer* timer = nullptr;
    u32 mode = FC_MODE_FAST;

    THash<FcFile, THashKeyVal<u32>> files{&FcFile::m_hashLink};
    FcFileList waiting[FILECLI_NUM_PRIORITY];
    FcFileList asked;
    FcFileList received;
    FcFileList forClient;
    std::vector<FcTask> tasks;
    u32 lastTask = 0;
    std::unordered_set<u32> current;  // files that are known to be as the server has them
    std::unordered_set<u32> missing;  // files that can't be had; the log knows

    FcProgress progress = {};
    u32 incomingFile = 0;   // 0: none
    u32 unstoredBytes = 0;  // received

    bool isProgramKnown = false;
    FileGreeting program = {};
};
FcState& FcGet();

// Everything here is called with the lock held, unless said otherwise.

// ---- FileCli.cpp ----
void FcWake();  // the timer thread has something to do
void FcSetStage(FcFile* file, EFcStage stage, bool isFirst = false);
void FcEndFile(FcFile* file, bool hasCome);  // deletes it
void FcEndMissing(FcFile* file);             // the same, for one that can't be had
void FcSetProgram(const FileGreeting& program);

// ---- FcConnect.cpp ----
void FcConnectStart(bool isQualified);
void FcConnectStop();  // without the lock; waits
EFileCliState FcConnectGetState();
bool FcConnectIsOffline();        // nothing can be reached, and the archive has what a start takes
i32 FcConnectKeep();              // answers the milliseconds until its next call
bool FcConnectAsk(FcFile* file);  // false: not now
void FcConnectCancel(u32 sequence);
void FcConnectUpdateWindow(bool isChanged);
void FcConnectOnLie();      // it has sent other files than it has announced
extern u32 g_fcPatienceMs;  // with a server that says nothing
extern u32 g_fcPauseMs;     // after the first search in vain; the next ones are longer

// ---- FcArchive.cpp, without the lock ----
bool FcArchiveHas(u32 fileId);
FileVersion FcArchiveGetVersion(u32 fileId);
enum EFcResult : u32 { FC_RESULT_STORED, FC_RESULT_FOR_CLIENT, FC_RESULT_DAMAGED, FC_RESULT_USELESS };
EFcResult FcArchiveStore(FcFile* file, bool isClient);  // a received one

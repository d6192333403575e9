#pragma once
#include <span>

#include "Download/DnSplash.h"

// What the game asks for its files. Whoever wants one that may be missing requests it and goes on without: it is there
// at one of the next looks (FileExistsId), and a played back run waits for it.
//
//   DownloadRequest({&fileId, 1}, DOWNLOAD_FLAG_HIGH_PRIORITY);
//
// Unless said otherwise, only the thread of the client's event context calls.

enum EDownloadFlag : u32 {
    DOWNLOAD_FLAG_CANCELABLE = 0x1,
    DOWNLOAD_FLAG_TRACK_READY = 0x2,   // with these files it is known what the loading screen waits for
    DOWNLOAD_FLAG_NEEDED = 0x4,        // without a server they wait for one, where others are given up
    DOWNLOAD_FLAG_LOW_PRIORITY = 0x8,  // only for what can be cancelled, and never during a loading screen
    DOWNLOAD_FLAG_HIGH_PRIORITY = 0x10,
    DOWNLOAD_FLAG_CANCELABLE_EXTRA = 0x10000,  // also cancelled when the manifests are queued anew
};

// ---- Start and end, on the main thread ----
void DownloadSetEnabled(bool enabled);  // off: the program runs on the files that it has
bool DownloadStartup();                 // the data archive; false: this program has to end, and the user knows why
void DownloadShutdown();

// ---- The start-up update: a new version of the program, or the files that a start takes ----
enum EDownloadState : u32 {
    DOWNLOAD_STATE_QUERY,
    DOWNLOAD_STATE_EXECUTABLE,
    DOWNLOAD_STATE_MANIFEST,
    DOWNLOAD_STATE_RELAUNCH,  // the new program has been started: this one has to end
    DOWNLOAD_STATE_DONE,
    DOWNLOAD_STATE_FAILED,
};
void DownloadStartHeadless(bool image, bool fqdn);
EDownloadState DownloadHeadlessPoll();  // a step; again and again until one of the last three
// The same with a window. Returns at the end: false, when this program has to end.
bool DownloadStartWithWindow(bool installMode, bool image, bool updateOrRepair, bool fqdn);
bool DownloadLacksScreen();  // that is why it has to end
void DownloadCloseWindow();  // stays open until the game's own window is there

// ---- While the game runs ----
void DownloadRequest(std::span<const u32> baseIds, u32 flags);
void DownloadUpdate();       // once a frame
void DownloadArchiveWork();  // the part of it that makes files ready
void DownloadCancelAll();
void DownloadQueueBackgroundManifests();  // everything that the game may need one day
void DownloadQueueManifestOne();          // the more urgent half of it, as the server has it now

enum EDownloadMode : u32 {
    DOWNLOAD_MODE_FAST = 0,
    DOWNLOAD_MODE_PREGAME = 1,
    DOWNLOAD_MODE_SHOP = 2,  // and the creation of characters
    DOWNLOAD_MODE_LOADING = 3,
    DOWNLOAD_MODE_MAP = 4,
};
void DownloadSetMode(u32 mode);
void DownloadSetSuspended(bool suspended);  // what can be cancelled waits

bool DownloadIsEnabled();
bool DownloadIsBusy();  // becomes false only in DownloadGetBytes and DownloadGetProgress

// Called once when nothing is on its way any more: at once, or at a later look at the progress. `whenComplete`: when
// the files are ready, too.
using DownloadCallback = void (*)();
void DownloadCallWhenDone(DownloadCallback callback, bool whenComplete);
void DownloadRemoveCallback(DownloadCallback callback);

// ---- Progress, as players see it ----
// Answers a number for the end. Whoever begins takes over from the one before, whose end then does nothing any more.
u32 DownloadTrackBegin(bool hold, bool loadingScreen);  // hold: stands still until DOWNLOAD_FLAG_TRACK_READY
void DownloadTrackEnd(u32 track);
bool DownloadIsLoadingScreenActive();
u32 DownloadGetBytes();  // since tracking began
DnProgress DownloadGetProgress();

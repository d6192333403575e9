#pragma once
#include "Download/DnSplash.h"
#include "Net/FileCli/FileCli.h"

// Turns the counters of the file client into what the player sees of a download: a bar that moves smoothly and never
// back, a rate, the files that remain. All of it counts from the moment when tracking began. Meanwhile the archive
// writes its table only every few seconds. Only the thread of the client's event context calls.

// Answers a number for the end. Whoever begins takes over from the one before, whose end then does nothing any more.
u32 ITrackBegin(bool hold, bool loadingScreen);  // hold: stand still until it is known what there is to download
void ITrackEnd(u32 track);
void ITrackRestart();  // more is to come: count from now on
void ITrackSave();     // the table, when it is time; whatever runs on during a download calls it
void ITrackReleaseHold();
bool ITrackIsLoadingScreenActive();

u32 ITrackGetBytes(EFileCliState state, const FcProgress& progress);
DnProgress ITrackGetProgress(EFileCliState state, const FcProgress& progress);

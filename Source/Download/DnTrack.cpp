/*
 * Works out the bar, the rate and the phase by subtracting a snapshot, taken in ITrackBegin or
 * ITrackRestart, from the running totals of the file client. ITrackGetProgress is the way through:
 * Estimate moves the bar by weighing the bytes received against what EstimateBytes still expects,
 * GetRate samples the speed, and the client's state picks the phase. It all lives in the one
 * static s_track, and both steps build on what the previous call left there, so they count on
 * being polled steadily.
 */
#include "Download/DnTrack.h"

#include <algorithm>

#include "Base/Assert.h"
#include "Base/ExeTime.h"
#include "Download/DnApi.h"
#include "Download/DnArchive.h"

namespace {

constexpr u32 VALUE_DONE = 4096;
constexpr u32 TYPICAL_FILE_BYTES = 15'360;
constexpr u32 SURE_FILES = 32;            // so many tell how large the files are
constexpr u32 RESERVE_BYTES = 128 << 10;  // for files that haven't begun
constexpr u32 SAVE_MS = 5000;
constexpr u32 SAMPLES = 8;

struct Sample {
    u32 bytes, timeMs;
};

struct Track {
    u32 number = 0;  // 0: nobody tracks
    bool hold = false;
    bool loadingScreen = false;
    FcProgress start = {};

    // ---- The bar ----
    u32 value = 0;
    u32 consumed = 0;  // bytes that have moved it
    u32 skipped = 0;   // files that were there so quickly that they don't count
    u32 lastBloatIndex = 0;
    u32 lastTime = 0;

    Sample samples[SAMPLES] = {};
    u32 newest = SAMPLES - 1;
};
Track s_track;
u32 s_lastNumber = 0;
u32 s_lastSave = 0;

// What is still to come, judged by the size of what has come.
u64 EstimateBytes(const FcProgress& now) {
    const FcProgress& start = s_track.start;
    const u32 files = (now.downloadIndex - now.presentCount) - (start.downloadIndex - start.presentCount);
    const u64 received = now.receivedBytes - start.receivedBytes;
    u64 average = TYPICAL_FILE_BYTES;
    if (files) {
        // The file under way isn't among `files`, so its bytes are taken out; the min keeps the
        // unsigned difference from wrapping.
        average = (received - std::min<u64>(received, now.currentBytes)) / files;
        // A few files say little about the average, so those missing up to 32 count as typical
        // ones: 8 files of 40,000 bytes give (320,000 + 24 * 15,360) / 32 = 21,520.
        if (files < SURE_FILES) average = (average * files + TYPICAL_FILE_BYTES * (SURE_FILES - files)) / SURE_FILES;
    }
    const u32 incoming = now.downloadIndex != now.totalFileCount && now.currentSize;
    ASSERT(now.downloadIndex + incoming <= now.totalFileCount);
    const u32 waiting = now.totalFileCount - incoming - now.downloadIndex;
    return waiting * average + (waiting ? RESERVE_BYTES : 0) + now.currentSize - now.currentBytes;
}

u32 Estimate(const FcProgress& now) {
    Track& track = s_track;
    if (track.hold || now.indeterminate) return track.value;
    if (now.bloatIndex == now.totalFileCount) track.value = VALUE_DONE;
    // A full bar stays full until ITrackRestart clears it.
    if (track.value == VALUE_DONE) return VALUE_DONE;
    const u64 expected = EstimateBytes(now);

    const u32 time = ExeTimeGetMs();
    const u32 processed = now.bloatIndex - track.lastBloatIndex;
    // At most one file for every 10 ms since the last call counts as work: of 50 files in 200 ms,
    // 20 count and 30 are skipped.
    track.skipped += processed - std::min(processed, (time - track.lastTime) / 10);
    track.lastBloatIndex = now.bloatIndex;
    track.lastTime = time;

    // It doesn't run ahead of the files that are ready.
    const u32 ready = now.bloatIndex - track.skipped - track.start.bloatIndex;
    const u32 all = now.totalFileCount - track.skipped - track.start.bloatIndex;
    // One file beyond the ready ones, rounded: 9 ready of 100 allow (10 * 4096 + 50) / 100 = 410.
    // When no file counts, the limit is lifted, which also avoids dividing by zero.
    const u64 limit = all ? (u64{ready + 1} * VALUE_DONE + all / 2) / all : VALUE_DONE;

    const u32 received = now.receivedBytes - track.start.receivedBytes;
    while (track.value < VALUE_DONE - 1 && track.value < limit) {
        const u32 stepsLeft = VALUE_DONE - 1 - track.value;
        const u64 unused = received - track.consumed;
        // The price of one step: unspent and expected bytes, spread over the steps left. At value
        // 0 with 1,000,000 bytes received and 3,095,000 expected it is 4,095,000 / 4095 = 1000, so
        // the bar may climb 1000 steps. The last step, to 4096, is left to the check above that
        // all files are ready.
        const u64 step = (unused + expected + stepsLeft - 1) / stepsLeft;
        if (unused < step) break;
        // Bytes once spent stay spent: a growing estimate makes later steps dearer but takes none
        // back.
        track.consumed += static_cast<u32>(step);
        ++track.value;
    }
    return track.value;
}

// Bytes a second, over the last samples.
u32 GetRate(u32 received) {
    Track& track = s_track;
    const u32 time = ExeTimeGetMs();
    if (received > track.samples[track.newest].bytes) {
        track.newest = (track.newest + 1) % SAMPLES;
        track.samples[track.newest] = {received, time};
    }
    u64 bytes = 0, ms = 0;
    u32 intervals = 0;
    for (u32 i = 1; i < SAMPLES; ++i) {
        const Sample& from = track.samples[(track.newest + i) % SAMPLES];
        const Sample& to = track.samples[(track.newest + i + 1) % SAMPLES];
        // A slot with 0 bytes was never filled, since only counts above the newest one are stored.
        if (!from.bytes) continue;
        bytes += to.bytes - from.bytes;
        ms += to.timeMs - from.timeMs;
        ++intervals;
    }
    if (!intervals) return 0;
    const u64 silence = time - track.samples[track.newest].timeMs;
    // Only silence beyond twice the average interval counts: after 7 intervals of 100 ms with
    // 70,000 bytes in all, 1200 ms of silence add 1000 ms, and the rate falls from 100,000 to
    // 41,176.
    ms += silence - std::min(silence, ms * 2 / intervals);  // it has become slower, or stands
    return ms ? static_cast<u32>((bytes * 1000 + ms / 2) / ms) : 0;
}

}  // namespace

u32 ITrackBegin(bool hold, bool loadingScreen) {
    DownloadArchiveSetAutoWrite(false);
    s_lastSave = ExeTimeGetMs();
    s_track.number = ++s_lastNumber;
    s_track.hold = hold;
    s_track.loadingScreen = loadingScreen;
    ITrackRestart();
    return s_track.number;
}

void ITrackRestart() {
    s_track = {.number = s_track.number, .hold = s_track.hold, .loadingScreen = s_track.loadingScreen};
    FcArchiveWork();
    FcGetProgress(&s_track.start);
    // Otherwise the next Estimate would take all files processed before now for new ones.
    s_track.lastBloatIndex = s_track.start.bloatIndex;
    s_track.lastTime = ExeTimeGetMs();
}

void ITrackEnd(u32 track) {
    if (!track || track != s_track.number) return;
    DownloadArchiveSetAutoWrite(true);
    // The snapshot in `start` stays, so ITrackGetBytes goes on counting from it.
    s_track.number = 0;
    s_track.hold = s_track.loadingScreen = false;
}

void ITrackSave() {
    if (!s_track.number || ExeTimeGetMs() - s_lastSave < SAVE_MS) return;
    s_lastSave = ExeTimeGetMs();
    DownloadArchiveSetAutoWrite(false);
}

void ITrackReleaseHold() {
    s_track.hold = false;
}

bool ITrackIsLoadingScreenActive() {
    return s_track.loadingScreen;
}

u32 ITrackGetBytes(EFileCliState state, const FcProgress& progress) {
    const bool isConnected = state == FILECLI_STATE_CONNECTED || state == FILECLI_STATE_DONE;
    return isConnected ? progress.receivedBytes - s_track.start.receivedBytes : 0;
}

DnProgress ITrackGetProgress(EFileCliState state, const FcProgress& progress) {
    DnProgress shown;
    const bool hold = s_track.hold;
    if (!DownloadIsEnabled()) {
        shown.signature = shown.percent = hold ? 0 : 100;
        shown.value = hold ? 0 : VALUE_DONE;
        shown.phase = DN_PHASE_LOADING;
        return shown;
    }
    ITrackSave();
    shown.value = Estimate(progress);
    // Rounds down, so 4095 still shows 99 and only VALUE_DONE shows 100.
    shown.percent = shown.value * 100 >> 12;
    const u32 received = progress.receivedBytes - s_track.start.receivedBytes;
    const u32 rate = GetRate(received);
    switch (state) {
        case FILECLI_STATE_NONE:
        case FILECLI_STATE_CONNECTING:
            shown.phase = DN_PHASE_CONNECTING;
            break;
        case FILECLI_STATE_CONNECTED:
        case FILECLI_STATE_DONE:
            shown.bytes = received;
            shown.rate = rate;
            // The first counter that lags behind the total names the phase. If none lags but the
            // bar isn't full, a hold or an indeterminate total has kept Estimate from filling it,
            // and that shows as connecting.
            shown.phase = progress.downloadIndex != progress.totalFileCount ? DN_PHASE_DOWNLOADING
                          : progress.bloatIndex != progress.totalFileCount  ? DN_PHASE_DECOMPRESSING
                          : shown.value == VALUE_DONE                       ? DN_PHASE_LOADING
                                                                            : DN_PHASE_CONNECTING;
            if (!hold && !progress.indeterminate)
                shown.filesRemaining = static_cast<i32>(progress.totalFileCount - progress.bloatIndex);
            break;
        case FILECLI_STATE_CONNECT_FAILURE:
            shown.phase = DN_PHASE_FAILED;
            break;
    }
    // 819,200 is 100 << 13, so the masked product is the percent in the top 7 bits: a value of
    // 2048 gives 50 << 25. The phase starts at bit 22 below it.
    shown.signature = (shown.phase << 22) + ((shown.value * 819'200) & 0xFE000000) + shown.bytes + shown.rate +
                      static_cast<u32>(shown.filesRemaining);
    return shown;
}

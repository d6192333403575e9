#include "Client/MainCli.h"

#include <cstring>

#include "Base/ByteReader.h"
#include "Base/Hash.h"
#include "Base/Log.h"
#include "Base/Time.h"
#include "Client/MainInst.h"
#include "Download/DnApi.h"
#include "Game/Agent/AgApi.h"
#include "Graphics/GrDevice.h"
#include "Model/MdlApi.h"
#include "Net/NetCli.h"
#include "Net/NetConst.h"
#include "Net/NetEvent.h"
#include "Settings/LoginBlock.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Settings/PrefLocal.h"
#include "Setup/InInstall.h"
#include "Sound/SndMain.h"
#include "Text/ConstFile.h"
#include "Text/ConstTxtEmb.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Core/UiApi.h"
#include "View/AvCharAnim.h"
#include "View/CpsApi.h"

namespace {

constexpr u32 MAX_FRAME_RATE = 60;  // before the interface is there, and behind other windows

LoginBlock s_login;
bool s_isForeground;
u32 s_track;  // of the start-up update

void SeedRandom() {
    const u64 now = TimeGetFileTime();  // which a played back run has from its recording
    const u32 low = static_cast<u32>(now), high = static_cast<u32>(now >> 32);
    const u32 a = (high << 22 | low >> 10) ^ ~low;
    const u32 b = ~high ^ low;
    RandSeed(HashBytes(&a, sizeof a), HashBytes(&b, sizeof b));
}

// An installation without a territory gets the one that the player has chosen last.
void ChooseTerritory() {
    if (InInstallGetTerritory() >= TERRITORIES) InInstallSetTerritory(PrefGetValue(PREF_VALUE_TERRITORY));
}

// The first option that was given decides where sound goes. Some only set a value that the mixing device reads.
void StartSound() {
    constexpr struct {
        u32 param;
        i32 device;
        u32 valueKey;
    } OPTIONS[] = {
        {PARAM_NOSOUND, SND_DEVICE_NONE, 0},
        {PARAM_MUTE, SND_DEVICE_MUTE, 0},
        {PARAM_DSOUND, SND_DEVICE_DSOUND, 0},
        {PARAM_SNDASIO, SND_DEVICE_SMIX, SND_VALUE_ASIO},
        {PARAM_SNDWINMM, SND_DEVICE_SMIX, SND_VALUE_WINMM},
        {PARAM_SNDFASTBUF, -1, SND_VALUE_FAST_BUFFERS},
        {PARAM_SMIX, SND_DEVICE_SMIX, 0},
    };
    for (const auto& option : OPTIONS) {
        if (!ParamGetFlag(option.param)) continue;
        if (option.valueKey) SndSetValue(option.valueKey, 1);
        if (option.device >= 0) SndSetDeviceChoice(static_cast<u32>(option.device));
        break;
    }
    SndLoadCategories(ConstFileName(FILE_SOUND_CATEGORIES));
    SndLoadEnvironments(ConstFileName(FILE_SOUND_ENVIRONMENTS));
    SndInit(0);
    SndSetAppActive(s_isForeground);  // a window that never had the focus doesn't lose it
}

void MainGameStart() {
    CpsStartup();
    AvSeqRegisterFallbacks();
    if (!NetClientStart()) return EventQuit();
    if (!UiInitialize(s_login)) return;
    StartSound();
    if (ParamGetFlag(PARAM_LODFULL)) {
        ModelForceHighDetail(true);
        ModelSuspendImpostors(true);
    }
    UiCreateRoot();
    DownloadCloseWindow();
}

// ---- The start-up update ----

// How long it takes is different each time. So its end is an event, which a played back run has from its recording.
void EndUpdate() {
    EventPost(EventContextGetActive(), 0, NET_EVENT_UPDATE_DONE, nullptr, 0);
}

void MainOnMessage(const EventInfo& info, const void* payload) {
    if (static_cast<const EventMessage*>(payload)->messageId != NET_EVENT_UPDATE_DONE) return;
    *info.handled = true;
    MainGameStart();
}

void MainPollDownload(const EventTimer&) {
    constexpr f32 POLL_SECONDS = 0.01f;
    static u32 s_lastSignature = 0;
    const EDownloadState state = DownloadHeadlessPoll();
    switch (state) {
        case DOWNLOAD_STATE_FAILED:
            LogMsg(LOG_ERROR, "Download failed, shutting down.");
            return EventQuit();
        case DOWNLOAD_STATE_RELAUNCH:
            LogMsg(LOG_ERROR, "Executable patched, shutting down.");
            return EventQuit();
        case DOWNLOAD_STATE_DONE:
            LogMsg(LOG_DEBUG, "Download manifest progress: complete");
            DownloadTrackEnd(s_track);
            return EndUpdate();
        case DOWNLOAD_STATE_EXECUTABLE:
        case DOWNLOAD_STATE_MANIFEST: {
            const DnProgress progress = DownloadGetProgress();
            if (progress.filesRemaining < 0 || (progress.signature == s_lastSignature && progress.percent != 100))
                break;
            s_lastSignature = progress.signature;
            if (state == DOWNLOAD_STATE_EXECUTABLE)
                LogMsg(LOG_DEBUG, "Download executable progress: %u%%", progress.percent);
            else
                LogMsg(LOG_DEBUG, "Download manifest progress: %u files remaining (%u%%)", progress.filesRemaining,
                       progress.percent);
            break;
        }
        default:
            break;
    }
    EventTimerCreate(POLL_SECONDS, MainPollDownload, nullptr);
}

void StartUpdate() {
    const bool image = ParamGetFlag(PARAM_IMAGE);
    if (EventContextIsPlayback()) {
        DownloadStartHeadless(image, false);
    } else if (ParamGetFlag(PARAM_NOPATCHUI)) {
        DownloadStartHeadless(image, false);
        s_track = DownloadTrackBegin(false, false);
        LogMsg(LOG_DEBUG, "Download progress: connecting");
        MainPollDownload({});
    } else if (DownloadStartWithWindow(!MainInstIsInPlace(), image,
                                       ParamGetFlag(PARAM_UPDATE) || ParamGetFlag(PARAM_REPAIR),
                                       ParamGetFlag(PARAM_FQDN))) {
        EndUpdate();
    } else {
        EventQuit();
    }
}

// ---- In front of other windows, or behind them ----

void ChooseFrameRate() {
    UiSetFrameRateLimit(s_isForeground ? 0 : MAX_FRAME_RATE);
}

void MainSetActive(bool active) {
    if (active == s_isForeground) return;
    s_isForeground = active;
    SndSetAppActive(active);
    ChooseFrameRate();
}

void MainOnActivate(const EventInfo&, const void* payload) {
    if (GrDeviceExists() && GrDeviceGetMode({}) == GR_MODE_FULL_SCREEN)
        MainSetActive(*static_cast<const u32*>(payload));
}

void MainOnFocusGained(const EventInfo&, const void*) {
    MainSetActive(true);
}

void MainOnFocusLost(const EventInfo&, const void*) {
    MainSetActive(false);
}

void MainOnUpdate(const EventInfo&, const void* payload) {
    ChooseFrameRate();
    AgentAdvance(*static_cast<const u32*>(payload));
}

void MainOnQuit(const EventInfo&, const void*) {
    DownloadCloseWindow();
    PrefFlushLocal();
    UiShutdown();
    AgentShutdown(true);
    NetClientShutdown();
    CpsShutdown();
    ModelShutdown();
    SndShutdown();
}

}  // namespace

void MainOnCreate(const EventInfo&, const void* payload) {
    const EventStart& start = *static_cast<const EventStart*>(payload);
    CByteReader reader({reinterpret_cast<const u8*>(&start + 1), start.bytes});
    reader.ReadTo(&s_login, sizeof s_login);
    if (EventContextIsPlayback()) {
        ParamLoad(&reader);
        if (const char16_t* address = ParamGetString(PARAM_AUTHSRV); *address) NetSetAuthServer(address);
        PrefLoadLocal(reader.Rest());
    }
    if (*s_login.password && !EventContextIsPlayback())
        StrCopy(s_login.password, ParamGetString(PARAM_PASSWORD), arrsize(s_login.password));
    EventRegisterHandler(EVENT_QUIT, MainOnQuit, 0);
    EventRegisterHandler(EVENT_ACTIVATE, MainOnActivate, 0);
    EventRegisterHandler(EVENT_FOCUS_GAINED, MainOnFocusGained, 0);
    EventRegisterHandler(EVENT_FOCUS_LOST, MainOnFocusLost, 0);
    EventRegisterHandler(EVENT_UPDATE, MainOnUpdate, 1);
    EventRegisterHandler(EVENT_MESSAGE, MainOnMessage, 1);
    EventSetFrameRateLimit(MAX_FRAME_RATE);
    SeedRandom();
    TextSetSecureStrings(TEXT_NONE, ConstTxtEmbGetSecureBits());
    ChooseTerritory();
    ModelSetRetainData(true);
    AgentUseMapWays();
    if (EventContextIsPlayback()) ModelSuspendImpostors(true);  // their pictures come at other times than recorded
    StartUpdate();
}

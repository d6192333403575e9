#include "Base/ByteReader.h"
#include "Base/ErrReport.h"
#include "Base/Io.h"
#include "Base/Log.h"
#include "Base/OsSystem.h"
#include "Base/Path.h"
#include "Base/Prop.h"
#include "Base/Thread.h"
#include "Base/Url.h"
#include "Client/ErrDialog.h"
#include "Client/MainCli.h"
#include "Client/MainInst.h"
#include "Download/DnApi.h"
#include "Event/OsInput.h"
#include "Net/NetCli.h"
#include "Net/NetDiag.h"
#include "Platform/PlatShell.h"
#include "Platform/PlatSystem.h"
#include "Platform/PlatWindow.h"
#include "Settings/LoginBlock.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Settings/PrefLocal.h"
#include "Setup/DnDialog.h"
#include "Setup/InInstall.h"
#include "Setup/SetupArt.h"
#include "Text/ConstTxtEmb.h"
#include "Text/Lang.h"

// The entry of the program. The main thread brings the modules up, waits for the end of the last event context,
// and cleans up. The game runs in the client's context (Client/MainCli.h).

namespace {

LogQueue* s_logQueue = nullptr;  // keeps what is logged for a crash report
u32 s_logFile = 0;
bool s_downloadStarted = false;

void StartLogFile() {
    char16_t path[PATH_CHARS];
    PathGetProgramDir(path, PATH_CHARS);
    PathJoin(path, path, ProductGetShortName(), PATH_CHARS);
    PathSetDefaultExt(path, path, u".log", PATH_CHARS);
    s_logFile = LogFileOpen(path);
}

void CopyParamOrPref(std::span<char16_t> out, u32 param, u32 pref) {
    const char16_t* text = ParamGetString(param);
    StrCopy(out.data(), *text ? text : PrefGetString(pref), static_cast<u32>(out.size()));
}

LoginBlock MainBuildLogin() {
    LoginBlock login{};
    login.flags[0] = ParamGetFlag(PARAM_LOGIN_FLAG0);
    login.flags[1] = ParamGetFlag(PARAM_LOGIN_FLAG1);
    login.safeVideoMode = OsKeyIsDown(KEY_ALT) && OsKeyIsDown(KEY_CTRL) && OsKeyIsDown(KEY_SHIFT);
    CopyParamOrPref(login.email, PARAM_EMAIL, PREF_STRING_EMAIL);
    CopyParamOrPref(login.securityCharacterName, PARAM_CHARACTER, PREF_STRING_SECURITY_CHARACTER_NAME);
    // The block stands in recordings. Here it tells only that there is a password.
    if (*ParamGetString(PARAM_PASSWORD)) StrCopy(login.password, u"*", arrsize(login.password));

    login.hasPostProcess = PrefGetFlag(PREF_FLAG_POST_PROCESS);
    login.isInFullDetail = PrefGetFlag(PREF_FLAG_NO_LOD);
    login.reflections = PrefGetEnum(PREF_ENUM_REFLECTIONS);
    login.shadowQuality = PrefGetEnum(PREF_ENUM_SHADOW_QUALITY);
    login.terrainQuality = PrefGetEnum(PREF_ENUM_TERRAIN_QUALITY);
    login.textureLod = PrefGetValue(PREF_VALUE_TEXTURE_LOD);

    login.hasEax = PrefGetFlag(PREF_FLAG_SOUND_EAX);
    login.isStereoOptimized = PrefGetFlag(PREF_FLAG_SOUND_OPTIMIZE_STEREO);
    login.isHeardInBackground = PrefGetFlag(PREF_FLAG_SOUND_GLOBAL_FOCUS);
    login.hasHardware3d = PrefGetFlag(PREF_FLAG_SOUND_HARDWARE_3D);
    login.hasSoftware3d = !ParamGetFlag(PARAM_SMIX) && PrefGetFlag(PREF_FLAG_SOUND_SOFTWARE_3D);
    login.soundQuality = PrefGetValue(PREF_VALUE_SOUND_QUALITY);
    login.volumeMaster = PrefGetValue(PREF_VALUE_VOL_MASTER);
    login.volumeMusic = PrefGetValue(PREF_VALUE_VOL_MUSIC);
    login.volumeBackground = PrefGetValue(PREF_VALUE_VOL_BACKGROUND);
    login.volumeDialog = PrefGetValue(PREF_VALUE_VOL_DIALOG);
    login.volumeEffect = PrefGetValue(PREF_VALUE_VOL_EFFECT);
    login.volumeUi = PrefGetValue(PREF_VALUE_VOL_UI);
    return login;
}

void SetInstallTexts() {
    const char* texts[IN_STRS];
    constexpr u32 ids[] = {
        // in the order of EInStr
        TXT_EMB_PRODUCT,        TXT_EMB_LOCATION,           TXT_EMB_FOLDERS,     TXT_EMB_SELECT_FOLDER,
        TXT_EMB_INVALID_FOLDER, TXT_EMB_CANT_CREATE_FOLDER, TXT_EMB_FOLDER_OK,   TXT_EMB_FOLDER_CANCEL,
        TXT_EMB_WEB_SITE,       TXT_EMB_SUPPORT_SITE,       TXT_EMB_WEB_ADDRESS, TXT_EMB_SUPPORT_ADDRESS,
        TXT_EMB_DISK_FULL,      TXT_EMB_UNINSTALLED,        TXT_EMB_UNINSTALL,
    };
    static_assert(arrsize(ids) == IN_STRS);
    for (u32 i = 0; i < IN_STRS; ++i)
        texts[i] = ConstTxtEmbGet(ids[i]);
    texts[IN_STR_UNINSTALL] += StrLen("> ");  // a choice there, here the name of an entry
    InInstallInit(texts);
}

void SetIcon() {
    const DnPicture icon = DnPictureDecode(SetupArtGet(SETUP_ART_ICON));
    PlatWindowSetIcon(icon.pixels.data(), icon.dims.x);
}

// False: the program ends.
bool MainStartup(char** arguments) {
    OsSetCurrentDirToProgram();
    UrlSetLanguage(static_cast<i32>(LangGetDefault()));
    for (u32 i = 0; i < ERR_TEXTS; ++i)
        ErrSetText(i, ConstTxtEmbGet(TXT_EMB_CRASH_SEND + i));
    ExeWatchdogSetFlags(EXE_WATCHDOG_HOT_KEY, 0);
    ParamParse();
    PlatCommandLineHide(arguments, ParamGetString(PARAM_PASSWORD));
    s_logQueue = LogQueueCreate(0);
    if (ParamGetFlag(PARAM_LOG)) StartLogFile();
    if (ParamGetFlag(PARAM_EXIT)) return false;

    SetIcon();
    SetInstallTexts();
    char16_t folder[PATH_CHARS];
    InInstallGetUserDataPath(PATH_CHARS, folder);
    OsSetBaseFolder(folder);
    if (const char16_t* address = ParamGetString(PARAM_AUTHSRV); *address) NetSetAuthServer(address);
    if (ParamGetFlag(PARAM_DIAG)) {
        PathJoin(folder, folder, DnToWide(NetDiagLogName()).c_str(), PATH_CHARS);
        NetDiagRun(folder);
        return false;
    }
    if (!MainInstCheck()) return false;
    s_downloadStarted = true;
    DownloadSetEnabled(!ParamGetFlag(PARAM_NODOWNLOAD));
    if (!DownloadStartup()) return false;
    PrefStartup();
    if (const char16_t* recording = ParamGetString(PARAM_PLAYBACK); *recording) {
        PlatPretend();  // the player has done it once
        EventContextCreatePlayback(MainOnCreate, recording);
        return true;
    }
    TArray<u8> start;
    CByteWriter(start).Write(MainBuildLogin());
    ParamSave(&start);
    PrefSaveLocal(&start);
    const char16_t* recording = ParamGetString(PARAM_RECORD);
    EventContextCreate(MainOnCreate, start.Span(), *recording ? recording : nullptr);
    return true;
}

void MainShutdown() {
    if (s_downloadStarted) DownloadShutdown();
    if (s_logQueue) LogQueueDestroy(s_logQueue);
    if (s_logFile) LogFileClose(s_logFile);
}

}  // namespace

int main(int argc, char** argv) {
    PlatMemoryKeep();
    PlatWritePrivately();
    if (ErrStart(argc, argv, ErrDialogShow)) return 0;
    if (MainStartup(argv)) {
        PlatOnEndRequest([] {  // before the start there is nothing to save
            OsWindowEndAll();
            EventQuit();
        });
    } else {
        EventQuit();
    }
    IoWaitForExit();
    MainShutdown();
    return EventPlaybackIsAstray() || DownloadLacksScreen();
}

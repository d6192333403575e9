#include <algorithm>
#include <atomic>
#include <cstdio>

#include "Base/Cmd.h"
#include "Base/ExeTime.h"
#include "Base/Log.h"
#include "Base/Path.h"
#include "Net/Msg/ServerKey.h"
#include "Platform/PlatAsyncFile.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatFile.h"
#include "Platform/PlatShell.h"
#include "Realm/Realm.h"

// The servers that the client talks to, for play and tests on one machine. Nobody else can reach them.
//
//   Realm                                        serves the files of Qz.snapshot beside it
//   Realm -world=Content/World                   lets people play in the sample world
//   Realm -accounts=Mine.txt                     keeps the accounts there, not in Accounts.txt beside it
//   Realm -players=players.lock                  ends when nobody has a share of that file's lock any more, nor a way
//                                                back to a mission
//   Realm -files=new.snapshot -older=old.snapshot
//   Realm -program=Qz -programid=386667 -programbuild=37958
//                                                clients of another number become this program; the makers' signature,
//                                                if it has one, lies in Qz.sig

namespace {

enum EOption : u32 {
    OPTION_PORT,
    OPTION_FILES,
    OPTION_OLDER,
    OPTION_PROGRAM,
    OPTION_PROGRAM_ID,
    OPTION_PROGRAM_BUILD,
    OPTION_WORLD,
    OPTION_ACCOUNTS,
    OPTION_PLAYERS,
};
constexpr CmdDefinition OPTIONS[] = {
    {CMD_TYPE_UNSIGNED, u"port", OPTION_PORT},
    {CMD_TYPE_STRING, u"files", OPTION_FILES},
    {CMD_TYPE_STRING, u"older", OPTION_OLDER},
    {CMD_TYPE_STRING, u"program", OPTION_PROGRAM},
    {CMD_TYPE_UNSIGNED, u"programid", OPTION_PROGRAM_ID},
    {CMD_TYPE_UNSIGNED, u"programbuild", OPTION_PROGRAM_BUILD},
    {CMD_TYPE_STRING, u"world", OPTION_WORLD},
    {CMD_TYPE_STRING, u"accounts", OPTION_ACCOUNTS},
    {CMD_TYPE_STRING, u"players", OPTION_PLAYERS},
};
constexpr u32 LOCAL_HOST = 0x7F000001;
constexpr u16 DEFAULT_PORT = 6112;
constexpr u32 TICK_MS = 50;

std::atomic<bool> s_isEnding{false};

void ToErrorOutput(ELogSeverity severity, const char16_t* text) {
    if (severity < LOG_PERF) return;
    std::string line = PlatToUtf8(text);
    std::ranges::replace(line, '\\', '/');  // which stands in paths as the program has them
    std::fprintf(stderr, "Realm: %s\n", line.c_str());
}

bool AddArchive(CRealm& realm, const char16_t* name) {
    char16_t path[PATH_CHARS];
    PathFromString(path, name, PATH_CHARS);
    if (realm.files.AddArchive(path)) return true;
    LogMsg(LOG_ERROR, "'%s' can't be opened: no files are served from it", path);
    return false;
}

bool LoadWorld(CRealm& realm, HCmdParser options) {
    const char16_t* const world = CmdGetString(options, OPTION_WORLD);
    char16_t accounts[PATH_CHARS];
    PathGetProgramDir(accounts, PATH_CHARS);
    PathJoin(accounts, accounts, u"Accounts.txt", PATH_CHARS);
    if (const char16_t* const given = CmdGetString(options, OPTION_ACCOUNTS); *given)
        StrCopy(accounts, given, PATH_CHARS);
    if (*world) return realm.LoadWorld(world, accounts);
    return realm.accounts.Load(u"", accounts);
}

// Without a number it is the usual port, or the next one that is free: other users of this machine have realms, too.
bool Listen(CServer& server, u32 port) {
    constexpr u32 TRIES = 100;
    if (port) return port <= 0xFFFF && server.Listen({LOCAL_HOST, static_cast<u16>(port)});
    for (u16 next = DEFAULT_PORT; next < DEFAULT_PORT + TRIES; ++next)
        if (server.Listen({LOCAL_HOST, next})) return true;
    return false;
}

bool Start(CRealm& realm, CServer& server, HCmdParser options) {
    if (!ServerKeyGetSecret(&realm.key, true)) return false;  // as the realm has said
    char16_t path[PATH_CHARS];
    if (const char16_t* files = CmdGetString(options, OPTION_FILES); *files) {
        if (!AddArchive(realm, files)) return false;
    } else {
        PathGetProgramDir(path, PATH_CHARS);
        PathJoin(path, path, u"Qz.snapshot", PATH_CHARS);
        AddArchive(realm, path);
    }
    if (const char16_t* older = CmdGetString(options, OPTION_OLDER); *older && !AddArchive(realm, older)) return false;

    if (const char16_t* program = CmdGetString(options, OPTION_PROGRAM); *program) {
        const std::vector<u8> image = PlatFileRead(program);
        const u32 id = CmdGetValue(options, OPTION_PROGRAM_ID);
        const u32 build = CmdGetValue(options, OPTION_PROGRAM_BUILD);
        if (!id || !build || !PlatFileIsProgram(image)) {
            LogMsg(LOG_ERROR, "'%s' is no program, or its numbers are missing", program);
            return false;
        }
        PathSetExt(path, program, u".sig", PATH_CHARS);
        realm.files.SetProgram(id, build, image, PlatFileRead(path));
    }
    if (!LoadWorld(realm, options)) return false;
    PathGetProgramDir(path, PATH_CHARS);
    PathJoin(path, path, u"Qz.ground", PATH_CHARS);
    if (!realm.LoadGround(PlatFileRead(path))) LogMsg(LOG_ERROR, "Without '%s' nothing stands in anybody's way", path);
    const u32 port = CmdGetValue(options, OPTION_PORT);
    if (!Listen(server, port)) {
        LogMsg(LOG_ERROR, "Port %u can't be used", port ? port : DEFAULT_PORT);
        return false;
    }
    realm.port = server.GetPort();
    LogMsg(LOG_PERF, "Ready on port %u", u32{server.GetPort()});
    return true;
}

// Once the realm has the file's lock for itself it keeps it until it has ended: whoever wants to play now waits.
bool IsDeserted(const CRealm& realm, const std::u16string& players) {
    constexpr u32 INTERVAL_MS = 500;
    static u32 s_last = ExeTimeGetMs();
    static const PlatAsyncFile* s_lock;
    if (players.empty() || ExeTimeGetMs() - s_last < INTERVAL_MS || realm.players.AreOnMission()) return false;
    s_last = ExeTimeGetMs();
    PlatAsyncFileInfo info;
    s_lock = PlatAsyncFileOpen(players.c_str(), PLAT_OPEN_WRITE, &info);
    return s_lock || PlatLastError() == PLAT_ERROR_FILE_NOT_FOUND;
}

}  // namespace

int main() {
    PlatWritePrivately();
    LogSinkRegister(ToErrorOutput);
    CRealm realm;
    CServer server(&realm);
    const HCmdParser options = CmdParserCreate(OPTIONS);
    const bool isReady = CmdParse(options) && Start(realm, server, options);
    const std::u16string players = CmdGetString(options, OPTION_PLAYERS);
    HandleClose(options);
    if (!isReady) return 1;
    PlatOnEndRequest([] { s_isEnding = true; });
    while (!s_isEnding && !realm.accounts.AreDeleted() && !IsDeserted(realm, players)) {
        server.Run(TICK_MS);
        realm.Step();
    }
    if (realm.accounts.AreDeleted()) {
        LogMsg(LOG_PERF, "The accounts were deleted: the next realm begins anew");
        return 0;
    }
    return realm.Save() ? 0 : 1;
}

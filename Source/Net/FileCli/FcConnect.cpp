/*
 * Finds a file server, keeps one connection to it and turns its records into files that wait to be
 * stored. A search looks up names or takes a given address and calls what it finds; the first
 * valid greeting makes that connection the session, and the others are dropped. Requests then
 * carry sequence numbers, by which headers and data find their files again. Socket and lookup
 * callbacks take the lock of FcGet themselves, while a timer function watches for silence and
 * starts the next search. A lost session puts its unanswered requests back among the waiting
 * files.
 */
#include <algorithm>

#include "Base/ByteReader.h"
#include "Base/DnsName.h"
#include "Base/ExeTime.h"
#include "Base/Io.h"
#include "Base/Log.h"
#include "Base/Prop.h"
#include "Base/Socket.h"
#include "Net/FileCli/FileCliInternal.h"
#include "Net/Msg/MsgCall.h"
#include "Net/Msg/ProgramSign.h"
#include "Text/ConstFile.h"

// All servers are called at once, and the first that greets is the nearest. When its connection breaks, the search
// begins anew, and goes on while the program runs on what it has.

u32 g_fcPatienceMs = 15'000;
// The pause after the first search in vain; EndSearchIfInVain doubles it with each further one, up
// to 32 times this.
u32 g_fcPauseMs = 250;

namespace {

// The highest number that LookUp puts into a server name; counting starts at 1.
constexpr u32 MAX_SERVERS = 16;
constexpr u32 MAX_FAILURES = 5;  // searches in vain, one after the other, before the program does without
constexpr u32 WINDOW_BYTES = 1 << 20, SMALL_WINDOW_BYTES = 64 << 10;
constexpr u32 MAX_UNSTORED_BYTES = 32 << 20;  // beyond that the server has to wait
constexpr u32 MAX_PACKAGE_BYTES = 512 << 20;  // of a file
constexpr u32 SURE_BYTES = 64 << 20;          // a package beyond that
constexpr u32 MAX_GROWTH = 1024;              // can't have been compressed to less than this part

struct Conn {
    TLink m_link;
    ExeAddress address;
    u32 connectId = 0;
    CNtSocket* sock = nullptr;  // null before it stands
    CMsgCall call;
    TArray<u8> said;  // by the server: a record whose rest hasn't come yet
    // Counts from the call, not from the moment the connection stands, so connecting uses up part
    // of the patience for a greeting.
    const u32 since = ExeTimeGetMs();
    bool isDropped = false;  // what still comes of it doesn't count
};

enum EPhase : u32 {
    PHASE_REST,  // no connection, and no need of one
    PHASE_SEARCH,
    PHASE_PAUSE,  // until the next search
    PHASE_CONNECTED,
    PHASE_FAILED,
};

struct Connect {  // guarded by the lock of FcGet
    bool isStopping = false;
    bool isQualified = false;
    EPhase phase = PHASE_REST;
    TList<Conn> conns{&Conn::m_link};
    // While this isn't 0, a search can't be in vain and FcConnectStop keeps waiting.
    u32 lookups = 0;  // under way
    u32 failures = 0;
    bool isOffline = false;  // since the last of them
    u32 phaseSince = 0;
    u32 pauseMs = 0;
    std::vector<ExeAddress> liars;

    Conn* session = nullptr;  // with the server in use
    // Set by the first header that answers a request still asked for. Drop decides by it whether
    // the loss of the session counts as a failure.
    bool hasSessionHelped = false;
    u32 lastHeard = 0;
    u32 lastSequence = 0;
    // Running totals since the greeting. Their difference is what the server hasn't been told of
    // yet, and being unsigned it stays right when they wrap.
    u32 taken = 0, toldTaken = 0;  // bytes of FILE_DATA
};
// Never destroyed, so callbacks on other threads still find it while the program exits.
Connect& Get() {
    static Connect& connect = *new Connect;
    return connect;
}

u32 Notify(CNtSocket* sock, u32 code, void* record, void** user);

void SetPhase(EPhase phase) {
    Get().phase = phase;
    Get().phaseSince = ExeTimeGetMs();
}

// False when the connection is gone, which Notify hears of, too.
bool Send(Conn* conn, u32 sequence, EFileRecord type, const void* content = nullptr, u16 bytes = 0) {
    // Record header and content are enciphered as one message and leave in one send. With the
    // default arguments the record is just its header.
    TArray<u8> message, enciphered;
    CByteWriter writer(message);
    writer.Write(FileRecord{sequence, type, bytes});
    writer.WriteBytes({static_cast<const u8*>(content), bytes});
    conn->call.Say(&enciphered, message.Span());
    return IoSocketSend(conn->sock, enciphered.Data(), enciphered.Count());
}

// ---- Looking for a server ----

void Call(const ExeAddress& address) {
    Connect& connect = Get();
    // A server that sent damaged files isn't called again before FcConnectStart clears the list.
    for (const ExeAddress& liar : connect.liars)
        if (!ExeAddrCompare(liar, address)) return;
    // Notify gets this as its user pointer and deletes it once the connection has closed or
    // failed, so nobody else may delete it.
    Conn* const conn = new Conn;
    conn->address = address;
    connect.conns.Link(conn);
    const MsgConnect& connectData = conn->call.Begin(CONNECT_FILE, address);
    // The system chooses the buffers, which it lets grow with the line.
    IoSocketConnect(&conn->connectId, address, Notify, conn,
                    {reinterpret_cast<const u8*>(&connectData), sizeof connectData}, 0, 0, 0, 0, 0);
}

// To be called after whatever may have ended a search: it does nothing while a lookup runs or a
// connection is left that isn't dropped. Otherwise it counts a failure and chooses between a pause
// and giving up. Only a program that lacks files gives up, at the fifth failure; one that has them
// all goes on searching.
void EndSearchIfInVain() {
    Connect& connect = Get();
    if (connect.phase != PHASE_SEARCH || connect.lookups) return;
    for (const Conn* conn = connect.conns.Head(); conn; conn = connect.conns.Next(conn))
        if (!conn->isDropped) return;
    ++connect.failures;
    const std::span<const u32> manifest = ConstManifestGet(0);
    const bool isComplete = FcGet().isPlayback || std::ranges::all_of(manifest, FcArchiveHas);
    const bool isEnough = connect.failures >= MAX_FAILURES;
    if (isEnough && !isComplete) {
        LogMsg(LOG_ERROR, "No file server can be reached");
        SetPhase(PHASE_FAILED);
    } else {
        SetPhase(PHASE_PAUSE);
        // With 250 ms the pauses are 250, 500, 1000, 2000 and so on; the shift stops at 5, so from
        // the sixth failure on each is 8000 ms.
        connect.pauseMs = g_fcPauseMs << std::min(connect.failures - 1, MAX_FAILURES);
    }
    // While no program is known yet, one search in vain is enough if all files are there, so that
    // the start isn't held up for five. The program's own file id then takes the place of a
    // greeting. isOffline keeps the message from being repeated after each further search.
    if (isComplete && !connect.isOffline && (isEnough || !FcGet().isProgramKnown)) {
        LogMsg(LOG_ERROR, "No file server can be reached: the program goes on with the files that it has");
        connect.isOffline = true;
        if (!FcGet().isProgramKnown) FcSetProgram({.programFileId = ConstGetProgramFileId()});
    }
    FcWake();
}

void LookUp(u32 server);

void OnLookedUp(void* user, const char16_t*, std::span<const ExeAddress> addresses) {
    CAutoLock lock(FcGet().lock);
    Connect& connect = Get();
    // Counted down before any return, because FcConnectStop waits for 0 even when the result is no
    // longer wanted.
    --connect.lookups;
    if (connect.isStopping || connect.phase != PHASE_SEARCH) return;
    for (const ExeAddress& address : addresses)
        Call(address);
    const u32 server = static_cast<u32>(reinterpret_cast<std::uintptr_t>(user));
    // Names are tried in a chain: server 1, then 2, until one has no address or 16 is reached. The
    // next lookup is counted before the check below, which would otherwise end the search between
    // two names.
    if (!addresses.empty() && server < MAX_SERVERS) LookUp(server + 1);
    EndSearchIfInVain();
}

void LookUp(u32 server) {
    char16_t name[128];
    DnsNameBuild(0, u"File", server, 1, arrsize(name), name, Get().isQualified ? DNS_NAME_QUALIFIED : EDnsName{});
    ++Get().lookups;
    u32 lookupId;
    // The server's number itself travels as the user pointer, so there is nothing to free when the
    // lookup ends or is cancelled.
    ExeAddrLookup(&lookupId, OnLookedUp, name, NET_DEFAULT_PORT, reinterpret_cast<void*>(std::uintptr_t{server}));
}

void Search() {
    SetPhase(PHASE_SEARCH);
    if (FcGet().isPlayback) {
        // Nothing is sent.
    } else if (const ExeAddress* given = NetGetAuthServer()) {
        Call(*given);
    } else {
        LookUp(1);
    }
    // Needed when nothing was started, as in playback or when the given address is among the
    // liars: no callback would come to end the search.
    EndSearchIfInVain();
}

// ---- A connection ----

void Drop(Conn* conn) {
    Connect& connect = Get();
    // Dropping twice is harmless. The Conn stays in the list until Notify deletes it, which is why
    // loops over the list may call this and still go on to the next.
    if (conn->isDropped) return;
    conn->isDropped = true;
    // Before the connection stands there is no socket, just the id of the attempt to cancel.
    if (conn->sock)
        IoSocketDisconnect(conn->sock);
    else
        IoSocketConnectCancel(Notify, conn->connectId);
    if (conn != connect.session) return;

    // What was asked for is asked again, in the same order. The next server may have other content.
    connect.session = nullptr;
    FcState& state = FcGet();
    state.current.clear();
    // Taken from the tail and put in front: A, B, C move as C, B, A and so stand as A, B, C again.
    while (FcFile* file = state.asked.Tail())
        FcSetStage(file, FC_STAGE_WAITING, true);
    state.incomingFile = 0;
    if (connect.hasSessionHelped) connect.failures = 0;
    // After a useful session, or with nothing left to fetch, the phase is REST, from which
    // FcConnectKeep searches at once if files are wanted. Otherwise the loss counts as a search in
    // vain, so that a server that greets and then breaks off is met with growing pauses and not
    // called in a tight loop.
    if (connect.hasSessionHelped || !state.files.Head()) {
        SetPhase(PHASE_REST);
    } else {
        SetPhase(PHASE_SEARCH);
        EndSearchIfInVain();
    }
    FcWake();
}

void Refuse(Conn* conn, const char* reason) {
    char16_t address[32];
    ExeAddrToString(conn->address, address, arrsize(address), EXE_ADDR_HOST_AND_PORT);
    LogMsg(LOG_ERROR, "File server %s %s", address, reason);
    // Makes Drop count a failure where files are still wanted, so a server that misbehaves late
    // doesn't reset the count.
    if (conn == Get().session) Get().hasSessionHelped = false;  // whatever it did before
    Drop(conn);
}

// Null when no request with that number is open, for example because it was cancelled; the callers
// tell that from a number that was never given out.
FcFile* FindAsked(u32 sequence) {
    const FcFileList& asked = FcGet().asked;
    FcFile* file = asked.Head();
    while (file && file->m_sequence != sequence)
        file = asked.Next(file);
    return file;
}

// A version that isn't newer, or comes from nobody knows whom, is none.
bool IsProgramGood(const FileGreeting& greeting, std::span<const u8> signature) {
    const char* fault = nullptr;
    if (greeting.programBuild < ProductGetBuild()) fault = "is older than this one";
    if (!ProgramIsSigned(greeting, signature)) fault = "isn't signed by who makes this program";
    if (fault) LogMsg(LOG_ERROR, "The program goes on: the version that it was offered %s", fault);
    return !fault;
}

bool OnGreeting(Conn* conn, std::span<const u8> content) {
    Connect& connect = Get();
    CByteReader reader(content);
    FileGreeting greeting = reader.Read<FileGreeting>();
    const u32 own = ConstGetProgramFileId();
    // A second greeting in a session is refused like any other nonsense.
    if (!reader.IsOk() || connect.session) return false;
    if (greeting.programFileId < FILE_PROGRAM || greeting.programFileId >= FILE_TEXTS)
        return false;  // another file's id
    // Of its own version nothing more is taken, because nobody has signed that.
    if (greeting.programFileId == own || !IsProgramGood(greeting, reader.Rest())) greeting = {.programFileId = own};
    FcSetProgram(greeting);

    char16_t address[32];
    ExeAddrToString(conn->address, address, arrsize(address), EXE_ADDR_HOST_AND_PORT);
    LogMsg(LOG_PERF, "FileSrv (%s)", address);
    // Set before the others are dropped, so that Drop sees that they aren't the session and leaves
    // files and phase alone.
    connect.session = conn;
    connect.isOffline = connect.hasSessionHelped = false;
    // Sequence numbers and window totals belong to one connection; the first request of each gets
    // number 1.
    connect.lastSequence = connect.taken = connect.toldTaken = 0;
    SetPhase(PHASE_CONNECTED);
    for (Conn* other = connect.conns.Head(); other; other = connect.conns.Next(other))
        if (other != conn) Drop(other);
    // Forced, because nothing has been taken yet and the usual threshold would hold the first
    // window back.
    FcConnectUpdateWindow(true);
    FcWake();
    return true;
}

bool IsPlausible(const FcFile* file, const FileHeader& header) {
    // Checked before any size is used: a package has at most 512 MiB, and its packed form is
    // neither empty nor larger than the package.
    if (header.bytes > MAX_PACKAGE_BYTES || header.packedBytes > header.bytes || !header.packedBytes) return false;
    // A package of 128 MiB must have at least 128 KiB packed: 134217728 / 1024 = 131072. Up to 64
    // MiB this isn't asked.
    if (header.bytes > SURE_BYTES && header.bytes / MAX_GROWTH > header.packedBytes) return false;
    // A difference needs an old version to be applied to.
    if (header.kind == FILE_DIFFERENCE && file->m_own == FileVersion{}) return false;
    // From 0 the server starts the content over. Any other start must continue exactly what is
    // here: with 300000 bytes held, fromByte must be 300000, and kind, packed size and version
    // must be those of the earlier header.
    if (!header.fromByte) return true;
    return header.fromByte == file->m_data.Count() && header.kind == file->m_header.kind &&
           header.packedBytes == file->m_header.packedBytes &&
           std::ranges::equal(header.version, file->m_header.version);
}

void OnReceived(FcFile* file) {
    FcState& state = FcGet();
    state.incomingFile = 0;
    // Counts until the file is stored; above MAX_UNSTORED_BYTES FcConnectUpdateWindow grants the
    // server nothing more.
    state.unstoredBytes += file->m_header.packedBytes;
    state.progress.downloadIndex += file->m_tasks.Count();
    FcSetStage(file, FC_STAGE_RECEIVED);
    FcWake();
}

bool OnHeader(u32 sequence, std::span<const u8> content) {
    CByteReader reader(content);
    const FileHeader header = reader.Read<FileHeader>();
    if (!reader.IsOk()) return false;
    FcFile* const file = FindAsked(sequence);
    // Its answer may have been on the way already, so it is passed over. A number above the last
    // one given out was never asked for, and the connection is refused.
    if (!file) return sequence <= Get().lastSequence;  // it was cancelled
    switch (header.kind) {
        case FILE_MISSING:
            FcEndMissing(file);
            break;
        case FILE_UNCHANGED:
            // The server can't call unchanged what the request said isn't here.
            if (file->m_own == FileVersion{}) return false;
            FcGet().current.insert(file->m_value);
            FcEndFile(file, false);
            break;
        case FILE_WHOLE:
        case FILE_DIFFERENCE:
            // Has to come before m_header is replaced, since a continued download is compared with
            // the old header.
            if (!IsPlausible(file, header)) return false;
            file->m_data.SetCapacity(header.packedBytes, header.fromByte);  // takes no memory before something comes
            file->m_header = header;
            FcGet().incomingFile = file->m_value;
            // When an earlier connection had already brought every byte, no data follows that
            // could complete the file.
            if (file->m_data.Count() == header.packedBytes) OnReceived(file);
            break;
        default:
            return false;
    }
    Get().hasSessionHelped = true;
    FcWake();
    return true;
}

bool OnData(u32 sequence, std::span<const u8> content) {
    const u32 bytes = static_cast<u32>(content.size());
    // Counted before the file is looked for: data of a cancelled request uses up the window as
    // well, and without this the server would run out of room.
    Get().taken += bytes;
    FcGet().progress.receivedBytes += bytes;
    FcConnectUpdateWindow(false);
    FcFile* const file = FindAsked(sequence);
    if (!file) return sequence <= Get().lastSequence;
    // No record may be empty or go past the announced size: with 100000 bytes packed and 98000
    // here, one of 2500 is refused, because 2000 are left.
    if (!bytes || bytes > file->m_header.packedBytes - file->m_data.Count()) return false;
    file->m_data.Append(content);
    if (file->m_data.Count() == file->m_header.packedBytes) OnReceived(file);
    return true;
}

bool OnRecord(Conn* conn, const FileRecord& record, std::span<const u8> content) {
    Get().lastHeard = ExeTimeGetMs();
    if (record.type == FILE_GREETING) return OnGreeting(conn, content);
    // Until it has greeted, a connection may send nothing else. False makes OnRead refuse it.
    if (conn != Get().session) return false;
    if (record.type == FILE_HEADER) return OnHeader(record.sequence, content);
    return record.type == FILE_DATA && OnData(record.sequence, content);
}

void SayHello(Conn* conn) {
    const FileHello hello{
        .programId = ProductGetProgramId(), .build = ProductGetBuild(), .programFileId = ConstGetProgramFileId()};
    Send(conn, 0, FILE_HELLO, &hello, sizeof hello);
}

u32 OnRead(Conn* conn, IoSocketReadRecord* read) {
    if (conn->isDropped) return false;
    // Remembered so that the hello goes out once, at the read that completes the agreement on the
    // cipher.
    const bool wasAgreed = conn->call.IsAgreed();
    const u32 taken = conn->call.Hear(&conn->said, {read->buffer, read->bytes});
    if (taken == MSG_CIPHER_FAULT) {
        Drop(conn);
        return false;
    }
    read->consumed = taken;
    if (!wasAgreed && conn->call.IsAgreed()) SayHello(conn);

    CByteReader reader(conn->said.Span());
    while (!conn->isDropped) {
        const u32 begin = reader.Position();
        const FileRecord record = reader.Read<FileRecord>();
        const bool isTooLong = record.bytes > FILE_RECORD_MAX_BYTES;
        const std::span<const u8> content = reader.Bytes(record.bytes);
        // An incomplete record waits for the next read, but one that claims too many bytes is
        // refused right away instead of being collected.
        if (!reader.IsOk() && !isTooLong) {
            // Keeps just the unfinished record: if 1000 bytes are here and whole records fill 900,
            // the last 100 move to the front, and what comes next is appended to them.
            conn->said.Move(0, begin, conn->said.Count() - begin);
            conn->said.Truncate(conn->said.Count() - begin);
            return true;
        }
        if (isTooLong || !OnRecord(conn, record, content)) Refuse(conn, "talks nonsense");
    }
    return false;
}

u32 Notify(CNtSocket* sock, u32 code, void* record, void** user) {
    CAutoLock lock(FcGet().lock);
    Connect& connect = Get();
    Conn* const conn = static_cast<Conn*>(*user);
    switch (code) {
        case NOTIFY_SOCK_CONNECTED:
            conn->sock = sock;
            // Requests and windows are small records, which would otherwise be held back to be
            // joined with later ones.
            IoSocketSetNagle(sock, false);
            // The cancel in Drop may have come too late to prevent the connection.
            return !conn->isDropped;
        case NOTIFY_SOCK_READ:
            return OnRead(conn, static_cast<IoSocketReadRecord*>(record));
        case NOTIFY_SOCK_CLOSED:
            if (conn == connect.session) LogMsg(LOG_PERF, "The file server has closed the connection");
            // Comes before the delete, because it gives up the session and puts the requests back
            // if this was the one in use.
            Drop(conn);
            IoSocketDelete(sock);
            break;
        case NOTIFY_SOCK_CONNECT_FAILED:
            break;
    }
    // Reached when the connection is closed or has failed. It must leave the list before the check
    // below, which would take a failed call that nobody dropped for one still under way.
    delete conn;
    if (!connect.isStopping) EndSearchIfInVain();
    return 0;
}

}  // namespace

// ---- For the other parts ----

void FcConnectStart(bool isQualified) {
    // Takes no lock itself; the caller must hold that of FcGet, which guards Connect.
    Connect& connect = Get();
    connect.isStopping = false;
    connect.isQualified = isQualified;
    connect.failures = 0;
    connect.isOffline = false;
    connect.liars.clear();
    Search();
}

void FcConnectStop() {
    CCritSect& stateLock = FcGet().lock;
    Connect& connect = Get();
    {
        CAutoLock lock(stateLock);
        connect.isStopping = true;
        // Cleared before the loop, so that Drop neither puts files back nor begins a new search.
        connect.session = nullptr;
        SetPhase(PHASE_REST);
        for (Conn* conn = connect.conns.Head(); conn; conn = connect.conns.Next(conn))
            Drop(conn);
        ExeAddrLookupCancel(OnLookedUp, 0);
    }
    // The lock is released between two looks, since Notify and OnLookedUp need it to finish. A
    // caller that held it here would wait forever.
    for (;; ExeSleep(1)) {  // the rest ends on other threads
        CAutoLock lock(stateLock);
        if (!connect.lookups && connect.conns.IsEmpty()) return;
    }
}

EFileCliState FcConnectGetState() {
    switch (Get().phase) {
        // A pause counts as connecting, so the state doesn't flicker between searches.
        case PHASE_SEARCH:
        case PHASE_PAUSE:
            return FILECLI_STATE_CONNECTING;
        case PHASE_CONNECTED:
            return FILECLI_STATE_CONNECTED;
        case PHASE_FAILED:
            return FILECLI_STATE_CONNECT_FAILURE;
        default:
            return FILECLI_STATE_NONE;
    }
}

bool FcConnectIsOffline() {
    return Get().isOffline;
}

// The timer's function: does what is due in the current phase and returns the milliseconds until
// it wants to run again.
i32 FcConnectKeep() {
    Connect& connect = Get();
    if (connect.isStopping) return EXE_TIMER_NEVER;  // the timer's last run may end after FcConnectStop
    FcState& state = FcGet();
    const u32 now = ExeTimeGetMs();
    const i32 patience = static_cast<i32>(g_fcPatienceMs);
    switch (connect.phase) {
        case PHASE_REST:
            if (!state.files.Head()) return EXE_TIMER_NEVER;
            Search();
            return patience;
        case PHASE_SEARCH:
            // Concerns just the connections that stand; an attempt still under way is left to the
            // system, which reports its failure to Notify.
            for (Conn* conn = connect.conns.Head(); conn; conn = connect.conns.Next(conn))
                if (conn->sock && now - conn->since > g_fcPatienceMs) Refuse(conn, "doesn't greet");
            EndSearchIfInVain();
            return patience;
        case PHASE_PAUSE:
            // The unsigned difference stays right when the millisecond clock wraps.
            if (now - connect.phaseSince < connect.pauseMs)
                return static_cast<i32>(connect.pauseMs - (now - connect.phaseSince));
            Search();
            return patience;
        case PHASE_CONNECTED:
            // Silence is a fault only while an answer is owed.
            if (!state.asked.Head()) return EXE_TIMER_NEVER;
            if (now - connect.lastHeard > g_fcPatienceMs) Refuse(connect.session, "doesn't answer any more");
            return patience;
        default:
            return EXE_TIMER_NEVER;
    }
}

bool FcConnectAsk(FcFile* file) {
    Connect& connect = Get();
    constexpr u32 MAX_ASKED = 256;  // as many as hide the time that an answer takes
    u32 asked = 0;
    for (const FcFile* other = FcGet().asked.Head(); other; other = FcGet().asked.Next(other))
        ++asked;
    if (connect.phase != PHASE_CONNECTED || asked >= MAX_ASKED) return false;
    // After an idle time lastHeard is old, and FcConnectKeep would take the server for silent
    // right after the first request.
    if (!asked) connect.lastHeard = ExeTimeGetMs();
    file->m_sequence = ++connect.lastSequence;
    // Tells the server which version is here and how much of a broken-off download, so that it can
    // answer with unchanged, a difference or the remaining bytes.
    FileRequest request{.fileId = file->m_value,
                        .priority = file->m_priority,
                        .has = {},
                        .begun = {},
                        .begunBytes = file->m_data.Count(),
                        .begunKind = file->m_header.kind};
    std::ranges::copy(file->m_own, request.has);
    std::ranges::copy(file->m_header.version, request.begun);
    return Send(connect.session, file->m_sequence, FILE_REQUEST, &request, sizeof request);
}

void FcConnectCancel(u32 sequence) {
    if (Get().phase == PHASE_CONNECTED) Send(Get().session, sequence, FILE_CANCEL);
}

void FcConnectUpdateWindow(bool isChanged) {
    Connect& connect = Get();
    if (connect.phase != PHASE_CONNECTED || FcGet().unstoredBytes > MAX_UNSTORED_BYTES) return;
    const u32 room = FcGet().mode & FC_MODE_SMALL_WINDOW ? SMALL_WINDOW_BYTES : WINDOW_BYTES;
    // Told again after half the room: each 512 KiB with the normal window, each 32 KiB with the
    // small one. This saves a record for every piece of data and still renews the window before it
    // is used up.
    if (!isChanged && connect.taken - connect.toldTaken < room / 2) return;
    connect.toldTaken = connect.taken;
    const FileWindow window{connect.taken, room};
    Send(connect.session, 0, FILE_WINDOW, &window, sizeof window);
}

void FcConnectOnLie() {
    Connect& connect = Get();
    if (!connect.session) return;
    // Noted before Refuse, which ends the session and with it the access to the address.
    connect.liars.push_back(connect.session->address);
    Refuse(connect.session, "sends damaged files");
}

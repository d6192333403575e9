/*
 * Calls the account server, the file server and the account portal in turn and collects one line
 * for each finding in a Diagnosis. A server is looked up by name unless an address was given, then
 * connected to several times and asked for one reply, whereas a portal with a URL gets a single
 * HTTP request. Answers that arrive through callbacks are handed over in a TAnswer, which outlives
 * a waiter that gave up. At the end the report goes to a file and into the window, and a single
 * fault decides the return value.
 */
#include "Net/NetDiag.h"

#include <algorithm>
#include <memory>
#include <mutex>

#include "Base/DnsName.h"
#include "Base/ExeTime.h"
#include "Base/Log.h"
#include "Base/Prop.h"
#include "Net/Msg/MsgConnect.h"
#include "Net/NetInternal.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatFile.h"
#include "Platform/PlatHttp.h"
#include "Platform/PlatNet.h"
#include "Platform/PlatThread.h"
#include "Setup/DnDialog.h"

namespace {

// Bounds each single wait, not the whole run: a lookup, one connection attempt, one reply, one
// HTTP request.
constexpr u32 PATIENCE_MS = 5000;

struct Diagnosis {
    std::u16string report;
    // Goes from true to false and not back, so one fault outweighs the good lines before and after
    // it.
    bool isGood = true;

    template <class... Args>
    void Write(const char* format, const Args&... args) {
        char16_t line[512];
        StrPrintfV(line, arrsize(line), format, {CStrArg(args)...});
        report.append(line).append(u"\n");
    }
    template <class... Args>
    void WriteFault(const char* format, const Args&... args) {
        isGood = false;
        Write(format, args...);
    }
};

// ---- Waiting for what happens on other threads ----

template <class Result>
class TAnswer {  // may come when nobody waits any more
public:
    // The answer gets two owners: the waiter's pointer and a second one on the heap, which travels
    // through the C callback as its argument. Whoever lets go last frees it, so a callback after
    // the timeout still writes to living memory.
    static void* Make(std::shared_ptr<TAnswer>* answer) {
        *answer = std::make_shared<TAnswer>();
        // Give deletes this pointer, so each argument needs exactly one Give: none would leak it,
        // two would delete it twice.
        return new std::shared_ptr(*answer);
    }
    static void Give(void* argument, const Result& result) {
        // Declared before the lock and therefore destroyed after it: the mutex is unlocked before
        // the answer that holds it may be freed.
        const std::unique_ptr<std::shared_ptr<TAnswer>> answer(static_cast<std::shared_ptr<TAnswer>*>(argument));
        const std::lock_guard lock((*answer)->m_lock);
        (*answer)->m_result = result;
        (*answer)->m_hasCome.Set();
    }
    Result Wait() {
        // Whether the event came isn't looked at. After a timeout the result is still the
        // value-initialised one, an empty list or 0, which the callers take for a failure.
        m_hasCome.Wait(PATIENCE_MS);
        // Needed after a timeout too, as Give may be writing at this moment.
        const std::lock_guard lock(m_lock);
        return m_result;
    }

private:
    std::mutex m_lock;
    CPlatEvent m_hasCome;
    Result m_result{};
};

std::vector<u32> LookUp(const char16_t* name) {
    using Hosts = TAnswer<std::vector<u32>>;
    std::shared_ptr<Hosts> answer;
    char narrow[128];
    StrToUtf8(narrow, name, arrsize(narrow));
    const auto onFound = [](void* argument, std::span<const u32> hosts) {
        Hosts::Give(argument, {hosts.begin(), hosts.end()});
    };
    void* const argument = Hosts::Make(&answer);
    // A refused lookup is answered here, which frees the argument and spares the full wait below.
    if (!PlatLookup(narrow, onFound, argument)) Hosts::Give(argument, {});
    return answer->Wait();
}

// Returns the HTTP status, or 0 without an answer. The caller takes every other status for a sign
// of life, even 404 or 500.
u32 AskPortal(const std::string& url) {
    using Status = TAnswer<u32>;
    std::shared_ptr<Status> answer;
    void* const argument = Status::Make(&answer);
    const auto onAnswer = [](void* given, u32 status, std::string_view) { Status::Give(given, status); };
    PlatHttp* const http = PlatHttpPost(url.c_str(), "text/xml", "<Test/>", PATIENCE_MS, onAnswer, argument);
    if (!http) Status::Give(argument, 0);
    const u32 status = answer->Wait();
    if (http) PlatHttpClose(http);
    return status;
}

// ---- The servers ----

struct Server {
    const char* what;
    const char16_t* prefix;  // of its name
    u8 protocol;
    // Servers that leave this out take the address given to the client, so the account and file
    // tests then call the same address with different protocols.
    const ExeAddress* given = NetGetAuthServer();  // null: it has a name
};

std::vector<PlatAddress> FindServer(Diagnosis& diagnosis, const Server& server) {
    if (server.given) return {{__builtin_bswap32(server.given->host), static_cast<u16>(ExeAddrGetPort(*server.given))}};
    char16_t name[128];
    DnsNameBuild(0, server.prefix, 1, 1, arrsize(name), name, DNS_NAME_QUALIFIED);
    const u32 start = ExeTimeGetMs();
    std::vector<PlatAddress> addresses;
    for (const u32 host : LookUp(name))
        addresses.push_back({host, NET_DEFAULT_PORT});
    // The empty list skips the connection tests, so an unknown name yields this one fault.
    if (addresses.empty())
        diagnosis.WriteFault("%s: the name %s isn't known (%u ms)", server.what, name, ExeTimeGetMs() - start);
    else
        diagnosis.Write("%s: %s was found after %u ms", server.what, name, ExeTimeGetMs() - start);
    return addresses;
}

bool Talk(int tcp, const Server& server) {
    CMsgAgreement agreement;
    const MsgConnect& hello = agreement.Ask(server.protocol);
    if (PlatTcpSendAll(tcp, {reinterpret_cast<const u8*>(&hello), sizeof hello}) != PLAT_TCP_DONE ||
        !PlatTcpWait(tcp, PATIENCE_MS))
        return false;
    MsgConnectReply reply;
    // Set by the receive call; the && below reads it only after PLAT_TCP_DONE.
    u32 bytes;
    return PlatTcpReceiveSome(tcp, {reinterpret_cast<u8*>(&reply), sizeof reply}, &bytes) == PLAT_TCP_DONE &&
           bytes == sizeof reply && reply.mark == MSG_REPLY_MARK;
}

void TestServer(Diagnosis& diagnosis, const Server& server) {
    constexpr u32 TRIES = 5;  // to see how much the time varies
    for (const PlatAddress& address : FindServer(diagnosis, server)) {
        char16_t text[32];
        const u32 host = address.host;
        StrPrintf(text, u"%u.%u.%u.%u:%u", host >> 24, host >> 16 & 0xFF, host >> 8 & 0xFF, host & 0xFF,
                  u32{address.port});
        // These starting values stand for "no connection yet" and are tested together after the
        // loop.
        u32 fastest = PATIENCE_MS, slowest = 0, failures = 0;
        bool hasAnswered = false;
        for (u32 i = 0; i < TRIES; ++i) {
            const u32 start = ExeTimeGetMs();
            const int tcp = PlatTcpConnect(address, PATIENCE_MS);
            const u32 passed = ExeTimeGetMs() - start;
            if (tcp == PLAT_TCP_NONE) {
                ++failures;
                // True when two attempts have failed and none succeeded (i = 1, failures = 2). A
                // dead address so costs two timeouts instead of five, while failures after a
                // success don't end the loop.
                if (failures == i + 1 && i) break;  // it isn't there
                continue;
            }
            fastest = std::min(fastest, passed);
            slowest = std::max(slowest, passed);
            // Holds just at the first success: with failures = 1 it is true at i = 1, but no
            // longer at i = 2.
            if (failures == i) hasAnswered = Talk(tcp, server);  // once: whoever is silent costs time enough
            PlatTcpClose(tcp);
        }
        // slowest alone won't do: a connection made in 0 ms leaves it at 0, but lowers fastest to
        // 0.
        if (!slowest && fastest == PATIENCE_MS)
            diagnosis.WriteFault("%s: %s can't be reached", server.what, text);
        else if (!hasAnswered)
            diagnosis.WriteFault("%s: %s doesn't answer as it should", server.what, text);
        else
            diagnosis.Write("%s: %s answers, %u connections in %u to %u ms", server.what, text, TRIES - failures,
                            fastest, slowest);
    }
}

void Diagnose(Diagnosis& diagnosis) {
    diagnosis.Write("%s %u", ProductGetName(), ProductGetBuild());
    TestServer(diagnosis, {"Account server", u"Auth", CONNECT_AUTH});
    TestServer(diagnosis, {"File server", u"File", CONNECT_FILE});

    const NetPortalPlace portal = NetPortalFind();
    const u32 start = ExeTimeGetMs();
    // A local portal is tested like the other servers. It needs no prefix, since FindServer
    // returns the given address before it would build a name.
    if (portal.IsLocal())
        TestServer(diagnosis, {"Account portal", nullptr, CONNECT_PORTAL, &portal.local});
    else if (const u32 status = AskPortal(portal.url))
        diagnosis.Write("Account portal: %s answers after %u ms (%u)", portal.url.c_str(), ExeTimeGetMs() - start,
                        status);
    else
        diagnosis.WriteFault("Account portal: %s can't be reached", portal.url.c_str());
}

// ---- The window ----

class CNetDiagWindow : public CDnDialog {
public:
    CNetDiagWindow() : CDnDialog(DnText(TXT_EMB_DIAG_TITLE).c_str(), {600, 300}) { Show(DnText(TXT_EMB_DIAG_RUNNING)); }
    // Replaces the whole content, so the same window shows first the running text and later the
    // result.
    void Show(const std::u16string& text) {
        constexpr GrColor FACE = 0xFFECE9D8, INK = 0xFF000000;
        Clear();
        Add({new CDnFill({0, 0, 600, 300}, FACE), new CDnText(0, {16, 16, 584, 250}, INK, OS_TEXT_WRAP, text),
             new CDnButton(1, {262, 262, 338, 285}, FACE, INK, DN_HOVERS | DN_DEFAULT, DnText(TXT_EMB_ALERT_OK))});
    }
    void OnControl(i32) override { Close(); }
};

}  // namespace

const char* NetDiagLogName() {
    return "NetworkDiag.log";
}

int NetDiagRun(const char16_t* logPath) {
    CNetDiagWindow window;
    Diagnosis diagnosis;
    // The diagnosis lives on this stack and is passed by pointer; it may be read only after this
    // call has returned.
    OsWindowWaitFor([](void* argument) { Diagnose(*static_cast<Diagnosis*>(argument)); }, &diagnosis);

    // The byte order mark, by which editors recognise the file as UTF-16.
    constexpr char16_t FILE_MARK = 0xFEFF;
    const std::u16string text = FILE_MARK + diagnosis.report;
    const std::span bytes(reinterpret_cast<const u8*>(text.data()), text.size() * sizeof text[0]);
    // A failed write is only logged: the player still sees the report, and the return value tells
    // of the servers alone.
    if (!PlatFileReplace(logPath, bytes, false)) LogMsg(LOG_ERROR, "The report can't be written to %s", logPath);
    window.Show(DnText(diagnosis.isGood ? TXT_EMB_DIAG_GOOD : TXT_EMB_DIAG_BAD) + u"\n\n" + diagnosis.report + u"\n" +
                DnText(TXT_EMB_DIAG_REPORT) + u"\n" + PlatFromUtf8(PlatPathToNative(logPath)));
    while (window.IsOpen() && OsWindowPump(true)) {
    }
    return !diagnosis.isGood;
}

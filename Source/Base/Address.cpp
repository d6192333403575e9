/*
 * Converts IPv4 addresses between text and records in network byte order, and looks up host names
 * in the background. ExeAddrLookup links a Lookup into a shared list and gives its id to
 * PlatLookup; OnHosts finds it by that id and stores the addresses; LookupThread unlinks it, calls
 * the procedure and deletes it. Failed, cancelled and stopped look-ups go the same way, with
 * whatever addresses they have. One lock guards the list, but the procedure is called outside it.
 */
#include "Base/Address.h"

#include <vector>

#include "Base/Io.h"
#include "Base/IoInternal.h"
#include "Base/Str.h"
#include "Base/Thread.h"
#include "Platform/PlatNet.h"

constexpr u16 FAMILY_IPV4 = 2;
constexpr u32 NAME_CHARS = 128;

static u16 Swap(u16 value) {
    return __builtin_bswap16(value);
}
static u32 Swap(u32 value) {
    return __builtin_bswap32(value);
}

static ExeAddress MakeAddress(u32 host, u32 port) {
    ExeAddress address;
    address.family = FAMILY_IPV4;
    address.port = Swap(static_cast<u16>(port));
    address.host = Swap(host);
    return address;
}

// ---- Text ----

static bool IsSpace(char16_t c) {
    return c == u' ' || (c >= 9 && c <= 13);
}

static bool ReadNumber(const char16_t** text, u32 maximum, u32* number) {
    // A digit has to come first, so signs and spaces are refused here.
    if (**text < u'0' || **text > u'9') return false;
    *number = StrToUnsigned(*text, text);
    return *number <= maximum;
}

bool ExeAddrFromString(ExeAddress* addr, const char16_t* str, u32 defaultPort) {
    ASSERT(addr);
    ASSERT(str);
    *addr = {};
    while (IsSpace(*str))
        ++str;
    u32 host = 0;
    for (u32 shift = 32; shift;) {
        u32 part;
        if (!ReadNumber(&str, 255, &part)) return false;
        shift -= 8;
        host |= part << shift;
        if (!*str || IsSpace(*str) || *str == u':') break;
        if (!shift || *str++ != u'.') return false;
    }
    u32 port = defaultPort;
    if (*str == u':' && !ReadNumber(&++str, 65535, &port)) return false;
    // Host 0 and port 0 count as no address, so a text without a port fails when the default is 0.
    // The record is still zeroed then.
    if (!host || !port || port > 65535) return false;
    *addr = MakeAddress(host, port);
    return true;
}

void ExeAddrToString(const ExeAddress& address, char16_t* str, u32 chars, u32 format) {
    constexpr const char16_t* s_fmts[] = {u"%u.%u.%u.%u", u"%u.%u.%u.%u:%u"};
    ASSERT(str);
    ASSERT(format < arrsize(s_fmts));
    const u32 host = Swap(address.host);
    // The format without a port leaves the last argument unread, so one call serves both.
    StrPrintf(str, chars, s_fmts[format], host >> 24, host >> 16 & 0xFF, host >> 8 & 0xFF, host & 0xFF,
              ExeAddrGetPort(address));
}

i32 ExeAddrCompare(const ExeAddress& a, const ExeAddress& b) {
    if (a.host != b.host) return a.host < b.host ? -1 : 1;
    return static_cast<i32>(a.port) - static_cast<i32>(b.port);
}

bool ExeAddrEqualHost(const ExeAddress& a, const ExeAddress& b) {
    return a.host == b.host;
}

u32 ExeAddrGetPort(const ExeAddress& address) {
    return Swap(address.port);
}

void ExeAddrSetPort(u32 port, ExeAddress* address) {
    address->port = Swap(static_cast<u16>(port));
}

// ---- Look-up of host names ----

namespace {
struct Lookup {
    TLink link;
    u32 id = 0;
    ExeAddrLookupProc proc = nullptr;
    u32 port = 0;
    void* user = nullptr;
    char16_t name[NAME_CHARS];
    bool isAnswered = false;
    std::vector<ExeAddress> addresses;
};

struct LookupState {
    CCritSect lock;
    TList<Lookup> lookups{&Lookup::link};
    u32 nextCancelId = 1;  // odd, so that 0 is free
    PlatThread* thread = nullptr;
    bool isStopping = false;
    CPlatEvent wake;
};
}  // namespace

static LookupState& State() {
    static LookupState& state = *new LookupState;  // never destroyed: a late answer may still come
    return state;
}

// On a thread of the system. An answer that nobody waits for any more is dropped.
static void OnHosts(void* argument, std::span<const u32> hosts) {
    // The argument is an id and not a pointer, since a cancelled look-up may be deleted before its
    // answer comes.
    const u32 id = static_cast<u32>(reinterpret_cast<std::uintptr_t>(argument));
    LookupState& state = State();
    CAutoLock lock(state.lock);
    for (Lookup* lookup = state.lookups.Head(); lookup; lookup = state.lookups.Next(lookup)) {
        // A cancelled look-up stays linked until the thread takes it; the check for isAnswered
        // keeps a late answer from giving it addresses again.
        if (lookup->id != id || lookup->isAnswered) continue;
        for (u32 host : hosts)
            lookup->addresses.push_back(MakeAddress(host, lookup->port));
        lookup->isAnswered = true;
        state.wake.Set();
        return;
    }
}

// Unlinks under the lock, so the caller alone owns what it gets. While stopping, unanswered
// look-ups are handed out too.
static Lookup* TakeAnswered() {
    LookupState& state = State();
    CAutoLock lock(state.lock);
    for (Lookup* lookup = state.lookups.Head(); lookup; lookup = state.lookups.Next(lookup)) {
        if (!lookup->isAnswered && !state.isStopping) continue;
        lookup->link.Unlink();
        return lookup;
    }
    return nullptr;
}

static u32 LookupThread(ThreadRec*) {
    LookupState& state = State();
    for (;;) {
        while (Lookup* lookup = TakeAnswered()) {
            lookup->proc(lookup->user, lookup->name, lookup->addresses);
            delete lookup;
            IoPerfAdd(IOPERF_LOOKUPS_RUNNING, -1);
        }
        {
            CAutoLock lock(state.lock);
            // Stopping alone isn't enough: a look-up linked since the last pass must still reach
            // its procedure.
            if (state.isStopping && state.lookups.IsEmpty()) return 0;
        }
        state.wake.Wait();
    }
}

void ExeAddrLookup(u32* lookupId, ExeAddrLookupProc lookupProc, const char16_t* name, u32 defaultPort, void* user) {
    ASSERT(lookupProc);
    ASSERT(name);
    IoInitialize();
    IoPerfAdd(IOPERF_LOOKUPS_RUNNING, 1);
    IoPerfAdd(IOPERF_LOOKUPS_STARTED, 1);

    Lookup* lookup = new Lookup;
    lookup->proc = lookupProc;
    lookup->port = defaultPort;
    lookup->user = user;
    StrCopy(lookup->name, name, NAME_CHARS);
    char host[NAME_CHARS];
    OsStrToAnsi(host, name, NAME_CHARS);
    // Only the copy for PlatLookup is cut at the colon; the procedure gets the whole name. A port
    // that reads as 0 leaves the default.
    if (const char* colon = StrChr(host, ':')) {
        if (const u32 port = StrToUnsigned(colon + 1)) lookup->port = port;
        host[colon - host] = 0;
    }

    LookupState& state = State();
    // Held to the end, so that *lookupId is written before LookupThread can take this look-up.
    CAutoLock lock(state.lock);
    if (!state.thread) state.thread = ThreadCreate(LookupThread, nullptr, u"ExeLookup");
    // The first id is 3, and after 0xFFFFFFFF comes 1, so 0 never turns up.
    lookup->id = *lookupId = state.nextCancelId += 2;
    state.lookups.Link(lookup);
    // A look-up that can't begin is answered with no addresses, so its procedure is still called
    // on the look-up thread.
    if (!PlatLookup(host, OnHosts, reinterpret_cast<void*>(std::uintptr_t{lookup->id}))) {
        lookup->isAnswered = true;
        state.wake.Set();
    }
}

void ExeAddrLookupCancel(ExeAddrLookupProc proc, u32 lookupId) {
    LookupState& state = State();
    CAutoLock lock(state.lock);
    for (Lookup* lookup = state.lookups.Head(); lookup; lookup = state.lookups.Next(lookup)) {
        if (lookup->proc != proc || (lookupId && lookup->id != lookupId)) continue;
        lookup->addresses.clear();
        // Only marked here: the thread calls the procedure and deletes the record, perhaps after
        // this has returned.
        lookup->isAnswered = true;
    }
    state.wake.Set();
}

void ExeAddrLookupShutdown(u32 waitMs) {
    LookupState& state = State();
    {
        CAutoLock lock(state.lock);
        if (!state.thread) return;
        state.isStopping = true;
    }
    // The lock is free by now, because the thread needs it to take the remaining look-ups and end.
    state.wake.Set();
    PlatThreadWait(state.thread, waitMs);
    PlatThreadClose(state.thread);
    CAutoLock lock(state.lock);
    // With no thread on record, the next ExeAddrLookup creates a new one.
    state.thread = nullptr;
    state.isStopping = false;
}

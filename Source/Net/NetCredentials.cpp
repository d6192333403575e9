/*
 * Reads, writes and deletes the account and password that the user's keyring keeps. Start gives
 * each call a thread and hands it the thread before it, for which it waits first; the outcome is
 * posted as an event. Shutdown therefore has to wait only for the last thread. NetHideSecrets is
 * the filter that blanks passwords and tickets in events.
 */
#include <utility>

#include "Base/Log.h"
#include "Base/OsStore.h"
#include "Base/Str.h"
#include "Base/Thread.h"
#include "Net/NetInternal.h"
#include "Net/NetLogin.h"
#include "Platform/PlatStore.h"
#include "Settings/Pref.h"

// The keyring may ask the user and take its time, so each call has a thread of its own. They come one after the other:
// the password that was kept last is there in the end.

namespace {

// The newest thread. Each older handle belongs to the thread that came after it, which closes it.
PlatThread* s_last = nullptr;

// Made by Start, then owned and deleted by the thread.
struct Call {
    ENetEvent event;
    PlatThread* former;          // null: there was none
    NetCredentials credentials;  // to be written, or as they were read
};

u32 CredentialsThread(ThreadRec* thread) {
    Call* const call = static_cast<Call*>(thread->m_param);
    if (call->former) ThreadWaitAndClose(call->former);
    NetCredentials& credentials = call->credentials;
    const auto onResult = [](bool result, void* out) { *static_cast<bool*>(out) = result; };
    bool isDone = false;
    // Only a read posts the whole record. The others post just the result, four bytes without
    // account or password, which works as long as result is the first field.
    u32 bytes = sizeof credentials.result;
    switch (call->event) {
        case NET_EVENT_CREDENTIALS_READ:
            // Stays unless the callback finds an entry whose secret isn't empty.
            credentials.result = NET_ERR_NO_CREDENTIALS;
            OsCredRead(
                [](const OsCredential* found, void* out) {
                    if (!found || !*found->secret) return;
                    NetCredentials& result = *static_cast<NetCredentials*>(out);
                    result.result = NET_SUCCESS;
                    StrCopy(result.account, found->userName, arrsize(result.account));
                    StrCopy(result.password, found->secret, arrsize(result.password));
                },
                &credentials);
            bytes = sizeof credentials;
            break;
        case NET_EVENT_CREDENTIALS_WRITTEN:
            // If the callback doesn't report a success, isDone stays false and the result is an
            // error. It points to a local variable, so the callback has to run before the call
            // returns.
            OsCredWrite(credentials.account, credentials.password, onResult, &isDone);
            credentials.result = isDone ? NET_SUCCESS : NET_ERR_CREDENTIALS_WRITE;
            break;
        default:
            OsCredDelete(onResult, &isDone);
            credentials.result = isDone ? NET_SUCCESS : NET_ERR_CREDENTIALS_DELETE;
    }
    NetPost(call->event, &credentials, bytes);
    // The record may hold a password, so it is wiped before the memory goes back to the heap.
    OsSecureZero(call, sizeof *call);
    delete call;
    return 0;
}

// During playback no thread starts and the keyring isn't touched; the events come from the
// recording.
void Start(ENetEvent event, const char16_t* account, const char16_t* password) {
    if (EventContextIsPlayback()) return;
    Call* const call = new Call{event, s_last, {}};
    StrCopy(call->credentials.account, account, arrsize(call->credentials.account));
    StrCopy(call->credentials.password, password, arrsize(call->credentials.password));
    s_last = ThreadCreate(CredentialsThread, call, u"NetCredentials");
}

}  // namespace

// With the flag reset, the setting doesn't promise a password that was never stored.
void NetCredentialsOnWritten(u32 result) {
    if (result == NET_SUCCESS) return;
    LogMsg(LOG_ERROR, "Failed to store credentials, resetting save password flag");
    PrefSetFlag(PREF_FLAG_SAVE_PASSWORD, 0);
}

// Waits in up to ten steps of 200 ms, about two seconds together, and asks the keyring to cancel
// after each step that wasn't enough. Once is not sufficient, because the last thread may be
// waiting for earlier ones whose calls come up one by one.
void NetCredentialsShutdown() {
    constexpr u32 STEP_MS = 200, STEPS = 10;  // in one step a keyring is done that asks nobody
    if (!s_last) return;
    for (u32 i = 0; i < STEPS && !PlatThreadWait(s_last, STEP_MS); ++i)
        PlatKeyringGet().cancel();
    PlatThreadClose(std::exchange(s_last, nullptr));
}

bool NetGameClientCanStoreCredentials() {
    return true;
}
// Works on the data in place and keeps its size. A password of three characters becomes three
// asterisks, and the platform's answer becomes all zeros. A record of credentials with an
// unexpected size is left alone, since it can't be read as the struct.
void NetHideSecrets(u32 messageId, std::span<u8> data) {
    if (messageId == NET_EVENT_PORTAL) NetPortalHideTickets(data);
    if (messageId == NET_EVENT_PLATFORM_ANSWER) std::ranges::fill(data, u8{0});
    if (messageId != NET_EVENT_CREDENTIALS_READ || data.size() != sizeof(NetCredentials)) return;
    NetCredentials* const credentials = reinterpret_cast<NetCredentials*>(data.data());
    std::fill_n(credentials->password, StrLen(credentials->password), u'*');
}
void NetGameClientCredentialsRead() {
    Start(NET_EVENT_CREDENTIALS_READ, u"", u"");
}
void NetGameClientCredentialsWrite(const char16_t* account, const char16_t* password) {
    Start(NET_EVENT_CREDENTIALS_WRITTEN, account, password);
}
void NetGameClientCredentialsDelete() {
    Start(NET_EVENT_CREDENTIALS_DELETED, u"", u"");
}

/*
 * Runs a realm and a client in one process and lets the test's thread steer both. CTestRealm
 * listens on a local port and serves it from a thread of its own once Start is called. CTestClient
 * passes calls to the event context's thread through Do, and the events that come back are queued
 * under a lock until Wait takes them. The realm has to be constructed first, as its constructor
 * sets the address the client will connect to.
 */
#pragma once
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstring>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

#include "Base/Io.h"
#include "Base/Str.h"
#include "Event/Event.h"
#include "Net/NetCli.h"
#include "Net/NetEvent.h"
#include "Realm/Realm.h"

// The real client against the real realm, both in the test's own process. Within EXPECT_RUN.
//
//   CTestRealm realm;
//   realm.Start();
//   CTestClient client;
//   client.Do([] { NetGameClientPortalLogin(u"anna@example.org", u"secret7", nullptr); });
//   EXPECT_EQ(client.Wait<NetLogin>(NET_EVENT_LOGIN).result, u32{NET_SUCCESS});

class CTestRealm : public CRealm {
public:
    CTestRealm() : m_server(this) {
        // Port 0 lets the system choose a free one, so it has to be read back before the address
        // is built.
        m_server.Listen({0x7F000001, 0});
        port = m_server.GetPort();
        char16_t address[32];
        StrPrintf(address, u"127.0.0.1:%u", u32{port});
        NetSetAuthServer(address);
    }
    ~CTestRealm() {
        m_isEnding = true;
        // The thread has to be gone before the connections are cut from here, as it uses m_server
        // without a lock. It isn't joinable if Start was never called.
        if (m_thread.joinable()) m_thread.join();
        m_server.CutConnections();
    }
    void Start() {
        m_thread = std::thread([this] {
            while (!m_isEnding) {
                m_server.Run(5);
                Step();
                if (m_isCutting.exchange(false)) m_server.CutConnections();
            }
        });
    }
    void CutConnections() {
        // The cut is left to the realm's thread, the one that runs m_server. Call this only after
        // Start and from another thread, or nothing clears the flag and the wait never ends.
        m_isCutting = true;
        while (m_isCutting)
            std::this_thread::yield();
    }
    std::unique_ptr<CSession> Create(u8 protocol) override {
        return makeSession ? makeSession() : CRealm::Create(protocol);
    }

    // Set it before Start, since no lock guards it. Left empty, the realm makes its usual
    // sessions.
    std::function<std::unique_ptr<CSession>()> makeSession;  // in place of the real one

private:
    CServer m_server;
    std::thread m_thread;
    std::atomic<bool> m_isEnding{false}, m_isCutting{false};
};

class CTestClient {
public:
    CTestClient() {
        // Comes before the context is created, because the callbacks capture nothing and find the
        // client through this pointer. For the same reason there can be only one client at a time.
        s_client = this;
        EventContextCreate(
            [](const EventInfo&, const void*) {
                s_client->m_context = EventContextGetActive();
                EventRegisterHandler(EVENT_MESSAGE, OnMessage, 0);
                NetClientStart();
                s_client->Tell([] { s_client->m_isReady = true; });
            },
            {}, nullptr);
        m_waiter = std::thread(IoWaitForExit);
        std::unique_lock lock(m_lock);
        m_told.wait(lock, [this] { return m_isReady; });
    }
    ~CTestClient() {
        // Both calls belong on the context's thread. Do still returns after EventQuit, since
        // OnMessage reports back as soon as the body is done.
        Do([] {
            NetClientShutdown();
            EventQuit();
        });
        m_waiter.join();
    }
    CTestClient(const CTestClient&) = delete;
    CTestClient& operator=(const CTestClient&) = delete;

    // On the thread of the event context.
    void Do(const std::function<void()>& body) {
        // Flag and body are set before the post, so the context's thread finds them ready. The
        // wait below makes it fine for a body to capture locals by reference, but a Do from within
        // a body would wait for itself.
        m_isReady = false;
        m_body = body;
        EventPost(m_context, 0, CALL, nullptr, 0);
        std::unique_lock lock(m_lock);
        m_told.wait(lock, [this] { return m_isReady; });
    }
    template <class Result>
    Result Ask(const std::function<Result()>& body) {
        Result result{};
        Do([&] { result = body(); });
        return result;
    }
    // The record of the next event of this kind, which may have come already. Events before it are forgotten.
    template <class Record>
    Record Wait(ENetEvent event) {
        Record record{};
        std::unique_lock lock(m_lock);
        for (;;) {
            // The 20 seconds start anew for each event that is skipped, so they limit the silence
            // between events and not the whole wait.
            const bool hasCome = m_told.wait_for(lock, std::chrono::seconds(20), [this] { return !m_events.empty(); });
            if (!hasCome) {
                ADD_FAILURE() << "event " << event << " doesn't come";
                return record;
            }
            const Event next = m_events.front();
            m_events.pop_front();
            if (next.id != event) continue;
            EXPECT_EQ(next.data.size(), sizeof record);
            std::memcpy(&record, next.data.data(), std::min(sizeof record, next.data.size()));
            return record;
        }
    }

private:
    // Shares the number range of the net events, so it must differ from all of them: a message
    // with this id is run as a call and never reaches Wait.
    static constexpr u32 CALL = 999;
    struct Event {
        u32 id;
        std::vector<u8> data;
    };

    void Tell(const std::function<void()>& change) {
        const std::lock_guard lock(m_lock);
        change();
        m_told.notify_all();
    }
    static void OnMessage(const EventInfo&, const void* payload) {
        const EventMessage& message = *static_cast<const EventMessage*>(payload);
        if (message.messageId == CALL) {
            // Runs without the lock. An event handled during the body ends in Tell, which would
            // otherwise lock the same mutex twice.
            s_client->m_body();
            s_client->Tell([] { s_client->m_isReady = true; });
            return;
        }
        const u8* const data = static_cast<const u8*>(message.Data());
        // The bytes are copied, because Wait reads them later and on another thread.
        s_client->Tell([&] { s_client->m_events.push_back({message.messageId, {data, data + message.bytes}}); });
    }

    static inline CTestClient* s_client;
    CEventContext* m_context = nullptr;
    std::thread m_waiter;
    std::mutex m_lock;
    std::condition_variable m_told;
    bool m_isReady = false;
    std::function<void()> m_body;
    std::deque<Event> m_events;
};

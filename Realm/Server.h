#pragma once
#include <memory>
#include <vector>

#include "Base/Array.h"
#include "Platform/PlatNet.h"

// The realm's connections, all on one thread. The first byte that a client sends tells what the connection is for;
// from then on a session of that kind speaks for the realm.

class CSession {
public:
    virtual ~CSession() = default;
    // Takes whole messages from the front and answers their bytes; the rest comes again with what follows.
    // SESSION_END cuts the connection.
    virtual std::size_t Receive(std::span<const u8> bytes) = 0;
    virtual void Send(TArray<u8>* out) = 0;         // appends what there is to say, whenever the connection has room
    virtual void BeginStep() {}                     // 20 times a second
    virtual bool IsBusy() const { return false; }   // what comes waits in the socket until that has passed
    virtual bool IsOver() const { return false; }   // the connection ends when all that was said is out
    virtual bool IsStuck() const { return false; }  // so much waits for the client that it can't be reading any more
    virtual bool IsKnown() const { return false; }  // a player speaks here, who may be silent as long as he likes
};
constexpr std::size_t SESSION_END = ~std::size_t{0};

class ISessions {
public:
    virtual std::unique_ptr<CSession> Create(u8 protocol) = 0;  // null for what nobody answers

protected:
    ~ISessions() = default;
};

class CServer {
public:
    explicit CServer(ISessions* sessions) : m_sessions(sessions) {}
    ~CServer();
    CServer(const CServer&) = delete;
    CServer& operator=(const CServer&) = delete;

    bool Listen(const PlatAddress& address);  // port 0 takes a free one
    u16 GetPort() const { return m_port; }
    void Run(u32 ms);  // everything that comes, but waits no longer than that for it
    void CutConnections();

private:
    struct Connection {
        int tcp;
        u32 lastMs;  // when something was last said by either side
        std::unique_ptr<CSession> session;
        TArray<u8> in, out;
        bool hasMore = false;  // to hear, perhaps: its session was busy
        bool IsBusy() const { return session && session->IsBusy(); }
    };
    void BeginStep();
    void Accept();
    bool MakeRoom();
    bool Receive(Connection& connection);  // false, as from the next two: it is over
    bool Hear(Connection& connection);
    bool Send(Connection& connection);

    ISessions* m_sessions;
    int m_listener = PLAT_TCP_NONE;
    u16 m_port = 0;
    u32 m_lastStep = 0;
    std::vector<std::unique_ptr<Connection>> m_connections;
};

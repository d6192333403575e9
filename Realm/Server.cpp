/*
 * Serves all connections from one thread: Run steps the sessions, waits for sockets, lets each
 * connection hear and send in turn, and accepts new ones last. Bytes gather in `in` until the
 * session takes them, and in `out` until the socket does. False from Receive, Hear or Send makes
 * Run close and erase the connection. Listen comes first, then Run again and again, since sessions
 * are stepped only from there.
 */
#include "Realm/Server.h"

#include "Base/ExeTime.h"
#include "Base/Log.h"

constexpr u32 MAX_CONNECTIONS = 256;
constexpr u32 CALLS_AT_ONCE = 16;  // whoever calls again and again doesn't keep the others from being heard
constexpr u32 STEP_MS = 50;
constexpr u32 BUSY_MS = 1;  // until busy sessions are asked again
constexpr u32 RECEIVE_BYTES = 16 << 10;
constexpr u32 MAX_MESSAGE_BYTES = 64 << 10;
constexpr u32 SEND_BYTES = 64 << 10;  // a session is asked for more when less waits

static void RemoveFront(TArray<u8>& bytes, u32 count) {
    const u32 rest = bytes.Count() - count;
    bytes.Move(0, count, rest);
    bytes.Truncate(rest);
}

CServer::~CServer() {
    CutConnections();
    PlatTcpClose(m_listener);
}

bool CServer::Listen(const PlatAddress& address) {
    m_listener = PlatTcpListen(address, MAX_CONNECTIONS, &m_port);
    return m_listener != PLAT_TCP_NONE;
}

void CServer::CutConnections() {
    for (const auto& connection : m_connections)
        PlatTcpClose(connection->tcp);
    m_connections.clear();
}

void CServer::BeginStep() {
    const u32 now = ExeTimeGetMs();
    // The unsigned difference holds when the clock wraps: from 0xFFFFFFF0 to 0x22 is 50. Missed
    // steps aren't made up for; after 200 ms there is one, not four.
    if (now - m_lastStep < STEP_MS) return;
    m_lastStep = now;
    for (const auto& connection : m_connections)
        if (connection->session) connection->session->BeginStep();
}

void CServer::Run(u32 ms) {
    BeginStep();
    // The listener has index 0, so the connections begin at 1.
    std::vector<PlatTcpReady> tcps = {{m_listener, false}};
    for (const auto& connection : m_connections) {
        const bool isBusy = connection->IsBusy();
        if (isBusy || connection->hasMore) ms = std::min(ms, BUSY_MS);
        // Room to send is asked for only when something waits to go out; otherwise idle sockets
        // would end the wait at once.
        tcps.push_back({isBusy ? PLAT_TCP_NONE : connection->tcp, !connection->out.IsEmpty()});
    }
    PlatTcpWaitForAny(tcps, ms);

    // The oldest first: whoever leaves says so at his login before his game ends.
    auto next = m_connections.begin();
    // `tcps` keeps its length while m_connections shrinks. `next` moves on only past a connection
    // that stays, and erase yields the one behind, so both keep in step.
    for (std::size_t i = 1; i < tcps.size(); ++i) {
        Connection& connection = **next;
        // Bytes held back by a busy session are heard before the socket is read again.
        const bool isOpen = connection.hasMore ? connection.IsBusy() || Hear(connection)
                                               : !tcps[i].canReceive || Receive(connection);
        if (isOpen && Send(connection)) {
            ++next;
            continue;
        }
        PlatTcpClose(connection.tcp);
        next = m_connections.erase(next);
    }
    // Last, because it adds to m_connections and may erase from it, which would spoil `next` in
    // the loop above.
    if (tcps[0].canReceive) Accept();
}

void CServer::Accept() {
    int tcp;
    for (u32 i = 0; i < CALLS_AT_ONCE && PlatTcpAccept(m_listener, &tcp) == PLAT_TCP_DONE; ++i) {
        if (m_connections.size() < MAX_CONNECTIONS || MakeRoom())
            m_connections.push_back(std::make_unique<Connection>(tcp, ExeTimeGetMs()));
        else
            PlatTcpClose(tcp);
    }
}

// Cuts the connection of whoever has been silent for longest, unless it is a player.
bool CServer::MakeRoom() {
    const u32 now = ExeTimeGetMs();
    const auto getSilence = [now](const auto& connection) {
        const bool isPlayer = connection->session && connection->session->IsKnown();
        // Silence is 0 or more, so a player's -1 is the greatest value only when there are nothing
        // but players.
        return isPlayer ? i64{-1} : i64{now - connection->lastMs};
    };
    const auto longest = std::ranges::max_element(m_connections, {}, getSilence);
    if (getSilence(*longest) < 0) return false;
    PlatTcpClose((*longest)->tcp);
    m_connections.erase(longest);
    return true;
}

bool CServer::Receive(Connection& connection) {
    TArray<u8>& in = connection.in;
    const u32 held = in.Count();
    // Checked before reading, so `in` can reach 64 + 16 KiB. Whoever has more than 64 KiB waiting
    // that his session doesn't take is cut off.
    if (held > MAX_MESSAGE_BYTES) return false;
    in.SetCount(held + RECEIVE_BYTES);
    u32 received;
    const EPlatTcp result = PlatTcpReceiveSome(connection.tcp, in.Span().subspan(held), &received);
    in.Truncate(held + received);
    if (result != PLAT_TCP_DONE) return result == PLAT_TCP_WOULD_BLOCK;

    if (!connection.session) connection.session = m_sessions->Create(in[0]);
    if (!connection.session) {
        LogMsg(LOG_ERROR, "A connection of unknown kind (%u)", u32{in[0]});
        return false;
    }
    return Hear(connection);
}

bool CServer::Hear(Connection& connection) {
    const std::size_t taken = connection.session->Receive(connection.in.Span());
    if (taken == SESSION_END) return false;
    if (taken) connection.lastMs = ExeTimeGetMs();
    RemoveFront(connection.in, static_cast<u32>(taken));
    // A session that has just become busy may have left whole messages in `in`, and no socket
    // would announce those; hasMore brings Run back to them.
    connection.hasMore = connection.session->IsBusy();
    return true;
}

bool CServer::Send(Connection& connection) {
    TArray<u8>& out = connection.out;
    for (u32 sent, total = 0;; total += sent) {
        if (connection.session && out.Count() < SEND_BYTES) connection.session->Send(&out);
        if (out.IsEmpty()) return !connection.session || !connection.session->IsOver();
        if (total >= SEND_BYTES) return true;  // the others want to be heard, too
        const EPlatTcp result = PlatTcpSendSome(connection.tcp, out.Span(), &sent);
        // Only a session fills `out`, so there is one here. A full socket is no failure unless the
        // session finds its client stuck.
        if (result != PLAT_TCP_DONE) return result == PLAT_TCP_WOULD_BLOCK && !connection.session->IsStuck();
        RemoveFront(out, sent);
        connection.lastMs = ExeTimeGetMs();
    }
}

/*
 * Serves profiling data over TCP to tools that subscribe to packet types. The three functions at
 * the end share one server, counted by its users and guarded by one lock. An update that completes
 * a tick accepts a connection, reads commands, builds the packets that are due and sends what the
 * sockets take. Bytes that don't fit wait in the client's queue for a later tick. profileCreate
 * must succeed before profileUpdate has anything to work on.
 */
#include "Mixer/Profile/ProfileInternal.h"

#include <algorithm>
#include <cstring>
#include <unordered_set>
#include <vector>

#include "Base/Str.h"
#include "Mixer/Dsp/DSPInternal.h"
#include "Platform/PlatNet.h"
#include "Platform/PlatTime.h"

namespace Smix {

namespace {

constexpr u16 DEFAULT_PORT = 9264;
constexpr u32 TICK_MS = 50;
constexpr u32 MAX_SUBSCRIPTIONS = 32;
// Checked before a packet is queued, so the queue can pass this by the size of one packet.
constexpr std::size_t MAX_WAITING = 1 << 20;  // bytes for a tool that doesn't read them
constexpr u32 HEAD_BYTES = 12;
constexpr u32 MAX_COMMAND = 16384;

// Builds one message behind a 12-byte head: size in bytes 0 to 3, time in 4 to 7, type in 8, and
// zeros in 9 to 11. finish fills in size and time, so it must follow the last add.
class Packet {
public:
    explicit Packet(u8 type) : m_bytes(HEAD_BYTES) { m_bytes[8] = type; }
    // Copies the object's memory as it stands, so T must be plain data, and its layout is part of
    // what the tool reads.
    template <class T>
    void add(const T& value) {
        const u8* const bytes = reinterpret_cast<const u8*>(&value);
        m_bytes.insert(m_bytes.end(), bytes, bytes + sizeof value);
    }
    std::span<const u8> finish(u32 time) {
        const u32 size = static_cast<u32>(m_bytes.size());
        std::memcpy(m_bytes.data(), &size, sizeof size);
        std::memcpy(m_bytes.data() + 4, &time, sizeof time);
        return m_bytes;
    }
    u8 getType() const { return m_bytes[8]; }

private:
    std::vector<u8> m_bytes;
};

struct Subscription {
    u8 type;
    u32 intervalMs;
    u32 lastSentMs = 0;
};

class Client {
public:
    explicit Client(int tcp) : m_tcp(tcp) {}
    Client(Client&& other) noexcept { *this = std::move(other); }
    // Swapping leaves the old socket with other, whose destructor closes it. This matters when
    // erase_if moves later clients over removed ones: no socket is closed twice or lost.
    Client& operator=(Client&& other) noexcept {
        std::swap(m_tcp, other.m_tcp);
        m_received = std::move(other.m_received);
        m_waiting = std::move(other.m_waiting);
        m_subscriptions = std::move(other.m_subscriptions);
        return *this;
    }
    ~Client() { PlatTcpClose(m_tcp); }

    bool readCommands() {  // false: it has gone, or doesn't speak this language
        u8 buffer[512];
        u32 done = 0;
        EPlatTcp result;
        while ((result = PlatTcpReceiveSome(m_tcp, buffer, &done)) == PLAT_TCP_DONE)
            m_received.insert(m_received.end(), buffer, buffer + done);
        // TCP keeps no message borders, so a command may come in pieces or along with others.
        // Whole ones are handled in order, and a partial one stays for the next call. A size below
        // the head is refused, as 0 would never advance the loop.
        while (m_received.size() >= HEAD_BYTES) {
            u32 size = 0;
            std::memcpy(&size, m_received.data(), sizeof size);
            if (size < HEAD_BYTES || size > MAX_COMMAND) return false;
            if (m_received.size() < size) break;
            constexpr u32 SUBSCRIBE_BYTES = HEAD_BYTES + 6;
            // A subscription has type and subtype 0 in the head, then the wanted type at byte 12,
            // a zero at 13 and the interval at 14 to 17, 18 bytes in all. Other commands of valid
            // size are skipped.
            if (!m_received[8] && !m_received[9] && size >= SUBSCRIBE_BYTES && !m_received[HEAD_BYTES + 1]) {
                u32 intervalMs = 0;
                std::memcpy(&intervalMs, m_received.data() + HEAD_BYTES + 2, sizeof intervalMs);
                subscribe(m_received[HEAD_BYTES], intervalMs);
            }
            m_received.erase(m_received.begin(), m_received.begin() + size);
        }
        return result == PLAT_TCP_WOULD_BLOCK;
    }

    bool wants(u8 type, u32 time) const {
        const auto found = std::ranges::find(m_subscriptions, type, &Subscription::type);
        // The unsigned difference stays right when the time wraps. With an interval of 100 and the
        // last packet at 1000, 1100 is too early and 1101 is due.
        return found != m_subscriptions.end() && time - found->lastSentMs > found->intervalMs &&
               m_waiting.size() <= MAX_WAITING;
    }

    // The search result isn't checked, so wants must have returned true for this type first.
    void send(Packet& packet, u32 time) {  // that it wants
        const auto subscription = std::ranges::find(m_subscriptions, packet.getType(), &Subscription::type);
        subscription->lastSentMs = time;
        const std::span<const u8> bytes = packet.finish(time);
        m_waiting.insert(m_waiting.end(), bytes.begin(), bytes.end());
    }

    bool flush() {  // false: it has gone
        u32 sent = 0;
        while (!m_waiting.empty()) {
            const EPlatTcp result = PlatTcpSendSome(m_tcp, m_waiting, &sent);
            if (result == PLAT_TCP_WOULD_BLOCK) return true;
            if (result != PLAT_TCP_DONE) return false;
            // A send may take only part of the queue; the rest moves to the front and keeps its
            // order.
            m_waiting.erase(m_waiting.begin(), m_waiting.begin() + sent);
        }
        return true;
    }

private:
    // A first request with 0 does subscribe, and is then due at each tick in which the time has
    // moved on. New types beyond MAX_SUBSCRIPTIONS are ignored.
    void subscribe(u8 type, u32 intervalMs) {  // again with 0: no longer
        const auto found = std::ranges::find(m_subscriptions, type, &Subscription::type);
        if (found == m_subscriptions.end()) {
            if (m_subscriptions.size() < MAX_SUBSCRIPTIONS) m_subscriptions.push_back({type, intervalMs});
        } else if (intervalMs) {
            found->intervalMs = intervalMs;
        } else {
            m_subscriptions.erase(found);
        }
    }

    int m_tcp = PLAT_TCP_NONE;
    std::vector<u8> m_received, m_waiting;
    std::vector<Subscription> m_subscriptions;
};

class Profile {
public:
    i32 open(u16 port) {
        m_listener = PlatTcpListen({0, port ? port : DEFAULT_PORT}, 3, nullptr);
        return m_listener == PLAT_TCP_NONE ? ResultNetSocket : ResultOk;
    }
    ~Profile() { PlatTcpClose(m_listener); }

    void update(DSPGraph& graph, const ProfileUsage& usage, u32 elapsedMs) {
        m_accumulatedMs += elapsedMs;
        if (m_accumulatedMs < TICK_MS) return;
        // The excess is dropped, not carried over: three updates of 20 ms reach 60, run one tick
        // and start again from 0.
        m_accumulatedMs = 0;
        int accepted = PLAT_TCP_NONE;
        if (PlatTcpAccept(m_listener, &accepted) == PLAT_TCP_DONE) m_clients.emplace_back(accepted);
        if (m_clients.empty()) return;
        // Commands are read before sending so that a new subscription can be served in the same
        // tick.
        std::erase_if(m_clients, [](Client& client) { return !client.readCommands(); });
        const u32 time = PlatTimeMs() - m_startMs;
        send(ProfileCpu, time, [&](Packet& packet) { packet.add(usage); });
        send(ProfileDsp, time, [&](Packet& packet) { addGraph(graph, packet); });
        std::erase_if(m_clients, [](Client& client) { return !client.flush(); });
    }

private:
    template <class Fill>
    void send(EProfilePacket type, u32 time, Fill fill) {
        const auto wants = [=](const Client& client) { return client.wants(type, time); };
        // Walking the graph costs time, so the packet is built only if a client wants it, and then
        // once for all of them.
        if (std::ranges::none_of(m_clients, wants)) return;
        Packet packet(type);
        fill(packet);
        for (Client& client : m_clients)
            if (wants(client)) client.send(packet, time);
    }

    // Walks the graph depth first with its own stack and writes one record per visit, a unit
    // before its inputs. A unit that feeds two others is written twice, but its inputs follow only
    // the first time, which also ends the walk if the graph has a loop.
    static void addGraph(DSPGraph& graph, Packet& packet) {
        if (!graph.getSoundCardUnit()) return;
        std::vector<DSPI*> stack{graph.getSoundCardUnit()};
        std::unordered_set<DSPI*> known;
        while (!stack.empty()) {
            DSPI* const unit = stack.back();
            stack.pop_back();
            i32 inputs = 0;
            unit->getNumInputs(&inputs, true);
            // Zeroed and of fixed size, so the records keep one length and carry no stray bytes
            // after the name.
            char name[32] = {};
            StrCopy(name, unit->getDescription().name, arrsize(name));
            packet.add(static_cast<u32>(reinterpret_cast<std::uintptr_t>(unit)));
            packet.add(name);
            packet.add(inputs);
            packet.add(static_cast<u8>(unit->has(DSPActive)));
            packet.add(unit->getTreeLevel());
            if (!known.insert(unit).second) continue;  // it stands at each place that it feeds, its inputs once
            // Pushed from last to first, so that input 0 is popped and written first.
            for (i32 i = inputs; i-- > 0;) {
                DSPI* input = nullptr;
                if (!unit->getInput(i, &input, nullptr, true)) stack.push_back(input);
            }
        }
    }

    int m_listener = PLAT_TCP_NONE;
    std::vector<Client> m_clients;
    // Starts full, so the first update already runs a tick.
    u32 m_accumulatedMs = TICK_MS;
    const u32 m_startMs = PlatTimeMs();
};

CCritSect s_lock;
std::unique_ptr<Profile> s_profile;
u32 s_users = 0;

}  // namespace

// Only the first user's port counts; later calls join the running server. A failed open stores
// nothing and adds no user, so it needs no release.
i32 profileCreate(u16 port) {
    const CAutoLock lock(s_lock);
    if (!s_profile) {
        auto made = std::make_unique<Profile>();
        SMIX_TRY(made->open(port));
        s_profile = std::move(made);
    }
    ++s_users;
    return ResultOk;
}

// The last user's release closes the listener and the clients. Calls beyond the count do nothing.
void profileRelease() {
    const CAutoLock lock(s_lock);
    if (s_users && !--s_users) s_profile.reset();
}

i32 profileUpdate(DSPGraph& graph, const ProfileUsage& usage, u32 elapsedMs) {
    // Held for the whole update, so that a release on another thread can't destroy the server
    // while it is in use.
    const CAutoLock lock(s_lock);
    if (!s_profile) return ResultUninitialised;
    s_profile->update(graph, usage, elapsedMs);
    return ResultOk;
}

}  // namespace Smix

/*
 * Runs the sockets and the address functions against real connections on the loopback interface.
 * The fixture opens a listener; a test lets an Owner connect to it, accepts the other end as a
 * plain descriptor and plays the peer by hand with the PlatTcp calls. What happens to the
 * connection arrives in Owner::Notify, which counts it and sets an event, so a test waits for that
 * event before it reads the results. An Owner lives on the test's stack and has to outlast its
 * connection. After each socket test IoShutdown runs and the counters must be back at zero, which
 * is where a leak shows.
 */
#include "Base/Socket.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cstring>
#include <thread>
#include <vector>

#include "Base/Io.h"
#include "Platform/PlatNet.h"
#include "Platform/PlatThread.h"
#include "Platform/PlatTime.h"

namespace {

constexpr u32 LOOPBACK = 0x7F000001;

// A connection's owner: it counts what it is told, and deletes the socket when it is closed.
struct Owner {
    // Atomic, because other threads look at these while Notify may be changing them.
    std::atomic<u32> connected{0}, failed{0}, closed{0};
    std::atomic<CNtSocket*> sock{nullptr};
    CPlatEvent end{true};  // closed or failed
    // Has no lock: the tests read it only after end is set, when no more reads come in.
    std::vector<u8> received;
    // This default takes all that is offered. A test puts its own function here to leave bytes
    // behind, by setting consumed to less than bytes or not at all.
    u32 (*onRead)(Owner* owner, IoSocketReadRecord* read) = [](Owner* owner, IoSocketReadRecord* read) {
        owner->received.insert(owner->received.end(), read->buffer, read->buffer + read->bytes);
        read->consumed = read->bytes;
        return 1u;
    };

    // The pointer given to IoSocketConnect comes back as *user, so one static function serves all
    // the owners.
    static u32 Notify(CNtSocket* sock, u32 code, void* record, void** user) {
        Owner* owner = static_cast<Owner*>(*user);
        switch (code) {
            case NOTIFY_SOCK_CONNECTED:
                EXPECT_EQ(static_cast<IoSocketConnectRecord*>(record)->user, owner);
                owner->sock = sock;
                ++owner->connected;
                return 1;
            case NOTIFY_SOCK_CONNECT_FAILED:
                // A failed connect has no socket, so there is nothing to delete in this case.
                EXPECT_FALSE(sock);
                ++owner->failed;
                owner->end.Set();
                return 0;
            case NOTIFY_SOCK_READ:
                return owner->onRead(owner, static_cast<IoSocketReadRecord*>(record));
            default:
                // A code that is not handled above has to be the close, so an unexpected one fails
                // the test here.
                EXPECT_EQ(code, u32{NOTIFY_SOCK_CLOSED});
                ++owner->closed;
                // The socket is deleted before the event is set, and nothing touches owner
                // afterwards: the waiting test may go straight on to destroy the owner and check
                // the socket counters.
                IoSocketDelete(sock);
                owner->end.Set();
                return 0;
        }
    }
    // Returns the id at once, while the outcome arrives later in Notify. The data goes out with
    // the connect and reaches the peer ahead of anything sent afterwards.
    u32 Connect(u16 port, std::span<const u8> data = {}, u32 timeoutMs = 0) {
        ExeAddress address;
        EXPECT_TRUE(ExeAddrFromString(&address, u"127.0.0.1", port));
        u32 id;
        IoSocketConnect(&id, address, Notify, this, data, timeoutMs, 0, 0, 65535, 65535);
        return id;
    }
    // Polls without a limit and doesn't look at failed, so it is for connects that are expected to
    // succeed.
    CNtSocket* WaitForConnection() const {
        while (!sock)
            PlatSleep(1);
        return sock;
    }
};

class Socket : public testing::Test {
protected:
    // Port 0 lets the system pick a free one, which m_port receives.
    Socket() { m_listener = PlatTcpListen({LOOPBACK, 0}, 16, &m_port); }
    ~Socket() override {
        PlatTcpClose(m_listener);
        // Ends what is still running, so that the counters below can be held to exactly zero.
        IoShutdown();
        EXPECT_EQ(IoPerfGet(IOPERF_SOCKETS), 0);
        EXPECT_EQ(IoPerfGet(IOPERF_CONNECTS_RUNNING), 0);
        EXPECT_EQ(IoPerfGet(IOPERF_SOCKET_BYTES_QUEUED), 0);
        EXPECT_EQ(IoPerfGet(IOPERF_SOCKET_BYTES_WRITING), 0);
    }
    // The caller owns the descriptor and closes it with PlatTcpClose.
    int Accept() const {
        int peer;
        EXPECT_TRUE(PlatTcpWait(m_listener, 60'000));
        EXPECT_EQ(PlatTcpAccept(m_listener, &peer), PLAT_TCP_DONE);
        return peer;
    }
    int m_listener;
    u16 m_port;
};

}  // namespace

// Thousands of small sends to a slow peer, some of them sent at once and some queued, arrive whole and in
// order on every connection, and the echo comes back.
TEST_F(Socket, KeepsTheOrderOfManySmallSends) {
    // Each peer expects the 12 bytes of the header and 10'000 * 100 more, 1'000'012 in all.
    constexpr u32 CONNECTIONS = 4, SENDS = 10'000, BYTES = 100;
    const u8 header[] = {0, 9, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
    Owner owners[CONNECTIONS];
    std::atomic<u32> wrong{0};
    // Declared after owners and wrong, so that the threads are joined before the things they refer
    // to are destroyed.
    std::vector<std::jthread> threads;
    for (Owner& owner : owners) {
        owner.Connect(m_port, header);
        // Accept runs in the capture, still on the test's thread, so each connection is taken
        // before the next one starts.
        threads.emplace_back([&, peer = Accept()] {
            const u32 total = sizeof header + SENDS * BYTES;
            std::vector<u8> all;
            u8 buffer[5000];
            u32 received, rounds = 0;
            while (all.size() < total && PlatTcpWait(peer, 60'000) &&
                   PlatTcpReceiveSome(peer, buffer, &received) == PLAT_TCP_DONE) {
                all.insert(all.end(), buffer, buffer + received);
                // The pauses keep the peer behind the sender, so that sends have to queue up.
                if (++rounds % 8 == 0) PlatSleep(1);
            }
            // The size is compared first, and memcmp runs only when it is right, so a short
            // transfer is not read past its end.
            wrong += all.size() != total || std::memcmp(all.data(), header, sizeof header);
            // Byte b of send i is i * 31 + b, cut to 8 bits. Byte 205 after the header belongs to
            // send 2 with b = 5, so it is 67. The count is shared, so one wrong byte stops the
            // check on all the connections.
            for (u32 i = 0; !wrong && i < SENDS * BYTES; ++i)
                wrong += all[sizeof header + i] != static_cast<u8>(i / BYTES * 31 + i % BYTES);
            const u8 answer[] = {1, 2, 3};
            // The peer answers only after it has read everything, and its close is what makes the
            // owner hear of the end.
            wrong += PlatTcpSendAll(peer, answer) != PLAT_TCP_DONE;
            PlatTcpClose(peer);
        });
        threads.emplace_back([&owner] {
            CNtSocket* sock = owner.WaitForConnection();
            u8 data[BYTES];
            for (u32 i = 0; i < SENDS; ++i) {
                for (u32 b = 0; b < BYTES; ++b)
                    data[b] = static_cast<u8>(i * 31 + b);
                // The next round overwrites data, so the socket can't rely on this buffer once the
                // call has returned.
                EXPECT_TRUE(IoSocketSend(sock, data, BYTES));
            }
        });
    }
    // Destroying the threads joins them, so wrong is final from here on.
    threads.clear();
    EXPECT_EQ(wrong, 0u);
    for (Owner& owner : owners) {
        owner.end.Wait();
        EXPECT_EQ(owner.received, (std::vector<u8>{1, 2, 3}));
        EXPECT_EQ(owner.closed, 1u);
        EXPECT_EQ(owner.failed, 0u);
    }
}

TEST_F(Socket, GivesBackWhatIsNotConsumed) {
    Owner owner;
    owner.onRead = [](Owner* owner, IoSocketReadRecord* read) {
        // Takes records of 1000 bytes only.
        if (read->bytes < 1000) return 1u;
        // Of a read of 2500 bytes this takes 1000, and the other 1500 have to be offered again,
        // ahead of newer bytes.
        owner->received.insert(owner->received.end(), read->buffer, read->buffer + 1000);
        read->consumed = 1000;
        return 1u;
    };
    owner.Connect(m_port);
    const int peer = Accept();
    // Exactly 50 records, so none is left incomplete at the end. The pattern moves on every 7
    // bytes, which doesn't divide 1000, so a record lost or given twice changes the result.
    std::vector<u8> data(50'000);
    for (u32 i = 0; i < data.size(); ++i)
        data[i] = static_cast<u8>(i / 7);
    EXPECT_EQ(PlatTcpSendAll(peer, data), PLAT_TCP_DONE);
    PlatTcpClose(peer);
    owner.end.Wait();
    EXPECT_TRUE(owner.received == data);
}

TEST_F(Socket, StopsReadingWhenTheOwnerTakesNothing) {
    Owner owner;
    owner.onRead = [](Owner*, IoSocketReadRecord*) { return 1u; };
    owner.Connect(m_port);
    const int peer = Accept();
    const std::vector<u8> data(3000);
    EXPECT_EQ(PlatTcpSendAll(peer, data), PLAT_TCP_DONE);
    // The peer is still open during this wait, so the close that is counted comes from the owner's
    // side.
    owner.end.Wait();
    EXPECT_EQ(owner.closed, 1u);
    PlatTcpClose(peer);
}

// Each connect that doesn't succeed fails once: refused, too slow, cancelled, or cut off by the end.
TEST_F(Socket, ConnectsFailOnce) {
    Owner refused;
    u16 freePort;
    // Opens a listener only to learn a free port and closes it again, so nobody listens there and
    // the connect is refused.
    PlatTcpClose(PlatTcpListen({LOOPBACK, 0}, 1, &freePort));
    refused.Connect(freePort);
    refused.end.Wait();

    // A listener whose queue is full lets further connects wait.
    u16 busyPort;
    const int busy = PlatTcpListen({LOOPBACK, 0}, 0, &busyPort);
    std::vector<int> queued;
    // The last of these has to come back without a connection, which proves that the queue is full
    // before the real connects start.
    for (u32 i = 0; i < 3; ++i)
        queued.push_back(PlatTcpConnect({LOOPBACK, busyPort}, 50));
    EXPECT_EQ(queued.back(), PLAT_TCP_NONE);
    Owner slow, cancelled, cutOff;
    const u32 start = PlatTimeMs();
    slow.Connect(busyPort, {}, 100);
    const u32 id = cancelled.Connect(busyPort);
    IoSocketConnectCancel(Owner::Notify, id);
    cancelled.end.Wait();
    slow.end.Wait();
    // The start was taken before the connect with its limit of 100 ms, so at least that much time
    // has to have passed.
    EXPECT_GE(PlatTimeMs() - start, 100u);
    cutOff.Connect(busyPort);
    // There is no wait for cutOff: its failure must have been reported by the time this returns.
    // The fixture calls IoShutdown again later, so a second call has to work too.
    IoShutdown();
    for (const Owner* owner : {&refused, &slow, &cancelled, &cutOff}) {
        EXPECT_EQ(owner->failed, 1u);
        EXPECT_EQ(owner->connected + owner->closed, 0u);
    }
    for (const int tcp : queued)
        PlatTcpClose(tcp);
    PlatTcpClose(busy);
}

// Whoever ends a connection in the middle of a transfer, the owner hears it once, and sends fail from then on.
TEST_F(Socket, ClosesOnceInTheMiddleOfATransfer) {
    for (const bool byPeer : {false, true}) {
        Owner owner;
        owner.Connect(m_port);
        const int peer = Accept();
        CNtSocket* sock = owner.WaitForConnection();
        IoSocketSetNagle(sock, false);
        const std::vector<u8> data(3'000'000);  // more than the peer takes without reading
        EXPECT_TRUE(IoSocketSend(sock, data.data(), 3'000'000));
        // Part of the large send must still be on its way, or the end would not fall into the
        // middle of a transfer.
        EXPECT_GT(IoPerfGet(IOPERF_SOCKET_BYTES_WRITING), 0);
        EXPECT_TRUE(IoSocketSend(sock, data.data(), 100));
        if (byPeer) {
            PlatTcpClose(peer);
        } else {
            IoSocketDisconnect(sock);
            std::vector<u8> buffer(65536);
            u32 received;
            // Reads until the connection has ended, so the peer closes only after this side has.
            while (PlatTcpWait(peer, 60'000) && PlatTcpReceiveSome(peer, buffer, &received) == PLAT_TCP_DONE) {
            }
            PlatTcpClose(peer);
        }
        owner.end.Wait();
        EXPECT_EQ(owner.closed, 1u);
    }
}

// A peer that takes nothing for two minutes is dropped at the next send, once the connection is old enough.
static std::atomic<u32> s_ms;

TEST_F(Socket, DropsAPeerThatTakesNothing) {
    // Functions without captures can't see locals, which is why the time is a static. Only the
    // first source moves, and the other two stay at 0.
    const PlatClock clock{[] { return s_ms.load(); }, [] { return u64{0}; }, [] { return u64{0}; }};
    PlatTimeSetClock(&clock);
    Owner owner;
    owner.Connect(m_port);
    const int peer = Accept();
    CNtSocket* sock = owner.WaitForConnection();
    const std::vector<u8> data(3'000'000);
    EXPECT_TRUE(IoSocketSend(sock, data.data(), 3'000'000));
    EXPECT_TRUE(IoSocketSend(sock, data.data(), 100));
    // At 150 seconds the next send is still accepted; another 50 make it 200, and there the send
    // has to fail.
    s_ms += 150'000;
    EXPECT_TRUE(IoSocketSend(sock, data.data(), 100));
    s_ms += 50'000;
    // Compared as a difference, so that it doesn't matter what the counter stood at before.
    const i32 dropped = IoPerfGet(IOPERF_SOCKETS_DROPPED);
    EXPECT_FALSE(IoSocketSend(sock, data.data(), 100));
    EXPECT_EQ(IoPerfGet(IOPERF_SOCKETS_DROPPED), dropped + 1);
    owner.end.Wait();
    PlatTcpClose(peer);
    // Takes the clock out before it goes out of scope.
    PlatTimeSetClock(nullptr);
}

TEST(Address, ReadsAndWritesText) {
    // The port is 5000 unless the text names one. Numbers may be hexadecimal or octal, so 010 is
    // 8, and missing ones at the end are 0, so 10.1 is 10.1.0.0. Text may follow after a space but
    // not directly. 4294967297 would wrap round to 1 in 32 bits and has to be refused all the
    // same.
    const struct {
        const char16_t* text;
        u32 host, port;  // host 0: refused
    } rows[] = {
        {u"127.0.0.1", LOOPBACK, 5000},
        {u" \t10.1", 0x0A010000, 5000},
        {u"0x7F.010.0.1:80", 0x7F080001, 80},
        {u"10.0.0.1 more", 0x0A000001, 5000},
        {u"10.0.0.1x", 0, 0},
        {u"10.0.0.1.5", 0, 0},
        {u"256.0.0.1", 0, 0},
        {u"4294967297.0.0.1", 0, 0},
        {u"0.0.0.0", 0, 0},
        {u"10..0.1", 0, 0},
        {u"", 0, 0},
        {u"10.0.0.1:0", 0, 0},
        {u"10.0.0.1:70000", 0, 0},
        {u"10.0.0.1:", 0, 0},
    };
    for (const auto& row : rows) {
        ExeAddress address;
        EXPECT_EQ(ExeAddrFromString(&address, row.text, 5000), row.host != 0);
        // Checked for refused texts too: they have to leave host and port at 0, not untouched.
        EXPECT_EQ(__builtin_bswap32(address.host), row.host);
        EXPECT_EQ(ExeAddrGetPort(address), row.port);
    }
    ExeAddress address;
    ASSERT_TRUE(ExeAddrFromString(&address, u"192.168.1.2", 80));
    char16_t text[32];
    ExeAddrToString(address, text, arrsize(text), EXE_ADDR_HOST);
    EXPECT_EQ(std::u16string(text), u"192.168.1.2");
    ExeAddrToString(address, text, arrsize(text), EXE_ADDR_HOST_AND_PORT);
    EXPECT_EQ(std::u16string(text), u"192.168.1.2:80");
}

namespace {
struct Answer {
    std::atomic<u32> count{0};
    std::u16string name;
    std::vector<ExeAddress> addresses;
    CPlatEvent event;

    static void Take(void* user, const char16_t* name, std::span<const ExeAddress> addresses) {
        Answer* answer = static_cast<Answer*>(user);
        answer->name = name;
        answer->addresses.assign(addresses.begin(), addresses.end());
        // The event comes last, because the test reads the name and the addresses as soon as it
        // wakes.
        ++answer->count;
        answer->event.Set();
    }
};
}  // namespace

TEST(Address, LooksNamesUpAndAnswersOnce) {
    u32 id;
    Answer found;
    ExeAddrLookup(&id, Answer::Take, u"localhost:8000", 5000, &found);
    EXPECT_TRUE(id & 1);
    found.event.Wait();
    EXPECT_EQ(found.name, u"localhost:8000");
    ASSERT_FALSE(found.addresses.empty());
    for (const ExeAddress& address : found.addresses) {
        EXPECT_EQ(address.host, __builtin_bswap32(LOOPBACK));
        EXPECT_EQ(ExeAddrGetPort(address), 8000u);
    }
    // Cancelled, or still under way at the end: answered all the same.
    Answer cancelled, late;
    // The .invalid domain is reserved and has no hosts, so the answer is empty whether the cancel
    // or the lookup gets there first.
    ExeAddrLookup(&id, Answer::Take, u"no-such-host.invalid", 1, &cancelled);
    ExeAddrLookupCancel(Answer::Take, 0);
    cancelled.event.Wait();
    ExeAddrLookup(&id, Answer::Take, u"no-such-host.invalid", 1, &late);
    IoShutdown();
    // Nothing waits for late, so IoShutdown must have delivered its answer before it returned.
    EXPECT_EQ(found.count + cancelled.count + late.count, 3u);
    EXPECT_TRUE(cancelled.addresses.empty() && late.addresses.empty());
    EXPECT_EQ(IoPerfGet(IOPERF_LOOKUPS_RUNNING), 0);
}

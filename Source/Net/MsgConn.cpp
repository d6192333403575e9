/*
 * Carries the messages of each channel between the game and a server. The link is also called on
 * the socket's threads; it does the handshake and the enciphering under its lock and reports to
 * the game by posted events, from which MsgConnOnEvent changes the connection and calls its
 * handlers. Each event bears the number of its attempt, so that those of an earlier one can be
 * dropped. What is sent gathers until a flush; what is received waits until a message is whole and
 * the opening has been announced.
 */
#include "Net/MsgConn.h"

#include "Base/ByteReader.h"
#include "Base/Handle.h"
#include "Base/Lock.h"
#include "Base/Prop.h"
#include "Base/Socket.h"
#include "Base/Time.h"
#include "Net/Msg/MsgCall.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/NetGame.h"
#include "Net/NetInternal.h"

namespace {

constexpr u32 PACKET_BYTES = 1460;
constexpr f32 PATIENCE_SECONDS = 15;  // with a server that doesn't answer

struct ReceivedHead {  // of NET_EVENT_RECEIVED; the bytes follow
    u32 channel;
    u32 number;
};
struct Change {  // of NET_EVENT_CONNECTION
    u32 channel;
    u32 number;
    u32 result;  // 0: it stands; else it has ended
};

// ---- The socket ----
// It ends on its own time and on other threads, after its connection has let go of it.

class CMsgLink : public CRefObject {
public:
    CMsgLink(u32 channel, u32 number) : m_channel(channel), m_number(number) {}

    void Connect(u8 protocol, const ExeAddress& server, const GameKey& key) {
        m_gameKey = key;
        const MsgConnect& connect = m_call.Begin(protocol, server);
        constexpr u32 BUFFER_BYTES = 65535;
        AddRef();  // the socket's
        // Held during the call, so that a Notify on another thread waits until the connect id is
        // stored.
        CAutoLock lock(m_lock);
        IoSocketConnect(&m_connectId, server, Notify, this, {reinterpret_cast<const u8*>(&connect), sizeof connect}, 0,
                        0, 0, BUFFER_BYTES, BUFFER_BYTES);
    }
    // Drops the bytes without a word before the welcome and after the end.
    void Send(std::span<const u8> bytes) {
        CAutoLock lock(m_lock);
        if (!m_isWelcome || m_isClosed) return;
        SendEnciphered(bytes);
    }
    // Only begins the end, and may be called twice. The socket's reference is given back in OnEnd.
    void Close() {
        CAutoLock lock(m_lock);
        if (m_isClosed) return;
        m_isClosed = true;
        if (m_sock)
            IoSocketDisconnect(m_sock);
        else
            IoSocketConnectCancel(Notify, m_connectId);
    }
    bool IsClosed() {
        CAutoLock lock(m_lock);
        return m_isClosed;
    }

private:
    static u32 Notify(CNtSocket* sock, u32 code, void* record, void** user) {
        CMsgLink* const link = static_cast<CMsgLink*>(*user);
        switch (code) {
            case NOTIFY_SOCK_CONNECTED: {
                CAutoLock lock(link->m_lock);
                link->m_sock = sock;
                IoSocketSetNagle(sock, false);  // a key that is pressed now mustn't wait for the last one's receipt
                // False when Close came while the connection was still being made.
                return !link->m_isClosed;
            }
            case NOTIFY_SOCK_READ:
                return link->OnRead(static_cast<IoSocketReadRecord*>(record));
            case NOTIFY_SOCK_CLOSED:
            case NOTIFY_SOCK_CONNECT_FAILED:
                link->OnEnd(sock);
                break;
        }
        return 0;
    }

    void SendEnciphered(std::span<const u8> bytes) {
        TArray<u8> enciphered;
        m_call.Say(&enciphered, bytes);
        if (!IoSocketSend(m_sock, enciphered.Data(), enciphered.Count())) m_isClosed = true;
    }

    // The key agreement comes first, then a MsgWelcome, then messages. False gives the connection
    // up.
    bool OnRead(IoSocketReadRecord* read) {
        CAutoLock lock(m_lock);
        if (m_isClosed) return false;
        const bool wasAgreed = m_call.IsAgreed();
        TArray<u8> plain;
        const u32 taken = m_call.Hear(&plain, {read->buffer, read->bytes});
        if (taken == MSG_CIPHER_FAULT) return false;
        read->consumed = taken;
        // True just once, in the call that completes the agreement. The hello goes around Send,
        // which would drop it before the welcome.
        if (!wasAgreed && m_call.IsAgreed()) {
            const MsgHello hello{.programId = ProductGetProgramId(),
                                 .build = ProductGetBuild(),
                                 .wireHash = MsgGetWireHash(),
                                 .key = m_gameKey};
            SendEnciphered({reinterpret_cast<const u8*>(&hello), sizeof hello});
        }
        if (plain.IsEmpty()) return true;
        CByteReader content(plain.Span());
        if (!m_isWelcome) {
            // The welcome has to be whole within the first plain bytes; a part of it ends the
            // connection.
            const MsgWelcome welcome = content.Read<MsgWelcome>();
            if (!content.IsOk()) return false;
            m_result = welcome.result;
            m_isWelcome = !m_result;
            if (!m_isWelcome) return false;
            // Posted before any bytes that follow the welcome, so that the game hears of the
            // opening first.
            Post(NET_SUCCESS);
        }
        if (!content.Left()) return true;
        TArray<u8> event;
        CByteWriter writer(event);
        writer.Write(ReceivedHead{m_channel, m_number});
        writer.WriteBytes(content.Rest());
        return NetPost(NET_EVENT_RECEIVED, event.Data(), event.Count());
    }
    // The inner block lets go of the lock before Release, which may delete the link and the lock
    // with it.
    void OnEnd(CNtSocket* sock) {
        {
            CAutoLock lock(m_lock);
            m_isClosed = true;
            m_sock = nullptr;
            // A refusal passes on the server's reason; any other end, even one long after the
            // welcome, counts as no server.
            Post(m_result ? m_result : u32{NET_ERR_NO_SERVER});
            if (sock) IoSocketDelete(sock);
        }
        Release();
    }
    void Post(u32 result) const {
        const Change change{m_channel, m_number, result};
        NetPost(NET_EVENT_CONNECTION, &change, sizeof change);
    }

    const u32 m_channel, m_number;
    CCritSect m_lock;  // guards the rest
    u32 m_connectId = 0;
    CNtSocket* m_sock = nullptr;  // null before it stands, and after its end
    GameKey m_gameKey;
    bool m_isWelcome = false;  // the server is who it should be, and wants to talk
    bool m_isClosed = false;
    u32 m_result = 0;  // why the server refuses
    CMsgCall m_call;
};

// ---- What the game knows of it ----

struct Connection {
    u32 number = 0;  // of the latest attempt: events of others come too late
    EMsgConnMode mode = MSGCONN_MODE_CLOSED;
    bool isAnnounced = false;  // everybody knows that it stands: the server's messages wait for that
    CMsgLink* link = nullptr;  // null in a played back run
    ExeAddress server;
    MsgConnHandlers handlers = {};
    TArray<u8> out;
    TArray<u8> in;  // a message whose rest hasn't come yet
};

class CTraffic {  // counted in whole seconds
public:
    void Add(u32 bytes) {
        Advance();
        m_bytes[m_second % SECONDS] += bytes;
    }
    // The average of the four seconds that are over, since the current one would pull it down:
    // 400, 0, 800 and 0 bytes give 300.
    u32 GetRate() {
        Advance();
        u32 sum = 0;
        for (u32 i = 0; i < SECONDS; ++i)
            if (i != m_second % SECONDS) sum += m_bytes[i];
        return sum / (SECONDS - 1);
    }

private:
    static constexpr u32 SECONDS = 5;  // the current one, which isn't over, and those before

    // Clears the slots of the seconds since the last call. From second 10 to 12 these are 11 and
    // 12, in slots 1 and 2; after five seconds or more all slots are cleared.
    void Advance() {
        const u32 now = TimeGetMs() / 1000;
        for (u32 passed = std::min(now - m_second, SECONDS); passed; --passed)
            m_bytes[(now - passed + 1) % SECONDS] = 0;
        m_second = now;
    }

    u32 m_second = 0;
    u32 m_bytes[SECONDS] = {};
};

struct MsgState {
    Connection connections[MSG_CHANNELS];
    CTraffic received, sent;  // of the game
};

void DropLink(Connection& connection) {
    if (!connection.link) return;
    connection.link->Close();
    connection.link->Release();
    connection.link = nullptr;
}

const CPropModule s_module(
    PROP_MSG, []() -> void* { return new MsgState; },
    [](void* object) {
        MsgState* const state = static_cast<MsgState*>(object);
        for (Connection& connection : state->connections)
            DropLink(connection);
        delete state;
    });

MsgState* Get() {  // null outside of an event context
    return static_cast<MsgState*>(PropGetSlot(PROP_MSG));
}

Connection* Find(u32 channel) {  // the same
    ASSERT(channel < MSG_CHANNELS);
    MsgState* const state = Get();
    return state ? &state->connections[channel] : nullptr;
}

// The mode and the link are put away before a handler is called, since it may open the channel
// again at once. An attempt hears opened with the reason, a connection that stood hears lost, and
// a closed one hears nothing.
void End(Connection& connection, u32 result) {
    const EMsgConnMode mode = connection.mode;
    connection.mode = MSGCONN_MODE_CLOSED;
    DropLink(connection);
    if (mode == MSGCONN_MODE_CONNECTING) connection.handlers.opened(result);
    if (mode == MSGCONN_MODE_ENCRYPTED) connection.handlers.lost();
}

// The timer isn't stopped when the connection stands or closes; the number and the mode tell
// whether it still matters.
void OnPatienceEnds(const EventTimer& timer) {
    const auto number = static_cast<u32>(reinterpret_cast<std::uintptr_t>(timer.argument));
    for (u32 channel = 0; channel < MSG_CHANNELS; ++channel) {
        Connection& connection = *Find(channel);
        if (connection.number == number && connection.mode == MSGCONN_MODE_CONNECTING)
            End(connection, NET_ERR_NO_SERVER);
    }
}

void OnReceived(u32 channel, u32 number, std::span<const u8> bytes) {
    Connection& connection = *Find(channel);
    if (connection.number != number) return;
    if (channel == MSG_CHANNEL_GAME) Get()->received.Add(static_cast<u32>(bytes.size()));
    // MsgConnOnEvent calls again with no new bytes once the opening is announced, which hands out
    // what has gathered.
    if (!connection.isAnnounced) {
        connection.in.Append(bytes);
        return;
    }
    TArray<u8> joined;
    if (!connection.in.IsEmpty()) {
        // The waiting bytes move to a local array, since a handler may open the channel anew and
        // so empty connection.in while they are being read.
        joined.Swap(connection.in);
        joined.Append(bytes);
        bytes = joined.Span();
    }
    while (connection.number == number && connection.mode == MSGCONN_MODE_ENCRYPTED) {  // a handler may close it
        // 0 means that the message isn't whole yet. If 10 bytes begin with a message of 6, the
        // other 4 wait; when 8 more come, 12 are read together.
        const u32 taken = MsgChannelGet(channel).Dispatch(bytes, nullptr);
        if (taken == MSG_FAULT) {
            End(connection, NET_ERR_NO_SERVER);
        } else if (taken) {
            bytes = bytes.subspan(taken);
        } else {
            connection.in.Assign(bytes);
            break;
        }
    }
}

// Counts over all channels, so that a number alone tells which connection is meant. 0 is left for
// one that was never opened.
u32 s_lastNumber = 0;
MsgWatcher s_watcher = nullptr;

}  // namespace

// ---- Opening and closing ----

void MsgConnOpen(u32 channel, u8 protocol, const ExeAddress& server, const GameKey& key,
                 const MsgConnHandlers& handlers) {
    // Ends what was there without calling its handlers.
    MsgConnClose(channel);
    Connection& connection = *Find(channel);
    connection.number = ++s_lastNumber;
    connection.mode = MSGCONN_MODE_CONNECTING;
    connection.isAnnounced = false;
    connection.server = server;
    connection.handlers = handlers;
    connection.out.Truncate(0);
    connection.in.Truncate(0);
    EventTimerCreate(PATIENCE_SECONDS, OnPatienceEnds, reinterpret_cast<void*>(std::uintptr_t{connection.number}));
    // A played back run has no socket, but the same mode, number and timer.
    if (EventContextIsPlayback()) return;
    connection.link = new CMsgLink(channel, connection.number);
    // The connection's own reference, which DropLink gives back.
    connection.link->AddRef();
    connection.link->Connect(protocol, server, key);
}

// Calls neither opened nor lost. The number stays, so it is the mode that stops events which are
// still on their way.
void MsgConnClose(u32 channel) {
    Connection* const connection = Find(channel);
    if (!connection) return;
    connection->mode = MSGCONN_MODE_CLOSED;
    DropLink(*connection);
}

EMsgConnMode MsgConnGetMode(u32 channel) {
    const Connection* const connection = Find(channel);
    return connection ? connection->mode : MSGCONN_MODE_CLOSED;
}

// Needs an event context, unlike MsgConnGetMode, which answers without one.
const ExeAddress& MsgConnGetServer(u32 channel) {
    return Find(channel)->server;
}

// Asks the link itself, so this can be true before the event of the end has been handled. It is
// also true without a link, as after a close or in a played back run.
bool MsgConnIsClosedByServer(u32 channel) {
    const Connection& connection = *Find(channel);
    return !connection.link || connection.link->IsClosed();
}

// ---- Talking ----

void MsgConnSend(u32 channel, u32 bytes, const void* record) {
    // The watcher sees each record, even one that is then dropped because the channel isn't open.
    if (s_watcher) s_watcher(channel, record, bytes);
    if (MsgConnGetMode(channel) != MSGCONN_MODE_ENCRYPTED) return;
    TArray<u8>& out = Find(channel)->out;
    MsgChannelGet(channel).Encode(&out, record, bytes);
    // Less than a packet waits for the caller's flush. 1400 waiting bytes and 100 new ones go out
    // together as 1500.
    if (out.Count() >= PACKET_BYTES) MsgConnFlush(channel);
}

void MsgConnFlush(u32 channel) {
    Connection* const connection = Find(channel);
    if (!connection || connection->out.IsEmpty()) return;
    if (connection->link) connection->link->Send(connection->out.Span());
    // Counted before enciphering, and in a played back run as well.
    if (channel == MSG_CHANNEL_GAME) Get()->sent.Add(connection->out.Count());
    connection->out.Truncate(0);
}

void MsgConnOnEvent(u32 messageId, std::span<const u8> data) {
    CByteReader reader(data);
    if (messageId == NET_EVENT_RECEIVED) {
        const ReceivedHead head = reader.Read<ReceivedHead>();
        if (reader.IsOk() && head.channel < MSG_CHANNELS) OnReceived(head.channel, head.number, reader.Rest());
        return;
    }
    const Change change = reader.Read<Change>();
    if (!reader.IsOk() || change.channel >= MSG_CHANNELS) return;
    Connection& connection = *Find(change.channel);
    if (connection.number != change.number || connection.mode == MSGCONN_MODE_CLOSED) return;
    const bool isOpen = connection.mode == MSGCONN_MODE_ENCRYPTED;
    // A success is handled twice. The first time it opens the connection and posts itself again;
    // the second time, behind whatever the opened handler has posted, it lets the messages
    // through.
    if (!isOpen && !change.result) {
        connection.mode = MSGCONN_MODE_ENCRYPTED;
        connection.handlers.opened(NET_SUCCESS);
        NetPost(NET_EVENT_CONNECTION, &change, sizeof change);  // comes back behind the events that tell of it
    } else if (!change.result) {
        connection.isAnnounced = true;
        OnReceived(change.channel, change.number, {});
    } else if (isOpen && !connection.isAnnounced) {
        // If success, messages and end already wait in a row, the announcement lands behind the
        // end. Posting the end again puts it last, so that the messages are still handed out
        // before lost is called.
        NetPost(NET_EVENT_CONNECTION, &change, sizeof change);  // the end, behind its messages
    } else {
        End(connection, change.result);
    }
}

void MsgSetWatcher(MsgWatcher watcher) {
    s_watcher = watcher;
}

// Bytes per second on the game's channel: counter 0 is what came in, 1 what went out. Outside of
// an event context it is 0.
u32 MsgPerfGetRate(u32 counter) {
    MsgState* const state = Get();
    if (!state) return 0;
    CTraffic* const s_tables[] = {&state->received, &state->sent};
    ASSERT(counter < arrsize(s_tables));
    return s_tables[counter]->GetRate();
}

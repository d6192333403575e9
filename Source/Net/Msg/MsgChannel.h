#pragma once
#include <type_traits>
#include <vector>

#include "Base/Array.h"
#include "Net/Msg/MsgNames.h"

// The messages that one kind of connection knows, in both directions. A module of the client tells its own at the start
// of the program:
//
//   static void OnTurn(const AgentTurn& turn) { ... }
//   static const CMsgModule s_messages(MSG_CHANNEL_GAME, {MsgSend<AgentStop>()},
//                                      {MsgReceive<OnTurn>(), MsgReceive<OnMove>()});
//
// The handlers are called on the thread of the client's event context. The realm has channels of its own, whose
// handlers take the connection, too: void OnWalk(CGameSession& session, const AgentWalk& walk).

enum EMsgChannel : u32 {
    MSG_CHANNEL_GAME = 0,
    MSG_CHANNEL_AUTH = 3,
    MSG_CHANNELS = 4,
};

using MsgHandler = void (*)(void* user, const void* record);
struct MsgDefinition {
    std::span<const MsgField> fields;
    MsgHandler handler = nullptr;             // of a received message
    std::span<const MsgMember> members = {};  // of its record
};

template <class Record>
MsgDefinition MsgSend() {
    MsgCheckRecord<Record>();
    return {Record::FIELDS, nullptr};
}

template <auto handler, class Record>
MsgDefinition MsgReceiveAs(void (*)(const Record&)) {
    MsgCheckRecord<Record>();
    return {Record::FIELDS, [](void*, const void* record) { handler(*static_cast<const Record*>(record)); },
            MSG_MEMBERS_OF<Record>};
}
template <auto handler, class User, class Record>
MsgDefinition MsgReceiveAs(void (*)(User&, const Record&)) {
    MsgCheckRecord<Record>();
    return {
        Record::FIELDS,
        [](void* user, const void* record) { handler(*static_cast<User*>(user), *static_cast<const Record*>(record)); },
        MSG_MEMBERS_OF<Record>};
}
template <auto handler>
MsgDefinition MsgReceive() {
    return MsgReceiveAs<handler>(+handler);  // a function or a lambda
}

constexpr u32 MSG_FAULT = ~0u;

// Appends what goes over the wire.
void MsgEncode(TArray<u8>* out, std::span<const MsgField> fields, const void* record, u32 bytes);

class CMsgChannel {
public:
    void Register(std::span<const MsgDefinition> sends, std::span<const MsgDefinition> receives);
    // As MsgEncode. The record's first word is the id of a registered message.
    void Encode(TArray<u8>* out, const void* record, u32 bytes) const;
    // Takes the first message of what has come, calls its handler and answers its length: 0 when it isn't complete
    // yet, MSG_FAULT for one that nobody has registered or that breaks its definition.
    [[nodiscard]] u32 Dispatch(std::span<const u8> bytes, void* user) const;

    std::span<const MsgDefinition> GetSends() const { return m_sends; }  // by id; an unused one has no fields
    std::span<const MsgDefinition> GetReceives() const { return m_receives; }

private:
    static void Add(std::vector<MsgDefinition>& all, std::span<const MsgDefinition> added);

    std::vector<MsgDefinition> m_sends, m_receives;  // by id
};

// ---- The client's channels ----
// Only from static initialisers, in any order.
void MsgChannelRegister(u32 channel, std::span<const MsgDefinition> sends, std::span<const MsgDefinition> receives);
const CMsgChannel& MsgChannelGet(u32 channel);

struct CMsgModule {
    CMsgModule(u32 channel, std::initializer_list<MsgDefinition> sends, std::initializer_list<MsgDefinition> receives) {
        MsgChannelRegister(channel, {sends.begin(), sends.size()}, {receives.begin(), receives.size()});
    }
};

#pragma once
#include "Base/Crypt.h"
#include "Base/GameKey.h"
#include "Net/NetConst.h"

// How a connection for messages begins. The client sends MsgConnect, the server answers with MsgConnectReply, and from
// then on each side enciphers what it says. Both derive the keys from a secret that never travels.

constexpr u8 CONNECT_GAME = 1;  // the first byte of a connection tells what it is for
constexpr u8 CONNECT_AUTH = 2;
constexpr u32 MSG_PUBLIC_BYTES = 64;

struct MsgConnect {
    u8 protocol;
    u8 reserved = 0;
    u16 bytes = sizeof(MsgConnect);
    u32 programId;
    u32 build;
    u32 wireHash;  // MsgGetWireHash of the client
    GameKey key;   // that opens a game
    u8 publicValue[MSG_PUBLIC_BYTES];
};
static_assert(sizeof(MsgConnect) == 96);

constexpr u32 MSG_REPLY_MARK = 0x52637A51;  // whoever begins otherwise is no server of ours
struct MsgConnectReply {
    u32 mark = MSG_REPLY_MARK;
    u32 result;  // other than 0: the server closes the connection
    u8 publicValue[MSG_PUBLIC_BYTES];
};
static_assert(sizeof(MsgConnectReply) == 72);

// Stands for the definitions of all messages. Client and server of different builds can't talk to each other; they see
// it by this number.
u32 MsgGetWireHash();

class CMsgCipher {
public:
    CMsgCipher();
    ~CMsgCipher();
    CMsgCipher(const CMsgCipher&) = delete;
    CMsgCipher& operator=(const CMsgCipher&) = delete;

    std::span<const u8, MSG_PUBLIC_BYTES> GetPublicValue() const { return m_publicValue; }
    // With the other side's value. False for one that would make the secret known to everybody.
    bool Agree(std::span<const u8, MSG_PUBLIC_BYTES> publicValue, bool isServer);

    // After that. Different threads may use them.
    void Encipher(TArray<u8>* out, std::span<const u8> in) { CptKeyCrypt(m_sendKey, out, in); }
    void Decipher(TArray<u8>* out, std::span<const u8> in) { CptKeyCrypt(m_receiveKey, out, in); }

private:
    u8 m_secret[MSG_PUBLIC_BYTES];
    u8 m_publicValue[MSG_PUBLIC_BYTES];
    HCryptKey m_sendKey, m_receiveKey;
};

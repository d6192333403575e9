#pragma once
#include "Base/GameKey.h"
#include "Net/Msg/MsgCipher.h"
#include "Net/NetConst.h"
#include "Platform/PlatCurve.h"

// How a connection for messages or files begins. The client sends MsgConnect, the server answers with MsgConnectReply,
// and from then on both say everything through a cipher. Its keys come from three secrets that never travel:
//
// - two that both sides make anew for each connection, so that none can be played again, and that nobody can find out
//   who learns the server's secret key later;
// - one that only the holder of the server's secret key can find out. The client knows the public half beforehand
//   (ServerKey.h), so nobody can stand in for the server, or between the two.
//
// The first thing in the cipher is the client's MsgHello, and the server's MsgWelcome in answer to it. Those for files
// go on as Net/FileWire.h has it, questions to the portal as Msg/PortalXml.h.

constexpr u8 CONNECT_GAME = 1;  // the first byte of a connection tells what it is for
constexpr u8 CONNECT_AUTH = 2;
constexpr u8 CONNECT_FILE = 3;
constexpr u8 CONNECT_PORTAL = 4;  // of this machine; others are reached with https
constexpr u32 MSG_PUBLIC_BYTES = 64;

struct MsgConnect {
    u8 protocol;
    u8 reserved = 0;
    u16 bytes = sizeof(MsgConnect);
    u8 publicValue[MSG_PUBLIC_BYTES] = {};
    PlatCurveKey curveValue = {};
};
static_assert(sizeof(MsgConnect) == 100);

constexpr u32 MSG_REPLY_MARK = 0x53637A51;  // whoever begins otherwise is no server of ours
struct MsgConnectReply {
    u32 mark = MSG_REPLY_MARK;
    u8 publicValue[MSG_PUBLIC_BYTES] = {};
    PlatCurveKey curveValue = {};
};
static_assert(sizeof(MsgConnectReply) == 100);

struct MsgHello {
    u32 programId;
    u32 build;
    u32 wireHash;  // MsgGetWireHash of the client
    GameKey key;   // that opens a game
};
static_assert(sizeof(MsgHello) == 28);

struct MsgWelcome {
    u32 result;  // other than 0: the server closes the connection
};

// Stands for the definitions of all messages. Client and server of different builds can't talk to each other; they see
// it by this number.
u32 MsgGetWireHash();

// One side's part in agreeing on the keys, for one connection. Agree is false for values that would make the secrets
// known to everybody.
class CMsgAgreement {
public:
    CMsgAgreement();
    ~CMsgAgreement();
    CMsgAgreement(const CMsgAgreement&) = delete;
    CMsgAgreement& operator=(const CMsgAgreement&) = delete;

    // The client's: first this, then the server's public key and its answer.
    const MsgConnect& Ask(u8 protocol);
    [[nodiscard]] bool Agree(const PlatCurveKey& serverKey, const MsgConnectReply& reply, CMsgCipher* cipher) const;
    // The server's, with its secret key.
    [[nodiscard]] bool Answer(const PlatCurveKey& serverSecret, const MsgConnect& connect, MsgConnectReply* reply,
                              CMsgCipher* cipher) const;

private:
    struct CurvePair {
        const PlatCurveKey &secret, &otherValue;
    };
    bool Start(const CurvePair& fresh, const CurvePair& lasting, const MsgConnect& connect,
               const MsgConnectReply& reply, bool isServer, CMsgCipher* cipher) const;

    u8 m_secret[MSG_PUBLIC_BYTES];
    u8 m_publicValue[MSG_PUBLIC_BYTES];
    PlatCurveKey m_curveSecret = PlatCurveMakeSecret();
    MsgConnect m_connect = {};
};

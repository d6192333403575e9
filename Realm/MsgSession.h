#pragma once
#include "Net/Msg/MsgChannel.h"
#include "Net/Msg/MsgConnect.h"
#include "Realm/Server.h"

// A connection for messages, on the realm's side. Which messages there are, and who handles them, its channel knows.

class CMsgSession : public CSession {
public:
    CMsgSession(const CMsgChannel& channel, const CurveKey& secret, u32 wireHash)
        : m_channel(channel), m_secret(secret), m_wireHash(wireHash) {}

    template <class Record>
    void Say(const Record& record) {
        MsgCheckRecord<Record>();
        MsgEncode(&m_out, Record::FIELDS, &record, sizeof record);
    }
    void End() { m_isOver = true; }  // after what has been said

    std::size_t Receive(std::span<const u8> bytes) override;
    void Send(TArray<u8>* out) override;
    bool IsOver() const override { return m_isOver; }
    bool IsStuck() const override { return m_out.Count() > MAX_UNREAD_BYTES; }

protected:
    virtual u32 OnConnect(const MsgHello& hello) = 0;  // answers an ENetResult
    virtual void OnReady() = 0;                        // from now on both sides can talk
    virtual void* GetHandlerArgument() = 0;            // this, as its handlers take it

private:
    u32 Greet();  // answers the bytes of the client's first words

    static constexpr u32 MAX_UNREAD_BYTES = 1 << 20;  // far more than a player is told while his map is loaded

    const CMsgChannel& m_channel;
    const CurveKey& m_secret;  // by which clients know the server
    const u32 m_wireHash;
    bool m_isAgreed = false;
    bool m_isReady = false;
    bool m_isOver = false;
    CMsgCipher m_cipher;
    TArray<u8> m_reply;  // that goes out as it is
    TArray<u8> m_in, m_out;
};

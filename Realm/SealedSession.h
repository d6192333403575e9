#pragma once
#include "Net/Msg/MsgConnect.h"
#include "Realm/Server.h"

// A connection that begins as Net/Msg/MsgConnect.h says, on the realm's side.

class CSealedSession : public CSession {
public:
    explicit CSealedSession(const PlatCurveKey& secret) : m_secret(secret) {}
    std::size_t Receive(std::span<const u8> bytes) final;
    void Send(TArray<u8>* out) final;

protected:
    // As Receive and Send, but with what is said in the cipher.
    virtual std::size_t Hear(std::span<const u8> words) = 0;
    virtual void Speak(TArray<u8>* out) = 0;

private:
    const PlatCurveKey& m_secret;  // by which clients know the server
    bool m_isAgreed = false;
    CMsgCipher m_cipher;
    TArray<u8> m_reply;  // that goes out as it is
    TArray<u8> m_heard;  // whose rest is still to come
};

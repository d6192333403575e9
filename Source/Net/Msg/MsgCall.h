#pragma once
#include "Base/Address.h"
#include "Net/Msg/MsgConnect.h"

// The client's end of a connection that begins as MsgConnect.h says, whatever is talked about then. One thread at a
// time.

class CMsgCall {
public:
    const MsgConnect& Begin(u8 protocol, const ExeAddress& server);  // answers what goes out first, as it is
    // Appends what the server says, and answers how many of the bytes that took. MSG_CIPHER_FAULT, with a line in the
    // log: it isn't the server, or somebody has changed what it says.
    [[nodiscard]] u32 Hear(TArray<u8>* said, std::span<const u8> bytes);
    bool IsAgreed() const { return m_isAgreed; }  // the client can talk now, and does so first
    void Say(TArray<u8>* out, std::span<const u8> words) { m_cipher.Encipher(out, words); }

private:
    ExeAddress m_server;
    CMsgAgreement m_agreement;
    CMsgCipher m_cipher;
    bool m_isAgreed = false;
    bool m_hasHeard = false;  // the server, and nobody else
};

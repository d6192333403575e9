/*
 * Settles the keys from the server's first reply, then deciphers what follows. Begin has to come
 * before Hear, which looks up the public key of the server stored there.
 */
#include "Net/Msg/MsgCall.h"

#include "Base/ByteReader.h"
#include "Base/Log.h"
#include "Net/Msg/ServerKey.h"

const MsgConnect& CMsgCall::Begin(u8 protocol, const ExeAddress& server) {
    m_server = server;
    return m_agreement.Ask(protocol);
}

u32 CMsgCall::Hear(TArray<u8>* said, std::span<const u8> bytes) {
    CByteReader reader(bytes);
    if (!m_isAgreed) {
        const auto reply = reader.Read<MsgConnectReply>();
        if (!reader.IsOk()) return 0;  // the rest is still to come
        PlatCurveKey serverKey;
        m_isAgreed = reply.mark == MSG_REPLY_MARK && ServerKeyFind(m_server, &serverKey) &&
                     m_agreement.Agree(serverKey, reply, &m_cipher);
        if (!m_isAgreed) return MSG_CIPHER_FAULT;
    }
    const u32 taken = m_cipher.Decipher(said, reader.Rest());
    if (taken == MSG_CIPHER_FAULT) {
        LogMsg(LOG_ERROR,
               m_hasHeard ? "Somebody has changed what a server says" : "Somebody stands in for a server who isn't it");
        return MSG_CIPHER_FAULT;
    }
    m_hasHeard |= taken;
    // The call that took the reply counts its 100 bytes as well, even if no whole packet follows
    // yet.
    return reader.Position() + taken;
}

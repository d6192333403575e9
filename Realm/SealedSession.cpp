/*
 * Puts a cipher between the socket's bytes and a derived session: the first message settles the
 * cipher, then what comes is deciphered into m_heard for Hear, and what Speak says goes out
 * enciphered behind the plain reply.
 */
#include "Realm/SealedSession.h"

#include "Base/ByteReader.h"

std::size_t CSealedSession::Receive(std::span<const u8> bytes) {
    CByteReader reader(bytes);
    if (!m_isAgreed) {
        const auto connect = reader.Read<MsgConnect>();
        if (!reader.IsOk()) return 0;
        MsgConnectReply reply;
        m_isAgreed = connect.bytes == sizeof connect && CMsgAgreement().Answer(m_secret, connect, &reply, &m_cipher);
        if (!m_isAgreed) return SESSION_END;
        CByteWriter(m_reply).Write(reply);
    }
    const u32 deciphered = m_cipher.Decipher(&m_heard, reader.Rest());
    if (deciphered == MSG_CIPHER_FAULT) return SESSION_END;
    const std::size_t taken = Hear(m_heard.Span());
    if (taken == SESSION_END) return SESSION_END;
    const u32 rest = m_heard.Count() - static_cast<u32>(taken);
    m_heard.Move(0, static_cast<u32>(taken), rest);
    m_heard.Truncate(rest);
    // What Hear left stays in m_heard, so all deciphered bytes count as taken and don't come
    // again.
    return reader.Position() + deciphered;
}

void CSealedSession::Send(TArray<u8>* out) {
    out->Append(m_reply.Span());
    m_reply.Truncate(0);
    TArray<u8> words;
    Speak(&words);
    m_cipher.Encipher(out, words.Span());
}

#include "Realm/MsgSession.h"

#include "Base/ByteReader.h"

std::size_t CMsgSession::Receive(std::span<const u8> bytes) {
    if (m_isOver) return bytes.size();
    CByteReader reader(bytes);
    if (!m_isAgreed) {
        const MsgConnect connect = reader.Read<MsgConnect>();
        if (!reader.IsOk()) return 0;
        MsgConnectReply reply;
        m_isAgreed = connect.bytes == sizeof connect && CMsgAgreement().Answer(m_secret, connect, &reply, &m_cipher);
        if (!m_isAgreed) return SESSION_END;
        CByteWriter(m_reply).Write(reply);
    }
    const u32 deciphered = m_cipher.Decipher(&m_in, reader.Rest());
    if (deciphered == MSG_CIPHER_FAULT) return SESSION_END;
    u32 taken = m_isReady ? 0 : Greet();
    while (m_isReady && !m_isOver) {
        const u32 length = m_channel.Dispatch(m_in.Span().subspan(taken), GetHandlerArgument());
        if (length == MSG_FAULT || IsStuck()) return SESSION_END;
        if (!length) break;
        taken += length;
    }
    m_in.Move(0, taken, m_in.Count() - taken);
    m_in.Truncate(m_in.Count() - taken);
    return reader.Position() + deciphered;
}

u32 CMsgSession::Greet() {
    CByteReader reader(m_in.Span());
    const MsgHello hello = reader.Read<MsgHello>();
    if (!reader.IsOk()) return 0;
    const MsgWelcome welcome{hello.wireHash == m_wireHash ? OnConnect(hello) : u32{NET_ERR_RESTART_PROGRAM}};
    CByteWriter(m_out).Write(welcome);
    m_isReady = !welcome.result;
    m_isOver = !m_isReady;
    if (m_isReady) OnReady();
    return reader.Position();
}

void CMsgSession::Send(TArray<u8>* out) {
    out->Append(m_reply.Span());
    m_reply.Truncate(0);
    m_cipher.Encipher(out, m_out.Span());
    m_out.Truncate(0);
}

#include "Realm/MsgSession.h"

#include "Base/ByteReader.h"

std::size_t CMsgSession::Receive(std::span<const u8> bytes) {
    if (m_isOver) return bytes.size();
    CByteReader reader(bytes);
    if (!m_isReady) {
        const MsgConnect connect = reader.Read<MsgConnect>();
        if (!reader.IsOk()) return 0;
        if (connect.bytes != sizeof connect) return SESSION_END;
        MsgConnectReply reply{.result = NET_ERR_RESTART_PROGRAM, .publicValue = {}};
        if (connect.wireHash == m_wireHash) reply.result = OnConnect(connect);
        if (!reply.result && !m_cipher.Agree(connect.publicValue, true)) return SESSION_END;
        std::ranges::copy(m_cipher.GetPublicValue(), reply.publicValue);
        CByteWriter(m_reply).Write(reply);
        m_isReady = !reply.result;
        m_isOver = !m_isReady;
        if (m_isReady) OnReady();
    }
    if (m_isOver || !reader.Left()) return bytes.size();

    TArray<u8> plain;
    m_cipher.Decipher(&plain, reader.Rest());
    m_in.Append(plain.Span());
    u32 taken = 0;
    while (!m_isOver) {
        const u32 length = m_channel.Dispatch(m_in.Span().subspan(taken), GetHandlerArgument());
        if (length == MSG_FAULT || IsStuck()) return SESSION_END;
        if (!length) break;
        taken += length;
    }
    m_in.Move(0, taken, m_in.Count() - taken);
    m_in.Truncate(m_in.Count() - taken);
    return bytes.size();
}

void CMsgSession::Send(TArray<u8>* out) {
    out->Append(m_reply.Span());
    m_reply.Truncate(0);
    if (m_out.IsEmpty()) return;
    TArray<u8> enciphered;
    m_cipher.Encipher(&enciphered, m_out.Span());
    out->Append(enciphered.Span());
    m_out.Truncate(0);
}

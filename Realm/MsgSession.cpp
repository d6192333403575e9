#include "Realm/MsgSession.h"

#include "Base/ByteReader.h"

std::size_t CMsgSession::Hear(std::span<const u8> words) {
    if (m_isOver) return words.size();
    u32 taken = m_isReady ? 0 : Greet(words);
    while (m_isReady && !m_isOver) {
        const u32 length = m_channel.Dispatch(words.subspan(taken), GetHandlerArgument());
        if (length == MSG_FAULT || IsStuck()) return SESSION_END;
        if (!length) break;
        taken += length;
    }
    return taken;
}

void CMsgSession::Speak(TArray<u8>* out) {
    out->Append(m_out.Span());
    m_out.Truncate(0);
}

u32 CMsgSession::Greet(std::span<const u8> words) {
    CByteReader reader(words);
    const MsgHello hello = reader.Read<MsgHello>();
    if (!reader.IsOk()) return 0;
    const MsgWelcome welcome{hello.wireHash == m_wireHash ? OnConnect(hello) : u32{NET_ERR_RESTART_PROGRAM}};
    CByteWriter(m_out).Write(welcome);
    m_isReady = !welcome.result;
    m_isOver = !m_isReady;
    if (m_isReady) OnReady();
    return reader.Position();
}

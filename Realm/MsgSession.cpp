/*
 * Turns a client's bytes into calls of its channel's handlers and collects what is said in return
 * until Speak hands it on. The first words have to be a greeting, and only a welcome with result 0
 * opens the way to messages. A job given to Await halts the hearing until Speak finds it done.
 */
#include "Realm/MsgSession.h"

#include "Base/ByteReader.h"

std::size_t CMsgSession::Hear(std::span<const u8> words) {
    if (m_isOver) return words.size();
    u32 taken = m_isReady ? 0 : Greet(words);
    while (m_isReady && !m_isOver && !IsBusy()) {
        const u32 length = m_channel.Dispatch(words.subspan(taken), GetHandlerArgument());
        if (length == MSG_FAULT || IsStuck()) return SESSION_END;
        if (!length) break;
        taken += length;
        ++m_heardInStep;
    }
    return taken;
}

void CMsgSession::Await(std::shared_ptr<const CJob> job, std::function<void()> then) {
    m_job = std::move(job);
    m_then = std::move(then);
}

void CMsgSession::Speak(TArray<u8>* out) {
    if (m_job && m_job->IsDone()) {
        // Both members are emptied before the call, so what runs then may Await another job.
        m_job = nullptr;
        std::exchange(m_then, nullptr)();
    }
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

#pragma once
#include <functional>

#include "Net/Msg/MsgChannel.h"
#include "Realm/SealedSession.h"
#include "Realm/Worker.h"

// A connection for messages, on the realm's side. Which messages there are, and who handles them, its channel knows.

class CMsgSession : public CSealedSession {
public:
    CMsgSession(const CMsgChannel& channel, const PlatCurveKey& secret, u32 wireHash)
        : CSealedSession(secret), m_channel(channel), m_wireHash(wireHash) {}

    template <class Record>
    void Say(const Record& record) {
        MsgCheckRecord<Record>();
        MsgEncode(&m_out, Record::FIELDS, &record, sizeof record);
    }
    void SayEncoded(std::span<const u8> messages) { m_out.Append(messages); }
    void End() { m_isOver = true; }  // after what has been said
    // Does that when the job is done, and hears nothing until then.
    void Await(std::shared_ptr<const CJob> job, std::function<void()> then);
    void Rest() { m_heardInStep = MAX_MESSAGES_A_STEP; }  // hears nothing more in this step

    void BeginStep() override { m_heardInStep = 0; }
    bool IsBusy() const override { return m_job || m_heardInStep >= MAX_MESSAGES_A_STEP; }
    bool IsOver() const override { return m_isOver; }
    bool IsStuck() const override { return m_out.Count() > MAX_UNREAD_BYTES; }

protected:
    std::size_t Hear(std::span<const u8> words) override;
    void Speak(TArray<u8>* out) override;

    virtual u32 OnConnect(const MsgHello& hello) = 0;  // answers an ENetResult
    virtual void OnReady() = 0;                        // from now on both sides can talk
    virtual void* GetHandlerArgument() = 0;            // this, as its handlers take it

private:
    u32 Greet(std::span<const u8> words);  // answers the bytes of the client's first words

    static constexpr u32 MAX_MESSAGES_A_STEP = 100;   // whoever says more has to wait, not those who would hear it
    static constexpr u32 MAX_UNREAD_BYTES = 1 << 20;  // far more than a player is told while his map is loaded

    const CMsgChannel& m_channel;
    const u32 m_wireHash;
    bool m_isReady = false;
    bool m_isOver = false;
    u32 m_heardInStep = 0;
    std::shared_ptr<const CJob> m_job;
    std::function<void()> m_then;
    TArray<u8> m_out;
};

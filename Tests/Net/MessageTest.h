/*
 * Drives modules through their message channels with no server behind them. ReceiveMessage plays
 * the server's part: it encodes a record and feeds the bytes to the channel the module listens on.
 * CSentMessages watches what goes out on one channel and keeps raw copies, which Take hands back
 * oldest first. The copies and the channel number are static, so only one watch can be in use at a
 * time.
 */
#pragma once
#include <gtest/gtest.h>

#include <cstring>
#include <vector>

#include "Net/Msg/MsgChannel.h"
#include "Net/MsgConn.h"

// Tests modules on their messages, without a server.
//
//   CSentMessages sent;                       // from here on
//   ReceiveMessage(AgentTurn{.agent = 3});    // as if the server had sent it
//   EXPECT_EQ(sent.Take<AgentWalk>().direction, 0.5f);
//   EXPECT_TRUE(sent.IsEmpty());

template <class Record>
void ReceiveMessage(const Record& record, u32 channel = MSG_CHANNEL_GAME) {
    // A channel of its own does the encoding, since the one under test need not know this record
    // as something to send.
    CMsgChannel server;
    const MsgDefinition definition = MsgSend<Record>();
    server.Register({&definition, 1}, {});
    TArray<u8> bytes;
    server.Encode(&bytes, &record, sizeof record);
    EXPECT_EQ(MsgChannelGet(channel).Dispatch(bytes.Span(), nullptr), bytes.Count()) << "message " << record.id;
}

class CSentMessages {
public:
    explicit CSentMessages(u32 channel = MSG_CHANNEL_GAME) {
        s_channel = channel;
        s_records.clear();
        MsgSetWatcher([](u32 to, const void* record, u32 bytes) {
            if (to != s_channel) return;
            TArray<u8> encoded;
            MsgChannelGet(to).Encode(&encoded, record, bytes);  // is it registered as it is?
            const u8* const begin = static_cast<const u8*>(record);
            s_records.emplace_back(begin, begin + bytes);
        });
    }
    ~CSentMessages() { MsgSetWatcher(nullptr); }
    CSentMessages(const CSentMessages&) = delete;
    CSentMessages& operator=(const CSentMessages&) = delete;

    bool IsEmpty() const { return s_records.empty(); }
    std::size_t Count() const { return s_records.size(); }
    template <class Record>
    Record Take() {  // the oldest one, which has to be of this kind
        Record record{};
        u32 id = 0;
        if (!s_records.empty()) std::memcpy(&id, s_records[0].data(), sizeof id);
        EXPECT_TRUE(!s_records.empty() && id == Record::FIELDS[0] && s_records[0].size() == sizeof record)
            << s_records.size() << " messages wait, the first has the id " << id;
        // A wrong kind fails the test above, yet the message is still removed below, so the next
        // Take goes on with the one after it. With nothing waiting, the caller gets a default
        // record.
        if (s_records.empty()) return record;
        if (s_records[0].size() == sizeof record) std::memcpy(&record, s_records[0].data(), sizeof record);
        s_records.erase(s_records.begin());
        return record;
    }

private:
    static inline u32 s_channel;
    static inline std::vector<std::vector<u8>> s_records;
};

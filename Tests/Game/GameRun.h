#pragma once
#include <gtest/gtest.h>

#include <cstring>
#include <vector>

#include "Base/Prop.h"
#include "Base/Time.h"
#include "Download/DnApi.h"
#include "Frame/FrameScene.h"
#include "Game/UiMsg.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/MsgConn.h"

// The game's state without a server and without windows. A test hands it messages as they come over the wire, and sees
// what the interface is told and what goes to the server.
//
//   CGameRun run;
//   run.Receive(CharMsgStats{.statCount = 1, .stats = {500}});
//   EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_CHAR_STAT_CHANGED}));

using MsgIds = std::vector<u32>;

class CGameRun {
public:
    CGameRun() : m_context(PropContextCreate(PROP_CONTEXT_INTERACTIVE)) {
        s_run = this;
        PropContextSet(m_context);
        DownloadSetEnabled(false);
        TimeSetClockMode(TIME_CLOCK_CONTEXT);  // it stands still
        TimeSetContextClock(TimeSecondsToFileTime(800'000'000), 5000);
        const FrameId frame = m_scene.Add("ui", "", {}, 0, [this](const FrameHdr& hdr, const void* msg, void* out) {
            if (hdr.msgId < 0x10000000) return;
            m_uiMsgs.push_back(hdr.msgId);
            if (m_onUiMsg) m_onUiMsg(hdr.msgId, msg, out);
        });
        for (u32 uiMsg = 0x10000001; uiMsg < 0x10000200; ++uiMsg)
            FrameSubscribeMsg(frame, uiMsg);
        MsgSetWatcher([](u32, const void* record, u32 bytes) {
            s_run->m_sent.emplace_back(static_cast<const u8*>(record), static_cast<const u8*>(record) + bytes);
        });
    }
    ~CGameRun() {
        MsgSetWatcher(nullptr);
        TimeSetClockMode(TIME_CLOCK_SYSTEM);
        PropContextSet(nullptr);
        PropContextDestroy(m_context);
        s_run = nullptr;
    }

    template <class Record>
    void Receive(const Record& record, u32 channel = MSG_CHANNEL_GAME) {
        static const CMsgChannel s_server = [] {
            const MsgDefinition send = MsgSend<Record>();
            CMsgChannel server;
            server.Register({&send, 1}, {});
            return server;
        }();
        TArray<u8> wire;
        s_server.Encode(&wire, &record, sizeof record);
        EXPECT_EQ(MsgChannelGet(channel).Dispatch(wire.Span(), nullptr), wire.Count());
    }

    void Pass(u32 ms) { TimeAdvanceContextClock(ms); }

    // What has happened since the last call.
    MsgIds TakeUiMsgs() { return std::exchange(m_uiMsgs, {}); }
    MsgIds TakeSentIds() {
        MsgIds ids;
        for (const std::vector<u8>& record : std::exchange(m_sent, {})) {
            u32 id;
            std::memcpy(&id, record.data(), sizeof id);
            ids.push_back(id);
        }
        return ids;
    }
    template <class Record>
    Record TakeSent() {  // the only message, which must be of this kind
        const auto sent = std::exchange(m_sent, {});
        Record record{};
        EXPECT_EQ(sent.size(), 1u);
        if (sent.empty()) return record;
        EXPECT_EQ(sent[0].size(), sizeof record);
        std::memcpy(&record, sent[0].data(), std::min(sent[0].size(), sizeof record));
        EXPECT_EQ(record.id, Record::FIELDS[0]);
        return record;
    }

    std::function<void(u32 uiMsg, const void* msg, void* out)> m_onUiMsg;

private:
    inline static CGameRun* s_run;
    PropContext* m_context;
    CFrameScene m_scene;
    MsgIds m_uiMsgs;
    std::vector<std::vector<u8>> m_sent;
};

#include "Base/Key.h"
#include "Event/Event.h"
#include "Frame/FrApi.h"
#include "Game/Mission/MsCli.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrPerf.h"
#include "Net/NetGame.h"
#include "Net/NetLogin.h"
#include "Screens/UiRoot.h"

// Graphs of how the connection does, for those who look into a fault: Shift and F10. A class that is added to the root
// frame.

namespace {

constexpr u32 KEY_F10 = KEY_F1 + 9;

struct NetGraph {
    bool isShown;
    HGrPerfGraph traffic, ping, server;  // the last two not for everyone
} s_netGraph;

HGrPerfGraph CreateGraph(const char16_t* title, const char16_t* first, GrColor firstColor, const char16_t* second,
                         GrColor secondColor, f32 maximum) {
    const char16_t* const names[] = {first, second};
    const GrColor colors[] = {firstColor, secondColor};
    return GrPerfGraphCreate(title, names, colors, {0, maximum}, {});
}

void AddSample(HGrPerfGraph graph, f32 first, f32 second) {
    const f32 values[] = {first, second};
    GrPerfGraphAddSample(graph, values);
}

void UpdateGraphs(const EventTimer&) {
    ASSERT(s_netGraph.traffic);
    AddSample(s_netGraph.traffic, static_cast<f32>(MsgPerfGetRate(0)), static_cast<f32>(MsgPerfGetRate(1)));
    if (s_netGraph.ping) {
        u32 latest, average;
        NetGetPing(&latest, &average);
        AddSample(s_netGraph.ping, static_cast<f32>(latest), static_cast<f32>(average));
    }
    if (s_netGraph.server) {
        f32 share, ticks;
        NetGetServerContextCpu(&share, &ticks);
        AddSample(s_netGraph.server, share * 100, ticks);
    }
    EventTimerCreate(1, UpdateGraphs, nullptr);
}

void CreateGraphs() {
    constexpr GrColor YELLOW = 0xFFCDCD00, CYAN = 0xFF00CDCD;
    s_netGraph.traffic = CreateGraph(u"Network Traffic", u"Bytes in", YELLOW, u"Bytes out", CYAN, 2000);
    if (MissionCliIsGameMaster())
        s_netGraph.ping = CreateGraph(u"Ping (ms)", u"Current", CYAN, u"Average", 0xFFFFFF00, 1000);
    constexpr u32 ACCOUNT_DEVELOPER = 1;
    if (NetGameClientAccountGetType() == ACCOUNT_DEVELOPER)
        s_netGraph.server = CreateGraph(u"Srv Context Cpu", u"Last CPU", YELLOW, u"Last Tick Rate", 0xFF00C8E1, 100);
    EventTimerCreate(0, UpdateGraphs, nullptr);
}

void Toggle() {
    s_netGraph.isShown = !s_netGraph.isShown;
    GrDeviceShowPerf({}, s_netGraph.isShown);
    if (s_netGraph.isShown && !s_netGraph.traffic) CreateGraphs();
}

void Close() {
    if (!s_netGraph.traffic) return;
    EventTimerCancel(UpdateGraphs, nullptr);
    for (const HGrPerfGraph graph : {s_netGraph.traffic, s_netGraph.ping, s_netGraph.server})
        HandleCloseSafe(graph);
    s_netGraph = {};
}

}  // namespace

u32 UiRootNetProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CREATE:
            FrameRegisterKey(hdr->frameId, KEY_F10, FRAME_KEY_PRIORITY | FRAME_KEY_SHIFT);
            break;
        case FRAME_MSG_DESTROY:
            Close();
            break;
        case FRAME_MSG_KEY_DOWN: {
            const auto& key = *static_cast<const FrameMsgKey*>(msg);
            if (key.key == KEY_F10 && key.modifiers & FRAME_MODIFIER_SHIFT) Toggle();
            break;
        }
    }
    return FrameDefProc(hdr, msg, out);
}

#include "Game/Gadget/GadgetCli.h"

#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include "Base/Log.h"
#include "Base/PropState.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Gadget/GadgetWire.h"
#include "Game/UiMsg.h"
#include "Net/Msg/MsgChannel.h"

GadgetHooks g_gadgetHooks;

struct CGadgetKind {
    GadgetKind data{0, 0, 100};
    std::u16string name;
};
struct CGadget {
    u32 kind = 0;
    std::u16string name;
};
struct GadgetContext {
    std::vector<std::unique_ptr<CGadgetKind>> kinds;
    std::vector<std::unique_ptr<CGadget>> gadgets;  // by agent id
};

static const TPropState<PROP_GADGET, GadgetContext> s_context;

// ---- Getters ----

const GadgetKind* GadgetCliGetKind(u32 index) {
    const auto& kinds = s_context->kinds;
    const std::size_t m_count = kinds.size();
    ASSERT(index < m_count);
    return &kinds[index]->data;
}

static CGadget* FindGadget(u32 agentId) {
    const auto& gadgets = s_context->gadgets;
    return agentId < gadgets.size() ? gadgets[agentId].get() : nullptr;
}

const char16_t* GadgetCliGetName(u32 agentId) {
    const CGadget* const gadget = FindGadget(agentId);
    if (!gadget) return nullptr;
    const std::u16string& name = gadget->name.empty() ? s_context->kinds[gadget->kind]->name : gadget->name;
    return name.empty() ? nullptr : name.c_str();
}

// ---- Agents that are gadgets ----

static CGadgetKind& EnsureKind(u32 kind) {
    auto& kinds = s_context->kinds;
    while (kind >= kinds.size())
        kinds.push_back(std::make_unique<CGadgetKind>());
    return *kinds[kind];
}

static void* OnCreated(u32 agentId, u32 kind) {
    auto& [kinds, gadgets] = *s_context;
    if (kind >= kinds.size()) {
        LogMsg(LOG_ERROR, "Gadget %u is of the unknown kind %u", agentId, kind);
        EnsureKind(kind = 0);
    }
    if (agentId >= gadgets.size()) gadgets.resize(agentId + 1);
    gadgets[agentId] = std::make_unique<CGadget>(CGadget{kind, {}});
    g_gadgetHooks.createGadget(agentId, kind);
    return gadgets[agentId].get();
}

static void OnDestroyed(u32 agentId, void*) {
    g_gadgetHooks.destroyGadget(agentId);
    s_context->gadgets[agentId].reset();
}

static void OnChanged(u32, EAgentChange) {}

static void OnReset() {
    *s_context = {};
}

static const CAgentOwner s_owner(QZ_AGENTDEF_GADGET, {OnCreated, OnDestroyed, OnChanged, OnReset});

// ---- What the server says ----

static void OnKind(const GadgetMsgKind& msg) {
    CGadgetKind& kind = EnsureKind(msg.kind);
    kind.data = {msg.modelFileId, msg.flags, static_cast<u8>(msg.scale)};
    kind.name = msg.name;
}

static void OnName(const GadgetMsgName& msg) {
    CGadget* const gadget = FindGadget(msg.agentId);
    if (!gadget) return;
    gadget->name = msg.name;
    g_gadgetHooks.nameChanged(msg.agentId);
}

static void PostData(u32 agentId, u32 data) {
    const UiMsgAgentValue msg{agentId, data};
    FrameBroadcastMsg(UI_MSG_GADGET_EVENT, &msg);
}

static void OnEvent(const GadgetMsgEvent& msg) {
    if (!FindGadget(msg.agentId)) return;  // it may just have gone
    const GadgetHooks& view = g_gadgetHooks;
    switch (msg.event) {
        case GADGET_EVENT_OPEN:
            return view.gadgetPlayOpen(msg.agentId, msg.value);
        case GADGET_EVENT_IDLE:
            return view.gadgetPlayIdle(msg.agentId, msg.value);
        case GADGET_EVENT_PROJECTILE:
            if (!std::isfinite(msg.point[0]) || !std::isfinite(msg.point[1])) break;
            return view.gadgetQueueProjectile(msg.agentId, {msg.point[0], msg.point[1], msg.plane}, msg.seconds,
                                              msg.value, msg.word);
        case GADGET_EVENT_LAUNCH:
            return view.gadgetLaunch(msg.agentId);
        case GADGET_EVENT_DYE:
            return view.gadgetSetDye(msg.agentId, msg.value);
        case GADGET_EVENT_TEAM:
            return view.gadgetSetTeam(msg.agentId, msg.value);
        case GADGET_EVENT_DISABLED:
            return view.gadgetSetDisabled(msg.agentId, msg.value);
        case GADGET_EVENT_DATA:
            return PostData(msg.agentId, msg.value);
        case GADGET_EVENT_LAUNCH_DATA:
            return view.gadgetQueueCallback(
                msg.agentId, [](u32 value) { PostData(value >> 16, value & 0xFFFF); },
                msg.agentId << 16 | (msg.value & 0xFFFF));
    }
    LogMsg(LOG_ERROR, "Gadget %u can't do %u", msg.agentId, msg.event);
}

static void OnTalk(const GadgetMsgTalk& msg) {
    const UiMsgNpcInteract interact{0, msg.agentId, *msg.text ? msg.text : nullptr};
    FrameBroadcastMsg(UI_MSG_NPC_INTERACT, &interact);
}

static const CMsgModule s_messages(MSG_CHANNEL_GAME, {},
                                   {MsgReceive<OnKind>(), MsgReceive<OnName>(), MsgReceive<OnEvent>(),
                                    MsgReceive<OnTalk>()});

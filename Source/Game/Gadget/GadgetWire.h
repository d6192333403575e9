#pragma once
#include "Net/Msg/MsgField.h"

// What a game server tells of gadgets. Their places and ways come with the messages of all agents. Texts are coded
// ones.

enum EGadgetKindFlags : u32 { GADGET_SELECTABLE = 0x6, GADGET_TAKES_ITEMS = 0x4 };
struct GadgetMsgKind {  // before the first gadget of the kind
    static constexpr MsgField FIELDS[] = {208,     MsgBelow(0x10000),          MSG_FILE,
                                          MSG_U32, MSG_NEEDED | MsgBelow(256), MsgCoded(128)};
    u32 id = FIELDS[0];
    u32 kind = 0;  // small numbers, from 0 on
    u32 modelFileId = 0;
    u32 flags = 0;  // EGadgetKindFlags
    u32 scale = 0;  // percent, below 256
    char16_t name[128] = {};
};

struct GadgetMsgName {
    static constexpr MsgField FIELDS[] = {209, MSG_AGENT, MsgCoded(128)};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    char16_t name[128] = {};  // empty: that of its kind
};

enum EGadgetPlay : u32 {  // else it has happened already
    GADGET_PLAY_OPENING = 0x2,
    GADGET_PLAY_CLOSING = 0x4,
    GADGET_PLAY_LOOPED = 0x8,
};
enum EGadgetEvent : u32 {
    GADGET_EVENT_OPEN,         // value: EGadgetPlay
    GADGET_EVENT_IDLE,         // value: EGadgetPlay
    GADGET_EVENT_PROJECTILE,   // point, seconds of flight, value, word
    GADGET_EVENT_LAUNCH,       // what has been queued
    GADGET_EVENT_DYE,          // value: color id
    GADGET_EVENT_TEAM,         // value: team token
    GADGET_EVENT_DISABLED,     // value: 1 or 0
    GADGET_EVENT_DATA,         // value: for whoever listens
    GADGET_EVENT_LAUNCH_DATA,  // the same when it launches; value below 65536
    GADGET_EVENTS,
};
struct GadgetMsgEvent {
    static constexpr MsgField FIELDS[] = {210,       MSG_AGENT, MsgBelow(GADGET_EVENTS), MSG_U32, MSG_U32, MSG_SECONDS,
                                          MSG_POINT, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 event = 0;  // EGadgetEvent
    u32 value = 0;
    u32 word = 0;
    f32 seconds = 0;
    f32 point[2] = {};
    u32 plane = 0;
};

struct GadgetMsgTalk {
    static constexpr MsgField FIELDS[] = {211, MSG_AGENT_OR_0, MsgCoded(1024)};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    char16_t text[1024] = {};  // empty: the dialogue closes
};

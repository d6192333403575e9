#pragma once
#include <vector>

#include "Model/MdlApi.h"

// The models that hang on a character's own: props, auras, markers. What is taken off stays until its particles have
// died out.

enum EAvPoint : u32 {  // action points of bodies
    AV_POINT_ORIGIN = 36543,
    AV_POINT_HEAD = 39456,
    AV_POINT_RIGHT_HAND = 0x5F19EA9B,
    AV_POINT_LEFT_HAND = 0x0932B878,
    AV_POINT_BOTH_HANDS = 0x1D0CF4FE,  // asked for by things that come in pairs
    AV_POINT_SHIELD = 2810767,
    AV_POINT_MUZZLE = 0xAFF10225,
};
constexpr f32 AV_NORMAL_RADIUS = 14;  // of the body that effects are made for

enum EAvLinkKind : u32 {
    AV_LINK_ARROW = 0,
    AV_LINK_AURA = 1,  // key: the aura, or 0 for the props of a dance
    AV_LINK_MAP_PROP = 2,
    AV_LINK_NPC_MARKER = 3,  // key: the marker
    AV_LINK_EMOTE_PROP = 5,
    AV_LINK_STATUS_PROP = 6,
    AV_LINK_BOTH_HANDS = 7,
    AV_LINK_LEFT_HAND = 8,
    AV_LINK_RIGHT_HAND = 9,
    AV_LINK_SHIELD = 10,
};
constexpr u32 AvLinkBit(EAvLinkKind kind) {
    return 1u << kind;
}
constexpr u32 AV_LINKS_ALL = ~0u;

class CAvLinks {
public:
    CAvLinks() = default;
    ~CAvLinks() { Clear(); }
    CAvLinks(const CAvLinks&) = delete;
    CAvLinks& operator=(const CAvLinks&) = delete;

    // Nothing happens when it has one of that kind and key, or while the file is on its way.
    void Add(HModel body, EAvLinkKind kind, u32 key, u32 fileId, f32 scale);
    bool Has(EAvLinkKind kind, u32 key) const;
    void Remove(EAvLinkKind kind, u32 key);
    void RemoveKinds(u32 kindBits);
    void Update();  // lets go of what has died out
    void Clear();   // at once

private:
    struct LinkObject {
        EAvLinkKind kind;
        u32 key;
        u32 point;
        HModel model;
        HModel body;
        bool isDetaching = false;
        f64 endTime = 0;
    };
    void Detach(LinkObject* object);
    static void Release(const LinkObject& object);

    std::vector<LinkObject> m_objects;  // two for what comes in pairs
};

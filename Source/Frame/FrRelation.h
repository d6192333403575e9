#pragma once
#include <span>

#include "Base/Hash.h"
#include "Frame/FrApi.h"

// The tree of frames: children in the order of the tab walk and in the order of drawing, the look-up by
// code and by name, and the order of popups and overlays.

struct Frame;

struct FrameCodeKey {
    FrameId parentId = 0;
    i32 childCode = 0;
    u32 GetHash() const { return FrameKeyHash(parentId, static_cast<u32>(childCode)); }
    bool operator==(const FrameCodeKey&) const = default;
    static u32 FrameKeyHash(u32 a, u32 b) {
        const u32 mixed = (a * 0x9E3779B1 + b) * 0x85EBCA77;
        return mixed ^ mixed >> 15;
    }
};

struct FrameNameKey {
    FrameId parentId = 0;
    u32 nameHash = 0;  // of the name without regard to case; 0 = no name
    u32 GetHash() const { return FrameCodeKey::FrameKeyHash(parentId, nameHash); }
    bool operator==(const FrameNameKey&) const = default;
};

struct FrameRelationPart : FrameCodeKey, FrameNameKey {
    FrameRelationPart();
    TList<Frame> m_children;
    TList<Frame> m_depthList;  // by layer; drawn from the first to the last
    i32 m_layer = 0;
    TLink m_childLink;
    TLink m_depthLink;
    THashLink m_codeLink;
    THashLink m_nameLink;
};

void FrameRelationLink(Frame* frame, const char16_t* name);  // into the parent given in the record
void FrameRelationApplyStyles(Frame* frame);                 // enters popups and overlays
void FrameRelationDetach(Frame* frame);                      // takes them out again; sends messages
void FrameRelationUnlink(Frame* frame);

Frame* FrameGetRoot();
Frame* FrameFindChildByCode(const Frame* parent, i32 childCode);
Frame* FrameFindChildByName(const Frame* parent, u32 nameHash);
Frame* FrameRelationGetRelative(const Frame* frame, u32 relation, const Frame* child = nullptr);
bool FrameRelationIsDescendant(const Frame* ancestor, const Frame* frame);  // or the same
void FrameRelationActivate(Frame* frame);                                   // the popup around it; sends messages
std::span<Frame* const> FrameGetPopups();                                   // bottom first
std::span<Frame* const> FrameGetOverlays();

// The children of a frame at one moment, for walks that send messages. Children that die or move away
// meanwhile are left out, new ones are not visited.
//
//   for (CFrameChildren children(frame); Frame* child = children.Next();) ...
class CFrameChildren {
public:
    explicit CFrameChildren(const Frame* frame);
    Frame* Next();

private:
    FrameId m_parentId;
    u32 m_index = 0;
    u32 m_count = 0;
    FrameId m_ids[24];
    TArray<FrameId> m_more;
};

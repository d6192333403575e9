#pragma once
#include <span>
#include <string>
#include <vector>

#include "Base/List.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/AgentText/AtApi.h"

// What the frames over the agents share. Boxes and places are in the units of the game view, y upwards.

enum EAtFlag : u32 {
    AT_FLAG_BACKGROUND = 0x1,
    AT_FLAG_DARKER = 0x2,
    AT_FLAG_HIDDEN = 0x4,
    AT_FLAG_CLICKABLE = 0x10,
    AT_FLAG_OVER_HEAD = 0x20,  // without one of these three it is at the feet
    AT_FLAG_AT_CHEST = 0x40,
    AT_FLAG_OVER_MARKER = 0x80,
    AT_FLAG_EDGE = 0x100,    // it never leaves the screen
    AT_FLAG_YIELDS = 0x200,  // to all the others of its family
};

constexpr i32 AT_CHILD_MAIN = 0, AT_CHILD_BELOW = 1;  // the first one is what stands at the agent's place

class CAtBase : public CUiCtl {
public:
    virtual void Update();
    bool OnMessage(u32 msgId, FrameParam msg, void* out) override;
    void OnFrameDraw(const FrameMsgDraw& draw) override;
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override;
    void OnFrameMouseHover(bool isInside) override;
    void OnFrameDestroy() override;

    bool IsHidden() const { return m_flags & AT_FLAG_HIDDEN; }
    bool Yields() const { return m_flags & AT_FLAG_YIELDS; }
    const Rect4f& GetBox() const { return m_box; }
    void Shift(Coord2f way);
    void Move() { FrameMove(m_frameId, m_position); }

protected:
    bool ComputeAnchor();  // false: it is hidden now
    Size2f GetViewSize() const;
    void UpdateWithSize(Size2f size);
    void Hide();
    void Show();
    bool HitTest(const FrameMsgHitTest& test) const;
    void SetFlags(u32 mask, bool on) { m_flags = on ? m_flags | mask : m_flags & ~mask; }
    f32 GetCameraDistanceSq() const;  // 0 without its agent

    u32 m_agent = 0;
    u32 m_flags = 0;  // EAtFlag
    Coord2f m_position = {};
    Rect4f m_box = {};
    Coord2f m_anchor = {};
    Coord2f m_offset = {};  // of the box's middle from the anchor
};

bool AtOverlap(const Rect4f& a, const Rect4f& b);  // those that touch don't
const Rect4f& AtGetCovered();                      // by a window, where nobody reads what is said

// ---- Those that keep clear of their own family ----
class CAtAvoid : public CAtBase {
public:
    CAtAvoid() : CAtAvoid(false) {}
    TLink m_familyLink;

protected:
    explicit CAtAvoid(bool isAtEdge);
};
class CAtBaseEdge : public CAtAvoid {
public:
    CAtBaseEdge() : CAtAvoid(true) {}
};

// ---- Floaters ----
struct AtKey {
    f32 time, value;
};
struct AtTrack {
    std::span<const AtKey> keys;
    bool isSmooth;

    f32 Evaluate(f32 time) const;
};

constexpr u32 FLOATER_CHARACTERS = 12, FLOATER_MINUS = 10, FLOATER_PLUS = 11;  // behind the digits
std::vector<u8> AtGetNumberGlyphs(i32 value);
void AtModelNumberInit();
void AtModelNumberShutdown();

// ---- The others ----
std::u16string AtProcessSpeech(std::u16string text, u32 filterLevel, bool isShort);
void AtPartyInit();
void AtPartyShutdown();

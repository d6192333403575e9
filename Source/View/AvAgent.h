#pragma once
#include "Base/Partition.h"
#include "Map/Environment/MapOverlay.h"
#include "Model/MdlApi.h"
#include "View/AvApi.h"
#include "View/AvTrigger.h"

// What can be seen of an agent: its model follows the agent over the ground, and carries a label and the marks of the
// player's selection. Characters, gadgets and items each have a class of their own; the manager (View/AvManager.h) owns
// the views. z grows downwards: a body reaches from position.z - GetHeight() to position.z.

constexpr f32 AV_VIEW_DISTANCE = 5000;  // from the camera; nothing of an agent shows beyond it

enum EAvFlag : u32 {
    AV_FLAG_NO_GROUND = 0x1,        // the last question for its height had no answer
    AV_FLAG_MODEL_TESTS = 0x2,      // its model can be hit, and has action points
    AV_FLAG_CURSOR = 0x8,           // the mouse is near
    AV_FLAG_TARGETED = 0x10,        // the mouse is on it
    AV_FLAG_NEAR = 0x20,            // to the place that the game view follows
    AV_FLAG_GROUND_ALIGNED = 0x40,  // lies on the slope
    AV_FLAG_SECOND_MARK = 0x80,     // the player's target
    AV_FLAG_LABEL_FORCED = 0x100,
    AV_FLAG_LABELS_HIDDEN = 0x200,
    AV_FLAG_LABEL_FILTER = 0x400,
    AV_FLAG_NO_NEAR_LABEL = 0x800,
    AV_FLAG_NEAR_FILTER = 0x1000,
    AV_FLAG_TURN_LEFT = 0x2000,
    AV_FLAG_TURN_RIGHT = 0x4000,
    AV_FLAG_STATE_1 = 0x8000,  // of the derived classes
    AV_FLAG_STATE_2 = 0x10000,
    AV_FLAG_STATE_3 = 0x20000,
};
// With one of these the label of a view shows wherever it stands.
constexpr u32 AV_FLAGS_LABELED =
    AV_FLAG_LABEL_FILTER | AV_FLAG_LABEL_FORCED | AV_FLAG_SECOND_MARK | AV_FLAG_TARGETED | AV_FLAG_CURSOR;

struct AvLabel {
    const char16_t* text = nullptr;  // coded; null: none
    u32 isAlwaysShown = 0;
    GrColor color = 0;
    GrColor nearColor = 0;  // while it shows only because the player is near
    u32 textStyle = 0;
};

class CAvAgent : public PartitionItem {
public:
    CAvAgent(u32 agentId, EAvType type);  // agent 0: a view that shows nothing
    virtual ~CAvAgent();
    CAvAgent(const CAvAgent&) = delete;
    CAvAgent& operator=(const CAvAgent&) = delete;

    // ---- What the kinds of views do in their own way ----
    // The colour of the mark on the ground: variant 0 while the mouse is on it, 1 for the target. False: it has none.
    virtual bool GetSelectionArt(u32 variant, GrColor* color);
    virtual void GetLabels(AvLabel* label, AvLabel* target);  // the target's may be null
    virtual void Update(f32 seconds);
    virtual void RebuildModel() = 0;  // it looks different now
    virtual void Shutdown() {}        // finishes at once what is under way
    virtual bool HitTest(const Coord3f& start, const Coord3f& direction, f32* distance);
    virtual bool Render(bool isHidden, f32 seconds, ModelList* models) = 0;
    virtual bool MatchFilter(u32 mask, f32* weight);  // the weight makes a view less likely to be picked
    virtual void OnTrigger(CTrigger*) {}

    // ---- Questions ----
    u32 GetId() const { return m_agentId; }
    EAvType GetType() const { return m_type; }
    const Coord3f& GetPosition() const { return m_position; }
    MapPoint GetMapPoint() const { return {m_position.x, m_position.y, m_plane}; }
    Coord2f GetFacing() const { return m_facing; }
    f32 GetRadius() const { return m_extents[1].radius; }
    f32 GetHeight() const { return m_extents[1].height; }
    HModel GetModel() const { return m_model; }  // stays the view's; may be null
    bool TestFlags(u32 mask) const { return m_flags & mask; }
    u32 GetShownAlpha() const { return m_shownAlpha; }
    Coord3f GetVelocity();
    Coord3f GetActionPoint(u32 pointId) const;  // without one: the middle of the body

    // ---- Changes ----
    void SetFlags(u32 mask, bool on);  // and what the label makes of it
    void SetTargeted(bool on);
    void SetSecondMark(bool on);
    void RefreshColor();  // of its name and its ring
    void SetLabelForced(bool on) { SetFlags(AV_FLAG_LABEL_FORCED, on); }
    void SetGroundAligned(bool on);
    void SetScale(f32 scale, bool applyToModel);  // 0 counts as 1
    void SetModel(HModel model);                  // gets a handle of its own
    void ReleaseModel();
    void OnFlagsChanged(u32 oldFlags, u32 newFlags, bool force);
    void ShowLabelAnew() { OnFlagsChanged(m_flags, m_flags, true); }  // it says something else now

    // ---- Picking; directions are unit vectors ----
    // The ray passes within `widening` of the body for each unit of distance.
    bool RayNearTest(const Coord3f& start, const Coord3f& direction, f32 maxDistance, f32 widening) const;
    bool RayModelTest(HGrModel model, const Coord3f& start, const Coord3f& direction, f32* distance) const;

    // ---- Texts over the agent ----
    void PostSpeech(u32 kind, const char16_t* text, GrColor color, u32 textStyle, u32 curve) const;
    void PostNumber(i32 points, u32 source, u32 kind) const;
    void PostSkillNumber(u32 skill, i32 points, u32 source, u32 kind) const;

    // ---- The manager's ----
    TLink m_kindLink;
    TLink m_selectLink;     // in the cycle of targets
    u32 m_renderFirst = 0;  // what it added to the list of the frame
    u32 m_renderCount = 0;

protected:
    void UpdateFade();  // to be called while it renders
    void Place();       // the model, where the view stands
    void Highlight(bool on);
    f32 GetGroundZ(const MapPoint& point);
    f32 GetScale() const { return m_scale; }

    u32 m_flags = 0;    // EAvFlag
    f32 m_opacity = 1;  // its own; the camera and the distance take theirs from it

private:
    struct Extents {
        f32 radius = 0, height = 0;
    };
    bool Turn(f32 seconds);
    void CreateArt(u32 variant);
    void ReleaseArt();
    bool IsNoticeable() const;
    f32 GetOpacityForCamera() const;
    u32 GetAlpha() const;  // without the distance

    const u32 m_agentId;
    const EAvType m_type;
    HModel m_model;
    HMapOverlay m_selectionArt;
    f32 m_groundOffset = 0;
    Extents m_extents[3];
    f32 m_facingAngle = 0;
    Coord2f m_facing = {1, 0};
    u32 m_plane = 0;
    Coord3f m_groundNormal = {0, 0, -1};
    u8 m_shownAlpha = 255;
    MapPoint m_groundPoint;  // where its height was asked for last
    Coord3f m_position;
    f32 m_scale = 1;
    Coord3f m_velocity;
};

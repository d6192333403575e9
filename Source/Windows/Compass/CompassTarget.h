#pragma once
#include <optional>

#include "Game/Char/CharCliQuest.h"
#include "Windows/Compass/CompassInternal.h"

// The dots of the characters in range, the ring around the target, the player's arrow on a compass that doesn't turn,
// and the marker of the active quest.

constexpr i32 COMPASS_CHILD_QUEST_EFFECT = 0;

class CompassTarget {
public:
    explicit CompassTarget(FrameId frameId);

    void AddModels() const;
    void Update(const CompassView& view, Coord2f lookDir, f32 seconds);

    void ShowQuest(u32 quest, Coord2f point, bool withHighlight);
    void HideQuest();
    i32 GetQuestId() const { return m_questId; }

private:
    void UpdateDots(const CompassView& view, u32 skippedAgent);
    void UpdateArrow(const CompassView& view, u32 agentId, Coord2f lookDir);
    void UpdateQuest(const CompassView& view, f32 seconds);

    FrameId m_frameId;
    TArray<u32> m_agents;  // kept for its room
    CUiMesh m_dots;
    UiModelHandle m_ring, m_selfArrow, m_questMarker;
    i32 m_questId = QUEST_NONE;
    std::optional<Coord2f> m_questPoint;
    f32 m_spin = 0;
};

#pragma once
#include "Windows/Compass/CompassFlag.h"
#include "Windows/Compass/CompassInternal.h"

// The arc of buttons below the compass: one for the flag of the party, three for those of the first heroes, and one
// that takes all flags away. It shows them and their tips; what a click does is up to the frame.

struct CompassButtonHit {
    u32 flag = COMPASS_FLAG_NONE;
    bool isClear = false;  // only while a flag is placed

    bool IsUnusable() const { return flag != COMPASS_FLAG_NONE && !CompassIsFlagAvailable(flag); }
    bool operator==(const CompassButtonHit&) const = default;
};

class CompassAIControl {
public:
    explicit CompassAIControl(FrameId frameId);

    void Draw(f32 side, u32 armedFlag);  // in a square at the frame's origin
    bool Claims(Coord2f point) const;
    CompassButtonHit Hit(Coord2f point) const;
    void UpdateHover(Coord2f point);
    void Leave();

private:
    Coord2f ToOffset(Coord2f point) const { return point * (1 / m_side) - Coord2f{0.5f, 0.5f}; }
    u32 GetImage(u32 flag, u32 armedFlag) const;
    void UpdateTip();

    FrameId m_frameId;
    f32 m_side = 1;
    TUiHandle<HFrameImageList> m_images;
    UiModelHandle m_backdrop;
    CompassButtonHit m_hover;
    std::pair<u32, u32> m_tip{};  // string id, and the hero that it names
};

#pragma once
#include "Game/Mission/MsCli.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"

// What the bars and monitors have in common.

constexpr f32 HUD_BAR_THICKNESS = 0.08f;  // of its length, at most

inline bool HudIsOutpost() {
    return MissionCliGetMap() == MISSION_MAP_OUTPOST;
}
inline bool HudIsGameMap() {
    return MissionCliGetMap() == MISSION_MAP_GAME;
}
inline const char16_t* HudNumberText(u32 number) {
    return TextEncodeIdArgs(TEXT_NUMBER, {{TEXT_NUM1, number}});
}

inline Size2f HudMeasureBar(Size2f room) {  // lying or standing
    const auto thickness = [](f32 offered, f32 length) {
        return std::max(std::min(offered, HUD_BAR_THICKNESS * length), 4.0f);
    };
    if (room.width >= room.height) return {room.width, thickness(room.height, room.width)};
    return {thickness(room.width, room.height), room.height};
}

struct HudPlacement {  // where a panel's middle lies in its parent, and its shape
    bool isRight = false;
    bool isUpper = false;
    bool isTall = false;
    bool operator==(const HudPlacement&) const = default;
};
inline HudPlacement HudGetPlacement(const FrameMsgRect& rect) {
    return {rect.position.x + rect.size.width / 2 > rect.parentSize.width / 2,
            rect.position.y + rect.size.height / 2 > rect.parentSize.height / 2, rect.size.height > rect.size.width};
}

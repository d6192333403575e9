/*
 * Draws the flag buttons and the clear button of the compass, and tells which of them lies under a
 * point. UpdateHover keeps the hit in m_hover and invalidates the frame when it changes; the next
 * Draw picks the images by it and brings the tip up to date. Whether a flag is available or placed
 * is asked anew each time, so the owner has to redraw when that changes.
 */
#include "Windows/Compass/CompassAIControl.h"

#include "Game/Char/CharCli.h"
#include "Game/Party/PartyCli.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiTip.h"

namespace {

constexpr u32 FILE_BACKDROP = 256680, FILE_BUTTONS = 256681;
constexpr u32 BUTTONS = 4;
constexpr f32 CELL = 64;

// The states of the flag buttons lie BUTTONS apart, so that state + flag is the image: flag 2
// armed is 16 + 2 = 18. With more buttons these numbers would overlap.
enum EImage : u32 {  // the first ones + flag
    IMAGE_PLAIN = 0,
    IMAGE_HOVERED = 4,
    IMAGE_PLACED = 8,
    IMAGE_HOVERED_IN_USE = 12,
    IMAGE_ARMED = 16,
    IMAGE_UNAVAILABLE = 20,
    IMAGE_CLEAR = 24,
    IMAGE_CLEAR_HOVERED,
    IMAGE_CLEAR_UNAVAILABLE,
    IMAGES,
};

enum ETip : u32 {
    TIP_CLEAR = 24,
    TIP_OWN_HEROES = 50495,
    TIP_HERO = 50496,
    TIP_PLACED = 51741,
    TIP_PARTY = 51766,
};

// The buttons lie in the lower half of a ring, between these cosines of the direction; the last one clears.
constexpr f32 BAND_INNER = 0.359375f, BAND_OUTER = 0.484375f;
// Button n lies between edges n and n + 1, from left to right. A cosine of 0.2 falls between
// 0.052823 and 0.337979, which is flag 2.
constexpr f32 s_edges[BUTTONS + 2] = {-0.520667f, -0.251113f, 0.052823f, 0.337979f, 0.619561f, 0.887481f};

bool IsInBand(Coord2f offset) {
    const f32 length = UiLength(offset);
    return offset.y < 0 && length > BAND_INNER && length < BAND_OUTER;
}

}  // namespace

CompassAIControl::CompassAIControl(FrameId frameId)
    : m_frameId(frameId),
      m_images(UiCutImages(FILE_BUTTONS, {256, 512}, {64, 64}, IMAGES)),
      m_backdrop(UiCreateSprite(FILE_BACKDROP, {GR_TEXOP_BLEND, UI_TEX_CLAMP, GR_SORT_PARTICLES})) {}

void CompassAIControl::Draw(f32 side, u32 armedFlag) {
    m_side = side;
    UiPlaceModel(m_backdrop, {side / 2, side / 2}, side);
    UiAddModel(m_frameId, m_backdrop, FRAME_BOX_LAYER);

    const f32 unit = side / COMPASS_ART_SIDE;
    const auto add = [&](f32 x, f32 y, u32 image, u32 layer) {
        FrameAddImage(m_frameId, {x * unit, y * unit, (x + CELL) * unit, (y + CELL) * unit}, m_images, image, layer);
    };
    // The cells are 64 wide but 32 apart, at x 53, 85, 117 and 149, so neighbours overlap by half.
    for (u32 flag = 0; flag < BUTTONS; ++flag)
        add(53 + CELL / 2 * static_cast<f32>(flag), -1, GetImage(flag, armedFlag) + flag, FRAME_IMAGE_LAYER);
    const u32 clearImage = m_hover.isClear ? IMAGE_CLEAR_HOVERED : IMAGE_CLEAR;
    add(165, 14, CompassIsAnyFlagPlaced() ? clearImage : IMAGE_CLEAR_UNAVAILABLE, FRAME_BUTTON_LAYER);
    UpdateTip();
}

u32 CompassAIControl::GetImage(u32 flag, u32 armedFlag) const {
    if (!CompassIsFlagAvailable(flag)) return IMAGE_UNAVAILABLE;
    const bool isPlaced = CompassIsFlagPlaced(flag), isArmed = flag == armedFlag;
    // Hovering goes before armed and placed, which share one hovered image.
    if (flag == m_hover.flag) return isPlaced || isArmed ? IMAGE_HOVERED_IN_USE : IMAGE_HOVERED;
    return isArmed ? IMAGE_ARMED : isPlaced ? IMAGE_PLACED : IMAGE_PLAIN;
}

void CompassAIControl::UpdateTip() {
    if (m_hover == CompassButtonHit{} || m_hover.IsUnusable()) return FrameClearTip(m_frameId);
    std::pair<u32, u32> tip{TIP_CLEAR, 0};
    if (CompassIsFlagPlaced(m_hover.flag))
        tip.first = TIP_PLACED;
    else if (m_hover.flag == COMPASS_FLAG_PARTY)
        tip.first = PartyCliIsLeader() ? TIP_PARTY : TIP_OWN_HEROES;
    else if (!m_hover.isClear)
        tip = {TIP_HERO, CompassIntGetHeroAgent(m_hover.flag)};
    // The compass shows and clears the tips of markers on the same frame, so an unchanged m_tip
    // doesn't prove that the tip is still there.
    if (std::exchange(m_tip, tip) == tip && FrameHasTip(m_frameId)) return;

    const char16_t* const name = tip.second ? CharCliAgentGetName(tip.second) : nullptr;
    UiTipSetText(m_frameId, name ? TextEncodeIdArgs(tip.first, {{TEXT_CODED1, name}}) : TextEncodeId(tip.first));
    // The tip goes to the side with more room. On a screen 1600 wide the limit is 400; a side of
    // 200 then shifts it by 50 across and 20 up.
    const bool isLeftOfIt = FrameMapPoint(m_frameId, {}, FRAME_ROOT).x > FrameGetScreenSize().width / 4;
    FrameSetTipPlacement(m_frameId, FRAME_TIP_BOTTOM | (isLeftOfIt ? FRAME_TIP_LEFT : FRAME_TIP_RIGHT),
                         FRAME_TIP_TOP | (isLeftOfIt ? FRAME_TIP_RIGHT : FRAME_TIP_LEFT),
                         {(isLeftOfIt ? m_side : -m_side) / 4, m_side / 10});
}

bool CompassAIControl::Claims(Coord2f point) const {
    // A hover outlasts the pointer's leaving the ring until UpdateHover or Leave, and claims any
    // point until then.
    return m_hover != CompassButtonHit{} || IsInBand(ToOffset(point));
}

CompassButtonHit CompassAIControl::Hit(Coord2f point) const {
    const Coord2f offset = ToOffset(point);
    if (!IsInBand(offset)) return {};
    // The band has ruled out a length of zero.
    const f32 cosine = offset.x / UiLength(offset);
    const auto isOn = [=](u32 button) { return cosine > s_edges[button] && cosine < s_edges[button + 1]; };
    for (u32 flag = 0; flag < BUTTONS; ++flag)
        if (isOn(flag)) return {.flag = flag};
    // With no flag placed the clear button counts as no hit.
    return {.isClear = isOn(BUTTONS) && CompassIsAnyFlagPlaced()};
}

void CompassAIControl::UpdateHover(Coord2f point) {
    const CompassButtonHit hit = Hit(point);
    if (!hit.IsUnusable() && std::exchange(m_hover, hit) != hit) FrameInvalidate(m_frameId);
}

void CompassAIControl::Leave() {
    // The redraw also takes the tip away, through UpdateTip.
    m_hover = {};
    FrameInvalidate(m_frameId);
}

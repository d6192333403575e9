/*
 * Lays out the skill slots as a grid of square cells, with an optional border and, for a gamepad,
 * a hint on the first slot of each half. Measuring and layout both take their grid from
 * GmSkBarComputeGrid, which chooses the rows by the shape of the room. When the frame moves, its
 * nearest screen edge is worked out anew; it selects the border art and goes on to the slots.
 * Messages for the slots fan out through SendToSlots. A change of gamepad mode rebuilds the hints
 * and asks for a new layout, as the gap between the halves depends on it.
 */
#include "Windows/Hud/GmSkBar.h"

#include <cmath>
#include <utility>

#include "Game/Char/CharConst.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"
#include "Ui/Core/UiInput.h"
#include "Windows/Hud/GmHudInternal.h"

namespace {

constexpr i32 SLOTS = CHAR_SKILL_HOTKEYS;
constexpr i32 HALF = SLOTS / 2;  // a gamepad reaches each half with a modifier of its own
constexpr f32 GAMEPAD_GAP = 6;

struct BorderArt {
    u32 gameFile;
    u32 outpostFile;
    Rect4f insets;
    Coord2f mirror;  // -1 on the axis that is turned over
};
// Indexed by ESkillBarEdge, so the order must match. Right and top reuse the art of left and
// bottom, turned over, and so their insets are swapped on that axis: left has 11 and 7, right 7
// and 11.
constexpr BorderArt s_borders[SKILL_BAR_MODE_EDGES] = {
    {143021, 143023, {16, 11, 16, 7}, {1, 1}},
    {143022, 143024, {11, 16, 7, 16}, {1, 1}},
    {143022, 143024, {7, 16, 11, 16}, {-1, 1}},
    {143021, 143023, {16, 7, 16, 11}, {1, -1}},
};

// The button that reaches a half of the bar. The create parameter is the value of the modifier.
class CGamepadHint : public CUiCtl {
    static constexpr u32 FILE_HINT = 382148;

    void OnFrameCreate(FrameParam createParam) override { m_modifier = createParam.Value(); }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER)) {
            const f32 side = std::min(draw.size.height, 64.0f);
            FrameAddArt(m_frameId, {0, 0, side, side}, ConstFileName(FILE_HINT), {64, 64}, {}, {64, 64}, GR_TEXOP_BLEND,
                        0, FRAME_BACKGROUND_LAYER);
        }
        // Command 0 means that no key is bound to the modifier, and the hint then shows without an
        // icon.
        const u32 command = FrameGamepadGetModifierKey(m_modifier);
        if (!UiIsLayer(draw, FRAME_BUTTON_LAYER) || !command) return;
        const UiInputIcon icon = UiInputGetCommandIcon(command);
        if (icon.kind != UI_INPUT_ICON_NONE)
            FrameAddImage(m_frameId, {-2, -2, 24, 24}, icon.images, icon.index, FRAME_BUTTON_LAYER);
    }

    u32 m_modifier = 0;
};

constexpr FrameMsgProc GmSkBarGamepadHintProc = UiCtlProc<CGamepadHint>;

class CGmSkBar : public CUiCtl {
    static constexpr i32 CHILD_HINT = 9;  // and the next; the slots have their indexes

    void OnFrameCreate(FrameParam) override {
        // Just these three styles pass to the slots. The bar's border style has the same bit as
        // SKILL_SLOT_STYLE_NO_HOTKEY_LABEL, so handing on all styles would set that one too.
        const u32 styles = FrameTestStyles(m_frameId, SKILL_SLOT_STYLE_ALWAYS_TIP | SKILL_SLOT_STYLE_USE_ON_CLICK |
                                                          SKILL_SLOT_STYLE_DECK_BUILDER_BUTTON);
        for (i32 slot = 0; slot < SLOTS; ++slot)
            FrameCreate(m_frameId, styles, slot, GmSkSlotProc, slot);
        // OnFrameRectChanged sends the edge when it differs from m_edge, so a bar that begins at
        // the bottom would otherwise tell its slots nothing.
        SendToSlots(SKILL_SLOT_MSG_SET_EDGE, m_edge);
        GmSkBarUpdateGamepadHints(FrameIsGamepadActive());
    }

    void OnFrameRectChanged(const FrameMsgRect& rect) override {
        const HudPlacement place = HudGetPlacement(rect);
        const u32 edge = place.isTall ? (place.isRight ? SKILL_BAR_EDGE_RIGHT : SKILL_BAR_EDGE_LEFT)
                                      : (place.isUpper ? SKILL_BAR_EDGE_TOP : SKILL_BAR_EDGE_BOTTOM);
        // Stores the new edge and stops if it is the old one, which spares the slots and the
        // drawing on each small move.
        if (std::exchange(m_edge, edge) == edge) return;
        SendToSlots(SKILL_SLOT_MSG_SET_EDGE, edge);
        Redraw();
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const GmSkBarGrid grid = GetGrid(measure.maxSize);
        *measure.size = {grid.cell * static_cast<f32>(grid.columns), grid.cell * static_cast<f32>(grid.rows)};
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const GmSkBarGrid grid = GetGrid(layout.size);
        const i32 columns = static_cast<i32>(grid.columns);
        // The halves lie end to end only in a single row or column, so just these shapes get a
        // gap. It is negative in a column because slots run downwards while y grows upwards.
        const Coord2f gap{grid.rows == 1 ? GetGap() : 0, columns == 1 ? -GetGap() : 0};
        for (i32 slot = 0; slot < SLOTS; ++slot) {
            // Slot 0 is at the top left. With 4 columns, cells of 50 and a height of 100, slot 5
            // gets cell (1, -2) and so stands at (50, 0).
            const Coord2f cell{static_cast<f32>(slot % columns), -static_cast<f32>(slot / columns + 1)};
            const Coord2f at = Coord2f{0, layout.size.height} + cell * grid.cell + gap * static_cast<f32>(slot / HALF);
            FrameSetRect(Child(slot), at, {grid.cell, grid.cell});
            // Slots 0 and 4 begin the halves; the hint, if there is one, covers the same square.
            const FrameId hintId = slot % HALF ? 0 : Child(CHILD_HINT + slot / HALF);
            if (hintId) FrameSetRect(hintId, at, {grid.cell, grid.cell});
        }
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (!UiIsLayer(draw, FRAME_BACKGROUND_LAYER) || !FrameTestStyles(m_frameId, SKILL_BAR_STYLE_BORDER)) return;
        const BorderArt& art = s_borders[m_edge];
        // The insets reach outwards, so the border lies around the slots and beyond the frame's
        // own rectangle.
        const Rect4f rect{-art.insets.left, -art.insets.bottom, draw.size.width + art.insets.right,
                          draw.size.height + art.insets.top};
        HGrModel model;
        FrameAddArtBorderThirds(
            m_frameId, rect, ConstFileName(m_isOutpost ? art.outpostFile : art.gameFile), {64, 64}, GR_TEXOP_BLEND,
            GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_MODEL_ALPHA, FRAME_BACKGROUND_LAYER, &model);
        GrModelLoadTransform(model, 0);
        // Scaling by -1 alone would throw the art to the other side of the origin. Adding the sum
        // of both edges brings it back onto the same rectangle: from -7 to 411 the shift is 404,
        // and -7 lands on 411.
        GrTransformScaleTranslate(
            GR_TRANSFORM_WORLD, {art.mirror.x, art.mirror.y, 1},
            {art.mirror.x < 0 ? rect.left + rect.right : 0, art.mirror.y < 0 ? rect.bottom + rect.top : 0, 0});
        GrModelSetTransform(model, 0);
        // The handle from FrameAddArtBorderThirds is closed here, once the changed transform is
        // stored.
        HandleClose(model);
    }

    static f32 GetGap() { return FrameIsGamepadActive() ? GAMEPAD_GAP : 0; }
    GmSkBarGrid GetGrid(Size2f room) const {
        return GmSkBarComputeGrid(room, GetGap(), FrameTestStyles(m_frameId, SKILL_BAR_STYLE_SINGLE_ROW));
    }
    void SendToSlots(u32 msgId, FrameParam msg) const {
        for (i32 slot = 0; slot < SLOTS; ++slot)
            Send(slot, msgId, msg);
    }
    // The first slot stands for all, as the layout gives them the same size.
    Size2f GetIconSize() const {
        Size2f size;
        FrameGetGeometry(Child(0), nullptr, &size);
        return size;
    }
    void SetAgent(u32 agentId) const { SendToSlots(SKILL_SLOT_MSG_SET_AGENT, agentId); }
    void OnGamepad(const FrameMsgGamepadMode& mode) const { GmSkBarUpdateGamepadHints(mode.active); }
    void GmSkBarUpdateGamepadHints(bool areShown) const {
        for (const i32 half : {0, 1}) {
            // Removing the old hint first lets this run repeatedly without doubles. The new one
            // gets modifier 1 or 2 as its parameter.
            UiDestroyChild(m_frameId, CHILD_HINT + half);
            if (areShown) UiCreatePassive(m_frameId, 0, CHILD_HINT + half, GmSkBarGamepadHintProc, half + 1, 1);
        }
        FrameInvalidateLayout(m_frameId);
    }

    u32 m_edge = SKILL_BAR_EDGE_BOTTOM;
    bool m_isOutpost = HudIsOutpost();

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<SKILL_BAR_MSG_GET_ICON_SIZE, &CGmSkBar::GetIconSize>(),
                                             UiOn<SKILL_BAR_MSG_SET_AGENT, &CGmSkBar::SetAgent>(),
                                             UiOn<FRAME_MSG_GAMEPAD_MODE, &CGmSkBar::OnGamepad>()};
};

}  // namespace

u32 GmSkBarProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmSkBar>(hdr, msg, out);
}

GmSkBarGrid GmSkBarComputeGrid(Size2f room, f32 gap, bool isSingleRow) {
    // Avoids a division by zero below; the default grid has one row and cells of size 0.
    if (room.height == 0) return {};
    u32 columns = SLOTS;
    if (!isSingleRow) {
        // With c columns and 8 / c rows, square cells give the shape c * c / 8, so 1, 2, 4 and 8
        // columns suit 0.125, 0.5, 2 and 8. A room of 400 by 200 has shape 2 and gets 4 columns.
        // On a tie, as at 5, the smaller count wins.
        const auto misfit = [&](u32 count) {
            return std::fabs(static_cast<f32>(count * count) / SLOTS - room.width / room.height);
        };
        columns = std::ranges::min({1u, 2u, 4u, 8u}, {}, misfit);
    }
    const u32 rows = SLOTS / columns;
    // The gap is taken off the side along which the halves follow one another. A room narrower
    // than the gap would give a negative cell, hence the limit at 0 below.
    const f32 cell = std::min((room.height - (columns == 1 ? gap : 0)) / static_cast<f32>(rows),
                              (room.width - (rows == 1 ? gap : 0)) / static_cast<f32>(columns));
    return {columns, rows, std::max(cell, 0.0f)};
}

/*
 * Shows a grid of colour buttons and keeps the index of the picked one. GmCtlColorPick creates a
 * CSwatch for each colour, with the index as its child code, and stores the converted colour as
 * the swatch's user data; the swatch draws from that and from its checked and hovered state. A
 * click comes back with the child code, which is stored and passed on to the parent. The number of
 * swatches is fixed at creation, so later colour arrays have to be as long as the first.
 */
#include "Windows/Core/GmCtlColorPick.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Base/Math.h"
#include "Frame/Controls/CtlBtn.h"
#include "Text/ConstColor.h"
#include "Ui/Controls/UiCtlAnimSelection.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"

namespace {

HFrameImageList s_images;
enum EImage : u32 { IMAGE_FRAME = 0, IMAGE_FRAME_BRIGHT = 2 };

// The flag decides how the number is read: a packed guild colour is unpacked first, while a dye
// goes through its HSL value.
GrColor GetColor(u32 color, bool isTabard) {
    return isTabard ? ConstColorGuildToRgb(ConstColorUnpackGuild(color))
                    : ConstItemDyeToRgb(ConstItemGetDyeHsl(color, ITEM_DYE_MATERIAL_ANY));
}

// A button that shows its colour, and grows a little while it is chosen or under the pointer. A band of light runs
// round the chosen one. Its user data is the colour, 0 for none.
class CSwatch : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = CtlBtnProc;
    static constexpr FrameParam BASE_PARAM{};
    static constexpr u32 STYLES = CTL_BTN_STYLE_RADIO | CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_CLICK_ON_PRESS;

    bool OnMessage(u32 msgId, FrameParam msg, void*) override {
        // Only the body is drawn here; returning false leaves other messages and parts unhandled.
        if (msgId != FRAME_MSG_DRAW_PART || UiMsgAs<FrameMsgDrawPart>(msg).part != CTL_BTN_PART_BODY) return false;
        DrawBody(UiMsgAs<FrameMsgDrawPart>(msg));
        return true;
    }

private:
    void DrawBody(const FrameMsgDrawPart& part) const {
        constexpr f32 EDGE = 0.1f;
        // Shrinks the square about its centre. At a width of 24 and a size of 0.85 the inset is 24
        // * 0.15 / 2 = 1.8, which leaves 20.4.
        const f32 inset = part.rect.Width() * (1 - m_size.value) / 2;
        const Rect4f rect{part.rect.left + inset, part.rect.bottom + inset, part.rect.right - inset,
                          part.rect.top - inset};
        // A colour of 0 skips the fill, so a blank swatch shows just its frame.
        if (const u32 color = FrameGetUserData(m_frameId).Value()) {
            const f32 edge = rect.Width() * EDGE;
            UiAddTint(m_frameId, {rect.left + edge, rect.bottom + edge, rect.right - edge, rect.top - edge}, color,
                      part.layer);
        }
        FrameAddImage(m_frameId, rect, s_images, IsBright() ? IMAGE_FRAME_BRIGHT : IMAGE_FRAME, part.layer);
    }

    static constexpr i32 CHILD_RING = 0;
    static constexpr f32 SMALL = 0.85f, GROW_SECONDS = 0.075f;

    void OnFrameUpdate(const FrameMsgUpdate& update) override {
        constexpr f32 THERE = 0.001f;
        // The ring exists only while the button is checked. This runs on each update, so it also
        // follows changes made by Select.
        if (!CtlBtnIsChecked(m_frameId))
            UiDestroyChild(m_frameId, CHILD_RING);
        else if (!Child(CHILD_RING))
            UiCreatePassive(m_frameId, FRAME_STYLE_FILL, CHILD_RING, UiCtlAnimSelectionProc, {}, 2);
        m_size.target = IsBright() ? 1 : SMALL;
        // Once the size has settled, no more redraws are asked for.
        if (m_size.value == m_size.target) return;
        MathSmoothDamp(m_size, update.elapsed);
        // Snaps when closer than 0.001, so that the comparison above becomes exactly equal and the
        // animation ends.
        if (std::fabs(m_size.value - m_size.target) < THERE) m_size = {GROW_SECONDS, m_size.target, m_size.target};
        Redraw();
    }
    bool IsBright() const { return CtlBtnIsChecked(m_frameId) || FrameIsHovered(m_frameId); }

    TSmoothDamp<f32> m_size{GROW_SECONDS, SMALL, SMALL};

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_UPDATE, &CSwatch::OnFrameUpdate>()};
};

constexpr FrameMsgProc GmCtlColorPickSwatchProc = UiCtlProc<CSwatch>;

class GmCtlColorPick : public CUiCtl {
    void OnFrameCreate(FrameParam createParam) override {
        const auto& create = *createParam.As<const GmCtlColorPickCreate>();
        m_colorCount = create.count;
        // At least one row, because GetColumns divides by it.
        m_rows = std::max(create.rows, 1u);
        m_isTabard = create.isTabard;
        m_isFirstBlank = create.isFirstBlank;
        for (u32 i = 0; i < m_colorCount; ++i)
            FrameCreate(m_frameId, i ? 0 : CTL_BTN_STYLE_GROUP, static_cast<i32>(i), GmCtlColorPickSwatchProc);
        GmCtlColorPickBuild({create.colors, create.selected});
    }
    void GmCtlColorPickBuild(const GmCtlColorPickColors& colors) {
        for (u32 i = 0; i < m_colorCount; ++i) {
            const FrameId id = Child(static_cast<i32>(i));
            // With a blank first swatch colors[0] is not read, but it still takes up a place: the
            // second swatch shows colors[1].
            FrameSetUserData(id, i || !m_isFirstBlank ? GetColor(colors.colors[i], m_isTabard) : 0);
            FrameInvalidate(id);
        }
        // COLOR_PICK_NONE fails this test, so the earlier selection and its checked button stay as
        // they are.
        if (colors.selected < m_colorCount) Select(colors.selected);
    }

    void OnFrameLayout(const FrameMsgLayout& msg) override {
        // Without colours GetColumns can give 0, and the divisions below would fail.
        if (!m_colorCount || msg.size.width <= 0 || msg.size.height <= 0) return;
        const u32 columns = GetColumns();
        const f32 cell = std::min(msg.size.width / static_cast<f32>(columns), msg.size.height);
        // Fills row by row from the top, with y counted upwards from the bottom. Ten colours in
        // two rows make five columns; in an area of 120 by 48 the cell is 24, and index 7 falls
        // into column 2 of the second row, at x = 48 and y = 48 - 2 * 24 = 0.
        for (u32 i = 0; i < m_colorCount; ++i)
            FrameSetRect(
                Child(static_cast<i32>(i)),
                {static_cast<f32>(i % columns) * cell, msg.size.height - static_cast<f32>(i / columns + 1) * cell},
                {cell, cell});
    }
    void OnFrameMeasure(const FrameMsgMeasure& msg) override {
        constexpr f32 CELL = 24;
        *msg.size = {CELL * static_cast<f32>(GetColumns()), CELL * static_cast<f32>(m_rows)};
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        // Only the index is stored here; Select is the path for code, and it sends no
        // notification.
        m_selected = static_cast<u32>(notify.childCode);
        FrameNotify(m_frameId, COLOR_PICK_NOTIFY_PICK, m_selected);
    }

    // Rounds up, so a remainder gets a column of its own: 7 colours in 2 rows give (7 + 1) / 2 = 4
    // columns.
    u32 GetColumns() const { return (m_colorCount + m_rows - 1) / m_rows; }

    u32 GetSelected() const { return m_selected; }
    void Select(u32 colorIndex) {
        ASSERT(colorIndex < m_colorCount);
        // Visits all the buttons, so the one chosen before is unchecked in the same pass.
        for (u32 i = 0; i < m_colorCount; ++i)
            CtlBtnSetChecked(Child(static_cast<i32>(i)), i == colorIndex);
        m_selected = colorIndex;
    }

    u32 m_colorCount = 0, m_rows = 1;
    bool m_isTabard = false, m_isFirstBlank = false;
    u32 m_selected = COLOR_PICK_NONE;

public:
    static void Register() {
        constexpr u32 FILE_SWATCHES = 175123;
        // One handle is shared by all swatches, so it must be loaded before the first one draws.
        // The sheet is cut into four squares of 32.
        s_images = UiCutImages(FILE_SWATCHES, {128, 32}, {32, 32}, 4);
    }
    static void Unregister() { HandleClose(std::exchange(s_images, {})); }
    static constexpr UiHandler HANDLERS[] = {UiOn<COLOR_PICK_MSG_GET_SELECTED, &GmCtlColorPick::GetSelected>(),
                                             UiOn<COLOR_PICK_MSG_SELECT, &GmCtlColorPick::Select>(),
                                             UiOn<COLOR_PICK_MSG_SET_COLORS, &GmCtlColorPick::GmCtlColorPickBuild>()};
};

}  // namespace

u32 GmCtlColorPickProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<GmCtlColorPick>(hdr, msg, out);
}
u32 GmCtlColorPickGetSelected(FrameId frameId) {
    // Set beforehand, so the caller gets COLOR_PICK_NONE if nothing writes an answer.
    u32 selected = COLOR_PICK_NONE;
    FrameSendMsg(frameId, COLOR_PICK_MSG_GET_SELECTED, {}, &selected);
    return selected;
}
void GmCtlColorPickSelect(FrameId frameId, u32 colorIndex) {
    FrameSendMsg(frameId, COLOR_PICK_MSG_SELECT, colorIndex);
}
void GmCtlColorPickSetColors(FrameId frameId, const u32* colors, u32 selected) {
    // The record lives on the stack, and Build takes what it needs from it during the call.
    const GmCtlColorPickColors record{colors, selected};
    FrameSendMsg(frameId, COLOR_PICK_MSG_SET_COLORS, &record);
}

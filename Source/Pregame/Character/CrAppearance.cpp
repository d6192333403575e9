/*
 * Shows four groups of small 3D heads from which the player picks hair style, hair colour, face
 * and skin colour. The page opens the group under the pointer with PICKER_MSG_EXPAND; an open
 * CPicker fills itself with CHead children, one per timer tick. A press on a head or an arrow key
 * goes to the CrContext as SetAppearance. The pickers keep no choice of their own: they read it
 * from the context and bring their heads up to date when its CR_MSG_ messages arrive.
 */
#include <algorithm>

#include "Base/Key.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/FrApi.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrFont.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"
#include "Pregame/Character/CrPages.h"
#include "Pregame/Character/UiChModel.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiArt.h"
#include "Ui/Core/UiCharModel.h"
#include "Ui/Core/UiCtl.h"

namespace {

// Four columns and at most 16 heads make four rows at most. A row takes 8 + 4 * 73 = 300 of the
// picker's 308 units of width, which leaves 8 at the right as well.
constexpr u32 MAX_HEADS = 16, COLUMNS = 4;
constexpr f32 CELL = 73, CELL_LEFT = 8, CELL_TOP = 23;

// ---- A head: one of the choices. The create parameter is an EHeadView ----

enum EHeadView : u32 { HEAD_VIEW_SKIN, HEAD_VIEW_FACE, HEAD_VIEW_HAIR };
enum EHeadMsg : u32 {
    HEAD_MSG_SET_APPEARANCE = FRAME_MSG_EX,  // value
    HEAD_MSG_SET_SELECTED,                   // value
};
constexpr u32 HEAD_NOTIFY_HOVER = FRAME_NOTIFY_EX;  // the pointer comes or goes

// Draws one character model, seen from close by, into its own frame. The reference to the model
// and the hold on the shared lights are taken in OnFrameCreate and given back in OnFrameDestroy,
// so the two methods must stay in step.
class CHead : public CUiCtl {
    void SetAppearance(u32 appearance) { m_model->SetAppearance(appearance); }
    void SetSelected(bool isSelected) {
        m_isSelected = isSelected;
        Redraw();
    }

public:
    static constexpr u32 STYLES = FRAME_STYLE_NORMALIZED_INPUT;
    static constexpr UiHandler HANDLERS[] = {UiOn<HEAD_MSG_SET_APPEARANCE, &CHead::SetAppearance>(),
                                             UiOn<HEAD_MSG_SET_SELECTED, &CHead::SetSelected>()};

private:
    void OnFrameCreate(FrameParam createParam) override {
        FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_CANDIDATE | FRAME_GAMEPAD_SNAP, 0);
        m_view = createParam.Value();
        m_model->AddRef();
        UiCharModelLightsAcquire();
    }
    void OnFrameDestroy() override {
        m_model->Release();
        UiCharModelLightsRelease();
    }

    // The redraw is for the highlight, which depends on the hover; the notification lets the
    // picker lay out again and raise the head under the pointer.
    void OnFrameMouseHover(bool) override {
        Redraw();
        FrameNotify(m_frameId, HEAD_NOTIFY_HOVER);
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (UiIsLayer(draw, FRAME_BORDER_LAYER))
            UiArtDrawHighlight(m_frameId, draw.frameRect, FRAME_BORDER_LAYER, m_isSelected, FrameIsHovered(m_frameId));
    }

    void OnFrameRender3d(const FrameMsgRender3d& render) override {
        // How the camera looks at the face: from above, how near, and below it.
        constexpr struct { f32 above, angle, below; } VIEWS[] = {{0, 0.11f, 0.1f}, {0, 0.09f, 0}, {27.7f, 0.18f, 0.1f}};
        constexpr f32 DISTANCE = 110, FAR_PLANE = 250;
        constexpr u32 ACTION_POINT_PORTRAIT = 39456;
        m_models.Truncate(0);
        m_model->Animate(render.elapsed, &m_models);
        // Nothing is drawn, and no transform touched, as long as the animation yields no models.
        if (m_models.IsEmpty()) return;
        TArray<Coord3f> positions, directions;
        m_model->GetActionPoints(ACTION_POINT_PORTRAIT, &positions, &directions);
        // VIEWS stands in the order of EHeadView, so a new view needs its row at the same place.
        const auto& view = VIEWS[m_view];
        // Negative z is up, as the up vector of the camera below shows. Without an action point
        // the camera therefore aims 60 above the origin, and a positive below lowers the aim.
        const Coord3f face = (positions.Count() ? positions[0] : Coord3f{0, 0, -60}) + Coord3f{0, 0, view.below};
        // The distance is the same in all views; the angle decides how large the head looks, and
        // 0.09 for the face shows it about twice as large as 0.18 for the hair. The hair is seen
        // from 27.7 above over a distance of 110, which is some 14 degrees downwards.
        const Coord3f eye = face + Coord3f{0, DISTANCE, -view.above};

        // Both transforms are saved here and restored in reverse order at the end, so that what is
        // drawn after this head keeps its own camera.
        GrTransformPush(GR_TRANSFORM_PROJECTION);
        GrTransformPush(GR_TRANSFORM_VIEW);
        GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
        GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
        FrameSetProjection(m_frameId, view.angle, FAR_PLANE, GR_PERSPECTIVE_WIDTH);
        GrTransformLookAt(GR_TRANSFORM_VIEW, eye, face, {0, 0, -1});
        GrModelsSetFrustum(m_models.Span());
        UiCharModelLightsApply(m_models.Span());
        // Depth left over from earlier drawing could otherwise hide the head.
        GrDeviceClear({}, GR_CLEAR_DEPTH, 0);
        // Haze is turned off for the head alone; the pop after the rendering brings back the
        // former settings.
        GrDevicePushHaze({});
        GrDeviceSetHaze({}, 0, 0, 0);
        GrDeviceSetHazeRange({}, 0, 0);
        GrDeviceRender({}, m_models.Span(), 0);
        GrDevicePopHaze({});
        GrTransformPop(GR_TRANSFORM_VIEW);
        GrTransformPop(GR_TRANSFORM_PROJECTION);
    }

    CUiChModel* const m_model = new CUiChModel;
    ModelList m_models;
    u32 m_view = 0;
    bool m_isSelected = false;
};

// ---- A group of heads, which shows one of the choices that the player has ----

struct PickerCreate {
    // Handed over by address from a local array, so the picker copies it while it is created. The
    // context itself isn't copied and must outlive the picker.
    CrContext* context;
    u32 property;
    u32 textId;
    u32 view;
};
constexpr u32 PICKER_MSG_EXPAND = FRAME_MSG_EX;  // value

class CPickerPanel : public CUiCtl {
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr u32 FILE_PANEL = 164437;
        constexpr f32 BORDER = 12;
        const Rect4f& frame = draw.frameRect;
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            UiAddBorder(m_frameId,
                        {frame.left - BORDER, frame.bottom - BORDER, frame.right + BORDER, frame.top + BORDER},
                        FILE_PANEL, {128, 128}, FRAME_BACKGROUND_LAYER);
    }
};

// m_isExpanded is where the group shall go, m_open how far it has come. The first m_filled heads
// show valid choices; head frames beyond that may exist from before a Reload, hidden and outdated,
// until Fill takes them up again.
class CPicker : public CUiCtl {
    static constexpr i32 CHILD_LABEL = 0, CHILD_PANEL = 1, CHILD_HEADS = 2;
    static constexpr u32 TIMER_FILL = 0;
    static constexpr f32 OPEN_SECONDS = 0.5f, PANEL_CLOSED = 0.5f;

    void OnFrameCreate(FrameParam createParam) override {
        FrameSetGamepadFlags(m_frameId, FRAME_GAMEPAD_CANDIDATE, 0);  // closed it shows no heads
        m_create = *createParam.As<const PickerCreate>();
        FrameSetOpacity(UiCreatePassive(m_frameId, FRAME_STYLE_FILL, CHILD_PANEL, UiCtlProc<CPickerPanel>),
                        PANEL_CLOSED);
        const FrameId labelId =
            UiCreatePassive(m_frameId, 0, CHILD_LABEL, CtlTextProc, TextEncodeId(m_create.textId), 1);
        FrameSetTextStyle(labelId, TEXT_STYLE_HEADER_2);
        CtlTextSetColor(labelId, &UI_COLOR_SELECTED);
        CtlTextSetFlags(labelId, GR_TEXT_SHADOW_DOWN_RIGHT);
        for (const u32 key : {KEY_DOWN, KEY_LEFT, KEY_RIGHT, KEY_UP})
            FrameRegisterKey(m_frameId, key, FRAME_KEY_ANY_MODIFIERS);
    }

    void OnFrameMeasure(const FrameMsgMeasure& msg) override {
        constexpr f32 WIDTH = 308, MARGIN = 27;
        // Rounded up: nine choices take three rows and a height of 3 * 73 + 27 = 246. The size
        // doesn't depend on m_open, so the groups keep their places while one opens.
        const u32 rows = (GetCount() + COLUMNS - 1) / COLUMNS;
        *msg.size = {WIDTH, static_cast<f32>(rows) * CELL + MARGIN};
    }

    void OnFrameLayout(const FrameMsgLayout& msg) override {
        constexpr f32 HEAD = 68, RAISED = 78.2f;
        FrameSetRect(Child(CHILD_PANEL), {}, msg.size);
        const Size2f label = FrameMeasure(Child(CHILD_LABEL), {});
        FrameSetRect(Child(CHILD_LABEL), {CELL_LEFT, msg.size.height - label.height - 2}, label);
        const u32 choice = m_create.context->GetChoice(m_create.property);
        for (u32 i = 0; i < m_filled; ++i) {
            const bool isRaised = i == choice || FrameIsHovered(GetHead(i));
            // Half open, a chosen head is 39.1 wide and the others 34. The lower limit of 1 keeps
            // the rectangle from becoming empty while the group is closed.
            const f32 side = std::max((isRaised ? RAISED : HEAD) * m_open, 1.0f);
            // Heads grow around the middle of their cell, and y counts upwards. Head 5 is in
            // column 1 of the second row: x is 73 + 8 + 34 = 115, y is the height - 146 - 23 + 34.
            const Coord2f middle{static_cast<f32>(i % COLUMNS) * CELL + CELL_LEFT + HEAD / 2,
                                 msg.size.height - static_cast<f32>(i / COLUMNS + 1) * CELL - CELL_TOP + HEAD / 2};
            FrameSetRect(GetHead(i), {middle.x - side / 2, middle.y - side / 2}, {side, side});
            // A raised head is wider than its cell, 78.2 against 73, and has to lie above its
            // neighbours.
            FrameSetLayer(GetHead(i), isRaised ? 2 : 1);
        }
    }

    void OnFrameUpdate(const FrameMsgUpdate& update) override {
        const f32 target = m_isExpanded;
        if (m_open == target) return;
        const f32 step = update.elapsed / OPEN_SECONDS;
        // The clamp ends at exactly 0 or 1, which is why the comparison with the target above can
        // be exact. The heads stay visible while they shrink and are hidden when 0 is reached.
        m_open = std::clamp(m_open + (m_isExpanded ? step : -step), 0.0f, 1.0f);
        if (!m_open) ShowHeads(false);
        FrameInvalidateLayout(m_frameId);
    }

    void OnFrameTimer(const FrameMsgTimer&) override { Fill(); }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // Label and panel have the codes below CHILD_HEADS; without this test the subtraction
        // below would go negative for them.
        if (notify.childCode < CHILD_HEADS) return;
        if (notify.notifyId == HEAD_NOTIFY_HOVER) FrameInvalidateLayout(m_frameId);
        if (notify.notifyId == FRAME_NOTIFY_MOUSE_DOWN) Choose(static_cast<u32>(notify.childCode - CHILD_HEADS));
    }

    void OnFrameKeyDown(const FrameMsgKey& key) override {
        const u32 count = GetCount(), value = m_create.context->GetChoice(m_create.property);
        // Pickers that aren't expanded ignore the arrows. Without choices, count - 1 below would
        // wrap around.
        if (!m_isExpanded || !count || !FrameIsVisible(m_frameId)) return;
        u32 newValue = value;
        if (key.key == KEY_RIGHT) newValue = value + 1 < count ? value + 1 : 0;
        if (key.key == KEY_LEFT) newValue = value ? value - 1 : count - 1;
        // With ten heads, down leads from 5 to 9, and from 7, where the next row has no head, back
        // to the top of the column, 3.
        if (key.key == KEY_DOWN) newValue = value + COLUMNS < count ? value + COLUMNS : value % COLUMNS;
        if (key.key == KEY_UP) {
            // From the top row up leads to the last row: with ten heads from 1 to 1 + 12 - 4 = 9.
            // From 2 it would be 10, which isn't there, so the test below goes one row back, to 6.
            newValue = value >= COLUMNS ? value - COLUMNS : value + (count + COLUMNS - 1) / COLUMNS * COLUMNS - COLUMNS;
            if (newValue >= count) newValue = newValue >= COLUMNS ? newValue - COLUMNS : value;
        }
        if (newValue != value) Choose(newValue);
    }

    bool IsOpen() const { return m_isExpanded && m_create.context->GetState() == CREATE_STATE_APPEARANCE; }
    FrameId GetHead(u32 index) const { return Child(static_cast<i32>(index) + CHILD_HEADS); }
    u32 GetCount() const { return std::min(m_create.context->GetChoiceCount(m_create.property), MAX_HEADS); }

    void Choose(u32 index) {
        UiPlaySound(CR_SOUND_CLICK);
        m_create.context->SetAppearance(m_create.property, index);
    }

    // The heads come one after the other: each takes a while to put together.
    void Fill() {
        constexpr f32 INTERVAL_SECONDS = 0.03125f;
        // Returning without a new timer ends the chain. Open starts it again when the group is
        // expanded or the state of the creation changes.
        if (!IsOpen() || m_filled >= GetCount()) return;
        // Counted before ShowChoice runs below, so that the new head gets its mark and its place,
        // too.
        const u32 index = m_filled++;
        FrameId id = GetHead(index);
        if (!id) id = FrameCreate(m_frameId, 0, static_cast<i32>(index) + CHILD_HEADS, UiCtlProc<CHead>, m_create.view);
        FrameShow(id, true);
        // Height -1 sets all bits of its field, so the heads get the same height whatever the
        // player has chosen. OnAppearance relies on that when it passes over changes of the
        // height.
        FrameSendMsg(
            id, HEAD_MSG_SET_APPEARANCE,
            m_create.context->MakeChoice(m_create.property, index) | CharCliAppearanceSet(CHAR_APPEARANCE_HEIGHT, -1));
        ShowChoice();
        FrameRestartTimer(m_frameId, TIMER_FILL, INTERVAL_SECONDS);
    }

    void ShowHeads(bool isShown) const {
        for (u32 i = 0; i < m_filled; ++i)
            FrameShow(GetHead(i), isShown);
    }

    void ShowChoice() const {
        const u32 choice = m_create.context->GetChoice(m_create.property);
        for (u32 i = 0; i < m_filled; ++i)
            FrameSendMsg(GetHead(i), HEAD_MSG_SET_SELECTED, i == choice);
        FrameInvalidateLayout(m_frameId);
    }

    void Expand(bool isExpanded) {
        // The page sends this to all four groups whenever the pointer reaches one, so a repeated
        // value is normal and must not start the fade again.
        if (std::exchange(m_isExpanded, isExpanded) == isExpanded) return;
        FrameFade(Child(CHILD_PANEL), isExpanded ? PANEL_CLOSED : 1, isExpanded ? 1 : PANEL_CLOSED, OPEN_SECONDS);
        // OnFrameUpdate hides the heads only after it has moved m_open; when that is still 0 it
        // returns early, and the heads would stay visible.
        if (!isExpanded && !m_open) ShowHeads(false);  // no frame has opened it yet
        if (!isExpanded) return;
        ShowHeads(true);
        Open();
    }
    void Open() {
        if (IsOpen()) FrameSetFocus(m_frameId);  // for the arrow keys
        Fill();
    }

    void OnAppearance(u32 property) {
        // A change of the group's own property moves only the mark. Another one shows on the heads
        // themselves and calls for a Reload, except the height, and the profession, which has its
        // own message for that.
        if (property == m_create.property) return ShowChoice();
        if (property != CHAR_APPEARANCE_HEIGHT && property != CHAR_APPEARANCE_PROFESSION) Reload();
    }
    void Reload() {  // all heads look otherwise now; those that aren't seen come when they are
        // Must come before m_filled is cleared, since ShowHeads reaches just the heads counted
        // there. The size is measured again because the number of choices may have changed.
        ShowHeads(false);
        m_filled = 0;
        FrameInvalidateSize(m_frameId);
        Fill();
    }

    PickerCreate m_create{};
    u32 m_filled = 0;  // heads
    f32 m_open = 0;    // 1: the heads have their whole size
    bool m_isExpanded = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<PICKER_MSG_EXPAND, &CPicker::Expand>(),
                                             UiOn<CR_MSG_APPEARANCE, &CPicker::OnAppearance>(),
                                             UiOn<CR_MSG_SEX, &CPicker::Reload>(),
                                             UiOn<CR_MSG_CHAPTER, &CPicker::Reload>(),
                                             UiOn<CR_MSG_PROFESSION, &CPicker::Reload>(),
                                             UiOn<CR_MSG_STATE, &CPicker::Open>(),
                                             UiOn<FRAME_MSG_UPDATE, &CPicker::OnFrameUpdate>()};
};

// ---- The page: the group under the pointer is open ----

class CCrAppearance : public CUiCtl {
    enum EChild : i32 { CHILD_HAIR_STYLE, CHILD_HAIR_COLOR, CHILD_FACE, CHILD_SKIN_COLOR, CHILDREN };

    void OnFrameCreate(FrameParam createParam) override {
        CrContext* const context = createParam.As<CrContext>();
        // In the order of EChild, as the index serves as the child code.
        const PickerCreate pickers[CHILDREN] = {{context, CHAR_APPEARANCE_HAIR_STYLE, 415, HEAD_VIEW_HAIR},
                                                {context, CHAR_APPEARANCE_HAIR_COLOR, 416, HEAD_VIEW_HAIR},
                                                {context, CHAR_APPEARANCE_FACE, 419, HEAD_VIEW_FACE},
                                                {context, CHAR_APPEARANCE_SKIN_COLOR, 417, HEAD_VIEW_SKIN}};
        for (i32 child = 0; child < CHILDREN; ++child)
            FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, child, UiCtlProc<CPicker>, &pickers[child]);
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        // One group is open from the start, and OnMouseFocus closes a group only when it opens
        // another, so the arrow keys have a group to work on.
        Send(CHILD_HAIR_STYLE, PICKER_MSG_EXPAND, true);
    }

    void OnFrameLayout(const FrameMsgLayout& msg) override {
        constexpr f32 SIDE = 20, TOP = 36, GAP = 40;
        const auto place = [&](i32 upper, i32 lower, bool isRight) {
            // Starts below the top edge and runs downwards; the second group hangs 40 under the
            // first, however many rows that one has.
            f32 y = msg.size.height - TOP;
            for (const i32 child : {upper, lower}) {
                const FrameId id = Child(child);
                const Size2f size = FrameMeasure(id, {});
                y -= size.height;
                FrameSetRect(id, {isRight ? msg.size.width - size.width - SIDE : SIDE, y}, size);
                y -= GAP;
            }
        };
        place(CHILD_HAIR_STYLE, CHILD_HAIR_COLOR, false);
        place(CHILD_FACE, CHILD_SKIN_COLOR, true);
    }

    void OnMouseFocus(const FrameMsgMouseFocus& focus) {
        const auto isIn = [&](i32 child) { return focus.newId && FrameIsDescendant(Child(child), focus.newId); };
        i32 hovered = 0;
        // Ends at CHILDREN when the pointer is over none of the groups. The loop below then does
        // nothing, and the last group stays open.
        while (hovered < CHILDREN && !isIn(hovered))
            ++hovered;
        for (i32 child = 0; hovered < CHILDREN && child < CHILDREN; ++child)
            Send(child, PICKER_MSG_EXPAND, child == hovered);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_MOUSE_FOCUS, &CCrAppearance::OnMouseFocus>()};
};

}  // namespace

u32 CrAppearanceProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCrAppearance>(hdr, msg, out);
}

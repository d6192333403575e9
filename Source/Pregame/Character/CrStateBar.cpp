/*
 * Draws the row of tabs for the steps of character creation and lets the player jump between them
 * by clicking. A click only sets the state in CrContext; the row changes when CR_MSG_STATE comes
 * back and Update passes the current state to each tab. The tabs then measure themselves anew,
 * since the current one is widened by its name, and the row centres them. Update also picks the
 * camera of the preview scene that belongs to the step.
 */
#include <utility>

#include "Frame/Controls/CtlText.h"
#include "Frame/FrApi.h"
#include "Pregame/Character/CrPages.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiApi.h"
#include "Ui/Core/UiArt.h"
#include "Ui/Core/UiCtl.h"

namespace {

constexpr f32 TAB_SIZE = 32;
constexpr u32 TAB_MSG_SET_STATE = FRAME_MSG_EX;  // value: the current one

// Shared by all tabs: filled by Register before the first tab is drawn, released by Unregister.
HFrameImageList s_images;
constexpr u32 IMAGE_DONE = 1, IMAGE_TAB = 2;

// ---- A tab: its name when the player is there, else a sign ----

class CStateTab : public CUiCtl {
    static constexpr i32 CHILD_LABEL = 1;

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_STATES[CREATE_STATES] = {TEXT_CREATE_CAMPAIGN, 349, 351, 346, 347, 350};
        // The create parameter is the state this tab stands for. It indexes TEXT_STATES, so it
        // must be below CREATE_STATES.
        m_state = createParam.Value();
        ASSERT(m_state < CREATE_STATES);
        const FrameId labelFrame =
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_LABEL, CtlTextProc, TextEncodeId(TEXT_STATES[m_state]));
        FrameSetTextStyle(labelFrame, TEXT_STYLE_HEADER_2);
        // Hidden until SetState finds that this tab is the current one.
        FrameShow(labelFrame, false);
    }

    void OnFrameMeasure(const FrameMsgMeasure& msg) override {
        constexpr f32 MARGIN = 32;
        *msg.size = {TAB_SIZE, TAB_SIZE};
        // With a label 100 wide the current tab measures 32 + 100 + 32 = 164; the others stay at
        // 32 by 32.
        if (IsCurrent()) msg.size->width += FrameMeasure(GetLabel(), {}).width + MARGIN;
    }

    void OnFrameLayout(const FrameMsgLayout& msg) override {
        // Centred even while hidden, so the label is in place when it is shown.
        const Size2f label = FrameMeasure(GetLabel(), {});
        FrameMove(GetLabel(), {(msg.size.width - label.width) / 2, (msg.size.height - label.height) / 2});
        Redraw();
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr u32 FILE_BAND = 164469;
        const Coord2f middle{draw.size.width / 2, draw.size.height / 2};
        // A square of TAB_SIZE around the middle, whatever size the tab was given.
        const Rect4f icon{middle.x - TAB_SIZE / 2, middle.y - TAB_SIZE / 2, middle.x + TAB_SIZE / 2,
                          middle.y + TAB_SIZE / 2};
        // The current tab has a band behind its name and no sign, so it leaves before the images.
        if (IsCurrent()) {
            if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
                UiAddBorder(m_frameId, draw.frameRect, FILE_BAND, {512, 32}, FRAME_BACKGROUND_LAYER);
            return;
        }
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            FrameAddImage(m_frameId, icon, s_images, IMAGE_TAB, FRAME_BACKGROUND_LAYER);
        // Marks the steps before the current one: at CREATE_STATE_SEX (2) tabs 0 and 1 get the
        // sign, 3 to 5 do not. It goes by order alone, not by whether a choice was made there.
        if (UiIsLayer(draw, FRAME_BORDER_LAYER) && m_state < m_current)
            FrameAddImage(m_frameId, icon, s_images, IMAGE_DONE, FRAME_BORDER_LAYER);
    }

    void SetState(u32 current) {
        m_current = current;
        FrameShow(GetLabel(), IsCurrent());
        // Becoming current or ceasing to be so changes the width, so a redraw alone would leave
        // the old size in the row.
        FrameInvalidateSize(m_frameId);
        Redraw();
    }
    bool IsCurrent() const { return m_state == m_current; }
    FrameId GetLabel() const {
        const FrameId labelFrame = Child(CHILD_LABEL);
        ASSERT(labelFrame);
        return labelFrame;
    }

    u32 m_state = 0;
    // No tab has this value, so none is current before the first TAB_MSG_SET_STATE.
    u32 m_current = CREATE_STATES;

public:
    static void Register() {
        constexpr u32 FILE_SIGNS = 144533;
        // A second Register without Unregister between them would lose the handle of the first
        // images.
        ASSERT(!s_images);
        s_images = UiCutImages(FILE_SIGNS, {64, 64}, {32, 32}, 4);
    }
    static void Unregister() { HandleClose(std::exchange(s_images, {})); }
    static constexpr UiHandler HANDLERS[] = {UiOn<TAB_MSG_SET_STATE, &CStateTab::SetState>()};
};

// ---- The row ----

class CStateBar : public CUiCtl {
    void OnFrameCreate(FrameParam createParam) override {
        m_context = createParam.As<CrContext>();
        // The child code is the state itself. GetTab and OnFrameNotify rely on this to get from
        // one to the other.
        for (u32 state = 0; state < CREATE_STATES; ++state)
            FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, static_cast<i32>(state), UiCtlProc<CStateTab>, state);
        FrameSetLayer(m_frameId, 1);
        // Needs all the tabs, as it sends to each of them.
        Update();
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER)) UiArtAddBanner(m_frameId, draw.size, FRAME_BACKGROUND_LAYER);
    }

    void OnFrameLayout(const FrameMsgLayout& msg) override {
        // The sizes are measured first because the total width decides where the row starts. In a
        // bar 600 wide, five tabs of 32 and one of 164 take 324, so the first begins at 138.
        Size2f sizes[CREATE_STATES];
        f32 width = 0;
        for (u32 state = 0; state < CREATE_STATES; ++state) {
            sizes[state] = FrameMeasure(GetTab(state), {});
            width += sizes[state].width;
        }
        f32 x = (msg.size.width - width) / 2;
        for (u32 state = 0; state < CREATE_STATES; x += sizes[state++].width)
            FrameSetRect(GetTab(state), {x, (msg.size.height - sizes[state].height) / 2}, sizes[state]);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // The parameter is a mouse message only for this notification, so the id has to be tested
        // first. Buttons other than 0 are ignored.
        if (notify.notifyId != FRAME_NOTIFY_MOUSE_DOWN || notify.param.As<const FrameMsgMouse>()->button) return;
        UiPlaySound(CR_SOUND_CLICK);
        m_context->SetState(static_cast<u32>(notify.childCode));
    }

    FrameId GetTab(u32 state) const {
        const FrameId stateFrame = Child(static_cast<i32>(state));
        ASSERT(stateFrame);
        return stateFrame;
    }

    // Once the character has been seen close by, the camera never goes back to where it was before.
    void Update() {
        const u32 current = m_context->GetState();
        // The context starts with CREATE_STATES, meaning no step yet. That value would read past
        // the end of CAMERAS.
        if (current >= CREATE_STATES) return;
        for (u32 state = 0; state < CREATE_STATES; ++state)
            FrameSendMsg(GetTab(state), TAB_MSG_SET_STATE, current);
        FrameInvalidateLayout(m_frameId);
        constexpr u32 CAMERAS[CREATE_STATES] = {PREGAME_CAMERA_LOGIN, PREGAME_CAMERA_LOGIN, PREGAME_CAMERA_LOGIN,
                                                PREGAME_CAMERA_CLOSE, PREGAME_CAMERA_TURN,  PREGAME_CAMERA_SELECT};
        u32 camera = CAMERAS[current];
        // Stays set for the life of the bar. Going from appearance back to sex therefore gives
        // PREGAME_CAMERA_SELECT, where the first visit to sex gave PREGAME_CAMERA_LOGIN.
        m_wasSeen |= camera != PREGAME_CAMERA_LOGIN;
        if (m_wasSeen && camera == PREGAME_CAMERA_LOGIN) camera = PREGAME_CAMERA_SELECT;
        FrameSendMsg(m_context->GetPreviewFrame(), PREGAME_MSG_SET_CAMERA_MODE, camera);
    }

    CrContext* m_context = nullptr;
    bool m_wasSeen = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<CR_MSG_STATE, &CStateBar::Update>(),
                                             UiOn<CR_MSG_PROFESSION, &CStateBar::Update>()};
};

}  // namespace

u32 CrStateBarProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStateBar>(hdr, msg, out);
}

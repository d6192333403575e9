/*
 * Shows the use of a skill as an icon and a bar that fills by itself at a fixed rate. Usually the
 * owner sets the skill and starts the bar with a duration; when the bar reaches its end, the owner
 * is notified, but the look doesn't change yet. Only the messages for completion or interruption
 * change the skin and lay flashes over the icon. The flashes are separate child frames that fade
 * in, fade out and destroy themselves.
 */
#include "Windows/Skill/GmCtlSkProgress.h"

#include <cmath>
#include <utility>

#include "Text/ConstSkill.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlProgress.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Skill/GmCtlSkImage.h"
#include "Windows/Skill/GmTipSkill.h"

namespace {

enum EChild : i32 { CHILD_ICON, CHILD_FLASH_DONE, CHILD_FLASH_BROKEN, CHILD_GLOW_BROKEN, CHILD_BAR };
enum ESkin : u32 { SKIN_INTERRUPTED = 0, SKIN_COMPLETED = 2, SKIN_RUNNING = 3 };

// Each flash has its own child code, so different ones can be shown together, and its layer puts
// it above the icon on layer 1.
struct Flash {
    EChild child;
    i32 layer;
    u32 fileId;
    f32 fadeInSeconds;
    f32 opacity;
    f32 fadeOutSeconds;
};
constexpr Flash FLASH_DONE{CHILD_FLASH_DONE, 4, 155927, 0.2f, 0.8f, 1.1f};
constexpr Flash FLASH_BROKEN{CHILD_FLASH_BROKEN, 3, 155929, 0.2f, 1, 0.7f};
constexpr Flash GLOW_BROKEN{CHILD_GLOW_BROKEN, 2, 155931, 1.3f, 0.7f, 2.5f};

// A border of light that comes and goes. The create parameter is one of the flashes above.
class CFlash : public CUiCtl {
    void OnFrameCreate(FrameParam createParam) override {
        // Keeps the pointer and not a copy, so the flash passed in must outlive this frame, as the
        // constants above do.
        m_flash = createParam.As<const Flash>();
        FrameFade(m_frameId, 0, m_flash->opacity, m_flash->fadeInSeconds, FRAME_FADE_FROM_SOURCE);
        // Fires when the fade to full opacity is due to end, and so starts the way out.
        FrameSetTimer(m_frameId, 0, m_flash->fadeInSeconds);
    }
    void OnFrameTimer(const FrameMsgTimer&) override {
        // Starts from the opacity reached so far, which avoids a jump. The flag removes the frame
        // at the end, so nobody has to clean up after a flash.
        FrameFade(m_frameId, FrameGetOpacity(m_frameId), 0, m_flash->fadeOutSeconds, FRAME_FADE_DESTROY);
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (!UiIsLayer(draw, FRAME_IMAGE_LAYER)) return;
        FrameAddArtBorder(m_frameId, draw.clientRect, {8, 4, 8, 4}, ConstFileName(m_flash->fileId), {16, 16},
                          GR_TEXOP_ADD_ALPHA, 0, FRAME_IMAGE_LAYER);
    }

    const Flash* m_flash = nullptr;
};

class CSkProgress : public CUiCtl {
    // Makes one step of the bar a millisecond.
    static constexpr f32 STEPS_A_SECOND = 1000;
    // Limits the bar to 3,600,000 steps, well within a u32.
    static constexpr f32 LONGEST_SECONDS = 3600;
    static constexpr f32 WIDE_ASPECT = 1.2f;  // from which on the bar lies beside the icon
    void OnFrameCreate(FrameParam) override {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        // With this style m_iconId stays 0, which the layout, the flashes and the tip all check.
        if (!FrameTestStyles(m_frameId, GM_CTL_SKILL_PROGRESS_STYLE_NO_ICON)) {
            m_iconId = FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_ICON, GmCtlSkImageProc);
            FrameSetLayer(m_iconId, 1);
        }
        m_barId = UiCreatePassive(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_BAR, UiCtlProgressActionProc);
        FrameSendMsg(m_barId, UI_PROGRESS_ACTION_MSG_SET_SKIN, SKIN_RUNNING);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId == FRAME_NOTIFY_MOUSE_DOWN)
            FrameNotify(m_frameId, GM_CTL_SKILL_PROGRESS_NOTIFY_MOUSE_DOWN, notify.param, notify.data);
        else if (notify.childCode == CHILD_BAR && notify.notifyId == CTL_PROGRESS_NOTIFY_END)
            FrameNotify(m_frameId, GM_CTL_SKILL_PROGRESS_NOTIFY_FULL);
    }
    // Heights count upward here, so a middle below half the screen's height means the lower half,
    // where the bar goes above the icon. The layout is invalidated only when the side changes, not
    // on every move.
    void OnFrameRectChanged(const FrameMsgRect& rect) override {
        const Coord2f middle = FrameMapPoint(m_frameId, {rect.size.width / 2, rect.size.height / 2}, FRAME_ROOT);
        const bool isLow = middle.y < FrameGetScreenSize().height / 2;
        if (std::exchange(m_isBarAbove, isLow) != isLow) FrameInvalidateLayout(m_frameId);
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const auto [width, height] = layout.size;
        // Without an icon the side is 0, and in the wide shape the bar then gets the whole width.
        const f32 side = m_iconId ? std::min(width, height) : 0;
        const Coord2f iconAt{0, height - side};
        // The flashes cover exactly the icon. Those not present at the moment have no id and are
        // skipped.
        for (const i32 child : {CHILD_ICON, CHILD_FLASH_DONE, CHILD_FLASH_BROKEN, CHILD_GLOW_BROKEN})
            if (const FrameId id = Child(child)) FrameSetRect(id, iconAt, {side, side});

        const f32 barHeight = FrameMeasure(m_barId, {}).height;
        // In the narrow shape the bar lies outside the icon's square: with a frame of 40 by 40 and
        // a bar 12 high, it starts at 40 when above and at -12 when below.
        Coord2f barAt{0, m_isBarAbove ? height : iconAt.y - barHeight};
        Size2f bar{side, barHeight};
        // A frame of 200 by 40 is wide, since 200 is at least 48. A bar 12 high then gets a width
        // of 160 and starts at 40, 14, centered beside the icon.
        if (width >= WIDE_ASPECT * height) {
            bar = {width - side, std::min(barHeight, height)};
            barAt = {side, (height - bar.height) / 2};
        }
        FrameSetRect(m_barId, barAt, bar);
        if (!m_iconId) return;
        // Moves the tip past the bar so that it doesn't cover it. In the narrow example the offset
        // is 40 + 12 = 52 when the bar is above and -12 when it is below.
        FrameSetTipPlacement(m_iconId, FRAME_TIP_LEFT | FRAME_TIP_BOTTOM,
                             FRAME_TIP_LEFT | (m_isBarAbove ? FRAME_TIP_BOTTOM : FRAME_TIP_TOP),
                             barAt - iconAt + Coord2f{0, m_isBarAbove ? barHeight : 0});
    }

    // Gives the bar a single step that is already taken, so it looks full although Start never
    // ran.
    void CompleteAtOnce() const {
        CtlProgressSetMax(m_barId, 1);
        CtlProgressSetValue(m_barId, 1);
        Complete();
    }
    void Complete() const {
        AddFlash(FLASH_DONE);
        FrameSendMsg(m_barId, UI_PROGRESS_ACTION_MSG_SET_SKIN, SKIN_COMPLETED);
        FrameSendMsg(m_barId, UI_PROGRESS_ACTION_MSG_GLOW);
    }
    void Interrupt() const {
        // Stops the filling, so the bar stays where the skill was broken off.
        CtlProgressSetIncrementsPerSecond(m_barId, 0);
        AddFlash(FLASH_BROKEN);
        AddFlash(GLOW_BROKEN);
        FrameSendMsg(m_barId, UI_PROGRESS_ACTION_MSG_SET_SKIN, SKIN_INTERRUPTED);
        FrameSendMsg(m_barId, UI_PROGRESS_ACTION_MSG_GLOW_FAILED);
    }
    u32 GetSkill() const { return m_skillId; }
    void SetSkill(u32 skillId) {
        // Setting the same skill again does nothing. As m_skillId begins at 0, a first call with 0
        // has no effect either.
        if (std::exchange(m_skillId, skillId) == skillId) return;
        if (m_iconId) {
            FrameSendMsg(m_iconId, GM_CTL_SKILL_IMAGE_MSG_SET_SKILL, skillId);
            GmTipSkillSet(m_iconId, {.skillId = skillId, .powerType = TIP_SKILL_POWER_RANGE});
        }
        CtlProgressSetCodedText(m_barId, TextEncodeId(ConstSkillGetData(skillId).name));
    }
    void Start(f32 seconds) const {
        // The limit is applied before the conversion to whole steps, and rounding up keeps even
        // the shortest time at one step or more: 1.5 seconds give 1500. Zero or a negative time
        // gives 1, so the maximum is never 0.
        const f32 steps = seconds > 0 ? std::ceil(std::min(seconds, LONGEST_SECONDS) * STEPS_A_SECOND) : 1;
        CtlProgressSetMax(m_barId, static_cast<u32>(steps));
        CtlProgressSetValue(m_barId, 0);
        CtlProgressSetIncrementsPerSecond(m_barId, STEPS_A_SECOND);
        // Takes back the skin that an earlier completion or interruption left.
        FrameSendMsg(m_barId, UI_PROGRESS_ACTION_MSG_SET_SKIN, SKIN_RUNNING);
    }
    void AddFlash(const Flash& flash) const {
        if (!m_iconId) return;
        // Removes a flash of the same kind that is still fading, so that its child code is free
        // and the new one starts from the beginning.
        UiDestroyChild(m_frameId, flash.child);
        UiCreatePassive(m_frameId, FRAME_STYLE_PARENT_LAYOUT, flash.child, UiCtlProc<CFlash>, &flash, flash.layer);
    }

    FrameId m_iconId = 0;  // or none
    FrameId m_barId = 0;
    u32 m_skillId = 0;
    // Set from the position on the screen and read by the layout.
    bool m_isBarAbove = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<GM_CTL_SKILL_PROGRESS_MSG_INSTANT, &CSkProgress::CompleteAtOnce>(),
                                             UiOn<GM_CTL_SKILL_PROGRESS_MSG_COMPLETE, &CSkProgress::Complete>(),
                                             UiOn<GM_CTL_SKILL_PROGRESS_MSG_INTERRUPT, &CSkProgress::Interrupt>(),
                                             UiOn<GM_CTL_SKILL_PROGRESS_MSG_GET_SKILL, &CSkProgress::GetSkill>(),
                                             UiOn<GM_CTL_SKILL_PROGRESS_MSG_SET_SKILL, &CSkProgress::SetSkill>(),
                                             UiOn<GM_CTL_SKILL_PROGRESS_MSG_START, &CSkProgress::Start>()};
};

}  // namespace

u32 GmCtlSkProgressProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CSkProgress>(hdr, msg, out);
}

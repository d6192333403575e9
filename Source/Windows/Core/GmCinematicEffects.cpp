/*
 * Shows what lies over the world during a cinematic: black bars, a colour fade, title, subtitle,
 * skip button and vote count. Messages reach the handlers through the table at the end of the
 * class, and these create, replace or destroy child frames. Which children exist is most of the
 * state, so the handlers look a child up before they use it. A new child invalidates the layout,
 * and OnFrameLayout then places the bars and texts by the height from GmCinematicGetBarInsets.
 */
#include "Windows/Core/GmCinematicEffects.h"

#include <algorithm>

#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Cinematic/CinematicCli.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Text/ConstFont.h"
#include "Text/ConstKey.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiInput.h"
#include "Windows/Hud/GmLabel.h"

namespace {

// Each code stands for at most one child, as ReplaceChild removes the old one before it creates
// another.
enum EChild : i32 {
    CHILD_BUTTON_SKIP,
    CHILD_IMAGE_BAR_BOTTOM,
    CHILD_IMAGE_BAR_TOP,
    CHILD_IMAGE_FADE,
    CHILD_LABEL,
    CHILD_TEXT_SKIP_COUNT,
    CHILD_TEXT_SUBTITLE,
};
enum ELayer : i32 { LAYER_FADE = -1, LAYER_BARS = 1, LAYER_TEXTS = 2 };

constexpr u32 TIMER_SUBTITLE = 0;
constexpr u32 KEY_TOGGLE_BARS = 'B';  // of game masters
constexpr GrColor BLACK = 0xFF000000;

f32 ToSeconds(u32 ms) {
    return static_cast<f32>(ms) / 1000;
}

class CSkipButton : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = UiCtlBtnProc;
    static constexpr u32 STYLES = CTL_BTN_STYLE_ASPECT_4_5 | CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_KEY_9;

private:
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        // The icon is a little taller than the button and stands to the left of it, outside its
        // box: for a height of 20 it is 25 high and starts at -2.5, which centres it.
        const f32 side = 1.25f * draw.size.height, bottom = (draw.size.height - side) / 2;
        if (UiIsLayer(draw, FRAME_BOX_LAYER) && FrameIsGamepadActive())
            UiInputAddIcon(m_frameId, {-2 * side, bottom, -side, bottom + side}, UiInputGetCommandIcon(CONST_KEY_CLOSE),
                           FRAME_BOX_LAYER);
    }

public:
    // The icon depends on whether a gamepad is in use, so a change of mode has to redraw the
    // button.
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_GAMEPAD_MODE, &CSkipButton::Redraw>()};
};

class CGmCinematicEffects : public CUiCtl {
    void DestroyChild(EChild code) const {
        if (const FrameId id = Child(code)) FrameDestroy(id);
    }

    FrameId ReplaceChild(EChild code, u32 styles, ELayer layer, FrameMsgProc proc, FrameParam createParam = {}) const {
        DestroyChild(code);
        const FrameId id = FrameCreate(m_frameId, styles | FRAME_STYLE_PARENT_LAYOUT, code, proc, createParam);
        FrameSetLayer(id, layer);
        FrameInvalidateLayout(m_frameId);
        return id;
    }

    static void Paint(FrameId imageId, GrColor color, u32 texOp) {
        const HGrTexture texture = GrBuildColorTexture(color);
        const u32 flags = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;
        const HGrMaterial material =
            GrMaterialCreate(1, &texture, &texOp, &flags, nullptr, nullptr, GR_MATERIAL_FLAT, GR_SORT_PLAIN);
        CtlImgSetImage(imageId, material, {}, {1, 1}, {});
        // Our own handles are released only after the image has been given the material.
        HandleClose(material);
        HandleClose(texture);
    }

    void RegisterKeys() const {
        // This runs again whenever the player's flags change. Clearing first avoids registering
        // the key twice and takes it away along with the privilege.
        FrameUnregisterKeys(m_frameId);
        if (MissionCliIsPrivileged())
            FrameRegisterKey(m_frameId, KEY_TOGGLE_BARS, FRAME_KEY_PRIORITY | FRAME_KEY_CTRL | FRAME_KEY_SHIFT);
    }

    void OnBars(const u32& isOn) const { GmCinematicSetBars(isOn); }
    void GmCinematicSetBars(bool on) const {
        for (const EChild code : {CHILD_IMAGE_BAR_BOTTOM, CHILD_IMAGE_BAR_TOP}) {
            if (on)
                Paint(ReplaceChild(code, 0, LAYER_BARS, CtlImgProc), BLACK, GR_TEXOP_BLEND);
            else
                DestroyChild(code);
        }
    }

    void GmCinematicFadeToColor(const UiMsgCinematicFadeOut& fade) const {
        FrameId id = Child(CHILD_IMAGE_FADE);
        // An image that is still there is painted anew, so fades don't pile up. A new one starts
        // out invisible, so that it doesn't flash before the fade begins.
        if (!id) {
            id = ReplaceChild(CHILD_IMAGE_FADE, FRAME_STYLE_FILL, LAYER_FADE, CtlImgProc);
            FrameSetOpacity(id, 0);
        }
        Paint(id, fade.color, fade.texOp);
        if (fade.seconds > 0)
            FrameFade(id, 0, 1, fade.seconds);
        else
            FrameFade(id, 1, 1, 0, FRAME_FADE_FROM_SOURCE);
    }

    // Zero seconds take the branch that makes the image opaque at once.
    void BlackOut() const { GmCinematicFadeToColor({0, BLACK, GR_TEXOP_BLEND}); }

    // Without a fade image there is nothing to uncover, so the message is ignored.
    void FadeIn(const f32& seconds) const {
        if (const FrameId id = Child(CHILD_IMAGE_FADE))
            FrameFade(id, 1, 0, std::max(0.0f, seconds), FRAME_FADE_DESTROY);
    }

    void Start(const u32& isClear) {
        constexpr u32 TEXT_SKIP = 755;
        // Kept for End, which must know whether the waiting label is there to be removed.
        m_isBlack = !isClear;
        ReplaceChild(CHILD_BUTTON_SKIP, 0, LAYER_TEXTS, UiCtlProc<CSkipButton>, TextEncodeId(TEXT_SKIP));
        // Stays hidden until ShowVotes reports the first vote.
        ReplaceChild(CHILD_TEXT_SKIP_COUNT, FRAME_STYLE_HIDDEN, LAYER_TEXTS, CtlTextProc);
        GmCinematicSetBars(true);
        if (!m_isBlack) return;
        BlackOut();
        constexpr u32 TEXT_PLEASE_WAIT = 47340, TEXT_ABOUT_TO_BEGIN = 47341;
        // Longer than a cinematic should last, over 80 minutes; End takes the label away.
        constexpr f32 UNTIL_THE_END = 5000;
        ShowLabel(TextEncodeId(TEXT_PLEASE_WAIT), TextEncodeId(TEXT_ABOUT_TO_BEGIN), UNTIL_THE_END);
    }

    void ShowTitle(const UiMsgCinematicTitle& title) const {
        ShowLabel(title.title, title.subtitle, ToSeconds(title.ms));
    }
    void ShowLabel(const char16_t* title, const char16_t* subtitle, f32 seconds) const {
        GmLabelShow(m_frameId, CHILD_LABEL, {title, subtitle, false, seconds, 0xFFFFFFFF});
    }

    void End() const {
        constexpr f32 FADE_SECONDS = 0.5f;
        for (const EChild code : {CHILD_BUTTON_SKIP, CHILD_TEXT_SKIP_COUNT, CHILD_TEXT_SUBTITLE})
            DestroyChild(code);
        GmCinematicSetBars(false);
        FadeIn(FADE_SECONDS);
        // After a clear start the label can only be a title, which may run out its own time.
        if (m_isBlack) DestroyChild(CHILD_LABEL);
    }

    // Serves both the message and a click. The button stays visible but dead until Start puts a
    // new one in its place.
    void DisableSkip() const {
        if (const FrameId id = Child(CHILD_BUTTON_SKIP)) FrameEnable(id, false);
    }

    void ShowVotes(const UiMsgCinematicVotes& votes) const {
        constexpr u32 TEXT_VOTES = 756;
        const FrameId id = Child(CHILD_TEXT_SKIP_COUNT);
        // The text exists only from Start to End, so votes that arrive outside that time are
        // dropped.
        if (!id) return;
        CtlTextSetCodedText(id, TextEncodeIdArgs(TEXT_VOTES, {{TEXT_NUM1, votes.votes}, {TEXT_NUM2, votes.total}}));
        // A count of 0 hides the text again.
        FrameShow(id, votes.votes);
    }

    void ShowSubtitle(const UiMsgCinematicSubtitle& subtitle) const {
        const FrameId id = ReplaceChild(CHILD_TEXT_SUBTITLE, 0, LAYER_TEXTS, CtlTextMlProc, subtitle.text);
        FrameSetTextStyle(id, TEXT_STYLE_CINECAPTION);
        CtlTextMlSetFlags(id, GR_TEXT_SHADOW_DOWN_RIGHT);
        // Restarted for each subtitle, so that the time left from the last one doesn't cut the new
        // one short. If End removes the subtitle first, the timer finds no child and does nothing.
        FrameRestartTimer(m_frameId, TIMER_SUBTITLE, ToSeconds(subtitle.ms));
    }

    void OnFrameCreate(FrameParam) override {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        RegisterKeys();
        // Covers the screen from the very first frame, before a Start message arrives.
        if (FrameTestStyles(m_frameId, GM_CINEMATIC_STYLE_BLACK)) BlackOut();
    }

    void OnFrameKeyDown(const FrameMsgKey& key) override {
        // The top bar stands for both, since they are created and destroyed together.
        if (key.key == KEY_TOGGLE_BARS && MissionCliIsPrivileged()) GmCinematicSetBars(!Child(CHILD_IMAGE_BAR_TOP));
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_BUTTON_SKIP || notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        // Disabled before the request goes out, so that a second click doesn't send another.
        DisableSkip();
        CinematicCliRequestSkip();
    }

    void OnFrameTimer(const FrameMsgTimer&) override { DestroyChild(CHILD_TEXT_SUBTITLE); }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = measure.maxSize; }

    // Here y grows upwards, so the bottom bar lies at 0. The subtitle goes into the bottom bar
    // beside the skip button, the vote count into the top one.
    void OnFrameLayout(const FrameMsgLayout&) override {
        constexpr f32 SUBTITLE_SHARE = 0.8f;
        const auto [width, height] = FrameGetScreenSize();
        const f32 bar = GmCinematicGetBarInsets().top;
        if (const FrameId id = Child(CHILD_IMAGE_BAR_BOTTOM)) FrameSetRect(id, {0, 0}, {width, bar});
        if (const FrameId id = Child(CHILD_IMAGE_BAR_TOP)) FrameSetRect(id, {0, height - bar}, {width, bar});
        f32 beside = 0;  // the subtitle, which stands in the middle
        if (const FrameId id = Child(CHILD_BUTTON_SKIP)) {
            const Size2f size = FrameMeasure(id, {width, bar});
            // Room on both sides, because the subtitle is centred. On a screen 1000 wide, a button
            // of 100 by 20 starts at 890 and beside is 240; the subtitle gets at most 760 and ends
            // at 880, clear of the button.
            beside = 2 * (size.width + size.height);
            FrameSetRect(id, {width - size.width - size.height / 2, (bar - size.height) / 2}, size);
        }
        // Places a child around the middle of the screen and the height y, or does nothing if it
        // doesn't exist.
        const auto centre = [&](EChild code, f32 maxWidth, f32 y) {
            const FrameId id = Child(code);
            if (!id) return;
            const Size2f size = FrameMeasure(id, {maxWidth, 0});
            FrameSetRect(id, {(FrameGetScreenSize().width - size.width) / 2, y - size.height / 2}, size);
        };
        centre(CHILD_TEXT_SKIP_COUNT, width, height - bar / 2);
        centre(CHILD_TEXT_SUBTITLE, std::min(SUBTITLE_SHARE * width, width - beside), bar / 2);
    }

    bool m_isBlack = false;  // it began so, under a label that stays until its end

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<UI_MSG_CINEMATIC_VOTES, &CGmCinematicEffects::ShowVotes>(),
        UiOn<UI_MSG_CINEMATIC_START, &CGmCinematicEffects::Start>(),
        UiOn<UI_MSG_CINEMATIC_SUBTITLE, &CGmCinematicEffects::ShowSubtitle>(),
        UiOn<UI_MSG_CINEMATIC_TITLE, &CGmCinematicEffects::ShowTitle>(),
        UiOn<UI_MSG_CINEMATIC_BARS, &CGmCinematicEffects::OnBars>(),
        UiOn<UI_MSG_CINEMATIC_END, &CGmCinematicEffects::End>(),
        UiOn<UI_MSG_CINEMATIC_SKIP_DISABLE, &CGmCinematicEffects::DisableSkip>(),
        UiOn<UI_MSG_CINEMATIC_FADE_IN, &CGmCinematicEffects::FadeIn>(),
        UiOn<UI_MSG_CINEMATIC_FADE_OUT, &CGmCinematicEffects::GmCinematicFadeToColor>(),
        UiOn<UI_MSG_PLAYER_FLAGS_CHANGED, &CGmCinematicEffects::RegisterKeys>()};
};

}  // namespace

u32 GmCinematicEffectsProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmCinematicEffects>(hdr, msg, out);
}

Rect4f GmCinematicGetBarInsets() {
    constexpr f32 FILM_ASPECT = 1.85f;
    const auto [width, height] = FrameGetScreenSize();
    // Leaves a picture of the film's aspect between the bars, which together take at least an
    // eighth and at most half of the height. A screen of 1024 by 768 gets two bars of about 107.
    // At 1920 by 1080 only 42 would be needed in all, so the lower bound applies and each bar is
    // 67.5.
    const f32 bar = std::clamp(height - width / FILM_ASPECT, height / 8, height / 2) / 2;
    return {0, bar, 0, bar};
}

/*
 * Shows an explaining text beside a picture or a skill icon as a transient frame. Creation picks
 * the text and the picture for the active way to play and makes one child for each that exists.
 * The size of the icon then drives both measuring and arranging: it takes a strip at one side, and
 * the text gets the rest. When the frame crosses into the other half of the screen, the strip
 * changes sides.
 */
#include "GameView/GmHint.h"

#include <algorithm>

#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/UiMsg.h"
#include "Net/NetCli.h"
#include "Text/ConstFont.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiMapPicture.h"
#include "Windows/Core/GmApi.h"
#include "Windows/Hud/GmTransient.h"
#include "Windows/Skill/GmCtlSkImage.h"

namespace {

constexpr f32 GAP = 4;

// Of what a hint has for the three ways to play, the most special one that is there.
template <class T>
T Choose(T normal, T handheld, T gamepad) {
    // Null or 0 means that a variant is missing, and the search falls through to the next: on a
    // Steam Deck with an active gamepad, {a, b, null} gives b. The normal one is returned even if
    // it is null.
    if (gamepad && FrameIsGamepadActive()) return gamepad;
    return handheld && GcPlatformIsSteamDeck() ? handheld : normal;
}

class CGmHint : public CGmTransient {
    enum EChild : i32 { CHILD_TEXT, CHILD_PICTURE, CHILD_SKILL };

    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        const auto& hint = *createParam.As<const UiMsgHint>();
        m_hint = hint.hint;
        FrameSetTextStyle(m_frameId, TEXT_STYLE_HEADER_1);
        if (hint.ms) SetDuration(static_cast<f32>(hint.ms) / 1000);
        CreateIcon(Choose(hint.pictures[0], hint.pictures[1], hint.pictures[2]));
        if (const char16_t* const text = Choose(hint.text, hint.textHandheld, hint.textGamepad))
            FrameSetMouseFlags(FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_TEXT, CtlTextMlProc, text), 0,
                               FRAME_ALL_FLAGS);
    }

    void CreateIcon(u32 fileId) {
        constexpr f32 PICTURE_SIDE = 96, SKILL_SIDE = 64;
        // Hints 6 to 13 stand for skill slots 0 to 7, and for them the skill wins over a picture
        // that was given as well.
        if (m_hint >= GM_HINT_SKILL_FIRST && m_hint < GM_HINT_SKILL_TERM) {
            // Stays 0 if no agent is controlled; the image is created all the same.
            u32 skill = 0, copy;
            if (const u32 agentId = CharCliAgentGetControlled())
                CharCliSkillBarGetSkill(agentId, m_hint - GM_HINT_SKILL_FIRST, &skill, &copy);
            m_iconId = FrameCreate(m_frameId, 0, CHILD_SKILL, GmCtlSkImageProc);
            m_iconSide = SKILL_SIDE;
            FrameSendMsg(m_iconId, GM_CTL_SKILL_IMAGE_MSG_SET_SKILL, skill);
            FrameSetMouseFlags(m_iconId, 0, FRAME_ALL_FLAGS);
        } else if (fileId) {
            const CtlImgImage image{UiMapPictureMaterial(fileId), {1, 1}, {}, {PICTURE_SIDE, PICTURE_SIDE}};
            m_iconId = FrameCreate(m_frameId, CTL_IMG_STYLE_FIT, CHILD_PICTURE, CtlImgProc, &image);
            m_iconSide = PICTURE_SIDE;
            // Comes after FrameCreate, because the control is created from this material.
            HandleClose(image.material);
        }
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_TEXT || notify.notifyId != CTL_TEXT_ML_NOTIFY_DECODED) return;
        TArray<char16_t> text;
        CtlTextMlGetText(notify.frameId, &text);
        SetDuration(GmTextWidthEstimate(text.IsEmpty() ? u"" : text.Data()));
    }

    void OnShow() override {
        FrameBroadcastMsg(UI_MSG_HINT_SHOWN, m_hint);
        FrameActivate(m_frameId);
    }

    // The picture keeps to the nearer edge of the screen.
    void OnFrameRectChanged(const FrameMsgRect& rect) override {
        const bool isLeft = UiPlacementIsInLeftHalf(m_frameId, rect);
        // Stores the new side and compares it with the old one, so moves within one half cost no
        // new layout.
        if (std::exchange(m_isLeft, isLeft) != isLeft) FrameInvalidateLayout(m_frameId);
    }

    // With the gap, 100 for a picture, 68 for a skill, and 0 without an icon, which leaves the
    // text the full width.
    f32 GetIconWidth() const { return m_iconId ? m_iconSide + GAP : 0; }

    void Arrange(CUiRoom& room) override {
        const u32 side = m_isLeft ? FRAME_MARGIN_LEFT : FRAME_MARGIN_RIGHT;
        // At most one of these two exists, as CreateIcon makes one or the other.
        for (const i32 icon : {CHILD_PICTURE, CHILD_SKILL})
            room.Place(icon, FRAME_MARGIN_TOP | side, {m_iconSide, m_iconSide});
        room.Inset(GetIconWidth(), side);
        room.Top(CHILD_TEXT);
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const FrameId id = Child(CHILD_TEXT);
        // The text wraps in what the icon leaves, at least 1: of 300, a picture leaves 200.
        const Size2f text =
            id ? FrameMeasure(id, {std::max(measure.maxSize.width - GetIconWidth(), 1.0f), 0}) : Size2f{};
        *measure.size = {GetIconWidth() + text.width, std::max(m_iconSide, text.height)};
    }

    u32 m_hint = GM_HINT_NONE;
    FrameId m_iconId = 0;
    f32 m_iconSide = 0;
    bool m_isLeft = true;

public:
    static constexpr FrameMsgProc BASE = UiCtlTipProc;
};

}  // namespace

u32 GmHintProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmHint>(hdr, msg, out);
}

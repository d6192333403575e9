#include "Windows/Party/GmVote.h"

#include <algorithm>
#include <string>

#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Char/CharCliAction.h"
#include "Game/Char/CharUiMsg.h"
#include "Settings/Pref.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiTip.h"

namespace {

struct Reason {
    u32 reason;  // as the server counts them
    u32 label, description;
};
constexpr Reason s_reasons[CHAR_VOTES] = {{2, 77613, 77614}, {1, 77610, 77611}, {4, 77617, 77618},
                                          {0, 77608, 77609}, {5, 83740, 83741}, {CHAR_VOTE_LEECH, 77615, 77616}};

class CVote : public CUiCtl {
public:
    static void Register() { s_icons = UiCutImages(144535, {256, 64}, {64, 64}, 3); }
    static void Unregister() { HandleClose(std::exchange(s_icons, {})); }

private:
    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_HEADING = 77607, TEXT_VOTE = 77606, TEXT_NO_LEECHING = 77612;
        const auto& create = *createParam.As<const UiMsgVoteOpen>();
        ASSERT(create.name);
        m_name = create.name;
        CreateImage();
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, GM_VOTE_CHILD_HEADING, CtlTextMlProc,
                    TextEncodeIdArgs(TEXT_HEADING, {{TEXT_STR1, m_name.c_str()}}));
        for (i32 i = 0; i < static_cast<i32>(CHAR_VOTES); ++i)
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTL_BTN_STYLE_RADIO | (i ? 0 : CTL_BTN_STYLE_GROUP), i,
                        UiCtlBtnProc, TextEncodeId(s_reasons[i].label));
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, GM_VOTE_CHILD_DESCRIPTION, CtlTextMlProc);
        AddButton(GM_VOTE_CHILD_CANCEL, TEXT_CANCEL, CTL_BTN_STYLE_KEY_9);
        AddButton(GM_VOTE_CHILD_VOTE, TEXT_VOTE);
        for (const i32 button : {GM_VOTE_CHILD_CANCEL, GM_VOTE_CHILD_VOTE})
            FrameSetClassFlags(Child(button), UiCtlBtnProc, UI_BTN_WIDTH_100, 0);
        if (!create.canLeech) {
            const FrameId leechId = Child(CHAR_VOTES - 1);
            FrameEnable(leechId, false);
            UiTipSetText(leechId, TextEncodeId(TEXT_NO_LEECHING));
            FrameSetTipPlacement(leechId, FRAME_TIP_LEFT | FRAME_TIP_TOP, FRAME_TIP_LEFT | FRAME_TIP_BOTTOM, {});
        }
        ShowReason();
    }
    void CreateImage() const {
        Size2f texSize;
        Coord2f texOrigin;
        const HGrMaterial material = FrameImageListGetImage(s_icons, 1, &texSize, &texOrigin);
        CtlImgSetImage(FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, GM_VOTE_CHILD_IMAGE, CtlImgProc), material,
                       FrameImageListGetImageDims(s_icons), texSize, texOrigin);
        HandleClose(material);
    }

    // The last one counts again, unless it isn't offered this time.
    void ShowReason() const {
        const auto isOffered = [this](const Reason& row) { return FrameIsEnabled(GetButton(row)); };
        const Reason* row = std::ranges::find(s_reasons, PrefGetValue(PREF_VALUE_VOTE), &Reason::reason);
        if (row == std::end(s_reasons) || !isOffered(*row)) row = s_reasons;
        CtlBtnSetChecked(GetButton(*row), true);
        CtlTextMlSetCodedText(Child(GM_VOTE_CHILD_DESCRIPTION), TextEncodeId(row->description));
    }
    FrameId GetButton(const Reason& row) const { return Child(static_cast<i32>(&row - s_reasons)); }
    u32 GetReason() const {
        return std::ranges::find_if(s_reasons, [this](const Reason& row) { return CtlBtnIsChecked(GetButton(row)); })
            ->reason;
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        if (notify.childCode < static_cast<i32>(CHAR_VOTES)) {
            PrefSetValue(PREF_VALUE_VOTE, s_reasons[notify.childCode].reason);
            return ShowReason();
        }
        if (notify.childCode == GM_VOTE_CHILD_VOTE) CharCliVote(m_name.c_str(), GetReason());
        FrameDestroy(m_frameId);
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 WIDTH = 450, LEAST_DESCRIPTION = 80;
        const f32 line = FrameGetTextHeight(m_frameId), gap = line / 2;
        room.FitWidth();
        room.BottomRight(GM_VOTE_CHILD_CANCEL);
        room.Inset(gap, FRAME_MARGIN_RIGHT);
        room.BottomRight(GM_VOTE_CHILD_VOTE);
        room.EndRow(FRAME_MARGIN_BOTTOM);
        room.Inset(gap, FRAME_MARGIN_BOTTOM);
        room.Left(GM_VOTE_CHILD_IMAGE);
        room.Inset(line, FRAME_MARGIN_LEFT);
        room.Top(GM_VOTE_CHILD_HEADING, {.width = WIDTH});
        room.Gap(gap);
        for (i32 i = 0; i < static_cast<i32>(CHAR_VOTES); ++i) {
            room.Gap(gap);
            room.Top(i);
        }
        room.Gap(gap);
        room.Top(GM_VOTE_CHILD_DESCRIPTION, {.width = WIDTH, .minHeight = LEAST_DESCRIPTION});
    }

    static inline HFrameImageList s_icons;
    std::u16string m_name;
};

}  // namespace

u32 GmVoteProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CVote>(hdr, msg, out);
}

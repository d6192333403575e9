/*
 * Steps through cape shapes and patterns with four arrow buttons and keeps the choice in m_pattern
 * and m_variant. A click treats both as one running number, moves it, splits it again and notifies
 * the owner, which fetches the result with VN_TABARD_MSG_WRITE. Randomize and Take set the pair
 * without a notification.
 */
#include "Base/Time.h"
#include "Game/Guild/GuildCli.h"
#include "Text/ConstGuild.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Windows/Vendor/VnGuildTabard.h"
#include "Windows/Vendor/VnParts.h"

// The shape of a cape and the pattern on it. Stepping through the patterns leads on to the next shape.

namespace {

class CPatternPicker : public CUiCtl {
    // The order matters: OnFrameNotify takes codes from CHILD_RIGHT on as forward.
    enum EChild : i32 { CHILD_TEXT = 1, CHILD_LEFT_LARGE, CHILD_LEFT, CHILD_RIGHT, CHILD_RIGHT_LARGE };

    void OnFrameCreate(FrameParam tabard) override {
        constexpr u32 TEXT_PATTERN = 1028;
        constexpr struct {
            EChild code;
            const char16_t* name;
            u32 look;
        } BUTTONS[] = {{CHILD_LEFT_LARGE, u"BtnLeftLarge", VN_ART_BUTTON_LEFT_LARGE},
                       {CHILD_LEFT, u"BtnLeft", VN_ART_BUTTON_LEFT},
                       {CHILD_RIGHT, u"BtnRight", VN_ART_BUTTON_RIGHT},
                       {CHILD_RIGHT_LARGE, u"BtnRightLarge", VN_ART_BUTTON_RIGHT_LARGE}};
        AddText(CHILD_TEXT, TEXT_PATTERN,
                {.styles = CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER, .name = u"TxtPattern"});
        for (const auto& button : BUTTONS)
            FrameSubclass(FrameCreate(m_frameId, CTL_BTN_STYLE_NO_BOX, button.code, UiCtlBtnProc, {}, button.name),
                          VnArtButtonProc, button.look);
        FrameSetForm(m_frameId, u"VnGuldTabardPattern");
        // Without a cape both numbers stay 0.
        if (tabard) Take(*tabard.As<const GuildTabard>());
    }

    void Randomize() {
        m_pattern = RandU32() % ConstGuildGetPatternCount();
        m_variant = RandU32() % ConstGuildGetPatternVariantCount();
    }
    void Write(GuildTabard& tabard) const {
        const GuildTabard* const own = GuildCliGetTabard(0);
        tabard.pattern = m_pattern;
        tabard.variant = m_variant;
        // The flags can't be edited here. They come from the guild's present cape, so that
        // returning to its design gives an equal one again.
        tabard.flags = own ? own->flags : 0;
    }
    void Take(const GuildTabard& tabard) {
        // The remainders bring foreign values into range, on which the arithmetic of the buttons
        // relies.
        m_pattern = tabard.pattern % ConstGuildGetPatternCount();
        m_variant = tabard.variant % ConstGuildGetPatternVariantCount();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_TEXT || notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        const u32 variants = ConstGuildGetPatternVariantCount(), all = ConstGuildGetPatternCount() * variants;
        // The large arrows move by a whole pattern and so keep the variant; the small ones move by
        // one variant.
        const u32 step = notify.childCode == CHILD_LEFT_LARGE || notify.childCode == CHILD_RIGHT_LARGE ? variants : 1;
        const bool isForward = notify.childCode >= CHILD_RIGHT;
        // Going back adds all - step, since an unsigned number can't go below 0. With 3 patterns
        // of 4 variants, all is 12: one small step back from 0 gives 11, pattern 2 and variant 3.
        // A large step forward from 9 gives 13 % 12 = 1, pattern 0 and variant 1.
        const u32 place = (m_pattern * variants + m_variant + (isForward ? step : all - step)) % all;
        m_pattern = place / variants;
        m_variant = place % variants;
        FrameNotify(m_frameId, VN_TABARD_NOTIFY_CHANGED);
    }

    u32 m_pattern = 0, m_variant = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<VN_TABARD_MSG_RANDOMIZE, &CPatternPicker::Randomize>(),
                                             UiOn<VN_TABARD_MSG_WRITE, &CPatternPicker::Write>(),
                                             UiOn<VN_TABARD_MSG_TAKE, &CPatternPicker::Take>()};
};

}  // namespace

u32 VnGuildTabardPatternProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPatternPicker>(hdr, msg, out);
}

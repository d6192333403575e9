/*
 * Edits the three colours of a cape through one brightness slider and one set of swatches. The
 * radio buttons choose m_currColor, and Current() is the colour that both controls show and
 * change. A change by the player ends in VN_TABARD_NOTIFY_CHANGED, upon which the owner fetches
 * the packed colours with VN_TABARD_MSG_WRITE. Randomize and Take replace all three colours at
 * once and then refresh the controls through ShowCurrent.
 */
#include "Base/Time.h"
#include "Game/Guild/GuildTabard.h"
#include "Text/ConstColor.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlScroll.h"
#include "Windows/Core/GmCtlColorPick.h"
#include "Windows/Vendor/VnGuildTabard.h"
#include "Windows/Vendor/VnParts.h"

// The three colours of a cape: one of them is edited at a time, by its hue and its brightness.

namespace {

class CColorPicker : public CUiCtl {
    // The first three codes are also the indices of m_colors and of BUTTONS, so they have to start
    // at 0 and keep the order of that table.
    enum EChild : i32 { CHILD_BACKGROUND, CHILD_EMBLEM, CHILD_PATTERN, CHILD_BRIGHTNESS, CHILD_PICK };
    static constexpr u32 COLORS = 3, MIDDLE = 8;  // by the codes of their buttons

    void OnFrameCreate(FrameParam tabard) override {
        constexpr u32 SWATCH_ROWS = 4;
        constexpr struct {
            u32 text;
            const char16_t* name;
        } BUTTONS[COLORS] = {{1030, u"BtnBackground"}, {1029, u"BtnEmblem"}, {1031, u"BtnPattern"}};
        // Only the first button carries the group style, so that the three form a single radio
        // group.
        for (u32 i = 0; i < COLORS; ++i)
            FrameCreate(m_frameId, CTL_BTN_STYLE_RADIO | (i ? 0 : CTL_BTN_STYLE_GROUP), static_cast<i32>(i),
                        UiCtlBtnProc, TextEncodeId(BUTTONS[i].text), BUTTONS[i].name);
        // Has to agree with the initial value of m_currColor, or the controls would edit another
        // colour than the one checked.
        CtlBtnSetChecked(Child(CHILD_EMBLEM), true);
        const CtlSliderRange range{0, COLOR_COUNT_GUILD_BRIGHTNESS - 1};
        FrameCreate(m_frameId, 0, CHILD_BRIGHTNESS, UiCtlSliderProc, &range, u"Brightness");
        // These colours only serve the creation. Take or ShowCurrent below sets those of the right
        // brightness.
        const Swatches swatches(MIDDLE);
        const GmCtlColorPickCreate pick{swatches.colors, true, false, COLOR_COUNT_GUILD, SWATCH_ROWS, COLOR_PICK_NONE};
        FrameCreate(m_frameId, 0, CHILD_PICK, GmCtlColorPickProc, &pick, u"ColorPick");
        FrameSetForm(m_frameId, u"VnGuildTabardColor");
        if (tabard)
            Take(*tabard.As<const GuildTabard>());
        else
            ShowCurrent();
    }

    struct Swatches {  // all hues, equally bright
        explicit Swatches(u32 brightness) {
            // A swatch stands at the index of its hue, so the value that the picker reports can be
            // stored as colorId unchanged.
            for (u32 i = 0; i < COLOR_COUNT_GUILD; ++i)
                colors[i] = ConstColorPackGuild({i, brightness});
        }
        u32 colors[COLOR_COUNT_GUILD];
    };
    ConstColorGuild& Current() { return m_colors[m_currColor]; }
    void ShowCurrent() {
        CtlSliderSetValue(Child(CHILD_BRIGHTNESS), static_cast<i32>(Current().brightness));
        ShowSwatches();
    }
    // The brightness changes the look of every swatch, so the whole set is made again and the
    // chosen hue marked in it.
    void ShowSwatches() {
        const Swatches swatches(Current().brightness);
        GmCtlColorPickSetColors(Child(CHILD_PICK), swatches.colors, Current().colorId);
    }

    void Randomize() {
        // The remainders keep both values below their counts, as the slider and the swatches
        // require.
        for (ConstColorGuild& color : m_colors) {
            color.brightness = RandU32() % COLOR_COUNT_GUILD_BRIGHTNESS;
            color.colorId = RandU32() % COLOR_COUNT_GUILD;
        }
        ShowCurrent();
    }
    void Write(GuildTabard& tabard) const {
        tabard.background = ConstColorPackGuild(m_colors[CHILD_BACKGROUND]);
        tabard.emblemColors = ConstColorPackGuild(m_colors[CHILD_EMBLEM]);
        tabard.patternColors = ConstColorPackGuild(m_colors[CHILD_PATTERN]);
    }
    void Take(const GuildTabard& tabard) {
        // Only the low byte holds the packed colour: of 0x1234, 0x34 is unpacked.
        const auto unpack = [](u32 packed) { return ConstColorUnpackGuild(packed & 0xFF); };
        m_colors[CHILD_BACKGROUND] = unpack(tabard.background);
        m_colors[CHILD_EMBLEM] = unpack(tabard.emblemColors);
        m_colors[CHILD_PATTERN] = unpack(tabard.patternColors);
        ShowCurrent();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // Choosing which colour to edit leaves the cape as it is, so the owner isn't notified.
        if (notify.childCode < CHILD_BRIGHTNESS) {
            if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
            m_currColor = static_cast<u32>(notify.childCode);
            return ShowCurrent();
        }
        if (notify.childCode == CHILD_PICK && notify.notifyId == COLOR_PICK_NOTIFY_PICK) {
            Current().colorId = notify.param.Value();
        } else if (notify.childCode == CHILD_BRIGHTNESS && notify.notifyId == CTL_SLIDER_NOTIFY_CHANGE) {
            // Stored first, because ShowSwatches reads the brightness from Current().
            Current().brightness = notify.param.Value();
            ShowSwatches();
        } else {
            return;
        }
        FrameNotify(m_frameId, VN_TABARD_NOTIFY_CHANGED);
    }

    ConstColorGuild m_colors[COLORS] = {{0, MIDDLE}, {0, MIDDLE}, {0, MIDDLE}};
    u32 m_currColor = CHILD_EMBLEM;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<VN_TABARD_MSG_RANDOMIZE, &CColorPicker::Randomize>(),
                                             UiOn<VN_TABARD_MSG_WRITE, &CColorPicker::Write>(),
                                             UiOn<VN_TABARD_MSG_TAKE, &CColorPicker::Take>()};
};

}  // namespace

u32 VnGuildTabardColorProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CColorPicker>(hdr, msg, out);
}

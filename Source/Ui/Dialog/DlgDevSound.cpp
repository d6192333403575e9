/*
 * Lets a developer move sliders for four distance settings and for the levels of named sound tags,
 * and shows each value as text beside its slider. The tables s_settings and s_tags hold the values
 * at file scope, so they outlast the window and fill the sliders when it is made again.
 * OnFrameCreate builds the children, writes their texts and then places them. A moved slider comes
 * back through OnFrameNotify, which stores the value, rewrites the texts and, for a distance
 * setting, hands all four to the sound code.
 */
#include "Ui/Dialog/DlgDevSound.h"

#include "Base/Str.h"
#include "Frame/Controls/CtlSlider.h"
#include "Frame/Controls/CtlText.h"
#include "Sound/SndMain.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlScroll.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiCtl.h"

namespace {

constexpr i32 CHILD_MIN_DISTANCE = 12, CHILD_MAX_DISTANCE = 13;
// Tag i has its label at 14 + 3i, its slider at 15 + 3i and its value at 16 + 3i. The first label
// follows directly on CHILD_MAX_DISTANCE, so another child in front of the tags means moving this
// number up.
constexpr i32 CHILD_TAGS = 15;  // their sliders: three children a row
constexpr f32 UNITS_PER_FOOT = 12;
constexpr i32 MIN_LEVEL = -4000;

// A row has its label, a slider and its value.
struct Setting {
    i32 sliderCode;
    i32 labelCode;
    const char16_t* label;
    i32 min, max, value;
};
// ShowSettings writes to the value texts 2, 5, 8 and 11 by number, so codes changed here must be
// changed there too.
Setting s_settings[] = {
    {1, 0, u"FallOff", 0, 300, 150},
    {4, 3, u"MinDist", 0, 100, 30},
    {7, 6, u"MaxDist", 1, 1000, 400},
    {10, 9, u"DefDist", 1, 500, 40},
};
// Indexes into s_settings; both must keep the same order.
enum ESetting : u32 { ROLLOFF, MIN_DISTANCE, MAX_DISTANCE, UNIT };

struct Tag {
    const char16_t* name;
    i32 level;
};
Tag s_tags[] = {{u"default", 0}, {u"fires", 0},   {u"watfall", 0}, {u"shrine", 0},  {u"skillb", 0}, {u"skills", 0},
                {u"skillw", 0},  {u"axehit", 0},  {u"hamhit", 0},  {u"swohit", 0},  {u"arrhit", 0}, {u"maghit", 0},
                {u"woosh", 0},   {u"plyvoc", 0},  {u"monvoc", 0},  {u"ambloop", 0}, {u"ambone", 0}, {u"feet", 0},
                {u"chamhit", 0}, {u"caxehit", 0}, {u"cmaghit", 0}, {u"carrhit", 0}, {u"speech", 0}};

// Counts the open windows. Two at once would work on the same tables, and the assertion in
// OnFrameCreate rules that out.
i32 s_instance;

class CDevSound : public CUiCtl {
    template <class... Args>
    void SetText(i32 code, const char16_t* format, const Args&... args) {
        char16_t text[64];
        StrPrintf(text, format, args...);
        CtlTextSetText(Child(code), text);
    }

    // MinDist and MaxDist are percentages of DefDist: with 30, 400 and 40 the two derived lines
    // show 40 * 30 / 100 = 12.00' and 40 * 400 / 100 = 160.00'. FallOff is kept in hundredths, so
    // 150 shows as 1.50.
    void ShowSettings() {
        const f32 unit = static_cast<f32>(s_settings[UNIT].value);
        SetText(2, u"%.2f", static_cast<f32>(s_settings[ROLLOFF].value) / 100);
        SetText(5, u"%u%%", s_settings[MIN_DISTANCE].value);
        SetText(8, u"%u%%", s_settings[MAX_DISTANCE].value);
        SetText(11, u"%u'", s_settings[UNIT].value);
        SetText(CHILD_MIN_DISTANCE, u"DefMinDist: %.2f'",
                unit * static_cast<f32>(s_settings[MIN_DISTANCE].value) / 100);
        SetText(CHILD_MAX_DISTANCE, u"DefMaxDist: %.2f'",
                unit * static_cast<f32>(s_settings[MAX_DISTANCE].value) / 100);
    }

    void ShowLevel(u32 tag) { SetText(CHILD_TAGS + 3 * static_cast<i32>(tag) + 1, u"%d", s_tags[tag].level); }

    void AddSlider(i32 code, i32 min, i32 max, i32 value) {
        const FrameId id = FrameCreate(m_frameId, FRAME_STYLE_TABSTOP, code, UiCtlSliderProc);
        CtlSliderSetRange(id, min, max);
        CtlSliderSetValue(id, value);
    }

    void AddLine(i32 code, const char16_t* text) {
        FrameCreate(m_frameId, CTLTEXT_STYLE_VCENTER | CTLTEXT_STYLE_SINGLE_LINE, code, CtlTextProc);
        SetText(code, text);
    }

    // One row below the other; behind the settings comes what they make of the usual distance.
    void Place() {
        // A row fills the width exactly: 4 + 80 + 4 puts the slider at 88, it ends at 308, and the
        // value runs from 312 to 400, which leaves a gap of 4 at the edge.
        constexpr i32 ROW = 24, WIDTH = 404, GAP = 4, LABEL = 80, SLIDER = 220, VALUE = 88;
        TArray<FrameFormControl> controls;
        // Shared by the lambdas below: addRow moves it on, while add alone leaves it, so two
        // controls can stand side by side. In the end it is the height of the form: 4 + 1 + 23
        // rows of 24 make 672.
        i32 y = 0;
        const auto add = [&](i32 code, i32 x, i32 width) { controls.Add({code, x, y, width, ROW, 0, width, ROW}); };
        const auto addRow = [&](i32 labelCode, i32 sliderCode) {
            add(labelCode, GAP, LABEL);
            add(sliderCode, GAP + LABEL + GAP, SLIDER);
            add(sliderCode + 1, WIDTH - GAP - VALUE, VALUE);
            y += ROW;
        };
        for (const Setting& setting : s_settings)
            addRow(setting.labelCode, setting.sliderCode);
        add(CHILD_MIN_DISTANCE, GAP, WIDTH / 2 - GAP);
        add(CHILD_MAX_DISTANCE, WIDTH / 2, WIDTH / 2 - GAP);
        y += ROW;
        for (i32 i = 0; i < static_cast<i32>(arrsize(s_tags)); ++i)
            addRow(CHILD_TAGS + 3 * i - 1, CHILD_TAGS + 3 * i);
        FrameRegisterForm(m_frameId, u"GmView-DlgDevSound", {WIDTH, y}, {controls.begin(), controls.Count()});
    }

    void OnFrameCreate(FrameParam) override {
        ASSERT(!s_instance++);
        FrameSetTitle(m_frameId, TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, u"DlgDevSound"}}));
        for (const Setting& setting : s_settings) {
            AddLine(setting.labelCode, setting.label);
            AddSlider(setting.sliderCode, setting.min, setting.max, setting.value);
            AddLine(setting.sliderCode + 1, u"");
        }
        AddLine(CHILD_MIN_DISTANCE, u"");
        AddLine(CHILD_MAX_DISTANCE, u"");
        // Writes into the value texts and both distance lines, so these have to exist by now.
        ShowSettings();
        for (u32 i = 0; i < arrsize(s_tags); ++i) {
            const i32 code = CHILD_TAGS + 3 * static_cast<i32>(i);
            AddLine(code - 1, s_tags[i].name);
            AddSlider(code, MIN_LEVEL, 0, s_tags[i].level);
            AddLine(code + 1, u"");
            ShowLevel(i);
        }
        Place();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_SLIDER_NOTIFY_CHANGE) return;
        const i32 code = notify.childCode, value = static_cast<i32>(notify.param.Value());
        if (code >= CHILD_TAGS) {  // only shown: nobody reads the levels
            // Slider codes are three apart, so the division gives the row: code 21 is (21 - 15) /
            // 3 = 2, the tag watfall.
            const u32 tag = static_cast<u32>(code - CHILD_TAGS) / 3;
            s_tags[tag].level = value;
            ShowLevel(tag);
            return;
        }
        for (Setting& setting : s_settings)
            if (setting.sliderCode == code) setting.value = value;
        ShowSettings();
        const auto get = [](ESetting setting) { return static_cast<f32>(s_settings[setting].value); };
        // The sound code gets factors and units in place of percentages and feet: the starting
        // values would arrive as 1.5, 0.3, 4 and 40 * 12 = 480. All four go together, whichever of
        // them has changed.
        SndSet3dSettings(get(ROLLOFF) / 100, get(MIN_DISTANCE) / 100, get(MAX_DISTANCE) / 100,
                         get(UNIT) * UNITS_PER_FOOT);
    }
    void OnFrameDestroy() override { ASSERT(!--s_instance); }

public:
    static constexpr FrameMsgProc BASE = UiCtlTipProc;
    static constexpr u32 STYLES = FRAME_STYLE_POPUP;
};

}  // namespace

u32 DlgDevSoundProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CDevSound>(hdr, msg, out);
}

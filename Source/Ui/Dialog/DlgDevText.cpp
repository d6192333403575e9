/*
 * Builds a scrolling list that shows each text style as a sample followed by a description, and
 * then each named colour written in itself. OnFrameCreate makes a view with a frame list in it and
 * adds the items in the order in which they are to appear. Describe writes the description of a
 * style with the help of GetName and AppendEffects, which turn its numbers into names.
 */
#include "Ui/Dialog/DlgDevText.h"

#include "Base/Str.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlView.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiCtl.h"

namespace {

constexpr u32 TEXT_SAMPLE = 41;
constexpr GrColor COLOR_DESCRIPTION = 0xFFC7F0FE;

// Indexed by the number of the style. GetName shows a number past the end as a question mark, so a
// new style needs its name here, at the same position.
constexpr const char16_t* s_styleNames[] = {
    u"BODY",     u"BODY_EMPHASIS", u"BODY_DEEMPHASIS", u"CONTROL",    u"CONTROL_DISABLED", u"CONTROL_HIGHLIGHT",
    u"TITLEBAR", u"HEADER_1",      u"HEADER_2",        u"BANNER_SUB", u"BANNER",           u"CINECAPTION"};
constexpr const char16_t* s_fontNames[] = {u"BODY",     u"BODY_EMPHASIS", u"TITLEBAR",   u"HEADER_1",
                                           u"HEADER_2", u"CINECAPTION",   u"BANNER_SUB", u"BANNER"};
// A font without a name, or a name without a font, stops the build here.
static_assert(arrsize(s_fontNames) == CONST_FONTS);
constexpr const char16_t* s_effectNames[] = {  // bit by bit
    u"Bold",           u"Hotkey",      u"Inverse",   u"Outline",  u"Shadow",
    u"Shadow Inverse", u"Shadow Soft", u"Strikeout", u"Underline"};
constexpr const char16_t* s_colorNames[] = {u"@CinName",   u"@ItemCommon", u"@ItemEnhance", u"@ItemUncommon",
                                            u"@ItemRare",  u"@ItemUnique", u"@ItemDull",    u"@ItemBasic",
                                            u"@ItemBonus", u"@ItemAssign", u"@ItemCustom",  u"@ItemRestrict",
                                            u"@Label",     u"@Quest",      u"@Warning"};

template <std::size_t N>
const char16_t* GetName(const char16_t* const (&names)[N], u32 index) {
    // N comes from the array itself, so the bound fits whichever table is passed.
    return index < N ? names[index] : u"?";
}

void AppendEffects(TArray<char16_t>& text, u32 effects) {
    StrAppendPrintf(text, u"    * Effects: %#x", effects);
    if (effects) {
        StrAppendPrintf(text, u" (");
        // Each bit is cleared before its name is printed, so what is left decides between a comma
        // and the closing bracket: 0x5 gives (Bold, Inverse). Bits beyond the nine names are still
        // set after the loop and end the list with a question mark: 0x201 gives (Bold, ?).
        for (u32 i = 0; i < arrsize(s_effectNames) && effects; ++i) {
            if (!(effects >> i & 1)) continue;
            effects &= ~(1u << i);
            StrAppendPrintf(text, effects ? u"%s, " : u"%s)", s_effectNames[i]);
        }
        if (effects) StrAppendPrintf(text, u"?)");
    }
    StrAppendPrintf(text, u"\n");
}

TArray<char16_t> Describe(const ConstTxtStyle& style) {
    TArray<char16_t> text;
    StrAppendPrintf(text, u"    * Style: %s (%d)\n", GetName(s_styleNames, style.style), style.style);
    StrAppendPrintf(text, u"    * Font: %s (%d)\n", GetName(s_fontNames, style.font), style.font);
    AppendEffects(text, style.flags);
    // Each part is printed twice, in hexadecimal and in decimal: 255, 128 and 0 become 0xFF8000
    // (255, 128, 0).
    const u32 red = style.red, green = style.green, blue = style.blue;
    StrAppendPrintf(text, u"    * Color (RGB): 0x%02X%02X%02X (%u, %u, %u)\n", red, green, blue, red, green, blue);
    StrAppendPrintf(text, u"    * Height: %.1f\n\n", FrameGetTextStyleHeight(static_cast<i32>(style.style)));
    return text;
}

class CDevText : public CUiCtl {
    static constexpr i32 CHILD_VIEW = 0;

    void OnFrameCreate(FrameParam) override {
        // Tells the view what to make as its content. The items below are then added through the
        // id of the view.
        const CtlViewChildCreate list{CTL_FRAME_LIST_STYLE_FIT_WIDTH, CtlFrameListProc, {}};
        const FrameId viewId =
            FrameCreate(m_frameId, FRAME_STYLE_FILL | CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_VIEW, UiCtlViewProc, &list);
        // Runs on through both loops, so no two items share a code: style i takes 2i and 2i + 1,
        // and the colours follow from 2 * TEXT_STYLES.
        u32 code = 0;
        for (u32 i = 0; i < TEXT_STYLES; ++i) {
            const ConstTxtStyle& style = ConstTxtStyleGet(i);
            const FrameId sampleId = CtlFrameListAddItem(viewId, 0, code++, CtlTextProc, TextEncodeId(TEXT_SAMPLE));
            FrameSetTextStyle(sampleId, static_cast<i32>(style.style));
            const FrameId descriptionId = CtlFrameListAddItem(viewId, 0, code++, CtlTextProc);
            CtlTextSetColor(descriptionId, &COLOR_DESCRIPTION);
            // The array from Describe is a temporary that lives to the end of this statement, so
            // the pointer into it mustn't be stored for later.
            CtlTextSetText(descriptionId, Describe(style).begin());
        }
        for (const char16_t* name : s_colorNames) {
            // Holds the name twice and eight characters of markup. The longest names have 13
            // characters, which makes 34 and the terminator.
            char16_t text[64];
            StrPrintf(text, u"<c=%s>%s</c>", name, name);
            const FrameId id = CtlFrameListAddItem(viewId, 0, code++, CtlTextMlProc,
                                                   TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, text}}));
            FrameSetTextStyle(id, TEXT_STYLE_BANNER_SUB);
        }
        FrameSubclass(m_frameId, UiCtlDlgProc, UI_DLG_CLOSE | UI_DLG_SIZE_WIDTH | UI_DLG_SIZE_HEIGHT | UI_DLG_TITLE);
        FrameSetTitle(m_frameId, TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, u"DlgDevText"}}));
    }
    // The dialog asks for just the size its view wants within the same maximum.
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = FrameMeasure(Child(CHILD_VIEW), measure.maxSize);
    }

public:
    static constexpr u32 STYLES = FRAME_STYLE_POPUP;
};

}  // namespace

u32 DlgDevTextProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CDevText>(hdr, msg, out);
}

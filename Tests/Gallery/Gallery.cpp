/*
 * Builds a window that shows sample controls on pages, with a status line that repeats what the
 * controls notify. GalleryCreate makes the CGallery frame, which creates a page control, the
 * status text and an overlay that outlines the focused frame. Each page but the screen is a
 * CSamples that picks its samples by the page number it was created with; Row and Add create the
 * controls and place them in the layout in one go. Notifications that reach CSamples, the radio
 * group or the window end up in ShowNotify, which writes to the shared s_statusId.
 */
#include "Gallery/Gallery.h"

#include <string>

#include "Base/Str.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlDef.h"
#include "Frame/Controls/CtlDragModel.h"
#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlEditAutoComplete.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlImeCand.h"
#include "Frame/Controls/CtlImeReading.h"
#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlList.h"
#include "Frame/Controls/CtlPage.h"
#include "Frame/Controls/CtlProgress.h"
#include "Frame/Controls/CtlScroll.h"
#include "Frame/Controls/CtlSlider.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextBtn.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlTextSelectable.h"
#include "Frame/Controls/CtlView.h"
#include "Frame/CtlInstance.h"
#include "Frame/FrModel.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Graphics/Picture.h"
#include "Image/ImgFormat.h"

namespace {

// Set by CGallery only after its pages are added, so ShowNotify tests it with FrameIsValid: a
// control may tell something before the text exists.
FrameId s_statusId;

void ShowNotify(const FrameMsgNotify& notify) {
    // Ids below FRAME_NOTIFY_EX and the view's content notice are left out, so they don't
    // overwrite the last line shown.
    if (notify.notifyId < FRAME_NOTIFY_EX || notify.notifyId == CTL_VIEW_NOTIFY_CONTENT || !FrameIsValid(s_statusId))
        return;
    // The longest line has 8 + 11 + 7 + 10 + 2 + 11 + 1 = 50 characters, so 80 are enough with the
    // terminator.
    char16_t text[80];
    // A parameter above 0xFFFFFFFF doesn't fit 32 bits and is taken for an address, which isn't
    // printed; neither is zero. The rest is shown as a signed number, so 7 gives (7) and
    // 0xFFFFFFFF gives (-1).
    const bool isPointer = notify.param.As<void>() > reinterpret_cast<void*>(0xFFFFFFFFull);
    if (isPointer || !notify.param)
        StrPrintf(text, u"Control %i tells %u", notify.childCode, notify.notifyId);
    else
        StrPrintf(text, u"Control %i tells %u (%i)", notify.childCode, notify.notifyId,
                  static_cast<i32>(notify.param.Value()));
    CtlTextSetText(s_statusId, text);
}

// ---- Pages of samples: rows of controls, each under its caption ----

class CSamples : public CtlInstance<CSamples> {
public:
    // m_icons is still null here on a page that never called Icons(), such as the bars.
    ~CSamples() { HandleCloseSafe(m_icons); }

    static u32 Proc(const FrameHdr* hdr, const void* msg, void* out) {
        // Only the creation of the class is answered here, with the dialog procedure as its base.
        // Everything else goes to the FrameProc inherited from CtlInstance, which leads to the
        // overrides below.
        if (hdr->msgId != FRAME_MSG_CLASS_CREATE) return FrameProc(hdr, msg, out);
        *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlDefDlgProc;
        return 0;
    }

private:
    // The page number comes from CGallery, as the last value given to CtlPageAddPage;
    // OnBuildLayout switches on it.
    void OnFrameCreate(FrameParam createParam) override { m_page = static_cast<i32>(createParam.Value()); }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        ShowNotify(notify);
        // The notification is shown for any control, but only a frame of the scroll bar's class
        // may be moved by it.
        if (FrameHasClass(notify.frameId, CtlScrollProc)) Scroll(notify);
    }

    static void Scroll(const FrameMsgNotify& notify) {  // the bar only says what the player wants
        const FrameId id = notify.frameId;
        const u32 pos = CtlScrollGetPos(id), page = CtlScrollGetPageSize(id);
        switch (notify.notifyId) {
            case CTL_SCROLL_NOTIFY_LINE_FORWARD:
                return CtlScrollSetPos(id, pos + 1);
            case CTL_SCROLL_NOTIFY_LINE_BACK:
                // The position is unsigned, so no more than pos is taken away: a page of 25 back
                // from 20 gives 20 - 20 = 0, where 20 - 25 would wrap around to a huge number.
                return CtlScrollSetPos(id, pos - std::min(pos, 1u));
            case CTL_SCROLL_NOTIFY_PAGE_FORWARD:
                return CtlScrollSetPos(id, pos + page);
            case CTL_SCROLL_NOTIFY_PAGE_BACK:
                return CtlScrollSetPos(id, pos - std::min(pos, page));
            case CTL_SCROLL_NOTIFY_POSITION:
                return CtlScrollSetPos(id, notify.param.Value());
            default:
                return;
        }
    }

    // Building the layout also creates the controls, because Add does both while the outer column
    // is open.
    void OnBuildLayout(Ui::CLayout& layout) override {
        layout.BeginColumn(Ui::HPLACE_FILL, Ui::VPLACE_FILL, true)->SetBorder({10, 10, 10, 10});
        switch (m_page) {
            case GALLERY_BUTTONS:
                Buttons();
                break;
            case GALLERY_TEXTS:
                Texts();
                break;
            case GALLERY_MARKUP:
                Markup();
                break;
            case GALLERY_BARS:
                Bars();
                break;
            case GALLERY_EDITS:
                Edits();
                break;
            case GALLERY_LISTS:
                Lists();
                break;
            default:
                ASSERT_SWITCH(m_page);
        }
        // Row closes only the row before it, so the last one is still open here. The second End
        // closes the outer column.
        if (m_hasRow) layout.End();
        layout.End();
    }

    // Ends the previous row, if there is one, and opens the next. Add puts its column into
    // whatever row is open, so each page method calls Row before its first Add.
    void Row() {
        if (m_hasRow) m_layout.End();
        m_layout.BeginRow(Ui::HPLACE_LEFT, Ui::VPLACE_TOP, true)->SetBorder({0, 8, 0, 0});
        m_hasRow = true;
    }

    // A size of 0 is the control's own.
    FrameId Add(const char16_t* caption, Size2f size, FrameMsgProc proc, u32 styles = 0, FrameParam createParam = {}) {
        // Caption and control are children of the same frame and need different codes. Controls
        // count up from 0 and captions take the complement, which is negative: with m_count at 2
        // the control gets 2 and its caption ~2 = -3.
        const i32 captionCode = ~m_count, code = m_count++;
        const GrColor gray = 0xFF9098A0;
        const FrameId captionId = FrameCreate(m_frameId, CTLTEXT_STYLE_SINGLE_LINE, captionCode, CtlTextProc, caption);
        CtlTextSetColor(captionId, &gray);
        const FrameId id = FrameCreate(m_frameId, styles, code, proc, createParam);
        // Each sample has a column of its own within the row, which puts the caption above the
        // control.
        m_layout.BeginColumn(Ui::HPLACE_LEFT, Ui::VPLACE_TOP, true)->SetBorder({0, 0, 14, 0});
        m_layout.AddFrame(captionCode, Ui::HPLACE_LEFT, Ui::VPLACE_TOP, true);
        m_layout.AddFrame(code, Ui::HPLACE_LEFT, Ui::VPLACE_TOP, true)->SetDims(size, Ui::DIMS_FIXED);
        m_layout.End();
        // The control's id and not the caption's, as the callers go on to set its state.
        return id;
    }

    void Buttons() {
        Row();
        Add(u"Button", {}, CtlBtnProc, FRAME_STYLE_TABSTOP, u"Travel");
        FrameEnable(Add(u"disabled", {}, CtlBtnProc, 0, u"Travel"), false);
        CtlBtnSetChecked(Add(u"checked", {}, CtlBtnProc, 0, u"Travel"), true);
        Add(u"key T", {}, CtlBtnProc, 0, u"_Travel");
        Add(u"on the press", {}, CtlBtnProc, CTL_BTN_STYLE_CLICK_ON_PRESS, u"Travel");
        CtlBtnSetFlash(Add(u"flashing", {}, CtlBtnProc, 0, u"Travel"), 0.5f);
        Row();
        Add(u"3 times as wide", {}, CtlBtnProc, CTL_BTN_STYLE_ASPECT_3, u"Go");
        Add(u"6 times as wide", {}, CtlBtnProc, CTL_BTN_STYLE_ASPECT_6, u"Go");
        CtlBtnSetImage(Add(u"image", {}, CtlBtnProc), Icons(), 1);
        CtlBtnSetImage(Add(u"and caption", {}, CtlBtnProc, 0, u"Travel"), Icons(), 2);
        Row();
        // Subclassed with GalleryCheckProc, which gives the size of the box and draws it. The
        // sample without a box is made with Add alone, since it has nothing for that procedure to
        // draw.
        const auto check = [&](const char16_t* caption, u32 styles, const char16_t* text, f32 width = 0) {
            const FrameId id = Add(caption, {width, 0}, CtlBtnProc, styles, text);
            FrameSubclass(id, GalleryCheckProc);
            return id;
        };
        check(u"Check box", CTL_BTN_STYLE_TOGGLE | FRAME_STYLE_TABSTOP, u"Sound");
        CtlBtnSetChecked(check(u"checked", CTL_BTN_STYLE_TOGGLE, u"Sound"), true);
        FrameEnable(check(u"disabled", CTL_BTN_STYLE_TOGGLE, u"Sound"), false);
        check(u"narrow", CTL_BTN_STYLE_TOGGLE, u"Sound in the background", 100);
        Add(u"without a box", {}, CtlBtnProc, CTL_BTN_STYLE_TOGGLE | CTL_BTN_STYLE_NO_BOX, u"Sound");
        Row();
        // The captions lie between the buttons, so each group lives in a frame of its own.
        Add(u"Radio buttons", {320, 24}, [](const FrameHdr* hdr, const void* msg, void* out) -> u32 {
            // On creation the frame makes three radio buttons with the codes 0 to 2 at x = 0, 90
            // and 180, and checks the middle one.
            if (hdr->msgId == FRAME_MSG_CREATE) {
                const char16_t* const texts[] = {u"Low", u"Medium", u"High"};
                for (i32 i = 0; i < 3; ++i) {
                    const FrameId id = FrameCreate(hdr->frameId, CTL_BTN_STYLE_RADIO, i, CtlBtnProc, texts[i]);
                    FrameSubclass(id, GalleryCheckProc);
                    FrameSetRect(id, {static_cast<f32>(i) * 90, 0}, {});
                    if (i == 1) CtlBtnSetChecked(id, true);
                }
            }
            // The radio buttons are children of this frame and not of the page, so what they
            // notify is shown from here.
            if (hdr->msgId == FRAME_MSG_NOTIFY) ShowNotify(*static_cast<const FrameMsgNotify*>(msg));
            return FrameDefProc(hdr, msg, out);
        });
    }

    void Texts() {
        constexpr Size2f BOX{150, 50};
        // All of these texts get the same box with a panel behind it, so that their alignment can
        // be seen against its edges.
        const auto text = [&](const char16_t* caption, u32 styles, const char16_t* string) {
            const FrameId id = Add(caption, BOX, CtlTextProc, styles, string);
            FrameSubclass(id, GalleryPanelProc);
            return id;
        };
        Row();
        text(u"Text", 0, u"The ferry leaves at dawn.");
        text(u"right, bottom", CTLTEXT_STYLE_RIGHT | CTLTEXT_STYLE_BOTTOM, u"The ferry leaves");
        text(u"middle", CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER, u"The ferry leaves at dawn.");
        text(u"one line", CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_VCENTER, u"The ferry leaves at dawn.");
        Row();
        const GrColor gold = 0xFFFFD060;
        CtlTextSetColor(text(u"coloured", 0, u"The ferry leaves"), &gold);
        CtlTextSetModelColor(text(u"tinted", CTLTEXT_STYLE_MODEL, u"The ferry leaves"), &gold);
        CtlTextSetFlags(text(u"outlined", 0, u"The ferry leaves"), 0x8);
        Add(u"Link", {}, CtlTextBtnProc, FRAME_STYLE_TABSTOP, u"Read more");
        Row();
        const auto line = [&](const char16_t* caption) {
            return Add(caption, {150, 0}, CtlTextSelectableProc, 0, u"Old harbour");
        };
        line(u"Line of a list");
        FrameSendMsg(line(u"selected"), CTL_TEXT_SELECTABLE_MSG_SELECT);
        CtlTextSelectableSetNumber(line(u"numbered"), 12, 24);
        FrameEnable(line(u"disabled"), false);
        Row();
        const CtlImageListImage icon{Icons(), 3};
        Add(u"Image list", {}, CtlImageListProc, 0, &icon);
        // Both arrays are read with the same index. The four samples share one image of 64 by 32
        // in a frame of 100 by 80, whose proportions differ (2 against 1.25), so what changes
        // between them is due to the style.
        const u32 styles[] = {0, CTL_IMG_STYLE_FIT, CTL_IMG_STYLE_FILL, CTL_IMG_STYLE_FILL_ORIGIN};
        const char16_t* const names[] = {u"Image", u"fitted", u"filled", u"from its corner"};
        const HGrMaterial art = IconArt();
        const CtlImgImage image{art, {1, 1}, {}, {64, 32}};
        for (u32 i = 0; i < 4; ++i)
            Add(names[i], {100, 80}, CtlImgProc, styles[i], &image);
        // IconArt leaves closing to its caller, and the last of the four images has been created
        // by now.
        HandleClose(art);
    }

    void Markup() {
        static const char16_t TEXT[] =
            u"<c=@Label>Ferries</c><br>The <a=1>next one</a> leaves at <b>dawn</b>. Whoever misses it <u>walks</u>, "
            u"and "
            u"whoever walks meets the <c=@Warning>marsh</c>.<p>"
            u"<img=0 size=(64,64) halign=right artSize=(64,32) viewSize=(16,16)>Take with you:"
            u"<li size=(10,10)>a <c=#80FF80>lantern</c>, and oil for two nights, which the <a=2 color=@ItemRare>lamp "
            u"maker at the "
            u"old "
            u"harbour</a> sells</li><li size=(10,10)>boots</li><li size=(10,10)><s>your horse</s></li><br>"
            u"<quote=11><b>this</b></quote> is no markup. The marsh takes a day for those who know the way, and the "
            u"rest "
            u"of their lives for all others. Follow the posts, and never follow a light.";
        // Static, because the bullet and images[] hold bare pointers into this string, and it has
        // to outlive the call.
        static const std::u16string s_icons = TestFilePath("Frame/Art/Icons.tga");
        const char16_t* const images[] = {s_icons.c_str()};
        CtlTextMlSetBullet(s_icons.c_str(), {64, 32}, {32, 0}, {16, 16}, {0, 1});
        Row();
        // The width also chooses caption and height: 400 is above 300 and gets a height of 330,
        // while 220 gets 200, where the same text needs more lines and has less room.
        for (const f32 width : {400.0f, 220.0f}) {
            const CtlViewChildCreate page{0, CtlTextMlProc, {}};
            const FrameId id =
                Add(width > 300 ? u"Marked-up text" : u"narrow, in a view that scrolls",
                    {width, width > 300 ? 330.0f : 200.0f}, CtlViewProc, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, &page);
            // The text is set through the id of the view; the text control itself is the page
            // named in the view's create parameter.
            CtlTextMlSetCodedTextAndImages(id, TEXT, images);
        }
    }

    void Bars() {
        // All three sliders are created from this one range, so the values 4 and 7 set below lie
        // within it.
        const CtlSliderRange range{0, 10};
        Row();
        CtlSliderSetValue(Add(u"Slider", {150, 0}, CtlSliderProc, FRAME_STYLE_TABSTOP, &range), 4);
        const FrameId disabledId = Add(u"disabled", {100, 0}, CtlSliderProc, 0, &range);
        CtlSliderSetValue(disabledId, 4);
        FrameEnable(disabledId, false);
        const FrameId standingId =
            Add(u"standing", {0, 80}, CtlSliderProc, FRAME_STYLE_TABSTOP | CTL_SLIDER_STYLE_VERTICAL, &range);
        CtlSliderSetValue(standingId, 7);
        Row();
        // The panel drawn by GalleryPanelProc lies behind the bar and shows how much of it is
        // still empty.
        const auto progress = [&](const char16_t* caption, Size2f size, u32 styles, u32 value) {
            const FrameId id = Add(caption, size, CtlProgressProc, styles);
            FrameSubclass(id, GalleryPanelProc);
            CtlProgressSetValue(id, value);
            return id;
        };
        progress(u"Progress", {120, 24}, CTL_PROGRESS_STYLE_PERCENT, 30);
        progress(u"fraction", {120, 24}, CTL_PROGRESS_STYLE_FRACTION, 100);
        CtlProgressSetCodedText(progress(u"caption", {120, 24}, 0, 60), u"Loading");
        // Starts at 0 and is the only bar here that moves by itself, by 10 a second.
        CtlProgressSetIncrementsPerSecond(progress(u"running", {120, 24}, CTL_PROGRESS_STYLE_PERCENT, 0), 10);
        progress(u"standing", {24, 80}, 0, 60);
        Row();
        const auto scroll = [&](const char16_t* caption, Size2f size, u32 styles) {
            const FrameId id = Add(caption, size, CtlScrollProc, styles);
            // Each bar starts at 20 with a page of 25. When the player asks for the next page,
            // Scroll above sets 20 + 25 = 45; without that answer the position would stay.
            CtlScrollSetRange(id, 0, 99);
            CtlScrollSetPageSize(id, 25);
            CtlScrollSetPos(id, 20);
        };
        scroll(u"Scroll bar", {0, 120}, FRAME_STYLE_TABSTOP);
        scroll(u"reversed", {0, 120}, CTL_SCROLL_STYLE_REVERSED);
        scroll(u"arrows only", {0, 0}, CTL_SCROLL_STYLE_ARROWS_ONLY);
        scroll(u"lying", {150, 0}, CTL_SCROLL_STYLE_HORIZONTAL);
    }

    // Gives the list of words a background.
    static u32 WordListProc(const FrameHdr* hdr, const void* msg, void* out) {
        // Added to the edit as a subclass, it steps in for one message, the request for the style,
        // and passes on all others.
        if (hdr->msgId != CTL_EDIT_AUTO_MSG_GET_STYLE) return FrameDefProc(hdr, msg, out);
        // The inner procedure names CtlViewProc as its base and leaves the rest to
        // GalleryPanelProc, so the list is a view with a panel behind it. It captures nothing,
        // which lets it turn into the plain function pointer that listProc takes.
        static_cast<CtlEditAutoCompleteMetrics*>(out)->listProc = [](const FrameHdr* hdr, const void* msg, void* out) {
            if (hdr->msgId != FRAME_MSG_CLASS_CREATE) return GalleryPanelProc(hdr, msg, out);
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlViewProc;
            // The suffix matters: a lambda without a written return type needs the same type in
            // each return, and GalleryPanelProc returns u32.
            return 0u;
        };
        return 0;
    }

    void Edits() {
        static constexpr char16_t TEXT[] =
            u"The ferry leaves at dawn. Whoever misses it walks, and whoever walks meets the marsh.\n\nThe marsh takes "
            u"a "
            u"day for those who know the way.";
        const auto edit = [&](const char16_t* caption, u32 styles, const char16_t* text, Size2f size = {150, 0}) {
            const FrameId id = Add(caption, size, CtlEditProc, styles);
            CtlEditSetText(id, text);
            return id;
        };
        Row();
        edit(u"Edit", 0, u"Old harbour");
        CtlEditSetHintText(edit(u"hint", 0, u""), u"Search");
        edit(u"password", CTL_EDIT_STYLE_PASSWORD, u"secret");
        edit(u"digits", CTL_EDIT_STYLE_NUMERIC, u"1234");
        Row();
        CtlEditSetReadOnly(edit(u"read only", 0, u"Old harbour"), true);
        FrameEnable(edit(u"disabled", 0, u"Old harbour"), false);
        const FrameId autoId = Add(u"offers words", {150, 0}, CtlEditAutoCompleteProc);
        FrameSubclass(autoId, WordListProc);
        CtlEditAutoCompleteSetWords(autoId, u"harbour\0harvest\0hamlet\0marsh\0market");
        edit(u"names",
             CTL_EDIT_STYLE_ALPHA | CTL_EDIT_STYLE_MULTIWORD | CTL_EDIT_STYLE_LOWERCASE | CTL_EDIT_STYLE_UPPERCASE,
             u"aNNA bELL");
        Row();
        const FrameId selectedId = edit(u"selected", CTL_EDIT_STYLE_KEEP_SELECTION, u"Old harbour");
        // Units 4 to 11 of the text are the word harbour, behind the three letters of Old and the
        // space.
        CtlEditSetSelection(selectedId, 4, 11);
        // One mark for each of the 11 letters and spaces of the text. The ones stand at 8 and 9,
        // the u and o that are swapped.
        const u32 marks[] = {0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 0};
        CtlEditSetHighlights(edit(u"marked", 0, u"Old harbuor"), marks);
        // Start and end are equal, so nothing is selected and only the caret moves to 40, into a
        // text far longer than the field.
        CtlEditSetSelection(edit(u"too long", CTL_EDIT_STYLE_KEEP_SELECTION, TEXT), 40, 40);
        edit(u"input methods", CTL_EDIT_STYLE_ENABLE_IME, u"");
        Row();
        edit(u"many lines", CTL_EDIT_STYLE_MULTILINE, TEXT, {220, 80});
        const FrameId linesId = edit(
            u"without a scroll bar",
            CTL_EDIT_STYLE_MULTILINE | CTL_EDIT_STYLE_NO_SCROLLBAR | CTL_EDIT_STYLE_KEEP_SELECTION, TEXT, {220, 80});
        CtlEditSetSelection(linesId, 10, 90);
        Row();
        // The length is written out because a view made from the bare pointer would end at the
        // first zero. Three words with a zero after each make 7 + 1 + 7 + 1 + 6 + 1 = 23 units.
        static constexpr std::u16string_view WORDS(u"harbour\0harvest\0hamlet\0", 23);
        // The size is given in bytes: 23 units of 2 bytes make 46.
        FrameMsgImeCandidates candidates{0, 12, 1, 1, 0, 5, 3, WORDS.size() * 2, WORDS.data()};
        const auto offer = [&](const char16_t* caption) {
            FrameSendMsg(Add(caption, {}, CtlImeCandProc), CTL_IME_CAND_MSG_SET_CANDIDATES, &candidates);
        };
        offer(u"What an input method offers");
        // offer holds candidates by reference, so the second sample is sent the changed value.
        candidates.vertical = 1;
        offer(u"below one another");
        FrameMsgImeReading reading{1, 3, 1, WORDS.size() * 2, WORDS.data()};
        for (const char16_t* const caption : {u"what it reads", u"in a column"}) {
            FrameSendMsg(Add(caption, {}, CtlImeReadingProc), CTL_IME_READING_MSG_SET_READING, &reading);
            // Cleared after the first pass, so only the second sample, the column, is sent 0.
            reading.horizontal = 0;
        }
    }

    void Lists() {
        Row();
        const char16_t* const rows[][3] = {{u"Place", u"Way", u"Hours"},   {u"Old harbour", u"ferry", u"2"},
                                           {u"Marsh", u"on foot", u"24"},  {u"Lighthouse", u"ferry", u"5"},
                                           {u"Salt works", u"cart", u"7"}, {u"Monastery", u"on foot", u"3"},
                                           {u"Quarry", u"cart", u"4"}};
        // Writes whole items, so nothing set for an earlier row remains. The mask says which
        // fields count, here the text alone.
        const auto cells = [&](u32 row, CtlListItem* items) {
            for (u32 column = 0; column < 3; ++column)
                items[column] = {.fieldMask = CtlListItem::FIELD_TEXT, .text = rows[row][column]};
        };
        CtlListItem items[3];
        // Row 0 holds the headings. They go in with the create parameter, and the loop that
        // inserts rows therefore starts at 1.
        cells(0, items);
        // Two widths for three columns: 0.45 and 0.35 leave 0.2 of the whole for the last.
        const f32 widths[] = {0.45f, 0.35f};
        const CtlListCreate create{3, widths, items};
        const FrameId listId =
            Add(u"List", {260, 90}, CtlListProc, CTL_LIST_STYLE_HEADER | FRAME_STYLE_TABSTOP, &create);
        for (u32 row = 1; row < arrsize(rows); ++row) {
            cells(row, items);
            if (row == 3) {
                // The style is ignored unless the mask names it. The next call of cells assigns
                // the items anew, so only the row of the lighthouse is disabled.
                items[0].fieldMask |= CtlListItem::FIELD_STYLE;
                items[0].style = CTL_LIST_ITEM_STYLE_DISABLED;
            }
            CtlListInsertRow(listId, items);
        }
        CtlListSelect(listId, 2);
        Add(u"Drop-down list", {150, 0}, CtlDropListProc, FRAME_STYLE_TABSTOP,
            u"Old harbour\0Marsh\0Lighthouse\0Salt works\0Monastery\0");
        Row();
        const auto list = [&](const char16_t* caption, u32 styles, u32 count, u32 style = 0) {
            const FrameId id = Add(caption, {150, 90}, CtlListProc, styles | FRAME_STYLE_TABSTOP);
            CtlListSetImageList(id, Icons());
            for (u32 row = 0; row < count; ++row) {
                char16_t text[40];
                // Goes round the six places and skips the headings: row 7 takes rows[1 + 7 % 6] =
                // rows[2] and reads Marsh 8.
                StrPrintf(text, u"%s %u", rows[1 + row % 6][0], row + 1);
                // The icon list has 8 images, so the remainder is always a valid index.
                const u32 image = row % 8;
                // Text and style are handed over in any case, the image only if the list was given
                // a style.
                const CtlListItem item{.fieldMask = CtlListItem::FIELD_TEXT | CtlListItem::FIELD_STYLE |
                                                    (style ? CtlListItem::FIELD_IMAGES : 0u),
                                       .style = style,
                                       .images = {&image, 1},
                                       .text = text};
                CtlListInsertRow(id, {&item, 1});
            }
            return id;
        };
        CtlListSelect(list(u"10,000 rows", 0, 10000), 5000);
        list(u"from the bottom", CTL_LIST_STYLE_ORIGIN_BOTTOM, 3);
        list(u"images, bar at the left", CTL_LIST_STYLE_SCROLL_LEFT, 20, CTL_LIST_ITEM_STYLE_TEXT_FLAG);
        Row();
        const CtlViewChildCreate page{0, CtlFrameListSelectProc, {}};
        const FrameId framesId =
            Add(u"List of frames, in a view", {200, 90}, CtlViewProc, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, &page);
        FrameSubclass(framesId, GalleryPanelProc);
        // As with the marked-up text, the items are added through the id of the view around the
        // list. Row 0 is left out, being the headings.
        for (u32 row = 1; row < arrsize(rows); ++row)
            CtlFrameListAddItem(framesId, 0, row, CtlTextSelectableProc, rows[row][0]);
        CtlFrameListSelect(framesId, 2);
        const HGrMaterial art = IconArt();
        // Ten times the 64 by 32 of the art, and larger than the 200 by 90 view in both
        // directions, which gives both scroll bars something to do.
        const CtlImgImage image{art, {1, 1}, {}, {640, 320}};
        const CtlViewChildCreate map{0, LargeImageProc, &image};
        const FrameId mapId = Add(u"View with a header", {200, 90}, CtlViewProc,
                                  CTL_VIEW_STYLE_SCROLL_ON_RIGHT | CTL_VIEW_STYLE_SCROLL_ON_BOTTOM, &map);
        CtlViewSetHeader(mapId, CTLTEXT_STYLE_CENTER, CtlTextProc, u"Signs on the way");
        HandleClose(art);
        Add(u"To drag onto the other", {32, 32}, DragProc);
        Add(u"Drop it here", {32, 32}, DragProc);
    }

    static u32 LargeImageProc(const FrameHdr* hdr, const void* msg, void* out) {
        if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlImgProc;
            return 0;
        }
        // The base runs first and its answer to the measuring is then replaced by the size the
        // image is drawn at. In the opposite order the base could overwrite that size.
        const u32 result = FrameDefProc(hdr, msg, out);
        if (hdr->msgId == FRAME_MSG_MEASURE) *static_cast<const FrameMsgMeasure*>(msg)->size = {640, 320};
        return result;
    }

    // A coloured field whose colour can be dragged onto another one.
    static u32 DragProc(const FrameHdr* hdr, const void* msg, void* out) {
        const FrameId id = hdr->frameId;
        // The colour of a field lives in the user data of its frame, so the procedure needs no
        // state of its own.
        const auto getColor = [](FrameId frameId) { return FrameGetUserData(frameId).Value(); };
        // Cast for all messages but read only for FRAME_MSG_DRAG_OVER and FRAME_MSG_DROP; for any
        // other, msg points to something else.
        const auto* drag = static_cast<const FrameMsgDrag*>(msg);
        switch (hdr->msgId) {
            case FRAME_MSG_CREATE:
                // Add numbers its controls in sequence, so of the two fields one has an even code
                // and one an odd code, and they start in different colours.
                FrameSetUserData(id, FrameGetChildCode(id) % 2 ? 0xFF58A0D0 : 0xFFD08040);
                FrameSetMouseFlags(id, FRAME_MOUSE_DROP, 0);
                break;
            case FRAME_MSG_DRAW: {
                const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
                if (draw.layers & 1)
                    FrameAddMaterialQuad(id, draw.clientRect, FrameModelColorMaterial(getColor(id)), {1, 1}, {}, 0);
                break;
            }
            case FRAME_MSG_MOUSE_DOWN: {
                const HGrModel model =
                    FrameModelQuad({0, 0, 24, 24}, {}, {1, 1}, FrameModelColorMaterial(getColor(id)));
                // The colour travels as the data of the drag and arrives as drag->data at the
                // field it is dropped on.
                FrameDragDropBegin(id, 0, FRAME_DROP_ON_RELEASE, 1, getColor(id));
                // The point {12, 12} is the middle of the 24 by 24 model that follows the mouse.
                FrameCreateDragFrame(0, CtlDragModelProc, &model, {24, 24}, {12, 12});
                HandleClose(model);
                break;
            }
            // Writing 1 through accept says that this field takes what is held over it.
            case FRAME_MSG_DRAG_OVER:
                *drag->accept.As<i32>() = 1;
                break;
            case FRAME_MSG_DROP:
                FrameSetUserData(id, drag->data);
                // New user data doesn't redraw the frame by itself; the colour is fetched again in
                // FRAME_MSG_DRAW. The field the drag came from keeps its colour.
                FrameInvalidate(id);
                break;
            default:
                break;
        }
        return FrameDefProc(hdr, msg, out);
    }

    HFrameImageList Icons() {
        // Made on the first call and kept until the destructor, so callers share the list and must
        // not close it. Cells of 16 by 16 in art of 64 by 32 give 4 * 2 = 8 images.
        if (!m_icons)
            m_icons = FrameImageListCreateFromArt(GR_FORMAT_ARGB8888, GR_TEXOP_BLEND,
                                                  GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA, {16, 16}, {64, 32},
                                                  TestFilePath("Frame/Art/Icons.tga").c_str(), 8);
        return m_icons;
    }

    static HGrMaterial IconArt() {  // the caller's to close
        const HGrTexture texture = GrTextureCreateFromFile(TestFilePath("Frame/Art/Icons.tga").c_str(), 0);
        const u32 op = GR_TEXOP_BLEND, flags = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;
        const HGrMaterial material =
            GrMaterialCreate(1, &texture, &op, &flags, nullptr, nullptr, GR_MATERIAL_FLAT, GR_SORT_PLAIN);
        // The texture handle is needed only to make the material, which is the one handle passed
        // on.
        HandleClose(texture);
        return material;
    }

    HFrameImageList m_icons;  // null until they are used
    i32 m_page = 0;
    // The number of controls added so far, and so the code of the next one.
    i32 m_count = 0;
    bool m_hasRow = false;
};

// ---- The window ----

enum EChild : i32 { CHILD_PAGES, CHILD_STATUS };

// Owns the page control and the status text as children and paints the background. Of the
// notifications it receives it shows only the choice of a page, as CSamples shows those of its own
// controls.
class CGallery : public CtlInstance<CGallery> {
    void OnFrameCreate(FrameParam) override {
        const char16_t* const names[] = {u"Buttons", u"Texts", u"Markup", u"Bars", u"Edits", u"Lists", u"A screen"};
        // Names and page constants go by the same index, so a page added without a name stops the
        // build.
        static_assert(arrsize(names) == GALLERY_PAGES);
        const FrameId pagesId = FrameCreate(m_frameId, 0, CHILD_PAGES, CtlPageProc);
        // The screen has a procedure of its own; the other six pages share CSamples and differ
        // only by their number.
        for (i32 page = 0; page < GALLERY_PAGES; ++page)
            CtlPageAddPage(pagesId,
                           {names[page], 0, page, page == GALLERY_SCREEN ? GalleryScreenProc : CSamples::Proc, page});
        s_statusId = FrameCreate(m_frameId, CTLTEXT_STYLE_SINGLE_LINE, CHILD_STATUS, CtlTextProc, u"Nothing yet");
        // A child of the root and not of the gallery, because FocusProc places it in root
        // coordinates.
        FrameCreate(FRAME_ROOT, FRAME_STYLE_OVERLAY, 0, FocusProc);
    }

    void OnBuildLayout(Ui::CLayout& layout) override {
        layout.BeginColumn(Ui::HPLACE_FILL, Ui::VPLACE_FILL, true);
        // The status text keeps its own height at the bottom, and the pages fill what is left.
        layout.AddFrame(CHILD_STATUS, Ui::HPLACE_FILL, Ui::VPLACE_BOTTOM, true)->SetBorder({10, 4, 0, 4});
        layout.AddFrame(CHILD_PAGES, Ui::HPLACE_FILL, Ui::VPLACE_FILL, true);
        layout.End();
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (draw.layers & 1)
            FrameAddMaterialQuad(m_frameId, draw.frameRect, FrameModelColorMaterial(0xFF262C34), {1, 1}, {}, 0);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId == CTL_PAGE_NOTIFY_SELECT) ShowNotify(notify);
    }

    // A dashed line around whoever has the focus.
    static u32 FocusProc(const FrameHdr* hdr, const void* msg, void* out) {
        const FrameId id = hdr->frameId;
        switch (hdr->msgId) {
            case FRAME_MSG_CREATE:
                // Clears all mouse flags, as the overlay lies on top of the focused control and
                // would otherwise catch the clicks meant for it.
                FrameSetMouseFlags(id, 0, FRAME_ALL_FLAGS);
                // The focus is asked for at each update, so the outline also follows a control
                // that moves or changes its size.
                FrameSubscribeMsg(id, FRAME_MSG_UPDATE);
                break;
            case FRAME_MSG_UPDATE: {
                const FrameId focusId = FrameGetFocus();
                // Without a focused frame the overlay is hidden, and the rest is skipped because
                // there is nothing to measure.
                FrameShow(id, focusId);
                if (!focusId) break;
                Size2f size;
                FrameGetGeometry(focusId, nullptr, &size);
                const Rect4f insets = FrameGetInsets(focusId);
                // The lower left corner including the insets, seen from the inside of the focused
                // frame: with the insets of GalleryPanelProc that is (-4, -4).
                const Coord2f corner = FrameMapPoint(focusId, {-insets.left, -insets.bottom}, FRAME_ROOT);
                // Leaves 2 units around the frame on each side, so one of 100 by 20 gets an
                // outline of 104 by 24.
                FrameSetRect(id, {corner.x - 2, corner.y - 2}, {size.width + 4, size.height + 4});
                break;
            }
            case FRAME_MSG_DRAW: {
                const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
                // The shift binds tighter than the mask, so this tests the bit of the overlay
                // layer. The pattern 0x33333333 alternates two set and two clear bits, which makes
                // the dashes.
                if (draw.layers >> FRAME_OVERLAY_LAYER & 1)
                    FrameAddOutline(id, draw.frameRect, 0xFFFFD060, 0x33333333, FRAME_OVERLAY_LAYER);
                break;
            }
            default:
                break;
        }
        return FrameDefProc(hdr, msg, out);
    }
};

}  // namespace

FrameId GalleryCreate() {
    return FrameCreate(FRAME_ROOT, FRAME_STYLE_FILL, 0, CGallery::FrameProc);
}

// The id must be one returned by GalleryCreate, because the page control is looked up as its child
// CHILD_PAGES.
void GallerySelectPage(FrameId galleryId, i32 page) {
    CtlPageSelectPage(FrameGetChild(galleryId, CHILD_PAGES), page);
}

// Used as a subclass to put a filled and outlined panel behind a control. The fill goes to layer 0
// and the outline to layer 1, each only when its bit in draw.layers, 1 or 2, is set.
u32 GalleryPanelProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_DRAW) {
        const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
        if (draw.layers & 1)
            FrameAddMaterialQuad(hdr->frameId, draw.frameRect, FrameModelColorMaterial(0xFF343C46), {1, 1}, {}, 0);
        if (draw.layers & 2) FrameAddOutline(hdr->frameId, draw.frameRect, 0xFF58626E, 0xFFFFFFFF, 1);
    }
    // The base answers first, so the 4 units on each side set below replace its insets and keep
    // the content off the outline.
    const u32 result = FrameDefProc(hdr, msg, out);
    if (hdr->msgId == FRAME_MSG_GET_INSETS) *static_cast<Rect4f*>(out) = {4, 4, 4, 4};
    return result;
}

// Used as a subclass for check boxes and radio buttons: it answers the request for metrics and
// draws the box itself, without calling the base for either.
u32 GalleryCheckProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == CTL_BTN_MSG_GET_METRICS) {
        *static_cast<CtlBtnMetrics*>(out) = {.boxHeight = 14, .boxWidth = 14, .gap = 5};
        return 0;
    }
    if (hdr->msgId != FRAME_MSG_DRAW_PART) return FrameDefProc(hdr, msg, out);
    const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
    // Any part other than the box gets 0 too, and nothing is drawn for it here.
    if (part.part != CTL_BTN_PART_BOX) return 0;
    FrameAddOutline(hdr->frameId, part.rect, FrameIsEnabled(hdr->frameId) ? 0xFFC8D0D8 : 0xFF707880, 0xFFFFFFFF,
                    part.layer);
    const auto [left, bottom, right, top] = part.rect;
    // The mark stays 3 units inside the box on each side: with the box of 14 by 14 from the
    // metrics, a square of 8 by 8.
    if (CtlBtnIsChecked(hdr->frameId))
        FrameAddMaterialQuad(hdr->frameId, {left + 3, bottom + 3, right - 3, top - 3},
                             FrameModelColorMaterial(0xFFFFD060), {1, 1}, {}, part.layer);
    return 0;
}

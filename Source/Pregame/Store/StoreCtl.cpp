/*
 * Gives the store's frames their shared base, child creation, looks and price texts. A derived
 * class describes its layout once, in Arrange, and the base runs that with a CMargins that either
 * places the children or only adds up the room they use. The panel and hover procedures are laid
 * over other frames and pass on to the default procedure what they don't answer themselves. Prices
 * travel as a StorePriceInfo, which is turned into coded text either when the price frame is
 * created or when it is sent a new one.
 */
#include <algorithm>

#include "Base/Str.h"
#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlView.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Pregame/Store/StoreInternal.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiApi.h"

namespace IUi::Store {

constexpr u32 FADING = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;

// Text id 0 stands for no text, so a frame can be made empty and be given its text later.
static const char16_t* EncodeOrNull(u32 textId) {
    return textId ? TextEncodeId(textId) : nullptr;
}

// A zero in fixed leaves that dimension to the child: {128, 0} fixes the width only. The result is
// the size that the measuring or layout call reports for the child.
Size2f CMargins::Place(i32 child, u32 flags, Size2f fixed) {
    FrameMarginsParams params{.width = fixed.width, .height = fixed.height};
    if (fixed.width) params.inputMask |= FrameMarginsParams::INPUT_WIDTH;
    if (fixed.height) params.inputMask |= FrameMarginsParams::INPUT_HEIGHT;
    const FrameId childId = FrameGetChild(m_frameId, child);
    if (m_isMeasuring)
        FrameMarginsMeasure(childId, flags & FRAME_MARGIN_FILL_V ? (flags & ~FRAME_MARGIN_FILL_V) | TOP | ROW : flags,
                            &rect, &used, &params);
    else
        FrameMarginsLayout(childId, flags, &rect, &params);
    return params.size;
}

// ---- A frame of the store ----

void CStoreCtl::OnFrameLayout(const FrameMsgLayout& layout) {
    if (layout.size.width <= 0 || layout.size.height <= 0) return;
    CMargins margins(m_frameId, layout.size, false);
    Arrange(margins);
}

void CStoreCtl::OnFrameMeasure(const FrameMsgMeasure& measure) {
    // Takes the whole width offered and only the height from the children: offered 400 by 1000
    // with 120 used, it asks for 400 by 120. If nothing is used, the size is left as it was.
    if (const f32 height = MeasureArranged(measure.maxSize).height) *measure.size = {measure.maxSize.width, height};
}

// Runs the same Arrange as the layout does, so an Arrange should act on children only through
// margins; anything else it did would happen while measuring too.
Size2f CStoreCtl::MeasureArranged(Size2f maxSize) {
    CMargins margins(m_frameId, maxSize, true);
    Arrange(margins);
    return margins.used;
}

Size2f CStoreCtl::GetSize() const {
    Coord2f position;
    Size2f size;
    FrameGetGeometry(m_frameId, &position, &size);
    return size;
}

void CStoreCtl::Subscribe(std::initializer_list<u32> msgIds) const {
    for (const u32 msgId : msgIds)
        FrameSubscribeMsg(m_frameId, msgId);
}

// A missing child is skipped silently and out stays unwritten, so callers that read it should set
// it beforehand.
void CStoreCtl::SendToChild(i32 code, u32 msgId, FrameParam param, void* out) const {
    if (const FrameId id = Child(code)) FrameSendMsg(id, msgId, param, out);
}

FrameId CStoreCtl::AddText(i32 code, u32 textId, u32 styles, const TextLook& look) const {
    const FrameId id = FrameCreate(m_frameId, FLOWING | styles, code, CtlTextProc, EncodeOrNull(textId));
    // TEXT_STYLES, the count of styles, means that none was chosen, and the control keeps its own.
    if (look.style != TEXT_STYLES) FrameSetTextStyle(id, static_cast<i32>(look.style));
    CtlTextSetColor(id, &look.color);
    CtlTextSetFlags(id, look.flags);
    return id;
}

FrameId CStoreCtl::AddMarkup(i32 code, u32 textId, const TextLook& look) const {
    const FrameId id = FrameCreate(m_frameId, FLOWING, code, CtlTextMlProc, EncodeOrNull(textId));
    if (look.style != TEXT_STYLES) FrameSetTextStyle(id, static_cast<i32>(look.style));
    // Unlike in AddText, the look's color becomes the markup's third color and not that of the
    // whole text.
    CtlTextMlSetThirdColor(id, &look.color);
    CtlTextMlSetFlags(id, look.flags);
    return id;
}

FrameId CStoreCtl::AddButton(i32 code, u32 textId, u32 styles) const {
    return FrameCreate(m_frameId, FLOWING | CTL_BTN_STYLE_NO_BOX | styles, code, UiCtlBtnProc, TextEncodeId(textId));
}

FrameId CStoreCtl::AddImage(i32 code, u32 fileId, Size2f size) const {
    const FrameId id = FrameCreate(m_frameId, FLOWING, code, CtlImgProc);
    // With file 0 the frame stays without an image until someone calls SetImage on it.
    if (fileId) SetImage(id, fileId, size);
    return id;
}

FrameId CStoreCtl::AddRule(i32 code) const {
    constexpr u32 FILE_RULE = 200559;
    return AddImage(code, FILE_RULE, {16, 16});
}

FrameId CStoreCtl::AddView(i32 code, FrameMsgProc pageProc, u32 styles) const {
    // This lives only until the return, so the view has to take what it needs from it during
    // FrameCreate.
    const CtlViewChildCreate page{FLOWING, pageProc, {}};
    return FrameCreate(m_frameId, FLOWING | CTL_VIEW_STYLE_SCROLL_ON_RIGHT | styles, code, UiCtlViewProc, &page);
}

// A sourceDims whose x is 0 means the same dimensions as dims.
void CStoreCtl::DrawArt(const Rect4f& rect, u32 fileId, Coord2u dims, u32 layer, Coord2u sourceDims) const {
    FrameAddArt(m_frameId, rect, ConstFileName(fileId), dims, {}, sourceDims.x ? sourceDims : dims, GR_TEXOP_BLEND,
                FADING, layer);
}

void CStoreCtl::DrawBackground(const FrameMsgDraw& draw, u32 fileId, Coord2u dims, Coord2u sourceDims) const {
    if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
        DrawArt(draw.frameRect, fileId, dims, FRAME_BACKGROUND_LAYER, sourceDims);
}

// ---- Helpers ----

void PlayClick() {
    constexpr u32 SOUND_CLICK = 175330;
    UiPlaySound(SOUND_CLICK);
}

// The caller owns the returned handle and has to close it, as SetImage does.
HGrMaterial CreateMaterial(u32 fileId) {
    const HGrTexture texture =
        GrTextureCreateFromFile(ConstFileName(fileId), GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_KEEP_RESIDENT);
    const u32 op = GR_TEXOP_BLEND, flags = FADING | GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V;
    const HGrMaterial material = GrMaterialCreate(1, &texture, &op, &flags, nullptr, nullptr, GR_MATERIAL_FLAT, 0);
    // The material keeps the texture in use, so this function's own handle can go.
    HandleClose(texture);
    return material;
}

void SetImage(FrameId imageId, u32 fileId, Size2f size, Size2f texSize) {
    const HGrMaterial material = CreateMaterial(fileId);
    CtlImgSetImage(imageId, material, size, texSize, {});
    HandleClose(material);
}

// The category goes out first, so that its listeners have dealt with it before they hear which
// entry to show.
void ShowEntry(u32 entryId) {
    FrameBroadcastMsg(STORE_MSG_SET_CATEGORY, ConstStoreGetEntry(entryId).category);
    FrameBroadcastMsg(STORE_MSG_ITEM_SHOW_DETAILS, entryId);
}

// The names have consecutive text ids: category 2 gives 32945. The argument must be a real
// category, so STORE_CATEGORIES has to be caught before, as the list's title does.
u32 GetCategoryName(u32 category) {
    constexpr u32 TEXT_CATEGORIES = 32943;
    return TEXT_CATEGORIES + category;
}

// ---- Looks that are added to other frames ----

u32 StorePanelProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_GET_INSETS) {
        *static_cast<Rect4f*>(out) = {5, 5, 5, 5};
        return 0;
    }
    if (hdr->msgId == FRAME_MSG_DRAW && UiIsLayer(*static_cast<const FrameMsgDraw*>(msg), FRAME_BORDER_LAYER)) {
        constexpr u32 FILE_PANEL = 200552, FILE_POPUP_PANEL = 200554;
        const Rect4f& rect = static_cast<const FrameMsgDraw*>(msg)->frameRect;
        // The border reaches beyond the frame, most of all at the top: around a 100 by 100 frame
        // it is 124 by 142. Whoever places a panel has to leave room for that.
        UiAddBorder(hdr->frameId, {rect.left - 13, rect.bottom - 16, rect.right + 11, rect.top + 26},
                    hdr->flags & STORE_PANEL_POPUP ? FILE_POPUP_PANEL : FILE_PANEL, {128, 128}, FRAME_BORDER_LAYER);
    }
    return FrameDefProc(hdr, msg, out);
}

u32 StoreHoverProc(const FrameHdr* hdr, const void* msg, void* out) {
    // The light is drawn only while the frame is hovered, so a change in hovering has to cause a
    // redraw.
    if (hdr->msgId == FRAME_MSG_MOUSE_HOVER) FrameInvalidate(hdr->frameId);
    const u32 result = FrameDefProc(hdr, msg, out);  // the light lies on what that draws
    if (hdr->msgId == FRAME_MSG_DRAW && UiIsLayer(*static_cast<const FrameMsgDraw*>(msg), FRAME_IMAGE_LAYER) &&
        FrameIsHovered(hdr->frameId)) {
        constexpr u32 FILE_HOVER = 296963;
        constexpr f32 REACH = 4;
        const Rect4f& rect = static_cast<const FrameMsgDraw*>(msg)->frameRect;
        FrameAddArtBorderThirds(hdr->frameId,
                                {rect.left - REACH, rect.bottom - REACH, rect.right + REACH, rect.top + REACH},
                                ConstFileName(FILE_HOVER), {32, 32}, GR_TEXOP_MODULATE_2X,
                                FADING | GR_TEXFLAG_MODEL_COLOR, FRAME_IMAGE_LAYER);
    }
    return result;
}

// ---- Badges ----

namespace {

class CStoreBadge : public CStoreCtl {
    static constexpr i32 CHILD_TEXT = 0;
    static constexpr u32 SIZE = 128;

    void OnFrameCreate(FrameParam isSale) override {
        constexpr u32 TEXT_SALE = 80522, TEXT_NEW = 88096;
        AddText(CHILD_TEXT, isSale ? TEXT_SALE : TEXT_NEW, CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER,
                {.flags = GR_TEXT_OUTLINE});
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr u32 FILE_BADGE = 366331;
        DrawBackground(draw, FILE_BADGE, {SIZE, SIZE});
    }
    void Arrange(CMargins& margins) override {
        margins.Inset(5, FRAME_MARGIN_EDGE_FLAGS);
        margins.Place(CHILD_TEXT, FILL);
    }
    // The size is fixed, whatever the text needs; the base would have derived it from the
    // children.
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {SIZE, SIZE}; }
};

}  // namespace

u32 StoreBadgeProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStoreBadge>(hdr, msg, out);
}

// ---- Prices ----

enum ECurrency : u32 {
    // Stands for a price in both of the currencies named below. Currency 1 is valid too and simply
    // needs no special treatment.
    CURRENCY_EITHER = 0,
    CURRENCY_WITH_COMMA = 2,
    CURRENCY_LAST = 3
};  // the first: of the other two

const char16_t* StoreFormatPrice(u32 currency, f32 amount) {
    constexpr u32 TEXT_PRICES[NET_SHOP_CURRENCIES] = {33142, 33142, 34889, 34891};
    ASSERT(currency < NET_SHOP_CURRENCIES);
    // The array has to be zeroed, because the replacement below runs over all of it and not just
    // up to the terminator. Even the largest f32 needs only 44 characters here.
    char16_t number[128] = {};
    StrPrintf(number, u"%.2f", amount);
    // An amount of 9.5 reads 9,50 in this currency and 9.50 in the others.
    if (currency == CURRENCY_WITH_COMMA) std::ranges::replace(number, u'.', u',');
    return TextEncodeIdArgs(TEXT_PRICES[currency], {{TEXT_STR1, number}});
}

static const char16_t* EncodePrice(const StorePriceInfo& info) {
    constexpr u32 TEXT_REDUCED = 78936;
    const auto format = [&info](u32 currency) { return StoreFormatPrice(currency, info.prices[currency]); };
    if (info.currency == CURRENCY_EITHER)
        return TextConcatCoded(TextConcatId(format(CURRENCY_WITH_COMMA), TEXT_LINE_BREAK), format(CURRENCY_LAST));
    if (info.listPrice <= 0) return format(info.currency);
    return TextEncodeIdArgs(TEXT_REDUCED, {{TEXT_CODED1, StoreFormatPrice(info.currency, info.listPrice)},
                                           {TEXT_CODED2, format(info.currency)}});
}

// Turns a markup text control into a price by choosing it as the base and handing it the finished
// text. The amounts themselves are not kept, so a change needs a complete StorePriceInfo.
u32 StorePriceProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
        *create.baseProc = CtlTextMlProc;
        // A frame may be created without a price, as the totals do, and then gets it through
        // STORE_PRICE_MSG_SET.
        if (create.createParam) *create.baseCreateParam = EncodePrice(*create.createParam.As<const StorePriceInfo>());
        return 0;
    }
    if (hdr->msgId != STORE_PRICE_MSG_SET) return FrameDefProc(hdr, msg, out);
    CtlTextMlSetCodedText(hdr->frameId, EncodePrice(*static_cast<const StorePriceInfo*>(msg)));
    return 0;
}

}  // namespace IUi::Store

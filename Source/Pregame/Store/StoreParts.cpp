/*
 * Builds and draws the small pieces that store screens share: text and image children, art, looks
 * for other frames, badges and prices. CreateMaterial and DrawArt use the same FADING flags and
 * blending, so pictures and drawn art fade alike. StorePanelProc and StoreHoverProc are laid over
 * a frame with a proc of its own and pass messages on with FrameDefProc. A price goes from
 * StorePriceInfo through EncodePrice and StoreFormatPrice into a coded text, which StorePriceProc
 * gives to the text control.
 */
#include <algorithm>

#include "Base/Str.h"
#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Pregame/Store/StoreInternal.h"
#include "Text/Lang.h"
#include "Ui/Core/UiApi.h"

namespace IUi::Store {

constexpr u32 FADING = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;

FrameId AddMarkup(FrameId parentId, i32 child, u32 textId, const UiTextLook& look) {
    const FrameId id = FrameCreate(parentId, UI_STYLE_IN_LAYOUT, child, CtlTextMlProc, TextEncodeId(textId));
    if (look.textStyle >= 0) FrameSetTextStyle(id, look.textStyle);
    CtlTextMlSetThirdColor(id, &look.color);
    CtlTextMlSetFlags(id, look.textFlags);
    return id;
}

FrameId AddImage(FrameId parentId, i32 child, u32 fileId, Size2f size) {
    const FrameId id = FrameCreate(parentId, UI_STYLE_IN_LAYOUT, child, CtlImgProc);
    // With fileId 0 the frame stays without a picture until someone calls SetImage for it.
    if (fileId) SetImage(id, fileId, size);
    return id;
}

FrameId AddRule(FrameId parentId, i32 child) {
    constexpr u32 FILE_RULE = 200559;
    return AddImage(parentId, child, FILE_RULE, {16, 16});
}

void SetImage(FrameId imageId, u32 fileId, Size2f size, Size2f texSize) {
    const HGrMaterial material = CreateMaterial(fileId);
    CtlImgSetImage(imageId, material, size, texSize, {});
    // CreateMaterial hands over its handle, so it has to be closed here once the control has been
    // given the material.
    HandleClose(material);
}

HGrMaterial CreateMaterial(u32 fileId) {
    const HGrTexture texture =
        GrTextureCreateFromFile(ConstFileName(fileId), GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_KEEP_RESIDENT);
    const u32 op = GR_TEXOP_BLEND, flags = FADING | GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V;
    const HGrMaterial material = GrMaterialCreate(1, &texture, &op, &flags, nullptr, nullptr, GR_MATERIAL_FLAT, 0);
    HandleClose(texture);
    return material;
}

void DrawArt(FrameId frameId, const Rect4f& rect, u32 fileId, Coord2u dims, u32 layer, Coord2u sourceDims) {
    // Without sourceDims, that is with x at 0, dims serves for both sizes.
    FrameAddArt(frameId, rect, ConstFileName(fileId), dims, {}, sourceDims.x ? sourceDims : dims, GR_TEXOP_BLEND,
                FADING, layer);
}

void DrawBackground(FrameId frameId, const FrameMsgDraw& draw, u32 fileId, Coord2u dims, Coord2u sourceDims) {
    if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
        DrawArt(frameId, draw.frameRect, fileId, dims, FRAME_BACKGROUND_LAYER, sourceDims);
}

void PlayClick() {
    constexpr u32 SOUND_CLICK = 175330;
    UiPlaySound(SOUND_CLICK);
}

void ShowEntry(u32 entryId) {
    FrameBroadcastMsg(STORE_MSG_SET_CATEGORY, ConstStoreGetEntry(entryId).category);
    FrameBroadcastMsg(STORE_MSG_ITEM_SHOW_DETAILS, entryId);
}

u32 GetCategoryName(u32 category) {
    constexpr u32 TEXT_CATEGORIES = 32943;
    // The texts must stand in the order of the categories: category 3 gives 32946.
    return TEXT_CATEGORIES + category;
}

// ---- Looks that are added to other frames ----

u32 StorePanelProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_GET_INSETS) {
        *static_cast<Rect4f*>(out) = {5, 5, 5, 5};
        // Returns at once, so the frame's own proc isn't asked and can't overwrite these insets.
        return 0;
    }
    if (hdr->msgId == FRAME_MSG_DRAW && UiIsLayer(*static_cast<const FrameMsgDraw*>(msg), FRAME_BORDER_LAYER)) {
        constexpr u32 FILE_PANEL = 200552, FILE_POPUP_PANEL = 200554;
        const Rect4f& rect = static_cast<const FrameMsgDraw*>(msg)->frameRect;
        // The border reaches past the frame by 13 left, 16 below, 11 right and 26 above, with y
        // growing upwards. A frame from (100, 50) to (300, 150) gets a border from (87, 34) to
        // (311, 176).
        UiAddBorder(hdr->frameId, {rect.left - 13, rect.bottom - 16, rect.right + 11, rect.top + 26},
                    hdr->flags & STORE_PANEL_POPUP ? FILE_POPUP_PANEL : FILE_PANEL, {128, 128}, FRAME_BORDER_LAYER);
    }
    return FrameDefProc(hdr, msg, out);
}

u32 StoreHoverProc(const FrameHdr* hdr, const void* msg, void* out) {
    // Whether the light shows is decided by FrameIsHovered while drawing, so a hover message has
    // to force a new draw.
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

class CStoreBadge : public CUiCtl {
    static constexpr i32 CHILD_TEXT = 0;
    static constexpr u32 SIZE = 128;

    void OnFrameCreate(FrameParam isSale) override {
        constexpr u32 TEXT_SALE = 80522, TEXT_NEW = 88096;
        // The create parameter picks the text: 0 gives TEXT_NEW, any other value TEXT_SALE.
        AddText(CHILD_TEXT, isSale ? TEXT_SALE : TEXT_NEW,
                {.textFlags = GR_TEXT_OUTLINE, .styles = CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER});
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr u32 FILE_BADGE = 366331;
        DrawBackground(m_frameId, draw, FILE_BADGE, {SIZE, SIZE});
    }
    void Arrange(CUiRoom& room) override {
        room.Inset(5);
        room.Rest(CHILD_TEXT);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {SIZE, SIZE}; }
};

}  // namespace

u32 StoreBadgeProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStoreBadge>(hdr, msg, out);
}

// ---- Prices ----

enum ECurrency : u32 {
    CURRENCY_EITHER = 0,
    CURRENCY_WITH_COMMA = 2,
    CURRENCY_LAST = 3
};  // the first: of the other two

const char16_t* StoreFormatPrice(u32 currency, f32 amount) {
    constexpr u32 TEXT_PRICES[NET_SHOP_CURRENCIES] = {33142, 33142, 34889, 34891};
    ASSERT(currency < NET_SHOP_CURRENCIES);
    // Zeroed because the replacement below runs over all 128 characters, also those behind the end
    // of the printed number.
    char16_t number[128] = {};
    StrPrintf(number, u"%.2f", amount);
    constexpr u32 WITH_COMMA[] = {LANG_FRENCH, LANG_GERMAN, LANG_ITALIAN, LANG_SPANISH, LANG_POLISH, LANG_RUSSIAN};
    // Currency 2 takes a comma in any language, the others only in the languages listed. 9.5
    // becomes "9,50" in currency 2; in currency 3 it is "9.50" in English and "9,50" in German.
    if (currency == CURRENCY_WITH_COMMA || std::ranges::count(WITH_COMMA, TextGetLanguage()))
        std::ranges::replace(number, u'.', u',');
    return TextEncodeIdArgs(TEXT_PRICES[currency], {{TEXT_STR1, number}});
}

static const char16_t* EncodePrice(const StorePriceInfo& info) {
    constexpr u32 TEXT_REDUCED = 78936;
    const auto format = [&info](u32 currency) { return StoreFormatPrice(currency, info.prices[currency]); };
    // For either currency both prices are shown, currency 2 above currency 3, and listPrice isn't
    // looked at. Otherwise a listPrice above 0 marks a reduction: with a listPrice of 14.99 and a
    // price of 9.99, the text gets 14.99 first and 9.99 second.
    if (info.currency == CURRENCY_EITHER)
        return TextConcatCoded(TextConcatId(format(CURRENCY_WITH_COMMA), TEXT_LINE_BREAK), format(CURRENCY_LAST));
    if (info.listPrice <= 0) return format(info.currency);
    return TextEncodeIdArgs(TEXT_REDUCED, {{TEXT_CODED1, StoreFormatPrice(info.currency, info.listPrice)},
                                           {TEXT_CODED2, format(info.currency)}});
}

u32 StorePriceProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
        *create.baseProc = CtlTextMlProc;
        // The base control gets the coded text in place of the price info. Without info the
        // parameter stays as it is, and the price can follow with STORE_PRICE_MSG_SET.
        if (create.createParam) *create.baseCreateParam = EncodePrice(*create.createParam.As<const StorePriceInfo>());
        return 0;
    }
    if (hdr->msgId != STORE_PRICE_MSG_SET) return FrameDefProc(hdr, msg, out);
    CtlTextMlSetCodedText(hdr->frameId, EncodePrice(*static_cast<const StorePriceInfo*>(msg)));
    return 0;
}

}  // namespace IUi::Store

#pragma once
#include "Frame/FrModel.h"
#include "Graphics/GrTypes.h"
#include "Image/ImgFormat.h"
#include "Text/ConstFile.h"

// What the skins of the game's controls have in common.

constexpr GrColor UI_COLOR_TEXT = 0xFFF0F0F0;
constexpr GrColor UI_COLOR_DISABLED = 0xFFA0A0A0;
constexpr GrColor UI_COLOR_SELECTED = 0xFFFFEAB8;  // also of labels and headings

constexpr bool UiIsLayer(const FrameMsgDraw& draw, u32 layer) {  // to be built
    return draw.layers >> layer & 1;
}

// A picture as a border: its corners keep their size.
inline void UiAddBorder(FrameId frameId, const Rect4f& rect, u32 fileId, Coord2u dims, u32 layer,
                        HGrModel* model = nullptr) {
    FrameAddArtBorderThirds(frameId, rect, ConstFileName(fileId), dims, GR_TEXOP_BLEND, 0, layer, model);
}
inline void UiDrawBorderPart(FrameId frameId, const FrameMsgDrawPart& part, u32 fileId, Coord2u dims) {
    UiAddBorder(frameId, part.rect, fileId, dims, part.layer, part.data.As<HGrModel>());
}
inline void UiDrawArtPart(FrameId frameId, const FrameMsgDrawPart& part, u32 fileId, Coord2u dims) {
    FrameAddArt(frameId, part.rect, ConstFileName(fileId), dims, {0, 0}, dims, GR_TEXOP_BLEND, 0, part.layer,
                part.data.As<HGrModel>());
}
// Brightens what lies below it, where the pointer is.
inline void UiAddHoverLight(FrameId frameId, const Rect4f& rect, u32 layer) {
    constexpr u32 FILE_HOVER_LIGHT = 134700;
    FrameAddArtBorderThirds(frameId, rect, ConstFileName(FILE_HOVER_LIGHT), {32, 32}, GR_TEXOP_MODULATE_2X,
                            GR_TEXFLAG_DXTL, layer);
}
inline void UiAddTint(FrameId frameId, const Rect4f& rect, GrColor color, u32 layer) {
    FrameAddMaterialQuad(frameId, rect, FrameModelColorMaterial(color), {1, 1}, {}, layer);
}

// Images of one size on a sheet, row by row.
inline HFrameImageList UiCutImages(u32 fileId, Coord2u dims, Coord2u imageDims, u32 count,
                                   u32 format = GR_FORMAT_ARGB8888) {
    return FrameImageListCreateFromArt(format, GR_TEXOP_BLEND, GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA,
                                       imageDims, dims, ConstFileName(fileId), count);
}

inline void UiAddSkinText(FrameId frameId, const FrameMsgText& text, u32 layoutFlags, u32 textFlags, GrColor color) {
    FrameAddText(frameId, text.text, text.length, text.rect, text.layoutFlags | layoutFlags, FRAME_TEXT_STYLE_DEFAULT,
                 text.textFlags | textFlags, color, text.params, text.models, FRAME_TEXT_LAYER);
}

// At once, and in place of a fade that is under way.
inline void UiSetOpacity(FrameId frameId, f32 opacity) {
    FrameFade(frameId, opacity, opacity, 0, FRAME_FADE_FROM_SOURCE);
}

// Where on the screen the middle of a frame lies, each from 0 to 1.
inline Coord2f UiGetScreenPlace(FrameId frameId) {
    Size2f size;
    FrameGetGeometry(frameId, nullptr, &size);
    const Coord2f middle = FrameMapPoint(frameId, {size.width / 2, size.height / 2}, FRAME_ROOT);
    const Size2f screen = FrameGetScreenSize();
    return {middle.x / screen.width, middle.y / screen.height};
}
struct UiScreenSide {
    bool isLeft = true, isLow = true;
    bool operator==(const UiScreenSide&) const = default;
};
inline UiScreenSide UiGetScreenSide(FrameId frameId) {
    const Coord2f place = UiGetScreenPlace(frameId);
    return {place.x < 0.5f, place.y < 0.5f};
}

inline void UiPlaceTipBeside(FrameId frameId, bool toRight) {
    constexpr u32 LEFT = FRAME_TIP_TOP | FRAME_TIP_LEFT, RIGHT = FRAME_TIP_TOP | FRAME_TIP_RIGHT;
    FrameSetTipPlacement(frameId, toRight ? RIGHT : LEFT, toRight ? LEFT : RIGHT, {});
}

// A number that a class keeps in its own word of a frame; 0 at first.
inline u32 UiGetWord(const FrameHdr* hdr) {
    return FrameParam(*hdr->param).Value();
}
inline bool UiSetWord(const FrameHdr* hdr, u32 word) {  // false: it was so already
    if (UiGetWord(hdr) == word) return false;
    *hdr->param = FrameParam(word).As<void>();
    return true;
}

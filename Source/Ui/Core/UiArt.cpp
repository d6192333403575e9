#include "Ui/Core/UiArt.h"

#include <utility>

#include "Frame/Controls/CtlBtn.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Image/ImgFormat.h"
#include "Text/ConstFile.h"
#include "Ui/Controls/UiCtlSkin.h"

namespace {

constexpr u32 FILE_HIGHLIGHTED = 122679;
constexpr u32 FILE_SELECTED = 122681;
constexpr u32 FILE_SELECTED_HIGHLIGHTED = 122683;
constexpr u32 FILE_BANNER = 164426;
constexpr u32 FILE_LOADING_BAND = 205455;
constexpr u32 FILE_TITLE_BUTTONS = 143762;
constexpr u32 FILE_TOGGLE_BUTTON = 151338;
constexpr u32 FILE_PANEL = 164437;

struct Vertex {
    f32 x, y, z, u, v;
};

HFrameImageList s_titleImages;
HFrameImageList s_toggleImages;

bool IsLayer(const FrameMsgDraw& draw, u32 layer) {
    return draw.layers >> layer & 1;
}

}  // namespace

bool UiArtDrawHighlight(FrameId frameId, const Rect4f& rect, u32 layer, bool isSelected, bool isHighlighted,
                        HGrModel* model) {
    if (!isSelected && !isHighlighted) return false;
    const u32 file = !isSelected ? FILE_HIGHLIGHTED : isHighlighted ? FILE_SELECTED_HIGHLIGHTED : FILE_SELECTED;
    constexpr f32 MARGIN = 2;
    const Rect4f border{rect.left - MARGIN, rect.bottom - MARGIN, rect.right + MARGIN, rect.top + MARGIN};
    FrameAddArtBorderThirds(frameId, border, ConstFileName(file), {16, 16}, GR_TEXOP_BLEND, 0, layer, model);
    return true;
}

void UiArtDrawFocus(FrameId frameId, const FrameMsgDraw& draw) {
    if (UiIsLayer(draw, FRAME_BORDER_LAYER) && FrameHasFocus(frameId))
        UiArtDrawHighlight(frameId, draw.frameRect, FRAME_BORDER_LAYER, false, true);
}

void UiArtAddBanner(FrameId frameId, Size2f size, u32 layer) {
    FrameAddArt(frameId, {0, 0, size.width, 64}, ConstFileName(FILE_BANNER), {256, 64}, {0, 0}, {256, 64},
                GR_TEXOP_BLEND, 0, layer);
}

// A cap at either end, and between them one column of the picture that is stretched.
void UiArtDrawLoadingBackdrop(FrameId frameId, Size2f size, u32 layer) {
    constexpr f32 CAP = 384, CAP_U = 0.75f, HEIGHT = 128;
    const f32 cap = std::min(CAP, size.width / 2);
    const f32 capU = cap < CAP ? cap / CAP : CAP_U;

    const HGrTexture texture = GrTextureCreateFromFile(ConstFileName(FILE_LOADING_BAND), GR_TEXTURE_KEEP_RESIDENT);
    const u32 op = GR_TEXOP_BLEND, flags = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;
    const HGrMaterial material =
        GrMaterialCreate(1, &texture, &op, &flags, nullptr, nullptr, GR_MATERIAL_FLAT, GR_SORT_PLAIN);
    HandleClose(texture);

    const Coord2f low = FramePixelRound({cap, size.height - HEIGHT});
    const Coord2f high = FramePixelRound({size.width - cap, size.height});
    const f32 right = FramePixelRound({size.width, 0}).x;
    constexpr f32 TOP = 1 / 256.0f, BOTTOM = 255 / 256.0f, EDGE = 1 / 1024.0f;
    const Vertex vertices[] = {
        {0, high.y, 0, EDGE, TOP},       {0, low.y, 0, EDGE, BOTTOM},    {low.x, high.y, 0, capU, TOP},
        {low.x, low.y, 0, capU, BOTTOM}, {high.x, high.y, 0, capU, TOP}, {high.x, low.y, 0, capU, BOTTOM},
        {right, high.y, 0, 0, TOP},      {right, low.y, 0, 0, BOTTOM},
    };
    constexpr u16 indices[] = {0, 2, 3, 0, 3, 1, 2, 4, 5, 2, 5, 3, 4, 6, 7, 4, 7, 5};
    const HGrGeoset geoset =
        GrGeosetCreate(arrsize(vertices), GR_FVF_POSITION | GR_FVF_TEXCOORDS(1), vertices, arrsize(indices), indices);
    const HGrModel model = GrModelCreate(1, &geoset, &material);
    HandleClose(geoset);
    HandleClose(material);
    GrModelSetMode(model, GR_MODEL_INTERFACE);
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrModelSetTransform(model, 0);
    FrameAddModels(frameId, {&model, 1}, layer);
    HandleClose(model);
}

HGrGeoset UiArtCreateQuad(Size2f size, std::span<const UiArtTexCoords> layers) {
    TArray<f32> vertices;
    const auto add = [&](f32 x, f32 y) {
        for (const f32 value : {x * size.width, y * size.height, 0.0f})
            vertices.Add(value);
        for (const UiArtTexCoords& layer : layers) {
            vertices.Add(layer.origin.x + x * layer.size.width);
            vertices.Add(layer.origin.y + (1 - y) * layer.size.height);
        }
    };
    add(0, 1);
    add(1, 1);
    add(0, 0);
    add(1, 0);
    constexpr u16 indices[] = {0, 1, 2, 1, 3, 2};
    return GrGeosetCreate(4, GR_FVF_POSITION | GR_FVF_TEXCOORDS(static_cast<u32>(layers.size())), vertices.begin(),
                          arrsize(indices), indices);
}

u32 UiTitleButtonProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlBtnProc;
            return 0;
        case FRAME_MSG_CLASS_REGISTER:
            s_titleImages = FrameImageListCreateFromArt(GR_FORMAT_ARGB8888, GR_TEXOP_BLEND,
                                                        GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA, {21, 21},
                                                        {128, 32}, ConstFileName(FILE_TITLE_BUTTONS), 6);
            return 0;
        case FRAME_MSG_CLASS_UNREGISTER:
            HandleClose(std::exchange(s_titleImages, {}));
            return 0;
        case FRAME_MSG_DRAW_PART: {
            const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
            if (part.part != CTL_BTN_PART_BODY) break;
            u32 image = hdr->styles & UI_TITLE_BUTTON_STYLE_RESTORE    ? 2
                        : hdr->styles & UI_TITLE_BUTTON_STYLE_MINIMIZE ? 4
                                                                       : 0;
            if (CtlBtnIsPushed(hdr->frameId)) ++image;
            FrameAddImage(hdr->frameId, part.rect, s_titleImages, image, part.layer, part.data.As<HGrModel>());
            return 0;
        }
        case FRAME_MSG_GET_INSETS:
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiArtToggleButtonProc(const FrameHdr* hdr, const void* msg, void* out) {
    const FrameId frameId = hdr->frameId;
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlBtnProc;
            return 0;
        case FRAME_MSG_CLASS_REGISTER:
            s_toggleImages = FrameImageListCreateFromArt(GR_FORMAT_ARGB8888, GR_TEXOP_BLEND, 0, {32, 16}, {64, 32},
                                                         ConstFileName(FILE_TOGGLE_BUTTON), 3);
            return 0;
        case FRAME_MSG_CLASS_UNREGISTER:
            HandleClose(std::exchange(s_toggleImages, {}));
            return 0;
        case FRAME_MSG_DRAW_PART: {
            const auto& part = *static_cast<const FrameMsgDrawPart*>(msg);
            if (part.part != CTL_BTN_PART_BODY) break;
            const bool isLit = FrameIsHovered(frameId) || CtlBtnIsChecked(frameId) || CtlBtnIsPushed(frameId);
            const u32 image = !FrameIsEnabled(frameId) ? 2 : isLit;
            FrameAddImage(frameId, part.rect, s_toggleImages, image, part.layer, part.data.As<HGrModel>());
            return 0;
        }
        case FRAME_MSG_MEASURE:
            *static_cast<const FrameMsgMeasure*>(msg)->size = {32, 16};
            return 0;
        case FRAME_MSG_GET_INSETS:
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiArtPanelProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = {8, 14, 16, 10};
            return 0;
        case FRAME_MSG_HIT_TEST_FRAME:
            return 0;
        case FRAME_MSG_DRAW: {
            const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
            if (IsLayer(draw, FRAME_BACKGROUND_LAYER))
                FrameAddArtBorderThirds(hdr->frameId, draw.frameRect, ConstFileName(FILE_PANEL), {128, 128},
                                        GR_TEXOP_BLEND, 0, FRAME_BACKGROUND_LAYER);
            break;
        }
    }
    return FrameDefProc(hdr, msg, out);
}

u32 UiArtCornerMarkerProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_DRAW) {
        const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
        const Rect4f& frame = draw.frameRect;
        const f32 middle = (frame.bottom + frame.top) / 2;
        if (IsLayer(draw, FRAME_BACKGROUND_LAYER))
            FrameAddArt(hdr->frameId, {frame.left - 16, middle - 7, frame.left, middle + 9},
                        ConstFileName(FILE_INLINE_ICONS), {16, 16}, {0, 0}, {16, 16}, GR_TEXOP_ADD_ALPHA, 0,
                        FRAME_BACKGROUND_LAYER);
    }
    return FrameDefProc(hdr, msg, out);
}

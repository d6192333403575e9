/*
 * Supplies the shared parts of the progress bars: fill pictures, fades and the arrows for the rate
 * of change. Fill sources are built from files, drawn into models as often as needed and then
 * freed; the models go into a list that the caller empties with UiProgressCloseModels. The arrow
 * pictures are shared by all users and counted, so each acquire needs one release, and drawing
 * arrows must happen between the two.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "Frame/FrModel.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Ui/Controls/UiCtlProgressInternal.h"
#include "Ui/Controls/UiCtlSkin.h"

namespace {

constexpr u32 FILE_RATE_ARROWS = 31522;

// Set exactly while the count below is above 0.
HFrameImageList sm_rateArrowImageList;
u32 sm_referenceCount;

struct Vertex {
    f32 x, y, z, u, v;
};

f32 GetFraction(u32 value, u32 maximum) {
    // A maximum of 0 gives an empty bar instead of a division by zero. A value above the maximum
    // isn't cut off and gives more than 1.
    return maximum ? static_cast<f32>(value) / static_cast<f32>(maximum) : 0;
}

HGrModel DrawFillStrip(const Rect4f& rect, const FillSource& source, u32 value, u32 maximum) {
    const f32 tipWidth = static_cast<f32>(source.tipRight - source.tipLeft), width = static_cast<f32>(source.dims.x);
    // The picture keeps its width and slides so that its tip marks the value. With a bar from 0 to
    // 200, a picture 64 wide, its tip from 24 to 40 and half the value, tip is 92, start 68 and
    // end 132.
    const f32 tip = std::round(rect.left + (rect.Width() - tipWidth) * GetFraction(value, maximum));
    const f32 start = std::min(tip, tip + tipWidth) - static_cast<f32>(source.tipLeft);
    const f32 end = std::max(tip, tip + tipWidth) + width - static_cast<f32>(source.tipRight);
    const f32 drawnStart = std::max(start, rect.left), drawnEnd = std::min(end, rect.right);
    const f32 perUnit = (source.texMax.x - source.texMin.x) / width;
    // Where the picture runs past the bar, the texture is cut by the same share instead of
    // squeezed. Where it falls short, both ends of the outer quad have the same texture
    // coordinate, so the picture's edge column is stretched to the end of the bar.
    const std::pair<f32, f32> columns[] = {{rect.left, source.texMin.x},
                                           {drawnStart, source.texMin.x + (drawnStart - start) * perUnit},
                                           {drawnEnd, source.texMax.x - (end - drawnEnd) * perUnit},
                                           {rect.right, source.texMax.x}};
    Vertex vertices[8];
    for (u32 i = 0; i < arrsize(columns); ++i) {
        vertices[2 * i] = {columns[i].first, rect.top, 0, columns[i].second, source.texMin.y};
        vertices[2 * i + 1] = {columns[i].first, rect.bottom, 0, columns[i].second, source.texMax.y};
    }
    TArray<u16> indices;
    const auto addQuad = [&](u16 first) {
        // Vertices come in pairs, top then bottom, so two neighbouring columns make one quad of
        // two triangles.
        for (const u16 corner : {0, 1, 2, 1, 3, 2})
            indices.Add(static_cast<u16>(first + corner));
    };
    if (start > rect.left) addQuad(0);
    addQuad(2);
    if (end < rect.right) addQuad(4);
    const HGrGeoset geoset = GrGeosetCreate(arrsize(vertices), GR_FVF_POSITION | GR_FVF_TEXCOORDS(1), vertices,
                                            indices.Count(), indices.begin());
    const HGrModel model = GrModelCreate(1, &geoset, &source.material);
    HandleClose(geoset);
    GrModelSetMode(model, GR_MODEL_INTERFACE);
    // The model is given an identity transform; push and pop leave the world transform of the
    // surrounding drawing as it was.
    GrTransformPush(GR_TRANSFORM_WORLD);
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrModelSetTransform(model, 0);
    GrTransformPop(GR_TRANSFORM_WORLD);
    return model;
}

}  // namespace

// Needs at least as many file ids as sources, and sources that hold no material; a used one has to
// go through UiProgressFreeFillSources first.
void UiProgressBuildFillSources(std::span<FillSource> sources, std::span<const u32> fileIds, Coord2u dims, i32 tipLeft,
                                i32 tipRight, FillSourceAdjust adjust) {
    const HFrameImageList list = FrameImageListCreate(GR_FORMAT_ARGB8888, GR_TEXOP_BLEND, PROGRESS_TEXFLAGS, dims);
    for (std::size_t i = 0; i < sources.size(); ++i) {
        FillSource& source = sources[i];
        ASSERT(!source.material);
        const u32 image = FrameImageListAllocIndex(list);
        constexpr u32 FLAGS = GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_KEEP_RESIDENT;
        HGrTexture texture =
            GrTextureCreateFromFile(ConstFileName(fileIds[i]), adjust ? FLAGS | GR_TEXTURE_ENABLE_MODIFICATION : FLAGS);
        // The texture that adjust returns takes the place of the loaded one, and it is this one
        // that is closed below.
        if (adjust) texture = adjust(texture, static_cast<u32>(i));
        FrameImageListSetImage(list, image, texture, {0, 0}, 0, 0);
        HandleClose(texture);
        Size2f texSize;
        source.material = FrameImageListGetImage(list, image, &texSize, &source.texMin);
        source.texMax = {source.texMin.x + texSize.width, source.texMin.y + texSize.height};
        source.dims = dims;
        source.tipLeft = tipLeft;
        source.tipRight = tipRight;
    }
    HandleClose(list);
}

void UiProgressFreeFillSources(std::span<FillSource> sources) {
    for (FillSource& source : sources)
        HandleClose(std::exchange(source.material, {}));
}

void UiProgressAddFill(TArray<HGrModel>* models, const Rect4f& rect, const FillSource* source, u32 value, u32 maximum) {
    if (source) {
        models->Add(DrawFillStrip(rect, *source, value, maximum));
        return;
    }
    // Without a source the bar is two plain quads that meet at the value.
    constexpr GrColor FULL = 0xFFFF00FF, EMPTY = 0xFF800080;
    const f32 middle = rect.left + rect.Width() * GetFraction(value, maximum);
    models->Add(FrameModelQuad({rect.left, rect.bottom, middle, rect.top}, {}, {1, 1}, FrameModelColorMaterial(FULL)));
    models->Add(
        FrameModelQuad({middle, rect.bottom, rect.right, rect.top}, {}, {1, 1}, FrameModelColorMaterial(EMPTY)));
}

void UiProgressCloseModels(TArray<HGrModel>* models) {
    for (const HGrModel model : *models)
        HandleClose(model);
    models->Truncate(0);
}

f32 UiProgressFade(f32 remaining, f32 duration) {
    // Also keeps the division below from a duration of 0; such a fade counts as finished.
    if (duration <= 0) return 1;
    const f32 share = 1 - remaining / duration;
    // Starts and ends slowly. With remaining between duration and 0 it runs from 0 to 1: three
    // quarters left give about 0.16, half left gives 0.5.
    return std::clamp(3 * share * share - 2 * share * share * share, 0.0f, 1.0f);
}

GrColor UiProgressFadeColor(f32 remaining, GrColor from, GrColor to) {
    const f32 share = UiProgressFade(remaining, PROGRESS_COLOR_SECONDS);
    GrColor color = 0;
    for (u32 shift = 0; shift < 32; shift += 8) {
        // Each of the four bytes is blended alone, so none carries into its neighbour: from 0 to
        // 255 at one half gives 127.
        const f32 low = static_cast<f32>(from >> shift & 255), high = static_cast<f32>(to >> shift & 255);
        color |= static_cast<u32>(low + (high - low) * share) << shift;
    }
    return color;
}

void UiProgressAcquireRateArrows() {
    // Only the first user cuts the pictures; later ones just raise the count.
    if (sm_referenceCount++) return;
    ASSERT(!sm_rateArrowImageList);
    sm_rateArrowImageList = UiCutImages(FILE_RATE_ARROWS, {32, 16}, {10, 16}, 2);
}
void UiProgressReleaseRateArrows() {
    ASSERT(sm_referenceCount);
    if (!--sm_referenceCount) HandleClose(std::exchange(sm_rateArrowImageList, {}));
}

// Lays arrows outwards from the middle, to the right for a count above 0 and to the left below it.
// The count must not be 0, since the spacing divides by it. With models given, the caller has to
// close what is added.
void UiProgressDrawRateArrows(FrameId frameId, u32 contentLayer, const Rect4f& boundingRect, i32 count, f32 arrowHeight,
                              f32 textWidth, TArray<HGrModel>* models) {
    ASSERT(count);
    ASSERT(arrowHeight > 0.0f);
    ASSERT(textWidth >= 0.0f);
    const Size2f dims = FrameImageListGetImageDims(sm_rateArrowImageList);
    const f32 width = dims.width / dims.height * arrowHeight;
    const f32 middle = (boundingRect.left + boundingRect.right) / 2, y = (boundingRect.bottom + boundingRect.top) / 2;
    // Keeps one arrow width free on each side of the text, or three widths in the middle without
    // text.
    const f32 span = textWidth > 0 ? 2 * width + textWidth : 3 * width;
    const bool isRising = count > 0;
    const f32 arrows = std::abs(static_cast<f32>(count)), room = (boundingRect.Width() - span) / 2 - width;
    // With arrows 10 wide, a bar of 200 and a text of 40, room is 60: 3 arrows stand 10 apart, 10
    // stand 6 apart, and 20 are held at 5.
    const f32 step = std::clamp(room / arrows, width / 2, width);  // many stand closer, and not on the text
    f32 x = isRising ? middle + span / 2 : middle - span / 2 - width;
    // Arrows that would leave the rectangle are dropped: of those 20, starting at 130, 13 fit.
    for (f32 left = arrows; left > 0 && x >= boundingRect.left && x + width <= boundingRect.right; --left) {
        HGrModel model;
        FrameAddImage(frameId, {x, y - arrowHeight / 2, x + width, y + arrowHeight / 2}, sm_rateArrowImageList,
                      isRising, contentLayer, models ? &model : nullptr);
        if (models) models->Add(model);
        x += isRising ? step : -step;
    }
}

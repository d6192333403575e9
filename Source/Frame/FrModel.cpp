/*
 * Builds the flat models that frames show, such as pictures, stretched borders, dashed outlines
 * and plain rectangles, and puts them into a layer of a frame. The FrameAdd functions that take a
 * rectangle snap it to pixels, have a FrameModel function make vertices and a material, and pass
 * the model from CreateModel on through AddModel. Materials of art files and plain colours are
 * shared in two caches, which own them until FrameModelCacheFree. FrameDrawPart instead asks the
 * frame by message to draw a part, and FrameStockPartProc answers that with a coloured rectangle.
 */
#include "Frame/FrModel.h"

#include <algorithm>
#include <cmath>

#include "Base/Hash.h"
#include "Base/Math.h"
#include "Base/Mem.h"
#include "Base/Str.h"
#include "Frame/FrInternal.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Image/ImgFormat.h"

namespace {

constexpr u32 FRAME_MODEL_TAG = HANDLE_KEY("frme");
constexpr u32 FLAT_FVF = GR_FVF_POSITION | GR_FVF_TEXCOORDS(1);

// Handed over raw, so the members must stay in the order of FLAT_FVF: position, then one pair of
// texture coordinates.
struct Vertex {
    f32 x, y, z, u, v;
};
// Corners 0 and 1 lie on one side, 2 and 3 opposite them; the two triangles share the edge from 1
// to 2.
constexpr u16 QUAD_INDICES[] = {0, 2, 1, 1, 2, 3};

HGrModel CreateModel(std::span<const Vertex> vertices, std::span<const u16> indices, HGrMaterial material) {
    const HGrGeoset geoset = GrGeosetCreate(static_cast<u32>(vertices.size()), FLAT_FVF, vertices.data(),
                                            static_cast<u32>(indices.size()), indices.data());
    const HGrModel model = GrModelCreate(1, &geoset, &material);
    ASSERT(model);
    // The model holds on to the geoset, so this handle can go. The material's handle stays with
    // the caller, who closes it or leaves it to a cache.
    HandleClose(geoset);
    GrModelSetTag(model, FRAME_MODEL_TAG);
    GrModelSetMode(model, GR_MODEL_INTERFACE);
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrModelSetTransform(model, 0);
    return model;
}

// ---- Art ----

constexpr u32 ART_ARGUMENTS = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;

// Names are compared without regard to case, so the hash has to ignore it too, or equal keys would
// not find each other.
struct ArtKey {
    const char16_t* file = nullptr;
    u32 texOp = 0;
    u32 texFlags = 0;
    u32 GetHash() const { return StrHashI(file) + texOp * 31 + texFlags * 131; }
    bool operator==(const ArtKey& other) const {
        return texOp == other.texOp && texFlags == other.texFlags && !StrCmpI(file, other.file);
    }
};

// Owns a copy of the file name, because the key of a search just borrows the caller's string.
struct ArtMaterial : ArtKey {
    explicit ArtMaterial(const ArtKey& key) : ArtKey{StrDup(key.file), key.texOp, key.texFlags} {}
    ~ArtMaterial() {
        HandleClose(material);
        MemFree(const_cast<char16_t*>(file));
    }
    HGrMaterial material;
    THashLink m_hashLink;
};
THash<ArtMaterial, ArtKey> s_art(&ArtMaterial::m_hashLink);

// The handle belongs to the cache, so callers don't close it. The key holds the flags as passed,
// before others are added below, so that the same request finds its entry again.
HGrMaterial FrameModelArtMaterial(const char16_t* artFile, u32 texOp, u32 texFlags) {
    const ArtKey key{artFile, texOp, texFlags};
    if (const ArtMaterial* art = s_art.Find(key)) return art->material;
    const HGrTexture texture = GrTextureCreateFromFile(artFile, GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_KEEP_RESIDENT);
    ASSERT(texture);
    auto* art = new ArtMaterial(key);
    u32 flags = texFlags | GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V;
    if (!(flags & GR_TEXFLAG_DXTL)) flags |= ART_ARGUMENTS;
    // Relies on the order of the GR_TEXOP_ values.
    const u32 sort = texOp < GR_TEXOP_MODULATE ? GR_SORT_PLAIN : GR_SORT_INTERFACE_MODULATE;
    art->material = GrMaterialCreate(1, &texture, &texOp, &flags, nullptr, nullptr, GR_MATERIAL_FLAT, sort);
    HandleClose(texture);
    s_art.Add(art);
    return art->material;
}

// What a quad shows of a picture on one axis. Pixel for pixel it is drawn as it is; a scaled part ends half a pixel
// before its neighbours, which would shine through.
struct TextureSpan {
    f32 origin, size;
};

TextureSpan SpanOf(u32 source, u32 size, u32 artSize, f32 drawn) {
    // Take 32 pixels from 16 on in a picture of 64. Unscaled, the span begins at 16 / 64 and is 32
    // / 64 long; scaled, it begins at 16.5 / 64 and is 31 / 64 long. A single pixel that is scaled
    // gets a span of zero and shows just its centre.
    const f32 inset = std::fabs(drawn / FrameGetPixelSize() - static_cast<f32>(size)) < 0.1f ? 0 : 0.5f;
    const f32 texel = 1 / static_cast<f32>(artSize);
    return {(static_cast<f32>(source) + inset) * texel, (static_cast<f32>(size) - 2 * inset) * texel};
}

// ---- Plain colours ----

struct ColorMaterial {
    GrColor color;
    HGrMaterial material;
};
TArray<ColorMaterial> s_colors;

// ---- Borders ----

// Where the four lines of a border's grid lie on one axis, and what they show of the picture.
struct GridAxis {
    f32 position[4];
    f32 texture[4];
};

// low may exceed high: the vertical axis runs from top to bottom, as the picture does, and sign
// turns the insets round. An inset is both a distance in the rectangle and a number of picture
// pixels. From 0 to 100 with insets of 10 and a picture of 40, the lines lie at 0, 10, 90, 100 and
// show 0, 0.25, 0.75, 1.
GridAxis BorderAxis(f32 low, f32 high, f32 nearInset, f32 farInset, f32 artExtent) {
    const f32 sign = low <= high ? 1.0f : -1.0f;
    GridAxis axis{{low, low + sign * nearInset, high - sign * farInset, high},
                  {0, nearInset / artExtent, 1 - farInset / artExtent, 1}};
    if (std::fabs(high - low) < nearInset + farInset) {  // both sides shrink and meet
        // Splits the length in the ratio of the insets and crops the picture instead of squeezing
        // it. For a length of 12, insets of 10 and 20 and a picture of 32, the near side is 4 long
        // and shows the first 4 / 32, the far side shows the last 8 / 32, and the middle vanishes.
        const f32 split = low + (high - low) * nearInset / (nearInset + farInset);
        axis.position[1] = axis.position[2] = split;
        axis.texture[1] = std::fabs(split - low) / artExtent;
        axis.texture[2] = 1 - std::fabs(high - split) / artExtent;
    }
    return axis;
}

}  // namespace

// Texture coordinates run downwards while y runs upwards, so the top edge gets texOrigin.y.
HGrModel FrameModelQuad(const Rect4f& rect, Coord2f texOrigin, Size2f texSize, HGrMaterial material) {
    const f32 right = texOrigin.x + texSize.width, bottom = texOrigin.y + texSize.height;
    const Vertex vertices[4] = {{rect.left, rect.top, 0, texOrigin.x, texOrigin.y},
                                {rect.right, rect.top, 0, right, texOrigin.y},
                                {rect.left, rect.bottom, 0, texOrigin.x, bottom},
                                {rect.right, rect.bottom, 0, right, bottom}};
    return CreateModel(vertices, QUAD_INDICES, material);
}

HGrModel FrameModelArtQuad(const Rect4f& rect, const char16_t* artFile, Coord2u artSize, Coord2u sourcePosition,
                           Coord2u sourceSize, u32 texOp, u32 texFlags) {
    const TextureSpan x = SpanOf(sourcePosition.x, sourceSize.x, artSize.x, rect.Width());
    const TextureSpan y = SpanOf(sourcePosition.y, sourceSize.y, artSize.y, rect.Height());
    return FrameModelQuad(rect, {x.origin, y.origin}, {x.size, y.size},
                          FrameModelArtMaterial(artFile, texOp, texFlags));
}

HGrModel FrameModelArtBorder(const Rect4f& rect, const Rect4f& insets, const char16_t* artFile, Coord2u artSize,
                             u32 texOp, u32 texFlags) {
    const GridAxis x = BorderAxis(rect.left, rect.right, insets.left, insets.right, static_cast<f32>(artSize.x));
    const GridAxis y = BorderAxis(rect.top, rect.bottom, insets.top, insets.bottom, static_cast<f32>(artSize.y));
    Vertex vertices[16];
    u16 indices[54];
    u16* index = indices;
    for (u16 row = 0; row < 4; ++row) {
        for (u16 column = 0; column < 4; ++column) {
            const u16 corner = static_cast<u16>(row * 4 + column);
            vertices[corner] = {x.position[column], y.position[row], 0, x.texture[column], y.texture[row]};
            // The last row and column begin no cell. That leaves 9 cells of 6 indices, which fill
            // the 54; corner + 4 is the corner below.
            if (row == 3 || column == 3) continue;
            for (const u16 step : {0, 4, 1, 1, 4, 5})
                *index++ = static_cast<u16>(corner + step);
        }
    }
    return CreateModel(vertices, indices, FrameModelArtMaterial(artFile, texOp, texFlags));
}

// Four bars, because the graphics card may not know lines.
HGrModel FrameModelStipple(const Rect4f& rect, GrColor color, u32 pattern) {
    constexpr u32 BITS = 32;
    GrColor pixels[BITS];
    // Bit 0 becomes the first pixel, and a cleared bit a fully transparent one.
    for (u32 bit = 0; bit < BITS; ++bit)
        pixels[bit] = pattern >> bit & 1 ? color : 0;
    u8* level = reinterpret_cast<u8*>(pixels);
    const HGrTexture texture = GrTextureCreate({&level, GR_FORMAT_ARGB8888, {BITS, 1}, 1, GR_TEXTURE_FULL_DETAIL});
    const u32 op = GR_TEXOP_BLEND;
    const u32 flags = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA | GR_TEXFLAG_CLAMP_V | GR_TEXFLAG_WRAP_U;
    const HGrMaterial material =
        GrMaterialCreate(1, &texture, &op, &flags, nullptr, nullptr, GR_MATERIAL_FLAT, GR_SORT_PLAIN);
    HandleClose(texture);

    // One pixel thick, also where a small screen shows everything scaled down.
    const FrameScreen& screen = FrameGetScreen();
    const f32 pixel = std::max(screen.pixelSize, screen.size.width / static_cast<f32>(screen.pixels.x));
    // The texture wraps along u after 32 units, so one bit covers one unit: a width of 100 shows
    // the pattern 3.125 times.
    const f32 across = rect.Width() / BITS, up = rect.Height() / BITS;
    const auto [left, bottom, right, top] = rect;
    // The lower and upper bars, then the left and right ones, with four corners each. In the
    // upright bars u runs from bottom to top, so that the pattern follows the edge.
    const Vertex vertices[16] = {
        {left, bottom, 0, 0, 0},
        {right, bottom, 0, across, 0},
        {left, bottom + pixel, 0, 0, 0},
        {right, bottom + pixel, 0, across, 0},
        {left, top - pixel, 0, 0, 0},
        {right, top - pixel, 0, across, 0},
        {left, top, 0, 0, 0},
        {right, top, 0, across, 0},
        {left, bottom, 0, 0, 0},
        {left, top, 0, up, 0},
        {left + pixel, bottom, 0, 0, 0},
        {left + pixel, top, 0, up, 0},
        {right - pixel, bottom, 0, 0, 0},
        {right - pixel, top, 0, up, 0},
        {right, bottom, 0, 0, 0},
        {right, top, 0, up, 0},
    };
    u16 indices[24];
    // i / 6 is the bar, whose corners begin at four times that: i = 8 lies in bar 1 and gives 4 +
    // 1 = 5.
    for (u16 i = 0; i < 24; ++i)
        indices[i] = static_cast<u16>(i / 6 * 4 + QUAD_INDICES[i % 6]);
    const HGrModel model = CreateModel(vertices, indices, material);
    HandleClose(material);
    return model;
}

// The cache keeps the handle, as with art, so callers don't close it. A colour that is asked for
// again costs a walk through the list but no new material.
HGrMaterial FrameModelColorMaterial(GrColor color) {
    for (const ColorMaterial& known : s_colors) {
        if (known.color == color) return known.material;
    }
    return s_colors.Push({color, GrBuildColorMaterial(color, GR_MATERIAL_FLAT, 0)})->material;
}

void FrameModelCacheFree() {
    // The loop ends because deleting an entry also takes it out of the table, through its hash
    // link.
    while (ArtMaterial* art = s_art.Head())
        delete art;
    for (const ColorMaterial& known : s_colors)
        HandleClose(known.material);
    s_colors.Clear();
}

// ---- Into the layers of frames ----

namespace {

// Rounds both edges the same way, so that rectangles with a common edge still meet: with pixels of
// size 1, 0 to 10.3 and 10.3 to 20 meet at 11. One between two pixel edges, such as 10.2 to 10.8,
// loses its extent.
Rect4f SnapToPixels(const Rect4f& rect) {
    return {FramePixelCeil(rect.left), FramePixelCeil(rect.bottom), FramePixelCeil(rect.right),
            FramePixelCeil(rect.top)};
}

// The caller who asks for the model gets a handle of its own.
void AddModel(FrameId frameId, HGrModel grModel, u32 layer, HGrModel* out) {
    FrameContentAdd(FrameFromId(frameId), {&grModel, 1}, layer, !out);
    if (out) *out = grModel;
}

void CheckArt(const char16_t* artFilename, Coord2u artDims) {
    ASSERT(artFilename);
    ASSERT(MathIsPow2(artDims.x));
    ASSERT(MathIsPow2(artDims.y));
    ASSERT(artDims.x >= artDims.y);
}

}  // namespace

void FrameAddArt(FrameId frameId, const Rect4f& rect, const char16_t* artFile, Coord2u artSize, Coord2u sourcePosition,
                 Coord2u sourceSize, u32 texOp, u32 texFlags, u32 layer, HGrModel* model) {
    CheckArt(artFile, artSize);
    // Cleared first, so that the caller finds an empty handle when there is nothing to draw.
    if (model) *model = {};
    if (MathRectIsEmpty(rect)) return;
    AddModel(frameId,
             FrameModelArtQuad(SnapToPixels(rect), artFile, artSize, sourcePosition, sourceSize, texOp, texFlags),
             layer, model);
}

void FrameAddArtBorder(FrameId frameId, const Rect4f& rect, const Rect4f& insets, const char16_t* artFile,
                       Coord2u artSize, u32 texOp, u32 texFlags, u32 layer, HGrModel* model) {
    CheckArt(artFile, artSize);
    AddModel(frameId, FrameModelArtBorder(SnapToPixels(rect), insets, artFile, artSize, texOp, texFlags), layer, model);
}

void FrameAddArtBorderThirds(FrameId frameId, const Rect4f& rect, const char16_t* artFile, Coord2u artSize, u32 texOp,
                             u32 texFlags, u32 layer, HGrModel* model) {
    // Insets of a third cut the picture into nine equal parts.
    const f32 x = static_cast<f32>(artSize.x) / 3, y = static_cast<f32>(artSize.y) / 3;
    FrameAddArtBorder(frameId, rect, {x, y, x, y}, artFile, artSize, texOp, texFlags, layer, model);
}

void FrameAddImage(FrameId frameId, const Rect4f& rect, HFrameImageList images, u32 index, u32 layer, HGrModel* model) {
    Size2f texSize;
    Coord2f texOrigin;
    const HGrMaterial material = FrameImageListGetImage(images, index, &texSize, &texOrigin);
    // As SpanOf does: pixel for pixel the whole image is drawn, else what lies inside its outer pixels' centres.
    const Size2f dims = FrameImageListGetImageDims(images);
    const auto widen = [](f32 drawn, f32 pixels, f32* origin, f32* size) {
        // The size from the list spans pixels - 1 texels. For 16 pixels in a texture of 64, 15 /
        // 64 gives a texel of 1 / 64; the origin moves back by half of that and the size becomes
        // 16 / 64. The test for a single pixel also prevents a division by zero.
        if (pixels <= 1 || std::fabs(drawn / FrameGetPixelSize() - pixels) >= 0.1f) return;
        const f32 texel = *size / (pixels - 1);
        *origin -= texel / 2;
        *size += texel;
    };
    widen(rect.Width(), dims.width, &texOrigin.x, &texSize.width);
    widen(rect.Height(), dims.height, &texOrigin.y, &texSize.height);
    FrameAddMaterialQuad(frameId, rect, material, texSize, texOrigin, layer, model);
    // Unlike the cached materials, this handle has to be closed here.
    HandleClose(material);
}

// texSize comes before texOrigin, the other way round than in FrameModelQuad. The material's
// handle stays with the caller.
void FrameAddMaterialQuad(FrameId frameId, const Rect4f& rect, HGrMaterial material, Size2f texSize, Coord2f texOrigin,
                          u32 layer, HGrModel* model) {
    ASSERT(material);
    AddModel(frameId, FrameModelQuad(SnapToPixels(rect), texOrigin, texSize, material), layer, model);
}

void FrameAddModels(FrameId frameId, std::span<const HGrModel> models, u32 layer) {
    FrameContentAdd(FrameFromId(frameId), models, layer, false);
}

void FrameAddOutline(FrameId frameId, const Rect4f& rect, GrColor color, u32 pattern, u32 layer, HGrModel* model) {
    AddModel(frameId, FrameModelStipple(SnapToPixels(rect), color, pattern), layer, model);
}

u32 FrameDrawPart(FrameId frameId, u32 part, u32 state, const Rect4f& rect, u32 layer, FrameParam data) {
    // Lives on the stack, so a handler must not keep its address.
    const FrameMsgDrawPart msg{part, state, rect, layer, data};
    return FrameSend(FrameFromId(frameId), FRAME_MSG_DRAW_PART, &msg);
}

// What a part looks like that no class draws: a plain rectangle in the colour of its layer.
u32 FrameStockPartProc(const FrameHdr* hdr, const void* msg, void* out) {
    // Indexed by layer, so a further layer needs a colour here. The values are ARGB; the last two
    // are black with an alpha of 32 out of 255.
    static constexpr GrColor s_layerColor[] = {0xFF000000, 0xFF202020, 0xFF808080, 0xFFFFFFFF, 0xFF808080,
                                               0xFF808080, 0xFFFFFFFF, 0xFFFFFFFF, 0x20000000, 0x20000000};
    if (hdr->msgId != FRAME_MSG_DRAW_PART) return FrameDefProc(hdr, msg, out);
    const FrameMsgDrawPart& add = *static_cast<const FrameMsgDrawPart*>(msg);
    ASSERT(add.layer < std::size(s_layerColor));
    // data carries the address where the sender wants the model's handle, or null. Part and state
    // make no difference to the look.
    FrameAddMaterialQuad(hdr->frameId, add.rect, FrameModelColorMaterial(s_layerColor[add.layer]), {1, 1}, {},
                         add.layer, add.data.As<HGrModel>());
    return 0;
}

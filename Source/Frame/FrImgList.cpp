#include <algorithm>
#include <bit>
#include <vector>

#include "Frame/FrApi.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Image/ImgBlt.h"
#include "Image/ImgFormat.h"

// Images of one size in the cells of shared textures, the pages. A page has one material, so that many icons
// are drawn from it.

namespace {

constexpr u32 KEY_IMAGE_LIST = HANDLE_KEY("frim");
constexpr u32 LAYERS = 2;
constexpr u32 PAGE_FLAGS = GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_KEEP_RESIDENT | GR_TEXTURE_ENABLE_MODIFICATION;

struct Layer {
    u32 format, texOp, texFlags;
    TArray<HGrTexture> pages;  // null while nothing was written there
};

struct Cell {
    u32 page;
    Coord2i position;  // in pixels
};

class CFrameImageList : public CRefObject {
public:
    CFrameImageList(Coord2u imgDims, Coord2u pageDims) : m_imgDims(imgDims), m_pageDims(pageDims) {}
    ~CFrameImageList() override {
        for (const Layer& layer : m_layers)
            for (const HGrTexture page : layer.pages)
                HandleCloseSafe(page);
        for (const HGrMaterial material : m_materials)
            HandleCloseSafe(material);
    }

    void AddLayer(u32 format, u32 texOp, u32 texFlags) {
        const u32 layer = static_cast<u32>(m_layers.size());
        ASSERT(layer < LAYERS);
        m_layers.push_back({format, texOp, texFlags | GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V, {}});
    }

    Cell Find(u32 index) const {
        ASSERT(index < m_nextIndex);
        for (const u32* ptr = m_freeIndices.begin(); ptr != m_freeIndices.end(); ++ptr)
            ASSERT(index != *ptr);
        const u32 perRow = m_pageDims.x / m_imgDims.x, perPage = perRow * (m_pageDims.y / m_imgDims.y);
        const u32 cell = index % perPage;
        return {index / perPage,
                {static_cast<i32>(cell % perRow * m_imgDims.x), static_cast<i32>(cell / perRow * m_imgDims.y)}};
    }

    HGrTexture GetPageToWrite(u32 flags, u32 page) {
        const u32 layer = flags & FRAME_IMAGE_SECOND_LAYER ? 1 : 0;
        ASSERT(layer < m_layers.size());
        TArray<HGrTexture>& pages = m_layers[layer].pages;
        pages.SetCountZeroed(std::max(pages.Count(), page + 1));
        if (!pages[page]) {
            pages[page] = GrTextureCreateEmpty(m_layers[layer].format, m_pageDims, 0, PAGE_FLAGS);
            if (page < m_materials.Count()) HandleCloseSafe(std::exchange(m_materials[page], {}));
        }
        return pages[page];
    }

    HGrMaterial GetMaterial(u32 page) {
        m_materials.SetCountZeroed(std::max(m_materials.Count(), page + 1));
        if (m_materials[page]) return m_materials[page];
        HGrTexture textures[LAYERS];
        u32 count = 0, texOps[LAYERS], texFlags[LAYERS];
        for (const Layer& layer : m_layers) {
            if (page >= layer.pages.Count() || !layer.pages[page]) continue;
            textures[count] = layer.pages[page];
            texOps[count] = layer.texOp;
            texFlags[count++] = layer.texFlags;
        }
        if (!count) {  // an image that nobody has written yet is clear
            GetPageToWrite(0, page);
            return GetMaterial(page);
        }
        return m_materials[page] = GrMaterialCreate(count, textures, texOps, texFlags, nullptr, nullptr,
                                                    m_materialFlags | GR_MATERIAL_FLAT, m_sortOrder);
    }

    const Coord2u m_imgDims;
    const Coord2u m_pageDims;  // room for one image at least
    std::vector<Layer> m_layers;
    TArray<HGrMaterial> m_materials;  // by page; null until it is drawn
    TArray<u32> m_freeIndices;        // the last freed one is given out first
    u32 m_nextIndex = 0;
    u32 m_materialFlags = 0;
    u32 m_sortOrder = 0;
};

CFrameImageList& FromHandle(HFrameImageList imgList) {
    ASSERT(imgList);
    CFrameImageList* ptr = HandleGet<CFrameImageList>(imgList, KEY_IMAGE_LIST);
    ASSERT(ptr);
    return *ptr;
}

HFrameImageList MakeHandle(CFrameImageList* list) {
    return HandleCreate<HFrameImageList>(list, "HFrameImageList", KEY_IMAGE_LIST);
}

Size2f ToSize(Coord2u dims) {
    return {static_cast<f32>(dims.x), static_cast<f32>(dims.y)};
}

// What a cell shows, half a pixel inside its edges, so that its neighbours don't shine through.
void SetTextureRect(Coord2i position, Coord2u imgDims, Coord2u texDims, Size2f* texSize, Coord2f* texOrigin) {
    const Size2f image = ToSize(imgDims), texture = ToSize(texDims);
    *texSize = {(image.width - 1) / texture.width, (image.height - 1) / texture.height};
    *texOrigin = {(static_cast<f32>(position.x) + 0.5f) / texture.width,
                  (static_cast<f32>(position.y) + 0.5f) / texture.height};
}

Rect4i RectAt(Coord2i position, Coord2u dims) {
    return {position.x, position.y, position.x + static_cast<i32>(dims.x), position.y + static_cast<i32>(dims.y)};
}

}  // namespace

HFrameImageList FrameImageListCreate(u32 format, u32 texOp, u32 texFlags, Coord2u imgDims) {
    ASSERT(imgDims.x);
    ASSERT(imgDims.y);
    auto* list = new CFrameImageList(imgDims, {std::bit_ceil(imgDims.x), std::bit_ceil(imgDims.y)});
    list->AddLayer(format, texOp, texFlags);
    return MakeHandle(list);
}

HFrameImageList FrameImageListCreateFromArt(u32 format, u32 texOp, u32 texFlags, Coord2u imgDims, Coord2u artDims,
                                            const char16_t* artFilename, u32 count) {
    ASSERT(imgDims.x);
    ASSERT(imgDims.y);
    ASSERT(artDims.x >= imgDims.x);
    ASSERT(artDims.y >= imgDims.y);
    ASSERT(artFilename);
    auto* list = new CFrameImageList(imgDims, artDims);
    list->AddLayer(format, texOp, texFlags);
    list->m_layers[0].pages.Add(GrTextureCreateFromFile(artFilename, PAGE_FLAGS));
    list->m_nextIndex = count;
    return MakeHandle(list);
}

void FrameImageListAddLayer(HFrameImageList imgList, u32 format, u32 texOp, u32 texFlags) {
    FromHandle(imgList).AddLayer(format, texOp, texFlags);
}

void FrameImageListSetMaterialFlags(HFrameImageList imgList, u32 materialFlags, u32 sortOrder) {
    CFrameImageList& list = FromHandle(imgList);
    list.m_materialFlags = materialFlags;
    list.m_sortOrder = sortOrder;
}

u32 FrameImageListAllocIndex(HFrameImageList imgList) {
    CFrameImageList& list = FromHandle(imgList);
    return list.m_freeIndices.IsEmpty() ? list.m_nextIndex++ : list.m_freeIndices.Pop();
}

void FrameImageListFreeIndex(HFrameImageList imgList, u32 index) {
    CFrameImageList& list = FromHandle(imgList);
    list.Find(index);
    list.m_freeIndices.Add(index);
}

Size2f FrameImageListGetImageDims(HFrameImageList imgList) {
    return ToSize(FromHandle(imgList).m_imgDims);
}

HGrMaterial FrameImageListGetImage(HFrameImageList imgList, u32 index, Size2f* imgDims, Coord2f* imgPos) {
    ASSERT(imgDims);
    ASSERT(imgPos);
    CFrameImageList& list = FromHandle(imgList);
    const Cell cell = list.Find(index);
    SetTextureRect(cell.position, list.m_imgDims, list.m_pageDims, imgDims, imgPos);
    return HandleDuplicate(list.GetMaterial(cell.page));
}

HGrTexture FrameImageListExtractImage(HFrameImageList imgList, u32 index, Size2f* texDims, Coord2f* texPos) {
    ASSERT(texDims);
    ASSERT(texPos);
    CFrameImageList& list = FromHandle(imgList);
    const Cell cell = list.Find(index);
    const Coord2u dims{std::bit_ceil(list.m_imgDims.x), std::bit_ceil(list.m_imgDims.y)};
    SetTextureRect({}, list.m_imgDims, dims, texDims, texPos);
    const HGrTexture image = GrTextureCreateEmpty(GR_FORMAT_ARGB8888, dims, 0, PAGE_FLAGS);
    for (const Layer& layer : list.m_layers) {
        if (cell.page >= layer.pages.Count() || !layer.pages[cell.page]) continue;
        const u32 blend = &layer == list.m_layers.data() ? 0u : GR_BLT_BLEND;
        GrTextureBlt(image, {}, layer.pages[cell.page], RectAt(cell.position, list.m_imgDims), blend, 0);
    }
    return image;
}

void FrameImageListBlitImage(HFrameImageList imgList, u32 index, Coord2i offset, HGrTexture source,
                             const Rect4i& sourceRect, u32 blitMode, u32 flags) {
    CFrameImageList& list = FromHandle(imgList);
    const Cell cell = list.Find(index);
    GrTextureBlt(list.GetPageToWrite(flags, cell.page), {cell.position.x + offset.x, cell.position.y + offset.y},
                 source, sourceRect, blitMode, flags & FRAME_IMAGE_BLEND);
}

void FrameImageListSetImage(HFrameImageList imgList, u32 index, HGrTexture source, Coord2u sourcePosition, u32 blitMode,
                            u32 flags) {
    const Coord2i position{static_cast<i32>(sourcePosition.x), static_cast<i32>(sourcePosition.y)};
    FrameImageListBlitImage(imgList, index, {}, source, RectAt(position, FromHandle(imgList).m_imgDims), blitMode,
                            flags);
}

void FrameImageListCopyImage(HFrameImageList dstList, u32 dstIndex, HFrameImageList srcListHandle, u32 srcIndex,
                             u32 flags) {
    const Coord2u& m_imgDims = FromHandle(dstList).m_imgDims;
    CFrameImageList& srcList = FromHandle(srcListHandle);
    ASSERT(m_imgDims == srcList.m_imgDims);
    const Cell cell = srcList.Find(srcIndex);
    FrameImageListBlitImage(dstList, dstIndex, {}, srcList.GetPageToWrite(0, cell.page),
                            RectAt(cell.position, srcList.m_imgDims), 0, flags);
}

#include <algorithm>
#include <cmath>
#include <utility>

#include "Base/Math.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlView.h"
#include "Pregame/Store/StoreFile.h"
#include "Pregame/Store/StoreInternal.h"

// The picture and name of an entry, and the list of a category's.

namespace IUi::Store {
namespace {

enum ETileMsg : u32 {
    TILE_MSG_GET_ENTRY = FRAME_MSG_EX,  // out u32
    TILE_MSG_SET_SHOWN,                 // value: the entry whose details are shown
};

class CTileHighlight : public CStoreCtl {
    void OnFrameCreate(FrameParam) override { FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS); }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr GrColor COLOR_LIGHT = 0x28FFEAB8;
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            UiAddTint(m_frameId, draw.frameRect, COLOR_LIGHT, FRAME_BACKGROUND_LAYER);
    }
};

class CStoreTile : public CStoreCtl {
    enum EChild : i32 { CHILD_PICTURE, CHILD_NAME, CHILD_HIGHLIGHT, CHILD_RULE };

    void OnFrameCreate(FrameParam entryId) override {
        m_entry = &ConstStoreGetEntry(entryId.Value());
        AddText(CHILD_NAME, m_entry->nameText, CTLTEXT_STYLE_CENTER, {.style = TEXT_STYLE_BODY_EMPHASIS});
        if (!IsCompact()) AddRule(CHILD_RULE);
        const FrameId pictureId = FrameCreate(m_frameId, FLOWING, CHILD_PICTURE, CtlImgProc, {}, u"ImgItem");
        FrameSubclass(pictureId, StoreHoverProc);
        FrameSetMouseFlags(pictureId, FRAME_MOUSE_HOVER, FRAME_ALL_FLAGS);
        if (StoreFileFetch(m_entry->detailsArt[0])) ShowPicture();
        Subscribe({STORE_MSG_FILE_READY, STORE_MSG_ITEM_SHOW_DETAILS});
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_LEFT, FRAME_ALL_FLAGS);
    }

    void OnStoreMsg(u32 msgId, FrameParam param, void* out) override {
        switch (msgId) {
            case TILE_MSG_GET_ENTRY:
                *static_cast<u32*>(out) = m_entry->id;
                return;
            case TILE_MSG_SET_SHOWN:
            case STORE_MSG_ITEM_SHOW_DETAILS:
                return Highlight(param.Value() == m_entry->id && !IsCompact());
            case STORE_MSG_FILE_READY:
                if (param.Value() == m_entry->detailsArt[0]) ShowPicture();
                return;
        }
    }

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (!IsLeftButton(mouse) || !FrameIsEffectivelyEnabled(m_frameId)) return;
        ShowEntry(m_entry->id);
        PlayClick();
    }

    void Arrange(CMargins& margins) override {
        const f32 h = HalfLine();
        margins.Inset(h, LEFT | RIGHT | TOP);
        if (IsCompact()) {
            margins.Place(CHILD_PICTURE, ROW | TOP | CENTER, GetPictureSize());
            margins.Inset(h, TOP);
            margins.Place(CHILD_NAME, TOP | CENTER);
            return;
        }
        margins.Place(CHILD_RULE, ROW | BOTTOM | ACROSS);
        margins.Inset(h, LEFT | TOP);
        CMargins line = margins;
        const f32 height = line.Place(CHILD_PICTURE, COLUMN | TOP | LEFT, GetPictureSize()).height;
        line.Inset(h, LEFT);
        margins.Inset(std::max(height, line.Place(CHILD_NAME, LEFT | CENTER).height), TOP);
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        if (!IsCompact()) return CStoreCtl::OnFrameMeasure(measure);
        const f32 h = HalfLine();
        const Size2f picture = GetPictureSize(), name = Measure(CHILD_NAME);
        *measure.size = {2 * h + std::max(picture.width, name.width), 3 * h + picture.height + name.height};
    }

    bool IsCompact() const { return FrameTestStyles(m_frameId, STORE_TILE_STYLE_COMPACT); }

    // The part of its file that the picture covers.
    Size2f GetArtSize() const {
        constexpr Size2f NARROW{185, 256}, WHOLE{256, 256}, SMALL{230, 230};
        if (StoreIsAmong(m_entry->id, STORE_FIRST_UPGRADE_VARIANTS, STORE_REGION_VARIANTS)) return NARROW;
        if (m_entry->id == STORE_ARENA_PASS) return SMALL;
        if (m_entry->id == STORE_MISSION_PACK) return WHOLE;
        return m_entry->detailsKind == STORE_DETAILS_BOX || m_entry->detailsKind == STORE_DETAILS_SKILLS ? NARROW
                                                                                                         : WHOLE;
    }

    Size2f GetPictureSize() const {
        const f32 height = FrameTestStyles(m_frameId, STORE_TILE_STYLE_LARGE) ? 200 : 128;
        const Size2f art = GetArtSize();
        return {std::round(height * art.width / art.height), height};
    }

    void ShowPicture() const {
        const Size2f size = GetArtSize();
        SetImage(Child(CHILD_PICTURE), m_entry->detailsArt[0], size, {size.width / 256, size.height / 256});
    }

    void Highlight(bool isShown) const {
        const FrameId id = Child(CHILD_HIGHLIGHT);
        if (isShown && !id)
            FrameSetLayer(FrameCreate(m_frameId, FRAME_STYLE_FILL, CHILD_HIGHLIGHT, UiCtlProc<CTileHighlight>), -1);
        else if (!isShown && id)
            FrameDestroy(id);
    }

    const StoreEntry* m_entry = nullptr;
};

constexpr u32 TITLE_MSG_SET = FRAME_MSG_EX;  // value: the category, or STORE_CATEGORIES
constexpr f32 SLIDE_SECONDS = 0.125f;

class CStoreCategoryTitle : public CStoreCtl {
    enum EChild : i32 { CHILD_TEXT, CHILD_RULE };

    void OnFrameCreate(FrameParam) override {
        AddRule(CHILD_RULE);
        FrameSetOpacity(AddText(CHILD_TEXT, 0, 0, {.style = TEXT_STYLE_HEADER_2}), 0);
    }

    void OnStoreMsg(u32, FrameParam category, void*) override {
        const bool isShown = category.Value() < STORE_CATEGORIES;
        if (isShown) CtlTextSetCodedText(Child(CHILD_TEXT), TextEncodeId(GetCategoryName(category.Value())));
        FrameFade(Child(CHILD_TEXT), !isShown, isShown, SLIDE_SECONDS);
    }

    void Arrange(CMargins& margins) override {
        margins.Inset(HalfLine(), LEFT);
        margins.Place(CHILD_TEXT, ROW | TOP | LEFT);
        margins.Inset(HalfLine(), RIGHT);
        margins.Place(CHILD_RULE, ROW | TOP | ACROSS);
    }
};

// By entry; the lowest stands first.
constexpr u8 s_ranks[STORE_ENTRIES] = {
    2,  3,  4,  5,  6,  7,  8,  9,  10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 0,  10,  //
    99, 99, 99, 99, 99, 99, 99, 38, 39, 40, 41, 2,  3,  4,  5,  6,  7,  50, 50, 50,  //
    50, 50, 50, 48, 49, 50, 51, 52, 53, 54, 55, 56, 57, 58, 59, 60, 29, 50, 20, 21,  //
    22, 11, 61, 1,  2,  3,  4,  1,  30, 31, 0,  36, 37, 0,  45, 46, 0,  32, 33, 0,   //
    40, 41, 42, 0,  43, 44, 0,  23, 24, 25, 38, 39, 0,  47, 48, 0,  34, 35, 0,  0};

bool IsTileBehind(FrameId tileId, FrameId otherId) {
    const auto getRank = [](FrameId id) {
        u32 entryId = 0;
        FrameSendMsg(id, TILE_MSG_GET_ENTRY, {}, &entryId);
        return s_ranks[entryId];
    };
    return getRank(otherId) < getRank(tileId);
}

class CStoreCategoryList : public CStoreCtl {
    static constexpr i32 CHILD_VIEW = 0;
    static constexpr f32 INDENT = 10;

    void OnFrameCreate(FrameParam) override {
        const FrameId viewId = AddView(CHILD_VIEW, CtlFrameListProc);
        CtlViewSetHeader(viewId, 0, UiCtlProc<CStoreCategoryTitle>);
        CtlFrameListSetSortFunc(viewId, IsTileBehind);
        Subscribe({FRAME_MSG_PREPARE, UI_MSG_CHAPTER_MASKS_CHANGED, STORE_MSG_CATEGORY_CHANGED,
                   STORE_MSG_ITEM_SHOW_DETAILS, STORE_MSG_CART_REGION_UPDATED});
    }

    void OnStoreMsg(u32 msgId, FrameParam param, void*) override {
        switch (msgId) {
            case STORE_MSG_CATEGORY_CHANGED:
                if (std::exchange(m_category, param.Value()) == param.Value()) return;
                m_slide.target = 0;
                return SetTitle(STORE_CATEGORIES);
            case STORE_MSG_ITEM_SHOW_DETAILS:
                m_detailsEntry = param.Value();
                return;
            case UI_MSG_CHAPTER_MASKS_CHANGED:
            case STORE_MSG_CART_REGION_UPDATED:
                return Refill(CtlViewGetVScrollData(Child(CHILD_VIEW)).position);
        }
    }

    // It leaves downwards, and comes back with the other category.
    void OnFramePrepare(f32 seconds) override {
        constexpr f32 GONE = 0.01f;
        MathSmoothDamp(m_slide, seconds);
        if (m_slide.target == 0 && m_slide.value < GONE) {
            m_slide.target = 1;
            Refill(0);
        }
        PlaceView();
    }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        m_viewSize = {layout.size.width - INDENT, layout.size.height};
        PlaceView();
    }

    void PlaceView() const {
        if (m_viewSize.width <= 0 || m_viewSize.height <= 0) return;
        FrameSetRect(Child(CHILD_VIEW), {INDENT, std::round(FrameGetScreenSize().height * (m_slide.value - 1))},
                     m_viewSize);
    }

    void SetTitle(u32 category) const { FrameSendMsg(CtlViewGetHeader(Child(CHILD_VIEW)), TITLE_MSG_SET, category); }

    void Refill(u32 scrollPosition) const {
        if (m_category == STORE_CATEGORIES) return;
        const FrameId viewId = Child(CHILD_VIEW);
        CtlFrameListClear(viewId);
        for (const StoreEntry& entry : ConstStoreGetCategory(m_category))
            if (StoreIsAvailable(entry))
                FrameSendMsg(CtlFrameListAddItem(viewId, 0, entry.id, StoreTileProc, entry.id), TILE_MSG_SET_SHOWN,
                             m_detailsEntry);
        CtlViewSetVScrollPos(viewId, scrollPosition);
        SetTitle(m_category);
    }

    TSmoothDamp<f32> m_slide{SLIDE_SECONDS};
    Size2f m_viewSize;
    u32 m_category = STORE_CATEGORIES;
    u32 m_detailsEntry = STORE_ENTRIES;
};

}  // namespace

u32 StoreTileProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStoreTile>(hdr, msg, out);
}

u32 StoreCategoryListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStoreCategoryList>(hdr, msg, out);
}

}  // namespace IUi::Store

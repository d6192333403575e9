/*
 * Shows one category of the store as a scrolling list of clickable tiles under a title. A change
 * of category does not touch the tiles at once: it sets the slide's target to 0 and fades the
 * title out, and the per-frame handler refills the list once the view has left, then brings it
 * back. Tiles are ordered by a rank table, for which the sort function asks each tile for its
 * entry by message. The list remembers the entry whose details are shown, since tiles are
 * destroyed and made anew by a refill and would otherwise lose their highlight.
 */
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

class CTileHighlight : public CUiCtl {
    // With no mouse flags the tint takes no hover or clicks meant for the tile that it fills.
    void OnFrameCreate(FrameParam) override { FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS); }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr GrColor COLOR_LIGHT = 0x28FFEAB8;
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            UiAddTint(m_frameId, draw.frameRect, COLOR_LIGHT, FRAME_BACKGROUND_LAYER);
    }
};

class CStoreTile : public CUiCtl {
    enum EChild : i32 { CHILD_PICTURE, CHILD_NAME, CHILD_HIGHLIGHT, CHILD_RULE };

    // The entry has to be looked up first: the handlers and the measuring code use m_entry without
    // testing it for null.
    void OnFrameCreate(FrameParam entryId) override {
        m_entry = &ConstStoreGetEntry(entryId.Value());
        AddText(CHILD_NAME, m_entry->nameText, {.textStyle = TEXT_STYLE_BODY_EMPHASIS, .styles = CTLTEXT_STYLE_CENTER});
        if (!IsCompact()) AddRule(m_frameId, CHILD_RULE);
        const FrameId pictureId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_PICTURE, CtlImgProc, {}, u"ImgItem");
        FrameSubclass(pictureId, StoreHoverProc);
        // StoreHoverProc redraws on the hover message, so the picture needs this flag for its
        // light to come and go.
        FrameSetMouseFlags(pictureId, FRAME_MOUSE_HOVER, FRAME_ALL_FLAGS);
        // A file that is ready is shown now; otherwise the picture waits for OnFile.
        if (StoreFileFetch(m_entry->detailsArt[0])) ShowPicture();
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_LEFT, FRAME_ALL_FLAGS);
    }

    u32 GetEntry() const { return m_entry->id; }
    // Serves two messages: the broadcast when another entry is chosen, and the one that Refill
    // sends to a new tile, which was not there for the broadcast. Compact tiles stay without a
    // highlight.
    void OnDetails(u32 shownEntryId) const { Highlight(shownEntryId == m_entry->id && !IsCompact()); }
    // The message names whichever file has become ready, so each tile compares it with its own.
    void OnFile(u32 fileId) const {
        if (fileId == m_entry->detailsArt[0]) ShowPicture();
    }

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (!UiIsClick(mouse) || !FrameIsEffectivelyEnabled(m_frameId)) return;
        ShowEntry(m_entry->id);
        PlayClick();
    }

    void Arrange(CUiRoom& room) override {
        const f32 h = FrameGetTextHeight(m_frameId) / 2;
        const auto [width, height] = GetPictureSize();
        room.Inset(h, FRAME_MARGIN_TOP | UI_EDGES_H);
        if (IsCompact()) {
            room.TopMiddle(CHILD_PICTURE, {width, height});
            room.Gap(h);
            room.TopMiddle(CHILD_NAME);
            return;
        }
        room.Bottom(CHILD_RULE);
        room.Inset(h, FRAME_MARGIN_TOP | FRAME_MARGIN_LEFT);
        room.TopLeft(CHILD_PICTURE, {width, height});
        room.Inset(h, FRAME_MARGIN_LEFT);
        room.Left(CHILD_NAME);
    }

    // A compact tile is as wide as the wider child plus a margin h on both sides. Its height has
    // three h: above the picture, between picture and name, and below the name. With h = 8, a 128
    // high picture and a 16 high name, that is 168.
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        if (!IsCompact()) return CUiCtl::OnFrameMeasure(measure);
        const f32 h = FrameGetTextHeight(m_frameId) / 2;
        const Size2f picture = GetPictureSize(), name = FrameMeasure(Child(CHILD_NAME), {});
        *measure.size = {2 * h + std::max(picture.width, name.width), 3 * h + picture.height + name.height};
    }

    bool IsCompact() const { return FrameTestStyles(m_frameId, STORE_TILE_STYLE_COMPACT); }

    // The part of its file that the picture covers.
    Size2f GetArtSize() const {
        constexpr Size2f NARROW{185, 256}, WHOLE{256, 256}, SMALL{230, 230};
        // The tests for particular entries come before the one for detailsKind, because they
        // override what the kind would give.
        if (StoreIsAmong(m_entry->id, STORE_FIRST_UPGRADE_VARIANTS, STORE_REGION_VARIANTS)) return NARROW;
        if (m_entry->id == STORE_ARENA_PASS) return SMALL;
        if (m_entry->id == STORE_MISSION_PACK) return WHOLE;
        return m_entry->detailsKind == STORE_DETAILS_BOX || m_entry->detailsKind == STORE_DETAILS_SKILLS ? NARROW
                                                                                                         : WHOLE;
    }

    // The height is fixed by the style and the width follows the art's proportions. For 185 by 256
    // art at height 128 that is 92.5, rounded to 93; at height 200 it is 145.
    Size2f GetPictureSize() const {
        const f32 height = FrameTestStyles(m_frameId, STORE_TILE_STYLE_LARGE) ? 200 : 128;
        const Size2f art = GetArtSize();
        return {std::round(height * art.width / art.height), height};
    }

    void ShowPicture() const {
        const Size2f size = GetArtSize();
        // The last argument is the covered part as a fraction of a 256 by 256 file: art 185 wide
        // reaches to about 0.72 across and 1 down.
        SetImage(Child(CHILD_PICTURE), m_entry->detailsArt[0], size, {size.width / 256, size.height / 256});
    }

    // The child's existence is the only record of the state, so repeated calls with the same value
    // do nothing. Layer -1 puts the tint behind the tile's other children.
    void Highlight(bool isShown) const {
        const FrameId id = Child(CHILD_HIGHLIGHT);
        if (isShown && !id)
            FrameSetLayer(FrameCreate(m_frameId, FRAME_STYLE_FILL, CHILD_HIGHLIGHT, UiCtlProc<CTileHighlight>), -1);
        else if (!isShown && id)
            FrameDestroy(id);
    }

    const StoreEntry* m_entry = nullptr;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<TILE_MSG_GET_ENTRY, &CStoreTile::GetEntry>(), UiOn<TILE_MSG_SET_SHOWN, &CStoreTile::OnDetails>(),
        UiOn<STORE_MSG_ITEM_SHOW_DETAILS, &CStoreTile::OnDetails>(), UiOn<STORE_MSG_FILE_READY, &CStoreTile::OnFile>()};
};

constexpr u32 TITLE_MSG_SET = FRAME_MSG_EX;  // value: the category, or STORE_CATEGORIES
constexpr f32 SLIDE_SECONDS = 0.125f;

class CStoreCategoryTitle : public CUiCtl {
    enum EChild : i32 { CHILD_TEXT, CHILD_RULE };

    void OnFrameCreate(FrameParam) override {
        AddRule(m_frameId, CHILD_RULE);
        FrameSetOpacity(AddText(CHILD_TEXT, TEXT_EMPTY, {.textStyle = TEXT_STYLE_HEADER_2}), 0);
    }

    void SetCategory(u32 category) {
        // STORE_CATEGORIES, one past the last category, means no title. The old text is then left
        // in place, so that it is still readable while it fades out.
        const bool isShown = category < STORE_CATEGORIES;
        if (isShown) CtlTextSetCodedText(Child(CHILD_TEXT), TextEncodeId(GetCategoryName(category)));
        FrameFade(Child(CHILD_TEXT), !isShown, isShown, SLIDE_SECONDS);
    }

    void Arrange(CUiRoom& room) override {
        room.Inset(FrameGetTextHeight(m_frameId) / 2, UI_EDGES_H);
        room.Top(CHILD_TEXT);
        room.Top(CHILD_RULE);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<TITLE_MSG_SET, &CStoreCategoryTitle::SetCategory>()};
};

// By entry; the lowest stands first.
constexpr u8 s_ranks[STORE_ENTRIES] = {
    2,  3,  4,  5,  6,  7,  8,  9,  10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 0,  10,  //
    99, 99, 99, 99, 99, 99, 99, 38, 39, 40, 41, 2,  3,  4,  5,  6,  7,  50, 50, 50,  //
    50, 50, 50, 48, 49, 50, 51, 52, 53, 54, 55, 56, 57, 58, 59, 60, 29, 50, 20, 21,  //
    22, 11, 61, 1,  2,  3,  4,  1,  30, 31, 0,  36, 37, 0,  45, 46, 0,  32, 33, 0,   //
    40, 41, 42, 0,  43, 44, 0,  23, 24, 25, 38, 39, 0,  47, 48, 0,  34, 35, 0,  0};

// Tells whether tileId belongs after otherId. Entry 0 has rank 2 and entry 18 has rank 0, so entry
// 0 stands behind entry 18. Equal ranks, such as the 10 of entries 8 and 19, give false both ways.
bool IsTileBehind(FrameId tileId, FrameId otherId) {
    const auto getRank = [](FrameId id) {
        u32 entryId = 0;
        FrameSendMsg(id, TILE_MSG_GET_ENTRY, {}, &entryId);
        return s_ranks[entryId];
    };
    return getRank(otherId) < getRank(tileId);
}

class CStoreCategoryList : public CUiCtl {
    static constexpr i32 CHILD_VIEW = 0;
    static constexpr f32 INDENT = 10;

    void OnFrameCreate(FrameParam) override {
        const FrameId viewId = AddView(CHILD_VIEW, CtlFrameListProc);
        CtlViewSetHeader(viewId, 0, UiCtlProc<CStoreCategoryTitle>);
        CtlFrameListSetSortFunc(viewId, IsTileBehind);
    }

    void SetCategory(u32 category) {
        // Choosing the current category again must not make the list slide away.
        if (std::exchange(m_category, category) == category) return;
        // OnFramePrepare does the rest. If the category changes again while the list is still
        // leaving, only m_category is replaced, and the one refill uses the latest.
        m_slide.target = 0;
        SetTitle(STORE_CATEGORIES);
    }
    void OnDetails(u32 entryId) { m_detailsEntry = entryId; }
    // The scroll position is read before Refill clears the tiles, so the player keeps their place
    // when availability is checked again.
    void Update() { Refill(CtlViewGetVScrollData(Child(CHILD_VIEW)).position); }

    // It leaves downwards, and comes back with the other category.
    void OnFramePrepare(f32 seconds) override {
        constexpr f32 GONE = 0.01f;
        MathSmoothDamp(m_slide, seconds);
        // Damping only creeps towards 0, so a small value counts as gone. The refill happens here,
        // out of sight, and starts at the top.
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
        // The y axis points up. At value 1 the view sits at 0; at value 0.25 on a screen 1080 high
        // it sits at -810, and at 0 a whole screen below.
        FrameSetRect(Child(CHILD_VIEW), {INDENT, std::round(FrameGetScreenSize().height * (m_slide.value - 1))},
                     m_viewSize);
    }

    void SetTitle(u32 category) const { FrameSendMsg(CtlViewGetHeader(Child(CHILD_VIEW)), TITLE_MSG_SET, category); }

    void Refill(u32 scrollPosition) const {
        if (m_category == STORE_CATEGORIES) return;
        const FrameId viewId = Child(CHILD_VIEW);
        CtlFrameListClear(viewId);
        // The item's code and its creation parameter are both the entry's id;
        // CStoreTile::OnFrameCreate receives the latter.
        for (const StoreEntry& entry : ConstStoreGetCategory(m_category))
            if (StoreIsAvailable(entry))
                FrameSendMsg(CtlFrameListAddItem(viewId, 0, entry.id, StoreTileProc, entry.id), TILE_MSG_SET_SHOWN,
                             m_detailsEntry);
        // Scrolling waits until the tiles are back, as an emptied list has no length to scroll
        // through.
        CtlViewSetVScrollPos(viewId, scrollPosition);
        SetTitle(m_category);
    }

    TSmoothDamp<f32> m_slide{SLIDE_SECONDS};
    Size2f m_viewSize;
    u32 m_category = STORE_CATEGORIES;
    // STORE_ENTRIES is no entry's id, so at first no tile is highlighted.
    u32 m_detailsEntry = STORE_ENTRIES;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<STORE_MSG_CATEGORY_CHANGED, &CStoreCategoryList::SetCategory>(),
                                             UiOn<STORE_MSG_ITEM_SHOW_DETAILS, &CStoreCategoryList::OnDetails>(),
                                             UiOn<STORE_MSG_CART_REGION_UPDATED, &CStoreCategoryList::Update>(),
                                             UiOn<UI_MSG_CHAPTER_MASKS_CHANGED, &CStoreCategoryList::Update>(),
                                             UiOn<FRAME_MSG_PREPARE, &CStoreCategoryList::OnFramePrepare>()};
};

}  // namespace

u32 StoreTileProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStoreTile>(hdr, msg, out);
}

u32 StoreCategoryListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStoreCategoryList>(hdr, msg, out);
}

}  // namespace IUi::Store

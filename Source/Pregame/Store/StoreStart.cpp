/*
 * Builds the page that the store opens with and handles the clicks on it. Which banner, which
 * entry behind it and which tiles are shown depends on flags tested on the cart object: each table
 * is searched from the top and the first row that fits wins. Banner and tiles are chosen once,
 * when their frames are created, but the entry behind the banner is looked up at the click. A
 * click on the strip above the tiles leads to a whole category instead, by a broadcast message.
 */
#include <algorithm>

#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Net/NetLogin.h"
#include "Pregame/Store/StoreInternal.h"

// The store's home: a greeting, the banner of a promotion and a few entries. The server's promotion bits choose them.

namespace IUi::Store {
namespace {

// Entry ids lie below STORE_ENTRIES, so this value can't be mistaken for one. It must not be used
// to look up an entry.
constexpr u32 NONE = STORE_ENTRIES;

// What the value means depends on the table: the number of a banner in one, the id of an entry in
// the other.
struct Choice {
    u32 flag;
    u32 value;
    bool isForNewcomers = false;  // to the expansion
};
constexpr u32 PLAIN_BANNER = 12;
// The order is the priority. Flag 0x100 stands here twice: with 0x80 set as well, a newcomer gets
// banner 10 from the earlier row, while others pass over that row and get 9.
constexpr Choice s_banners[] = {{0x4, 1},          {0x8, 4},     {0x20, 7},     {0x40, 8},     {0x40000, 20},
                                {0x100, 10, true}, {0x80, 9},    {0x80000, 21}, {0x100, 10},   {0x200, 11},
                                {0x400, 12},       {0x4000, 16}, {0x8000, 17},  {0x10000, 18}, {0x20000, 19}};
// A flag without a row here gives the banner nothing to open. If 0x100 is the only one set, just a
// newcomer gets an entry.
constexpr Choice s_bannerEntries[] = {{0x20, 73},
                                      {0x8, STORE_STORAGE_PANE},
                                      {0x40, 76},
                                      {0x40000, 95},
                                      {0x100, STORE_EXPANSION, true},
                                      {0x80, 79},
                                      {0x80000, 98},
                                      {0x200, 83},
                                      {0x400, STORE_MERCENARY},
                                      {0x20000, 92}};

u32 Choose(std::span<const Choice> choices, u32 otherwise) {
    constexpr u64 RIGHT_EXPANSION = 0x20000;
    const bool isNewcomer = !(NetGameClientAccountGetRights(0) & RIGHT_EXPANSION);
    // A row for newcomers is skipped for an account that has the right, and the search goes on, so
    // a later row with the same flag can still match.
    for (const Choice& choice : choices)
        if (StoreGetCart().TestFlags(choice.flag) && (isNewcomer || !choice.isForNewcomers)) return choice.value;
    return otherwise;
}

// The row with flag 0 fits whatever is set, so the search always finds one. It has to stay last,
// or it would hide the rows behind it. NONE fills up a row with fewer than six entries.
constexpr struct {
    u32 flag;  // 0: always
    u32 entries[6];
} s_featured[] = {
    {STORE_FLAG_SKILLS, {87, 49, 50, 51, 52, 53}}, {STORE_FLAG_COSTUMES, {70, 79, 98, NONE, NONE, NONE}},
    {STORE_FLAG_ROOM, {19, 61, 87, 89, 58, 49}},   {0x4000, {59, 58, 87, 89, 61, 19}},
    {0x10000, {19, 87, 88, 89, 61, 58}},           {0, {61, 58, 49, 87, 89, 19}},
};

// ---- The featured entries ----

class CStoreFeaturedHeader : public CUiCtl {
    enum EChild : i32 { CHILD_LINK, CHILD_TEXT };

    void OnFrameCreate(FrameParam category) override {
        constexpr u32 TEXT_FEATURED = 73494, TEXT_SEE_ALL = 73492;  // the first: + category
        m_category = category.Value();
        const FrameId textId = AddMarkup(m_frameId, CHILD_TEXT, TEXT_FEATURED + m_category,
                                         {TEXT_STYLE_HEADER_2, COLOR_WHITE, GR_TEXT_HALO});
        // Without mouse flags the text doesn't take the click, so the words count as part of the
        // strip.
        FrameSetMouseFlags(textId, 0, FRAME_ALL_FLAGS);
        const FrameId linkId =
            AddMarkup(m_frameId, CHILD_LINK, TEXT_SEE_ALL, {TEXT_STYLE_BODY_EMPHASIS, COLOR_WHITE, GR_TEXT_HALO});
        CtlTextMlSetAnchorColor(linkId, &UI_COLOR_SELECTED);
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        DrawBackground(m_frameId, draw, FILE_STRIP, STRIP_DIMS, STRIP_SOURCE);
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (UiIsClick(mouse)) Open();
    }
    // The link takes its own clicks and reports them here, so both ways end in Open.
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_LINK && notify.notifyId == CTL_TEXT_ML_NOTIFY_CLICK) Open();
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 GAP = 50;
        room.Inset(FrameGetTextHeight(m_frameId) / 2, UI_EDGES_V);
        // Copied before the text takes its line, so that the link can stand on the same one.
        CUiRoom link = room;
        const f32 width = room.TopMiddle(CHILD_TEXT).Width();
        // Half of the sum is the right edge of the centred text: in a room 1000 wide, a text of
        // 300 ends at 650 and the link starts at 700.
        link.Inset((link.GetRect().Width() + width) / 2 + GAP, FRAME_MARGIN_LEFT);
        link.Left(CHILD_LINK);
    }

    void Open() const {
        // Checked here and not in the handlers, so that it holds for the strip and the link alike.
        if (!FrameIsEffectivelyEnabled(m_frameId)) return;
        FrameBroadcastMsg(STORE_MSG_SET_CATEGORY, m_category);
        PlayClick();
    }

    u32 m_category = 0;
};

class CStoreFeatured : public CUiCtl {
    enum EChild : i32 { CHILD_HEADER, CHILD_FIRST_TILE };

    void OnFrameCreate(FrameParam) override {
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_HEADER, UiCtlProc<CStoreFeaturedHeader>,
                    STORE_CATEGORY_UPGRADES);
        // The span points into the constant table, so it stays valid as long as the frame does.
        m_entries = std::ranges::find_if(s_featured, [](const auto& row) {
                        return !row.flag || StoreGetCart().TestFlags(row.flag);
                    })->entries;
        // A screen 1400 wide or more gets the large style on top of the compact one; at 1399 it is
        // compact alone.
        constexpr f32 ROOM_FOR_LARGE = 1400;
        const u32 styles = UI_STYLE_IN_LAYOUT | STORE_TILE_STYLE_COMPACT |
                           (FrameGetScreenSize().width < ROOM_FOR_LARGE ? 0 : STORE_TILE_STYLE_LARGE);
        // An entry that isn't available gets no tile, so fewer than six may appear.
        for (const u32 entryId : m_entries)
            if (entryId != NONE && StoreIsAvailable(ConstStoreGetEntry(entryId)))
                FrameCreate(m_frameId, styles, GetTile(entryId), StoreTileProc, entryId);
    }

    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_HEADER);
        room.Gap(4 * FrameGetTextHeight(m_frameId));
        for (const u32 entryId : m_entries)
            room.TopLeft(GetTile(entryId));
        room.EndRow(FRAME_MARGIN_TOP | FRAME_MARGIN_CENTER);
    }

    // The entry id itself makes the child code, shifted by one to keep clear of the header's 0.
    // This needs each id to occur only once in a row of the table.
    static i32 GetTile(u32 entryId) { return CHILD_FIRST_TILE + static_cast<i32>(entryId); }

    std::span<const u32> m_entries;
};

// ---- The page ----

class CStoreStartHeadline : public CUiCtl {  // its text isn't shown, but gives it its height
    static constexpr i32 CHILD_TEXT = 0;

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_HEADLINE = 73493;
        FrameShow(AddMarkup(m_frameId, CHILD_TEXT, TEXT_HEADLINE, {TEXT_STYLE_BANNER_SUB, COLOR_WHITE, GR_TEXT_HALO}),
                  false);
    }
    void OnFrameDraw(const FrameMsgDraw& draw) override {
        DrawBackground(m_frameId, draw, FILE_STRIP, STRIP_DIMS, STRIP_SOURCE);
    }
    // The hidden text isn't placed. Its measured height is merely taken up as empty space, over
    // which the strip is drawn.
    void Arrange(CUiRoom& room) override { room.Gap(FrameMeasure(Child(CHILD_TEXT), {}).height); }
};

class CStoreStart : public CUiCtl {
    enum EChild : i32 { CHILD_BANNER = 0, CHILD_HEADLINE = 1, CHILD_VIEW = 2, CHILD_TEXT = 4 };

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_WELCOME = 73491;
        AddMarkup(m_frameId, CHILD_TEXT, TEXT_WELCOME, {TEXT_STYLE_BANNER_SUB, COLOR_WHITE, GR_TEXT_HALO});
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_HEADLINE, UiCtlProc<CStoreStartHeadline>);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_BANNER, StorePromoBannerProc, Choose(s_banners, PLAIN_BANNER));
        CtlFrameListAddItem(AddView(CHILD_VIEW, CtlFrameListProc), UI_STYLE_IN_LAYOUT, 1, UiCtlProc<CStoreFeatured>);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_BANNER || notify.notifyId != STORE_PROMO_NOTIFY_CLICK) return;
        const u32 entryId = Choose(s_bannerEntries, NONE);
        // NONE has to be ruled out first, since the lookup needs a real entry. An entry that isn't
        // available makes the click do nothing.
        if (entryId != NONE && StoreIsAvailable(ConstStoreGetEntry(entryId))) ShowEntry(entryId);
    }

    void Arrange(CUiRoom& room) override {
        constexpr f32 OVERLAP = 3;
        const f32 gap = 3 * FrameGetTextHeight(m_frameId) / 2;
        room.Inset(gap, FRAME_MARGIN_TOP | FRAME_MARGIN_LEFT);
        room.Top(CHILD_TEXT);
        room.Widen();
        room.Gap(gap);
        room.Top(CHILD_HEADLINE);
        room.TopMiddle(CHILD_BANNER);
        // A negative gap moves the start of the list up, so it begins 3 units above the point
        // reached so far.
        room.Gap(-OVERLAP);
        room.Rest(CHILD_VIEW);
    }
};

}  // namespace

u32 StoreStartProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CStoreStart>(hdr, msg, out);
}

}  // namespace IUi::Store

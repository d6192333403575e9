/*
 * Fills the map window with a stack of layers: the world or the map's own picture lowest, then
 * flags, markers and, for observers, the people in the match. MapCreateLayers picks them from the
 * state at that moment, and they share one view that gives the zoom and converts between game, map
 * and screen points. Icons are placed in map units, so their size is divided by the zoom to stay
 * the same on screen. In the flag and marker layers, messages and zoom changes mark meshes as
 * stale, and the next Update rebuilds them before they are rendered.
 */
#include "Windows/WorldMap/GmMapLayers.h"

#include <cstring>
#include <map>

#include "Event/EventInput.h"
#include "Frame/FrContent.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharCliMap.h"
#include "Game/Char/CharCliMove.h"
#include "Game/Mission/MsCli.h"
#include "Game/Party/PartyCli.h"
#include "Game/UiMsg.h"
#include "Graphics/GrTexture.h"
#include "Image/GrImage.h"
#include "Text/ConstFile.h"
#include "Text/ConstWorldMap.h"
#include "Ui/Core/UiTip.h"
#include "View/AvApi.h"
#include "Windows/Core/GmWorld.h"
#include "Windows/WorldMap/GmMapView.h"

namespace {

constexpr Size2f ICON_SIZE{32, 32};  // of markers and flags, whatever the zoom

// A marker flagged as unexplored shows regardless of what lies around it, and a map with its own
// picture hides none. Elsewhere the ground under the marker must have been explored, which is
// asked in map units, hence the conversion.
bool IsMarkerVisible(const CMapWindowView& view, const MapMarker& marker) {
    return marker.flags & MAP_MARKER_UNEXPLORED || MapUsesOwnImage() ||
           MapIsExplored(view.GameToMap({marker.x, marker.y}));
}

// ---- The world around the map ----

class CMapViewLayer : public CMapLayer {
public:
    // The active quest is shown here because OnUiMsg reports later changes and not the state the
    // window opens with.
    explicit CMapViewLayer(CMapWindowView& view) : CMapLayer(view), m_map(MissionCliGetMapWorld(), 0) {
        m_map.SetCurrentMapRect(view.mapRect);
        m_map.SetBounds(view.bounds);
        m_map.SetShowFootprints(GmMapShowFootprints(MissionCliGetMap(), MissionCliGetMapFlags()));
        if (const std::optional<UiMsgQuest> quest = GmMapGetActiveQuest()) ShowQuest(*quest);
    }

    // The areas and the player's position go in before Tick, so that it works with this frame's
    // values. When the window is wholly cut off, the last visible area stays in force, while the
    // view rectangle does become empty.
    void Update(f32 seconds) override {
        const MapArea visible = m_view.AdjustToScreen();
        if (!visible.IsEmpty()) m_map.SetVisibleArea(visible);
        m_map.SetViewRect(visible);
        m_map.SetPlayerPosition(m_view.GetFocusPoint());
        m_map.Tick(seconds);
    }
    // The map view gets every message first. It hands back a quest when the markers have to be set
    // anew, else null.
    void OnUiMsg(u32 msgId, FrameParam param) override {
        if (const UiMsgQuest* const quest = m_map.OnUiMsg(msgId, param)) ShowQuest(*quest);
    }
    void RenderBack() override {
        // Read again for each rendering, so the map fades along with its window.
        m_map.SetTransparency(FrameGetShownOpacity(m_view.frameId));
        m_map.Render();
    }
    void RenderFront() override { m_map.RenderMarker(); }

private:
    void ShowQuest(const UiMsgQuest& quest) {
        m_map.SetMarkers(quest.quest, MAP_NOWHERE, m_view.GameToMap({quest.marker.x, quest.marker.y}));
    }

    CMapView m_map;
};

// ---- The map's own picture: a pixel for each map unit ----

class CMapImageLayer : public CMapLayer {
public:
    // Without a file, with one that can't be read or with a format other than DXT1, m_tiles stays
    // empty and Update does nothing. CutTile copies what it needs, so the picture can be freed as
    // soon as the tiles are built.
    explicit CMapImageLayer(CMapWindowView& view) : CMapLayer(view) {
        const u32 fileId = ConstMissionGetData(MissionCliGetMapId()).minimap;
        u8** bits;
        u32 format;
        Coord2u dims;
        if (!fileId || !GrImageReadFile(ConstFileName(fileId), &bits, nullptr, &format, &dims)) return;
        if (format == GR_FORMAT_DXT1) BuildTiles(*bits, dims);
        GrImageFree(bits);
    }

    // The shading is built for all that has been in view so far, not just for what is in view now.
    // Panning back over known ground leaves the union as it was and costs nothing; going beyond it
    // or zooming out enlarges the union and rebuilds the model. Without tiles the function returns
    // before m_cover is touched.
    void Update(f32) override {
        constexpr f32 BAND = 32;
        const MapArea cover = m_cover.United(m_view.GetVisible());
        if (!m_tiles || std::exchange(m_cover, cover) == cover) return;
        m_shading = MapBuildVignette(m_view.bounds.ToDrawing(), BAND, cover.ToDrawing());
    }
    void RenderBack() override {
        MapRender(m_tiles);
        MapRender(m_shading);
    }

private:
    // DXT1 packs 4 by 4 pixels into 8 bytes. A tile is thus 64 blocks wide, a row of blocks takes
    // 512 bytes and a whole tile 32768.
    static constexpr u32 TILE = 256, BLOCK = 4, TILE_BLOCKS = TILE / BLOCK, BLOCK_BYTES = 8;

    // Copies one tile out of the picture, a row of blocks at a time; both blocks and first count
    // blocks, not pixels. At the right and lower edges fewer are left than a tile holds: a picture
    // 300 pixels wide has 75 blocks, so its second tile starts at block 64 and takes 11 of them,
    // or 88 bytes a row. The rest keeps the zeros set beforehand, which DXT1 shows as black.
    static MapTexture CutTile(const u8* picture, Coord2u blocks, Coord2u first) {
        constexpr u32 PITCH = TILE_BLOCKS * BLOCK_BYTES;
        u8** const bits = GrImageAlloc(GR_FORMAT_DXT1, {TILE, TILE}, 1);
        std::memset(*bits, 0, TILE_BLOCKS * PITCH);
        for (u32 row = 0; row < TILE_BLOCKS && first.y + row < blocks.y; ++row)
            std::memcpy(*bits + row * PITCH, picture + ((first.y + row) * blocks.x + first.x) * BLOCK_BYTES,
                        std::min(blocks.x - first.x, TILE_BLOCKS) * BLOCK_BYTES);
        // The texture takes over the bits, so they must not be freed here.
        return GrTextureCreate(
            {bits, GR_FORMAT_DXT1, {TILE, TILE}, 1, GR_TEXTURE_KEEP_RESIDENT | GR_TEXTURE_TRANSFER_OWNERSHIP});
    }

    // Sides are rounded up, so a picture of 300 by 200 gives a grid of 2 by 1 tiles and 75 by 50
    // blocks. The model spans the full tiles, here 512 by 256 map units, and not the picture's
    // size; that keeps one pixel to a map unit. Tiles are cut row by row from the first.
    void BuildTiles(const u8* picture, Coord2u dims) {
        const auto count = [&](u32 side) { return Coord2u{(dims.x + side - 1) / side, (dims.y + side - 1) / side}; };
        const Coord2u grid = count(TILE);
        std::vector<MapMaterial> materials;
        for (u32 i = 0; i < grid.x * grid.y; ++i) {
            const MapTexture tile =
                CutTile(picture, count(BLOCK), {i % grid.x * TILE_BLOCKS, i / grid.x * TILE_BLOCKS});
            materials.push_back(UiCreateMaterial(tile, MAP_LOOK_PICTURE));
        }
        m_tiles =
            MapBuildTiledGrid(MapArea{{}, MapToFloat(grid) * TILE}.ToDrawing(), grid, {TILE, TILE}, false, materials);
    }

    MapModel m_tiles, m_shading;
    MapArea m_cover;
};

// ---- Where the party and its first heroes are to stand ----

class CMapFlagLayer : public CMapLayer {
public:
    explicit CMapFlagLayer(CMapWindowView& view)
        : CMapLayer(view), m_mesh(UiLoadTexture(FILE_FLAGS), {GR_TEXOP_BLEND, MAP_TEX_FADING}) {
        FrameSubscribeMsg(view.frameId, UI_MSG_HERO_FLAG_MOVED);
        FrameSubscribeMsg(view.frameId, UI_MSG_PARTY_FLAG_MOVED);
    }

    // The flags are all added again whenever one has moved. Cell 0 is the party's and cells 1 to 3
    // belong to the first heroes in the order of enumeration; with fewer heroes the remaining
    // turns add nothing.
    void Update(f32) override {
        if (!std::exchange(m_isStale, false)) return;
        const MarkerPoint party = CharCliGetPartyFlag();
        AddFlag(0, {party.x, party.y});
        u32 index = 0;
        for (u32 flag = 1; flag < FLAGS; ++flag)
            if (const CharHero* const hero = CharCliHeroEnum(&index)) AddFlag(flag, hero->flag);
        m_mesh.Flush();
    }
    void OnUiMsg(u32 msgId, FrameParam) override {
        // Adds to what is noted already, so an unrelated message can't undo a change that Update
        // hasn't seen yet.
        m_isStale |= msgId == UI_MSG_HERO_FLAG_MOVED || msgId == UI_MSG_PARTY_FLAG_MOVED;
    }
    // The squares are built in map units for one zoom: half an icon is 16 map units at zoom 1 but
    // 8 at zoom 2.
    void OnZoomChanged() override { m_isStale = true; }
    void RenderBack() override { MapRender(m_mesh.Model()); }

private:
    static constexpr u32 FILE_FLAGS = 256682;  // side by side; below each, as it stands at a marker
    static constexpr u32 FLAGS = 4;

    // Works in game units, unlike the drawing, and compares squares to spare a root. A marker that
    // isn't visible doesn't count, so the look of a flag doesn't give it away.
    bool IsAtMarker(Coord2f gamePoint) const {
        constexpr f32 RANGE = 384;
        MapMarker marker;
        for (u32 index = 0; CharCliMarkerEnum(&index, &marker);)
            if (MapDistanceSq(gamePoint, {marker.x, marker.y}) < RANGE * RANGE && IsMarkerVisible(m_view, marker))
                return true;
        return false;
    }

    // A flag that isn't set anywhere is left out. The texture has four columns and two rows: flag
    // 2 at a marker starts at 0.5, 0.5 and covers a quarter of the width and half of the height.
    void AddFlag(u32 flag, Coord2f gamePoint) {
        if (!MapIsSomewhere(gamePoint)) return;
        m_mesh.AddSquare(MapFlip(m_view.GameToMap(gamePoint)), ICON_SIZE.width / 2 / m_view.GetZoom(), MapWhite(1),
                         {static_cast<f32>(flag) / FLAGS, IsAtMarker(gamePoint) ? 0.5f : 0}, {1.0f / FLAGS, 0.5f});
    }

    CUiMesh m_mesh;
    bool m_isStale = true;
};

// ---- Layers of things that have a name and can be clicked ----

class CMapPointsLayer : public CMapLayer {
public:
    CMapPointsLayer(CMapWindowView& view, f32 radius) : CMapLayer(view), m_radius(radius) {}

    // An id of 0 stands for no point, so derived layers must not use it in m_points. A hit counts
    // as taken even if OnClick does nothing with it.
    bool OnMouseDown(const FrameMsgMouse& mouse) override {
        const u32 id = Find(mouse.point);
        if (id) OnClick(id, mouse);
        return id;
    }

    // Acts when the pointer passes to another point or to none, so the tip stays where it first
    // appeared while the pointer moves about on the same point. A point without a name is
    // remembered as 0, which clears an earlier tip and asks for the name again at the next move.
    void OnMouseMove(const FrameMsgMouse& mouse) override {
        constexpr Coord2f BESIDE_CURSOR{32, -32};
        constexpr u32 CORNER = FRAME_TIP_LEFT | FRAME_TIP_TOP;
        const FrameId frameId = m_view.frameId;
        const u32 id = Find(mouse.point);
        if (id == m_hovered) return;
        const char16_t* const name = id ? GetName(id) : nullptr;
        const bool hadTip = std::exchange(m_hovered, name ? id : 0);
        if (name) {
            UiTipSetText(frameId, name);
            // Measured from the frame's upper left corner, which is -1, 1 in normalized units, as
            // the tip is placed relative to that corner.
            const Coord2f offset =
                FrameNormalizedToLocal(frameId, mouse.point) - FrameNormalizedToLocal(frameId, {-1, 1});
            FrameSetTipPlacement(frameId, CORNER, CORNER, offset + BESIDE_CURSOR);
        } else if (hadTip) {
            FrameClearTip(frameId);
        }
    }

protected:
    virtual void OnClick(u32 id, const FrameMsgMouse& mouse) = 0;
    virtual const char16_t* GetName(u32 id) const = 0;  // coded, or null
    virtual bool Exists(u32 id) const = 0;

    std::map<u32, Coord2f> m_points;  // on the map, by id

private:
    // Finds the nearest point within the radius, which is turned into map units first: 13 at zoom
    // 2 reaches 6.5. Exists is asked for points that would win, so one whose thing has gone can't
    // hide another behind it. At equal distance the lower id wins.
    u32 Find(Coord2f pointer) const {  // 0: none
        u32 nearest = 0;
        f32 least = m_radius / m_view.GetZoom();
        for (const auto& [id, point] : m_points) {
            const f32 distance = UiLength(point - m_view.ScreenToMap(pointer));
            if (!(distance < least) || !Exists(id)) continue;
            least = distance;
            nearest = id;
        }
        return nearest;
    }

    f32 m_radius;  // frame units
    u32 m_hovered = 0;
};

// The icons of sixteen markers share a texture and a model: a page. A marker keeps its cell as long as the window
// lasts.
class CMapMarkerLayer : public CMapPointsLayer {
public:
    explicit CMapMarkerLayer(CMapWindowView& view)
        : CMapPointsLayer(view, 13),
          m_highlight(UiCreateSprite(FILE_HIGHLIGHT, {GR_TEXOP_ADD_ALPHA, UI_TEX_MODEL_COLOR})) {
        FrameSubscribeMsg(view.frameId, UI_MSG_MAP_MARKER_CHANGED);
        UpdateAll();
    }

    void Update(f32) override {
        for (u32 page = 0; page < m_pages.size(); ++page)
            if (std::exchange(m_pages[page].isStale, false)) BuildPage(page);
    }
    // Exploring can reveal markers anywhere, so all are looked at again; otherwise the message
    // names the one that changed.
    void OnUiMsg(u32 msgId, FrameParam param) override {
        if (msgId == UI_MSG_MAP_EXPLORED) UpdateAll();
        if (msgId == UI_MSG_MAP_MARKER_CHANGED) UpdateMarker(param.Value());
    }
    void OnZoomChanged() override {
        // The icons in the textures don't depend on the zoom, so new squares are enough.
        for (Page& page : m_pages)
            page.isStale = true;
    }
    // The highlight goes beneath the icons. It is placed at every rendering and so needs no stale
    // flag when the viewed marker or the zoom changes.
    void RenderBack() override {
        if (MapMarker viewed; AvGetViewMarker() && CharCliMarkerGet(AvGetViewMarker(), &viewed)) {
            UiPlaceModel(m_highlight, MapFlip(m_view.GameToMap({viewed.x, viewed.y})),
                         ICON_SIZE.width / m_view.GetZoom());
            MapRender(m_highlight);
        }
        for (const Page& page : m_pages)
            MapRender(page.mesh.Model());
    }

private:
    static constexpr u32 FILE_HIGHLIGHT = 191421;
    static constexpr u32 COLUMNS = 4, MARKER_PAGE_IMAGE_COUNT = COLUMNS * COLUMNS, CELL = 32;
    static constexpr u32 TEXTURE_FLAGS =
        GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_KEEP_RESIDENT | GR_TEXTURE_ENABLE_MODIFICATION;

    // The texture must stay declared before the mesh, whose initializer uses it.
    struct Page {
        MapTexture texture =
            GrTextureCreateEmpty(GR_FORMAT_ARGB8888, {COLUMNS * CELL, COLUMNS* CELL}, 0, TEXTURE_FLAGS);
        CUiMesh mesh{texture, {GR_TEXOP_BLEND, GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_LIT_ALPHA}};
        bool isStale = true;
    };

    // Image 22 is on page 1, in column 2 and row 1. The last remainder takes the page out of the
    // row.
    static Coord2u GetCell(u32 image) { return {image % COLUMNS, image / COLUMNS % COLUMNS}; }

    void UpdateAll() {
        MapMarker marker;
        for (u32 index = 0; CharCliMarkerEnum(&index, &marker);)
            UpdateMarker(marker.marker);
    }

    // Brings one marker up to date: its number, its point and its icon. A marker that is gone and
    // never had a number is ignored. One that is gone or hidden loses its point but not its
    // number, so it returns to the same cell.
    void UpdateMarker(u32 id) {
        MapMarker marker;
        const bool exists = CharCliMarkerGet(id, &marker);
        if (!exists && !m_images.contains(id)) return;
        // A known id keeps its number and a new one gets the next. Numbers rise by one without
        // gaps, so at most one page is ever lacking: number 16 arrives when there is one page and
        // adds the second.
        const u32 image = m_images.emplace(id, m_images.size()).first->second;
        if (image == m_pages.size() * MARKER_PAGE_IMAGE_COUNT) m_pages.emplace_back();
        Page& page = m_pages[image / MARKER_PAGE_IMAGE_COUNT];
        page.isStale = true;
        m_points.erase(id);
        if (!exists || !IsMarkerVisible(m_view, marker)) return;

        m_points[id] = m_view.GameToMap({marker.x, marker.y});
        // Without an icon the marker keeps its point, so the pointer still finds it.
        if (!marker.iconFileId) return;
        const MapTexture icon = UiLoadTexture(marker.iconFileId, TEXTURE_FLAGS);
        // Tinted before the copy, so that the page receives the coloured icon.
        if (marker.colorId) MapTintTexture(icon, marker.colorId);
        const Coord2u cell = GetCell(image);
        GrTextureCopy(page.texture, {static_cast<i32>(cell.x * CELL), static_cast<i32>(cell.y * CELL)}, icon, 0);
    }

    // Picks this page's markers out of all points; hidden ones have none and so get no square.
    // Each id in m_points was given its image by UpdateMarker, so the lookup adds no entry. Image
    // 6 is in column 2 and row 1, and its texture part starts at 0.5, 0.25.
    void BuildPage(u32 page) {
        constexpr f32 SHARE = 1.0f / COLUMNS;
        CUiMesh& mesh = m_pages[page].mesh;
        for (const auto& [id, point] : m_points)
            if (const u32 image = m_images[id]; image / MARKER_PAGE_IMAGE_COUNT == page)
                mesh.AddSquare(MapFlip(point), ICON_SIZE.width / 2 / m_view.GetZoom(), MapWhite(1),
                               MapToFloat(GetCell(image)) * SHARE, {SHARE, SHARE});
        mesh.Flush();
    }

    void OnClick(u32 id, const FrameMsgMouse&) override {
        if (MissionCliIsObserver()) CharCliRequestObserveMarker(id);
    }
    const char16_t* GetName(u32 id) const override {
        MapMarker marker;
        return CharCliMarkerGet(id, &marker) ? marker.tip : nullptr;
    }
    bool Exists(u32 id) const override {
        MapMarker marker;
        return CharCliMarkerGet(id, &marker);
    }

    std::map<u32, u32> m_images;  // by marker; they count through the pages
    std::vector<Page> m_pages;
    MapModel m_highlight;
};

// Everybody in an observed match as a dot, and a ring around the one who is followed.
class CMapObserverLayer : public CMapPointsLayer {
public:
    explicit CMapObserverLayer(CMapWindowView& view)
        : CMapPointsLayer(view, DOT_RADIUS),
          m_dots(UiLoadTexture(UI_FILE_DOTS), {GR_TEXOP_BLEND, UI_TEX_VERTEX_COLOR}),
          m_ring(UiCreateSprite(FILE_TARGET_RING, {GR_TEXOP_ADD_ALPHA, UI_TEX_MODEL_COLOR | GR_TEXFLAG_TRANSFORM})) {
        constexpr GrColor YELLOW = 0xFFFFFF00;
        GrModelSetColor(m_ring, YELLOW);
        FrameSubscribeMsg(view.frameId, UI_MSG_VIEW_AGENT_CHANGED);
    }

    // People move, so points and dots are made anew for each update, and whoever is gone drops
    // out. The categories are gone through in drawing order; someone who fits two of them gets two
    // dots, the later one on top.
    void Update(f32) override {
        m_points.clear();
        TArray<u32> agents;
        for (const Category& category : CATEGORIES) {
            agents.Truncate(0);
            AvEnumAgents(category.filter, &agents);
            for (const u32 agentId : agents)
                if (AvValidate(agentId)) AddDot(agentId, category);
        }
        m_dots.Flush();
    }
    // The map glides to whoever is followed next, unless a click on this very map made the change;
    // then it stays put under the pointer. The note of the click is used up by the first such
    // message.
    void OnUiMsg(u32 msgId, FrameParam) override {
        if (msgId == UI_MSG_VIEW_AGENT_CHANGED && !std::exchange(m_clickChangedView, false))
            m_view.SetCentre(m_view.GetFocusPoint(), false);
    }
    void RenderBack() override {
        MapRender(m_dots.Model());
        // Without a dot in this update the ring would still be at an earlier place.
        if (m_points.contains(AvGetViewAgent())) MapRender(m_ring);
    }

private:
    static constexpr f32 DOT_RADIUS = 7;

    struct Category {
        u32 filter;
        bool isDim = false;
        bool hasOtherDot = false;
    };
    // The lowest first: the dead, then bystanders, then those who fight.
    static constexpr Category CATEGORIES[] = {
        {AV_FILTER_NO_LIVING | AV_FILTER_ENEMIES, true, false},
        {0x140800 | AV_FILTER_PLAYERS, true, false},
        {0x40000 | AV_FILTER_OWN, true, false},
        {AV_FILTER_NO_DEAD | AV_FILTER_FRIENDS | AV_FILTER_ALLIES | AV_FILTER_TALKERS, false, true},
        {AV_FILTER_NO_DEAD | AV_FILTER_ENEMIES, false, false},
        {AV_FILTER_NO_DEAD | 0x40000 | AV_FILTER_PLAYERS, false, false},
        {0x800 | AV_FILTER_OWN, false, false},
    };

    // Dimming halves red, green and blue at once; the mask drops the bit that slides over from the
    // neighbouring channel, and alpha is kept. So 0xFF80C0FF becomes 0xFF40607F.
    void AddDot(u32 agentId, const Category& category) {
        constexpr Size2f DOT_IN_TEXTURE{0.5f, 31.0f / 64};
        const Coord2f point = m_points[agentId] = GmMapGetAgentPoint(m_view.mapRect, agentId);
        const f32 radius = DOT_RADIUS / m_view.GetZoom(), left = category.hasOtherDot ? 0.5f : 0;
        const GrColor color = AvGetColor(agentId, false), dim = (color & 0xFF000000) | (color >> 1 & 0x7F7F7F);
        m_dots.AddSquare(MapFlip(point), radius, category.isDim ? dim : color, {left, 0}, DOT_IN_TEXTURE);
        if (agentId != AvGetViewAgent()) return;
        UiPlaceModel(m_ring, MapFlip(point), 3 * radius);
        // The ring is cut from the same half of its texture as the dot from its own.
        UiCropTexture(m_ring, left, {0.5f, 0.5f});
    }

    void OnClick(u32 id, const FrameMsgMouse& mouse) override {
        const bool isDouble = mouse.flags & EVENT_MOUSE_DOUBLE_CLICK;
        const UiMsgGameSelect select{
            UiMsgGameSelect::FLAG_DUE_TO_CLICK |
                (isDouble ? UiMsgGameSelect::FLAG_DBL_CLICK : UiMsgGameSelect::FLAG_NO_INTERACT),
            id};
        // Set before the broadcast, so that it already holds if the change of view is announced
        // while the broadcast is still running. Clicking on the one already followed changes
        // nothing and must not leave a note behind.
        m_clickChangedView = id != AvGetViewAgent();
        FrameBroadcastMsg(UI_MSG_GAME_SELECT, &select);
    }
    const char16_t* GetName(u32 id) const override { return CharCliAgentGetName(id); }
    bool Exists(u32 id) const override { return AvValidate(id); }

    CUiMesh m_dots;
    MapModel m_ring;
    bool m_clickChangedView = false;
};

}  // namespace

// The order here is the drawing order, so dots lie over markers and markers over flags. Flags need
// someone to send: henchmen, if the player leads the party, or heroes. That is decided once, and a
// party that changes later needs new layers.
std::vector<std::unique_ptr<CMapLayer>> MapCreateLayers(CMapWindowView& view) {
    std::vector<std::unique_ptr<CMapLayer>> layers;
    CMapView::Subscribe(view.frameId);
    if (MapUsesOwnImage())
        layers.push_back(std::make_unique<CMapImageLayer>(view));
    else
        layers.push_back(std::make_unique<CMapViewLayer>(view));
    const bool hasFollowers = (PartyCliIsLeader() && PartyCliGetHenchmanCount(0)) || CharCliHeroGetCount();
    if (MissionCliGetMap() == MISSION_MAP_GAME && hasFollowers) layers.push_back(std::make_unique<CMapFlagLayer>(view));
    layers.push_back(std::make_unique<CMapMarkerLayer>(view));
    if (MissionCliIsObserver()) layers.push_back(std::make_unique<CMapObserverLayer>(view));
    return layers;
}

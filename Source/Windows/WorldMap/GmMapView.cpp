/*
 * Draws a world in layers from the bottom up and keeps the state that decides how they look. The
 * owner passes in view, bounds, player, zoom and opacity; Tick moves the clouds and the star, and
 * Render sets the camera and draws with what is stored. m_zoomBlend fades satellite tiles against
 * chunks and also governs grain, clouds and marker. m_transparency multiplies the opacity of every
 * layer and starts at 0, so SetTransparency has to be called before anything shows.
 */
#include "Windows/WorldMap/GmMapView.h"

#include "Game/UiMsg.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Text/ConstWorldMap.h"
#include "View/AvFootprint.h"

namespace {

constexpr u32 FILE_GRAIN = 72168, FILE_CLOUD_SHADOWS = 72304, FILE_CLOUDS = 78881, FILE_SLOW_CLOUDS = 78880;
constexpr u32 FILE_FOOTPRINT = 66630, FILE_MARKERS = 111829;

constexpr u32 TEX_REPEATED = MAP_TEX_TINTED | GR_TEXFLAG_WRAP_U | GR_TEXFLAG_WRAP_V | GR_TEXFLAG_TRANSFORM;
constexpr f32 GRAIN_SIZE = 192, CLOUDS_SIZE = 6144;  // map units, after which they repeat

Rect4f GetFullMap(u32 world) {
    return MapArea{{}, MapToFloat(ConstWorldGetData(world).chunks) * CONST_WORLD_CHUNK_SIZE}.ToDrawing();
}

MapModel BuildParchment(u32 world) {
    constexpr GrColor BLACK = 0xFF000000;
    const WorldRow& row = ConstWorldGetData(world);
    std::vector<MapMaterial> materials;
    for (u32 i = 0; i < row.parchment.x * row.parchment.y; ++i) {
        const char16_t* const name = ConstWorldMapGetParchmentFile(world, {i % row.parchment.x, i / row.parchment.x});
        // A tile without a file becomes black instead of being left out, since MapBuildTiledGrid
        // asserts one material for each tile.
        const MapTexture texture =
            name ? GrTextureCreateFromFile(name, GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_KEEP_RESIDENT)
                 : GrBuildColorTexture(BLACK);
        materials.push_back(UiCreateMaterial(texture, MAP_LOOK_PICTURE));
    }
    return MapBuildTiledGrid(GetFullMap(world), row.parchment, {row.parchmentTile, row.parchmentTile}, true, materials);
}

MapMaterial CreateCloudMaterial() {
    constexpr u32 LAYERS = 2;
    constexpr u32 OPS[LAYERS] = {GR_TEXOP_BLEND, GR_TEXOP_BLEND}, FLAGS[LAYERS] = {TEX_REPEATED, TEX_REPEATED};
    // Each layer has its own transform slot, so that Tick can move the two at different speeds.
    constexpr i32 TRANSFORMS[LAYERS] = {0, 1};
    const MapTexture fast = UiLoadTexture(FILE_CLOUDS), slow = UiLoadTexture(FILE_SLOW_CLOUDS);
    const HGrTexture textures[LAYERS] = {fast, slow};
    return GrMaterialCreate(LAYERS, textures, OPS, FLAGS, nullptr, TRANSFORMS, GR_MATERIAL_FLAT, GR_SORT_PLAIN);
}

void SetDrift(HGrModel model, u32 slot, f32 drift, f32 repeats) {
    GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
    GrTransformTranslate(GR_TRANSFORM_TEXTURE, {-drift, drift, 0});
    GrTransformScale(GR_TRANSFORM_TEXTURE, repeats);
    GrModelSetTextureTransform(model, slot);
}

// The file holds two pictures side by side: the star in the left half, from 0, and the arrow in
// the right half, from 0.5.
MapModel BuildMarker(f32 textureLeft) {
    MapModel model = UiCreateSprite(FILE_MARKERS, {GR_TEXOP_BLEND, UI_TEX_MODEL_COLOR | GR_TEXFLAG_TRANSFORM});
    UiCropTexture(model, textureLeft, {0.5f, 1});
    return model;
}

void RenderIn(HGrModel model, GrColor color) {
    // Clouds may not have been built, and with a zero top byte nothing is drawn. MapGrey fills
    // that byte too, so its colours pass this test.
    if (!model || !(color >> 24)) return;
    GrModelSetColor(model, color);
    MapRender(model);
}

f32 GetChunkShare(f32 zoomBlend) {
    // The fourth root brings the chunks in early: at a blend of 0.0625 they already have half
    // their opacity, while the satellite still has 0.9375.
    return std::sqrt(std::sqrt(zoomBlend));
}

}  // namespace

CMapView::CMapView(u32 world, u32 flags)
    : m_fullMap(GetFullMap(world)),
      m_worldRect(MapArea::Of(ConstWorldGetData(world).rect)),
      m_bounds(m_worldRect),
      m_cover(m_worldRect),
      m_chunks(world),
      m_satellite(world, m_fullMap),
      m_frontier(world),
      m_footprints(UiLoadTexture(FILE_FOOTPRINT), {GR_TEXOP_BLEND, MAP_TEX_FADING | UI_TEX_CLAMP}),
      m_arrow{.model = BuildMarker(0.5f)},
      m_star{.model = BuildMarker(0)} {
    constexpr u32 INSET_PER_TILE = 4;  // the parchment is smaller by what its tiles share
    const Coord2u tiles = ConstWorldGetData(world).parchment;
    // Three tiles in a row have 2 joins, which gives 8 units; a single tile gives 0.
    // UpdateVignette reads this, so it has to be set first.
    m_vignetteInset = static_cast<f32>((std::max(tiles.x, tiles.y) - 1) * INSET_PER_TILE);
    BuildGround(world, flags & MAP_VIEW_FLAG_CLOUDS);
    UpdateVignette();
    Tick(0);
}

void CMapView::BuildGround(u32 world, bool hasClouds) {
    // Scaling by the map's proportions keeps the texture square. On a map 1920 wide and 3840 high,
    // the grain's 10 repeats across become 20 down, each 192 units long.
    const Coord2f texEnd{1, m_fullMap.Height() / m_fullMap.Width()};
    const auto buildShade = [&](u32 fileId) {
        return MapBuildQuadModel(m_fullMap, UiCreateMaterial(UiLoadTexture(fileId), {MAP_TEXOP_DARKEN, TEX_REPEATED}),
                                 texEnd);
    };
    m_parchment = BuildParchment(world);
    m_grain = buildShade(FILE_GRAIN);
    SetDrift(m_grain, 0, 0, std::min(m_fullMap.Width(), m_fullMap.Height()) / GRAIN_SIZE);
    if (!hasClouds) return;
    m_clouds = MapBuildQuadModel(m_fullMap, CreateCloudMaterial(), texEnd);
    m_cloudShadows = buildShade(FILE_CLOUD_SHADOWS);
}

void CMapView::Tick(f32 seconds) {
    constexpr f32 WIND = 0.01f;             // textures in a second
    constexpr f32 STAR_TURN = MATH_PI / 8;  // in a second
    m_time += seconds;
    m_chunks.Process(seconds);
    m_star.angle = std::fmod(m_star.angle - seconds * STAR_TURN, 2 * MATH_PI);
    if (!m_clouds) return;
    const f32 repeats = std::min(m_fullMap.Width(), m_fullMap.Height()) / CLOUDS_SIZE;
    SetDrift(m_clouds, 0, WIND * m_time, repeats);
    SetDrift(m_clouds, 1, WIND / 2 * m_time, 1.5f * repeats);
    SetDrift(m_cloudShadows, 0, WIND * m_time, 3 * repeats);
}

void CMapView::SetViewRect(const MapArea& area) {
    m_viewRect = area;
    // The cover only grows here, so the black reaches wherever the view has been since the last
    // SetBounds, and moving about inside it rebuilds nothing.
    const MapArea cover = m_cover.United(area);
    if (std::exchange(m_cover, cover) != cover) UpdateVignette();
}

void CMapView::SetBounds(const MapArea& bounds) {
    if (bounds == m_bounds) return;
    // The cover falls back to the bounds until SetViewRect is called with an area that reaches
    // beyond them.
    m_bounds = m_cover = bounds;
    UpdateVignette();
}

void CMapView::UpdateVignette() {
    constexpr f32 BAND_OF_WORLD = 85, BAND_OF_MAP = 16;
    const Rect4f edge = m_bounds.Grown({-m_vignetteInset, -m_vignetteInset}).ToDrawing();
    const f32 band = m_bounds.Overlaps(m_worldRect) ? BAND_OF_WORLD : BAND_OF_MAP;
    if (m_vignette)
        MapUpdateVignette(m_vignette, edge, band, m_cover.ToDrawing());
    else
        m_vignette = MapBuildVignette(edge, band, m_cover.ToDrawing());
}

void CMapView::SetPlayerPosition(Coord2f point) {
    // The arrow's angle depends on the player, so markers set before the first position came in
    // are worked out again. Later moves leave the angle alone.
    if (std::exchange(m_player, point) == Coord2f{}) SetMarkers(m_markerKey, m_arrow.position, m_star.position);
}

void CMapView::SetTransparency(f32 opacity) {
    m_transparency = opacity;
    ASSERT(m_transparency >= 0.0f && m_transparency <= 1.0f);
}

void CMapView::SetZoomBlend(f32 amount) {
    ASSERT(amount >= 0.0f && amount <= 1.0f);
    m_zoomBlend = amount;
}

void CMapView::SetMarkers(u32 key, Coord2f arrow, Coord2f star) {
    m_markerKey = key;
    m_arrow.position = arrow;
    m_arrow.angle = 0;
    m_star.position = star;
    // Without a map rectangle the arrow keeps angle 0, so SetCurrentMapRect has to come before
    // SetMarkers.
    if (!MapIsSomewhere(arrow) || m_mapRect.IsEmpty()) return;
    // Out of the map, unless that points back at the player.
    const Coord2f outwards = arrow - m_mapRect.Centre(), away = arrow - m_player;
    // With the map's centre at (0, 0), the arrow at (10, 0) and the player at (20, 0), the product
    // is -100, and the direction becomes (-10, 0), away from the player.
    const Coord2f direction = MathDot(outwards, away) >= 0 ? outwards : away;
    m_arrow.angle = std::atan2(-direction.y, direction.x);
}

void CMapView::ExploreRect(const MapArea& area) {
    m_chunks.Explore(area);
    m_satellite.Explore(area);
}

// ---- The game's messages ----

void CMapView::Subscribe(FrameId frameId) {
    for (const u32 msgId : std::initializer_list<u32>{
             UI_MSG_MAP_EXPLORED, UI_MSG_ALLIANCE_CHANGED, UI_MSG_QUEST_UPDATED, UI_MSG_QUEST_MARKER,
             UI_MSG_QUEST_ACTIVE_SET, UI_MSG_QUEST_MARKER_SET, UI_MSG_QUEST_REMOVED, UI_MSG_QUEST_ACTIVE_CLEARED})
        FrameSubscribeMsg(frameId, msgId);
}

const UiMsgQuest* CMapView::OnUiMsg(u32 msgId, FrameParam param) {
    constexpr f32 SIGHT = 5000 / MAP_UNIT;
    switch (msgId) {
        case UI_MSG_MAP_EXPLORED:
            ExploreRect(MapArea::Around(m_player, {2 * SIGHT, 2 * SIGHT}));
            break;
        case UI_MSG_ALLIANCE_CHANGED:
            RefreshFrontier();
            break;
        case UI_MSG_QUEST_UPDATED:
        case UI_MSG_QUEST_MARKER:
        case UI_MSG_QUEST_ACTIVE_SET:
        case UI_MSG_QUEST_MARKER_SET: {
            const UiMsgQuest* const quest = param.As<const UiMsgQuest>();
            const std::optional<UiMsgQuest> active = GmMapGetActiveQuest();
            // News of other quests is dropped while one is active. The pointer is to the message's
            // own data, not to a copy.
            return !active || active->quest == quest->quest ? quest : nullptr;
        }
        case UI_MSG_QUEST_REMOVED:
            if (*param.As<const u32>() == m_markerKey) ClearMarkers();
            break;
        case UI_MSG_QUEST_ACTIVE_CLEARED:
            ClearMarkers();
            break;
    }
    return nullptr;
}

// ---- Drawing ----

void CMapView::UpdateFootprints() {
    constexpr f32 HALF_SIDE = 4;
    const std::span<const Coord2f> trail = AvFootprintGetTrail();
    // The mesh is filled again only when the number of prints changes. The count starts without a
    // value, so even an empty first trail is a change.
    if (std::exchange(m_footprintCount, trail.size()) == trail.size()) return;
    for (const Coord2f point : trail)
        m_footprints.AddSquare(MapFlip(GmMapGameToMapPoint(m_mapRect, point)), HALF_SIDE, MapWhite(1), {}, {1, 1});
    m_footprints.Flush();
}

void CMapView::RenderLand() {
    RenderIn(m_parchment, MapWhite(m_transparency));
    if (m_zoomBlend > 0) m_chunks.Render(GetChunkShare(m_zoomBlend) * m_transparency);
    if (m_zoomBlend < 1) m_satellite.Render((1 - m_zoomBlend) * m_transparency);
    m_frontier.Render(m_transparency);
}

void CMapView::Render() {
    constexpr f32 CLOUDS_FADE_FROM = 0.75f, CLOUDS_FADE_TO = 0.95f;  // of the zoom
    if (m_viewRect.IsEmpty()) return;
    MapSetCamera(m_viewRect);
    RenderLand();

    const GrColor closeUp = MapGrey(m_zoomBlend * m_transparency);
    // Full up to a zoom blend of 0.75, half at 0.85 and gone from 0.95 on.
    const f32 clouds = std::clamp((CLOUDS_FADE_TO - m_zoomBlend) / (CLOUDS_FADE_TO - CLOUDS_FADE_FROM), 0.0f, 1.0f);
    RenderIn(m_grain, closeUp);
    RenderIn(m_cloudShadows, closeUp);
    RenderIn(m_clouds, MapWhite(clouds * m_transparency));
    if (m_showsFootprints) {
        UpdateFootprints();
        RenderIn(m_footprints.Model(), closeUp);
    }
    RenderIn(m_vignette, MapGrey(m_transparency));
}

void CMapView::RenderMarker() {
    constexpr f32 SIDE = 24, FADE_DISTANCE = 36;  // so as not to hide the player
    const bool isClose = m_zoomBlend == 1;
    // Only at full zoom can the arrow stand in; before that the star fades out as the zoom blend
    // grows.
    const Marker& marker = isClose && MapIsSomewhere(m_arrow.position) ? m_arrow : m_star;
    if (m_viewRect.IsEmpty() || !MapIsSomewhere(marker.position)) return;
    // At full zoom a marker 9 units from the player has a quarter of its opacity, and from 36
    // units on all of it.
    const f32 share = isClose ? std::min(UiLength(marker.position - m_player) / FADE_DISTANCE, 1.0f) : 1 - m_zoomBlend;
    // The owner may have changed the camera since Render.
    MapSetCamera(m_viewRect);
    UiPlaceModel(marker.model, MapFlip(marker.position), m_markerScale * SIDE, marker.angle);
    RenderIn(marker.model, MapWhite(share * m_transparency));
}

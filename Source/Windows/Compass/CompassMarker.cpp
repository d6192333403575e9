/*
 * Keeps the icons of the map markers on shared texture pages, draws them on the compass and finds
 * the one at a point. Add gives a marker its slot and copies its icon there; Update asks for the
 * current position of each visible marker and adds a square to the mesh of its page. It also
 * stores the drawn points and the side, which Hit relies on, so Update has to run before Hit.
 */
#include "Windows/Compass/CompassMarker.h"

#include "Graphics/GrTexture.h"
#include "Image/ImgFormat.h"
#include "Text/ConstColor.h"
#include "Windows/Compass/CompassMap.h"
#include "Windows/WorldMap/GmMapFog.h"

namespace {

constexpr u32 ICON_SIDE = 32, PAGE_COLUMNS = 4, PAGE_SLOTS = PAGE_COLUMNS * PAGE_COLUMNS;
constexpr u32 ICON_FLAGS = GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_KEEP_RESIDENT | GR_TEXTURE_ENABLE_MODIFICATION;
constexpr f32 REACH = 0.046875f;  // offset within which a marker is hit

Coord2u GetCell(u32 slot) {
    // Slot 22 is column 2 of row 1; the callers find its page, 22 / 16 = 1.
    return {slot % PAGE_COLUMNS, slot / PAGE_COLUMNS % PAGE_COLUMNS};
}

bool IsVisible(const MapMarker& marker) {
    // The spot has to be explored only if the marker isn't flagged as unexplored and the map has
    // no image of its own.
    return marker.flags & MAP_MARKER_SHOWN &&
           (marker.flags & MAP_MARKER_UNEXPLORED || MapUsesOwnImage() ||
            MapIsExplored(GmMapGameToMapPoint(MapArea::Of(CompassGetPlacement()), {marker.x, marker.y})));
}

}  // namespace

f32 CompassMarkerGetAlpha(f32 distance) {
    constexpr f32 PLAIN = 158.1f, ON_RIM = 191.25f;
    constexpr f32 RISE_RADIUS = 0.328125f;
    // Out of 255, the alpha rises from 0 in the middle to 158.1, stays there, and climbs to 191.25
    // from 0.328125 to the rim; half way along that climb it is 174.675.
    if (distance < COMPASS_FADE_RADIUS) return PLAIN * distance / COMPASS_FADE_RADIUS;
    return std::lerp(PLAIN, ON_RIM, std::clamp((distance - RISE_RADIUS) / (COMPASS_RADIUS - RISE_RADIUS), 0.0f, 1.0f));
}

CompassMarker::CompassMarker() {
    MapMarker marker;
    for (u32 index = 0; CharCliMarkerEnum(&index, &marker);)
        Add(marker);
}

void CompassMarker::Add(const MapMarker& marker) {
    if (!(marker.flags & MAP_MARKER_SHOWN)) return RefreshVisibility();  // it may have been shown before
    // Entries aren't removed, so their number is the next free slot. For a known marker,
    // try_emplace keeps the old one.
    const u32 nextSlot = static_cast<u32>(m_entries.size());
    Entry& entry = m_entries.try_emplace(marker.marker, Entry{false, nextSlot}).first->second;
    entry.isVisible = IsVisible(marker);
    // Slot 16 is the first to need a second page. The page must exist even without an icon, since
    // Update draws each visible entry into it.
    if (entry.slot / PAGE_SLOTS == m_pages.size()) {
        constexpr u32 SIDE = PAGE_COLUMNS * ICON_SIDE;
        const HGrTexture texture = GrTextureCreateEmpty(GR_FORMAT_ARGB8888, {SIDE, SIDE}, 0, ICON_FLAGS);
        m_pages.push_back({texture, {texture, {GR_TEXOP_BLEND, UI_TEX_VERTEX_COLOR, GR_SORT_TRANSLUCENT}}});
    }
    if (!marker.iconFileId) return;

    const TUiHandle icon = UiLoadTexture(marker.iconFileId, ICON_FLAGS);
    if (marker.colorId) {
        const ConstColorInfo& color = ConstColorGetTeamInfo(marker.colorId);
        GrTextureAdjustColor(icon, color.brightness, color.contrast, color.hue, color.saturation, color.value);
    }
    const Coord2u cell = GetCell(entry.slot);
    GrTextureCopy(m_pages[entry.slot / PAGE_SLOTS].texture,
                  {static_cast<i32>(cell.x * ICON_SIDE), static_cast<i32>(cell.y * ICON_SIDE)}, icon, 0);
}

void CompassMarker::RefreshVisibility() {
    // A marker that can't be found keeps its old value; Update and FindNearest ask for it again
    // and skip it.
    for (auto& [markerId, entry] : m_entries)
        if (MapMarker marker; CharCliMarkerGet(markerId, &marker)) entry.isVisible = IsVisible(marker);
}

void CompassMarker::AddModels(FrameId frameId) const {
    for (const Page& page : m_pages)
        UiAddModel(frameId, page.mesh.Model(), FRAME_OVERLAY_LAYER);
}

void CompassMarker::Update(const CompassView& view) {
    m_side = view.Side();
    for (auto& [markerId, entry] : m_entries) {
        MapMarker marker;
        if (!entry.isVisible || !CharCliMarkerGet(markerId, &marker)) continue;
        // The alpha follows the true distance, even beyond the rim, while the point is held at the
        // rim.
        const f32 distance = UiLength(view.WorldToOffset({marker.x, marker.y}));
        const f32 alpha = markerId == m_hoverMarkerId ? 255 : CompassMarkerGetAlpha(distance);
        entry.point = view.WorldToFrame({marker.x, marker.y}, COMPASS_RADIUS);

        constexpr f32 PART = 1.0f / PAGE_COLUMNS;
        const Coord2u cell = GetCell(entry.slot);
        m_pages[entry.slot / PAGE_SLOTS].mesh.AddSquare(
            entry.point, ICON_SIDE / 2 * view.ArtUnit(), UiWithAlpha(COMPASS_WHITE, alpha),
            {static_cast<f32>(cell.x) * PART, static_cast<f32>(cell.y) * PART}, {PART, PART});
    }
    for (Page& page : m_pages)
        page.mesh.Flush();
}

template <class GetOffset>
u32 CompassMarker::FindNearest(const GetOffset& getOffset) const {
    u32 nearestId = 0;
    // Starting from REACH rules out what is farther away; a marker at exactly that distance still
    // counts. The result is 0 if there is none.
    f32 nearest = REACH;
    for (const auto& [markerId, entry] : m_entries) {
        MapMarker marker;
        if (!entry.isVisible || !CharCliMarkerGet(markerId, &marker)) continue;
        if (const f32 distance = UiLength(getOffset(entry, marker)); distance <= nearest) {
            nearest = distance;
            nearestId = markerId;
        }
    }
    return nearestId;
}

u32 CompassMarker::Hit(Coord2f point, Coord2f* markerPoint) const {
    // These are the points of the last Update, so a marker held at the rim is hit where it is
    // drawn.
    const u32 markerId =
        FindNearest([&](const Entry& entry, const MapMarker&) { return (entry.point - point) * (1 / m_side); });
    if (markerId && markerPoint) *markerPoint = m_entries.at(markerId).point;
    return markerId;
}

u32 CompassMarker::Near(Coord2f world) const {
    // Here the true positions count, so no Update is needed; REACH comes to about 519 world units.
    return FindNearest([&](const Entry&, const MapMarker& marker) {
        return (Coord2f{marker.x, marker.y} - world) * COMPASS_SCALE;
    });
}

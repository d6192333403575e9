/*
 * Lays flat pictures onto the terrain or a prop's surface, each overlay being one model over a
 * piece of geometry cut from what lies below it. Setters store state and, where the shape may
 * depend on it, mark the overlay dirty; the update for each frame walks the linked list, rebuilds
 * dirty geometry, sets every layer's texture transform for the current clock and appends the model
 * to the caller's list. Texture coordinates come from the camera-space position, so turning,
 * scaling and pulsing happen in matrices and leave the vertices alone. All overlays of a list
 * share its clock and its flag that everything is dirty.
 */
#include "Map/Environment/MapOverlay.h"

#include <cmath>

#include "Base/Math.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"
#include "Map/MapApi.h"
#include "Map/MapInternal.h"
#include "Map/Path/PathApi.h"
#include "Map/Props/PrApi.h"
#include "Map/Terrain/TrnApi.h"

namespace {

constexpr f32 ABOVE_GROUND = 0.5f;

struct OverlayLayer {
    HGrTexture texture;
    u32 flags = 0;  // EMapOverlayLayer
    // In the order of EMapOverlayParam. By default the opacity swings once in 2 seconds down to
    // half, the size swings twice a second down to 0.9, and a full turn takes 8 seconds.
    f32 params[MAP_OVERLAY_PARAMS] = {0.5f, 0, 0.5f, 0.1f, 0, 2, MATH_PI / 4};
};

// The geoset and its signature outlive a build, so that the next query can report that nothing
// changed and the model may stay.
class CMapOverlay : public CRefObject {
public:
    CMapOverlay(const Rect4f& rect, bool isCentered, std::span<const HGrTexture> textures, std::span<const u32> flags);
    ~CMapOverlay() override;

    void SetRect(const Rect4f& rect, bool isCentered);
    void BuildMaterial();
    void BuildGeometry(CMap& map);
    bool QueryPropSurface(CMap& map);
    void Animate(u32 index, f64 clock);
    bool AreParamsValid() const;
    void ShowColor() {
        if (m_model) GrModelSetSubmodelColor(m_model, 0, m_color);
    }

    TLink m_link;
    std::vector<OverlayLayer> m_layers;
    HGrMaterial m_material;
    HGrGeoset m_geoset;
    u32 m_signature = 0;  // of the geoset
    HGrModel m_model;     // null: there is no ground
    MapPoint m_position;
    Coord2f m_direction = {0, 1};  // that the pictures' top points to; in a circle it is their bottom
    Rect4f m_rect;                 // around the position
    bool m_isCentered = false;
    // Search radius for the surface of a prop; for a rectangle it is half the diagonal, so 6 by 8
    // gives 5.
    f32 m_radius = 0;
    Coord2f m_textureScale;
    // Multiplies the texture coordinates, so 2 draws the picture at half its size inside the same
    // geometry.
    f32 m_inverseScale = 1;
    GrColor m_color = 0xFFFFFFFF;
    bool m_isHidden = false;
    bool m_isDirty = true;  // the geometry
};

CMapOverlay* Get(HMapOverlay overlay) {
    return HandleGet<CMapOverlay>(overlay, MAP_KEY_OVERLAY);
}

f32 GetHalfDiagonal(const Rect4f& rect) {
    return std::sqrt(rect.Width() * rect.Width() + rect.Height() * rect.Height()) / 2;
}

Rect4f GetRect(f32 radius) {
    return {-radius, -radius, radius, radius};
}

}  // namespace

struct CMapOverlays {
    TList<CMapOverlay> list{&CMapOverlay::m_link};
    f64 clock = 0;  // seconds
    bool areAllDirty = false;
};

namespace {

// Needs a current map, whose list the overlay joins. The list is no owner: the overlay lives as
// long as its handles.
HMapOverlay Create(const Rect4f& rect, bool isCentered, std::span<const HGrTexture> textures,
                   std::span<const u32> layerFlags) {
    auto* overlay = new CMapOverlay(rect, isCentered, textures, layerFlags);
    MapGet()->overlays->list.Link(overlay);
    return HandleCreate<HMapOverlay>(overlay, "HMapOverlay", MAP_KEY_OVERLAY);
}

// Touches no ground. The model stays null until the first update in which the overlay can be seen.
CMapOverlay::CMapOverlay(const Rect4f& rect, bool isCentered, std::span<const HGrTexture> textures,
                         std::span<const u32> flags) {
    ASSERT(flags.empty() || flags.size() == textures.size());
    SetRect(rect, isCentered);
    m_layers.resize(textures.size());
    for (std::size_t i = 0; i < textures.size(); ++i) {
        // The overlay holds handles of its own, which the destructor closes; the caller keeps and
        // closes the ones passed in.
        m_layers[i].texture = HandleDuplicate(textures[i]);
        if (!flags.empty()) m_layers[i].flags = flags[i];
    }
    BuildMaterial();
}

CMapOverlay::~CMapOverlay() {
    HandleCloseSafe(m_model);
    HandleCloseSafe(m_geoset);
    HandleClose(m_material);
    for (const OverlayLayer& layer : m_layers)
        HandleClose(layer.texture);
}

void CMapOverlay::SetRect(const Rect4f& rect, bool isCentered) {
    m_rect = rect;
    m_isCentered = isCentered;
    m_radius = isCentered ? rect.right : GetHalfDiagonal(rect);
    // Maps the whole rectangle onto one texture unit: 4 wide and 2 high gives 0.25 and -0.5. The
    // minus puts the picture's top at the end that m_direction points to, as v grows downwards; a
    // circle leaves it out.
    m_textureScale = {1 / rect.Width(), (isCentered ? 1 : -1) / rect.Height()};
    m_isDirty = true;
}

// Replaces m_material but not the one that an existing model draws with, so a caller with a model
// has to pass it on, as MapOverlaySetLayerTexture does.
void CMapOverlay::BuildMaterial() {
    constexpr u32 PLAIN = GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V | GR_TEXFLAG_TRANSFORM;
    constexpr u32 COLORED = PLAIN | GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_MODEL_ALPHA;
    std::vector<HGrTexture> textures;
    std::vector<u32> ops, texFlags;
    std::vector<i32> arrays, transforms;
    for (const OverlayLayer& layer : m_layers) {
        textures.push_back(layer.texture);
        // The flag's own bit goes into the blend operation, so its value in EMapOverlayLayer can't
        // be renumbered freely.
        ops.push_back(GR_TEXOP_BLEND | (layer.flags & MAP_OVERLAY_OTHER_ALPHA));
        texFlags.push_back(layer.flags & MAP_OVERLAY_OTHER_COLOR ? COLORED : PLAIN);
        arrays.push_back(GR_TEXARRAY_CAMERA_POSITION);
        // The size before the push is the layer's index, giving 0, 1, 2 and so on. Animate sets
        // its transforms by the same index.
        transforms.push_back(static_cast<i32>(transforms.size()));
    }
    HandleCloseSafe(m_material);
    m_material = GrMaterialCreate(static_cast<u32>(m_layers.size()), textures.data(), ops.data(), texFlags.data(),
                                  arrays.data(), transforms.data(), GR_MATERIAL_NO_DEPTH_WRITE, GR_SORT_DECAL);
}

// As the queries of the terrain: true when the geoset has changed.
bool CMapOverlay::QueryPropSurface(CMap& map) {
    u32 prop = PROP_NONE, layer = 0;
    PathGetProp(*map.path, m_position.plane, &prop, &layer);
    f32 altitude;
    // The altitude is set only if the query succeeds. A model is fetched only then, so the code
    // past the null check may read it.
    const bool isFound = prop < PrGetCount(*map.props) && MapQueryAltitude(m_position, m_radius, &altitude, nullptr);
    const HModel model = isFound ? PrGetModel(*map.props, prop) : HModel{};
    if (!model) {
        // Without a surface the old geoset goes, and its signature with it, so that a later query
        // can't take a new geoset for the old one. Returning true makes BuildGeometry drop the
        // model as well.
        HandleCloseSafe(std::exchange(m_geoset, {}));
        m_signature = 0;
        return true;
    }
    bool isChanged;
    ModelGetCollisionGeoset(model, {m_position.x, m_position.y, altitude}, layer + 1, m_radius, &m_geoset, &m_signature,
                            &isChanged);
    HandleClose(model);
    return isChanged;
}

// Picks the source by position and shape: a plane other than 0 means a prop, otherwise the terrain
// is cut by a circle or a turned rectangle.
void CMapOverlay::BuildGeometry(CMap& map) {
    bool isChanged;
    if (m_position.plane) {
        isChanged = QueryPropSurface(map);
    } else if (m_isCentered) {
        isChanged = TrnQueryGeosetCircle(*map.terrain, {m_position.x, m_position.y, m_radius}, &m_geoset, &m_signature);
    } else {
        // The direction turned clockwise by a quarter. At (10, 20) with direction (1, 0), right is
        // (0, -1), and place(2, 3) gives (13, 18).
        const Coord2f right = {m_direction.y, -m_direction.x};
        const auto place = [&](f32 x, f32 y) {
            return Coord2f{m_position.x, m_position.y} + right * x + m_direction * y;
        };
        isChanged = TrnQueryGeosetQuad(*map.terrain,
                                       {place(m_rect.left, m_rect.bottom), place(m_rect.left, m_rect.top),
                                        place(m_rect.right, m_rect.top), place(m_rect.right, m_rect.bottom)},
                                       &m_geoset, &m_signature);
    }
    // An unchanged geoset keeps its model. Colour and texture transforms don't depend on this, as
    // they are set elsewhere.
    if (!isChanged) return;
    // Dropped before the geoset is checked, so that m_model is null wherever there is no ground;
    // the update relies on that to skip the overlay.
    HandleCloseSafe(std::exchange(m_model, {}));
    if (!m_geoset) return;
    m_model = GrModelCreate(1, &m_geoset, &m_material);
    GrTransformPush(GR_TRANSFORM_WORLD);
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    // Up is negative z, so this lifts the picture half a unit off the surface it was cut from,
    // where both would otherwise lie at the same depth. The vertices are already in world
    // coordinates, hence the identity before it.
    GrTransformTranslate(GR_TRANSFORM_WORLD, {0, 0, -ABOVE_GROUND});
    GrModelSetTransform(m_model, 0);
    GrTransformPop(GR_TRANSFORM_WORLD);
    // A new model knows nothing of the colour that was set before it existed.
    ShowColor();
}

// All layers that pulse share the model's colour.
bool CMapOverlay::AreParamsValid() const {
    const OverlayLayer* first = nullptr;
    for (const OverlayLayer& layer : m_layers) {
        const f32* const p = layer.params;
        // Tests written this way also turn down values that are not numbers. Parameters of effects
        // whose flag is off go unchecked.
        const auto isPulse = [p](u32 depth, u32 rate) { return p[depth] > 0 && p[depth] <= 1 && p[rate] >= 0; };
        if (layer.flags & MAP_OVERLAY_PULSE_SCALE && !isPulse(MAP_OVERLAY_SCALE_DEPTH, MAP_OVERLAY_SCALE_RATE))
            return false;
        if (!(layer.flags & MAP_OVERLAY_PULSE_ALPHA)) continue;
        if (!isPulse(MAP_OVERLAY_ALPHA_DEPTH, MAP_OVERLAY_ALPHA_RATE)) return false;
        if (!first) first = &layer;
        // Animate writes a single colour for the whole model, so with rates of 0.5 and 1 in two
        // layers the later layer would simply win.
        for (const u32 param : {MAP_OVERLAY_ALPHA_DEPTH, MAP_OVERLAY_ALPHA_PHASE, MAP_OVERLAY_ALPHA_RATE})
            if (p[param] != first->params[param]) return false;
    }
    return true;
}

// Needs m_model, and runs anew each frame, as the transform depends on the camera as well as on
// the clock.
void CMapOverlay::Animate(u32 index, f64 clock) {
    const OverlayLayer& layer = m_layers[index];
    const f32* const p = layer.params;
    // The peak of 2 is at clock + phase = 0. With a rate of 0.5 it falls to 0 after one second and
    // is back after two.
    const auto swing = [clock](f32 phase, f32 rate) {  // from 0 to 2
        return static_cast<f32>(std::cos((clock + phase) * 2 * MATH_PI * rate)) + 1;
    };
    if (layer.flags & MAP_OVERLAY_PULSE_ALPHA) {
        // Runs from 1 - depth to 1. With a depth of 0.5 and an opacity of 200, alpha swings
        // between 100 and 200; m_color stays as it was set, so the pulse doesn't build on itself.
        const f32 part =
            1 - swing(p[MAP_OVERLAY_ALPHA_PHASE], p[MAP_OVERLAY_ALPHA_RATE]) * p[MAP_OVERLAY_ALPHA_DEPTH] / 2;
        const u32 alpha = MathRoundToUnsigned(part * static_cast<f32>(m_color >> 24));
        GrModelSetSubmodelColor(m_model, 0, (m_color & 0xFFFFFF) | alpha << 24);
    }
    Coord2f direction = m_direction;
    // Spinning replaces the direction of the overlay instead of adding to it.
    if (layer.flags & MAP_OVERLAY_ROTATE) {
        const f64 angle = clock * p[MAP_OVERLAY_SPIN];
        direction = {static_cast<f32>(std::cos(angle)), static_cast<f32>(std::sin(angle))};
    }
    Coord2f scale = m_textureScale * m_inverseScale;
    // The factor is at least 1, so the picture shrinks and returns but doesn't outgrow its
    // geometry. A depth of 0.1 gives at most 2 / 1.8, or 0.9 of the size.
    if (layer.flags & MAP_OVERLAY_PULSE_SCALE)
        scale = scale *
                (2 / (2 - swing(p[MAP_OVERLAY_SCALE_PHASE], p[MAP_OVERLAY_SCALE_RATE]) * p[MAP_OVERLAY_SCALE_DEPTH]));

    // The call made last acts first: camera space to world, relative to the position, onto the
    // picture's axes, relative to the rectangle's middle, then scaled and moved by a half. For a
    // rectangle from -2 to 2 at (10, 20) facing (0, 1), the point (12, 20) becomes 2, then 0.5,
    // then u = 1, the right edge.
    GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
    GrTransformScaleTranslate(GR_TRANSFORM_TEXTURE, {scale.x, scale.y, 1}, {0.5f, 0.5f, 0});
    GrTransformTranslate(GR_TRANSFORM_TEXTURE,
                         {-(m_rect.left + m_rect.right) / 2, -(m_rect.bottom + m_rect.top) / 2, 0});
    GrTransformMultAxes(GR_TRANSFORM_TEXTURE, {direction.y, -direction.x, 0, 0}, {direction.x, direction.y, 0, 0},
                        {0, 0, 1, 0});
    GrTransformTranslate(GR_TRANSFORM_TEXTURE, {-m_position.x, -m_position.y, 0});
    GrTransformMultInverseView(GR_TRANSFORM_TEXTURE);
    GrModelSetTextureTransform(m_model, index);
}

}  // namespace

// ---- For the game ----

HMapOverlay MapOverlayCreateRect(const Rect4f& rect, std::span<const HGrTexture> textures,
                                 std::span<const u32> layerFlags) {
    ASSERT(!MathRectIsEmpty(rect));
    // Sides shorter than 1 grow to 1 by moving the right and top edges, which keeps the divisions
    // in SetRect finite.
    return Create({rect.left, rect.bottom, std::max(rect.right, rect.left + 1), std::max(rect.top, rect.bottom + 1)},
                  false, textures, layerFlags);
}

// A radius below 1 is raised to 1 here, while MapOverlaySetRadius takes any positive radius as it
// is.
HMapOverlay MapOverlayCreateRadius(f32 radius, std::span<const HGrTexture> textures, std::span<const u32> layerFlags) {
    return Create(GetRect(std::max(radius, 1.0f)), true, textures, layerFlags);
}

// Repeating the same place costs no rebuild. The direction serves as an axis, so it should have
// length 1; another length would stretch the rectangle.
void MapOverlaySetPosition(HMapOverlay overlay, const MapPoint& point, Coord2f direction) {
    CMapOverlay* ptr = Get(overlay);
    if (ptr->m_position == point && ptr->m_direction == direction) return;
    ptr->m_position = point;
    ptr->m_direction = direction;
    ptr->m_isDirty = true;
}

void MapOverlaySetRect(HMapOverlay overlay, const Rect4f& rect) {
    ASSERT(!MathRectIsEmpty(rect));
    Get(overlay)->SetRect(rect, false);
}

void MapOverlaySetRadius(HMapOverlay overlay, f32 radius) {
    ASSERT(radius > 0);
    Get(overlay)->SetRect(GetRect(radius), true);
}

void MapOverlaySetScale(HMapOverlay overlay, f32 scale) {
    // More than 1 would let the picture reach beyond the geometry, which is cut to the unscaled
    // size.
    ASSERT(scale > 0 && scale <= 1.0f);
    CMapOverlay* ptr = Get(overlay);
    ptr->m_inverseScale = 1 / scale;
    ptr->m_isDirty = true;
}

void MapOverlaySetColor(HMapOverlay overlay, GrColor color) {
    CMapOverlay* ptr = Get(overlay);
    // The new colour is stored before ShowColor reads it. Without a model it waits in m_color
    // until BuildGeometry makes one.
    if (std::exchange(ptr->m_color, color) != color) ptr->ShowColor();
}

void MapOverlaySetAlpha(HMapOverlay overlay, u8 alpha) {
    MapOverlaySetColor(overlay, (Get(overlay)->m_color & 0xFFFFFF) | u32{alpha} << 24);
}

void MapOverlaySetParams(HMapOverlay overlay, std::span<const MapOverlayParam> params) {
    CMapOverlay* ptr = Get(overlay);
    for (const MapOverlayParam& entry : params) {
        ASSERT(entry.layer < ptr->m_layers.size());
        ASSERT(entry.param < MAP_OVERLAY_PARAMS);
        ptr->m_layers[entry.layer].params[entry.param] = entry.value;
    }
    // Checked after all entries are in, because layers that pulse together differ for a moment
    // while they are changed one by one.
    const bool validated = ptr->AreParamsValid();
    ASSERT(validated);
}

void MapOverlaySetLayerTexture(HMapOverlay overlay, u32 layer, HGrTexture texture) {
    CMapOverlay* ptr = Get(overlay);
    ASSERT(layer < ptr->m_layers.size());
    // The new handle is made before the old one is closed, so setting the texture that is already
    // there is fine.
    const HGrTexture old = std::exchange(ptr->m_layers[layer].texture, HandleDuplicate(texture));
    HandleClose(old);
    ptr->BuildMaterial();
    if (ptr->m_model) GrModelSetMaterial(ptr->m_model, 0, ptr->m_material);
    ptr->m_isDirty = true;
}

HGrTexture MapOverlayGetTexture(HMapOverlay overlay, u32 layer) {
    const CMapOverlay* ptr = Get(overlay);
    ASSERT(layer < ptr->m_layers.size());
    return HandleDuplicate(ptr->m_layers[layer].texture);
}

void MapOverlayHide(HMapOverlay overlay) {
    Get(overlay)->m_isHidden = true;
}

void MapOverlayShow(HMapOverlay overlay) {
    Get(overlay)->m_isHidden = false;
}

// ---- For the map ----

CMapOverlays* MapOverlayListCreate() {
    return new CMapOverlays;
}

void MapOverlayListDestroy(CMapOverlays* overlays) {
    ASSERT(overlays->list.IsEmpty());
    delete overlays;
}

void MapOverlayInvalidateAll(CMapOverlays& overlays) {
    // Just a note for the next update, so several changes of the ground in one frame cost one
    // rebuild.
    overlays.areAllDirty = true;
}

void MapOverlayUpdateAll(CMapOverlays& overlays, f32 seconds, CMap& map, ModelList* models) {
    // Starting again at 0 whenever the list is empty keeps the clock from growing without need.
    overlays.clock = overlays.list.IsEmpty() ? 0 : overlays.clock + seconds;
    for (CMapOverlay* overlay = overlays.list.Head(); overlay; overlay = overlays.list.Next(overlay)) {
        if (overlay->m_isHidden || !(overlay->m_color >> 24)) {
            // The common flag is cleared below, so an overlay that is skipped has to remember it
            // for the time it is seen again.
            overlay->m_isDirty |= overlays.areAllDirty;
            continue;
        }
        // The exchange stands first so that it runs in any case. The other way round, the
        // overlay's own flag would outlast a common rebuild and cause a second one in the next
        // frame.
        if (std::exchange(overlay->m_isDirty, false) || overlays.areAllDirty) overlay->BuildGeometry(map);
        if (!overlay->m_model) continue;
        for (u32 layer = 0; layer < overlay->m_layers.size(); ++layer)
            overlay->Animate(layer, overlays.clock);
        models->Add(overlay->m_model);
    }
    overlays.areAllDirty = false;
}

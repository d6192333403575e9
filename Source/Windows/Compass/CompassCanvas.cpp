/*
 * Draws the party's flags, pings and strokes over the compass. MoveFlag, AddPing and the stroke
 * methods change the state, and the first two invalidate the frame, since the set of models that
 * AddModels hands out may have changed. Update does the moving: it ages and places the pings,
 * places the flags and gathers the lines of the strokes anew. Flags and ping markers are held
 * within a circle, so that a far target still shows its direction.
 */
#include "Windows/Compass/CompassCanvas.h"

#include "Base/Time.h"
#include "Game/Char/CharCliAction.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiApi.h"
#include "View/AvApi.h"

namespace {

constexpr u32 FILE_FLAGS = 256682, FILE_PING = 50468, FILE_RIPPLE = 49225;
constexpr u32 SOUND_FLAG = 50466, SOUND_PING = 63533;

constexpr u32 FLAG_LOOKS = 4;  // their images come twice: the second time for those on a marker
constexpr f32 FLAG_SIDE = 32;  // units of the art

constexpr u32 MAX_PINGS = 8;
constexpr GrColor PING_RED = 0xFFFF0000;
constexpr f32 PING_LIFE = 3;      // seconds; a ripple runs out in each
constexpr f32 PING_SIDE = 19.2f;  // units of the frame

// The ripple is a picture on a disc over the whole compass, so that it ends at the rim.
void PlaceRipple(HGrModel ripple, Coord2f offset, f32 size) {
    // An offset of COMPASS_RADIUS is half the picture, so 0.40625 becomes a shift of 0.5.
    const Coord2f shift = offset * (0.5f / COMPASS_RADIUS);
    // The transform given last acts first: the place of the ping moves to the origin, is scaled by
    // 1 / size there and then put in the middle of the picture. The shift in y has the other sign
    // because texture rows run downwards. The size must not be 0.
    GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
    GrTransformTranslate(GR_TRANSFORM_TEXTURE, {0.5f, 0.5f, 0});
    GrTransformScale(GR_TRANSFORM_TEXTURE, 1 / size);
    GrTransformTranslate(GR_TRANSFORM_TEXTURE, {-0.5f - shift.x, -0.5f + shift.y, 0});
    GrModelSetTextureTransform(ripple, 0);
}

}  // namespace

CompassCanvas::CompassCanvas(FrameId frameId)
    : m_frameId(frameId),
      m_flagImages(UiCutImages(FILE_FLAGS, {128, 64}, {32, 32}, 2 * FLAG_LOOKS)),
      m_strokes(CharCliSendCompassStroke),
      m_lines(UiLoadTexture(UI_FILE_DOTS), {GR_TEXOP_ADD_ALPHA, UI_TEX_VERTEX_COLOR, GR_SORT_DECAL}),
      m_lastDrawTime(TimeGetMs()) {
    // Flags that are already placed get their models here, without the sound and the marker in the
    // world that MoveFlag adds.
    for (u32 flag = 0; flag < AI_COMMAND_FLAGS; ++flag)
        if (const MarkerPoint point = CompassGetFlagPoint(flag); point.IsPlaced())
            m_flags[flag] = {MakeFlagModel(flag, false), {point.x, point.y}};
}

void CompassCanvas::AddModels() const {
    UiAddModel(m_frameId, m_lines.Model(), FRAME_BOX_LAYER);
    for (const Ping& ping : m_pings) {
        UiAddModel(m_frameId, ping.ripple, FRAME_SELECTION_LAYER);
        UiAddModel(m_frameId, ping.marker, FRAME_SELECTION_LAYER);
    }
    for (const Flag& flag : m_flags)
        if (flag.model) UiAddModel(m_frameId, flag.model, FRAME_SELECTION_LAYER);
}

void CompassCanvas::Update(const CompassView& view) {
    // The difference is unsigned, so it stays right when the millisecond counter wraps around.
    const u32 now = TimeGetMs(), elapsedMs = now - std::exchange(m_lastDrawTime, now);
    UpdatePings(view, static_cast<f32>(elapsedMs) / 1000);
    for (const Flag& flag : m_flags)
        if (flag.model)
            UiPlaceModel(flag.model, view.WorldToFrame(flag.point, COMPASS_RADIUS), FLAG_SIDE * view.ArtUnit());
    m_strokes.Advance(elapsedMs);
    m_strokes.ForEachLine(view, now, [&](auto knots) { CompassAddLine(&m_lines, view, knots); });
    m_lines.Flush();
}

// ---- Flags ----

UiModelHandle CompassCanvas::MakeFlagModel(u32 flag, bool isOnMarker) const {
    // Flags from 4 on share image 1; flag 5 on a marker gets 1 + 4 = 5, from the second set.
    const u32 image = (flag < FLAG_LOOKS ? flag : 1) + (isOnMarker ? FLAG_LOOKS : 0);
    Size2f size;
    Coord2f origin;
    const TUiHandle material(FrameImageListGetImage(m_flagImages, image, &size, &origin));
    const f32 left = origin.x, right = left + size.width, top = origin.y, bottom = top + size.height;
    const f32 vertices[][5] = {{-0.5f, 0.5f, 0, left, top},
                               {-0.5f, -0.5f, 0, left, bottom},
                               {0.5f, 0.5f, 0, right, top},
                               {0.5f, -0.5f, 0, right, bottom}};
    constexpr u16 indices[] = {0, 2, 3, 0, 3, 1};
    const TUiHandle geoset(
        GrGeosetCreate(arrsize(vertices), GR_FVF_POSITION | GR_FVF_TEXCOORDS(1), vertices, arrsize(indices), indices));
    return UiCreateModel(geoset, material);
}

void CompassCanvas::MoveFlag(u32 aiFlag, const MarkerPoint& point, bool isOnMarker) {
    ASSERT(aiFlag < AI_COMMAND_FLAGS);
    Flag& flag = m_flags[aiFlag];
    FrameInvalidate(m_frameId);
    // Emptying the entry lets go of the model, and AddModels and Update then skip the flag.
    if (!point.IsPlaced()) {
        flag = {};
        return AvClearFlagMarker(aiFlag);
    }
    if (!flag.model) flag.model = MakeFlagModel(aiFlag, isOnMarker);
    flag.point = {point.x, point.y};
    UiPlaySound(SOUND_FLAG);
    AvSetFlagMarker(aiFlag, {point.x, point.y, point.plane});
}

// ---- Pings ----

void CompassCanvas::PingPoint(Coord2f point, GrColor color) {
    AddPing(0, point, color);
}

void CompassCanvas::PingAgent(u32 agentId) {
    // In a Ping, 0 stands for a fixed point, so it is refused here. The point can stay empty,
    // since UpdatePings fills it in before it places the models.
    if (agentId) AddPing(agentId, {}, PING_RED);
}

void CompassCanvas::AddPing(u32 agentId, Coord2f point, GrColor color) {
    // While eight pings are alive, further ones are dropped; no older one makes room.
    if (m_pings.size() == MAX_PINGS) return;
    const TUiHandle ripple =
        UiCreateMaterial(UiLoadTexture(FILE_RIPPLE), {GR_TEXOP_ADD_ALPHA, UI_TEX_MODEL_COLOR | GR_TEXFLAG_TRANSFORM});
    m_pings.push_back({agentId, point, color, UiCreateSprite(FILE_PING, {GR_TEXOP_ADD_ALPHA, UI_TEX_MODEL_COLOR}),
                       CompassCreateDisc(GR_TEXTURE_MODE_PICTURE, ripple),
                       FrameIsVisible(m_frameId) ? SndPlay(ConstFileName(SOUND_PING), 0) : HSound{}});
    FrameInvalidate(m_frameId);
}

void CompassCanvas::UpdatePings(const CompassView& view, f32 seconds) {
    for (Ping& ping : m_pings)
        ping.age += seconds;
    // Pings on agents that are gone have to go before the loop below asks for positions.
    const auto isOver = [](const Ping& ping) {
        return ping.age > PING_LIFE || (ping.agentId && !AvValidate(ping.agentId));
    };
    if (std::erase_if(m_pings, isOver)) FrameInvalidate(m_frameId);

    for (Ping& ping : m_pings) {
        if (ping.agentId) {
            const Coord3f position = AvGetPosition(ping.agentId);
            ping.point = {position.x, position.y};
        }
        // Each second starts a new ripple. At an age of 1.5 the phase is 0.5: the alpha falls to
        // 75% and the size is 0.5 * 0.4 = 0.2, or 0.1 around an agent. The lower bound keeps
        // PlaceRipple from dividing by 0.
        const f32 phase = std::fmod(ping.age, 1.0f);
        const GrColor faded = UiWithAlpha(ping.color, static_cast<f32>(ping.color >> 24) * (1 - phase * phase));
        const f32 size = std::max(phase * (ping.age > 1 ? 0.4f : 1), 0.001f) / (ping.agentId ? 2 : 1);
        GrModelSetColor(ping.ripple, faded);
        UiPlaceModel(ping.ripple, view.OffsetToFrame({}), view.Side());
        // The ripple keeps its true centre, even beyond the rim, while the marker is held within
        // COMPASS_INNER_RADIUS.
        PlaceRipple(ping.ripple, view.WorldToOffset(ping.point), size);
        // The marker has its full colour for two seconds and then fades along with the last
        // ripple.
        GrModelSetColor(ping.marker, ping.age <= PING_LIFE - 1 ? ping.color : faded);
        UiPlaceModel(ping.marker, view.WorldToFrame(ping.point, COMPASS_INNER_RADIUS), PING_SIDE);
    }
}

// ---- Drawings ----

void CompassCanvas::BeginStroke(Coord2f point) {
    m_strokes.Begin(point, TimeGetMs());
}

void CompassCanvas::MoveStroke(Coord2f point) {
    m_strokes.Move(point, TimeGetMs());
}

void CompassCanvas::EndStroke(Coord2f point) {
    if (m_strokes.End(point)) PingPoint(point, PING_RED);
}

void CompassCanvas::AddRemoteStroke(u32 owner, u32 strokeId, std::span<const Coord2i> knots) {
    // The first knot is read only once Receive has returned true, so an accepted stroke must have
    // at least one.
    if (m_strokes.Receive(owner, strokeId, knots, TimeGetMs())) PingPoint(CompassCanvasUnpackPoint(knots[0]), PING_RED);
}

void CompassCanvas::ShowPath(std::span<const MarkerPoint> points) {
    m_strokes.ShowPath(points, TimeGetMs());
}

/*
 * Draws score series as ribbons over a grid with a time axis. Geometry is held in units from the
 * beginning of the match, and the view is shifted by the scroll position. Changes of size, scroll,
 * kind or scores only set m_isDirty; the next OnFramePrepare rebuilds the ribbons once, and
 * OnFrameRender3d draws what is there. Backdrop, grid and axis are built for a size and moved on
 * scrolling, while time labels are cached as they come into view. The parent is told the overflow
 * on layout and whenever scores arrive.
 */
#include "Windows/Score/ScoreHistory.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <vector>

#include "Base/Str.h"
#include "Game/Char/CharCliTitle.h"
#include "Game/UiMsg.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrFont.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"
#include "Text/ConstColor.h"
#include "Text/ConstFile.h"
#include "Text/ConstHudFile.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Score/Score.h"

namespace {

// Must match the fields of Vertex in order and size.
constexpr u32 FVF = GR_FVF_POSITION | GR_FVF_TEXCOORDS(1);
struct Vertex {
    f32 x, y, z, u, v;
};

// Units from the beginning of the match to the right, and from the lower edge upwards.
constexpr f32 SLICE_WIDTH = 32.0f / 15;  // 2 seconds
constexpr u32 TICK_WIDTH = 32, TICK_SECONDS = 30;
constexpr f32 LABEL_HEIGHT = 7, AXIS = 11, BASELINE = 12;
constexpr f32 RIBBON = 1.5f;  // half of its thickness

HGrModel BuildModel(const std::vector<Vertex>& vertices, const std::vector<u16>& indices, GrColor color) {
    const HGrGeoset geoset = GrGeosetCreate(static_cast<u32>(vertices.size()), FVF, vertices.data(),
                                            static_cast<u32>(indices.size()), indices.data());
    const HGrMaterial material = GrBuildColorMaterial(color, GR_MATERIAL_FLAT, 0);
    const HGrModel model = GrModelCreate(1, &geoset, &material);
    HandleClose(geoset);
    HandleClose(material);
    return model;
}

HGrModel BuildBars(const std::vector<Rect4f>& bars, GrColor color) {
    std::vector<Vertex> vertices;
    std::vector<u16> indices;
    for (const auto& [left, bottom, right, top] : bars) {
        // Done before the bar's corners are added, so that vertices.size() is its first one: the
        // second bar gets 4, 5, 6 and 6, 5, 7. With 16-bit indices one model holds at most 16384
        // bars.
        for (const u32 corner : {0, 1, 2, 2, 1, 3})
            indices.push_back(static_cast<u16>(vertices.size() + corner));
        for (const Coord2f point : {Coord2f{left, bottom}, {left, top}, {right, bottom}, {right, top}})
            vertices.push_back({point.x, point.y, 0, 0, 0});
    }
    return BuildModel(vertices, indices, color);
}

void MoveTo(HGrModel model, f32 x) {
    GrMatrix& place = GrModelWriteTransforms(model, 1)[0];
    place = GR_MATRIX_IDENTITY;
    place.m[0][3] = x;
}

void Close(HGrModel* model) {
    if (*model) HandleClose(std::exchange(*model, {}));
}

class CScoreHistory : public CUiCtl {
    // m_teams is sorted by id and owns both handles. The geometry is rewritten by BuildRibbon,
    // while the model made from it stays.
    struct Team {
        u32 id;
        bool isShown;
        HGrDynaset geometry;
        HGrModel ribbon;
        bool hasRibbon = false;  // it has scores where the player looks
    };

    void OnFrameCreate(FrameParam createParam) override {
        // This range covers the digits and the colon, all that GetLabel prints.
        constexpr u32 FIRST = '(', LAST = '>';
        m_type = createParam.Value();
        m_font = GrFontCreate(false, {static_cast<u32>(LABEL_HEIGHT), static_cast<u32>(LABEL_HEIGHT)});
        GrFontAddFile(m_font, FIRST, LAST, ConstFileName(FILE_CHART_DIGITS));
        AddTeams();
    }
    void OnFrameDestroy() override {
        CloseTeams();
        for (HGrModel* const model : {&m_backdrop, &m_grid, &m_axis})
            Close(model);
        for (auto& [seconds, label] : m_labels)
            Close(&label);
        HandleClose(m_font);
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override {
        if (layout.size.width == m_size.width && layout.size.height == m_size.height) return;
        m_size = layout.size;
        m_isDirty = true;
        BuildBack();
        TellOverflow();
    }
    void OnFramePrepare(f32) override {
        if (std::exchange(m_isDirty, false))
            for (Team& team : m_teams)
                BuildRibbon(team);
    }
    void OnFrameRender3d(const FrameMsgRender3d&) override {
        // Empty before the first layout and whenever the size is too small to draw in.
        if (!m_backdrop) return;
        const f32 scroll = static_cast<f32>(m_scroll);
        GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
        GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
        GrTransformTranslate(GR_TRANSFORM_VIEW, {-scroll, 0, 0});
        GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
        GrTransformOrtho(GR_TRANSFORM_PROJECTION, {0, 0, m_size.width, m_size.height}, 1);
        Draw(m_backdrop);
        Draw(m_grid);
        Draw(m_axis);
        // Starts at or before the left edge, so that a label partly scrolled out is still drawn:
        // with scroll 100 and width 200, from 96 to 288.
        for (u32 x = GetFirstTick(); static_cast<f32>(x) < scroll + m_size.width; x += TICK_WIDTH)
            Draw(GetLabel(x));
        for (const Team& team : m_teams)
            if (team.isShown && team.hasRibbon) Draw(team.ribbon);
    }
    static void Draw(HGrModel model) {
        GrModelSetFrustum(model);
        GrDeviceRender({}, {&model, 1}, 0);
    }

    void ShowTeam(const ScoreTeamShow& team) {
        if (team.index < m_teams.size()) m_teams[team.index].isShown = team.isShown;
    }
    void SetType(u32 type) {
        m_type = type;
        m_isDirty = true;
    }
    void SetScroll(u32 scroll) {
        m_scroll = scroll & ~1u;
        // A ribbon holds just the slices around the view, so scrolling needs new ones.
        m_isDirty = true;
        PlaceBack();
    }
    void OnScores() {
        CloseTeams();
        OnGrown();
    }
    void OnGrown() {
        AddTeams();
        m_isDirty = true;
        TellOverflow();
    }

    // ---- What lies behind the ribbons ----

    u32 GetFirstTick() const { return m_scroll / TICK_WIDTH * TICK_WIDTH; }

    void BuildBack() {
        constexpr GrColor BACKDROP = 0xC0000000, DASHES = 0xFF808080, AXIS_COLOR = 0xFFFFFFFF;
        constexpr f32 DASH = 4;
        for (HGrModel* const model : {&m_backdrop, &m_grid, &m_axis})
            Close(model);
        // One tick more than the width, as PlaceBack may set grid and axis almost a tick left of
        // the view. The step divides the room above the baseline in four: a height of 112 gives
        // lines at 37, 62 and 87.
        const f32 end = m_size.width + TICK_WIDTH, step = (m_size.height - BASELINE) / 4;
        if (m_size.width <= 0 || step <= 0) return;
        std::vector<Rect4f> dashes, axis{{0, AXIS, end, AXIS + 1}};
        for (u32 line = 1; line < 4; ++line) {
            // A dash and its gap take 8 units, which divides the 32 of a tick, so the pattern
            // stays in step when it is shifted by whole ticks.
            const f32 y = std::round(BASELINE + static_cast<f32>(line) * step);
            for (f32 x = 0; x < end; x += 2 * DASH)
                dashes.push_back({x, y, x + DASH, y + 1});
        }
        for (f32 x = 0; x < end; x += TICK_WIDTH)
            axis.push_back({x, AXIS - 3, x + 1, AXIS + 4});
        m_backdrop = BuildBars({{0, 0, m_size.width, m_size.height}}, BACKDROP);
        m_grid = BuildBars(dashes, DASHES);
        m_axis = BuildBars(axis, AXIS_COLOR);
        PlaceBack();
    }
    // The backdrop follows the scroll exactly and thus stands still on the screen; grid and axis
    // move in whole ticks, and the shift of the view gives the rest.
    void PlaceBack() const {
        if (!m_backdrop) return;
        MoveTo(m_backdrop, static_cast<f32>(m_scroll));
        MoveTo(m_grid, static_cast<f32>(GetFirstTick()));
        MoveTo(m_axis, static_cast<f32>(GetFirstTick()));
    }

    HGrModel GetLabel(u32 x) {
        constexpr GrColor COLOR = 0xFFFFEAB8;
        // x is a multiple of 32, so each label has its own key: 64 gives 60 seconds, 01:00, and
        // 3840 gives 3600, 1:00:00.
        const u32 seconds = x / TICK_WIDTH * TICK_SECONDS, minutes = seconds / 60, hours = minutes / 60;
        HGrModel& label = m_labels[seconds];
        if (label) return label;
        char16_t text[16];
        if (hours)
            StrPrintf(text, u"%u:%02u:%02u", hours, minutes % 60, seconds % 60);
        else
            StrPrintf(text, u"%02u:%02u", minutes, seconds % 60);
        const f32 left = static_cast<f32>(x);
        label = GrFontBuildModel(m_font, text, StrLen(text), LABEL_HEIGHT, {left, 0, 0},
                                 {left, 0, left + TICK_WIDTH, LABEL_HEIGHT}, COLOR, 0);
        GrModelSetTransform(label, 0);
        return label;
    }

    // ---- Ribbons ----

    void CloseTeams() {
        for (Team& team : m_teams) {
            Close(&team.ribbon);
            HandleClose(team.geometry);
        }
        m_teams.clear();
    }
    void AddTeams() {  // each as soon as it has scores
        constexpr GrColor ALPHA = 192u << 24;
        // Ends at id 0. Known teams are skipped, so that their isShown outlasts new scores; others
        // go in at their place by id, which keeps the order that lower_bound needs.
        for (u32 index = 0; const u32 id = CharCliScoreEnumTeam(&index);) {
            const auto place = std::ranges::lower_bound(m_teams, id, {}, &Team::id);
            if (place != m_teams.end() && place->id == id) continue;
            Team team{id, true, GrDynasetCreate(FVF), {}};
            const HGrMaterial material =
                GrBuildColorMaterial((ConstColorGetTeam(id) & 0xFFFFFF) | ALPHA, GR_MATERIAL_FLAT, 0);
            team.ribbon = GrModelCreate(1, &team.geometry, &material);
            HandleClose(material);
            MoveTo(team.ribbon, 0);
            m_teams.insert(place, team);
        }
    }
    // One buffer serves all teams: GetPoint and GetEdge read whatever was last put there.
    void ReadScores(const Team& team) {
        m_scores.Truncate(0);
        CharCliScoreGetSeries(team.id, m_type, &m_scores);
    }
    void TellOverflow() {  // all teams have been in the match for as long as the first
        m_scores.Truncate(0);
        if (!m_teams.empty()) ReadScores(m_teams.front());
        // 100 slices take 213.3 units; with a width of 200, 13.3 don't fit and 14 is told. Without
        // teams this is not positive and becomes 0.
        const f32 overflow = static_cast<f32>(m_scores.Count()) * SLICE_WIDTH - m_size.width;
        FrameNotify(m_frameId, SCORE_HISTORY_NOTIFY_OVERFLOW, static_cast<u32>(std::max(std::ceil(overflow), 0.0f)));
    }

    // Scores from 0 to 255 go from the baseline to half a ribbon below the upper edge: with a
    // height of 112, 255 lies at 110.5 and the ribbon ends at 112.
    Coord2f GetPoint(u32 slice) const {
        constexpr f32 MOST = 255;
        const f32 room = m_size.height - BASELINE - RIBBON;
        return {static_cast<f32>(slice) * SLICE_WIDTH, BASELINE + room * static_cast<f32>(m_scores[slice]) / MOST};
    }
    // To the upper edge: at a corner further than on the way, so that the ribbon stays as thick as it is.
    Coord2f GetEdge(u32 slice) const {
        constexpr f32 LEAST_COSINE = 0.5f;  // else the tips of sharp corners would stick out
        // The way turned left by 90 degrees and brought to length 1. way.x is the width of a
        // slice, so the length can't be 0 and the normal points upwards.
        const auto getNormal = [this](u32 from) {
            const Coord2f way = GetPoint(from + 1) - GetPoint(from);
            return Coord2f{-way.y, way.x} * (1 / std::hypot(way.x, way.y));
        };
        // An end of the series has just one neighbour and uses its normal twice. This needs at
        // least two scores, which BuildRibbon makes sure of.
        const Coord2f before = getNormal(slice ? slice - 1 : 0);
        const Coord2f after = slice + 1 < m_scores.Count() ? getNormal(slice) : before;
        const Coord2f middle = (before + after) * (1 / std::hypot(before.x + after.x, before.y + after.y));
        // Dividing by the cosine of half the turn keeps the thickness: 1.5 on a straight way, 2.12
        // at a right angle, and at most 3 because of LEAST_COSINE.
        return middle * (RIBBON / std::max(MathDot(middle, after), LEAST_COSINE));
    }
    void BuildRibbon(Team& team) {
        ReadScores(team);
        // The last slice at or before the left edge. Three more than fit make up for the rounding
        // and reach past the right edge: scroll 100 and width 200 give slices 46 to 141, at 98.1
        // to 300.8.
        const u32 first = static_cast<u32>(static_cast<f32>(m_scroll) / SLICE_WIDTH);
        const u32 seen = static_cast<u32>(std::max(m_size.width, 0.0f) / SLICE_WIDTH) + 3;
        const u32 end = std::min(first + seen, m_scores.Count());
        // Fewer than two points make no ribbon; the comparison also prevents end - first from
        // wrapping when the scroll lies beyond the scores.
        const u32 count = first + 1 < end ? end - first : 0;
        team.hasRibbon = count;
        auto* vertices = static_cast<Vertex*>(GrDynasetLockVertices(team.geometry, 2 * count));
        for (u32 slice = first; slice < first + count; ++slice) {
            // GetEdge reads the neighbours in the whole series, even outside the view, so the cut
            // doesn't bend the ribbon at the edge.
            const Coord2f point = GetPoint(slice), edge = GetEdge(slice);
            for (const Coord2f corner : {point + edge, point - edge})
                *vertices++ = {corner.x, corner.y, 0, 0, 0};
        }
        GrDynasetUnlockVertices(team.geometry, {static_cast<f32>(m_scroll), 0, 0},
                                {static_cast<f32>(m_scroll) + m_size.width, m_size.height, 0});
        // Two triangles for each gap between slices. The upper vertex of a slice is at 2 * i and
        // the lower at 2 * i + 1, counted from the first in view. For a count of 0, count - 1
        // would wrap.
        u16* indices = GrDynasetLockIndices(team.geometry, count ? 6 * (count - 1) : 0);
        for (u32 i = 0; i + 1 < count; ++i)
            for (const u32 corner : {0, 1, 2, 2, 1, 3})
                *indices++ = static_cast<u16>(2 * i + corner);
        GrDynasetUnlockIndices(team.geometry);
    }

    Size2f m_size;
    u32 m_type = 0, m_scroll = 0;
    bool m_isDirty = true;
    HGrModel m_backdrop, m_grid, m_axis;
    HGrFont m_font;
    std::map<u32, HGrModel> m_labels;  // by their seconds
    std::vector<Team> m_teams;
    TArray<u32> m_scores;  // of the team that is being built

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<SCORE_HISTORY_MSG_SHOW_TEAM, &CScoreHistory::ShowTeam>(),
                                             UiOn<SCORE_HISTORY_MSG_SET_TYPE, &CScoreHistory::SetType>(),
                                             UiOn<SCORE_HISTORY_MSG_SET_SCROLL, &CScoreHistory::SetScroll>(),
                                             UiOn<UI_MSG_SCORES_SET, &CScoreHistory::OnScores>(),
                                             UiOn<UI_MSG_SCORES_GREW, &CScoreHistory::OnGrown>(),
                                             UiOn<FRAME_MSG_PREPARE, &CScoreHistory::OnFramePrepare>()};
};

}  // namespace

u32 ScoreHistoryProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE)
        *UiMsgAs<FrameMsgClassCreate>(msg).styles |= FRAME_STYLE_NORMALIZED_INPUT;  // which may draw by itself
    return UiCtlProc<CScoreHistory>(hdr, msg, out);
}

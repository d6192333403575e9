/*
 * Checks what the renderer hands to a back end: which models it draws, in what order, and with
 * which materials, constants and lights. GrDeviceRender writes the records and GrDeviceFlush runs
 * them, so changes between the two must not show. Models take the global world, view and
 * projection transforms when they are set on them; after moving the camera a test has to set the
 * frustum again. Most tests add boxes along the line of sight, call Draw() and compare the tags,
 * which are the boxes' numbers in the order they were added.
 */
#include <gtest/gtest.h>

#include "Graphics/GrGeoset.h"
#include "Graphics/GrLight.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Graphics/MaterialInternal.h"
#include "Graphics/Recorder.h"

namespace {

using Ids = std::vector<u32>;

class Render : public testing::Test {
protected:
    Render() {
        // Transforms and occluders are global, so each test first clears what the one before left.
        for (u32 i = 0; i < GR_TRANSFORMS; ++i)
            GrTransformLoadIdentity(static_cast<EGrTransform>(i));
        // From the origin along x.
        GrTransformPerspective(GR_TRANSFORM_PROJECTION, 1, 1000, 1, GR_PERSPECTIVE_WIDTH);
        GrTransformLookAt(GR_TRANSFORM_VIEW, {}, {1, 0, 0}, {0, 0, -1});
        GrTransformSetOccluders({});
        m_box = GrBuildBoxGeoset({-1, -1, -1}, {1, 1, 1});
    }
    ~Render() override {
        // Closed here, while the recorder's device still exists; it is destroyed only after this
        // body.
        for (HGrModel model : m_models)
            HandleClose(model);
        HandleClose(m_box);
    }

    // Closed by its model alone.
    static HGrMaterial Material(u32 op, u32 flags = 0, u32 sort = GR_SORT_PLAIN, u32 textureFlags = 0) {
        // The material keeps the texture, so the handle can be closed at once.
        const HGrTexture texture = GrBuildColorTexture(0xFFFFFFFF);
        const HGrMaterial material = GrMaterialCreate(1, &texture, &op, &textureFlags, nullptr, nullptr, flags, sort);
        HandleClose(texture);
        return material;
    }
    // Takes over the material handle and closes it, since the model keeps the material. A test
    // that uses one material for several models passes a duplicate each time and closes its own at
    // the end.
    HGrModel Add(HGrMaterial material, const Coord3f& position) {
        GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
        GrTransformTranslate(GR_TRANSFORM_WORLD, position);
        const HGrModel model = GrModelCreate(1, &m_box, &material);
        HandleClose(material);
        GrModelSetTransform(model, 0);
        GrModelSetFrustum(model);
        // The tag is the index in m_models, so expected lists name the boxes in the order of the
        // Add() calls, from 0.
        GrModelSetTag(model, static_cast<u32>(m_models.size()));
        m_models.push_back(model);
        return model;
    }
    // The tags of what was drawn, in order.
    Ids Draw(u32 flags = 0) {
        m_recorder.Clear();
        GrDeviceRender({}, m_models, flags);
        // The hook is a plain function pointer and can't capture anything, so the list and the
        // callbacks reach it through statics that are set anew for each call.
        static std::vector<u32>* s_drawn;
        static const GrDdiCallbacks* s_callbacks;
        Ids drawn;
        s_drawn = &drawn;
        s_callbacks = m_recorder.m_callbacks;
        // Set only after GrDeviceRender, but in time: the records arrive during the flush. Both
        // kinds of draw are read through DdiCmdDrawGeoset to get at the model.
        m_recorder.m_onRecord = [](const GrCommand& record) {
            if (record.id == DDI_CMD_DRAW_GEOSET || record.id == DDI_CMD_DRAW_DYNASET)
                s_drawn->push_back(s_callbacks->DdiModelGetTag(static_cast<const DdiCmdDrawGeoset&>(record).model));
        };
        EXPECT_TRUE(GrDeviceFlush({}));
        // The list dies with this call, so the hook must not outlive it.
        m_recorder.m_onRecord = nullptr;
        return drawn;
    }

    CRecorder m_recorder;
    HGrGeoset m_box;
    std::vector<HGrModel> m_models;
};

}  // namespace

TEST_F(Render, WritesWhatABackEndNeeds) {
    const HGrModel model = Add(Material(GR_TEXOP_LOAD, GR_MATERIAL_NO_HAZE), {10, 0, 0});
    GrModelSetSubmodelColor(model, 0, 0x80112233);
    // Set as 7 and then 3, but expected in the record by rising index, 3 first.
    GrModelSetSubmodelParam(model, 0, 7, {1, 2, 3, 4});
    GrModelSetSubmodelParam(model, 0, 3, {5, 6, 7, 8});
    static DdiMatConst s_consts[2];
    static Coord3f s_eye;
    static GrMatrix34 s_world;
    static const GrDdiCallbacks* s_callbacks;
    s_callbacks = m_recorder.m_callbacks;
    m_recorder.m_onRecord = [](const GrCommand& record) {
        if (record.id != DDI_CMD_DRAW_GEOSET) return;
        const DdiCmdDrawGeoset& draw = static_cast<const DdiCmdDrawGeoset&>(record);
        // The copy below reads exactly two constants, so any other count has to leave the hook
        // first. Constants and matrices are copied here because their memory is only good during
        // the run.
        ASSERT_EQ(draw.constCount, 2u);
        std::copy_n(draw.consts, 2, s_consts);
        GrMatrix44 view, projection;
        s_callbacks->DdiFrustumGetMatrices(draw.frustum, &view, &projection, &s_eye);
        s_world = DdiModelGetGroupMatrices(draw.model, draw.submodel)[0];
    };
    GrDeviceRender({}, m_models, 0);
    // The values were taken by GrDeviceRender, so the record still has to say 5 and not 9.
    GrModelSetSubmodelParam(model, 0, 3, {9, 9, 9, 9});  // too late
    GrDeviceFlush({});

    EXPECT_EQ(m_recorder.Ids(),
              (Ids{DDI_CMD_DRAW_BATCH, DDI_CMD_SET_SHADER, DDI_CMD_SET_MATERIAL, DDI_CMD_DRAW_GEOSET}));
    u32 bytes = 0;
    for (const auto& record : m_recorder.m_records)
        bytes += static_cast<u32>(record.bytes.size() * 8);
    // The size of a batch counts its own record together with those nested in it, which the
    // recorder lists one by one.
    EXPECT_EQ(m_recorder.All<DdiCmdDrawBatch>()[0].batchBytes, bytes);
    EXPECT_EQ(m_recorder.All<DdiCmdSetShader>()[0].flags, u32{DDI_SHADER_CULL_CCW});
    const DdiCmdDrawGeoset draw = m_recorder.All<DdiCmdDrawGeoset>()[0];
    EXPECT_EQ(draw.color, 0x80112233);
    EXPECT_EQ(draw.flags, u32{GR_MATERIAL_NO_HAZE});
    EXPECT_EQ(draw.group, 1u);
    EXPECT_EQ(s_consts[0].index, 3u);
    EXPECT_EQ(s_consts[0].value[0], 5);
    EXPECT_EQ(s_consts[1].index, 7u);
    // The place stands in the last column of the matrix: the box was moved by 10 along x.
    EXPECT_EQ(s_world.m[0][3], 10);
    EXPECT_EQ(s_eye, Coord3f{});
}

TEST_F(Render, KeepsWhatTheRecordsName) {
    Add(Material(GR_TEXOP_LOAD), {10, 0, 0});
    GrDeviceRender({}, m_models, 0);
    const HGrMaterial other = Material(GR_TEXOP_BLEND);
    const HGrGeoset quad = GrBuildQuadGeoset({0, 0, 1, 1}, 0, GR_TEXTURE_MODE_PICTURE);
    // From here on all that the written records name is replaced or closed: material, geometry,
    // frustum and the model itself. The flush still has to find the old ones.
    GrModelSetMaterial(m_models[0], 0, other);
    GrModelSetGeoset(m_models[0], 0, quad);
    GrTransformTranslate(GR_TRANSFORM_VIEW, {1, 2, 3});
    GrModelSetFrustum(m_models[0]);
    HandleClose(other);
    HandleClose(quad);
    HandleClose(m_models[0]);
    m_models.clear();
    HandleClose(m_box);
    m_box = GrBuildBoxGeoset({}, {1, 1, 1});  // takes no id that is still named

    static const GrDdiCallbacks* s_callbacks;
    static u32 s_seen;
    s_seen = 0;
    s_callbacks = m_recorder.m_callbacks;
    m_recorder.m_onRecord = [](const GrCommand& record) {
        if (record.id == DDI_CMD_SET_MATERIAL)
            s_seen +=
                s_callbacks->DdiMaterialGetLayers(static_cast<const DdiCmdSetMaterial&>(record).material).size() == 1;
        if (record.id != DDI_CMD_DRAW_GEOSET) return;
        const DdiCmdDrawGeoset& draw = static_cast<const DdiCmdDrawGeoset&>(record);
        u32 indexCount, vertexCount;
        const u16* indices;
        s_callbacks->DdiGeosetGetIndices(draw.geometry, &indexCount, &indices, &vertexCount);
        GrMatrix44 view, projection;
        Coord3f eye;
        s_callbacks->DdiFrustumGetMatrices(draw.frustum, &view, &projection, &eye);
        // 36 indices are the six sides of a box with two triangles each, not the quad that
        // replaced it. The eye at the origin shows the old view, before it was moved. With the
        // material's single layer that makes 2.
        s_seen += indexCount == 36 && eye == Coord3f{};
    };
    GrDeviceFlush({});
    EXPECT_EQ(s_seen, 2u);
}

TEST_F(Render, DrawsGroupAfterGroup) {
    Add(Material(GR_TEXOP_BLEND, 0, GR_SORT_TRANSLUCENT), {10, 0, 0});
    Add(Material(GR_TEXOP_BLEND, 0, GR_SORT_TRANSLUCENT), {30, 0, 0});
    Add(Material(GR_TEXOP_BLEND), {20, 0, 0});  // drawn with the translucent ones: it writes no depth
    Add(Material(GR_TEXOP_LOAD, 0, GR_SORT_TERRAIN), {10, 0, 0});
    Add(Material(GR_TEXOP_LOAD), {600, 0, 0});  // like the ground opaque, and behind it
    Add(Material(GR_TEXOP_LOAD, 0, GR_SORT_OVERLAY), {10, 0, 0});
    Add(Material(GR_TEXOP_BLEND, 0, GR_SORT_DECAL), {10, 0, 0});
    Add(Material(GR_TEXOP_BLEND, 0, GR_SORT_DECAL), {30, 0, 0});
    // Ground first, then the opaque box, the decals in the order they were added, and what blends
    // from far to near: 30, 20, 10. The overlay, 5, is left out unless asked for.
    EXPECT_EQ(Draw(), (Ids{3, 4, 6, 7, 1, 2, 0}));
    EXPECT_EQ(m_recorder.All<DdiCmdDrawBatch>().size(), 3u);
    EXPECT_EQ(Draw(GR_RENDER_OVERLAY), (Ids{5}));
    EXPECT_EQ(Draw(GR_RENDER_GROUND), (Ids{3}));
    EXPECT_EQ(Draw(GR_RENDER_REST), (Ids{4, 6, 7, 1, 2, 0}));
    // Order is kept within a sort, not across them: plain 2 and 4, ground 3, decals 6 and 7,
    // translucent 0 and 1. The plain one that blends now stays with the plain ones.
    EXPECT_EQ(Draw(GR_RENDER_KEEP_ORDER), (Ids{2, 4, 3, 6, 7, 0, 1}));
}

TEST_F(Render, GathersOpaqueDrawsByMaterial) {
    const HGrMaterial materials[2] = {Material(GR_TEXOP_LOAD), Material(GR_TEXOP_LOAD, GR_MATERIAL_DISABLE_CULLING)};
    for (u32 i = 0; i < 100; ++i)
        Add(HandleDuplicate(materials[i % 2]), {10, 0, 0});
    EXPECT_EQ(Draw().size(), 100u);
    // The materials alternate from box to box, so drawing in the order of adding would change them
    // 100 times. Gathered, each is set once. Their culling differs, so each needs a shader record
    // of its own.
    EXPECT_EQ(m_recorder.All<DdiCmdSetShader>().size(), 2u);
    EXPECT_EQ(m_recorder.All<DdiCmdSetMaterial>().size(), 2u);
    for (const DdiCmdDrawGeoset& draw : m_recorder.All<DdiCmdDrawGeoset>())
        EXPECT_EQ(draw.group, 1u);

    Draw(GR_RENDER_KEEP_ORDER);
    u32 group = 0;
    // With the order kept, no two draws share a group: the numbers run from 1 to 100, where the
    // gathered draws were all in group 1.
    for (const DdiCmdDrawGeoset& draw : m_recorder.All<DdiCmdDrawGeoset>())
        EXPECT_EQ(draw.group, ++group);
    HandleClose(materials[0]);
    HandleClose(materials[1]);
}

TEST_F(Render, SortsManyFromFarToNear) {
    // 7 and 300 have no common divisor, so each offset from 0 to 299 comes up once, in mixed
    // order; box 43 gets 301 % 300 = 1. Without ties the check below can ask for a strict fall,
    // working out each distance from the tag.
    for (u32 i = 0; i < 300; ++i)
        Add(Material(GR_TEXOP_BLEND, 0, GR_SORT_PARTICLES), {5.0f + i * 7 % 300, 0, 0});
    const Ids drawn = Draw();
    ASSERT_EQ(drawn.size(), 300u);
    for (u32 i = 1; i < drawn.size(); ++i)
        EXPECT_GT(drawn[i - 1] * 7 % 300, drawn[i] * 7 % 300);
}

TEST_F(Render, LeavesOutWhatCannotBeSeen) {
    const HGrMaterial material = Material(GR_TEXOP_LOAD);
    Add(HandleDuplicate(material), {10, 0, 0});
    Add(HandleDuplicate(material), {-10, 0, 0});    // behind the eye
    Add(HandleDuplicate(material), {10, 100, 0});   // beside the view
    Add(HandleDuplicate(material), {1002, 0, 0});   // beyond the far plane
    Add(HandleDuplicate(material), {-0.5f, 0, 0});  // around the eye
    EXPECT_EQ(Draw(), (Ids{0, 4}));
    // Keeping the order also turns off the test for what is in view.
    EXPECT_EQ(Draw(GR_RENDER_KEEP_ORDER).size(), 5u);

    // A wall hides what is behind it from this view alone.
    const Coord3f wall[] = {{5, -5, -5}, {5, 5, -5}, {5, 5, 5}, {5, -5, 5}};
    GrTransformSetOccluders(wall);
    // The models hold the frustum they were given, without the wall, so it must be set again
    // before the wall can hide anything. Box 4 stands around the eye, in front of the wall, and
    // stays.
    GrModelsSetFrustum(m_models);
    EXPECT_EQ(Draw(), (Ids{4}));
    // The wall reaches 5 to each side and would still cover box 0 after a move by 1. It is drawn
    // all the same, because occluders hold only for the view they were set in.
    GrTransformTranslate(GR_TRANSFORM_VIEW, {0, 1, 0});
    GrModelsSetFrustum(m_models);
    EXPECT_EQ(Draw(), (Ids{0, 4}));

    GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
    // Under this projection nothing is left out for its place, not even the box behind the eye.
    // Only what is switched off goes, be it a whole model or its one submodel.
    GrTransformOrtho(GR_TRANSFORM_PROJECTION, {0, 0, 1, 1}, 1);
    GrModelsSetFrustum(m_models);
    EXPECT_EQ(Draw().size(), 5u);
    GrModelSetVisible(m_models[0], false);
    GrModelShowSubmodel(m_models[1], 0, false);
    EXPECT_EQ(Draw(), (Ids{2, 4, 3}));
    HandleClose(material);
}

TEST_F(Render, DrawsWhatIsOpaqueFromNearToFarAndGathersWhatIsAlike) {
    HGrMaterial first = Material(GR_TEXOP_LOAD), second = Material(GR_TEXOP_LOAD);
    // Boxes at a similar distance are gathered by material id, so the lower id has to come first
    // for the expected order to be fixed.
    if (GrMaterialFromHandle(first)->GetId() > GrMaterialFromHandle(second)->GetId()) std::swap(first, second);
    for (const f32 distance : {900.0f, 400.0f, 100.0f, 20.0f})
        for (const HGrMaterial material : {first, second})
            Add(HandleDuplicate(material), {distance, 0, 0});
    // Distance counts only in coarse steps. 20 and 100 fall into one, so both boxes of the first
    // material, 4 and 6, come before those of the second, 5 and 7. Then follow 400 and 900, each
    // in a step of its own.
    EXPECT_EQ(Draw(), (Ids{4, 6, 5, 7, 2, 3, 0, 1}));
    HandleClose(first);
    HandleClose(second);
}

TEST_F(Render, JoinsWhatMayBeJoinedButNotAcrossOthers) {
    const HGrMaterial material = Material(GR_TEXOP_BLEND, 0, GR_SORT_TRANSLUCENT);
    for (const f32 distance : {90.0f, 70.0f, 50.0f, 30.0f, 10.0f}) {
        const HGrModel model = Add(HandleDuplicate(material), {distance, 0, 0});
        // The middle box, 2, must be drawn by itself between the others. Joining 1 with 3 across
        // it would break the order from far to near.
        if (distance != 50) GrModelSetJoinable(model);
    }
    GrModelSetSubmodelColor(m_models[4], 0, 0x80FFFFFF);
    // A joined draw bears the tag of its first model: 0 stands for 0 and 1. Box 4 has another
    // color and can't join 3 until the colors are the same again.
    EXPECT_EQ(Draw(), (Ids{0, 2, 3, 4}));
    GrModelSetSubmodelColor(m_models[4], 0, 0xFFFFFFFF);
    EXPECT_EQ(Draw(), (Ids{0, 2, 3}));
    EXPECT_EQ(Draw(GR_RENDER_KEEP_ORDER), (Ids{0, 1, 2, 3, 4}));
    HandleClose(material);
}

TEST_F(Render, LightsReachWhatIsNear) {
    const HGrLightZone zone = GrLightZoneCreate(GR_LIGHT_ZONE_ALONE);
    const HGrLight sun = GrLightCreateInZone(zone, GR_LIGHT_DIRECTIONAL, {255, 0, 51}, 2);
    GrLightSetDirection(sun, {0, 0, 1}, false);
    std::vector<HGrLight> lamps;
    for (u32 i = 0; i < 60; ++i) {
        lamps.push_back(GrLightCreateInZone(zone, GR_LIGHT_OMNI, {255, 255, 255}, 1));
        // Each lamp stands 3 beside its box and reaches 4, while the next box is 10 further on. So
        // a box is lit by its own lamp and the sun.
        GrLightSetPosition(lamps[i], {10.0f * i, 3, 0}, false);
        GrLightSetRange(lamps[i], 0, 4);
    }
    const HGrMaterial material =
        Material(GR_TEXOP_LOAD, 0, GR_SORT_PLAIN, GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_LIT_COLOR);
    for (u32 i = 0; i < 60; ++i)
        Add(HandleDuplicate(material), {10.0f * i, 0, 0});
    HandleClose(material);
    GrModelsSetLightZone(m_models, zone);
    // Leaves box 1 with the sun alone, which is why its mask has one bit and that of box 0 has
    // two.
    GrLightDisable(lamps[1]);
    EXPECT_EQ(Draw().size(), 60u);

    // One sun and 59 lamps: 32 slots, then 28 and the sun again.
    EXPECT_EQ(m_recorder.All<DdiCmdDrawBatch>().size(), 2u);
    const std::vector<DdiCmdSetLight> lights = m_recorder.All<DdiCmdSetLight>();
    // The sun reaches boxes in both batches and is written twice: 32 records in the first and 29
    // in the second.
    ASSERT_EQ(lights.size(), 61u);
    EXPECT_EQ(lights[0].type, u32{GR_LIGHT_DIRECTIONAL});
    // 51 / 255 * 2 = 0.4 for blue, and 255 / 255 * 2 = 2 for red.
    EXPECT_FLOAT_EQ(lights[0].color[0], 0.4f);  // blue first
    EXPECT_FLOAT_EQ(lights[0].color[2], 2);
    const std::vector<DdiCmdDrawGeoset> draws = m_recorder.All<DdiCmdDrawGeoset>();
    EXPECT_EQ(std::popcount(draws[0].lightMask), 2);
    EXPECT_EQ(std::popcount(draws[1].lightMask), 1);

    for (HGrLight lamp : lamps)
        HandleClose(lamp);
    HandleClose(sun);
    HandleClose(zone);
}

TEST_F(Render, LightsOfTheMapAreFoundByPlace) {
    const HGrLight lamps[] = {GrLightCreate(GR_LIGHT_OMNI, {255, 255, 255}, 1),
                              GrLightCreate(GR_LIGHT_OMNI, {255, 255, 255}, 1)};
    GrLightSetMapRect({}, {0, -3072 * 4, 3072 * 8, 3072 * 4}, 32);
    const f32 places[] = {10, 20000};  // on the map and beyond its edge
    for (u32 i = 0; i < 2; ++i) {
        // The factor i leaves the first lamp at y = -3, within its range of 5 from the model. The
        // second stands at 19997, past the map's edge at 12288, but its range of 20010 still
        // reaches the model.
        GrLightSetPosition(lamps[i], {10, -3 + places[i] * i, 0}, false);
        GrLightSetRange(lamps[i], 0, i ? 20010 : 5);
    }
    Add(Material(GR_TEXOP_LOAD, 0, GR_SORT_PLAIN, GR_TEXFLAG_LIT_COLOR), {10, 0, 0});
    Draw();
    EXPECT_EQ(m_recorder.All<DdiCmdSetLight>().size(), 2u);
    // Far along x with a range of only 5, the first lamp no longer counts; the second remains.
    GrLightSetPosition(lamps[0], {5000, -3, 0}, false);
    Draw();
    EXPECT_EQ(m_recorder.All<DdiCmdSetLight>().size(), 1u);
    // The second lamp is not placed again after this, so a new rectangle must also take in lights
    // that already have their place. The first now stands outside it, at y = -3, and still has to
    // be found.
    GrLightSetMapRect({}, {0, 0, 3072, 3072}, 2);
    GrLightSetPosition(lamps[0], {10, -3, 0}, false);
    Draw();
    EXPECT_EQ(m_recorder.All<DdiCmdSetLight>().size(), 2u);
    GrLightSetMapRect({}, {0, -1, 3072, 3071}, 2);  // the lamp stands at the edge and the model beyond it
    GrLightSetPosition(lamps[0], {10, -3, 0}, false);
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrTransformTranslate(GR_TRANSFORM_WORLD, {10, -7, 0});
    // The model is now at y = -7: 4 from the first lamp with its range of 5, and 20004 from the
    // second with its range of 20010.
    GrModelSetTransform(m_models[0], 0);
    Draw();
    EXPECT_EQ(m_recorder.All<DdiCmdSetLight>().size(), 2u);
    // A light that is disabled and one that is closed are both gone from the next frame.
    GrLightDisable(lamps[0]);
    HandleClose(lamps[1]);
    Draw();
    EXPECT_TRUE(m_recorder.All<DdiCmdSetLight>().empty());
    HandleClose(lamps[0]);
}

TEST_F(Render, DynasetsAreReadAnew) {
    const HGrDynaset dynaset = GrDynasetCreate(GR_FVF_POSITION | GR_FVF_DIFFUSE);
    const HGrMaterial material = Material(GR_TEXOP_LOAD, GR_MATERIAL_HALF_DYNAMIC_COLOR);
    const HGrGeoset geometry = dynaset;
    m_models.push_back(GrModelCreate(1, &geometry, &material));
    HandleClose(material);
    GrModelSetFrustum(m_models[0]);
    // An empty dynaset gives no draw at all, rather than one with a count of 0.
    EXPECT_EQ(Draw(), Ids{});  // no vertices

    // Has to match the vertex format the dynaset was created with: position, then color.
    struct Vertex {
        Coord3f position;
        GrColor color;
    };
    Vertex* vertices = static_cast<Vertex*>(GrDynasetLockVertices(dynaset, 3));
    vertices[0] = {{9, 0, 0}, 0xFF8040FF};
    vertices[1] = vertices[2] = {{9, 1, 1}, 0xFFFFFFFF};
    // The two corners passed here enclose the three vertices.
    GrDynasetUnlockVertices(dynaset, {9, 0, 0}, {9, 1, 1});
    GrDeviceRender({}, m_models, 0);
    static const GrDdiCallbacks* s_callbacks;
    static Vertex s_vertices[3];
    s_callbacks = m_recorder.m_callbacks;
    m_recorder.m_onRecord = [](const GrCommand& record) {
        if (record.id != DDI_CMD_DRAW_DYNASET) return;
        const DdiCmdDrawDynaset& draw = static_cast<const DdiCmdDrawDynaset&>(record);
        EXPECT_EQ(s_callbacks->DdiDynasetGetVertexCount(draw.geometry), 3u);
        // Starts as true so that the false expected below must come from the fill itself.
        bool worldSpace = true;
        s_callbacks->DdiDynasetFill(
            3, s_vertices, s_callbacks->DdiDynasetGetFvf(draw.geometry), 0, nullptr, draw.geometry, draw.frustum,
            s_callbacks->DdiModelGetSubmodelTransforms(draw.model, 0).data(), &worldSpace, draw.flags);
        EXPECT_FALSE(worldSpace);
    };
    GrDeviceFlush({});
    EXPECT_EQ(s_vertices[0].position, (Coord3f{9, 0, 0}));
    // The material's flag halves each channel, alpha included, and rounds down: FF becomes 7F, 80
    // becomes 40 and 40 becomes 20.
    EXPECT_EQ(s_vertices[0].color, 0x7F40207Fu);
    HandleClose(dynaset);
}

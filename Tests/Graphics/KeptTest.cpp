/*
 * Checks that a kept list of models draws what GrDeviceRender draws for the same models in the
 * same order. Rendering only queues commands; GrDeviceFlush runs them, and the recorder catches
 * them there, so each check renders, flushes and then compares. One test compares raw records
 * after each kind of change, another compares corners once unchanged models have been joined into
 * fewer draws. The rest cover models shared by two lists and models whose last outside handle is
 * closed.
 */
#include "Graphics/GrKept.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>

#include "Graphics/GeosetInternal.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"
#include "Graphics/Recorder.h"

namespace {

// Gives each test a recorder and four quads, two of one colour and two of another. The fixture
// owns the handles in m_models, so a test that replaces an entry must close the old one itself.
class KeptModels : public testing::Test {
protected:
    KeptModels() {
        // The transforms are global and tests move them, so each test starts again from identity.
        for (u32 i = 0; i < GR_TRANSFORMS; ++i)
            GrTransformLoadIdentity(static_cast<EGrTransform>(i));
        for (u32 i = 0; i < 4; ++i)
            m_models.push_back(CreateQuad(i < 2 ? 0xFF0000FF : 0xFF00FF00));
    }
    ~KeptModels() override {
        for (HGrModel model : m_models)
            HandleClose(model);
    }

    // The caller owns the handle returned. The material's handle can be closed here because the
    // model goes on using the material. The frustum is taken from the transforms current at this
    // moment; later changes to them need another call.
    static HGrModel CreateQuad(GrColor color) {
        const HGrMaterial material = GrBuildColorMaterial(color, GR_MATERIAL_FLAT, 0);
        const HGrModel model = GrBuildQuadModel({0, 0, 1, 1}, 0, GR_TEXTURE_MODE_PICTURE, material);
        HandleClose(material);
        GrModelSetFrustum(model);
        return model;
    }

    // What the back end gets, but for the addresses of constants.
    template <class Draw>
    std::vector<std::vector<u64>> Record(Draw draw) {
        m_recorder.Clear();
        draw();
        GrDeviceFlush({});
        std::vector<std::vector<u64>> records;
        for (CRecorder::Record& record : m_recorder.m_records) {
            if (record.id == DDI_CMD_DRAW_GEOSET) {
                // Addresses may differ between two renders that draw the same, so they are
                // blanked. What the constants contain is therefore not compared, only their
                // number.
                reinterpret_cast<DdiCmdDrawGeoset*>(record.bytes.data())->consts = nullptr;
                record.bytes.back() &= 0xFFFFFFFF;  // the number of constants, without what pads the record
            }
            records.push_back(record.bytes);
        }
        return records;
    }
    // The kept list is rendered twice: the first time it has to take in the latest change, the
    // second time it draws from what it has kept. Both must match the plain render record by
    // record.
    bool DrawsAsOthersDo(CGrKeptModels& kept) {
        const auto expected = Record([&] { GrDeviceRender({}, m_models, GR_RENDER_KEEP_ORDER); });
        const auto drawn = Record([&] { kept.Render({}); });
        return drawn == expected && Record([&] { kept.Render({}); }) == expected;
    }

    CRecorder m_recorder;
    std::vector<HGrModel> m_models;
};

}  // namespace

TEST_F(KeptModels, DrawLikeOthersAfterEveryChange) {
    CGrKeptModels kept;
    kept.Set(m_models);
    EXPECT_TRUE(DrawsAsOthersDo(kept));
    const HGrModel model = m_models[1];
    const HGrMaterial material = GrBuildSolidMaterial(0xFFFF0000);
    const HGrGeoset box = GrBuildBoxGeoset({}, {1, 1, 1});
    // The changes run in this order on the same models and add up, so each is checked on top of
    // those before it. Hiding comes before showing for that reason.
    const std::function<void()> changes[] = {
        [&] { GrModelSetColor(model, 0xFF102030); },
        [&] { GrModelSetOpacity(model, 100); },
        [&] { GrModelSetSubmodelColor(model, 0, 0x10203040); },
        [&] { GrModelSetVisible(model, false); },
        [&] { GrModelSetVisible(model, true); },
        [&] { GrModelShowSubmodel(model, 0, false); },
        [&] { GrModelShowSubmodel(model, 0, true); },
        [&] { GrModelSetMaterial(model, 0, material); },
        [&] { GrModelSetGeoset(model, 0, box); },
        [&] {
            // Moving the view alone doesn't reach the models; each has its own frustum, which must
            // be set again.
            GrTransformTranslate(GR_TRANSFORM_VIEW, {1, 2, 3});
            GrModelsSetFrustum(m_models);
        },
        [&] {
            // The list still has the old model when its handle is closed, and lets go of it only
            // in Replace.
            HandleClose(m_models[2]);
            m_models[2] = CreateQuad(0xFFFFFF00);
            kept.Replace(2, {&m_models[2], 1});
        },
        [&] {
            m_models.push_back(CreateQuad(0xFFFFFFFF));
            kept.Set(m_models);
        },
        [&] {
            GrModelSetSubmodelParam(model, 0, 3, {1, 2, 3, 4});
        },
    };
    for (const auto& change : changes) {
        // The difference of the pointers is the index of the change, so a failure tells which one
        // it was.
        SCOPED_TRACE(&change - changes);
        change();
        EXPECT_TRUE(DrawsAsOthersDo(kept));
    }
    HandleClose(box);
    HandleClose(material);
}

TEST_F(KeptModels, BecomeOneDrawWhenNothingChanges) {
    struct Corner {  // of a triangle, on the screen
        f32 x, y, u, v;
        GrColor color;
    };
    // The recorder's callback captures nothing, so what it reads and fills has to be static. It is
    // set anew for each run.
    static const GrDdiCallbacks* s_callbacks;
    static std::vector<Corner> s_corners;
    static u32 s_draws;
    s_callbacks = m_recorder.m_callbacks;
    m_recorder.m_onRecord = [](const GrCommand& record) {
        if (record.id != DDI_CMD_DRAW_GEOSET) return;
        const auto& draw = static_cast<const DdiCmdDrawGeoset&>(record);
        GrMatrix44 view, projection;
        Coord3f eye;
        s_callbacks->DdiFrustumGetMatrices(draw.frustum, &view, &projection, &eye);
        const GrMatrix& world = s_callbacks->DdiModelGetSubmodelTransforms(draw.model, draw.submodel)[0];
        const CGrGeoset* geoset = static_cast<const CGrGeoset*>(GrIdGetObject(DDI_ID_GEOSET, draw.geometry));
        // Going through the indices gives the corners in the order drawn, however they are spread
        // over geosets. Ten single quads and one joined mesh thus give lists that can be compared.
        for (u32 i = 0; i < geoset->m_indexCount; ++i) {
            // World and view are both applied, as joining may move a transform from the model into
            // its vertices. Only the sum of the two has to agree. The projection is left out.
            const Coord3f p = GrMatrixTransformPoint(world, geoset->m_vertices->GetPosition(geoset->m_indices[i]));
            const auto along = [&](u32 axis) {
                return p.x * view.m[0][axis] + p.y * view.m[1][axis] + p.z * view.m[2][axis] + view.m[3][axis];
            };
            Coord2f uv;
            // The texture coordinates follow the position directly in each vertex. Copying the
            // bytes avoids reading them through a pointer of another type.
            std::memcpy(&uv,
                        static_cast<const u8*>(geoset->m_vertices->m_data) +
                            geoset->m_indices[i] * geoset->m_vertices->m_stride + sizeof p,
                        sizeof uv);
            s_corners.push_back({along(0), along(1), uv.x, uv.y, draw.color});
        }
        ++s_draws;
    };
    // Checks the number of draws and returns a copy of the corners. Two calls within one
    // expression therefore don't disturb each other, whichever runs first.
    const auto drawnBy = [&](auto draw, u32 wantedDraws) {
        s_corners.clear();
        s_draws = 0;
        draw();
        GrDeviceFlush({});
        EXPECT_EQ(s_draws, wantedDraws);
        return s_corners;
    };
    const auto isSame = [](std::vector<Corner> a, std::vector<Corner> b, bool isInOrder) {
        // Without a fixed order the corners are grouped by colour. The sort is stable, so the
        // order within one colour still counts.
        for (std::vector<Corner>* corners : {&a, &b})
            if (!isInOrder)
                std::stable_sort(corners->begin(), corners->end(),
                                 [](const Corner& c, const Corner& d) { return c.color < d.color; });
        return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](const Corner& c, const Corner& d) {
            // Positions may differ by rounding, since joined ones are calculated in another way.
            // Texture coordinates and colours must be equal exactly.
            return std::fabs(c.x - d.x) + std::fabs(c.y - d.y) < 1e-5f && c.u == d.u && c.v == d.v &&
                   c.color == d.color;
        });
    };

    // Ten of one material, each a bit further on; one of another colour parts them.
    std::vector<HGrModel> models;
    const HGrMaterial material = GrBuildColorMaterial(0xFFFFFFFF, GR_MATERIAL_FLAT, 0);
    GrTransformTranslate(GR_TRANSFORM_VIEW, {0, 0, 1});
    for (u32 i = 0; i < 10; ++i) {
        models.push_back(GrBuildQuadModel({0, 0, 9, 9}, 0, GR_TEXTURE_MODE_PICTURE, material));
        // The steps are smaller than the quads' size of 9, so neighbours overlap and their order
        // matters.
        GrTransformTranslate(GR_TRANSFORM_VIEW, {1, 0.5f, 0});
        GrModelSetFrustum(models.back());
        GrTransformTranslate(GR_TRANSFORM_WORLD, {0, 3, 0});
        GrModelSetTransform(models.back(), 0);
    }
    // This one can't join the others, and it overlaps them, so none may be moved across it. That
    // leaves three draws: 0 to 5, 6 alone, and 7 to 9.
    GrModelSetOpacity(models[6], 128);
    CGrKeptModels kept;
    kept.Set(models);
    const auto renderOthers = [&] { GrDeviceRender({}, models, GR_RENDER_KEEP_ORDER); };
    const auto render = [&] { kept.Render({}); };
    const auto rest = [&] {
        // Joining waits until the list has been unchanged for some frames; 64 are enough for it.
        for (u32 frame = 0; frame < 64; ++frame)
            kept.Render({});
        GrDeviceFlush({});
    };
    rest();
    EXPECT_TRUE(isSame(drawnBy(render, 3), drawnBy(renderOthers, 10), true));
    GrTransformTranslate(GR_TRANSFORM_WORLD, {7, 0, 0});
    GrModelSetTransform(models[3], 0);
    // A moved model undoes the joining at once: the next frame has ten draws again, with the new
    // place already in it. After another rest there are three.
    EXPECT_TRUE(isSame(drawnBy(render, 10), drawnBy(renderOthers, 10), true));
    rest();
    EXPECT_TRUE(isSame(drawnBy(render, 3), drawnBy(renderOthers, 10), true));
    // Away from the others it parts them no longer.
    GrTransformTranslate(GR_TRANSFORM_WORLD, {100, 0, 0});
    GrModelSetTransform(models[6], 0);
    rest();
    // With 6 out of the way, 0 to 5 and 7 to 9 become one draw and 6 the other. Number 6 may now
    // come earlier or later than before, so the order between colours is not compared.
    EXPECT_TRUE(isSame(drawnBy(render, 2), drawnBy(renderOthers, 10), false));
    for (const HGrModel model : models)
        HandleClose(model);
    HandleClose(material);
    kept.Set({});  // the joined ones are queued yet
}

TEST_F(KeptModels, MayStandInSeveralLists) {
    CGrKeptModels kept;
    kept.Set(m_models);
    {
        CGrKeptModels other;
        other.Set(m_models);
        EXPECT_TRUE(DrawsAsOthersDo(other));
        // Both lists have to notice this one change. Rendering the first must not use it up for
        // the second.
        GrModelSetOpacity(m_models[0], 7);
        EXPECT_TRUE(DrawsAsOthersDo(kept));
        EXPECT_TRUE(DrawsAsOthersDo(other));
    }
    // The other list is gone here, which must not cut the models off from this one: it still draws
    // them, and still notices the next change.
    EXPECT_TRUE(DrawsAsOthersDo(kept));
    GrModelSetOpacity(m_models[0], 9);
    EXPECT_TRUE(DrawsAsOthersDo(kept));
}

// The back end asks for what the records name, also when nobody else has it any more.
TEST_F(KeptModels, LiveAsLongAsTheyAreDrawn) {
    CGrKeptModels kept;
    HGrModel model = CreateQuad(0xFF123456);
    GrModelSetTag(model, 17);
    kept.Set({&model, 1});
    // From here on only the list keeps the model alive.
    HandleClose(model);
    static const GrDdiCallbacks* s_callbacks;
    static u32 s_tags;
    s_callbacks = m_recorder.m_callbacks;
    s_tags = 0;
    m_recorder.m_onRecord = [](const GrCommand& record) {
        if (record.id == DDI_CMD_DRAW_GEOSET)
            s_tags += s_callbacks->DdiModelGetTag(static_cast<const DdiCmdDrawGeoset&>(record).model);
    };
    for (u32 frame = 0; frame < 3; ++frame) {
        kept.Render({});
        // In the last frame the list lets go of it while its draw is still queued. The callback
        // asks for the tag during the flush, so the model must last until then.
        if (frame == 2) kept.Set({});  // before the queue has run
        GrDeviceFlush({});
    }
    // The tag was read in each of the three frames, 51 in all; a frame without its draw would
    // leave 34.
    EXPECT_EQ(s_tags, 3 * 17u);
}

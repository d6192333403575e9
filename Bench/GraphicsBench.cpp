#include <benchmark/benchmark.h>

#include <vector>

#include "Graphics/GrDevice.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"

// A frame of many models, from the new view to the records in the hands of a back end that only counts them. All
// models can be seen; each has one box, one of 16 materials and a place of its own.

namespace {

u64 s_records, s_bytes;

u32 Count(u32, u32 bytes, const GrCommand* commands) {
    s_bytes += bytes;
    for (const u8 *at = reinterpret_cast<const u8*>(commands), *end = at + bytes; at < end; ++s_records)
        at += reinterpret_cast<const GrCommand*>(at)->bytes;
    return DDI_RESULT_OK;
}

class CScene {
public:
    explicit CScene(u32 count) : m_before(DdiSetEntry(GR_INTERFACE_NULL, Count)) {
        m_device = GrDeviceCreate(GR_INTERFACE_NULL);
        std::vector<HGrMaterial> materials;
        for (u32 i = 0; i < 16; ++i) {
            const HGrTexture texture = GrBuildColorTexture(i);
            const u32 op = GR_TEXOP_LOAD, flags = i % 4 ? GR_TEXFLAG_MIP_LINEAR : 0;
            materials.push_back(GrMaterialCreate(1, &texture, &op, &flags, nullptr, nullptr, 0, GR_SORT_PLAIN));
            HandleClose(texture);
        }
        GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
        GrTransformPerspective(GR_TRANSFORM_PROJECTION, 1.5f, 10000, 1, GR_PERSPECTIVE_WIDTH);
        for (u32 i = 0; i < count; ++i) {
            const HGrGeoset box = GrBuildBoxGeoset({-1, -1, -1}, {1, 1, 1});
            m_models.push_back(GrModelCreate(1, &box, &materials[i * 7 % 16]));
            HandleClose(box);
            Place(i);
        }
        for (HGrMaterial material : materials)
            HandleClose(material);
    }
    ~CScene() {
        for (HGrModel model : m_models)
            HandleClose(model);
        HandleClose(m_device);
        DdiSetEntry(GR_INTERFACE_NULL, m_before);
    }
    void Place(u32 i) {
        GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
        GrTransformTranslate(GR_TRANSFORM_WORLD, {500.0f + i, i % 100 - 50.0f, i / 100 % 100 - 50.0f});
        GrModelSetTransform(m_models[i], 0);
    }
    void Frame() {
        m_eye = -m_eye;
        GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
        GrTransformLookAt(GR_TRANSFORM_VIEW, {m_eye, 0, 0}, {100, 0, 0}, {0, 0, -1});
        GrModelsSetFrustum(m_models);
        GrDeviceRender({}, m_models, 0);
        GrDeviceFlush({});
    }

    std::vector<HGrModel> m_models;

private:
    const DdiExecute m_before;
    HGrDevice m_device;
    f32 m_eye = 1;
};

void Run(benchmark::State& state, u32 count, bool moving) {
    CScene scene(count);
    scene.Frame();
    s_records = s_bytes = 0;
    for (auto _ : state) {
        if (moving)
            for (u32 i = 0; i < count; ++i)
                scene.Place(i);
        scene.Frame();
    }
    const f64 frames = static_cast<f64>(state.iterations());
    state.counters["bytes"] = static_cast<f64>(s_bytes) / frames;
    state.counters["perRecord"] =
        benchmark::Counter(static_cast<f64>(s_records), benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

void Scene1000(benchmark::State& state) {
    Run(state, 1000, false);
}
void Scene5000(benchmark::State& state) {
    Run(state, 5000, false);
}
void Scene10000(benchmark::State& state) {
    Run(state, 10000, false);
}
void SceneMoving1000(benchmark::State& state) {
    Run(state, 1000, true);
}
BENCHMARK(Scene1000)->Name("Scene1000/ours")->Unit(benchmark::kMicrosecond);
BENCHMARK(Scene5000)->Name("Scene5000/ours")->Unit(benchmark::kMicrosecond);
BENCHMARK(Scene10000)->Name("Scene10000/ours")->Unit(benchmark::kMicrosecond);
BENCHMARK(SceneMoving1000)->Name("SceneMoving1000/ours")->Unit(benchmark::kMicrosecond);

}  // namespace

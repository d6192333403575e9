#include <benchmark/benchmark.h>
#include <filament/Camera.h>
#include <filament/Engine.h>
#include <filament/IndexBuffer.h>
#include <filament/Material.h>
#include <filament/RenderableManager.h>
#include <filament/Renderer.h>
#include <filament/Scene.h>
#include <filament/TransformManager.h>
#include <filament/VertexBuffer.h>
#include <filament/View.h>
#include <filament/Viewport.h>
#include <utils/EntityManager.h>
#include <utils/Log.h>

#include <vector>

#include "Graphics/GrDevice.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"

// A frame of many models, from the new view to the records in the hands of a back end that only counts them. All
// models can be seen; each has a box and a place of its own and one of 16 materials. Filament does the same with
// one triangle and one material for all.

// Takes the place of Filament's own, which would print its log between the results.
utils::io::ostream& utils::io::LogStream::flush() noexcept {
    getBuffer().reset();
    return *this;
}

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
            const u32 op = GR_TEXOP_LOAD, flags = i % 4 * GR_TEXFLAG_MIP_LINEAR;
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

template <u32 count, bool moving>
void Ours(benchmark::State& state) {
    CScene scene(count);
    scene.Frame();
    s_records = s_bytes = 0;
    for (auto _ : state) {
        if (moving)
            for (u32 i = 0; i < count; ++i)
                scene.Place(i);
        scene.Frame();
    }
    state.counters["bytes"] = static_cast<f64>(s_bytes) / static_cast<f64>(state.iterations());
    state.counters["perRecord"] =
        benchmark::Counter(static_cast<f64>(s_records), benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

template <u32 count>
void Filament(benchmark::State& state) {
    using namespace filament;
    utils::EntityManager& entities = utils::EntityManager::get();
    Engine* engine = Engine::create(Engine::Backend::NOOP);
    Renderer* renderer = engine->createRenderer();
    SwapChain* swapChain = engine->createSwapChain(640, 480, 0);
    Scene* scene = engine->createScene();
    Camera* camera = engine->createCamera(entities.create());
    camera->setProjection(90, 1, 0.1, 20000);
    View* view = engine->createView();
    view->setScene(scene);
    view->setCamera(camera);
    view->setViewport({0, 0, 640, 480});

    static const f32 positions[9] = {0, 0, 0, 1, 0, 0, 0, 1, 0};
    static const u16 corners[3] = {0, 1, 2};
    VertexBuffer* vertices = VertexBuffer::Builder()
                                 .vertexCount(3)
                                 .bufferCount(1)
                                 .attribute(VertexAttribute::POSITION, 0, VertexBuffer::AttributeType::FLOAT3)
                                 .build(*engine);
    vertices->setBufferAt(*engine, 0, {positions, sizeof positions});
    IndexBuffer* indices =
        IndexBuffer::Builder().indexCount(3).bufferType(IndexBuffer::IndexType::USHORT).build(*engine);
    indices->setBuffer(*engine, {corners, sizeof corners});
    TransformManager& transforms = engine->getTransformManager();
    std::vector<utils::Entity> objects(count);
    entities.create(count, objects.data());
    for (u32 i = 0; i < count; ++i) {
        const utils::Entity entity = objects[i];
        RenderableManager::Builder(1)
            .boundingBox({{0, 0, 0}, {1, 1, 1}})
            .material(0, engine->getDefaultMaterial()->getDefaultInstance())
            .geometry(0, RenderableManager::PrimitiveType::TRIANGLES, vertices, indices)
            .castShadows(false)
            .receiveShadows(false)
            .build(*engine, entity);
        transforms.create(entity);
        transforms.setTransform(
            transforms.getInstance(entity),
            math::mat4f::translation(math::float3{i % 100 - 50.0f, i / 100 % 100 - 50.0f, -500.0f - i}));
        scene->addEntity(entity);
    }
    f32 eye = 1;
    for (auto _ : state) {
        eye = -eye;
        camera->lookAt({eye, 0, 0}, {0, 0, -100});
        if (renderer->beginFrame(swapChain)) {
            renderer->render(view);
            renderer->endFrame();
        }
        engine->flushAndWait();
    }
    Engine::destroy(&engine);
    entities.destroy(count, objects.data());
}

BENCHMARK(Ours<1000, false>)->Name("Scene1000/ours")->Unit(benchmark::kMicrosecond);
BENCHMARK(Filament<1000>)->Name("Scene1000/filament")->Unit(benchmark::kMicrosecond);
BENCHMARK(Ours<5000, false>)->Name("Scene5000/ours")->Unit(benchmark::kMicrosecond);
BENCHMARK(Filament<5000>)->Name("Scene5000/filament")->Unit(benchmark::kMicrosecond);
// Filament has room for the commands of some 8000 models in a frame, and crashes with more.
BENCHMARK(Ours<10000, false>)->Name("Scene10000/ours")->Unit(benchmark::kMicrosecond);
BENCHMARK(Ours<1000, true>)->Name("SceneMoving1000/ours")->Unit(benchmark::kMicrosecond);

}  // namespace

/*
 * Times frames of 1,000 or 10,000 single triangles, and the creation of one texture, through the
 * renderer and through plain OpenGL ES calls. CDevice supplies the device, the small picture and
 * the camera for both sides; the bare side reads the camera's matrices back from it and issues its
 * GL calls while that device lives. GetPlace, CORNERS and the material formulas are shared or
 * repeated, and must stay alike for the pictures to match.
 */
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <cstring>
#include <vector>

#include "Graphics/GrDevice.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Image/ImgFormat.h"
#include "Platform/PlatGl.h"

// A frame of many small draws through OpenGL ES, beside a bare loop that makes the same picture: a triangle and a
// matrix of its own for each draw, and 16 materials of different textures, filters and blends. The picture is small, so
// that the processor does little but call the driver. What ours takes longer is culling and sorting, which the loop has
// behind it, and changing materials more often, because ours draws from near to far.

namespace {

constexpr u32 SIDE = 64, MATERIALS = 16;
constexpr Coord3f CORNERS[3] = {{0, -1, -1}, {0, 1, -1}, {0, 0, 1}};

// Each triangle is one unit farther along x, the direction of view, than the one before, so the
// index is also the order of depth. Number 250 stands at 750, 0, -48.
Coord3f GetPlace(u32 i) {
    return {500.0f + static_cast<f32>(i), static_cast<f32>(i % 100) - 50, static_cast<f32>(i / 100 % 100) - 50};
}

class CDevice {
public:
    CDevice() {
        // This has to precede the creation of the device, which then finds no X display to open.
        // It holds for the whole process from then on.
        unsetenv("DISPLAY");
        m_device = GrDeviceCreate(GR_INTERFACE_GLES3);
        GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_WIDTH, SIDE);
        GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_HEIGHT, SIDE);
        GrDeviceValidate({});
        GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
        GrTransformPerspective(GR_TRANSFORM_PROJECTION, 1.5f, 20000, 1, GR_PERSPECTIVE_WIDTH);
        GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
        GrTransformLookAt(GR_TRANSFORM_VIEW, {}, {1, 0, 0}, {0, 0, -1});
    }
    ~CDevice() { HandleClose(m_device); }

private:
    HGrDevice m_device;
};

template <u32 count>
void Ours(benchmark::State& state) {
    CDevice device;
    std::vector<HGrMaterial> materials;
    for (u32 i = 0; i < MATERIALS; ++i) {
        // The factors are small enough that no colour byte runs into the next: material 15 gets
        // 0xFFE1964B. Alpha is always full, so the alpha test discards nothing.
        const HGrTexture texture = GrBuildColorTexture(0xFF000000 | i * 0x0F0A05);
        // The lowest bit of i chooses the blend and the next one the filter: materials 0 and 1
        // have no flag, 2 and 3 have GR_TEXFLAG_MIP_LINEAR. All four pairs return every four
        // materials.
        const u32 op = i % 2 ? GR_TEXOP_LOAD : GR_TEXOP_LOAD_ALPHA_TEST, flags = i % 4 / 2 * GR_TEXFLAG_MIP_LINEAR;
        materials.push_back(
            GrMaterialCreate(1, &texture, &op, &flags, nullptr, nullptr, GR_MATERIAL_DISABLE_CULLING, GR_SORT_PLAIN));
        HandleClose(texture);
    }
    std::vector<HGrModel> models;
    constexpr u16 indices[] = {0, 1, 2};
    for (u32 i = 0; i < count; ++i) {
        const HGrGeoset triangle = GrGeosetCreate(3, GR_FVF_POSITION, CORNERS, 3, indices);
        models.push_back(GrModelCreate(1, &triangle, &materials[i % MATERIALS]));
        HandleClose(triangle);
        // The world transform is shared state that keeps its value. Without the reset, each
        // translation would add to those of the models before.
        GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
        GrTransformTranslate(GR_TRANSFORM_WORLD, GetPlace(i));
        GrModelSetTransform(models.back(), 0);
    }
    // The camera stands still, so this is done once and is not part of the timed frame.
    GrModelsSetFrustum(models);
    const auto frame = [&] {
        GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0);
        GrDeviceRender({}, models, 0);
        GrDeviceEndFrame({});
        // Waits until the driver has finished the picture. Without it the loop would time little
        // more than the queueing of commands.
        glFinish();
    };
    // The first frame, with whatever is set up on first use, stays out of the measurement.
    frame();
    for (auto _ : state)
        frame();
    // The library multiplies count by the iterations and divides by the time: 1,000 draws in half
    // a millisecond show as 2 million a second.
    state.counters["draws/s"] = benchmark::Counter(count, benchmark::Counter::kIsIterationInvariantRate);
    // The handles are closed while the device still exists; as the first local, it is destroyed
    // last.
    for (HGrModel model : models)
        HandleClose(model);
    for (HGrMaterial material : materials)
        HandleClose(material);
}

u32 Link(const char* vertexText, const char* fragmentText) {
    const u32 program = glCreateProgram();
    for (const auto& [kind, text] :
         {std::pair(GL_VERTEX_SHADER, vertexText), std::pair(GL_FRAGMENT_SHADER, fragmentText)}) {
        const u32 shader = glCreateShader(kind);
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
    }
    glLinkProgram(program);
    return program;
}

template <u32 count>
void Bare(benchmark::State& state) {
    CDevice device;
    glViewport(0, 0, SIDE, SIDE);
    // The vector stands left of the matrix, so each result is its dot product with one of the four
    // uniforms. These are therefore the rows of a matrix for column vectors, as viewProjection
    // holds them.
    constexpr const char* VERTEX =
        "#version 300 es\nuniform vec4 matrix[4]; in vec3 a; void main() {"
        "gl_Position = vec4(a, 1.0) * mat4(matrix[0], matrix[1], matrix[2], matrix[3]); }";
    // Program 0 has the alpha test and program 1 has not, in the order of the even and odd
    // materials in Ours.
    u32 programs[2] = {Link(VERTEX,
                            "#version 300 es\nprecision highp float; uniform sampler2D s; out vec4 c; void main() {"
                            "c = texture(s, vec2(0.0)); if (c.a < 0.5) discard; }"),
                       Link(VERTEX,
                            "#version 300 es\nprecision highp float; uniform sampler2D s; out vec4 c; void main() {"
                            "c = texture(s, vec2(0.0)); }")};
    u32 textures[MATERIALS], samplers[2], buffers[2];
    glGenTextures(MATERIALS, textures);
    for (u32 i = 0; i < MATERIALS; ++i) {
        const std::vector<u32> pixels(16, 0xFF000000 | i * 0x0F0A05);
        glBindTexture(GL_TEXTURE_2D, textures[i]);
        glTexStorage2D(GL_TEXTURE_2D, 1, GL_RGBA8, 4, 4);
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, 4, 4, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    }
    glGenSamplers(2, samplers);
    // Sampler 1 keeps OpenGL's default, GL_NEAREST_MIPMAP_LINEAR, which blends between mip levels.
    // It serves the materials that have GR_TEXFLAG_MIP_LINEAR in Ours.
    glSamplerParameteri(samplers[0], GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_NEAREST);

    std::vector<Coord3f> vertices;
    std::vector<u16> indices;
    for (u32 i = 0; i < count; ++i) {
        vertices.insert(vertices.end(), std::begin(CORNERS), std::end(CORNERS));
        // Each triangle has three vertices of its own. 10,000 triangles reach index 29,999; 16
        // bits suffice for up to 21,845 triangles.
        for (u32 corner = 0; corner < 3; ++corner)
            indices.push_back(static_cast<u16>(i * 3 + corner));
    }
    glGenBuffers(2, buffers);
    glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
    glBufferData(GL_ARRAY_BUFFER, vertices.size() * sizeof vertices[0], vertices.data(), GL_STATIC_DRAW);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers[1]);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, indices.size() * sizeof indices[0], indices.data(), GL_STATIC_DRAW);
    glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, 0, nullptr);
    glEnableVertexAttribArray(0);
    GrMatrix44 view, projection;
    GrTransformGetViewProjection(&view, &projection);
    f32 viewProjection[4][4] = {};  // rows for column vectors
    // Multiplies view by projection, which are made for row vectors, and stores the result
    // transposed, as the shader wants it.
    for (u32 row = 0; row < 4; ++row)
        for (u32 column = 0; column < 4; ++column)
            for (u32 k = 0; k < 4; ++k)
                viewProjection[row][column] += view.m[column][k] * projection.m[k][row];
    const auto frame = [&] {
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        for (u32 material = 0; material < MATERIALS; ++material) {
            const u32 program = programs[material % 2];
            glUseProgram(program);
            // Locations belong to a program, so this is asked again after each change of program.
            const GLint matrix = glGetUniformLocation(program, "matrix");
            glBindSampler(0, samplers[material % 4 / 2]);
            glBindTexture(GL_TEXTURE_2D, textures[material]);
            // Draws material by material: material 3 takes triangles 3, 19, 35 and so on. That
            // makes 16 changes of state a frame, whatever the count.
            for (u32 i = material; i < count; i += MATERIALS) {
                const Coord3f place = GetPlace(i);
                f32 rows[4][4];
                std::memcpy(rows, viewProjection, sizeof rows);
                // Multiplying by a pure translation changes only the last column, so the full
                // product is spared. A row of 2, 0, 0, 5 with a place at x = 500 ends in 1005.
                for (f32(&row)[4] : rows)
                    row[3] += row[0] * place.x + row[1] * place.y + row[2] * place.z;
                glUniform4fv(matrix, 4, rows[0]);
                // With an index buffer bound, the pointer is an offset in bytes. Three indices of
                // two bytes make 6 a triangle, so triangle 10 begins at 60.
                glDrawElements(GL_TRIANGLES, 3, GL_UNSIGNED_SHORT, reinterpret_cast<void*>(i * 6ul));
            }
        }
        glFinish();
    };
    frame();
    for (auto _ : state)
        frame();
    state.counters["draws/s"] = benchmark::Counter(count, benchmark::Counter::kIsIterationInvariantRate);
}

// A picture of the interface changes and is shown for the first time.
void OurTexture(benchmark::State& state) {
    CDevice device;
    std::vector<u32> pixels(256 * 256, 0xFF123456);
    u8* level = reinterpret_cast<u8*>(pixels.data());
    for (auto _ : state) {
        const HGrTexture texture = GrTextureCreate({&level, GR_FORMAT_ARGB8888, {256, 256}, 1, 0});
        // Nothing is drawn with the texture, so it is prepared and flushed explicitly before its
        // handle is closed.
        GrDevicePrepareTextures({}, {&texture, 1});
        GrDeviceFlush({});
        HandleClose(texture);
    }
}

void BareTexture(benchmark::State& state) {
    CDevice device;
    std::vector<u32> pixels(256 * 256, 0xFF123456);
    for (auto _ : state) {
        const std::vector<u32> copy = pixels;  // what the renderer keeps
        u32 texture;
        glGenTextures(1, &texture);
        glBindTexture(GL_TEXTURE_2D, texture);
        glTexStorage2D(GL_TEXTURE_2D, 1, GL_RGBA8, 256, 256);
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, 256, 256, GL_RGBA, GL_UNSIGNED_BYTE, copy.data());
        // Deleting within the loop keeps textures from piling up over the iterations, as
        // HandleClose does in OurTexture.
        glDeleteTextures(1, &texture);
    }
}

BENCHMARK(OurTexture)->Name("NewTexture/ours")->Unit(benchmark::kMicrosecond);
BENCHMARK(BareTexture)->Name("NewTexture/bare")->Unit(benchmark::kMicrosecond);
// Wall time is used because glFinish may wait for other threads or the graphics processor, whose
// work this thread's processor time would leave out.
BENCHMARK(Ours<1000>)->Name("Draws1000/ours")->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK(Bare<1000>)->Name("Draws1000/bare")->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK(Ours<10000>)->Name("Draws10000/ours")->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK(Bare<10000>)->Name("Draws10000/bare")->Unit(benchmark::kMicrosecond)->UseRealTime();

}  // namespace

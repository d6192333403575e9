#pragma once
#include <string>
#include <vector>

#include "Graphics/GrMaterialData.h"

// One table of small scenes for all back ends: every blend, depth, stencil, haze and texture-stage operation. Each
// scene is made of rectangles that fill the picture, so that what has to come out can be worked out.

struct Color {  // 0 to 1
    f32 r = 0, g = 0, b = 0, a = 1;
};
Color ColorFrom(GrColor color);
Color operator*(const Color& x, const Color& y);
Color operator*(const Color& x, f32 y);
Color operator+(const Color& x, const Color& y);
Color Inverse(const Color& x);
void ExpectColor(GrColor pixel, const Color& expected, const char* what, f32 tolerance = 2);  // but for the alpha

struct SceneStage {
    GrColor color;        // of its texture
    u32 colorOp = 0;      // EGrTexOp
    u32 alphaOp = 0;      // EGrTexOp
    u32 arguments = 0x3;  // the texture and what lies under it
    u32 flags = 0;        // EGrTexFlag
};
struct SceneQuad {
    std::vector<SceneStage> stages;
    u32 bufferOp = GR_TEXOP_LOAD;
    u32 materialFlags = 0;
    f32 depth = 50;
    std::vector<GrStateValue> programStates = {};  // a program shows the first texture, with these
};
struct Scene {
    std::string name;
    std::vector<SceneQuad> quads;
    Color expected;
    std::vector<GrStateValue> renderStates = {};  // of the last draw, as Direct3D 9 has them
    std::vector<GrStateValue> stageStates = {};   // of its last texture stage
    bool hasHaze = false;                         // blue, from 30 to 70
};

constexpr GrColor SCENE_BACKGROUND = 0xFF8040C0;
constexpr GrColor SCENE_MODEL_COLOR = 0x806080A0;

const std::vector<Scene>& Scenes();
void SceneDraw(const Scene& scene);  // for a view from (-1, -1) to (1, 1), 100 deep

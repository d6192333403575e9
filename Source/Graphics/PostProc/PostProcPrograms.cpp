#include <string>

#include "Graphics/PostProc/PostProcInternal.h"

// The programs of all passes. Vertices run from 0 to 1 over the target, from its upper left corner.
//
// Coordinates are those of the places between texels, as Direct3D 9 reads them. It has the centres of pixels where
// vertices say the corner is, which PixelCenter corrects; OpenGL has not, but its back end takes half a texel off for
// the sake of such programs, which PixelCenter gives back.

namespace {

// ---- Vertices ----

constexpr char QUAD[] = R"(
    mad r0.x, position.x, 2, -1
    mad r0.y, position.y, -2, 1
    mov r0.z, 0
    mov r0.w, 1
    mov oPos, r0
    add oT0.xy, PixelCenter, position
    mad oT1.xy, BloomDimsInv, 0.5, position)";

// On a part of the texture, ScreenViewport: left, top, right, bottom.
constexpr char QUAD_OF_PART[] = R"(
    mad r0.x, position.x, 2, -1
    mad r0.y, position.y, -2, 1
    mov r0.z, 0
    mov r0.w, 1
    mov oPos, r0
    mov r1, ScreenViewport
    sub r1.xy, r1.zw, r1
    mul r1.xy, r1, position
    add r1.xy, r1, ScreenViewport
    add oT0.xy, r1, PixelCenter)";

// Vertices of a grid move in three waves, one round the centre and two along the diagonals, less towards the
// edges. DistortAFT: amplitude, frequency, phase.
constexpr char WAVES[] = R"(
    sub r0.xy, position, 0.5
    mul r1.x, r0.x, r0.x
    mad r1.x, r0.y, r0.y, r1.x
    rsq r1.y, r1.x
    mul r1.x, r1.x, r1.y            ; distance from the centre
    mul r0.zw, r0.xxxy, r1.y        ; direction
    add r2.x, r0.x, r0.y
    sub r2.y, r0.y, r0.x
    mul r2.xy, r2, 1.41421          ; along the diagonals
    mad r1.x, r1.x, DistortAFT.y, DistortAFT.z
    mad r2.xy, r2, DistortAFT.y, DistortAFT.z
    sincos r3.xy, r1.x
    sincos r4.xy, r2.x
    sincos r5.xy, r2.y
    mul r6.xy, r0.zw, r3.y
    mul r4.x, r4.y, 1.41421
    mul r5.x, r5.y, 1.41421
    add r6.xy, r6, r4.x
    sub r6.x, r6.x, r5.x
    add r6.y, r6.y, r5.x
    mul r6.xy, r6, DistortAFT.x
    sub r7.xy, 1, position
    min r7.xy, r7, position
    mul r7.xy, r7, 10
    min r7.xy, r7, 1
    mul r7.x, r7.x, r7.y
    mul r7.x, r7.x, 0.333333
    mad r6.xy, r6, r7.x, position
    mad r0.x, r6.x, 2, -1
    mad r0.y, r6.y, -2, 1
    mov r0.z, 0
    mov r0.w, 1
    mov oPos, r0
    add oT0.xy, PixelCenter, position
    mad oT1.xy, BloomDimsInv, 0.5, position)";

// ---- Pixels ----

constexpr char COPY[] = R"(
    ps_2_0
    texld r0, t0, s0
    mov oC0, r0)";

// The darker the source is, the darker gets what lies there.
constexpr char TRANSFER[] = R"(
    ps_2_0
    texld r0, t0, s0
    mov r1, 0
    mul r0.x, r0.x, TransferAmount.x
    sub r1.w, 1, r0.x
    mov oC0, r1)";

// The mean of 4 x 4 texels, and the more of it the brighter it is.
constexpr char BRIGHT[] = R"(
    ps_2_0
    add r0.xy, t0, ScreenDimsInv
    sub r1.xy, t0, ScreenDimsInv
    mov r2.x, r0.x
    mov r2.y, r1.y
    mov r3.x, r1.x
    mov r3.y, r0.y
    texld r0, r0, s0
    texld r1, r1, s0
    texld r2, r2, s0
    texld r3, r3, s0
    add r0, r0, r1
    add r0, r0, r2
    add r0, r0, r3
    mul r0, r0, 0.25
    mul r1.x, r0.x, 0.2125
    mad r1.x, r0.y, 0.7154, r1.x
    mad r1.x, r0.z, 0.0721, r1.x
    mul r0, r0, r1.x
    mov oC0, r0)";

// Seven texels along `BlurStep`, read as four between them.
constexpr char BLUR[] = R"(
    ps_2_0
    mad r0.xy, BlurStep, -2.24766, t0
    mad r1.xy, BlurStep, -0.444672, t0
    mad r2.xy, BlurStep, 1.33924, t0
    mad r3.xy, BlurStep, 3, t0
    texld r0, r0, s0
    texld r1, r1, s0
    texld r2, r2, s0
    texld r3, r3, s0
    mul r0, r0, 0.147914
    mad r0, r1, 0.487427, r0
    mad r0, r2, 0.328026, r0
    mad r0, r3, 0.0366328, r0
    mov oC0, r0)";

// MotionBlur: offset and scale of the coordinates, opacity.
constexpr char MOTION_BLUR[] = R"(
    ps_2_0
    mad r0.xy, t0, MotionBlur.y, MotionBlur.x
    texld r0, r0, s0
    mov r0.w, MotionBlur.w
    mov oC0, r0)";

constexpr char BLOOM[] = R"(
    ps_2_0
    texld r0, t0, s0
    texld r1, t1, s1
    mad r0, r1, BloomAmount, r0
    mov oC0, r0)";

constexpr char BLOOM_SCREEN[] = R"(
    ps_2_0
    texld r0, t0, s0
    texld r1, t1, s1
    sub r0, 1, r0
    mul r1, r1, BloomAmount
    sub r1, 1, r1
    mul r0, r0, r1
    sub r0, 1, r0
    mov oC0, r0)";

// Saturation first; then dark places are multiplied with the tint's colour and light ones screened with it.
constexpr char TINT[] = R"(
    ps_2_0
    texld r0, t0, s0
    texld r1, t1, s1
    mul r2.x, r0.x, 0.2125
    mad r2.x, r0.y, 0.7154, r2.x
    mad r2.x, r0.z, 0.0721, r2.x
    mov r3, r2.x
    sub r0, r0, r3
    mad r0, r0, PostProcSaturation, r3
    mul r4, r0, PostProcTintColor
    sub r5, 1, r0
    mul r5, r5, PostProcTintColorComp
    sub r5, 1, r5
    sub r5, r5, r4
    mul r2.x, r2.x, r2.x
    mad r4, r5, r2.x, r4
    sub r4, r4, r0
    mad r0, r4, PostProcTintColor.w, r0
    mad r0, r1, BloomAmount, r0
    mov oC0, r0)";

// Nine places around the pixel's centre, weighted 4, 2 and 1, `side` and `corner` texels away, but none outside of
// SampleMin and SampleMax.
std::string MakeNineTaps(const std::string& side, const std::string& corner, const char* end) {
    std::string text = R"(
    ps_2_0
    max r0.xy, t0, SampleMin
    min r0.xy, r0, SampleMax
    texld r0, r0, s0
    mul r0, r0, 0.25)";
    const std::string sides[] = {"0", "-" + side, side}, corners[] = {"0", "-" + corner, corner};
    for (u32 i = 1; i < 9; ++i) {
        const u32 x = i % 3, y = i / 3;
        const std::string* const way = x && y ? corners : sides;
        text += "\n mad r1.x, ScreenDimsInv.x, " + way[x] + ", t0.x\n mad r1.y, ScreenDimsInv.y, " + way[y] +
                ", t0.y\n max r1.xy, r1, SampleMin\n min r1.xy, r1, SampleMax\n texld r1, r1, s0\n mad r0, r1, " +
                (x && y ? "0.0625" : "0.125") + ", r0";
    }
    return text + end;
}

constexpr char PYRAMID_END[] = R"(
    mov oC0, r0)";
constexpr char FIRST_PYRAMID_END[] = R"(
    mul r1.x, r0.x, 0.299
    mad r1.x, r0.y, 0.587, r1.x
    mad r1.x, r0.z, 0.114, r1.x
    mul r0, r0, r1.x
    mov oC0, r0)";

// Smooths edges (FXAA 3.11): looks along an edge in both directions for its ends, which tell how much of the pixel the
// other side covers, and reads as far across the edge. Lightness is taken from green. Vectors that texldl reads have 0
// in z and w.
constexpr char EDGE_START[] = R"(
    ps_3_0
    mov r0, 0
    mov r0.xy, t0
    texldl r1, r0, s0
    mov r3, r0
    sub r3.xy, r0, ScreenDimsInv.zy
    texldl r4, r3, s0
    mov r5.x, r4.y                      ; r5: north, south, west, east
    add r3.xy, r0, ScreenDimsInv.zy
    texldl r4, r3, s0
    mov r5.y, r4.y
    sub r3.xy, r0, ScreenDimsInv.xz
    texldl r4, r3, s0
    mov r5.z, r4.y
    add r3.xy, r0, ScreenDimsInv.xz
    texldl r4, r3, s0
    mov r5.w, r4.y
    max r6.xy, r5, r5.zw
    max r6.x, r6.x, r6.y
    max r6.x, r6.x, r1.y
    min r7.xy, r5, r5.zw
    min r7.x, r7.x, r7.y
    min r7.x, r7.x, r1.y
    sub r7.x, r6.x, r7.x                ; contrast
    mul r6.x, r6.x, 0.166
    max r6.x, r6.x, 0.0833
    if_ge r7.x, r6.x
    sub r3.xy, r0, ScreenDimsInv
    texldl r4, r3, s0
    mov r8.x, r4.y                      ; r8: north west, north east, south west, south east
    add r3.xy, r0, ScreenDimsInv
    texldl r4, r3, s0
    mov r8.w, r4.y
    add r3.x, r0.x, ScreenDimsInv.x
    sub r3.y, r0.y, ScreenDimsInv.y
    texldl r4, r3, s0
    mov r8.y, r4.y
    sub r3.x, r0.x, ScreenDimsInv.x
    add r3.y, r0.y, ScreenDimsInv.y
    texldl r4, r3, s0
    mov r8.z, r4.y

    add r10.x, r5.x, r5.y
    add r10.y, r5.z, r5.w
    mad r12.xy, r1.y, -2, r10
    abs r12.xy, r12
    add r11.xy, r8, r8.zw
    mad r11.xy, r5.zw, -2, r11
    abs r11.xy, r11
    add r11.x, r11.x, r11.y
    mad r11.x, r12.x, 2, r11.x          ; how much changes from row to row
    add r13.x, r8.z, r8.w
    add r13.y, r8.x, r8.y
    mad r13.xy, r5.yx, -2, r13
    abs r13.xy, r13
    add r13.x, r13.x, r13.y
    mad r13.x, r12.y, 2, r13.x          ; and from column to column
    sub r14.x, r11.x, r13.x
    cmp r18.y, r14.x, 1, 0              ; r18: across the edge
    sub r18.x, 1, r18.y

    add r15.x, r10.x, r10.y
    dp4 r15.y, r8, 1
    mad r15.x, r15.x, 2, r15.y
    mad r15.x, r15.x, 0.0833333, -r1.y
    abs r15.x, r15.x
    rcp r15.y, r7.x
    mul_sat r15.x, r15.x, r15.y
    mad r15.y, r15.x, -2, 3
    mul r15.x, r15.x, r15.x
    mul r15.x, r15.x, r15.y
    mul r15.x, r15.x, r15.x
    mul r15.x, r15.x, 0.75              ; for what is smaller than a pixel

    lrp r16.xy, r18.y, r5, r5.zw        ; the pixels on both sides
    lrp r16.z, r18.y, ScreenDimsInv.y, ScreenDimsInv.x
    sub r17.xy, r16, r1.y
    abs r17.xy, r17
    sub r17.z, r17.x, r17.y
    max r17.x, r17.x, r17.y
    mul r17.x, r17.x, 0.25
    cmp r16.z, r17.z, -r16.z, r16.z     ; towards the side that differs more
    cmp r16.x, r17.z, r16.x, r16.y
    add r16.x, r16.x, r1.y
    mul r16.x, r16.x, 0.5               ; lightness of the edge
    sub r16.y, r1.y, r16.x
    mul r16.w, r16.z, 0.5
    mad r3.xy, r18, r16.w, r0
    mov r19, 0
    mul r19.xy, ScreenDimsInv, r18.yx   ; along the edge
    mov r20, r3
    mov r21, r3
    mov r23.xy, 1                       ; 1 until the end is found, in both directions)";
constexpr char EDGE_STEP[] = R"(
    mad r20, r19, -r24.x, r20
    mad r21, r19, r24.y, r21)";
constexpr char EDGE_LOOK[] = R"(
    texldl r22, r20, s0
    texldl r25, r21, s0
    sub r22.x, r22.y, r16.x
    sub r22.y, r25.y, r16.x
    abs r23.xy, r22
    sub r23.xy, r23, r17.x
    cmp r23.xy, r23, 0, 1)";
constexpr char EDGE_END[] = R"(
    sub r24.xy, r0, r20
    sub r25.xy, r21, r0
    dp2add r24.x, r24, r18.yx, 0
    dp2add r24.y, r25, r18.yx, 0        ; distances of the ends
    sub r24.z, r24.x, r24.y
    cmp r22.x, r24.z, r22.y, r22.x
    mul r22.x, r22.x, r16.y
    min r24.w, r24.x, r24.y
    add r24.x, r24.x, r24.y
    rcp r24.x, r24.x
    mad r24.x, r24.w, -r24.x, 0.5
    cmp r24.x, r22.x, 0, r24.x          ; the nearer end bends the other way
    max r24.x, r24.x, r15.x
    mul r24.x, r24.x, r16.z
    mad r0.xy, r18, r24.x, r0
    texldl r1, r0, s0
    endif
    mov oC0, r1)";

std::string MakeFxaa() {
    std::string text = EDGE_START;
    for (const char* texels : {"1", "1.5", "2", "4", "12"}) {
        if (text.size() > sizeof EDGE_START) text += EDGE_LOOK;
        text += std::string("\n mul r24.xy, r23, ") + texels + EDGE_STEP;
    }
    return text + EDGE_END;
}

// How much of the light from everywhere reaches a place: in eight directions it is looked how high the surroundings
// stand above the surface. SsaoParams: how far they count, the lowest height that does, and a power.
std::string MakeSsao() {
    const auto findPlace = [](const std::string& place, const std::string& coord) {  // in view space
        return "\n texldl " + place + ", " + coord + ", s0\n mad r30.x, " + coord + ".x, 2, -1\n mad r30.y, " + coord +
               ".y, -2, 1\n mul r31, ProjInv0, r30.x\n mad r31, ProjInv1, r30.y, r31\n mad r31, ProjInv2, " + place +
               ".x, r31\n add r31, ProjInv3, r31\n rcp r31.w, r31.w\n mul " + place + ".xyz, r31, r31.w";
    };
    // The way to the next place along an axis, on the side that lies nearer in depth.
    const auto findWay = [&](const std::string& way, const std::string& step) {
        return "\n add r2.xy, r0, " + step + findPlace(way, "r2") + "\n sub r2.xy, r0, " + step +
               findPlace("r6", "r2") + "\n sub " + way + ".xyz, " + way + ", r1\n sub r6.xyz, r1, r6\n abs r7.x, " +
               way + ".z\n abs r7.y, r6.z\n sub r7.x, r7.x, r7.y\n cmp " + way + ".xyz, r7.x, r6, " + way;
    };
    constexpr char TURN[] = R"(
    frc r6.x, r6.x
    mad r6.x, r6.x, 6.28318, -3.14159
    sincos r7.xy, r6.x)";
    return R"(
    ps_3_0
    mov r0, 0
    mov r0.xy, t0
    mov r2, r0)" +
           findPlace("r1", "r0") + findWay("r3", "ScreenDimsInv.xz") + findWay("r4", "ScreenDimsInv.zy") + R"(
    crs r5.xyz, r3, r4
    nrm r6.xyz, r5
    mov r5.xyz, r6                      ; the surface's normal, towards the viewer

    mul r6.x, t0.x, 12.9898             ; any direction, another one for each pixel
    mad r6.x, t0.y, 78.233, r6.x
    mad r6.x, r6.x, 0.159155, 0.5)" +
           TURN + R"(
    mul r6.x, r7.y, 43758.5)" +
           TURN + R"(

    mul r8.x, ProjScale.w, r1.z         ; a quarter of the way on the screen
    rcp r8.x, r8.x
    mul r8.x, r8.x, SsaoParams.x
    mul r8.xy, r8.x, ProjScale
    mul r8.xy, r8, 0.125
    min r8.xy, r8, 0.05
    rcp r8.z, SsaoParams.x
    mul r8.z, r8.z, r8.z
    mov r9.x, 0                         ; the sum
    mov r10, 0
    rep 8
    mul r11.xy, r7, 0.707107
    sub r7.x, r11.x, r11.y
    add r7.y, r11.x, r11.y
    mul r11.xy, r7, r8
    mov r10.xy, r0
    mov r9.y, SsaoParams.y              ; the horizon
    rep 4
    add r10.xy, r10, r11)" +
           findPlace("r12", "r10") + R"(
    sub r12.xyz, r12, r1
    dp3 r13.x, r12, r12
    add r13.x, r13.x, 0.0001
    rsq r13.y, r13.x
    dp3 r13.z, r12, r5
    mad r13.z, r13.z, r13.y, -r9.y
    max r13.z, r13.z, 0                 ; how far it rises above the horizon
    mul r13.x, r13.x, r8.z
    sub_sat r13.x, 1, r13.x
    cmp r13.z, -r13.x, 0, r13.z
    mad r9.x, r13.z, r13.x, r9.x
    add r9.y, r9.y, r13.z
    endrep
    endrep
    mul r9.x, r9.x, 0.125
    pow r9.x, r9.x, SsaoParams.z
    mov_sat r9.x, r9.x
    sub r9.x, 1, r9.x
    mov r1, r9.x
    mov r1.w, 1
    mov oC0, r1)";
}

}  // namespace

PostPassProgram PostProcGetProgram(EPostPass pass) {
    const auto simple = [](const char* pixel) { return PostPassProgram{.vertex = QUAD, .pixel = pixel}; };
    const auto composite = [](const char* pixel) {
        return PostPassProgram{.vertex = QUAD, .pixel = pixel, .readsBloom = true};
    };
    switch (pass) {
        case POST_PASS_COPY:
            return simple(COPY);
        case POST_PASS_TRANSFER:
            return {.vertex = QUAD, .pixel = TRANSFER, .blends = true};
        case POST_PASS_BRIGHT:
            return simple(BRIGHT);
        case POST_PASS_BLUR:
            return simple(BLUR);
        case POST_PASS_FIRST_DOWN:
            return {.vertex = QUAD_OF_PART, .pixel = MakeNineTaps("1.5", "1.58975", FIRST_PYRAMID_END)};
        case POST_PASS_DOWN:
            return {.vertex = QUAD_OF_PART, .pixel = MakeNineTaps("1.5", "1.58975", PYRAMID_END)};
        case POST_PASS_UP:
            return {.vertex = QUAD_OF_PART, .pixel = MakeNineTaps("1", "1", PYRAMID_END)};
        case POST_PASS_MOTION_BLUR:
            return {.vertex = QUAD, .pixel = MOTION_BLUR, .blends = true};
        case POST_PASS_BLOOM:
            return composite(BLOOM);
        case POST_PASS_BLOOM_SCREEN:
            return composite(BLOOM_SCREEN);
        case POST_PASS_TINT:
            return composite(TINT);
        case POST_PASS_WAVES:
            return {.vertex = WAVES, .pixel = TINT, .readsBloom = true, .isGrid = true};
        case POST_PASS_FXAA:
            return {.vertex = QUAD, .pixel = MakeFxaa()};
        case POST_PASS_SSAO:
            return {.vertex = QUAD, .pixel = MakeSsao(), .readsDepth = true};
    }
    ASSERT_SWITCH(pass);
}

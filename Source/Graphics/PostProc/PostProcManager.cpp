/*
 * Turns requested screen effects into the numbers that frames are drawn with. The setters store
 * targets and bases in `s_springs`; PostProcUpdate moves the springs, mixes them with the bases by
 * one common blend and writes the outcome to `s_state`, to which PostProcGetState adds the
 * distortion. Targets therefore show only as far as they are blended in, and once the blend has
 * faded out they are forgotten and the bases remain. PostProcInit decides which effects the device
 * can draw and has the surfaces made for them.
 */
#include "Graphics/GrDevice.h"
#include "Graphics/PostProc/PostProcInternal.h"

namespace {

// Amounts up to this count as nothing: a blend that has fallen this low is over, and an effect
// this weak isn't marked as active.
constexpr f32 VISIBLE = 1.0f / 512;

enum ETarget : u32 {  // effects whose target has been set since nothing was shown
    TARGET_BLOOM = 0x1,
    TARGET_DISTORTION = 0x2,
    TARGET_MOTION_BLUR = 0x4,
    TARGET_TINT = 0x8,
};

// The values as they move towards their targets, and the bases that show without them.
struct Springs {
    TSmoothDamp<f32> blend{1};  // of all targets
    TSmoothDamp<f32> bloom{1};
    TSmoothDamp<Coord3f> distortion{1};  // amplitude, frequency, speed
    TSmoothDamp<Coord2f> motionBlur{1};
    TSmoothDamp<Coord2f> tint{1};
    TSmoothDamp<Coord3f> tintColor{1};
    f32 phase = 0;
    u32 started = 0;  // ETarget

    f32 bloomBase = 0;
    Coord2f tintBase = {0, 1};
    Coord3f tintColorBase = {1, 1, 1};
};
constexpr Coord2f MOTION_BLUR_BASE = {0, 1};

Springs s_springs;
PostProcState s_state;
bool s_initialized = false;

Coord3f ToVector(GrColor color) {
    // Red is taken from bits 16 to 23, green from 8 to 15 and blue from 0 to 7; the top byte is
    // dropped. 0xFF8000 gives {1, 0.502, 0}.
    const auto channel = [&](u32 shift) { return static_cast<f32>(color >> shift & 255) / 255; };
    return {channel(16), channel(8), channel(0)};
}

template <class V>
V Mix(const V& from, const V& to, f32 amount) {
    return from + (to - from) * amount;
}

// The first target after a pause is taken over at once, from `value`; later ones are approached.
template <class V>
void SetTarget(TSmoothDamp<V>& spring, const V& target, const V& value, u32 bit) {
    spring.target = target;
    // Callers set the bit only after this, since the spring would otherwise start from its old
    // value.
    if (!(s_springs.started & bit)) spring.value = value;
}

void ShowBases() {
    s_state.bloom = s_springs.bloomBase;
    s_state.motionBlur = MOTION_BLUR_BASE;
    s_state.tint = s_springs.tintBase;
    s_state.tintColor = s_springs.tintColorBase;
}

void ShowTargets(f32 seconds) {
    Springs& s = s_springs;
    // Read before ShowBases overwrites it. As the mix starts from the last result, a blend of 0.5
    // halves the remaining distance at each update, and the colour doesn't return to its base
    // while the blend falls.
    const Coord3f tintColor = s_state.tintColor;  // moves on from what it was
    ShowBases();
    const f32 blend = s.blend.value;
    if (s.started & TARGET_DISTORTION) {
        // Not mixed with a base here: PostProcGetState scales the amplitude by the blend. The
        // phase is a running sum, so a change of speed makes no jump in the wave.
        MathSmoothDamp3(s.distortion, seconds);
        s.phase += seconds * s.distortion.value.z;
    }
    if (s.started & TARGET_BLOOM) {
        MathSmoothDamp(s.bloom, seconds);
        s_state.bloom = Mix(s.bloomBase, s.bloom.value, blend);
    }
    if (s.started & TARGET_MOTION_BLUR) {
        MathSmoothDamp2(s.motionBlur, seconds);
        s_state.motionBlur = Mix(MOTION_BLUR_BASE, s.motionBlur.value, blend);
    }
    if (s.started & TARGET_TINT) {
        MathSmoothDamp2(s.tint, seconds);
        MathSmoothDamp3(s.tintColor, seconds);
        s_state.tint = Mix(s.tintBase, s.tint.value, blend);
        s_state.tintColor = Mix(tintColor, s.tintColor.value, blend);
    }
}

}  // namespace

const PostProcState& PostProcGetState() {
    s_state.hasDistortion = s_springs.started & TARGET_DISTORTION;
    const Coord3f& wave = s_springs.distortion.value;
    s_state.distortion = {wave.x * s_springs.blend.value, wave.y, s_springs.phase};
    return s_state;
}

// ---- Life ----

void PostProcInit(u32 requested) {
    constexpr u32 NEEDED = GR_CAPS_ANY_TEXTURE_SIZE | GR_CAPS_RENDER_TARGETS;
    constexpr u32 MIN_VIDEO_MEMORY = 32 << 20;
    const u32 caps = GrDeviceGetMetric({}, GR_METRIC_CAPS);
    u32 supported = 0;
    // All of NEEDED must be there and GR_CAPS_PROGRAM_MATERIALS must be absent, or nothing is
    // supported.
    if ((caps & (NEEDED | GR_CAPS_PROGRAM_MATERIALS)) == NEEDED &&
        GrDeviceGetMetric({}, GR_METRIC_VIDEO_MEMORY) >= MIN_VIDEO_MEMORY) {
        supported = POSTPROC_BLOOM | POSTPROC_OVERLAY | POSTPROC_MOTION_BLUR | POSTPROC_TINT;
        if (caps & GR_CAPS_PIXEL_SHADER_3_0) supported |= POSTPROC_BLOOM_HD | POSTPROC_FXAA | POSTPROC_SSAO;
    }
    if (!(caps & GR_CAPS_DEPTH_TEXTURES)) supported &= ~POSTPROC_SSAO;
    s_state.enabled = supported & requested;

    constexpr u32 ALWAYS = 1 << POST_SURFACE_SCENE | 1 << POST_SURFACE_QUARTER_0 | 1 << POST_SURFACE_QUARTER_1;
    constexpr u32 HALVES = 1 << POST_SURFACE_HALF_0 | 1 << POST_SURFACE_HALF_1;
    u32 surfaces = ALWAYS;
    if (s_state.enabled & POSTPROC_BLOOM_HD) surfaces |= HALVES;
    if (s_state.enabled & POSTPROC_FXAA) surfaces |= 1 << POST_SURFACE_FULL;
    // PostProcOcclude reads the depth surface and draws into the full one before it blurs.
    if (s_state.enabled & POSTPROC_SSAO) surfaces |= HALVES | 1 << POST_SURFACE_FULL | 1 << POST_SURFACE_DEPTH;
    if (s_state.enabled) PostProcTargetsInit(surfaces);
    s_initialized = true;
}

void PostProcShutdown() {
    // Targets and bases outlive this; PostProcReset is what clears them.
    PostProcTargetsShutdown();
    s_state.enabled = 0;
    s_initialized = false;
    PostProcDropGlow();
}

bool PostProcIsInitialized() {
    return s_initialized;
}

void PostProcReset() {
    Springs& s = s_springs;
    // Targets set after this are taken over anew, and stay unseen until PostProcBlendIn.
    s.blend.value = s.blend.target = 0;
    s.started = 0;
    PostProcSetBloomBase(0, false);
    PostProcSetTintBase(0, 0xFFFFFFFF, 1);
}

// ---- Values ----

void PostProcUpdate(f32 seconds) {
    Springs& s = s_springs;
    MathSmoothDamp(s.blend, seconds);
    // The target is tested too, or a blend that is just starting to rise from 0 would be ended
    // here and its targets forgotten.
    if (s.blend.value <= VISIBLE && s.blend.target <= 0) {
        s.started = 0;
        ShowBases();
    } else {
        MathSmoothDamp(s.blend, seconds);  // twice as fast as its time says
        ShowTargets(seconds);
    }
    s_state.active = s_state.enabled & (POSTPROC_FXAA | POSTPROC_SSAO);
    if (s_state.bloom > VISIBLE) s_state.active |= POSTPROC_BLOOM | (s_state.enabled & POSTPROC_BLOOM_HD);
    if (s_state.motionBlur.x > VISIBLE) s_state.active |= POSTPROC_MOTION_BLUR;
    // Saturation above 1 doesn't count by itself, since PostProcComposite limits it to 1 where
    // there is no tint.
    if (s_state.tint.x > VISIBLE || s_state.tint.y < 0.98f) s_state.active |= POSTPROC_TINT;
}

void PostProcBlendIn(f32 smoothTime) {
    s_springs.blend.target = 1;
    if (smoothTime > 0)
        s_springs.blend.smoothTime = smoothTime;
    else
        s_springs.blend.value = 1;
}

void PostProcBlendOut(f32 smoothTime) {
    s_springs.blend.target = 0;
    if (smoothTime > 0)
        s_springs.blend.smoothTime = smoothTime;
    else
        s_springs.blend.value = 0;
}

void PostProcSetBloomTarget(f32 amount) {
    // The first glide starts at the base, so the bloom doesn't jump even if the blend is already
    // full.
    SetTarget(s_springs.bloom, amount, s_springs.bloomBase, TARGET_BLOOM);
    s_springs.started |= TARGET_BLOOM;
}

void PostProcSetDistortionTarget(f32 amplitude, f32 frequency, f32 speed) {
    // A new wave swells from amplitude 0 and phase 0, with its frequency and speed in place from
    // the start; one under way keeps its phase.
    if (!(s_springs.started & TARGET_DISTORTION)) s_springs.phase = 0;
    SetTarget(s_springs.distortion, {amplitude, frequency, speed}, {0, frequency, speed}, TARGET_DISTORTION);
    s_springs.started |= TARGET_DISTORTION;
}

void PostProcSetMotionBlurTarget(f32 amount, f32 scale) {
    // The first amount is in place at once, so only the blend fades it in.
    SetTarget(s_springs.motionBlur, {amount, scale}, {amount, scale}, TARGET_MOTION_BLUR);
    s_springs.started |= TARGET_MOTION_BLUR;
}

void PostProcSetTintTarget(f32 amount, GrColor color, f32 saturation) {
    SetTarget(s_springs.tint, {amount, saturation}, {amount, saturation}, TARGET_TINT);
    SetTarget(s_springs.tintColor, ToVector(color), ToVector(color), TARGET_TINT);
    // Set after both calls, because the two springs share the bit.
    s_springs.started |= TARGET_TINT;
}

void PostProcSetBloomBase(f32 amount, bool addSmooth) {
    s_springs.bloomBase = amount;
    // Goes straight into the state, while the amount waits for the next PostProcUpdate.
    s_state.bloomAddSmooth = addSmooth;
}

void PostProcSetTintBase(f32 amount, GrColor color, f32 saturation) {
    s_springs.tintBase = {amount, saturation};
    s_springs.tintColorBase = ToVector(color);
}

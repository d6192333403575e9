#include "Model/MdlPose.h"

#include <emmintrin.h>

#include <algorithm>

#include "Graphics/GrTransform.h"
#include "Model/MdlLink.h"
#include "Model/MdlView.h"

namespace {

// ---- Four numbers at once ----

__m128 Load(const Coord4f& v) {
    return _mm_loadu_ps(&v.x);
}
__m128 Splat(f32 v) {
    return _mm_set1_ps(v);
}
template <int LANE>
__m128 Splat(__m128 v) {
    return _mm_shuffle_ps(v, v, _MM_SHUFFLE(LANE, LANE, LANE, LANE));
}
__m128 Mix(__m128 from, __m128 to, f32 fraction) {
    return _mm_add_ps(from, _mm_mul_ps(Splat(fraction), _mm_sub_ps(to, from)));
}
f32 Dot(__m128 a, __m128 b) {
    const __m128 products = _mm_mul_ps(a, b);
    const __m128 pairs = _mm_add_ps(products, _mm_movehl_ps(products, products));
    return _mm_cvtss_f32(_mm_add_ss(pairs, _mm_shuffle_ps(pairs, pairs, 1)));
}

// The rows of a GrMatrix.
struct Matrix {
    __m128 row[3];
    u32 flags;
};

Matrix Load(const GrMatrix& m) {
    return {{_mm_loadu_ps(m.m[0]), _mm_loadu_ps(m.m[1]), _mm_loadu_ps(m.m[2])}, m.flags};
}

void Store(const Matrix& matrix, GrMatrix* out) {
    for (u32 i = 0; i < 3; ++i)
        _mm_storeu_ps(out->m[i], matrix.row[i]);
    out->flags = matrix.flags;
}

Matrix Multiply(const Matrix& a, const Matrix& b) {
    const __m128 translation = _mm_castsi128_ps(_mm_set_epi32(-1, 0, 0, 0));
    Matrix result;
    for (u32 i = 0; i < 3; ++i) {
        const __m128 row = a.row[i];
        const __m128 sum = _mm_add_ps(_mm_mul_ps(Splat<0>(row), b.row[0]), _mm_mul_ps(Splat<1>(row), b.row[1]));
        result.row[i] = _mm_add_ps(_mm_add_ps(sum, _mm_mul_ps(Splat<2>(row), b.row[2])), _mm_and_ps(row, translation));
    }
    result.flags = a.flags | b.flags;
    return result;
}

// Moves what the matrix acts on by an offset (x, y, z, 0).
void Translate(Matrix* matrix, __m128 offset) {
    for (__m128& row : matrix->row)
        row = _mm_add_ps(row, _mm_set_ps(Dot(row, offset), 0, 0, 0));
}

// ---- Keys ----

// Where the time lies among the keys. `hint` is where it was last; time mostly goes on from there.
MdlKeyPlace Find(const i32* times, u32 count, i32 time, u16* hint) {
    if (count < 2 || times[0] >= time) return {0, 0};
    if (time >= times[count - 1]) return {count - 2, 1};
    u32 low = *hint;
    if (low + 1 >= count || times[low] > time)
        low = 0;
    else if (time >= times[low + 1])
        ++low;
    if (time >= times[low + 1]) {
        u32 high = count - 1;  // times[low] <= time < times[high]
        while (low + 1 < high) {
            const u32 middle = (low + high) / 2;
            (times[middle] <= time ? low : high) = middle;
        }
    }
    *hint = static_cast<u16>(low);
    const f32 way = static_cast<f32>(i64{times[low + 1]} - times[low]);
    return {low, static_cast<f32>(i64{time} - times[low]) / way};
}

__m128 Blend(__m128 a, __m128 b, f32 weight) {
    const f32 toB = Dot(a, b) < 0 ? -weight : weight;
    const __m128 sum = _mm_add_ps(_mm_mul_ps(Splat(1 - weight), a), _mm_mul_ps(Splat(toB), b));
    const f32 lengthSq = Dot(sum, sum);
    if (lengthSq > 1.1f || lengthSq < 0.9f) {
        if (!(lengthSq > 0)) return _mm_set_ps(1, 0, 0, 0);
        return _mm_div_ps(sum, Splat(std::sqrt(lengthSq)));
    }
    const f32 rest = 3 - lengthSq;  // two steps of Newton towards 1 / sqrt
    return _mm_mul_ps(sum, Splat(rest * (12 - lengthSq * rest * rest) * 0.0625f));
}

__m128 SampleVector(const MdlKeys& keys, i32 time, u16* hint) {
    const MdlKeyPlace place = Find(keys.times, keys.count, time, hint);
    const Coord4f* values = keys.Values() + place.index;
    return place.fraction ? Mix(Load(values[0]), Load(values[1]), place.fraction) : Load(values[0]);
}

__m128 SampleRotation(const MdlKeys& keys, i32 time, u16* hint) {
    const MdlKeyPlace place = Find(keys.times, keys.count, time, hint);
    const Coord4f* values = keys.Values() + place.index;
    return place.fraction ? Blend(Load(values[0]), Load(values[1]), place.fraction) : Load(values[0]);
}

__m128 LoadPoint(const Coord3f& point) {
    return _mm_set_ps(0, point.z, point.y, point.x);
}

Matrix FromRotation(__m128 rotation, __m128 position) {
    alignas(16) f32 q[4], p[4];
    _mm_store_ps(q, rotation);
    _mm_store_ps(p, position);
    const f32 x2 = q[0] + q[0], y2 = q[1] + q[1], z2 = q[2] + q[2];
    const f32 xx = q[0] * x2, yy = q[1] * y2, zz = q[2] * z2, xy = q[0] * y2, xz = q[0] * z2, yz = q[1] * z2;
    const f32 xw = q[3] * x2, yw = q[3] * y2, zw = q[3] * z2;
    return {{_mm_set_ps(p[0], xz - yw, xy + zw, 1 - yy - zz), _mm_set_ps(p[1], yz + xw, 1 - xx - zz, xy - zw),
             _mm_set_ps(p[2], 1 - xx - yy, yz - xw, xz + yw)},
            0};
}

// ---- Bones ----

struct BoneState {
    __m128 offset;  // from the pivot
    __m128 rotation, scale;
    bool isRotated, isScaled;
};

struct BoneHints {  // one for each channel
    u16 position = 0, rotation = 0, scale = 0;
};
static_assert(sizeof(BoneHints) == MODEL_BONE_HINTS * sizeof(u16));

BoneState Sample(const MdlGeoAnim& bone, i32 time, BoneHints* hints) {
    BoneState state = {_mm_setzero_ps(), _mm_set_ps(1, 0, 0, 0), Splat(1.0f), bone.rotation.count != 0,
                       bone.scale.count != 0};
    if (bone.position.count) state.offset = SampleVector(bone.position, time, &hints->position);
    if (state.isRotated) state.rotation = SampleRotation(bone.rotation, time, &hints->rotation);
    if (state.isScaled) state.scale = SampleVector(bone.scale, time, &hints->scale);
    return state;
}

BoneState Mix(const BoneState& from, const BoneState& to, f32 weight) {
    const bool isRotated = from.isRotated || to.isRotated;
    return {Mix(from.offset, to.offset, weight), isRotated ? Blend(from.rotation, to.rotation, weight) : from.rotation,
            Mix(from.scale, to.scale, weight), isRotated, from.isScaled || to.isScaled};
}

void FaceCamera(Matrix* matrix, bool isUpright) {
    GrMatrix current;
    Store(*matrix, &current);
    GrTransformPush(GR_TRANSFORM_WORLD);
    GrTransformLoad(GR_TRANSFORM_WORLD, current);
    GrTransformStrip(GR_TRANSFORM_WORLD, GR_STRIP_ROTATION);
    const MdlView& view = ModelGetView();
    const Coord4f* rows = isUpright ? view.uprightRows : view.facingRows;
    GrTransformMultAxes(GR_TRANSFORM_WORLD, rows[0], rows[1], rows[2]);
    *matrix = Load(*GrTransformGetCurrent(GR_TRANSFORM_WORLD));
    GrTransformPop(GR_TRANSFORM_WORLD);
}

void Apply(Matrix* matrix, const BoneState& state, const MdlGeoAnim& bone) {
    const __m128 position = _mm_add_ps(LoadPoint(bone.pivot), state.offset);
    const u32 flags = bone.flags;
    if (state.isRotated)
        *matrix = Multiply(*matrix, FromRotation(state.rotation, position));
    else
        Translate(matrix, position);
    if (flags & (MODEL_GEO_ANIM_FACES_CAMERA | MODEL_GEO_ANIM_FACES_CAMERA_UPRIGHT))
        FaceCamera(matrix, flags & MODEL_GEO_ANIM_FACES_CAMERA_UPRIGHT);
    if (state.isScaled) {
        const __m128 one = _mm_set_ps(1, 0, 0, 0), axes = _mm_castsi128_ps(_mm_set_epi32(0, -1, -1, -1));
        const __m128 factor = _mm_or_ps(_mm_and_ps(state.scale, axes), one);
        for (__m128& row : matrix->row)
            row = _mm_mul_ps(row, factor);
        alignas(16) f32 scale[4];
        _mm_store_ps(scale, factor);
        const bool isEven = scale[0] == scale[1] && scale[0] == scale[2];
        matrix->flags |= isEven ? GR_MATRIX_SCALED : GR_MATRIX_SCALED | GR_MATRIX_NON_UNIFORM_SCALE;
    }
}

void PlaceLight(const CModel* model, u32 index, const Matrix& matrix) {
    if (index >= model->m_lights.size()) return;
    GrMatrix current;
    Store(matrix, &current);
    GrTransformPush(GR_TRANSFORM_WORLD);
    GrTransformLoad(GR_TRANSFORM_WORLD, current);
    const MdlFileLight& light = model->m_geom->m_lights[index];
    if (light.type == 1)
        GrLightSetDirection(model->m_lights[index], light.vector);
    else
        GrLightSetPosition(model->m_lights[index], light.vector);
    GrTransformPop(GR_TRANSFORM_WORLD);
}

// ---- Texture animations ----

Coord3f ToPoint(__m128 v) {
    alignas(16) f32 out[4];
    _mm_store_ps(out, v);
    return {out[0], out[1], out[2]};
}

void PoseTextures(const CModel* model, f32 weight) {
    constexpr EGrTransform stack = GR_TRANSFORM_TEXTURE;
    const std::vector<MdlUvAnim>& anims = model->m_skel->m_uvAnims;
    if (anims.empty()) return;
    GrTransformPush(stack);
    for (u32 i = 0; i < anims.size(); ++i) {
        const MdlUvAnim& anim = anims[i];
        const MdlKeys &moves = anim.translation, &scales = anim.scale;
        u16 hint = 0;
        Coord3f offset = anim.offset, scale = {1, 1, 1};
        const auto add = [&](i32 time, f32 part) {
            if (moves.count) offset += ToPoint(SampleVector(moves, time, &hint)) * part;
            if (scales.count) scale += (ToPoint(SampleVector(scales, time, &hint)) - Coord3f{1, 1, 1}) * part;
        };
        if (anim.flags & MODEL_UV_ANIM_FREE_RUNNING) {
            const i32 period = std::max(moves.count ? moves.times[moves.count - 1] : 0,
                                        scales.count ? scales.times[scales.count - 1] : 0);
            add(period > 0 ? static_cast<i32>(static_cast<u32>(ModelGetClock()) % period) : 0, 1);
        } else if (weight >= 1) {
            add(model->m_main.time, 1 - weight);
            add(model->m_blend.time, weight);
        } else {
            add(model->m_main.time, 1);
        }
        GrTransformLoadIdentity(stack);
        GrTransformTranslate(stack, offset);
        if (scales.count) GrTransformScale3(stack, scale);
        GrTransformTranslate(stack, {-0.5f, -0.5f, 0});
        if (anim.flags & MODEL_UV_ANIM_GENERATED) {
            GrTransformTranslate(stack, {0.5f, 0.5f, 0});
            GrTransformScale3(stack, {0.5f, -0.5f, 1});
        }
        GrModelSetTextureTransform(model->m_grModel, i);
    }
    GrTransformPop(stack);
}

template <class V, class Mix>
auto Evaluate(std::span<const i32> times, std::span<const V> values, i32 time, Mix mix) {
    if (times.empty()) return decltype(mix(V(), V(), 0.0f)){};
    const MdlKeyPlace place = MdlFindKey(times, time);
    return mix(values[place.index], values[place.index + (place.fraction != 0)], place.fraction);
}

f32 MixNumbers(f32 from, f32 to, f32 fraction) {
    return from + fraction * (to - from);
}

u8 MixBytes(u32 from, u32 to, f32 fraction) {
    return static_cast<u8>(MixNumbers(static_cast<f32>(from & 0xFF), static_cast<f32>(to & 0xFF), fraction));
}

}  // namespace

// ---- Tracks ----

MdlKeyPlace MdlFindKey(std::span<const i32> times, i32 time) {
    u16 hint = 0;
    return Find(times.data(), static_cast<u32>(times.size()), time, &hint);
}

u32 MdlCountSteps(std::span<const i32> times, i32 time) {
    return static_cast<u32>(std::upper_bound(times.begin(), times.end(), time) - times.begin());
}

f32 MdlEvaluate(std::span<const i32> times, std::span<const f32> values, i32 time) {
    return Evaluate(times, values, time, MixNumbers);
}

f32 MdlEvaluate(std::span<const i32> times, std::span<const u8> values, i32 time) {
    return Evaluate(times, values, time,
                    [](u8 from, u8 to, f32 fraction) { return static_cast<f32>(MixBytes(from, to, fraction)) / 255; });
}

GrRgb MdlEvaluate(std::span<const i32> times, std::span<const GrRgb> values, i32 time) {
    return Evaluate(times, values, time, [](GrRgb a, GrRgb b, f32 f) {
        return GrRgb{MixBytes(a.red, b.red, f), MixBytes(a.green, b.green, f), MixBytes(a.blue, b.blue, f)};
    });
}

Coord4f MdlEvaluate(std::span<const i32> times, std::span<const Coord4f> values, i32 time) {
    return Evaluate(times, values, time, [](const Coord4f& a, const Coord4f& b, f32 f) {
        Coord4f result;
        _mm_storeu_ps(&result.x, Mix(Load(a), Load(b), f));
        return result;
    });
}

GrColor MdlEvaluateColor(const TMdlTrack<GrColor>& track, i32 time, f32 opacity) {
    return Evaluate(std::span(track.times), std::span(track.values), time, [&](GrColor a, GrColor b, f32 f) {
        const f32 alpha = opacity * MixNumbers(static_cast<f32>(a >> 24), static_cast<f32>(b >> 24), f);
        return GrColorMake(MixBytes(a >> 16, b >> 16, f), MixBytes(a >> 8, b >> 8, f), MixBytes(a, b, f),
                           static_cast<u32>(alpha));
    });
}

// ---- Rotations ----

Coord4f MdlBlendRotations(const Coord4f& a, const Coord4f& b, f32 weight) {
    Coord4f result;
    _mm_storeu_ps(&result.x, Blend(Load(a), Load(b), weight));
    return result;
}

GrMatrix MdlRotationMatrix(const Coord4f& rotation, const Coord3f& position) {
    GrMatrix result;
    Store(FromRotation(Load(rotation), LoadPoint(position)), &result);
    return result;
}

// ---- The pose ----

const CModelSkeleton* ModelGetAnimationSet(const CModelSkeleton* skeleton, const MdlSequence* sequence) {
    return sequence->animationSet ? skeleton->m_lineage[sequence->animationSet - 1] : skeleton;
}

u32 ModelCountTransforms(const CModelSkeleton* skeleton) {
    return static_cast<u32>(
        std::count_if(skeleton->m_geoAnims.begin(), skeleton->m_geoAnims.end(),
                      [](const MdlGeoAnim& b) { return !(b.flags & MODEL_GEO_ANIM_NO_TRANSFORM); }));
}

void ModelPose(CModel* model, f32 weight, const GrMatrix& world) {
    const std::vector<MdlGeoAnim>& bones = model->m_skel->m_geoAnims;
    const u32 boneCount = static_cast<u32>(bones.size());
    const MdlGeoAnim* bonesA = ModelGetAnimationSet(model->m_skel, model->m_main.sequence)->m_geoAnims.data();
    const MdlGeoAnim* bonesB =
        weight ? ModelGetAnimationSet(model->m_skel, model->m_blend.sequence)->m_geoAnims.data() : nullptr;
    model->m_keyHints.resize(2 * MODEL_BONE_HINTS * boneCount);
    BoneHints* hintsA = reinterpret_cast<BoneHints*>(model->m_keyHints.data());
    BoneHints* hintsB = hintsA + boneCount;

    // The matrices of the current bone and of those that it hangs from.
    static std::vector<Matrix> s_path;
    static std::vector<GrMatrix> s_points;  // of the bones of the action points
    if (s_path.size() <= boneCount) s_path.resize(boneCount + 1);
    s_points.resize(model->m_actionPoints.size());
    s_path[0] = Load(world);
    u32 depth = 0, pointCount = 0, lightCount = 0;

    const std::span<GrMatrix> transforms = GrModelWriteTransforms(model->m_grModel, model->m_transformCount);
    GrMatrix* transform = transforms.data();
    const MdlDeformerEntry* deformer = model->m_deformers.data();
    const MdlDeformerEntry* const deformerEnd = deformer + model->m_deformers.size();
    for (u32 i = 0; i < boneCount; ++i) {
        const u32 flags = bones[i].flags;
        const MdlGeoAnim& bone = bonesA[i];
        depth -= std::min(flags & MODEL_GEO_ANIM_POP_MASK, depth);
        Matrix& matrix = s_path[depth + 1] = s_path[depth];
        ++depth;
        const BoneState state = Sample(bone, model->m_main.time, hintsA + i);
        if (deformer != deformerEnd && deformer->bone == i) [[unlikely]] {
            for (; deformer != deformerEnd && deformer->bone == i; ++deformer) {
                const CModelSkeleton* set = ModelGetAnimationSet(model->m_skel, deformer->slot.sequence);
                BoneHints hints;
                const BoneState other = Sample(set->m_geoAnims[i], deformer->slot.time, &hints);
                Apply(&matrix, Mix(state, other, deformer->weight), bone);
            }
        } else if (bonesB) {
            Apply(&matrix, Mix(state, Sample(bonesB[i], model->m_blend.time, hintsB + i), weight), bone);
        } else {
            Apply(&matrix, state, bone);
        }
        if (flags & MODEL_GEO_ANIM_LIGHT) PlaceLight(model, lightCount++, matrix);
        for (u32 points = flags >> MODEL_GEO_ANIM_ACTION_POINT_SHIFT & MODEL_GEO_ANIM_ACTION_POINT_MASK;
             points && pointCount < s_points.size(); --points)
            Store(matrix, &s_points[pointCount++]);

        Translate(&matrix, LoadPoint(-bone.pivot));
        if (!(flags & MODEL_GEO_ANIM_NO_TRANSFORM)) Store(matrix, transform++);
    }
    if (model->m_grEffectModel && model->m_flags & MODEL_FLAG_POSE_EFFECT_MODEL)
        std::copy(transforms.begin(), transforms.end(),
                  GrModelWriteTransforms(model->m_grEffectModel, model->m_transformCount).begin());
    ModelPlaceActionPoints(model, std::span(s_points).first(pointCount));
    PoseTextures(model, weight);
}

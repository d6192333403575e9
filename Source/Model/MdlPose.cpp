#include "Model/MdlPose.h"

#include <emmintrin.h>

#include <algorithm>

#include "Graphics/GrTransform.h"
#include "Model/MdlLink.h"
#include "Model/MdlView.h"

namespace {

// ---- Four numbers at once ----

using F32x4 = __m128;  // operators work on each of them

F32x4 Load(const Coord4f& v) {
    return _mm_loadu_ps(&v.x);
}
F32x4 Load(const Coord3f& v) {
    return F32x4{v.x, v.y, v.z, 0};
}
template <int X, int Y, int Z, int W = 3>
F32x4 Shuffle(F32x4 v) {
    return _mm_shuffle_ps(v, v, _MM_SHUFFLE(W, Z, Y, X));
}
F32x4 Mix(F32x4 from, F32x4 to, f32 fraction) {
    return from + fraction * (to - from);
}
f32 Dot(F32x4 a, F32x4 b) {
    const F32x4 products = a * b, pairs = products + _mm_movehl_ps(products, products);
    return pairs[0] + pairs[1];
}

// Columns: where the axes go, and the translation. Their fourth numbers are 0.
struct Matrix {
    F32x4 x, y, z, move;
    u32 flags;
};

F32x4 Rotate(const Matrix& m, F32x4 v) {
    return Shuffle<0, 0, 0, 0>(v) * m.x + Shuffle<1, 1, 1, 1>(v) * m.y + Shuffle<2, 2, 2, 2>(v) * m.z;
}

Matrix Load(const GrMatrix& m) {
    Matrix result = {_mm_loadu_ps(m.m[0]), _mm_loadu_ps(m.m[1]), _mm_loadu_ps(m.m[2]), F32x4{}, m.flags};
    _MM_TRANSPOSE4_PS(result.x, result.y, result.z, result.move);
    return result;
}

void Store(const Matrix& matrix, GrMatrix* out) {
    F32x4 row0 = matrix.x, row1 = matrix.y, row2 = matrix.z, row3 = matrix.move;
    _MM_TRANSPOSE4_PS(row0, row1, row2, row3);
    _mm_storeu_ps(out->m[0], row0);
    _mm_storeu_ps(out->m[1], row1);
    _mm_storeu_ps(out->m[2], row2);
    out->flags = matrix.flags;
}

Matrix FromRotation(F32x4 q, F32x4 move) {
    const F32x4 twice = q + q;
    const auto column = [](F32x4 a, F32x4 b, F32x4 c, F32x4 d) { return a * b + c * d; };
    const F32x4 x = column(Shuffle<1, 0, 0>(q) * F32x4{-1, 1, 1, 0}, Shuffle<1, 1, 2>(twice),
                           Shuffle<2, 3, 3>(q) * F32x4{-1, -1, 1, 0}, Shuffle<2, 2, 1>(twice));
    const F32x4 y = column(Shuffle<0, 0, 1>(q) * F32x4{1, -1, 1, 0}, Shuffle<1, 0, 2>(twice),
                           Shuffle<3, 2, 3>(q) * F32x4{1, -1, -1, 0}, Shuffle<2, 2, 0>(twice));
    const F32x4 z = column(Shuffle<0, 1, 0>(q) * F32x4{1, 1, -1, 0}, Shuffle<2, 2, 0>(twice),
                           Shuffle<3, 3, 1>(q) * F32x4{-1, 1, -1, 0}, Shuffle<1, 0, 1>(twice));
    return {x + F32x4{1, 0, 0, 0}, y + F32x4{0, 1, 0, 0}, z + F32x4{0, 0, 1, 0}, move, 0};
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

F32x4 Blend(F32x4 a, F32x4 b, f32 weight) {
    const F32x4 sum = (1 - weight) * a + (Dot(a, b) < 0 ? -weight : weight) * b;
    const f32 lengthSq = Dot(sum, sum);
    if (lengthSq > 1.1f || lengthSq < 0.9f) {
        if (!(lengthSq > 0)) return F32x4{0, 0, 0, 1};
        return sum / std::sqrt(lengthSq);
    }
    const f32 rest = 3 - lengthSq;  // two steps of Newton towards 1 / sqrt
    return sum * (rest * (12 - lengthSq * rest * rest) * 0.0625f);
}

F32x4 SampleVector(const MdlKeys& keys, i32 time, u16* hint) {
    const MdlKeyPlace place = Find(keys.times, keys.count, time, hint);
    const Coord4f* values = keys.Values() + place.index;
    return place.fraction ? Mix(Load(values[0]), Load(values[1]), place.fraction) : Load(values[0]);
}

F32x4 SampleRotation(const MdlKeys& keys, i32 time, u16* hint) {
    const MdlKeyPlace place = Find(keys.times, keys.count, time, hint);
    const Coord4f* values = keys.Values() + place.index;
    return place.fraction ? Blend(Load(values[0]), Load(values[1]), place.fraction) : Load(values[0]);
}

// ---- Bones ----

// How a bone stands on its parent.
struct BoneState {
    F32x4 offset;  // from the pivot
    F32x4 rotation, scale;
    bool isRotated, isScaled;
};

struct BoneHints {  // one for each channel
    u16 position = 0, rotation = 0, scale = 0;
};
static_assert(sizeof(BoneHints) == MODEL_BONE_HINTS * sizeof(u16));

BoneState Sample(const MdlGeoAnim& bone, i32 time, BoneHints* hints) {
    BoneState state = {F32x4{}, F32x4{0, 0, 0, 1}, F32x4{1, 1, 1, 0}, bone.rotation.count != 0, bone.scale.count != 0};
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
    matrix->move += Rotate(*matrix, Load(bone.pivot) + state.offset);
    if (state.isRotated) {
        const Matrix turn = FromRotation(state.rotation, F32x4{});
        const F32x4 x = Rotate(*matrix, turn.x), y = Rotate(*matrix, turn.y), z = Rotate(*matrix, turn.z);
        matrix->x = x;
        matrix->y = y;
        matrix->z = z;
    }
    if (bone.flags & (MODEL_GEO_ANIM_FACES_CAMERA | MODEL_GEO_ANIM_FACES_CAMERA_UPRIGHT)) [[unlikely]]
        FaceCamera(matrix, bone.flags & MODEL_GEO_ANIM_FACES_CAMERA_UPRIGHT);
    if (state.isScaled) {
        matrix->x *= state.scale[0];
        matrix->y *= state.scale[1];
        matrix->z *= state.scale[2];
        const bool isEven = state.scale[0] == state.scale[1] && state.scale[0] == state.scale[2];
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
    if (light.type == MODEL_LIGHT_DIRECTIONAL)
        GrLightSetDirection(model->m_lights[index], light.vector);
    else
        GrLightSetPosition(model->m_lights[index], light.vector);
    GrTransformPop(GR_TRANSFORM_WORLD);
}

// ---- Texture animations ----

Coord3f ToPoint(F32x4 v) {
    return {v[0], v[1], v[2]};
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
    Store(FromRotation(Load(rotation), Load(position)), &result);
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

        matrix.move -= Rotate(matrix, Load(bone.pivot));
        if (!(flags & MODEL_GEO_ANIM_NO_TRANSFORM)) Store(matrix, transform++);
    }
    if (const HGrModel display = model->m_grEffectModel) {
        if (model->m_flags & MODEL_FLAG_POSE_EFFECT_MODEL)
            std::copy(transforms.begin(), transforms.end(),
                      GrModelWriteTransforms(display, model->m_transformCount).begin());
        else
            GrModelWriteTransforms(display, 1)[0] = world;
    }
    ModelPlaceActionPoints(model, std::span(s_points).first(pointCount));
    PoseTextures(model, weight);
}

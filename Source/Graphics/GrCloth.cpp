#include "Graphics/GrCloth.h"

#include "Base/Math.h"
#include "Base/Prop.h"
#include "Graphics/GrFvf.h"
#include "Graphics/GrTransform.h"
#include "Graphics/ModelInternal.h"

namespace {

constexpr f32 MAX_STEP = 1 / 30.0f;
constexpr f32 JUMP = 200;  // farther within a step moves no cloth, but puts it somewhere else
constexpr f32 MIN_LENGTH = 1e-6f;

struct ClothEdge {
    u16 a, b;
    f32 length;
};

struct ClothKeepOut {
    u32 kind, transform;
    Coord3f point;
    Coord4f shape;
};

struct ClothSoftVertex {  // between three others
    f32 weights[3];
    u16 corners[3];
};

class CGrCloth final : public CGrDynBase {
public:
    CGrCloth(u32 fvf, u32 vertexCount, u32 lockCount, u32 transform)
        : CGrDynBase(transform),
          m_fvf(fvf | GR_FVF_NORMAL),
          m_stride(GrFvfGetStride(m_fvf)),
          m_vertexCount(vertexCount),
          m_lockCount(lockCount) {}

    u32 GetFvf() const override { return m_fvf; }
    u32 GetVertexCount() const override { return m_vertexCount; }
    u32 GetIndexCount() const override { return m_indices.Count(); }
    void Fill(u32 vertexCount, void* vertices, u32 fvf, u32 indexCount, u16* indices, const GrMatrix& world,
              const GrMatrix& view, bool* worldSpace, u32 drawFlags) override;
    void Simulate(f32 seconds, u32 rigidness, const CGrModel& model, const Coord3f& acceleration);

    const u32 m_fvf, m_stride;
    const u32 m_vertexCount, m_lockCount;
    TArray<u8> m_vertices;  // as they are drawn, in the space of the cloth's transform
    TArray<u16> m_indices;
    TArray<Coord3f> m_rest;  // where the vertices are on the resting model
    TArray<u32> m_lockWords;
    TArray<GrGroup> m_bones;  // by group
    TArray<ClothEdge> m_edges[2];
    TArray<ClothSoftVertex> m_softVertices;  // the last vertices; empty: there is no reduced level
    TArray<ClothKeepOut> m_keepOuts;
    TArray<f32> m_softLocks;  // of the vertices behind the locked ones
    bool m_lowDetail = false;

private:
    void FindBones(const CGrModel& model);
    Coord3f GetBonePlace(u32 vertex) const {
        const u32 group = vertex < m_lockWords.Count() ? m_lockWords.Data()[vertex] : 0;
        return GrMatrixTransformPoint(m_boneMatrices.Data()[group], m_rest.Data()[vertex]);
    }
    void KeepLengths(const TArray<ClothEdge>& edges);
    void KeepOut(const CGrModel& model, u32 count);
    void WriteVertices(const GrMatrix& world);

    TArray<GrMatrix> m_boneMatrices;
    TArray<Coord3f> m_now, m_before;  // in the world, and one step ago
    f32 m_lastStep = 0;               // seconds; 0: there was none
};

void CGrCloth::Fill(u32 vertexCount, void* vertices, u32 fvf, u32 indexCount, u16* indices, const GrMatrix&,
                    const GrMatrix&, bool* worldSpace, u32) {
    ASSERT(vertexCount == m_vertexCount);
    ASSERT(indexCount == m_indices.Count());
    ASSERT(fvf == m_fvf);
    std::memcpy(vertices, m_vertices.Data(), m_vertices.Count());
    std::copy(m_indices.begin(), m_indices.end(), indices);
    *worldSpace = false;
}

// The matrix of each group: the mean of its bones.
void CGrCloth::FindBones(const CGrModel& model) {
    m_boneMatrices.SetCount(m_bones.Count());
    for (u32 i = 0; i < m_bones.Count(); ++i)
        m_boneMatrices[i] = model.GetGroupMatrix(m_bones[i]);
}

void CGrCloth::KeepLengths(const TArray<ClothEdge>& edges) {
    for (const ClothEdge& edge : edges) {
        Coord3f &a = m_now.Data()[edge.a], &b = m_now.Data()[edge.b];
        const Coord3f way = b - a;
        const f32 length = MathLength(way);
        if (length < MIN_LENGTH) continue;
        const bool isALocked = edge.a < m_lockCount, isBLocked = edge.b < m_lockCount;
        const Coord3f excess = way * ((length - edge.length) / length * (isALocked || isBLocked ? 1.0f : 0.5f));
        if (!isALocked) a += excess;
        if (!isBLocked) b += -excess;
    }
}

void CGrCloth::KeepOut(const CGrModel& model, u32 count) {
    for (const ClothKeepOut& keepOut : m_keepOuts) {
        const GrMatrix& bone = model.GetWorldTransform(keepOut.transform);
        const Coord3f start = GrMatrixTransformPoint(bone, keepOut.point);
        const Coord3f shape = GrMatrixRotateVector(bone, {keepOut.shape.x, keepOut.shape.y, keepOut.shape.z});
        const f32 radius = keepOut.shape.w;
        for (u32 i = m_lockCount; i < count; ++i) {
            Coord3f& vertex = m_now.Data()[i];
            if (keepOut.kind == GR_CLOTH_KEEP_OUT_PLANE) {
                const f32 height = MathDot(vertex - start, shape);
                if (height < 0) vertex += shape * (-height / std::max(MathDot(shape, shape), MIN_LENGTH));
                continue;
            }
            const Coord3f way = vertex - MathClosestPointOnSegment(vertex, start, start + shape);
            const f32 distance = MathLength(way);
            if (distance < radius && distance > MIN_LENGTH) vertex += way * (radius / distance - 1);
        }
    }
}

void CGrCloth::Simulate(f32 seconds, u32 rigidness, const CGrModel& model, const Coord3f& acceleration) {
    FindBones(model);
    const Coord3f anchor = GetBonePlace(0);
    if (!m_lastStep || MathDot(m_now[0] - anchor, m_now[0] - anchor) > JUMP * JUMP) {
        m_now.SetCount(m_vertexCount);
        for (u32 i = 0; i < m_vertexCount; ++i)
            m_now[i] = GetBonePlace(i);
        m_before.Assign(m_now.Span());
        m_lastStep = MAX_STEP;
    }
    const f32 step = std::min(seconds, MAX_STEP);
    const bool isReduced = m_lowDetail && m_softVertices.Count();
    const u32 count = isReduced ? m_vertexCount - m_softVertices.Count() : m_vertexCount;
    if (step > 0) {
        // What moves goes on, and loses its speed within about a second.
        const f32 kept = step / m_lastStep * (1 - step);
        for (u32 i = 0; i < count; ++i) {
            const Coord3f now = m_now.Data()[i];
            m_now.Data()[i] = i < m_lockCount ? GetBonePlace(i)
                                              : now + (now - m_before.Data()[i]) * kept + acceleration * (step * step);
            m_before.Data()[i] = now;
        }
        for (u32 i = 0; i < rigidness; ++i)
            KeepLengths(m_edges[isReduced]);
        for (u32 i = m_lockCount; i < std::min(count, m_lockCount + m_softLocks.Count()); ++i)
            m_now.Data()[i] += (GetBonePlace(i) - m_now.Data()[i]) * m_softLocks.Data()[i - m_lockCount];
        KeepOut(model, count);
        m_lastStep = step;
    }
    for (u32 i = count; i < m_vertexCount; ++i) {
        const ClothSoftVertex& soft = m_softVertices[i - count];
        const auto place = [&](const TArray<Coord3f>& points) {
            return points[soft.corners[0]] * soft.weights[0] + points[soft.corners[1]] * soft.weights[1] +
                   points[soft.corners[2]] * soft.weights[2];
        };
        m_now[i] = place(m_now);
        m_before[i] = place(m_before);
    }
    WriteVertices(model.GetWorldTransform(GetGroups()[0].transforms[0]));
}

// Back into the space of the transform, with the normals of the triangles around.
void CGrCloth::WriteVertices(const GrMatrix& world) {
    const GrMatrix toLocal = GrMatrixInverse(world);
    static TArray<Coord3f> s_normals;
    s_normals.SetCount(m_vertexCount);
    s_normals.Zero(0, m_vertexCount);
    for (u32 i = 0; i + 2 < m_indices.Count(); i += 3) {
        const u16* corner = m_indices.Data() + i;
        const Coord3f &a = m_now.Data()[corner[0]], &b = m_now.Data()[corner[1]], &c = m_now.Data()[corner[2]];
        const Coord3f normal = MathCross(b - a, c - a);
        for (u32 j = 0; j < 3; ++j)
            s_normals.Data()[corner[j]] += normal;
    }
    GrBounds bounds = GR_BOUNDS_EMPTY;
    for (u32 i = 0; i < m_vertexCount; ++i) {
        const Coord3f vertex[2] = {GrMatrixTransformPoint(toLocal, m_now.Data()[i]),
                                   MathNormalize(GrMatrixRotateVector(toLocal, s_normals.Data()[i]))};
        std::memcpy(m_vertices.Data() + std::size_t{i} * m_stride, vertex, sizeof vertex);
        bounds.Add(vertex[0]);
    }
    SetBounds(bounds.minimum, bounds.maximum);
}

CGrCloth* FromHandle(HGrCloth cloth) {
    return GrIdFromHandle<CGrCloth>(cloth, GR_KEY_GEOMETRY, DDI_ID_DYNASET);
}

}  // namespace

HGrCloth GrClothCreate(u32 texCoordSets, u32 vertexCount, const void* vertices, u32 indexCount, const u16* indices,
                       u32 lockCount, const u32* lockWords, u32 groupCount, const u32* groupSizes, u32 transformCount,
                       const u32* transforms, u32 flags) {
    ASSERT(PropIsInteractive());
    ASSERT(texCoordSets <= 8 && vertexCount && lockCount <= vertexCount);
    const u32 fvf = GR_FVF_POSITION | GR_FVF_TEXCOORDS(texCoordSets);
    CGrCloth* cloth = new CGrCloth(fvf, vertexCount, lockCount, transformCount ? transforms[0] : 0);
    const HGrCloth handle = HandleCreate<HGrCloth>(cloth, "HGrCloth", GR_KEY_GEOMETRY);
    cloth->m_rest.SetCount(vertexCount);
    GrFvfConvert(cloth->m_rest.Data(), GR_FVF_POSITION, vertices, fvf, vertexCount, nullptr);
    cloth->m_vertices.SetCount(vertexCount * cloth->m_stride);
    GrFvfConvert(cloth->m_vertices.Data(), cloth->m_fvf, vertices, fvf, vertexCount, nullptr);
    cloth->m_indices.Assign(indices, indexCount);
    for (u16 index : cloth->m_indices)
        ASSERT(index < vertexCount);

    const u32* const end = transforms + transformCount;
    for (u32 i = 0; i < groupCount; ++i) {
        GrGroup group;
        group.transformCount = groupSizes[i];
        ASSERT(group.transformCount && group.transformCount <= arrsize(group.transforms));
        ASSERT(group.transformCount <= end - transforms);
        std::copy_n(transforms, group.transformCount, group.transforms);
        transforms += group.transformCount;
        cloth->m_bones.Add(group);
    }
    if (!groupCount) cloth->m_bones.Add(cloth->GetGroups()[0]);
    cloth->m_lockWords.Assign(lockWords, flags & GR_CLOTH_LOCK_ALL ? vertexCount : lockCount);
    for (u32 group : cloth->m_lockWords)
        ASSERT(group < cloth->m_bones.Count());
    return handle;
}

void GrClothSetEdges(HGrCloth cloth, u32 list, u32 edgeCount, const u16* vertexPairs, const f32* restLengths) {
    ASSERT(list <= GR_CLOTH_EDGES_REDUCED);
    CGrCloth* ptr = FromHandle(cloth);
    ptr->m_edges[list].Truncate(0);
    for (u32 i = 0; i < edgeCount; ++i) {
        const ClothEdge edge = {vertexPairs[2 * i], vertexPairs[2 * i + 1], restLengths[i]};
        ASSERT(edge.a < ptr->m_vertexCount && edge.b < ptr->m_vertexCount);
        ptr->m_edges[list].Add(edge);
    }
}

void GrClothSetReducedLevel(HGrCloth cloth, u32 firstSoftVertex, u32, const u16*, const f32* weights,
                            const u16* corners) {
    CGrCloth* ptr = FromHandle(cloth);
    ASSERT(firstSoftVertex >= ptr->m_lockCount && firstSoftVertex <= ptr->m_vertexCount);
    ptr->m_softVertices.SetCount(ptr->m_vertexCount - firstSoftVertex);
    for (ClothSoftVertex& vertex : ptr->m_softVertices)
        for (u32 i = 0; i < 3; ++i) {
            vertex.weights[i] = *weights++;
            vertex.corners[i] = *corners++;
            ASSERT(vertex.corners[i] < firstSoftVertex);
        }
}

void GrClothAddConstraint(HGrCloth cloth, u32 kind, u32 transform, const Coord3f& point, const Coord4f& shape) {
    FromHandle(cloth)->m_keepOuts.Add({kind, transform, point, shape});
}

void GrClothSetSoftLocks(HGrCloth cloth, u32 count, const f32* weights) {
    FromHandle(cloth)->m_softLocks.Assign(weights, count);
}

void GrClothSimulate(HGrCloth cloth, f32 seconds, u32 rigidness, HGrModel model, u32 submodel, const Coord3f& force,
                     f32 mass) {
    CGrCloth* ptr = FromHandle(cloth);
    CGrModel* modelPtr = GrModelFromHandle(model);
    ptr->Simulate(seconds, rigidness, *modelPtr, force * (1 / mass));
    if (GrModelGetSubmodelGeometry(model, submodel) != ptr) modelPtr->SetGeometry(submodel, ptr);
}

void GrClothSetLowDetail(HGrCloth cloth, bool lowDetail) {
    FromHandle(cloth)->m_lowDetail = lowDetail;
}

/*
 * Joins the meshes of each combo into one vertex buffer with one set of indices. ComboJoinVertices
 * comes first: CSeams::AddMesh takes in every mesh, noting seams and used bones, then Join settles
 * the groups of the seam vertices, and at last the vertices are laid out by group. ComboWriteMesh
 * hands the result to an MdlMesh. The remaps tie this together: they lead from a mesh's vertex to
 * combo.vertices and, after the layout, to its place in the output.
 */
#include <algorithm>
#include <unordered_map>

#include "Base/Log.h"
#include "Graphics/GrFvf.h"
#include "Model/MdlCombineInternal.h"
#include "Model/MdlFvf.h"

// Where two parts meet, their vertices carry the same key. They become one place with one normal that follows the bones
// of all of them; within a combo they are even one vertex, unless the texture changes there.

namespace {

constexpr u32 NORMAL_OFFSET = 16, GROUP_OFFSET = 12;  // of the only layout that can be combined

struct Seam {
    Coord3f position, normal;  // those of the first part
    struct Place {
        u32 combo;
        u32 vertex;
    };
    std::vector<Place> places;                 // vertices of the output
    std::vector<std::vector<u32>> transforms;  // of every vertex that lies there
};

const u8* GetVertex(const Combo& combo, const ComboVertex& vertex) {
    return combo.meshes[vertex.mesh]->vertices.data() + std::size_t{vertex.vertex} * GrFvfGetStride(combo.fvf);
}

void MarkUsed(ComboSet* set, const std::vector<u32>& transforms) {
    for (const u32 transform : transforms)
        set->bones[transform].isUsed = true;
}

// The bones that vertices at a seam follow together; too many are left out.
std::vector<u32> GetSeamTransforms(const ComboSet& set, const Seam& seam) {
    // Only bones already marked as used can enter, so the result depends on what MarkUsed has seen
    // so far. It may come out empty; Join handles that case.
    std::vector<u32> common;
    for (const std::vector<u32>& transforms : seam.transforms)
        for (const u32 transform : transforms) {
            if (!set.bones[transform].isUsed || std::ranges::count(common, transform)) continue;
            if (common.size() == MAX_TRANSFORM_IDS)
                LogMsg(LOG_ERROR, "too many seam groups for combine");
            else
                common.push_back(transform);
        }
    return common;
}

class CSeams {
public:
    explicit CSeams(ComboSet* set) : m_set(set) {}
    void AddMesh(u32 comboIndex, u32 meshIndex);
    void Join();
    std::vector<Seam> m_seams;

private:
    // The vertex of the output that will do for this one; -1: it becomes one itself.
    i32 FindVertex(const Seam& seam, u32 comboIndex, const ComboVertex& vertex) const;

    ComboSet* const m_set;
    std::unordered_map<u64, u32> m_byKey;
};

// Compares the source bytes of both vertices, since nothing is written to the output yet. Without
// texture coordinates the key alone decides.
i32 CSeams::FindVertex(const Seam& seam, u32 comboIndex, const ComboVertex& vertex) const {
    const Combo& combo = m_set->combos[comboIndex];
    for (const Seam::Place& place : seam.places) {
        if (place.combo != comboIndex) continue;
        const u8 *a = GetVertex(combo, combo.vertices[place.vertex]), *b = GetVertex(combo, vertex);
        if (!(combo.fvf & GR_FVF_TEXCOORD_MASK) || ModelFvfTexCoordsEqual(combo.fvf, GrFvfGetStride(combo.fvf), a, b))
            return static_cast<i32>(place.vertex);
    }
    return -1;
}

void CSeams::AddMesh(u32 comboIndex, u32 meshIndex) {
    Combo& combo = m_set->combos[comboIndex];
    const MdlMesh& mesh = *combo.meshes[meshIndex];
    std::vector<u32> groups;
    // The groups of a mesh lie one after the other: with sizes 1 and 2, group 0 takes transform 0
    // and group 1 takes transforms 1 and 2. All are looked up before the loop over the vertices,
    // which holds references into combo.groups that another FindGroup could leave dangling.
    for (u32 group = 0, first = 0; group < mesh.groupSizes.size(); first += mesh.groupSizes[group++])
        groups.push_back(combo.FindGroup({&mesh.transforms[first], &mesh.transforms[first] + mesh.groupSizes[group]}));
    // -1 marks a vertex that lies at no seam. If a vertex is locked twice, the later entry counts.
    std::vector<i32> seamOf(mesh.vertexCount, -1);
    for (i32 i = 0; i < static_cast<i32>(mesh.lockedVertices.size()); ++i)
        if (mesh.lockedVertices[i].vertex < mesh.vertexCount) seamOf[mesh.lockedVertices[i].vertex] = i;

    std::vector<u32>& remap = combo.remaps.emplace_back();
    for (u32 i = 0; i < mesh.vertexCount; ++i) {
        ComboVertex vertex = {meshIndex, i, 0, -1};
        const u8* const source = GetVertex(combo, vertex);
        u32 group;
        std::memcpy(&group, source + GROUP_OFFSET, sizeof group);
        vertex.group = groups[group];
        const std::vector<u32>& transforms = combo.groups[vertex.group].transforms;
        if (seamOf[i] < 0) {
            MarkUsed(m_set, transforms);
        } else {
            const MdlFileLockedVertex& locked = mesh.lockedVertices[seamOf[i]];
            // Both halves of the key make one number: keys 1 and 2 give 0x100000002. The value is
            // the index that a new seam is about to get; for a known key try_emplace keeps the old
            // one.
            const auto [found, isNew] = m_byKey.try_emplace(u64{locked.keys[0]} << 32 | locked.keys[1], m_seams.size());
            vertex.seam = static_cast<i32>(found->second);
            if (isNew) {
                Seam& seam = m_seams.emplace_back();
                std::memcpy(&seam.position, source, sizeof seam.position);
                std::memcpy(&seam.normal, source + NORMAL_OFFSET, sizeof seam.normal);
            }
            Seam& seam = m_seams[found->second];
            // Noted before the search for a twin, so that the bones of a vertex that is merged
            // away still count in Join.
            seam.transforms.push_back(transforms);
            if (const i32 same = FindVertex(seam, comboIndex, vertex); same >= 0) {
                remap.push_back(static_cast<u32>(same));
                continue;
            }
            seam.places.push_back({comboIndex, static_cast<u32>(combo.vertices.size())});
        }
        remap.push_back(static_cast<u32>(combo.vertices.size()));
        combo.vertices.push_back(vertex);
    }
}

// Has to wait for all meshes, as a bone may be used only by a vertex added last. A seam where no
// bone is used keeps the groups of its vertices and marks their bones instead, which the seams
// after it then see as used.
void CSeams::Join() {
    for (const Seam& seam : m_seams) {
        const std::vector<u32> common = GetSeamTransforms(*m_set, seam);
        if (common.empty())
            for (const std::vector<u32>& transforms : seam.transforms)
                MarkUsed(m_set, transforms);
        else
            for (const Seam::Place& place : seam.places) {
                Combo& combo = m_set->combos[place.combo];
                combo.vertices[place.vertex].group = combo.FindGroup(common);
            }
    }
}

}  // namespace

// Sorting makes {5, 2} and {2, 5} the same group. A new group may move the array, so don't keep
// references into groups across this call.
u32 Combo::FindGroup(std::vector<u32> transforms) {
    std::ranges::sort(transforms);
    for (u32 i = 0; i < groups.size(); ++i)
        if (groups[i].transforms == transforms) return i;
    groups.push_back({std::move(transforms)});
    return static_cast<u32>(groups.size() - 1);
}

void ComboJoinVertices(ComboSet* set) {
    CSeams seams(set);
    for (u32 combo = 0; combo < set->combos.size(); ++combo)
        for (u32 mesh = 0; mesh < set->combos[combo].meshes.size(); ++mesh)
            seams.AddMesh(combo, mesh);
    seams.Join();

    // The vertices themselves, ordered by their groups.
    for (Combo& combo : set->combos) {
        // Join may have left groups without vertices. They use up no number: counts of 3, 0 and 2
        // give the numbers 0, 1 and 1 and the first places 0, 3 and 3. ComboWriteMesh skips the
        // same groups, so that the numbers fit.
        u32 number = 0, first = 0;
        for (const ComboVertex& vertex : combo.vertices)
            ++combo.groups[vertex.group].vertexCount;
        std::vector<u32> next;  // place in the output for each group
        for (ComboGroup& group : combo.groups) {
            group.number = number;
            number += group.vertexCount != 0;
            next.push_back(first);
            first += group.vertexCount;
        }
        std::vector<u32> places;
        combo.output.resize(combo.vertices.size() * GrFvfGetStride(combo.fvf));
        for (const ComboVertex& vertex : combo.vertices) {
            places.push_back(next[vertex.group]++);
            u8* const dest = combo.output.data() + std::size_t{places.back()} * GrFvfGetStride(combo.fvf);
            std::memcpy(dest, GetVertex(combo, vertex), GrFvfGetStride(combo.fvf));
            std::memcpy(dest + GROUP_OFFSET, &combo.groups[vertex.group].number, sizeof(u32));
            if (vertex.seam < 0) continue;
            std::memcpy(dest, &seams.m_seams[vertex.seam].position, sizeof(Coord3f));
            std::memcpy(dest + NORMAL_OFFSET, &seams.m_seams[vertex.seam].normal, sizeof(Coord3f));
        }
        for (std::vector<u32>& remap : combo.remaps)
            for (u32& vertex : remap)
                vertex = places[vertex];
    }
}

// Appends to the vectors of the mesh, so they must come in empty, and moves the output away, so
// this works once for each combo.
void ComboWriteMesh(const ComboSet& set, Combo* combo, MdlMesh* mesh) {
    mesh->materialIndex = combo->materialIndex;
    mesh->fvf = combo->fvf;
    mesh->vertexCount = static_cast<u32>(combo->vertices.size());
    mesh->vertices = std::move(combo->output);
    for (const ComboGroup& group : combo->groups) {
        if (!group.vertexCount) continue;
        mesh->groupSizes.push_back(static_cast<u32>(group.transforms.size()));
        for (const u32 transform : group.transforms)
            mesh->transforms.push_back(static_cast<u32>(set.bones[transform].transform));
    }
    for (u32 level = 0; level < arrsize(mesh->indices); ++level) {
        std::vector<u16>& indices = mesh->indices[level];
        for (u32 i = 0; i < combo->meshes.size(); ++i)
            for (const u16 index : combo->meshes[i]->GetIndices(level))
                indices.push_back(static_cast<u16>(combo->remaps[i][index]));
        // The count stays when the list goes, as GetIndices compares counts to find the level that
        // has the list: with 300, 300 and 120 indices, level 1 is empty and is read from level 0.
        mesh->indexCounts[level] = static_cast<u32>(indices.size());
        if (level && mesh->indexCounts[level] == mesh->indexCounts[level - 1]) indices.clear();
    }
}

/*
 * Turns a list of models into sorted draw records in the queue of a device. CollectModel fills
 * s_entries and s_lights, and GrRenderModels spreads indices of the entries over the sort groups
 * in s_order. Each group is then ordered, translucent neighbours are joined, and AssignLights and
 * WriteBatch take turns until the group is used up. A sort key holds the entry index in its low 32
 * bits and what it is sorted by above them. All steps share the static arrays, so two renders must
 * not overlap.
 */
#include <algorithm>
#include <bit>

#include "Graphics/DeviceInternal.h"
#include "Graphics/GeosetInternal.h"
#include "Graphics/GrPerf.h"
#include "Graphics/ModelInternal.h"

// GrDeviceRender: from models to draw batches. The models are walked once, which yields a short entry for every
// submodel that is to be drawn; the entries are put into order, and the records are written in this order.
// The arrays keep their memory from frame to frame.

namespace {

struct Entry {
    CGrModel* model;
    u32 submodel;
    u32 lights;  // index into s_lights, or NO_LIGHTS; later the mask of light slots
    f32 distance;
    u8 sort;
    bool orderMatters;
};
constexpr u32 NO_LIGHTS = 0xFFFFFFFF;

// One set serves all lit submodels of a model. Entries refer to it by index, because s_lights may
// move as it grows.
struct LightSet {
    CGrLight* light[GR_MAX_LIGHTS];
    u32 count;
};

TArray<Entry> s_entries;
TArray<LightSet> s_lights;
TArray<GrSortKey> s_order;
// A light whose stamp equals this one already has a slot in the current batch.
u32 s_batchStamp;

// ---- What is drawn ----

bool IsGroupWanted(u32 sort, u32 flags) {
    if (flags & GR_RENDER_OVERLAY) return sort == GR_SORT_OVERLAY;
    if (sort == GR_SORT_OVERLAY) return false;
    const bool ground = sort >= GR_SORT_TERRAIN && sort <= GR_SORT_SKY_DOME;
    // Without either flag everything but the overlay passes; with both flags set nothing does.
    return !(flags & GR_RENDER_GROUND && !ground) && !(flags & GR_RENDER_REST && ground);
}

bool HasTriangles(const GrSubmodel& submodel, bool keepOrder) {
    if (!submodel.dynamic) return static_cast<const CGrGeoset*>(submodel.geometry)->m_indexCount;
    const CGrDynBase* dynamic = static_cast<const CGrDynBase*>(submodel.geometry);
    // With keepOrder the caller has not brought the bounds up to date, so they are not consulted.
    if (!keepOrder && dynamic->GetGroups()[0].bounds.IsEmpty()) return false;
    return dynamic->GetVertexCount() && (!dynamic->NeedsIndices() || dynamic->GetIndexCount());
}

u32 GatherLights(CGrModel* model) {
    // Needed here as well, since CollectModel skips the update when the order is kept. Models with
    // dynamic geometry are measured anew each time.
    if (model->m_boundsChanged || model->m_hasDynamic) model->UpdateBounds();
    LightSet* set = s_lights.Append(1);
    set->count = GrLightsGather(model->m_lightZone, model->m_center, model->m_extent, set->light);
    return s_lights.Count() - 1;
}

void CollectModel(CGrQueue& queue, CGrModel* model, u32 flags, bool cull, u32 (&groupCounts)[GR_SORTS]) {
    const bool keepOrder = flags & GR_RENDER_KEEP_ORDER;
    if (!model->m_frustum) model->SetFrustum(GrFrustumGetCurrent());
    const GrFrustum& frustum = *model->m_frustum;
    f32 distance = 0;
    // With the order kept there is neither culling nor sorting by distance, which stays 0.
    if (!keepOrder) {
        if (model->m_boundsChanged || model->m_hasDynamic) model->UpdateBounds();
        // A negative extent means empty bounds.
        if (model->m_extent.x < 0) return;
        if (cull && !frustum.CanSee(model->m_center, model->m_extent)) return;
        distance = frustum.GetDepth(model->m_center);
    }
    u32 lights = NO_LIGHTS;
    for (u32 i = 0; i < model->m_submodel.Count(); ++i) {
        const GrSubmodel& submodel = model->m_submodel[i];
        const GrMaterialDraw& draw = submodel.material->m_draw;
        if (!submodel.visible) continue;
        u32 sort = draw.sort;
        // It writes no depth, so the ground would paint it over.
        if (!keepOrder && !sort && draw.blends && !frustum.IsOrtho()) sort = GR_SORT_TRANSLUCENT;
        if (!IsGroupWanted(sort, flags)) continue;
        if (draw.waits && !submodel.material->IsReady()) continue;
        if (!HasTriangles(submodel, keepOrder)) continue;
        const bool lit = draw.shaderFlags & DDI_SHADER_LIT;
        // Gathered at the first lit submodel that is really drawn, and at most once for the model.
        if (lit && lights == NO_LIGHTS) lights = GatherLights(model);
        constexpr u32 IN_ORDER = DDI_SHADER_NO_DEPTH_TEST | DDI_SHADER_NO_DEPTH_WRITE;
        const bool orderMatters = keepOrder || sort >= GR_SORT_WATER || draw.blends || draw.shaderFlags & IN_ORDER;
        // The ground costs little to hand over and much to paint: whoever paints begins with what is near of it.
        if (sort == GR_SORT_TERRAIN && !orderMatters) sort = GR_SORT_PLAIN;
        s_entries.Add({model, i, lit ? lights : NO_LIGHTS, distance, static_cast<u8>(sort), orderMatters});
        // Counts the group after the changes to `sort` above; GrRenderModels computes its places
        // from these counts, so both have to agree with the entry.
        ++groupCounts[sort];
        queue.KeepModel(model);
    }
}

// ---- In which order ----

u32 GetDepthBand(f32 distance) {  // 0 to 15; each ends twice as far away as the one before it
    // A distance of 300 is 1 times FIRST, bit width 1; 600 is 2 times, bit width 2. MOST has 15
    // bits, which caps the band at 15, so it fits the four bits it gets in the key.
    constexpr f32 FIRST = 256, MOST = 0x7FFF;
    return distance > FIRST ? static_cast<u32>(std::bit_width(static_cast<u32>(std::min(distance / FIRST, MOST)))) : 0;
}

void OrderGroup(std::span<GrSortKey> order, u32 sort) {
    if (sort >= GR_SORT_WATER) {
        // The upper half of a key is still zero here, so the depth can simply be added with an or.
        for (GrSortKey& key : order)
            key |= GrSortKey{GrDepthKey(s_entries[static_cast<u32>(key)].distance)} << 32;
        GrSort(order);
        return;
    }
    // Opaque draws between two whose order matters go from near to far, so that nothing is spent on hidden pixels.
    // Those that are about equally far are gathered by shader and material.
    for (std::size_t first = 0; first < order.size();) {
        // An entry whose order matters ends the run and keeps its place. With A, B, X, C, D and X
        // such an entry, A and B are sorted, then C and D.
        std::size_t end = first;
        for (; end < order.size(); ++end) {
            const Entry& entry = s_entries[static_cast<u32>(order[end])];
            if (entry.orderMatters) break;
            const GrMaterialDraw& draw = entry.model->m_submodel[entry.submodel].material->m_draw;
            // The band takes bits 28 to 31, the shader 16 to 27 and the material 0 to 15. Ids cut
            // short here can only gather draws less well, since WriteBatch compares them in full.
            order[end] |=
                GrSortKey{GetDepthBand(entry.distance) << 28 | (draw.shader & 0xFFF) << 16 | (draw.material & 0xFFFF)}
                << 32;
        }
        if (end > first) GrSort(order.subspan(first, end - first));
        first = end + 1;
    }
}

// ---- Small models that follow each other ----

bool CanJoin(const Entry& a, const Entry& b) {
    // Materials may differ as long as shader and textures agree.
    if (!a.model->m_isJoinable || !b.model->m_isJoinable || a.model->m_frustum != b.model->m_frustum) return false;
    const GrSubmodel &x = a.model->m_submodel[0], &y = b.model->m_submodel[0];
    return x.color == y.color && x.material->m_draw.shader == y.material->m_draw.shader &&
           std::ranges::equal(x.material->GetTextureIds(), y.material->GetTextureIds());
}

// Answers what is left of the order.
std::span<GrSortKey> JoinEntries(CGrQueue& queue, std::span<GrSortKey> order) {
    static TArray<CGrModel*> s_models;
    // Gives a reference into s_entries, which is good only until something is added there.
    const auto get = [&](std::size_t i) -> const Entry& { return s_entries[static_cast<u32>(order[i])]; };
    std::size_t count = 0;
    // The shorter order is written over the old one. `count` never passes `first`, so nothing
    // unread is lost.
    for (std::size_t first = 0, end; first < order.size(); first = end) {
        s_models.Truncate(0);
        for (end = first; end < order.size() && (end == first || CanJoin(get(first), get(end))); ++end)
            s_models.Add(get(end).model);
        order[count++] = order[first];
        if (end - first == 1) continue;
        // A copy, because adding to s_entries below may move the array.
        Entry entry = get(first);
        entry.model = GrModelJoin(s_models.Span());
        // The queue takes its own reference before the one from GrModelJoin is given up, so the
        // joined model lives until the queue has been executed.
        queue.KeepModel(entry.model);
        entry.model->Release();
        // Only the index is stored: sorting is over, and the depth in the upper half is no longer
        // needed.
        order[count - 1] = s_entries.Count();
        s_entries.Add(entry);
    }
    return order.first(count);
}

// ---- Records ----

constexpr u32 MAX_DRAW_BYTES = sizeof(DdiCmdSetShader) + sizeof(DdiCmdSetMaterial) + sizeof(DdiCmdDrawGeoset);

template <class C>
C* Put(u8*& at) {
    // Writes into memory that the caller has reserved and moves `at` past the record; there is no
    // check for room.
    C* record = reinterpret_cast<C*>(at);
    record->bytes = sizeof(C);
    record->id = C::ID;
    at += sizeof(C);
    return record;
}

void SendLight(CGrQueue& queue, const CGrLight& light) {
    auto* record = queue.Add<DdiCmdSetLight>();
    record->slot = light.m_slot;
    record->type = light.m_type;
    const auto store = [](f32(&dest)[3], const Coord3f& color) {
        dest[0] = color.z;
        dest[1] = color.y;
        dest[2] = color.x;
    };
    store(record->color, light.m_color);
    store(record->ambient, light.m_ambient);
    record->vector = light.m_vector;
    record->nearRange = light.m_nearRange;
    record->range = light.m_range;
}

// Gives slots to the lights of as many entries as the slots suffice for, and answers how many these are. Their
// `lights` become slot masks.
std::size_t AssignLights(CGrQueue& queue, std::span<const GrSortKey> order) {
    // The new stamp voids all slots of the batch before without touching the lights.
    ++s_batchStamp;
    u32 slots = 0;
    for (std::size_t i = 0; i < order.size(); ++i) {
        Entry& entry = s_entries[static_cast<u32>(order[i])];
        if (entry.lights == NO_LIGHTS) {
            entry.lights = 0;
            continue;
        }
        const LightSet& set = s_lights[entry.lights];
        u32 added = 0;
        // New lights are counted before any slot is given, so an entry is taken as a whole or not
        // at all. After an entry with light A, one with A and B adds just one.
        for (u32 l = 0; l < set.count; ++l)
            added += set.light[l]->m_slotStamp != s_batchStamp;
        // The entry that does not fit still holds its index into s_lights, so the next call can
        // begin with it.
        if (slots + added > DDI_LIGHT_SLOTS) return i;
        u32 mask = 0;
        for (u32 l = 0; l < set.count; ++l) {
            CGrLight& light = *set.light[l];
            if (light.m_slotStamp != s_batchStamp) {
                light.m_slotStamp = s_batchStamp;
                light.m_slot = slots++;
                // Light records go straight to the queue and so precede the batch that WriteBatch
                // adds afterwards.
                SendLight(queue, light);
            }
            mask |= 1u << light.m_slot;
        }
        entry.lights = mask;
    }
    return order.size();
}

u32 CountTriangles(const GrSubmodel& submodel) {
    if (!submodel.dynamic) return static_cast<const CGrGeoset*>(submodel.geometry)->m_indexCount / 3;
    const CGrDynBase* dynamic = static_cast<const CGrDynBase*>(submodel.geometry);
    const u32 indexCount = dynamic->GetIndexCount();
    return (indexCount ? indexCount : dynamic->GetVertexCount()) / 3;
}

u32 WriteBatch(CGrQueue& queue, std::span<const GrSortKey> order) {  // answers the number of triangles
    // Room for the worst case, in which each entry needs a shader, a material and a draw record.
    // Until Commit nothing else may be added to the queue, as growing would move the buffer;
    // CopyConsts uses blocks of its own.
    u8* const start = queue.Reserve(sizeof(DdiCmdDrawBatch) + static_cast<u32>(order.size()) * MAX_DRAW_BYTES);
    u8* at = start;
    auto* batch = Put<DdiCmdDrawBatch>(at);
    batch->ambient = 0;
    u32 shader = DDI_INVALID_ID;
    DdiCmdSetMaterial* material = nullptr;
    u32 group = 0, triangles = 0;
    bool wasInOrder = true;
    for (GrSortKey key : order) {
        const Entry& entry = s_entries[static_cast<u32>(key)];
        const GrSubmodel& submodel = entry.model->m_submodel[entry.submodel];
        const GrMaterialDraw& draw = submodel.material->m_draw;
        // A material that draws alone gets a new shader record even when the shader stays the
        // same, provided that its order matters.
        if (draw.shader != shader || (draw.drawsAlone && entry.orderMatters)) {
            shader = draw.shader;
            auto* record = Put<DdiCmdSetShader>(at);
            record->shader = shader;
            record->flags = draw.shaderFlags;
        }
        if (!material || draw.material != material->material) {
            material = Put<DdiCmdSetMaterial>(at);
            material->material = draw.material;
            material->usage = entry.distance;
        } else {
            // The record already written is lowered to the nearest of the draws that share it:
            // distances 40, 12 and 90 leave 12.
            material->usage = std::min(material->usage, entry.distance);
        }
        // Neighbours whose order does not matter share a group, and each of the others gets its
        // own. Free, free, ordered, ordered, free gives 1, 1, 2, 3, 4.
        if (entry.orderMatters || wasInOrder) ++group;
        wasInOrder = entry.orderMatters;
        auto* record = Put<DdiCmdDrawGeoset>(at);
        if (submodel.dynamic) record->id = DDI_CMD_DRAW_DYNASET;
        record->model = entry.model->GetId();
        record->submodel = entry.submodel;
        record->geometry = submodel.geometry->GetId();
        record->frustum = entry.model->m_frustum->GetId();
        record->flags = draw.drawFlags;
        record->color = submodel.color;
        record->group = group;
        record->lightMask = entry.lights;
        // The record points to a copy, so changing the model before the queue is executed does not
        // alter this draw.
        record->consts = submodel.constCount ? queue.CopyConsts(submodel.consts, submodel.constCount) : nullptr;
        record->constCount = submodel.constCount;
        triangles += CountTriangles(submodel);
    }
    // Includes the batch record itself, as `start` lies before it.
    batch->batchBytes = static_cast<u32>(at - start);
    queue.Commit(at);
    return triangles;
}

}  // namespace

u32 GrRenderModels(CGrDevice* device, std::span<CGrModel* const> models, u32 flags) {
    CGrQueue& queue = device->Queue();
    const bool cull = device->m_debugMode != GR_DEBUG_NO_CULLING;
    s_entries.Truncate(0);
    s_lights.Truncate(0);
    u32 groupCounts[GR_SORTS] = {};
    for (CGrModel* model : models)
        if (model->m_visible) CollectModel(queue, model, flags, cull, groupCounts);
    if (s_entries.IsEmpty()) return 0;
    device->EnterSubFrame();

    u32 place[GR_SORTS];
    // Where each group begins: counts of 2, 0 and 3 give 0, 2 and 2.
    for (u32 sort = 0, sum = 0; sort < GR_SORTS; sum += groupCounts[sort++])
        place[sort] = sum;
    s_order.SetCount(s_entries.Count());
    // Entries keep the order of the models within their group, which is the order that
    // GR_RENDER_KEEP_ORDER preserves.
    for (u32 i = 0; i < s_entries.Count(); ++i)
        s_order[place[s_entries[i].sort]++] = i;

    u32 triangles = 0;
    // `first` moves on by the original count, even when joining has shortened the order.
    for (u32 sort = 0, first = 0; sort < GR_SORTS; first += groupCounts[sort++]) {
        std::span<GrSortKey> order = s_order.Span().subspan(first, groupCounts[sort]);
        if (!(flags & GR_RENDER_KEEP_ORDER)) {
            OrderGroup(order, sort);
            if (sort == GR_SORT_TRANSLUCENT) order = JoinEntries(queue, order);
        }
        while (!order.empty()) {
            // Ends only if each call takes at least one entry, so GR_MAX_LIGHTS must not exceed
            // DDI_LIGHT_SLOTS.
            const std::size_t count = AssignLights(queue, order);
            triangles += WriteBatch(queue, order.first(count));
            order = order.subspan(count);
        }
    }
    GrPerfAddCounter(GR_COUNTER_TRIANGLES, triangles);
    return triangles;
}

void GrDeviceRender(HGrDevice device, std::span<const HGrModel> models, u32 flags) {
    static TArray<CGrModel*> s_models;
    s_models.SetCount(static_cast<u32>(models.size()));
    std::transform(models.begin(), models.end(), s_models.begin(), GrModelFromHandle);
    GrRenderModels(GrDeviceFromHandle(device), s_models.Span(), flags);
}

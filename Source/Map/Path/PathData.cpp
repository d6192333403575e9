#include <cmath>
#include <unordered_map>

#include "Base/Log.h"
#include "Base/Prop.h"
#include "Event/Event.h"
#include "Map/MapFile.h"
#include "Map/MapInternal.h"
#include "Map/MsChunk.h"
#include "Map/Path/PathInternal.h"

namespace {

constexpr u32 PATH_SEQUENCE_FAST_SAVE = 0xFFFFFFFF;  // saved by an editor in a hurry, without paths

bool Check(bool isOk, const char* rule) {
    if (!isOk) LogMsg(LOG_ERROR, "Path data is damaged: %s", rule);
    return isOk;
}

// Left from right and upper from lower, and no farther away than the squares of distances can be counted.
bool IsTrapezoid(const PathFileTrapezoid& stored) {
    constexpr f32 FARTHEST = 1e9f;
    for (const f32 value :
         {stored.yUpper, stored.yLower, stored.xUpperLeft, stored.xUpperRight, stored.xLowerLeft, stored.xLowerRight})
        if (!(std::abs(value) <= FARTHEST)) return false;
    return stored.yLower <= stored.yUpper && stored.xUpperLeft <= stored.xUpperRight &&
           stored.xLowerLeft <= stored.xLowerRight;
}

// ---- A path map ----

class CPathMapReader {
public:
    CPathMapReader(u32 mapIndex, PathMap& pathMap, u32& trapezoidCount)
        : m_index(mapIndex), m_map(pathMap), m_trapezoidCount(trapezoidCount) {}

    bool Read(CByteReader& reader) {
        return ReadCounts(reader) && ReadPoints(reader) && ReadTrapezoids(reader) && ReadNodes(reader) &&
               ReadPortals(reader);
    }
    std::span<const u16> PairingNumbers() const { return m_pairingNumbers.Span(); }  // of the portals

private:
    // A chunk of at least `count` elements.
    static bool Open(CByteReader& reader, u32 tag, u64 count, u32 elementSize, CByteReader* content) {
        u32 length;
        if (!MsChunkRead(MAP_STAGE_BLOAT, reader, tag, &length) || count * elementSize > length) return false;
        *content = reader.Part(length);
        return reader.IsOk();
    }

    bool ReadCounts(CByteReader& reader) {
        CByteReader content;
        if (!Open(reader, PATH_MAP_CHUNK_COUNTS, 1, sizeof m_counts, &content)) return false;
        m_counts = content.Read<PathFileCounts>();
        // Each of them is stored, too, so that they can't ask for much more memory than the file takes.
        const u64 stored = u64{m_counts.startPoints} * sizeof(Coord2f) + u64{m_counts.vertices} * sizeof(Coord2f) +
                           u64{m_counts.trapezoids} * sizeof(PathFileTrapezoid) +
                           u64{m_counts.xNodes} * sizeof(PathFileXNode) + u64{m_counts.yNodes} * sizeof(PathFileYNode) +
                           u64{m_counts.sinkNodes} * sizeof(u32) + u64{m_counts.portals} * sizeof(PathFilePortal) +
                           u64{m_counts.trapezoidRefs} * sizeof(u32);
        if (stored > reader.Left()) return false;
        const u32 nodes = m_counts.xNodes + m_counts.yNodes + m_counts.sinkNodes;
        const std::size_t size = std::size_t{m_counts.trapezoids} * sizeof(PathTrapezoid) +
                                 std::size_t{m_counts.portals} * sizeof(PathPortal) +
                                 std::size_t{m_counts.trapezoidRefs} * sizeof(PathTrapezoid*) +
                                 std::size_t{nodes} * sizeof(PathQueryNode) +
                                 std::size_t{m_counts.startPoints} * sizeof(Coord2f);
        m_map.memory = std::make_unique_for_overwrite<std::byte[]>(size);
        std::byte* at = m_map.memory.get();
        const auto take = [&at]<class T>(std::span<T>& array, u32 count) {  // in order of alignment
            array = {reinterpret_cast<T*>(at), count};
            at += array.size_bytes();
        };
        take(m_map.trapezoids, m_counts.trapezoids);
        take(m_map.portals, m_counts.portals);
        take(m_map.trapezoidRefs, m_counts.trapezoidRefs);
        take(m_map.nodes, nodes);
        take(m_map.startPoints, m_counts.startPoints);
        return true;
    }

    bool ReadPoints(CByteReader& reader) {
        CByteReader content;
        if (!Open(reader, PATH_MAP_CHUNK_START_POINTS, m_counts.startPoints, sizeof(Coord2f), &content)) return false;
        content.ReadTo(m_map.startPoints.data(), m_map.startPoints.size_bytes());
        if (!Open(reader, PATH_MAP_CHUNK_VERTICES, m_counts.vertices, sizeof(Coord2f), &content)) return false;
        return content.ReadArray(&m_vertices, m_counts.vertices);
    }

    bool ReadTrapezoids(CByteReader& reader) {
        CByteReader content;
        if (!Open(reader, PATH_MAP_CHUNK_TRAPEZOIDS, m_counts.trapezoids, sizeof(PathFileTrapezoid), &content))
            return false;
        for (PathTrapezoid& trapezoid : m_map.trapezoids) {
            const auto stored = content.Read<PathFileTrapezoid>();
            if (!Check(IsTrapezoid(stored), "right.x >= left.x")) return false;
            trapezoid.index = m_trapezoidCount++;
            trapezoid.portalLeft = stored.portalLeft;
            trapezoid.portalRight = stored.portalRight;
            for (const u16 portal : {stored.portalLeft, stored.portalRight})
                if (!Check(portal == PATH_PORTAL_NONE || portal < m_counts.portals, "index < pathMap.portalCount"))
                    return false;
            if (!FindNeighbour(stored.upperLeft, &trapezoid.upperLeft)) return false;
            if (!FindNeighbour(stored.upperRight, &trapezoid.upperRight)) return false;
            if (!FindNeighbour(stored.lowerLeft, &trapezoid.lowerLeft)) return false;
            if (!FindNeighbour(stored.lowerRight, &trapezoid.lowerRight)) return false;
            trapezoid.xUpperLeft = stored.xUpperLeft;
            trapezoid.xUpperRight = stored.xUpperRight;
            trapezoid.yUpper = stored.yUpper;
            trapezoid.xLowerLeft = stored.xLowerLeft;
            trapezoid.xLowerRight = stored.xLowerRight;
            trapezoid.yLower = stored.yLower;
        }
        return true;
    }
    bool FindTrapezoid(u32 index, const PathTrapezoid** out) const {
        if (!Check(index < m_counts.trapezoids, "index < pathMap.trapezoidCount")) return false;
        *out = &m_map.trapezoids[index];
        return true;
    }
    bool FindNeighbour(i32 index, const PathTrapezoid** out) const {
        *out = nullptr;
        return index == -1 || FindTrapezoid(static_cast<u32>(index), out);
    }

    bool FindNode(u32 reference, u32* out) const {
        *out = PATH_NODE_NONE;
        if (reference == PATH_NODE_NONE) return true;
        if (reference < PATH_FIRST_NODES[Y_NODE]) {
            *out = reference - PATH_FIRST_NODES[X_NODE];
            return Check(*out < m_counts.xNodes, "index - PATH_FIRST_NODES[X_NODE] < pathMap.xNodeCount");
        }
        if (reference < PATH_FIRST_NODES[SINK_NODE]) {
            const u32 index = reference - PATH_FIRST_NODES[Y_NODE];
            *out = m_counts.xNodes + index;
            return Check(index < m_counts.yNodes, "index - PATH_FIRST_NODES[Y_NODE] < pathMap.yNodeCount");
        }
        const u32 index = reference - PATH_FIRST_NODES[SINK_NODE];
        *out = m_counts.xNodes + m_counts.yNodes + index;
        return Check(index < m_counts.sinkNodes, "index - PATH_FIRST_NODES[SINK_NODE] < pathMap.sinkNodeCount");
    }
    bool FindVertex(u32 index, Coord2f* out) const {
        if (!Check(index < m_counts.vertices, "index < pathMap.vertex.Count()")) return false;
        *out = m_vertices[index];
        return true;
    }

    bool ReadNodes(CByteReader& reader) {
        CByteReader content;
        if (!Open(reader, PATH_MAP_CHUNK_ROOT, 1, sizeof(u8), &content)) return false;
        const u8 rootType = content.Read<u8>();
        if (!Check(rootType <= SINK_NODE, "*rootType == X_NODE")) return false;
        if (!FindNode(PATH_FIRST_NODES[rootType], &m_map.root)) return false;

        PathQueryNode* node = m_map.nodes.data();
        if (!Open(reader, PATH_MAP_CHUNK_X_NODES, m_counts.xNodes, sizeof(PathFileXNode), &content)) return false;
        for (u32 i = 0; i < m_counts.xNodes; ++i, ++node) {
            const auto stored = content.Read<PathFileXNode>();
            Coord2f start, end;
            if (!FindVertex(stored.start, &start) || !FindVertex(stored.end, &end)) return false;
            *node = {X_NODE, 0, 0, start.x, start.y, end.x - start.x, end.y - start.y};
            if (!FindNode(stored.right, &node->first) || !FindNode(stored.left, &node->second)) return false;
        }
        if (!Open(reader, PATH_MAP_CHUNK_Y_NODES, m_counts.yNodes, sizeof(PathFileYNode), &content)) return false;
        for (u32 i = 0; i < m_counts.yNodes; ++i, ++node) {
            const auto stored = content.Read<PathFileYNode>();
            Coord2f vertex;
            if (!FindVertex(stored.vertex, &vertex)) return false;
            *node = {Y_NODE, 0, 0, vertex.x, vertex.y, 0, 0};
            if (!FindNode(stored.above, &node->first) || !FindNode(stored.below, &node->second)) return false;
        }
        if (!Open(reader, PATH_MAP_CHUNK_SINK_NODES, m_counts.sinkNodes, sizeof(u32), &content)) return false;
        for (u32 i = 0; i < m_counts.sinkNodes; ++i, ++node) {
            *node = {SINK_NODE, content.Read<u32>(), 0, 0, 0, 0, 0};
            if (!Check(node->first < m_counts.trapezoids, "index < pathMap.trapezoidCount")) return false;
        }
        return true;
    }

    bool ReadPortals(CByteReader& reader) {
        CByteReader content;
        if (!Open(reader, PATH_MAP_CHUNK_TRAPEZOID_REFS, m_counts.trapezoidRefs, sizeof(u32), &content)) return false;
        for (const PathTrapezoid*& reference : m_map.trapezoidRefs)
            if (!FindTrapezoid(content.Read<u32>(), &reference)) return false;

        if (!Open(reader, PATH_MAP_CHUNK_PORTALS, m_counts.portals, sizeof(PathFilePortal), &content)) return false;
        for (PathPortal& portal : m_map.portals) {
            const auto stored = content.Read<PathFilePortal>();
            m_pairingNumbers.Add(u16{stored.number});
            if (!Check(u32{stored.first} + stored.count <= m_counts.trapezoidRefs, "index < pathMap.trapezoidRefCount"))
                return false;
            const std::span<const PathTrapezoid* const> references = m_map.trapezoidRefs;
            portal = {static_cast<u16>(m_index), stored.targetMap, stored.flags, nullptr,
                      references.subspan(stored.first, stored.count)};
        }
        return true;
    }

    u32 m_index;
    PathMap& m_map;
    u32& m_trapezoidCount;
    PathFileCounts m_counts{};
    TArray<Coord2f> m_vertices;
    TArray<u16> m_pairingNumbers;
};

// ---- The whole ----

bool ReadHeader(CByteReader& reader) {
    const u32 magic = reader.Read<u32>(), version = reader.Read<u32>(), sequence = reader.Read<u32>();
    return reader.IsOk() && magic == PATH_MAGIC && version == PATH_VERSION &&
           Check(sequence != PATH_SEQUENCE_FAST_SAVE, "Endian(hdr->sequence) != PATH_SEQUENCE_FAST_SAVE");
}

// The two sides of a portal name each other's map and the same number.
class CPortalPairs {
public:
    bool Add(PathPortal& portal, u16 number) {
        const auto found = m_portals.find(Key(portal.targetMap, portal.map, number));
        if (found != m_portals.end()) {
            PathPortal& other = *found->second;
            if (!Check(!other.pair && &other != &portal, "!pairRef->portal->pair")) return false;
            other.pair = &portal;
            portal.pair = &other;
        }
        m_portals.emplace(Key(portal.map, portal.targetMap, number), &portal);
        return true;
    }

private:
    static u64 Key(u16 map, u16 targetMap, u16 number) { return u64{map} << 32 | u64{targetMap} << 16 | number; }
    std::unordered_map<u64, PathPortal*> m_portals;
};

bool ReadPathMaps(CByteReader& reader, PathStaticData& data) {
    constexpr u32 LEAST_SIZE = 10 * 5 + sizeof(PathFileCounts) + 1;  // of a path map
    u32 length;
    if (!MsChunkRead(MAP_STAGE_BLOAT, reader, PATH_CHUNK_MAPS, &length)) return false;
    CByteReader content = reader.Part(length);
    const u32 count = content.Read<u32>();
    if (count > content.Left() / LEAST_SIZE || count > 0xFFFF) return false;
    data.map.resize(count);
    CPortalPairs pairs;
    for (u32 i = 0; i < count; ++i) {
        PathMap& pathMap = data.map[i];
        CPathMapReader mapReader(i, pathMap, data.trapezoidCount);
        if (!mapReader.Read(content)) return false;
        for (u32 portal = 0; portal < pathMap.portals.size(); ++portal) {
            if (!Check(pathMap.portals[portal].targetMap < count, "m_map < m_path.staticData->map.Count()"))
                return false;
            if (!pairs.Add(pathMap.portals[portal], mapReader.PairingNumbers()[portal])) return false;
        }
    }
    return true;
}

bool ReadProps(CByteReader& reader, PathStaticData& data) {
    u32 length;
    if (!MsChunkRead(MAP_STAGE_BLOAT, reader, PATH_CHUNK_PROPS, &length)) return false;
    CByteReader content = reader.Part(length);
    const u32 count = content.Read<u16>();
    TArray<u16> props;
    if (!content.ReadArray(&props, count)) return false;
    if (!Check(count <= data.map.size(), "propCount <= path->staticData->map.Count()")) return false;
    if (!data.map.empty()) data.map[0].propIndex = data.map[0].propLayer = -1;
    for (u32 i = 1; i < count; ++i) {
        const bool isNext = i > 1 && props[i] == props[i - 1];  // of the same prop's surfaces
        PathMap& pathMap = data.map[i];
        pathMap.propIndex = props[i];
        pathMap.propLayer = isNext ? data.map[i - 1].propLayer + 1 : 0;
        auto entry = std::make_unique<PathPropMapEntry>();
        entry->m_value = PathPropKey(props[i], static_cast<u32>(pathMap.propLayer));
        entry->map = i;
        data.propMaps.Add(entry.get());
        data.propMapEntries.push_back(std::move(entry));
    }
    return true;
}

bool ReadObstacles(CByteReader& reader, PathStaticData& data) {
    u32 length;
    if (!MsChunkRead(MAP_STAGE_BLOAT, reader, PATH_CHUNK_OBSTACLES, &length)) return false;
    CByteReader content = reader.Part(length);
    return PathObstacleGridRead(content, &data.obstacles);
}

bool ReadChecksum(CByteReader& reader, PathStaticData& data) {
    u32 length;
    if (!MsChunkRead(MAP_STAGE_BLOAT, reader, PATH_CHUNK_CHECKSUM, &length)) return false;
    CByteReader content = reader.Part(length);
    content.Read<u32>();
    data.isStale = content.Read<u8>();
    return content.IsOk();
}

bool ReadAll(CByteReader& reader, PathStaticData& data, CMsProgress& progress) {
    if (!ReadHeader(reader) || !MsChunkSkip(MAP_STAGE_BLOAT, reader)) return false;  // the start points
    progress.Push(0.9f);
    const bool areMapsOk = ReadPathMaps(reader, data);
    progress.Pop();
    if (!areMapsOk) return false;
    progress.Push(0.1f);
    const bool arePropsOk = ReadProps(reader, data);
    progress.Pop();
    return arePropsOk && ReadObstacles(reader, data) && ReadChecksum(reader, data) &&
           MsChunkRead(MAP_STAGE_BLOAT, reader, MS_CHUNK_END);
}

}  // namespace

CPath* PathCreate(const MapGuid& guid, std::span<const Coord2f> startPoints) {
    auto* path = new CPath;
    path->staticData.guid = guid;
    path->staticData.startPoints.Assign(startPoints);
    return path;
}

CPath* PathLoad(const MapGuid& guid, std::span<const u8> bloatData, CMsProgress& progress) {
    CPath* path = PathCreate(guid, {});
    PathStaticData& data = path->staticData;
    CByteReader reader(bloatData);
    if (!ReadAll(reader, data, progress)) {
        PathDestroy(path);
        return nullptr;
    }
    path->isMapDisabled.resize(data.map.size());
    path->searchNodes.resize(data.trapezoidCount);
    std::size_t nodes = 0;
    for (const PathMap& pathMap : data.map)
        nodes = std::max(nodes, pathMap.nodes.size());
    path->visitedNodes.SetCountZeroed(static_cast<u32>(nodes));
    return path;
}

void PathDestroy(CPath* path) {
    ASSERT(path);
    if (path->debugModel) HandleClose(path->debugModel);
    delete path;
}

bool PathIsDataCurrent(const CPath& path) {
    return !path.staticData.isStale;
}

u32 PathGetMapNumber() {
    const CMap* map = MapGet();
    return map ? map->id : 0;
}

bool PathIsSilent() {
    return PropGetSlot(PROP_EVENT) && EventContextIsPlayback();
}

u32 PathGetMapCount(const CPath& path) {
    return static_cast<u32>(path.staticData.map.size());
}

void PathGetProp(const CPath& path, u32 map, u32* propIndex, u32* propLayer) {
    ASSERT(propIndex && propLayer);
    *propIndex = *propLayer = 0xFFFFFFFF;
    if (map >= path.staticData.map.size()) {
        const u32* guid = path.staticData.guid.words;
        LogMsg(LOG_PERF, "PathGetProp: Map=%d (guid=%08x-%08x-%08x-%08x)", map, guid[0], guid[1], guid[2], guid[3]);
        LogMsg(LOG_PERF, "PathGetProp: mission=%d map=%d", PathGetMapNumber(), map);
        return;
    }
    *propIndex = static_cast<u32>(path.staticData.map[map].propIndex);
    *propLayer = static_cast<u32>(path.staticData.map[map].propLayer);
}

u32 PathFindPropMap(const CPath& path, u32 propIndex, u32 propLayer) {
    const PathPropMapEntry* entry = path.staticData.propMaps.Find({PathPropKey(propIndex, propLayer)});
    return entry ? entry->map : 0;
}

void PathEnableMap(CPath& path, u32 map) {
    ASSERT(map < path.isMapDisabled.size());
    path.isMapDisabled[map] = false;
}

void PathDisableMap(CPath& path, u32 map) {
    ASSERT(map < path.isMapDisabled.size());
    path.isMapDisabled[map] = true;
}

#include "Model/ModelFiles.h"

#include <cmath>

#include "Model/MdlDecompInternal.h"

std::vector<u8> ExpandModel(const StoredModel& model) {
    const std::vector<u8> stored = model.Write();
    const HRiff source = RiffOpen(RIFF_OPEN_IN_PLACE, stored), expanded = RiffCreate(RIFF_TYPE_MODEL);
    const HRiff collision = RiffCreate(RIFF_TYPE_MODEL);
    EXPECT_TRUE(MdlDecompChunks(1, source, expanded, collision));
    TArray<u8> file;
    RiffSerialize(expanded, &file);
    for (HRiff riff : {collision, expanded, source})
        HandleClose(riff);
    return {file.begin(), file.end()};
}

StoredMesh MakeBox(const Coord3f& minimum, const Coord3f& maximum, u8 transform) {
    StoredMesh mesh;
    mesh.texCoords.resize(1);
    const f32 low[] = {minimum.x, minimum.y, minimum.z}, high[] = {maximum.x, maximum.y, maximum.z};
    for (u32 side = 0; side < 6; ++side) {
        const u32 axis = side / 2, across = (axis + 1) % 3, up = (axis + 2) % 3;
        const bool isHigh = side % 2;
        const u16 first = static_cast<u16>(mesh.positions.size());
        for (u32 corner = 0; corner < 4; ++corner) {
            f32 position[3], normal[3] = {};
            position[axis] = isHigh ? high[axis] : low[axis];
            position[across] = corner & 1 ? high[across] : low[across];
            position[up] = corner & 2 ? high[up] : low[up];
            normal[axis] = isHigh ? 1 : -1;
            mesh.positions.push_back({position[0], position[1], position[2]});
            mesh.normals.push_back({normal[0], normal[1], normal[2]});
            mesh.texCoords[0].push_back({corner & 1 ? 1.0f : 0.0f, corner & 2 ? 1.0f : 0.0f});
        }
        const u16 front[] = {0, 1, 2, 2, 1, 3}, back[] = {0, 2, 1, 1, 2, 3};
        for (u16 corner : isHigh ? front : back)
            mesh.indices.push_back(static_cast<u16>(first + corner));
    }
    mesh.groups = {{static_cast<u32>(mesh.positions.size()), {transform}}};
    mesh.isReduced = false;
    return mesh;
}

StoredModel MakePost() {
    StoredModel post;
    post.materials.push_back({.layers = {{.texFlags = 0x10}}});  // no texture
    post.meshes = {MakeBox({-10, -10, -50}, {10, 10, 0}, 0), MakeBox({-10, -10, -100}, {10, 10, -50}, 1)};
    const f32 half = std::sqrt(0.5f);
    post.bones = {{.positions = {{100000, {}}, {200000, {}}, {300000, {0, 0, -30}}}},
                  {.parent = 0,
                   .pivot = {0, 0, -50},
                   .rotations = {{0, {0, 0, 0, 1}}, {100000, {half, 0, 0, half}}, {100001, {0, 0, 0, 1}}}}};
    post.actionPoints = {{POST_TIP, {0, 0, -50}, 1, 0}};
    const auto sequence = [](u32 id, u32 start, u32 end) {
        MdlFileSequence record = {};
        record.id = id;
        record.start = start;
        record.end = end;
        return record;
    };
    post.sequences = {sequence(POST_STILL, 0, 0), sequence(POST_BEND, 0, 100000), sequence(POST_RISE, 200000, 300000)};
    post.extents = {{0, 10, 100, 0}};
    return post;
}

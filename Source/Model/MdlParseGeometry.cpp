/*
 * Turns a model's geometry chunk into the lists of a CModelGeometry and refuses it with a
 * section-specific error code when an index, count or number is out of bounds. One reader walks
 * the chunk front to back: the header supplies counts for the sections after it, and those follow
 * without offsets, so a section that reads too much or too little shifts what comes next.
 * Materials are read before the parts that name them, and clouds come last. Along the way the
 * sections raise a shared transform count and set geometry flags. Emitters are finally reordered
 * by sort key, with their cloud and their rank in that cloud stored alongside.
 */
#include <algorithm>
#include <cmath>

#include "Base/Riff.h"
#include "Graphics/GrCloud.h"
#include "Graphics/GrFvf.h"
#include "Graphics/GrLightning.h"
#include "Model/MdlConvert.h"
#include "Model/MdlFvf.h"
#include "Model/MdlParseInternal.h"

namespace {

constexpr u32 MAX_TRANSFORMS = 0x10000;  // no skeleton has as many
constexpr u32 MAX_GROUP_TRANSFORMS = 4;
constexpr u32 MAX_LIGHTNING_SEGMENTS = 0x1000;
constexpr u32 MAX_FLIPBOOK_FRAMES = 0x1000;

class CGeometryReader {
public:
    CGeometryReader(CModelGeometry* geometry, std::span<const u8> chunk) : m_out(*geometry), m_reader(chunk) {}
    u32 Read();

private:
    bool ReadLights();
    bool ReadLightAnim(MdlLightAnim* anim);
    bool ReadLayeredMtls();
    bool ReadBinaryMtls();
    bool ReadCloth(MdlCloth* cloth);
    bool ReadLightnings();
    bool ReadMesh(MdlMesh* mesh);
    bool ReadCollision();
    bool ReadStreaks();
    bool ReadVisObjects(std::vector<MdlFileVisObject>* list);
    bool ReadClouds();
    void ForceCloudMaterial(u32 index);

    // Room for a transform that something names; -1 is the root.
    bool UseTransform(u32 transform) {
        // The root takes slot 0 and is recorded as a flag as well. Replacing ~0u here also keeps
        // transform + 1 below from wrapping to 0.
        if (transform == ~0u) {
            m_out.m_geometryFlags |= MODEL_GEOMETRY_FLAG_ROOT_TRANSFORM;
            transform = 0;
        }
        // The count is raised before the limit is checked, so after a false return it can be far
        // too large. Callers give up the whole parse in that case.
        m_out.m_transformCount = std::max(m_out.m_transformCount, transform + 1);
        return transform < MAX_TRANSFORMS;
    }
    // Meaningful once both material sections are in, since it compares with the number of
    // materials loaded so far.
    bool IsMaterial(u32 index) const { return index < m_out.GetMtlCount(); }

    // Reads count elements in file order, appending each before it is filled. A failure stops at
    // once and leaves the half-read element in the list, so a huge count in a short chunk ends at
    // the first element that does not fit.
    template <class T>
    bool ReadAll(std::vector<T>* out, u32 count, bool (CGeometryReader::*read)(T*)) {
        for (u32 i = 0; i < count; ++i)
            if (!(this->*read)(&out->emplace_back())) return false;
        return true;
    }

    CModelGeometry& m_out;
    CByteReader m_reader;
    // Filled once in Read, before the sections; they take their counts from here.
    MdlFileGeometry m_header = {};
};

// ---- Lights ----

bool CGeometryReader::ReadLights() {
    if (!MdlReadVector(m_reader, &m_out.m_lights, m_header.lightCount)) return false;
    return ReadAll(&m_out.m_lightAnims, m_header.lightAnimCount, &CGeometryReader::ReadLightAnim);
}

bool CGeometryReader::ReadLightAnim(MdlLightAnim* anim) {
    const auto header = m_reader.Read<MdlFileLightAnim>();
    // Key times are stored as seconds and kept as ticks. A failed read leaves the times empty and
    // is reported by the IsOk test at the end, not here.
    const auto readTimes = [&](std::vector<i32>* times, u32 count) {
        std::vector<f32> seconds;
        if (!MdlReadVector(m_reader, &seconds, count)) return;
        for (f32 second : seconds)
            times->push_back(MdlSecondsToTicks(second));
    };
    anim->lightId = header.lightId;
    readTimes(&anim->colorTimes, header.colorKeyCount);
    MdlReadVector(m_reader, &anim->colors, header.colorKeyCount);
    readTimes(&anim->intensityTimes, header.intensityKeyCount);
    MdlReadVector(m_reader, &anim->intensities, header.intensityKeyCount);
    readTimes(&anim->rangeStartTimes, header.rangeStartKeyCount);
    MdlReadVector(m_reader, &anim->rangeStarts, header.rangeStartKeyCount);
    readTimes(&anim->rangeEndTimes, header.rangeEndKeyCount);
    MdlReadVector(m_reader, &anim->rangeEnds, header.rangeEndKeyCount);
    // Light ids count from 1: with 3 lights, 1 to 3 pass and 0 is refused.
    return m_reader.IsOk() && anim->lightId && anim->lightId <= m_header.lightCount;
}

// ---- Materials ----

u32 ConvertMtlFlags(u8 flags) {
    // Bits 1 and 2 pick the sort mode, bit 0 turns culling off and bit 3 turns depth writes off.
    // For 0x0D the index is 0x0D >> 1 & 3 = 2, so the result is GR_MATERIAL_SORT_MAX with both
    // other flags.
    static constexpr u32 s_sort[] = {0, GR_MATERIAL_SORT_MIN, GR_MATERIAL_SORT_MAX, GR_MATERIAL_SORT_SUM};
    return s_sort[flags >> 1 & 3] | (flags & 0x1 ? GR_MATERIAL_DISABLE_CULLING : 0u) |
           (flags & 0x8 ? GR_MATERIAL_NO_DEPTH_WRITE : 0u);
}

u32 ConvertMtlFlags2(u8 flags) {
    // Bit 1 stays in place and bits 4 and 5 move down to 2 and 3, so 0x32 becomes 0x0E. Bit 1 also
    // takes part in the sort choice of ConvertMtlFlags.
    return (flags & 0x2) | (flags >> 2 & 0xC);
}

u32 ConvertSortKind(u8 kind) {
    static constexpr u8 s_sorts[] = {0, 1, 2, 3, 4, 5, 5, 5, 11, 11, 15};
    // The top bit is dropped before the lookup, so 0x88 is kind 8 and gives 11. Kinds past the
    // table fall back to 0.
    kind &= 0x7F;
    return kind < arrsize(s_sorts) ? s_sorts[kind] : 0;
}

// What slot of the instance's own textures a layer takes; 6: none.
u32 ConvertTexCoordMode(u8 mode, u8 texIndex) {
    static constexpr u8 s_modes[] = {6, 0, 1, 2, 3, 4, 5};
    // The low five bits select the slot and bit 0x20 is passed through. Slot 5 needs the top bit
    // of texIndex as well: mode 0x26 gives 0x25 with texIndex 0x83, but plain 6 with texIndex
    // 0x03.
    const u32 kind = mode & 0x1F;
    if (kind >= arrsize(s_modes)) return 6;
    return s_modes[kind] == 5 && !(texIndex & 0x80) ? 6 : s_modes[kind] | (mode & 0x20);
}

bool CGeometryReader::ReadLayeredMtls() {
    if (m_header.layeredMtlCount == 255 || m_header.shaderCount > 127 || m_header.texCoordByteFlag > 7) return false;
    m_out.m_layeredMtls.texCoordByteFlag = m_header.texCoordByteFlag;

    // The shader data is stored as parallel columns, one entry per shader in each, not as records.
    // The order of the reads below is therefore the file layout. One IsOk test after them covers
    // the lot, and the loop may index the columns only after it.
    std::vector<MdlFileLayeredMtl> mtls;
    std::vector<u16> texFlags;
    std::vector<i8> texArrays;
    std::vector<u8> texOps, texIndices, modes;
    MdlMtlShaders& shaders = m_out.m_layeredMtls.shaders;
    const u32 count = m_header.shaderCount;
    MdlReadVector(m_reader, &mtls, m_header.layeredMtlCount);
    MdlReadVector(m_reader, &texFlags, count);
    MdlReadVector(m_reader, &texArrays, count);
    MdlReadVector(m_reader, &shaders.texTransformHash, count);
    MdlReadVector(m_reader, &texOps, count);
    MdlReadVector(m_reader, &texIndices, count);
    // Without the header's flag the file has no mode column; modes then stays empty and each
    // shader gets 6, no instance texture.
    if (m_header.texCoordByteFlag) MdlReadVector(m_reader, &modes, count);
    if (!m_reader.IsOk()) return false;

    for (u32 i = 0; i < count; ++i) {
        const u32 flags = ModelConvertTexFlags(texFlags[i]);
        if (texArrays[i] < GR_TEXARRAY_REFLECTION || texArrays[i] >= i32{MODEL_TEXCOORD_SETS}) return false;
        // Generated coordinates without a transform of their own get the projection.
        if (texArrays[i] < 0 && !(flags & GR_TEXFLAG_TRANSFORM)) {
            if (shaders.texTransformHash[i]) return false;
            m_out.m_geometryFlags |= MODEL_GEOMETRY_FLAG_RESERVE_TEX_PROJECTION_TRANSFORM;
        }
        // The low seven bits index m_texPaths, which must be filled before parsing starts, as
        // nothing here adds to it. Shaders with the identity texture flag need no path.
        if (!(flags & GR_TEXFLAG_TEXTURE_IDENTITY) && (texIndices[i] & 0x7F) >= m_out.m_texPaths.size()) return false;
        shaders.blit.push_back(modes.empty() ? 6 : ConvertTexCoordMode(modes[i], texIndices[i]));
        shaders.texFlags.push_back(flags);
        shaders.texArray.push_back(texArrays[i]);
        shaders.texTransform.push_back(0);
        shaders.texOp.push_back(ModelConvertTexOp(texOps[i]));
        shaders.texIndex.push_back(texIndices[i]);
    }

    // Materials own consecutive runs of shaders. With counts 2 and 3, first goes 0, 2, 5, and the
    // section is accepted only if it ends at the shader count, so no shader is left without a
    // material.
    u32 first = 0;
    for (const MdlFileLayeredMtl& mtl : mtls) {
        // first never exceeds count, because each run is checked against what remains; the
        // subtraction cannot wrap.
        if (mtl.pixelShaderId > 2 || mtl.shaderCount >= MDLEXP_MAX_MTL_SHADERS || mtl.shaderCount > count - first)
            return false;
        u32 flags2 = ConvertMtlFlags2(mtl.mtlFlags);
        // One shader with lit colour or lit alpha is enough to mark the whole material as using
        // the ramp.
        for (u32 i = first; i < first + mtl.shaderCount; ++i)
            if (shaders.texFlags[i] & (GR_TEXFLAG_LIT_COLOR | GR_TEXFLAG_LIT_ALPHA)) flags2 |= MODEL_MTL2_RAMP;
        first += mtl.shaderCount;
        m_out.m_layeredMtls.mtls.push_back({ConvertMtlFlags(mtl.mtlFlags), flags2, mtl.shaderCount,
                                            ConvertSortKind(mtl.sortKind), mtl.colorTrackId, 0, mtl.pixelShaderId});
    }
    return first == count;
}

bool CGeometryReader::ReadBinaryMtls() {
    std::vector<MdlFileBinaryMtl> mtls;
    std::vector<u16> texFlags;
    std::vector<u8> texIndices, modes;
    std::vector<u32> constFlags, trackIds, uvFlags, uvAnimIds;
    const u32 constCount = m_header.binaryMtlConstCount;
    MdlReadVector(m_reader, &mtls, m_header.binaryMtlCount);
    MdlReadVector(m_reader, &texFlags, m_header.binaryTextureCount);
    MdlReadVector(m_reader, &texIndices, m_header.binaryTextureCount);
    if (m_header.texCoordByteFlag) MdlReadVector(m_reader, &modes, m_header.binaryTextureCount);
    MdlReadVector(m_reader, &constFlags, constCount);
    MdlReadVector(m_reader, &trackIds, constCount);
    MdlBinaryMtls& out = m_out.m_binaryMtls;
    // Names are strings of varying length, stored one after another behind the two constant
    // columns, so they have to be parsed one by one before the UV animation columns can be
    // reached.
    for (u32 i = 0; i < constCount && m_reader.IsOk(); ++i) {
        const char* name = RiffParseStrA(m_reader);
        if (!name) return false;
        out.consts.push_back({constFlags[i], trackIds[i], 0, GrMatConstGetIndex(name)});
    }
    MdlReadVector(m_reader, &uvFlags, m_header.binaryMtlUvAnimCount);
    MdlReadVector(m_reader, &uvAnimIds, m_header.binaryMtlUvAnimCount);
    if (!m_reader.IsOk()) return false;

    for (u32 i = 0; i < texFlags.size(); ++i)
        out.textures.push_back({ModelConvertTexFlags(texFlags[i]), texIndices[i],
                                modes.empty() ? 6 : ConvertTexCoordMode(modes[i], texIndices[i])});
    for (u32 i = 0; i < uvFlags.size(); ++i) {
        // An id of 0 names no animation, so a transform that is plain identity has to be reserved
        // for it.
        if (!uvAnimIds[i]) m_out.m_geometryFlags |= MODEL_GEOMETRY_FLAG_RESERVE_TEX_IDENTITY_TRANSFORM;
        out.uvAnims.push_back({uvFlags[i], 0, uvAnimIds[i]});
    }
    // As with the layered shaders, textures, constants and UV animations are dealt out in material
    // order. Constants are kept as a begin and an end: counts 3 and 2 give 0 to 3 and 3 to 5, the
    // end being exclusive. The final comparison demands that the sums match the lists exactly.
    u32 textureCount = 0, firstConst = 0, uvAnimCount = 0;
    for (const MdlFileBinaryMtl& mtl : mtls) {
        if (mtl.amatIndex >= m_out.m_amatPaths.size()) return false;
        out.mtls.push_back({ConvertMtlFlags(mtl.mtlFlags), ConvertMtlFlags2(mtl.mtlFlags) | MODEL_MTL2_RAMP,
                            mtl.amatIndex, mtl.textureCount, mtl.colorTrackId, 0, firstConst,
                            firstConst + mtl.constCount, mtl.uvAnimCount});
        textureCount += mtl.textureCount;
        firstConst += mtl.constCount;
        uvAnimCount += mtl.uvAnimCount;
    }
    return textureCount == out.textures.size() && firstConst == constCount && uvAnimCount == out.uvAnims.size();
}

// ---- Effects ----

bool AreBelow(const std::vector<u16>& indices, u32 limit) {
    // True for an empty list, which lets optional index lists pass without a special case.
    return std::all_of(indices.begin(), indices.end(), [&](u16 index) { return index < limit; });
}

// Two values each, between which chance decides, whichever of them is the larger one.
template <class... Ranges>
bool AreRanges(const Ranges&... ranges) {
    // Only NaN fails here; a NaN in either value makes the pair unordered.
    return (!std::isunordered(ranges[0], ranges[1]) && ...);
}

// Where the larger one must come second.
void Order(f32 (&range)[2]) {
    // A NaN compares false and stays where it is, so callers still need AreRanges after this.
    if (range[0] > range[1]) std::swap(range[0], range[1]);
}

// Groups of one to four transforms, which use up all of them.
bool AreGroups(const std::vector<u32>& sizes, std::size_t transformCount) {
    // Sizes 1, 4 and 2 need exactly 7 transforms. No sizes with no transforms also passes, which
    // is what permits a cloth without groups.
    std::size_t sum = 0;
    for (u32 size : sizes) {
        if (!size || size > MAX_GROUP_TRANSFORMS) return false;
        sum += size;
    }
    return sum == transformCount;
}

bool CGeometryReader::ReadCloth(MdlCloth* cloth) {
    const auto header = cloth->header = m_reader.Read<MdlFileCloth>();
    // A cloth vertex is 12 bytes plus 8 per texture coordinate set, so two sets make 28 bytes.
    const u32 vertexBytes = 12 + 8 * header.texCoordSets;
    const bool lockAll = header.clothFlags & MODEL_CLOTH_LOCK_ALL;
    MdlReadVector(m_reader, &cloth->groupSizes, header.groupCount);
    MdlReadVector(m_reader, &cloth->transforms, header.transformCount);
    // With MODEL_CLOTH_LOCK_ALL there is a lock word for each vertex, otherwise just for the
    // locked ones. Using the wrong count would misplace the reads that follow.
    MdlReadVector(m_reader, &cloth->lockWords, lockAll ? header.vertexCount : header.lockCount);
    MdlReadVector(m_reader, &cloth->vertices, std::size_t{header.vertexCount} * vertexBytes);
    MdlReadVector(m_reader, &cloth->indices, header.indexCount);
    MdlReadVector(m_reader, &cloth->constraints, header.constraintCount);
    MdlReadVector(m_reader, &cloth->softLocks, header.softLockCount);
    for (u32 list = 0; list < 2; ++list) {
        // An edge is two vertex indices and one length.
        MdlReadVector(m_reader, &cloth->edges[list], 2 * header.edgeCounts[list]);
        MdlReadVector(m_reader, &cloth->edgeLengths[list], header.edgeCounts[list]);
    }
    MdlReadVector(m_reader, &cloth->reducedIndices, header.reducedIndexCount);
    const bool isReduced = !(header.clothFlags & MODEL_CLOTH_NO_REDUCED_LEVEL);
    if (isReduced) {
        // Must come before the subtraction, which would wrap if firstSoftVertex were past the end.
        // With 100 vertices and firstSoftVertex 80 there are 20 soft vertices, hence 60 weights
        // and 60 indices.
        if (header.firstSoftVertex > header.vertexCount || header.firstSoftVertex < header.lockCount) return false;
        const u32 softCount = header.vertexCount - header.firstSoftVertex;
        MdlReadVector(m_reader, &cloth->barycentric, 3 * softCount);
        MdlReadVector(m_reader, &cloth->barycentricVertIndex, 3 * softCount);
    }
    if (!m_reader.IsOk()) return false;

    // A cloth without groups counts as having one, so its lock words must be 0.
    const u32 groupCount = std::max(header.groupCount, 1u);
    for (u32 transform : cloth->transforms)
        if (!UseTransform(transform)) return false;
    for (const MdlFileClothConstraint& constraint : cloth->constraints)
        if (!UseTransform(constraint.transform)) return false;
    // The soft vertices are tied to vertices in front of them, so barycentricVertIndex is held
    // below firstSoftVertex and not just below the vertex count. The list is empty when there is
    // no reduced level. Writing header.mass > 0 also turns away NaN.
    return header.vertexCount && header.texCoordSets <= MODEL_TEXCOORD_SETS && header.lockCount <= header.vertexCount &&
           header.rigidness && header.rigidness < 32 && header.mass > 0 && IsMaterial(header.materialIndex) &&
           AreGroups(cloth->groupSizes, cloth->transforms.size()) &&
           std::all_of(cloth->lockWords.begin(), cloth->lockWords.end(), [&](u32 g) { return g < groupCount; }) &&
           AreBelow(cloth->indices, header.vertexCount) && AreBelow(cloth->edges[0], header.vertexCount) &&
           AreBelow(cloth->edges[1], header.vertexCount) && AreBelow(cloth->reducedIndices, header.vertexCount) &&
           AreBelow(cloth->barycentricVertIndex, header.firstSoftVertex) &&
           (!lockAll || !header.softLockCount || header.softLockCount == header.vertexCount - header.lockCount);
}

bool CGeometryReader::ReadLightnings() {
    if (!MdlReadVector(m_reader, &m_out.m_lightningSystems, m_header.lightningSystemCount)) return false;
    // The ends of all systems lie in two flat lists behind the systems, so their lengths are known
    // only after adding up the systems' counts. A single system may lack sources or targets, but
    // neither total may be 0.
    u64 sourceCount = 0, targetCount = 0;
    for (MdlFileLightningSystem& system : m_out.m_lightningSystems) {
        Order(system.lifetime);
        if (system.sourceCount > GR_LIGHTNING_MAX_ENDS || system.targetCount > GR_LIGHTNING_MAX_ENDS) return false;
        if (!IsMaterial(system.materialIndex) || !system.segmentCount || system.segmentCount > MAX_LIGHTNING_SEGMENTS ||
            !AreRanges(system.lifetime))
            return false;
        sourceCount += system.sourceCount;
        targetCount += system.targetCount;
    }
    MdlReadVector(m_reader, &m_out.m_lightningSources, sourceCount);
    MdlReadVector(m_reader, &m_out.m_lightningTargets, targetCount);
    if (!m_reader.IsOk() || !sourceCount || !targetCount) return false;
    const auto check = [](auto& ends) {
        for (auto& end : ends) {
            // Unknown shapes are read as a ring instead of failing the model.
            if (end.shape > GR_LIGHTNING_SHAPE_SPHERE) end.shape = GR_LIGHTNING_SHAPE_RING;
            if (!AreRanges(end.range)) return false;
        }
        return true;
    };
    return check(m_out.m_lightningSources) && check(m_out.m_lightningTargets);
}

bool CGeometryReader::ReadStreaks() {
    // Without systems the section takes no bytes; with them, at least one streak is required.
    if (!m_header.streakSystemCount) return true;
    MdlReadVector(m_reader, &m_out.m_streakSystems, m_header.streakSystemCount);
    MdlReadVector(m_reader, &m_out.m_streaks, m_header.streakCount);
    for (const MdlFileStreakSystem& system : m_out.m_streakSystems)
        if (!IsMaterial(system.materialIndex) || !UseTransform(system.transform)) return false;
    // The negated comparisons refuse NaN as well as zero and negative times.
    for (const MdlFileStreak& streak : m_out.m_streaks)
        if (streak.system >= m_out.m_streakSystems.size() || !(streak.lifeTime > 0) || !(streak.period > 0))
            return false;
    return m_reader.IsOk() && m_header.streakCount;
}

void CGeometryReader::ForceCloudMaterial(u32 index) {
    // Material indices run through the layered materials first and then the binary ones: with 5
    // layered materials, index 7 is binary material 2. The index must have passed IsMaterial. The
    // change is made to the shared material, so other parts that use it are affected too.
    if (index >= m_out.m_layeredMtls.mtls.size()) {
        m_out.m_binaryMtls.mtls[index - m_out.m_layeredMtls.mtls.size()].flags2 |= MODEL_MTL2_KEEP_TEXTURES;
        return;
    }
    MdlLayeredMtl& mtl = m_out.m_layeredMtls.mtls[index];
    mtl.flags2 |= MODEL_MTL2_KEEP_TEXTURES;
    if (mtl.sortOrder == GR_SORT_PLAIN || mtl.sortOrder == GR_SORT_TRANSLUCENT) mtl.sortOrder = GR_SORT_PARTICLES;
}

bool CGeometryReader::ReadClouds() {
    const u32 keyCount = m_header.cloudKeyCount;
    if (!m_header.cloudBlockBytes) return !m_header.cloudCount && !m_header.emitterCount && !keyCount;
    if (!m_header.cloudCount || !m_header.emitterCount) return false;
    // The block size must agree with the counts before anything is read: 2 clouds, 3 emitters and
    // 1 key need 176 + 240 + 24 = 440 bytes. The sum is done in 64 bits so that large counts
    // cannot wrap into a match.
    if (m_header.cloudBlockBytes !=
        u64{88} * m_header.cloudCount + u64{80} * m_header.emitterCount + u64{24} * keyCount)
        return false;
    std::vector<MdlFileEmitter> emitters;
    MdlReadVector(m_reader, &m_out.m_sClouds, m_header.cloudCount);
    MdlReadVector(m_reader, &emitters, m_header.emitterCount);
    MdlReadVector(m_reader, &m_out.m_cloudPlanes, keyCount);
    MdlReadVector(m_reader, &m_out.m_cloudDrags, keyCount);
    MdlReadVector(m_reader, &m_out.m_cloudTypes, keyCount);
    // The cloud's index is stored in a byte below, so 256 clouds, numbered 0 to 255, are the most
    // it can tell apart.
    if (!m_reader.IsOk() || m_out.m_sClouds.size() > 256) return false;
    for (u32& type : m_out.m_cloudTypes)
        if (type > GR_CLOUD_OBSTACLE_KILL) type = GR_CLOUD_OBSTACLE_REFLECT;

    std::vector<u8> clouds;
    u64 emitterCount = 0, keysUsed = 0;
    for (MdlFileCloud& cloud : m_out.m_sClouds) {
        Order(cloud.particleLifetime);
        // A zero flipbookCellX means no flipbook, and the remaining flipbook fields must then be
        // zero too.
        const bool hasFlipbook = cloud.flipbookCellX;
        if (!hasFlipbook && (cloud.flipbookCellY || cloud.flipbookStart || cloud.flipbookCount || cloud.flipbookFps))
            return false;
        if (cloud.flipbookCount > MAX_FLIPBOOK_FRAMES) return false;
        // The lifetime is already ordered, so a positive first value makes the second positive as
        // well, unless it is NaN, which AreRanges catches.
        if (!IsMaterial(cloud.materialIndex) || !UseTransform(cloud.transform) || !(cloud.scale >= 0) ||
            !(cloud.particleLifetime[0] > 0) || !AreRanges(cloud.particleLifetime))
            return false;
        ForceCloudMaterial(cloud.materialIndex);
        emitterCount += cloud.emitterCount;
        keysUsed += cloud.keyCount;
        // Checked before the insert so that clouds cannot outgrow the emitter list. The limit of
        // 255 per cloud keeps the byte-sized ordinals in MdlSortEmitters from wrapping.
        if (emitterCount > m_header.emitterCount || keysUsed > keyCount || cloud.emitterCount > 255) return false;
        // Emitters are stored cloud by cloud, so this rebuilds the owner of each: emitter counts 2
        // and 1 give 0, 0, 1.
        clouds.insert(clouds.end(), cloud.emitterCount, static_cast<u8>(&cloud - m_out.m_sClouds.data()));
    }
    // Makes clouds as long as emitters, which MdlSortEmitters relies on when it indexes both
    // alike. Unused keys, by contrast, are tolerated.
    if (emitterCount != m_header.emitterCount) return false;

    MdlSortEmitters(&m_out, emitters, clouds);
    return std::all_of(emitters.begin(), emitters.end(), [](const MdlFileEmitter& emitter) {
        return emitter.period > 0 && emitter.particleMass[0] > 0 && emitter.particleMass[1] > 0 &&
               AreRanges(emitter.shapeSize, emitter.inheritVelocity, emitter.radialSpeed, emitter.randomSpeed,
                         emitter.particleMass);
    });
}

// ---- Meshes ----

bool CGeometryReader::ReadMesh(MdlMesh* mesh) {
    const auto header = m_reader.Read<MdlFileMesh>();
    if (!header.indexCounts[0] || !header.vertexCount || !header.groupCount || !header.transformCount) return false;
    mesh->materialIndex = header.materialIndex;
    mesh->fvf = ModelFvfFromLayout(header.fvf);
    mesh->vertexCount = header.vertexCount;
    mesh->isHiddenFar = header.isHiddenFar;
    const u32 stride = GrFvfGetStride(mesh->fvf);
    for (u32 level = 0; level < 3; ++level) {
        mesh->indexCounts[level] = header.indexCounts[level];
        // A level with the same index count as the one before has no list in the file and stays
        // empty here. Counts 600, 600, 300 read levels 0 and 2 only, so whoever uses level 1 must
        // look at indexCounts and go back to level 0.
        if (!level || header.indexCounts[level] != header.indexCounts[level - 1])
            MdlReadVector(m_reader, &mesh->indices[level], header.indexCounts[level]);
    }
    MdlReadVector(m_reader, &mesh->vertices, std::size_t{header.vertexCount} * stride);
    MdlReadVector(m_reader, &mesh->groupSizes, header.groupCount);
    MdlReadVector(m_reader, &mesh->transforms, header.transformCount);
    MdlReadVector(m_reader, &mesh->lockedVertices, header.lockedVertexCount);
    if (!m_reader.IsOk() || !(mesh->fvf & GR_FVF_POSITION)) return false;

    for (const std::vector<u16>& indices : mesh->indices)
        if (!AreBelow(indices, mesh->vertexCount)) return false;
    for (u32 transform : mesh->transforms)
        if (transform == ~0u || !UseTransform(transform)) return false;
    // The group number lies straight after the position, so the walk starts at the size of a
    // position and steps by whole vertices. Positions were required above, or this offset would be
    // wrong. The copy avoids an unaligned read from the byte buffer.
    if (mesh->fvf & GR_FVF_GROUP)
        for (std::size_t at = GrFvfGetStride(GR_FVF_POSITION); at < mesh->vertices.size(); at += stride) {
            u32 group;
            std::memcpy(&group, mesh->vertices.data() + at, sizeof group);
            if (group >= mesh->groupSizes.size()) return false;
        }
    return IsMaterial(mesh->materialIndex) && AreGroups(mesh->groupSizes, mesh->transforms.size());
}

bool CGeometryReader::ReadCollision() {
    const auto header = m_reader.Read<MdlFileCollision>();
    std::vector<u16> indices;
    std::vector<Coord3f> vertices;
    MdlReadVector(m_reader, &indices, header.indexCount);
    MdlReadVector(m_reader, &vertices, header.vertexCount);
    if (!m_reader.IsOk() || indices.empty() || !AreBelow(indices, header.vertexCount)) return false;
    // The geoset goes to m_collisions straight away and stays there even if a later section fails.
    m_out.m_collisions.push_back(
        GrGeosetCreate(header.vertexCount, GR_FVF_POSITION, vertices.data(), header.indexCount, indices.data()));
    return true;
}

bool CGeometryReader::ReadVisObjects(std::vector<MdlFileVisObject>* list) {
    if (!MdlReadVector(m_reader, list, m_reader.Read<u32>())) return false;
    for (const MdlFileVisObject& object : *list) {
        // Clouds are the last section.
        const u32 cloudCount = m_header.cloudCount;
        // The limit for an index depends on the object's type, which selects the entry. Cloud
        // numbers come from the header because the clouds are not loaded yet; ReadClouds later
        // fails unless that many are really there. The ~0u entry in effect leaves type 3 without a
        // limit.
        const std::size_t counts[] = {
            m_out.GetPartCount() + cloudCount, m_out.m_lights.size(), cloudCount, ~0u, m_out.m_cloths.size(),
            m_out.GetPartCount() + cloudCount};
        if (object.type >= arrsize(counts) || object.index >= counts[object.type]) return false;
    }
    return true;
}

u32 CGeometryReader::Read() {
    // Reads through a copy, so the position does not move and the header below starts at the same
    // bytes. A wrong version is thus reported as such even if the chunk is too short for this
    // header.
    if (CByteReader(m_reader).Read<u32>() != MODEL_VERSION) return MODEL_ERROR_VERSION;
    m_header = m_reader.Read<MdlFileGeometry>();
    if (!m_reader.IsOk()) return MODEL_ERROR_HEADER;
    m_out.m_modelSignature = m_header.modelSignature;
    m_out.m_visibilitySignature = m_header.visibilitySignature;
    m_out.m_classFlags = m_header.classFlags;
    if (m_header.classFlags & 0x1000) m_out.m_geometryFlags |= MODEL_GEOMETRY_FLAG_CLASS_1000;
    // These class flags request the same reserved transforms that materials can ask for on their
    // own.
    if (m_header.classFlags & 0x8000) m_out.m_geometryFlags |= MODEL_GEOMETRY_FLAG_RESERVE_TEX_IDENTITY_TRANSFORM;
    if (m_header.classFlags & 0x10000) m_out.m_geometryFlags |= MODEL_GEOMETRY_FLAG_RESERVE_TEX_PROJECTION_TRANSFORM;

    if (!ReadLights()) return MODEL_ERROR_LIGHTS;
    if (!ReadLayeredMtls() || !ReadBinaryMtls()) return MODEL_ERROR_MATERIALS;
    if (m_header.sectionFlags & MODEL_SECTION_CLOTHS) {
        const u32 count = m_reader.Read<MdlFileClothSection>().clothCount;
        if (!m_reader.IsOk() || !ReadAll(&m_out.m_cloths, count, &CGeometryReader::ReadCloth))
            return MODEL_ERROR_CLOTHS;
    }
    if (m_header.sectionFlags & MODEL_SECTION_LIGHTNINGS && !ReadLightnings()) return MODEL_ERROR_LIGHTNINGS;
    if (m_header.meshCount > 254 || !ReadAll(&m_out.m_meshes, m_header.meshCount, &CGeometryReader::ReadMesh))
        return MODEL_ERROR_MESHES;
    for (u32 i = 0; i < m_header.collisionCount; ++i)
        if (!ReadCollision()) return MODEL_ERROR_MESHES;
    if (!ReadStreaks()) return MODEL_ERROR_STREAKS;
    if (!ReadAll(&m_out.m_visObjectLists, m_header.visObjectListCount, &CGeometryReader::ReadVisObjects))
        return MODEL_ERROR_VIS_OBJECTS;
    if (!ReadClouds()) return MODEL_ERROR_CLOUDS;
    // Leftover bytes mean that the counts and the data disagree, so they count as an error.
    if (!m_reader.IsAtEnd()) return MODEL_ERROR_LENGTH;
    // Has to wait until the clouds are in; the sum is nonzero if one of the three lists has an
    // entry.
    if (m_out.m_sClouds.size() + m_out.m_cloths.size() + m_out.m_lightningSystems.size())
        m_out.m_geometryFlags |= MODEL_GEOMETRY_FLAG_EFFECTS;
    return MODEL_OK;
}

}  // namespace

// Appends the emitters ordered by the low byte of their sort key, with two parallel lists for the
// owning cloud and the emitter's rank within it. Keys 5, 2, 1, 2 with clouds 0, 0, 1, 1 come out
// as emitters 2, 1, 3, 0, clouds 1, 0, 1, 0 and ordinals 0, 0, 1, 1. Both spans must have the same
// length, and a cloud may have at most 256 emitters before its ordinals repeat.
void MdlSortEmitters(CModelGeometry* geometry, std::span<const MdlFileEmitter> emitters, std::span<const u8> clouds) {
    std::vector<u32> order(emitters.size());
    for (u32 i = 0; i < order.size(); ++i)
        order[i] = i;
    // Stable, so emitters with equal keys keep their file order and the ordinals do not vary
    // between runs.
    std::stable_sort(order.begin(), order.end(),
                     [&](u32 a, u32 b) { return (emitters[a].sortKey & 0xFF) < (emitters[b].sortKey & 0xFF); });
    u8 counts[256] = {};
    for (u32 index : order) {
        geometry->m_emitters.push_back(emitters[index]);
        geometry->m_emitterClouds.push_back(clouds[index]);
        geometry->m_emitterOrdinals.push_back(counts[clouds[index]]++);
    }
}

// Expects a geometry with its texture and material paths set and its other lists empty, because
// sections append to them. On a result other than MODEL_OK it may be partly filled and should not
// be used.
u32 ModelGeometryParse(CModelGeometry* geometry, std::span<const u8> chunk) {
    return CGeometryReader(geometry, chunk).Read();
}

/*
 * Gathers what is needed to draw a batch of simple models: a geoset and flags for each file, and
 * one list of textures without duplicates that the files index into. ModelGetClusterInfo takes
 * each file through Load, tests it with IsSimple, builds its geosets and then looks its texture
 * path up among those already met. A geometry is held for one turn of the loop only.
 */
#include "Base/Log.h"
#include "Base/Str.h"
#include "Model/MdlInst.h"

namespace {

// One mesh of one texture, without anything that only an instance could do.
bool IsSimple(const CModelGeometry& geometry) {
    const MdlLayeredMtls& layered = geometry.m_layeredMtls;
    if (geometry.m_meshes.size() != 1 || geometry.GetMtlCount() != 1 || layered.texCoordByteFlag) return false;
    if (layered.mtls.empty()) return true;
    // No flag but the culling one may be set on the material, and none but the alpha test on its
    // first layer. The shader count is tested first because entry 0 of the layer lists is read
    // next.
    return layered.mtls[0].shaderCount && !(layered.mtls[0].flags & ~u32{GR_MATERIAL_DISABLE_CULLING}) &&
           !(layered.shaders.texFlags[0] & ~u32{GR_TEXFLAG_ALPHA_TEST_HIGH}) &&
           layered.shaders.texOp[0] == GR_TEXOP_BLEND;
}

// A geometry that is returned carries a reference that the caller must release; one without parts
// is released here and gives null.
CModelGeometry* Load(const char16_t* fileName) {
    CModelGeometry* geometry;
    ModelLoad(fileName, &geometry, nullptr);
    ModelDataAddRef(geometry);
    if (geometry->GetPartCount()) return geometry;
    ModelDataRelease(geometry, true);
    return nullptr;
}

}  // namespace

void ModelGetClusterInfo(std::span<const char16_t* const> fileNames, HGrGeoset* geosets, u32* textureCount,
                         u32* textureIndices, HGrTexture* textures, u32* clusterFlags) {
    ASSERT(!fileNames.empty());
    ASSERT(geosets && textureIndices && textures && clusterFlags && textureCount);
    std::vector<std::u16string> texturePaths;  // of `textures`
    for (u32 i = 0; i < fileNames.size(); ++i) {
        textureIndices[i] = 0;
        CModelGeometry* geometry = Load(fileNames[i]);
        if (!geometry) {
            geosets[i] = {};
            continue;
        }
        if (!IsSimple(*geometry)) {
            LogMsg(LOG_ERROR, "Model: GetClusterInfo failed on '%S' %s", FileGetDisplayName(fileNames[i]).c_str(),
                   "(undefined)");
            ModelDataRelease(geometry, true);
            continue;
        }
        if (!geometry->m_layeredMtls.mtls.empty() && !geometry->m_layeredMtls.mtls[0].flags)
            LogMsg(LOG_PERF, "ClusterModel '%S' doesn't use GR_MATERIAL_DISABLE_CULLING",
                   FileGetDisplayName(fileNames[i]).c_str());
        ModelGeometryBuildGeosets(geometry);
        geosets[i] = HandleDuplicate(geometry->m_geosets[0]);
        clusterFlags[i] = (geometry->m_classFlags & 0x1000 ? MODEL_CLUSTER_CLASS_1000 : 0u) |
                          (geometry->m_meshes[0].fvf & GR_FVF_TEXCOORDS(2) ? MODEL_CLUSTER_TEXCOORDS : 0u);

        const std::u16string path =
            geometry->m_texPaths.empty() ? u"" : MdlResolvePath(geometry->m_name, geometry->m_texPaths[0]);
        u32& index = textureIndices[i];
        // Case doesn't matter: files with the textures A, B and a get the indices 0, 1 and 0, and
        // two textures are created.
        while (index < texturePaths.size() && StrCmpI(texturePaths[index].c_str(), path.c_str()))
            ++index;
        if (index == texturePaths.size()) {
            texturePaths.push_back(path);
            textures[index] = GrTextureCreateFromFile(path.c_str(), GR_TEXTURE_SOURCE_ONLY);
        }
        ModelDataRelease(geometry, true);
    }
    *textureCount = static_cast<u32>(texturePaths.size());
    for (u32 i = *textureCount; i < fileNames.size(); ++i)
        textures[i] = {};
}

#pragma once
#include "Model/MdlCombine.h"

// How ModelCombine works. Everything that the parts draw with one material comes into one combo, which becomes one
// submodel: MdlCombine.cpp finds the combos and makes their materials, MdlCombineMesh.cpp joins the vertices, and
// MdlCombineBones.cpp takes the bones out that nothing moves by.

constexpr u32 MAX_TRANSFORM_IDS = 4;  // bones that a vertex follows

struct ComboGroup {               // of vertices that follow the same bones
    std::vector<u32> transforms;  // rising
    u32 number = 0;
    u32 vertexCount = 0;
};

struct ComboVertex {  // of the output, by where it comes from
    u32 mesh;
    u32 vertex;
    u32 group;
    i32 seam;  // -1: none
};

struct Combo {
    // The material; without binary textures it is a layered one.
    bool isBinary = false;
    MdlLayeredMtl layeredMtl = {};
    MdlBinaryMtl binaryMtl = {};
    struct Layer {
        u32 texPathIndex;  // in the output
        u32 texIndex;      // in the part
        u32 blit, texFlags, texTransformHash, texOp;
        i32 texArray;
        bool operator==(const Layer&) const = default;
    };
    std::vector<Layer> layers;  // or textures
    std::vector<MdlMtlConst> consts;
    std::vector<MdlMtlUvAnim> uvAnims;
    u32 amatIndex = 0;      // in the output
    u32 visTrack = 0;       // counts from 1; 0: none
    u32 materialIndex = 0;  // in the output

    // What is drawn with it.
    u32 fvf = 0;  // of all meshes
    u32 vertexCount = 0;
    std::vector<const MdlMesh*> meshes;
    std::vector<const MdlCloth*> cloths;
    struct Cloud {
        const CModelGeometry* part;
        u32 index;
    };
    std::vector<Cloud> clouds;

    std::vector<ComboGroup> groups;
    std::vector<ComboVertex> vertices;
    std::vector<std::vector<u32>> remaps;  // for each mesh the new numbers of its vertices
    std::vector<u8> output;                // the vertices as they are drawn

    bool HasSameMaterial(const Combo& other) const;
    u32 FindGroup(std::vector<u32> transforms);
};

struct ComboSet {
    std::vector<Combo> combos;
    std::vector<std::u16string> texPaths, amatPaths;
    i32 blitPaths[MODEL_NUM_TEX_BLITIDS] = {-1, -1, -1, -1, -1, -1};  // the texture that stands for each slot

    struct Bone {
        bool isUsed = false;  // something moves by it
        bool isKept = false;  // for its children or its action points
        i32 index = -1;       // among those that are kept
        i32 transform = -1;   // of the renderer model
        u32 actionPointCount = 0;
    };
    std::vector<Bone> bones;
};

// Joins vertices at the seams between parts, and marks the bones that vertices follow.
void ComboJoinVertices(ComboSet* set);
void ComboWriteMesh(const ComboSet& set, Combo* combo, MdlMesh* mesh);

// Rewrites the skeleton's bones, action points and deformers. Answers for each emitter of the combos, in their order,
// the number of its action point.
std::vector<u32> ComboRewriteSkeleton(ComboSet* set, CModelGeometry* output, CModelSkeleton* skeleton);

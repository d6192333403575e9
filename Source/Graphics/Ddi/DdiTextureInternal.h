#pragma once
#include <memory>
#include <vector>

#include "Graphics/Ddi.h"

// Textures as the back ends hold them. One is made when a draw or a record first names its id, from the picture
// that the renderer has; after that the renderer only tells what changed.

class CDdiContext;

constexpr u32 SHADER_MAX_STAGES = 7;  // texture units that a pass can use

// A back end derives its own, which frees the device's texture at the end.
struct DdiTexture {
    virtual ~DdiTexture() = default;
    bool IsRenderTarget() const { return flags & GR_TEXTURE_RENDER_TARGET; }

    u32 id = 0;
    u32 type = DDI_TEXTURE_2D;
    Coord2u dims;
    u32 levels = 1;
    u32 flags = 0;  // EGrTextureFlag
    u32 format = 0;
    u32 bitsPerPixel = 0;
    bool isMade = false;  // on the device; else draws see nothing
};

class CDdiTextures {
public:
    explicit CDdiTextures(CDdiContext& context) : m_context(context) {}

    DdiTexture& Get(u32 id);                                                         // made when it isn't there
    const DdiTexture* Find(u32 id) const;                                            // null when it isn't there
    std::span<const std::unique_ptr<DdiTexture>> All() const { return m_textures; }  // by id, with gaps
    void Destroy(u32 id);
    void DestroyAll() { m_textures.clear(); }
    void ForgetFailed();  // their next use tries again

    // To the units from 0 on; DDI_INVALID_ID leaves one empty, as all further ones are.
    void Bind(std::span<const u32> ids);
    void Prepare(const DdiCmdTextureUpdate& command);
    void UpdateRect(const DdiCmdTextureUpdateRect& command);

private:
    void ChooseFormat(DdiTexture* texture) const;

    CDdiContext& m_context;
    std::vector<std::unique_ptr<DdiTexture>> m_textures;  // by id
    u32 m_bound[SHADER_MAX_STAGES];
    u32 m_boundCount = 0;
};

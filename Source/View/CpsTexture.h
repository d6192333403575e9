#pragma once
#include <optional>

#include "Text/ConstLook.h"
#include "View/CpsApi.h"

// The textures of composites. Each component of a player paints its own pictures into the textures of the body, in the
// rectangles that are its own there (ConstCompositeGetRects), and in the colours of skin, hair and dye where a mask
// allows it. Pictures from files are shared by all who use them; while one is still on its way its smaller copy stands
// in for it.

// ---- Shared pictures ----
enum ECpsCacheFlag : u32 {
    CPS_CACHE_HALF = 0x1,
    CPS_CACHE_PLACEHOLDER = 0x2,  // the smaller copy will do for a while; with HALF: made from the full file
};
HGrTexture CpsCacheGetTexture(u32 fileId, u32 flags, bool* isPlaceholder = nullptr);  // a new handle
void CpsCacheFlush();

// ---- Models of creatures ----
HModel CpsCacheCreateMonsterModel(u32 agentId, u32 classId, const Coord3f& position);
HModel CpsCacheCreateModelFromFiles(u32 modelFileId, u32 geometryFileId, const Coord3f& position);
// The composites that the class of an agent names, at most seven of them.
constexpr u32 CPS_NPC_COMPOSITES = 7;
u32 CpsGetNpcComposites(u32 agentId, u32 (&ids)[CPS_NPC_COMPOSITES]);

// The pictures for the interface that a model file carries. Either may be null, and becomes so when there is none.
void CpsLoadUiImpostor(const char16_t* fileName, HGrTexture* picture, u32 pictureFlags, HGrTexture* mask,
                       u32 maskFlags);

// ---- Painting ----
ConstColorInfo CpsUnpackDye(u32 color, u32 itemFlags, u32 dye);  // as items have them
void CpsTexAdjustColor(HGrTexture texture, const ConstColorInfo& color);
HGrTexture CpsTexCreateBlank(u32 blitId, u32 resolution, u32 textureFlags);
void CpsTexPaintTabard(HGrTexture texture, u32 resolution, u32 teamColorId, const GuildTabard* tabard);

struct CpsPaintPlace {  // whose component, on which body
    HModel model;
    u32 profession;
    u32 sex;
    u32 component;
    u32 resolution;
};
void CpsTexBlitRects(const CpsPaintPlace& place, HGrTexture source, u32 blitId, u32 bltFlags);
// The same, with the colours changed where the mask says so, or everywhere.
void CpsTexBlitColored(const CpsPaintPlace& place, HGrTexture source, u32 blitId, u32 bltFlags,
                       const ConstColorInfo& color, HGrTexture mask);

// What one composite brings to a component.
class CCompositeComponent {
public:
    CCompositeComponent() = default;
    ~CCompositeComponent() { Clear(); }
    CCompositeComponent(const CCompositeComponent&) = delete;
    CCompositeComponent& operator=(const CCompositeComponent&) = delete;

    u32 GetId() const { return m_id; }  // 0: empty
    void Clear();
    bool Set(u32 compositeId, u32 sex, u32 resolution);  // true: some pictures are still placeholders
    bool PollTextures();                                 // asks for them again; the same answer
    void SetDyeColor(const ConstColorEntry& color) { m_dye = ConstColorEntryToFloats(color); }
    void SetSkin(const ConstColorEntry& color) { m_skin = ConstColorEntryToFloats(color); }
    void SetDyeFloats(const ConstColorInfo& color) { m_dye = m_skin = color; }
    void ClearColors() {
        m_dye.reset();
        m_skin.reset();
    }
    u32 GetGeometry(bool* isOverlay) const;  // file id, 0 none
    void Blit(const CpsPaintPlace& place) const;

private:
    enum ETexture { TEXTURE_COLOR, TEXTURE_DYE_MASK, TEXTURE_SKIN, TEXTURE_SKIN_MASK, TEXTURES };

    u32 m_id = 0;
    u32 m_fileBase = 0;      // of the files for the sex
    u32 m_placeholders = 0;  // bits of textures
    bool m_canDye = false, m_canColorSkin = false, m_isHalf = false, m_isOverlay = false;
    HGrTexture m_texture[TEXTURES];
    std::optional<ConstColorInfo> m_dye, m_skin;
};

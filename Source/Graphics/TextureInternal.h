#pragma once
#include "Base/Hash.h"
#include "Base/List.h"
#include "Graphics/FileInternal.h"
#include "Graphics/GrInternal.h"
#include "Graphics/GrTexture.h"

// The texture object, and what the callbacks of the back ends read of it.
class CGrTexture : public CGrIdObject, public GrFileName {
public:
    CGrTexture(EDdiTexture kind, u32 flags) : CGrIdObject(DDI_ID_TEXTURE), m_kind(kind), m_flags(flags) {}
    ~CGrTexture() override;

    enum EState : u32 {
        READY,
        WAITING,  // for its file
        BROKEN,   // the file can't be decoded
    };

    bool IsRenderTarget() const { return m_flags & GR_TEXTURE_RENDER_TARGET; }
    bool IsReady() const { return m_state == READY; }
    void LoadLater(const char16_t* name);
    bool TakeFile();     // when it is there; false while it isn't
    void WaitForFile();  // if it is being read

    // The picture, read again when it was dropped. Null when there is none.
    u8** GetBits() { return static_cast<u8**>(GetBlock()); }
    u8*** GetCubeBits() { return static_cast<u8***>(GetBlock()); }
    void SetBits(void* bits) { m_bits = bits; }  // takes the block; the old one is the caller's
    void DropBits();                             // of a picture that can be read again

    const EDdiTexture m_kind;
    u32 m_flags;  // EGrTextureFlag
    EState m_state = READY;
    u32 m_format = 0;
    Coord2u m_dims;
    u32 m_levels = 0;
    u32 m_waitingWrites = 0;  // queued modifications that will change this picture,
    u32 m_waitingReads = 0;   // or copy from it
    u32 m_writtenLook = 0;    // looks at the queue that found such a modification too early
    u32 m_readLook = 0;
    bool m_postProcess = false;     // made by GrTextureCreateRenderTargetFormat
    CGrTexture* m_sheet = nullptr;  // of a handle that stands for a part of a sheet: the sheet's texture
    THashLink m_hashLink;           // in the table of shared files
    TLink m_waitLink;

private:
    void* GetBlock();
    void ReadFile();
    bool Read(std::span<const u8> file);

    void* m_bits = nullptr;  // u8** or, of a cube, u8***
    CGrFileWait m_wait;
};

CGrTexture* GrTextureFromHandle(HGrTexture texture);  // for a part of a sheet: the sheet's texture
HGrTexture GrTextureMakeHandle(CGrTexture* texture);

void GrTextureModificationsEndFrame();
// No more frames will end: what can be done is done now, and the queue lets go of its textures and their files.
void GrTextureModificationsFinish();

// ---- Callbacks ----
void DdiTextureUploaded(u32 texture);
void DdiTextureBlt(u32 texture, void* dest, u32 format, u32 pitch, u32 level);
void DdiTextureBltRect(u32 texture, void* const* destLevels, u32 format, const u32* pitches, const Coord2u& dims,
                       const Rect4i& rect, u32 levels);
void DdiTextureCubeBlt(u32 texture, u32 face, void* dest, u32 format, u32 pitch, u32 level);
void DdiTextureGetInfo(u32 texture, Coord2u* dims, u32* levels, u32* flags);
bool DdiTextureGetFormat(u32 texture, u32 candidate, u32* format, u32* bitsPerPixel);
u32 DdiTextureGetType(u32 texture);

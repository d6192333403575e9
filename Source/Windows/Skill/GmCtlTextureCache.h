#pragma once
#include <optional>

#include "Base/Hash.h"
#include "Graphics/GrTypes.h"

// One texture for each file, and how many hold it. It stays when the last of them lets go, so that an icon which comes
// back isn't read again.

class GmCtlTextureCache {
public:
    struct Resize {
        u32 format;
        Coord2u dims;
    };

    GmCtlTextureCache() = default;
    GmCtlTextureCache(const GmCtlTextureCache&) = delete;
    GmCtlTextureCache& operator=(const GmCtlTextureCache&) = delete;
    ~GmCtlTextureCache();  // nothing may be held

    void SetResize(std::optional<Resize> resize) { m_resize = resize; }  // of what is loaded from now on
    void Preload(u32 fileId) { FindOrLoad(fileId); }
    void Acquire(u32 fileId);
    HGrTexture Get(u32 fileId);  // of a file that is held; the handle is the caller's to close
    void Release(u32 fileId);
    void Trim(u32 maxCount);  // frees those that nobody holds, the least recently used first

    u32 Count() const { return m_textureCount; }
    bool Contains(u32 fileId) const { return m_textureTable.Find(fileId); }

private:
    struct Record : THashKeyVal<u32> {
        using THashKeyVal::THashKeyVal;
        THashLink link;
        HGrTexture texture;
        u32 referenceCount = 0;
    };
    Record* FindOrLoad(u32 fileId);
    Record* FindHeld(u32 fileId) const;

    THash<Record, THashKeyVal<u32>> m_textureTable{&Record::link};  // in the order of use
    u32 m_textureCount = 0;
    std::optional<Resize> m_resize;
};

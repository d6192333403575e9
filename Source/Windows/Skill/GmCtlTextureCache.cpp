/*
 * Shares textures by file id and counts their holders. Acquire loads a texture if needed and must
 * come before Get; each Acquire is paired with a Release. Release frees nothing: the texture stays
 * for later use until Trim removes it.
 */
#include "Windows/Skill/GmCtlTextureCache.h"

#include <utility>

#include "Graphics/GrTexture.h"
#include "Text/ConstFile.h"

GmCtlTextureCache::~GmCtlTextureCache() {
    // Removes everything that isn't held, so the assertion catches a missing Release.
    Trim(0);
    ASSERT(!m_textureCount);
}

GmCtlTextureCache::Record* GmCtlTextureCache::FindOrLoad(u32 fileId) {
    if (Record* const known = m_textureTable.Find(fileId)) return known;
    constexpr u32 FLAGS = GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_KEEP_RESIDENT;
    auto* const record = new Record(fileId);
    record->texture = GrTextureCreateFromFile(ConstFileName(fileId), FLAGS);
    if (m_resize) {
        const HGrTexture resized = GrTextureCreateEmpty(m_resize->format, m_resize->dims, 0, FLAGS);
        GrTextureCopy(resized, {0, 0}, record->texture, 0);
        // The cache keeps only the resized copy and closes the one loaded from the file.
        HandleClose(std::exchange(record->texture, resized));
    }
    m_textureTable.Add(record);
    ++m_textureCount;
    return record;
}

GmCtlTextureCache::Record* GmCtlTextureCache::FindHeld(u32 fileId) const {
    Record* const textureRecord = m_textureTable.Find(fileId);
    ASSERT(textureRecord);
    ASSERT(textureRecord->referenceCount);
    return textureRecord;
}

void GmCtlTextureCache::Acquire(u32 fileId) {
    ++FindOrLoad(fileId)->referenceCount;
}

HGrTexture GmCtlTextureCache::Get(u32 fileId) {
    Record* const record = FindHeld(fileId);
    // Changes the record's place in the order that Trim walks from the head.
    m_textureTable.Reposition(record);
    // The caller gets a handle of its own, apart from the one that Trim closes.
    return HandleDuplicate(record->texture);
}

void GmCtlTextureCache::Release(u32 fileId) {
    --FindHeld(fileId)->referenceCount;
}

void GmCtlTextureCache::Trim(u32 maxCount) {
    for (Record* next = m_textureTable.Head(); next && m_textureCount > maxCount;) {
        // Steps on before the record may be deleted.
        Record* const record = std::exchange(next, m_textureTable.Next(next));
        // Held textures are passed over, so more than maxCount may remain: with 3 held, Trim(2)
        // leaves 3.
        if (record->referenceCount) continue;
        HandleClose(record->texture);
        m_textureTable.Remove(record);
        delete record;
        --m_textureCount;
    }
}

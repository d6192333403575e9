/*
 * Keeps the textures in a table by id and fills it on demand. Get asks the renderer for size and
 * type, picks a format, has the context make the texture and stores it even when that failed, so
 * that a failure isn't repeated at each draw until ForgetFailed clears it. Bind and Prepare go
 * through Get, while UpdateRect leaves alone what isn't made yet.
 */
#include "Graphics/Ddi/DdiTextureInternal.h"

#include <algorithm>
#include <bit>

#include "Graphics/Ddi/DdiContextInternal.h"
#include "Image/ImgFormat.h"

const DdiTexture* CDdiTextures::Find(u32 id) const {
    return id < m_textures.size() ? m_textures[id].get() : nullptr;
}

DdiTexture& CDdiTextures::Get(u32 id) {
    if (id < m_textures.size() && m_textures[id]) return *m_textures[id];
    const GrDdiCallbacks& renderer = m_context.m_renderer;
    std::unique_ptr<DdiTexture> texture = m_context.NewTexture();
    texture->id = id;
    texture->type = renderer.DdiTextureGetType(id);
    renderer.DdiTextureGetInfo(id, &texture->dims, &texture->levels, &texture->flags);
    // Pictures may end with two levels of one pixel; devices refuse the second.
    texture->levels =
        std::min(texture->levels, static_cast<u32>(std::bit_width(std::max(texture->dims.x, texture->dims.y))));
    // Needs the fields above, as the context judges the formats by the texture itself.
    ChooseFormat(texture.get());
    if (texture->format == GR_FORMATS)
        m_context.MakePlaceholder(*texture);
    else
        texture->isMade = m_context.MakeTexture(*texture);
    if (m_textures.size() <= id) m_textures.resize(id + 1);
    m_textures[id] = std::move(texture);
    renderer.DdiIdSetPresent(m_context.m_deviceId, DDI_ID_TEXTURE, id);
    return *m_textures[id];
}

// The renderer's best one that the device has; GR_FORMATS when it has none.
void CDdiTextures::ChooseFormat(DdiTexture* texture) const {
    // Bit n stands for format n. The renderer's list is walked from its first choice on, and the
    // first one with its bit set is taken.
    const u32 formats = m_context.GetTextureFormats(*texture);
    for (u32 i = 0; m_context.m_renderer.DdiTextureGetFormat(texture->id, i, &texture->format, &texture->bitsPerPixel);
         ++i)
        if (formats & 1u << texture->format) return;
    texture->format = GR_FORMATS;
}

void CDdiTextures::Destroy(u32 id) {
    ASSERT(id != m_context.m_renderTarget);
    if (id < m_textures.size()) m_textures[id].reset();
}

void CDdiTextures::ForgetFailed() {
    for (std::unique_ptr<DdiTexture>& texture : m_textures)
        if (texture && !texture->isMade) texture.reset();
}

void CDdiTextures::Bind(std::span<const u32> ids) {
    const u32 count = static_cast<u32>(ids.size());
    ASSERT(count <= SHADER_MAX_STAGES);
    // Runs to the longer of the old and the new list, so that units no longer named are emptied:
    // after three textures, binding one sets units 1 and 2 to null.
    for (u32 unit = 0; unit < std::max(count, m_boundCount); ++unit) {
        const u32 id = unit < count ? ids[unit] : DDI_INVALID_ID;
        const u32 old = unit < m_boundCount ? m_bound[unit] : DDI_INVALID_ID;
        if (id != old) m_context.SetTexture(unit, id == DDI_INVALID_ID ? nullptr : &Get(id));
    }
    std::copy(ids.begin(), ids.end(), m_bound);
    m_boundCount = count;
}

void CDdiTextures::Prepare(const DdiCmdTextureUpdate& command) {
    // One bit for each id: bit 5 of word 2 is texture 69. `left &= left - 1` clears the lowest bit
    // that is set.
    for (u32 word = 0; word < command.wordCount; ++word)
        for (u32 left = command.Words()[word]; left; left &= left - 1)
            m_context.UseTexture(Get(word * 32 + std::countr_zero(left)));
}

void CDdiTextures::UpdateRect(const DdiCmdTextureUpdateRect& command) {
    const DdiTexture* found = Find(command.texture);
    if (!found || !found->isMade) return;  // its first use takes the whole picture
    DdiTexture& texture = *m_textures[command.texture];
    ASSERT(texture.type == DDI_TEXTURE_2D);
    const Rect4i rect = {std::max(command.rect.left, 0), std::max(command.rect.top, 0),
                         std::min(command.rect.right, static_cast<i32>(texture.dims.x)),
                         std::min(command.rect.bottom, static_cast<i32>(texture.dims.y))};
    if (rect.left < rect.right && rect.top < rect.bottom) m_context.UpdateTexture(texture, rect);
}

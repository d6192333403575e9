/*
 * Translates vertex formats for Direct3D 9, creates and locks the buffers, and draws triangles
 * from them. A format is set as a plain format word where one can express it, else through a
 * declaration kept for reuse. Draws belong between BeginBatch and EndBatch. The context remembers
 * what it last bound and skips calls that would change nothing, so the remembered values have to
 * change together with the device's.
 */
#include "Base/Log.h"
#include "Graphics/Dx9/DxContextInternal.h"
#include "Graphics/GrFvf.h"

// Buffers, and how vertices are read from them.

// ---- Vertex formats ----

u32 DxFvfFromGr(u32 fvf) {
    // Zero tells SetVertexFormat that no format word can describe these vertices and that they
    // need a declaration.
    if (fvf & (GR_FVF_TANGENT | GR_FVF_BITANGENT | GR_FVF_TANGENT_FRAME)) return 0;
    ASSERT(fvf & GR_FVF_POSITION);
    u32 word = fvf & GR_FVF_GROUP ? PLAT_D3D_FVF_POSITION_GROUP : PLAT_D3D_FVF_POSITION;
    if (fvf & GR_FVF_NORMAL) word |= PLAT_D3D_FVF_NORMAL;
    if (fvf & GR_FVF_DIFFUSE) word |= PLAT_D3D_FVF_DIFFUSE;
    return word | std::popcount(fvf & GR_FVF_TEXCOORD_MASK) * PLAT_D3D_FVF_TEXCOORDS;
}

std::vector<PlatD3dElement> DxFvfGetElements(u32 fvf) {
    constexpr u32 FRAME = GR_FVF_NORMAL | GR_FVF_TANGENT | GR_FVF_BITANGENT;
    ASSERT(!(fvf & GR_FVF_TANGENT_FRAME && fvf & FRAME));
    constexpr struct {
        u32 component;
        u32 floats;
        EPlatD3dElement usage;
    } COMPONENTS[] = {
        {GR_FVF_POSITION, 3, PLAT_D3D_ELEMENT_POSITION},    {GR_FVF_GROUP, 0, PLAT_D3D_ELEMENT_BLEND_INDICES},
        {GR_FVF_NORMAL, 3, PLAT_D3D_ELEMENT_NORMAL},        {GR_FVF_DIFFUSE, 0, PLAT_D3D_ELEMENT_COLOR},
        {GR_FVF_TANGENT, 3, PLAT_D3D_ELEMENT_TANGENT},      {GR_FVF_BITANGENT, 3, PLAT_D3D_ELEMENT_BINORMAL},
        {GR_FVF_TANGENT_FRAME, 0, PLAT_D3D_ELEMENT_NORMAL},
    };
    std::vector<PlatD3dElement> elements;
    // A component is one bit, so subtracting 1 masks the bits below it, and the stride of those is
    // the offset. For 0x200, the second texture coordinates, the mask 0x1FF keeps the first ones
    // and what lies before them. This needs vertices laid out in the order of the bits.
    const auto offsetOf = [&](u32 component) { return GrFvfGetStride(fvf & (component - 1)); };
    for (const auto& component : COMPONENTS)
        if (fvf & component.component)
            elements.push_back({offsetOf(component.component), component.floats, component.usage, 0});
    if (fvf & GR_FVF_TANGENT_FRAME) {
        // The frame is the last row of the table, so the element just added is its normal. Tangent
        // and bitangent follow at steps of 4 bytes: a frame at 12 has them at 16 and 20.
        const u32 offset = elements.back().offset;
        elements.push_back({offset + 4, 0, PLAT_D3D_ELEMENT_TANGENT, 0});
        elements.push_back({offset + 8, 0, PLAT_D3D_ELEMENT_BINORMAL, 0});
    }
    for (u32 i = 0; i < 8; ++i)
        if (fvf & 0x100u << i) elements.push_back({offsetOf(0x100u << i), 2, PLAT_D3D_ELEMENT_TEXCOORD, i});
    return elements;
}

void CDxContext::SetVertexFormat(u32 fvf) {
    if (fvf == m_vertexFormat) return;
    m_vertexFormat = fvf;
    if (const u32 word = DxFvfFromGr(fvf)) {
        DX_CHECK(m_device->SetVertexFormat(word));
        return;
    }
    // A new format gets an empty entry here, which is filled once and found again at later changes
    // of format.
    IPlatD3dDevice::Object& declaration = m_declarations[fvf];
    if (!declaration && m_device->CreateDeclaration(DxFvfGetElements(fvf), &declaration) != PLAT_D3D_OK) return;
    DX_CHECK(m_device->SetDeclaration(declaration));
}

// ---- Buffers ----

std::unique_ptr<CDdiBuffer> CDxContext::MakeBuffer(EDdiBuffer kind, u32 bytes, bool isPerFrame) {
    u32 usage = PLAT_D3D_USAGE_WRITE_ONLY | PLAT_D3D_USAGE_DYNAMIC;
    if (m_isSoftware) usage |= PLAT_D3D_USAGE_SOFTWARE;
    IPlatD3dDevice::Buffer buffer;
    const auto create = [&](EPlatD3dPool pool) {
        return kind == DDI_BUFFER_VERTICES ? m_device->CreateVertexBuffer(bytes, usage, pool, &buffer)
                                           : m_device->CreateIndexBuffer(bytes, usage, pool, &buffer);
    };
    EPlatD3dResult result = create(PLAT_D3D_POOL_DEFAULT);
    // Up to three tries: default pool, default pool again after evicting, then system memory. A
    // driver error ends them at once, since it isn't a lack of room.
    if (result != PLAT_D3D_OK && result != PLAT_D3D_DRIVER_ERROR) {
        m_device->Evict();
        result = create(PLAT_D3D_POOL_DEFAULT);
    }
    if (result != PLAT_D3D_OK && result != PLAT_D3D_DRIVER_ERROR) result = create(PLAT_D3D_POOL_SYSTEM);
    if (result == PLAT_D3D_OK) return std::make_unique<CDxBuffer>(*this, kind, bytes, isPerFrame, std::move(buffer));
    if (result == PLAT_D3D_DRIVER_ERROR) OnDriverError();
    LogMsgThrottled(LOG_ERROR, __FILE__, __LINE__, "No room for a buffer of %u bytes: %u", bytes, u32{result});
    return nullptr;
}

// Without discard the caller promises not to touch what the device may still be reading. Adapters
// with plain locks get no flags, so discard has no effect there. Null means that the lock failed
// and nothing may be written.
void* CDxBuffer::Lock(u32 offset, u32 bytes, bool discard) {
    const u32 flags =
        m_context.GetCompat() & DX_COMPAT_PLAIN_LOCKS
            ? 0
            : PLAT_D3D_LOCK_NO_SYSTEM_LOCK | (discard ? PLAT_D3D_LOCK_DISCARD : PLAT_D3D_LOCK_NO_OVERWRITE);
    void* data = nullptr;
    const EPlatD3dResult result = m_device->Lock(offset, bytes, flags, &data);
    if (result == PLAT_D3D_DRIVER_ERROR) m_context.OnDriverError();
    return result == PLAT_D3D_OK ? data : nullptr;
}

// ---- Draws ----

u32 CDxContext::BeginBatch(GrColor ambient) {
    if (!OpenScene()) return DDI_RESULT_DEVICE_LOST;
    if (ambient != m_ambient) SetRenderState(PLAT_D3D_RS_AMBIENT, m_ambient = ambient);
    // Checked after the scene and the ambient colour are dealt with. The batch counts as begun
    // only when the answer is OK.
    if (m_hasDriverError) return DDI_RESULT_RESET_PENDING;
    m_isInBatch = true;
    return DDI_RESULT_OK;
}

// Nothing stays set that may go before the next batch comes.
void CDxContext::EndBatch() {
    m_isInBatch = false;
    // The remembered values are cleared along with the device's. If they kept the old buffer, the
    // next Draw from it would find no difference and leave the stream unbound.
    DX_CHECK(m_device->SetStream(m_stream = nullptr, m_stride = 0));
    DX_CHECK(m_device->SetIndices(m_indices = nullptr));
    DX_CHECK(m_device->SetPixelShader(m_pixelShader = nullptr));
    DX_CHECK(m_device->SetVertexShader(m_vertexShader = nullptr));
}

void CDxContext::Draw(const DdiGeometry& geometry, u32 drawFlags) {
    // The draw is dropped without an answer; the caller learns of the error from the next
    // BeginBatch.
    if (m_hasDriverError) return;
    const bool isMultisampled = !(drawFlags & GR_MATERIAL_NO_ANTIALIAS);
    if (m_present.backBuffer.samples.type && isMultisampled != m_isMultisampled)
        SetRenderState(PLAT_D3D_RS_MULTISAMPLE, m_isMultisampled = isMultisampled);
    const DdiRange &vertices = geometry.vertices, &indices = geometry.indices;
    const u32 stride = GrFvfGetStride(geometry.fvf);
    const IPlatD3dDevice::Buffer& stream = static_cast<CDxBuffer&>(m_buffers.GetBuffer(vertices)).m_device;
    // The stride is compared too, because vertices of different formats may lie in the same
    // buffer.
    if (stream != m_stream || stride != m_stride) DX_CHECK(m_device->SetStream(m_stream = stream, m_stride = stride));
    EPlatD3dResult result;
    if (indices.serial) {
        const IPlatD3dDevice::Buffer& buffer = static_cast<CDxBuffer&>(m_buffers.GetBuffer(indices)).m_device;
        if (buffer != m_indices) DX_CHECK(m_device->SetIndices(m_indices = buffer));
        // The indices count from the front of the buffer.
        result = m_device->DrawIndexed(PLAT_D3D_TRIANGLES, 0, vertices.first, vertices.count, indices.first,
                                       indices.count / 3);
    } else {
        // Without indices three vertices in a row make a triangle, so 36 vertices give 12.
        result = m_device->Draw(PLAT_D3D_TRIANGLES, vertices.first, vertices.count / 3);
    }
    if (result == PLAT_D3D_DRIVER_ERROR) OnDriverError();
}

/*
 * Keeps vertices and indices in OpenGL buffers and draws triangles from them. Lock hands out
 * scratch memory, and Unlock copies it into the buffer. A vertex buffer makes one vertex array per
 * format on first use; Draw binds it, attaches the index buffer if a different one was attached
 * last, and issues the call. The context remembers which array is bound, so binding has to go
 * through BindArray.
 */
#include "Base/Log.h"
#include "Graphics/Gles3/GlContextInternal.h"
#include "Graphics/GrFvf.h"

// Buffers, and how vertices are read from them. Buffers are written through the target for copies, which leaves the
// arrays alone.

namespace {

struct Attribute {
    u32 component;  // EGrFvf
    u32 place;      // EGlslAttribute
    i32 count;
    bool isBytes;
};
constexpr Attribute ATTRIBUTES[] = {
    {GR_FVF_POSITION, GLSL_ATTRIBUTE_POSITION, 3, false}, {GR_FVF_GROUP, GLSL_ATTRIBUTE_GROUP, 4, true},
    {GR_FVF_NORMAL, GLSL_ATTRIBUTE_NORMAL, 3, false},     {GR_FVF_DIFFUSE, GLSL_ATTRIBUTE_COLOR, 4, true},
    {GR_FVF_TANGENT, GLSL_ATTRIBUTE_TANGENT, 3, false},   {GR_FVF_BITANGENT, GLSL_ATTRIBUTE_BITANGENT, 3, false},
};

void SetAttribute(u32 place, i32 count, bool isBytes, u32 stride, u32 offset) {
    glEnableVertexAttribArray(place);
    // Bytes are normalised: 255 arrives in the shader as 1.0.
    glVertexAttribPointer(place, count, isBytes ? GL_UNSIGNED_BYTE : GL_FLOAT, isBytes, static_cast<GLsizei>(stride),
                          reinterpret_cast<const void*>(std::uintptr_t{offset}));
}

// For the bound array and the bound vertex buffer.
void GlFvfSetAttributes(u32 fvf) {
    const u32 stride = GrFvfGetStride(fvf);
    // Components lie in the order of their bits, so the offset of one is the size of those below
    // it: for bit 0x400 the stride of fvf & 0x3FF. This needs a component of a single bit.
    const auto offsetOf = [&](u32 component) { return GrFvfGetStride(fvf & (component - 1)); };
    for (const Attribute& attribute : ATTRIBUTES)
        if (fvf & attribute.component)
            SetAttribute(attribute.place, attribute.count, attribute.isBytes, stride, offsetOf(attribute.component));
    if (fvf & GR_FVF_TANGENT_FRAME)
        for (u32 i = 0; i < 3; ++i)
            SetAttribute(GLSL_ATTRIBUTE_NORMAL + i, 4, true, stride, offsetOf(GR_FVF_TANGENT_FRAME) + i * 4);
    for (u32 i = 0; i < 8; ++i)
        if (fvf & 0x100u << i) SetAttribute(GLSL_ATTRIBUTE_TEXCOORD + i, 2, false, stride, offsetOf(0x100u << i));
}

}  // namespace

CGlBuffer::CGlBuffer(CGlContext& context, EDdiBuffer kind, u32 bytes, bool isPerFrame)
    : CDdiBuffer(kind, bytes, isPerFrame), m_context(context) {
    glGenBuffers(1, &m_name);
    glBindBuffer(GL_COPY_WRITE_BUFFER, m_name);
    glBufferData(GL_COPY_WRITE_BUFFER, bytes, nullptr, isPerFrame ? GL_STREAM_DRAW : GL_STATIC_DRAW);
}

CGlBuffer::~CGlBuffer() {
    for (const Array& array : m_arrays) {
        // GL unbinds a deleted array and may hand out its name again, so BindArray must not go on
        // taking it for bound.
        m_context.ForgetArray(array.name);
        glDeleteVertexArrays(1, &array.name);
    }
    glDeleteBuffers(1, &m_name);
}

void* CGlBuffer::Lock(u32 offset, u32 bytes, bool discard) {
    m_lockedOffset = offset;
    m_lockedBytes = bytes;
    m_discards = discard;
    // The scratch memory holds until the next GetScratch for this kind, so Unlock must come before
    // another buffer of the kind is locked.
    return m_locked = m_context.GetScratch(m_kind, bytes);
}

void CGlBuffer::Unlock() {
    glBindBuffer(GL_COPY_WRITE_BUFFER, m_name);
    // The device may still read the old contents: it gets new memory instead of waiting.
    if (m_discards)
        glBufferData(GL_COPY_WRITE_BUFFER, m_bytes, nullptr, m_isPerFrame ? GL_STREAM_DRAW : GL_STATIC_DRAW);
    // After a discard just this range has defined contents; whatever else the buffer held is gone.
    glBufferSubData(GL_COPY_WRITE_BUFFER, m_lockedOffset, m_lockedBytes, m_locked);
}

CGlBuffer::Array& CGlBuffer::GetArray(u32 fvf) {
    for (Array& array : m_arrays)
        if (array.fvf == fvf) return array;
    Array array = {fvf, 0, 0};
    glGenVertexArrays(1, &array.name);
    // Bound before the attributes are set, because GL records them, with the vertex buffer they
    // read from, in the bound array.
    m_context.BindArray(array.name);
    glBindBuffer(GL_ARRAY_BUFFER, m_name);
    GlFvfSetAttributes(fvf);
    m_arrays.push_back(array);
    return m_arrays.back();
}

std::unique_ptr<CDdiBuffer> CGlContext::MakeBuffer(EDdiBuffer kind, u32 bytes, bool isPerFrame) {
    while (glGetError() != GL_NO_ERROR) {  // somebody else's
    }
    auto buffer = std::make_unique<CGlBuffer>(*this, kind, bytes, isPerFrame);
    // The constructor doesn't test its allocation, so a failure shows up here; returning then
    // destroys the buffer and its name.
    if (const u32 error = glGetError(); error != GL_NO_ERROR) {
        LogMsgThrottled(LOG_ERROR, __FILE__, __LINE__, "No room for a buffer of %u bytes: 0x%04x", bytes, error);
        return nullptr;
    }
    return buffer;
}

void CGlContext::BindArray(u32 name) {
    if (name != m_array) glBindVertexArray(m_array = name);
}

void CGlContext::Draw(const DdiGeometry& geometry, u32) {
    CGlBuffer::Array& array = static_cast<CGlBuffer&>(m_buffers.GetBuffer(geometry.vertices)).GetArray(geometry.fvf);
    BindArray(array.name);
    const DdiRange& indices = geometry.indices;
    if (!indices.serial) {
        glDrawArrays(GL_TRIANGLES, static_cast<GLint>(geometry.vertices.first),
                     static_cast<GLsizei>(geometry.vertices.count));
        return;
    }
    // The index buffer's binding is part of the array: it has to be made after BindArray and is
    // still there at the next draw, unless the serial differs.
    if (array.indexSerial != indices.serial) {
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, static_cast<CGlBuffer&>(m_buffers.GetBuffer(indices)).m_name);
        array.indexSerial = indices.serial;
    }
    // first counts indices, but GL wants bytes: 6 becomes 12.
    glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(indices.count), GL_UNSIGNED_SHORT,
                   reinterpret_cast<const void*>(std::uintptr_t{indices.first} * sizeof(u16)));
}

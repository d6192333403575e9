#pragma once
#include <atomic>

#include "Base/Assert.h"
#include "Base/Types.h"

// Engine objects leave their module as typed handles. A handle names a small record that counts one
// reference to the object and knows its type by a four-character key; each use checks the key. The
// object deletes itself with its last reference. Any thread may create, use and close handles.
//
//   using HSound = THandle<struct HSoundTag>;
//   HSound sound = HandleCreate<HSound>(new CSoundImp, "HSound", HANDLE_KEY("asnd"));
//   CSoundImp* imp = HandleGet<CSoundImp>(sound, HANDLE_KEY("asnd"));
//   HandleClose(sound);

class CRefObject {
public:
    void AddRef() { m_refCount.fetch_add(1, std::memory_order_relaxed); }
    void Release() {
        const i32 prevCount = m_refCount.fetch_sub(1, std::memory_order_acq_rel);
        ASSERT(prevCount);
        if (prevCount == 1) delete this;
    }

protected:
    CRefObject() = default;
    CRefObject(const CRefObject&) = delete;
    CRefObject& operator=(const CRefObject&) = delete;
    virtual ~CRefObject() { ASSERT(!m_refCount); }

private:
    std::atomic<i32> m_refCount{0};
};

struct HandleRec;

template <class Tag>
struct THandle {
    HandleRec* m_rec = nullptr;
    explicit operator bool() const { return m_rec; }
    bool operator==(const THandle&) const = default;
};

constexpr u32 HANDLE_KEY(const char (&text)[5]) {
    return u32(u8(text[0])) << 24 | u32(u8(text[1])) << 16 | u32(u8(text[2])) << 8 | u32(u8(text[3]));
}

// The untyped operations; modules use the typed ones below.
HandleRec* HandleRecCreate(CRefObject* object, const char* typeName, u32 accessKey);
CRefObject* HandleRecGet(HandleRec* handle, u32 accessKey);
HandleRec* HandleRecDuplicate(HandleRec* handle);
void HandleRecClose(HandleRec* handle);

template <class H>
H HandleCreate(CRefObject* object, const char* typeName, u32 accessKey) {
    return H{HandleRecCreate(object, typeName, accessKey)};
}
template <class C, class Tag>
C* HandleGet(THandle<Tag> handle, u32 accessKey) {  // adds no reference; null for a null handle
    return static_cast<C*>(HandleRecGet(handle.m_rec, accessKey));
}
template <class Tag>
THandle<Tag> HandleDuplicate(THandle<Tag> handle) {
    return {HandleRecDuplicate(handle.m_rec)};
}
template <class Tag>
void HandleClose(THandle<Tag> handle) {
    HandleRecClose(handle.m_rec);
}
template <class Tag>
void HandleCloseSafe(THandle<Tag> handle) {  // a null handle does nothing
    if (handle) HandleRecClose(handle.m_rec);
}

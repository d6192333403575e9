/*
 * Gives every graphics object a small number, unique within its type while the object lives, and
 * finds the object again by it. Each type has a table of pages; taking and returning ids happens
 * under its lock, while look-ups read the page pointers atomically. Constructing an object enters
 * it, and destroying it frees the number for reuse.
 */
#include <atomic>
#include <mutex>

#include "Base/Array.h"
#include "Base/Log.h"
#include "Graphics/DeviceInternal.h"
#include "Graphics/GrInternal.h"

namespace {

// Pages never move, so that a look-up needs no lock.
constexpr u32 PAGE_IDS = 1024;
// Together 1024 * 1024 = 1048576 ids for each type.
constexpr u32 PAGES = 1024;

struct IdTable {
    std::mutex lock;
    std::atomic<CGrIdObject**> pages[PAGES] = {};
    TArray<u32> freeIds;
    u32 nextId = 0;

    CGrIdObject** Find(u32 id) {
        // Id 2050 is slot 2 of page 2. The acquire pairs with the release in TakeId, so a page
        // that is seen is also seen zeroed.
        CGrIdObject** page = id < PAGE_IDS * PAGES ? pages[id / PAGE_IDS].load(std::memory_order_acquire) : nullptr;
        return page ? &page[id % PAGE_IDS] : nullptr;
    }
};

IdTable& Table(u32 type) {
    // Built on first use and never deleted, so objects destroyed late in the program can still
    // return their ids.
    static IdTable* const tables = [] {
        IdTable* made = new IdTable[DDI_IDS];
        made[DDI_ID_PERF_GRAPH].nextId = 1;  // 0 means "none" to the performance overlay
        return made;
    }();
    ASSERT(type < DDI_IDS);
    return tables[type];
}

u32 TakeId(u32 type, CGrIdObject* object) {
    IdTable& table = Table(type);
    std::lock_guard lock(table.lock);
    const u32 id = table.freeIds.IsEmpty() ? table.nextId++ : table.freeIds.Pop();
    ASSERT(id < PAGE_IDS * PAGES);
    if (!table.Find(id)) {
        void* page = MemAlloc(PAGE_IDS * sizeof(CGrIdObject*), MEM_FLAG_ZERO);
        table.pages[id / PAGE_IDS].store(static_cast<CGrIdObject**>(page), std::memory_order_release);
    }
    *table.Find(id) = object;
    return id;
}

void ReturnId(u32 type, u32 id) {
    IdTable& table = Table(type);
    std::lock_guard lock(table.lock);
    *table.Find(id) = nullptr;
    table.freeIds.Add(id);
}

}  // namespace

// The object can be found from here on, before the constructors of derived classes have run.
CGrIdObject::CGrIdObject(u32 type) : m_type(type), m_id(TakeId(type, this)) {}

CGrIdObject::~CGrIdObject() {
    ASSERT((m_id != DDI_INVALID_ID) == (m_type < DDI_IDS));
    // Must come before the id is returned, or a new object could take the id and lose its own
    // resources to this call.
    GrDevicesDropResource(m_type, m_id);
    ReturnId(m_type, m_id);
}

CGrIdObject* GrIdFindObject(u32 type, u32 id) {
    CGrIdObject** place = Table(type).Find(id);
    return place ? *place : nullptr;
}

CGrIdObject* GrIdGetObject(u32 type, u32 id) {
    CGrIdObject* ptr = GrIdFindObject(type, id);
    if (!ptr) LogMsg(LOG_ERROR, "Dereferenced id object of type %u is null.\n", type);
    ASSERT(ptr);
    return ptr;
}

CGrIdObject* GrIdCheckType(CGrIdObject* ptr, u32 type) {
    ASSERT(ptr);
    if (ptr->GetType() != type)
        LogMsg(LOG_ERROR, "Unexpected type on id object.  Expected %u, got %u.\n", type, ptr->GetType());
    ASSERT(ptr->GetType() == type);
    return ptr;
}

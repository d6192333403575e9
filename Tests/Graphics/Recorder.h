#pragma once
#include <vector>

#include "Graphics/GrDevice.h"

// A back end that draws nothing and keeps every record, in place of the null device. The records' memory is
// gone after the run, so each is copied when it arrives.

class CRecorder {
public:
    CRecorder();
    ~CRecorder();

    struct Record {
        u32 id;
        std::vector<u64> bytes;
        template <class C>
        const C& As() const {
            return *reinterpret_cast<const C*>(bytes.data());
        }
    };

    HGrDevice m_device;
    u32 m_deviceId = 0;
    std::vector<Record> m_records;  // nested ones of batches, too
    u32 m_runs = 0;
    u32 m_answer = DDI_RESULT_OK;
    const GrDdiCallbacks* m_callbacks = nullptr;
    void (*m_onRecord)(const GrCommand& record) = nullptr;

    template <class C>
    std::vector<C> All() const {  // of one kind
        std::vector<C> found;
        for (const Record& record : m_records)
            if (record.id == C::ID) found.push_back(record.As<C>());
        return found;
    }
    std::vector<u32> Ids() const {
        std::vector<u32> ids;
        for (const Record& record : m_records)
            ids.push_back(record.id);
        return ids;
    }
    void Clear() {
        m_records.clear();
        m_runs = 0;
    }

private:
    static u32 Execute(u32 deviceId, u32 bytes, const GrCommand* commands);
    DdiExecute m_before;
};

// Changes records on their way to a real back end, for what the renderer never asks of it. One at a time.
class CRecordFilter {
public:
    using Change = void (*)(GrCommand& record);  // gets nested ones, too
    CRecordFilter(u32 interfaceId, Change change);
    ~CRecordFilter();

private:
    const u32 m_interface;
};

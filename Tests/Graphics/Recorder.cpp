/*
 * Puts functions of its own in place of a back end's entry, through which the renderer hands over
 * its commands as one run of bytes. CRecorder walks the run, copies each record and shows it to an
 * optional hook; CRecordFilter changes a copy and passes it on. Both put the former entry back
 * when destroyed.
 */
#include "Graphics/Recorder.h"

#include <gtest/gtest.h>

#include <cstring>

// The entry is a plain function without context, so only one recorder can exist at a time.
static CRecorder* s_recorder;

CRecorder::CRecorder() : m_before(DdiSetEntry(GR_INTERFACE_NULL, Execute)) {
    s_recorder = this;
    // Needs s_recorder set: creating the device already runs Execute, which takes the callbacks
    // from the create record.
    m_device = GrDeviceCreate(GR_INTERFACE_NULL);
    Clear();
}

CRecorder::~CRecorder() {
    HandleClose(m_device);
    DdiSetEntry(GR_INTERFACE_NULL, m_before);
    s_recorder = nullptr;
}

u32 CRecorder::Execute(u32 deviceId, u32 bytes, const GrCommand* commands) {
    s_recorder->m_deviceId = deviceId;
    ++s_recorder->m_runs;
    const u8* at = reinterpret_cast<const u8*>(commands);
    const u8* const end = at + bytes;
    while (at < end) {
        const GrCommand& record = *reinterpret_cast<const GrCommand*>(at);
        EXPECT_GE(record.bytes, sizeof(GrCommand));
        EXPECT_EQ(record.bytes % 8, 0u);
        if (record.id == DDI_CMD_CREATE) s_recorder->m_callbacks = static_cast<const DdiCmdCreate&>(record).callbacks;
        // Sizes are multiples of 8, so whole u64s hold a record and keep it aligned for As().
        Record copy = {record.id, std::vector<u64>(record.bytes / 8)};
        std::memcpy(copy.bytes.data(), at, record.bytes);
        s_recorder->m_records.push_back(std::move(copy));
        if (s_recorder->m_onRecord) s_recorder->m_onRecord(record);
        at += record.bytes;
    }
    EXPECT_EQ(at, end);
    return s_recorder->m_answer;
}

static CRecordFilter::Change s_change;
static DdiExecute s_filtered;

CRecordFilter::CRecordFilter(u32 interfaceId, Change change) : m_interface(interfaceId) {
    s_change = change;
    s_filtered = DdiSetEntry(interfaceId, [](u32 deviceId, u32 bytes, const GrCommand* commands) {
        std::vector<u64> changed(bytes / 8);
        std::memcpy(changed.data(), commands, bytes);
        GrCommand* record = reinterpret_cast<GrCommand*>(changed.data());
        // The step reads the size after the change, so a change must leave it as it is.
        for (u32 at = 0; at < bytes; at += record->bytes) {
            record = reinterpret_cast<GrCommand*>(changed.data() + at / 8);
            s_change(*record);
        }
        return s_filtered(deviceId, bytes, reinterpret_cast<const GrCommand*>(changed.data()));
    });
}

CRecordFilter::~CRecordFilter() {
    DdiSetEntry(m_interface, s_filtered);
}

/*
 * Merges the sequences of other model files into those of the model being expanded. JoinFiles
 * follows the stored lists from file to file and collects an entry for each model that fits, with
 * the model itself as entry 0. MdlBloatCombineSkeletons then picks, for each sequence id, the
 * sequences of the lowest entry that has it and rebuilds the event table to match. The number of
 * an entry is also what a sequence stores to name its owner, so entries and joined names must grow
 * in step.
 */
#include <algorithm>
#include <vector>

#include "Base/File.h"
#include "Base/Log.h"
#include "Model/MdlDecompInternal.h"

// Models with the same bones share animations: one lists other model files and gets their sequences on top of its own.
// Keys stay where they are; each sequence tells whose they are. Files that those files list join in, too.

namespace {

constexpr u32 STORED_SEQUENCE_FILES = 3005;
constexpr u32 MAX_ENTRIES = 256;  // a byte tells them apart

// A model that takes part, from 1 on another file than the one that is being expanded.
struct Entry {
    u32 fileId = 0;
    MdlFileSkeleton header = {};
    TArray<u8> events;
    TArray<MdlFileSequence> sequences;
};

// An archive file while it is read.
class CLockedFile {
public:
    // Stops at the first step that fails and leaves the later members empty, by which the
    // destructor knows what there is to release.
    CLockedFile(u32 fileId, u8 stream) {
        if (!FileExistsId({}, fileId, stream)) {
            LogMsg(LOG_ERROR, "MdlBloat: unable to find anim file 0x%x", fileId);
            return;
        }
        m_file = FileOpenArchiveId({}, fileId, stream, FILE_OPEN_READ);
        if (!m_file) {
            LogMsg(LOG_ERROR, "MdlBloat: unable to find anim file %S", MdlGetDisplayName(fileId).c_str());
            return;
        }
        m_data = FileLock(m_file);
        if (m_data.empty())
            LogMsg(LOG_ERROR, "MdlBloat: unable to lock file %x", fileId);
        else if (RiffGetType(m_data) == RIFF_TYPE_INVALID)
            LogMsg(LOG_ERROR, "failed to create riff");
        else
            m_riff = RiffOpen(RIFF_OPEN_IN_PLACE, m_data);
    }
    ~CLockedFile() {
        // Released in reverse: the RIFF lies in the locked bytes, and these belong to the open
        // file.
        HandleCloseSafe(m_riff);
        if (!m_data.empty()) FileUnlock(m_file, m_data.data());
        HandleCloseSafe(m_file);
    }
    CLockedFile(const CLockedFile&) = delete;
    CLockedFile& operator=(const CLockedFile&) = delete;

    HRiff GetRiff() const { return m_riff; }  // null when the file is no good

private:
    HFile m_file;
    std::span<const u8> m_data;
    HRiff m_riff;
};

// The fixed records of all animations stand first, then for each one its key counts and keys.
// `getKeyBytes` reads the counts and returns the size of the keys behind them. The loop ends as
// soon as the reader fails, so a damaged count can't keep it running.
void SkipAnims(CByteReader& reader, u32 count, u32 recordBytes, u32 (*getKeyBytes)(CByteReader& reader)) {
    reader.Skip(std::size_t{count} * recordBytes);
    for (u32 i = 0; i < count && reader.IsOk(); ++i)
        reader.Skip(getKeyBytes(reader));
}

// Goes through an expanded skeleton, to find what is wanted of it.
bool ReadSkeleton(std::span<const u8> chunk, Entry* entry) {
    CByteReader reader(chunk);
    const MdlFileSkeleton header = entry->header = reader.Read<MdlFileSkeleton>();
    reader.Skip(std::size_t{header.extentsCount} * sizeof(MdlFileExtents));
    reader.Skip(std::size_t{header.actionPointCount} * sizeof(MdlFileActionPoint));
    SkipAnims(reader, header.geoAnimCount, sizeof(MdlFileGeoAnim), [](CByteReader& r) {
        const auto keys = r.Read<MdlFileGeoAnimKeys>();
        // With 2 position, 3 rotation and 1 scale key that is 32 + 60 + 16 = 108 bytes.
        return 16u * keys.positionKeyCount + 20u * keys.rotationKeyCount + 16u * keys.scaleKeyCount;
    });
    MdlReadRecords(reader, header.visTrackCount, MDL_VIS_TRACKS);
    // Events and sequences are copied, because the entry outlives the file they come from.
    entry->events.Assign(reader.Bytes(header.eventCount * MDL_EVENT_BYTES));
    reader.ReadArray(&entry->sequences, header.seqCount);
    MdlReadRecords(reader, header.deformerCount, MDL_DEFORMERS);
    reader.Skip(std::size_t{header.soundCount} * (sizeof(u32) + sizeof(MdlFileSound)));
    reader.Skip(std::size_t{header.keyedSoundCount} * sizeof(MdlFileKeyedSound));
    SkipAnims(reader, header.uvAnimCount, sizeof(MdlFileUvAnim), [](CByteReader& r) {
        const auto keys = r.Read<MdlFileUvAnimKeys>();
        return 16u * keys.translationKeyCount + 16u * keys.scaleKeyCount;
    });
    MdlReadRecords(reader, u32{header.colorTrackCount} + header.floatTrackCount + header.constFloatTrackCount,
                   MDL_WORD_TRACKS);
    MdlReadRecords(reader, header.constByteTrackCount, MDL_BYTE_TRACKS);
    MdlReadRecords(reader, header.constVectorTrackCount, MDL_VECTOR_TRACKS);
    reader.Skip(header.spawnCount * (sizeof(u32) + sizeof(MdlFileSpawn)));
    // The order of the steps above must match the expanded layout exactly. A part that is skipped
    // with the wrong size is likely to show here, as the reader then doesn't stop at the end.
    return reader.IsOk() && reader.IsAtEnd();
}

// Reads the expanded stream of the other file, so that one must have been expanded before. The
// sequences can be used only if both signatures and the number of geometry animations are the same
// as in `own`; the first difference found is logged. After false, `entry` may be partly filled and
// is of no use.
bool MdlBloatOpenAnimFile(u32 fileId, const MdlFileSkeleton& own, Entry* entry) {
    const CLockedFile file(fileId, MODEL_STREAM_EXPANDED);
    const char* fault = "MdlBloat: Parse error";
    entry->fileId = fileId;
    if (file.GetRiff() && ReadSkeleton(CRiffChunk(file.GetRiff(), MODEL_CHUNK_SKELETON).data, entry)) {
        if (entry->header.modelSignature != own.modelSignature)
            fault = "MdlBloat: Model signatures differ";
        else if (entry->header.geoAnimCount != own.geoAnimCount)
            fault = "MdlBloat: Animation counts differ";
        else if (entry->header.visibilitySignature != own.visibilitySignature)
            fault = "MdlBloat: Vis signatures differ";
        else
            return true;
    }
    LogMsg(LOG_ERROR, fault);
    LogMsg(LOG_ERROR, "failed to combine skeleton %S", MdlGetDisplayName(fileId).c_str());
    return false;
}

// Goes depth first, which settles who wins later: if the model lists B and C, and B lists D, the
// entries are the model 0, B 1, D 2 and C 3. A file that can't be used is passed over and the rest
// of the list still counts.
void JoinFiles(HRiff stored, std::vector<Entry>* entries, MdlSkeletonResult* result) {
    const CRiffChunk list(stored, STORED_SEQUENCE_FILES);
    CByteReader reader(list.data);
    if (reader.Read<u32>() != 1) return;
    const u32 count = reader.Read<u32>();
    std::u16string name;
    for (u32 i = 0; i < count && entries->size() < MAX_ENTRIES && RiffParseStrW(reader, &name); ++i) {
        // The files of an archive have no folder that a path could start from.
        const u32 fileId = ExtractArchiveFileId(name.c_str());
        if (!fileId) {
            LogMsg(LOG_ERROR, "MdlBloat: unable to find anim file %S", name.c_str());
            continue;
        }
        // This also ends circles, where files list each other, since the model itself is among the
        // entries from the start.
        if (std::any_of(entries->begin(), entries->end(), [&](const Entry& e) { return e.fileId == fileId; })) continue;
        Entry entry;
        // The comparison is with the model being expanded and not with the file that listed this
        // one.
        if (!MdlBloatOpenAnimFile(fileId, entries->front().header, &entry)) continue;
        entries->push_back(std::move(entry));
        // The names stand in the order of the entries, so entry k has the name at place k - 1.
        ++result->joinedCount;
        result->joinedNames.Append(reinterpret_cast<const u8*>(name.c_str()), StrBytes(name.c_str()));
        // The list of further files is taken from the stored stream, not from the expanded one
        // opened above. The file stays locked during the recursion, which reads the list in place.
        const CLockedFile file(fileId, MODEL_STREAM_STORED);
        if (file.GetRiff()) JoinFiles(file.GetRiff(), entries, result);
    }
}

}  // namespace

std::u16string MdlGetDisplayName(u32 fileId) {
    char16_t path[FILE_ID_MAX_PATH];
    FileIdToPath(fileId, path);
    return FileGetDisplayName(path);
}

// Replaces `events` and `sequences` by the merged ones, or leaves both as they are when no file
// joins. `header` serves only for the comparison and isn't changed.
void MdlBloatCombineSkeletons(HRiff source, u32 fileId, const MdlFileSkeleton& header, TArray<u8>* events,
                              TArray<MdlFileSequence>* sequences, MdlSkeletonResult* result) {
    std::vector<Entry> entries(1);
    entries[0].fileId = fileId;
    entries[0].header = header;
    JoinFiles(source, &entries, result);
    if (entries.size() == 1) return;
    // The swap moves the model's own data into entry 0 and leaves both outputs empty, ready to be
    // filled.
    entries[0].events.Swap(*events);
    entries[0].sequences.Swap(*sequences);

    struct Candidate {
        u32 entry;
        MdlFileSequence sequence;
    };
    std::vector<Candidate> candidates;
    for (u32 entry = 0; entry < entries.size(); ++entry)
        for (const MdlFileSequence& sequence : entries[entry].sequences)
            if (!sequence.skelIndex) candidates.push_back({entry, sequence});
    // The stable sort keeps sequences with the same id and model in the order they had.
    std::stable_sort(candidates.begin(), candidates.end(), [](const Candidate& a, const Candidate& b) {
        return a.sequence.id != b.sequence.id ? a.sequence.id < b.sequence.id : a.entry < b.entry;
    });
    // Of each id only those of the first model that has it.
    const Candidate* winner = nullptr;
    TArray<u32> times;
    TArray<u8> values;
    for (const Candidate& candidate : candidates) {
        // If id 5 is in entry 0 once and in entry 2 twice, only that of entry 0 stays. If id 9 is
        // in entry 2 alone, both of its sequences stay. The pointer holds because `candidates` no
        // longer changes.
        if (!winner || winner->sequence.id != candidate.sequence.id) winner = &candidate;
        if (winner->entry != candidate.entry) continue;
        // The candidates are sorted by id, so the highest ids are the ones that get lost.
        if (sequences->Count() == 0xFFFF) {
            LogMsg(LOG_ERROR, "skeleton exceeds maximum sequences after combination");
            break;
        }
        MdlFileSequence merged = candidate.sequence;
        merged.skelIndex = static_cast<u8>(candidate.entry);
        const TArray<u8>& from = entries[candidate.entry].events;
        // The events are stored as all times first, then all values, one byte each. With 10
        // events, number 3 has its time at byte 12 and its value at byte 43.
        const u32 eventCount = from.Count() / MDL_EVENT_BYTES;
        u32 first = merged.firstEvent, end = merged.endEvent;
        // A byte tells where its events stand: a sequence whose events find no room any more has none.
        if (end < first || end > eventCount || values.Count() + end - first > 0xFF) first = end = 0;
        merged.firstEvent = static_cast<u8>(values.Count());
        merged.endEvent = static_cast<u8>(values.Count() + end - first);
        for (u32 i = first; i < end; ++i) {
            // Copied as bytes, since the array gives no alignment for a u32.
            std::memcpy(times.Append(1), from.Data() + i * sizeof(u32), sizeof(u32));
            values.Add(from[eventCount * sizeof(u32) + i]);
        }
        sequences->Add(merged);
    }
    // Written in the layout that the loop above reads, times before values.
    CByteWriter writer(*events);
    writer.WriteArray<u32>(times.Span());
    writer.WriteBytes(values.Span());
}

/*
 * Stores server, key and time of the running game in one record with a checksum and reads it back
 * for reconnecting. MissionReconnectWrite fills it, and the queries go through ReadRecord, which
 * clears a record that fails its checks. In playback s_playedBack takes the place of the file.
 */
#include <cstring>

#include "Base/Crc.h"
#include "Base/File.h"
#include "Base/Time.h"
#include "Event/Event.h"
#include "Game/Mission/MsCliConnect.h"
#include "Game/Mission/MsCliConnectInternal.h"
#include "Text/ConstFile.h"

// The record of the running game. It is kept in the archive, so that the player finds back after a crash, too.

namespace {

constexpr u32 RECENT_SECONDS = 600;

struct ReconnectRecord {
    ExeAddress server;
    GameKey gameKey;
    u32 time;  // seconds since 2001
    u32 crc;   // of all before it
};
// The record goes to the file as raw bytes, so its layout is the file format; ReadRecord ignores a
// file of another size.
static_assert(sizeof(ReconnectRecord) == 48);

ReconnectRecord s_playedBack;  // in such a run, which leaves the player's own as it is

u32 GetCrc(const ReconnectRecord& record) {
    return CrcCompute(0, {reinterpret_cast<const u8*>(&record), offsetof(ReconnectRecord, crc)});
}

bool ReadRecord(ReconnectRecord* record) {
    *record = s_playedBack;
    if (EventContextIsPlayback()) return record->time;
    const HFile file = FileOpenId(FILE_RECONNECT, FILE_OPEN_READ);
    if (!file) return false;
    const std::span<const u8> data = FileLock(file);
    if (data.size() == sizeof *record) std::memcpy(record, data.data(), sizeof *record);
    FileUnlock(file, data.data());
    HandleClose(file);
    // Time 0 stands for no record; the checksum catches changed or damaged contents.
    const bool isValid = record->time && record->crc == GetCrc(*record);
    if (!isValid) *record = {};
    return isValid;
}

}  // namespace

void MissionReconnectWrite(const ExeAddress& server, const GameKey& gameKey) {
    ReconnectRecord record = {server, gameKey, TimeGetSeconds(), 0};
    record.crc = GetCrc(record);
    if (EventContextIsPlayback()) {
        s_playedBack = record;
        return;
    }
    const HFile file = FileOpenId(FILE_RECONNECT, FILE_OPEN_WRITE | FILE_OPEN_SAFE_WRITE);
    if (!file) return;
    FileWrite(file, {reinterpret_cast<const u8*>(&record), sizeof record});
    HandleClose(file);
}

bool MissionCliReconnectRecordMatches(const GameKey& key) {
    ReconnectRecord record;
    // A record written at second 1000 matches up to 1599; at 1600 it is too old.
    return ReadRecord(&record) && record.gameKey == key && TimeGetSeconds() - record.time < RECENT_SECONDS;
}
void MissionCliDeleteReconnectRecord() {
    s_playedBack = {};
    if (EventContextIsPlayback()) return;
    char16_t path[FILE_ID_MAX_PATH];
    FileIdToPath(FILE_RECONNECT, path);
    FileDelete(path);
}
ExeAddress MissionCliGetLastServerAddr() {
    ReconnectRecord record;
    // The result can be ignored: without a valid record the address comes back empty.
    ReadRecord(&record);
    return record.server;
}
bool MissionCliReconnect() {
    ReconnectRecord record;
    if (!ReadRecord(&record)) return false;
    // The age isn't checked here, unlike in MissionCliReconnectRecordMatches.
    MissionCliConnectByKey(0, record.gameKey);
    return true;
}

/*
 * Serves files from the realm's archives, and perhaps a program, to clients as compressed
 * packages. CFileStore finds files and their versions and hands the slow compression to a worker.
 * CFileSession takes records in Hear, queues the requests that need data, and sends them one file
 * at a time in Speak. A client must say hello first, and file data flows only as far as its window
 * allows.
 */
#include "Realm/Files.h"

#include <algorithm>

#include "Base/ByteReader.h"
#include "Base/Compress.h"
#include "Base/Crypt.h"
#include "Base/ExeFile.h"
#include "Base/Log.h"
#include "Net/Msg/ProgramSign.h"

constexpr u32 MAX_REQUESTS = 4096;  // of a client at a time
// Speak stops once its output has reached this, so it may go over by the last record.
constexpr u32 SEND_AT_ONCE = 64 << 10;

static void AddRecord(TArray<u8>* out, u32 sequence, EFileRecord type, std::span<const u8> content) {
    CByteWriter writer(*out);
    // The size travels in 16 bits, so longer content has to be cut up by the caller, as Speak does
    // with file data.
    writer.Write(FileRecord{sequence, type, static_cast<u16>(content.size())});
    writer.WriteBytes(content);
}

template <class T>
static std::span<const u8> BytesOf(const T& value) {
    // Only a view: the value must live until the bytes have been copied.
    return {reinterpret_cast<const u8*>(&value), sizeof value};
}

template <class T>
static void CopyVersion(T& to, const FileVersion& from) {
    std::copy(from.begin(), from.end(), to);
}

static bool IsVersion(const u8 (&a)[32], const FileVersion& b) {
    return std::equal(b.begin(), b.end(), a);
}

// ---- What there is ----

CFileStore::~CFileStore() {
    for (const Archive& archive : m_archives)
        ExeArchiveClose(archive.file);
}

bool CFileStore::AddArchive(const char16_t* path) {
    u32 error;
    CExeArchiveFile* file = ExeArchiveOpen(path, FILE_OPEN_READ | FILE_OPEN_SHARED_READ, &error, nullptr);
    // The place in this list is the archive's number everywhere else, so the order of the calls
    // matters.
    if (file) m_archives.push_back({file, {}});
    return file;
}

void CFileStore::SetProgram(u32 fileId, u32 build, std::span<const u8> image, std::span<const u8> signature) {
    m_offer = {fileId, build, static_cast<u32>(image.size()), {}};
    // The hash is of the bare image, while the version below is that of the package made from it.
    CptHash(CPT_SHA256, m_offer.programSha256, image);
    m_program = std::make_shared<CPackedFile>();
    const FilePackagePart part{0, image};
    FilePackageWrite(&m_program->package, {&part, 1});
    m_program->version = FilePackageGetVersion(m_program->package.Span());
    // Packed once for all clients: Pack hands out this same object.
    m_packer.Start(m_program);
    m_signature.Assign(signature);
    // Comes after the hash is filled in, because the offer is what gets signed. A signature that
    // was passed in is used as it is.
    if (signature.empty() && !ProgramSign(m_offer, &m_signature))
        LogMsg(LOG_ERROR, "The program can't be signed: no client will take it");
}

void CFileStore::GetGreeting(u32 clientProgramFileId, TArray<u8>* greeting) const {
    // Without a program to offer, the client gets its own file id back and the signature is empty.
    greeting->Assign(BytesOf(m_offer.programFileId ? m_offer : FileGreeting{.programFileId = clientProgramFileId}));
    greeting->Append(m_signature.Span());
}

bool CFileStore::ReadIn(std::size_t archive, u32 fileId, TArray<u8>* package) {
    if (fileId == FILE_ID_UNUSED || fileId & FILE_ID_RESERVED_BIT) return false;
    return archive < m_archives.size() && FilePackageWriteFile(package, m_archives[archive].file, fileId);
}

FileVersion CFileStore::GetVersionIn(std::size_t archive, u32 fileId) {
    // The program comes before any archive, so a file there with the same id isn't used.
    if (m_program && fileId == m_offer.programFileId) return m_program->version;
    std::unordered_map<u32, FileVersion>* const known =
        archive < m_archives.size() ? &m_archives[archive].versions : nullptr;
    if (known) {
        const auto found = known->find(fileId);
        if (found != known->end()) return found->second;
    }
    TArray<u8> package;
    // A missing file gives the version of all 0 and isn't remembered, so it is looked for again
    // each time.
    if (!ReadIn(archive, fileId, &package)) return {};
    const FileVersion version = FilePackageGetVersion(package.Span());
    if (known) known->emplace(fileId, version);
    return version;
}

std::shared_ptr<const CPackedFile> CFileStore::Pack(u32 fileId, const FileVersion& has) {
    if (m_program && fileId == m_offer.programFileId) return m_program;
    const auto file = std::make_shared<CPackedFile>();
    ReadIn(0, fileId, &file->package);
    file->version = GetVersion(fileId);
    // A client that has nothing sends all 0. That is also the version of a missing file, so
    // without this check an archive lacking the file would seem to match.
    for (std::size_t archive = 0; has != FileVersion{} && archive < m_archives.size(); ++archive) {
        if (GetVersionIn(archive, fileId) != has) continue;
        ReadIn(archive, fileId, &file->old);
        break;
    }
    // Everything the worker reads must be filled in by now. The session leaves the file alone
    // until IsDone.
    m_packer.Start(file);
    return file;
}

void CPackedFile::Do() {
    // Gives the packer as much room as the unpacked package takes, then cuts down to what it
    // wrote.
    packed.SetCount(package.Count());
    packed.Truncate(CmpCompress(packed.Span(), package.Span(), old.Span()));
}

// ---- What is said ----

std::size_t CFileSession::Hear(std::span<const u8> words) {
    CByteReader reader(words);
    for (;;) {
        // Noted before each record, so that one which hasn't arrived whole is left to be heard
        // again from its start.
        const std::size_t taken = reader.Position();
        const FileRecord record = reader.Read<FileRecord>();
        if (record.bytes > FILE_RECORD_MAX_BYTES) return SESSION_END;
        const std::span<const u8> content = reader.Bytes(record.bytes);
        if (!reader.IsOk()) return taken;
        if (!OnRecord(record, content)) {
            LogMsg(LOG_ERROR, "A client of the file server sent nonsense (record %u, %u bytes)", record.type,
                   record.bytes);
            return SESSION_END;
        }
    }
}

bool CFileSession::OnHello(const FileHello& hello) {
    // A second hello ends the session, as does another wire format.
    if (m_hasGreeted || hello.format != FILE_WIRE_FORMAT) return false;
    TArray<u8> greeting;
    m_store->GetGreeting(hello.programFileId, &greeting);
    // The greeting has sequence 0, which no request may use.
    AddRecord(&m_answers, 0, FILE_GREETING, greeting.Span());
    m_hasGreeted = true;
    return true;
}

bool CFileSession::OnRecord(const FileRecord& record, std::span<const u8> content) {
    CByteReader reader(content);
    if (!m_hasGreeted && record.type != FILE_HELLO) return false;
    switch (record.type) {
        case FILE_HELLO: {
            const FileHello hello = reader.Read<FileHello>();
            return reader.IsOk() && OnHello(hello);
        }
        case FILE_REQUEST: {
            const FileRequest request = reader.Read<FileRequest>();
            return reader.IsOk() && record.sequence && OnRequest(record.sequence, request);
        }
        case FILE_CANCEL:
            OnCancel(record.sequence);
            return true;
        case FILE_WINDOW: {
            const FileWindow window = reader.Read<FileWindow>();
            // The window is kept as a total: with 1000 bytes taken and room for 500, m_sent may
            // reach 1500.
            m_allowed = window.taken + window.room;
            return reader.IsOk();
        }
        default:
            return false;
    }
}

bool CFileSession::OnRequest(u32 sequence, const FileRequest& request) {
    FileHeader header{FILE_MISSING, 0, 0, 0, {}};
    const FileVersion version = m_store->GetVersion(request.fileId);
    if (version != FileVersion{}) {
        // Only a file that exists and differs from the client's has to wait its turn. For the
        // others a header is the whole answer.
        if (!IsVersion(request.has, version)) {
            if (m_requests.Count() == MAX_REQUESTS) return false;
            u32 place = m_requests.Count();
            // Goes in front of lower priorities but behind equal ones, which keep their order.
            // With 5, 3, 3 waiting, a 4 lands at place 1 and another 3 at the end.
            while (place && m_requests[place - 1].request.priority < request.priority)
                --place;
            m_requests.Insert(place, {sequence, request});
            return true;
        }
        header.kind = FILE_UNCHANGED;
        CopyVersion(header.version, version);
    }
    AddRecord(&m_answers, sequence, FILE_HEADER, BytesOf(header));
    return true;
}

void CFileSession::OnCancel(u32 sequence) {
    // Without its file the current answer just stops, and Speak goes on to the next request. A
    // sequence that isn't known is no error.
    if (m_request.sequence == sequence) m_file = nullptr;
    const auto found = std::ranges::find(m_requests, sequence, &Request::sequence);
    if (found != m_requests.end()) m_requests.DeleteOrdered(static_cast<u32>(found - m_requests.begin()));
}

void CFileSession::Begin() {
    const FileRequest& request = m_request.request;
    const u32 packedBytes = m_file->packed.Count();
    FileHeader header{
        m_file->old.IsEmpty() ? FILE_WHOLE : FILE_DIFFERENCE, m_file->package.Count(), packedBytes, 0, {}};
    CopyVersion(header.version, m_file->version);
    // A broken transfer goes on only if version and kind are the same as when it began. Of 10000
    // packed bytes with 4000 there already, the last 6000 are sent.
    if (IsVersion(request.begun, m_file->version) && request.begunKind == header.kind &&
        request.begunBytes <= packedBytes)
        header.fromByte = request.begunBytes;
    m_packedSent = header.fromByte;
    m_hasBegun = true;
    AddRecord(&m_answers, m_request.sequence, FILE_HEADER, BytesOf(header));
}

void CFileSession::Speak(TArray<u8>* out) {
    for (;;) {
        // While the file is being packed nothing goes out, not even ready answers. Begin needs the
        // packed size.
        if (IsBusy()) return;
        if (m_file && !m_hasBegun) Begin();
        // Begin has put the header among the answers, so it leaves before the first data of its
        // file.
        out->Append(m_answers.Span());
        m_answers.Truncate(0);
        while (m_file && m_packedSent < m_file->packed.Count() && out->Count() < SEND_AT_ONCE) {
            const u32 room = m_allowed - m_sent;
            // The difference is read as signed, so it stays right when the totals wrap: 0x10
            // allowed and 0xFFFFFFF0 sent leave room for 32. If more was sent than is allowed now,
            // it is negative and sending waits.
            if (static_cast<i32>(room) <= 0) return;
            const u32 bytes = std::min({m_file->packed.Count() - m_packedSent, FILE_RECORD_MAX_BYTES, room});
            AddRecord(out, m_request.sequence, FILE_DATA, m_file->packed.Span().subspan(m_packedSent, bytes));
            m_packedSent += bytes;
            m_sent += bytes;
        }
        // The loop above ends with data left only when the output is full, so the next request is
        // never begun before this file is through.
        if (out->Count() >= SEND_AT_ONCE || m_requests.IsEmpty()) return;
        m_request = m_requests[0];
        m_requests.DeleteOrdered(0);
        // Usually starts the worker, so the next turn returns at IsBusy. A file that is packed
        // already, as the program may be, goes out at once.
        m_file = m_store->Pack(m_request.request.fileId, std::to_array(m_request.request.has));
        m_hasBegun = false;
    }
}

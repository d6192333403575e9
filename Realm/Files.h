#pragma once
#include <unordered_map>

#include "Base/FilePackage.h"
#include "Net/FileWire.h"
#include "Realm/SealedSession.h"
#include "Realm/Worker.h"

// The realm's file server: fills the archives of clients with the files of its own.

// A file as it travels. Compressing it takes long.
struct CPackedFile : CJob {
    void Do() override;

    TArray<u8> package;
    TArray<u8> old;  // the client's own package of it; empty: it has none that is known here
    FileVersion version;
    TArray<u8> packed;
};

class CFileStore {
public:
    ~CFileStore();
    // The first one holds the files as they are now. Older ones let it send small differences to who has theirs.
    bool AddArchive(const char16_t* path);
    // What clients with another program file are to run. Without a signature the realm makes one, which clients of the
    // same user trust.
    void SetProgram(u32 fileId, u32 build, std::span<const u8> image, std::span<const u8> signature);

    void GetGreeting(u32 clientProgramFileId, TArray<u8>* greeting) const;
    FileVersion GetVersion(u32 fileId) { return GetVersionIn(0, fileId); }  // all 0 when there is no such file
    // As the difference to the version that a client has, if it is known here. It is done later.
    std::shared_ptr<const CPackedFile> Pack(u32 fileId, const FileVersion& has);

private:
    struct Archive {
        CExeArchiveFile* file;
        std::unordered_map<u32, FileVersion> versions;  // of the files that were asked for
    };
    FileVersion GetVersionIn(std::size_t archive, u32 fileId);
    bool ReadIn(std::size_t archive, u32 fileId, TArray<u8>* package);

    std::vector<Archive> m_archives;
    FileGreeting m_offer = {};  // file id 0: clients stay as they are
    TArray<u8> m_signature;
    std::shared_ptr<CPackedFile> m_program;
    CWorker m_packer;
};

class CFileSession : public CSealedSession {
public:
    CFileSession(CFileStore* store, const PlatCurveKey& secret) : CSealedSession(secret), m_store(store) {}
    bool IsBusy() const override { return m_file && !m_file->IsDone(); }
    bool IsStuck() const override { return m_answers.Count() > MAX_UNREAD_BYTES; }

protected:
    std::size_t Hear(std::span<const u8> words) override;
    void Speak(TArray<u8>* out) override;

private:
    static constexpr u32 MAX_UNREAD_BYTES = 256 << 10;  // more than answers all requests that a client may make at once
    struct Request {
        u32 sequence;
        FileRequest request;
    };
    bool OnHello(const FileHello& hello);
    bool OnRecord(const FileRecord& record, std::span<const u8> content);
    bool OnRequest(u32 sequence, const FileRequest& request);
    void OnCancel(u32 sequence);
    void Begin();

    CFileStore* m_store;
    bool m_hasGreeted = false;
    TArray<u8> m_answers;                       // that need no file
    TArray<Request> m_requests;                 // the next one first
    Request m_request = {};                     // that is being answered,
    std::shared_ptr<const CPackedFile> m_file;  // with this; null: none is
    bool m_hasBegun = false;                    // with its header
    u32 m_packedSent = 0;
    u32 m_sent = 0;     // of FILE_DATA in all
    u32 m_allowed = 0;  // that m_sent may reach
};

#pragma once
#include <unordered_map>

#include "Base/FilePackage.h"
#include "Net/FileWire.h"
#include "Realm/SealedSession.h"

// The realm's file server: fills the archives of clients with the files of its own.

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
    bool Read(u32 fileId, TArray<u8>* package) { return ReadIn(0, fileId, package); }
    bool ReadVersion(u32 fileId, const FileVersion& version, TArray<u8>* package);  // also an older one

private:
    struct Archive {
        CExeArchiveFile* file;
        std::unordered_map<u32, FileVersion> versions;  // of the files that were asked for
    };
    FileVersion GetVersionIn(std::size_t archive, u32 fileId);
    bool ReadIn(std::size_t archive, u32 fileId, TArray<u8>* package);

    std::vector<Archive> m_archives;
    FileGreeting m_offer = {};  // file id 0: clients stay as they are
    TArray<u8> m_program, m_signature;
};

class CFileSession : public CSealedSession {
public:
    CFileSession(CFileStore* store, const CurveKey& secret) : CSealedSession(secret), m_store(store) {}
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
    void Begin(const Request& request);

    CFileStore* m_store;
    bool m_hasGreeted = false;
    TArray<u8> m_answers;        // that need no file
    TArray<Request> m_requests;  // the next one first
    u32 m_sequence = 0;          // of the file under way; 0: none
    TArray<u8> m_packed;         // its content,
    u32 m_packedSent = 0;        // and how much of it is out
    u32 m_sent = 0;              // of FILE_DATA in all
    u32 m_allowed = 0;           // that m_sent may reach
};

#pragma once
#include "Net/Msg/MsgCipher.h"

// What the client and a file server say to each other.
//
// The connection begins as one for messages does (Net/Msg/MsgConnect.h), so that the client knows the server and
// nobody in between can change a file. In the cipher both sides say FileRecords, each with its content behind it. Both
// greet, the client first. Then the server answers each request with a header, unless it was cancelled. A file that the
// client needs follows at once in pieces; one file comes at a time, the most urgent request first. Content is a package
// (Base/FilePackage.h), compressed (Base/Compress.h); its digest is the version of the file.
//
// The client tells all the time how many bytes of files it can take; the server sends no more. When the connection
// breaks, the client asks the next server for the rest.

constexpr u32 FILE_WIRE_FORMAT = 3;

struct FileRecord {
    u32 sequence;  // the request that it belongs to; the client counts them from 1
    u16 type;
    u16 bytes;  // that follow
};
static_assert(sizeof(FileRecord) == 8);
constexpr u32 FILE_RECORD_MAX_BYTES = MSG_CIPHER_CONTENT - sizeof(FileRecord);

enum EFileRecord : u16 {
    // Of the client
    FILE_HELLO,    // FileHello
    FILE_REQUEST,  // FileRequest
    FILE_CANCEL,
    FILE_WINDOW,  // FileWindow

    // Of the server
    FILE_GREETING,  // FileGreeting, and the signature of the program (Net/Msg/ProgramSign.h)
    FILE_HEADER,    // FileHeader
    FILE_DATA,
};

struct FileHello {
    u32 format = FILE_WIRE_FORMAT;
    u32 programId;
    u32 build;
    u32 programFileId;  // of the running program
};
static_assert(sizeof(FileHello) == 16);

struct FileRequest {
    u32 fileId;
    u32 priority;    // 0 to 2, the highest
    u8 has[32];      // the version that the client has; all 0: none
    u8 begun[32];    // the version of which it has received a part already,
    u32 begunBytes;  // and how much
    u32 begunKind;
};
static_assert(sizeof(FileRequest) == 80);

struct FileWindow {
    u32 taken;  // of FILE_DATA since the connection began
    u32 room;   // may be on the way beyond that
};
static_assert(sizeof(FileWindow) == 8);

struct FileGreeting {
    u32 programFileId;  // what the client should run; the client's own when it is up to date
    u32 programBuild = 0;
    u32 programBytes = 0;
    u8 programSha256[32] = {};
};
static_assert(sizeof(FileGreeting) == 44);

enum EFileKind : u32 {
    FILE_MISSING,
    FILE_UNCHANGED,   // the client has it
    FILE_WHOLE,       // follows
    FILE_DIFFERENCE,  // follows, to be expanded with the client's version at hand
};
struct FileHeader {
    u32 kind;
    u32 bytes;        // of the package
    u32 packedBytes;  // compressed
    u32 fromByte;     // where the pieces begin: at what the client has, or at 0 when that is of no use
    u8 version[32];
};
static_assert(sizeof(FileHeader) == 48);

/*
 * Gives codecs one way to read from a source: position, length, scrambling and byte order are
 * handled here, while the raw methods fetch the bytes. A read goes straight into the caller's
 * buffer or through one or two blocks. With two, a file thread fills one block while the reader
 * empties the other. As long as m_isReadingAhead is set, the source and the block being filled
 * belong to that thread, and a reader that needs either has to wait.
 */
#include "Mixer/File/FileInternal.h"

#include <algorithm>
#include <array>
#include <vector>

#include "Base/Str.h"
#include "Mixer/MixThreadInternal.h"

namespace Smix {

// ---- The thread that reads ahead ----

class FileThread {
public:
    i32 start() {
        return m_thread.start(
            u"SMIX file thread", [](void* self) { static_cast<FileThread*>(self)->serve(); }, this, PLAT_PRIORITY_HIGH,
            true, 0);
    }
    void read(File* file, File::Block* block) {
        {
            const CAutoLock lock(m_lock);
            m_requests.push_back({file, block});
        }
        m_thread.wake();
    }

private:
    struct Request {
        File* file;
        File::Block* block;
    };

    // Takes one request and gives up the lock before reading, so that other files can queue theirs
    // meanwhile.
    void serve() {
        Request request;
        {
            const CAutoLock lock(m_lock);
            if (m_requests.empty()) return;
            request = m_requests.front();
            m_requests.erase(m_requests.begin());
        }
        request.file->readBlock(request.block);
        request.file->m_isReadingAhead = false;  // from here on the file may be gone
        request.file->m_isReadingAhead.notify_all();
    }

    CCritSect m_lock;
    std::vector<Request> m_requests;  // at most one of each file
    MixThread m_thread;
};

namespace {

CCritSect s_threadLock;
std::unique_ptr<FileThread> s_thread;  // of all files but network streams

i32 getSharedThread(FileThread** thread) {
    const CAutoLock lock(s_threadLock);
    // Stored only after it has started, so a failed start leaves nothing behind and the next call
    // tries again.
    if (!s_thread) {
        auto made = std::make_unique<FileThread>();
        SMIX_TRY(made->start());
        s_thread = std::move(made);
    }
    *thread = s_thread.get();
    return ResultOk;
}

// Maps a byte to its bits in the opposite order: 0x06 becomes 0x60.
constexpr auto BITS_REVERSED = [] {
    std::array<u8, 256> table{};
    for (u32 value = 0; value < 256; ++value)
        for (u32 bit = 0; bit < 8; ++bit)
            if (value & 1 << bit) table[value] |= 0x80 >> bit;
    return table;
}();

}  // namespace

// Files with a double buffer hold a plain pointer to this thread, so they have to be closed
// before.
void shutdownFileThreads() {
    const CAutoLock lock(s_threadLock);
    s_thread.reset();
}

// ---- Opening and closing ----

File::File(u32 blockBytes) : m_blockBytes(blockBytes) {}
File::~File() = default;

i32 File::open(const void* name, u32 length, bool isWide, const char* key) {
    setFlag(FileCancel | FileBigEndian, false);
    setFlag(FileWideName, isWide);
    m_fileSize = m_length = length;
    m_start = m_current = m_sourcePosition = 0;
    m_keyLength = key ? std::min(StrLen(key), MAX_KEY) : 0;
    std::copy_n(key, m_keyLength, m_key);
    if (m_blockBytes && !m_buffer.alloc(m_blockBytes)) return ResultNoMemory;
    if (const i32 result = openRaw(name, &m_fileSize)) {
        m_buffer.release();
        return result;
    }
    // A length of 0 asks for the whole file.
    if (!m_length) m_length = m_fileSize;
    // Kept apart so that each move of the start begins with the length at opening, not with one
    // already shortened.
    m_openingLength = m_length;
    return ResultOk;
}

void File::close() {
    // The order matters: cancelling lets a read under way come to its end, and the thread must be
    // done with the source and the buffer before they go.
    cancel();
    waitForThread();
    m_thread = nullptr;
    m_ownThread.reset();
    closeRaw();
    m_buffer.release();
    for (Block& block : m_blocks)
        block = {};
}

void File::cancel() {
    setFlag(FileCancel, true);
    cancelRaw();
}

// The offset counts from the beginning of the file and replaces the earlier one. In a file of 1000
// bytes opened whole, an offset of 100 leaves 900; if it was opened with a length of 500, all 500
// remain.
void File::setStartOffset(u32 offset) {
    m_start = offset;
    m_length = m_openingLength;
    if (m_fileSize != LENGTH_UNKNOWN && u64{offset} + m_length > m_fileSize)
        m_length = m_fileSize - std::min(offset, m_fileSize);
}

i32 File::enableDoubleBuffer(u32 blockBytes) {
    if (!m_blockBytes || m_blockCount == 2) return ResultOk;
    // Rounded down to a multiple of the old block size: 10000 with blocks of 4096 gives 8192.
    const u32 bytes = std::max(blockBytes, m_blockBytes) / m_blockBytes * m_blockBytes;
    TBuffer<u8> buffer;
    if (!buffer.alloc(2 * std::size_t{bytes})) return ResultNoMemory;
    if (has(FileSeekable)) {
        SMIX_TRY(getSharedThread(&m_thread));
    } else {  // a stream may keep its thread waiting for long
        m_ownThread = std::make_unique<FileThread>();
        SMIX_TRY(m_ownThread->start());
        m_thread = m_ownThread.get();
    }
    // What has been read stays: a stream can't deliver it again.
    Block& kept = m_blocks[0];
    std::copy_n(m_buffer.data(), kept.bytes, buffer.data());
    m_buffer = std::move(buffer);
    m_blockBytes = bytes;
    m_blockCount = 2;
    return ResultOk;
}

// ---- Reading ----

i32 File::readSource(u32 position, void* buffer, u32 bytes, u32* done) {
    *done = 0;
    // Reading on from where the source stands needs no seek, which a stream relies on.
    if (m_sourcePosition != position) {
        SMIX_TRY(seekRaw(position));
        m_sourcePosition = position;
    }
    i32 result = ResultOk;
    // One call of readRaw may deliver less than was asked for, so it is repeated. Nothing
    // delivered without an error is taken as the end.
    while (*done < bytes && !result && !has(FileCancel)) {
        u32 piece = 0;
        result = readRaw(static_cast<u8*>(buffer) + *done, bytes - *done, &piece);
        if (!piece && !result) result = ResultFileEof;
        *done += piece;
        m_sourcePosition += piece;
    }
    return result;
}

// Runs on the file thread or on the reader's. The result stays in the block for the reader to
// find.
void File::readBlock(Block* block) {
    block->result = readSource(block->position, dataOf(block), m_blockBytes, &block->bytes);
}

i32 File::getBlock(u32 position, const Block** found) {
    const auto find = [&]() -> Block* {
        for (Block& block : std::span(m_blocks, m_blockCount))
            if (position >= block.position && position - block.position < block.bytes) return &block;
        return nullptr;
    };
    Block* block = nullptr;
    if (!m_isReadingAhead) block = find();
    // The file thread is writing to the other block, so just the newest may be looked at. If the
    // position isn't in there, both can be searched after the wait.
    if (!block && m_isReadingAhead) {  // one block is the reader's all the same
        const Block& mine = m_blocks[m_newest];
        if (position >= mine.position && position - mine.position < mine.bytes) block = &m_blocks[m_newest];
        if (!block) {
            waitForThread();
            block = find();
        }
    }
    if (!block) {
        if (!has(FileSeekable) && position < m_sourcePosition) return ResultFileSeek;
        // Overwrites the block that wasn't used last; with a single block the index comes to 0.
        block = &m_blocks[m_blockCount - 1 - m_newest];
        // Seekable files are loaded at multiples of the block size: position 10000 with blocks of
        // 4096 loads from 8192.
        block->position = has(FileSeekable) ? position / m_blockBytes * m_blockBytes : position;
        readBlock(block);
        if (position - block->position >= block->bytes) {
            // The result is cleared as it is handed out, so an old error doesn't stick to the
            // block.
            const i32 result = std::exchange(block->result, ResultOk);
            return result ? result : ResultFileEof;
        }
    }
    m_newest = static_cast<u32>(block - m_blocks);
    *found = block;
    return ResultOk;
}

void File::readAhead(u32 position) {
    if (!m_thread || m_isReadingAhead || position >= m_fileSize) return;
    Block* const other = &m_blocks[1 - m_newest];
    if (other->position == position && other->bytes) return;
    other->position = position;
    other->bytes = 0;
    // Has to be set before the request is queued. The thread clears it when done, and setting it
    // after that would leave waiters hanging.
    m_isReadingAhead = true;
    m_thread->read(this, other);
}

i32 File::read(void* buffer, u32 elementSize, u32 count, u32* done) {
    *done = 0;
    const u64 wanted = u64{elementSize} * count;
    if (!buffer || wanted > 0x7FFFFFFF) return ResultBadParam;
    u32 left = static_cast<u32>(wanted);
    bool isCut = false;
    if (m_length != LENGTH_UNKNOWN) {
        const u32 end = m_start + m_length;
        if (m_current > end) return ResultFileBad;
        // At position 900 of 1000, a request for 400 delivers 100 bytes together with the
        // end-of-file result.
        isCut = left > end - m_current;
        left = std::min(left, end - m_current);
    }

    u8* const out = static_cast<u8*>(buffer);
    const u32 first = m_current;
    i32 result = ResultOk;
    while (left && !result) {
        if (has(FileCancel)) return ResultFileEof;
        u32 piece = 0;
        // Large reads from a seekable file with one block save the copy: of 10000 bytes with
        // blocks of 4096, 8192 go straight to the caller and 1808 through the block.
        if (!m_blockBytes || (m_blockCount == 1 && has(FileSeekable) && left >= m_blockBytes)) {
            const u32 bytes = m_blockBytes ? left / m_blockBytes * m_blockBytes : left;
            result = readSource(m_current, out + (m_current - first), bytes, &piece);
        } else {
            const Block* block = nullptr;
            result = getBlock(m_current, &block);
            if (!result) {
                const u32 offset = m_current - block->position, end = block->position + block->bytes;
                piece = std::min(left, block->bytes - offset);
                std::copy_n(dataOf(block) + offset, piece, out + (m_current - first));
                m_percentBuffered = static_cast<i32>(u64{block->bytes - offset - piece} * 100 / m_blockBytes);
                // A block that met an error or the end has nothing behind it to fetch.
                if (!block->result) readAhead(end);
            }
        }
        m_current += piece;
        left -= piece;
    }
    // A file of unknown length gets its real one when its end is reached, and from then on it can
    // be sought from the end.
    if (result == ResultFileEof && m_length == LENGTH_UNKNOWN) {
        m_fileSize = m_current;
        m_length = m_openingLength = m_current - m_start;
    }

    const u32 bytes = m_current - first;
    // Comes before the bytes are swapped, because the key goes by each byte's place in the file.
    descramble({out, bytes}, first);
    if (has(FileBigEndian) && elementSize > 1)
        for (u32 at = 0; at + elementSize <= bytes; at += elementSize)
            std::reverse(out + at, out + at + elementSize);
    *done = bytes / elementSize;
    return result ? result : isCut ? ResultFileEof : ResultOk;
}

void File::descramble(std::span<u8> data, u32 position) const {
    if (!m_keyLength) return;
    // The place in the file picks the key's byte, so reading may begin anywhere: with a key of 4
    // bytes, position 10 uses m_key[2].
    for (u8& byte : data)
        byte = BITS_REVERSED[byte ^ m_key[position++ % m_keyLength]];
}

// Just notes the new position; the source itself moves with the next read that needs it. Targets
// outside the file's range are pulled to its ends without an error.
i32 File::seek(i32 offset, i32 origin) {
    i64 target = offset;
    switch (origin) {
        case SeekStart:
            target += m_start;
            break;
        case SeekCurrent:
            target += m_current;
            break;
        case SeekEnd:
            if (m_length == LENGTH_UNKNOWN) return ResultFileSeek;
            target += m_start + i64{m_length};
            break;
        default:
            return ResultBadParam;
    }
    if (target < 0) target = 0;
    if (m_length != LENGTH_UNKNOWN) target = std::min(target, m_start + i64{m_length});
    // LENGTH_UNKNOWN is a mark and must not come up as a position.
    const u32 position = static_cast<u32>(std::min<i64>(target, LENGTH_UNKNOWN - 1));
    if (!has(FileSeekable) && m_blockBytes) {  // what is buffered, and a little ahead of it
        // The thread moves m_sourcePosition while it reads, so it has to finish before the
        // comparison. With two blocks of 4096 and the source at 20000, positions from 11808 to
        // 24095 are accepted.
        waitForThread();
        const u32 buffered = m_blockBytes * m_blockCount;
        if (position + buffered < m_sourcePosition || position >= m_sourcePosition + m_blockBytes)
            return ResultFileSeek;
    }
    m_current = position;
    return ResultOk;
}

}  // namespace Smix

/*
 * Fetches a sound or radio stream over plain HTTP and presents the server's answer as a source
 * that only moves forward. Opening parses the address, looks up the host, follows redirects with a
 * new connection for each, and stops right behind the headers, so that the next byte belongs to
 * the body. Later reads pass down through title handling, chunk handling and the receive buffer,
 * and each layer shortens the request so that it can't run into the next title or chunk size.
 * Headers and body share one buffer, as the first audio may arrive together with the last header.
 * Titles become tags under a lock, since one thread may find them while another takes them.
 */
#include <algorithm>
#include <string_view>

#include "Base/Base64.h"
#include "Base/Str.h"
#include "Mixer/File/CodecInternal.h"
#include "Platform/PlatNet.h"
#include "Platform/PlatTime.h"

// Sounds from web servers and from internet radios, whose titles come between the audio data.

namespace Smix {

NetSettings g_netSettings;

namespace {

constexpr u32 MAX_PART = 255;  // of a host or a path
// Sixteen redirects are followed, so one open sends at most 17 requests; the next redirect ends in
// ResultHttp. This stops servers that point at each other.
constexpr u32 MAX_REDIRECTS = 16;
// A longer line is cut here, but still consumed up to its end, so the next line starts in the
// right place.
constexpr u32 MAX_LINE = 8191;

// Ignores case. The piece is copied because a string_view needn't end in a zero, which the
// comparison needs.
bool StartsWith(std::string_view text, const char* prefix) {
    const u32 chars = StrLen(prefix);
    return text.size() >= chars && !StrCmpI(std::string(text.substr(0, chars)).c_str(), prefix);
}

struct NetUrl {
    // The credentials are kept as written in the address, name and password with a colon between;
    // Encode is applied only when the request is built.
    std::string whole, credentials, host, path;
    u16 port = 80;
};

// Fills the parts of the address from left to right. Behind the scheme, "a:b@host:8000/live" gives
// the credentials "a:b", the host "host", the port 8000 and the path "/live". When the result is
// an error, the parts may be half filled and must not be used. The credentials are written only if
// there are some, so the caller has to pass an empty NetUrl.
i32 ParseUrl(std::string_view text, NetUrl* url) {
    // These are known and can't be served: a login or a sound that asks for a secure line gets none but that.
    for (const char* scheme : {"https://", "https:\\\\", "mms://", "mms:\\\\"})
        if (StartsWith(text, scheme)) return ResultUnimplemented;
    if (!StartsWith(text, "http://") && !StartsWith(text, "http:\\\\")) return ResultBadParam;
    // Blanks at the end are dropped before the check below, which would otherwise reject an
    // address that was copied with its line end.
    while (!text.empty() && StrChr("\t\n\r ", text.back()))
        text.remove_suffix(1);
    // Whatever separates lines or words would end the path early and begin something else.
    if (std::ranges::any_of(text, [](char letter) { return u8(letter) <= ' ' || letter == 0x7F; }))
        return ResultBadParam;
    url->whole = text;
    // Both accepted spellings of the scheme are seven characters long.
    text.remove_prefix(7);
    // Only the part before the first slash is searched, so an @ within the path isn't taken for
    // the end of a login.
    if (const std::size_t at = text.substr(0, text.find('/')).find('@'); at != text.npos) {
        url->credentials = text.substr(0, at);
        text.remove_prefix(at + 1);
    }
    const std::size_t slash = std::min(text.find('/'), text.size());
    std::string_view host = text.substr(0, slash);
    url->port = 80;
    if (const std::size_t colon = host.find(':'); colon != host.npos) {
        const u32 port = StrToUnsigned(std::string(host.substr(colon + 1)).c_str(), nullptr, 10);
        // Checked before the cast: as a u16, 65616 would silently become port 80.
        if (!port || port > 0xFFFF) return ResultBadParam;
        url->port = static_cast<u16>(port);
        host = host.substr(0, colon);
    }
    url->host = host;
    url->path = slash < text.size() ? text.substr(slash) : "/";
    return host.empty() || host.size() > MAX_PART || url->path.size() > MAX_PART ? ResultBadParam : ResultOk;
}

// A look-up that takes too long ends later and finds nobody.
struct HostLookup {
    // Set by the callback once the host is stored. The waiting side reads the host only after
    // that, so the field needs no lock.
    CPlatEvent done{true};
    u32 host = 0;
    // One share is the callback's and one is the waiting side's. Whoever lets go last deletes the
    // object, so a callback that comes after the timeout still finds valid memory.
    std::atomic<u32> users{2};
    void Release() {
        if (!--users) delete this;
    }
};

// Turns an asynchronous look-up into a call that blocks for timeoutMs at most. Just the first
// address found is used; 0 stands for none, be it through a failure, an empty answer or a timeout.
i32 FindHost(const std::string& name, u32* host) {
    auto* const lookup = new HostLookup;
    const bool isStarted = PlatLookup(
        name.c_str(),
        [](void* argument, std::span<const u32> hosts) {
            auto* const found = static_cast<HostLookup*>(argument);
            if (!hosts.empty()) found->host = hosts[0];
            found->done.Set();
            found->Release();
        },
        lookup);
    // The callback won't run, so its share is given back here; the release below is for the share
    // of this function.
    if (!isStarted) lookup->Release();
    const bool isDone = isStarted && lookup->done.Wait(g_netSettings.timeoutMs);
    *host = isDone ? lookup->host : 0;
    lookup->Release();
    return *host ? ResultOk : ResultNetUrl;
}

std::string Encode(const std::string& text) {
    std::string encoded(Base64EncodeSize(static_cast<u32>(text.size())), 0);
    const u32 chars = Base64Encode({reinterpret_cast<const u8*>(text.data()), text.size()},
                                   static_cast<u32>(encoded.size()), encoded.data());
    // One counted character is cut off, so that no terminator gets into the header line. A count
    // of 0 is handled apart, as 0 - 1 would wrap to a huge size.
    encoded.resize(chars ? chars - 1 : 0);
    return encoded;
}

// Called after redirects have been sorted out. Just 200 is a success: other codes without a case
// of their own, such as 204, end as ResultHttp.
i32 ResultOfStatus(u32 status) {
    switch (status) {
        case 200:
            return ResultOk;
        case 401:
        case 403:
            return ResultHttpAccess;
        case 404:
            return ResultFileNotFound;
        case 407:
            return ResultHttpProxy;
        case 408:
            return ResultHttpTimeout;
        default:
            return status >= 500 && status <= 505 ? ResultHttpServer : ResultHttp;
    }
}

bool IsRedirect(u32 status) {
    return status == 301 || status == 302 || status == 303 || status == 305 || status == 307;
}

class NetFile : public File {
public:
    NetFile() { setFlag(FileSeekable, false); }
    // Closing can't be left to ~File: by then this part of the object is gone, and a virtual call
    // would reach File's empty closeRaw().
    ~NetFile() override { close(); }
    bool takeMetadata(Metadata* tags) override {
        const CAutoLock lock(m_tagLock);
        if (m_tags.isEmpty()) return false;
        tags->merge(m_tags);
        return true;
    }

private:
    i32 openRaw(const void* name, u32* size) override {
        std::string text;
        if (has(FileWideName)) {
            const auto* const wide = static_cast<const char16_t*>(name);
            // The extra byte leaves room for a terminator; the second resize cuts the text to the
            // count that the conversion returns.
            text.resize(StrUtf8Bytes(wide) + 1);
            text.resize(StrToUtf8(text.data(), wide, static_cast<u32>(text.size())));
        } else {
            text = static_cast<const char*>(name);
        }
        NetUrl url;
        SMIX_TRY(ParseUrl(text, &url));
        for (u32 redirects = 0;;) {
            u32 status = 0;
            SMIX_TRY(request(url, &status));
            if (!IsRedirect(status)) {
                SMIX_TRY(ResultOfStatus(status));
                return readHeaders(size);
            }
            if (++redirects > MAX_REDIRECTS) return ResultHttp;
            std::string location;
            SMIX_TRY(readLocation(&location));
            // Emptying url matters: ParseUrl leaves the credentials alone when the new address has
            // none, and the old login would go to whatever host the redirect names. The old parts
            // are still needed to complete a relative address.
            const NetUrl old = std::exchange(url, {});
            // A bare path stays on the same host and port: "/b" from port 8000 is requested from
            // port 8000 again.
            if (location.starts_with('/')) location.insert(0, "http://" + old.host + ":" + std::to_string(old.port));
            if (location.find("://") == location.npos && !StartsWith(location, "http:\\\\"))
                location.insert(0, "http://");
            SMIX_TRY(ParseUrl(location, &url));
            // A login is for the host that it was given for.
            if (url.credentials.empty() && url.host == old.host && url.port == old.port)
                url.credentials = old.credentials;
            // The rest of the old answer is dropped with its connection, so that the next request
            // doesn't read it as a status line.
            closeRaw();
        }
    }

    // Connects, sends the request and reads the status line, leaving the headers unread for
    // readLocation() or readHeaders().
    i32 request(const NetUrl& url, u32* status) {
        const bool usesProxy = !g_netSettings.proxyHost.empty();
        PlatAddress address{0, usesProxy ? g_netSettings.proxyPort : url.port};
        SMIX_TRY(FindHost(usesProxy ? g_netSettings.proxyHost : url.host, &address.host));
        m_tcp = PlatTcpConnect(address, g_netSettings.timeoutMs);
        if (m_tcp == PLAT_TCP_NONE) return ResultNetConnect;

        // A proxy needs the whole address in the request line to know where to go, while the
        // server itself gets the path alone. Icy-MetaData asks a radio to mix titles into the
        // data.
        std::string text = "GET " + (usesProxy ? "http://" + url.host + ":" + std::to_string(url.port) : "") +
                           url.path + " HTTP/1.1\r\nHost: " + url.host +
                           "\r\nUser-Agent: SMIX/22.2\r\nIcy-MetaData:1\r\n";
        if (usesProxy && !g_netSettings.proxyCredentials.empty())
            text += "Proxy-Authorization: Basic " + g_netSettings.proxyCredentials + "\r\n";
        if (!url.credentials.empty()) text += "Authorization: Basic " + Encode(url.credentials) + "\r\n";
        text += "Connection: close\r\n\r\n";
        if (PlatTcpSendAll(m_tcp, {reinterpret_cast<const u8*>(text.data()), text.size()}) != PLAT_TCP_DONE)
            return ResultNetSocket;

        std::string line;
        SMIX_TRY(readLine(&line));
        // Radios may answer "ICY 200 OK" in place of "HTTP/1.1 200 OK"; in both, the number behind
        // the first space is the status.
        const std::size_t space = line.find(' ');
        const std::string protocol = line.substr(0, space);
        if (space == line.npos || (protocol != "HTTP/1.0" && protocol != "HTTP/1.1" && protocol != "ICY"))
            return ResultBadParam;
        *status = StrToUnsigned(line.c_str() + space + 1, nullptr, 10);
        return ResultOk;
    }

    i32 readLocation(std::string* location) {
        constexpr char HEADER[] = "Location:";
        for (std::string line;;) {
            SMIX_TRY(readLine(&line));
            // The headers ended without a target, so there is nowhere to go.
            if (line.empty()) return ResultHttp;
            if (!StartsWith(line, HEADER)) continue;
            *location = line.substr(std::min(line.find_first_not_of(' ', StrLen(HEADER)), line.size()));
            return ResultOk;
        }
    }

    i32 readHeaders(u32* size) {
        *size = LENGTH_UNKNOWN;
        // Nothing may remain from an earlier open, since these counters decide how the first body
        // bytes are understood.
        m_position = m_untilTitle = m_titleInterval = m_chunkLeft = 0;
        m_isChunked = false;
        for (std::string line;;) {
            SMIX_TRY(readLine(&line));
            if (line.empty()) break;
            // Without a colon, the last character is taken for one. This keeps colon + 1 within
            // the line, and the value comes out empty.
            const std::size_t colon = std::min(line.find(':'), line.size() - 1);
            std::string name = line.substr(0, colon);
            // Header names may come in any case; the comparisons below expect small letters.
            std::ranges::transform(name, name.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; });
            const std::string value = line.substr(std::min(line.find_first_not_of(' ', colon + 1), line.size()));
            // The clamp keeps a huge length within the u32 range that ends at LENGTH_UNKNOWN. The
            // interval is tested before the general "icy-" prefix, so it sets up the titles and
            // doesn't become a tag.
            if (name == "content-length")
                *size = std::min(StrToUnsigned(value.c_str(), nullptr, 10), LENGTH_UNKNOWN);
            else if (name == "transfer-encoding")
                m_isChunked = StartsWith(value, "chunked");
            else if (name == "icy-metaint")
                m_untilTitle = m_titleInterval = StrToUnsigned(value.c_str(), nullptr, 10);
            else if (name.starts_with("icy-") || name.starts_with("ice-"))
                addTag(name[2] == 'y' ? TagIcy : TagIcecast, name.c_str(), value, false);
        }
        m_size = *size;
        return ResultOk;
    }

    void addTag(i32 type, const char* name, std::string_view text, bool isUnique) {
        const CAutoLock lock(m_tagLock);
        m_tags.addTag(type, name, {reinterpret_cast<const u8*>(text.data()), text.size()}, TagText, isUnique);
    }

    void closeRaw() override {
        if (m_tcp != PLAT_TCP_NONE) PlatTcpClose(std::exchange(m_tcp, PLAT_TCP_NONE));
        m_received = m_taken = 0;
    }

    // What has arrived, at least a byte. A server that stays silent is given up.
    i32 receive() {
        // Waiting in short slices lets a cancel take effect after about 50 ms instead of the whole
        // timeout.
        constexpr u32 SLICE_MS = 50;
        for (const u32 start = PlatTimeMs(); !PlatTcpWait(m_tcp, SLICE_MS);) {
            if (has(FileCancel)) return ResultFileEof;
            // The unsigned difference stays right when the clock wraps. The time starts anew with
            // each call, so it limits a silence, not the whole transfer.
            if (PlatTimeMs() - start > g_netSettings.timeoutMs) return ResultNetWouldBlock;
        }
        m_taken = m_received = 0;
        switch (PlatTcpReceiveSome(m_tcp, m_buffer, &m_received)) {
            case PLAT_TCP_DONE:
                return ResultOk;
            case PLAT_TCP_CLOSED:
                return ResultFileEof;
            case PLAT_TCP_WOULD_BLOCK:
                return ResultNetWouldBlock;
            default:
                return ResultNetSocket;
        }
    }

    // Gives what is in the buffer, up to the request, and asks the network only when the buffer is
    // empty. Fewer bytes than wanted are normal, so callers must go by *done.
    i32 receiveSome(void* data, u32 bytes, u32* done) {
        if (m_taken == m_received) SMIX_TRY(receive());
        *done = std::min(bytes, m_received - m_taken);
        std::copy_n(m_buffer + m_taken, *done, static_cast<u8*>(data));
        m_taken += *done;
        return ResultOk;
    }

    i32 readLine(std::string* line) {
        line->clear();
        for (;;) {
            char letter = 0;
            u32 done = 0;
            SMIX_TRY(receiveSome(&letter, 1, &done));
            if (letter == '\n') return ResultOk;
            if (letter != '\r' && line->size() < MAX_LINE) line->push_back(letter);
        }
    }

    // What the server sends behind its headers: audio data, and titles between it.
    i32 receiveBody(void* data, u32 bytes, u32* done) {
        // A chunk is its size in hexadecimal on a line of its own, then that many bytes and a line
        // end: "1a" announces 26 bytes. A size of 0 marks the end of the body, and a line without
        // digits is treated likewise.
        if (m_isChunked && !m_chunkLeft) {
            std::string line;
            SMIX_TRY(readLine(&line));
            if (line.empty()) SMIX_TRY(readLine(&line));  // the end of the last chunk
            const char* end = nullptr;
            m_chunkLeft = StrToUnsigned(line.c_str(), &end, 16);
            if (end == line.c_str() || !m_chunkLeft) return ResultFileEof;
        }
        if (m_isChunked) bytes = std::min(bytes, m_chunkLeft);
        SMIX_TRY(receiveSome(data, bytes, done));
        if (m_isChunked) m_chunkLeft -= *done;
        return ResultOk;
    }

    // m_position and m_untilTitle count audio bytes only. With an interval of 8192, two reads of
    // 4096 bring m_untilTitle to 0, and the third read first takes the title out of the stream.
    i32 readRaw(void* buffer, u32 bytes, u32* done) override {
        *done = 0;
        if (m_size != LENGTH_UNKNOWN) {
            if (m_position >= m_size) return ResultFileEof;
            bytes = std::min(bytes, m_size - m_position);
        }
        if (m_titleInterval) {
            if (!m_untilTitle) SMIX_TRY(readTitle());
            bytes = std::min(bytes, m_untilTitle);
        }
        SMIX_TRY(receiveBody(buffer, bytes, done));
        m_position += *done;
        if (m_titleInterval) m_untilTitle -= *done;
        return ResultOk;
    }

    // The first byte gives the length in units of 16, so 3 means 48 bytes and 255 the 4080 that
    // the array holds. A length of 0 is common and leaves the tags as they are. Reading goes
    // through receiveBody(), as a title may be split between chunks.
    i32 readTitle() {
        u8 text[255 * 16];
        u8 blocks = 0;
        u32 done = 0;
        SMIX_TRY(receiveBody(&blocks, 1, &done));
        for (u32 at = 0; at < blocks * 16u; at += done)
            SMIX_TRY(receiveBody(text + at, blocks * 16u - at, &done));
        m_untilTitle = m_titleInterval;

        const std::string_view all(reinterpret_cast<char*>(text), blocks * 16u);
        const auto valueOf = [&](std::string_view key) -> std::string_view {
            const std::size_t start = all.find(key);
            if (start == all.npos) return {};
            const std::string_view rest = all.substr(start + key.size());
            // The end is a quote with a semicolon, so an apostrophe within a title, as in "Don't
            // Stop", doesn't cut it short.
            return rest.substr(0, std::min(rest.find("';"), rest.size()));
        };
        const std::string_view title = valueOf("StreamTitle='"), url = valueOf("StreamUrl='");
        if (!title.empty()) {
            constexpr std::string_view SEPARATOR = " - ";
            // The first separator counts: "A - B - C" gives the artist "A" and the title "B - C".
            // Without one, the whole text becomes the artist.
            const std::size_t middle = title.find(SEPARATOR);
            addTag(TagIcy, "ARTIST", title.substr(0, middle), true);
            if (middle != title.npos) addTag(TagIcy, "TITLE", title.substr(middle + SEPARATOR.size()), true);
        }
        if (!url.empty()) addTag(TagIcy, "StreamUrl", url, true);
        return ResultOk;
    }

    // Skips by reading and dropping, which keeps the title and chunk counters right and still
    // collects the titles passed on the way. If the data ends early, m_position stays where
    // reading stopped.
    i32 seekRaw(u32 position) override {  // forward only
        if (position < m_position) return ResultFileSeek;
        u8 dropped[4096];
        while (m_position < position) {
            u32 done = 0;
            if (readRaw(dropped, std::min<u32>(position - m_position, sizeof dropped), &done)) return ResultFileSeek;
        }
        return ResultOk;
    }

    int m_tcp = PLAT_TCP_NONE;
    u8 m_buffer[4096];
    // The bytes from m_taken up to m_received are still unread; when both are equal, the buffer is
    // empty.
    u32 m_received = 0, m_taken = 0;  // of the buffer
    u32 m_size = LENGTH_UNKNOWN, m_position = 0;
    u32 m_titleInterval = 0, m_untilTitle = 0;  // bytes; an interval of 0: no titles
    bool m_isChunked = false;
    u32 m_chunkLeft = 0;
    CCritSect m_tagLock;  // the file thread finds the titles
    Metadata m_tags;
};

}  // namespace

// Looks at eight letters at most, the length of the longest scheme, and stops at the terminator so
// that a short name isn't read past its end. Schemes that ParseUrl() turns down count as well, so
// they get its answer.
bool isNetName(const void* name, bool isWide) {
    char start[9] = {};
    for (u32 i = 0; i < arrsize(start) - 1; ++i) {
        const u32 letter = isWide ? static_cast<const char16_t*>(name)[i] : static_cast<const u8*>(name)[i];
        // A plain cast would keep just the low byte of a wide letter and turn U+0168 into "h".
        start[i] = letter < 0x80 ? static_cast<char>(letter) : '?';
        if (!letter) break;
    }
    for (const char* scheme : {"http://", "http:\\\\", "https://", "https:\\\\", "mms://", "mms:\\\\"})
        if (StartsWith(start, scheme)) return true;
    return false;
}

std::unique_ptr<File> createNetFile() {
    return std::make_unique<NetFile>();
}

}  // namespace Smix

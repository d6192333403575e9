#include <gtest/gtest.h>

#include <fstream>
#include <thread>

#include "Mixer/File/CodecInternal.h"
#include "Platform/PlatNet.h"

using namespace Smix;

namespace {

std::string MakeBytes(u32 bytes) {
    std::string data(bytes, 0);
    for (u32 i = 0; i < bytes; ++i)
        data[i] = static_cast<char>(i * 7 + i / 251);
    return data;
}

std::string WriteFile(const char* name, const std::string& data) {
    const std::string path = testing::TempDir() + name;
    std::ofstream(path, std::ios::binary) << data;
    return path;
}

std::string Read(File& file, u32 bytes, i32 expected = ResultOk) {
    std::string data(bytes, 0);
    u32 done = 0;
    EXPECT_EQ(file.read(data.data(), 1, bytes, &done), expected);
    data.resize(done);
    return data;
}

// Answers one request after the other with what it was given, and keeps what it was asked.
class TinyServer {
public:
    explicit TinyServer(std::vector<std::string> answers) : m_answers(std::move(answers)) {
        m_listener = PlatTcpListen({0x7F000001, 0}, 4, &m_port);
        m_thread = std::thread([this] {
            for (const std::string& answer : m_answers) {
                int tcp = PLAT_TCP_NONE;
                if (!PlatTcpWait(m_listener, 5000) || PlatTcpAccept(m_listener, &tcp) != PLAT_TCP_DONE) return;
                std::string& request = m_requests.emplace_back();
                while (!request.ends_with("\r\n\r\n") && PlatTcpWait(tcp, 5000)) {
                    u8 letter = 0;
                    u32 done = 0;
                    if (PlatTcpReceiveSome(tcp, {&letter, 1}, &done) != PLAT_TCP_DONE) break;
                    request.push_back(static_cast<char>(letter));
                }
                for (std::size_t at = 0; at < answer.size();) {
                    u32 sent = 0;
                    const std::span rest(reinterpret_cast<const u8*>(answer.data()) + at, answer.size() - at);
                    const EPlatTcp result = PlatTcpSendSome(tcp, rest, &sent);
                    if (result != PLAT_TCP_DONE && result != PLAT_TCP_WOULD_BLOCK) break;
                    at += sent;
                }
                PlatTcpClose(tcp);
            }
        });
    }
    ~TinyServer() {
        finish();
        PlatTcpClose(m_listener);
    }
    std::string url(const char* path, const char* login = "") const {
        return std::string("HTTP://") + login + "127.0.0.1:" + std::to_string(m_port) + path;
    }
    const std::vector<std::string>& finish() {
        if (m_thread.joinable()) m_thread.join();
        return m_requests;
    }

private:
    std::vector<std::string> m_answers, m_requests;
    int m_listener;
    u16 m_port = 0;
    std::thread m_thread;
};

std::string Chunk(const char* id, std::string data) {
    const u32 bytes = static_cast<u32>(data.size());
    if (bytes & 1) data += '\0';
    return std::string(id, 4) + std::string(reinterpret_cast<const char*>(&bytes), 4) + data;
}
template <class... T>
std::string Words(T... words) {
    const u32 all[] = {static_cast<u32>(words)...};
    return {reinterpret_cast<const char*>(all), sizeof all};
}
std::string Format(u32 tag, u32 channels, u32 rate, u32 bits) {
    const u32 frameBytes = channels * bits / 8;
    return Chunk("fmt ", Words(tag | channels << 16, rate, rate * frameBytes, frameBytes | bits << 16));
}
std::string Wave(const std::string& chunks) {
    return Chunk("RIFF", "WAVE" + chunks);
}

struct Opened {
    std::unique_ptr<File> file;
    std::unique_ptr<Codec> codec;
};
// As a sound is opened: the codecs take turns until one accepts.
Opened Open(const std::string& data, const CreateSoundExInfo* info = nullptr, i32 onlyType = 0) {
    Opened opened{createMemoryFile(), nullptr};
    EXPECT_EQ(opened.file->open(data.data(), static_cast<u32>(data.size()), false, nullptr), ResultOk);
    std::unique_ptr<Metadata> tags;
    for (const auto make : getCodecs()) {
        opened.codec = make();
        const i32 type = opened.codec->getType();
        if (onlyType ? type != onlyType : type == CodecTypeRaw || type == CodecTypeUser) continue;
        const i32 result = opened.codec->open(opened.file.get(), 0, info);
        if (opened.codec->m_metadata) tags = std::move(opened.codec->m_metadata);
        if (!result) {
            opened.codec->m_metadata = std::move(tags);
            return opened;
        }
        EXPECT_EQ(result, ResultBadFormat);
    }
    opened.codec.reset();
    return opened;
}

}  // namespace

TEST(MixerFile, ReadsAWindowOfTheDiskAheadOrNot) {
    const std::string data = MakeBytes(100'000), path = WriteFile("window.bin", data);
    for (const bool ahead : {false, true}) {
        const std::unique_ptr<File> file = createDiskFile();
        ASSERT_EQ(file->open(path.c_str(), 0, false, nullptr), ResultOk);
        EXPECT_EQ(file->getSize(), data.size());
        EXPECT_EQ(ahead ? file->enableDoubleBuffer(4096) : ResultOk, ResultOk);
        file->setStartOffset(1000);
        EXPECT_EQ(file->getSize(), data.size() - 1000);
        EXPECT_EQ(file->seek(0, SeekStart), ResultOk);
        std::string read;
        for (u32 piece = 1; read.size() < 60'000; piece = piece * 3 % 5003 + 1)
            read += Read(*file, piece);
        EXPECT_TRUE(read == data.substr(1000, read.size()));

        EXPECT_EQ(file->seek(-100, SeekEnd), ResultOk);
        EXPECT_TRUE(Read(*file, 200, ResultFileEof) == data.substr(data.size() - 100));
        EXPECT_EQ(Read(*file, 1, ResultFileEof), "");
        EXPECT_EQ(file->seek(5000, SeekStart), ResultOk);
        EXPECT_TRUE(Read(*file, 9000) == data.substr(6000, 9000));
        EXPECT_EQ(file->seek(0, 3), ResultBadParam);
    }
    shutdownFileThreads();
}

TEST(MixerFile, TellsWhyAFileCantBeOpened) {
    const std::unique_ptr<File> file = createDiskFile();
    EXPECT_EQ(file->open("", 0, false, nullptr), ResultFileNotFound);
    EXPECT_EQ(file->open((testing::TempDir() + "nobody.wav").c_str(), 0, false, nullptr), ResultFileNotFound);
    EXPECT_EQ(file->open("/usr", 0, false, nullptr), ResultFileNotFound);
}

TEST(MixerFile, DescramblesFromAnyPosition) {
    const std::string plain = MakeBytes(5000), key(40, 'k');  // of which 32 count
    std::string scrambled = plain;
    for (char& letter : scrambled) {
        u8 turned = 0;
        for (u32 bit = 0; bit < 8; ++bit)
            turned |= (static_cast<u8>(letter) >> bit & 1) << (7 - bit);
        letter = static_cast<char>(turned ^ 'k');
    }
    const std::unique_ptr<File> file = createMemoryFile();
    ASSERT_EQ(file->open(scrambled.data(), 5000, false, key.c_str()), ResultOk);
    EXPECT_TRUE(Read(*file, 100) == plain.substr(0, 100));
    EXPECT_EQ(file->seek(4007, SeekStart), ResultOk);
    EXPECT_TRUE(Read(*file, 500) == plain.substr(4007, 500));
}

TEST(MixerFile, PlaysRadioWithItsTitles) {
    const std::string audio = MakeBytes(4000);
    const auto withTitle = [](std::string text) {
        text.resize((text.size() + 15) / 16 * 16);
        return std::string(1, static_cast<char>(text.size() / 16)) + text;
    };
    TinyServer server({
        "HTTP/1.1 302 Found\r\nLocation: /other\r\n\r\n",
        "ICY 200 OK\r\nicy-name:Lake Radio\r\nicy-metaint:1000\r\n\r\n" + audio.substr(0, 1000) +
            withTitle("StreamTitle='The Oars - It's Late';StreamUrl='';") + audio.substr(1000, 1000) + withTitle("") +
            audio.substr(2000, 1000) + withTitle("StreamTitle='News';") + audio.substr(3000),
    });
    const std::unique_ptr<File> file = createNetFile();
    ASSERT_EQ(file->open(server.url("/radio", "me:secret@").c_str(), 0, false, nullptr), ResultOk);
    EXPECT_EQ(file->getSize(), LENGTH_UNKNOWN);
    EXPECT_EQ(file->enableDoubleBuffer(2048), ResultOk);
    EXPECT_TRUE(Read(*file, 5000, ResultFileEof) == audio);
    EXPECT_EQ(file->getSize(), audio.size());

    Metadata tags;
    EXPECT_TRUE(file->takeMetadata(&tags));
    const auto textOf = [&](const char* name) {
        const Tag* tag = nullptr;
        return tags.getTag(name, 0, &tag) ? "" : std::string(tag->data.begin(), tag->data.end());
    };
    EXPECT_EQ(textOf("icy-name"), "Lake Radio");
    EXPECT_EQ(textOf("ARTIST"), "News");  // the last title; the one before it had two parts
    EXPECT_EQ(textOf("TITLE"), "It's Late");
    EXPECT_EQ(textOf("icy-url"), "");

    for (const std::string& request : server.finish())
        EXPECT_NE(request.find("Authorization: Basic bWU6c2VjcmV0\r\n"), request.npos);  // both go to the same host
    EXPECT_TRUE(server.finish().back().starts_with("GET /other HTTP/1.1\r\n"));
}

TEST(MixerFile, UnderstandsWhatServersAnswer) {
    const struct {
        const char* answer;
        i32 result;
    } cases[] = {
        {"HTTP/1.1 200 OK\r\nContent-Length: 3\r\n\r\nabcdef", ResultOk},
        {"HTTP/1.1 200 OK\r\ntransfer-encoding: chunked\r\n\r\n1\r\na\r\n2\r\nbc\r\n0\r\n\r\n", ResultOk},
        {"HTTP/1.0 404 Not Found\r\n\r\n", ResultFileNotFound},
        {"HTTP/1.1 403 No\r\n\r\n", ResultHttpAccess},
        {"HTTP/1.1 503 No\r\n\r\n", ResultHttpServer},
        {"HTTP/2 200 OK\r\n\r\n", ResultBadParam},
        {"HTTP/1.1 301 Moved\r\n\r\n", ResultHttp},
        {"HTTP/1.1 301 Moved\r\nLocation: https://127.0.0.1/\r\n\r\n", ResultUnimplemented},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.answer);
        TinyServer server({each.answer});
        const std::unique_ptr<File> file = createNetFile();
        EXPECT_EQ(file->open(server.url("/a.wav").c_str(), 0, false, nullptr), each.result);
        EXPECT_EQ(each.result ? "abc" : Read(*file, 10, ResultFileEof), "abc");
    }
    const std::unique_ptr<File> file = createNetFile();
    for (const char* url : {"http://host/a\r\nCookie: x", "http:///a", "http://host:99999/", "gopher://host/"})
        EXPECT_EQ(file->open(url, 0, false, nullptr), ResultBadParam) << url;
    EXPECT_TRUE(isNetName(u"HTTP://x", true));
    EXPECT_FALSE(isNetName("http.wav", false));
}

TEST(MixerCodec, ReadsWaveFiles) {
    const std::string pcm = MakeBytes(400);
    const std::string file =
        Wave(Format(1, 2, 22050, 16) + Chunk("cue ", Words(1, 7, 0, 0, 0, 0, 60)) +
             Chunk("LIST", "adtl" + Chunk("labl", Words(7) + std::string("door", 5))) + Chunk("data", pcm) +
             Chunk("smpl", Words(0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 10, 90, 0, 0)));
    const Opened opened = Open(file);
    ASSERT_TRUE(opened.codec);
    WaveFormat format;
    ASSERT_EQ(opened.codec->getWaveFormat(0, &format), ResultOk);
    EXPECT_EQ(format.format, FormatPcm16);
    EXPECT_EQ(format.channels, 2);
    EXPECT_EQ(format.lengthPcm, 100u);
    EXPECT_EQ(format.mode, u32{ModeLoopNormal});
    EXPECT_EQ(format.loopStart, 10u);
    ASSERT_EQ(opened.codec->m_cues.size(), 1u);
    EXPECT_EQ(opened.codec->m_cues[0].name, "door");
    EXPECT_EQ(opened.codec->m_cues[0].offset, 60u);

    std::string read(500, 0);
    u32 done = 0;
    EXPECT_EQ(opened.codec->setPosition(0, 2, UnitMs), ResultOk);  // 44 frames
    EXPECT_EQ(opened.codec->read(read.data(), 500, &done), ResultFileEof);
    EXPECT_TRUE(read.substr(0, done) == pcm.substr(44 * 4));
}

TEST(MixerCodec, FindsTheLoopOfAWaveFile) {
    const struct {
        u32 start, end;
        bool isLoop;
    } cases[] = {{0, 99, true}, {50, 100, true}, {50, 50, false}, {100, 120, false}};
    for (const auto& each : cases) {
        const std::string file =
            Wave(Format(1, 1, 8000, 8) + Chunk("data", MakeBytes(100)) +
                 Chunk("smpl", Words(0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, each.start, each.end, 0, 0)));
        WaveFormat format;
        ASSERT_EQ(Open(file).codec->getWaveFormat(0, &format), ResultOk);
        EXPECT_EQ(format.mode & ModeLoopNormal, each.isLoop ? u32{ModeLoopNormal} : 0) << each.start;
    }
}

TEST(MixerCodec, TellsWaveFormatsApart) {
    const auto extensible = [](u32 tag) {
        return Chunk("fmt ", Words(0xFFFE | 1 << 16, 48000, 192000, 4 | 32 << 16, 22 | 32 << 16, 4, tag, 0x00100000,
                                   0xAA000080, 0x719B3800));
    };
    const std::string data = Chunk("data", MakeBytes(64));
    const struct {
        std::string file;
        i32 format;  // FormatNone: refused
    } cases[] = {
        {Wave(Format(1, 1, 8000, 8) + data), FormatPcm8},
        {Wave(Format(1, 1, 8000, 24) + data), FormatPcm24},
        {Wave(Format(3, 1, 8000, 32) + data), FormatFloat},
        {Wave(extensible(3) + data), FormatFloat},
        {Wave(extensible(1) + data), FormatPcm32},
        {Wave(Format(85, 1, 8000, 0) + data), FormatNone},
        {Wave(Format(1, 0, 8000, 16) + data), FormatNone},
        {Wave(Format(1, 1, 8000, 12) + data), FormatNone},
        {Wave(Format(1, 1, 8000, 16)), FormatNone},
        {Wave(data), FormatNone},
        {"RIFF", FormatNone},
    };
    for (const auto& each : cases) {
        const Opened opened = Open(each.file);
        WaveFormat format;
        EXPECT_EQ(opened.codec ? opened.codec->getWaveFormat(0, &format) : ResultOk, ResultOk);
        EXPECT_EQ(format.format, each.format) << &each - cases;
    }
    // The middle of 8 bits is 128 in a file and 0 here.
    const std::string bytes = Wave(Format(1, 1, 8000, 8) + Chunk("data", "\x80\xFF"));
    const Opened opened = Open(bytes);
    i8 samples[2];
    u32 done = 0;
    EXPECT_EQ(opened.codec->read(samples, 2, &done), ResultOk);
    EXPECT_EQ(samples[0], 0);
    EXPECT_EQ(samples[1], 127);
}

TEST(MixerCodec, ReadsTagsAroundTheAudio) {
    const auto frame = [](const char* id, std::string text) {
        return id + std::string(3, 0) + static_cast<char>(text.size()) + std::string(2, 0) + text;
    };
    const std::string frames = frame("TIT2", std::string("\0Song", 5)) + frame("PRIV", "xyz");
    const std::string id3v2 = "ID3\3" + std::string(5, 0) + static_cast<char>(frames.size()) + frames;
    std::string id3v1("TAGOld Song");
    id3v1.resize(128);
    id3v1[126] = 5;
    const std::string pcm = MakeBytes(100);
    const std::string file = id3v2 + id3v2 + Wave(Format(1, 1, 8000, 16) + Chunk("data", pcm)) + id3v1;
    const Opened opened = Open(file);
    ASSERT_TRUE(opened.codec);
    ASSERT_TRUE(opened.codec->m_metadata);
    const auto textOf = [&](const char* name, i32 index) {
        const Tag* tag = nullptr;
        const i32 result = opened.codec->m_metadata->getTag(name, index, &tag);
        return result ? "" : std::string(tag->data.begin(), tag->data.end());
    };
    EXPECT_EQ(textOf("TIT2", 1), "Song");
    EXPECT_EQ(textOf("PRIV", 0), "xyz");
    EXPECT_EQ(textOf("TITLE", 0), "Old Song");
    EXPECT_EQ(textOf("TRACK", 0), "5");
    u32 done = 0;
    char read[100];
    EXPECT_EQ(opened.codec->read(read, 100, &done), ResultOk);
    EXPECT_TRUE(std::string(read, 100) == pcm);
}

TEST(MixerCodec, PlaysRawPcmAsItIsTold) {
    const CreateSoundExInfo info{.channels = 2, .frequency = 22050, .format = FormatPcm16};
    const std::string data = MakeBytes(400);
    const Opened opened = Open(data, &info, CodecTypeRaw);
    ASSERT_TRUE(opened.codec);
    EXPECT_EQ(opened.codec->setPosition(0, 51, UnitPcm), ResultOk);
    char read[4];
    u32 done = 0;
    EXPECT_EQ(opened.codec->read(read, 4, &done), ResultOk);
    EXPECT_TRUE(std::string(read, 4) == data.substr(204, 4));
    EXPECT_FALSE(Open(data, nullptr, CodecTypeRaw).codec);
}

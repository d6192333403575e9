#include <algorithm>

#include "Base/ExeTime.h"
#include "Base/Io.h"
#include "Base/Path.h"
#include "Base/Profile.h"
#include "Base/Prop.h"
#include "Download/DnArchive.h"
#include "Download/DnSplash.h"
#include "Setup/InInstall.h"

// Installing from discs. Each holds a part of the files as an archive, and a profile that says which disc it is.

namespace {

struct Disc {
    u64 bytes = 1, seriesBytes = 1;  // of its archive, and of those of all discs
    u32 number = 1, last = 1;
    u32 chapter = 0;  // of the game
};

class CDiscWindow : public CDnDialog {
public:
    CDiscWindow() : CDnDialog(DN_TITLE, DN_PAGE_SIZE) { ShowInstalling(); }

    // Returns when the user has put in another disc; false when the window was closed.
    bool AskForDisc(u32 disc) {
        Add({DnCreateStripes({0, 230, 512, 360}),
             new CDnText(0, {28, 250, 484, 300}, LIGHT, OS_TEXT_WRAP | DN_TEXT_SIZE_22,
                         DnText(TXT_EMB_INSERT_DISC, disc)),
             new CDnButton(OK, {350, 308, 484, 332}, DARK, LIGHT, DN_DEFAULT, DnText(TXT_EMB_OK))});
        m_isAnswered = false;
        while (OsWindowPump(false) && IsOpen() && !m_isAnswered)
            ExeSleep(10);
        ShowInstalling();
        return IsOpen();
    }
    bool ShowPercent(u32 percent) {
        constexpr u32 REFRESH_MS = 500;
        if (ExeTimeGetMs() - m_refreshed >= REFRESH_MS) {
            m_refreshed = ExeTimeGetMs();
            SetValue(BAR, percent);
        }
        return OsWindowPump(false) && IsOpen();
    }

private:
    enum EControl : i32 { OK = 1, BAR = 2 };
    static constexpr GrColor DARK = 0xFF464646, LIGHT = 0xFFE0E0E0;

    void OnControl(i32) override { m_isAnswered = true; }
    void OnDeviceChange() override { m_isAnswered = true; }
    void ShowInstalling() {
        Clear();
        DnAddBackground(*this);
        Add({new CDnText(0, {28, 234, 484, 254}, LIGHT, DN_TEXT_BOLD, DnText(TXT_EMB_INSTALLING)),
             new CDnPercentBar(BAR, {28, 254, 484, 278}, DARK, LIGHT),
             new CDnText(0, {56, 310, 484, 350}, LIGHT, OS_TEXT_WRAP | DN_TEXT_BOLD, DnText(TXT_EMB_VIRUS_SCANNER))});
    }

    bool m_isAnswered = false;
    u32 m_refreshed = ExeTimeGetMs() - 500;
};

bool ReadDisc(const char16_t* folder, Disc* disc) {
    char16_t path[PATH_CHARS];
    PathJoin(path, folder, u"..\\CDROM.ini", PATH_CHARS);
    const HProfile profile = ProfileCreate();
    const bool isRead = ProfileAddFile(profile, path);
    if (isRead) {
        const auto get = [profile](const char16_t* key, u32 defaultValue, u32 index = 0) {
            return ProfileGetUnsigned(profile, u"CDROM", key, defaultValue, index);
        };
        *disc = {get(u"Bytes", 1), get(u"Bytes", 1, 1), get(u"Disc", 1), get(u"Disc", 1, 1), get(u"Chapter", 0)};
    }
    HandleClose(profile);
    return isRead;
}

CExeArchiveFile* OpenDisc(const char16_t* folder, u32 number) {
    char16_t path[PATH_CHARS], name[32];
    StrPrintf(name, number == 1 ? u"%s.dat" : u"%s%u.dat", ProductGetShortName(), number);
    PathJoin(path, folder, name, PATH_CHARS);
    PathFromString(path, path, PATH_CHARS);
    u32 error;
    return ExeArchiveOpen(path, FILE_OPEN_READ, &error, nullptr);
}

struct Copy {
    CDiscWindow* window;
    u64 startBytes;  // of the discs before
    u64 discBytes;
    u64 seriesBytes;
};

bool OnCopied(void* user, u64 done, u64 total) {
    const Copy& copy = *static_cast<const Copy*>(user);
    const f64 part = total ? static_cast<f64>(done) / static_cast<f64>(total) : 1;
    const f64 bytes = part * static_cast<f64>(copy.discBytes) + static_cast<f64>(copy.startBytes);
    return copy.window->ShowPercent(
        static_cast<u32>(std::min(100.0, bytes * 100 / static_cast<f64>(copy.seriesBytes))));
}

}  // namespace

bool DownloadArchiveInstallFromDisc() {
    char16_t folder[PATH_CHARS];
    InInstallGetCdPath(PATH_CHARS, folder);
    if (!*folder) return true;

    CDiscWindow window;
    Disc first;
    Copy copy{&window, 0, 0, 0};
    for (u32 number = 1;; ++number) {
        Disc disc;
        CExeArchiveFile* source = nullptr;
        while (!source) {
            const bool isIt =
                ReadDisc(folder, &disc) && disc.number == number && (number == 1 || disc.chapter == first.chapter);
            if (isIt) source = OpenDisc(folder, number);
            if (!source && !window.AskForDisc(number)) return false;
        }
        if (number == 1) first = disc;
        copy.discBytes = disc.bytes;
        copy.seriesBytes = std::max(first.seriesBytes, copy.startBytes + disc.bytes);
        TArray<ArchiveStreamRecord> streams;
        ExeArchiveListStreams(source, &streams);
        const bool isCopied = streams.IsEmpty() ||
                              ExeArchiveCopyStreams(source, DownloadArchiveGetInterface(), &streams, OnCopied, &copy);
        ExeArchiveClose(source);
        if (!isCopied) return false;
        if (number >= first.last) break;
        copy.startBytes += disc.bytes;
    }
    InInstallSetChapter(first.chapter);
    return true;
}

#include "Download/DnSplash.h"

#include <algorithm>

#include "Base/ExeTime.h"
#include "Base/Path.h"
#include "Platform/PlatWindow.h"
#include "Setup/InFolder.h"
#include "Setup/InInstall.h"
#include "Setup/SetupArt.h"

const char16_t DN_TITLE[] = u"Ostrevale Vessary";

namespace {

constexpr u32 STATE_CONNECTED = 2, STATE_DONE = 3;
constexpr GrColor WHITE = 0xFFFFFFFF, BLACK = 0xFF000000, DARK = 0xFF464646, LIGHT = 0xFFE0E0E0, EDGE = 0xFF404040,
                  FACE = 0xFFD4D0C8, ALARM = 0xF0804040;

// ---- Parts of pages ----

void AddFolder(CDnDialog& dialog, const Rect4i& box, GrColor color, const char16_t* folder) {
    const i32 left = box.left + 7, top = box.top + 4;
    dialog.Add({new CDnFill(box, color), new CDnFrame(box, EDGE),
                new CDnPicture({left, top, left + 16, top + 16}, SetupArtGet(SETUP_ART_FOLDER)),
                new CDnText(0, {left + 20, top, box.right - 2, top + 18}, BLACK, 0, InFolderToText(folder))});
}

void AddFailure(CDnDialog& dialog, i32 buttonId, std::u16string_view text) {
    constexpr u32 FLAGS = OS_TEXT_WRAP | DN_TEXT_BOLD;
    constexpr i32 TOP = 162, WIDTH = 440;
    // The button stands below the last line: some texts are long, or hold the path of a file.
    const i32 end = std::clamp(TOP + static_cast<i32>(dialog.GetTextHeight(FLAGS, WIDTH, text)) + 4, 258, 320);
    const Rect4i box = {32, 158, 480, end + 36};
    dialog.Add({new CDnFill(box, ALARM), new CDnFrame(box, BLACK),
                new CDnText(0, {36, TOP, 36 + WIDTH, end}, WHITE, FLAGS, text),
                new CDnButton(buttonId, {388, end, 468, end + 24}, FACE, BLACK, DN_DEFAULT, DnText(TXT_EMB_OK))});
}

// ---- The update ----

class CUpdateWindow : public CDnSplash {
public:
    explicit CUpdateWindow(u32 shift) : CDnSplash(DN_TITLE, {1280u >> shift, 800u >> shift}), m_shift(shift) {
        const u32 size = shift ? DN_TEXT_SIZE_18 : DN_TEXT_SIZE_36;
        const Rect4i line = Scale({60, 645, 1225, 715});
        Add({new CDnPicture(Scale({0, 0, 1280, 800}), SetupArtGet(SETUP_ART_BACKGROUND)),
             new CDnPicture(Scale({0, 20, 740, 270}), SetupArtGet(SETUP_ART_LOGO)),
             new CDnText(STATUS, line, WHITE, size | DN_TEXT_BOLD, DnText(TXT_EMB_CONNECTING_TO)),
             new CDnText(FILES, line, WHITE, size | DN_TEXT_BOLD | OS_TEXT_RIGHT, u""),
             new CDnPictureBar(BAR, Scale({60, 715, 1225, 740}), 0xFF1F2433, SetupArtGet(SETUP_ART_BAR))});
    }

    bool Update(u32 state, const DnProgress& progress) override {
        if (m_isDone) return false;
        if (!m_hasFailed) {
            ShowProgress(progress);
            if (state > STATE_DONE) ShowFailure();
        }
        return OsWindowPump(false) && IsOpen();
    }
    bool IsReady() const override { return !m_hasFailed; }
    void OnControl(i32 id) override { m_isDone |= id == OK; }

private:
    enum EControl : i32 { BAR = 2, STATUS = 3, FILES = 4, OK = 6 };

    Rect4i Scale(const Rect4i& r) const {
        return {r.left >> m_shift, r.top >> m_shift, r.right >> m_shift, r.bottom >> m_shift};
    }

    static std::u16string GetStatus(const DnProgress& progress) {
        const u32 kilobytesPerSecond = (progress.rate + 512) >> 10;
        switch (progress.phase) {
            case DN_PHASE_DOWNLOADING:
                if (progress.bytes < 1'024'000)
                    return DnText(TXT_EMB_DOWNLOADING_KB, progress.bytes >> 10, kilobytesPerSecond);
                return DnText(TXT_EMB_DOWNLOADING_MB, progress.bytes / 1'024'000, progress.bytes / 102'400 % 10,
                              kilobytesPerSecond);
            case DN_PHASE_DECOMPRESSING:
                return DnText(TXT_EMB_DECOMPRESSING);
            case DN_PHASE_LOADING:
                return DnText(TXT_EMB_LOADING);
            case DN_PHASE_FAILED:
                return DnText(TXT_EMB_DOWNLOAD_FAILED);
            default:
                return DnText(TXT_EMB_CONNECTING_TO);
        }
    }

    void ShowProgress(const DnProgress& progress) {
        constexpr u32 REFRESH_MS = 200;
        const u32 now = ExeTimeGetMs();
        if ((now - m_refreshed < REFRESH_MS && progress.percent != 100) || progress.signature == m_signature) return;
        m_refreshed = now;
        m_signature = progress.signature;
        SetValue(BAR, progress.percent);
        SetText(STATUS, GetStatus(progress));
        const u32 text = progress.filesRemaining == 1 ? TXT_EMB_FILE_REMAINING : TXT_EMB_FILES_REMAINING;
        SetText(FILES, progress.filesRemaining < 0 ? u"" : DnText(text, progress.filesRemaining));
    }

    void ShowFailure() {
        m_hasFailed = true;
        const Rect4i box = Scale({60, 260, 1220, 620});
        Add({new CDnFill(box, 0xC0C02040), new CDnFrame(box, 0xFFC02040),
             new CDnText(0, Scale({76, 276, 1180, 604}), 0xFFFFFFE0,
                         (m_shift ? DN_TEXT_SIZE_18 : DN_TEXT_SIZE_36) | DN_TEXT_BOLD | OS_TEXT_WRAP,
                         DnText(TXT_EMB_CANT_CONNECT)),
             new CDnButton(OK, Scale({1096, 564, 1204, 604}), 0xE0E0E0C0, 0xFF202020, DN_DEFAULT, DnText(TXT_EMB_OK))});
    }

    u32 m_shift;
    bool m_hasFailed = false;
    bool m_isDone = false;  // the player has read why
    u32 m_refreshed = 0;
    u32 m_signature = 0;
};

// ---- The first installation ----

class CInstallWindow : public CDnSplash {
public:
    explicit CInstallWindow(char16_t* folder) : CDnSplash(DN_TITLE, DN_PAGE_SIZE), m_folder(folder) {
        ShowProgressPage(TXT_EMB_CONNECTING);
    }

    bool Update(u32 state, const DnProgress& progress) override {
        if (m_page == PAGE_DONE) return false;
        if (state > STATE_DONE && (m_page == PAGE_CONNECTING || m_page == PAGE_DOWNLOADING))
            ShowFailure(TXT_EMB_CANT_CONNECT);
        switch (m_page) {
            case PAGE_CONNECTING:
                if (ShowConnecting(state == STATE_CONNECTED || state == STATE_DONE)) OnConnected();
                break;
            case PAGE_CHECKING:
                if (InFolderValidate(PATH_CHARS, m_folder)) {
                    ShowDownloading();
                    m_page = PAGE_DOWNLOADING;
                } else {
                    ShowFolderPage();
                }
                break;
            case PAGE_DOWNLOADING:
                SetBar(progress.value);
                break;
            default:
                break;
        }
        return OsWindowPump(m_page == PAGE_FOLDER) && IsOpen();
    }
    bool IsReady() const override { return m_page == PAGE_DOWNLOADING; }
    void ShowInstallFailure() override { ShowFailure(TXT_EMB_CANT_INSTALL); }

    void OnControl(i32 id) override {
        switch (id) {
            case CHANGE:
                if (InFolderChoose(PATH_CHARS, m_folder)) ShowFolderPage();
                break;
            case FOLDER_OK:
                ShowDownloading();
                m_page = PAGE_CHECKING;
                break;
            case FAILURE_OK:
                m_page = PAGE_DONE;
                break;
        }
    }

private:
    enum EPage { PAGE_CONNECTING, PAGE_FOLDER, PAGE_CHECKING, PAGE_DOWNLOADING, PAGE_FAILED, PAGE_DONE };
    enum EControl : i32 { LIGHT_BAND = 1, CHANGE = 2, FOLDER_OK = 3, FAILURE_OK = 4, BAR = 5 };
    static constexpr Rect4i EMBLEM = {415, 292, 495, 356};

    void ShowProgressPage(u32 textEmb) {
        Clear();
        DnAddBackground(*this);
        Add({new CDnText(0, {60, 298, 502, 326}, DARK, DN_TEXT_SIZE_22, DnText(textEmb)),
             new CDnBar(BAR, {80, 330, 404, 334}, DARK)});
        m_value = 0;
    }
    void AddEmblem() { Add({new CDnPicture(EMBLEM, SetupArtGet(SETUP_ART_EMBLEM))}); }

    void ShowDownloading() {
        ShowProgressPage(TXT_EMB_DOWNLOADING);
        AddEmblem();
    }

    void ShowFolderPage() {
        m_page = PAGE_FOLDER;
        Clear();
        DnAddBackground(*this);
        AddFolder(*this, {15, 230, 404, 254}, FACE, m_folder);
        Add({new CDnButton(CHANGE, {417, 230, 496, 254}, FACE, BLACK, 0, DnText(TXT_EMB_CHANGE)),
             new CDnButton(FOLDER_OK, {417, 258, 496, 282}, FACE, BLACK, DN_DEFAULT, DnText(TXT_EMB_OK))});
        AddEmblem();
    }

    void ShowFailure(u32 textEmb) {
        m_page = PAGE_FAILED;
        AddFailure(*this, FAILURE_OK, DnText(textEmb));
    }

    void OnConnected() {
        char16_t installed[PATH_CHARS];
        if (InInstallGetInstallPath(PATH_CHARS, installed)) {
            ShowDownloading();
            m_page = PAGE_CHECKING;
        } else {
            ShowFolderPage();
        }
    }

    void SetBar(u32 value) {
        if (std::exchange(m_value, value) != value) CDnDialog::SetValue(BAR, value);
    }

    // Nobody knows how long it takes: the bar begins fast and gets ever slower. Once connected, a light runs over the
    // emblem. True when that has been seen.
    bool ShowConnecting(bool isConnected) {
        constexpr u32 SHORTEST_MS = 750, LIGHT_MS = 500;
        const u32 now = ExeTimeGetMs();
        if (!m_started) m_started = now;
        if (!isConnected || now - m_started < SHORTEST_MS) {
            u32 value = 0, step = 4000;  // 1/4096 ms
            for (u32 left = now - m_started; value < 4096 && u64{left} * 4096 >= step; ++value) {
                left -= step >> 12;
                step += step >> 10;
            }
            SetBar(value);
            return false;
        }
        if (!m_connected) {
            m_connected = now;
            AddEmblem();
            Add({new CDnHighlight(LIGHT_BAND, EMBLEM, 0xFFE0E0E0, 0xFF404040, 0xFF6A6A6A)});
        }
        CDnDialog::SetValue(LIGHT_BAND, (now - m_connected) / 2);
        SetBar(4096);
        return now - m_connected >= LIGHT_MS;
    }

    char16_t* m_folder;
    EPage m_page = PAGE_CONNECTING;
    u32 m_value = 0;
    u32 m_started = 0;
    u32 m_connected = 0;
};

// ---- Questions ----

class CChoiceWindow : public CDnDialog {
public:
    CChoiceWindow(const char16_t* installPath, bool isUninstalling) : CDnDialog(DN_TITLE, DN_PAGE_SIZE) {
        const auto addText = [this](i32 top, u32 textEmb) {
            Add({new CDnText(0, {54, top, 502, top + 24}, DARK, DN_TEXT_SIZE_18, DnText(textEmb))});
        };
        const auto addChoice = [this](EDnChoice choice, i32 top, u32 textEmb) {
            Add({new CDnChoice(static_cast<i32>(choice) + 1, {54, top, 502, top + 24}, DARK, LIGHT, DN_TEXT_SIZE_18,
                               DnText(textEmb))});
        };
        DnAddBackground(*this);
        addText(180, TXT_EMB_INSTALLED_AT);
        AddFolder(*this, {54, 204, 466, 228}, 0xFF949088, installPath);
        addText(isUninstalling ? 264 : 240, TXT_EMB_WHAT_TO_DO);
        if (!isUninstalling) addChoice(DN_CHOICE_RUN, 264, TXT_EMB_RUN);
        addChoice(DN_CHOICE_CONTINUE, 288, TXT_EMB_REINSTALL);
        addChoice(DN_CHOICE_UNINSTALL, 312, TXT_EMB_UNINSTALL);
    }
    void OnControl(i32 id) override {
        choice = static_cast<u32>(id) - 1;
        Close();
    }

    u32 choice = DN_CHOICE_LEAVE;
};

class CErrorWindow : public CDnDialog {
public:
    explicit CErrorWindow(std::u16string_view text) : CDnDialog(DN_TITLE, DN_PAGE_SIZE) {
        DnAddBackground(*this);
        AddFailure(*this, 1, text);
    }
    void OnControl(i32) override { Close(); }
};

}  // namespace

CDnControl* DnCreateStripes(const Rect4i& rect) {
    static constexpr GrColor s_colors[] = {0xFF737373, 0xFF737373, 0xFF7D7D7D, 0xFF7D7D7D};
    return new CDnPattern(rect, s_colors);
}

void DnAddBackground(CDnDialog& dialog) {
    dialog.Add({DnCreateStripes({0, 0, DN_PAGE_SIZE.x, DN_PAGE_SIZE.y}),
                new CDnPicture({28, 50, 488, 186}, SetupArtGet(SETUP_ART_HEADER))});
}

std::unique_ptr<CDnSplash> DnSplashCreateUpdate() {
    const Rect4i screen = PlatDisplayGetRect(nullptr);
    const u32 dpi = PlatGetDpi();
    const auto isWider = [dpi](u32 units, i32 pixels) { return units * dpi > static_cast<u32>(pixels) * 96; };
    return std::make_unique<CUpdateWindow>(isWider(1280, screen.Width()) || isWider(800, screen.Height()));
}

std::unique_ptr<CDnSplash> DnSplashCreateInstall(char16_t* folder) {
    return std::make_unique<CInstallWindow>(folder);
}

u32 DownloadRunChoice(const char16_t* installPath, bool isUninstalling) {
    CChoiceWindow window(installPath, isUninstalling);
    while (window.IsOpen() && OsWindowPump(true)) {
    }
    return window.choice;
}

void DownloadShowError(std::u16string_view text) {
    CErrorWindow window(text);
    while (window.IsOpen() && OsWindowPump(true)) {
    }
}

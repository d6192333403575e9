#include "Ui/Core/DnStat.h"

#include <limits>
#include <utility>

#include "Base/OsTime.h"
#include "Download/DnApi.h"
#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Mission/MsCli.h"
#include "Game/UiMsg.h"
#include "Graphics/GrFont.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrPerf.h"
#include "Graphics/GrTexture.h"
#include "Image/ImgFormat.h"
#include "Net/NetGame.h"
#include "Settings/Pref.h"
#include "Text/ConstFile.h"
#include "Text/ConstTime.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiTip.h"

namespace {

// ---- The connection ----

constexpr f32 ICON_SIZE = 16;

bool s_isEnabled;
u32 s_track;  // 0: none

void EndTracking() {
    DownloadTrackEnd(std::exchange(s_track, 0));
}

class DnStat : public CUiCtl {
    static constexpr i32 CHILD_DOWNLOAD = 0;
    static constexpr u32 NO_ICON = 3;

    void OnFrameCreate(FrameParam) override {
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_HOVER, FRAME_MOUSE_DROP | FRAME_MOUSE_WHEEL);
        m_bytes = DownloadGetBytes();
        CreateDownloadImage();
        FrameSetTimer(m_frameId, 0, 1);
        UpdateTip();
    }

    void Arrange(CUiRoom& room) override { room.Place(CHILD_DOWNLOAD, FRAME_MARGIN_CENTER); }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        constexpr u32 LAYER = FRAME_IMAGE_LAYER;
        if (m_icon < NO_ICON && draw.layers >> LAYER & 1)
            FrameAddImage(m_frameId, draw.clientRect, s_icons, m_icon, LAYER);
    }

    void OnFrameTimer(const FrameMsgTimer&) override {
        FrameSetTimer(m_frameId, 0, 1);
        NetGetPing(&m_ping, &m_averagePing);
        UpdateTip();
    }

    void OnFrameUpdate(const FrameMsgUpdate& msg) override {
        constexpr f32 SHOWN_SECONDS = 3;  // after the last byte
        m_idleSeconds += msg.elapsed;
        bool isShown = false, hasChanged = false;
        if (s_isEnabled) {
            const bool isActive = DownloadIsBusy();
            if (!s_track && isActive) {
                s_track = DownloadTrackBegin(false, false);
                m_idleSeconds = 0;
            }
            if (s_track) {
                const u32 bytes = DownloadGetBytes();
                hasChanged = std::exchange(m_bytes, bytes) != bytes;
                isShown = hasChanged || m_idleSeconds <= SHOWN_SECONDS || isActive;
            }
        }
        if (isShown != m_isShown) {
            m_isShown = isShown;
            FrameShow(Child(CHILD_DOWNLOAD), isShown);
            if (!isShown) EndTracking();
        }
        if (!hasChanged) return;
        m_idleSeconds = 0;
        UpdateTip();
    }

    void CreateDownloadImage() {
        constexpr u32 FILE_DOWNLOAD = 8976, OP = GR_TEXOP_BLEND;
        const HGrTexture texture = GrTextureCreateFromFile(ConstFileName(FILE_DOWNLOAD), GR_TEXTURE_FULL_DETAIL);
        const CtlImgImage image{
            GrMaterialCreate(1, &texture, &OP, nullptr, nullptr, nullptr, GR_MATERIAL_FLAT, GR_SORT_PLAIN),
            {1, 1},
            {0, 0},
            {ICON_SIZE, ICON_SIZE}};
        HandleClose(texture);
        FrameShow(FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_DOWNLOAD, CtlImgProc, &image), false);
        HandleClose(image.material);
    }

    void SetIcon(u32 icon) {
        if (std::exchange(m_icon, icon) != icon) Redraw();
    }

    void UpdateTip() {
        constexpr u32 TEXT_KB = 47336, TEXT_MB = 47337, TEXT_SERVER = 47338, TEXT_PING = 47339, TEXT_FRAMES = 47357;
        const auto addLine = [](const char16_t* text) {
            return TextConcatId(TextConcatId(text, TEXT_LINE_BREAK), TEXT_LINE_BREAK);
        };
        const char16_t* text =
            TextEncodeIdArgs(TEXT_FRAMES, {{TEXT_NUM1, GrPerfGetCounter(GR_COUNTER_FRAMES, GR_PERIOD_SECOND)}});
        if (m_ping || m_averagePing) {
            text = TextConcatIdArgs(addLine(text), TEXT_PING, {{TEXT_NUM1, m_ping}, {TEXT_NUM2, m_averagePing}});
            SetIcon(m_ping < 250 ? 0 : m_ping < 750 ? 1 : 2);
        } else {
            SetIcon(NO_ICON);
        }
        if (const ExeAddress address = MissionCliGetServerAddress(); address.family) {
            char16_t server[64];
            ExeAddrToString(address, server, arrsize(server), EXE_ADDR_HOST);
            text = TextConcatIdArgs(text, TEXT_SERVER, {{TEXT_STR1, server}});
        }
        constexpr u32 MB = 1024000;
        if (m_bytes >= MB)
            text = TextConcatIdArgs(addLine(text), TEXT_MB,
                                    {{TEXT_NUM1, m_bytes / MB}, {TEXT_NUM2, m_bytes / (MB / 10) % 10}});
        else if (m_bytes)
            text = TextConcatIdArgs(addLine(text), TEXT_KB, {{TEXT_NUM1, m_bytes / 1024}});
        UiTipSetText(m_frameId, text);
        FrameSetTipPlacement(m_frameId, FRAME_TIP_LEFT | FRAME_TIP_BOTTOM, FRAME_TIP_RIGHT | FRAME_TIP_TOP, {0, 0});
    }

    static inline HFrameImageList s_icons;
    u32 m_ping = 0, m_averagePing = 0;  // ms
    u32 m_bytes = 0;
    u32 m_icon = NO_ICON;
    bool m_isShown = false;
    f32 m_idleSeconds = std::numeric_limits<f32>::infinity();  // since a byte arrived

public:
    static void Register() {
        constexpr u32 FILE_ICONS = 277147;
        s_icons = FrameImageListCreateFromArt(GR_FORMAT_ARGB8888, GR_TEXOP_BLEND, 0, {16, 16}, {64, 16},
                                              ConstFileName(FILE_ICONS), 3);
    }
    static void Unregister() { HandleClose(std::exchange(s_icons, {})); }
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_UPDATE, &DnStat::OnFrameUpdate>()};
};

// ---- The clock ----

class StClock : public CUiCtl {
    static constexpr i32 CHILD_TEXT = 0;

    void OnFrameCreate(FrameParam) override {
        const FrameId id =
            FrameCreate(m_frameId, CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_VCENTER, CHILD_TEXT, CtlTextProc);
        FrameSetTextStyle(id, 11);
        CtlTextSetFlags(id, GR_TEXT_OUTLINE | GR_TEXT_SHADOW_DOWN_RIGHT);
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        FrameSetTimer(m_frameId, 0, 1);
    }
    void Arrange(CUiRoom& room) override { room.RestOfRow(CHILD_TEXT); }

    void OnFrameTimer(const FrameMsgTimer&) override {
        constexpr u32 MODE_LOCAL = 1, MODE_SERVER = 2;
        FrameSetTimer(m_frameId, 0, 1);
        const FrameId id = Child(CHILD_TEXT);
        const u32 mode = PrefGetValue(PREF_VALUE_CLOCK_MODE), format = OsTimeGetClockFormat();
        if (mode == MODE_LOCAL)
            CtlTextSetCodedText(id, ConstTimeFormatClock(TimeGetFileTime(), format));
        else if (mode == MODE_SERVER)
            CtlTextSetCodedText(id, ConstTimeFormatClock(MissionCliGetServerTime(), format | CONST_CLOCK_AS_GIVEN));
        FrameShow(id, mode == MODE_LOCAL || mode == MODE_SERVER);
    }

    void OnPrefChanged(const UiMsgPref& changed) {
        if (changed.pref == PREF_VALUE_CLOCK_MODE) FrameRestartTimer(m_frameId, 0, 0);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_PREF_VALUE_CHANGED, &StClock::OnPrefChanged>()};
};

}  // namespace

u32 DnStatProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<DnStat>(hdr, msg, out);
}

void DnStatSetEnabled(bool enabled) {
    s_isEnabled = enabled;
    if (!enabled) EndTracking();
}

u32 StClockProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<StClock>(hdr, msg, out);
}

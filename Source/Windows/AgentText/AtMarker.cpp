/*
 * Two kinds of marks are attached to an agent here: a player's entry or group badge, and a picture
 * from an image list. Both start hidden and leave their placing to the base classes, while each
 * arranges or draws its own contents. The badge takes its icon from s_iconList, so AtPartyInit
 * comes before the first badge and AtPartyShutdown after the last.
 */
#include <utility>

#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/FrMouse.h"
#include "Game/Char/CharCli.h"
#include "Graphics/GrFont.h"
#include "Image/ImgFormat.h"
#include "Text/ConstFile.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Windows/AgentText/AtInternal.h"
#include "Windows/Hud/GmAgentStatus.h"

// Marks over an agent's head: the size of a player's group, or a picture.

namespace {

constexpr u32 ICON_PIXELS = 16;
HFrameImageList s_iconList;

class CAtParty final : public CAtAvoid {
public:
    void OnFrameCreate(FrameParam createParam) override {
        const auto& record = UiMsgAs<AtPartyCreate>(createParam);
        m_agent = CharCliPlayerGetAgent(record.player);
        FrameSetTextStyle(m_frameId, 0);
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_OF_PARENT, 0);
        // A count of 0 or 1 shows the player's entry; from 2 on the count stands beside an icon.
        // The two never exist together.
        if (record.count < 2)
            CreateEntry(record);
        else
            CreateBadge(record);
        Hide();
        SetFlags(AT_FLAG_CLICKABLE | AT_FLAG_OVER_HEAD, true);
    }

    // Names the children of both forms, although only the entry or the count and icon have been
    // created.
    void Arrange(CUiRoom& room) override {
        constexpr f32 EDGE = 2, GAP = 1;
        room.FitWidth();
        room.Inset(EDGE);
        room.Left(CHILD_ENTRY);
        if (room.Left(CHILD_COUNT).Width() > 0) room.Inset(GAP, FRAME_MARGIN_LEFT);
        room.Left(CHILD_ICON, {ICON_PIXELS, ICON_PIXELS});
    }

private:
    void CreateEntry(const AtPartyCreate& record) {
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | PARTY_ENTRY_STYLE_CHARACTER | PARTY_ENTRY_STYLE_NO_NAME,
                    CHILD_ENTRY, GmPartyEntryProc);
        Send(CHILD_ENTRY, PARTY_ENTRY_MSG_SET_PLAYER, record.player);
        Send(CHILD_ENTRY, PARTY_ENTRY_MSG_SET_COLOR, record.color);
        Send(CHILD_ENTRY, PARTY_ENTRY_MSG_SET_TEXT_FLAGS, GR_TEXT_SHADOW_DOWN_RIGHT);
    }

    void CreateBadge(const AtPartyCreate& record) {
        const CtlImageListImage image = {s_iconList, 0};
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_ICON, CtlImageListProc, &image);
        const FrameId countId = FrameCreate(
            m_frameId, UI_STYLE_IN_LAYOUT | CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER,
            CHILD_COUNT, CtlTextProc, TextEncodeIdArgs(TEXT_NUMBER, {{TEXT_NUM1, record.count}}));
        CtlTextSetColor(countId, &record.color);
        CtlTextSetFlags(countId, GR_TEXT_SHADOW_DOWN_RIGHT);
    }

    enum EChild : i32 { CHILD_COUNT = 4, CHILD_ENTRY = 5, CHILD_ICON = 6 };
};

class CAtImage final : public CAtBaseEdge {
public:
    ~CAtImage() override { HandleClose(m_image.imageList); }

    void OnFrameCreate(FrameParam createParam) override {
        m_image = UiMsgAs<AtImageCreate>(createParam);
        // The copy above still holds the sender's handle; the duplicate gives the mark one of its
        // own, which its destructor closes.
        m_image.imageList = HandleDuplicate(m_image.imageList);
        m_agent = m_image.agentId;
        m_offset = m_image.offset;
        FrameEnable(m_frameId, false);
        Hide();
        SetFlags(AT_FLAG_OVER_MARKER, true);
    }

    // The offset counts as empty space before the picture. A 32 by 32 picture with offset 4, 6
    // needs 36 by 38 and is drawn from 4, 6 to the far corner.
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = {m_image.size.width + m_offset.x, m_image.size.height + m_offset.y};
    }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (!(draw.layers & 1 << FRAME_BORDER_LAYER)) return;
        const Rect4f rect = {m_offset.x, m_offset.y, m_offset.x + m_image.size.width, m_offset.y + m_image.size.height};
        FrameAddImage(m_frameId, rect, m_image.imageList, m_image.imageIndex, FRAME_BORDER_LAYER);
    }

private:
    AtImageCreate m_image = {};
};

}  // namespace

void AtPartyInit() {
    constexpr u32 FILE_ICON = 9125;
    constexpr Coord2u SIZE = {ICON_PIXELS, ICON_PIXELS};
    // A second call without a shutdown between would overwrite the only handle to the list.
    ASSERT(!s_iconList);
    s_iconList =
        FrameImageListCreateFromArt(GR_FORMAT_ARGB8888, GR_TEXOP_BLEND, 0, SIZE, SIZE, ConstFileName(FILE_ICON), 1);
}

void AtPartyShutdown() {
    // Emptying the handle satisfies the assertion of a later AtPartyInit, and the tolerant close
    // also accepts a list that was never made.
    HandleCloseSafe(std::exchange(s_iconList, {}));
}

u32 AtPartyProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAtParty>(hdr, msg, out);
}

u32 AtImageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAtImage>(hdr, msg, out);
}

#include <vector>

#include "Base/Str.h"
#include "Frame/Controls/CtlText.h"
#include "Graphics/GrFont.h"
#include "Text/ConstCredits.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Credits/CreditsInternal.h"

namespace {

template <u32 textStyle, i32 below, i32 above, i32 beside = 0>
u32 TextProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE: {
            const auto& create = *static_cast<const FrameMsgClassCreate*>(msg);
            *create.baseProc = CtlTextProc;
            *create.styles |= CTLTEXT_STYLE_SINGLE_LINE;
            return 0;
        }
        case FRAME_MSG_CREATE:
            FrameSetTextStyle(hdr->frameId, textStyle);
            CtlTextSetFlags(hdr->frameId, GR_TEXT_HALO);
            break;
        case FRAME_MSG_GET_INSETS:
            *static_cast<Rect4f*>(out) = {beside, below, beside, above};
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}
constexpr FrameMsgProc CreditsTitleProc = TextProc<TEXT_STYLE_BANNER_SUB, 16, 64>;
constexpr FrameMsgProc CreditsSubtitleProc = TextProc<TEXT_STYLE_HEADER_2, 8, 32>;
constexpr FrameMsgProc CreditsNameProc = TextProc<TEXT_STYLE_BODY, 4, 4, 4>;

class CCreditsCategory : public CUiCtl {
    // Names follow the first of their kind; paired ones stand left and right in turn.
    enum EChild : i32 { CHILD_TITLE, CHILD_SUBTITLE, CHILD_NAMES, CHILD_PAIRED_NAMES = 0x1000003 };
    static constexpr u32 LEFT_COLUMN = FRAME_MARGIN_TOP | FRAME_MARGIN_RIGHT | FRAME_MARGIN_STACK_V;

    void OnFrameCreate(FrameParam createParam) override {
        const auto* const row = createParam.As<const CreditsRow>();
        ASSERT(row);
        m_row = row;
        if (row->title != TEXT_NONE)
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_TITLE, CreditsTitleProc, TextEncodeId(row->title));
        if (row->subtitle != TEXT_NONE)
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_SUBTITLE, CreditsSubtitleProc,
                        TextEncodeId(row->subtitle));
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        DecodeNames();
    }
    void OnFrameLanguage(const FrameMsgLanguage&) override { DecodeNames(); }
    void DecodeNames() const {
        if (m_row->names != TEXT_NONE) FrameDecodeText(m_frameId, TextEncodeId(m_row->names), CHILD_NAMES);
        if (m_row->pairedNames != TEXT_NONE)
            FrameDecodeText(m_frameId, TextEncodeId(m_row->pairedNames), CHILD_PAIRED_NAMES);
    }

    void OnFrameTextReady(const FrameMsgTextReady& ready) override {
        std::vector<TArray<char16_t>> names(1);
        for (const char16_t* cursor = ready.text; StrTokenize(&cursor, &names.back(), u";\"");)
            names.emplace_back();
        names.pop_back();

        i32 child = static_cast<i32>(ready.tag);
        ClearNames(child);
        if (child == CHILD_PAIRED_NAMES && m_row->names == TEXT_NONE) {
            ClearNames(CHILD_NAMES);
            if (names.size() == 1) child = CHILD_NAMES;  // it has nobody beside it
        }
        for (const TArray<char16_t>& name : names)
            CtlTextSetText(FrameCreate(m_frameId, 0, child++, CreditsNameProc), name.Data());
        Rearrange();
    }
    void ClearNames(i32 child) const {
        while (const FrameId id = Child(child++))
            FrameDestroy(id);
    }

    void Arrange(CUiRoom& room) override {
        room.TopMiddle(CHILD_TITLE);
        room.TopMiddle(CHILD_SUBTITLE);
        for (i32 name = CHILD_NAMES; Child(name); ++name)
            room.TopMiddle(name);
        const f32 half = room.GetRect().Width() / 2;
        CUiRoom left = room, right = room;
        left.Inset(half, FRAME_MARGIN_RIGHT);
        right.Inset(half, FRAME_MARGIN_LEFT);
        for (i32 name = CHILD_PAIRED_NAMES; Child(name); name += 2) {
            left.Place(name, LEFT_COLUMN);
            right.TopNarrow(name + 1);
        }
        room.Include(left);
        room.Include(right);
    }

    const CreditsRow* m_row = nullptr;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_LANGUAGE, &CCreditsCategory::OnFrameLanguage>()};
};

}  // namespace

u32 CreditsCategoryProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CCreditsCategory>(hdr, msg, out);
}

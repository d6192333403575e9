/*
 * Supplies the look of the book windows: page art, folds, texts and the scroll bar. BkArtInit
 * loads the materials for one type of book and must come before any drawing of art, and
 * BkArtRelease drops them. Drawing goes through BkArtDraw, which borrows a material by file number
 * and scales it to the wanted size. The frame procedures each name a base control when their class
 * is created, handle a few messages and leave the rest to it.
 */
#include <memory>
#include <utility>

#include "Frame/Controls/CtlScroll.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Text/ConstFont.h"
#include "Windows/Book/BkInternal.h"

namespace {

// The dimensions are the size at which the art is drawn unscaled, and BkArtDraw divides by them.
struct ArtFile {
    Coord2u dims;
    u32 bookTypes;  // bits
    u32 fileId;
};
constexpr u32 TURNING = 1 << BOOK_TYPE_TURNING, CIPHER = 1 << BOOK_TYPE_CIPHER, SCROLL = 1 << BOOK_TYPE_SCROLL;
// The position in this table is the file number that callers pass, so entries must keep their
// order. An entry with two bits serves both types of book.
constexpr ArtFile ART_FILES[] = {
    {{256, 512}, CIPHER, 332762},           {{128, 512}, CIPHER, 329763},  {{64, 64}, CIPHER, 335309},
    {{256, 512}, TURNING, 329742},          {{256, 512}, TURNING, 329744}, {{128, 128}, TURNING, 329765},
    {{256, 512}, TURNING | CIPHER, 329746}, {{512, 512}, SCROLL, 329768},  {{128, 512}, TURNING, 332766},
    {{128, 512}, TURNING, 332768},          {{64, 64}, TURNING, 332770},
};
// Guards the number of entries, not their order.
static_assert(arrsize(ART_FILES) == BK_ART_FILES);

class CArtManager {
public:
    explicit CArtManager(u32 bookType) {
        // Loads just the files whose bit is set for this type. The shift binds tighter than the
        // mask, so the type's bit is moved to the lowest place and tested there.
        for (u32 file = 0; file < BK_ART_FILES; ++file)
            if (ART_FILES[file].bookTypes >> bookType & 1)
                m_materials[file] = BkArtLoadMaterial(ART_FILES[file].fileId);
    }
    ~CArtManager() {
        for (const HGrMaterial material : m_materials)
            HandleCloseSafe(material);
    }
    // A copy would close the same handles a second time.
    CArtManager(const CArtManager&) = delete;
    CArtManager& operator=(const CArtManager&) = delete;

    HGrMaterial Get(u32 file) const {
        ASSERT(file < arrsize(m_materials));
        // Fails for a file that the current type of book does not use, since that was not loaded.
        ASSERT(m_materials[file]);
        return m_materials[file];
    }

private:
    HGrMaterial m_materials[BK_ART_FILES];
};
std::unique_ptr<CArtManager> s_artManager;

// ---- The fold ----

template <u32 FILE>
u32 FoldProc(const FrameHdr* hdr, const void* msg, void* out) {
    // Being static in a template, there is one flag for the left fold and one for the right.
    static bool s_isMirrored;  // only one leaf turns at a time
    if (hdr->msgId == BK_FOLD_MSG_SET_MIRRORED) {
        const bool isMirrored = FrameParam(msg).Value();
        // Redraws only when the side really changes, so the message can be sent freely during a
        // turn.
        if (std::exchange(s_isMirrored, isMirrored) != isMirrored) FrameInvalidate(hdr->frameId);
        return 0;
    }
    if (hdr->msgId == FRAME_MSG_DRAW) {
        const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
        const auto [width, height] = BkArtGetDims(FILE);
        if (UiIsLayer(draw, FRAME_BACKGROUND_LAYER))
            BkArtDraw(hdr->frameId, draw.clientRect, FILE, {s_isMirrored ? -width : width, height});
    }
    return FrameDefProc(hdr, msg, out);
}

// ---- Texts ----

template <FrameMsgProc BASE, i32 TEXT_STYLE>
u32 TextProc(const FrameHdr* hdr, const void* msg, void* out) {
    // Answered before anything reaches FrameDefProc, as this is where the base control is named.
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = BASE;
        return 0;
    }
    // The base control handles its creation first, and the style is then set on a finished text.
    const u32 result = FrameDefProc(hdr, msg, out);
    if (hdr->msgId == FRAME_MSG_CREATE) {
        FrameSetTextStyle(hdr->frameId, TEXT_STYLE);
        FrameSetMouseFlags(hdr->frameId, 0, FRAME_ALL_FLAGS);
    }
    return result;
}

// ---- The scroll bar ----

HFrameImageList s_btnImage;

// Returns whether the part was drawn. For an unknown part the caller falls back to the base scroll
// bar.
bool DrawScrollPart(FrameId frameId, const FrameMsgDrawPart& part) {
    constexpr u32 FILE_TRACK = 329771, FILE_THUMB = 329772;
    constexpr Coord2u DIMS{16, 16};
    switch (part.part) {
        case CTL_SCROLL_PART_FORWARD:
        case CTL_SCROLL_PART_BACK: {
            const bool isForward = part.part == CTL_SCROLL_PART_FORWARD;
            const bool isPressed = CtlScrollGetElement(frameId) == part.part;
            // Picks one of four images: 0 back, 1 forward, 2 back pressed, 3 forward pressed.
            FrameAddImage(frameId, part.rect, s_btnImage, isForward + 2 * isPressed, part.layer,
                          part.data.As<HGrModel>());
            return true;
        }
        case CTL_SCROLL_PART_TRACK:
            UiDrawArtPart(frameId, part, FILE_TRACK, DIMS);
            return true;
        case CTL_SCROLL_PART_THUMB:
            UiDrawBorderPart(frameId, part, FILE_THUMB, DIMS);
            return true;
    }
    return false;
}

u32 BkArtScrollProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlScrollProc;
            return 0;
        case FRAME_MSG_CLASS_REGISTER:
            // One strip of 64 by 16 gives the four images of 16 by 16, shared by all scroll bars
            // of this class until it is unregistered.
            s_btnImage = UiCutImages(329770, {64, 16}, {16, 16}, 4);
            return 0;
        case FRAME_MSG_CLASS_UNREGISTER:
            // The variable is emptied along with the closing, so no closed handle stays behind.
            HandleCloseSafe(std::exchange(s_btnImage, {}));
            return 0;
        case FRAME_MSG_DRAW_PART:
            if (DrawScrollPart(hdr->frameId, *static_cast<const FrameMsgDrawPart*>(msg))) return 0;
            break;
        case CTL_SCROLL_MSG_GET_METRICS:
            *static_cast<CtlScrollMetrics*>(out) = {16, 16};
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

}  // namespace

void BkArtInit(u32 bookType) {
    // The new manager is complete before the old one is destroyed, so for a moment both hold their
    // materials.
    s_artManager = std::make_unique<CArtManager>(bookType);
}
void BkArtRelease() {
    s_artManager.reset();
}

HGrMaterial BkArtGetMaterial(u32 file) {
    ASSERT(s_artManager);
    // The caller owns the duplicate and must close it. The manager's handle stays open.
    return HandleDuplicate(s_artManager->Get(file));
}

Size2f BkArtGetDims(u32 file) {
    ASSERT(file < BK_ART_FILES);
    return {static_cast<f32>(ART_FILES[file].dims.x), static_cast<f32>(ART_FILES[file].dims.y)};
}

// The size says how large the whole picture would be, and its ratio to the file's dimensions
// scales the texture. For a file 256 wide, a width of 256 gives scale 1 and offset 0. A width of
// -256 gives scale -1 and offset 1, so the texture runs from 1 down to 0 and appears mirrored.
void BkArtDraw(FrameId frameId, const Rect4f& rect, u32 file, Size2f size, u32 layer) {
    const Size2f dims = BkArtGetDims(file);
    const HGrMaterial material = BkArtGetMaterial(file);
    FrameAddMaterialQuad(frameId, rect, material, {size.width / dims.width, size.height / dims.height},
                         {size.width < 0 ? 1.0f : 0.0f, 0}, layer);
    HandleClose(material);
}

void BkArtDrawCorner(FrameId frameId, bool leftSide, const Rect4f& rect) {
    constexpr f32 SIZE = 64, ABOVE = 2, OUTSIDE = 4;
    // On the left the corner begins 4 outside the rectangle, on the right it ends at the edge.
    // With edges at 100 and 400 it spans 96 to 160 or 336 to 400.
    const f32 x = leftSide ? rect.left - OUTSIDE : rect.right - SIZE, y = rect.bottom + ABOVE;
    BkArtDraw(frameId, {x, y, x + SIZE, y + SIZE}, BK_ART_CORNER, {leftSide ? -SIZE : SIZE, SIZE}, BK_CORNER_LAYER);
}

// Takes over the texture: the handle is closed here, and the caller must not use it afterwards.
HGrMaterial BkArtCreateMaterial(HGrTexture texture) {
    constexpr u32 OP = GR_TEXOP_BLEND,
                  FLAGS = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA | GR_TEXFLAG_CLAMP_U | GR_TEXFLAG_CLAMP_V;
    const HGrMaterial material =
        GrMaterialCreate(1, &texture, &OP, &FLAGS, nullptr, nullptr, GR_MATERIAL_FLAT, GR_SORT_PLAIN);
    HandleClose(texture);
    return material;
}

HGrMaterial BkArtLoadMaterial(u32 fileId) {
    return BkArtCreateMaterial(
        GrTextureCreateFromFile(ConstFileName(fileId), GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_KEEP_RESIDENT));
}

u32 BkArtFoldLeftProc(const FrameHdr* hdr, const void* msg, void* out) {
    return FoldProc<BK_ART_FOLD_LEFT>(hdr, msg, out);
}
u32 BkArtFoldRightProc(const FrameHdr* hdr, const void* msg, void* out) {
    return FoldProc<BK_ART_FOLD_RIGHT>(hdr, msg, out);
}

u32 BkTextTitleProc(const FrameHdr* hdr, const void* msg, void* out) {
    return TextProc<CtlTextProc, TEXT_STYLE_BOOK_TITLE>(hdr, msg, out);
}
u32 BkTextHeaderProc(const FrameHdr* hdr, const void* msg, void* out) {
    return TextProc<CtlTextProc, TEXT_STYLE_BOOK_HEADER>(hdr, msg, out);
}
u32 BkTextSmallProc(const FrameHdr* hdr, const void* msg, void* out) {
    return TextProc<CtlTextProc, TEXT_STYLE_BOOK_BODY>(hdr, msg, out);
}
// Has the same text style as the small text but is built on CtlTextMlProc instead of CtlTextProc.
u32 BkTextBodyProc(const FrameHdr* hdr, const void* msg, void* out) {
    return TextProc<CtlTextMlProc, TEXT_STYLE_BOOK_BODY>(hdr, msg, out);
}

u32 BkViewProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlViewProc;
            return 0;
        // The view asks which procedure its scroll bar should use, and this answer gives it the
        // book's own.
        case CTL_VIEW_MSG_GET_SCROLL_PROC:
            *static_cast<FrameMsgProc*>(out) = BkArtScrollProc;
            return 0;
    }
    return FrameDefProc(hdr, msg, out);
}

#include "Frame/FrCursor.h"

#include <iterator>
#include <utility>

#include "Base/Hash.h"
#include "Base/Mem.h"
#include "Base/Str.h"
#include "Frame/FrInternal.h"
#include "Frame/FrModel.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Image/ImgBlt.h"
#include "Image/ImgFormat.h"

struct FrameCursorArt {
    Coord2i hotSpot;  // pixels from the upper left corner
    HGrTexture texture;
    HGrMaterial material;       // null until the engine draws it itself
    bool isPlainArrow = false;  // needs no picture beside the gamepad's pointer
};

namespace {

constexpr u32 SIDE = 32;  // pixels
constexpr u32 CURSOR_FLAGS = GR_TEXTURE_CURSOR | GR_TEXTURE_ENABLE_MODIFICATION;

// An arrow until the interface brings pictures: X black, . white.
constexpr const char* ARROW[] = {
    "X",         "XX",        "X.X",        "X..X",        "X...X",       "X....X",      "X.....X",
    "X......X",  "X.......X", "X........X", "X.........X", "X......XXXX", "X...X..X",    "X..XX..X",
    "X.X  X..X", "XX   X..X", "X     X..X", "      X..X",  "       X..X", "       X..X", "        XX",
};

struct CursorFile : StrKeyI {
    explicit CursorFile(const char16_t* name)
        : StrKeyI{StrDup(name)}, texture(GrTextureCreateFromFile(name, CURSOR_FLAGS)) {}
    ~CursorFile() {
        HandleCloseSafe(texture);
        MemFree(const_cast<char16_t*>(text));
    }
    HGrTexture texture;
    THashLink m_hashLink;
};
THash<CursorFile, StrKeyI> s_files(&CursorFile::m_hashLink);

u32 s_cursorCount;  // of frames
FrameCursorArt s_sysArt[FRAME_CURSORS];
FrameCursorArt* s_activeArt;
const Frame* s_cursorOwner;
u32 s_defaultCursor;
i32 s_showCount;  // shown while not below 0
bool s_isHardware;
bool s_mustUpload;         // to the hardware cursor
HGrModel s_swCursorModel;  // without one
Coord2f s_pointerPos;      // fractions of the screen

FrameId s_dragFrame;
Size2f s_dragOffset;

// ---- Pictures ----

HGrTexture CreateArrow() {
    GrColor pixels[SIDE * SIDE] = {};
    for (u32 row = 0; row < std::size(ARROW); ++row) {
        for (u32 column = 0; ARROW[row][column]; ++column) {
            const char mark = ARROW[row][column];
            if (mark != ' ') pixels[row * SIDE + column] = mark == 'X' ? 0xFF000000 : 0xFFFFFFFF;
        }
    }
    u8* level = reinterpret_cast<u8*>(pixels);
    return GrTextureCreate({&level, GR_FORMAT_ARGB8888, {SIDE, SIDE}, 1, CURSOR_FLAGS});
}

HGrTexture FindTexture(const char16_t* filename) {
    CursorFile* file = s_files.Find({filename});
    if (!file) {
        file = new CursorFile(filename);
        s_files.Add(file);
    }
    const HGrTexture texture = file->texture;
    ASSERT(texture);
    return texture;
}

// Arts share their pictures, which nobody changes.
void SetTexture(FrameCursorArt* art, HGrTexture texture) {
    const HGrTexture added = HandleDuplicate(texture);
    HandleCloseSafe(art->texture);
    HandleCloseSafe(std::exchange(art->material, {}));
    art->texture = added;
    if (art == s_activeArt) s_mustUpload = true;
}

void CopyArt(FrameCursorArt* art, const FrameCursorArt& source) {
    SetTexture(art, source.texture);
    art->hotSpot = source.hotSpot;
    art->isPlainArrow = source.isPlainArrow;
}

void Release(FrameCursorArt* art) {
    HandleCloseSafe(art->texture);
    HandleCloseSafe(art->material);
    *art = {};
}

// ---- Drawing without a hardware cursor ----

void PlaceCursor() {
    if (!s_swCursorModel) return;
    const Size2f screen = FrameGetScreen().size;
    FrameApplyTransform(FrameGetRoot());
    GrTransformTranslate(GR_TRANSFORM_VIEW, {s_pointerPos.x * screen.width, s_pointerPos.y * screen.height, 0});
    GrModelSetFrustum(s_swCursorModel);
}

HGrMaterial GetMaterial(FrameCursorArt* art) {
    const u32 op = GR_TEXOP_BLEND;
    if (!art->material)
        art->material =
            GrMaterialCreate(1, &art->texture, &op, nullptr, nullptr, nullptr, GR_MATERIAL_FLAT, GR_SORT_TRANSLUCENT);
    return art->material;
}

// The centre of the hot spot's pixel lies on the pointer.
void ShowArt(FrameCursorArt* art) {
    GrModelSetMaterial(s_swCursorModel, 0, GetMaterial(art));
    const f32 pixel = FrameGetPixelSize();
    const f32 x = static_cast<f32>(art->hotSpot.x) + 0.5f, y = static_cast<f32>(art->hotSpot.y) + 0.5f;
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrTransformTranslate(GR_TRANSFORM_WORLD, {-x * pixel, (y - SIDE) * pixel, 0});
    GrModelSetTransform(s_swCursorModel, 0);
}

// ---- Which one is shown ----

void Activate(FrameCursorArt* art, const Frame* owner) {
    s_cursorOwner = owner;
    if (art == s_activeArt) return;
    s_activeArt = art;
    s_mustUpload = true;
    if (s_swCursorModel) ShowArt(art);
    GamepadSetOverlayImage(owner && owner->m_cursorArt == art && !art->isPlainArrow ? art->texture : HGrTexture{});
}

// A frame without a cursor of its own begins with a copy of the arrow.
FrameCursorArt* GetOwnArt(Frame* frame) {
    if (!frame->m_cursorArt) {
        frame->m_cursorArt = new FrameCursorArt;
        CopyArt(frame->m_cursorArt, s_sysArt[FRAME_CURSOR_ARROW]);
    }
    return frame->m_cursorArt;
}

// After a change of the frame's own cursor.
void Refresh(const Frame* frame) {
    if (frame != s_cursorOwner) return;
    s_activeArt = nullptr;  // also when it was shown before
    Activate(frame->m_cursorArt, frame);
}

void Start() {
    const HGrTexture arrow = CreateArrow();
    for (FrameCursorArt& art : s_sysArt) {
        SetTexture(&art, arrow);
        art.isPlainArrow = true;
    }
    HandleClose(arrow);
    s_isHardware = GrDeviceExists() && GrDeviceGetMetric({}, GR_METRIC_CAPS) & GR_CAPS_HARDWARE_CURSOR;
    FrameCursorRebuild();
    Activate(&s_sysArt[s_defaultCursor], nullptr);
}

void End() {
    s_activeArt = nullptr;
    HandleCloseSafe(std::exchange(s_swCursorModel, {}));
    for (FrameCursorArt& art : s_sysArt)
        Release(&art);
    while (CursorFile* file = s_files.Head())
        delete file;
}

Coord2f DragFramePosition() {
    const Size2f screen = FrameGetScreen().size;
    return {s_pointerPos.x * screen.width - s_dragOffset.width, s_pointerPos.y * screen.height - s_dragOffset.height};
}

}  // namespace

// ---- The life of frames ----

void FrameCursorInit(Frame*) {
    if (!s_cursorCount++) Start();
}

void FrameCursorDestroy(Frame* frame) {
    if (frame == s_cursorOwner) Activate(&s_sysArt[s_defaultCursor], nullptr);
    if (frame->m_cursorArt) {
        Release(frame->m_cursorArt);
        delete frame->m_cursorArt;
    }
    ASSERT(s_cursorCount);
    if (!--s_cursorCount) End();
}

// ---- For the other modules ----

void FrameActivateCursor(Frame* frame) {
    if (!frame)
        Activate(&s_sysArt[s_defaultCursor], nullptr);
    else
        Activate(frame->m_cursorArt ? frame->m_cursorArt : &s_sysArt[FRAME_CURSOR_ARROW], frame);
}

void FrameSetDefaultCursor(u32 cursor) {
    ASSERT(cursor < std::size(s_sysArt));
    s_defaultCursor = cursor;
    if (!s_cursorOwner) Activate(&s_sysArt[cursor], nullptr);
}

void FrameCursorSetPointer(Coord2f point) {
    s_pointerPos = point;
    PlaceCursor();
    if (FrameIsValid(s_dragFrame)) FrameMove(s_dragFrame, DragFramePosition());
}

void FrameCursorRebuild() {
    if (s_isHardware) return;
    HandleCloseSafe(s_swCursorModel);
    const f32 side = SIDE * FrameGetPixelSize();
    s_swCursorModel = FrameModelQuad({0, 0, side, side}, {}, {1, 1}, GetMaterial(&s_sysArt[FRAME_CURSOR_ARROW]));
    if (s_activeArt) ShowArt(s_activeArt);
    PlaceCursor();
}

void FrameCursorUpload() {
    if (!s_isHardware || !std::exchange(s_mustUpload, false)) return;
    if (FrameIsCursorShown()) {
        const HGrTexture m_texture = s_activeArt->texture;
        ASSERT(m_texture);
        GrDeviceSetCursor({}, m_texture,
                          {static_cast<u32>(s_activeArt->hotSpot.x), static_cast<u32>(s_activeArt->hotSpot.y)});
    } else {
        GrDeviceSetCursor({}, {}, {});
    }
}

void FrameCursorDraw() {
    if (s_swCursorModel && FrameIsCursorShown()) GrDeviceRender({}, {&s_swCursorModel, 1}, GR_RENDER_KEEP_ORDER);
}

// ---- Public ----

void FrameSetSystemCursorArt(u32 cursor, const char16_t* filename, Coord2i hotSpot) {
    ASSERT(cursor < FRAME_CURSORS);
    ASSERT(filename);
    FrameCursorArt* art = &s_sysArt[cursor];
    SetTexture(art, FindTexture(filename));
    art->hotSpot = hotSpot;
    if (s_swCursorModel && art == s_activeArt) ShowArt(art);
}

void FrameSetSystemCursor(FrameId frameId, u32 cursor) {
    ASSERT(cursor < std::size(s_sysArt));
    Frame* frame = FrameFromId(frameId);
    if (!frame->m_cursorArt) frame->m_cursorArt = new FrameCursorArt;
    CopyArt(frame->m_cursorArt, s_sysArt[cursor]);
    frame->m_cursorArt->isPlainArrow = cursor == FRAME_CURSOR_ARROW;
    Refresh(frame);
}

void FrameSetCursor(FrameId frameId, const char16_t* filename, Coord2i hotSpot) {
    ASSERT(filename);
    Frame* frame = FrameFromId(frameId);
    if (!frame->m_cursorArt) frame->m_cursorArt = new FrameCursorArt;
    SetTexture(frame->m_cursorArt, FindTexture(filename));
    frame->m_cursorArt->hotSpot = hotSpot;
    Refresh(frame);
}

void FrameSetCursorImage(FrameId frameId, const char16_t* filename) {
    ASSERT(filename);
    FrameSetCursorTexture(frameId, FindTexture(filename));
}

void FrameSetCursorTexture(FrameId frameId, HGrTexture texture) {
    ASSERT(texture);
    Frame* frame = FrameFromId(frameId);
    FrameCursorArt* art = GetOwnArt(frame);
    const HGrTexture both = GrTextureDuplicate(art->texture);
    GrTextureCopy(both, {}, texture, GR_BLT_BLEND);
    SetTexture(art, both);
    HandleClose(both);
    art->isPlainArrow = false;
    Refresh(frame);
}

void FrameClearCursor(FrameId frameId) {
    Frame* frame = FrameFromId(frameId);
    if (FrameCursorArt* art = std::exchange(frame->m_cursorArt, nullptr)) {
        if (frame == s_cursorOwner) Activate(&s_sysArt[FRAME_CURSOR_ARROW], frame);
        Release(art);
        delete art;
    }
}

void FrameShowCursor(bool show) {
    const bool wasShown = FrameIsCursorShown();
    s_showCount += show ? 1 : -1;
    if (wasShown == FrameIsCursorShown()) return;
    s_mustUpload = true;
    FrameBroadcast(FRAME_MSG_CURSOR_SHOW, show);
}

bool FrameIsCursorShown() {
    return s_showCount >= 0;
}

// ---- The drag frame ----

FrameId FrameCreateDragFrame(u32 styles, FrameMsgProc frameProc, FrameParam createParam, Size2f size,
                             Size2f grabOffset) {
    FrameDragDropCancel();  // before its end takes the new frame away
    ASSERT(frameProc && !FrameIsValid(s_dragFrame));
    s_dragOffset = grabOffset;
    s_dragFrame = FrameCreate(FRAME_ROOT, styles | FRAME_STYLE_POPUP, FRAME_CHILD_DRAG, frameProc, createParam);
    if (!FrameIsValid(s_dragFrame)) return s_dragFrame;
    FrameSetMouseFlags(s_dragFrame, 0, FRAME_ALL_FLAGS);
    FrameSetRect(s_dragFrame, DragFramePosition(), size);
    return s_dragFrame;
}

void FrameDestroyDragFrame() {
    if (FrameIsValid(s_dragFrame)) FrameClose(s_dragFrame);
    s_dragFrame = 0;
}

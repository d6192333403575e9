#pragma once
#include <span>

#include "Base/Key.h"
#include "Frame/FrFlags.h"
#include "Frame/FrMsg.h"

// The widget engine's public functions. They run on the interface's thread only. An id that names no live
// frame is a broken contract, except where a function says otherwise; FRAME_ROOT stands for the screen in
// the functions that say so.

constexpr FrameId FRAME_ROOT = 0;

// ==== Start-up and settings ====

void FrameInitialize(HGrDevice device);  // makes the root frame
void FrameShutdown();                    // nothing when not started

// Without flag 1 the fonts change their language too; window titles are decoded again in any case.
void FrameSetLanguage(u32 language, u32 flags);
void FrameSetDpiScaling(bool on);
void FrameSetResolutionStep(i32 step);  // interface size -1 to 4; again after the last FrameFontRegister
i32 FrameGetResolutionStep();
bool FrameIsResolutionStepAuto();
void FrameSetTextSize(i32 step);  // the player's choice; lays everything out again
f32 FrameDpiScale(const u32 (&dpi)[2]);
f32 FrameGetInterfaceScale();  // as the fonts give it; 1 = default
Size2f FrameGetScreenSize();
f32 FrameGetPixelSize();

struct FrameFontRange {
    u32 first, last;  // UTF-16 units that one file serves
};
void FrameFontRegister(u32 language, u32 sizeStep, u32 font, u32 flags, Coord2u cellSize,
                       std::span<const char16_t* const> files, std::span<const FrameFontRange> ranges, i32 offset);
void FrameTextStyleRegister(u32 style, u32 font, u32 flags, GrColor color, const char16_t* tag);
void FrameLoadForms(const char16_t* filename);
void FrameModelCacheFree();  // closes the textures of all art files

// ==== Frames and classes ====

// Sends the creation messages before it returns; a handler may already have destroyed the frame again.
// `name` ties the frame to the entry of a form.
FrameId FrameCreate(FrameId parentId /* or FRAME_ROOT */, u32 styles, i32 childCode, FrameMsgProc proc,
                    FrameParam createParam = {}, const char16_t* name = nullptr);
// With all below it; nothing for a dead frame. While the frame or one inside it is in the middle of its creation
// or destruction, it stays valid until that is through.
void FrameDestroy(FrameId frameId);
void FrameDestroyChildren(FrameId frameId);
void FrameClose(FrameId frameId);    // asks the frame and its parent first
bool FrameIsValid(FrameId frameId);  // takes any value
bool FrameIsDestroying(FrameId frameId);

u32 FrameDefProc(const FrameHdr* hdr, const void* msg, void* out);        // to the next less derived class
u32 FrameStockPartProc(const FrameHdr* hdr, const void* msg, void* out);  // base of CtlDefProc
bool FrameHasClass(FrameId frameId, FrameMsgProc proc);
// Adds a most derived class. It gets FRAME_MSG_CREATE with an empty create parameter, but no FRAME_MSG_CLASS_CREATE.
// Without a procedure the place is kept for FrameSetSubclass.
u32 FrameSubclass(FrameId frameId, FrameMsgProc proc, u32 classFlags = 0);
void FrameSetSubclass(FrameId frameId, u32 index, FrameMsgProc proc,
                      u32 classFlags = 0);                                        // the old one holds no instance
void FrameUnsubclass(FrameId frameId, u32 index);                                 // the last one, without a message
void FrameSetClassFlags(FrameId frameId, FrameMsgProc proc, u32 set, u32 clear);  // set wins

FrameId FrameGetParent(FrameId frameId);                                     // 0 for the root
FrameId FrameGetChild(FrameId parentId /* or FRAME_ROOT */, i32 childCode);  // 0 = none; the oldest of several
i32 FrameGetChildCode(FrameId frameId);
FrameId FrameGetRelative(FrameId frameId, u32 relation, FrameId childId = 0);  // 0 = none
bool FrameIsDescendant(FrameId frameId, FrameId testId);                       // testId is the frame or lies inside it
// Order of the children only, not of drawing. Mode 1: before the sibling, or last; 0: behind it, or first.
void FrameReorder(FrameId frameId, u32 mode, FrameId siblingId = 0);
void FrameSetLayer(FrameId frameId, i32 layer);  // drawing order among siblings, the highest on top
void FrameActivate(FrameId frameId);             // brings the popup around the frame to the front
void FrameSetUserData(FrameId frameId, FrameParam data);
FrameParam FrameGetUserData(FrameId frameId);

// ==== Messages ====

u32 FrameSendMsg(FrameId frameId, u32 msgId, FrameParam msg = {}, void* out = nullptr);
u32 FrameSendTextMsg(FrameId frameId, u32 msgId, const char16_t* text, u32 length, const Rect4f& rect, u32 layoutFlags,
                     u32 textFlags, u32 extra = 0, FrameTextParams* params = nullptr,
                     TArray<HGrModel>* models = nullptr);
void FrameNotify(FrameId childId, u32 notifyId, FrameParam param = {}, FrameParam data = {});
void FrameBroadcastMsg(u32 msgId, FrameParam msg = {}, void* out = nullptr);
void FrameSubscribeMsg(FrameId frameId, u32 msgId);  // engine numbers too; ends with the frame
void FrameUnsubscribeMsg(FrameId frameId, u32 msgId);

// ==== State ====

void FrameShow(FrameId frameId, bool show);
void FrameEnable(FrameId frameId, bool enable);
bool FrameIsShown(FrameId frameId);               // its own state only
bool FrameIsEnabled(FrameId frameId);             // its own state only
bool FrameIsVisible(FrameId frameId);             // with all its ancestors
bool FrameIsEffectivelyEnabled(FrameId frameId);  // with its ancestors up to the nearest popup or overlay
bool FrameIsHovered(FrameId frameId);
bool FrameHasFocus(FrameId frameId);
u32 FrameTestStyles(FrameId frameId, u32 mask);
void FrameSetOpacity(FrameId frameId, f32 opacity);
f32 FrameGetOpacity(FrameId frameId);  // its own
void FrameFade(FrameId frameId, f32 from, f32 to, f32 seconds, u32 fadeFlags = 0);
void FrameSetHandlesOpacity(FrameId frameId, bool handles);  // gets FRAME_MSG_OPACITY
void FrameEnableRender3d(FrameId frameId, bool enable);
void FrameSetCacheBit(FrameId frameId, bool set);  // false: stays when the interface is hidden
void FrameShowCachedFrames(bool show);             // the whole interface; nests
bool FrameAreCachedFramesShown();

// ==== Placement and layout ====
// Changes take effect in the next layout pass. So: place children in answer to FRAME_MSG_LAYOUT, and say the wanted
// size in answer to FRAME_MSG_MEASURE.

struct FramePosition {
    u32 anchors = FRAME_ANCHOR_FORM;
    f32 left = 0, bottom = 0, right = 0, top = 0;
    bool operator==(const FramePosition&) const = default;
};

struct FrameSize16 {
    i16 width = 0, height = 0;
    bool operator==(const FrameSize16&) const = default;
};

// A size of 0 on an axis means the form's size, else the measured one.
void FrameSetRect(FrameId frameId, Coord2f position, Size2f size);  // in the parent's client rectangle
void FrameSetRectAnchored(FrameId frameId, Coord2f position, Size2f size, u32 anchors);
void FrameMove(FrameId frameId, Coord2f position);
void FrameSetSize(FrameId frameId, Size2f size);
void FrameSetWidth(FrameId frameId, f32 width);  // keeps the anchored side
void FrameSetHeight(FrameId frameId, f32 height);
FramePosition FrameGetPosition(FrameId frameId);
void FrameSetPosition(FrameId frameId, const FramePosition& position);
void FrameGetGeometry(FrameId frameId /* or FRAME_ROOT */, Coord2f* position, Size2f* size = nullptr,
                      Size2f* parentSize = nullptr, u32* anchors = nullptr);  // of the last layout pass
Rect4f FrameGetBounds(FrameId frameId);  // what the frame shows of its children, in screen units
Rect4f FrameGetInsets(FrameId frameId);
void FrameSetDefSize(FrameId frameId, FrameSize16 size);  // the smallest of any placement; 0 = the form's
FrameSize16 FrameGetDefSize(FrameId frameId);
void FrameSetMaxSize(FrameId frameId, FrameSize16 size);  // for dragging a border; 0 = none
Size2f FrameMeasure(FrameId frameId, Size2f limit);       // 0 = no limit
Size2f FrameGetIdealSize(FrameId frameId);
void FrameInvalidateSize(FrameId frameId);             // the wanted size may have changed
void FrameInvalidateLayout(FrameId frameId);           // the children must be placed again
void FrameSetScroll(FrameId frameId, Coord2f offset);  // moves all children, by whole units

// Pins a child to the frame's edges or to the item of another child; -1 = the item before.
void FrameLayoutAdd(FrameId frameId, i32 childCode, u32 layoutFlags, i32 siblingCode = -1);

struct FrameFormControl {
    i32 childCode;
    i32 x, y;  // from the top left corner, y downwards
    i32 width, height;
    u32 flags;  // FRAME_FORM_
    i32 defWidth, defHeight;
};
void FrameSetForm(FrameId frameId /* or FRAME_ROOT */, const char16_t* formName);  // ties the children that exist now
void FrameRegisterForm(FrameId frameId /* or FRAME_ROOT */, const char16_t* formName, const i32 (&size)[2],
                       std::span<const FrameFormControl> controls);

struct FrameMarginsParams {
    enum : u32 {
        INPUT_WIDTH = 0x1,
        INPUT_MAX_WIDTH = 0x2,
        INPUT_MIN_WIDTH = 0x4,
        INPUT_HEIGHT = 0x8,
        INPUT_MAX_HEIGHT = 0x10,
        INPUT_MIN_HEIGHT = 0x20,
        INPUT_ILLEGAL_BIT_FIRST = 0x40,
    };
    u32 inputMask = 0;
    f32 width = 0, height = 0;
    Coord2f position{};  // the answer
    Size2f size{};
};
// Place the frame in the rectangle and take what it covers off the rectangle.
void FrameMarginsLayout(FrameId frameId, u32 placeFlags, Rect4f* margins, FrameMarginsParams* params = nullptr);
void FrameMarginsMeasure(FrameId frameId, u32 placeFlags, Rect4f* margins, Size2f* used,
                         FrameMarginsParams* params = nullptr);  // the same without placing
void FrameMarginsInset(f32 amount, u32 edges, Rect4f* margins);
void FrameMarginsReserve(f32 amount, u32 edges, Rect4f* margins, Size2f* used);

Coord2f FrameMapPoint(FrameId sourceId, Coord2f point, FrameId targetId);  // between client rectangles, or FRAME_ROOT
Coord2f FrameLocalToNormalized(FrameId frameId, Coord2f point);            // to -1..1
Coord2f FrameNormalizedToLocal(FrameId frameId, Coord2f point);
Coord2f FrameScreenFraction(Coord2f point);
f32 FramePixelCeil(f32 value);
Coord2f FramePixelRound(Coord2f point);
void FrameSetProjection(FrameId frameId, f32 fieldOfView, f32 farPlane, u32 fitType);  // EGrPerspective

// The topmost frame that has all the flags and claims the point, or 0. `element` becomes its EFrameElement.
FrameId FrameHitTest(Coord2f point, u32 mouseFlags, u32* element);
FrameId FrameHitTestTouch(Coord2f point, u32 touchFlags, u32* element);
FrameId FrameFindNearest(Coord2f point, f32 radius, u32 mouseFlags, u32* element);

// ==== Content ====
// The FrameAdd functions may only be called while the frame answers FRAME_MSG_DRAW or FRAME_MSG_DRAW_PART, for a layer
// that the record asks for. Without `model` the layer owns what is added; with it the caller gets a handle to close.

void FrameInvalidate(FrameId frameId);
void FrameInvalidateLayers(FrameId frameId, u32 layerMask);

void FrameAddArt(FrameId frameId, const Rect4f& rect, const char16_t* artFile, Coord2u artSize, Coord2u sourcePosition,
                 Coord2u sourceSize, u32 texOp, u32 texFlags, u32 layer, HGrModel* model = nullptr);
void FrameAddArtBorder(FrameId frameId, const Rect4f& rect, const Rect4f& insets, const char16_t* artFile,
                       Coord2u artSize, u32 texOp, u32 texFlags, u32 layer, HGrModel* model = nullptr);
void FrameAddArtBorderThirds(FrameId frameId, const Rect4f& rect, const char16_t* artFile, Coord2u artSize, u32 texOp,
                             u32 texFlags, u32 layer, HGrModel* model = nullptr);
void FrameAddImage(FrameId frameId, const Rect4f& rect, HFrameImageList images, u32 index, u32 layer,
                   HGrModel* model = nullptr);
void FrameAddMaterialQuad(FrameId frameId, const Rect4f& rect, HGrMaterial material, Size2f texSize, Coord2f texOrigin,
                          u32 layer, HGrModel* model = nullptr);
void FrameAddModels(FrameId frameId, std::span<const HGrModel> models, u32 layer);  // the caller keeps its handles
// Each bit of the pattern is one unit of the line: 0xFFFFFFFF solid, 0x0F0F0F0F dashed.
void FrameAddOutline(FrameId frameId, const Rect4f& rect, GrColor color, u32 pattern, u32 layer,
                     HGrModel* model = nullptr);
// A colour with alpha 0 means the style's; `length` STR_ALL the whole text.
void FrameAddText(FrameId frameId, const char16_t* text, u32 length, const Rect4f& rect, u32 layoutFlags, i32 style,
                  u32 textFlags, GrColor color, FrameTextParams* params, TArray<HGrModel>* models, u32 layer);
void FrameAddTextRecord(FrameId frameId, const FrameMsgText& record);  // the frame's style and colour, text layer
void FrameBuildText(FrameId frameId, const char16_t* text, u32 length, const Rect4f& rect, u32 layoutFlags, i32 style,
                    u32 textFlags, GrColor color, FrameTextParams* params, TArray<HGrModel>* models);  // at any time
Size2f FrameMeasureText(FrameId frameId, const char16_t* text, u32 length, const Rect4f& rect, u32 layoutFlags,
                        i32 style, u32 textFlags, FrameTextParams* params = nullptr);
void FrameDecodeText(FrameId frameId, const char16_t* codedText, u32 tag);  // FRAME_MSG_TEXT_READY, perhaps at once

// Who turns coded texts into plain ones. `decode` calls back once, on the interface's thread and perhaps before it
// returns, unless `cancel` comes first. As long as nobody is set, texts are taken for plain ones.
using FrameTextCallback = void (*)(void* argument, const char16_t* text);
struct FrameTextDecoder {
    void (*decode)(const char16_t* codedText, FrameTextCallback callback, void* argument);
    void (*cancel)(FrameTextCallback callback, void* argument);
};
void FrameSetTextDecoder(const FrameTextDecoder& decoder);

void FrameSetTextStyle(FrameId frameId, i32 style);
f32 FrameGetTextHeight(FrameId frameId);
f32 FrameGetTextStyleHeight(i32 style);
u32 FrameDrawPart(FrameId frameId, u32 part, u32 state, const Rect4f& rect, u32 layer, FrameParam data = {});
void FrameSetTitle(FrameId frameId, const char16_t* codedTitle);
void FrameSetHotkeyText(FrameId frameId, const char16_t* codedHotkey);
const char16_t* FrameGetTitle(FrameId frameId);  // decoded; empty until then
const char16_t* FrameGetHotkeyText(FrameId frameId);

// ==== Image lists: images of one size on shared textures ====

HFrameImageList FrameImageListCreate(u32 format, u32 texOp, u32 texFlags, Coord2u imageSize);
HFrameImageList FrameImageListCreateFromArt(u32 format, u32 texOp, u32 texFlags, Coord2u imageSize, Coord2u artSize,
                                            const char16_t* artFile, u32 count);
void FrameImageListAddLayer(HFrameImageList list, u32 format, u32 texOp, u32 texFlags);
void FrameImageListSetMaterialFlags(HFrameImageList list, u32 materialFlags, u32 sortOrder);
u32 FrameImageListAllocIndex(HFrameImageList list);
void FrameImageListFreeIndex(HFrameImageList list, u32 index);
Size2f FrameImageListGetImageDims(HFrameImageList list);  // in pixels
HGrMaterial FrameImageListGetImage(HFrameImageList list, u32 index, Size2f* texSize,
                                   Coord2f* texOrigin);  // to be closed
HGrTexture FrameImageListExtractImage(HFrameImageList list, u32 index, Size2f* texSize, Coord2f* texOrigin);
constexpr u32 FRAME_IMAGE_BLEND = 0x1;
constexpr u32 FRAME_IMAGE_SECOND_LAYER = 0x2;
void FrameImageListSetImage(HFrameImageList list, u32 index, HGrTexture source, Coord2u sourcePosition, u32 blitMode,
                            u32 flags);
void FrameImageListBlitImage(HFrameImageList list, u32 index, Coord2i offset, HGrTexture source,
                             const Rect4i& sourceRect, u32 blitMode, u32 flags);
void FrameImageListCopyImage(HFrameImageList target, u32 targetIndex, HFrameImageList source, u32 sourceIndex,
                             u32 flags);

// ==== Focus, keys, mouse, touch ====

FrameId FrameGetFocus();
void FrameSetFocus(FrameId frameId);                           // or 0; only a visible frame takes it
void FrameRegisterKey(FrameId frameId, u32 key, u32 flags);    // gets the key or command without the focus
void FrameUnregisterKey(FrameId frameId, u32 key, u32 flags);  // the same flags
void FrameUnregisterKeys(FrameId frameId);
void FrameRegisterChar(FrameId frameId, u32 flags);  // gets typed characters before the focus
void FrameReleaseKeys(FrameId frameId);              // ends that
// Codes from KEYS up are commands that the table makes of keys.
void FrameSetKeyRemap(std::span<const u32, KEYS> table);  // what each key is delivered as besides itself
void FrameGetKeyRemap(std::span<u32, KEYS> table);
bool FrameEnumKeyRemap(u32 code, u32* cursor, u32* key);  // next key bound to the code; the cursor starts at 0
bool FrameIsKeyDown(u32 key);
bool FrameIsKeyToggled(u32 key);  // Caps Lock only
bool FrameIsMouseButtonDown(u32 button);
bool FrameQueryMouseButton(u32 button);  // begins mouse-look with that button
FrameId FrameGetMouseFocus();            // the hovered frame, or 0
void FrameSetMouseFlags(FrameId frameId, u32 set,
                        u32 clear);  // set wins; (0, FRAME_ALL_FLAGS): the mouse passes through
// What a click on the frame does has changed, or has come to lie where something else lay. A press that had set out
// before isn't meant for it: what is held is let go of without a click, and so are the next ones, for as long as people
// need to see it. Nor is a row of clicks that goes on from something else, nor a key that it has registered while the
// player types on.
void FrameInvalidatePresses(FrameId frameId);
void FrameSetTouchFlags(FrameId frameId, u32 set, u32 clear);

constexpr u32 FRAME_DROP_ON_RELEASE = 0;
constexpr u32 FRAME_DROP_ON_PRESS = 1;
// `bytes` of the data are copied; 0 passes the word as it is.
void FrameDragDropBegin(FrameId sourceId, u32 button, u32 mode, u32 dragType, FrameParam data = {}, u32 bytes = 0);
bool FrameDragDropIsActive();
void FrameDragDropCancel();

// ==== Timers and tooltips ====

void FrameSetTimer(FrameId frameId, u32 code, f32 seconds);      // fires once, beside others of its code
void FrameRestartTimer(FrameId frameId, u32 code, f32 seconds);  // in place of others of its code
void FrameKillTimer(FrameId frameId, u32 code);

// `bytes` of the create parameter are copied; 0 keeps the word.
void FrameSetTip(FrameId frameId, u32 styles, FrameMsgProc proc, FrameParam createParam = {}, u32 bytes = 0);
void FrameSetTipPlacement(FrameId frameId, u32 anchors, u32 tipAnchors, Coord2f offset);
void FrameClearTip(FrameId frameId);
bool FrameHasTip(FrameId frameId);

// ==== Cursors ====

void FrameSetSystemCursorArt(u32 cursor, const char16_t* file, Coord2i hotSpot);  // picture of an EFrameCursor
void FrameSetSystemCursor(FrameId frameId, u32 cursor);
void FrameSetCursor(FrameId frameId, const char16_t* file, Coord2i hotSpot);
void FrameSetCursorImage(FrameId frameId, const char16_t* file);  // drawn onto the frame's own cursor
void FrameSetCursorTexture(FrameId frameId, HGrTexture texture);
void FrameClearCursor(FrameId frameId);
void FrameShowCursor(bool show);  // nests
bool FrameIsCursorShown();
FrameId FrameCreateDragFrame(u32 styles, FrameMsgProc proc, FrameParam createParam, Size2f size, Size2f grabOffset);
void FrameDestroyDragFrame();  // the end of a drag does it too

// ==== Gamepad ====
// All do nothing before FrameGamepadSupportEnable.

struct FrameGamepadKey {
    u32 button;
    u32 key;
};

struct FrameGamepadButtonKeys {
    u32 key;
    u32 tapKey;
    u32 holdKey;
};

struct FrameGamepadBinding {  // place in the tables; all 0 = before the first
    u32 key = 0;
    u32 button = 0;
    u32 modifier = 0;
    u32 slot = 0;
};

void FrameGamepadSupportEnable();
void FrameGamepadEnable(FrameId frameId);  // navigation root: windows; modal ones and menus are that by themselves
void GamepadRemoveRoot(FrameId frameId);
void FrameGamepadBringToFront(FrameId frameId);
void FrameSetGamepadFlags(FrameId frameId, u32 set, u32 clear);  // here clear wins
void GamepadSetFrameBindings(FrameId frameId,
                             std::span<const FrameGamepadKey> bindings);  // while it has the gamepad focus
void GamepadSetMargin(FrameId frameId, f32 margin);                       // how far directions reach beyond it
bool FrameIsGamepadActive();
i32 FrameGamepadGetActivePad();                  // or -1
void FrameSetGamepadMode(bool active, i32 pad);  // called by the input modules
void FrameGamepadSetBindings(u32 modifier, std::span<const FrameGamepadButtonKeys, GAMEPAD_BUTTON_COUNT> buttons,
                             std::span<const u32, GAMEPAD_AXIS_COUNT> actions);
bool FrameGamepadFindBinding(u32 key, FrameGamepadBinding* cursor);
void FrameGamepadSetModifierKeys(std::span<const u32, OS_GAMEPAD_MODIFIER_COUNT> keys);
u32 FrameGamepadGetModifierKey(u32 modifier);
bool FrameGamepadIsModifierActive(u32 modifier);
void FrameSetGamepadModifierMode(bool toggle);
void GamepadSetPointerImage(const char16_t* file, Size2f size, Coord2f hotSpot, f32 overlaySize);  // no file removes it
void GamepadSetOverlayImage(HGrTexture texture);  // the hovered frame's cursor, or nothing
void GamepadSetSpeed(f32 speed, f32 acceleration);
void GamepadSetFlickParams(f32 threshold, f32 seconds, f32 maxSnapArea);
void FrameGamepadSetDeadZones(f32 x, f32 y);
void GamepadMovePointer(Coord2f point);  // screen units
void FrameGamepadToggleOverride();       // lets the virtual pointer live without a root

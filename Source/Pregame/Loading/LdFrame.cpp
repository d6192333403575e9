/*
 * Covers the game with a picture and the download's progress while a map loads. LdFrameProc takes
 * the frame's messages: creation fills the file's static state, makes the picture and starts
 * tracking the download, and each update then refreshes the bar and the texts. After LD_MSG_FINISH
 * the updates wait until the player's agent is drawn or patience runs out, and start a fade that
 * destroys the frame. During the fade the popups of the game behind appear in step. As the state
 * is static, a second frame at the same time would overwrite that of the first.
 */
#include "Pregame/Loading/LdFrame.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "Base/Time.h"
#include "Download/DnApi.h"
#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/FrApi.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliConnect.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrFont.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Image/GrImage.h"
#include "Map/MapApi.h"
#include "Text/ConstFile.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlProgress.h"
#include "Ui/Core/UiArt.h"
#include "Ui/Core/UiCtl.h"
#include "View/AvApi.h"

namespace {

// The codes serve to find the children and don't tell what covers what. That is set by layers: the
// art at -1, banner and backdrop at the default, mission name, bar and lines at 1, and the server
// address at 2.
enum ELoadingChild : i32 {
    CHILD_BANNER = 0,  // the strip along the bottom
    CHILD_SERVER = 1,
    CHILD_PROGRESS = 2,
    CHILD_MISSION = 3,
    CHILD_STATUS = 4,
    CHILD_FILES = 5,
    CHILD_ART = 6,
    CHILD_BACKDROP = 8,
};

constexpr u32 TEXT_ADDRESS = 8;
constexpr u32 TEXT_CONNECTING = 680;
constexpr u32 TEXT_RECEIVED_KB = 681;
constexpr u32 TEXT_RECEIVED_MB = 682;
constexpr u32 TEXT_DECOMPRESSING = 683;
constexpr u32 TEXT_LOADING = 684;
constexpr u32 TEXT_FAILED = 685;
constexpr u32 TEXT_FILES_LEFT = 686;

i32 count;
FrameId s_frameId;
bool s_isFinished, s_isFading;
u32 s_finishTime;   // ms
u32 s_signature;    // of the progress that is shown
u32 s_refreshTime;  // ms
u32 s_mapId;
u32 s_fpsLimit;  // as it was before
u32 s_track;     // of the download

// ---- The picture ----

constexpr u32 s_loadingArt[] = {
    // by the region of the map
    134761, 134767, 134771, 134773, 134769, 134763, 134775, 134765, 164522, 164516, 164520, 164518, 205497, 205495,
    205491, 205493, 205499, 283969, 283975, 283971, 283973, 293929, 337363, 337357, 337361, 337359, 369352,
};
// The index is the region, so a row lost or added in the middle would shift the pictures of all
// later regions. A changed count stops the build.
static_assert(arrsize(s_loadingArt) == 27);

// The origin and texSize give the part of the texture to show, as fractions of it, and start out
// as the whole. An empty texture means that there is no picture.
struct Art {
    HGrTexture texture;
    Size2f size;
    Coord2f origin{};
    Size2f texSize{1, 1};
};

// What stands in the back buffer, as a texture of its own.
HGrTexture CopyScreen(const Coord2u& dims) {
    constexpr u32 LARGEST = 1024;
    // Each side goes up to the next power of two but not above 1024: a screen of 800 by 600
    // becomes 1024 by 1024, and so does one of 1920 by 1080. The proportions are lost here, so
    // DrawMap passes the screen's size along with the texture.
    const Coord2u scaled{std::min(std::bit_ceil(dims.x), LARGEST), std::min(std::bit_ceil(dims.y), LARGEST)};
    u8** const screen = GrImageAlloc(GR_FORMAT_ARGB8888, dims, 1);
    u8** const image = GrImageAlloc(GR_FORMAT_ARGB8888, scaled, 1);
    HGrTexture texture;
    // If the read fails, the texture stays empty and the caller turns to another picture. Both
    // buffers are freed either way.
    if (GrDeviceReadPixels({}, GR_FORMAT_ARGB8888, dims, screen[0])) {
        GrImageScale({.destBits = image,
                      .destFormat = GR_FORMAT_ARGB8888,
                      .destDims = scaled,
                      .sourceBits = screen,
                      .sourceFormat = GR_FORMAT_ARGB8888,
                      .sourceDims = dims});
        texture = GrTextureCreate({.bits = image,
                                   .format = GR_FORMAT_ARGB8888,
                                   .dims = scaled,
                                   .levels = 1,
                                   .flags = GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_KEEP_RESIDENT});
    }
    GrImageFree(screen);
    GrImageFree(image);
    return texture;
}

// A view of the map that is there. Without a texture when the device can't draw one.
Art DrawMap() {
    ASSERT(MapIsCreated());
    const Coord2u dims{GrDeviceGetMetric({}, GR_METRIC_WIDTH), GrDeviceGetMetric({}, GR_METRIC_HEIGHT)};
    // A size of zero is turned away too, as the height is a divisor below.
    if (!(GrDeviceGetMetric({}, GR_METRIC_CAPS) & GR_CAPS_RENDER_TARGETS) || !dims.x || !dims.y) return {};
    constexpr Coord3f UP{0, 0, -1};
    const Size2f size{static_cast<f32>(dims.x), static_cast<f32>(dims.y)};
    Coord3f eye, direction;
    MapGetMissionCamera(&eye, &direction);
    const Coord3f target = eye + direction;
    GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
    GrTransformPerspective(GR_TRANSFORM_PROJECTION, 1.308997f, 48000, size.width / size.height, GR_PERSPECTIVE_WIDTH);
    GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
    GrTransformLookAt(GR_TRANSFORM_VIEW, eye, target, UP);
    // Labels are hidden for the snapshot alone. A return added between here and AvShowLabels would
    // leave them hidden.
    AvHideLabels();
    MapRenderSnapshot(eye, target, UP, {});
    // The drawing has to be carried out before CopyScreen reads the back buffer.
    GrDeviceFlush({});
    const Art art{CopyScreen(dims), size};
    AvShowLabels();
    return art;
}

Art GetRegionArt() {
    // A map id outside the missions falls back to region 0, and a region outside the table to the
    // first picture, so there is a file to load in either case.
    const u32 region = s_mapId < MISSIONS ? ConstMissionGetData(s_mapId).region : 0;
    const u32 fileId = s_loadingArt[region < arrsize(s_loadingArt) ? region : 0];
    // Half a texel is left out all around. The pictures are twice as wide as high, and show one of 4 to 3.
    return {GrTextureCreateFromFile(ConstFileName(fileId), GR_TEXTURE_FULL_DETAIL),
            {1024, 768},
            {0.5f / 1024, 0.5f / 512},
            {1 - 1.0f / 1024, 1 - 1.0f / 512}};
}

// Makes the art child, or replaces it. The s_frameId and s_mapId must be set before.
void LdCreateMapArt(bool renderCurrentMap) {
    constexpr u32 MAP_WITHOUT_VIEW = 855;
    // The old picture goes first, since the new one takes the same child code.
    if (const FrameId old = FrameGetChild(s_frameId, CHILD_ART)) FrameDestroy(old);
    const FrameId id = FrameCreate(s_frameId, CTL_IMG_STYLE_FILL | FRAME_STYLE_FILL, CHILD_ART, CtlImgProc);
    FrameSetLayer(id, -1);
    FrameSetCacheBit(id, false);

    Art art;
    // DrawMap asserts that a map exists, so renderCurrentMap may be true only while one is there.
    // If it yields no texture, the region's picture steps in.
    if (s_mapId != MAP_WITHOUT_VIEW && renderCurrentMap) art = DrawMap();
    if (!art.texture) art = GetRegionArt();
    constexpr u32 BLEND = GR_TEXOP_BLEND, ONE = 1, LOAD = GR_TEXOP_LOAD;
    // The alpha is taken from the factor and not from the texture, whose pixels may come straight
    // from the screen.
    constexpr u32 ARGUMENTS = GR_STAGE_COLOR_TEXTURE | GR_STAGE_ALPHA_FACTOR;  // the picture has no alpha that counts
    constexpr u32 FLAGS = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA | GR_TEXFLAG_WRAP_U | GR_TEXFLAG_WRAP_V |
                          GR_TEXFLAG_MIP_LINEAR;
    constexpr i32 NONE = 0;
    const struct {
        HGrMaterial material;
    } img{GrMaterialCreateStages(1, &BLEND, &ONE, 1, &ARGUMENTS, &art.texture, &LOAD, &LOAD, &FLAGS, &NONE, &NONE,
                                 GR_MATERIAL_FLAT, GR_SORT_PLAIN)};
    HandleClose(art.texture);
    ASSERT(GrDeviceValidateMaterial({}, img.material));
    CtlImgSetImage(id, img.material, art.size, art.texSize, art.origin);
    HandleClose(img.material);
}

// ---- What stands on it ----

u32 LdBackdropProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CREATE) FrameSetMouseFlags(hdr->frameId, 0, FRAME_ALL_FLAGS);
    // The backdrop is drawn before the default procedure gets the same message.
    if (hdr->msgId == FRAME_MSG_DRAW)
        UiArtDrawLoadingBackdrop(hdr->frameId, static_cast<const FrameMsgDraw*>(msg)->size, 0);
    return FrameDefProc(hdr, msg, out);
}

void CreateServerText() {
    constexpr GrColor GREY = 0xFF7F7F7F;
    const FrameId id = FrameCreate(s_frameId, 0, CHILD_SERVER, CtlTextProc, {}, u"ServerIp");
    FrameSetLayer(id, 2);
    CtlTextSetColor(id, &GREY);
    FrameSetTextStyle(id, 2);
    // Hidden until ShowServer has an address to put in it.
    FrameShow(id, false);
}

void CreateBanner() {
    constexpr u32 FILE_BANNER = 205453;
    constexpr u32 OP = GR_TEXOP_BLEND, FLAGS = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA | GR_TEXFLAG_CLAMP_V;
    const HGrTexture texture =
        GrTextureCreateFromFile(ConstFileName(FILE_BANNER), GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_KEEP_RESIDENT);
    const CtlImgImage image{
        GrMaterialCreate(1, &texture, &OP, &FLAGS, nullptr, nullptr, GR_MATERIAL_FLAT, GR_SORT_PLAIN),
        {1, 1},
        {0, 0},
        {8, 32}};
    HandleClose(texture);
    FrameCreate(s_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_BANNER, CtlImgProc, &image);
    HandleClose(image.material);
}

void LdCreateContent() {
    constexpr GrColor WHITE = 0xFFFFFFFF;
    // A map id outside the missions has no data to look up, so the name stays empty.
    const u32 nameId = s_mapId < MISSIONS ? ConstMissionGetData(s_mapId).name : u32{TEXT_NONE};
    const FrameId missionId = FrameCreate(s_frameId, CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER, CHILD_MISSION,
                                          CtlTextProc, TextEncodeId(nameId), u"Mission");
    FrameSetTextStyle(missionId, 8);
    CtlTextSetColor(missionId, &WHITE);
    FrameSetLayer(missionId, 1);

    constexpr u32 SKIN = 1;
    const FrameId progressId = FrameCreate(s_frameId, CTL_PROGRESS_STYLE_PERCENT | FRAME_STYLE_PARENT_LAYOUT,
                                           CHILD_PROGRESS, UiCtlProgressActionProc);
    FrameSetLayer(progressId, 1);
    FrameSendMsg(progressId, UI_PROGRESS_ACTION_MSG_SET_SKIN, SKIN);

    // Both lines start with the connecting text, until the first refresh in OnUpdate gives each
    // its own.
    for (const i32 code : {CHILD_STATUS, CHILD_FILES}) {
        const u32 style = code == CHILD_STATUS ? CTLTEXT_STYLE_SINGLE_LINE : CTLTEXT_STYLE_RIGHT;
        const FrameId id =
            FrameCreate(s_frameId, style | FRAME_STYLE_PARENT_LAYOUT, code, CtlTextProc, TextEncodeId(TEXT_CONNECTING));
        FrameSetLayer(id, 1);
        CtlTextSetFlags(id, GR_TEXT_OUTLINE);
    }
    FrameCreate(s_frameId, FRAME_STYLE_FILL, CHILD_BACKDROP, LdBackdropProc);
    CreateBanner();
    FrameSetForm(s_frameId, u"Loading");
}

// The bar stands in the strip along the bottom, and both lines on the bar. Where they would meet, the second one goes.
void LdLayout(Size2f size) {
    constexpr f32 GAP = 4;
    const auto child = [](i32 code) { return FrameGetChild(s_frameId, code); };
    const Size2f bar = FrameMeasure(child(CHILD_PROGRESS), {size.width * 0.8f, 0});
    // The bar is centred: if it measures 800 in a width of 1000, it starts at 100. In a height of
    // 768 it stands 16 from the edge.
    const Coord2f corner{(size.width - bar.width) / 2, size.height / 48};
    FrameSetRect(child(CHILD_PROGRESS), corner, bar);

    const f32 y = corner.y + bar.height + GAP;
    const f32 status = FrameMeasure(child(CHILD_STATUS), size).width;
    const f32 files = FrameMeasure(child(CHILD_FILES), size).width;
    FrameMove(child(CHILD_STATUS), {corner.x, y});
    const f32 filesX = corner.x + bar.width - files;
    // The files line is set flush with the bar's right end. With a bar from 100 to 900 and 150 for
    // the files, it starts at 750, and is shown if the status text is at most 650 wide.
    const bool hasRoom = filesX >= corner.x + status;
    FrameShow(child(CHILD_FILES), hasRoom);
    if (hasRoom) FrameMove(child(CHILD_FILES), {filesX, y});

    // The strip scales with the height: 100 of 768, so 150 of 1152.
    FrameSetRect(child(CHILD_BANNER), {0, 0}, {size.width, size.height * 100 / 768});
}

// ---- Progress ----

const char16_t* GetStatusText(const DnProgress& download) {
    const u32 progress = download.phase;
    switch (progress) {
        case DN_PHASE_CONNECTING:
            return TextEncodeId(TEXT_CONNECTING);
        case DN_PHASE_DOWNLOADING: {
            // The amount is rounded down and the rate to the nearest: 1536 bytes give a rate of
            // (1536 + 512) / 1024, which is 2.
            const u32 received = download.bytes / 1024, rate = (download.rate + 512) / 1024;
            if (received < 1000) return TextEncodeIdArgs(TEXT_RECEIVED_KB, {{TEXT_NUM1, received}, {TEXT_NUM2, rate}});
            // From 1000 KB on, the number is split into whole part and first decimal: 2560 KB
            // gives 2 and 5.
            return TextEncodeIdArgs(
                TEXT_RECEIVED_MB, {{TEXT_NUM1, received / 1000}, {TEXT_NUM2, received / 100 % 10}, {TEXT_NUM3, rate}});
        }
        case DN_PHASE_DECOMPRESSING:
            return TextEncodeId(TEXT_DECOMPRESSING);
        case DN_PHASE_LOADING:
            return TextEncodeId(TEXT_LOADING);
        case DN_PHASE_FAILED:
            return TextEncodeId(TEXT_FAILED);
        default:
            ASSERT_SWITCH(progress);
    }
}

void ShowServer() {
    const FrameId id = FrameGetChild(s_frameId, CHILD_SERVER);
    // Being shown doubles as the mark that the address is set, so later updates stop here.
    if (FrameIsShown(id)) return;
    const ExeAddress address = MissionCliGetServerAddress();
    // Without a family there is no address yet; the next update tries again.
    if (!address.family) return;
    char16_t text[32];
    ExeAddrToString(address, text, arrsize(text), EXE_ADDR_HOST);
    CtlTextSetCodedText(id, TextEncodeIdArgs(TEXT_ADDRESS, {{TEXT_STR1, text}}));
    FrameShow(id, true);
}

// Windows stand above everything, and so do the lists that open from a control, and the tip. Those of the game behind
// the picture come as it goes.
void ShowPopups(FrameId parentId, f32 opacity) {
    // The descent stops at a popup, whose opacity is set as a whole; other frames are left as they
    // are and searched further.
    UiForEachChild(parentId, [=](FrameId id) {
        if (FrameTestStyles(id, FRAME_STYLE_POPUP))
            FrameSetOpacity(id, opacity);
        else
            ShowPopups(id, opacity);
    });
}
void ShowWindowsBehind(f32 opacity) {
    const FrameId game = FrameGetParent(s_frameId);
    UiForEachChild(game, [=](FrameId screen) {
        // The loading frame itself is passed over, and so are popups that hang directly from the
        // game's frame.
        if (screen != s_frameId && !FrameTestStyles(screen, FRAME_STYLE_POPUP)) ShowPopups(screen, opacity);
    });
    const FrameId tipId = FrameGetChild(FRAME_ROOT, FRAME_CHILD_TIP), ownerId = FrameGetMouseFocus();
    // The tip isn't a child of the game, so it is handled apart. It follows if no frame has the
    // mouse, or if the one that has it passes the descendant test with the game's frame.
    if (tipId && (!ownerId || FrameIsDescendant(game, ownerId))) FrameSetOpacity(tipId, opacity);
}

// The picture stays until the player can see himself.
void FadeWhenReady() {
    constexpr u32 PATIENCE_MS = 3000;
    // In a cinematic, without a view agent, or with the camera at a closeness of 1 or more, there
    // is no player to wait for, and the fade may start at once.
    const bool isSeen = !AvIsCinematic() && AvGetViewAgent() && AvGetCameraCloseness() < 1;
    const bool isReady = !isSeen || AvIsDrawn(AvGetViewAgent());
    // Updates go on during the fade, so the flag keeps it from being started again. The unsigned
    // difference stays right when the millisecond clock wraps.
    if (s_isFading || (!isReady && TimeGetMs() - s_finishTime < PATIENCE_MS)) return;
    s_isFading = true;
    // The flag destroys the frame when the fade is over, which leads to OnDestroy.
    FrameFade(s_frameId, 1, 0, 1.5f, FRAME_FADE_DESTROY);
}

void OnUpdate() {
    constexpr u32 INTERVAL_MS = 100;
    if (s_isFinished) return FadeWhenReady();
    ShowServer();
    const DnProgress progress = DownloadGetProgress();
    const u32 now = TimeGetMs();
    // Refreshes at most every 100 ms, and only when something has changed. A change that comes too
    // early isn't lost: the signature is stored below, with the refresh, so a later update still
    // sees the difference.
    if (now - s_refreshTime < INTERVAL_MS || progress.signature == s_signature) return;
    s_refreshTime = now;
    s_signature = progress.signature;
    CtlProgressSetPercent(FrameGetChild(s_frameId, CHILD_PROGRESS), progress.percent);
    CtlTextSetCodedText(FrameGetChild(s_frameId, CHILD_STATUS), GetStatusText(progress));
    CtlTextSetCodedText(
        FrameGetChild(s_frameId, CHILD_FILES),
        progress.filesRemaining < 0
            ? TextEncodeId(TEXT_EMPTY)
            : TextEncodeIdArgs(TEXT_FILES_LEFT, {{TEXT_NUM1, static_cast<u32>(progress.filesRemaining)}}));
}

// ---- Life ----

void SetFpsLimit(u32 limit) {
    for (const u32 mode : {GR_MODE_FULL_SCREEN, GR_MODE_WINDOWED})
        GrDeviceSetModeMetric({}, mode, GR_METRIC_FPS_LIMIT, limit);
}

// The order counts: the frame and map ids must be stored before the children are made, as the
// functions that make them read these statics.
void OnCreate(FrameId frameId, const UiMsgMapChange& change) {
    ASSERT(!count++);
    FrameSetMouseFlags(frameId, 0, FRAME_ALL_FLAGS);
    s_fpsLimit = GrDeviceGetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_FPS_LIMIT);
    SetFpsLimit(60);
    GrTextureLimitModifications(false);
    s_frameId = frameId;
    // The statics outlast a frame, so what the last loading screen left has to be cleared.
    s_isFinished = s_isFading = false;
    s_mapId = change.mapId;
    CreateServerText();
    LdCreateMapArt(change.isSameMap);
    FrameSubscribeMsg(frameId, FRAME_MSG_UPDATE);
    FrameSubscribeMsg(frameId, FRAME_MSG_PREPARE);
    DownloadQueueManifestOne();
    // Transfers are dropped here; OnDestroy queues the background manifests again.
    DownloadCancelAll();
    s_signature = 0;
    s_track = DownloadTrackBegin(change.trackFlag, true);
    LdCreateContent();
    GrTextureWaitForFiles();
}

// Gives back what OnCreate changed: the frame limit, the limit on textures and the download track.
void OnDestroy() {
    ASSERT(!--count);
    // Needs s_frameId to find the game's frame, so it has to come before the id is cleared. It
    // makes the popups fully visible even if no fade ran to its end.
    ShowWindowsBehind(1);
    SetFpsLimit(s_fpsLimit);
    GrTextureLimitModifications(true);
    DownloadTrackEnd(s_track);
    DownloadQueueBackgroundManifests();  // what was cancelled
    s_frameId = 0;
}

}  // namespace

u32 LdFrameProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CREATE:
            OnCreate(hdr->frameId, *static_cast<const FrameMsgCreate*>(msg)->createParam.As<const UiMsgMapChange>());
            break;
        case FRAME_MSG_DESTROY:
            OnDestroy();
            break;
        case FRAME_MSG_LAYOUT:
            LdLayout(static_cast<const FrameMsgLayout*>(msg)->size);
            break;
        case FRAME_MSG_UPDATE:
            OnUpdate();
            break;
        case FRAME_MSG_PREPARE:
            // Picture and windows swap in step: at an opacity of 0.25 for the picture, the windows
            // have 0.75.
            ShowWindowsBehind(1 - FrameGetOpacity(hdr->frameId));
            break;
        case LD_MSG_FINISH:
            // Just the first message sets the time; a repeated one would otherwise start the
            // patience anew.
            if (!std::exchange(s_isFinished, true)) s_finishTime = TimeGetMs();
            break;
    }
    return FrameDefProc(hdr, msg, out);
}

u32 LdGetRegionPicture(u32 region) {
    return s_loadingArt[region < arrsize(s_loadingArt) ? region : 0];
}

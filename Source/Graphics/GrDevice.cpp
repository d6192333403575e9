/*
 * Keeps the list of devices and turns calls on them into command records for a back end. Most
 * calls add a record to the device's queue, which Flush runs; ExecuteNow flushes first and then
 * runs a single record at once, so the order of the calls is kept. Changed settings collect as
 * pending bits until GrDeviceValidate sends them. An empty handle stands for the default device,
 * and changes to shared resources go through the whole list, since each device tracks by itself
 * which resources its back end holds.
 */
#include "Graphics/GrDevice.h"

#include "Base/Str.h"
#include "Graphics/DeviceInternal.h"
#include "Graphics/Font/FntPageInternal.h"
#include "Graphics/GrFont.h"
#include "Graphics/MaterialInternal.h"
#include "Graphics/TextureInternal.h"
#include "Image/GrImage.h"

namespace {

struct Devices {
    TList<CGrDevice> list{&CGrDevice::m_link};
    // The destructor of the device has to move it on, or it would dangle.
    CGrDevice* defaultDevice = nullptr;  // not a reference
};
Devices& State() {
    static Devices& state = *new Devices;  // never destroyed: objects may die at exit
    return state;
}

// Metrics that are applied together share a bit: a new width and a new height make one size
// change. A metric without a bit is stored, but its change doesn't make GrDeviceValidate call the
// back end.
u32 PendingBits(u32 metric) {
    switch (metric) {
        case GR_METRIC_COLOR_BITS:
            return GR_PENDING_COLOR_BITS;
        case GR_METRIC_FORCE_RESET:
            return GR_PENDING_FORCE_RESET;
        case GR_METRIC_DIALOG_MODE:
            return GR_PENDING_DIALOG_MODE;
        case GR_METRIC_FPS_LIMIT:
            return GR_PENDING_FPS_LIMIT;
        case GR_METRIC_GAMMA:
            return GR_PENDING_GAMMA;
        case GR_METRIC_ANTIALIAS:
            return GR_PENDING_ANTIALIAS;
        case GR_METRIC_WINDOW_X:
        case GR_METRIC_WINDOW_Y:
            return GR_PENDING_WINDOW_POSITION;
        case GR_METRIC_REFRESH_RATE:
        case GR_METRIC_VSYNC:
            return GR_PENDING_REFRESH;
        case GR_METRIC_SHADER_QUALITY:
            return GR_PENDING_SHADER_QUALITY;
        case GR_METRIC_WIDTH:
        case GR_METRIC_HEIGHT:
            return GR_PENDING_SIZE;
        case GR_METRIC_ANISOTROPIC:
            return GR_PENDING_ANISOTROPIC;
        case GR_METRIC_TEXTURE_DETAIL:
            return GR_PENDING_TEXTURE_DETAIL;
        case GR_METRIC_TRILINEAR:
            return GR_PENDING_TRILINEAR;
        case GR_METRIC_BORDERLESS:
            return GR_PENDING_BORDERLESS;
        default:
            return 0;
    }
}

// One record that isn't queued.
template <class C>
u32 Ask(u32 interfaceId, C record) {
    // The record is the function's own copy and is run before it returns, so it may point to
    // variables of the caller. It runs with device id 0, which lets adapters be asked before a
    // device exists.
    record.bytes = sizeof record;
    record.id = C::ID;
    return DdiExecuteRun(interfaceId, 0, sizeof record, &record);
}

// Both numbers are zeroed first, so they have a value even when the back end fails without writing
// them. The name may be an empty span, the two pointers may not be null.
bool AskAdapterInfo(u32 interfaceId, u32 adapter, std::span<char16_t> name, u32* flags, u32* videoMemory) {
    *flags = *videoMemory = 0;
    return Ask(interfaceId,
               DdiCmdAdapterInfo{{}, adapter, static_cast<u32>(name.size()), name.data(), flags, videoMemory}) ==
           DDI_RESULT_OK;
}

// The haze travels in two records, this one and the range below; who replaces all of `m_haze` has
// to send both.
void SendHaze(CGrDevice* device) {
    auto* record = device->Queue().Add<DdiCmdHaze>();
    record->color = device->m_haze.color;
    record->start = device->m_haze.start;
    record->end = device->m_haze.end;
}

void SendHazeRange(CGrDevice* device) {
    auto* record = device->Queue().Add<DdiCmdHazeRange>();
    record->nearDistance = device->m_haze.nearDistance;
    record->farDistance = device->m_haze.farDistance;
}

void SendViewport(CGrDevice* device, const Rect4f& rect) {
    auto* record = device->Queue().Add<DdiCmdViewport>();
    record->rect = rect;
    record->applyNow = 1;
}

void SendCursor(CGrDevice* device) {
    auto* record = device->Queue().Add<DdiCmdSetCursor>();
    record->texture = device->m_cursorTexture ? device->m_cursorTexture->GetId() : DDI_INVALID_ID;
    record->hotSpot = device->m_cursorHotSpot;
    // The record holds just an id. GrDeviceSetCursor may release the device's own reference before
    // the record runs, so the queue is given the object too.
    if (device->m_cursorTexture) device->Queue().Keep(device->m_cursorTexture);
}

// The back end calls this with the picture it has read, by the pointer in the DdiCmdReadBack
// record. Without a picture the destination is filled with zeros. When the sizes differ, the
// common part is converted.
void ConvertReadBack(void* destBits, u32 destFormat, const Coord2u& destDims, const void* sourceBits, u32 sourceFormat,
                     const Coord2u& sourceDims, u32 sourcePitch) {
    // Rows are packed without padding: 100 pixels of 24 bits take 300 bytes.
    const u32 destPitch = destDims.x * ImgFmtGetBitsPerPixel(destFormat) / 8;
    if (!sourceBits) {
        std::memset(destBits, 0, std::size_t{destPitch} * destDims.y);
        return;
    }
    u8* dest = static_cast<u8*>(destBits);
    const u8* source = static_cast<const u8*>(sourceBits);
    ImgBlt(&dest, nullptr, destFormat, &destPitch, &source, nullptr, sourceFormat, &sourcePitch,
           {std::min(destDims.x, sourceDims.x), std::min(destDims.y, sourceDims.y)}, 1, 0);
}

}  // namespace

// ---- The device object ----

CGrDevice::CGrDevice(u32 interfaceId) : CGrIdObject(DDI_ID_DEVICE), m_interface(interfaceId) {
    // The device is in the list, and perhaps the default, before the back end has created
    // anything; GrDeviceCreate closes its handle again if that fails.
    Devices& devices = State();
    devices.list.Link(this);
    if (!devices.defaultDevice) devices.defaultDevice = this;
    // Each mode gets its value, since a metric that isn't set in a mode counts as missing there.
    // Nothing is marked pending.
    for (u32 mode = 0; mode < GR_MODES; ++mode)
        SetMetric(mode, GR_METRIC_SHADER_QUALITY, 3, false);
}

CGrDevice::~CGrDevice() {
    // This device is still linked, so head and tail are the same when it is the last one.
    if (State().list.Head() == State().list.Tail()) GrTextureModificationsFinish();
    if (m_cursorTexture) m_cursorTexture->Release();
    m_cursorTexture = nullptr;
    Flush();
    GrFontReleaseCaches();
    // Comes after the releases, because ExecuteNow first runs the records that they may have
    // queued; nothing can follow the destroy command.
    ExecuteNow(DdiCmdDestroy{});
    Devices& devices = State();
    m_link.Unlink();
    // The head is null when no device is left, which is what GrDeviceExists looks at.
    if (devices.defaultDevice == this) devices.defaultDevice = devices.list.Head();
}

bool CGrDevice::Flush() {
    // A callback must not flush while records run. It may queue more, though, and for this there
    // are two queues.
    ASSERT(!m_running);
    // A flush ends the subframe that GrDeviceClear has entered.
    m_inSubFrame = false;
    bool success = true;
    while (!Queue().IsEmpty()) {
        CGrQueue& run = Queue();
        // Swapped before the run, so that records added by callbacks go to the other queue and not
        // into the one being read. The loop then runs that one too: queue 0 runs while 1 collects,
        // then 1 runs while 0 collects, until nothing new has come.
        m_writing = 1 - m_writing;
        m_running = true;
        // A failure doesn't stop the loop; the answer is false if one of the runs failed.
        success &= run.Execute(m_interface, GetId()) == DDI_RESULT_OK;
        m_running = false;
    }
    return success;
}

u32 CGrDevice::ExecuteNow(GrCommand* record, u32 bytes) {
    // What was queued earlier has to take effect before this record. Its success isn't reported:
    // the result is that of `record` alone. Records which callbacks add while it runs wait for the
    // next flush.
    Flush();
    record->bytes = bytes;
    m_running = true;
    const u32 result = DdiExecuteRun(m_interface, GetId(), bytes, record);
    m_running = false;
    return result;
}

bool CGrDevice::GetMetric(u32 mode, u32 metric, u32* value) const {
    ASSERT(mode < GR_MODES);
    ASSERT(metric < GR_METRICS);
    // A bit for each metric in one word tells a value of 0 from no value. This holds up to 32
    // metrics.
    if (!(m_metricValid[mode] & 1u << metric)) return false;
    *value = m_metric[mode][metric];
    return true;
}

void CGrDevice::SetMetric(u32 mode, u32 metric, u32 value, bool markPending) {
    ASSERT(mode < GR_MODES);
    ASSERT(metric < GR_METRICS);
    m_metric[mode][metric] = value;
    m_metricValid[mode] |= 1u << metric;
    // A value for another mode is just stored. It reaches the back end when SetMode goes there,
    // which can mark everything.
    if (markPending && mode == m_mode) m_pending |= PendingBits(metric);
}

void CGrDevice::SetMode(u32 mode, bool markAllPending) {
    ASSERT(mode < GR_MODES);
    // Compared before `m_mode` changes; setting the same mode again marks nothing.
    if (mode != m_mode && markAllPending) m_pending = GR_PENDING_ALL;
    m_mode = mode;
}

// One bit for each id, in words of 32: id 70 is bit 6 of word 2, so the array grows to three
// words. The new words are zeroed, which makes the ids in between absent.
void CGrDevice::SetResourcePresent(u32 type, u32 id) {
    ASSERT(type < DDI_IDS);
    TArray<u32>& words = m_present[type];
    if (words.Count() <= id / 32) words.SetCountZeroed(id / 32 + 1);
    words[id / 32] |= 1u << id % 32;
}

void CGrDevice::DropResource(u32 type, u32 id) {
    if (!IsResourcePresent(type, id)) return;
    // Cleared along with queuing the record, so a second drop of the same id doesn't destroy
    // twice.
    m_present[type][id / 32] &= ~(1u << id % 32);
    auto* record = Queue().Add<DdiCmdDestroyResource>();
    record->type = type;
    record->resource = id;
}

CGrDevice* GrDeviceFromHandle(HGrDevice device) {
    // Without a handle and without a default device the assertion below fails.
    CGrDevice* ptr = device ? GrIdFromHandle<CGrDevice>(device, GR_KEY_DEVICE, DDI_ID_DEVICE) : State().defaultDevice;
    ASSERT(ptr);
    return ptr;
}

CGrDevice* GrDeviceFromId(u32 id) {
    return static_cast<CGrDevice*>(GrIdGetObject(DDI_ID_DEVICE, id));
}

void GrDevicesKeep(CRefObject* object) {
    Devices& devices = State();
    // For objects that queued records may still name. A device without records has none that
    // could, so it is passed over.
    for (CGrDevice* device = devices.list.Head(); device; device = devices.list.Next(device))
        if (device->HasRecords()) device->Queue().Keep(object);
}

void GrDevicesDropResource(u32 type, u32 id) {
    Devices& devices = State();
    for (CGrDevice* device = devices.list.Head(); device; device = devices.list.Next(device))
        device->DropResource(type, id);
}

void GrDevicesUpdateTexture(CGrTexture* texture, const Rect4i& rect) {
    Devices& devices = State();
    for (CGrDevice* device = devices.list.Head(); device; device = devices.list.Next(device)) {
        // A device that doesn't hold the texture has nothing to update.
        if (!device->IsResourcePresent(DDI_ID_TEXTURE, texture->GetId())) continue;
        auto* record = device->Queue().Add<DdiCmdTextureUpdateRect>();
        record->texture = texture->GetId();
        record->rect = rect;
        device->Queue().Keep(texture);
    }
    // Asked for all devices, present or not, as the cursor is tracked apart from the presence
    // bits.
    GrDevicesTextureChanged(texture);
}

void GrDevicesTextureChanged(CGrTexture* texture) {
    Devices& devices = State();
    // Only marks the cursor; GrDeviceEndFrame sends it again, once for all changes of a frame. The
    // |= keeps a mark that another texture's change has left.
    for (CGrDevice* device = devices.list.Head(); device; device = devices.list.Next(device))
        device->m_cursorChanged |= device->m_cursorTexture == texture;
}

// ---- Life ----

u32 GrDeviceChooseInterface() {
    // Chosen once and kept; 0 means not chosen yet. The order of the candidates is the preference:
    // the first whose adapter 0 answers and isn't a reference device wins. If none does, it is
    // Direct3D 9, and the failure shows when the device is created.
    static u32 s_chosen;
    if (s_chosen) return s_chosen;
    for (u32 candidate : {GR_INTERFACE_NULL, GR_INTERFACE_DX9, GR_INTERFACE_GLES3}) {
        u32 flags, videoMemory;
        if (AskAdapterInfo(candidate, 0, {}, &flags, &videoMemory) && !(flags & GR_CAPS_REFERENCE_DEVICE))
            return s_chosen = candidate;
    }
    return s_chosen = GR_INTERFACE_DX9;
}

// An `interfaceId` of 0 leaves the choice to GrDeviceChooseInterface. When the back end refuses,
// the handle is closed and an empty one returned, so the caller has nothing to clean up.
HGrDevice GrDeviceCreate(u32 interfaceId, u32 adapter) {
    CGrDevice* device = new CGrDevice(interfaceId ? interfaceId : GrDeviceChooseInterface());
    const HGrDevice handle = HandleCreate<HGrDevice>(device, "HGrDevice", GR_KEY_DEVICE);
    if (device->ExecuteNow(DdiCmdCreate{{}, adapter, &GR_DDI_CALLBACKS}) == DDI_RESULT_OK) return handle;
    HandleClose(handle);
    return {};
}

bool GrDeviceExists() {
    return State().defaultDevice;
}
void GrDeviceMakeDefault(HGrDevice device) {
    State().defaultDevice = GrDeviceFromHandle(device);
}

// Without pending changes this is true and the back end isn't called.
bool GrDeviceValidate(HGrDevice device) {
    CGrDevice* ptr = GrDeviceFromHandle(device);
    const u32 pending = std::exchange(ptr->m_pending, 0);  // the back end may mark more meanwhile
    if (!pending || ptr->ExecuteNow(DdiCmdValidate{{}, pending}) == DDI_RESULT_OK) return true;
    // On failure the old bits are joined to those marked meanwhile, so neither are lost and the
    // next call tries them all.
    ptr->m_pending |= pending;
    return false;
}

// ---- Adapters ----

bool GrDeviceGetAdapterInfo(u32 interfaceId, u32 adapter, std::span<char16_t> name, u32* flags, u32* videoMemory) {
    return AskAdapterInfo(interfaceId ? interfaceId : GrDeviceChooseInterface(), adapter, name, flags, videoMemory);
}

bool GrDeviceEnumMode(u32 interfaceId, u32 adapter, u32 index, u32* width, u32* height, u32* colorBits,
                      u32* refreshRate) {
    return Ask(interfaceId ? interfaceId : GrDeviceChooseInterface(),
               DdiCmdModeInfo{{}, adapter, index, width, height, colorBits, refreshRate}) == DDI_RESULT_OK;
}

// ---- Settings ----

u32 GrDeviceGetMetric(HGrDevice device, u32 metric) {
    return GrDeviceGetModeMetric(device, GrDeviceFromHandle(device)->m_mode, metric);
}

// A metric without a value in this mode comes back as 0, which can't be told from one that is set
// to 0.
u32 GrDeviceGetModeMetric(HGrDevice device, u32 mode, u32 metric) {
    u32 value = 0;
    GrDeviceFromHandle(device)->GetMetric(mode, metric, &value);
    return value;
}

void GrDeviceSetModeMetric(HGrDevice device, u32 mode, u32 metric, u32 value) {
    ASSERT(metric != 23 && metric != 24);  // read-only
    CGrDevice* ptr = GrDeviceFromHandle(device);
    u32 old;
    // Setting the value that is already there marks nothing, which spares the back end needless
    // work such as a resize to the same size.
    if (!ptr->GetMetric(mode, metric, &old) || old != value) ptr->SetMetric(mode, metric, value, true);
}

u32 GrDeviceGetMode(HGrDevice device) {
    // First, because the back end may change the mode through DdiSetDeviceMode while it applies
    // what is pending. Its result isn't looked at, and the mode is answered either way.
    GrDeviceValidate(device);
    return GrDeviceFromHandle(device)->m_mode;
}

void GrDeviceSetMode(HGrDevice device, u32 mode) {
    GrDeviceFromHandle(device)->SetMode(mode, true);
}

void GrDeviceSetTitle(HGrDevice device, const char16_t* title) {
    CGrDevice* ptr = GrDeviceFromHandle(device);
    // The 1 is for the end mark: a title of two characters gets 5 bytes.
    ptr->m_title.SetCount(StrLen(title) * 2 + 1);  // a character takes two bytes at most
    OsStrToAnsi(ptr->m_title.Data(), title, ptr->m_title.Count());
    ptr->m_pending |= GR_PENDING_TITLE;
}

void GrDeviceSetDisableMask(HGrDevice device, u32 caps) {
    GrDeviceFromHandle(device)->ExecuteNow(DdiCmdDisableCaps{{}, caps});
}

bool GrDeviceValidateMaterial(HGrDevice device, HGrMaterial material) {
    const CGrMaterial* ptr = GrMaterialFromHandle(material);
    // Tested first, so the back end is asked about the shader only if the material can be drawn.
    return ptr->m_drawable &&
           GrDeviceFromHandle(device)->ExecuteNow(DdiCmdValidateMaterial{{}, ptr->m_draw.shader}) == DDI_RESULT_OK;
}

void* GrDeviceGetWindow(HGrDevice device) {
    // Stays null if the back end writes no window.
    void* window = nullptr;
    GrDeviceFromHandle(device)->ExecuteNow(DdiCmdGetWindow{{}, &window});
    return window;
}

u32 GrDeviceGetResetCount(HGrDevice device) {
    return GrDeviceFromHandle(device)->m_resetCount;
}
u32 GrDeviceGetEndSceneCount(HGrDevice device) {
    return GrDeviceFromHandle(device)->m_endSceneCount;
}
u32 GrDeviceGetDebugMode(HGrDevice device) {
    return GrDeviceFromHandle(device)->m_debugMode;
}
u32 GrDeviceGetState(HGrDevice device) {
    return GrDeviceGetDebugMode(device);
}

void GrDeviceSetDebugMode(HGrDevice device, u32 mode) {
    ASSERT(mode < GR_DEBUGS);
    GrDeviceFromHandle(device)->m_debugMode = mode;
}

// Acts on the default device. Turning it off sets GR_DEBUG_NONE, whatever debug mode was there
// before.
void GrSetDebugSwitch(bool on) {
    GrDeviceSetDebugMode({}, on ? GR_DEBUG_NO_CULLING : GR_DEBUG_NONE);
}

void GrDeviceShowPerf(HGrDevice device, bool on) {
    GrDeviceFromHandle(device)->Queue().Add<DdiCmdPerfHud>()->on = on;
}

// ---- Drawing ----

void GrDeviceClear(HGrDevice device, u32 flags, GrColor color) {
    CGrDevice* ptr = GrDeviceFromHandle(device);
    // From here until the next flush, calls that assert they are outside a subframe, such as
    // GrDeviceSetCursor, are not allowed.
    ptr->EnterSubFrame();
    auto* record = ptr->Queue().Add<DdiCmdClear>();
    record->flags = flags;
    record->color = color;
}

void GrDeviceSetViewport(HGrDevice device, const Rect4f& rect) {
    // The rectangle is in fractions of the target, with the bottom below the top: {0, 0, 1, 1} is
    // all of it.
    ASSERT(0 <= rect.left && rect.left <= rect.right && rect.right <= 1);
    ASSERT(0 <= rect.bottom && rect.bottom <= rect.top && rect.top <= 1);
    CGrDevice* ptr = GrDeviceFromHandle(device);
    // Remembered for the back buffer alone, so that GrDeviceSetRenderTarget can bring it back
    // after drawing to a texture.
    if (ptr->m_target == DDI_INVALID_ID) ptr->m_backBufferViewport = rect;
    SendViewport(ptr, rect);
}

void GrDeviceSetRenderTarget(HGrDevice device, HGrTexture texture, bool useDepth, HGrTexture depthTexture) {
    CGrDevice* ptr = GrDeviceFromHandle(device);
    // Answers the id for the record and keeps the texture with the queue, as the caller may drop
    // its handle before the record runs. An empty handle becomes the invalid id, which for
    // `m_target` means the back buffer.
    const auto take = [&](HGrTexture handle) {
        if (!handle) return DDI_INVALID_ID;
        CGrTexture* target = GrTextureFromHandle(handle);
        ptr->Queue().Keep(target);
        return target->GetId();
    };
    ptr->m_target = take(texture);
    const u32 depth = take(depthTexture);
    auto* record = ptr->Queue().Add<DdiCmdSetRenderTarget>();
    record->texture = ptr->m_target;
    record->depthTexture = depth;
    record->useDepth = useDepth;
    // The back ends apply the last fractions that they were given, whatever the target was.
    SendViewport(ptr, texture ? Rect4f{0, 0, 1, 1} : ptr->m_backBufferViewport);
    // Returning to the back buffer runs all that was drawn to the texture; switching to a texture
    // just queues.
    if (!texture) ptr->Flush();
}

void GrDeviceSetHaze(HGrDevice device, GrColor color, f32 start, f32 end) {
    CGrDevice* ptr = GrDeviceFromHandle(device);
    ptr->m_haze.color = color;
    ptr->m_haze.start = start;
    ptr->m_haze.end = end;
    SendHaze(ptr);
}

void GrDeviceSetHazeRange(HGrDevice device, f32 nearDistance, f32 farDistance) {
    CGrDevice* ptr = GrDeviceFromHandle(device);
    ptr->m_haze.nearDistance = nearDistance;
    ptr->m_haze.farDistance = farDistance;
    SendHazeRange(ptr);
}

void GrDevicePushHaze(HGrDevice device) {
    CGrDevice* ptr = GrDeviceFromHandle(device);
    ptr->m_hazeStack.Add(ptr->m_haze);
}

// Needs an earlier push. Either half of the haze may have changed since then, so both are sent.
void GrDevicePopHaze(HGrDevice device) {
    CGrDevice* ptr = GrDeviceFromHandle(device);
    ptr->m_haze = ptr->m_hazeStack.Pop();
    SendHaze(ptr);
    SendHazeRange(ptr);
}

void GrDeviceSetClipPlanes(HGrDevice device, std::span<const Coord4f> planes) {
    planes = planes.first(std::min<std::size_t>(planes.size(), 1));  // no back end takes more
    // The planes lie behind the record in the queue, so their size is asked for along with it. An
    // empty span gives a record with a count of 0.
    auto* record = GrDeviceFromHandle(device)->Queue().Add<DdiCmdClipPlanes>(static_cast<u32>(planes.size_bytes()));
    record->applyNow = 1;
    record->count = static_cast<u32>(planes.size());
    std::copy(planes.begin(), planes.end(), const_cast<Coord4f*>(record->Planes()));
}

void GrDeviceSetMaterialConstant(HGrDevice device, u32 constant, const Coord4f& value) {
    TArray<Coord4f>& constants = GrDeviceFromHandle(device)->m_constants;
    // Setting constant 5 first makes six entries, with 0 to 4 zeroed. Constants aren't queued: the
    // back ends read this array when records run, so the last value set before a flush is the one
    // they find.
    if (constants.Count() <= constant) constants.SetCountZeroed(constant + 1);
    constants[constant] = value;
}

bool GrDeviceFlush(HGrDevice device) {
    return GrDeviceFromHandle(device)->Flush();
}

void GrDeviceEndScene(HGrDevice device) {
    CGrDevice* ptr = GrDeviceFromHandle(device);
    // ExecuteNow flushes, so all drawing that was queued comes before the reset record.
    ptr->ExecuteNow(DdiCmdReset{});
    ++ptr->m_endSceneCount;
}

void GrDeviceEndFrame(HGrDevice device) {
    CGrDevice* ptr = GrDeviceFromHandle(device);
    ptr->Flush();  // may reset the device, after which the frame isn't shown
    // The flag is read while the argument is built, before the flush inside ExecuteNow. Without
    // the flush above, a reset caused by this frame's records would be seen one frame late.
    ptr->ExecuteNow(DdiCmdPresent{{}, std::exchange(ptr->m_skipNextPresent, false)});
    GrTexturesEndFrame();
    GrMaterialsEndFrame();
    // Queued after the present, so it runs with the next flush.
    if (std::exchange(ptr->m_cursorChanged, false)) SendCursor(ptr);
    GrPerfEndFrame();
    FntColorAge(false);
    FntPagesFreeUnused(false);
}

// ---- Pictures ----

void GrDeviceCopyBackBuffer(HGrDevice device, HGrTexture dest) {
    CGrDevice* ptr = GrDeviceFromHandle(device);
    // The copy is queued like drawing and takes what the records before it have drawn.
    ASSERT(!ptr->InSubFrame());
    CGrTexture* texture = GrTextureFromHandle(dest);
    ptr->Queue().Keep(texture);
    ptr->Queue().Add<DdiCmdCopyBackBuffer>()->texture = texture->GetId();
}

bool GrDeviceReadPixels(HGrDevice device, u32 format, const Coord2u& dims, void* bits) {
    // ConvertReadBack computes the length of a row from the bits of a pixel, which doesn't work
    // for formats stored in blocks. `bits` must have room for all the packed rows.
    ASSERT(!(ImgFmtClassify(format) & IMG_FMT_COMPRESSED));
    return GrDeviceFromHandle(device)->ExecuteNow(DdiCmdReadBack{{}, ConvertReadBack, format, dims, bits}) ==
           DDI_RESULT_OK;
}

void GrDevicePrepareTextures(HGrDevice device, std::span<const HGrTexture> textures) {
    // Also protects the size below: with no words, `wordCount - 1` would wrap around.
    if (textures.empty()) return;
    CGrDevice* ptr = GrDeviceFromHandle(device);
    u32 wordCount = 0;
    for (HGrTexture texture : textures)
        wordCount = std::max(wordCount, GrTextureFromHandle(texture)->GetId() / 32 + 1);
    // The record is a set of ids with a bit for each, and has one word built in. Ids 3 and 40 need
    // two words, so 4 bytes more: the first word becomes 8, the second 256.
    auto* record = ptr->Queue().Add<DdiCmdTextureUpdate>((wordCount - 1) * sizeof(u32));
    record->wordCount = wordCount;
    std::fill_n(&record->firstWord, wordCount, 0);
    for (HGrTexture handle : textures) {
        CGrTexture* texture = GrTextureFromHandle(handle);
        ptr->Queue().Keep(texture);
        (&record->firstWord)[texture->GetId() / 32] |= 1u << texture->GetId() % 32;
    }
}

// ---- Window ----

void GrDeviceSetCursor(HGrDevice device, HGrTexture texture, const Coord2u& hotSpot) {
    CGrDevice* ptr = GrDeviceFromHandle(device);
    ASSERT(!ptr->InSubFrame());
    CGrTexture* old = ptr->m_cursorTexture;
    ptr->m_cursorTexture = texture ? GrTextureFromHandle(texture) : nullptr;
    // The new texture gets its reference before the old one loses its own. If both are the same,
    // it would otherwise be destroyed when this was the last reference.
    if (ptr->m_cursorTexture) ptr->m_cursorTexture->AddRef();
    if (old) old->Release();
    ptr->m_cursorHotSpot = hotSpot;
    // The record sent now covers earlier changes of the picture, so GrDeviceEndFrame needn't send
    // another.
    ptr->m_cursorChanged = false;
    SendCursor(ptr);
}

void GrDeviceImeCommand(HGrDevice device, u32 operation, u32 value, u32 value2) {
    CGrDevice* ptr = GrDeviceFromHandle(device);
    ASSERT(!ptr->InSubFrame());
    auto* record = ptr->Queue().Add<DdiCmdIme>();
    record->operation = operation;
    record->value = value;
    record->value2 = value2;
}

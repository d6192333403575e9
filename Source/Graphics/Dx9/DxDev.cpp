/*
 * Runs the life of the Direct3D 9 device, from the choice of an adapter to the end of each frame.
 * Create picks the adapter and opens the window; MakeDevice creates the device or resets it, and
 * PrepareDevice then sets up its surfaces and states. Present finds out that the device is lost
 * and notes it in m_isLost, and CheckDevice tries to get it back. Clear opens a scene when there
 * is none, while Present and the copies close it first. What a reset doesn't allow must go through
 * ReleaseForReset beforehand.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "Base/ErrReport.h"
#include "Base/Log.h"
#include "Base/Str.h"
#include "Base/Time.h"
#include "Event/OsInput.h"
#include "Graphics/Dx9/DxContextInternal.h"
#include "Graphics/GrPerf.h"
#include "Platform/PlatTime.h"

// The device: its targets, its settings, and how it comes back when it is lost.

void DxCheck(EPlatD3dResult result, const char* file, u32 line) {
    if (result == PLAT_D3D_OK) return;
    char text[64];
    // Needs 37 of the 64 bytes at most: 28 fixed characters, eight hex digits and the closing
    // zero.
    StrPrintf(text, sizeof text, "!FAILED(result), result = 0x%x", u32{result});
    AssertFail(text, file, line);
}

// ---- Life ----

u32 CDxContext::Create(u32 adapter) {
    m_adapters = DxAdaptersGet();
    if (!m_adapters) return DDI_RESULT_NO_API;
    // The index is tested first, so a bad one opens no window.
    if (adapter >= m_adapters->size() || !CreateWindow()) return DDI_RESULT_NO_DEVICE;
    m_adapter = (*m_adapters)[adapter];
    m_caps = m_adapter.flags;
    constexpr u32 OTHER_CONSTS = 53;
    // Three registers go to each bone after the first 53: 256 registers leave 203, enough for 67
    // bones. Otherwise m_maxBones keeps the value it had.
    if (m_adapter.maxVertexConsts && !(GetCompat() & DX_COMPAT_SOFTWARE_SKINNING))
        m_maxBones = (m_adapter.maxVertexConsts - OTHER_CONSTS) / 3;
    // The largest supported step wins; 0 stands for none of them.
    m_settings.anisotropy = m_caps & GR_CAPS_ANISOTROPY_16  ? 16
                            : m_caps & GR_CAPS_ANISOTROPY_8 ? 8
                            : m_caps & GR_CAPS_ANISOTROPY_4 ? 4
                                                            : 0;
    m_hasHazeRange = !(GetCompat() & DX_COMPAT_NO_HAZE_RANGE);
    m_settings.maxStages = std::min(m_adapter.textureStages + 1, SHADER_MAX_STAGES);
    m_settings.hasBump = !(GetCompat() & DX_COMPAT_NO_BUMP);
    // The upper half of a Direct3D version word only tells the kind of shader. Pixel shader 2.0 is
    // 0xFFFF0200, of which 0x0200 remains, and vertex shader 2.0 gives the same number.
    m_settings.pixelShader = m_adapter.pixelShader & 0xFFFF;
    m_settings.vertexShader = m_adapter.vertexShader & 0xFFFF;
    return DDI_RESULT_OK;
}

// Takes things down in the reverse order of their need: whatever belongs to the device goes before
// it, also the performance display, which was made with a reference to it, and the window goes
// last. m_isUpdating is set meanwhile, so that a nested CheckDevice reports a loss and a nested
// ChangeMode does nothing.
void CDxContext::Destroy() {
    ASSERT(!m_isUpdating);
    m_isUpdating = true;
    if (m_device) {
        CloseScene();
        ReleaseForReset();
        m_shaders.DestroyAll();
        m_renderTarget = DDI_INVALID_ID;
        m_textures.DestroyAll();
        m_programs.clear();
        m_shaderObjects.clear();
        m_perfHud.reset();
        m_device.reset();
    }
    DestroyWindow();
    m_isUpdating = false;
}

// Direct3D refuses a reset while resources of its default pool or references to the back buffer
// are alive. Managed textures survive it, so only render targets lose their device object. Their
// entries stay in m_textures with isMade off, which marks them to be made again.
void CDxContext::ReleaseForReset() {
    m_buffers.DestroyAll();
    m_declarations.clear();
    for (const std::unique_ptr<DdiTexture>& texture : m_textures.All()) {
        if (!texture || !texture->IsRenderTarget()) continue;
        static_cast<DxTexture&>(*texture).device = nullptr;
        texture->isMade = false;
    }
    m_backBuffer = m_depth = m_largeDepth = m_readBack = nullptr;
}

PlatD3dMode CDxContext::GetDesktopMode() const {
    PlatD3dMode desktop;
    const EPlatD3dResult result = PlatD3d9Get()->GetDisplayMode(m_adapter.ordinal, &desktop);
    // The display can't be asked while it is lost, so a common mode stands in and callers still
    // get a size and a format.
    if (result == PLAT_D3D_DEVICE_LOST)
        desktop = {1024, 768, 0, PLAT_D3D_FORMAT_X8R8G8B8};
    else
        DX_CHECK(result);
    return desktop;
}

PlatD3dPresent CDxContext::GetPresentParams(u32 mode) {
    const PlatD3dMode desktop = GetDesktopMode();
    WriteMetric(GR_METRIC_DESKTOP_REFRESH, desktop.refreshRate);
    PlatD3dPresent params;
    const Rect4i client = m_window->GetClientArea();
    // A minimised window can have an empty client area. Direct3D would read 0 as the size of the
    // window, so at least one pixel is asked for.
    params.backBuffer.width = static_cast<u32>(std::max(client.Width(), 1));
    params.backBuffer.height = static_cast<u32>(std::max(client.Height(), 1));
    params.backBuffer.format = desktop.format;
    params.backBuffer.samples = m_adapter.GetSamples(GetMetric(GR_METRIC_ANTIALIAS, 0));
    params.window = m_window->GetHandle();
    params.isWindowed = mode != GR_MODE_FULL_SCREEN;
    params.isLockable = GetMetric(GR_METRIC_DIALOG_MODE, 0);
    if (!params.isWindowed) {
        // More than 16 bits count as 32, so a setting of 24 gives 32. The result is written back
        // to the metric, which then tells what was really asked for.
        const bool is32Bit = GetMetric(GR_METRIC_COLOR_BITS, DxIs32Bit(desktop.format) ? 32 : 16) > 16;
        m_renderer.DdiSetDeviceMetric(m_deviceId, mode, GR_METRIC_COLOR_BITS, is32Bit ? 32 : 16, false);
        params.backBuffer.format = is32Bit ? PLAT_D3D_FORMAT_X8R8G8B8 : PLAT_D3D_FORMAT_R5G6B5;
        params.refreshRate = GetMetric(GR_METRIC_REFRESH_RATE, 0);
    }
    u32 vsync;
    // When the metric isn't set, the interval stays as PlatD3dPresent has it.
    if (m_renderer.DdiGetDeviceMetric(m_deviceId, GR_METRIC_VSYNC, &vsync))
        params.interval = vsync ? PLAT_D3D_INTERVAL_ONE : PLAT_D3D_INTERVAL_IMMEDIATE;
    return params;
}

// Tries the wanted processing as a pure device, then without that, and last in software. Direct3D
// offers pure devices only with hardware processing, so a software card is served by the second
// try. m_isSoftware tells what was made, not what was wanted.
bool CDxContext::CreateDevice(const PlatD3dPresent& params) {
    const bool isSoftware = GetCompat() & DX_COMPAT_SOFTWARE_VERTICES || !(m_caps & GR_CAPS_VERTEX_SHADER_2);
    const u32 wanted = isSoftware ? PLAT_D3D_SOFTWARE_VERTICES : PLAT_D3D_HARDWARE_VERTICES;
    for (u32 processing : {wanted | PLAT_D3D_PURE_DEVICE, wanted, u32{PLAT_D3D_SOFTWARE_VERTICES}}) {
        if (PlatD3d9Get()->CreateDevice(m_adapter.ordinal, processing, params, &m_device) != PLAT_D3D_OK) continue;
        m_isSoftware = processing & PLAT_D3D_SOFTWARE_VERTICES;
        return true;
    }
    m_device = nullptr;
    return false;
}

// Creates the device the first time and resets it after that. False leaves m_isLost set; a failed
// reset keeps the device object, so that CheckDevice can try again, while a failed creation leaves
// none.
bool CDxContext::MakeDevice(u32 mode) {
    CloseScene();
    const bool isNew = !m_device;
    PlatD3dPresent params = GetPresentParams(mode);
    if (!isNew) ReleaseForReset();
    // Creating or resetting a device can send messages to the window. While the tries run, a
    // nested Reset finds the device lost and does nothing.
    m_isLost = true;
    // The first format that works is kept in m_present. With D16 there is no stencil, which Clear
    // and GetDeviceCaps read from there.
    for (EPlatD3dFormat depth : {PLAT_D3D_FORMAT_D24S8, PLAT_D3D_FORMAT_D16}) {
        if (depth == PLAT_D3D_FORMAT_D24S8 && params.isWindowed && GetCompat() & DX_COMPAT_DEPTH_16) continue;
        params.depthFormat = depth;
        m_isLost = isNew ? !CreateDevice(params) : m_device->Reset(params) != PLAT_D3D_OK;
        if (!m_isLost) break;
    }
    if (m_isLost) return false;
    m_present = params;
    m_hasDriverError = false;
    if (isNew) {
        ReportDevice();
        WriteMetric(GR_METRIC_VIDEO_MEMORY, m_adapter.videoMemory);
        WriteMetric(GR_METRIC_VENDOR_FAMILY, m_adapter.compat.families[0]);
        WriteMetric(GR_METRIC_VENDOR_FAMILY2, m_adapter.compat.families[1]);
        WriteMetric(GR_METRIC_PCI_DEVICE, m_adapter.identifier.deviceId);
        WriteMetric(GR_METRIC_PCI_VENDOR, m_adapter.identifier.vendorId);
    }
    PrepareDevice();
    // Comes after PrepareDevice, so that the renderer hears of the reset only when targets and
    // states are in place again. A new device is not announced.
    if (!isNew) {
        OsInputPost({.type = OS_INPUT_DEVICE_RESET});
        m_renderer.DdiDeviceReset(m_deviceId);
    }
    return true;
}

// A reset puts the device's states back to their defaults and its surfaces are new, so both are
// set up here after a creation and after a reset alike.
void CDxContext::PrepareDevice() {
    DX_CHECK(m_device->GetBackBuffer(&m_backBuffer));
    DX_CHECK(m_device->GetDepthSurface(&m_depth));
    const PlatD3dSurfaceInfo info = m_backBuffer->GetInfo();
    m_backBufferDims = {info.width, info.height};
    ResetTarget();
    // Direct3D allows dialogs over a full screen only with a lockable back buffer, so the same
    // metric decides both.
    if (!m_present.isWindowed) DX_CHECK(m_device->SetDialogMode(m_present.isLockable));
    SetRenderState(PLAT_D3D_RS_NORMALIZE_NORMALS, (m_caps & GR_CAPS_HARDWARE_TRANSFORM) != 0);
    // Colours with 16 bits show bands without it; 32 bits don't need it.
    SetRenderState(PLAT_D3D_RS_DITHER, !DxIs32Bit(m_present.backBuffer.format));
    SetRenderState(PLAT_D3D_RS_LOCAL_VIEWER, false);
    DX_CHECK(m_device->SetMaterial({{1, 1, 1, 1}, {1, 1, 1, 1}, {}, {}, 0}));
    ResetStates();
    ProbeFormats();
    m_textures.ForgetFailed();  // and the targets, whose next use may find other formats
    ApplyGamma();
    ApplyViewport();
    WriteMetric(GR_METRIC_CAPS, GetDeviceCaps());
}

// Stencil isn't kept in m_caps because it depends on the depth format that the last MakeDevice
// got.
u32 CDxContext::GetDeviceCaps() const {
    return m_present.depthFormat == PLAT_D3D_FORMAT_D24S8 ? m_caps | GR_CAPS_STENCIL : m_caps;
}

void CDxContext::ReportDevice() const {
    // Shared by all contexts, so the report gets one section however many devices are made.
    static bool s_isReported;
    if (std::exchange(s_isReported, true)) return;
    const PlatD3dIdentifier& identifier = m_adapter.identifier;
    const u64 version = identifier.driverVersion;
    // Shifts out one 16-bit part, the first from the top: build 5672 of 6.14.10 is printed as
    // 6.14.0010.5672.
    const auto part = [&](u32 shift) { return static_cast<u32>(version >> shift & 0xFFFF); };
    char text[512];
    StrPrintf(text, sizeof text,
              "VendorId    = 0x%04x\r\nDeviceId    = 0x%04x\r\nVersion     = %u.%u.%04u.%04u\r\nDescription = "
              "%s\r\nCompat      = 0x%08x\r\nVidMem      = %u MB\r\n",
              identifier.vendorId, identifier.deviceId, part(48), part(32), part(16), part(0),
              m_adapter.description.c_str(), GetCompat(), m_adapter.videoMemory >> 20);
    ErrAddReportSection("DirectX Device Info", text);
}

// ---- Settings ----

Coord2u CDxContext::GetFullScreenDims() {
    const PlatD3dMode desktop = GetDesktopMode();
    return {GetMetric(GR_METRIC_WIDTH, desktop.width), GetMetric(GR_METRIC_HEIGHT, desktop.height)};
}

void CDxContext::ApplySettings(u32 pending) {
    if (pending & GR_PENDING_FPS_LIMIT) {
        const u32 limit = GetMetric(GR_METRIC_FPS_LIMIT, 0);
        // The shortest time of a frame in whole milliseconds: 60 gives 16 and 30 gives 33. A limit
        // above 1000 rounds to 0, which means no limit.
        m_minFrameMs = limit ? 1000 / limit : 0;
    }
    if (pending & GR_PENDING_GAMMA) ApplyGamma();
    if (pending & GR_PENDING_TEXTURE_DETAIL) SetTextureDetail(GetMetric(GR_METRIC_TEXTURE_DETAIL, 0));
}

// Leaves a lost device to CheckDevice. A failure isn't returned here but shows in m_isLost.
u32 CDxContext::Reset() {
    if (m_device && !m_isLost) MakeDevice(GetMode());
    return DDI_RESULT_OK;
}

u32 CDxContext::CheckDevice() {
    if (!m_device) return DDI_RESULT_NO_DEVICE;  // the renderer keeps asking for one
    if (!m_isLost && !m_isUpdating) return DDI_RESULT_OK;
    // The order matters: nothing is rebuilt in the middle of an update, and Validate is asked only
    // once Direct3D no longer says that the device is lost, since a reset would fail before that.
    const bool isBack =
        !m_isUpdating && m_device->TestCooperativeLevel() != PLAT_D3D_DEVICE_LOST && Validate(PENDING_LOST);
    return isBack ? DDI_RESULT_OK : DDI_RESULT_DEVICE_LOST;
}

void CDxContext::ApplyGamma() {
    u32 metric;
    if (!m_device || !(m_caps & GR_CAPS_GAMMA) || !m_renderer.DdiGetDeviceMetric(m_deviceId, GR_METRIC_GAMMA, &metric))
        return;
    // The metric has 16 bits after the point: 65536 is a gamma of 1 and 131072 one of 2, which
    // raises entry 64 from 16448 to about 32831. 0 counts as 1, which also avoids a division by
    // zero.
    const f32 gamma = metric ? static_cast<f32>(metric) / 65536 : 1;
    PlatD3dGamma next;
    for (u32 i = 0; i < 256; ++i)
        for (auto& ramp : next.ramp)
            ramp[i] = static_cast<u16>(std::pow(static_cast<f32>(i) / 255, 1 / gamma) * 65535);
    // The lowest bit of the last entry is enough to make the ramp differ: 65535 becomes 65534,
    // which nobody sees.
    if (next == m_device->GetGamma())  // drivers ignore what they have
        for (auto& ramp : next.ramp)
            ramp[255] ^= 1;
    m_device->SetGamma(next);
}

u32 CDxContext::ExecuteOther(const GrCommand& command) {
    switch (command.id) {
        case DDI_CMD_DISABLE_CAPS: {
            constexpr u32 ALLOWED = GR_CAPS_PIXEL_SHADER_1_1 | GR_CAPS_VERTEX_SHADER_1 | GR_CAPS_VERTEX_SHADER_2;
            u32 caps = static_cast<const DdiCmdDisableCaps&>(command).caps & ALLOWED;
            ASSERT(caps);
            // Whoever gives up the higher shader model gives up the lower one too, so no vertex
            // shader capability is left.
            if (caps & GR_CAPS_VERTEX_SHADER_2) caps |= GR_CAPS_VERTEX_SHADER_1;
            m_caps &= ~caps;
            WriteMetric(GR_METRIC_CAPS, GetDeviceCaps());
            return DDI_RESULT_OK;
        }
        case DDI_CMD_GET_NAME: {
            const auto& name = static_cast<const DdiCmdGetName&>(command);
            *name.flag = !(GetCompat() & DX_COMPAT_NOT_RECOMMENDED);
            // With textChars 0 the caller gets only the flag.
            if (name.textChars) StrCopy(name.text, m_adapter.compat.vendor, name.textChars);
            return DDI_RESULT_OK;
        }
        case DDI_CMD_PERF_HUD: {
            // The display is made with the device itself, so there must be one that works. It is
            // made when first switched on; switching it off only disables it.
            if (const u32 result = CheckDevice()) return result;
            const bool on = static_cast<const DdiCmdPerfHud&>(command).on;
            if (on && !m_perfHud) m_perfHud = std::make_unique<CDxPerfHud>(m_deviceId, m_renderer, *m_device);
            if (m_perfHud) m_perfHud->Enable(on);
            return DDI_RESULT_OK;
        }
        case DDI_CMD_PERF_GRAPH:
            if (m_perfHud) m_perfHud->AddSample(static_cast<const DdiCmdPerfGraph&>(command));
            return DDI_RESULT_OK;
        case DDI_CMD_DESTROY_RESOURCE:  // a performance graph
            if (m_perfHud) m_perfHud->DestroyGraph(static_cast<const DdiCmdDestroyResource&>(command).resource);
            return DDI_RESULT_OK;
        default:
            LogMsg(LOG_DEBUG, "Direct3D 9 command not implemented: %u", command.id);
            return DDI_RESULT_BAD_COMMAND;
    }
}

// The old mode stays when the device can't do the new one.
void CDxContext::ChangeMode(u32 mode) {
    if (m_isUpdating) return;
    const u32 oldMode = GetMode();
    m_renderer.DdiSetDeviceMode(m_deviceId, mode, false);
    if (Validate(PENDING_LOST)) return;
    if (mode == GR_MODE_FULL_SCREEN) {  // perhaps at another rate
        const u32 refreshRate = GetMetric(GR_METRIC_REFRESH_RATE, 0);
        m_renderer.DdiSetDeviceMetric(m_deviceId, mode, GR_METRIC_REFRESH_RATE, 0, false);
        if (Validate(PENDING_LOST)) return;
        m_renderer.DdiSetDeviceMetric(m_deviceId, mode, GR_METRIC_REFRESH_RATE, refreshRate, false);
    }
    m_renderer.DdiSetDeviceMode(m_deviceId, oldMode, false);
    Validate(PENDING_LOST);
}

void CDxContext::OnUserRequest(const WindowEvent& event) {
    switch (event.kind) {
        case WINDOW_EVENT_ENTER_FULL_SCREEN:
            return ChangeMode(GR_MODE_FULL_SCREEN);
        case WINDOW_EVENT_LEAVE_FULL_SCREEN:
            return ChangeMode(GR_MODE_WINDOWED);
        case WINDOW_EVENT_TAB:
            if (m_perfHud) m_perfHud->OnTab(event.a);
            return;
        // Whatever isn't named above is taken for a typed character.
        default:
            if (m_perfHud) m_perfHud->OnChar(static_cast<u32>(event.a));
    }
}

// ---- Frames ----

bool CDxContext::OpenScene() {
    // Can be called before each use: an open scene is left as it is, and after a failure the next
    // call tries again.
    if (!m_isInScene) m_isInScene = m_device->BeginScene() == PLAT_D3D_OK;
    return m_isInScene;
}

void CDxContext::CloseScene() {
    // Without an open scene the device isn't touched, so MakeDevice may call this before there is
    // one.
    if (std::exchange(m_isInScene, false)) m_device->EndScene();
}

void CDxContext::Clear(u32 flags, GrColor color) {
    if (!OpenScene()) return;
    u32 targets = 0;
    if (flags & GR_CLEAR_COLOR) targets |= PLAT_D3D_CLEAR_TARGET;
    if (flags & GR_CLEAR_DEPTH) targets |= PLAT_D3D_CLEAR_DEPTH;
    // Direct3D refuses to clear a stencil that the depth format doesn't have, and then nothing
    // would be cleared.
    if (flags & GR_CLEAR_STENCIL && m_present.depthFormat == PLAT_D3D_FORMAT_D24S8) targets |= PLAT_D3D_CLEAR_STENCIL;
    if (targets) DX_CHECK(m_device->Clear(targets, color, 1, 0));
}

void CDxContext::DrawPerfHud() {
    if (!m_perfHud || !OpenScene()) return;
    constexpr u32 SRC_ALPHA = 5, INV_SRC_ALPHA = 6;
    // Goes through the kept states and not straight to the device, so that m_renderStates still
    // tells what the device has when the next pass compares with it.
    m_renderStates.Apply({{RS_SRC_BLEND, SRC_ALPHA}, {RS_DEST_BLEND, INV_SRC_ALPHA}, {RS_ALPHA_BLEND, 1}},
                         ShaderRenderStateDefault, [&](u32 state, u32 value) { SetRenderState(state, value); });
    ApplySampler(0, {});
    ApplyStage(0, {{TSS_COLOR_ARG2, STAGE_ARG_DIFFUSE}, {TSS_ALPHA_OP, STAGE_OP_MODULATE}});
    ApplyStage(1, {});
    m_draw.Forget();
    SetColorWrites(DDI_COLOR_WRITES_ALL);
    SetDepth({});
    // Sets the kept value together with the device's, or a later comparison would go wrong.
    SetRenderState(PLAT_D3D_RS_FOG, m_hasFog = false);
    m_perfHud->Draw(m_backBufferDims);
    m_vertexFormat = 0;  // it has set its own
    CloseScene();
}

// The device's own, in front and behind.
u32 CDxContext::GetTargetBytes() const {
    // The front buffer has no surface here, so it is worked out from the size: 1024 by 768 at 32
    // bits is 3,145,728 bytes. The surfaces that exist are added below.
    u32 bytes = m_backBufferDims.x * m_backBufferDims.y * (DxIs32Bit(m_present.backBuffer.format) ? 4 : 2);
    for (const IPlatD3dDevice::Surface& surface : {m_backBuffer, m_depth, m_largeDepth})
        if (surface) bytes += DxSurfaceBytes(surface->GetInfo());
    return bytes;
}

void CDxContext::Present(bool skip) {
    DrawPerfHud();
    CloseScene();
    const u32 targetBytes = GetTargetBytes();
    m_renderer.DdiPerfAddCounter(GR_COUNTER_VIDMEM_RESOURCES, m_frameTextureBytes);
    m_renderer.DdiPerfAddCounter(GR_COUNTER_VIDMEM_TOTAL, m_frameTextureBytes + targetBytes);
    if (!skip) {
        m_isLost = m_device->Present() == PLAT_D3D_DEVICE_LOST;
        if (m_minFrameMs) {
            // File time counts steps of 100 ns, so 10,000 of them make a millisecond.
            const u64 now = TimeGetFileTime(), elapsed = (now - m_lastPresent) / 10'000;
            if (elapsed < m_minFrameMs) PlatSleep(m_minFrameMs - static_cast<u32>(elapsed));
            m_lastPresent = now;
        }
    }
    GovernTextures(targetBytes);
    // 0 is left out when the count wraps, because a new DxTexture has 0 as its last frame.
    if (!++m_frame) m_frame = 1;
    m_frameTextureBytes = 0;
    if (std::exchange(m_hasDriverError, false)) OsInputPost({.type = OS_INPUT_DRIVER_ERROR});
}

// ---- Copies ----

// The back buffer, or a copy of it with one sample for each pixel.
IPlatD3dDevice::Surface CDxContext::ResolveBackBuffer() {
    PlatD3dSurfaceInfo info = m_backBuffer->GetInfo();
    if (!info.samples.type) return m_backBuffer;
    info.samples = {};
    IPlatD3dDevice::Surface resolved;
    EPlatD3dResult result = m_device->CreateRenderTarget(info, &resolved);
    // Evicting the managed textures may free enough of the card's memory for a second try. If that
    // fails too, the caller gets the back buffer with its samples.
    if (result != PLAT_D3D_OK) {
        m_device->Evict();
        result = m_device->CreateRenderTarget(info, &resolved);
    }
    if (result == PLAT_D3D_OK) result = m_device->StretchRect(m_backBuffer, resolved);
    if (result == PLAT_D3D_OK) return resolved;
    LogMsg(LOG_ERROR, "Unable to resolve the anti-aliased back buffer. (%u, %u) %u 0x%08x", info.width, info.height,
           u32{info.format}, u32{result});
    return m_backBuffer;
}

u32 CDxContext::CopyToSystem(const IPlatD3dDevice::Surface& source) {
    PlatD3dSurfaceInfo info = source->GetInfo();
    info.samples = {};
    const PlatD3dSurfaceInfo old = m_readBack ? m_readBack->GetInfo() : PlatD3dSurfaceInfo{};
    // Direct3D copies only between surfaces of equal size and format. The system surface is kept
    // for the next call and replaced when either differs.
    if (old.width != info.width || old.height != info.height || old.format != info.format) {
        m_readBack = nullptr;
        DX_CHECK(m_device->CreateSystemSurface(info, &m_readBack));
    }
    switch (m_device->GetRenderTargetData(source, m_readBack)) {
        case PLAT_D3D_OK:
            return DDI_RESULT_OK;
        case PLAT_D3D_DEVICE_LOST:
        case PLAT_D3D_NOT_AVAILABLE:
            return DDI_RESULT_UNSUPPORTED;
        case PLAT_D3D_DRIVER_ERROR:
            // Stops drawing until Present has told the program; the copy itself fails like any
            // other.
            OnDriverError();
            [[fallthrough]];
        default:
            return DDI_RESULT_BAD_COMMAND;
    }
}

u32 CDxContext::ReadBack(const DdiCmdReadBack& command) {
    // The display belongs to the picture on the screen, so a texture is read without it.
    if (m_renderTarget == DDI_INVALID_ID) DrawPerfHud();
    CloseScene();
    const Coord2u dims = GetTargetDims();
    if (!dims.x || !dims.y) return DDI_RESULT_OK;
    const DxTexture* texture = static_cast<const DxTexture*>(m_textures.Find(m_renderTarget));
    if (const u32 result = CopyToSystem(texture ? texture->device->GetSurface(0, 0) : ResolveBackBuffer()))
        return result;
    const u32 format = texture ? texture->format : DxFormatToGr(m_readBack->GetInfo().format);
    PlatD3dBits lock;
    const bool isLocked = m_readBack->Lock(PLAT_D3D_LOCK_READ_ONLY, &lock) == PLAT_D3D_OK;
    // The converter is called even when the lock fails, then with an empty description, so it must
    // cope with that.
    if (!isLocked) lock = {};
    command.convert(command.bits, command.format, command.dims, lock.bits, format, dims, lock.pitch);
    if (isLocked) m_readBack->Unlock();
    return DDI_RESULT_OK;
}

u32 CDxContext::CopyBackBuffer(const DdiTexture& target) {
    CloseScene();
    const EPlatD3dResult result =
        m_device->StretchRect(m_backBuffer, static_cast<const DxTexture&>(target).device->GetSurface(0, 0));
    // A loss is an expected result and returns before DX_CHECK, which is for the others.
    if (result == PLAT_D3D_DEVICE_LOST) return DDI_RESULT_DEVICE_LOST;
    if (result != PLAT_D3D_OK)
        LogMsg(LOG_ERROR, "Failed to copy %u to %u.", u32{m_present.backBuffer.format}, target.format);
    DX_CHECK(result);
    return DDI_RESULT_OK;
}

// ---- Targets ----

// The device's own, or a larger one that only grows.
u32 CDxContext::GetDepthFor(const Coord2u& dims, IPlatD3dDevice::Surface* depth) {
    *depth = m_depth;
    // Direct3D wants a depth surface at least as large as the target and with the same samples. An
    // anti-aliased back buffer therefore rules out its own depth surface for textures, whatever
    // their size.
    if (dims.x <= m_backBufferDims.x && dims.y <= m_backBufferDims.y && !m_present.backBuffer.samples.type)
        return DDI_RESULT_OK;
    PlatD3dSurfaceInfo info = m_largeDepth ? m_largeDepth->GetInfo() : PlatD3dSurfaceInfo{};
    if (dims.x > info.width || dims.y > info.height) {
        // Each side takes the larger value, so earlier targets still fit: 1024 by 512 followed by
        // a target of 512 by 1024 gives 1024 by 1024. The old surface is released before the new
        // one is made, so that both never need room at once.
        info = {std::max(dims.x, info.width), std::max(dims.y, info.height), m_present.depthFormat};
        m_largeDepth = nullptr;
        m_device->Evict();
        const EPlatD3dResult result = m_device->CreateDepthSurface(info, &m_largeDepth);
        if (result == PLAT_D3D_OUT_OF_VIDEO_MEMORY) {
            *depth = m_largeDepth = nullptr;
            return DDI_RESULT_OUT_OF_VIDEO_MEMORY;
        }
        DX_CHECK(result);
    }
    *depth = m_largeDepth;
    return DDI_RESULT_OK;
}

u32 CDxContext::SetRenderTarget(DdiTexture* target, const DdiTexture* depth, bool hasDepth) {
    const auto getSurface = [](const DdiTexture& texture) {
        return static_cast<const DxTexture&>(texture).device->GetSurface(0, 0);
    };
    // Stays null for a texture that needs no depth, which takes the depth surface off the device.
    // The back buffer gets the device's own.
    IPlatD3dDevice::Surface depthSurface;
    if (depth) {
        depthSurface = getSurface(*depth);
    } else if (!target) {
        depthSurface = m_depth;
    } else if (hasDepth || GetCompat() & DX_COMPAT_ALWAYS_DEPTH) {
        // Returns before anything is set, so the former target and depth stay in place.
        if (const u32 result = GetDepthFor(target->dims, &depthSurface)) return result;
    }
    const EPlatD3dResult result = m_device->SetRenderTarget(target ? getSurface(*target) : m_backBuffer);
    if (result == PLAT_D3D_DRIVER_ERROR) {
        OnDriverError();
        return DDI_RESULT_RESET_PENDING;
    }
    DX_CHECK(result);
    DX_CHECK(m_device->SetDepthSurface(depthSurface));
    return DDI_RESULT_OK;
}

void CDxContext::SetViewport(const Coord2i& corner, const Coord2i& dims) {
    // Callers count from the bottom, Direct3D from the top: in a target 600 high, a corner at 100
    // and a height of 200 give 600 - 100 - 200 = 300. The shift below is half a pixel, because
    // clip space is 2 wide: at a width of 800 a pixel is 2/800 and the shift 1/800.
    const i32 top = static_cast<i32>(GetTargetDims().y) - corner.y - dims.y;
    ASSERT(dims.x >= 0 && dims.y >= 0);
    m_device->SetViewport({static_cast<u32>(corner.x), static_cast<u32>(std::max(top, 0)), static_cast<u32>(dims.x),
                           static_cast<u32>(dims.y)});
    // The centres of pixels lie at whole numbers.
    m_clipShift = {-1.0f / static_cast<f32>(std::max(dims.x, 1)), 1.0f / static_cast<f32>(std::max(dims.y, 1))};
}

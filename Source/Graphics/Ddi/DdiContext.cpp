#include "Graphics/Ddi/DdiContextInternal.h"

#include <algorithm>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Event/Ime.h"
#include "Graphics/Ddi/ShaderGenInternal.h"
#include "Image/ImgFormat.h"

// ---- The entry ----

u32 CDdiBackEnd::Execute(u32 deviceId, u32 bytes, const GrCommand* commands) {
    if (m_owner == std::thread::id()) m_owner = std::this_thread::get_id();
    ASSERT(m_owner == std::this_thread::get_id());
    if (m_contexts.size() <= deviceId) m_contexts.resize(deviceId + 1);
    u32 result = DDI_RESULT_OK;
    const u8* const end = reinterpret_cast<const u8*>(commands) + bytes;
    for (const u8* at = end - bytes; at < end;) {
        const GrCommand& command = *reinterpret_cast<const GrCommand*>(at);
        ASSERT(command.bytes >= sizeof command);
        // The nested records of a batch are the batch's own business.
        at +=
            command.id == DDI_CMD_DRAW_BATCH ? static_cast<const DdiCmdDrawBatch&>(command).batchBytes : command.bytes;
        result = Dispatch(deviceId, command);
        if (result == DDI_RESULT_DEVICE_LOST || result == DDI_RESULT_RESET_PENDING) result = DDI_RESULT_OK;
    }
    if (std::none_of(m_contexts.begin(), m_contexts.end(), [](const auto& context) { return !!context; }))
        m_owner = std::thread::id();
    return result;
}

u32 CDdiBackEnd::Dispatch(u32 deviceId, const GrCommand& command) {
    std::unique_ptr<CDdiContext>& context = m_contexts[deviceId];
    switch (command.id) {
        case DDI_CMD_CREATE: {
            ASSERT(!context);
            const auto& create = static_cast<const DdiCmdCreate&>(command);
            context = m_createContext(deviceId, *create.callbacks);
            return context->Create(create.adapter);
        }
        case DDI_CMD_DESTROY:
            if (context) context->Destroy();
            context.reset();
            return DDI_RESULT_OK;
        case DDI_CMD_ADAPTER_INFO:
            return m_adapterInfo(static_cast<const DdiCmdAdapterInfo&>(command));
        case DDI_CMD_MODE_INFO:
            return m_modeInfo(static_cast<const DdiCmdModeInfo&>(command));
        default:
            return context ? context->Execute(command) : u32{DDI_RESULT_NO_DEVICE};
    }
}

// ---- Records ----

static void CommandIme(const DdiCmdIme& ime) {
    const u32 command = ime.operation;
    switch (command) {
        case GR_IME_OFF:
            return ImeDisable();
        case GR_IME_ON:
            return ImeEnable();
        case GR_IME_CLOSE_CANDIDATES:
            return ImeCloseCandidates();
        case GR_IME_CHOOSE_CANDIDATE:
            return ImeSelectCandidate(ime.value2);
        case GR_IME_SET_CANDIDATE_PAGE:  // no method takes it
            return;
        case GR_IME_CANCEL:
            return ImeCancelComposition();
        case GR_IME_COMPLETE:
            return ImeCompleteComposition();
        default:
            ASSERT_SWITCH(command);
    }
}

u32 CDdiContext::Execute(const GrCommand& command) {
    switch (command.id) {
        case DDI_CMD_CLEAR: {
            const auto& clear = static_cast<const DdiCmdClear&>(command);
            if (const u32 result = CheckTarget()) return result;
            ASSERT(m_hasDepth || !(clear.flags & (GR_CLEAR_DEPTH | GR_CLEAR_STENCIL)));
            Clear(clear.flags, clear.color);
            return DDI_RESULT_OK;
        }
        case DDI_CMD_CLIP_PLANES: {
            const auto& clip = static_cast<const DdiCmdClipPlanes&>(command);
            m_clipPlanes.assign(clip.Planes(), clip.Planes() + clip.count);
            return DDI_RESULT_OK;
        }
        case DDI_CMD_DESTROY_WINDOW:
            DestroyWindow();
            return DDI_RESULT_OK;
        case DDI_CMD_COPY_BACK_BUFFER:
            return CopyBackBufferTo(static_cast<const DdiCmdCopyBackBuffer&>(command).texture);
        case DDI_CMD_SET_CURSOR: {
            const auto& cursor = static_cast<const DdiCmdSetCursor&>(command);
            m_cursorTexture = cursor.texture;
            m_cursorHotSpot = cursor.hotSpot;
            ApplyCursor();
            return DDI_RESULT_OK;
        }
        case DDI_CMD_GET_WINDOW:
            *static_cast<const DdiCmdGetWindow&>(command).window = m_window ? m_window->GetHandle() : nullptr;
            return DDI_RESULT_OK;
        case DDI_CMD_HAZE:
            SetHaze(static_cast<const DdiCmdHaze&>(command));
            return DDI_RESULT_OK;
        case DDI_CMD_HAZE_RANGE:
            SetHazeRange(static_cast<const DdiCmdHazeRange&>(command));
            return DDI_RESULT_OK;
        case DDI_CMD_IME:
            if (m_window) CommandIme(static_cast<const DdiCmdIme&>(command));
            return DDI_RESULT_OK;
        case DDI_CMD_RESET:
            return Reset();
        case DDI_CMD_PRESENT:
            if (!m_window || CheckDevice()) return DDI_RESULT_OK;
            Present(static_cast<const DdiCmdPresent&>(command).skip);
            m_buffers.EndFrame();
            return DDI_RESULT_OK;
        case DDI_CMD_READ_BACK:
            // Without a picture the answer must not be one that the entry takes for success.
            return CheckTarget() ? u32{DDI_RESULT_UNSUPPORTED} : ReadBack(static_cast<const DdiCmdReadBack&>(command));
        case DDI_CMD_VALIDATE:
            return !m_window || Validate(static_cast<const DdiCmdValidate&>(command).pending) ? DDI_RESULT_OK
                                                                                              : DDI_RESULT_FAILED;
        case DDI_CMD_SET_RENDER_TARGET:
            if (const u32 result = CheckDevice()) return result;
            return m_targetResult = ChangeRenderTarget(static_cast<const DdiCmdSetRenderTarget&>(command));
        case DDI_CMD_VIEWPORT: {
            const auto& viewport = static_cast<const DdiCmdViewport&>(command);
            m_viewport = viewport.rect;
            if (const u32 result = CheckTarget()) return result;
            if (viewport.applyNow) ApplyViewport();
            return DDI_RESULT_OK;
        }
        case DDI_CMD_DRAW_BATCH:
            if (const u32 result = CheckTarget()) return result;
            return m_draw.Run(static_cast<const DdiCmdDrawBatch&>(command));
        case DDI_CMD_SET_MATERIAL:
        case DDI_CMD_DRAW_DYNASET:
        case DDI_CMD_DRAW_GEOSET:
            ASSERT_FAIL("Encountered draw command outside of draw batch");
        case DDI_CMD_DESTROY_RESOURCE:
            DestroyResource(static_cast<const DdiCmdDestroyResource&>(command));
            return DDI_RESULT_OK;
        case DDI_CMD_SET_LIGHT:
            SetLight(static_cast<const DdiCmdSetLight&>(command));
            return DDI_RESULT_OK;
        case DDI_CMD_VALIDATE_MATERIAL:
            if (const u32 result = CheckDevice()) return result;
            return m_shaders.Get(static_cast<const DdiCmdValidateMaterial&>(command).shader).empty()
                       ? DDI_RESULT_UNSUPPORTED
                       : DDI_RESULT_OK;
        case DDI_CMD_TEXTURE_UPDATE:
            if (!CheckDevice()) m_textures.Prepare(static_cast<const DdiCmdTextureUpdate&>(command));
            return DDI_RESULT_OK;
        case DDI_CMD_TEXTURE_UPDATE_RECT:
            if (CheckDevice())
                m_textures.Destroy(static_cast<const DdiCmdTextureUpdateRect&>(command).texture);
            else
                m_textures.UpdateRect(static_cast<const DdiCmdTextureUpdateRect&>(command));
            return DDI_RESULT_OK;
        default:
            return ExecuteOther(command);
    }
}

void CDdiContext::DestroyResource(const DdiCmdDestroyResource& command) {
    const u32 type = command.type;
    switch (type) {
        case DDI_ID_GEOSET:
            m_buffers.DestroyGeoset(command.resource);
            break;
        case DDI_ID_PERF_GRAPH:
            ExecuteOther(command);
            break;
        case DDI_ID_SHADER:
            m_shaders.Destroy(command.resource);
            break;
        case DDI_ID_TEXTURE:
            m_textures.Destroy(command.resource);
            break;
        default:
            ASSERT_SWITCH(type);
    }
}

void CDdiContext::SetHaze(const DdiCmdHaze& command) {
    const f32 start = command.start, end = command.end;
    m_haze.isOn = end != 0 && end >= start;
    if (!m_haze.isOn) return;
    m_haze.color = command.color;
    const f32 depth = std::max(end - start, end / 1024);  // also that of a wall has an end
    m_haze.params = {start, end, 1 / depth, end / depth};
}

void CDdiContext::SetHazeRange(const DdiCmdHazeRange& command) {
    const f32 near = command.nearDistance, far = command.farDistance, depth = far - near;
    m_haze.hasRange = depth > 0 && m_hasHazeRange;
    if (m_haze.hasRange) m_haze.range = {near, 1 / (2 * depth), 1 / depth, far / depth};
}

void CDdiContext::SetLight(const DdiCmdSetLight& command) {
    ASSERT(command.slot < arrsize(m_lights));
    const bool isPoint = command.type == GR_LIGHT_OMNI;
    const f32 range = std::min(command.range, 1e19f);
    DdiLight& light = m_lights[command.slot];
    light.type = command.type;
    light.vector = {command.vector.x, command.vector.y, command.vector.z, isPoint ? range / 32 : 0};
    light.color = {command.color[2], command.color[1], command.color[0], isPoint ? range : 0};
    light.ambient = {command.ambient[2], command.ambient[1], command.ambient[0], 0};
}

// ---- The target ----

u32 CDdiContext::CheckTarget() {
    const u32 result = CheckDevice();
    return result ? result : m_targetResult;
}

void CDdiContext::ResetTarget() {
    m_renderTarget = DDI_INVALID_ID;
    m_targetResult = DDI_RESULT_OK;
    m_hasDepth = true;
}

u32 CDdiContext::ChangeRenderTarget(const DdiCmdSetRenderTarget& command) {
    DdiTexture* target = nullptr;
    const DdiTexture* depth = nullptr;
    if (command.texture != DDI_INVALID_ID) {
        target = &m_textures.Get(command.texture);
        if (!target->IsRenderTarget() || target->format == GR_FORMAT_INTZ) return DDI_RESULT_UNSUPPORTED;
        if (!target->isMade) return DDI_RESULT_OUT_OF_VIDEO_MEMORY;
    }
    const bool hasDepth = !target || command.useDepth;
    if (hasDepth && command.depthTexture != DDI_INVALID_ID) {
        depth = &m_textures.Get(command.depthTexture);
        if (!depth->isMade) return DDI_RESULT_OUT_OF_VIDEO_MEMORY;
    }
    if (const u32 result = SetRenderTarget(target, depth, hasDepth)) return result;
    m_renderTarget = command.texture;
    m_hasDepth = hasDepth;
    if (target)
        SetViewport({}, {static_cast<i32>(target->dims.x), static_cast<i32>(target->dims.y)});
    else
        ApplyViewport();
    return DDI_RESULT_OK;
}

u32 CDdiContext::CopyBackBufferTo(u32 texture) {
    ASSERT(m_renderTarget == DDI_INVALID_ID);
    if (const u32 result = CheckDevice()) return result;
    const DdiTexture& target = m_textures.Get(texture);
    const bool fits = target.IsRenderTarget() && target.isMade && target.dims == m_backBufferDims;
    return fits ? CopyBackBuffer(target) : u32{DDI_RESULT_UNSUPPORTED};
}

Coord2u CDdiContext::GetTargetDims() const {
    const DdiTexture* target = m_renderTarget == DDI_INVALID_ID ? nullptr : m_textures.Find(m_renderTarget);
    return target ? target->dims : m_backBufferDims;
}

void CDdiContext::ApplyViewport() {
    const Coord2u dims = GetTargetDims();
    const auto pixels = [](f32 fraction, u32 side) {
        return static_cast<i32>(MathRoundToUnsigned(fraction * static_cast<f32>(side)));
    };
    const Coord2i corner = {pixels(m_viewport.left, dims.x), pixels(m_viewport.bottom, dims.y)};
    SetViewport(corner, {pixels(m_viewport.right, dims.x) - corner.x, pixels(m_viewport.top, dims.y) - corner.y});
}

// ---- What back ends need ----

void CDdiContext::ReadPicture(const DdiTexture& texture, u32 face, u32 level, void* bits, u32 pitch) const {
    if (texture.type == DDI_TEXTURE_CUBE)
        m_renderer.DdiTextureCubeBlt(texture.id, face, bits, texture.format, pitch, level);
    else
        m_renderer.DdiTextureBlt(texture.id, bits, texture.format, pitch, level);
}

u32 CDdiContext::GetConstId(const char* name, u32 rows) const {
    const u32 id = ShaderConstFind(name);
    return id == SHADER_CONST_BUILTINS ? id + m_renderer.GrMatConstRegister(name, rows) : id;
}

bool CDdiContext::FindVertexProgram(const ShaderPass& pass, const DdiProgramKey& key,
                                    const std::function<bool(const ShaderProgram&)>& take) const {
    if (pass.vertex) return take(*pass.vertex);
    for (u32 shading = key.shading;;) {
        const ShaderProgram program = ShaderGenVertexShader(shading, key.fvf, pass.texCoords, m_maxBones);
        if (!program.tokens.empty() && take(program)) return true;
        LogMsg(LOG_ERROR, "Failed to create vertex shader, reducing complexity.");
        if (!ShaderKeyReduce(&shading)) return false;
    }
}

// ---- Settings ----

u32 CDdiContext::GetMode() const {
    u32 mode = GR_MODE_WINDOWED;
    m_renderer.DdiGetDeviceMode(m_deviceId, &mode);
    return mode;
}

u32 CDdiContext::GetMetric(u32 metric, u32 missing) const {
    u32 value = missing;
    m_renderer.DdiGetDeviceMetric(m_deviceId, metric, &value);
    return value;
}

void CDdiContext::WriteMetric(u32 metric, u32 value) {
    for (u32 mode = 0; mode < GR_MODES; ++mode)
        m_renderer.DdiSetDeviceMetric(m_deviceId, mode, metric, value, false);
}

// False when there is no device for them.
bool CDdiContext::Validate(u32 pending) {
    constexpr u32 DEVICE = GR_PENDING_COLOR_BITS | GR_PENDING_FORCE_RESET | GR_PENDING_DIALOG_MODE | PENDING_LOST |
                           GR_PENDING_ANTIALIAS | 0x200 | GR_PENDING_REFRESH | GR_PENDING_SIZE;
    if (!m_window) return false;
    pending |= std::exchange(m_laterPending, 0);
    ASSERT(!m_isUpdating);
    m_isUpdating = true;
    const u32 mode = GetMode();
    if (pending & GR_PENDING_TITLE) m_window->SetTitle(m_renderer.DdiGetDeviceTitle(m_deviceId));
    bool isMade = true;
    if (pending & DEVICE && !m_window->IsMinimized()) {
        // Until it is shown it fills the first display, and only its place can tell which one is meant. There it has to
        // fill it, too: one without a frame isn't resized where no window manager does it.
        if (PlatWindow* window = m_window->GetHandle(); mode == GR_MODE_WINDOWED && !PlatWindowIsShown(window)) {
            PlatWindowSetRect(window, GetWantedRect(m_window->GetClientArea()));
            PlatWindowSetRect(window, PlatDisplayGetWorkRect(window));
        }
        m_window->ApplyMode(mode, GetMetric(GR_METRIC_BORDERLESS, WINDOW_STYLE_FRAMED));
        const Coord2u fullScreen = mode == GR_MODE_FULL_SCREEN ? GetFullScreenDims() : Coord2u{};
        m_window->SetFullscreenSize(fullScreen.x, fullScreen.y);
        PlaceWindow(mode);
        m_window->Show();
        isMade = MakeDevice(mode);
        if (isMade) {
            m_renderer.DdiSetDeviceMetric(m_deviceId, mode, GR_METRIC_WIDTH, m_backBufferDims.x, false);
            m_renderer.DdiSetDeviceMetric(m_deviceId, mode, GR_METRIC_HEIGHT, m_backBufferDims.y, false);
        }
    } else if (pending & GR_PENDING_WINDOW_POSITION) {
        PlaceWindow(mode);
    }
    if (isMade) {
        if (pending & (GR_PENDING_SIZE | PENDING_LOST)) ApplyCursor();
        ApplySettings(pending);
        if (pending & (GR_PENDING_TRILINEAR | GR_PENDING_ANISOTROPIC | GR_PENDING_SHADER_QUALITY)) {
            m_settings.isTrilinear = GetMetric(GR_METRIC_TRILINEAR, 0) && m_caps & GR_CAPS_TRILINEAR;
            m_settings.isAllAnisotropic = GetMetric(GR_METRIC_ANISOTROPIC, 0) == 1;
            m_settings.quality = static_cast<i32>(GetMetric(GR_METRIC_SHADER_QUALITY, 3));
            m_shaders.DestroyAll();  // they were made by the old settings
        }
    }
    m_isUpdating = false;
    return isMade;
}

// ---- The window ----

bool CDdiContext::CreateWindow() {
    m_window = Win32WindowCreate(m_renderer.DdiGetDeviceTitle(m_deviceId), OnWindowEvent, this);
    return m_window;
}

void CDdiContext::DestroyWindow() {
    if (m_window) m_window->Destroy();
    ASSERT(!m_window);
}

void CDdiContext::OnWindowEvent(const WindowEvent& event, void* param) {
    CDdiContext* context = static_cast<CDdiContext*>(param);
    switch (event.kind) {
        case WINDOW_EVENT_DESTROYED:
            context->m_window = nullptr;
            break;
        case WINDOW_EVENT_MOVED:
        case WINDOW_EVENT_SIZED:
            if (!context->m_isUpdating) context->OnWindowMoved(event);
            break;
        case WINDOW_EVENT_DISPLAY_CHANGED:
            context->OnDisplayChanged();
            break;
        case WINDOW_EVENT_ENTER_FULL_SCREEN:
        case WINDOW_EVENT_LEAVE_FULL_SCREEN:
        case WINDOW_EVENT_TAB:
        case WINDOW_EVENT_SYSTEM_CHAR:
            context->OnUserRequest(event);
            break;
        default:
            break;
    }
}

void CDdiContext::OnWindowMoved(const WindowEvent& event) {
    const u32 mode = GetMode();
    const auto tell = [&](u32 metric, i32 value, bool forces = false) {
        const u32 next = static_cast<u32>(value);
        if (forces || GetMetric(metric, ~next) != next)
            m_renderer.DdiSetDeviceMetric(m_deviceId, mode, metric, next, true);
    };
    if (event.kind == WINDOW_EVENT_SIZED) {
        tell(GR_METRIC_WIDTH, event.a);
        tell(GR_METRIC_HEIGHT, event.b);
    } else if (!event.window->IsMinimized()) {
        tell(GR_METRIC_WINDOW_X, event.a);
        tell(GR_METRIC_WINDOW_Y, event.b);
        // Another display may belong to another card, or count its colours in another way.
        if (mode == GR_MODE_WINDOWED && event.window->GetMonitor() != m_monitor)
            tell(GR_METRIC_WIDTH, static_cast<i32>(GetMetric(GR_METRIC_WIDTH, event.window->GetClientArea().Width())),
                 true);
    }
}

void CDdiContext::OnDisplayChanged() {
    constexpr u32 CHANGES = GR_PENDING_COLOR_BITS | GR_PENDING_FORCE_RESET | GR_PENDING_SIZE;
    if (GetMode() != GR_MODE_WINDOWED) return;
    if (m_isUpdating)
        m_laterPending = CHANGES;
    else
        Validate(CHANGES);
}

Rect4i CDdiContext::GetWantedRect(Rect4i rect) const {
    const i32 width = static_cast<i32>(GetMetric(GR_METRIC_WIDTH, rect.Width()));
    const i32 height = static_cast<i32>(GetMetric(GR_METRIC_HEIGHT, rect.Height()));
    rect.left = static_cast<i32>(GetMetric(GR_METRIC_WINDOW_X, rect.left));
    rect.top = static_cast<i32>(GetMetric(GR_METRIC_WINDOW_Y, rect.top));
    rect.right = rect.left + std::max(width, 1);
    rect.bottom = rect.top + std::max(height, 1);
    return rect;
}

// To where the settings want it, as far as the display allows. A full screen has the size of its display.
void CDdiContext::PlaceWindow(u32 mode) {
    if (mode == GR_MODE_HIDDEN) return;
    Rect4i rect = m_window->GetClientArea();
    if (mode == GR_MODE_WINDOWED) rect = m_window->FitRectToMonitor(GetWantedRect(rect));
    const auto store = [&](u32 metric, i32 value) {
        m_renderer.DdiSetDeviceMetric(m_deviceId, mode, metric, value, false);
    };
    store(GR_METRIC_WINDOW_X, rect.left);
    store(GR_METRIC_WINDOW_Y, rect.top);
    store(GR_METRIC_WIDTH, rect.Width());
    store(GR_METRIC_HEIGHT, rect.Height());
    m_window->Place(rect);
    m_monitor = m_window->GetMonitor();
}

void CDdiContext::ApplyCursor() {
    if (!m_window) return;
    constexpr u32 SIDE = 32;
    Coord2u dims;
    u32 levels, flags;
    if (m_cursorTexture != DDI_INVALID_ID) m_renderer.DdiTextureGetInfo(m_cursorTexture, &dims, &levels, &flags);
    if (!dims.x || dims.x > SIDE || dims.y > SIDE) {
        m_window->ClearCursor();
        return;
    }
    u8 alpha[SIDE * SIDE] = {};
    GrColor colors[SIDE * SIDE] = {};
    m_renderer.DdiTextureBlt(m_cursorTexture, alpha, GR_FORMAT_A8, SIDE, 0);
    m_renderer.DdiTextureBlt(m_cursorTexture, colors, GR_FORMAT_ARGB8888, SIDE * sizeof(GrColor), 0);
    m_window->SetCursorImage(GR_FORMAT_ARGB8888, colors, alpha, m_cursorHotSpot);
}

#pragma once
#include <functional>
#include <memory>
#include <thread>
#include <vector>

#include "Graphics/Ddi/DdiBufferInternal.h"
#include "Graphics/Ddi/DdiDrawInternal.h"
#include "Graphics/Ddi/DdiShaderInternal.h"
#include "Graphics/Ddi/DdiTextureInternal.h"
#include "Graphics/GrDevice.h"
#include "Graphics/Window/Win32Window.h"

// What the real back ends have in common: they execute the records of the renderer, keep the settings that come with
// them, and prepare everything that is drawn. A back end derives a context from this one and brings the operations
// that reach its library; they are called only for what has changed.
//
//   static CDdiBackEnd s_backEnd(CreateContext, AdapterInfo, ModeInfo);
//   u32 MyDdiExecute(u32 deviceId, u32 bytes, const GrCommand* commands) {
//       return s_backEnd.Execute(deviceId, bytes, commands);
//   }
//   static const DdiRegister s_register(GR_INTERFACE_..., MyDdiExecute);

struct DdiHaze {
    bool isOn = false;
    GrColor color = 0;
    Coord4f params;  // start, end, 1 / (end - start), end / (end - start)
    bool hasRange = false;
    Coord4f range;  // near, 1 / 2 (far - near), 1 / (far - near), far / (far - near)
};

struct DdiLight {
    u32 type = GR_LIGHT_DIRECTIONAL;
    Coord4f vector;  // direction, or position with range / 32
    Coord4f color;   // of a point light with its range
    Coord4f ambient;
};

class CDdiContext {
public:
    CDdiContext(u32 deviceId, const GrDdiCallbacks& renderer) : m_deviceId(deviceId), m_renderer(renderer) {}
    virtual ~CDdiContext() = default;
    CDdiContext(const CDdiContext&) = delete;
    CDdiContext& operator=(const CDdiContext&) = delete;

    u32 Execute(const GrCommand& command);  // EDdiResult

    // ---- The device ----
    virtual u32 Create(u32 adapter) = 0;
    virtual void Destroy() = 0;  // also after a failed Create
    // Asked before every record that draws; may bring back a device that was lost.
    virtual u32 CheckDevice() = 0;
    // For the window as it is now. False: the settings stay as wanted, and the renderer comes back with them.
    virtual bool MakeDevice(u32 mode) = 0;
    virtual void ApplySettings(u32) {}  // those that only this back end has, by EGrPending
    virtual u32 Reset() = 0;
    virtual Coord2u GetFullScreenDims() { return {}; }  // 0, 0: the display keeps its mode
    virtual void Clear(u32 flags, GrColor color) = 0;   // EGrClear; within the viewport
    virtual void Present(bool skip) = 0;
    virtual u32 ReadBack(const DdiCmdReadBack& command) = 0;
    virtual u32 CopyBackBuffer(const DdiTexture& target) = 0;  // of the same size
    // Null: the back buffer. `depth` may be null, too.
    virtual u32 SetRenderTarget(DdiTexture* target, const DdiTexture* depth, bool hasDepth) = 0;
    virtual void SetViewport(const Coord2i& corner, const Coord2i& dims) = 0;  // pixels from the lower left corner
    virtual void OnUserRequest(const WindowEvent&) {}        // full screen, or a key for a performance overlay
    virtual u32 ExecuteOther(const GrCommand& command) = 0;  // records that only one back end knows

    // ---- Textures ----
    virtual u32 GetTextureFormats(const DdiTexture& texture) const = 0;  // a bit for each EGrFormat
    virtual std::unique_ptr<DdiTexture> NewTexture() = 0;
    virtual bool MakeTexture(DdiTexture& texture) = 0;  // with its picture; false when there is no room
    virtual void MakePlaceholder(DdiTexture&) {}        // the device has none of the texture's formats
    virtual void UpdateTexture(DdiTexture& texture, const Rect4i& rect) = 0;
    virtual void UseTexture(DdiTexture&) {}                      // in this frame
    virtual void SetTexture(u32 unit, DdiTexture* texture) = 0;  // null: none

    // ---- Geometry and shaders ----
    virtual std::unique_ptr<CDdiBuffer> MakeBuffer(EDdiBuffer kind, u32 bytes, bool isPerFrame) = 0;  // null: no room
    virtual std::unique_ptr<CDdiPass> MakePass(ShaderPass pass) { return std::make_unique<CDdiPass>(std::move(pass)); }
    virtual CDdiProgram* MakeProgram(CDdiPass& pass, const DdiProgramKey& key) = 0;  // null: the device refuses

    // ---- Drawing ----
    virtual u32 BeginBatch(GrColor) { return DDI_RESULT_OK; }
    virtual void EndBatch() {}
    virtual void ApplyPass(CDdiPass& pass) = 0;
    virtual void ApplyProgram(CDdiProgram& program) = 0;
    virtual void SendConst(const DdiProgramConst& constant, const Coord4f* values, u32 rows) = 0;
    virtual void SetColorWrites(EDdiColorWrites writes) = 0;
    virtual void SetDepth(const DdiDepth& depth) = 0;
    virtual void Draw(const DdiGeometry& geometry, u32 drawFlags) = 0;  // GR_MATERIAL_DRAW_MASK

    const u32 m_deviceId;
    const GrDdiCallbacks m_renderer;
    Win32Window* m_window = nullptr;  // null once it is destroyed

    // Set by the back end.
    u32 m_caps = 0;  // EGrCaps
    Coord2u m_backBufferDims;
    bool m_depthFromMinusOne = false;  // the depth of clip space starts at -1, not at 0
    Coord2f m_clipShift;               // added to positions on the screen, which runs from -1 to 1
    u32 m_maxBones = 0;                // transform groups that a vertex program has room for
    ShaderSettings m_settings;
    u32 m_shadingFlags = 0;  // a back end's own: programs made without them aren't used with them
    bool m_hasHazeRange = true;

    // Set by records.
    DdiHaze m_haze;
    DdiLight m_lights[DDI_LIGHT_SLOTS];
    std::vector<Coord4f> m_clipPlanes;
    u32 m_renderTarget = DDI_INVALID_ID;  // texture; the back buffer when invalid
    bool m_hasDepth = true;               // the target
    f32 m_textureUsage = 0;               // of the material whose textures are set (DdiCmdSetMaterial)

    CDdiTextures m_textures{*this};
    CDdiBuffers m_buffers{*this};
    CDdiShaders m_shaders{*this};
    CDdiDraw m_draw{*this};

protected:
    static constexpr u32 PENDING_LOST = 0x80;  // beside EGrPending: the device has to come back

    u32 GetMode() const;  // EGrMode
    u32 GetMetric(u32 metric, u32 missing) const;
    void WriteMetric(u32 metric, u32 value);  // for all modes
    bool Validate(u32 pending);               // EGrPending
    bool CreateWindow();
    void DestroyWindow();
    void ApplyViewport();
    void ResetTarget();  // of a new device: the back buffer
    Coord2u GetTargetDims() const;
    void ReadPicture(const DdiTexture& texture, u32 face, u32 level, void* bits, u32 pitch) const;
    u32 GetConstId(const char* name, u32 rows) const;  // EShaderConst
    // The vertex program of a pass, or else generated ones, each simpler than the one before, until `take` takes one.
    bool FindVertexProgram(const ShaderPass& pass, const DdiProgramKey& key,
                           const std::function<bool(const ShaderProgram&)>& take) const;

    bool m_isUpdating = false;  // the window is being changed: what it reports isn't the user's doing

private:
    u32 CheckTarget();
    u32 ChangeRenderTarget(const DdiCmdSetRenderTarget& command);
    u32 CopyBackBufferTo(u32 texture);
    Rect4i GetWantedRect(Rect4i rect) const;  // of the window; what the settings leave open stays
    void PlaceWindow(u32 mode);
    void ApplyCursor();
    static void OnWindowEvent(const WindowEvent& event, void* param);
    void OnWindowMoved(const WindowEvent& event);
    void OnDisplayChanged();
    void SetHaze(const DdiCmdHaze& command);
    void SetHazeRange(const DdiCmdHazeRange& command);
    void SetLight(const DdiCmdSetLight& command);
    void DestroyResource(const DdiCmdDestroyResource& command);

    u32 m_targetResult = DDI_RESULT_OK;  // of a target that was refused: nothing is drawn until there is another one
    u32 m_cursorTexture = DDI_INVALID_ID;
    Coord2u m_cursorHotSpot;
    Rect4f m_viewport = {0, 0, 1, 1};
    u32 m_monitor = 0;       // that the device was made for
    u32 m_laterPending = 0;  // came while settings were being applied
};

// The entry of a back end: finds the context of a device and walks the records. One thread at a time owns the back
// end, from its first call until it has no device left.
class CDdiBackEnd {
public:
    using CreateContext = std::unique_ptr<CDdiContext> (*)(u32 deviceId, const GrDdiCallbacks& renderer);
    using AdapterInfo = u32 (*)(const DdiCmdAdapterInfo& command);
    using ModeInfo = u32 (*)(const DdiCmdModeInfo& command);

    CDdiBackEnd(CreateContext createContext, AdapterInfo adapterInfo, ModeInfo modeInfo)
        : m_createContext(createContext), m_adapterInfo(adapterInfo), m_modeInfo(modeInfo) {}
    u32 Execute(u32 deviceId, u32 bytes, const GrCommand* commands);

private:
    u32 Dispatch(u32 deviceId, const GrCommand& command);

    const CreateContext m_createContext;
    const AdapterInfo m_adapterInfo;
    const ModeInfo m_modeInfo;
    std::thread::id m_owner;
    std::vector<std::unique_ptr<CDdiContext>> m_contexts;  // by device id
};

#pragma once
#include <array>
#include <map>
#include <string>
#include <vector>

#include "Platform/PlatD3d9.h"

// In place of Direct3D 9 as long as it lives. It draws nothing: it keeps the bytes of surfaces, textures and buffers,
// the states that were set last and the names of the calls. Every call succeeds unless the test says otherwise.

class CD3d9Double final : public IPlatD3d9 {
public:
    CD3d9Double();
    ~CD3d9Double();
    CD3d9Double(const CD3d9Double&) = delete;
    CD3d9Double& operator=(const CD3d9Double&) = delete;

    // The next `times` calls of that name ("Present") have this result.
    void Answer(const char* call, EPlatD3dResult result, u32 times = 1);
    u32 Count(const char* call) const;  // since m_calls was cleared
    EPlatD3dResult Call(const char* name);

    // What the system has.
    PlatD3dIdentifier m_identifier = {"Test card", 0x10DE, 0x0091, u64{8} << 48};
    PlatD3dCaps m_caps;
    std::vector<PlatD3dMode> m_modes = {{1024, 768, 60}, {1280, 1024, 75}};
    u32 m_adapterCount = 1;
    u64 m_dedicatedMemory = 256 << 20, m_sharedMemory = 0;
    bool m_hasDxgi = true;
    u32 m_freeVideoMemory = 0;
    std::vector<u32> m_samples = {2, 4};  // that it offers
    u32 m_qualities = 0;
    std::vector<EPlatD3dFormat> m_missingFormats;

    // What the device was told.
    struct DrawCall {
        bool isIndexed, isFromMemory;
        EPlatD3dPrimitive primitive;
        u32 first, primitives;
        std::vector<u8> vertices;  // of a draw from memory
        std::map<u32, u32> renderStates = {};
        std::array<std::map<u32, u32>, 8> stageStates = {};
        std::vector<u32> vertexShader = {}, pixelShader = {};  // tokens
        IPlatD3dDevice::Texture texture = {};                  // of the first stage
    };
    std::vector<std::string> m_calls;
    std::vector<DrawCall> m_draws;
    PlatD3dPresent m_present;
    u32 m_processing = 0;
    std::map<u32, u32> m_renderStates, m_samplerStates[8];
    std::array<std::map<u32, u32>, 8> m_stageStates;
    IPlatD3dDevice::Texture m_textures[8];
    std::vector<u32> m_vertexShader, m_pixelShader;
    std::vector<PlatD3dElement> m_declaration;
    u32 m_fvf = 0;
    Coord4f m_vertexConsts[256], m_pixelConsts[256];
    PlatD3dViewport m_viewport = {};
    PlatD3dGamma m_gamma = {};
    std::vector<u32> m_lods;  // every one that was set

    u32 GetAdapterCount() override { return m_adapterCount; }
    EPlatD3dResult GetIdentifier(u32 adapter, PlatD3dIdentifier* identifier) override;
    EPlatD3dResult GetDisplayMode(u32 adapter, PlatD3dMode* mode) override;
    u32 GetModeCount(u32 adapter, EPlatD3dFormat format) override;
    EPlatD3dResult GetMode(u32 adapter, EPlatD3dFormat format, u32 index, PlatD3dMode* mode) override;
    EPlatD3dResult GetCaps(u32 adapter, PlatD3dCaps* caps) override;
    EPlatD3dResult CheckFormat(u32 adapter, EPlatD3dFormat display, u32 usage, EPlatD3dFormat format) override;
    EPlatD3dResult CheckDepthMatch(u32 adapter, EPlatD3dFormat display, EPlatD3dFormat target,
                                   EPlatD3dFormat depth) override;
    EPlatD3dResult CheckSamples(u32 adapter, EPlatD3dFormat format, u32 samples, u32* qualities) override;
    EPlatD3dResult CreateDevice(u32 adapter, u32 processing, const PlatD3dPresent& params,
                                std::unique_ptr<IPlatD3dDevice>* device) override;
    bool GetMemory(u32 adapter, PlatD3dMemory* memory) override;
    u32 GetFreeVideoMemory() override { return m_freeVideoMemory; }

private:
    struct Answered {
        EPlatD3dResult result;
        u32 times;
    };
    std::map<std::string, Answered> m_answers;
};

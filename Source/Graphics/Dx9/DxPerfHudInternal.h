#pragma once
#include <array>
#include <memory>
#include <string>
#include <vector>

#include "Graphics/Ddi.h"
#include "Platform/PlatD3d9.h"

// Graphs of what a frame costs, drawn over the picture, one at a time. Tab shows the next one; digits and letters typed
// with Alt flip its toggles.

class CDxPerfHud {
public:
    CDxPerfHud(u32 deviceId, const GrDdiCallbacks& renderer, IPlatD3dDevice& device)
        : m_deviceId(deviceId), m_renderer(renderer), m_device(device) {}

    void Enable(bool on) { m_isEnabled = on; }
    void AddSample(const DdiCmdPerfGraph& command);
    void DestroyGraph(u32 id);
    void OnTab(bool backwards);
    void OnChar(u32 character);
    void Draw(const Coord2u& dims);  // of the back buffer; inside a scene

private:
    struct Vertex {
        f32 x, y, z, rhw;
        GrColor color;
    };
    struct TextVertex {
        Vertex vertex;
        f32 u, v;
    };
    struct Text {  // lines of 16 pixels, one under the other
        IPlatD3dDevice::Texture texture;
        f32 height = 0;
        std::vector<TextVertex> quads;
    };
    enum EText { TITLES, VALUES, LINES, TOGGLES, TEXTS };
    struct Graph {
        u32 id;
        f32 minimum, maximum;
        std::vector<GrColor> colors;
        u32 toggleCount, toggles;
        Coord2u dims;  // of the back buffer that it was laid out for
        bool isDirty = true;
        Rect4f rect;
        std::vector<std::vector<Vertex>> samples;  // by line
        u32 next = 0;                              // sample to write: the curves sweep from left to right
        std::vector<Vertex> frame;                 // pairs of points
        std::array<Text, TEXTS> texts;
    };

    std::unique_ptr<Graph> MakeGraph(u32 id);
    Text MakeText(const std::vector<std::u16string>& lines);
    void Layout(Graph* graph, const Coord2u& dims);
    static void AddLine(Graph* graph, f32 x, f32 y, f32 x2, f32 y2, GrColor color);
    static void AddBox(Graph* graph, const Rect4f& rect);
    static void AddText(Text* text, u32 line, f32 x, f32 y, GrColor color);
    Graph* GetCurrent() { return m_current < m_graphs.size() ? m_graphs[m_current].get() : nullptr; }

    const u32 m_deviceId;
    const GrDdiCallbacks& m_renderer;
    IPlatD3dDevice& m_device;
    bool m_isEnabled = true;
    u32 m_current = 0;                             // 0: none
    std::vector<std::unique_ptr<Graph>> m_graphs;  // by id, with gaps
};

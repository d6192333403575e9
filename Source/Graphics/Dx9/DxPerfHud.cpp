/*
 * Keeps performance graphs by id and draws the current one over the picture as lines and textured
 * text. AddSample creates a graph on its first command and writes each value as a screen height
 * into a ring of points. Draw picks a graph, has Layout rebuild its points and quads when its
 * toggles or the picture's size have changed, and sends them. The text textures are made once, in
 * MakeGraph, and Layout only places rows of them. A graph takes no samples until Draw has laid it
 * out once.
 */
#include "Graphics/Dx9/DxPerfHudInternal.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "Base/Str.h"
#include "Platform/PlatText.h"

namespace {

constexpr u32 LINE = 16, TEXT_WIDTH = 128;
constexpr f32 TOGGLE = 20;
constexpr u32 STEPS = 10;  // of the scale
constexpr GrColor WHITE = 0xFFFFFFFF, GREY = 0xFF7F7F7F, OFF = 0xFFC0C0C0;

template <class T>
std::vector<std::u16string> ToStrings(const T* texts, u32 count) {
    return {texts, texts + count};
}

}  // namespace

// ---- Graphs ----

// White, with the letters in the alpha. Without a texture the text is left out.
CDxPerfHud::Text CDxPerfHud::MakeText(const std::vector<std::u16string>& lines) {
    Text text;
    if (lines.empty()) return text;
    // Rounded up to a power of two: 3 lines take 48 pixels and get a texture 64 high. AddText
    // divides by this height, not by the used part.
    const u32 height = std::bit_ceil(static_cast<u32>(lines.size()) * LINE);
    text.height = static_cast<f32>(height);
    if (m_device.CreateTexture({TEXT_WIDTH, height, 1, 0, PLAT_D3D_FORMAT_A8R8G8B8, PLAT_D3D_POOL_MANAGED},
                               &text.texture) != PLAT_D3D_OK)
        return text;
    std::vector<GrColor> pixels(TEXT_WIDTH * height);
    const PlatTextImage image = {reinterpret_cast<u8*>(pixels.data()), TEXT_WIDTH, height, TEXT_WIDTH * 4, 4};
    PlatFont* font = PlatFontCreate({.height = LINE, .face = "Verdana"});
    for (u32 i = 0; i < lines.size(); ++i)
        PlatTextDraw(font, image, {0, static_cast<i32>(i * LINE)},
                     {0, 0, static_cast<i32>(TEXT_WIDTH), static_cast<i32>(height)}, 0xFFFFFF, lines[i]);
    PlatFontDestroy(font);
    const IPlatD3dDevice::Surface surface = text.texture->GetSurface(0, 0);
    PlatD3dBits lock;
    if (surface->Lock(0, &lock) != PLAT_D3D_OK) return text;
    // The text was drawn white on zeroed pixels, so the lowest byte holds a letter's coverage. The
    // shift moves it to the alpha: 0x00808080 becomes 0x80FFFFFF. Rows step by the lock's pitch,
    // which may exceed 128 pixels.
    for (u32 y = 0; y < height; ++y)
        for (u32 x = 0; x < TEXT_WIDTH; ++x)
            reinterpret_cast<GrColor*>(lock.bits + y * lock.pitch)[x] = pixels[y * TEXT_WIDTH + x] << 8 | 0xFFFFFF;
    surface->Unlock();
    return text;
}

// Null for a graph without lines.
std::unique_ptr<CDxPerfHud::Graph> CDxPerfHud::MakeGraph(u32 id) {
    DdiPerfGraphInfo info = {};
    m_renderer.DdiPerfGraphGetInfo(id, &info);
    if (!info.lineCount) return nullptr;
    auto graph = std::make_unique<Graph>();
    graph->id = id;
    graph->minimum = info.minimum;
    graph->maximum = info.maximum;
    graph->colors.assign(info.lineColors, info.lineColors + info.lineCount);
    graph->samples.resize(info.lineCount);
    graph->toggleCount = info.toggleCount;
    graph->toggles = info.toggleMask;
    graph->texts[TITLES] = MakeText({info.name, u"Legend", u"Toggles"});
    graph->texts[LINES] = MakeText(ToStrings(info.lineNames, info.lineCount));
    graph->texts[TOGGLES] = MakeText(ToStrings(info.toggleNames, info.toggleCount));
    const f32 range = info.maximum - info.minimum;
    std::vector<std::u16string> values;
    for (u32 i = 1; i <= STEPS; ++i) {
        char16_t value[LINE];
        // Decimals are dropped when the range is a multiple of 10: from a minimum of 0, a range of
        // 60 gives 6, 12 and so on, a range of 1 gives 0.10, 0.20.
        StrPrintf(value, arrsize(value), std::fmod(range, 10.0f) < 0.01f ? u"%0.0f" : u"%0.2f",
                  info.minimum + range * static_cast<f32>(i) / STEPS);
        values.push_back(value);
    }
    graph->texts[VALUES] = MakeText(values);
    m_renderer.DdiIdSetPresent(m_deviceId, DDI_ID_PERF_GRAPH, id);
    return graph;
}

// Values become screen heights at once, so the stored points fit only the current layout. In a
// range of 0 to 50, 12.5 becomes 0.25 and lands three quarters of the way down the box; values
// outside stick to its edges.
void CDxPerfHud::AddSample(const DdiCmdPerfGraph& command) {
    if (m_graphs.size() <= command.graph) m_graphs.resize(command.graph + 1);
    std::unique_ptr<Graph>& graph = m_graphs[command.graph];
    if (!graph) graph = MakeGraph(command.graph);
    if (!graph || graph->samples[0].empty()) return;  // not laid out yet
    for (u32 line = 0; line < graph->samples.size(); ++line) {
        const f32 value = (command.Samples()[line] - graph->minimum) / (graph->maximum - graph->minimum);
        graph->samples[line][graph->next].y =
            graph->rect.top + (graph->rect.bottom - graph->rect.top) * (1 - std::clamp(value, 0.0f, 1.0f));
    }
    // Layout gives all curves the same length, so one index serves them all and wraps to the left
    // edge.
    graph->next = (graph->next + 1) % static_cast<u32>(graph->samples[0].size());
}

void CDxPerfHud::DestroyGraph(u32 id) {
    if (id >= m_graphs.size() || !m_graphs[id]) return;
    // The slot stays as a gap, because the index is the id. If no graph is left, OnTab ends where
    // it began and GetCurrent returns null.
    m_graphs[id].reset();
    if (id == m_current) OnTab(false);
}

// ---- Keys ----

void CDxPerfHud::OnTab(bool backwards) {
    const u32 count = static_cast<u32>(m_graphs.size());
    for (u32 i = 0; i < count; ++i) {
        // Adding count - 1 steps back without going below zero: with 4 slots, 0 goes to 3. After
        // count steps it is back at the start, so a single graph stays current.
        m_current = (m_current + (backwards ? count - 1 : 1)) % count;
        if (m_graphs[m_current]) return;
    }
}

void CDxPerfHud::OnChar(u32 character) {
    Graph* graph = GetCurrent();
    const bool isDigit = character >= '0' && character <= '9', isLetter = character >= 'a' && character <= 'z';
    if (!graph || !(isDigit || isLetter)) return;
    // Digits are bits 0 to 9 and 'a' is 10. The remainder keeps the shift below 32, so 'w', number
    // 32, flips bit 0 again; Layout reads the bits by the same rule.
    graph->toggles ^= 1u << (isDigit ? character - '0' : character - 'a' + 10) % 32;
    graph->isDirty = true;
    m_renderer.DdiPerfGraphSetToggles(graph->id, graph->toggles);
}

// ---- Layout ----

void CDxPerfHud::AddLine(Graph* graph, f32 x, f32 y, f32 x2, f32 y2, GrColor color) {
    graph->frame.push_back({x, y, 0, 1, color});
    graph->frame.push_back({x2, y2, 0, 1, color});
}

void CDxPerfHud::AddBox(Graph* graph, const Rect4f& rect) {
    AddLine(graph, rect.left, rect.top, rect.right, rect.top, WHITE);
    AddLine(graph, rect.right, rect.top, rect.right, rect.bottom, WHITE);
    AddLine(graph, rect.right, rect.bottom, rect.left, rect.bottom, WHITE);
    AddLine(graph, rect.left, rect.bottom, rect.left, rect.top, WHITE);
}

void CDxPerfHud::AddText(Text* text, u32 line, f32 x, f32 y, GrColor color) {
    const f32 top = static_cast<f32>(line * LINE) / text->height,
              bottom = static_cast<f32>((line + 1) * LINE) / text->height;
    const auto corner = [&](bool right, bool low) {
        return TextVertex{
            {x + (right ? TEXT_WIDTH : 0), y + (low ? LINE : 0), 0, 1, color}, right ? 1.0f : 0.0f, low ? bottom : top};
    };
    for (const TextVertex& vertex : {corner(false, false), corner(true, false), corner(false, true),
                                     corner(false, true), corner(true, false), corner(true, true)})
        text->quads.push_back(vertex);
}

// Builds what Draw sends. A picture of 640 by 480 gets a box from 4 to 452 across and 96 to 384
// down; the 188 pixels on the right hold the scale and the legend.
void CDxPerfHud::Layout(Graph* graph, const Coord2u& dims) {
    constexpr f32 MARGIN = 4, STEP = 2;
    const f32 width = static_cast<f32>(dims.x);
    const u32 height = dims.y * 60 / 100;
    Rect4f& rect = graph->rect;
    rect.left = MARGIN;
    rect.right = width - 188;
    rect.top = static_cast<f32>((dims.y - height) / 2);
    rect.bottom = rect.top + static_cast<f32>(height);
    // The points depend on the box, so a new size drops the recorded curves and restarts them at
    // the minimum. A flipped toggle alone keeps them.
    if (graph->dims != dims) {
        // At 640 this is 224 points, the last at x 450. Narrow pictures still get one: the
        // subtraction would wrap below 192, and AddSample needs a point to write to.
        const u32 count = dims.x > 194 ? (dims.x - 192) / 2 : 1;
        for (u32 line = 0; line < graph->samples.size(); ++line) {
            graph->samples[line].clear();
            for (u32 i = 0; i < count; ++i)
                graph->samples[line].push_back(
                    {MARGIN + STEP * static_cast<f32>(i), rect.bottom, 0, 1, graph->colors[line]});
        }
        graph->next = 0;
    }
    graph->dims = dims;
    graph->isDirty = false;
    graph->frame.clear();
    for (Text& text : graph->texts)
        text.quads.clear();
    auto& [titles, values, lines, toggles] = graph->texts;

    AddBox(graph, rect);
    AddText(&titles, 0, rect.left + 1, rect.top - LINE, WHITE);
    // Step 1 is row 0 of the values, step 10 is row 9. Half a line centres each on its height;
    // step 10 lies on the box's top edge and needs no grid line.
    for (u32 i = 1; i <= STEPS; ++i) {
        const f32 y = rect.bottom - (rect.bottom - rect.top) * static_cast<f32>(i) / STEPS;
        if (i < STEPS) AddLine(graph, rect.left, y, rect.right, y, GREY);
        AddText(&values, i - 1, rect.right + 2, y - LINE / 2, WHITE);
    }

    const u32 lineCount = static_cast<u32>(graph->colors.size());
    Rect4f box = rect;
    box.left = width - 124;
    box.right = box.left + 120;
    box.bottom = box.top + static_cast<f32>(LINE * lineCount);
    AddBox(graph, box);
    AddText(&titles, 1, box.left + 1, box.top - LINE, WHITE);
    for (u32 i = 0; i < lineCount; ++i)
        AddText(&lines, i, box.left + 2, box.top + static_cast<f32>(LINE * i), graph->colors[i]);

    if (!graph->toggleCount) return;
    box.top = box.bottom + LINE + 4;
    box.bottom = box.top + TOGGLE * static_cast<f32>(graph->toggleCount);
    AddBox(graph, box);
    AddText(&titles, 2, box.left + 1, box.top - LINE, WHITE);
    for (u32 i = 0; i < graph->toggleCount; ++i) {
        const bool isOn = graph->toggles >> i % 32 & 1;
        Rect4f check = box;
        check.left = box.left + 2;
        check.right = check.left + LINE;
        check.top = box.top + 2 + TOGGLE * static_cast<f32>(i);
        check.bottom = check.top + LINE;
        AddBox(graph, check);
        if (isOn) {
            AddLine(graph, check.left, check.top, check.right, check.bottom, WHITE);
            AddLine(graph, check.right, check.top, check.left, check.bottom, WHITE);
        }
        AddText(&toggles, i, box.left + TOGGLE, check.top, isOn ? WHITE : OFF);
    }
}

void CDxPerfHud::Draw(const Coord2u& dims) {
    if (!m_isEnabled) return;
    if (!GetCurrent()) OnTab(false);
    Graph* graph = GetCurrent();
    if (!graph) return;
    if (graph->isDirty || graph->dims != dims) Layout(graph, dims);
    // These flags must match the members of Vertex in order and size. TextVertex puts u and v
    // behind them for the texture coordinates.
    constexpr u32 FORMAT = PLAT_D3D_FVF_SCREEN_POSITION | PLAT_D3D_FVF_DIFFUSE;
    m_device.SetVertexFormat(FORMAT);
    m_device.DrawFromMemory(PLAT_D3D_LINES, static_cast<u32>(graph->frame.size()) / 2, graph->frame.data(),
                            sizeof(Vertex));
    for (const std::vector<Vertex>& line : graph->samples)
        if (line.size() > 1)
            m_device.DrawFromMemory(PLAT_D3D_LINE_STRIP, static_cast<u32>(line.size()) - 1, line.data(),
                                    sizeof(Vertex));
    m_device.SetVertexFormat(FORMAT | PLAT_D3D_FVF_TEXCOORDS);
    for (const Text& text : graph->texts) {
        if (!text.texture || text.quads.empty()) continue;
        m_device.SetTexture(0, text.texture);
        m_device.DrawFromMemory(PLAT_D3D_TRIANGLES, static_cast<u32>(text.quads.size()) / 3, text.quads.data(),
                                sizeof(TextVertex));
    }
    // Leaves stage 0 without a texture, so that a later draw doesn't pick up the text.
    m_device.SetTexture(0, nullptr);
}

/*
 * Builds the same windows and boxes in the frame system and in CEGUI, then times whole interface
 * frames with none, 20 or 400 captions changed. COurs and CCegui offer the same two methods,
 * SetCaption and Draw, so that one template drives both. COurs is built anew for each run and puts
 * the null interface's entry back at its end, while a single CCegui serves all of its runs.
 */
#include <CEGUI/CEGUI.h>
#include <CEGUI/RendererModules/Null/Renderer.h>
#include <benchmark/benchmark.h>

#include <algorithm>
#include <string>
#include <vector>

#include "Base/Str.h"
#include "Frame/FrInternal.h"
#include "Graphics/GrDevice.h"

// 20 windows with 50 captioned boxes each at 1920 x 1080, from the change of some captions to the picture in the
// hands of a back end that draws nothing. CEGUI shows the same with its own skin and null renderer.

namespace {

constexpr u32 WINDOWS = 20, BOXES = 50;

// Where the boxes lie in their window, as rows of five.
struct Place {
    f32 x, y;
};
// Box 7 is in column 2 of row 1, at 10 + 140 = 150 and 10 + 22 = 32. The last box ends at 355 x
// 228, inside the window's 370 x 255.
constexpr Place PlaceOfBox(u32 box) {
    return {10.0f + static_cast<f32>(box % 5) * 70, 10.0f + static_cast<f32>(box / 5) * 22};
}
// Four rows of five: window 7 stands at 760, 265, and the last one ends at 1890 x 1050, still on
// the screen.
constexpr Place PlaceOfWindow(u32 window) {
    return {static_cast<f32>(window % 5) * 380, static_cast<f32>(window / 5) * 265};
}

// ---- Ours ----

u32 Nothing(u32, u32, const GrCommand*) {
    return DDI_RESULT_OK;
}

struct Box {
    char16_t caption[16];
};

u32 BoxProc(const FrameHdr* hdr, const void* msg, void* out) {
    // A frame may have no parameter slot, or an empty one. Its box is then null and it draws no
    // caption.
    Box* box = hdr->param ? static_cast<Box*>(*hdr->param) : nullptr;
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = FrameStockPartProc;
            return 0;
        // Keeps the pointer given to FrameCreate in the frame's slot, where later messages find
        // it. The frame does not own the Box, which belongs to COurs.
        case FRAME_MSG_CREATE:
            *hdr->param = static_cast<const FrameMsgCreate*>(msg)->createParam.As<void>();
            return 0;
        case FRAME_MSG_DRAW_PART:
            if (!static_cast<const FrameMsgDrawPart*>(msg)->part) return 0;
            return FrameDefProc(hdr, msg, out);
        case FRAME_MSG_DRAW: {
            const auto& draw = *static_cast<const FrameMsgDraw*>(msg);
            // layers is a mask with one bit for each layer, and the shift binds tighter than the
            // &. The two layers are tested apart, so a new caption, which invalidates the text
            // layer alone, need not draw the box again.
            if (draw.layers >> FRAME_BOX_LAYER & 1) FrameDrawPart(hdr->frameId, 1, 0, draw.clientRect, FRAME_BOX_LAYER);
            if (box && draw.layers >> FRAME_TEXT_LAYER & 1)
                FrameAddText(hdr->frameId, box->caption, STR_ALL, draw.clientRect, FRAME_TEXT_ALIGN_CENTER,
                             FRAME_TEXT_STYLE_DEFAULT, 0, 0, nullptr, nullptr, FRAME_TEXT_LAYER);
            return 0;
        }
        default:
            return FrameDefProc(hdr, msg, out);
    }
}

// As high as CEGUI's. Benchmarks start in the project's folder.
bool RegisterFont() {
    const char16_t* const file = u"Tests/Graphics/Fonts/Body";
    FrameFontRegister(0, 0, 0, 0, {14, 14}, {&file, 1}, {{{'!', '~'}}}, 0);
    return true;
}

class COurs {
public:
    // The null entry has to be in place before a device is created on it. Members are initialised
    // in the order of their declaration, so m_before must stay ahead of m_device.
    COurs() : m_before(DdiSetEntry(GR_INTERFACE_NULL, Nothing)), m_device(GrDeviceCreate(GR_INTERFACE_NULL)) {
        // The benchmark library may call a benchmark several times, each with a new COurs, but the
        // font is registered once for the process.
        static const bool s_hasFont = RegisterFont();
        static_cast<void>(s_hasFont);
        FrameSetScreen({1920, 1080}, 1);
        m_root = FrameConstruct(nullptr, 0, 0, nullptr, {}, nullptr);
        // The full size is set before any address is taken. If the vector grew later, the frames
        // would be left with dangling pointers.
        m_boxes.resize(WINDOWS * BOXES);
        for (u32 i = 0; i < WINDOWS; ++i) {
            const FrameId window = FrameCreate(FRAME_ROOT, 0, static_cast<i32>(i), BoxProc);
            FrameSetRect(window, {PlaceOfWindow(i).x, PlaceOfWindow(i).y}, {370, 255});
            FrameSetLayer(window, static_cast<i32>(i));
            for (u32 j = 0; j < BOXES; ++j) {
                // m_boxes and m_ids share one numbering, which SetCaption relies on: box 3 of
                // window 2 is 103 in both.
                Box* box = &m_boxes[i * BOXES + j];
                StrPrintf(box->caption, u"Box %u", j);
                m_ids.push_back(FrameCreate(window, 0, static_cast<i32>(j), BoxProc, box));
                FrameSetRect(m_ids.back(), {PlaceOfBox(j).x, PlaceOfBox(j).y}, {65, 20});
            }
        }
    }
    ~COurs() {
        // The frames go first, while the device and the captions they point to still exist. The
        // old entry returns last, once the device is closed.
        FrameDestroy(m_root);
        FrameReleasePendingIds();
        FrameModelCacheFree();
        HandleClose(m_device);
        DdiSetEntry(GR_INTERFACE_NULL, m_before);
    }
    void SetCaption(u32 box, u32 number) {
        StrPrintf(m_boxes[box].caption, u"Box %u", number);
        // The frame holds only a pointer to the text and cannot notice the change by itself, so
        // its text layer is marked as outdated.
        FrameInvalidateLayers(m_ids[box], 1 << FRAME_TEXT_LAYER);
    }
    void Draw() {
        FrameReleasePendingIds();
        FrameLayoutPass();
        // The clock advances by a fixed 16 ms a frame, however long the frame took, so that each
        // run sees the same times.
        MouseUpdate(m_time += 16);
        GamepadUpdate(m_time, 16);
        GrDeviceValidate({});
        FrameContentTick(0.016f);
        FrameCursorUpload();
        FrameCacheRender(0.016f);
        FrameCursorDraw();
        GrDeviceEndFrame({});
    }

private:
    const DdiExecute m_before;
    const HGrDevice m_device;
    FrameId m_root;
    std::vector<Box> m_boxes;
    std::vector<FrameId> m_ids;
    u32 m_time = 0;
};

// ---- CEGUI ----

class CCegui {
public:
    CCegui() {
        using namespace CEGUI;
        // Logger is a singleton that System looks for when it is created. Making one beforehand
        // sets its level in time and keeps System from making its own.
        Logger* logger = new DefaultLogger;
        logger->setLoggingLevel(Errors);
        auto& renderer = NullRenderer::create();
        auto* files = new DefaultResourceProvider;
        const std::string data = "/usr/share/cegui-0.8.7/";
        for (const char* group : {"schemes", "imagesets", "fonts", "layouts", "looknfeel", "xml_schemas"})
            files->setResourceGroupDirectory(group, data + group + "/");
        logger->setLogFilename("/dev/null");
        System::create(renderer, files);
        Scheme::setDefaultResourceGroup("schemes");
        ImageManager::setImagesetDefaultResourceGroup("imagesets");
        Font::setDefaultResourceGroup("fonts");
        WidgetLookManager::setDefaultResourceGroup("looknfeel");
        System::getSingleton().notifyDisplaySizeChanged(Sizef(1920, 1080));
        // The scheme loads its images and looks by resource group, so the groups and their folders
        // must be set before this.
        SchemeManager::getSingleton().createFromFile("TaharezLook.scheme");
        FontManager::getSingleton().createFromFile("DejaVuSans-10.font");
        System::getSingleton().getDefaultGUIContext().setDefaultFont("DejaVuSans-10");
        WindowManager& windows = WindowManager::getSingleton();
        Window* root = windows.createWindow("DefaultWindow", "root");
        System::getSingleton().getDefaultGUIContext().setRootWindow(root);
        for (u32 i = 0; i < WINDOWS; ++i) {
            Window* window = windows.createWindow("TaharezLook/FrameWindow");
            // A UDim is a share of the parent plus pixels. With a share of 0 the places are the
            // same pixels as in COurs.
            window->setArea(UVector2(UDim(0, PlaceOfWindow(i).x), UDim(0, PlaceOfWindow(i).y)),
                            USize(UDim(0, 370), UDim(0, 255)));
            root->addChild(window);
            for (u32 j = 0; j < BOXES; ++j) {
                Window* box = windows.createWindow("TaharezLook/Button");
                box->setArea(UVector2(UDim(0, PlaceOfBox(j).x), UDim(0, PlaceOfBox(j).y)),
                             USize(UDim(0, 65), UDim(0, 20)));
                box->setText("Box " + std::to_string(j));
                window->addChild(box);
                m_boxes.push_back(box);
            }
        }
    }
    void SetCaption(u32 box, u32 number) { m_boxes[box]->setText("Box " + std::to_string(number)); }
    void Draw() {
        CEGUI::System::getSingleton().injectTimePulse(0.016f);
        // The system and the context keep separate clocks in CEGUI 0.8, so each is given its 16
        // ms.
        CEGUI::System::getSingleton().getDefaultGUIContext().injectTimePulse(0.016f);
        CEGUI::System::getSingleton().renderAllGUIContexts();
    }

private:
    std::vector<CEGUI::Window*> m_boxes;
};

template <u32 changed, class Ui>
void Draw(benchmark::State& state, Ui& ui) {
    // Four frames pass before the clock runs, so that the work of a first picture is not counted.
    for (u32 i = 0; i < 4; ++i)
        ui.Draw();
    u32 frame = 0;
    for (auto _ : state) {
        ++frame;
        // Spreads the changes over the boxes: 20 changes take every 50th box, one in each window,
        // and 400 take every second one up to box 798. The number moves on with each frame, so a
        // box's text differs from that of the frame before. max() avoids a division by zero where
        // nothing changes.
        for (u32 i = 0; i < changed; ++i)
            ui.SetCaption(i * (WINDOWS * BOXES / std::max(changed, 1u)), (frame + i) % 1000);
        ui.Draw();
    }
}

template <u32 changed>
void Ours(benchmark::State& state) {
    COurs ui;
    Draw<changed>(state, ui);
}

CCegui& GetCegui() {  // there can only be one
    // The object is never deleted, so no destructor of it runs at exit. Later benchmarks go on
    // with the captions that earlier ones left.
    static CCegui& ui = *new CCegui;
    return ui;
}

template <u32 changed>
void Cegui(benchmark::State& state) {
    Draw<changed>(state, GetCegui());
}

BENCHMARK(Ours<0>)->Name("Interface/ours")->Unit(benchmark::kMicrosecond);
BENCHMARK(Cegui<0>)->Name("Interface/cegui")->Unit(benchmark::kMicrosecond);
BENCHMARK(Ours<20>)->Name("Interface20Texts/ours")->Unit(benchmark::kMicrosecond);
BENCHMARK(Cegui<20>)->Name("Interface20Texts/cegui")->Unit(benchmark::kMicrosecond);
BENCHMARK(Ours<400>)->Name("Interface400Texts/ours")->Unit(benchmark::kMicrosecond);
BENCHMARK(Cegui<400>)->Name("Interface400Texts/cegui")->Unit(benchmark::kMicrosecond);

}  // namespace

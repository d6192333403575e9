#pragma once
#include "Base/Math.h"
#include "Frame/FrMsg.h"
#include "Model/MdlApi.h"

// The scene behind the store's pages: one of five models before a colour. Both glide when the page or the product
// changes.

namespace IUi::Store {

struct BackdropLook {
    u32 model;
    Coord3f color;  // blue, green and red, up to 255
};

class CBackdrop {
public:
    CBackdrop();
    ~CBackdrop();
    CBackdrop(const CBackdrop&) = delete;
    CBackdrop& operator=(const CBackdrop&) = delete;

    // A campaign has a look and music of its own; any other entry, and STORE_ENTRIES, leaves it to the page.
    void Choose(const BackdropLook& pageLook, u32 entryId);
    void Update(f32 seconds);
    void Render(FrameId frameId, const FrameMsgRender3d& render);

private:
    static constexpr u32 MODELS = 5;
    HModel m_models[MODELS];
    TSmoothDamp<f32> m_modelWeights[MODELS];
    TSmoothDamp<Coord3f> m_color{1, {1, 0, 0}, {1, 0, 0}, {}};
    ModelList m_renderList;
};

}  // namespace IUi::Store

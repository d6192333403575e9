/*
 * Hands out rectangles of one render target and takes them back when the texture objects made for
 * them are destroyed. GrTextureSheetAlloc finds a free cell in the tree, cuts it down to the
 * wanted size and wraps the rectangle in a texture object. That object holds a reference to the
 * sheet, so the tree outlives its parts. The tree has no link to them; a part finds its cell again
 * by the rectangle alone.
 */
#include <memory>

#include "Graphics/TextureInternal.h"

// A sheet is divided by a tree: a cell is free, taken, or cut in two. Neighbours that are both free again become
// one cell.

namespace {

struct Cell {
    Rect4i rect;
    bool taken = false;
    std::unique_ptr<Cell> parts[2];

    bool IsFree() const { return !taken && !parts[0]; }
};

bool Fits(const Cell& cell, const Coord2u& dims) {
    return dims.x <= static_cast<u32>(cell.rect.Width()) && dims.y <= static_cast<u32>(cell.rect.Height());
}

// The smallest free cell that is large enough.
Cell* FindFree(Cell* cell, const Coord2u& dims) {
    // A part is never larger than the cell it was cut from, so a cell that is too small ends the
    // search for its whole branch.
    if (cell->taken || !Fits(*cell, dims)) return nullptr;
    if (cell->IsFree()) return cell;
    Cell* first = FindFree(cell->parts[0].get(), dims);
    Cell* second = FindFree(cell->parts[1].get(), dims);
    if (!first || !second) return first ? first : second;
    const auto area = [](const Cell* c) { return c->rect.Width() * c->rect.Height(); };
    return area(second) < area(first) ? second : first;
}

// Cuts pieces off until the cell has the size.
Cell* Take(Cell* cell, const Coord2u& dims) {
    // Needs a free cell that fits. For 30 x 20 in 100 x 100, 70 and 80 are left over: the larger
    // goes first, which makes 100 x 20 and 100 x 80, then the second cut makes 30 x 20 and 70 x
    // 20.
    const i32 x = cell->rect.left + static_cast<i32>(dims.x), y = cell->rect.top + static_cast<i32>(dims.y);
    const i32 restX = cell->rect.right - x, restY = cell->rect.bottom - y;
    if (!restX && !restY) {
        cell->taken = true;
        return cell;
    }
    cell->parts[0] = std::make_unique<Cell>();
    cell->parts[1] = std::make_unique<Cell>();
    cell->parts[0]->rect = cell->parts[1]->rect = cell->rect;
    if (restX > restY)
        cell->parts[0]->rect.right = cell->parts[1]->rect.left = x;
    else
        cell->parts[0]->rect.bottom = cell->parts[1]->rect.top = y;
    return Take(cell->parts[0].get(), dims);
}

bool HasFree(const Cell& cell) {
    return cell.parts[0] ? HasFree(*cell.parts[0]) || HasFree(*cell.parts[1]) : !cell.taken;
}

void GiveBack(Cell* cell, const Rect4i& rect) {
    if (cell->taken) {
        if (cell->rect == rect) cell->taken = false;
        return;
    }
    if (!cell->parts[0]) return;
    // The parts differ along one axis only; on the other the test holds for both, so the top left
    // corner decides.
    const bool inFirst = rect.left < cell->parts[0]->rect.right && rect.top < cell->parts[0]->rect.bottom;
    GiveBack(cell->parts[inFirst ? 0 : 1].get(), rect);
    // Runs at each level on the way back up, so one freed cell can join a whole chain.
    if (cell->parts[0]->IsFree() && cell->parts[1]->IsFree()) {
        cell->parts[0].reset();
        cell->parts[1].reset();
    }
}

class CGrTextureSheet : public CRefObject {
public:
    explicit CGrTextureSheet(const Coord2u& dims) : m_texture(GrTextureCreateRenderTarget(dims, false)) {
        m_root.rect = {0, 0, static_cast<i32>(dims.x), static_cast<i32>(dims.y)};
    }
    ~CGrTextureSheet() override { HandleClose(m_texture); }

    const HGrTexture m_texture;
    Cell m_root;
};

// What the handle of a part stands for.
class CGrSheetPart : public CGrTexture {
public:
    CGrSheetPart(CGrTextureSheet* sheet, const Rect4i& rect)
        : CGrTexture(DDI_TEXTURE_2D, GR_TEXTURE_RENDER_TARGET), m_owner(sheet), m_rect(rect) {
        m_owner->AddRef();
        m_sheet = GrTextureFromHandle(sheet->m_texture);
    }
    ~CGrSheetPart() override {
        // Must come before Release, which may destroy the sheet and its tree.
        GiveBack(&m_owner->m_root, m_rect);
        m_owner->Release();
    }

private:
    CGrTextureSheet* const m_owner;
    const Rect4i m_rect;
};

CGrTextureSheet* FromHandle(HGrTextureSheet sheet) {
    CGrTextureSheet* ptr = HandleGet<CGrTextureSheet>(sheet, GR_KEY_TEXTURE_SHEET);
    ASSERT(ptr);
    return ptr;
}

}  // namespace

HGrTextureSheet GrTextureSheetCreate(const Coord2u& dims) {
    return HandleCreate<HGrTextureSheet>(new CGrTextureSheet(dims), "HGrTextureSheet", GR_KEY_TEXTURE_SHEET);
}

HGrTexture GrTextureSheetGetTexture(HGrTextureSheet sheet) {
    return HandleDuplicate(FromHandle(sheet)->m_texture);
}

HGrTexture GrTextureSheetAlloc(HGrTextureSheet sheet, const Coord2u& dims, Rect4i* rect) {
    CGrTextureSheet* ptr = FromHandle(sheet);
    // A zero side would pass Fits and let Take cut off a cell without area.
    Cell* cell = dims.x && dims.y ? FindFree(&ptr->m_root, dims) : nullptr;
    if (!cell) return {};
    *rect = Take(cell, dims)->rect;
    return GrTextureMakeHandle(new CGrSheetPart(ptr, *rect));
}

bool GrTextureSheetCanFit(HGrTextureSheet sheet, const Coord2u& dims) {
    return dims.x && dims.y && FindFree(&FromHandle(sheet)->m_root, dims);
}

bool GrTextureSheetIsFull(HGrTextureSheet sheet) {
    return !HasFree(FromHandle(sheet)->m_root);
}

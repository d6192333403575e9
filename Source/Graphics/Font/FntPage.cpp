/*
 * Packs the pictures of text lines into shared square textures, shelf by shelf. FntPageTake
 * reserves a place, the caller writes pixels into memory through FntPageGetPixels, and FntPageShow
 * clears the rest of the place and passes its area to the devices. FntPageGiveBack joins freed
 * space with its neighbours, so that an unused page ends up as one empty shelf, which
 * FntPagesFreeUnused looks for. Places name their page by number, so a freed page leaves a null
 * entry instead of shifting the others.
 */
#include "Graphics/Font/FntPageInternal.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "Graphics/DeviceInternal.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Graphics/TextureInternal.h"
#include "Image/GrImage.h"

namespace {

// Pictures of about one height stand side by side on a shelf. Its last row is clear: texts that aren't drawn pixel for
// pixel also show a little of what lies beside their pictures.
struct Shelf {
    struct Gap {
        u32 left, right;
    };
    u32 top, height;
    std::vector<Gap> gaps;  // from left to right, never side by side

    // A full shelf has no gaps, so the count is tested before the first one is read.
    bool IsEmpty() const { return gaps.size() == 1 && gaps[0].right - gaps[0].left == FONT_PAGE_SIDE; }
    Gap* FindGap(u32 width) {
        const auto found =
            std::find_if(gaps.begin(), gaps.end(), [&](const Gap& gap) { return gap.right - gap.left >= width; });
        return found == gaps.end() ? nullptr : &*found;
    }
};

class CFntPage {
public:
    CFntPage();
    ~CFntPage() {
        HandleClose(m_material);
        HandleClose(m_texture);
    }
    bool Take(const Coord2u& dims, FntPlace* place);
    void GiveBack(const FntPlace& place);
    bool IsEmpty() const { return m_shelves.size() == 1 && m_shelves[0].IsEmpty(); }
    GrColor* GetPixels(const Coord2u& position) {
        u8* const bits = GrTextureFromHandle(m_texture)->GetBits()[0];
        return reinterpret_cast<GrColor*>(bits) + position.y * FONT_PAGE_SIDE + position.x;
    }
    void Update(const Coord2u& position, const Coord2u& dims);

    HGrTexture m_texture;
    HGrMaterial m_material;

private:
    std::vector<Shelf> m_shelves;  // from top to bottom; they fill the page
};

CFntPage::CFntPage() {
    constexpr Coord2u DIMS = {FONT_PAGE_SIDE, FONT_PAGE_SIDE};
    u8** bits = GrImageAlloc(GR_FORMAT_ARGB8888, DIMS, 1);
    std::memset(bits[0], 0, DIMS.x * DIMS.y * sizeof(GrColor));
    m_texture =
        GrTextureCreate({bits, GR_FORMAT_ARGB8888, DIMS, 1,
                         GR_TEXTURE_TRANSFER_OWNERSHIP | GR_TEXTURE_FULL_DETAIL | GR_TEXTURE_ENABLE_MODIFICATION});
    const u32 op = GR_TEXOP_BLEND;
    const u32 flags = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_MODEL_ALPHA | GR_TEXFLAG_CLAMP_U |
                      GR_TEXFLAG_CLAMP_V;
    m_material = GrMaterialCreate(1, &m_texture, &op, &flags, nullptr, nullptr, GR_MATERIAL_FLAT, GR_SORT_PLAIN);
    m_shelves.push_back({0, FONT_PAGE_SIDE, {{0, FONT_PAGE_SIDE}}});
}

void CFntPage::Update(const Coord2u& position, const Coord2u& dims) {
    const Coord2i corner = {static_cast<i32>(position.x), static_cast<i32>(position.y)};
    GrDevicesUpdateTexture(GrTextureFromHandle(m_texture), {corner.x, corner.y, corner.x + static_cast<i32>(dims.x),
                                                            corner.y + static_cast<i32>(dims.y)});
}

bool CFntPage::Take(const Coord2u& dims, FntPlace* place) {
    // On a shelf that isn't much too high, else on a new one, which is cut off from an empty one.
    Shelf::Gap* gap = nullptr;
    std::size_t best = m_shelves.size();
    // A used shelf that fits ends the search at once; an empty one is just remembered, the lowest
    // that suffices. For 20 rows a used shelf may have up to 25.
    for (std::size_t i = 0; i < m_shelves.size() && !gap; ++i) {
        Shelf& shelf = m_shelves[i];
        if (shelf.height < dims.y) continue;
        if (shelf.IsEmpty()) {
            if (best == m_shelves.size() || shelf.height < m_shelves[best].height) best = i;
        } else if (shelf.height <= dims.y + dims.y / 4 && (gap = shelf.FindGap(dims.x))) {
            best = i;
        }
    }
    if (best == m_shelves.size()) return false;
    if (!gap) {
        // An empty shelf of 100 rows at 40, asked for 20, keeps rows 40 to 59; the other 80 become
        // a new empty shelf at 60.
        const u32 rest = m_shelves[best].height - dims.y, top = m_shelves[best].top + dims.y;
        if (rest) {
            m_shelves[best].height = dims.y;
            m_shelves.insert(m_shelves.begin() + static_cast<std::ptrdiff_t>(best) + 1,
                             {top, rest, {{0, FONT_PAGE_SIDE}}});
            std::fill_n(GetPixels({0, top - 1}), FONT_PAGE_SIDE, 0);  // where a picture of a higher shelf may have been
            Update({0, top - 1}, {FONT_PAGE_SIDE, 1});
        }
        gap = &m_shelves[best].gaps[0];
    }
    // Looked up only now, since the insertion above may have moved the shelves.
    Shelf& shelf = m_shelves[best];
    place->position = {gap->left, shelf.top};
    // The place gets the whole height of the shelf, so FntPageShow can clear what lies below a
    // lower picture, down to the next shelf.
    place->dims = {dims.x, shelf.height};
    gap->left += dims.x;
    if (gap->left == gap->right) shelf.gaps.erase(shelf.gaps.begin() + (gap - shelf.gaps.data()));
    return true;
}

void CFntPage::GiveBack(const FntPlace& place) {
    // The place must come from Take of this page and be given back once: its shelf is found by the
    // top row and taken to exist.
    const auto shelf = std::find_if(m_shelves.begin(), m_shelves.end(),
                                    [&](const Shelf& candidate) { return candidate.top == place.position.y; });
    std::vector<Shelf::Gap>& gaps = shelf->gaps;
    const u32 left = place.position.x, right = left + place.dims.x;
    // With gaps 0 to 10 and 30 to 512, giving back 10 to 30 touches both and leaves the single gap
    // 0 to 512.
    auto next = std::find_if(gaps.begin(), gaps.end(), [&](const Shelf::Gap& gap) { return gap.left >= right; });
    const bool joinsNext = next != gaps.end() && next->left == right;
    const bool joinsLast = next != gaps.begin() && next[-1].right == left;
    if (joinsLast && joinsNext) {
        next[-1].right = next->right;
        gaps.erase(next);
    } else if (joinsLast) {
        next[-1].right = right;
    } else if (joinsNext) {
        next->left = left;
    } else {
        gaps.insert(next, {left, right});
    }
    // Empty shelves side by side become one.
    const auto join = [&](auto upper, auto lower) {
        if (!upper->IsEmpty() || !lower->IsEmpty()) return;
        upper->height += lower->height;
        m_shelves.erase(lower);
    };
    // The lower neighbour goes first: erasing it leaves shelf valid, whereas the second join may
    // erase shelf itself.
    if (shelf + 1 != m_shelves.end()) join(shelf, shelf + 1);
    if (shelf != m_shelves.begin()) join(shelf - 1, shelf);
}

// A freed page leaves its number to the next one.
std::vector<std::unique_ptr<CFntPage>>& Pages() {
    // Never destroyed, so places can still be given back while other static objects are torn down.
    static auto& pages = *new std::vector<std::unique_ptr<CFntPage>>;
    return pages;
}

}  // namespace

FntPlace FntPageTake(const Coord2u& dims) {
    // One more column and row than asked for, which stay clear between this picture and its
    // neighbours.
    const Coord2u wanted = {dims.x + 1, dims.y + 1};
    ASSERT(wanted.x <= FONT_PAGE_SIDE && wanted.y <= FONT_PAGE_SIDE);
    std::vector<std::unique_ptr<CFntPage>>& pages = Pages();
    static u32 s_latest;  // where the neighbours of a text lie
    FntPlace place;
    place.page = s_latest;
    // Reads place.page at the time of the call, and passes over freed pages, which are null.
    const auto take = [&] { return pages[place.page] && pages[place.page]->Take(wanted, &place); };
    if (place.page < pages.size() && take()) return place;
    for (place.page = 0; place.page < pages.size(); ++place.page)
        if (take()) {
            s_latest = place.page;
            return place;
        }
    const auto free = std::find(pages.begin(), pages.end(), nullptr);
    place.page = s_latest = static_cast<u32>(free - pages.begin());
    if (free == pages.end()) pages.emplace_back();
    pages[place.page] = std::make_unique<CFntPage>();
    // Finds room as long as the assertion above holds, because a new page is one empty shelf of
    // FONT_PAGE_SIDE rows.
    pages[place.page]->Take(wanted, &place);
    return place;
}

void FntPageGiveBack(const FntPlace& place) {
    Pages()[place.page]->GiveBack(place);
}

GrColor* FntPageGetPixels(const FntPlace& place) {
    return Pages()[place.page]->GetPixels(place.position);
}

void FntPageShow(const FntPlace& place, const Coord2u& dims) {
    GrColor* row = FntPageGetPixels(place);
    for (u32 y = 0; y < place.dims.y; ++y, row += FONT_PAGE_SIDE) {
        // dims is the picture's own size. For 30 x 18 on a shelf of 20 rows the place is 31 x 20:
        // column 30 is cleared in the first 18 rows, then the last two rows as a whole, where
        // older texts may have left pixels.
        const u32 used = y < dims.y ? dims.x : 0;
        std::fill(row + used, row + place.dims.x, 0);
    }
    Pages()[place.page]->Update(place.position, place.dims);
}

HGrMaterial FntPageGetMaterial(u32 page) {
    return Pages()[page]->m_material;
}

void FntPagesFreeUnused(bool all) {
    bool isFirst = true;
    // The flag changes just at an empty page, so the first empty one stays unless all is set.
    for (std::unique_ptr<CFntPage>& page : Pages())
        if (page && page->IsEmpty() && (!std::exchange(isFirst, false) || all)) page.reset();
}

/*
 * Draws the overlays and place signs of the world map and registers them by file number. The
 * repeating layers turn summed noise into colour or opacity. The signs are distance functions,
 * below zero inside the shape, and s_signs ties an outline, an emblem and a colour to the icon
 * lists that use them. ArtAddMapMarks registers it all; for an icon list, DrawList splits the
 * picture into cells and DrawSign paints each cell from back to front.
 */
#include "Pack/Art/Art.h"
#include "Text/ConstMapIcons.h"
#include "Text/ConstMission.h"

// What the world map lays over its country.

namespace {

constexpr Ink WHITE{1, 1, 1}, BLACK{0, 0, 0};

// ---- Layers that repeat ----

f32 GetWaves(const CCanvas& canvas, Coord2f p, i32 waves, u32 seed) {  // 0 to 1
    f32 sum = 0, weight = 8.0f / 15;
    for (u32 octave = 0; octave < 4; ++octave, waves *= 2, weight /= 2) {
        // The width spans exactly as many units as the wave count given to Noise, so the pattern
        // can close at the edge. Dividing y by the width as well keeps the waves as high as they
        // are wide.
        const Coord2f at = p * (static_cast<f32>(waves) / canvas.Width());
        sum += weight * Noise(at.x, at.y, seed + octave, waves);
    }
    return sum;
}

// The brighter these two are, the more they darken the map.
void DrawGrain(CCanvas& canvas) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // Waves below about 0.23 would give a negative share and are held at 0, which leaves plain
        // black; the highest possible share is 0.13 - 0.03 = 0.10.
        const f32 dark = 0.13f * GetWaves(canvas, p, 32, 120) - 0.03f;
        canvas.Blend(x, y, Mix(BLACK, Mix(INK_SKY, WHITE, 0.5f), std::max(dark, 0.0f)), 1);
    });
}

void DrawCloudShadows(CCanvas& canvas) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        canvas.Blend(x, y, Mix(BLACK, INK_SUN, 0.14f * Ease(0.5f, 0.75f, GetWaves(canvas, p, 8, 130))), 1);
    });
}

ArtDraw Clouds(u32 seed) {
    // The seed is captured by value because the returned function outlives this call.
    return [=](CCanvas& canvas) {
        canvas.Each([&](u32 x, u32 y, Coord2f p) {
            canvas.Blend(x, y, Mix(INK_HORIZON, WHITE, 0.7f), 0.5f * Ease(0.52f, 0.8f, GetWaves(canvas, p, 8, seed)));
        });
    };
}

void DrawExplorationRamp(CCanvas& canvas) {  // along its diagonal
    canvas.Each(
        [&](u32 x, u32 y, Coord2f p) { canvas.Blend(x, y, WHITE, Ease(1, canvas.Width() - 1, (p.x + p.y) / 2)); });
}

ArtDraw Frontier(Ink ink) {  // the line itself lies at the top
    return [=](CCanvas& canvas) {
        canvas.Each([&](u32 x, u32 y, Coord2f p) {
            const f32 depth = p.y / canvas.Height();
            // Both pairs of bounds run backwards, so opacity falls with depth: 0.5 + 0.5 = 1 at
            // the top, only the wide fade from 0.14 on, nothing from 0.95.
            canvas.Blend(x, y, ink, 0.5f * Ease(0.14f, 0.08f, depth) + 0.5f * Ease(0.95f, 0, depth));
        });
    };
}

// ---- The signs of places, in a square from -1 to 1 ----

using Shape = f32 (*)(Coord2f);

f32 Shield(Coord2f p) {
    // The largest distance wins, so only what lies in both circles and below the straight top
    // remains. The arcs meet in a tip near y = 0.96.
    return std::max({Circle(p, -0.62f, -0.32f, 1.42f), Circle(p, 0.62f, -0.32f, 1.42f), -0.86f - p.y});
}
f32 ShieldFrame(Coord2f p) {  // round the colour of who holds the place
    return Without(Shield(p), Circle(p, 0, 0, 0.41f));
}
f32 Disc(Coord2f p) {
    return Circle(p, 0, 0, 0.88f);
}
f32 Banner(Coord2f p) {
    // Far wider than the usual square. The second term is negative where |x| exceeds 2.6 + |y|,
    // which cuts a notch into both ends: 2.6 long at mid-height, the full 3 at the edges.
    return Without(Box(p, -3, -0.5f, 3, 0.5f), 2.6f + std::fabs(p.y) - std::fabs(p.x));
}

f32 Houses(Coord2f p) {
    const f32 house = Polygon(p, {{-0.48f, 0.3f}, {-0.48f, -0.1f}, {-0.22f, -0.34f}, {0.02f, -0.1f}, {0.02f, 0.3f}});
    const f32 tower = Polygon(p, {{0.08f, 0.3f}, {0.08f, -0.32f}, {0.27f, -0.64f}, {0.46f, -0.32f}, {0.46f, 0.3f}});
    return Without(std::min(house, tower),
                   std::min(Box(p, -0.31f, 0.02f, -0.14f, 0.5f, 0.08f), Box(p, 0.21f, -0.24f, 0.33f, -0.02f, 0.05f)));
}
f32 Tower(Coord2f p) {
    const f32 walls = std::min(Box(p, -0.26f, -0.3f, 0.26f, 0.42f), Box(p, -0.38f, -0.56f, 0.38f, -0.22f));
    // With |x| one box cuts two gaps, leaving three battlements.
    return Without(walls, std::min(Box({std::fabs(p.x), p.y}, 0.08f, -0.7f, 0.22f, -0.42f),
                                   Box(p, -0.1f, 0.1f, 0.1f, 0.6f, 0.1f)));
}
f32 Blades(Coord2f p) {
    const Coord2f half{std::fabs(p.x), p.y};
    return std::min({Stroke(half, {0, -0.05f}, {0.42f, -0.5f}, 0.14f), Stroke(half, {0, -0.05f}, {0.36f, 0.34f}, 0.11f),
                     Stroke(half, {0.34f, 0.06f}, {0.1f, 0.3f}, 0.1f)});
}
f32 Sail(Coord2f p) {
    return std::min(Polygon(p, {{-0.05f, -0.6f}, {0.42f, 0.12f}, {-0.3f, 0.12f}}),
                    Polygon(p, {{-0.52f, 0.22f}, {0.52f, 0.22f}, {0.3f, 0.46f}, {-0.34f, 0.46f}}));
}
f32 Gate(Coord2f p) {
    // The box reaches down to 1.2 so that its rounded bottom falls under the cut at 0.44, leaving
    // an arch with open legs.
    return std::max(Ring(Box(p, -0.44f, -0.5f, 0.44f, 1.2f, 0.44f), 0.18f), p.y - 0.44f);
}
template <i32 place>
f32 Jewel(Coord2f p) {  // one of three over a shield
    // |x| + |y| makes a diamond, and 0.7, about 1 / sqrt(2), turns that sum into a true distance
    // from its sides. The place is a template argument because a Shape is a plain function pointer
    // and can carry no data.
    return (std::fabs(p.x - 0.5f * place) + std::fabs(p.y + 0.78f)) * 0.7f - 0.15f;
}

// One look and the icon lists that share it, given as indices into ConstMapIconGetLists().
struct Sign {
    std::vector<u32> lists;
    Shape outline;
    Shape emblem;  // none: the outline is all
    Ink field;
    u32 shining = 1;  // of its two images: under the mouse, or done
};
// An index may stand in one row only, or its file would be added twice with different looks.
const Sign s_signs[] = {
    {{6, 13, 23, 36, 44}, Shield, Houses, INK_ROOF},
    {{1, 2, 12, 22, 35, 43}, Disc, Tower, INK_WOOD},
    {{0}, Shield, Tower, INK_LEAVES},
    {{3, 4, 5, 25, 45}, Disc, Sail, INK_WATER},
    {{11, 15, 21, 29, 34, 37, 38}, Disc, Blades, INK_ROOF},
    {{7, 8, 16, 17, 24, 30, 39}, Shield, Blades, INK_WATER},
    {{47, 48}, Disc, Gate, INK_PANEL},
    {{56, 57}, Disc, Gate, INK_ROOF},
    {{14, 26}, Disc, nullptr, INK_ROOF},
    {{9, 18, 31, 40, 52}, Jewel<-1>, nullptr, INK_SUN},
    {{19, 32, 41, 53}, Jewel<0>, nullptr, INK_SUN},
    {{10, 20, 33, 42, 54}, Jewel<1>, nullptr, INK_SUN},
    {{50, 51}, ShieldFrame, nullptr, INK_ROCK},
    {{55}, ShieldFrame, nullptr, INK_SUN},
    {{49}, Banner, Blades, INK_EDGE, 0},
};

void DrawSign(CCanvas& canvas, const Sign& sign, Coord2f middle, f32 radius, bool isLight, bool isHovered) {
    const auto scaled = [=](Shape shape) {
        // Pixels are shrunk to the sign's square and the result is enlarged again, so rims, glows
        // and shadows can be given in pixels. The radius must not be 0.
        return [=](Coord2f p) { return shape((p - middle) * (1 / radius)) * radius; };
    };
    const auto outline = scaled(sign.outline);
    const f32 rim = std::max(radius / 7, 1.5f), light = isHovered ? 0.25f : 0;
    // A light list gets nothing but the glow, without body or emblem.
    if (isLight) return canvas.Glow(outline, INK_SUN, 2 * rim);
    if (isHovered) canvas.Glow(outline, INK_SUN, 1.5f * rim);
    canvas.Shadow(outline, rim, 0.7f);
    canvas.Raise(outline, CCanvas::Light(sign.field, light), radius / 2, 0.4f);
    if (!sign.emblem) return;
    canvas.Raise([&](Coord2f p) { return Ring(outline(p), rim); }, Mix(INK_EDGE, INK_SUN, 0.35f + 2 * light), rim / 2,
                 0.7f);
    canvas.Shadow(scaled(sign.emblem), 1, 0.6f);
    canvas.Fill(scaled(sign.emblem), INK_TEXT);
}

void DrawList(CCanvas& canvas, const MapIconList& list, const Sign& sign) {
    const MapIconLayout& layout = list.layout;
    const auto toFloat = [](Coord2u p) { return Coord2f{static_cast<f32>(p.x), static_cast<f32>(p.y)}; };
    const Coord2f size = toFloat(layout.image), room = size - toFloat(layout.margins), anchor = toFloat(layout.anchor);
    // On the anchor, unless the picture stands on that or hangs from it.
    const bool isOnAnchor = std::fabs(anchor.y - size.y / 2) < size.y / 4;
    // The anchor counts from the bottom. In an image 64 high, an anchor at 24 is within 16 of the
    // centre and puts the sign at y = 40; an anchor at 8 is not, and the sign goes to 32.
    const Coord2f middle{anchor.x, isOnAnchor ? size.y - anchor.y : size.y / 2};
    // The cap of 32 limits the radius to 27.2, or 19.04 in lists of more than two images.
    const f32 radius = 0.85f * std::min({room.x / 2, room.y / 2, middle.y, 32.0f}) * (layout.count > 2 ? 0.7f : 1);
    // The art must be at least one image wide, or the division by columns below fails.
    const u32 columns = list.GetArtSize().x / layout.image.x;
    for (u32 i = 0; i < list.GetImageCount(); ++i) {
        const Coord2f corner = toFloat({i % columns * layout.image.x, i / columns * layout.image.y});
        // Keeps glow and shadow out of the neighbouring images.
        canvas.Clip(corner.x, corner.y, corner.x + size.x, corner.y + size.y);
        DrawSign(canvas, sign, corner + middle, radius, list.isLight, layout.count == 2 && i == sign.shining);
    }
    canvas.Unclip();
}

}  // namespace

void ArtAddMapMarks() {
    ArtAdd({72168}, DrawGrain);
    ArtAdd({72304}, DrawCloudShadows);
    ArtAdd({78880}, Clouds(140));
    ArtAdd({78881}, Clouds(150));
    ArtAdd({52024}, DrawExplorationRamp);
    ArtAdd({265588}, Frontier(INK_SHADE));
    ArtAdd({265590}, Frontier(INK_ROOF));

    constexpr u32 SALT_MINE = 3, DRILL_YARD = 4;
    for (u32 map = 0; map < MISSIONS; ++map) {
        const u32 fileId = ConstMissionGetData(map).picture;
        // 0 means that the mission has no picture.
        if (!fileId) continue;
        ArtAddFile(fileId, {256, 256}, [=](CCanvas& canvas) {
            if (map == SALT_MINE) return ArtDrawMine(canvas);
            if (map == DRILL_YARD) return ArtDrawDrillYard(canvas);
            ArtDrawValley(canvas, map % VALLEY_VIEWS);
        });
    }

    // The three lists that have no sign show the file of another one, smaller.
    for (const Sign& sign : s_signs) {
        for (const u32 index : sign.lists) {
            const MapIconList& list = ConstMapIconGetLists()[index];
            ArtAddFile(list.fileId, list.GetArtSize(), [&](CCanvas& canvas) { DrawList(canvas, list, sign); });
        }
    }
}

/*
 * Makes a cape model for each sex and paints the textures that go on it, storing each under its
 * own file id. PackCapes splits the work into jobs, and the pictures are functions from a point to
 * an ink. GetInset and GetPattern give a signed value, above 0 inside, which PackCapes turns into
 * alpha. DrawCape samples such a function in the upright design and lays the result on its side,
 * while emblems are drawn on a canvas first and turned afterwards.
 */
#include "Pack/Art/Art.h"
#include "Pack/Pack.h"
#include "Pack/People/People.h"
#include "Text/ConstGuild.h"

// Capes of guilds: the cape itself, and the pictures that the client paints it with: shapes with their trims, patterns
// and emblems. All are red, from where they get the guild's colours. The alpha says what there is.

namespace {

constexpr Ink INK_RED = MakeInk(0xB8402E);
constexpr Coord2u CAPE_DIMS = {256, 128}, EMBLEM_DIMS = {128, 128};
constexpr f32 LEFT = 80, RIGHT = 256, BOTTOM = 124;  // the cape as it is designed: upright

// ---- The cape ----

f32 GetCapeShape(const Coord3f& p) {
    // An ellipse that grows on the way down, negative inside. It reaches its shoulder width within
    // the first 0.11 of 44, about 5 units below z 60, then flares slowly: the half width is 9.2 +
    // 1.8 = 11 at z 16.
    const f32 down = std::clamp((60 - p.z) / 44, 0.0f, 1.0f), shoulders = Smooth(0, 0.11f, down);
    const f32 wide = Blend(4.8f, 9.2f, shoulders) + 1.8f * down, deep = Blend(3.6f, 6.1f, shoulders) + 3.4f * down;
    // The 11 must stay a whole number: the angle jumps from pi to -pi at one place, and only then
    // do the folds meet there. At the shoulders down is 0 and they vanish.
    const f32 folds = 0.35f * down * std::sin(std::atan2(p.x, -p.y) * 11);
    return (std::hypot(p.x / wide, (p.y + 0.6f) / deep) - 1) * deep + folds;
}

PartSheet MakeCapeSheet() {
    return {.columns = 12,
            .rows = 16,
            .isLimb = false,
            .place = {0, 0, 128, 128},
            .material = PART_CAPE,
            .row =
                [](f32 along) {
                    return PartRow{.origin = {0, -0.6f, Blend(60.4f, 15, along)}, .reach = 15};
                },
            .bones = [](const Coord3f& p, f32) -> std::vector<u8> {
                if (p.z < 33) return {BONE_HIPS, BONE_HIPS, BONE_THIGH, BONE_LEFT_THIGH};
                return PartFollow(p.z, {{41.5f, BONE_HIPS, BONE_SPINE, 3}, {48, BONE_SPINE, BONE_CHEST, 3}});
            },
            .firstTurn = 0.56f,
            .isUnfolded = true};
}

// ---- Its pictures ----

// How far a point lies inside the cape's edge, in pixels.
f32 GetInset(u32 shape, Coord2f p) {
    // Here x runs from -1 to 1 across the design, and side from 0 in the middle to 1 at the edges.
    // For shape 2 at (212, 100) side is 0.5, the hem is 104 and the inset is min(4, 44) = 4.
    const f32 x = (p.x - LEFT) / (RIGHT - LEFT) * 2 - 1, side = std::fabs(x);
    f32 hem = BOTTOM;
    switch (shape) {
        case 1:  // round
            hem -= 34 * side * side;
            break;
        case 2:  // to a point
            hem -= 40 * side;
            break;
        case 3:  // a swallow's tail
            hem -= 36 * (1 - side);
            break;
        case 4:  // waves
            hem -= 7 + 7 * std::cos(x * 13);
            break;
        case 5:  // battlements
            hem -= std::sin(x * 16) > 0 ? 12.0f : 0.0f;
            break;
        case 6:  // torn
            hem -= 34 * Noise(p.x * 0.11f, 3, 600);
            break;
        case 7:  // short
            hem -= 40;
            break;
        case 8:  // three tongues
            hem -= 24 * std::fabs(std::cos(x * 4.7f));
            break;
        default:
            break;
    }
    // The nearer of hem and side counts, the hem measured straight down. The top has no edge here,
    // so the trim leaves the shoulders open.
    return std::min({hem - p.y, (1 - side) * (RIGHT - LEFT) / 2 - (shape == 7 ? 12.0f : 0.0f)});
}

std::vector<Ink> Draw(const Coord2u& dims, const std::function<Ink(Coord2f)>& draw) {
    std::vector<Ink> pixels;
    for (u32 y = 0; y < dims.y; ++y)
        for (u32 x = 0; x < dims.x; ++x)
            pixels.push_back(draw({static_cast<f32>(x) + 0.5f, static_cast<f32>(y) + 0.5f}));
    return pixels;
}

// In its texture the cape lies on its side, with the shoulders at the right.
std::vector<Ink> DrawCape(const std::function<Ink(Coord2f)>& draw) {
    return Draw(CAPE_DIMS, [&](Coord2f p) {
        // Texture x 256 becomes height 0 and x 0 becomes 128, so one unit of height takes two
        // texels. A hem at 124 thus lands at texture x 8.
        return draw({LEFT + p.y * (RIGHT - LEFT) / CAPE_DIMS.y, (CAPE_DIMS.x - p.x) / 2});
    });
}

f32 GetPattern(u32 pattern, Coord2f p) {  // above 0 where it is
    // Every eight patterns the same figures return, 8 larger: pattern 10 is figure 2, diagonal
    // stripes, at size 22. The sine changes sign every size units, which sets the width of a
    // stripe.
    const f32 size = 14 + 8 * static_cast<f32>(pattern / 8), x = p.x - 168, y = p.y;
    const auto wave = [size](f32 way) { return std::sin(way * MATH_PI / size); };
    switch (pattern % 8) {
        case 0:
            return wave(x);
        case 1:
            return wave(y);
        case 2:
            return wave(x + y);
        case 3:
            return wave(x) * wave(y);
        case 4:
            return wave(std::fabs(x) + y);
        case 5:
            return wave(std::hypot(x, y - 60));
        case 6:
            // Splits the cape in two: pattern 6 fills the left half and 14 the right. The border
            // slants only from pattern 16 on.
            return x * (pattern / 8 % 2 ? 1.0f : -1.0f) + 0.3f * (y - 60) * static_cast<f32>(pattern / 16);
        default:
            return std::fabs(wave(x)) + std::fabs(wave(y)) - 1.35f;
    }
}

void StorePicture(u32 fileId, const Coord2u& dims, const std::vector<Ink>& pixels) {
    PackStore(fileId, PartEncode(pixels, dims, true));
}

}  // namespace

void PackCapes() {
    for (u32 sex = 0; sex < 2; ++sex)
        PackAddJob([=] {
            CPart part(7, GetCapeShape);
            part.Add(MakeCapeSheet());
            PackStore(GetCapeModel(sex), part.MakeModel(sex).Write());
        });
    PackAddJob([] {
        for (u32 shape = 0; shape < ConstGuildGetPatternCount(); ++shape) {
            const ConstCapeFiles& files = ConstGuildGetCapeFiles(shape);
            StorePicture(files.background, CAPE_DIMS, DrawCape([&](Coord2f p) {
                             const f32 folds = std::sin(p.x * 0.19f) * 0.18f * p.y / BOTTOM;
                             const f32 weave = 0.25f * (Noise(p.x * 0.6f, p.y * 0.6f, 610) - 0.5f);
                             return CCanvas::Light(INK_RED, folds + weave).Alpha(GetInset(shape, p) > 0 ? 1.0f : 0.0f);
                         }));
            StorePicture(files.trim, CAPE_DIMS, DrawCape([&](Coord2f p) {
                             const f32 inset = GetInset(shape, p);
                             // A band just within the edge: it fades in between insets 0.2 and 1,
                             // and out between 7.5 and 8.5.
                             const f32 band = Smooth(0.2f, 1, inset) * Smooth(8.5f, 7.5f, inset);
                             return CCanvas::Light(INK_RED, 0.5f * std::sin(inset * 0.8f)).Alpha(band);
                         }));
        }
    });
    PackAddJob([] {
        for (u32 pattern = 0; pattern < ConstGuildGetPatternVariantCount(); ++pattern)
            if (const u32 fileId = ConstGuildGetPatternFile(pattern))
                StorePicture(fileId, CAPE_DIMS, DrawCape([&](Coord2f p) {
                                 return INK_RED.Alpha(Smooth(-0.05f, 0.05f, GetPattern(pattern, p)));
                             }));
    });
    for (u32 first = 0; first < MOTIFS; ++first)
        PackAddJob([=] {
            // Each job keeps to one motif and steps through its frames, so no two jobs draw the
            // same emblem. With first 3, emblem 3 + 2 * MOTIFS has frame 2, the ring.
            for (u32 emblem = first; emblem < ConstGuildGetEmblemCount(); emblem += MOTIFS) {
                CCanvas canvas(EMBLEM_DIMS);
                const u32 frame = emblem / MOTIFS;  // none, a disc, a ring, a lozenge, a shield of its own
                const Coord2f middle = {64, 58};
                const auto shape = [&](Coord2f p) {
                    const f32 round = Circle(p, middle.x, middle.y, 50);
                    const f32 lozenge = (std::fabs(p.x - middle.x) + std::fabs(p.y - middle.y) - 56) * 0.7f;
                    return frame == 2   ? Ring(round, 5)
                           : frame == 3 ? Ring(lozenge, 5)
                           : frame == 4 ? Ring(Box(p, 18, 10, 110, 106, 14), 5)
                                        : round;
                };
                if (frame) canvas.Raise(shape, Mix(INK_RED, {0, 0, 0}, frame == 1 ? 0.55f : 0.1f), 3);
                MotifDraw(canvas, first, middle, frame ? 62 : 88, INK_RED);
                std::vector<Ink> pixels = Draw(EMBLEM_DIMS, [&](Coord2f p) {
                    constexpr f32 SHRINK = 1.2f, HALF = EMBLEM_DIMS.x / 2;
                    // The same quarter turn as in DrawCape: the texture's middle (64, 64) reads
                    // the canvas at (64, 58), and texture x 100 reads y 14.8, near the top. Steps
                    // of 1.2 shrink the emblem and run past the canvas, so such points must be
                    // dropped before the casts to unsigned.
                    const f32 x = middle.x + (p.y - HALF) * SHRINK,
                              y = middle.y + (HALF - p.x) * SHRINK;  // on its side, too
                    if (std::min(x, y) < 0 || std::max(x, y) >= EMBLEM_DIMS.x) return INK_RED.Alpha(0);
                    const Ink ink = canvas.At(static_cast<u32>(x), static_cast<u32>(y));
                    if (ink.alpha < 0.01f) return INK_RED.Alpha(0);
                    // Dividing undoes the scaling of the canvas colours by alpha, and the test
                    // above keeps the divisor away from 0.
                    return Ink{ink.red / ink.alpha, ink.green / ink.alpha, ink.blue / ink.alpha, ink.alpha};
                });
                StorePicture(ConstGuildGetEmblemFileId(emblem), EMBLEM_DIMS, pixels);
            }
        });
}

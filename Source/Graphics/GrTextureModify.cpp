/*
 * The public calls pack their arguments into a Modification, and Submit either applies it or puts
 * it into the queue. At the end of a frame ApplyWaiting goes through the queue and does what it
 * can, while changes of unrelated textures may overtake those that wait. Both ways share one
 * budget of count and time, which BeginFrame renews. Apply works on the pixels in memory and then
 * tells the back ends what to refresh. GrTextureModificationsFinish empties the queue without
 * regard to the budget.
 */
#include <utility>
#include <vector>

#include "Graphics/DeviceInternal.h"
#include "Graphics/TextureInternal.h"
#include "Image/GrImage.h"
#include "Image/ImgAdjust.h"
#include "Image/ImgAlpha.h"
#include "Image/ImgMem.h"
#include "Platform/PlatTime.h"

// Changes of pictures. They take effect in the order of the calls, at once unless something that they touch
// waits for its file; then they wait in one queue for all textures, so that a copy takes its source as the
// earlier calls left it.

namespace {

constexpr u32 ALWAYS_PER_FRAME = 60;
// The budget is a quarter of the last frame, up to a fifth of a second: a frame of 16 ms allows 4
// ms, while one of 2 s allows 200 ms and not 500.
constexpr u64 TIME_PART = 4, MOST_TIME = PLAT_COUNTER_FREQUENCY / 5;

enum EModification : u32 {
    MODIFY_COPY,
    MODIFY_DUPLICATE,
    MODIFY_ADJUST_COLOR,
    MODIFY_UNPACK,
    MODIFY_REMOVE_LEVEL,
    MODIFY_FLIP,
};

// Holds all that a change needs, so that it can be carried out long after the call. The texture
// pointers are counted references only while it is in the queue.
struct Modification {
    EModification kind;
    CGrTexture* dest;
    CGrTexture* source = nullptr;  // of copies
    Coord2i position = {};
    Rect4i sourceRect = {};  // empty: all of it
    u32 value = 0;           // blit flags, half, level or flip flags
    f32 adjust[5] = {};
    bool isUrgent = false;
};

struct Queue {
    std::vector<Modification> waiting;  // with references to their textures
    bool isLimited = true;
    bool isUrgent = false;  // what is submitted now
    u32 appliedInFrame = 0;
    u64 frameStart = 0, timeUsed = 0, timeToUse = 0;
    // Textures carry the number of the look that last held them back, so a new number makes all
    // old marks void without clearing them.
    u32 look = 0;  // number of the last look at all that wait

    // Some in each frame, and more as long as they take but a part of its time: a crowd that arrives is dressed soon.
    bool HasTime() const { return !isLimited || appliedInFrame < ALWAYS_PER_FRAME || timeUsed < timeToUse; }
    void BeginFrame() {
        const u64 now = PlatTimeCounter();
        // Stores the new start and takes the old one in one step. In the first frame the old start
        // is 0, and the upper limit catches the huge difference.
        timeToUse = std::min((now - std::exchange(frameStart, now)) / TIME_PART, MOST_TIME);
        timeUsed = appliedInFrame = 0;
    }
};
Queue& State() {
    static Queue& queue = *new Queue;
    return queue;
}

// ---- Copies ----

// The common part of a picture and what is to be laid over it.
struct Overlap {
    Coord2u position;
    ImgRect source;
    bool IsEmpty() const { return source.x0 >= source.x1 || source.y0 >= source.y1; }
};

// Cuts the source rectangle to both pictures, one axis at a time. Ends are exclusive, and an empty
// result has equal start and end.
Overlap Clip(const Modification& m) {
    const Coord2u source = m.source->m_dims, dest = m.dest->m_dims;
    const auto clip = [](i32 position, i32 first, i32 end, u32 sourceSide, u32 destSide, u32* out0, u32* out1) {
        first = std::max(first, 0);
        end = std::min(end, static_cast<i32>(sourceSide));
        // What sticks out in front is taken from the start of the source. At position -3, with 10
        // source pixels and 5 in the destination, the source runs from 3 to 8 and lands at 0.
        if (position < 0) {
            first -= position;
            position = 0;
        }
        // Behind the destination this gives an end before the start: position 8 with 5 pixels ends
        // at -3. The maximum below turns that into an empty range rather than a huge unsigned one.
        end = std::min(end, first + static_cast<i32>(destSide) - position);
        *out0 = static_cast<u32>(first);
        *out1 = static_cast<u32>(std::max(end, first));
        return static_cast<u32>(position);
    };
    const Rect4i all = {0, 0, static_cast<i32>(source.x), static_cast<i32>(source.y)};
    // A rectangle of four zeros stands for the whole source, whereas another one without area
    // copies nothing.
    const Rect4i rect = m.sourceRect == Rect4i{} ? all : m.sourceRect;
    Overlap overlap;
    overlap.position.x =
        clip(m.position.x, rect.left, rect.right, source.x, dest.x, &overlap.source.x0, &overlap.source.x1);
    overlap.position.y =
        clip(m.position.y, rect.top, rect.bottom, source.y, dest.y, &overlap.source.y0, &overlap.source.y1);
    return overlap;
}

// A power of two shares no bit with its predecessor: 8 & 7 is 0, but 6 & 5 is 4.
bool IsPow2(const Coord2u& dims) {
    return !(dims.x & (dims.x - 1)) && !(dims.y & (dims.y - 1));
}

// For rectangles that the image library can't copy in place: by way of single pixels.
void CopyPixels(CGrTexture* dest, const CGrTexture* source, u8* const* sourceBits, const Overlap& overlap, u32 flags) {
    // Expands the whole of level 0 into a block of its own, which the caller must free. As the
    // source is expanded before anything is written, a texture can be copied onto itself, even
    // where the areas overlap.
    const auto expand = [](const CGrTexture* texture, const u8* level) {
        u8** pixels = GrImageAlloc(GR_FORMAT_ARGB8888, texture->m_dims, 1);
        ImgBlt(pixels, nullptr, GR_FORMAT_ARGB8888, nullptr, &level, nullptr, texture->m_format, nullptr,
               texture->m_dims, 1, 0);
        return pixels;
    };
    u8** bits = dest->GetBits();
    u8** to = expand(dest, bits[0]);
    u8** from = expand(source, sourceBits[0]);
    const u32 toPitch = dest->m_dims.x * sizeof(GrColor), fromPitch = source->m_dims.x * sizeof(GrColor);
    u8* toStart = to[0] + std::size_t{overlap.position.y} * toPitch + overlap.position.x * sizeof(GrColor);
    const u8* fromStart = from[0] + std::size_t{overlap.source.y0} * fromPitch + overlap.source.x0 * sizeof(GrColor);
    // The blit flags count in this step alone; the conversions before and after are plain.
    ImgBlt(&toStart, nullptr, GR_FORMAT_ARGB8888, &toPitch, &fromStart, nullptr, GR_FORMAT_ARGB8888, &fromPitch,
           {overlap.source.x1 - overlap.source.x0, overlap.source.y1 - overlap.source.y0}, 1, flags);
    // The whole level is encoded again, not just the rectangle, because a format with blocks can't
    // take single pixels.
    ImgBlt(bits, nullptr, dest->m_format, nullptr, to, nullptr, GR_FORMAT_ARGB8888, nullptr, dest->m_dims, 1, 0);
    GrImageFree(to);
    GrImageFree(from);
}

void Copy(const Modification& m) {
    CGrTexture* dest = m.dest;
    u8** sourceBits = m.source->GetBits();
    const Overlap overlap = Clip(m);
    // A copy that lies wholly outside, or whose source has no pixels, ends here without bothering
    // the back ends.
    if (overlap.IsEmpty() || !sourceBits) return;
    const ImgRect& from = overlap.source;
    const Coord2u end = {overlap.position.x + from.x1 - from.x0, overlap.position.y + from.y1 - from.y0};
    const u32 sourceMask = ImgFmtGetBlockDims(m.source->m_format).x - 1;
    const u32 destMask = ImgFmtGetBlockDims(dest->m_format).x - 1;
    // Joins all coordinates with OR, so that one test finds any that is off the block grid: with
    // blocks of 4, 8 | 16 | 10 leaves 2 under the mask 3. Single pixels have mask 0 and pass
    // everywhere.
    const bool aligned = !((from.x0 | from.y0 | from.x1 | from.y1) & sourceMask) &&
                         !((overlap.position.x | overlap.position.y | end.x | end.y) & destMask) &&
                         !((m.source->m_dims.x | m.source->m_dims.y) & sourceMask) &&
                         !((dest->m_dims.x | dest->m_dims.y) & destMask);
    u32 levels = std::min(dest->m_levels, m.source->m_levels);
    // The direct way copies several levels at once, which needs sizes that halve evenly. All else
    // goes through single pixels and gives level 0 alone.
    if (aligned && IsPow2(dest->m_dims) && IsPow2(m.source->m_dims) &&
        ImgBltIsPossible(dest->m_format, m.source->m_format, m.value)) {
        GrImageBltRect(dest->GetBits(), nullptr, dest->m_format, overlap.position, dest->m_dims, sourceBits, nullptr,
                       m.source->m_format, from, m.source->m_dims, levels, m.value);
    } else {
        CopyPixels(dest, m.source, sourceBits, overlap, m.value);
        levels = 1;
    }
    // Smaller levels that weren't copied still show the old picture. With 7 levels here and 5 from
    // the source, the last two are built anew; after CopyPixels it is all but the first.
    if (levels < dest->m_levels)
        GrImageBuildMips(dest->GetBits(), nullptr, dest->m_format, dest->m_dims.x, dest->m_dims.y, levels,
                         dest->m_levels, 0);
    // Comes after the smaller levels are done, since the back ends may read those too. The
    // rectangle is in pixels of level 0.
    GrDevicesUpdateTexture(dest, {static_cast<i32>(overlap.position.x), static_cast<i32>(overlap.position.y),
                                  static_cast<i32>(end.x), static_cast<i32>(end.y)});
}

// ---- All modifications ----

void Duplicate(CGrTexture* dest, CGrTexture* source) {
    u8** sourceBits = source->GetBits();
    if (!sourceBits) return;
    // Size, format and levels are taken now and not when the copy was ordered, as a file or an
    // earlier change may have set them since.
    dest->m_format = source->m_format;
    dest->m_dims = source->m_dims;
    dest->m_levels = source->m_levels;
    u8** bits = GrImageAlloc(dest->m_format, dest->m_dims, dest->m_levels);
    for (u32 level = 0; level < dest->m_levels; ++level)
        std::memcpy(bits[level], sourceBits[level], ImgCalcLevelSize(dest->m_format, dest->m_dims, level));
    dest->SetBits(bits);
    dest->m_state = CGrTexture::READY;
    // Back ends that have met the copy before know it by the placeholder's size, so an update of
    // the contents wouldn't do.
    GrDevicesDropResource(DDI_ID_TEXTURE, dest->GetId());
    GrDevicesTextureChanged(dest);
}

// Level 0 is the largest. Another one ends the chain in front of it.
void RemoveLevel(CGrTexture* texture, u32 level) {
    // The last level can't be removed, and a level outside the chain is ignored.
    if (texture->m_levels < 2 || level >= texture->m_levels) return;
    if (level) {
        // Lowers the count and leaves the pixels in the block: removing level 4 of 7 keeps 0 to 3.
        texture->m_levels = level;
    } else {
        u8** bits = texture->GetBits();
        // Counts what the block really holds, which may be more than m_levels after an earlier
        // cut. With 7 stored and 4 in use, taking away the largest leaves 6 stored and 3 in use.
        u32 stored = 0;
        while (bits[stored])
            ++stored;
        // Must come before ImgMemSetLevels, which is given the new size of the largest level.
        texture->m_dims = ImgHalveDims(texture->m_dims);
        --texture->m_levels;
        texture->SetBits(ImgMemSetLevels(bits, texture->m_format, texture->m_dims, stored - 1));
    }
    GrDevicesDropResource(DDI_ID_TEXTURE, texture->GetId());
    GrDevicesTextureChanged(texture);
}

// The pictures must be there, as ArePicturesThere tells; most cases use the pixels without a
// check.
void Apply(const Modification& m) {
    CGrTexture* dest = m.dest;
    // For changes that keep size and format, so that the back ends can refresh what they have.
    const auto updateAll = [&] {
        GrDevicesUpdateTexture(dest, {0, 0, static_cast<i32>(dest->m_dims.x), static_cast<i32>(dest->m_dims.y)});
    };
    switch (m.kind) {
        case MODIFY_COPY:
            return Copy(m);
        case MODIFY_DUPLICATE:
            return Duplicate(dest, m.source);
        case MODIFY_REMOVE_LEVEL:
            return RemoveLevel(dest, m.value);
        case MODIFY_ADJUST_COLOR: {
            const auto [brightness, contrast, hue, saturation, value] = m.adjust;
            ImgAdjMatrix matrix;
            ImgAdjMatrixIdentity(&matrix);
            // Neutral values add nothing to the matrix. Brightness and contrast go in before hue,
            // saturation and value.
            if (brightness != 0 || contrast != 1) ImgAdjMatrixBrightness(brightness, contrast, &matrix);
            if (hue != 0 || saturation != 1 || value != 1) ImgAdjMatrixHsv(hue, saturation, value, &matrix);
            ImgAdjApply(dest->GetBits(), dest->m_format, dest->m_dims, dest->m_levels, matrix);
            return updateAll();
        }
        case MODIFY_UNPACK:
            ImgUnpack(dest->GetBits(), dest->m_format, dest->m_dims, dest->m_levels, m.value);
            return updateAll();
        case MODIFY_FLIP:
            GrImageFlip(dest->GetBits(), dest->m_format, dest->m_dims, dest->m_levels, m.value);
            return updateAll();
    }
}

// Time is checked before a change and added up after it, so a single long one can overrun the
// budget, and the next ones then wait.
void ApplyInTime(Queue* queue, const Modification& m) {
    const u64 start = PlatTimeCounter();
    Apply(m);
    queue->timeUsed += PlatTimeCounter() - start;
    ++queue->appliedInFrame;
}

// A duplicate has no picture of its own before it is made.
bool ArePicturesThere(const Modification& m) {
    return (m.kind == MODIFY_DUPLICATE || m.dest->IsReady()) && (!m.source || m.source->IsReady());
}

// Nothing will ever come of it: a file can't be decoded.
bool IsHopeless(const Modification& m) {
    return m.dest->m_state == CGrTexture::BROKEN || (m.source && m.source->m_state == CGrTexture::BROKEN);
}

void Submit(const Modification& m) {
    ASSERT(m.dest->m_flags & GR_TEXTURE_ENABLE_MODIFICATION);
    ASSERT(!m.dest->IsRenderTarget());
    Queue& queue = State();
    // A waiting copy from the destination must still see the old picture, so waiting reads hold a
    // write back. Two reads don't disturb each other: while a copy from T waits, another copy from
    // T may go at once, but a flip of T must queue.
    const bool isFree =
        !m.dest->m_waitingWrites && !m.dest->m_waitingReads && (!m.source || !m.source->m_waitingWrites);
    if (isFree && ArePicturesThere(m) && queue.HasTime()) return ApplyInTime(&queue, m);
    ++m.dest->m_waitingWrites;
    // The reference keeps the texture alive if its last handle closes before the change is done.
    m.dest->AddRef();
    if (m.source) {
        ++m.source->m_waitingReads;
        m.source->AddRef();
    }
    queue.waiting.push_back(m);
    // The mark is that of the time of the call; switching hurry off later doesn't take it away.
    queue.waiting.back().isUrgent = queue.isUrgent;
}

// Undoes what Submit did for a queued change. The count goes down first, because Release may
// destroy the texture.
void Finish(const Modification& m) {
    --m.dest->m_waitingWrites;
    m.dest->Release();
    if (!m.source) return;
    --m.source->m_waitingReads;
    m.source->Release();
}

// Those that can be done and have time, or the urgent ones of them.
void ApplyWaiting(Queue* queue, bool urgentOnly) {
    const u32 look = ++queue->look;
    std::vector<Modification> before;
    // Takes the old list away, so that those that must go on waiting can be added to the emptied
    // queue in their old order.
    before.swap(queue->waiting);
    for (const Modification& m : before) {
        // An earlier one still waits to change the textures, or to copy from them.
        const bool blocked = m.dest->m_writtenLook == look || m.dest->m_readLook == look ||
                             (m.source && m.source->m_writtenLook == look);
        if (!blocked && IsHopeless(m)) {
            // Breaks the copy as well, so that later changes of it, or copies from it, are found
            // hopeless in this same look and don't wait forever.
            if (m.kind == MODIFY_DUPLICATE) m.dest->m_state = CGrTexture::BROKEN;
            Finish(m);
        } else if (!blocked && (m.isUrgent || !urgentOnly) && ArePicturesThere(m) && queue->HasTime()) {
            ApplyInTime(queue, m);
            Finish(m);
        } else {
            // Marks both textures, so that later changes in the list that depend on them stay
            // behind this one. In an urgent look this also holds back an urgent change that
            // follows an ordinary one on the same texture.
            m.dest->m_writtenLook = look;
            if (m.source) m.source->m_readLook = look;
            queue->waiting.push_back(m);
        }
    }
}

}  // namespace

void GrTextureModificationsEndFrame() {
    Queue& queue = State();
    // Also needed with an empty queue, since Submit spends from the same budget in the coming
    // frame.
    queue.BeginFrame();
    if (queue.waiting.empty()) return;
    // Urgent changes get the first go at the budget, and the second look has what is left.
    if (std::ranges::any_of(queue.waiting, &Modification::isUrgent)) ApplyWaiting(&queue, true);
    ApplyWaiting(&queue, false);
}

// Everything is done in the order of the queue, so no marks are needed to keep changes apart.
void GrTextureModificationsFinish() {
    for (const Modification& m : std::exchange(State().waiting, {})) {
        // Does nothing for a duplicate, which has no file. If its own change stood earlier in the
        // list, it has been made by now.
        m.dest->WaitForFile();
        if (m.source) m.source->WaitForFile();
        if (ArePicturesThere(m))
            Apply(m);
        else if (m.kind == MODIFY_DUPLICATE)
            m.dest->m_state = CGrTexture::BROKEN;
        Finish(m);
    }
}

HGrTexture GrTextureDuplicate(HGrTexture texture) {
    ASSERT(texture);
    CGrTexture* source = GrTextureFromHandle(texture);
    // A texture that can't be modified can be shared, so a second handle to it is enough.
    if (!(source->m_flags & GR_TEXTURE_ENABLE_MODIFICATION)) return HandleDuplicate(texture);
    CGrTexture* copy = new CGrTexture(source->m_kind, source->m_flags);
    // Until the copy is made, it counts as a texture without a picture, and changes ordered for it
    // queue up behind the duplication.
    copy->m_state = CGrTexture::WAITING;
    const HGrTexture handle = GrTextureMakeHandle(copy);
    Submit({.kind = MODIFY_DUPLICATE, .dest = copy, .source = source});
    return handle;
}

void GrTextureCopy(HGrTexture dest, const Coord2i& position, HGrTexture source, u32 flags) {
    GrTextureBlt(dest, position, source, {}, flags, 0);
}

void GrTextureBlt(HGrTexture dest, const Coord2i& position, HGrTexture source, const Rect4i& sourceRect, u32 flags,
                  u32 flags2) {
    Submit({.kind = MODIFY_COPY,
            .dest = GrTextureFromHandle(dest),
            .source = GrTextureFromHandle(source),
            .position = position,
            .sourceRect = sourceRect,
            .value = flags | flags2});
}

void GrTextureAdjustColor(HGrTexture texture, f32 brightness, f32 contrast, f32 hue, f32 saturation, f32 value) {
    Submit({.kind = MODIFY_ADJUST_COLOR,
            .dest = GrTextureFromHandle(texture),
            .adjust = {brightness, contrast, hue, saturation, value}});
}

void GrTextureUnpack(HGrTexture texture, bool lowHalf) {
    Submit({.kind = MODIFY_UNPACK, .dest = GrTextureFromHandle(texture), .value = lowHalf});
}

void GrTextureRemoveLevel(HGrTexture texture, u32 level) {
    Submit({.kind = MODIFY_REMOVE_LEVEL, .dest = GrTextureFromHandle(texture), .value = level});
}

void GrTextureFlip(HGrTexture texture, u32 flags) {
    Submit({.kind = MODIFY_FLIP, .dest = GrTextureFromHandle(texture), .value = flags});
}

// Holds for the calls that follow until it is switched back; what already waits keeps its mark.
void GrTextureHurryModifications(bool hurry) {
    State().isUrgent = hurry;
}

// Without the limit HasTime is true for all, but changes that already wait are still left until
// the end of the frame.
void GrTextureLimitModifications(bool limit) {
    State().isLimited = limit;
}

/*
 * Writes joints and motions into a stored model. AddSkeleton stores bones and action points, then
 * lays the motions one after another on a single time line, where AddMotion samples each at even
 * steps. ReachFor solves limbs of two bones for whoever makes the poses. Poses have z upwards, and
 * ToModel changes them at the moment they are stored.
 */
#include "Pack/People/Move.h"

namespace {

constexpr u32 FIRST_SEQUENCE = 1;

// Heights grow downwards in models, and turns go the other way round.
Coord3f ToModel(const Coord3f& p) {
    return {p.x, p.y, -p.z};
}
// Flipping z negates x and y of a turn, and reversing it negates all three; together just z
// changes.
Turn ToModel(const Turn& turn) {
    return {turn.x, turn.y, -turn.z, turn.w};
}

// Looks up the right side and mirrors the answer: the left forearm, 13, becomes 8, whose parent 7
// becomes 12. The root leaves early, as -1 would not survive the cast to u8.
i32 GetParent(u8 bone) {
    static constexpr i8 PARENTS[BONE_LEFT_COLLAR] = {-1,         BONE_ROOT,    BONE_HIPS,  BONE_SPINE,
                                                     BONE_CHEST, BONE_NECK,    BONE_CHEST, BONE_COLLAR,
                                                     BONE_ARM,   BONE_FOREARM, BONE_HAND};
    if (!bone) return -1;
    const bool isLeft = BoneMirror(bone) < bone;
    const u8 right = isLeft ? BoneMirror(bone) : bone;
    const u8 parent = static_cast<u8>(right < BONE_THIGH    ? PARENTS[right]
                                      : right == BONE_THIGH ? i32{BONE_HIPS}
                                                            : right - 1);
    return isLeft ? BoneMirror(parent) : parent;
}

void AddMotion(const Motion& motion, u32 id, u32 time, StoredModel* model) {
    constexpr f32 KEYS_PER_SECOND = 16;
    // 0.84 seconds give 13 steps and so 14 keys, as both ends get one. A motion has to last long
    // enough for one step, because `keys` is a divisor below.
    const u32 keys = static_cast<u32>(std::lround(motion.seconds * KEYS_PER_SECOND));
    const u32 ticks = static_cast<u32>(std::lround(motion.seconds * MODEL_TICKS_PER_SECOND));
    MdlFileSequence sequence = {};
    sequence.id = id;
    sequence.start = time;
    sequence.end = time + ticks;
    sequence.loopStart = motion.isKept ? -1 : 0;
    sequence.firstEvent = static_cast<u8>(model->events.size());
    for (const auto& [part, value] : motion.events)
        model->events.push_back({static_cast<u32>(part * static_cast<f32>(ticks)), value});  // since its start
    sequence.endEvent = static_cast<u8>(model->events.size());
    model->sequences.push_back(sequence);
    for (u32 key = 0; key <= keys; ++key) {
        const u32 at = time + ticks * key / keys;
        const Pose pose = motion.pose(static_cast<f32>(key) / static_cast<f32>(keys));
        model->bones[BONE_HIPS].positions.push_back({at, ToModel(pose.hips)});
        for (u32 bone = BONE_HIPS; bone < BONES; ++bone)
            model->bones[bone].rotations.push_back({at, ToModel(pose.turns[bone])});
    }
}

}  // namespace

// Finds the middle joint by the law of cosines: with bones of 20 and 20 and a distance of 24, it
// lies 576 / 48 = 12 along the way and sqrt(400 - 144) = 16 to the front. A place out of reach is
// approached as far as 0.9985 of the full length, which keeps a slight bend. `front` must not
// point along the way.
Reach ReachFor(const Coord3f* joints, const Coord3f& from, const Coord3f& to, const Coord3f& front) {
    const f32 upper = MathLength(joints[1] - joints[0]), lower = MathLength(joints[2] - joints[1]);
    const Coord3f way = to - from, down = MathNormalize(way);
    const f32 length = std::clamp(MathLength(way), std::fabs(upper - lower) + 0.5f, (upper + lower) * 0.9985f);
    const Coord3f ahead = MathNormalize(front - down * MathDot(front, down));
    const f32 part = (upper * upper - lower * lower + length * length) / (2 * length);
    const Coord3f middle = from + down * part + ahead * std::sqrt(std::max(upper * upper - part * part, 0.0f));
    return {TurnTo(joints[1] - joints[0], middle - from), TurnTo(joints[2] - joints[1], from + down * length - middle)};
}

void AddSkeleton(const Coord3f (&joints)[BONES], std::vector<ActionPoint> points, const std::vector<Motion>& motions,
                 StoredModel* model) {
    for (u8 bone = 0; bone < BONES; ++bone)
        model->bones.push_back({.parent = GetParent(bone), .pivot = ToModel(joints[bone])});
    std::ranges::stable_sort(points, {}, &ActionPoint::bone);
    for (const ActionPoint& point : points)
        model->actionPoints.push_back({point.id, ToModel(point.offset), point.bone, 0});

    // Sorting by id puts the sequences on the time line in that order. There has to be at least
    // one motion.
    std::vector<std::pair<u32, const Motion*>> byId = {{FIRST_SEQUENCE, &motions[0]}};
    for (const Motion& motion : motions)
        byId.push_back({motion.id.value, &motion});
    std::ranges::sort(byId);
    u32 time = 0;
    for (const auto& [id, motion] : byId) {
        AddMotion(*motion, id, time, model);
        // A second of space, so that no two sequences have keys at the same time.
        time = model->sequences.back().end + MODEL_TICKS_PER_SECOND;
    }
}

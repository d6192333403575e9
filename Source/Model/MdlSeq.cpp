#include "Model/MdlSeq.h"

#include <algorithm>

#include "Base/Log.h"
#include "Model/MdlPose.h"

namespace {

constexpr i32 BLEND_TICKS = 20000;
constexpr i32 SEAM_TICKS = 10000;  // at both ends of a loop
constexpr u32 NO_FALLBACK = 0xFFFFFFFF;
constexpr u32 ORIGIN_POINT = 36543;

std::vector<ModelSeqFallback> s_fallback;  // by id

const std::vector<MdlSequence>& Sequences(const CModel* model) {
    return model->m_skel->m_data->sequences;
}

std::vector<MdlSequence>::const_iterator LowerBound(const CModel* model, u32 sequenceId) {
    return std::lower_bound(Sequences(model).begin(), Sequences(model).end(), sequenceId,
                            [](const MdlSequence& sequence, u32 id) { return sequence.id < id; });
}

const MdlSequence* FindExactly(const CModel* model, u32 sequenceId) {
    const auto found = LowerBound(model, sequenceId);
    return found != Sequences(model).end() && found->id == sequenceId ? &*found : nullptr;
}

// The blend's share by its clock, without its weight.
f32 Ramp(const CModel* model) {
    const i32 clock = model->m_blendClock, fadeOut = model->m_blendTime - model->m_rampOut;
    if (clock < model->m_rampIn)
        return 1 - static_cast<f32>(model->m_rampIn - clock) / static_cast<f32>(model->m_rampIn);
    if (clock > fadeOut) return 1 - static_cast<f32>(clock - fadeOut) / static_cast<f32>(model->m_rampOut);
    return 1;
}

void EndBlend(CModel* model) {
    model->m_blendTime = model->m_blendClock = 0;
    model->m_flags &= ~MODEL_FLAG_OVERLAY;
}

// The rest of what a time beyond either end comes to.
i32 Wrap(i64 time, i64 loopStart, i64 end) {
    const i64 length = end - loopStart;
    if (time > end) return static_cast<i32>(loopStart + (time - loopStart) % length);
    if (time < loopStart) return static_cast<i32>(end - (end - time) % length);
    return static_cast<i32>(time);
}

// False when there is nothing left to play.
bool AdvanceSlot(CModel* model, MdlSlot* slot, i32 ticks) {
    const MdlSequence& s = *slot->sequence;
    if (slot->flags & MODEL_PLAY_FROZEN) return s.start != s.end;
    const i32 old = slot->time;
    const i64 time = i64{old} + ticks;
    const auto fire = [&](i32 from, i32 to) {
        ModelFireSounds(model, &s, from - s.start, to - s.start);
        ModelFireSpawns(model, &s, from, to);
    };
    if (time >= s.start && time < s.end) {
        slot->time = static_cast<i32>(time);
        fire(old, slot->time);
        return true;
    }
    if (s.start >= s.end) return false;
    const bool canLoop = s.loopStart >= 0 && s.loopStart < i64{s.end} - s.start;
    if (slot->flags & MODEL_PLAY_ONCE || !canLoop) {
        slot->time = s.end;
        if (old >= s.end) return false;
        fire(old, s.end);
        return true;
    }
    const i32 loopStart = s.start + s.loopStart;
    slot->time = Wrap(time, loopStart, s.end);
    fire(old, s.end);
    if (time != s.end) fire(loopStart, slot->time);
    return true;
}

void AdvanceAndMark(CModel* model, MdlSlot* slot, i32 ticks) {
    if (AdvanceSlot(model, slot, ticks)) model->m_flags |= MODEL_FLAG_DIRTY;
}

// Moves a running blend or overlay on; answers its weight, 0 when it has ended.
f32 AdvanceBlend(CModel* model, i32 ticks) {
    model->m_blendClock += ticks;
    if (model->m_blendClock <= 0 || model->m_blendClock >= model->m_blendTime) {
        EndBlend(model);
        return 0;
    }
    const f32 weight = Ramp(model) * model->m_blendWeight;
    AdvanceAndMark(model, &model->m_blend, ticks);
    return weight;
}

// Near the ends of a loop the pose mixes with that at the other end.
f32 BlendSeam(CModel* model) {
    const MdlSlot& main = model->m_main;
    const MdlSequence& s = *main.sequence;
    if (main.flags & (MODEL_PLAY_NO_BLEND | MODEL_PLAY_ONCE) || s.loopStart || i64{s.end} - s.start <= 2 * SEAM_TICKS)
        return 0;
    const i32 sinceStart = main.time - s.start, untilEnd = s.end - main.time;
    const i32 distance = std::min(sinceStart, untilEnd);
    if (distance >= SEAM_TICKS) return 0;
    model->m_blend = main;
    model->m_blend.time = sinceStart < SEAM_TICKS ? s.end : s.start;
    model->m_blendWeight = 0;
    return 0.5f - static_cast<f32>(distance) / (2 * SEAM_TICKS);
}

}  // namespace

// ---- The slots ----

const MdlSequence* ModelFindSequenceById(const CModel* model, u32 sequenceId) {
    if (const MdlSequence* found = FindExactly(model, sequenceId)) return found;
    const auto fallback = std::lower_bound(s_fallback.begin(), s_fallback.end(), sequenceId,
                                           [](const ModelSeqFallback& entry, u32 id) { return entry.id < id; });
    if (fallback != s_fallback.end() && fallback->id == sequenceId && fallback->fallback != NO_FALLBACK)
        if (const MdlSequence* found = FindExactly(model, fallback->fallback)) return found;
    return Sequences(model).data();
}

void ModelStartSequence(CModel* model, const MdlSequence* sequence, u32 flags) {
    model->m_flags |= MODEL_FLAG_DIRTY;
    if (flags & MODEL_PLAY_KEEP_TIME && model->m_main.sequence == sequence) {
        model->m_main.flags = flags;
        return;
    }
    // The old sequence goes on and fades out, unless something else is fading that shows more.
    if (flags & MODEL_PLAY_NO_BLEND) {
        EndBlend(model);
        model->m_blendWeight = 0;
    } else if ((model->m_blendClock < model->m_blendTime ? Ramp(model) * model->m_blendWeight : 0) < 0.5f) {
        EndBlend(model);
        model->m_blend = model->m_main;
        model->m_blendTime = model->m_rampOut = BLEND_TICKS;
        model->m_rampIn = 0;
        model->m_blendWeight = 1;
    }
    model->m_main = {flags, flags & MODEL_PLAY_AT_END ? sequence->end : sequence->start, sequence};
    ModelRestartChildren(model, sequence->id);
}

void ModelRestartChildren(CModel* model, u32 sequenceId) {
    if (!model->m_childCount) return;
    for (u32 i = 0; i < model->m_actionPoints.size(); ++i) {
        const bool isOrigin = model->m_skel->m_actionPoints[i].id == ORIGIN_POINT;
        for (CModel* child : model->m_actionPoints[i].children) {
            if (!(child->m_flags & MODEL_FLAG_PARENT_SEQUENCE) || !child->m_skel->IsValid()) continue;
            const bool keepTime = isOrigin || child->m_flags & MODEL_FLAG_TRANSIENT;
            ModelStartSequence(child, ModelFindSequenceById(child, sequenceId),
                               child->m_main.flags | (keepTime ? MODEL_PLAY_KEEP_TIME : 0u));
        }
    }
}

f32 ModelAdvance(CModel* model, i32 ticks) {
    AdvanceAndMark(model, &model->m_main, ticks);
    const bool isBlending = model->m_blendTime || model->m_flags & MODEL_FLAG_OVERLAY;
    f32 weight = isBlending ? AdvanceBlend(model, ticks) : 0;
    if (!model->m_blendTime) weight = BlendSeam(model);
    for (u32 i = 0; i < model->m_deformers.size();) {
        if (AdvanceSlot(model, &model->m_deformers[i].slot, ticks)) {
            model->m_flags |= MODEL_FLAG_DIRTY;
            ++i;
        } else {
            model->m_deformers.erase(model->m_deformers.begin() + i);
        }
    }
    return weight;
}

// ---- Calls of the game ----

void ModelPlaySequence(HModel model, u32 sequenceId, u32 flags) {
    CModel* ptr = ModelFromHandle(model);
    if (ptr->m_skel->IsValid()) ModelStartSequence(ptr, ModelFindSequenceById(ptr, sequenceId), flags);
}

void ModelPlaySequenceIndex(HModel model, u32 sequenceIndex, u32 flags) {
    CModel* ptr = ModelFromHandle(model);
    if (!ptr->m_skel->IsValid()) return;
    const u32 seqIndex = sequenceIndex, m_seqCount = static_cast<u32>(Sequences(ptr).size());
    ASSERT(seqIndex < m_seqCount);
    ModelStartSequence(ptr, &Sequences(ptr)[seqIndex], flags);
}

void ModelPlaySequenceOverlay(HModel model, u32 sequenceIndex, f32 startOffset, f32 blendTime, f32 rampIn, f32 rampOut,
                              f32 blendRatio) {
    CModel* ptr = ModelFromHandle(model);
    ASSERT(blendRatio > 0 && blendRatio <= 1.0f);
    if (!ptr->m_skel->IsValid() || ptr->m_flags & MODEL_FLAG_OVERLAY) return;
    const i32 rampInTime = MdlSecondsToTicks(rampIn), rampOutTime = MdlSecondsToTicks(rampOut);
    const i32 blendTicks = MdlSecondsToTicks(blendTime);
    ASSERT(rampInTime + rampOutTime <= blendTicks);
    const u32 seqIndex = sequenceIndex, m_seqCount = static_cast<u32>(Sequences(ptr).size());
    ASSERT(seqIndex < m_seqCount);

    const MdlSequence& sequence = Sequences(ptr)[seqIndex];
    const i64 start = i64{sequence.start} + MdlSecondsToTicks(startOffset);
    ptr->m_blend = {0, static_cast<i32>(std::min<i64>(start, sequence.end)), &sequence};
    ptr->m_blendTime = blendTicks;
    ptr->m_rampIn = rampInTime;
    ptr->m_rampOut = rampOutTime;
    ptr->m_blendWeight = blendRatio;
    ptr->m_blendClock = 0;
    ptr->m_flags |= MODEL_FLAG_OVERLAY | MODEL_FLAG_DIRTY;
    ModelRestartChildren(ptr, sequence.id);
}

void ModelFindSequence(HModel model, u32 sequenceId, u32* seqCount, u32* seqStartIndex) {
    ASSERT(seqCount);
    ASSERT(seqStartIndex);
    const CModel* ptr = ModelFromHandle(model);
    const auto first = LowerBound(ptr, sequenceId);
    const auto end =
        std::find_if(first, Sequences(ptr).end(), [&](const MdlSequence& s) { return s.id != sequenceId; });
    *seqStartIndex = static_cast<u32>(first - Sequences(ptr).begin());
    *seqCount = static_cast<u32>(end - first);
}

void ModelGetSequenceInfo(HModel model, u32 sequenceIndex, ModelSeqInfo* data) {
    ASSERT(data);
    const CModel* ptr = ModelFromHandle(model);
    if (sequenceIndex >= Sequences(ptr).size()) {
        LogMsg(LOG_ERROR, "Attempt to query invalid sequence %d on model %S", sequenceIndex,
               FileGetDisplayName(ptr->m_skel->m_name.c_str()).c_str());
        sequenceIndex = 0;
    }
    *data = {};
    if (!ptr->m_skel->IsValid()) return;
    const MdlSequence& s = Sequences(ptr)[sequenceIndex];
    *data = {s.id, static_cast<f32>(i64{s.end} - s.start) * MODEL_SECONDS_PER_TICK, s.value};
}

std::span<const ModelSeqEvent> ModelGetSequenceEvents(HModel model, u32 sequenceIndex) {
    const std::vector<MdlSequence>& sequences = Sequences(ModelFromHandle(model));
    if (sequenceIndex >= sequences.size()) return {};
    return {sequences[sequenceIndex].events, sequences[sequenceIndex].eventCount};
}

void ModelGetSequenceIds(HModel model, TArray<u32>* sequenceArray) {
    ASSERT(sequenceArray);
    for (const MdlSequence& sequence : Sequences(ModelFromHandle(model)))
        sequenceArray->Add(sequence.id);
}

void ModelSetSequenceFallbacks(std::span<const ModelSeqFallback> fallbacks) {
    ASSERT(s_fallback.empty());
    s_fallback.assign(fallbacks.begin(), fallbacks.end());
    std::stable_sort(s_fallback.begin(), s_fallback.end(),
                     [](const ModelSeqFallback& a, const ModelSeqFallback& b) { return a.id < b.id; });
}

// ---- Deformers ----

static void LogNoDeformer(const CModel* model, const char* format, u32 sequenceId, u32 variant = 0) {
    LogMsg(LOG_ERROR, format, FileGetDisplayName(model->m_skel->m_name.c_str()).c_str(), sequenceId, variant);
}

void ModelAddDeformer(CModel* model, const MdlSequence* sequence, u32 variant, f32 weight, u32 flags) {
    if (!model->m_skel->IsValid()) return;
    bool isPlaying = false;
    for (MdlDeformerEntry& entry : model->m_deformers) {
        if (entry.slot.sequence != sequence) continue;
        entry.slot.flags = flags;
        if (!(flags & MODEL_PLAY_KEEP_TIME)) entry.slot.time = sequence->start;
        isPlaying = true;
    }
    model->m_flags |= MODEL_FLAG_DIRTY;
    if (isPlaying) return;

    const std::vector<MdlDeformer>& deformers = ModelGetAnimationSet(model->m_skel, sequence)->m_deformers;
    const auto deformer = std::find_if(deformers.begin(), deformers.end(), [&](const MdlDeformer& d) {
        return d.sequenceId == sequence->id && d.variant >= variant;
    });
    if (deformer == deformers.end())
        return LogNoDeformer(model, "model %s has no deformers for sequence 0x%x:%d", sequence->id, variant);
    for (u32 bone : deformer->bones)
        if (bone)
            model->m_deformers.push_back(
                {{flags, sequence->start, sequence}, bone - 1, std::clamp(weight, 0.0f, 1.0f)});
    std::stable_sort(model->m_deformers.begin(), model->m_deformers.end(),
                     [](const MdlDeformerEntry& a, const MdlDeformerEntry& b) { return a.bone < b.bone; });
}

void ModelPlayDeformer(HModel model, u32 sequenceId, f32 weight, u32 flags) {
    CModel* ptr = ModelFromHandle(model);
    const MdlSequence* sequence = FindExactly(ptr, sequenceId);
    if (!sequence) return LogNoDeformer(ptr, "model %s has no deformers for sequence 0x%x", sequenceId);
    ModelAddDeformer(ptr, sequence, 0, weight, flags);
}

void ModelSetDeformerTime(HModel model, u32 sequenceId, f32 fraction) {
    CModel* ptr = ModelFromHandle(model);
    const MdlSequence* sequence = FindExactly(ptr, sequenceId);
    if (!sequence) return;
    const f32 length = static_cast<f32>(i64{sequence->end} - sequence->start);
    const i32 time = sequence->start + static_cast<i32>(std::clamp(fraction, 0.0f, 1.0f) * length);
    for (MdlDeformerEntry& entry : ptr->m_deformers)
        if (entry.slot.sequence == sequence) entry.slot.time = time;
    ptr->m_flags |= MODEL_FLAG_DIRTY;
}

void ModelStopDeformer(HModel model, u32 sequenceId) {
    CModel* ptr = ModelFromHandle(model);
    const MdlSequence* sequence = FindExactly(ptr, sequenceId);
    std::erase_if(ptr->m_deformers, [&](const MdlDeformerEntry& entry) { return entry.slot.sequence == sequence; });
    ptr->m_flags |= MODEL_FLAG_DIRTY;
}

#include <algorithm>

#include "Graphics/GrTransform.h"
#include "Model/MdlSeq.h"
#include "Model/MdlView.h"

namespace {

constexpr u32 SOUND_TYPE_WORLD = 1;

void Start(CModel* model, std::vector<MdlSound>* list, const MdlFileSound& record, u32 flags) {
    const Coord3f position = {static_cast<f32>(record.x), static_cast<f32>(record.y), static_cast<f32>(record.z)};
    const std::u16string name =
        MdlResolvePath(model->m_skel->m_name, model->m_skel->m_data->soundPaths[record.pathIndex]);
    const HSound sound = SndPlayAt(name.c_str(), flags | SOUND_TYPE_WORLD | SND_FLAG_MOVING,
                                   GrMatrixTransformPoint(ModelGetBasis(model), position), record.range);
    if (!sound) return;  // there is none
    for (const MdlSoundValue& value : model->m_soundValues)
        SndSetSoundValue(sound, value.key, value.value);
    list->push_back({sound, position});
    model->m_flags |= MODEL_FLAG_SOUNDS;
}

}  // namespace

void ModelFireSounds(CModel* model, const MdlSequence* sequence, i32 from, i32 to) {
    const MdlSkeletonData& data = *model->m_skel->m_data;
    if (data.sounds.empty() || model->m_flags & MODEL_CREATE_NO_SOUNDS) return;
    const u32 index = static_cast<u32>(sequence - data.sequences.data());
    const auto first = std::lower_bound(data.soundSequences.begin(), data.soundSequences.end(), index);
    for (std::size_t i = first - data.soundSequences.begin();
         i < data.sounds.size() && data.soundSequences[i] == index && data.sounds[i].time < to; ++i)
        if (data.sounds[i].time >= from)
            Start(model, &model->m_sounds, data.sounds[i],
                  model->m_flags & MODEL_CREATE_PRIORITY_SOUNDS ? SND_FLAG_PRIORITY : 0u);
}

void ModelStartAmbientSounds(CModel* model) {
    const MdlSkeletonData& data = *model->m_skel->m_data;
    if (model->m_flags & MODEL_CREATE_NO_SOUNDS || !model->m_ambientSounds.empty()) return;
    for (u32 i = 0; i < data.sounds.size(); ++i)
        if (data.soundSequences[i] >= data.sequences.size())
            Start(model, &model->m_ambientSounds, data.sounds[i], SND_FLAG_LOOPING);
}

void ModelUpdateSounds(CModel* model) {
    model->m_flags &= ~MODEL_FLAG_SOUNDS;
    const GrMatrix basis = ModelGetBasis(model);
    for (std::vector<MdlSound>* list : {&model->m_sounds, &model->m_ambientSounds}) {
        std::erase_if(*list, [&](const MdlSound& sound) {
            const bool hasEnded = !SndSetPosition(sound.sound, GrMatrixTransformPoint(basis, sound.position));
            if (hasEnded) HandleClose(sound.sound);
            return hasEnded;
        });
        if (!list->empty()) model->m_flags |= MODEL_FLAG_SOUNDS;
    }
}

void ModelCloseSounds(CModel* model) {
    for (std::vector<MdlSound>* list : {&model->m_sounds, &model->m_ambientSounds}) {
        for (const MdlSound& sound : *list)
            HandleClose(sound.sound);
        list->clear();
    }
}

void ModelSetSoundValue(HModel model, u32 key, i32 value) {
    CModel* ptr = ModelFromHandle(model);
    std::vector<MdlSoundValue>& values = ptr->m_soundValues;
    const auto place = std::lower_bound(values.begin(), values.end(), key,
                                        [](const MdlSoundValue& entry, u32 k) { return entry.key < k; });
    if (place == values.end() || place->key != key) {
        values.insert(place, {key, value});
    } else {
        if (place->value == value) return;
        place->value = value;
    }
    for (const std::vector<MdlSound>* list : {&ptr->m_sounds, &ptr->m_ambientSounds})
        for (const MdlSound& sound : *list)
            SndSetSoundValue(sound.sound, key, value);
}

void ModelGetSoundFiles(HModel model, u32 key, std::vector<const char16_t*>* files) {
    ASSERT(files);
    const MdlSkeletonData& data = *ModelFromHandle(model)->m_skel->m_data;
    for (const MdlFileKeyedSound& sound : data.keyedSounds)
        if (sound.key == key) files->push_back(data.soundPaths[sound.pathIndex].c_str());
}

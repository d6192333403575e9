#pragma once
#include "Model/MdlInst.h"

// What changes an instance's looks from frame to frame.

// The opacity that is asked for, and the one that is shown; both reach the children that follow their parent.
void ModelSetTargetOpacity(CModel* model, u32 opacity);
void ModelSetCurrentOpacity(CModel* model, u32 opacity);

void ModelPoseUnseen(CModel* model);  // brings what hangs from the bones of one that wasn't drawn where it is now

GrColor ModelGetBaseColor(const CModel* model);  // with the current opacity
const MdlMtls* ModelGetShownMtls(const CModel* model);

// A submodel is drawn as long as nothing hides it.
void ModelHideSubmodel(CModel* model, u32 index, EModelHidden reason, bool isHidden);
// After the pose: colours, material constants and the visibility of parts, as the tracks tell.
void ModelAnimateLooks(CModel* model);

// The time of a track that follows the main sequence, or that runs freely by the model clock.
i32 MdlGetTrackTime(const CModel* model, std::span<const i32> times, bool followsSequence);
template <class V>
u32 MdlFindTrack(const std::vector<TMdlTrack<V>>& tracks, u32 id) {  // its place, counted from 1; 0: none
    for (u32 i = 0; id && i < tracks.size(); ++i)
        if (tracks[i].id == id) return i + 1;
    return 0;
}

struct MdlMtlColor {
    u32 flags2;  // EMdlMtlFlag2
    u32 track;   // counts from 1; 0: none
};
MdlMtlColor ModelGetMtlColor(const CModelGeometry& geometry, u32 materialIndex);

#pragma once
#include "Model/MdlInst.h"

// Where models stand, and from where they are seen.

struct MdlView {
    Coord3f position;
    Coord4f facingRows[3] = {};   // turns the y axis to the viewer
    Coord4f uprightRows[3] = {};  // the same about the vertical axis alone
};
const MdlView& ModelGetView();

GrMatrix MdlScale(const GrMatrix& matrix, f32 scale);
// By position and axes, without the scale.
GrMatrix ModelGetBasis(const CModel* model);
// The whole placement: what models are drawn and hit by.
GrMatrix ModelGetPlacement(const CModel* model);
// Places the model where its parent puts it.
void ModelPlace(CModel* model, const Coord3f& position, const Coord3f& forward, const Coord3f& up);

#pragma once
#include "Pack/People/Part.h"

// The sheets that bodies and clothes have in common. They take their size from the figure and what they look like from
// the shape of the part.

struct SheetLook {
    EPartMaterial material;
    Rect4i place = {0, 0, 128, 128};
    u32 columns, rows;
};

PartSheet MakeHeadSheet(const CFigure& figure, const SheetLook& look);
// Around the trunk from one height to another; below the hips it hangs down as a skirt.
PartSheet MakeTrunkSheet(const CFigure& figure, const SheetLook& look, f32 top, f32 bottom);
PartSheet MakeHipSheet(const CFigure& figure, const SheetLook& look, f32 top);
// Lengths along the arm, from the shoulder on. Behind the fingertips it is closed.
PartSheet MakeArmSheet(const CFigure& figure, const SheetLook& look, f32 from, f32 to);
f32 GetWristLength(const CFigure& figure);
f32 GetFingertipLength(const CFigure& figure);
PartSheet MakeLegSheet(const CFigure& figure, const SheetLook& look, f32 top, f32 bottom);  // heights
PartSheet MakeFootSheet(const CFigure& figure, const SheetLook& look, f32 top);

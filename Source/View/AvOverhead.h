#pragma once
#include "Model/MdlApi.h"

// What floats over the head of a character: a bar of its health, and an arrow that points at the player's target.

void AvOverheadStartup();
void AvOverheadShutdown();
void AvOverheadAdvance(f32 seconds);  // all arrows move together

class CAvOverhead {
public:
    CAvOverhead() = default;
    ~CAvOverhead();
    CAvOverhead(const CAvOverhead&) = delete;
    CAvOverhead& operator=(const CAvOverhead&) = delete;

    struct Param {
        Coord3f top;  // of the head
        f32 fraction;
        bool isLarge;
        bool hasPointer;
        GrColor color;
    };
    void Draw(const Param& param, ModelList* models);

private:
    void Build(f32 fraction, u32 row);

    HGrDynaset m_bar;
    HGrModel m_barModel, m_pointerModel;
    f32 m_fraction = -1;
    u32 m_row = 0;
};

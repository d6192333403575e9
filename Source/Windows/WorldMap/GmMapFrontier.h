#pragma once
#include <map>

#include "Windows/WorldMap/GmMapModels.h"

// The line between the lands of two factions. Every place has an influence that falls with the distance; the line runs
// where those of both sides are equal, and each side has a strip of its own along it. All is in drawing space.

class CMapFrontierField {
public:
    struct Sample {
        Coord2f position;
        f32 value = 0;     // above 0 on the own side
        Coord2f gradient;  // points away from it
        f32 weight = 0;    // the influence of the others
    };
    using Chain = std::vector<Sample>;  // a loop ends with its first one again
    struct Strips {
        std::vector<CUiMesh::Vertex> vertices;
        std::vector<u16> indices;
    };

    // MAP_FACTION_NONE takes the place away. True when that changes something.
    bool SetControlPoint(u32 mission, u32 kind, Coord2f position);
    Sample Evaluate(u32 kind, Coord2f position) const;
    std::vector<Chain> BuildChains(u32 kind) const;
    Strips BuildStrips(u32 kind) const;

private:
    struct ControlPoint {
        u32 kind;
        Coord2f position;
        bool operator==(const ControlPoint&) const = default;
    };

    MapArea CalculateRasterBounds() const;

    std::map<u32, ControlPoint> m_points;  // by mission
};

class CMapFrontier {
public:
    explicit CMapFrontier(u32 world);

    void UpdateControlPoints();
    void Render(f32 opacity) const;

private:
    static constexpr u32 KINDS = 2;

    u32 m_world;
    CMapFrontierField m_field;
    MapModel m_models[KINDS];
};

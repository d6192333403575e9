#pragma once
#include "Sound/SndMain.h"
#include "Windows/Compass/CompassFlag.h"
#include "Windows/Compass/CompassStrokes.h"

// What the party puts on the compass: its flags, pings and drawings. Points are those of the world.

class CompassCanvas {
public:
    explicit CompassCanvas(FrameId frameId);

    void AddModels() const;
    void Update(const CompassView& view);

    void MoveFlag(u32 flag, const MarkerPoint& point, bool isOnMarker);  // also in the world; unplaced: it is gone

    void PingPoint(Coord2f point, GrColor color);
    void PingAgent(u32 agentId);

    void BeginStroke(Coord2f point);
    void MoveStroke(Coord2f point);
    void EndStroke(Coord2f point);
    void AddRemoteStroke(u32 owner, u32 strokeId, std::span<const Coord2i> knots);
    void ShowPath(std::span<const MarkerPoint> points);

private:
    struct Flag {
        UiModelHandle model;  // null: it isn't shown
        Coord2f point;
    };
    struct Ping {
        u32 agentId;  // that it follows, or 0
        Coord2f point;
        GrColor color;
        UiModelHandle marker, ripple;
        TUiHandle<HSound> sound;
        f32 age = 0;
    };

    UiModelHandle MakeFlagModel(u32 flag, bool isOnMarker) const;
    void AddPing(u32 agentId, Coord2f point, GrColor color);
    void UpdatePings(const CompassView& view, f32 seconds);

    FrameId m_frameId;
    TUiHandle<HFrameImageList> m_flagImages;
    Flag m_flags[AI_COMMAND_FLAGS];
    std::vector<Ping> m_pings;
    CCompassStrokes m_strokes;
    CUiMesh m_lines;
    u32 m_lastDrawTime;
};

#pragma once
#include <deque>
#include <optional>
#include <vector>

#include "Game/Agent/AgApi.h"
#include "Windows/Compass/CompassInternal.h"

// The lines that the player and his party draw on their compasses. Each point fades and is gone after five seconds.
// Points are those of the world; times are those of TimeGetMs.

class CCompassStrokes {
public:
    using SendFunc = void (*)(u32 strokeId, std::span<const Coord2i> knots);
    explicit CCompassStrokes(SendFunc send) : m_send(send) {}

    // The player's own. End and Receive answer true for a mere click, which is to be shown as a ping.
    void Begin(Coord2f point, u32 now);
    void Move(Coord2f point, u32 now);
    bool End(Coord2f point);
    bool Receive(u32 owner, u32 strokeId, std::span<const Coord2i> knots, u32 now);
    void ShowPath(std::span<const MarkerPoint> points, u32 now);

    void Advance(u32 elapsedMs);  // sends, and lets the points age

    struct Knot {
        Coord2f point;  // in the frame
        GrColor color;
    };
    template <class F>
    void ForEachLine(const CompassView& view, u32 now, const F& visit) {  // visit(span of two knots or more)
        for (const Stroke& stroke : m_strokes)
            if (stroke.points.size() >= 2) visit(GetKnots(stroke, view, now));
    }

private:
    struct Point {
        Coord2f at;
        std::optional<u32> dueTime = {};  // of a received one, which appears then
        f32 age = 0;
    };
    struct Stroke {
        u32 owner, id;
        GrColor color;
        std::vector<Point> points = {};
    };

    Stroke* Find(u32 owner, u32 strokeId);
    Stroke* FindCurrent();
    void Free(u32 owner, u32 strokeId);
    void Send();
    std::span<const Knot> GetKnots(const Stroke& stroke, const CompassView& view, u32 now);

    static constexpr u32 SEND_INTERVAL = 250;
    SendFunc m_send;
    std::vector<Stroke> m_strokes;
    std::deque<u32> m_freeStrokeIds{7, 6, 5, 4, 3, 2, 1, 0};
    u32 m_nextStrokeId = 8;
    u32 m_currentStrokeId = 0;
    bool m_isDrawing = false;
    u32 m_lastSampleTime = 0;
    TArray<Coord2i> m_outbox;
    u32 m_sendTimer = SEND_INTERVAL;
    TArray<Knot> m_knots;  // kept for its room
};

// Steps of 96 units, as they travel.
Coord2i CompassCanvasPackPoint(Coord2f world);
Coord2f CompassCanvasUnpackPoint(Coord2i packed);

// A smooth strip through the knots.
void CompassAddLine(CUiMesh* mesh, const CompassView& view, std::span<const CCompassStrokes::Knot> knots);

#pragma once
#include <memory>
#include <span>
#include <vector>

#include "Base/Coord.h"

// Walls that hold sounds back: how much of a sound gets from one point to another. A geometry is a rigid set of
// polygons, which can be placed, turned and scaled as a whole.

namespace Smix {

struct Box {
    Coord3f min, max;
    static Box Of(std::span<const Coord3f> points);
    void Add(const Box& other);
};

// Finds the boxes that a line goes through.
class BoxTree {
public:
    void Build(std::span<const Box> boxes);
    // Until the visitor answers false, which Visit then answers, too.
    template <class Visitor>  // bool(u32 box)
    bool Visit(const Coord3f& from, const Coord3f& to, Visitor&& visitor) const;

private:
    struct Node {
        Box box;
        u32 second;  // child; the first one follows its parent. 0: a leaf
        u32 item;
    };
    void Split(std::span<const Box> boxes, std::span<u32> items);
    std::vector<Node> m_nodes;
};

class Geometry {
public:
    // Shares that the polygon holds back, 0 to 1. Its corners go round counter-clockwise as seen from the front. With
    // one side only it holds back what falls on its front.
    void addPolygon(f32 directOcclusion, f32 reverbOcclusion, bool isDoubleSided, std::span<const Coord3f> corners);
    // Where the geometry's own axes point in the world, with their scale. They may not lie in one plane.
    void place(const Coord3f& position, const Coord3f& x = {1, 0, 0}, const Coord3f& y = {0, 1, 0},
               const Coord3f& z = {0, 0, 1});
    void setActive(bool isActive);

private:
    friend class GeometryManager;
    struct Polygon {
        std::vector<Coord3f> corners;
        Coord3f normal;
        f32 distance;  // of the plane from the origin
        f32 directOcclusion, reverbOcclusion;
        bool isDoubleSided;
    };
    struct Query;
    Coord3f toWorld(const Coord3f& point) const;
    Coord3f toLocal(const Coord3f& point) const;
    Box getWorldBox() const;
    bool test(const Coord3f& from, const Coord3f& to, Query& query) const;

    std::vector<Polygon> m_polygons;
    std::vector<Box> m_boxes;
    BoxTree m_tree;
    Coord3f m_position, m_axes[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    Coord3f m_inverse[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    bool m_isActive = true;
    bool m_hasNewPolygons = false;
    bool m_hasMoved = true;
};

class GeometryManager {
public:
    Geometry* create();
    void release(Geometry* geometry);
    bool isEmpty() const { return m_geometries.empty(); }
    // Shares of a sound that are held back between the two points.
    void lineTest(const Coord3f& from, const Coord3f& to, f32* directOcclusion, f32* reverbOcclusion);

private:
    void refresh();
    std::vector<std::unique_ptr<Geometry>> m_geometries;
    BoxTree m_tree;
    bool m_hasChanged = false;
};

}  // namespace Smix

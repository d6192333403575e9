#pragma once
#include <memory>
#include <span>
#include <vector>

#include "Base/Coord.h"

// A library that finds ways on meshes of its own. None offers it on Linux, so the program has none; whoever has one
// installs it before a map is loaded.

struct PlatNavPosition {
    i32 x = 0, y = 0;
    i32 cell = -1;  // -1: nowhere on the mesh
};

struct PlatNavLine {
    Coord2i start, end;
};

class IPlatNavMesh {
public:
    virtual ~IPlatNavMesh() = default;
    virtual PlatNavPosition FindPosition(i32 x, i32 y, i32 z) = 0;
    virtual f32 GetHeight(const PlatNavPosition& position) = 0;
    // For the shape that the mesh was loaded for. False when there is no way.
    virtual bool FindShortestPath(const PlatNavPosition& start, const PlatNavPosition& goal,
                                  std::vector<PlatNavPosition>* path) = 0;
    virtual bool CurvePath(i32 attempts, f32 start, f32 end, std::vector<PlatNavPosition>* path) = 0;
    virtual bool FindFirstCollision(const PlatNavPosition& start, Coord2i target, PlatNavLine* wall) = 0;
};

class IPlatNavLibrary {
public:
    using ErrorHandler = void (*)(const char16_t* kind, const char16_t* text);
    virtual ~IPlatNavLibrary() = default;
    virtual void SetErrorHandler(ErrorHandler handler) = 0;
    virtual std::unique_ptr<IPlatNavMesh> LoadMesh(const char* format, std::span<const u8> data,
                                                   std::span<const Coord2i> shape) = 0;  // null: damaged
};

IPlatNavLibrary* PlatNavLibraryGet();  // null when there is none
void PlatNavLibrarySet(IPlatNavLibrary* library);

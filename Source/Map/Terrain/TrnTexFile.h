#pragma once
#include <memory>
#include <string>

#include "Base/Coord.h"
#include "Base/File.h"
#include "Image/GrImage.h"
#include "Map/Terrain/TrnBlock.h"

// Files of ground textures: a picture of 256 x 256 texels, made of four pieces of 128 x 128 whose alpha is the shape
// that the texture has in a corner or along an edge of a tile. Behind the picture lie the sixteen shapes that can be
// put together from the pieces, small, and the texture's colour on maps; both are made when the file is first read.

struct TrnImageFree {
    void operator()(u8** bits) const { GrImageFree(bits); }
};
using TrnImage = std::unique_ptr<u8*, TrnImageFree>;  // DXT3

TrnImage TrnImageMakePlain(Coord2u dims, const TrnTileBlock& block);  // square, with all levels

constexpr Coord2u TRN_HTILE_TEXELS{256, 256}, TRN_LTILE_TEXELS{128, 128};
constexpr u32 TRN_TILE_LEVELS = 4;

// The shapes by the corners of the tile that they fill, a bit for each: top left, top right, bottom left, bottom right.
// Each is a piece of the picture or two of them, the second over the first.
constexpr u32 TRN_SLOTS = 16;
constexpr u16 TRN_PIECE_NONE = 0xFFFF;
constexpr u16 TRN_PIECE_TURNED = 0x8000;  // upside down; the low bits are the piece: column, then row
constexpr u16 TRN_SLOT_PIECES[TRN_SLOTS][2] = {
    {0x8000, 0},
    {0x8003, TRN_PIECE_NONE},
    {1, TRN_PIECE_NONE},
    {0x8000, TRN_PIECE_NONE},
    {0x8001, TRN_PIECE_NONE},
    {2, TRN_PIECE_NONE},
    {0x8001, 1},
    {2, 1},
    {3, TRN_PIECE_NONE},
    {0x8003, 3},
    {0x8002, TRN_PIECE_NONE},
    {0x8000, 3},
    {0, TRN_PIECE_NONE},
    {0, 0x8003},
    {0, 1},
    {0x8002, 2},
};

struct TrnTexRecord {
    std::u16string name;
    TrnImage small;  // the shapes: for each of four levels slot after slot, 32 texels wide at level 0
    TrnImage large;  // the picture; empty once the atlas has it
    Coord2f atlasPosition;
    u16 color = 0xFFFF;  // RGB 5-6-5
};

// Opaque white stands in for a file that can't be used.
std::unique_ptr<TrnTexRecord> TrnTexRecordCreate(const char16_t* name, HFile file);
std::unique_ptr<TrnTexRecord> TrnTexRecordCreateSolid();

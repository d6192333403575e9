#pragma once
#include <functional>

#include "Pack/Art/Canvas.h"

// The pictures of the archive. Content/Art/Pictures.txt lists them all, and most are drawn by their size. One that
// should look otherwise is added here, in Controls.cpp, Icons.cpp or Scenes.cpp.

using ArtDraw = std::function<void(CCanvas&)>;
void ArtAdd(std::initializer_list<u32> fileIds, ArtDraw draw);  // one picture for all of the ids

void ArtAddFile(u32 fileId, Coord2u dims, ArtDraw draw);  // one that the list doesn't have, such as a model's texture

void ArtAddControls();            // windows, buttons, bars, fields
void ArtAddIcons();               // icons, cursors, marks
void ArtAddMenu();                // start menu, chat, frames of icons
void ArtAddAgentTexts();          // speech bubbles and the digits of floating numbers
void ArtAddScenes();              // large pictures
void ArtAddCompass();             // its ring, dots and flags
void ArtAddWorldMap();            // the country from above
Ink ArtBeyondMap(Coord2f texel);  // what the compass shows where there is no land
void ArtAddParty();               // buttons of its windows and of the commanders
void ArtAddMapMarks();            // what lies over that: grain, clouds, frontiers, the signs of places
void ArtAddSkills();              // their icons
void ArtAddSkillBar();            // what lies around and over those
void ArtAddBuilds();              // buttons of skill lists and attributes
void ArtAddInventory();           // cells of items, and what lies behind the doll

void ArtAddContests();  // medals, and the signs of a tournament's pairs

void ArtAddStore();   // its pages and its goods
void ArtAddVendor();  // and talks
void ArtAddBooks();

// ---- What is drawn by size ----
void ArtDrawPanel(CCanvas& canvas);
void ArtDrawSheet(CCanvas& canvas, Coord2u cell);   // motif 0, 1, 2... in the cells, row by row
void ArtDrawCard(CCanvas& canvas, u32 motif);       // parchment
void ArtDrawSceneCard(CCanvas& canvas, u32 motif);  // of character creation
void ArtDrawTitle(CCanvas& canvas);                 // the game's name
void ArtDrawValley(CCanvas& canvas, u32 view);
constexpr u32 VALLEY_VIEWS = 4;
void ArtDrawMine(CCanvas& canvas);
void ArtDrawDrillYard(CCanvas& canvas);

// ---- Motifs: what icons show ----
constexpr u32 MOTIFS = 36;
f32 MotifShape(u32 motif, Coord2f p);  // in a square from -1 to 1
// In a square of the given size around the middle.
void MotifDraw(CCanvas& canvas, u32 motif, Coord2f middle, f32 size, const Ink& ink);

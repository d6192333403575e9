#pragma once
#include <span>

#include "View/CpsApi.h"

// Dressed figures that belong to no agent, such as those that show costumes.

constexpr u32 MANNEQUINS = 64;

void MannequinCreate(u32 index, u32 appearance, std::span<const CpsSummary::Item> items);
void MannequinDestroy(u32 index);
void MannequinSetPlacement(u32 index, const Coord3f& position, Coord2f facing);
void MannequinRender(const Coord3f& eye, f32 seconds, ModelList* models);
void MannequinShutdown();

// A library for paths that may lie beside the program. While a map brings a mesh for it, and it is there, it answers in
// place of the path maps.
#pragma once

#include "Base/rtl/PathPos.h"
#include "Engine/Services/MsOwned.h"

#include <optional>
#include <span>

struct PeBridge;
void PeDestroy(PeBridge* bridge);
using OwnedPathEngine = MsOwned<PeBridge, PeDestroy>;

OwnedPathEngine PeCreate();
OwnedPathEngine PeImport(std::span<const uint8_t> bytes);     // null: it takes no such mesh

bool PeIsLoaded(const PeBridge& bridge);     // there is a mesh; the queries need one

std::optional<float> PeQueryAltitude(const PeBridge& bridge, const Vec2& point);
size_t PeQueryPath(const PeBridge& bridge, const PathPos& from, const PathPos& to, bool isSmooth,
                   std::span<PathPos> points);
size_t PeTraceDirection(const PeBridge& bridge, const PathPos& from, const Vec2& move, bool stops,
                        std::span<PathPos> points);

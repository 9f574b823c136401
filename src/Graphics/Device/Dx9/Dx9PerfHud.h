// Graphs of performance figures, drawn over the frame. The core tells the figures; the player chooses a graph by Tab, and
// switches its parts by Alt with a digit or letter.
#pragma once

#include "Graphics/Core/Ddi.h"
#include "Win/Direct3D9.h"

#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

struct Dx9Device;

// Vertices in pixels of the back buffer.
struct Dx9HudVertex
{
    float x, y, z, w;
    uint32_t color;
};
struct Dx9HudTextVertex
{
    float x, y, z, w;
    uint32_t color;
    float u, v;
};
static_assert(sizeof(Dx9HudVertex) == 20 && sizeof(Dx9HudTextVertex) == 28);

struct Dx9HudGraph
{
    std::u16string title;
    std::vector<std::u16string> seriesNames, labels;
    std::vector<uint32_t> colors;     // of the series
    float low, high;
    uint32_t toggles;     // a bit for each label
};

// Everything of a graph but its samples. Lines are pairs of vertices, texts are triangles.
struct Dx9HudLayout
{
    DdiSize size;     // of the back buffer that it is for
    float left, top, right, bottom;
    uint32_t sampleCount;     // 0: the window is too narrow
    std::vector<Dx9HudVertex> lines;
    std::vector<Dx9HudTextVertex> scale, titles, names, labels;     // each with a texture of its own
    std::vector<std::u16string> scaleTexts;
};
Dx9HudLayout Dx9PerfHudLayOut(const Dx9HudGraph& graph, const DdiSize& size);

// Appends a quad that shows one line of a text texture.
void Dx9PerfHudAddTextQuad(std::vector<Dx9HudTextVertex>& vertices, float x, float y, uint32_t line,
                           uint32_t textureHeight, uint32_t color);

struct Dx9TextureReleaser
{
    void operator()(IDirect3DTexture9* texture) const { texture->Release(); }
};
using Dx9HudText = std::unique_ptr<IDirect3DTexture9, Dx9TextureReleaser>;     // null when it couldn't be made

// White letters, a line every 16 pixels.
Dx9HudText Dx9PerfHudMakeText(IDirect3DDevice9* device, std::span<const std::u16string> lines);

struct Dx9PerfHud
{
    struct Graph
    {
        Dx9HudGraph told;
        Dx9HudText titles, names, labels, scale;
        Dx9HudLayout layout = {};     // for no size until it was drawn
        bool isStale = true;
        std::vector<std::vector<Dx9HudVertex>> series;     // a vertex a sample
        size_t next = 0;                                   // the sample that comes next: the oldest goes for it
    };
    bool isVisible = true;
    uint32_t current = GR_ID_NONE;
    std::map<uint32_t, Graph> graphs;     // by GR_ID_PERF_GRAPH
};

DdiResult Dx9PerfHudShow(Dx9Device& device, const DdiOverlayMode& packet);
void Dx9PerfHudAddValues(Dx9Device& device, uint32_t graph);
void Dx9PerfHudRelease(Dx9Device& device, uint32_t graph);
void Dx9PerfHudDraw(Dx9Device& device);     // outside of scenes

void Dx9PerfHudCycle(Dx9PerfHud& hud, bool backwards);
void Dx9PerfHudKey(Dx9PerfHud& hud, char16_t character);

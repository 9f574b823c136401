#include "Graphics/Device/Dx9/Dx9PerfHud.h"

#include "Base/rtl/Str.h"
#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Win/Gdi.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace
{
constexpr uint32_t WHITE = 0xFFFFFFFF;
constexpr uint32_t GRID = 0xFF7F7F7F;
constexpr uint32_t OFF = 0xFFC0C0C0;
constexpr uint32_t NO_COLOR = 0x00FFFFFF;

constexpr uint32_t TEXT_WIDTH = 128;     // of all textures with text
constexpr uint32_t LINE_HEIGHT = 16;

// Measures in pixels.
constexpr float LEFT = 4;
constexpr float BESIDE = 192;     // what stands beside the graph takes this much
constexpr float SAMPLE_STEP = 2;
constexpr uint32_t HEIGHT_PERCENT = 60;     // of the window
constexpr float LEGEND_PLACE = 124;         // from the right edge
constexpr float LEGEND_WIDTH = 120;
constexpr float LABEL_HEIGHT = 20;
constexpr float TEXT_INSET = 2;
constexpr uint32_t SCALE_STEPS = 10;

enum TitleLine : uint32_t
{
    TITLE,
    LEGEND,
    LABELS
};

// Letters start at whole pixels, whose centres have whole numbers.
constexpr float PIXEL_CENTRE = 0.5f;

Dx9HudVertex At(float x, float y, uint32_t color)
{
    return {x, y, 0, 1, color};
}

void AddLine(std::vector<Dx9HudVertex>& lines, float x0, float y0, float x1, float y1, uint32_t color)
{
    lines.push_back(At(x0, y0, color));
    lines.push_back(At(x1, y1, color));
}

void AddBox(std::vector<Dx9HudVertex>& lines, float x0, float y0, float x1, float y1)
{
    AddLine(lines, x0, y0, x1, y0, WHITE);
    AddLine(lines, x1, y0, x1, y1, WHITE);
    AddLine(lines, x1, y1, x0, y1, WHITE);
    AddLine(lines, x0, y1, x0, y0, WHITE);
}

uint32_t TextureHeight(size_t lines)
{
    return std::bit_ceil(static_cast<uint32_t>(lines) * LINE_HEIGHT);
}

std::u16string ScaleText(const Dx9HudGraph& graph, uint32_t step)
{
    const float range = graph.high - graph.low;
    const float value = graph.low + range * static_cast<float>(step) / SCALE_STEPS;
    char16_t text[16];
    if (std::fmod(range, 10.0f) < 0.01f)
        StrPrintfW(text, std::size(text), u"%0.0f", value);
    else
        StrPrintfW(text, std::size(text), u"%0.2f", value);
    return text;
}

// The grid, with its values on the right of each line.
void AddGrid(const Dx9HudGraph& graph, Dx9HudLayout& layout)
{
    AddBox(layout.lines, layout.left, layout.top, layout.right, layout.bottom);
    const float step = (layout.bottom - layout.top) / SCALE_STEPS;
    for (uint32_t i = 1; i <= SCALE_STEPS; ++i)
    {
        const float y = std::floor(layout.bottom - step * static_cast<float>(i));
        if (i < SCALE_STEPS)
            AddLine(layout.lines, layout.left, y, layout.right, y, GRID);
        layout.scaleTexts.push_back(ScaleText(graph, i));
        Dx9PerfHudAddTextQuad(layout.scale, layout.right + TEXT_INSET, y - LINE_HEIGHT / 2, i - 1,
                              TextureHeight(SCALE_STEPS), WHITE);
    }
}

void AddTitle(Dx9HudLayout& layout, TitleLine line, float x, float below)
{
    Dx9PerfHudAddTextQuad(layout.titles, x, below - LINE_HEIGHT - TEXT_INSET, line, TextureHeight(3), WHITE);
}

// Answers where the legend ends.
float AddLegend(const Dx9HudGraph& graph, Dx9HudLayout& layout, float x)
{
    const auto count = static_cast<uint32_t>(graph.seriesNames.size());
    const float bottom = layout.top + static_cast<float>(count * LINE_HEIGHT);
    AddTitle(layout, LEGEND, x, layout.top);
    AddBox(layout.lines, x, layout.top, x + LEGEND_WIDTH, bottom);
    for (uint32_t i = 0; i < count; ++i)
        Dx9PerfHudAddTextQuad(layout.names, x + TEXT_INSET, layout.top + static_cast<float>(i * LINE_HEIGHT), i,
                              TextureHeight(count), graph.colors[i]);
    return bottom;
}

void AddLabels(const Dx9HudGraph& graph, Dx9HudLayout& layout, float x, float top)
{
    const auto count = static_cast<uint32_t>(graph.labels.size());
    if (count == 0)
        return;
    AddTitle(layout, LABELS, x, top);
    AddBox(layout.lines, x, top, x + LEGEND_WIDTH, top + static_cast<float>(count) * LABEL_HEIGHT);
    for (uint32_t i = 0; i < count; ++i)
    {
        const bool isOn = graph.toggles >> i & 1;
        const float left = x + TEXT_INSET, y = top + static_cast<float>(i) * LABEL_HEIGHT + TEXT_INSET;
        AddBox(layout.lines, left, y, left + LINE_HEIGHT, y + LINE_HEIGHT);
        if (isOn)
        {
            AddLine(layout.lines, left + 3, y + 8, left + 7, y + 12, WHITE);
            AddLine(layout.lines, left + 7, y + 12, left + 13, y + 3, WHITE);
        }
        Dx9PerfHudAddTextQuad(layout.labels, left + LINE_HEIGHT + TEXT_INSET, y, i, TextureHeight(count),
                              isOn ? WHITE : OFF);
    }
}
}

// ------------------------------------------------------------------------------------------------ without a device

void Dx9PerfHudAddTextQuad(std::vector<Dx9HudTextVertex>& vertices, float x, float y, uint32_t line,
                           uint32_t textureHeight, uint32_t color)
{
    const float left = x - PIXEL_CENTRE, top = y - PIXEL_CENTRE;
    const float right = left + TEXT_WIDTH, bottom = top + LINE_HEIGHT;
    const float v0 = static_cast<float>(line * LINE_HEIGHT) / static_cast<float>(textureHeight);
    const float v1 = static_cast<float>((line + 1) * LINE_HEIGHT) / static_cast<float>(textureHeight);
    const Dx9HudTextVertex corners[] = {{left, top, 0, 1, color, 0, v0},
                                        {right, top, 0, 1, color, 1, v0},
                                        {left, bottom, 0, 1, color, 0, v1},
                                        {right, bottom, 0, 1, color, 1, v1}};
    for (const size_t corner : {0, 1, 2, 1, 3, 2})
        vertices.push_back(corners[corner]);
}

Dx9HudLayout Dx9PerfHudLayOut(const Dx9HudGraph& graph, const DdiSize& size)
{
    Dx9HudLayout layout = {};
    const auto width = static_cast<float>(size.width);
    layout.size = size;
    if (width < BESIDE + 2 * SAMPLE_STEP)
        return layout;
    layout.sampleCount = static_cast<uint32_t>((width - BESIDE) / SAMPLE_STEP);
    layout.left = LEFT;
    layout.right = width - BESIDE + LEFT;
    const uint32_t height = size.height * HEIGHT_PERCENT / 100;
    layout.top = static_cast<float>((size.height - height) / 2);
    layout.bottom = layout.top + static_cast<float>(height);

    AddGrid(graph, layout);
    AddTitle(layout, TITLE, layout.left, layout.top);
    const float beside = width - LEGEND_PLACE;
    const float legendEnd = AddLegend(graph, layout, beside);
    AddLabels(graph, layout, beside, legendEnd + LABEL_HEIGHT);
    return layout;
}

void Dx9PerfHudCycle(Dx9PerfHud& hud, bool backwards)
{
    if (hud.graphs.empty())
        return;
    if (backwards)
    {
        const auto before = hud.graphs.lower_bound(hud.current);
        hud.current = before == hud.graphs.begin() ? hud.graphs.rbegin()->first : std::prev(before)->first;
    }
    else
    {
        const auto after = hud.graphs.upper_bound(hud.current);
        hud.current = after == hud.graphs.end() ? hud.graphs.begin()->first : after->first;
    }
}

void Dx9PerfHudKey(Dx9PerfHud& hud, char16_t character)
{
    constexpr uint32_t DIGITS = 10, MOST_TOGGLES = 32;
    const auto found = hud.graphs.find(hud.current);
    uint32_t toggle = MOST_TOGGLES;
    if (character >= '0' && character <= '9')
        toggle = character - u'0';
    else if (character >= 'a' && character <= 'z')
        toggle = DIGITS + character - u'a';
    if (found == hud.graphs.end() || toggle >= MOST_TOGGLES)
        return;
    found->second.told.toggles ^= 1u << toggle;
    found->second.isStale = true;
    g_dx9Core.perfGraphSetToggles(found->first, found->second.told.toggles);
}

// ------------------------------------------------------------------------------------------------ graphs that come and go

DdiResult Dx9PerfHudShow(Dx9Device& device, const DdiOverlayMode& packet)
{
    if (!ED_CHECK(device.IsMade()))
        return DdiResult::NO_DEVICE;
    if (device.life.lost)
        return DdiResult::BUSY;
    if (packet.mode && !device.hud)
        device.hud = std::make_unique<Dx9PerfHud>();
    if (device.hud)
        device.hud->isVisible = packet.mode != 0;
    return DdiResult::OK;
}

namespace
{
std::vector<std::u16string> CopyTexts(const char16_t* const* texts, uint32_t count)
{
    return {texts, texts + count};
}

Dx9PerfHud::Graph MakeGraph(IDirect3DDevice9* d3d, const DdiPerfGraphData& data)
{
    Dx9PerfHud::Graph graph = {.told = {.title = data.title,
                                        .seriesNames = CopyTexts(data.seriesNames, data.seriesCount),
                                        .labels = CopyTexts(data.labels, data.labelCount),
                                        .colors = {data.colors, data.colors + data.seriesCount},
                                        .low = data.rangeLow,
                                        .high = data.rangeHigh,
                                        .toggles = data.toggles}};
    const std::u16string titles[] = {data.title, u"Legend", u"Toggles"};
    graph.titles = Dx9PerfHudMakeText(d3d, titles);
    graph.names = Dx9PerfHudMakeText(d3d, graph.told.seriesNames);
    if (data.labelCount)
        graph.labels = Dx9PerfHudMakeText(d3d, graph.told.labels);
    graph.series.resize(data.seriesCount);
    return graph;
}
}

void Dx9PerfHudAddValues(Dx9Device& device, uint32_t id)
{
    if (!device.hud || !device.d3d || device.life.lost)
        return;
    const DdiPerfGraphData data = g_dx9Core.perfGraphGetData(id);
    if (data.seriesCount == 0)
        return;
    auto found = device.hud->graphs.find(id);
    if (found == device.hud->graphs.end())
    {
        found = device.hud->graphs.emplace(id, MakeGraph(device.d3d, data)).first;
        g_dx9Core.idMarkResident(device.id, GR_ID_PERF_GRAPH, id);
    }
    Dx9PerfHud::Graph& graph = found->second;
    const Dx9HudLayout& layout = graph.layout;
    if (layout.sampleCount == 0 || data.seriesCount != graph.series.size())
        return;
    const float range = graph.told.high - graph.told.low;
    for (uint32_t i = 0; i < data.seriesCount; ++i)
    {
        const float part = range > 0 ? (data.values[i] - graph.told.low) / range : 0;
        const float shown = part > 0 ? std::min(part, 1.0f) : 0;     // also of what is no number
        graph.series[i][graph.next].y = layout.bottom + (layout.top - layout.bottom) * shown;
    }
    graph.next = (graph.next + 1) % layout.sampleCount;
}

void Dx9PerfHudRelease(Dx9Device& device, uint32_t graph)
{
    if (!device.hud)
        return;
    if (device.hud->current == graph)
        Dx9PerfHudCycle(*device.hud, false);
    device.hud->graphs.erase(graph);
    if (device.hud->current == graph)
        device.hud->current = GR_ID_NONE;
}

// ------------------------------------------------------------------------------------------------ drawing

Dx9HudText Dx9PerfHudMakeText(IDirect3DDevice9* device, std::span<const std::u16string> lines)
{
    const uint32_t height = TextureHeight(lines.size());
    IDirect3DTexture9* texture = nullptr;
    D3DLOCKED_RECT locked;
    if (FAILED(device->CreateTexture(TEXT_WIDTH, height, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &texture, nullptr)))
        return nullptr;
    Dx9HudText text(texture);

    const HFONT font =
        CreateFontW(LINE_HEIGHT, 0, 0, 0, 0, 0, 0, 0, DEFAULT_CHARSET, 0, 0, ANTIALIASED_QUALITY, 0, u"Verdana");
    const HDC dc = CreateCompatibleDC(nullptr);
    const BITMAPINFO info = {.bmiHeader = {.biSize = sizeof info.bmiHeader,
                                           .biWidth = TEXT_WIDTH,
                                           .biHeight = -static_cast<LONG>(height),     // the top row first
                                           .biPlanes = 1,
                                           .biBitCount = 32}};
    void* pixels = nullptr;
    const HBITMAP bitmap = CreateDIBSection(dc, &info, 0, &pixels, nullptr, 0);
    if (pixels && SUCCEEDED(texture->LockRect(0, &locked, nullptr, 0)))
    {
        std::fill_n(static_cast<uint32_t*>(pixels), TEXT_WIDTH * height, 0u);
        const HGDIOBJ oldBitmap = SelectObject(dc, bitmap);
        const HGDIOBJ oldFont = SelectObject(dc, font);
        SetTextColor(dc, MakeRgb(255, 255, 255));
        SetBkColor(dc, 0);
        for (size_t i = 0; i < lines.size(); ++i)
            TextOutW(dc, 0, static_cast<int>(i * LINE_HEIGHT), lines[i].c_str(), static_cast<int>(lines[i].size()));
        GdiFlush();
        for (uint32_t y = 0; y < height; ++y)
        {
            auto* row = reinterpret_cast<uint32_t*>(static_cast<uint8_t*>(locked.pBits) + y * locked.Pitch);
            for (uint32_t x = 0; x < TEXT_WIDTH; ++x)
                row[x] = (static_cast<const uint32_t*>(pixels)[y * TEXT_WIDTH + x] & 0xFF0000) << 8 | NO_COLOR;
        }
        texture->UnlockRect(0);
        SelectObject(dc, oldBitmap);
        SelectObject(dc, oldFont);
    }
    DeleteObject(bitmap);
    DeleteDC(dc);
    DeleteObject(font);
    return text;
}

namespace
{
// Samples stay while there are as many places for them.
void LayOut(Dx9Device& device, Dx9PerfHud::Graph& graph, const DdiSize& size)
{
    const DdiSize old = graph.layout.size;
    graph.layout = Dx9PerfHudLayOut(graph.told, size);
    graph.isStale = false;
    if (!graph.scale && !graph.layout.scaleTexts.empty())
        graph.scale = Dx9PerfHudMakeText(device.d3d, graph.layout.scaleTexts);
    if (old.width == size.width && old.height == size.height)
        return;
    for (size_t i = 0; i < graph.series.size(); ++i)
    {
        graph.series[i].clear();
        for (uint32_t n = 0; n < graph.layout.sampleCount; ++n)
            graph.series[i].push_back(
                At(graph.layout.left + SAMPLE_STEP * static_cast<float>(n), graph.layout.bottom, graph.told.colors[i]));
    }
    graph.next = 0;
}

// What draws set by themselves, not by blocks. The device gets back what is known of it.
struct OwnState
{
    D3DRENDERSTATETYPE state;
    DWORD value;
    DWORD Dx9Batch::*held;
};
constexpr OwnState OWN_STATES[] = {{D3DRS_ZENABLE, 0, &Dx9Batch::depthTest},
                                   {D3DRS_FOGENABLE, 0, &Dx9Batch::fog},
                                   {D3DRS_COLORWRITEENABLE, 0xF, &Dx9Batch::colorWrite}};

void SetTextures(Dx9Device& device, bool areUsed)
{
    const DWORD operation = areUsed ? D3DTOP_MODULATE : D3DTOP_SELECTARG2;
    Dx9StateSetStageState(device, 0, D3DTSS_COLOROP, operation);
    Dx9StateSetStageState(device, 0, D3DTSS_ALPHAOP, operation);
}

void DrawText(Dx9Device& device, const Dx9HudText& text, const std::vector<Dx9HudTextVertex>& vertices)
{
    if (!text || vertices.empty())
        return;
    device.d3d->SetTexture(0, text.get());
    device.d3d->DrawPrimitiveUP(D3DPT_TRIANGLELIST, static_cast<UINT>(vertices.size() / 3), vertices.data(),
                                sizeof(Dx9HudTextVertex));
}

void DrawGraph(Dx9Device& device, const Dx9PerfHud::Graph& graph)
{
    IDirect3DDevice9& d3d = *device.d3d;
    SetTextures(device, false);
    d3d.SetFVF(D3DFVF_XYZRHW | D3DFVF_DIFFUSE);
    d3d.DrawPrimitiveUP(D3DPT_LINELIST, static_cast<UINT>(graph.layout.lines.size() / 2), graph.layout.lines.data(),
                        sizeof(Dx9HudVertex));
    for (const std::vector<Dx9HudVertex>& series : graph.series)
        d3d.DrawPrimitiveUP(D3DPT_LINESTRIP, static_cast<UINT>(series.size() - 1), series.data(), sizeof(Dx9HudVertex));

    SetTextures(device, true);
    d3d.SetFVF(D3DFVF_XYZRHW | D3DFVF_DIFFUSE | D3DFVF_TEX1);
    DrawText(device, graph.scale, graph.layout.scale);
    DrawText(device, graph.titles, graph.layout.titles);
    DrawText(device, graph.names, graph.layout.names);
    DrawText(device, graph.labels, graph.layout.labels);
    d3d.SetTexture(0, nullptr);
}
}

void Dx9PerfHudDraw(Dx9Device& device)
{
    if (!device.hud || !device.hud->isVisible || device.life.lost || device.frame.target != GR_ID_NONE)
        return;
    Dx9PerfHud& hud = *device.hud;
    if (!hud.graphs.contains(hud.current))
        Dx9PerfHudCycle(hud, false);
    const auto found = hud.graphs.find(hud.current);
    if (found == hud.graphs.end())
        return;
    Dx9PerfHud::Graph& graph = found->second;
    const DdiSize size = {device.life.backBuffer.Width, device.life.backBuffer.Height};
    if (graph.isStale || graph.layout.size.width != size.width || graph.layout.size.height != size.height)
        LayOut(device, graph, size);
    if (graph.layout.sampleCount == 0 || FAILED(device.d3d->BeginScene()))
        return;

    Dx9TextureUnbindAll(device);
    Dx9SetVertexShader(device, nullptr);
    Dx9StateSetDefaults(device);
    Dx9StateSetFixedFunction(device);
    for (const OwnState& own : OWN_STATES)
        device.d3d->SetRenderState(own.state, own.value);
    const D3DVIEWPORT9 whole = {0, 0, size.width, size.height, 0, 1};
    device.d3d->SetViewport(&whole);

    DrawGraph(device, graph);

    Dx9DeviceApplyViewport(device);
    for (const OwnState& own : OWN_STATES)
        device.d3d->SetRenderState(own.state, device.batch.*own.held);
    Dx9BufferUnbind(device);
    device.state.vertexFormat = 0;     // unknown
    device.d3d->EndScene();
}

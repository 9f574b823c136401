// A still interface beside one that is built anew for each picture.

#include "Graphics/Core/EvtGr.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrTex.h"
#include "Support/Allocations.h"
#include "Support/BenchDevice.h"
#include "Ui/Frame/FrInt.h"

#include <imgui/imgui.h>

#include <string>

namespace
{
constexpr uint32_t ROWS = 50, COLUMNS = 20, BUTTONS = ROWS * COLUMNS;
constexpr float WIDTH = 90, HEIGHT = 20;
constexpr ImgSize WINDOW_SIZE = {1920, 1080};

Owned<HGrMaterial> s_background;

class Button : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in) { m_text += std::u16string(1, char16_t(u'A' + in.Number() % 26)); }
    void Paint(FrPaintMsg& in) { in.model = FrContentAddModel(Frame(), s_background.get(), in.rect, in.layer); }
    void Build(const FrBuildMsg& in)
    {
        FrContentAddText(Frame(), {.text = m_text, .rect = in.rect, .flags = FR_TEXT_CENTRE | FR_TEXT_MIDDLE});
    }

private:
    std::u16string m_text = u"Button ";
};
constexpr FrRow<Button> BUTTON_ROWS[] = {
    FrOn<FrCreateMsg, &Button::Create>,
    FrOn<FrPaintMsg, &Button::Paint>,
    FrOn<FrBuildMsg, &Button::Build>,
};
constinit const FrClass BUTTON = {.rows = BUTTON_ROWS};

Vec2 PlaceOf(uint32_t button)
{
    return {float(button % COLUMNS) * (WIDTH + 4), float(button / COLUMNS) * (HEIGHT + 1)};
}

void MakeButtons()
{
    s_background.reset(GrBuildColorMaterialEx(0xC0304050, GR_MATERIAL_OVERLAY, GR_TEX_ONE_LEVEL));
    for (uint32_t i = 0; i < BUTTONS; ++i)
        FrSetPlacement(FrCreate(FR_ROOT, {.id = i, .proc = &BUTTON, .parameter = i}),
                       RectFromPosSize(PlaceOf(i), {WIDTH, HEIGHT}));
}

void DrawRival()
{
    static const std::string LABELS[] = {"Button A", "Button B", "Button C", "Button D", "Button E", "Button F"};
    ImGui::GetIO().DeltaTime = 1.0f / 60;
    ImGui::NewFrame();
    ImGui::SetNextWindowPos({0, 0});
    ImGui::SetNextWindowSize({float(WINDOW_SIZE.width), float(WINDOW_SIZE.height)});
    ImGui::Begin("Buttons", nullptr, ImGuiWindowFlags_NoDecoration);
    for (uint32_t i = 0; i < BUTTONS; ++i)
    {
        const Vec2 place = PlaceOf(i);
        ImGui::SetCursorPos({place.x, place.y});
        ImGui::PushID(static_cast<int>(i));
        ImGui::Button(LABELS[i % std::size(LABELS)].c_str(), {WIDTH, HEIGHT});
        ImGui::PopID();
    }
    ImGui::End();
    ImGui::Render();
}
}

BENCH(StillInterface)
{
    BenchDevice device;
    FrInit(device.device.get());
    FrSetScreenSize(WINDOW_SIZE);
    MakeButtons();
    const auto ours = [] { FrRender(1.0f / 60); };

    ImGui::CreateContext();
    ImGuiIO& io = ImGui::GetIO();
    io.IniFilename = nullptr;
    io.DisplaySize = {float(WINDOW_SIZE.width), float(WINDOW_SIZE.height)};
    unsigned char* pixels = nullptr;
    int width = 0, height = 0;
    io.Fonts->GetTexDataAsRGBA32(&pixels, &width, &height);

    uint32_t drawn = 0;
    device.layer.answer = [&](uint32_t, const DdiPacket& packet)
    {
        drawn += packet.op == DdiOp::DRAW_GEOSET;
        return DdiResult::OK;
    };
    ours();
    DrawRival();
    Require(drawn >= 2 * BUTTONS, "all buttons are drawn");
    Require(ImGui::GetDrawData()->TotalIdxCount >= int(BUTTONS * 6 * 8), "all buttons of the rival are drawn");
    device.layer.answer = {};
    CompareSpeed<ProcessorClock>("a still interface with 1,000 buttons, against Dear ImGui", 0.5, ours, DrawRival);
    PrintNone("a still interface, allocations", CountAllocations(ours, 100), CountAllocations(DrawRival, 100),
              "blocks");
    ImGui::DestroyContext();
    FrShutdown();
    EvtGrReleaseDevice();
    s_background.reset();
}

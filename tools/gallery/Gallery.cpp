// Shows what the graphics core draws, or writes it as pictures.

#include "Scene.h"

#include "Platform/Exe/ExeThread.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

namespace
{
constexpr const char* USAGE =
    R"(gallery [-s SECONDS]                       shows the scenes one after the other
gallery [-8] [-s SECONDS] FOLDER [SCENE ...]    writes a picture of each scene, as it is after some seconds

-8 draws through Direct3D 8.

Scenes:)";

std::vector<const SceneEntry*>& AllScenes()
{
    static std::vector<const SceneEntry*> scenes;
    return scenes;
}

constexpr ImgSize FIRST_SIZE = {640, 480};
constexpr float FRAME = 1.0f / 30;
constexpr uint32_t BACKGROUND = 0xFF203040;

bool SetSize(HGrDevice device, ImgSize size)
{
    GrDeviceSetSetting(device, GrBank::WINDOWED, GR_SET_WIDTH, size.width);
    GrDeviceSetSetting(device, GrBank::WINDOWED, GR_SET_HEIGHT, size.height);
    return GrDeviceApplySettings(device);
}

Owned<HGrDevice> MakeDevice(GrApi api)
{
    Owned<HGrDevice> device(GrDeviceCreate(api, 0));
    if (!device)
        return nullptr;
    GrDeviceSelectSettingBank(device.get(), GrBank::WINDOWED);
    GrDeviceSetSetting(device.get(), GrBank::WINDOWED, GR_SET_LOCKABLE, 1);
    return SetSize(device.get(), FIRST_SIZE) ? std::move(device) : nullptr;
}

void Draw(HGrDevice device, Scene& scene)
{
    GrDeviceClear(device, DDI_CLEAR_TARGET | DDI_CLEAR_DEPTH, BACKGROUND);
    scene.Draw(device, FRAME);
}

bool IsWanted(const char* name, std::span<char* const> names)
{
    return names.empty() || std::ranges::find(names, std::string_view(name)) != names.end();
}

bool IsScene(const char* name)
{
    return std::ranges::find(AllScenes(), std::string_view(name), &SceneEntry::name) != AllScenes().end();
}

int Explain()
{
    std::fputs(USAGE, stderr);
    for (const SceneEntry* entry : AllScenes())
        std::fprintf(stderr, " %s", entry->name);
    std::fputc('\n', stderr);
    return 2;
}
}

SceneEntry::SceneEntry(const char* sceneName, Make makeScene, ImgSize pictureSize)
    : name(sceneName), make(makeScene), size(pictureSize)
{
    AllScenes().push_back(this);
}

int main(int count, char** texts)
{
    std::ranges::sort(AllScenes(), {}, [](const SceneEntry* entry) { return std::string_view(entry->name); });
    std::span<char* const> arguments(texts + 1, static_cast<size_t>(count - 1));
    float seconds = 3;
    GrApi api = GrApi::DIRECT3D_9;
    if (!arguments.empty() && !std::strcmp(arguments[0], "-8"))
    {
        api = GrApi::DIRECT3D_8;
        arguments = arguments.subspan(1);
    }
    if (arguments.size() >= 2 && !std::strcmp(arguments[0], "-s"))
    {
        seconds = std::strtof(arguments[1], nullptr);
        arguments = arguments.subspan(2);
    }
    if (!arguments.empty() && (arguments[0][0] == '-' || !std::ranges::all_of(arguments.subspan(1), IsScene)))
        return Explain();
    const Owned<HGrDevice> device = MakeDevice(api);
    if (!device)
    {
        std::fprintf(stderr, "gallery: there is no device to draw with\n");
        return 1;
    }

    const auto frames = static_cast<uint32_t>(seconds / FRAME);
    for (const SceneEntry* row : AllScenes())
    {
        const SceneEntry& entry = *row;
        if (!arguments.empty() && !IsWanted(entry.name, arguments.subspan(1)))
            continue;
        SetSize(device.get(), entry.size);
        const std::unique_ptr<Scene> scene = entry.make();
        for (uint32_t frame = 0; frame < frames; ++frame)
        {
            Draw(device.get(), *scene);
            GrDeviceEndFrame(device.get());
            if (arguments.empty())
                ExeSleep(static_cast<uint32_t>(FRAME * 1000));
        }
        if (arguments.empty())
            continue;
        Draw(device.get(), *scene);
        const std::string fileName = std::string(arguments[0]) + "/" + entry.name + ".ppm";
        if (!WritePpm(TakeScreenPicture(device.get(), entry.size), fileName))
        {
            std::fprintf(stderr, "gallery: %s can't be written\n", fileName.c_str());
            return 1;
        }
        GrDeviceEndFrame(device.get());
    }
    return 0;
}

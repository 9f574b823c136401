// What tools need to show what the client draws: its content, frames without a window, and pictures as files.
#pragma once

#include "Base/rtl/File.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Prop.h"
#include "Graphics/Core/EvtGr.h"
#include "Graphics/Core/GrDev.h"
#include "Platform/Evt/EvtOs.h"
#include "Platform/Exe/ExeFile.h"
#include "Platform/Os/OsPath.h"
#include "Text/Const/ConstText.h"
#include "Text/TextFiles.h"
#include "Ui/Frame/FrLoop.h"
#include "Ui/Frame/Frame.h"
#include "Win/File.h"

#include <cstdio>
#include <filesystem>
#include <string>
#include <unistd.h>
#include <utility>
#include <vector>

// The archive beside the program, which is the default one as long as it is open. Null without it.
inline Owned<HArchive> OpenArchive()
{
    char16_t path[PATH_SIZE];
    PathGetExeFolder(path, PATH_SIZE);
    PathJoin(path, path, u"Ky.dat", PATH_SIZE);
    // Others may read it at the same time.
    Owned<HArchive> archive(FileOpenArchive(path, uint32_t{FILE_ACCESS_READ} | EXE_FILE_READ_ONLY));
    if (archive)
        FileSetDefaultArchive(archive.get());
    return archive;
}

// Texts and forms as the archive has them.
inline void LoadTexts(uint32_t language)
{
    TextSetLoadCallback(nullptr, STRINGS_PER_FILE);
    TextSetGroupFiles(language, ConstTextGetLanguageFiles(language));
    TextSetLanguage(language);
}
inline void LoadForms()
{
    constexpr FileId FORMS{96337};
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(FORMS, name);
    FrFormLoad(name);
}

// A file of this process, which nobody else can have prepared. Who makes it removes it.
inline std::filesystem::path TemporaryFile(const std::string& name)
{
    char16_t folder[PATH_SIZE];
    PathGetTemp(folder, PATH_SIZE);
    return std::filesystem::path(WinPathToHost(folder)) / (std::to_string(getpid()) + "-" + name);
}

// Rows of 32-bit pixels from the top down.
struct ScreenPicture
{
    ImgSize size;
    std::vector<uint32_t> pixels;
};

// Before the frame of the graphics core ends.
inline ScreenPicture TakeScreenPicture(HGrDevice device, ImgSize size)
{
    ScreenPicture picture = {size, std::vector<uint32_t>(size_t{size.width} * size.height)};
    GrDeviceCaptureBackBuffer(device, IMG_XRGB_8888, {size.width, size.height}, picture.pixels.data());
    return picture;
}

inline bool WritePpm(const ScreenPicture& picture, const std::string& fileName)
{
    std::string bytes;
    for (const uint32_t pixel : picture.pixels)
        for (const uint32_t shift : {16, 8, 0})
            bytes += static_cast<char>(pixel >> shift);
    FILE* file = std::fopen(fileName.c_str(), "wb");
    if (!file)
        return false;
    std::fprintf(file, "P6 %u %u 255\n", picture.size.width, picture.size.height);
    const bool isWritten = std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
    return std::fclose(file) == 0 && isWritten;
}

// Stands behind all frames in place of the world.
class StudioWall : public CtlInstance
{
public:
    void Clear()
    {
        constexpr uint32_t BACKGROUND = 0xFF1F252D;
        GrDeviceClear(nullptr, DDI_CLEAR_TARGET, BACKGROUND);
    }
    void Take()
    {
        if (ScreenPicture* picture = std::exchange(s_wanted, nullptr))
            *picture = TakeScreenPicture(nullptr, picture->size);
    }

    static inline ScreenPicture* s_wanted = nullptr;     // is filled with the next picture
};
inline constexpr FrRow<StudioWall> STUDIO_WALL_ROWS[] = {
    FrHear<FrRenderMsg, &StudioWall::Clear>,
    FrHear<FrRenderEndMsg, &StudioWall::Take>,
};
inline constinit const FrClass STUDIO_WALL = {.rows = STUDIO_WALL_ROWS};

// The frame system on a device of its own. One without a window needs no display.
class Studio
{
public:
    enum Kind
    {
        PICTURES,
        WINDOW
    };
    Studio(Kind kind, ImgSize size)
        : m_bank(kind == WINDOW ? GrBank::WINDOWED : GrBank::IMAGE), m_device(GrDeviceCreate(GrApi::DIRECT3D_9, 0))
    {
        if (!m_device)
            return;
        GrDeviceSelectSettingBank(m_device.get(), m_bank);
        GrDeviceSetSetting(m_device.get(), m_bank, GR_SET_LOCKABLE, 1);
        PrepareSize(size);
        GrDeviceSetWindowTitle(m_device.get(), u"Frames");
        FrInit(m_device.get());
        Clear();
        if (kind == PICTURES)
            SetSize(size);
    }
    Studio(const Studio&) = delete;
    Studio& operator=(const Studio&) = delete;
    ~Studio()
    {
        if (!m_device)
            return;
        FrShutdown();
        if (!PropGetContext())     // else it ends with that
            EvtGrReleaseDevice();
    }

    bool HasDevice() const { return m_device != nullptr; }

    // Ends all frames but the wall.
    void Clear()
    {
        FrDestroyChildren(FR_ROOT);
        FrCreate(FR_ROOT, {.proc = &STUDIO_WALL});
    }

    // Of pictures. Windows tell by themselves when they have another one.
    void SetSize(ImgSize size)
    {
        PrepareSize(size);
        GrDeviceApplySettings(m_device.get());
        const EvtPair window = {size.width, size.height};
        EvtOsTrack(EvtType::WINDOW_SIZE, &window);
        FrHandleEvent({.type = EvtType::WINDOW_SIZE, .size = sizeof window, .live = true}, &window);
    }

    ScreenPicture TakePicture() const
    {
        ScreenPicture picture = {m_size, {}};
        StudioWall::s_wanted = &picture;
        FrRender(0);
        return picture;
    }

private:
    void PrepareSize(ImgSize size)
    {
        m_size = size;
        GrDeviceSetSetting(m_device.get(), m_bank, GR_SET_WIDTH, size.width);
        GrDeviceSetSetting(m_device.get(), m_bank, GR_SET_HEIGHT, size.height);
    }

    GrBank m_bank;
    ImgSize m_size{};
    Owned<HGrDevice> m_device;
};

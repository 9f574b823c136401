#include "Ui/Screens/UiScreenshot.h"

#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Client/Chat/CommCli.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Image/GrImage.h"
#include "Graphics/Image/ImgCalc.h"
#include "Model/ModelApi.h"
#include "Platform/Exe/ExeApi.h"
#include "Platform/Main/Param.h"
#include "Platform/Os/OsFile.h"
#include "Platform/Os/OsPath.h"
#include "Text/TextNames.h"
#include "Ui/Frame/Frame.h"
#include "Ui/Screens/Options/UiSettings.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace
{
struct Pending
{
    UiBestPicture quality;
    bool hidesInterface;
};
std::optional<Pending> s_pending;

bool FindFolder(char16_t (&folder)[PATH_SIZE])
{
    ExeGetUserDir(PATH_SIZE, folder);
    PathJoin(folder, folder, u"Screens", PATH_SIZE);
    return PathCreateDirectory(folder, PATH_FOLDER_CHAIN) == PATH_FOLDER_OK;
}

// False when no number is left.
bool FindPath(const char16_t* folder, char16_t (&path)[PATH_SIZE])
{
    char16_t pattern[PATH_SIZE], name[16];
    PathJoin(pattern, folder, u"ky???.???", PATH_SIZE);
    Array<PathFoundFile> found;
    PathFindFiles(found, pattern, PATH_FIND_FILES);
    UiScreenshotNumbers numbers;
    for (const PathFoundFile& file : found)
        numbers.Note(file.path);
    const uint32_t number = numbers.Next();
    if (!number)
        return false;
    StrPrintfW(name, std::size(name), u"ky%03u.jpg", number);
    PathJoin(path, folder, name, PATH_SIZE);
    return true;
}

// What has no room on the disk leaves no part of it. What was whispered is nothing for others on the machine.
bool SaveFile(const char16_t* path, const ImgView& image)
{
    OsFilePreparePrivate(path);
    const bool isSaved = GrImageSaveFile(path, image);
    if (!isSaved)
        PathDeleteFile(path);
    return isSaved;
}

bool Save(char16_t (&path)[PATH_SIZE])
{
    const ImgSize size = {GrDeviceGetSetting(nullptr, GR_SET_WIDTH), GrDeviceGetSetting(nullptr, GR_SET_HEIGHT)};
    if (!size.width || !size.height)
        return false;
    std::vector<uint8_t> bytes(size_t{4} * size.width * size.height);
    uint8_t* pixels = bytes.data();
    GrDeviceCaptureBackBuffer(nullptr, IMG_XRGB_8888, {size.width, size.height}, pixels);
    const ImgView image = {&pixels, nullptr, IMG_XRGB_8888, size, 1};
    if (!ParamGetSwitch(ParamSlot::BMP) && SaveFile(path, image))
        return true;

    std::vector<uint8_t> plainBytes(size_t{ImgCalcPitch(IMG_RGB_888, size.width)} * size.height);
    uint8_t* plainPixels = plainBytes.data();
    const ImgView plain = {&plainPixels, nullptr, IMG_RGB_888, size, 1};
    GrImageBlt(plain, image, 1);
    PathSetExt(path, path, u".bmp", PATH_SIZE);
    return SaveFile(path, plain);
}

// Answers what the player is told.
CodedText SaveNext()
{
    char16_t folder[PATH_SIZE], path[PATH_SIZE];
    if (!FindFolder(folder))
        return {TEXT_DISK_MAY_BE_FULL, Str1(TEXT_PICTURE_NOT_SAVED)};
    if (!FindPath(folder, path))
    {
        PathForUser(folder, folder, PATH_SIZE);
        return {TEXT_TOO_MANY_PICTURES, Lit1(folder)};
    }
    if (!Save(path))
        return {TEXT_DISK_MAY_BE_FULL, Str1(TEXT_PICTURE_NOT_SAVED)};
    PathForUser(path, path, PATH_SIZE);
    return {TEXT_PICTURE_WAS_SAVED, Lit1(path)};
}
}

void UiScreenshotBegin(bool keepsInterface)
{
    if (s_pending)
        return;
    s_pending.emplace().hidesInterface = !keepsInterface;
    if (!keepsInterface)
        FrShowInterface(false);
    FrCursorShow(false);
    ModelSuspendImpostors(true);
}

void UiScreenshotEnd()
{
    if (!ED_CHECK(s_pending))
        return;
    CommCliShowText(CHAT_GAME, SaveNext());

    if (s_pending->hidesInterface)
        FrShowInterface(true);
    FrCursorShow(true);
    ModelSuspendImpostors(false);
    s_pending.reset();
}

void UiScreenshotNumbers::Note(const char16_t* fileName)
{
    constexpr size_t DIGITS = 3;
    const std::u16string_view name(fileName);
    const size_t end = name.rfind(u'.');
    if (end == name.npos || end < DIGITS)
        return;
    uint32_t number = 0;
    for (const char16_t digit : name.substr(end - DIGITS, DIGITS))
    {
        if (digit < u'0' || digit > u'9')
            return;
        number = number * 10 + (digit - u'0');
    }
    m_highest = std::max(m_highest, number);
    m_taken[number] = true;
}

uint32_t UiScreenshotNumbers::Next() const
{
    if (m_highest < MOST)
        return m_highest + 1;
    const bool* free = std::find(m_taken + 1, std::end(m_taken), false);
    return free == std::end(m_taken) ? 0 : static_cast<uint32_t>(free - m_taken);
}

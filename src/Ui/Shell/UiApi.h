// Small services of the shell that many windows use. Web pages: Ui/GameControls/UiUrl.h.
#pragma once

#include "Base/rtl/Ids.h"

#include <string_view>

void UiPlaySound(FileId file, bool isUnique = false);     // unique: not while it plays already
constexpr FileId UI_SOUND_CLICK{175328}, UI_SOUND_CHOSEN{175330};
constexpr FileId UI_SOUND_OPENED{410270}, UI_SOUND_CLOSED{410271};     // windows

// What the player sees at the moment.
enum class UiScreen : uint32_t
{
    ACCOUNT_EDIT = 0,
    LOGIN = 1,
    CHOOSING = 2,
    NEW_KIND = 3,     // what kind of character it shall be
    CREATION = 4,
    PREGAME = 5,     // without a screen of its own
    STORE = 6,
    LOADING = 7,
    GAME = 8,
    LEAVING_GAME = 9,
    NONE = 10
};
UiScreen UiGetState();

// News and chat come from outside: what isn't a web page could start a program.
bool UiUrlIsWebPage(std::string_view address);
bool UiUrlIsWiki(const char* address);

TextId UiRegionNameText(int32_t region);

// Where the player was last, or where the account belongs.
struct UiDistrictChoice
{
    int32_t region = 0;
    uint32_t language = 0;
};
UiDistrictChoice UiChooseDistrict(MapId map);

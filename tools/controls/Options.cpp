// The options, page by page.

#include "Board.h"
#include "Install.h"

#include "../Support/Studio.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiOptions.h"
#include "Ui/Screens/Options/DlgCustomize.h"
#include "Ui/Screens/Options/DlgKey.h"
#include "Ui/Screens/Options/DlgOptGeneral.h"
#include "Ui/Screens/Options/DlgOptGr.h"
#include "Ui/Screens/Options/DlgOptSound.h"
#include "Ui/Shell/UiLanguage.h"

namespace
{
// Each is called by its own name, too.
void LoadAllLanguages()
{
    static const bool IS_DONE = []
    {
        for (uint32_t language = 0; language <= LANGUAGE_RUSSIAN; ++language)
            if (language != TextGetLanguage())
                TextSetGroupFiles(language, ConstTextGetLanguageFiles(language));
        UiLanguageSet(TextGetLanguage(), UiLanguageSlot::TEXT);
        return true;
    }();
    (void)IS_DONE;
}

void BuildOptionPages(Board& board)
{
    KnowInstall();
    LoadAllLanguages();
    constexpr const FrClass* PAGES[] = {&DlgOptGeneralProc, &DlgOptGrProc, &DlgOptSoundProc, &DlgKeyProc,
                                        &DlgCustomizeProc};
    std::ranges::copy(PAGES, g_uiServices.optionsPages);
    const FrameId window = board.Add(UiOptionsProc, {480, 540});
    UiCtlDlgDress(window, TEXT_OPTIONS);
    constexpr uint32_t TABS = 1;
    for (uint32_t page = 0; page < UI_OPTIONS_PAGES; ++page)
        board.Play(std::to_string(page).c_str(),
                   [=](User& user)
                   {
                       user.Click(FrGetChild(FrGetChild(window, TABS), ~page));
                       user.Wait(1);
                   });
}
const BoardEntry s_optionPages("options-pages", BuildOptionPages);
}

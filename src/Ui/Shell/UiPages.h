// Windows that lead through several steps: one table says which children each of them shows.
//
//     constexpr UiPage PAGES[] = {
//         {CHAPTER, u"Chapter", &CrChapterProc, UiStates(0)},
//         {NEXT, u"StateNext", &UiCtlBtnProc, UiStates(0, 4), CTL_BTN_ART, TEXT_NEXT},
//     };
//     UiPagesShow(Frame(), PAGES, step, u"CharCreate");
#pragma once

#include "Ui/Frame/FrApi.h"

// A bit for each step.
template <typename... State>
consteval uint32_t UiStates(State... states)
{
    return ((1u << static_cast<uint32_t>(states)) | ... | 0u);
}

struct UiPage
{
    uint32_t id;
    const char16_t* name;
    const FrClass* proc;
    uint32_t states;
    uint32_t style = 0;
    TextId text = TEXT_NONE;     // the parameter
};

// Makes what the step shows and isn't there yet, hides the rest, and places all by the form. Keys go to the first child that
// came into view and takes them.
void UiPagesShow(FrameId frame, std::span<const UiPage> pages, uint32_t state, const char16_t* form);

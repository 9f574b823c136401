#include "Ui/Shell/UiPages.h"

#include "Ui/Frame/Frame.h"

void UiPagesShow(FrameId frame, std::span<const UiPage> pages, uint32_t state, const char16_t* form)
{
    const FrameId hadFocus = FrGetKeyFocus();
    for (const UiPage& page : pages)
    {
        const bool isShown = page.states >> state & 1;
        if (isShown && FrGetChild(frame, page.id) == FrameId{})
            FrCreateChildren(frame, std::array{FrChild{page.id, page.name, page.proc, page.style, page.text}});
        FrShow(FrGetChild(frame, page.id), isShown);
    }
    FrFormApply(frame, form);
    if (FrIsVisible(hadFocus) && FrIsAncestor(frame, hadFocus))
        return;
    for (const UiPage& page : pages)
        if (page.states >> state & 1 && page.style & FR_STYLE_TAB_STOP && FrSetKeyFocus(FrGetChild(frame, page.id)))
            return;
}

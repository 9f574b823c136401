#include "Fuzz/Fuzz.h"

#include "Ui/Frame/FrInt.h"

#include <cstdlib>
#include <string>

namespace
{
// A window with a child for each name in its form.
void Place(HProfile profile, const char16_t* form)
{
    const FrameId window = FrCreate(FR_ROOT, {});
    FrSetPlacement(window, {10, 20, 400, 300});
    const Owned<HProfKeyEnum> keys(ProfileKeyEnumCreate(profile, form));
    while (const char16_t* name = ProfileKeyEnumNext(keys.get()))
        FrCreate(window, {.name = name});
    FrFormApply(window, form);
    FrLayoutPending();
    for (FrameId child = FrGetRelative(window, FrRelative::FIRST); child != FrameId{};
         child = FrGetRelative(window, FrRelative::NEXT, child))
        if (const FrArea size = FrGetSize(child); !(size.width >= 0 && size.height >= 0))
            std::abort();
    FrDestroy(window);
}
}

// The bytes are the text of a file of forms. All windows that it names are laid out.
void FuzzOne(std::span<const uint8_t> input)
{
    std::u16string text = u"\uFEFF";
    text.append(input.begin(), input.end());
    const Owned<HProfile> profile(ProfileCreate());
    ProfileParse(profile.get(), text);

    FrCreateRoot();
    FrSetScreenSize({1024, 768});
    FrFormRead(profile.get());
    const Owned<HProfSectionEnum> forms(ProfileSectionEnumCreate(profile.get()));
    while (const char16_t* form = ProfileSectionEnumNext(forms.get()))
        Place(profile.get(), form);
    FrDestroyRoot();
    FrFormRelease();
}

#include "Fuzz/Fuzz.h"

#include "Base/rtl/Profile.h"
#include "Ui/Frame/FrInt.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <unistd.h>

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
    static const std::filesystem::path FILE =
        std::filesystem::temp_directory_path() / ("ky-form-fuzz-" + std::to_string(getpid()));
    std::u16string text = u"\uFEFF";
    text.append(input.begin(), input.end());
    std::ofstream(FILE, std::ios::binary)
        .write(reinterpret_cast<const char*>(text.data()), static_cast<std::streamsize>(text.size() * sizeof text[0]));

    FrCreateRoot();
    FrSetScreenSize({1024, 768});
    FrFormLoad((u"C:" + FILE.u16string()).c_str());
    const Owned<HProfile> profile(ProfileCreate());
    ProfileParse(profile.get(), text);
    const Owned<HProfSectionEnum> forms(ProfileSectionEnumCreate(profile.get()));
    while (const char16_t* form = ProfileSectionEnumNext(forms.get()))
        Place(profile.get(), form);
    FrDestroyRoot();
    FrFormRelease();
}

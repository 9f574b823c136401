#include "Fuzz/Fuzz.h"

#include "Sound/SndInt.h"
#include "Support/TestRoot.h"

// The bytes are the file of categories and the one of reverbs. Whatever they say, there are limits and levels to go on
// with.
void FuzzOne(std::span<const uint8_t> input)
{
    static const TestRoot s_root;
    s_root.Write("profile.ini", std::string(input.begin(), input.end()));
    SndLoadCategoryFile(u"C:\\profile.ini");
    SndCategoryUpdateLimits();
    const SndCategoryRecord& record = *SndCategoryFind(SndNameCode("any"));
    if (!ED_CHECK(record.soundType < static_cast<uint32_t>(SndVolume::COUNT)))
        return;
    SndLoadReverbFile(u"C:\\profile.ini");
    SndReverbUpdate();
    SndCategoryFreeAll();
    SndReverbFreeAll();
}

#include "Fuzz/Fuzz.h"

#include "Fuzz/FuzzArchive.h"
#include "Model/Amet.h"

// The input is an effect table. All that it holds is used, as materials do.
void FuzzOne(std::span<const uint8_t> input)
{
    static const FuzzArchive s_archive;
    const auto table = AmetRead(input);
    if (!table)
        return;
    for (const ModelEffect& effect : table->effects)
    {
        ModelEffectsFindEntry(table.get(), effect.word);
        for (const std::u16string& material : table->materials)
            ModelEffectsFindSubst(*table, effect, material, u"C:\\fuzz.mdl");
    }
}

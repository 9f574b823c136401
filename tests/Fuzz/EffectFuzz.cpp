#include "Fuzz/Fuzz.h"

#include "Model/Amet.h"
#include "Support/TestRoot.h"

namespace
{
// Tables name files of the archive, which is empty here.
struct EmptyArchive
{
    EmptyArchive() { FileSetDefaultArchive(archive); }

    TestRoot root;
    HArchive archive = FileOpenArchive(u"C:\\Ky.dat", FILE_ACCESS_READ | FILE_ACCESS_WRITE);
};
}

// The input is an effect table. All that it holds is used, as materials do.
void FuzzOne(std::span<const uint8_t> input)
{
    static const EmptyArchive& s_archive = *new EmptyArchive;
    const auto table = s_archive.archive ? AmetRead(input) : nullptr;
    if (!table)
        return;
    for (const ModelEffect& effect : table->effects)
    {
        ModelEffectsFindEntry(table.get(), effect.word);
        for (const std::u16string& material : table->materials)
            ModelEffectsFindSubst(*table, effect, material, u"C:\\fuzz.mdl");
    }
}

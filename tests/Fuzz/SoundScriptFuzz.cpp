#include "Fuzz/Fuzz.h"

#include "Sound/SndInt.h"

// Any bytes as the code of a script, or as its whole file. Each run ends; what it plays goes nowhere, since there is no
// device.
void FuzzOne(std::span<const uint8_t> input)
{
    constexpr uint32_t CODE = 2;
    constexpr int RUNS = 4;
    Array<uint8_t> bytes;
    if (!RiffGetFileType(input))
    {
        const Owned<HRiff> file(RiffCreate(SND_SCRIPT_FILE));
        RiffBeginChunk(file.get(), CODE)->Append(input);
        RiffEndChunk(file.get(), CODE);
        RiffSave(file.get(), bytes);
        input = bytes;
    }
    const Owned<HRiff> file(RiffOpen(RIFF_IN_PLACE, input));
    if (!file)
        return;
    const Owned<HSndScriptCode> code(SndScriptCodeCreate(FileId{1}, file.get()));
    const Owned<HSndScriptContext> script(SndScriptContextCreate(code.get(), {}));
    for (int run = 0; run < RUNS && SndScriptRun(script.get()); ++run)
        SndScriptTakeReverbChange(script.get());
    SndScriptFreeTables();
    SndCategoryFreeAll();
}

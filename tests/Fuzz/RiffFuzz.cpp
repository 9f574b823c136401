#include "Fuzz/Fuzz.h"

#include "Base/rtl/BitIo.h"
#include "Base/rtl/ByteReader.h"
#include "Base/rtl/Riff.h"

// The bytes are a chunked file; what its chunks hold is read as texts and as bits. A file saved is read back the same.
void FuzzOne(std::span<const uint8_t> input)
{
    const HRiff file = input.empty() ? nullptr : RiffOpen(0, input);
    if (!file)
        return;
    for (uint32_t id = 0; id < 256; ++id)
    {
        const std::span<const uint8_t> body = RiffGetChunk(file, id);
        if (body.empty())
            continue;
        ByteReader in(body);
        while (in.Left())
        {
            BufReadStrA(in);
            BufReadStrW(in);
            in.ReadList<uint32_t>(in.U8());
        }
        BitReader bits(body);
        for (uint32_t width = 0; !bits.Failed(); width = (width + 7) % 33)
            bits.Read(width);
        RiffReleaseChunk(file, id);
    }

    Array<uint8_t> saved, again;
    RiffSave(file, saved);
    const HRiff copy = RiffOpen(RIFF_IN_PLACE, {saved.Data(), saved.Count()});
    RiffSave(copy, again);
    if (!std::equal(saved.begin(), saved.end(), again.begin(), again.end()))
        std::abort();
    HandleClose(copy);
    HandleClose(file);
}

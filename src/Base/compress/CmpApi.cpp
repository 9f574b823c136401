#include "Base/compress/CmpApi.h"

#include "Base/Error/Check.h"
#include "Base/compress/CmpDict.h"
#include "Base/rtl/Log.h"

#include <cstring>
#include <functional>

namespace
{
bool Overlap(std::span<const uint8_t> a, std::span<const uint8_t> b)
{
    const std::less<const uint8_t*> before;
    return before(a.data(), b.data() + b.size()) && before(b.data(), a.data() + a.size());
}

size_t StoreRaw(std::span<uint8_t> destination, std::span<const uint8_t> source)
{
    if (!source.empty())
        std::memcpy(destination.data(), source.data(), source.size());
    return source.size();
}

// A reference of quite another size has little in common with the source.
bool IsUsefulReference(size_t referenceLength, size_t sourceLength)
{
    return referenceLength > 0 && 2 * referenceLength >= sourceLength && 2 * sourceLength >= referenceLength;
}

bool Decode(std::span<uint8_t> destination, std::span<const uint8_t> source, std::span<const uint8_t> reference)
{
    CmpWordReader reader(source);
    switch (static_cast<CmpMethod>(reader.Read(CMP_METHOD_BITS)))
    {
    case CmpMethod::PLAIN:
        return CmpDictDecodePlain(destination, reader);
    case CmpMethod::REFERENCE:
        return CmpDictDecodeRef(destination, reader, reference);
    }
    return false;
}
}

size_t CmpCompress(std::span<uint8_t> destination, std::span<const uint8_t> source, std::span<const uint8_t> reference,
                   uint32_t flags)
{
    if (!ED_CHECK(flags == 0) || !ED_CHECK(destination.size() >= source.size()) ||
        !ED_CHECK(source.size() <= UINT32_MAX && reference.size() <= UINT32_MAX) ||
        !ED_CHECK(!Overlap(destination, source) && !Overlap(destination, reference)))
        return 0;

    CmpWordWriter writer(destination.first(source.size()));
    if (IsUsefulReference(reference.size(), source.size()))
        CmpDictEncodeRef(source, reference, writer);
    else
        CmpDictEncodePlain(source, writer);

    // A stream that did not fit has filled the destination, so it is never taken for a whole one here.
    const size_t compressed = writer.Finish();
    return compressed + 4 > source.size() ? StoreRaw(destination, source) : compressed;
}

bool CmpDecompress(std::span<uint8_t> destination, std::span<const uint8_t> source, std::span<const uint8_t> reference)
{
    if (!ED_CHECK(!Overlap(destination, source) && !Overlap(destination, reference)))
        return false;
    if (source.size() == destination.size())
    {
        StoreRaw(destination, source);
        return true;
    }
    if (source.size() < destination.size() && Decode(destination, source, reference))
        return true;
    LogPrint(LOG_FAILURE, "CmpDecompress(): corrupt data");
    return false;
}

#include "Text/Rules/GmDigest.h"

#include "Base/rtl/Str.h"

#include <algorithm>
#include <cstring>

namespace
{
constexpr size_t MAX_PASSWORD = 100;     // characters
constexpr size_t MAX_EMAIL = 63;

std::span<const uint8_t> BytesOf(const char16_t* text, size_t maxLength)
{
    return {reinterpret_cast<const uint8_t*>(text), std::min(StrLenW(text), maxLength) * sizeof(char16_t)};
}
}

CptDigest GmCredentialDigest(const char16_t* email, const char16_t* password)
{
    if (!ED_CHECK(email && password))
        return {};
    char16_t lowerEmail[MAX_EMAIL + 1];
    StrCopyW(lowerEmail, email, std::size(lowerEmail));
    for (char16_t& character : lowerEmail)
        if (character >= u'A' && character <= u'Z')
            character = static_cast<char16_t>(character + (u'a' - u'A'));
        else if (!character)
            break;
    const std::span<const uint8_t> buffers[] = {BytesOf(password, MAX_PASSWORD), BytesOf(lowerEmail, MAX_EMAIL)};
    return CptHashBuffers(CptAlgorithm::SHA1, buffers);
}

CptDigest GmChallengeDigest(uint32_t clientValue, uint32_t serverValue, const CptDigest& credential)
{
    struct
    {
        uint32_t clientValue, serverValue;
        CptDigest credential;
    } const block = {clientValue, serverValue, credential};
    static_assert(sizeof(block) == 28);
    return CptHash(CptAlgorithm::SHA1, {reinterpret_cast<const uint8_t*>(&block), sizeof(block)});
}

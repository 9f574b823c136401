#include "Ui/Screens/Create/CrLooks.h"

#include "Base/rtl/Random.h"
#include "Model/CpsApi.h"
#include "Text/Const/ConstColor.h"
#include "Text/Rules/CharData.h"

#include <vector>

namespace
{
// Lists of composites, of men and women.
constexpr uint32_t FACES[SEXES] = {11, 10}, HAIR_STYLES[SEXES] = {13, 12};

uint32_t CountList(const uint32_t (&kinds)[SEXES], const CrBody& body)
{
    return static_cast<uint32_t>(CompositeGetList(kinds[body.sex], body.variant, body.profession).size());
}

// How many faces the body sets before this one have.
uint32_t FacesBefore(const CrBody& body)
{
    uint32_t faces = 0;
    for (uint32_t set = 0; set < body.variant; ++set)
        faces += ConstCharGetAppearanceRange(APPEARANCE_FACE, set, body.profession, body.sex);
    return faces;
}

// A choice of those colours that new characters may have.
uint32_t PickColor(const ColorPalette& palette, uint32_t (*getFlags)(uint32_t entry))
{
    std::vector<uint32_t> offered;
    for (uint32_t i = 0; i < palette.colors.size(); ++i)
        if (getFlags(palette.firstEntry + i) & PALETTE_FLAG_OFFERED)
            offered.push_back(i);
    return offered.empty() ? 0 : offered[RandomNext() % offered.size()];
}
}

uint32_t CrAppearanceChoiceCount(uint32_t field, const CrBody& body)
{
    switch (field)
    {
    case APPEARANCE_FACE:
        return CountList(FACES, body);
    case APPEARANCE_HAIR_STYLE:
        return CountList(HAIR_STYLES, body);
    case APPEARANCE_HAIR_COLOR:
        return static_cast<uint32_t>(ConstColorHairGetPalette(body.variant, body.sex, body.profession).colors.size());
    case APPEARANCE_SKIN_COLOR:
        return static_cast<uint32_t>(ConstColorSkinGetPalette(body.variant, body.sex, body.profession).colors.size());
    default:
        return 0;
    }
}

uint32_t CrAppearanceIndexToValue(uint32_t field, uint32_t choice, const CrBody& body)
{
    if (body.variant == 0)
        return choice;
    switch (field)
    {
    case APPEARANCE_FACE:
        return choice + FacesBefore(body);
    case APPEARANCE_HAIR_COLOR:
        return ConstCharMapHairColor(choice, body.variant, body.profession);
    case APPEARANCE_HAIR_STYLE:
        return ConstCharMapHairStyle(choice, body.variant, body.profession, body.sex);
    case APPEARANCE_SKIN_COLOR:
        return ConstCharMapSkinColor(choice, body.variant, body.profession);
    default:
        return choice;
    }
}

uint32_t CrAppearanceValueToIndex(uint32_t field, uint32_t value, const CrBody& body)
{
    const uint32_t count = CrAppearanceChoiceCount(field, body);
    for (uint32_t choice = 0; choice < count; ++choice)
        if (CrAppearanceIndexToValue(field, choice, body) == value)
            return choice;
    return value;
}

uint32_t CrAppearanceRandom(const CrBody& body)
{
    for (const uint32_t field : {APPEARANCE_FACE, APPEARANCE_HAIR_STYLE, APPEARANCE_HAIR_COLOR, APPEARANCE_SKIN_COLOR})
        if (!CrAppearanceChoiceCount(field, body))
            return 0;
    uint32_t word = CharDataMakeField(APPEARANCE_BODY_SCALE, (RandomNext() & 15) ^ 8) |
                    CharDataMakeField(APPEARANCE_BODY_SET, body.variant) |
                    CharDataMakeField(APPEARANCE_PROFESSION, IdNumber(body.profession)) |
                    CharDataMakeField(APPEARANCE_SEX, body.sex);
    const auto add = [&](uint32_t field, uint32_t choice)
    { word |= CharDataMakeField(field, CrAppearanceIndexToValue(field, choice, body)); };
    for (const uint32_t field : {APPEARANCE_FACE, APPEARANCE_HAIR_STYLE})
        add(field, RandomNext() % CrAppearanceChoiceCount(field, body));
    add(APPEARANCE_HAIR_COLOR,
        PickColor(ConstColorHairGetPalette(body.variant, body.sex, body.profession), ConstColorHairGetEntryFlags));
    add(APPEARANCE_SKIN_COLOR,
        PickColor(ConstColorSkinGetPalette(body.variant, body.sex, body.profession), ConstColorSkinGetEntryFlags));
    return word;
}

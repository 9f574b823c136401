#include "Base/rtl/BitIo.h"
#include "Base/rtl/Prop.h"
#include "Fuzz/Fuzz.h"
#include "Text/Const/ConstFilterChat.h"
#include "Text/Rules/AcctTemplate.h"
#include "Text/Rules/CharSummary.h"
#include "Text/Rules/GmChatText.h"
#include "Text/Rules/ItemName.h"
#include "Text/TextInt.h"

#include <cstring>
#include <string>
#include <vector>

namespace
{
void Expect(bool holds)
{
    if (!holds)
        std::abort();
}

// Whatever is accepted can be written again and means the same.
void FuzzTemplates(const std::u16string& code, std::span<const uint8_t> bits)
{
    AcctSkillTemplate build, buildAgain;
    AcctEquipTemplate equipment, equipmentAgain;
    Array<char16_t> written;
    const auto checkBuild = [&]
    {
        AcctTemplateSkillToCode(build, written);
        Expect(AcctTemplateSkillFromCode(written.Data(), buildAgain) && buildAgain == build);
        AcctTemplateDropUnusedSecondary(build);
    };
    const auto checkEquipment = [&]
    {
        AcctTemplateEquipToCode(equipment, written);
        Expect(AcctTemplateEquipFromCode(written.Data(), equipmentAgain) && equipmentAgain == equipment);
    };
    if (AcctTemplateSkillFromCode(code.c_str(), build))
        checkBuild();
    if (AcctTemplateEquipFromCode(code.c_str(), equipment))
        checkEquipment();
    BitReader any(bits);
    const AcctTemplateKind kind = AcctTemplateDecodeAny(any, build, equipment);
    if (kind == AcctTemplateKind::SKILLS)
        checkBuild();
    if (kind == AcctTemplateKind::EQUIPMENT)
        checkEquipment();
}

void FuzzSummary(std::span<const uint8_t> record)
{
    CharSummary summary, again;
    if (!CharSummaryRead(record, summary))
        return;
    Array<uint8_t> written;
    CharSummaryWrite(summary, written);
    Expect(CharSummaryRead(written, again) && again == summary);
}

void FuzzNames(const std::u16string& text, uint32_t choice)
{
    char16_t output[33];
    const auto script = static_cast<GmScript>(choice % GM_SCRIPTS);
    for (const auto check : {GmNameValidateCharacter, GmNameValidateGuild, GmNameValidateTag})
        if (check(std::span(output), text.c_str(), script).broken == 0)
            Expect(text == output);
    GmNameCheckEmail(output, text.c_str(), choice & 6);
    if (GmChatTextFilter(output, text.c_str(), choice % 9, choice & 16).error == GM_TEXT_OK)
        Expect(text == output);

    std::u16string line = text;
    ConstFilterChatApply(line.data(), choice % 4);
    Expect(line.size() == text.size());
    GmNameNormalize(line.data());
}

void FuzzItem(const std::u16string& name, std::span<const uint8_t> bytes)
{
    uint32_t head[5] = {};
    std::memcpy(head, bytes.data(), std::min(bytes.size(), sizeof(head)));
    bytes = bytes.subspan(std::min(bytes.size(), sizeof(head)));
    std::vector<uint32_t> modifiers(bytes.size() / 4);
    if (!modifiers.empty())
        std::memcpy(modifiers.data(), bytes.data(), modifiers.size() * 4);
    const ItemNames names = ItemNameBuild({.baseName = CodedText(name.c_str()),
                                           .quantity = head[0] >> 16,
                                           .type = head[0] & 63,
                                           .level = head[1] & 31,
                                           .options = head[1] >> 16,
                                           .flags = head[2],
                                           .value = head[3],
                                           .tradeValue = head[4],
                                           .modifiers = modifiers});
    Expect(TextIsWellFormed(names.name, false) && TextIsWellFormed(names.singleName, false));
    Expect(!names.description || TextIsWellFormed(names.description, false));
    TextReleaseScratch();
}
}

// What other players and servers send: templates, summaries, names, chat lines and the modifiers of items. The first byte
// chooses the script, the region and the like.
void FuzzOne(std::span<const uint8_t> input)
{
    static const bool s_isReady = []
    {
        PropSetContext(PropContextCreate(PROP_EMPTY));
        PropSetSlot(PropSlot::TEXT, new TextContext);
        return true;
    }();
    if (!s_isReady || input.empty())
        return;
    const std::span<const uint8_t> bytes = input.subspan(1);
    std::u16string wide(bytes.size() / 2, u'\0');
    if (!wide.empty())
        std::memcpy(wide.data(), bytes.data(), wide.size() * 2);
    wide.resize(std::char_traits<char16_t>::length(wide.c_str()));
    std::u16string narrow(bytes.begin(), bytes.end());
    narrow.resize(std::char_traits<char16_t>::length(narrow.c_str()));

    FuzzTemplates(narrow, bytes);
    FuzzSummary(bytes);
    FuzzNames(wide, input[0]);
    FuzzNames(narrow, input[0]);
    FuzzItem(wide, bytes);
}

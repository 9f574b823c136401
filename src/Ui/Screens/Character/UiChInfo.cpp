#include "Ui/Screens/Character/UiChInfo.h"

#include "Net/Client/GcApi.h"
#include "Text/Const/ConstChapter.h"
#include "Text/Rules/CharData.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Screens/Character/UiChSummary.h"

#include <algorithm>

namespace
{
enum : uint32_t
{
    CHAPTER,
    LEVEL,
    PLACE,
    NAME,
    PROFESSIONS,
    NOTICE,     // that the summary can't be read
    KIND
};

// From the top down.
constexpr FrChild CHILDREN[] = {
    {NAME, nullptr, &CtlTextProc, FR_STYLE_ARRANGED},   {PROFESSIONS, nullptr, &CtlTextProc, FR_STYLE_ARRANGED},
    {KIND, nullptr, &CtlTextProc, FR_STYLE_ARRANGED},   {CHAPTER, nullptr, &CtlTextProc, FR_STYLE_ARRANGED},
    {LEVEL, nullptr, &CtlTextProc, FR_STYLE_ARRANGED},  {PLACE, nullptr, &CtlTextProc, FR_STYLE_ARRANGED},
    {NOTICE, nullptr, &CtlTextProc, FR_STYLE_ARRANGED},
};

CodedText NameProfessions(ProfessionId primary, ProfessionId secondary)
{
    if (primary >= PROFESSION_UNKNOWN)
        primary = PROFESSION_NONE;
    const CodedText name =
        primary != PROFESSION_NONE ? CodedText(ConstCharGetProfessionName(primary)) : CodedText(TEXT_UNNAMED);
    if (secondary == PROFESSION_NONE || secondary >= PROFESSION_UNKNOWN)
        return name;
    return {TEXT_BOTH_PROFESSIONS, Str1(name), Str2(ConstCharGetProfessionName(secondary))};
}

// Nothing for who has never been anywhere.
CodedText NamePlace(const CharSummary& summary)
{
    if (UiChSummaryHasGuildKey(summary))
        return {TEXT_IN_PLACE, Str1(TEXT_THE_GUILD_HALL)};
    if (summary.map == 0 || summary.map >= MISSION_COUNT)
        return nullptr;
    return {TEXT_IN_PLACE, Str1(ConstMissionGet(MapId{summary.map}).name)};
}

class UiChInfo : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        FrIgnoreMouse(Frame());
        FrCreateChildren(Frame(), CHILDREN);
        CtlTextSetLook(Child(NAME), {TXT_HEADER_2});
        Show(in.Get<UiChInfoParam>());
    }
    void Change(const UiChInfoShowMsg& in) { Show(in); }
    void Arrange(FrRoom& in);
    void Tell(UiChInfoAskMsg& in) { in = m_answer; }

private:
    void Show(const UiChInfoParam& in);
    void ShowSummary(const CharSummary& summary);
    void ShowLine(uint32_t child, CodedText text)
    {
        FrShow(Child(child), text != nullptr);
        if (text)
            CtlTextSetText(Child(child), text);
    }

    UiChInfoAskMsg m_answer{};
};

void UiChInfo::Show(const UiChInfoParam& in)
{
    if (!ED_CHECK(in.name))
        return;
    const GcCharacterSummary character = GcGetCharacterByName(in.name);
    const std::optional<UiChLoaded> summary = UiChSummaryLoad(UiChSummaryRecord(character));
    const bool isValid = character.name[0] && summary && !summary->isOlder;
    ShowLine(NAME, {TEXT_STRING, Lit1(in.name)});
    ShowLine(NOTICE, isValid ? CodedText(nullptr) : CodedText(TEXT_CHARACTER_NOT_SHOWN));
    m_answer = {};
    if (isValid)
        return ShowSummary(*summary);
    for (const uint32_t line : {CHAPTER, LEVEL, PLACE, PROFESSIONS, KIND})
        FrShow(Child(line), false);
}

void UiChInfo::ShowSummary(const CharSummary& summary)
{
    const bool isFemale = CharDataGetField(APPEARANCE_SEX, summary.character);
    const auto speakOf = [&](CodedText text)
    { return TextEncodeAppend(text, isFemale ? TEXT_FEMALE_SUBJECT : TEXT_MALE_SUBJECT); };

    m_answer.isValid = true;
    m_answer.isPvp = summary.isPvp;
    m_answer.chapter = summary.chapter;
    m_answer.profession = UiChSummaryGetProfession(summary);
    m_answer.secondProfession = ProfessionId{summary.secondProfession};

    const bool hasChapter = !summary.isPvp && summary.chapter > 0 && summary.chapter < CHAPTER_COUNT;
    ShowLine(CHAPTER, hasChapter ? speakOf(ConstChapterGetText(summary.chapter)) : CodedText(nullptr));
    ShowLine(LEVEL, speakOf({TEXT_LEVEL, Num1(summary.level)}));
    ShowLine(PLACE, NamePlace(summary));
    ShowLine(PROFESSIONS, speakOf(NameProfessions(m_answer.profession, m_answer.secondProfession)));
    ShowLine(KIND, speakOf(summary.isPvp ? CodedText(TEXT_TOURNAMENT_CHARACTER) : CodedText(TEXT_ADVENTURER)));
}

void UiChInfo::Arrange(FrRoom& in)
{
    constexpr float BORDER = 28, LOWER_BORDER = 26, LEAST_WIDTH = 256, LEAST_HEIGHT = 140;
    const float gap = FrGetFontHeight(Frame()) / 2;
    Margins room(in);
    room.Inset(MARGINS_LEFT | MARGINS_RIGHT, BORDER);
    for (const FrChild& child : CHILDREN)
        if (FrIsShown(Child(child.id)))
        {
            room.Inset(MARGINS_TOP, gap);
            room.Place(Child(child.id), MARGINS_LEFT | MARGINS_TOP | MARGINS_CUT_HEIGHT);
        }
    room.Inset(MARGINS_TOP, LOWER_BORDER);
    in.needed = {std::max(in.needed.width, LEAST_WIDTH), std::max(in.needed.height, LEAST_HEIGHT)};
}

constexpr FrRow<UiChInfo> ROWS[] = {
    FrOn<FrCreateMsg, &UiChInfo::Create>,   FrOn<UiChInfoShowMsg, &UiChInfo::Change>,
    FrOn<UiChInfoAskMsg, &UiChInfo::Tell>,  FrOn<FrLayoutMsg, &UiChInfo::Arrange>,
    FrOn<FrMeasureMsg, &UiChInfo::Arrange>,
};
}

constinit const FrClass UiChInfoProc = {.rows = ROWS};

// Not built yet.
#include "Client/Character/ChCli.h"

std::vector<QuestId> CharCliQuestLogEnum()
{
    return {};
}

CharCliQuestText CharCliQuestGetText(QuestId)
{
    return {};
}

std::optional<CharCliQuestDetails> CharCliQuestGetDetails(QuestId)
{
    return {};
}

CharCliActiveQuest CharCliQuestGetActive()
{
    return {};
}

const BitSet& CharCliQuestGetCompletedBits()
{
    static const BitSet NONE{};
    return NONE;
}

std::span<const CharCliObjective> CharCliMissionObjectiveEnum()
{
    return {};
}

const CharCliObjective* CharCliMissionObjectiveGet(uint32_t)
{
    return {};
}

std::span<const CharCliObjectiveText> CharCliObjectiveTextEnum()
{
    return {};
}

void CharCliQuestSetActive(QuestId)
{
}

void CharCliQuestClearActive()
{
}

void CharCliQuestConfirm(QuestId)
{
}

void CharCliQuestRequestInfo(QuestId)
{
}

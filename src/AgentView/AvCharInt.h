// Characters: what is known of each, whether or not it is seen, and the view of one that is.
#pragma once

#include "AgentView/AvCharAct.h"
#include "AgentView/AvInt.h"

// --- Records: they outlive the views ---

struct CharMeter
{
    float rate = 0;     // of the value, a second
    float adjustRate = 0;
    float value = 1;          // the fraction that the server told
    float adjusted = 1;       // with what the client has done to it since
    uint32_t maximum = 0;     // points

    void Tick(float seconds);
    void SetMaximum(uint32_t points);
    float Adjust(float change);     // answers how much of the change there was room for
};
enum CharMeterIndex : uint32_t
{
    METER_ENERGY = 0,
    METER_HEALTH = 1,
    METERS = 2
};

struct CCharData
{
    GuildId guild{};
    uint8_t primaryProfession = 0, secondaryProfession = 0;
    uint8_t level = LEVEL_UNKNOWN;
    uint8_t teamColour = 0;
    uint8_t pose = 0;     // stays when the record is reset
    CharMeter meters[METERS];
    uint32_t stateFlags = 0;

    void Reset();
    void SetStateFlags(uint32_t flags);     // the dead have no meters that move
    CharMeterDisplay Display(uint32_t meter) const;
};
CCharData& AvCharGetRecord(AgentId agent);            // made when there is none; the agent must be somebody
const CCharData* AvCharFindRecord(AgentId agent);     // or null
void AvCharTickRecords(float seconds);
void AvCharDataShutdown();

// --- Views ---

class CharView final : public IAgentView
{
public:
    CharView(AgentId agent, DefinitionId definition, Allegiance allegiance, PlayerId player);

    void CollectModels(bool isCulled, float seconds, std::vector<HGrModel>& models) override;

    void RebuildModel();
    void SetViewAgent(bool on);     // whether the player looks from there
    void UpdatePartyMember();
    void TransformInto(DefinitionId form);
    void RevertForm();
    AvModelCopy CopyModel() const;

    void SetLevel(uint32_t level);
    void SetProfessions(uint32_t primary, uint32_t secondary);
    void SetGuild(GuildId guild);
    void SetTeamColour(uint32_t color);
    void SetPoseIndex(uint32_t pose);
    void SetEventGlow(uint32_t glow);
    void SetEmblemShown(bool isShown);
    void SetAttackTiming(float interval, float speed);
    uint32_t GetProfession(uint32_t index) const;
    uint32_t GetNameColour(bool isDetail) const;
    void SetDead(bool isDead);

    void ShowBang(uint32_t bang);
    void HideBangs();
    void PlaySound(FileId file, uint32_t flags);
    void FadeTo(float opacity, uint32_t milliseconds);
    void PlayScriptSequence(uint32_t sequence, bool loops, float offset);
    void StopScriptSequence();
    void AddLayer(uint32_t layer, float factor);
    void RemoveLayer(uint32_t layer);
    void SetLayerPosition(uint32_t layer, float position);
    void StartSpeech(HSound sound);
    void StopSpeech();

    const DefinitionId definition;
    const PlayerId player;     // or none
    Allegiance allegiance;
    uint8_t markerByte = 0;
    CCharData data;     // as it is shown: events change it when they get there
    Owned<HComposite> composite;
};
CharView* AvManagerFindCharView(AgentId agent);     // or null

// --- Module ---

void AvCharStartup();
void AvCharShutdown();
void AvCharAnimShutdown();
void AvCharPrepareFrame();     // before models are collected
void AvCharProcessPendingGhosts();
void AvCharQueueShutdown();
bool AvCharQueueCongested();
void AvCharResetGlobalView();

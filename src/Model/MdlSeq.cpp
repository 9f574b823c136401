// Not built yet.
#include "Model/MdlInt.h"

ModelSequenceRange ModelFindSequences(HModel, ModelSequenceId)
{
    return {};
}

ModelSequenceInfo ModelQuerySequence(HModel, uint32_t)
{
    return {};
}

void ModelEnumSequenceIds(HModel, std::vector<ModelSequenceId>&)
{
}

std::span<const ModelSequenceEvent> ModelGetSequenceEvents(HModel, uint32_t)
{
    return {};
}

void ModelSetSequenceFallbacks(std::span<const ModelSequenceFallback>)
{
}

void ModelPlaySequence(HModel, ModelSequenceId, uint32_t)
{
}

void ModelPlaySequenceIndex(HModel, uint32_t, uint32_t)
{
}

void ModelPlaySequenceBlend(HModel, uint32_t, const ModelOverlay&)
{
}

void ModelPlayDeformer(HModel, ModelSequenceId, float, uint32_t)
{
}

void ModelStopDeformer(HModel, ModelSequenceId)
{
}

void ModelSetDeformerPhase(HModel, ModelSequenceId, float)
{
}

void MdlPlaySequence(MdlInstance&, const MdlSequence&, uint32_t)
{
}

void MdlPlaySequenceId(MdlInstance&, ModelSequenceId, uint32_t)
{
}

float MdlStepSequences(MdlInstance&, MdlTime, bool& hasChanged)
{
    hasChanged = false;
    return 0;
}

void MdlAddDeformer(MdlInstance&, const MdlSequence&, uint32_t, float, uint32_t)
{
}

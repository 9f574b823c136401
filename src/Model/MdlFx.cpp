// Not built yet.
#include "Model/MdlInt.h"

float ModelRetire(HModel, bool)
{
    return 0;
}

void ModelSetSoundSignal(HModel, uint32_t, uint32_t)
{
}

void MdlUpdateColors(MdlInstance&)
{
}

void MdlUpdateMaterialTracks(MdlInstance&)
{
}

void MdlUpdateVisibility(MdlInstance&)
{
}

void MdlUpdateEmitters(MdlInstance&, MdlTime)
{
}

void MdlUpdateCloth(MdlInstance&, MdlTime, bool)
{
}

void MdlUpdateLightning(MdlInstance&, MdlTime)
{
}

void MdlUpdateStreaks(MdlInstance&, MdlTime)
{
}

void MdlUpdateLights(MdlInstance&)
{
}

void MdlPlaySounds(MdlInstance&, MdlTime, MdlTime)
{
}

void MdlPlayAmbientSounds(MdlInstance&)
{
}

void MdlUpdateSounds(MdlInstance&)
{
}

void MdlAttachModels(MdlInstance&, MdlTime, MdlTime)
{
}

void MdlAttachFirstModel(MdlInstance&)
{
}

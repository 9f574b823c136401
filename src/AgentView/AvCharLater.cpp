// Not built yet.
#include "AgentView/AvCharInt.h"

void CharView::Run(const CharAction&)
{
}

void CharView::Land(const CharAction&)
{
}

void CharView::Show(const CharEvent&, const QueuedAction*)
{
}

void CharView::OnTrigger(AvTrigger&)
{
}

void CharView::React(AgentId, uint32_t)
{
}

void CharView::EnterCombatStance()
{
}

void CharView::LeaveCombatStance(bool)
{
}

void CharView::HitReaction(CharView&, uint32_t, uint32_t)
{
}

void CharView::ImpactEffect(AgentId, uint32_t)
{
}

void CharView::Flinch(bool)
{
}

void CharView::Launch(const ActLaunch&)
{
}

void CharView::Flash()
{
}

void CharView::EndFlash()
{
}

void AvCharShowGroundEffect(const EvGroundEffect&)
{
}

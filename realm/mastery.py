"""What the first attribute of each profession does besides its skills. Only that profession has it, and creatures have none."""

from shared import read_table

FORESIGHT, PERFECT_PITCH, INNER_SPRING, DISTILLATION, STEADFASTNESS = 0, 6, 12, 16, 17     # rows of data/tables/Attrib.txt
DEEP_ROOTS, QUICK_HANDS, SWORN_DUTY, BEARING, DEVOTION = 23, 35, 36, 40, 44
EACH = 0.03                     # the part that each rank saves or adds
ALCHEMIST, DRUID, ORACLE = 3, 2, 5
POTIONS = [attribute for attribute, row in read_table('Attrib').items() if row.profession == ALCHEMIST]


def less(agent, attribute):
    """What is left of a cost or a time."""
    return 1 - EACH * agent.mastery(attribute)


def longer(agent, attribute):
    return 1 + EACH * agent.mastery(attribute)


def gained_energy(agent, attribute):
    return agent.mastery(attribute) // 2


def strengthen(ranks):
    """As they count for skills: Distillation raises all those of an alchemist."""
    more = ranks.get(DISTILLATION, 0) // 4
    return {**ranks, **{attribute: ranks.get(attribute, 0) + more for attribute in POTIONS}} if more else ranks


def list_ranks(ranks, has_points=True):
    """For AttributeRanks: attributes, what they cost points for, and how they count."""
    stronger = strengthen(ranks)
    return [*stronger, *(ranks.get(attribute, 0) if has_points else 0 for attribute in stronger), *stronger.values()]

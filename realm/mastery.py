"""What the first attribute of each profession does besides its skills. Only that profession has it, and creatures have none."""

FORESIGHT, PERFECT_PITCH, INNER_SPRING, DISTILLATION, STEADFASTNESS = 0, 6, 12, 16, 17     # rows of data/tables/Attrib.txt
DEEP_ROOTS, QUICK_HANDS, SWORN_DUTY, BEARING, DEVOTION = 23, 35, 36, 40, 44
EACH = 0.03                     # the part that each rank saves or adds, of what is a part,
POINTS = 0.5                    # and of energy
ALCHEMIST, DRUID, ORACLE = 3, 2, 5


def less(agent, attribute):
    """What is left of a cost or a time."""
    return 1 - EACH * agent.mastery(attribute)


def longer(agent, attribute):
    return 1 + EACH * agent.mastery(attribute)


def count_points(agent, attribute):
    return round(POINTS * agent.mastery(attribute))

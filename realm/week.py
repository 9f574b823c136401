"""What each week brings, as clients tell on their first screen: their tables have the events, by turns."""

import time

from shared import read_table

FIRST_CHANGE, WEEK = 978_307_200 + 222_660 * 60, 7 * 24 * 3600      # by time.time(); a Monday at 15:00 UTC
CRAFTERS, TRADERS, COLLECTORS, TREASURES, HEROES, MISSIONS = 23, 24, 25, 128, 129, 132


def factor(event):
    """2 in the week of the event."""
    number = int(time.time() - FIRST_CHANGE) // WEEK
    tables = (read_table(name) for name in ('WeeklyA', 'WeeklyB'))
    return 2 if any(table[number % len(table)].value == event for table in tables) else 1

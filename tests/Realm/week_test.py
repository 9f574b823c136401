"""Events that last a week."""
import time
import unittest.mock

import stage     # it finds the realm, too
import week
from inventory import KINDS, Item


class Weeks(unittest.TestCase):
    def test_events_take_turns(self):
        """As the client tells: at this time the weeks of the collectors and of the tournaments."""
        TUESDAY, WEEK = 1_798_560_000, 7 * 24 * 3600
        for weeks, event in (0, week.COLLECTORS), (1, week.TRADERS), (9, week.COLLECTORS):
            with unittest.mock.patch.object(time, "time", lambda: TUESDAY + weeks * WEEK):
                events = [each for each in (week.COLLECTORS, week.TRADERS, week.MISSIONS) if week.factor(each) == 2]
                self.assertEqual(events, [event])
                self.assertEqual(Item(KINDS["blade"]).worth, 40 if event == week.TRADERS else 20)


if __name__ == "__main__":
    unittest.main()

#!/usr/bin/env python3
"""A long list of deeds that fails is shortened to those that are needed, in few tries."""
import unittest
from importlib.machinery import SourceFileLoader
from importlib.util import module_from_spec, spec_from_loader
from pathlib import Path

LOADER = SourceFileLoader('play', str(Path(__file__).with_name('play')))
play = module_from_spec(spec_from_loader('play', LOADER))
LOADER.exec_module(play)

DEEDS = [f'click {number}' for number in range(400)]


class ShortenTest(unittest.TestCase):
    def test_only_needed_deeds_are_left(self):
        for needed in [399], [0], [0, 399], [17, 18, 19], [30, 200, 310, 398]:
            rounds = 0

            def fails(lists):
                nonlocal rounds
                rounds += 1
                return next((deeds for deeds in lists if {DEEDS[number] for number in needed} <= set(deeds)), None)

            *_, shortest = play.shorten(DEEDS, fails)
            self.assertEqual(shortest, ['see GAME', *(DEEDS[number] for number in needed)])
            self.assertLess(rounds, 10 * len(needed) + 5)

    def test_who_comes_into_the_game_stays(self):
        deeds = ['click new', 'type Name', 'see GAME', *DEEDS]
        for needed, left in [({'type Name', 'click 7'}, ['click new', 'type Name', 'see GAME', 'click 7']),
                             ({'click 7'}, ['see GAME', 'click 7'])]:
            *_, shortest = play.shorten(deeds, lambda lists: next((some for some in lists if needed <= set(some)), None))
            self.assertEqual(shortest, left)

    def test_what_does_not_fail_again_stays_as_it_is(self):
        self.assertEqual(list(play.shorten(DEEDS, lambda lists: None)), [])


if __name__ == '__main__':
    unittest.main()

"""Quests, and the talks that lead to them."""
import asyncio
import unittest
from unittest import mock

from players import PlayersTest, read     # it finds the realm, too
import coded
from connection import Refused, carry_out
from game import GameConnection
from game_equipment import FOUND_OUT, UNLOCKS
from game_looks import OLD_SOLDIER
from game_quests import FAVOURS, QUESTS, shorten
from inventory import KINDS, Item
from place import Agent
from shared import TEXTS
from texts import TEXT_YOU_SAID
from words import AgentEventKind, AgentType, GadgetKindFlags, ItCliContainerKind, PointCounter
from world import Map


class Quests(PlayersTest):
    async def test_quests_come_one_after_the_other(self):
        for name in ("Maren", "Storage Keeper"):
            self.place.add(Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), name))
        self.enterContext(mock.patch.dict(QUESTS, {id: QUESTS[id] for id in range(1, 7)}, clear=True))
        hero = self.hero

        async def say(name, expected):
            """The first answer that is offered, and not the same twice."""
            hero.speak_from_afar(name)
            offered = [answer for _, _, answer, _ in hero.take("DialogAnswerOffer")]
            self.assertEqual(len(offered), expected)
            if expected > 1:
                for _ in range(2):
                    await carry_out(hero, hero.choose_answer(offered[0]))

        def signs():
            """Over whose heads they came and went."""
            events = [(kind, hero.find(agent).name) for kind, agent, _ in hero.take("AgentEvent")]
            return [[name for kind, name in events if kind == wanted] for wanted in (AgentEventKind.SIGN, AgentEventKind.NO_SIGN)]

        hero.show_signs()
        self.assertEqual(signs(), [["Maren"], []])
        await say("Storage Keeper", 1)             # has nothing to say yet
        await say("Maren", 2)
        self.assertEqual(signs(), [["Storage Keeper"], ["Maren"]])
        await say("Maren", 1)
        self.assertEqual([quest for quest, *_ in hero.take("QuestAdd")], [1])
        await say("Storage Keeper", 2)
        self.assertIn("Maren has a task for you", read(hero.take("ObjectiveTextAdd")[-1][0]))
        hero.take("DialogPiece")
        await say("Storage Keeper", 1)
        self.assertIn("Maren has a task for you", read("".join(piece for piece, in hero.take("DialogPiece"))))
        await say("Maren", 2)                   # has the next one
        await say("Maren", 1)                   # nothing is done without the pelt
        hero.take("ObjectiveTextAdd")
        for _ in range(2):                      # the second one is no news
            await hero.pick_up(self.place.lay((0.0, 0.0), Item(KINDS["pelt"])).id, 0)
            await self.until(hero.deed.done)
        self.assertEqual([read(text) for text, _ in hero.take("ObjectiveTextAdd")], ["You have what Maren waits for."])
        pelt = next(item for item in hero.inventory.items if item.kind is KINDS["pelt"])
        await say("Maren", 2)
        self.assertEqual(hero.take("QuestReward"), [(250, 0, 20), (500, 1, 100)])
        self.assertEqual((hero.quests, pelt.quantity, hero.inventory.gold), ({1: True, 2: True}, 1, 120))
        how, where = [read(text) for text, _ in hero.take("ObjectiveTextAdd")][-2:]
        self.assertIn("heroes come along", how)
        self.assertIn("travel to Lamplight Quay", where)
        self.assertIn("in its upper corner", where)

        hero.take("PointCounterAdd")
        hero.gain(1250)                         # with the quests' 750 it is just enough
        self.assertEqual(hero.take("PointCounterAdd"), [(PointCounter.EXPERIENCE, 1250), (PointCounter.LEVEL, 1), (PointCounter.FREE_SKILL_POINTS, 1), (PointCounter.SKILL_POINTS, 1)])
        self.assertIn((AgentEventKind.NEW_LEVEL, hero.agent.id, 2), self.friend.take("AgentEvent"))
        for message in "AttributeFreePoints", "AttributeTotalPoints":
            self.assertEqual(hero.take(message), [(hero.agent.id, 5)])
        hero.gain(182600 - 2000)                # there are twenty levels, but skill points go on
        character = hero.ticket.character
        self.assertEqual((character.level, character.earned_points, hero.most_points), (20, 25, 170))

        hero.quests.clear()
        hero.quests.update((quest.id, True) for quest in QUESTS.values() if quest.map != 1)
        self.place.map = self.realm.world.maps[2]       # where the map opens on the right chapter
        for far in {}, {6: False}:                      # one that was begun in another chapter can wait
            hero.quests.update(far)
            self.assertIn("from which you travel to Hearthwick", read(hero.find_way_on()))
        self.place.map = self.realm.world.maps[468]     # a guild's hall
        self.assertIsNone(hero.find_way_on())
        hero.quests.update(dict.fromkeys(QUESTS, True))
        self.assertIn("missions go on", read(hero.find_way_on()))

    async def test_the_way_on_after_the_last_quest_is_told_again_on_the_next_map(self):
        """Whoever travels at once has not read it."""
        hero, last = self.hero, next(quest for quest in QUESTS.values() if not quest.wants)
        hero.ticket.character.is_greeted = True
        hero.quests.update(dict.fromkeys(QUESTS, True) | {last.id: False})
        hero.end_quest(last)
        hero.told.clear()
        for times in 1, 0:
            hero.show_quests()
            told = [read(text) for text, _ in hero.take("ObjectiveTextAdd")]
            self.assertEqual((["missions go on" in text for text in told], hero.take("Hint")), ([True] * times, []))

    def test_quests_may_have_any_number(self):
        self.hero.quests.update({3: True, 40: True, 41: False})
        self.hero.show_done()
        self.assertEqual(self.hero.take("QuestsCompleted"), [([1 << 3, 1 << 8],)])

    def test_the_task_of_a_quest_that_a_command_ends_leaves_the_screen(self):
        hero, after = self.hero, self.realm.world.heroes[2].joins_after
        for end in lambda: hero.take_by_command(after), lambda: hero.choose_heroes(2):
            hero.quests.clear()
            hero.take_by_command(after)
            hero.take("ObjectiveTextsClear")
            end()
            self.assertEqual((hero.quests[after], hero.take("ObjectiveTextsClear")), (True, [()]))
        promised = sum(gold for _, _, gold in hero.take("QuestReward"))
        self.assertEqual((hero.inventory.gold, promised > 0), (promised, True))

    async def test_another_quest_is_followed_once_one_has_ended(self):
        hero, (ended, given_up, left) = self.hero, list(QUESTS)[:3]
        hero.quests.update(dict.fromkeys((ended, given_up, left), False))
        hero.ticket.character.followed = ended
        hero.complete(QUESTS[ended])
        await hero.give_up_quest(given_up)
        self.assertEqual([quest for quest, *_ in hero.take("QuestActivate")], [given_up, left])
        for followed, expected in (ended, [left]), (left, [left]), (0, []):       # none by the player's wish
            hero.ticket.character.followed = followed
            hero.show_quests()
            self.assertEqual([quest for quest, *_ in hero.take("QuestActivate")], expected)
        hero.ticket.character.followed = left
        hero.complete(QUESTS[left])
        self.assertEqual(hero.take("QuestActivate"), [])

    async def test_who_has_no_quest_yet_hears_again_who_has_one_and_how_to_talk(self):
        hero, self.place.map = self.hero, Map(1, 410000, greets="Maren")
        for hints, told in (1, []), (0, ["Maren has a task for you: look for the golden sign. Double-click to talk."]):
            hero.show_quests()
            self.assertEqual((len(hero.take("Hint")), [read(text) for text, _ in hero.take("ObjectiveTextAdd")]), (hints, told))
            hero.end_greeting()         # as a fall or any news does

    async def test_whoever_is_for_matches_only_hears_how_they_begin(self):
        """Until the first deed there, and where the battles are."""
        hero, character = self.hero, self.hero.ticket.character
        character.chapter, character.level = 0, 20
        for map, deeds, hints in (1, {}, 0), (362, {}, 1), (362, {}, 0), (362, {OLD_SOLDIER: 1}, 0):
            self.place.map, character.deeds = self.realm.world.maps[map], deeds
            character.is_greeted = character.is_greeted and not deeds       # who comes back later
            hero.show_quests()
            self.assertEqual(['"Battles" in your party' in read(text) for _, text, *_ in hero.take("Hint")], [True] * hints)

    async def test_the_star_is_at_a_quest_of_the_map(self):
        """While one was taken there, also when the player has followed another one elsewhere."""
        hero, here, far = self.hero, 1, next(quest.id for quest in QUESTS.values() if quest.map != 1)
        hero.quests.update({here: False, far: False})
        for map, followed, expected in (1, far, [here]), (QUESTS[far].map, here, [far]), (12, far, [far]), (1, 0, []):
            self.place.map, hero.ticket.character.followed = Map(map, 410000), followed
            hero.show_quests()
            self.assertEqual([quest for quest, *_ in hero.take("QuestActivate")], expected)

    async def test_what_was_given_up_is_no_task_any_more(self):
        hero = self.hero
        for quest in 1, 2:
            hero.take_quest(QUESTS[quest])
        hero.told.clear()
        await hero.give_up_quest(2)
        told = [message for message, *_ in hero.told if message.startswith("Objective")]
        self.assertEqual(told, ["ObjectiveTextsClear", "ObjectiveTextAdd", "ObjectiveTextAdd"])
        self.assertEqual(read(hero.take("ObjectiveTextAdd")[0][0]), TEXTS[QUESTS[1].name])

    async def test_what_a_quest_wants_may_come_and_go_in_any_way(self):
        maren = self.place.add(Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), "Maren"))
        hero, friend = self.hero, self.friend
        hero.quests.update({1: True, 2: False})
        pelt = friend.own("pelt")
        hero.inventory.receive(friend.inventory.give(pelt))
        self.assertEqual([read(text) for text, _ in hero.take("ObjectiveTextAdd")], ["You have what Maren waits for."])
        self.assertEqual(hero.signs, {maren.id})
        hero.speak_from_afar("Maren")
        reward = hero.take("DialogAnswerOffer")[0][2]
        hero.inventory.change_quantity(pelt, 0)
        self.assertEqual(hero.signs, set())
        self.assertEqual((len(hero.take("ObjectiveTextsClear")), read(hero.take("ObjectiveTextAdd")[0][0])), (1, "The Wolves Are Back"))
        hero.take("DialogText")
        await carry_out(hero, hero.choose_answer(reward))       # the talk is still open
        self.assertEqual((hero.take("DialogText"), hero.take("QuestReward"), hero.quests[2]), ([(0,)], [], False))

    def test_whatever_people_say_is_in_the_texts(self):
        said = {words for quest in QUESTS.values() for words in (quest.offer, quest.taken, quest.done)}
        said |= {words for favour in FAVOURS for words in (favour.says, favour.answer)}
        names = {person["name"] for place in self.realm.world.maps.values()
                 for person in (*place.walker, *place.keeper, *place.chest, *place.sign)}
        said |= {sign["says"] for place in self.realm.world.maps.values() for sign in place.sign}
        things = {kind.name.capitalize() for kind in KINDS.values() if kind.book < 0 and not kind.called}
        self.assertEqual((said | names | things) - coded.KNOWN.keys(), set(), "data/texts/en.txt lacks it, in the part of the realm")
        self.assertEqual({name for quest in QUESTS.values() for name in (quest.giver, quest.ends_with)} - names, set(), "nobody is called so")
        self.assertEqual(coded.translate(3, TEXT_YOU_SAID, "Hallo"), "Ihr habt gesagt: Hallo")

    async def test_long_texts_end_where_a_sentence_or_a_word_ends(self):
        for text, most, expected in (("Short.", 6, "Short."), ("Go. Bring it back", 9, "Go."), ("Go! Bring it", 3, "Go!"),
                                     ("Go and bring it back. Now", 11, "Go and…")):
            self.assertEqual(shorten(text, most), expected)

    async def test_talks_last_until_one_answers_or_goes_off(self):
        hero, maren = self.hero, self.place.add(Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), "Maren"))
        answers, moves = (lambda: hero.choose_answer(0x1001)), (lambda: asyncio.sleep(0, self.place.put(hero.agent, (900.0, 0.0))))
        for end in answers, moves:
            self.assertFalse(hero.is_talking)
            hero.converse(maren, "Will you help?", (1, "Yes", 0x1001))
            self.assertTrue(hero.is_talking)
            await end()
        self.assertFalse(hero.is_talking)

    async def test_whoever_comes_to_a_sign_reads_it(self):
        sign = Agent(self.place, AgentType.GADGET, self.place.define_thing(420278, "Signpost", GadgetKindFlags.OPENS), (0.0, 0.0), "Signpost")
        sign.says = "Follow the lamps along the water. Nobody can miss a lighthouse."
        self.place.add(sign)
        await GameConnection.go_and_open(self.hero, sign)
        (piece,), = self.hero.take("GadgetDialogPiece")
        self.assertEqual((read(piece), self.hero.take("GadgetDialogText")), (sign.says, [(sign.id,)]))

    async def test_people_do_favours(self):
        """Each is a command that there is."""
        hero, commands = self.hero, []
        hero.obey = commands.append
        for favour in FAVOURS:
            self.assertIn(favour.does.split()[0], GameConnection.commands)
            friend = Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), favour.who)
            hero.speak_to(friend)
            (_, _, answer, _), goodbye = hero.take("DialogAnswerOffer")
            await hero.choose_answer(answer)
            self.assertEqual((hero.take("DialogText")[-1], commands.pop()), ((0,), favour.does))

    async def test_quests_and_magnifying_glasses_bring_something_new(self):
        """Heroes and things after a quest, and what a magnifying glass shows."""
        hero = self.hero
        hero.quests[1] = False
        hero.end_quest(QUESTS[1])
        waiting, = (each for each in hero.inventory.containers.values() if each.kind == ItCliContainerKind.AUXILIARY)
        self.assertEqual([item.kind.name for item in waiting.items], list(QUESTS[1].sends))
        await hero.take_all(waiting.id)
        self.assertEqual(waiting.items, [])
        self.assertIsNone(hero.find_hero(2))
        hero.complete(QUESTS[2])
        self.assertEqual(([number for number, *_ in hero.take("HeroUnlocked")], hero.find_hero(2).pet), ([2], "bear"))

        blade = hero.own("blade")
        for glass in hero.own("magnifying glass"), hero.own("magnifying glass"):
            await hero.use_item_on(glass.id, blade.id)
        glass = hero.own("magnifying glass")
        with self.assertRaises(Refused):
            await hero.use_item_on(glass.id, hero.own("pelt").id)
        self.assertTrue(glass.container, "it is kept for something that tells more")
        first, second = (row for row, *_ in hero.take("PvpItemUnlocked"))
        self.assertNotEqual(first, second)
        hero.show_unlocks()
        shown = {row for row, _ in hero.take("UnlockedPvpItem")}
        self.assertEqual((first in shown, second in shown, len(shown)), (True, True, len(UNLOCKS) - len(FOUND_OUT) + 2))


if __name__ == "__main__":
    unittest.main()

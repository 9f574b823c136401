"""How players learn skills, and keep them ready."""
import asyncio
import unittest

from players import Client, PlayersTest, read     # it finds the realm, too
import coded
import mastery
from connection import carry_out
from deeds import find_skill
from game_quests import QUESTS
from game_skills import SKILLS
from place import FOE, Agent
from words import AgentEventKind, AgentType


class Skills(PlayersTest):
    async def test_what_waits_for_a_skill_on_the_way_ends_the_walk(self):
        hero, place, lance = self.hero, self.place, self.find_lance()
        wolf = place.add(Agent(place, AgentType.CHARACTER, place.define(420100), (400.0, 0.0), "Wolf", FOE, most_health=1000))
        ARCING_FOCUS = 315
        hero.ticket.character.bar[:2] = (ARCING_FOCUS, 0), (lance, 0)
        hero.agent.inventory = None         # so no weapon is a wrong one
        for deed in lambda: hero.attack(wolf.id, 0), lambda: hero.use_skill(lance, 0, wolf.id, 0):
            place.slide(hero.agent, hero.agent.spot, (-900.0, 0.0))
            await hero.use_skill(ARCING_FOCUS, 0, 0, 0)
            self.assertTrue(hero.agent.use.has_begun and hero.agent.is_walking)
            await deed()
            await asyncio.sleep(0.01)
            place.tick()
            self.assertFalse(hero.agent.is_walking)
            hero.stop_acting()
            hero.agent.resting.clear()

    async def test_who_beats_somebody_captures_one_of_its_skills(self):
        hero, beast = self.hero, self.place.add(Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), "Beast", most_health=100))
        for former, beast.skills in enumerate(([8, 9], [7, 8])):
            for _ in range(2):          # another one falls before the player has chosen
                hero.offer_skills(beast)
            self.assertEqual((hero.take("SkillCaptureListA"), len(hero.take("SkillCaptureOffer"))), ([(beast.skills,)], 1))
            self.assertEqual(len(hero.take("SkillCaptureEnd")), former)
        for skill in 9, 8, 7:
            await carry_out(hero, hero.capture(skill))
        character = hero.ticket.character
        self.assertEqual((hero.take("KnownSkillAdd"), character.skills, character.bar[:2]), ([(8, 1)], (8,), [(8, 0), (0, 0)]))
        beast.skills = [8]
        hero.offer_skills(beast)
        self.assertEqual(hero.take("SkillCaptureOffer"), [])
        hero.take("TextPiece")
        character.skills, hero.captured = (), (8,)      # as for another character of the account, to whom the client announces nothing
        await hero.capture(8)
        self.assertEqual((len(hero.take("SkillUnlocked")), read("".join(text for text, in hero.take("TextPiece")))),
                         (1, "You have learned %s." % read(coded.text(SKILLS[8].name))))

        own = range(150, 158)
        character.skills, character.bar = (8, *own), [(skill, 0) for skill in own]      # it is full
        beast.skills = [7]
        hero.offer_skills(beast)
        await hero.capture(7)
        self.assertEqual(hero.take("SkillTest"), [(hero.agent.id, 7)])
        for _ in range(2):                          # there is one to be placed
            await carry_out(hero, hero.choose_place(3))
        self.assertEqual([skill for skill, _ in character.bar], [*own[:3], 7, *own[4:]])
        hero.unplaced = 7                           # the player has dragged it there while the window asked
        await hero.choose_place(5)
        self.assertEqual([skill for skill, _ in character.bar], [*own[:3], own[5], own[4], 7, *own[6:]])

    async def test_whoever_loses_the_line_can_still_choose(self):
        hero, wolf = self.hero, self.bring_wolf()
        wolf.skills = [7, 8]
        hero.offer_skills(wolf)
        back = Client(self.realm, self.place, "Hero")
        back.ticket.character = hero.ticket.character
        back.offer_again()
        self.assertEqual((back.take("SkillCaptureListA"), len(back.take("SkillCaptureOffer"))), ([([7, 8],)], 1))
        await back.capture(7)
        back.offer_again()
        self.assertEqual(back.take("SkillCaptureOffer"), [])

    async def test_declined_skills_are_offered_to_who_goes_for_them(self):
        """And not whenever one strikes back."""
        hero, wolf = self.hero, self.bring_wolf()
        wolf.skills = [7, 8]
        offers = []
        for deed in hero.capture_nothing, hero.capture_nothing, lambda: hero.attack(wolf.id, False):
            hero.offer_skills(wolf)
            offers.append(len(hero.take("SkillCaptureOffer")))
            await deed()
        hero.offer_skills(wolf)
        self.assertEqual((offers, len(hero.take("SkillCaptureOffer"))), ([1, 0, 0], 1))

    async def test_all_of_a_party_gain_by_its_fights(self):
        hero, friend = self.hero, self.friend
        await hero.invite_by_name(friend.name)
        await friend.accept_invitation(hero.party.id)
        pet = hero.bring("Wolf", 420100, 5).agent
        for agent in hero.agent, pet, friend.agent:
            beast = self.place.add(Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), "Beast", most_health=100))
            self.place.hurt(agent, beast, 100)
        self.assertEqual([person.ticket.character.experience for person in (hero, friend)], [300, 300])

        beast = self.place.add(Agent(self.place, AgentType.CHARACTER, 0, (0.0, 0.0), "Beast", most_health=100))
        hero.leave_party()                      # an arrow may land after that
        self.place.hurt(hero.agent, beast, 100)
        self.assertTrue(beast.is_dead)

    async def test_skills_of_other_professions_wait_until_one_has_them(self):
        hero, character, BARD, SONG = self.hero, self.hero.ticket.character, 4, 601
        character.profession, character.secondary_profession = 1, 3
        hero.learn_and_place(SONG)
        self.assertEqual((SONG in character.skills, character.bar[0]), (True, (0, 0)))
        for has_it in False, True:
            hero.take("ChatPiece")
            await hero.put_skill(hero.agent.id, 0, SONG, 0)
            self.assertEqual((character.bar[0] == (SONG, 0), bool(hero.take("ChatPiece"))), (has_it, not has_it))
            await hero.choose_profession(hero.agent.id, BARD)

    async def test_skills_of_rival_titles_do_not_come_into_one_bar(self):
        hero, NEEDLE, GRIST, THREAD = self.hero, 6, 7, 5
        for skill in NEEDLE, GRIST, THREAD:
            hero.learn_and_place(skill)
        self.assertEqual([skill for skill, _ in hero.ticket.character.bar[:3]], [NEEDLE, THREAD, 0])
        self.assertEqual(read("".join(piece for piece, in hero.take("ChatPiece"))),
                         "Millers' Grist and Weavers' Needle can not be on the skill bar together.")

    async def test_a_typed_build_has_each_skill_once(self):
        """And nothing else that can't be dragged onto one bar."""
        hero, HEALS, NEEDLE, GRIST = self.hero, 1, 6, 7
        hero.add(1)
        ally, hero.ticket.character.skills = hero.heroes[0].agent, (HEALS, NEEDLE, GRIST)
        hero.ticket.account.skills = {NEEDLE, GRIST}
        for agent, read_bar in ((hero.agent.id, lambda: [skill for skill, _ in hero.ticket.character.bar]), (ally.id, lambda: ally.skills)):
            hero.take("SkillBarLoad")
            await hero.put_skills(agent, [HEALS, HEALS, NEEDLE, GRIST, *[HEALS] * 4])
            self.assertEqual(read_bar(), [HEALS, 0, NEEDLE, *[0] * 5])
            self.assertEqual([*hero.take("SkillBarLoad")[-1][1]], read_bar(), "the client has shown all of it")
            await hero.put_skill(agent, 1, HEALS, 1)
            self.assertEqual(read_bar(), [HEALS, 0, NEEDLE, *[0] * 5])

    async def test_a_bar_with_skills_of_other_professions_can_be_changed(self):
        hero, character, SONG = self.hero, self.hero.ticket.character, 601
        character.profession, character.skills, character.bar = 1, (3, 4, SONG), [(SONG, 0), (3, 0), *[(0, 0)] * 6]
        hero.show_skills()
        await hero.put_skill(hero.agent.id, 2, 4, 0)
        self.assertEqual(character.bar[:4], [(0, 0), (3, 0), (4, 0), (0, 0)])

    async def test_builds_of_others_are_loaded_as_far_as_one_has_learnt_them(self):
        hero, character, POWDER, UNKNOWN = self.hero, self.hero.ticket.character, 452, 1
        character.profession, character.level, character.skills = 3, 5, (3, POWDER)
        await hero.put_skills(hero.agent.id, [UNKNOWN, POWDER, 3])
        self.assertEqual([skill for skill, _ in character.bar], [0, POWDER, 3, 0, 0, 0, 0, 0])
        self.assertEqual(hero.take("SkillBarLoad")[-1][1][:3], (0, POWDER, 3))
        REMEDIES, TONICS = mastery.POTIONS[:2]
        await hero.set_attributes(hero.agent.id, [REMEDIES, TONICS], [12, 3])
        self.assertEqual((character.ranks, hero.free_points >= 0), ({REMEDIES: 4, TONICS: 3}, True))
        self.assertEqual(len(hero.take("ChatPiece")), 2)

    async def test_no_former_bar_hides_that_of_a_build(self):
        """Clients show a build at once, whose profession comes first, and would hear later of the bar that was there then."""
        hero, ALCHEMIST, POWDER = self.hero, 3, 452
        hero.ticket.character.skills = (3, POWDER)
        hero.add(1)
        hero.take("SkillBarLoad")
        for agent in hero.agent.id, hero.heroes[0].agent.id:
            for skills in [], [POWDER, 3]:
                await hero.put_skills(agent, skills)
                await hero.choose_profession(agent, ALCHEMIST)
            self.assertEqual(hero.take("SkillBarLoad"), [])
        self.assertEqual(([skill for skill, _ in hero.ticket.character.bar[:3]], hero.heroes[0].agent.skills[:3]), ([POWDER, 3, 0],) * 2)

    async def test_a_refused_change_hides_no_later_one(self):
        """Clients may have made that before they hear of the refusal, and then show the bar as it was."""
        hero, HEALS, RETURN, UNKNOWN = self.hero, 1, 2, 900
        hero.ticket.character.skills = HEALS, RETURN
        hero.ticket.account.skills = {HEALS, RETURN}
        hero.add(1)
        ally = hero.heroes[0].agent
        for agent, read_bar in ((hero.agent.id, lambda: [skill for skill, _ in hero.ticket.character.bar]), (ally.id, lambda: ally.skills)):
            await hero.put_skills(agent, [HEALS, RETURN])
            await hero.put_skill(agent, 4, UNKNOWN, 0)
            hero.take("SkillBarLoad")
            await hero.move_skill(agent, HEALS, 0, 5)
            self.assertEqual(read_bar(), [0, RETURN, 0, 0, 0, HEALS, 0, 0])
            self.assertEqual([[*skills] for _, skills, *_ in hero.take("SkillBarLoad")], [read_bar()])

    async def test_skills_count_by_the_ranks_that_are_told(self):
        """Which also raise energy, and potions by Distillation."""
        hero, (YSOLDE, TOBIAS), (BURST, BALM), REMEDIES = self.hero, (6, 3), map(find_skill, (902, 452)), 13
        hero.ticket.character.quests = dict.fromkeys(QUESTS, True)      # he joins after one

        def told():
            agent, lists = hero.take("AttributeRanks")[-1]
            return agent, dict(zip(lists, lists[2 * len(lists) // 3:]))

        for number, skill, rank, energy in (YSOLDE, BURST, 5, 40), (TOBIAS, BALM, 6, 30):
            with self.subTest(number):
                hero.add(number)
                ally, (agent, ranks) = hero.heroes[-1].agent, told()
                self.assertEqual((agent, ranks[skill.attribute], ally.rank(skill)), (ally.id, rank, rank))
                self.assertEqual([most for event, whose, most in hero.take("AgentEvent")
                                  if (event, whose) == (AgentEventKind.MOST_ENERGY, ally.id)][-1], energy)

        character = hero.ticket.character
        character.profession, character.level, character.ranks = 3, 20, {mastery.DISTILLATION: 3, REMEDIES: 6}
        for change, expected in (1, 7), (-1, 6):
            hero.change_rank(mastery.DISTILLATION, 1, change)
            ranks = {attribute: (rank, effective) for _, attribute, rank, effective in hero.take("AttributeRank")}
            self.assertEqual((ranks[REMEDIES], hero.agent.rank(BALM)), ((6, expected), expected))
        hero.change_rank(mastery.DISTILLATION, 1, 1)
        hero.show_professions()
        self.assertEqual(told(), (hero.agent.id, {13: 7, 14: 1, 15: 1, 16: 5}))

    async def test_tomes_teach_one_skill(self):
        hero, tome = self.hero, self.hero.own("tome")
        await hero.use_item(tome.id)
        self.assertEqual(hero.take("SkillTomeShow"), [(tome.id, 1, 0)])
        for skill in 300, 155, 156:         # one of another profession, and one too many
            await carry_out(hero, hero.learn_from_tome(tome.id, skill))
        self.assertEqual((hero.take("KnownSkillAdd"), hero.inventory.items), ([(155, 1)], []))


if __name__ == "__main__":
    unittest.main()

"""What a character has come to: experience, titles, effects of skills, and how it looks."""

import asyncio
import itertools

import coded
from connection import answers, command, expect
from deeds import find_skill
from person import Person
from shared import read_table
from texts import (TEXT_NEW_SKILL_POINT, TEXT_TITLE_CHESTS, TEXT_TITLE_FOES_OF_PARTY, TEXT_TITLE_FOES_OF_PLAYER,
                   TEXT_TITLE_MATCHES, TEXT_TITLE_NAMED)
from world import DYE, FULL_CHANGES, STYLE_CHANGES, Hero, count_levels
from wire import fill
from words import AccountFeature, AgentEventKind as Event, ChatChannel, MusicMood, PointCounter, ServiceKind, TitleFlags

REACHED = 0xFFFFFFFF        # instead of the points for the next rank
# Each track with how often its ranks take what it is for: enemies beaten by oneself, and by the party; full chests; matches won.
# All ranks have numbers, which are those of their tiers.
SURE_HAND, OLD_SOLDIER, TREASURE_SEEKER, CHAMPION = 3, 4, 10, 14
TITLES = {SURE_HAND: (5, 25, 100), OLD_SOLDIER: (10, 50, 200), TREASURE_SEEKER: (3, 10, 30), CHAMPION: (1, 5, 20)}
TIPS = {SURE_HAND: TEXT_TITLE_FOES_OF_PLAYER, OLD_SOLDIER: TEXT_TITLE_FOES_OF_PARTY, TREASURE_SEEKER: TEXT_TITLE_CHESTS,
        CHAMPION: TEXT_TITLE_MATCHES}
IN_MISSIONS = 0             # a deed without a title: enemies that the party beats there
FEATS = IN_MISSIONS, CHAMPION, SURE_HAND        # what each page of the board counts
MOST_LISTED = 100           # players on each page
FIRST_TIERS = dict(zip(TITLES, itertools.accumulate(map(len, TITLES.values()), initial=1)))
MOST_FAVOR = 10000
SEX = 1                     # a bit of the appearance
FIRST_MERCENARY, SLOTS = 28, 4
BODY = 420030
OFFICES = {'herald': ServiceKind.TOURNAMENTS, 'chronicler': ServiceKind.FEATS, 'stylist': ServiceKind.STYLIST,
           'recruiter': ServiceKind.MERCENARIES}

HIGHEST_LEVEL = 20
DAY = 24 * 3600             # in seconds
FANFARE = 12


def clothes(character):
    """What people are known by: each piece with its dye, and the colour of that."""
    return [(item.kind.file | DYE << 16, item.color) if item else (0, 0) for item in character.clothes]


def look(character):
    """Events that make somebody look like it."""
    pieces = enumerate(clothes(character))
    return [(Event.APPEARANCE, 0, character.appearance),
            *(event for slot, (piece, color) in pieces for event in ((Event.WEARS, slot, piece), (Event.COLOR, slot, color)))]


class Looks(Person):
    def show_progress(self):
        character = self.ticket.character
        counters = {PointCounter.EXPERIENCE: character.experience, PointCounter.LEVEL: character.level,
                    PointCounter.FREE_SKILL_POINTS: character.skill_points, PointCounter.SKILL_POINTS: character.earned_points}
        self.send('PointCounters', *(counters.get(number, 0) for number in range(15)))
        for counter in 1, 3, 5, 11:
            self.send(f'PointCounter{counter}Most', MOST_FAVOR)
        self.show_titles()
        self.send('NamedValuesCreate', '', *[0] * 5, character.wins)
        self.show_features()

    def gain(self, points):
        """Enough for a level brings a skill point, also when there are no more levels."""
        character = self.ticket.character
        former = count_levels(character.experience)
        character.experience += points
        self.send('PointCounterAdd', PointCounter.EXPERIENCE, points)
        for _ in range(former, count_levels(character.experience)):
            if character.level < HIGHEST_LEVEL:
                character.level += 1
                self.send('PointCounterAdd', PointCounter.LEVEL, 1)
                self.send('AttributeTotalPoints', self.agent.id, self.most_points)
                self.send('AttributeFreePoints', self.agent.id, self.free_points)
                self.place.tell(('AgentEvent', Event.NEW_LEVEL, self.agent.id, character.level))
                self.grow()
            else:               # which nothing else shows
                self.tell(ChatChannel.GAME, coded.text(TEXT_NEW_SKILL_POINT))
            self.earn_skill_points(1)

    # ---------------------------------------------------------------------------------------------- titles

    def count_reached(self, title):
        """Ranks of it."""
        return sum(self.ticket.character.deeds.get(title, 0) >= needed for needed in TITLES[title])

    def show_titles(self):
        for title, ranks in TITLES.items():
            for rank in range(len(ranks)):
                self.send('TitleTier', FIRST_TIERS[title] + rank, 0, rank + 1, coded.text(read_table('Title')[title].name))
            self.show_track(title)
        character = self.ticket.character
        reached = [(first, self.count_reached(title)) for title, first in FIRST_TIERS.items()]
        worn = (first + ranks - 1 for first, ranks in reached if 0 <= character.title - first < ranks)
        character.title = next(worn, 0)         # from when there were others, or when it did not grow

    def show_track(self, title):
        ranks, first, reached = TITLES[title], FIRST_TIERS[title], self.count_reached(title)
        self.send(*fill('Title', title=title, flags=TitleFlags.SHOWS_NEXT, points=self.ticket.character.deeds.get(title, 0),
                        tier=reached and first + reached - 1, tierPoints=(0, *ranks)[reached],
                        nextTier=first + min(reached, len(ranks) - 1), nextPoints=(*ranks, REACHED)[reached], lowestShownTier=first,
                        label=coded.text(TEXT_TITLE_NAMED), tip=coded.text(TIPS[title])))

    def count_deed(self, deed):
        deeds = self.ticket.character.deeds
        deeds[deed] = deeds.get(deed, 0) + 1

    def do_deed(self, title):
        """Once more what that title is for."""
        reached = self.count_reached(title)
        wears_it = reached and self.ticket.character.title == FIRST_TIERS[title] + reached - 1
        self.count_deed(title)
        self.show_track(title)
        if wears_it and self.count_reached(title) > reached:
            self.wear_title(title)

    def win(self):
        self.do_deed(SURE_HAND)
        super().win()

    def count_foe(self):
        self.do_deed(OLD_SOLDIER)
        if self.is_on_mission:
            self.count_deed(IN_MISSIONS)
        super().count_foe()

    def end_match(self, has_won):
        """A draw ends no row of victories."""
        character = self.ticket.character
        if has_won is not None:
            character.streak = character.streak + 1 if has_won else 0
        character.wins = max(character.wins, character.streak)
        self.send('NamedValuesSet', *[0] * 5, character.wins)
        if has_won:
            self.do_deed(CHAMPION)
            self.hear_victory()

    def hear_victory(self):
        self.timers.append(asyncio.create_task(self.play_fanfare()))

    async def play_fanfare(self):
        self.send('MusicSet', MusicMood.VICTORY)
        await asyncio.sleep(FANFARE)
        self.send('MusicSet', MusicMood.USUAL)

    def wear_title(self, title):
        """With the highest rank that there is."""
        self.show_title(FIRST_TIERS[title] + self.count_reached(title) - 1)

    def show_title(self, tier):
        self.ticket.character.title = tier
        self.place.tell(('PlayerTitle', self.number, tier))

    @answers('TitleSelect')
    async def select_title(self, title):
        expect(title in TITLES and self.count_reached(title), f'title {title} has no rank')
        self.wear_title(title)

    @answers('TitleClear')
    async def clear_title(self):
        self.show_title(0)

    # ---------------------------------------------------------------------------------------------- feats

    @command('feats')
    def open_feats(self, feat_set=1):
        """[SET], opens their board"""
        self.send('ServiceOpen', self.agent.id, ServiceKind.FEATS, int(feat_set))
        return 'the board is open'

    @answers('FeatsAsk')
    async def list_feats(self, feat_set, category):
        """Whoever has done most stands first."""
        expect(category < len(FEATS), f'there is no page {category}')
        everybody = ((character.deeds.get(FEATS[category], 0), character.name)
                     for account in self.realm.world.accounts for character in account.characters)
        has_details = 1
        for position, (deeds, name) in enumerate(sorted(filter(lambda each: each[0], everybody), reverse=True)[:MOST_LISTED]):
            self.send('Feat', feat_set, has_details, category, position, deeds, name, [])
        self.send('FeatsEnd', feat_set, category)

    # ---------------------------------------------------------------------------------------------- effects

    @command('effect')
    def affect_self(self, skill, seconds=30):
        """SKILL [SECONDS], on oneself"""
        skill = find_skill(int(skill))
        rank = self.agent.rank(skill)
        changes, seconds = skill.find_changes(skill.deeds, rank), min(float(seconds), DAY)
        self.place.tell(*self.place.begin_effect(self.agent, self.agent, skill, rank, changes, seconds))
        return f'skill {skill.id} lasts {seconds} seconds'

    # ---------------------------------------------------------------------------------------------- looks

    def show_features(self):
        for kind, left in self.ticket.account.style_changes.items():
            self.send('AccountFeature', kind, left, 0)
        self.send('AccountFeature', AccountFeature.MERCENARIES, SLOTS, 0)
        for slot in range(FIRST_MERCENARY, FIRST_MERCENARY + SLOTS):
            hero = self.find_mercenary(slot)
            if hero:
                character = hero.character
                pieces, colors = zip(*clothes(character))
                self.send(*fill(
                    'MercenaryDataAdd', hero=slot, level=hero.level, profession=hero.profession,
                    secondaryProfession=hero.secondary_profession, name=hero.name, disabled=int(character is self.ticket.character),
                    appearance=character.appearance, components=pieces, colors=colors))
            else:
                self.send(*fill('MercenaryDataAdd', hero=slot))

    @command('stylist')
    def open_stylist(self):
        """opens their window"""
        self.send('ServiceOpen', self.agent.id, ServiceKind.STYLIST, 0)
        return 'the stylist is there'

    @command('mercenaries')
    def open_mercenaries(self):
        """opens their window"""
        self.send('ServiceOpen', self.agent.id, ServiceKind.MERCENARIES, 0)
        return 'the roster is open'

    @answers('AppearanceChange')
    async def change_appearance(self, appearance):
        """Another sex takes a full change, and whatever else one does when no other is left."""
        character, account = self.ticket.character, self.ticket.account
        is_small = not (character.appearance ^ appearance) & SEX and account.style_changes[STYLE_CHANGES]
        kind = STYLE_CHANGES if is_small else FULL_CHANGES
        expect(account.style_changes[kind], 'no such change is left')
        account.style_changes[kind] -= 1
        character.look_like(appearance)
        self.send('AccountFeature', kind, account.style_changes[kind], 0)
        self.place.tell(self.place.introduce(self.agent), ('AgentModelRebuild', self.agent.id))

    @answers('MercenarySet')
    async def set_mercenary(self, hero, voice_plus_one):
        expect(hero - FIRST_MERCENARY in range(SLOTS), f'{hero} is no mercenary')
        mercenaries = self.ticket.account.mercenaries
        expect(not voice_plus_one or self.name not in mercenaries.values(), f'{self.name} is a mercenary already')
        mercenaries.pop(hero, None)
        for character in self.ticket.account.characters:        # what they told the former one was not for others
            for kept in character.hero_bars, character.hero_professions, character.unused:
                kept.pop(hero, None)
        if voice_plus_one:
            mercenaries[hero] = self.name
            self.send('HeroDisable', hero)      # nobody comes along with themselves

    def find_mercenary(self, hero):
        """One of the account's characters, as they are now; or None."""
        account = self.ticket.account
        character = account and account.find(account.mercenaries.get(hero, ''))
        return character and Hero(hero, character.name, BODY, character.level, character.profession,
                                  character.secondary_profession, [skill for skill, _ in character.bar], character,
                                  gear=character.inventory)

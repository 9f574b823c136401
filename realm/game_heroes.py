"""Heroes, henchmen and pets: they follow whoever they belong to, and fight as they are told."""

import asyncio
import math
from dataclasses import replace

import coded
from connection import Refused, answers, command, expect
from game_fights import Combat
from game_looks import Looks, look
from game_party import MOST
from game_quests import QUESTS
from game_skills import leave_fitting
from life import Player
from motion import distance
from person import SPEED
from place import ELBOW_ROOM, FAR, HENCHMAN, HERO, Agent, count_health
from shared import read_table
from use import find_line, show_orders
from wire import fill
from words import AgentEventKind as Event, AgentType, HeroMode, PartyResult

FIGHTS, GUARDS, AVOIDS = HeroMode.FIGHTS, HeroMode.GUARDS, HeroMode.AVOIDS
SIGHT, FOLLOWS, LEASH = 500.0, 150.0, 1200.0
HOLDS = 600.0                           # how far from its flag one fights
STEPS = 4000                            # milliseconds, at least, between two steps aside in a fight
BESIDE, BEHIND = 90.0, 50.0             # where they walk: to both sides by turns, each pair further back
ALL = len(read_table('Hero'))           # in place of a hero's number
PET_LEVEL = 5                           # at least
MASKED, MASK_LASTS = (2, 0), 60         # how strongly and how the picture changes meanwhile; seconds
PETS = {'wolf': 420100, 'bear': 420110, 'stormling': 420120}


class Ally(Player):
    """At somebody's side."""
    uses_skills = True

    def __init__(self, place, agent, owner, hero=None):
        super().__init__(place, agent)
        self.owner, self.hero = owner, hero
        self.mode, self.target = GUARDS, None
        self.keeper = None                  # of a pet: the agent to whom it belongs
        self.own_flag = None                # of this one only
        self.flag = self.post = None        # where it was sent, and where it found room there
        self.is_stepping, self.steps = False, 0     # aside, as it fights; when it may do so again
        self.corrected_until = 0            # by the clock of the place: until then the client may have another bar of a hero

    def live(self):
        if not self.victim and not self.agent.is_dead:
            self.victim = self.choose()
        return super().live()

    def choose(self):
        """Whom it fights next: first of all whom it was told to. Who guards the player helps against any foe that fights, and the
        party against those who attack it; in a match the whole team."""
        if self.target and (self.target.is_dead or self.target.id not in self.place.agents):
            self.owner.choose_target(self, None)
        if self.target:
            return self.target
        shared = self.owner.life.victim
        if self.mode == FIGHTS:
            return shared if shared and self.pursues_to(shared.at) else self.place.near(self.agent.at, SIGHT, self.can_fight)
        party, is_match = self.owner.agent.company, bool(self.place.match)
        attackers = (life.agent for life in self.place.lives if life.victim and
                     (life.victim in party or is_match and self.agent.helps(life.victim) or life.agent is shared))
        return next(filter(self.can_fight, attackers), None) if self.mode == GUARDS else None

    def fight(self):
        """Between two blows it steps aside if somebody of the party stands there, too: their foe may have moved between them."""
        place, agent = self.place, self.agent
        if self.is_stepping:
            self.is_stepping = agent.is_walking
        elif place.clock >= self.steps and not agent.is_walking and not self.is_striking and self.is_crowded():
            self.is_stepping, self.is_fighting, self.steps = True, False, place.clock + STEPS
            place.approach(agent, self.victim)
        else:
            super().fight()

    def find_ready(self):
        """Without those that the player has forbidden."""
        unused = self.owner.find_unused(self) if self.hero else 0
        forbidden = [used for slot, used in enumerate(self.agent.bar) if unused >> slot & 1]
        return [(skill, copy) for skill, copy in super().find_ready() if (skill.id, copy) not in forbidden]

    def can_fight(self, other):
        """Whoever is left behind comes along, whatever strikes."""
        return self.agent.harms(other) and self.pursues_to(other.at)

    def pursues_to(self, point):
        """Nobody runs off after those who flee, or leaves a flag."""
        where, how_far = (self.flag, HOLDS) if self.flag else (self.owner.agent.at, LEASH)
        return bool(self.target) or distance(point, where) <= how_far

    def struck(self, attacker):
        if self.mode != AVOIDS and self.can_fight(attacker):
            self.victim = self.victim or attacker

    def go_on_after_blow(self, victim):
        """Unless it was told to use one skill, and no more."""
        if self.mode != AVOIDS or self.target:
            super().go_on_after_blow(victim)

    def end_deeds(self):
        super().end_deeds()
        if self.target:
            self.owner.choose_target(self, None)

    def follow_flag(self):
        """Its own one, or else that for all; pets stay with the player."""
        self.flag = self.own_flag or (None if self.keeper else self.owner.common_flag)
        self.post = self.flag and self.place.find_room(self.flag, who=self.agent)
        use = self.agent.use
        is_busy = self.agent.is_down or use and use.has_begun and use.skill.stops
        if self.flag and not is_busy:           # else it goes there as soon as it can
            self.place.walk(self.agent, self.post)

    def wander(self):
        self.until = self.place.clock + 500
        if self.flag:
            if distance(self.post, self.agent.at) > 1:
                self.place.walk(self.agent, self.post)
        elif distance(self.owner.agent.at, self.agent.at) > FOLLOWS + self.owner.find_way_behind(self) or self.is_crowded():
            self.place.walk(self.agent, self.owner.find_place_beside(self))

    def is_crowded(self):
        """As fights leave them: wolves are long."""
        others = self.owner.agent, *(ally.agent for ally in self.owner.find_allies() if ally is not self)
        return any(distance(other.end, self.agent.end) <= ELBOW_ROOM for other in others)

    def leave(self):
        self.place.lives.remove(self)
        self.place.remove(self.agent)


class Heroes(Combat, Looks):
    common_flag = None          # for all heroes and henchmen
    unmasks = None              # what gives the player's own shape back

    def __init__(self, *arguments):
        super().__init__(*arguments)
        self.heroes, self.pets, self.hired = [], [], []

    def show_heroes(self):
        """Those who could come along."""
        for hero in self.realm.world.heroes.values():
            if self.knows_hero(hero):
                self.show_hero(hero)

    def show_hero(self, hero):
        self.send(*fill('HeroDataAdd', hero=hero.id, level=hero.level, profession=hero.profession,
                        secondaryProfession=hero.secondary_profession, isWoman=hero.is_woman))

    def knows_hero(self, hero):
        return not hero.joins_after or self.ticket.character.quests.get(hero.joins_after)

    def meet_heroes(self, quest):
        for hero in self.realm.world.heroes.values():
            if hero.joins_after == quest:
                self.show_hero(hero)
                self.send('HeroUnlocked', hero.id, 0, hero.model, 0, 0)

    def bring(self, name, model, level, profession=0, hero=None, flags=0):
        at, flags = self.find_place_beside(), HERO if hero else flags
        agent = Agent(self.place, AgentType.CHARACTER, self.place.define(model, level, profession, flags), at, name, self.agent.tag,
                      SPEED, 12.0, count_health(level))
        agent.master = self
        if hero:
            agent.inventory, agent.skills = hero.gear, [*hero.skills, *[0] * 8][:8]
            agent.most_health += agent.gain('health')
        if hero and hero.character:
            agent.look = look(hero.character)
        ally = Ally(self.place, self.place.add(agent), self, hero)
        self.place.lives.append(ally)
        self.send('AgentEvent', Event.LEVEL, agent.id, level)
        self.show_energy(agent)
        return ally

    def find_place_beside(self, ally=None):
        """Each has its own one, or the nearest where there is room."""
        way = -self.find_way_behind(ally), BESIDE * (1 if self.number_ally(ally) % 2 else -1)
        return self.place.find_room(self.agent.spot, way, ally and ally.agent, 2 * ELBOW_ROOM, self.agent.motion.facing)

    def find_way_behind(self, ally):
        return BEHIND * (self.number_ally(ally) // 2 + 1)

    def find_allies(self):
        return self.heroes + self.pets + self.hired

    def number_ally(self, ally):
        allies = self.find_allies()
        return allies.index(ally) if ally in allies else len(allies)

    def find_ally(self, agent):
        return expect(next((ally for ally in self.heroes + self.pets if ally.agent.id == agent), None),
                      f'agent {agent} is neither a hero nor a pet of this player')

    # ---------------------------------------------------------------------------------------------- who comes along

    def find_hero(self, number):
        """None comes along with themselves."""
        hero, character = self.realm.world.heroes.get(number) or self.find_mercenary(number), self.ticket.character
        if not hero or hero.character is character or not self.knows_hero(hero):
            return None
        gear = hero.gear or character.hero_gear.setdefault(number, hero.make_gear())
        secondary = character.hero_professions.get(number, hero.secondary_profession)       # a mercenary may have changed it
        skills = leave_fitting(character.hero_bars.get(number, hero.skills), hero.profession, secondary)
        return replace(hero, gear=gear, skills=skills, secondary_profession=secondary)

    def add(self, number):
        later = self.realm.world.heroes.get(number)
        hero = expect(self.find_hero(number), f'{later.name} joins after quest {later.joins_after}' if later and later.joins_after else
                      f'there is no hero {number}')
        expect(all(ally.hero.id != hero.id for ally in self.heroes), f'{hero.name} is here already')
        self.need_party()
        if self.party.size >= MOST:
            self.refuse_party(PartyResult.TOO_LARGE, 'the party is full')
        ally = self.bring(hero.name, hero.model, hero.level, hero.profession, hero)
        self.heroes.append(ally)
        self.recall_mode(ally)
        ally.follow_flag()
        self.bring_hero(ally)
        self.party.add_hero(ally)
        if hero.pet:
            self.bring_pet(hero.pet, ally.agent)
        if hero.id not in self.ticket.character.company:
            self.ticket.character.company.append(hero.id)
        return hero.name

    def bring_hero(self, ally):
        """Tells the player what is known of it."""
        agent, hero = ally.agent.id, ally.hero
        self.send('AttributePoints', agent, 0, 0)
        self.show_hero_professions(ally)
        self.show_hero_bar(ally, is_new=1)
        self.send('HeroActivate', hero.id, agent, agent, ally.mode)

    def show_hero_professions(self, ally):
        ally.agent.professions = ally.hero.profession, ally.hero.secondary_profession
        self.send('ProfessionSet', ally.agent.id, *ally.agent.professions, 0)
        self.place.tell(('AgentProfessions', ally.agent.id, *ally.agent.professions))

    def show_hero_bar(self, ally, is_new=0):
        copies = [0] * len(ally.agent.skills)
        self.send('SkillBarLoad', ally.agent.id, ally.agent.skills, copies, is_new)
        self.send('SkillSlotToggleAll', ally.agent.id, self.find_unused(ally))

    def find_unused(self, ally):
        """Slots of what the hero uses only when the player says so: a bit for each."""
        return self.ticket.character.unused.get(ally.hero.id, 0)

    def dismiss(self, ally):
        self.ticket.character.company = [number for number in self.ticket.character.company if number != ally.hero.id]
        self.heroes.remove(ally)
        self.send_pet_away(ally.agent)
        self.party.remove_hero(ally)
        self.send('HeroDeactivate', ally.agent.id)
        ally.leave()

    def bring_company(self):
        """Those who came along from another map, unless the player has deleted that mercenary since."""
        self.ticket.character.company = [*filter(self.find_hero, self.ticket.character.company)][:MOST - self.party.size]
        for number in self.ticket.character.company:
            self.add(number)
        if self.ticket.character.pet in PETS:
            self.call_pet(self.ticket.character.pet)
        henchmen = self.ticket.character.henchmen if self.place.map.kind else ()        # there are others in towns
        for name, model, profession, level in henchmen[:MOST - self.party.size]:
            ally = self.bring(name, model, level, profession, flags=HENCHMAN)
            self.hired.append(ally)
            self.party.add_henchman(ally.agent)
        for henchman in self.ticket.waiting:
            if self.find(henchman.id) is henchman and henchman not in self.party.henchmen and self.party.size < MOST:
                self.party.add_henchman(henchman)
        self.ticket.waiting = ()

    def find_henchmen(self, led, target, observes):
        """Of the party that one leads, if any: those who come along, as characters have them; and those who wait until one has watched
        a match."""
        if not self.party:              # one has only watched, or still loads the map
            return self.ticket.character.henchmen if target.kind else (), self.ticket.waiting
        coming = led.henchmen if led and target.kind else ()
        if observes:
            coming = [henchman for henchman in self.party.henchmen if henchman.master is self]
        return [(henchman.name, *self.place.describe_kind(henchman)) for henchman in coming], self.find_waiting() if observes else ()

    def find_waiting(self):
        """Henchmen of a town, who wait there until one comes back, unless others of the party stay with them."""
        if not self.party:
            return self.ticket.waiting
        stay = [player for player in self.party.players if player is not self and not (player.has_left or player.only_follows)]
        return () if stay else [henchman for henchman in self.party.henchmen if not henchman.master]

    def dismiss_henchman(self, henchman):
        ally = next(ally for ally in self.hired if ally.agent is henchman)
        self.hired.remove(ally)
        character = self.ticket.character
        character.henchmen = [other for other in character.henchmen if other[0] != henchman.name]
        ally.leave()

    def send_followers_away(self):
        for ally in list(self.heroes):
            self.dismiss(ally)
        for henchman in list(self.party.henchmen):
            self.party.remove_henchman(henchman)
            if henchman.master:
                henchman.master.dismiss_henchman(henchman)

    def leave_allies(self):
        for ally in self.heroes + self.pets + self.hired:
            ally.leave()
        self.heroes, self.pets, self.hired = [], [], []

    @answers('HeroAdd')
    async def add_hero(self, hero):
        """Outside of towns one that has fallen would be back at once, and whole."""
        if self.place.map.kind:
            self.refuse_party(PartyResult.CANNOT_NOW, 'heroes join in towns')
        self.add(hero)

    @answers('HeroKick')
    async def kick_hero(self, hero):
        for ally in [ally for ally in self.heroes if hero in (ally.hero.id, ALL)]:
            self.dismiss(ally)

    # ---------------------------------------------------------------------------------------------- what they are told

    @answers('CommanderSetMode')
    async def set_mode(self, agent, mode):
        ally = self.find_ally(agent)
        expect(mode in (FIGHTS, GUARDS, AVOIDS), f'there is no mode {mode}')
        if ally.hero or not ally.target or mode != FIGHTS:          # else it is how a pet goes for that one foe only
            ally.mode = self.ticket.character.modes[self.find_key(ally)] = mode
        if mode == AVOIDS:
            self.call_back(ally)
        self.send('CommanderMode', agent, ally.mode)

    @answers('CommanderSetTarget')
    async def set_target(self, agent, target):
        ally, foe = self.find_ally(agent), self.find(target)
        foe = foe if foe and ally.agent.harms(foe) else None
        ally.forget_skills(foe)
        ally.give_up()
        self.choose_target(ally, foe)

    def find_key(self, ally):
        """By which its mode is kept: a hero's number, and whether it is the pet; 0 for the player's own one."""
        hero = ally if ally.hero else next((hero for hero in self.heroes if hero.agent is ally.keeper), None)
        return hero.hero.id if hero else 0, ally.hero is None

    def recall_mode(self, ally):
        """As they were told on another map."""
        ally.mode = self.ticket.character.modes.get(self.find_key(ally), ally.mode)

    def call_back(self, ally):
        """From its fight, also with a foe that was chosen for it."""
        if ally.target:
            self.choose_target(ally, None)
        ally.forget_skills()
        ally.give_up()

    def choose_target(self, ally, target):
        ally.target = target
        self.send('CommanderTarget', ally.agent.id, target.id if target else 0)

    @answers('HeroFlagPlace')
    async def place_flag(self, agent, place):
        ally = self.find_ally(agent)
        ally.own_flag = self.take_flag(place)
        self.send_to_flag(ally)
        self.send('HeroFlag', agent, place)

    @answers('PartyFlagPlace')
    async def place_flag_for_all(self, place):
        self.common_flag = self.take_flag(place)
        for ally in self.heroes + self.hired:
            if not ally.own_flag:
                self.send_to_flag(ally)
        self.send('PartyFlag', place)

    def send_to_flag(self, ally):
        """The last order counts: it is no longer after the foe that was chosen before."""
        if ally.target and (ally.own_flag or self.common_flag):
            self.call_back(ally)
        ally.follow_flag()

    @staticmethod
    def take_flag(place):
        """An infinite place takes it back."""
        if any(map(math.isinf, place[:2])):
            return None
        expect(all(abs(value) < FAR for value in place[:2]), 'no flag stands so far away')
        return tuple(place)

    @answers('HeroUseSkill')
    async def use_hero_skill(self, agent, skill, copy, target):
        ally = self.find_ally(agent)
        self.send('SkillActiveSet', agent, skill, copy)
        try:
            self.try_skill(ally, skill, copy, target)
        except Refused:
            show_orders(ally.agent)
            raise

    @answers('HeroSkillCommand')
    async def forget_hero_skill(self, agent, skill, copy):
        for wanted in reversed(find_line(self.find_ally(agent).agent)):     # it may still wait for another one
            if (wanted.skill.id, wanted.copy) == (skill, copy):
                return wanted.cancel()

    @answers('SkillBarToggleSlot')
    async def toggle_slot(self, agent, slot):
        """Whether the hero uses it by itself."""
        ally = self.find_ally(agent)
        expect(ally.hero and slot < 8, f'agent {agent} has no slot {slot}')
        unused = self.ticket.character.unused[ally.hero.id] = self.find_unused(ally) ^ 1 << slot
        self.send('SkillSlotToggle', agent, slot, unused >> slot & 1)

    # ---------------------------------------------------------------------------------------------- commands

    @command('hero')
    def call_hero(self, number):
        """NUMBER, who comes along, or goes"""
        if ally := next((ally for ally in self.heroes if ally.hero.id == int(number)), None):
            self.dismiss(ally)
            return f'{ally.hero.name} goes'
        return f'{self.add(int(number))} comes along'

    @command('heroes')
    def choose_heroes(self, *numbers):
        """NUMBER ..., who come along then, and nobody else; the quests that they wait for are done"""
        for ally in list(self.heroes):
            self.dismiss(ally)
        numbers = list(map(int, numbers))
        for hero in filter(None, map(self.realm.world.heroes.get, numbers)):
            if not self.knows_hero(hero):
                self.complete(QUESTS[hero.joins_after])
                self.show_tasks_left()
        return f'{", ".join(map(self.add, numbers)) or "nobody"} comes along'

    @command('shape')
    def change_shape(self, kind='wolf'):
        """wolf, bear or stormling, which you are for a minute"""
        expect(kind in PETS, f'there is no shape {kind}; there are: {", ".join(PETS)}')
        if self.unmasks:
            self.unmasks.cancel()
        self.place.transform(self.agent, PETS[kind])
        self.send('ScreenEffect', *MASKED)
        self.unmasks = asyncio.get_running_loop().call_later(MASK_LASTS, self.take_off_mask)
        return f'{self.name} is a {kind}'

    def take_off_mask(self):
        """Whoever has gone meanwhile came to the next map without it."""
        if self.find(self.agent.id) is self.agent:
            self.place.transform(self.agent)
            self.send('ScreenEffect', 0, 0)

    @command('pet')
    def call_pet(self, kind='wolf'):
        """wolf, bear or stormling; the one that there is goes"""
        expect(kind in PETS, f'there is no pet {kind}; there are: {", ".join(PETS)}')
        self.need_party()
        had = self.send_pet_away(self.agent)
        self.ticket.character.pet = '' if had else kind
        if had:
            return 'the pet goes'
        self.bring_pet(kind, self.agent)
        return f'a {kind} comes along'

    def send_pet_away(self, keeper):
        """False when there is none."""
        pet = next((pet for pet in self.pets if pet.keeper is keeper), None)
        if not pet:
            return False
        self.pets.remove(pet)
        self.send('PetRemove', pet.agent.id)
        pet.leave()
        self.send('AgentGone', pet.agent.id)        # from the party's list
        return True

    def bring_pet(self, kind, keeper):
        """It belongs to the player or to one of the heroes, and is worth something beside strong ones, too."""
        pet = self.bring(kind.capitalize(), PETS[kind], max(PET_LEVEL, keeper.level))
        pet.keeper = keeper
        self.pets.append(pet)
        self.recall_mode(pet)
        self.send('PetAdd', pet.agent.id, keeper.id, coded.say(pet.agent.name), 0, 0, pet.mode)
        self.list_minion(pet.agent)

"""Matches: two parties of companions who fight each other without end, with their scores, for whoever takes part or watches."""

import itertools
import math
from collections import Counter

import coded
from fights import CALM, Ground, Shot, Spirit
from life import LIES, Player
from place import FOE, OWN_SIDE
from texts import TEXT_TEAM_BLUE, TEXT_TEAM_RED
from wire import fill
from words import MatchNews, ScoreFlags

TEAMS = OWN_SIDE, FOE               # by the tags of their agents
NAMES = TEXT_TEAM_BLUE, TEXT_TEAM_RED
SIGHT = 5000.0
ROW = 5000                          # milliseconds between two rows of statistics
LASTS = 300_000
WINS = 10                           # points
POINTS, DEFEATED, DAMAGE = 1, 2, 3  # columns
MASK = 1 << POINTS | 1 << DEFEATED | 1 << DAMAGE
IN_ONE_MESSAGE = 64
LOOKS = 5000                        # milliseconds that those who watch see the same fighter, at least
ARENA_MATCH = 1                     # what kind it is, for those who look for one


class Fighter(Player):
    """Goes for the nearest of the other team."""
    uses_skills = True

    def live(self):
        if not self.victim and not self.agent.is_dead:
            self.home = self.agent.at
            self.victim = self.place.near(self.home, SIGHT, self.is_prey)
        return super().live()


class Match:
    """Counts, and tells it all who are there. It has no agent of its own, but the place's clock drives it, too."""
    numbers = itertools.count(1)
    agent = victim = None

    def __init__(self, place):
        self.place, self.number, self.health = place, next(self.numbers), {}
        self.followed, self.looks = None, 0         # whom those see who only watch, and when they may see another
        place.lives.append(self)
        self.begin()

    def begin(self):
        self.points, self.damage, self.rows = [0, 0], [0, 0], []
        self.began = self.counted = self.place.clock
        self.played = Counter()         # milliseconds, by the blocks of characters and their teams: a lost connection ends no part
        self.fled = {}                  # those who have gone while the others led, by their blocks
        self.rise = {}                  # by the same: until when those lie who left the match beaten
        self.ends, self.next_row = self.place.clock + LASTS, self.place.clock + ROW
        for viewer in self.place.viewers:
            self.show(viewer)
        for life in self.place.lives:
            if isinstance(life, Player) and life.agent.tag in TEAMS:
                self.bring_back(life)
            elif isinstance(life, Shot):
                life.outcome = list         # it lands, and that is all
            elif isinstance(life, (Ground, Spirit)):
                life.ends = self.place.clock

    @property
    def parties(self):
        """Of each team, in the order of the teams. A player's goes before those whom the realm leads."""
        people = sorted((person for person in self.place.people if person.party),
                        key=lambda person: isinstance(person.life, Fighter))
        return [next((person.party for person in people if person.agent.tag == team), None) for team in TEAMS]

    def find_side(self, player):
        """Where somebody begins who comes to take part, and on which team: that of the party, the one from before, or else the one with
        fewer players."""
        players = [person for person in self.place.people if not isinstance(person.life, Fighter)]
        mates = (person.agent.tag for person in players if player.ticket.party and person.ticket.party == player.ticket.party)
        former = (team for team in TEAMS if self.played[player.ticket.character.block, team])
        side = next(mates, None) or next(former, None) or min(TEAMS, key=[person.agent.tag for person in players].count)
        return self.find_start(side), side

    def find_start(self, side):
        return next(fighter['at'] for fighter in self.place.map.companion if TEAMS[fighter['team'] - 1] == side)

    def bring_back(self, life):
        """Whole, to where the team begins: whoever rose among those who have won would fall again and again. What somebody did, or
        others have done to them, is over."""
        place, agent = self.place, life.agent
        life.end_deeds()
        for effect in list(agent.effects):
            place.tell(*place.end_effect(agent, effect))
        place.tell(*place.revive(agent, agent), *place.heal(agent, agent, agent.most_health))
        place.put(agent, place.find_room(self.find_start(agent.tag), who=agent))

    @staticmethod
    def find_team(agent):
        """Its number is its colour; 0 for none."""
        return TEAMS.index(agent.tag) + 1 if agent.tag in TEAMS else 0

    # ---------------------------------------------------------------------------------------------- who is told

    def describe_scores(self):
        names = [coded.text(name) for name in NAMES]
        return fill('ScoreSet', text1=names[0], c=self.points[0], text2=names[1], d=self.points[1])

    def show_time(self, viewer):
        left = max(self.ends - self.place.clock, 1)
        viewer.send(*fill('ScoreSet', index=1, a=ScoreFlags.TIMER, b=left, text1=coded.say('Time left')))

    def show(self, viewer):
        viewer.send(*self.describe_scores())
        self.show_time(viewer)
        values = [value for column in zip(*self.rows) for row in column for value in row]
        for start in range(0, len(values), IN_ONE_MESSAGE):
            viewer.send('ScoreValues', values[start:start + IN_ONE_MESSAGE])
        viewer.send('ScoreLoad', len(self.rows), MASK)

    def tell(self, *message):
        for viewer in self.place.viewers:
            viewer.send(*message)

    # ---------------------------------------------------------------------------------------------- what happens

    def live(self):
        elapsed, self.counted = self.place.clock - self.counted, self.place.clock
        for person in self.place.people:
            agent, before = person.agent, self.health.get(person, 1.0)
            self.played[person.ticket.character.block, agent.tag] += elapsed
            if self.takes_part(person):
                self.fled.pop(person.ticket.character.block, None)
            self.health[person] = agent.health
            if agent.health >= before or agent.tag not in TEAMS:
                continue
            self.damage[1 - TEAMS.index(agent.tag)] += round((before - max(agent.health, 0)) * agent.most_health)
            if agent.is_dead and before > 0:
                self.count_defeat(agent)
        self.lead()
        if self.place.clock >= self.next_row:
            self.add_row()
        if max(self.points) >= WINS or self.place.clock >= self.ends:
            self.tell_end()
            self.begin()

    def count_defeat(self, agent):
        self.points[1 - TEAMS.index(agent.tag)] += 1
        self.tell(*self.describe_scores())

    @property
    def shown(self):
        """To those who watch and have chosen nobody."""
        return self.followed or self.place.people[0].agent

    def takes_part(self, person):
        """For half of it at least, and on that side, so that nobody wins by coming at the end, or by going over to those who lead."""
        return 2 * self.played[person.ticket.character.block, person.agent.tag] >= self.counted - self.began

    def forget(self, agent):
        """Who goes. Whoever does so in a fight has been beaten: else nobody would beat those who lose the connection each time. Whoever
        does so while the others lead has lost, unless they come back before the end."""
        person = agent.connection
        has_stood = self.health.pop(person, 0) > 0
        if person and agent.tag in TEAMS and (agent.is_dead or agent.health < 1 and self.place.clock < agent.struck_at + CALM):
            self.rise[person.ticket.character.block] = self.place.clock + LIES
            if has_stood:
                self.count_defeat(agent)
        if person and agent.tag in TEAMS and self.takes_part(person):
            own = TEAMS.index(agent.tag)
            if self.points[own] < self.points[1 - own]:
                self.fled[person.ticket.character.block] = person.ticket.character
        if agent is self.followed:
            self.followed, self.looks = None, 0

    def let_lie(self, person):
        """Whoever has gone as they were beaten, and is back already."""
        if self.place.clock < self.rise.pop(person.ticket.character.block, 0):
            self.health[person] = person.agent.spared_until = 0
            self.place.hurt(person.agent, person.agent, math.inf)

    def lead(self):
        """Whoever watches is led to where something happens."""
        fighting = [person.agent for person in self.place.people if person.life and person.life.is_fighting]
        if fighting and self.followed not in fighting and self.place.clock >= self.looks:
            self.followed, self.looks = fighting[0], self.place.clock + LOOKS
            for viewer in self.place.viewers:
                if viewer.ticket.observes and not viewer.chosen:
                    viewer.send('ObserverFollowAgent', self.followed.id, 0)

    def tell_end(self):
        """Each team wins for the guilds of those who are in it, unless as many of that guild have lost: else one would win each time
        that has somebody on both sides."""
        first, second = self.points
        team = TEAMS[second > first] if first != second else None
        people = [person for person in self.place.people if self.takes_part(person)]
        for person in people:
            person.end_match(has_won=person.agent.tag == team if team else None)
        for character in self.fled.values():
            character.streak = 0
        winners = [person for person in people if person.guild and person.agent.tag == team]
        lost = [person.name for person in people if person.agent.tag != team] + [character.name for character in self.fled.values()]
        for guild in {winner.guild for winner in winners}:
            if [winner.guild for winner in winners].count(guild) > len(guild.members.keys() & lost):
                guild.count_victory()
        for player in winners[0].realm.world.players if winners else ():
            player.show_victories()
        how = (MatchNews.IS_DRAW if first == second else MatchNews.IS_WON if max(self.points) >= WINS
               else MatchNews.IS_WON_BY_POINTS)
        self.tell('MatchStatus', how, 0 if how == MatchNews.IS_DRAW else 1 if first > second else 2)
        self.tell('ScoreSummary', first, second, 0, *(coded.text(name) for name in NAMES))

    def add_row(self):
        """Three values for each column: there could be a third team."""
        self.next_row = self.place.clock + ROW
        self.rows.append([(*self.points, 0), (*self.points, 0), (*self.damage, 0)])
        self.tell('ScoreValues', [value for column in self.rows[-1] for value in column])
        self.tell('ScoreAddRow', len(self.rows) - 1, MASK)

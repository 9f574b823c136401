"""Missions: a party that has left for one has some enemies to beat in time, and sees how far it is."""

import asyncio
import time

import coded
import week
from connection import carry_out
from fights import Effect
from person import USUAL_MORALE, Person
from shared import read_table
from texts import TEXT_ENOUGH_FOES_ARE_BEATEN, TEXT_MISSION_IS_OVER, TEXT_MORE_FOES_ARE_LEFT, TEXT_TIME_IS_OVER, TEXT_TIME_LEFT

FOES, SECONDS = 5, 600
METER, ARROWS = 0, 0
COLORS = 0xFF4F9BE0, 0xFFFFFFFF     # of the meter and its frame
FIRST_GOAL, EXPERIENCE, GOLD = 1, 500, 50
LEAST_MORALE, MOST_MORALE, FALL, TRIUMPH = 40, 110, -15, 10
COUNT = 1912                        # a skill whose icon counts enemies


class Missions(Person):
    objective = 0           # the number of the last one

    def show_mission(self):
        """On entering. Whoever comes back to that of the party goes on with it as strong or weak as before, as far as the others
        have come."""
        ticket = self.ticket
        if not ticket.on_mission:
            return
        others = [player.ticket.mission_ends for player in self.party.players if player.is_on_mission]
        won = [] if others else [player.ticket.mission_ends for player in self.party.players if player.has_won(player.ticket.mission_ends)]
        ticket.mission_ends = ticket.mission_ends or next(iter(others + won), time.monotonic() + SECONDS)       # all have as long
        left = ticket.mission_ends - time.monotonic()
        if left <= 0 or self.has_won(ticket.mission_ends):
            ticket.on_mission = False
            return
        beaten, self.felled, self.morale = ticket.character.missions.get(ticket.mission_ends, (0, 0, self.morale))
        self.beaten = max(beaten, self.party.count_beaten(ticket.mission_ends))
        ticket.character.on_mission = True
        self.is_on_mission, name = True, coded.text(read_table('Mission')[self.place.map.id].name)
        self.note_mission()
        self.show_countdown()
        self.objective += 1         # clients know the former ones on this map
        self.send('ObjectiveAdd', self.objective, 0, coded.text(TEXT_MORE_FOES_ARE_LEFT, self.beaten))
        self.send('ProgressCreate', METER, name, '', ARROWS, 0.0, self.beaten / FOES, *COLORS)
        self.counter = next(Effect.numbers)
        self.send('BuffTargetAdd', self.agent.id, self.agent.id, COUNT, 0, self.counter)
        self.send('EffectCounters', self.beaten, FOES - self.beaten)
        self.show_felled()
        self.show_morale()
        self.timers.append(asyncio.create_task(carry_out(self, self.run_out(left))))
        if ticket.mission_ends in won:      # while this one still loaded the map
            self.beaten = FOES
            self.show_beaten()
            self.win_mission()

    def has_won(self, ends):
        """The mission that ends then."""
        beaten, *_ = self.ticket.character.missions.get(ends, (0,))
        return beaten >= FOES

    def join_mission(self, ends):
        """Whoever has won it goes on with their own, if any."""
        is_on_it = self.is_on_mission and self.ticket.mission_ends == ends
        if is_on_it or self.has_won(ends) or self.has_left:
            return
        if self.is_on_mission:
            self.send('ObjectiveReplace', self.objective, '')
            self.end_mission()
        self.ticket.on_mission, self.ticket.mission_ends = True, ends
        self.show_mission()

    def catch_up(self, ends):
        """With the party."""
        most = self.party.count_beaten(ends)
        if self.is_on_mission and self.ticket.mission_ends == ends and self.beaten < most:
            self.beaten = most
            self.show_beaten()

    def show_beaten(self):
        self.note_mission()
        self.send('EffectCounters', self.beaten, FOES - self.beaten)
        if self.beaten < FOES:
            self.send('ObjectiveReplace', self.objective, coded.text(TEXT_MORE_FOES_ARE_LEFT, self.beaten))
            self.send('ProgressSet', METER, ARROWS, 0.0, self.beaten / FOES, *COLORS)

    def show_countdown(self):
        """Once more, too: another one takes its place, but clients take no correction that leaves less time."""
        if self.is_on_mission:
            elapsed = round((time.monotonic() + SECONDS - self.ticket.mission_ends) * 1000)
            self.send('CountdownCreate', coded.text(TEXT_TIME_LEFT), 0, elapsed, SECONDS * 1000)

    async def run_out(self, seconds):
        ends = self.ticket.mission_ends
        await asyncio.sleep(seconds)
        if self.is_on_mission and self.ticket.mission_ends == ends:     # and not on a later one
            self.announce_end(coded.text(TEXT_TIME_IS_OVER, self.beaten))
            self.end_mission()

    def note_mission(self):
        """For whoever comes back to it. Those that are over don't matter any more."""
        character, now = self.ticket.character, time.monotonic()
        character.missions = {ends: noted for ends, noted in character.missions.items() if ends > now}
        character.missions[self.ticket.mission_ends] = self.beaten, self.felled, self.morale

    def announce_end(self, result):
        self.send('ObjectiveReplace', self.objective, result)
        self.send('Announcement', coded.lines(result, coded.text(TEXT_MISSION_IS_OVER)))

    def end_mission(self):
        """Whoever fell is as strong as ever again; who wins may be stronger, as long as they are there."""
        if self.is_on_mission:
            if self.morale < USUAL_MORALE:
                self.change_morale(USUAL_MORALE - self.morale)
            self.is_on_mission = self.ticket.on_mission = self.ticket.character.on_mission = False
            self.send('CountdownRemove')
            self.send('ProgressRemove', METER)
            self.send('BuffTargetRemove', self.agent.id, self.counter)

    def win(self):
        """All see who has beaten how many."""
        if self.is_on_mission:
            self.felled += 1
            self.note_mission()
            self.show_felled()

    def show_felled(self):
        self.party.tell('AgentPair', self.agent.id, self.felled)

    def count_foe(self):
        """One that the party has beaten."""
        if not self.is_on_mission:
            return
        self.beaten += 1
        self.show_beaten()
        if self.beaten >= FOES:
            self.win_mission()

    def win_mission(self):
        self.announce_end(coded.text(TEXT_ENOUGH_FOES_ARE_BEATEN, self.beaten))
        self.send('ObjectiveComplete', self.objective)
        self.change_morale(TRIUMPH)
        experience = EXPERIENCE * week.factor(week.MISSIONS)
        self.send('RewardOffer151', FIRST_GOAL, 0, experience, 0, GOLD)
        self.gain(experience)
        self.inventory.earn_gold(GOLD)
        self.hear_victory()
        self.end_mission()

    def change_morale(self, by):
        """On missions, who falls loses some of it."""
        self.morale = min(max(self.morale + by, LEAST_MORALE), MOST_MORALE)
        self.show_morale()

    def show_morale(self):
        """To the whole party."""
        self.party.tell('Morale', self.agent.id, self.morale)
        self.grow()

    def fall(self, seconds):
        super().fall(seconds)
        if self.is_on_mission:
            self.change_morale(FALL)
            self.note_mission()

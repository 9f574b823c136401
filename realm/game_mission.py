"""Missions: a party that has left for one has some enemies to beat in time, and sees how far it is."""

import asyncio
import time

import coded
import week
from connection import carry_out
from fights import Effect
from person import USUAL_MORALE, Person
from shared import read_table

FOES, SECONDS = 5, 600
LEFT, BEATEN, TIME_IS_OVER, TIME_LEFT = 64880, 64879, 45904, 45295      # texts; all but the last with a number
IS_OVER = 45918             # likewise, and how one goes on
METER, ARROWS = 0, 0
COLORS = 0xFF4F9BE0, 0xFFFFFFFF     # of the meter and its frame
FIRST_GOAL, EXPERIENCE, GOLD = 1, 500, 50
LEAST_MORALE, MOST_MORALE, FALL, TRIUMPH = 40, 110, -15, 10
COUNT = 1912                        # a skill whose icon counts enemies


class Missions(Person):
    objective = 0           # the number of the last one

    def show_mission(self):
        """On entering. Whoever comes back, in whatever way, goes on with it as strong or weak as before, as far as the party has come;
        who has won it stays out."""
        ticket, mates = self.ticket, [player for player in self.party.players if player.is_on_mission]
        ticket.on_mission |= bool(mates) and not ticket.mission_ends
        if not ticket.on_mission:
            return
        ticket.mission_ends = ticket.mission_ends or next((mate.ticket.mission_ends for mate in mates), time.monotonic() + SECONDS)
        left = ticket.mission_ends - time.monotonic()       # all have as long
        beaten, felled, morale = ticket.character.missions.get(ticket.mission_ends, (0, 0, self.morale))
        if left <= 0 or beaten >= FOES:
            return
        ticket.character.on_mission = True
        self.is_on_mission, name = True, coded.text(read_table('Mission')[self.place.map.id].name)
        self.beaten, self.felled, self.morale = max([beaten, *(mate.beaten for mate in mates)]), felled, morale
        self.note_mission()
        self.show_countdown()
        self.objective += 1         # clients know the former ones on this map
        self.send('ObjectiveAdd', self.objective, 0, coded.text(LEFT, self.beaten))
        self.send('ProgressCreate', METER, name, '', ARROWS, 0.0, self.beaten / FOES, *COLORS)
        self.counter = next(Effect.numbers)
        self.send('BuffTargetAdd', self.agent.id, self.agent.id, COUNT, 0, self.counter)
        self.send('EffectCounters', self.beaten, FOES - self.beaten)
        self.grow()
        for player in self.party.players:
            if player.felled:
                player.show_felled()
            if player.morale != USUAL_MORALE:
                self.party.tell('Morale', player.agent.id, player.morale)
        self.timers.append(asyncio.create_task(carry_out(self, self.run_out(left))))

    def share_mission(self):
        """On entering, with those of the party who were there before, unless they have won one."""
        for player in self.party.players if self.is_on_mission else ():
            if not (player.is_on_mission or player.ticket.mission_ends):
                player.join_mission()

    def leave_mission(self):
        """For that of others whom one has just met."""
        if self.is_on_mission:
            self.send('ObjectiveReplace', self.objective, '')
            self.end_mission()

    def join_mission(self):
        """On which others of the party are."""
        self.ticket.on_mission, self.ticket.mission_ends = True, 0      # it was that of a former one
        self.show_mission()

    def catch_up(self, beaten):
        """With the party, as one comes back to it on the same mission, or others do."""
        if self.is_on_mission and self.felled:
            self.show_felled()
        if self.is_on_mission and self.beaten < beaten:
            self.beaten = beaten
            self.show_beaten()

    def show_beaten(self):
        self.note_mission()
        self.send('EffectCounters', self.beaten, FOES - self.beaten)
        if self.beaten < FOES:
            self.send('ObjectiveReplace', self.objective, coded.text(LEFT, self.beaten))
            self.send('ProgressSet', METER, ARROWS, 0.0, self.beaten / FOES, *COLORS)

    def show_countdown(self):
        """Once more, too: another one takes its place, but clients take no correction that leaves less time."""
        if self.is_on_mission:
            elapsed = round((time.monotonic() + SECONDS - self.ticket.mission_ends) * 1000)
            self.send('CountdownCreate', coded.text(TIME_LEFT), 0, elapsed, SECONDS * 1000)

    async def run_out(self, seconds):
        ends = self.ticket.mission_ends
        await asyncio.sleep(seconds)
        if self.is_on_mission and self.ticket.mission_ends == ends:     # and not on a later one
            self.announce_end(coded.text(TIME_IS_OVER, self.beaten))
            self.end_mission()

    def note_mission(self):
        """For whoever comes back to it. Those that are over don't matter any more."""
        character, now = self.ticket.character, time.monotonic()
        character.missions = {ends: noted for ends, noted in character.missions.items() if ends > now}
        character.missions[self.ticket.mission_ends] = self.beaten, self.felled, self.morale

    def announce_end(self, result):
        self.send('ObjectiveReplace', self.objective, result)
        self.send('Announcement', coded.lines(result, coded.text(IS_OVER)))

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
        if self.beaten < FOES:
            return
        self.announce_end(coded.text(BEATEN, self.beaten))
        self.send('ObjectiveComplete', self.objective)
        self.change_morale(TRIUMPH)
        experience = EXPERIENCE * week.factor(week.MISSIONS)
        self.send('RewardOffer151', FIRST_GOAL, 0, experience, 0, GOLD)
        self.gain(experience)
        self.inventory.earn_gold(GOLD)
        self.end_mission()

    def change_morale(self, by):
        """On missions, who falls loses some of it. The whole party sees that."""
        self.morale = min(max(self.morale + by, LEAST_MORALE), MOST_MORALE)
        self.party.tell('Morale', self.agent.id, self.morale)
        self.grow()

    def fall(self, seconds):
        super().fall(seconds)
        if self.is_on_mission:
            self.change_morale(FALL)
            self.note_mission()

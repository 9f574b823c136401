"""Missions: a party that has left for one has some enemies to beat in time, and sees how far it is."""

import asyncio

import coded
from connection import carry_out
from person import Person
from shared import read_table

FOES, SECONDS = 5, 600
LEFT, BEATEN, TIME_LEFT = 64880, 64879, 45295       # texts; the first two with a number
OBJECTIVE, METER, ARROWS = 1, 0, 0
COLORS = 0xFF4F9BE0, 0xFFFFFFFF     # of the meter and its frame
FIRST_GOAL, EXPERIENCE, GOLD = 1, 500, 50
LEAST_MORALE, FALL, TRIUMPH = 40, -15, 10


class Missions(Person):
    beaten = None           # enemies; None without a mission

    def show_mission(self):
        """On entering."""
        if not self.ticket.on_mission:
            return
        self.beaten, name = 0, coded.text(read_table('Mission')[self.place.map.id].name)
        self.send('CountdownCreate', coded.text(TIME_LEFT), 0, 0, SECONDS * 1000)
        self.send('ObjectiveAdd', OBJECTIVE, 0, coded.text(LEFT, 0))
        self.send('ProgressCreate', METER, name, '', ARROWS, 0.0, 0.0, *COLORS)
        self.timers.append(asyncio.create_task(carry_out(self, self.run_out())))

    async def run_out(self):
        await asyncio.sleep(SECONDS)
        self.end_mission()

    def end_mission(self):
        if self.beaten is not None:
            self.beaten = None
            self.send('CountdownRemove')
            self.send('ProgressRemove', METER)

    def count_foe(self):
        """One that the party has beaten."""
        if self.beaten is None:
            return
        self.beaten += 1
        if self.beaten < FOES:
            self.send('ObjectiveReplace', OBJECTIVE, coded.text(LEFT, self.beaten))
            self.send('ProgressSet', METER, ARROWS, 0.0, self.beaten / FOES, *COLORS)
            return
        self.send('ObjectiveReplace', OBJECTIVE, coded.text(BEATEN, self.beaten))
        self.send('ObjectiveComplete', OBJECTIVE)
        self.send('Announcement', coded.text(BEATEN, self.beaten))
        self.change_morale(TRIUMPH)
        self.send('RewardOffer151', FIRST_GOAL, 0, EXPERIENCE, 0, GOLD)
        self.gain(EXPERIENCE)
        self.inventory.add_gold(GOLD)
        self.end_mission()

    def change_morale(self, by):
        """On missions, who falls loses some of it. The whole party sees that."""
        self.morale = max(self.morale + by, LEAST_MORALE)
        self.party.tell('Morale', self.agent.id, self.morale)

    def fall(self, seconds):
        super().fall(seconds)
        if self.beaten is not None:
            self.change_morale(FALL)

"""What players say to each other, and commands among it."""

import math
import time

import coded
from connection import Refused, answers, expect
from person import Person
from place import GESTURES
from texts import (TEXT_GUILD_HAS_NO_ALLIES, TEXT_IGNORES_YOU, TEXT_NO_GUILD, TEXT_NO_SUCH_GESTURE, TEXT_NO_SUCH_PLAYER,
                   TEXT_REPORT_HAS_ARRIVED, TEXT_TOO_MUCH_AT_ONCE, TEXT_WRITE_NAME_BEHIND, TEXT_YOU_WHISPERED)
from wire import split_text
from words import ChatChannel

LINES = 16                  # that a client keeps, in case one is for somebody elsewhere
PIECE = 121                 # characters of a text in one message
QUESTION = 2                # to whom it is, it is as much to read as so many lines
NOTICE = 5                  # seconds that clients show one, at least
WHISPER, GESTURE, REPORT, INVITE, LEAVE = '"', '/', 'report', 'invite', 'leave'
CHANNELS = {'!': ChatChannel.ALL, '#': ChatChannel.PARTY, '@': ChatChannel.GUILD, '$': ChatChannel.TRADE,
            '%': ChatChannel.ALLIANCE}


class Talk(Person):
    lines = 0               # that were sent
    notices = {}            # when the client shows each of the last ones

    @answers('ChatSend')
    async def chat(self, text, agent):
        """The first character is the channel's, or says that the rest is a gesture."""
        line, self.lines = self.lines % LINES, self.lines + 1
        channel, words = text[:1], text[1:]
        first, _, command = words.partition(' ')
        if first == 'realm' and self.is_local:       # a friend's would hold for all
            answer = self.obey(command)
            self.log(answer)
            for line in answer.splitlines():
                self.tell(ChatChannel.GAME, coded.plain(line))
        elif channel == GESTURE:
            gesture = words.strip().lower()
            if first.lower() == REPORT:
                self.ask_for_report(self.find_meant(first, command.strip(), agent))
            elif first.lower() == INVITE:
                self.invite(self.find_meant(first, command.strip(), agent))
            elif gesture == LEAVE:      # outside of towns the party's window has no button for it
                await self.go_alone()
            elif gesture not in GESTURES:
                self.tell_why_not(TEXT_NO_SUCH_GESTURE, words)
            elif self.can_act():        # who only watches has no body
                self.place.gesture(self.agent, gesture)
        elif channel == WHISPER:
            self.send('ChatForward', line)      # the authentication server finds whom it is for
            self.tell(ChatChannel.WHISPER, coded.text(TEXT_YOU_WHISPERED, *words.split(',', 1)))
        else:
            expect(channel in CHANNELS, f'nobody hears "{text}"')
            self.need_attention()
            self.log(f'{self.name} says "{words}"')
            self.say(channel, coded.plain(words))

    def takes_attention(self, lines=1):
        is_heard = self.ticket.account.takes_attention(lines)
        if not is_heard:
            self.tell_why_not(TEXT_TOO_MUCH_AT_ONCE)
        return is_heard

    def need_attention(self, lines=1):
        expect(self.takes_attention(lines), 'others have heard enough for now')

    def ask_for_report(self, other):
        """Why somebody behaves badly, and in matches also whether they are there at all."""
        self.send('VoteAsked', other.name, bool(self.place.match))

    def find_meant(self, command, name, chosen):
        """By a command: whom it names, or else whom the player has chosen."""
        if name:
            return self.find_named(name)
        try:
            return self.find_neighbour(chosen)
        except Refused:
            self.tell_why_not(TEXT_WRITE_NAME_BEHIND, GESTURE + command)
            raise

    def find_named(self, name):
        """Who asks for somebody who isn't here is told so."""
        try:
            return self.find_neighbour(name)
        except Refused:
            self.tell_why_not(TEXT_NO_SUCH_PLAYER, name)
            raise

    @answers('VoteStart')
    async def report(self, name, reason):
        self.log(f'{self.name} reports {name} for reason {reason}')
        self.notify(TEXT_REPORT_HAS_ARRIVED, name)

    def tell_why_not(self, text, *parameters):
        """One of data/texts, in the middle of the screen."""
        self.tell(ChatChannel.ERROR, coded.text(text, *parameters))

    def check_is_welcome(self, other):
        """Nobody is asked for anything by those whom they ignore."""
        if self.realm.world.ignores(other.name, self.name):
            self.tell_why_not(TEXT_IGNORES_YOU, other.name)
            raise Refused(f'{other.name} ignores {self.name}')

    @property
    def has_enough_notices(self):
        """That still wait: what happens to the player next would be told only after them."""
        return max(self.notices.values(), default=-math.inf) > time.monotonic() + 2 * NOTICE

    def notify(self, text, *parameters):
        """News of the player's own. Clients show one after the other, so nobody hears once more what still waits there: others
        could fill minutes with it."""
        self.end_greeting()
        notice, now = coded.text(text, *parameters), time.monotonic()
        notices = {other: shown_at for other, shown_at in self.notices.items() if now < shown_at + NOTICE}
        if notices.get(notice, now) > now:
            return
        self.notices = notices | {notice: max((shown_at + NOTICE for shown_at in notices.values()), default=now)}
        self.send_text(notice, 'TextPiece')
        self.send('TextNoticeEnd')

    def notify_for_good(self, text):
        """The same, which stays in the chat for whoever looked away."""
        self.notify(text)
        self.tell(ChatChannel.NOTICE, coded.text(text))

    def tell(self, channel, text):
        """A line that nobody says."""
        self.send_text(text)
        self.send('ChatLine', 0, channel)

    def send_text(self, text, message='ChatPiece'):
        for piece in split_text(text, PIECE):
            self.send(message, piece)

    def find_party(self):
        """Also those who still load the map."""
        if not self.party:
            return [self]
        late = (player for player in self.realm.world.players if not (player.party or player.has_left or player.ticket.observes))
        return [*self.party.players, *(player for player in late if player.ticket.party == self.party.number)]

    def say(self, channel, said):
        number, world = CHANNELS[channel], self.realm.world
        allies = self.guild.allies if self.guild else []
        if channel in '@%' and not self.guild:
            return self.tell_why_not(TEXT_NO_GUILD)
        if channel == '%' and len(allies) < 2:
            return self.tell_why_not(TEXT_GUILD_HAS_NO_ALLIES)
        hearers = {'#': self.find_party(), '@': world.find_members(self.guild),
                   '%': [member for guild in allies for member in world.find_members(guild)]}
        near = self.place.people
        if self.ticket.observes:        # those who play don't know who watches, nor what they say
            near = hearers['#'] = [viewer for viewer in self.place.viewers if viewer.ticket.observes]
        for hearer in hearers.get(channel, near):
            if world.ignores(hearer.name, self.name):
                continue
            hearer.send_text(said)
            if hearer in self.place.viewers and not self.ticket.observes:       # and so knows the players there
                hearer.send('ChatPlayerLine', self.number, number)
            else:
                hearer.send('ChatSenderLine', number, self.name, '')

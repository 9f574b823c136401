"""What numbers in messages mean: the lists of data/messages/words.txt by their names, such as AgentEventKind.STRIKES."""

from types import SimpleNamespace

from shared import WORDS

globals().update({name: SimpleNamespace(**{word.name: word.number for word in words.words}) for name, words in WORDS.items()})

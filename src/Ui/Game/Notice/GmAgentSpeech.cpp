// Not built yet.
#include "Ui/Game/Notice/GmAgentSpeech.h"

constinit const FrClass GmAgentSpeechProc{};

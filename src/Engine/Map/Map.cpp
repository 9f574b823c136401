// Not built yet.
#include "Engine/Map/Map.h"
#include "Engine/Map/MapOverlay.h"
#include "Engine/Map/MapRecord.h"

// What models and the view of agents ask the client modules.
#pragma once

// Once a module context is made. Procedures that somebody else has filled in stay.
void ClientFillServices();

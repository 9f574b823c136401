// The way out: takes the installed program off the machine.
#pragma once

void InUninstall();

// The command line of this process.
#pragma once

const char16_t* OsCmdGetLine();     // as one text

#include "Download/Client/FcApi.h"

extern constinit const FileId DN_PROGRAM_VERSION{379381};

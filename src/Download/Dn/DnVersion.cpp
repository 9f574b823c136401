#include "Download/Dn/DnSplash.h"

extern constinit const FileId DN_PROGRAM_VERSION{379381};

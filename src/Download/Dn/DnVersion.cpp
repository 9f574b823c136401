#include "Download/Dn/DnSplash.h"

[[gnu::weak]] extern constinit const FileId DN_PROGRAM_VERSION{379380};

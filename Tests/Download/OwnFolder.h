#pragma once
#include "Base/Io.h"
#include "Base/OwnFolder.h"
#include "Download/DnApi.h"
#include "Net/FileRealm.h"

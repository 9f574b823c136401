#include "Ui/Frame/FrInt.h"

#include <gtest/gtest.h>

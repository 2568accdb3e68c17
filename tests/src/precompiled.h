#pragma once

// Compiled once for all tests of the game.

#include "src/precompiled.h"
#include "tests/printing.h"

#include <gtest/gtest.h>

#pragma once

// Empties the caches that only a farm fills, so that whatever is left at a test's end is a leak. FarmTest does it
// itself. (tests/src/farm_fixture.cpp)
void empty_farm_caches();

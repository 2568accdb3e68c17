#pragma once

#include <gtest/gtest.h>

#include <cstdlib>

// First in a test that needs a network or a view of the files of its own. Many containers forbid both; there it is
// skipped. CI must not miss it, so there it fails.
#define SKIP_WITHOUT_NAMESPACES()                                                                                      \
    if (std::system("unshare -rnm true 2>/dev/null") != 0) {                                                           \
        ASSERT_FALSE(std::getenv("CI")) << "namespaces are forbidden here";                                            \
        GTEST_SKIP() << "namespaces are forbidden here";                                                               \
    }

#include "engine/core/heap.h"

#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstdint>

namespace engine {

static constexpr int MEGABYTE = 1 << 20;
static constexpr int LARGEST_BLOCK = 32 * MEGABYTE; // the highest limit that malloc accepts for blocks on the heap
// The first part of the heap, of this size, is in large pages. It is used up by the end of the loading screen. During
// play, small pages are better: in a virtual machine, the first access to a large one can take a whole frame.
static constexpr int IN_LARGE_PAGES = 80 * MEGABYTE;
static constexpr int KEPT = 512 * MEGABYTE, LATER_STEP = 2 * MEGABYTE;

void prepare_heap() {
    if (!mallopt(M_MMAP_THRESHOLD, LARGEST_BLOCK)) return; // another allocator is in use, as under the sanitizers
    mallopt(M_TRIM_THRESHOLD, KEPT);

    const uintptr_t begin = uintptr_t(sbrk(0)) & -uintptr_t(getpagesize());
    mallopt(M_TOP_PAD, IN_LARGE_PAGES);
    void *volatile more_than_it_has = malloc(LARGEST_BLOCK / 2);
    free(more_than_it_has);
    mallopt(M_TOP_PAD, LATER_STEP);
    madvise(reinterpret_cast<void *>(begin), std::min<size_t>(IN_LARGE_PAGES, uintptr_t(sbrk(0)) - begin),
            MADV_HUGEPAGE);
}

} // namespace engine

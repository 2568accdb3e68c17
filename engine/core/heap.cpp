#include "engine/core/heap.h"

#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cstdint>

namespace engine {

static constexpr int MEGABYTE = 1 << 20;
static constexpr int LARGEST_BLOCK = 32 * MEGABYTE; // that malloc takes from the heap; it allows no more
static constexpr int ROOM = 384 * MEGABYTE;         // addresses only: memory counts once it is touched
static constexpr int KEPT = 512 * MEGABYTE, LATER_STEP = 2 * MEGABYTE;

void prepare_heap() {
    if (!mallopt(M_MMAP_THRESHOLD, LARGEST_BLOCK)) return; // another allocator, as under the sanitizers
    mallopt(M_TRIM_THRESHOLD, KEPT);

    const uintptr_t begin = uintptr_t(sbrk(0)) & -uintptr_t(getpagesize());
    mallopt(M_TOP_PAD, ROOM);
    void *volatile more_than_it_has = malloc(LARGEST_BLOCK / 2);
    free(more_than_it_has);
    mallopt(M_TOP_PAD, LATER_STEP);
    madvise(reinterpret_cast<void *>(begin), uintptr_t(sbrk(0)) - begin, MADV_HUGEPAGE);
}

} // namespace engine

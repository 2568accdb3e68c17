#pragma once

namespace engine {

// Once, at the start of a program that plays a game. By itself malloc fetches memory from the system in pages of 4 KB
// and hands large blocks back at once, so that every save, every baked model and every frame of a driver that draws on
// the processor pays for its pages anew. From now on what is freed is kept, and the heap begins with pages of 2 MB
// where the system has them: a farm's many small nodes are then found faster, too.
void prepare_heap();

} // namespace engine

#pragma once

namespace engine {

// Call once, at the start of a program that runs the game. Normally malloc gets its memory in pages of 4 KB and returns
// large blocks to the system at once, so every save, every baked model and every frame of a software renderer has to
// request its pages again. After this call freed memory is kept, and the heap begins with pages of 2 MB where the
// system has them, which also makes a farm's many small nodes faster to reach.
void prepare_heap();

} // namespace engine

#pragma once

// Process priorities of nodes that follow others: goods reach their place in the frame in which their carrier moves.
enum FrameOrder { LOADS_ARE_LAID_OUT = 1, GOODS_FOLLOW, GOODS_ARE_DRAWN = 1000 };

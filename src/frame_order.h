#pragma once

// Process priorities of nodes that follow others: goods reach their new place in the same frame as their carrier.
enum FrameOrder { LOADS_ARE_LAID_OUT = 1, GOODS_FOLLOW = 1000 };

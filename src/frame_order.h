#pragma once

// Process priorities of what hangs on others: goods reach their place in the frame in which their carrier has moved.
enum FrameOrder { LOADS_ARE_LAID_OUT = 1, GOODS_FOLLOW, GOODS_ARE_DRAWN = 1000 };

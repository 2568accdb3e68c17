#pragma once

// Which of the screens that need other players or the web service the game has. Whoever shows a way to one of them asks
// here first, so that no button leads nowhere.
namespace Features {

inline constexpr bool FRIENDS = false; // the FRIENDS button, MY PROFILE, the CO-OP goals, what is earned with friends

} // namespace Features

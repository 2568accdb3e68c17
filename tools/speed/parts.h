#pragma once

class TimedGame;

// Each finds the game at its title, with the full farm saved, and reports its rows of the table.

// frames.cpp
void measure_frames(TimedGame &game);         // in the busiest area; then with twice the stations and staff
void measure_crowded_frames(TimedGame &game); // the same, but the added buildings stand in view too
void measure_draw_calls(TimedGame &game);

// hitches.cpp
void measure_autosave(TimedGame &game);
void measure_purchases(TimedGame &game);
void measure_growth(TimedGame &game); // every purchase from a new farm to the full one
void measure_panels(TimedGame &game);

// lifetime.cpp
void measure_loading(TimedGame &game);
void measure_rounds(TimedGame &game);
void measure_ten_hours(TimedGame &game);

#pragma once

#include <engine/gui/canvas_picture.h>

namespace engine {

// What all canvases share on the graphics card: one buffer of vertices in which each picture has its room, and a table
// with the place and the colour of each item, so that moving or fading one touches 48 bytes and no vertex.
class CanvasBuffers {
public:
    struct Record {
        float axes[4];  // to pixels
        float place[4]; // the origin, exact and on a whole pixel
        float color[4];
        bool operator==(const Record &) const = default;
    };

    static CanvasBuffers &get();

    uint32_t take_record();
    void give_record_back(uint32_t record);
    void write_record(uint32_t record, const Record &value);

    void send(CanvasPicture &picture); // its vertices, into its room
    void give_room_back(CanvasPicture &picture);
    uint32_t get_age() const { return age; } // rises when everything has lost its room

    // With all records sent. The vertex buffer is bound as GL_ARRAY_BUFFER.
    void bind(int record_unit);

private:
    std::vector<Record> records;
    std::vector<uint32_t> free_records;
    size_t changed_from = SIZE_MAX, changed_to = 0;
    size_t records_sent = 0; // size of the table on the card
    uint32_t record_buffer = 0, record_texture = 0;

    static constexpr int SMALLEST_ROOM = 16; // vertices; rooms come in sizes of powers of two
    std::vector<int> free_rooms[28];         // by size
    int room_end = 0, capacity = 0;
    uint32_t age = 1;
    uint32_t vertex_buffer = 0;

    void grow(int needed);
};

} // namespace engine

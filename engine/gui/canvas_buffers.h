#pragma once

#include <engine/gui/canvas_picture.h>

namespace engine {

// What all canvases share on the graphics card: one vertex buffer, in which each picture has its own range (its
// "room"), and a table with each item's position and colour. Moving or fading an item changes 48 bytes of the table and
// no vertex.
class CanvasBuffers {
public:
    struct Record {
        float axes[4];  // the item's axes in pixels
        float place[4]; // x and y of the origin in pixels; the rest is unused
        float color[4];
        bool operator==(const Record &) const = default;
    };

    static CanvasBuffers &get();

    uint32_t take_record();
    void give_record_back(uint32_t record);
    void write_record(uint32_t record, const Record &value);

    void send(CanvasPicture &picture); // copies the picture's vertices into its range of the shared buffer
    void give_room_back(CanvasPicture &picture);
    uint32_t get_age() const { return age; } // increases whenever the vertex buffer grows, which clears it

    // Sends changed records and binds them to `record_unit`, and binds the vertex buffer as GL_ARRAY_BUFFER.
    void bind(int record_unit);

private:
    std::vector<Record> records;
    std::vector<uint32_t> free_records;
    size_t changed_from = SIZE_MAX, changed_to = 0;
    size_t records_sent = 0; // how many records the table on the graphics card has room for
    uint32_t record_buffer = 0, record_texture = 0;

    static constexpr int SMALLEST_ROOM = 16; // vertices; the size of every room is a power of two
    std::vector<int> free_rooms[28];         // first vertices; index: log2 of the room's size
    int room_end = 0, capacity = 0;
    uint32_t age = 1;
    uint32_t vertex_buffer = 0;

    void grow(int needed);
};

} // namespace engine

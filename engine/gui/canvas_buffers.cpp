#include <engine/gui/canvas_buffers.h>

#include <epoxy/gl.h>

#include <bit>

namespace engine {

CanvasBuffers &CanvasBuffers::get() {
    // Never destroyed: a picture may be destroyed after all statics, and still returns its memory here.
    static CanvasBuffers &buffers = *new CanvasBuffers;
    return buffers;
}

CanvasPicture::~CanvasPicture() {
    CanvasBuffers &buffers = CanvasBuffers::get();
    buffers.give_room_back(*this);
    if (record != NO_RECORD) buffers.give_record_back(record);
}

uint32_t CanvasBuffers::take_record() {
    if (free_records.empty()) {
        records.emplace_back();
        return uint32_t(records.size()) - 1;
    }
    uint32_t record = free_records.back();
    free_records.pop_back();
    return record;
}

void CanvasBuffers::give_record_back(uint32_t record) { free_records.push_back(record); }

void CanvasBuffers::write_record(uint32_t record, const Record &value) {
    if (records[record] == value) return;
    records[record] = value;
    changed_from = std::min<size_t>(changed_from, record);
    changed_to = std::max<size_t>(changed_to, record + 1);
}

void CanvasBuffers::give_room_back(CanvasPicture &picture) {
    if (picture.vertex_room && picture.buffer_age == age)
        free_rooms[std::countr_zero(unsigned(picture.vertex_room))].push_back(picture.first_vertex);
    picture.vertex_room = 0;
}

void CanvasBuffers::grow(int needed) {
    capacity = std::max({capacity * 2, needed * 2, 1 << 15});
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(capacity) * GLsizeiptr(sizeof(CanvasVertex)), nullptr, GL_DYNAMIC_DRAW);
    for (std::vector<int> &rooms : free_rooms) rooms.clear();
    room_end = 0;
    age++;
}

void CanvasBuffers::send(CanvasPicture &picture) {
    if (!vertex_buffer) glGenBuffers(1, &vertex_buffer);
    glBindBuffer(GL_ARRAY_BUFFER, vertex_buffer);
    int count = int(picture.vertices.size());
    if (picture.buffer_age != age) picture.vertex_room = 0;
    if (picture.vertex_room < count || picture.vertex_room > std::max(count * 4, SMALLEST_ROOM)) {
        give_room_back(picture);
        int room = int(std::bit_ceil(unsigned(std::max(count, SMALLEST_ROOM))));
        std::vector<int> &free = free_rooms[std::countr_zero(unsigned(room))];
        if (free.empty()) {
            if (room_end + room > capacity) grow(room_end + room);
            picture.first_vertex = room_end;
            room_end += room;
        } else {
            picture.first_vertex = free.back();
            free.pop_back();
        }
        picture.vertex_room = room;
        picture.buffer_age = age;
    }
    glBufferSubData(GL_ARRAY_BUFFER, GLintptr(picture.first_vertex) * GLintptr(sizeof(CanvasVertex)),
                    GLsizeiptr(count) * GLsizeiptr(sizeof(CanvasVertex)), picture.vertices.data());
    picture.unsent = false;
}

void CanvasBuffers::bind(int record_unit) {
    if (!record_buffer) {
        glGenBuffers(1, &record_buffer);
        glGenTextures(1, &record_texture);
    }
    glActiveTexture(GLenum(GL_TEXTURE0 + record_unit));
    glBindTexture(GL_TEXTURE_BUFFER, record_texture);
    if (changed_from < changed_to || records_sent < records.size()) {
        glBindBuffer(GL_TEXTURE_BUFFER, record_buffer);
        if (records_sent < records.size()) {
            records_sent = std::bit_ceil(std::max<size_t>(records.size(), 256));
            records.reserve(records_sent);
            glBufferData(GL_TEXTURE_BUFFER, GLsizeiptr(records_sent * sizeof(Record)), nullptr, GL_DYNAMIC_DRAW);
            glTexBuffer(GL_TEXTURE_BUFFER, GL_RGBA32F, record_buffer);
            changed_from = 0;
            changed_to = records.size();
        }
        glBufferSubData(GL_TEXTURE_BUFFER, GLintptr(changed_from * sizeof(Record)),
                        GLsizeiptr((changed_to - changed_from) * sizeof(Record)), &records[changed_from]);
        glBindBuffer(GL_TEXTURE_BUFFER, 0);
        changed_from = SIZE_MAX;
        changed_to = 0;
    }
    glBindBuffer(GL_ARRAY_BUFFER, vertex_buffer);
}

} // namespace engine

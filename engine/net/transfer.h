#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

// HTTP requests, all on one separate thread. Only plain data passes between it and the game.

namespace engine {

struct Transfer {
    // the request
    std::string url, body, agent;
    std::vector<std::string> headers;
    bool post = false;
    size_t longest_answer = SIZE_MAX; // bytes, after decompression
    int64_t timeout_ms = 0;           // 0: no time limit
    // Called on the main thread, but not after drop_transfer().
    std::function<void(const std::shared_ptr<Transfer> &)> done;

    // the progress
    std::atomic<int> status = 0; // HTTPClient::Status
    std::atomic<bool> dropped = false;

    // the answer; the main thread reads it in `done`
    int result = 0; // HTTPRequest::Result
    int code = 0;
    std::vector<std::string> answer_headers;
    std::string answer;
};

bool is_web_address(const std::string &url);
void start_transfer(const std::shared_ptr<Transfer> &transfer);
void drop_transfer(const std::shared_ptr<Transfer> &transfer); // returns at once; `done` is not called any more

} // namespace engine

#pragma once

#include "tests/engine/net/net_fixture.h"

#include <atomic>
#include <map>
#include <poll.h>

// The game's web service in a few lines: one answer a page, 404 for every other.
class WebStub {
    std::map<std::string, std::string> pages;
    RawSocket listener{SOCK_STREAM};
    std::atomic<bool> ending = false;
    std::thread thread;

    void serve(int client) const {
        std::string request;
        char bytes[4096];
        while (request.find("\r\n\r\n") == request.npos) {
            const ssize_t size = recv(client, bytes, sizeof bytes, 0);
            if (size <= 0) break;
            request.append(bytes, size_t(size));
        }
        const size_t start = request.find(' ') + 1;
        const auto page = pages.find(request.substr(start, request.find(' ', start) - start));
        const std::string body = page == pages.end() ? "" : page->second,
                          reply = std::string("HTTP/1.1 ") + (page == pages.end() ? "404 Not Found" : "200 OK") +
                                  "\r\nContent-Length: " + std::to_string(body.size()) +
                                  "\r\nConnection: close\r\n\r\n" + body;
        ::send(client, reply.data(), reply.size(), MSG_NOSIGNAL);
        close(client);
    }

public:
    explicit WebStub(const std::map<std::string, std::string> &pages) : pages(pages) {
        listen(listener.handle, 16);
        thread = std::thread([this] {
            while (!ending) {
                pollfd waiting{listener.handle, POLLIN, 0};
                if (::poll(&waiting, 1, 20) > 0) serve(accept(listener.handle, nullptr, nullptr));
            }
        });
    }
    ~WebStub() {
        ending = true;
        thread.join();
    }
    std::string address() const { return "http://127.0.0.1:" + std::to_string(listener.port); }
};

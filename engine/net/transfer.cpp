#include "engine/net/transfer.h"

#include "engine/core/main_thread.h"
#include "engine/core/service.h"

#include <godot_cpp/classes/http_request.hpp>

#include <curl/curl.h>

#include <mutex>
#include <thread>

namespace engine {

using godot::HTTPClient;
using godot::HTTPRequest;

namespace {

constexpr size_t LONGEST_ANSWER = 32 << 20;     // bytes, after decompression
constexpr size_t LONGEST_ANSWER_HEAD = 1 << 20; // bytes
constexpr long MOST_REDIRECTS = 8;

int result_of(CURLcode code) {
    switch (code) {
    case CURLE_OK: return HTTPRequest::RESULT_SUCCESS;
    case CURLE_PARTIAL_FILE: return HTTPRequest::RESULT_CHUNKED_BODY_SIZE_MISMATCH;
    case CURLE_COULDNT_CONNECT: return HTTPRequest::RESULT_CANT_CONNECT;
    case CURLE_COULDNT_RESOLVE_HOST: return HTTPRequest::RESULT_CANT_RESOLVE;
    case CURLE_SEND_ERROR:
    case CURLE_RECV_ERROR: return HTTPRequest::RESULT_CONNECTION_ERROR;
    case CURLE_SSL_CONNECT_ERROR:
    case CURLE_SSL_CIPHER:
    case CURLE_SSL_CACERT_BADFILE:
    case CURLE_SSL_ISSUER_ERROR:
    case CURLE_PEER_FAILED_VERIFICATION: return HTTPRequest::RESULT_TLS_HANDSHAKE_ERROR;
    case CURLE_GOT_NOTHING: return HTTPRequest::RESULT_NO_RESPONSE;
    case CURLE_BAD_CONTENT_ENCODING: return HTTPRequest::RESULT_BODY_DECOMPRESS_FAILED;
    case CURLE_TOO_MANY_REDIRECTS: return HTTPRequest::RESULT_REDIRECT_LIMIT_REACHED;
    case CURLE_OPERATION_TIMEDOUT: return HTTPRequest::RESULT_TIMEOUT;
    default: return HTTPRequest::RESULT_REQUEST_FAILED;
    }
}

// What the transfer thread needs for one running transfer.
struct Running {
    std::shared_ptr<Transfer> transfer;
    CURL *easy = nullptr;
    curl_slist *headers = nullptr;
    size_t head_size = 0;
    bool too_long = false;
    bool was_secure = false; // one of its requests went by https

    void add_header(const char *line) {
        if (curl_slist *longer = curl_slist_append(headers, line)) headers = longer;
    }
    ~Running() {
        if (easy) curl_easy_cleanup(easy);
        curl_slist_free_all(headers);
    }
};

size_t take_header(char *data, size_t, size_t size, void *user) {
    auto *running = static_cast<Running *>(user);
    Transfer &transfer = *running->transfer;
    transfer.status = HTTPClient::STATUS_BODY;
    if ((running->head_size += size) > LONGEST_ANSWER_HEAD) return 0;
    std::string line(data, size);
    while (!line.empty() && (line.back() == '\n' || line.back() == '\r')) line.pop_back();
    if (line.starts_with("HTTP/"))
        transfer.answer_headers.clear(); // earlier ones belonged to a redirect or an interim response
    else if (!line.empty())
        transfer.answer_headers.push_back(std::move(line));
    return size;
}

size_t take_body(char *data, size_t, size_t size, void *user) {
    auto *running = static_cast<Running *>(user);
    std::string &answer = running->transfer->answer;
    running->too_long = answer.size() + size > std::min(LONGEST_ANSWER, running->transfer->longest_answer);
    if (running->too_long) return 0;
    answer.append(data, size);
    return size;
}

// Called before each request, also after a redirect, which must not lead from https back to http.
int check_request(void *user, char *, char *, int, int) {
    auto *running = static_cast<Running *>(user);
    const char *scheme = nullptr;
    curl_easy_getinfo(running->easy, CURLINFO_SCHEME, &scheme);
    const bool is_secure = scheme && curl_strequal(scheme, "https");
    if (running->was_secure && !is_secure) return CURL_PREREQFUNC_ABORT;
    running->was_secure = is_secure;
    running->transfer->status = HTTPClient::STATUS_REQUESTING;
    return CURL_PREREQFUNC_OK;
}

bool set_up(Running &running) {
    Transfer &transfer = *running.transfer;
    CURL *easy = running.easy = curl_easy_init();
    if (!easy) return false;
    bool has_type = false;
    for (const std::string &header : transfer.headers) {
        running.add_header(header.c_str());
        has_type |= curl_strnequal(header.c_str(), "Content-Type:", 13);
    }
    if (transfer.post) {
        if (!has_type) running.add_header("Content-Type:"); // removes curl's default, which is the type for web forms
        running.add_header("Expect:");                      // sends the body at once, without asking first
        curl_easy_setopt(easy, CURLOPT_POST, 1L);
        curl_easy_setopt(easy, CURLOPT_POSTFIELDS, transfer.body.c_str());
        curl_easy_setopt(easy, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(transfer.body.size()));
    }
    curl_easy_setopt(easy, CURLOPT_URL, transfer.url.c_str());
    curl_easy_setopt(easy, CURLOPT_HTTPHEADER, running.headers);
    curl_easy_setopt(easy, CURLOPT_USERAGENT, transfer.agent.c_str());
    curl_easy_setopt(easy, CURLOPT_PRIVATE, &running);
    curl_easy_setopt(easy, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(easy, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(easy, CURLOPT_HTTP_VERSION, long(CURL_HTTP_VERSION_1_1)); // HTTP/2 makes header names lower-case
    curl_easy_setopt(easy, CURLOPT_FOLLOWLOCATION, 1L);
    curl_easy_setopt(easy, CURLOPT_MAXREDIRS, MOST_REDIRECTS);
    curl_easy_setopt(easy, CURLOPT_ACCEPT_ENCODING, ""); // every compression that curl can unpack
    curl_easy_setopt(easy, CURLOPT_PROXY, "");           // ignores the environment's proxy settings
    curl_easy_setopt(easy, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(easy, CURLOPT_QUICK_EXIT, 1L); // never waits for a name lookup that hangs
    curl_easy_setopt(easy, CURLOPT_TIMEOUT_MS, long(transfer.timeout_ms));
    curl_easy_setopt(easy, CURLOPT_HEADERFUNCTION, take_header);
    curl_easy_setopt(easy, CURLOPT_HEADERDATA, &running);
    curl_easy_setopt(easy, CURLOPT_WRITEFUNCTION, take_body);
    curl_easy_setopt(easy, CURLOPT_WRITEDATA, &running);
    curl_easy_setopt(
        easy, CURLOPT_SOCKOPTFUNCTION, +[](void *user, curl_socket_t, curlsocktype) {
            static_cast<Running *>(user)->transfer->status = HTTPClient::STATUS_CONNECTING;
            return int(CURL_SOCKOPT_OK);
        });
    curl_easy_setopt(easy, CURLOPT_SOCKOPTDATA, &running);
    curl_easy_setopt(easy, CURLOPT_PREREQFUNCTION, check_request);
    curl_easy_setopt(easy, CURLOPT_PREREQDATA, &running);
    return true;
}

class TransferThread {
    CURLM *multi = curl_multi_init();
    std::mutex mutex;
    std::vector<std::shared_ptr<Transfer>> fresh;
    bool ending = false;
    std::vector<std::unique_ptr<Running>> running; // used only by the thread
    std::thread thread{[this] { run(); }};         // declared last, because the thread uses the members above

    void finish(Running &one, CURLcode code) {
        Transfer &transfer = *one.transfer;
        transfer.result = one.too_long ? int(HTTPRequest::RESULT_BODY_SIZE_LIMIT_EXCEEDED) : result_of(code);
        if (transfer.result == HTTPRequest::RESULT_SUCCESS || one.too_long) {
            long status = 0;
            curl_easy_getinfo(one.easy, CURLINFO_RESPONSE_CODE, &status);
            transfer.code = int(status);
        }
        if (transfer.result != HTTPRequest::RESULT_SUCCESS) {
            transfer.answer_headers.clear();
            transfer.answer.clear();
        }
        post_to_main_thread([transfer = one.transfer] {
            if (!transfer->dropped) transfer->done(transfer);
        });
    }
    void remove(Running *one) {
        curl_multi_remove_handle(multi, one->easy);
        std::erase_if(running, [&](const auto &held) { return held.get() == one; });
    }
    bool take_orders() {
        std::vector<std::shared_ptr<Transfer>> orders;
        {
            std::lock_guard lock(mutex);
            if (ending) return false;
            orders.swap(fresh);
        }
        for (size_t i = running.size(); i-- > 0;)
            if (running[i]->transfer->dropped) remove(running[i].get());
        for (std::shared_ptr<Transfer> &order : orders) {
            if (order->dropped) continue;
            auto one = std::make_unique<Running>();
            one->transfer = std::move(order);
            if (set_up(*one) && curl_multi_add_handle(multi, one->easy) == CURLM_OK)
                running.push_back(std::move(one));
            else
                finish(*one, CURLE_FAILED_INIT);
        }
        return true;
    }
    void run() {
        while (take_orders()) {
            int busy, left;
            curl_multi_perform(multi, &busy);
            while (const CURLMsg *message = curl_multi_info_read(multi, &left)) {
                if (message->msg != CURLMSG_DONE) continue;
                const CURLcode code = message->data.result; // a copy: `message` is freed with the handle
                Running *one = nullptr;
                curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &one);
                finish(*one, code);
                remove(one);
            }
            curl_multi_poll(multi, nullptr, 0, 60000, nullptr); // wakes up for traffic, timeouts and wake()
        }
        while (!running.empty()) remove(running.back().get());
    }

public:
    void add(const std::shared_ptr<Transfer> &transfer) {
        {
            std::lock_guard lock(mutex);
            fresh.push_back(transfer);
        }
        wake();
    }
    void wake() { curl_multi_wakeup(multi); }
    ~TransferThread() {
        {
            std::lock_guard lock(mutex);
            ending = true;
        }
        wake();
        thread.join();
        curl_multi_cleanup(multi); // not on the thread, which may end before wake() has used `multi`
    }
};

std::unique_ptr<TransferThread> transfers;

} // namespace

bool is_web_address(const std::string &url) {
    for (char c : url)
        if (uint8_t(c) <= ' ' || c == 0x7F) return false;
    if (!curl_strnequal(url.c_str(), "http://", 7) && !curl_strnequal(url.c_str(), "https://", 8)) return false;
    CURLU *parts = curl_url();
    const bool good = parts && curl_url_set(parts, CURLUPART_URL, url.c_str(), 0) == CURLUE_OK;
    curl_url_cleanup(parts);
    return good;
}

void start_transfer(const std::shared_ptr<Transfer> &transfer) {
    if (!transfers) {
        [[maybe_unused]] static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
        transfers = std::make_unique<TransferThread>();
        on_stop([] { transfers.reset(); });
    }
    transfers->add(transfer);
}

void drop_transfer(const std::shared_ptr<Transfer> &transfer) {
    transfer->dropped = true;
    if (transfers) transfers->wake();
}

} // namespace engine

#include "Platform/PlatHttp.h"

#include <curl/curl.h>
#include <string.h>

#include <memory>
#include <mutex>

#include "Platform/PlatThread.h"

constexpr std::size_t MAX_ANSWER_BYTES = 1 << 20;

namespace {

struct Request {
    ~Request() {
        explicit_bzero(body.data(), body.size());
        explicit_bzero(answer.data(), answer.size());
        if (headers) curl_slist_free_all(headers);
        if (easy) curl_easy_cleanup(easy);
        if (multi) curl_multi_cleanup(multi);
    }

    std::string body, answer;
    curl_slist* headers = nullptr;
    CURL* easy = nullptr;
    CURLM* multi = nullptr;

    std::recursive_mutex lock;  // the procedure may close its request
    PlatHttpProc proc;          // null: nobody wants to know any more
    void* argument;
};

std::size_t OnData(char* data, std::size_t size, std::size_t count, void* argument) {
    std::string& answer = static_cast<Request*>(argument)->answer;
    const std::size_t bytes = size * count;
    if (bytes > answer.capacity() - answer.size()) return 0;  // it never grows, which would leave copies behind
    answer.append(data, bytes);
    return bytes;
}

bool IsWanted(Request& request) {
    const std::lock_guard lock(request.lock);
    return request.proc;
}

u32 Run(void* argument) {
    const std::unique_ptr<std::shared_ptr<Request>> own(static_cast<std::shared_ptr<Request>*>(argument));
    Request& request = **own;
    curl_multi_add_handle(request.multi, request.easy);
    int running = 1;
    while (running && IsWanted(request) && curl_multi_perform(request.multi, &running) == CURLM_OK)
        if (running) curl_multi_poll(request.multi, nullptr, 0, 1000, nullptr);
    long status = 0;
    int left;
    const CURLMsg* const message = curl_multi_info_read(request.multi, &left);
    if (message && message->data.result == CURLE_OK) curl_easy_getinfo(request.easy, CURLINFO_RESPONSE_CODE, &status);
    curl_multi_remove_handle(request.multi, request.easy);

    const std::lock_guard lock(request.lock);
    if (request.proc) request.proc(request.argument, static_cast<u32>(status), request.answer);
    return 0;
}

}  // namespace

struct PlatHttp {
    std::shared_ptr<Request> request;
};

PlatHttp* PlatHttpPost(const char* url, const char* contentType, std::string body, u32 timeoutMs, PlatHttpProc proc,
                       void* argument) {
    static const CURLcode started = curl_global_init(CURL_GLOBAL_DEFAULT);
    const auto request = std::make_shared<Request>();
    request->body.swap(body);
    request->answer.reserve(MAX_ANSWER_BYTES);
    request->proc = proc;
    request->argument = argument;
    request->headers = curl_slist_append(nullptr, (std::string("Content-Type: ") + contentType).c_str());
    request->easy = curl_easy_init();
    request->multi = curl_multi_init();
    CURL* const easy = request->easy;
    if (started != CURLE_OK || !request->headers || !easy || !request->multi) return nullptr;
    curl_easy_setopt(easy, CURLOPT_URL, url);
    curl_easy_setopt(easy, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(easy, CURLOPT_NOPROXY, "127.0.0.1");
    curl_easy_setopt(easy, CURLOPT_HTTPHEADER, request->headers);
    curl_easy_setopt(easy, CURLOPT_USERAGENT, "Qz");
    curl_easy_setopt(easy, CURLOPT_POSTFIELDS, request->body.data());
    curl_easy_setopt(easy, CURLOPT_POSTFIELDSIZE, static_cast<long>(request->body.size()));
    curl_easy_setopt(easy, CURLOPT_WRITEFUNCTION, OnData);
    curl_easy_setopt(easy, CURLOPT_WRITEDATA, request.get());
    curl_easy_setopt(easy, CURLOPT_TIMEOUT_MS, static_cast<long>(timeoutMs));
    curl_easy_setopt(easy, CURLOPT_NOSIGNAL, 1L);

    auto* const own = new std::shared_ptr(request);
    PlatThread* const thread = PlatThreadCreate(Run, own, "PlatHttp");
    if (!thread) {
        delete own;
        return nullptr;
    }
    PlatThreadResume(thread);
    PlatThreadClose(thread);
    return new PlatHttp{request};
}

void PlatHttpClose(PlatHttp* http) {
    {
        const std::lock_guard lock(http->request->lock);
        http->request->proc = nullptr;
    }
    curl_multi_wakeup(http->request->multi);
    delete http;
}

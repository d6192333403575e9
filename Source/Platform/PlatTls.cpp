#include "Platform/PlatTls.h"

#include <curl/curl.h>

#include <string>

#include "Platform/PlatTime.h"

constexpr u32 MOMENT_MS = 100;

struct PlatTls {
    CURL* easy;
    int tcp;
};

static CURL* Create(const char* host, u16 port, u32 timeoutMs) {
    static const CURLcode started = curl_global_init(CURL_GLOBAL_DEFAULT);
    CURL* const easy = started == CURLE_OK ? curl_easy_init() : nullptr;
    if (!easy) return nullptr;
    const std::string url = std::string("https://") + host + ':' + std::to_string(port);
    curl_easy_setopt(easy, CURLOPT_URL, url.c_str());
    curl_easy_setopt(easy, CURLOPT_CONNECT_ONLY, 1L);  // the rest isn't a request
    curl_easy_setopt(easy, CURLOPT_PROXY, "");
    curl_easy_setopt(easy, CURLOPT_TIMEOUT_MS, static_cast<long>(timeoutMs));
    curl_easy_setopt(easy, CURLOPT_NOSIGNAL, 1L);
    return easy;
}

static PlatTls* Shake(CURL* easy, CURLcode* result) {
    curl_socket_t tcp;
    *result = curl_easy_perform(easy);
    if (*result == CURLE_OK && curl_easy_getinfo(easy, CURLINFO_ACTIVESOCKET, &tcp) == CURLE_OK)
        return new PlatTls{easy, tcp};
    curl_easy_cleanup(easy);
    return nullptr;
}

PlatTls* PlatTlsConnect(const char* host, u16 port, u32 timeoutMs, bool* isImpostor) {
    CURLcode result = CURLE_OK;
    CURL* const easy = Create(host, port, timeoutMs);
    PlatTls* const tls = easy ? Shake(easy, &result) : nullptr;
    *isImpostor = result == CURLE_PEER_FAILED_VERIFICATION;
    return tls;
}

PlatTls* PlatTlsUpgrade(int tcp, const char* host, u32 timeoutMs) {
    constexpr u16 ANY_PORT = 443;
    CURL* const easy = Create(host, ANY_PORT, timeoutMs);
    if (!easy) {
        PlatTcpClose(tcp);
        return nullptr;
    }
    // One address, which is never called: the connection is there. Some versions of libcurl connect all the same, which
    // Linux answers with success, once, as PlatTcpConnect hasn't waited within connect itself.
    curl_slist* const address = curl_slist_append(nullptr, (std::string(host) + ":443:127.0.0.1").c_str());
    curl_easy_setopt(easy, CURLOPT_RESOLVE, address);
    curl_easy_setopt(easy, CURLOPT_OPENSOCKETDATA, &tcp);
    curl_easy_setopt(
        easy, CURLOPT_OPENSOCKETFUNCTION,
        +[](void* known, curlsocktype, curl_sockaddr*) -> curl_socket_t { return *static_cast<int*>(known); });
    curl_easy_setopt(
        easy, CURLOPT_SOCKOPTFUNCTION,
        +[](void*, curl_socket_t, curlsocktype) -> int { return CURL_SOCKOPT_ALREADY_CONNECTED; });
    CURLcode result;
    PlatTls* const tls = Shake(easy, &result);
    curl_slist_free_all(address);
    return tls;
}

void PlatTlsClose(PlatTls* tls) {
    curl_easy_cleanup(tls->easy);
    delete tls;
}

EPlatTcp PlatTlsSendAll(PlatTls* tls, std::span<const u8> data) {
    while (!data.empty()) {
        std::size_t sent = 0;
        const CURLcode result = curl_easy_send(tls->easy, data.data(), data.size(), &sent);
        if (result == CURLE_AGAIN)
            PlatSleep(10);
        else if (result != CURLE_OK)
            return PLAT_TCP_CLOSED;
        data = data.subspan(sent);
    }
    return PLAT_TCP_DONE;
}

EPlatTcp PlatTlsReceiveSome(PlatTls* tls, std::span<u8> buffer, u32* received) {
    std::size_t bytes = 0;
    const CURLcode result = curl_easy_recv(tls->easy, buffer.data(), buffer.size(), &bytes);
    *received = static_cast<u32>(bytes);
    if (result == CURLE_AGAIN) {
        PlatTcpWait(tls->tcp, MOMENT_MS);
        return PLAT_TCP_WOULD_BLOCK;
    }
    return result == CURLE_OK && bytes ? PLAT_TCP_DONE : PLAT_TCP_CLOSED;
}

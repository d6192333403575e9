#include "Platform/PlatTls.h"

#include <openssl/ssl.h>

#include "Platform/PlatOwned.h"
#include "Platform/PlatTime.h"

constexpr u32 MOMENT_MS = 100;

// The library speaks into memory and hears from there.
struct PlatTls {
    PlatTls(SSL* own, int connection) : ssl(own), tcp(connection) {
        SSL_set_bio(own, BIO_new(BIO_s_mem()), BIO_new(BIO_s_mem()));
    }
    ~PlatTls() { PlatTcpClose(tcp); }

    EPlatTcp Send() {
        char* data;
        const long bytes = BIO_get_mem_data(SSL_get_wbio(ssl.get()), &data);
        const EPlatTcp result = PlatTcpSendAll(tcp, {reinterpret_cast<u8*>(data), static_cast<std::size_t>(bytes)});
        (void)BIO_reset(SSL_get_wbio(ssl.get()));
        return result;
    }
    EPlatTcp Receive(u32 ms) {
        u8 buffer[4096];
        u32 bytes;
        if (!PlatTcpWait(tcp, ms)) return PLAT_TCP_WOULD_BLOCK;
        const EPlatTcp result = PlatTcpReceiveSome(tcp, buffer, &bytes);
        if (result == PLAT_TCP_DONE) BIO_write(SSL_get_rbio(ssl.get()), buffer, static_cast<int>(bytes));
        return result;
    }

    const TOwned<SSL, SSL_free> ssl;
    const int tcp;
};

static PlatTls* Create(int tcp, const char* host) {
    const TOwned<SSL_CTX, SSL_CTX_free> context(SSL_CTX_new(TLS_client_method()));
    SSL_CTX_set_default_verify_paths(context.get());
    SSL_CTX_set_verify(context.get(), SSL_VERIFY_PEER, nullptr);
    SSL* const ssl = SSL_new(context.get());
    SSL_set_tlsext_host_name(ssl, host);
    SSL_set1_host(ssl, host);
    return new PlatTls(ssl, tcp);
}

PlatTls* PlatTlsStart(int tcp, const char* host, u32 timeoutMs, bool* isImpostor) {
    PlatTls* const tls = Create(tcp, host);
    const u32 start = PlatTimeMs();
    for (;;) {
        const int result = SSL_connect(tls->ssl.get());
        const bool isSent = tls->Send() == PLAT_TCP_DONE;
        if (result == 1 && isSent) return tls;
        const u32 passed = PlatTimeMs() - start;
        if (SSL_get_error(tls->ssl.get(), result) != SSL_ERROR_WANT_READ || !isSent || passed >= timeoutMs ||
            tls->Receive(timeoutMs - passed) != PLAT_TCP_DONE)
            break;
    }
    *isImpostor = SSL_get_verify_result(tls->ssl.get()) != X509_V_OK;
    PlatTlsClose(tls);
    return nullptr;
}

void PlatTlsClose(PlatTls* tls) {
    delete tls;
}

EPlatTcp PlatTlsSendAll(PlatTls* tls, std::span<const u8> data) {
    if (!data.empty() && SSL_write(tls->ssl.get(), data.data(), static_cast<int>(data.size())) <= 0)
        return PLAT_TCP_CLOSED;
    return tls->Send();
}

EPlatTcp PlatTlsReceiveSome(PlatTls* tls, std::span<u8> buffer, u32* received) {
    for (*received = 0;;) {
        const int bytes = SSL_read(tls->ssl.get(), buffer.data(), static_cast<int>(buffer.size()));
        if (bytes > 0) {
            *received = static_cast<u32>(bytes);
            return PLAT_TCP_DONE;
        }
        if (SSL_get_error(tls->ssl.get(), bytes) != SSL_ERROR_WANT_READ) return PLAT_TCP_CLOSED;
        const EPlatTcp result = tls->Receive(MOMENT_MS);
        if (result != PLAT_TCP_DONE) return result;
    }
}

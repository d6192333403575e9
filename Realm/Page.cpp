/*
 * Waits for the blank line that ends a browser's request, then answers with the page, whatever was
 * asked.
 */
#include "Realm/Page.h"

#include <string_view>

constexpr std::size_t MAX_QUESTION_BYTES = 8 << 10;

std::size_t CPageSession::Receive(std::span<const u8> bytes) {
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    if (m_isOver || text.size() > MAX_QUESTION_BYTES) return SESSION_END;
    // Nothing is taken before the end is there, and it has to be the end of what has come so far.
    if (!text.ends_with("\r\n\r\n")) return 0;
    m_answer = "HTTP/1.1 200 OK\r\nContent-Type: text/html; charset=utf-8\r\nConnection: close\r\nContent-Length: " +
               std::to_string(m_page.size()) + "\r\n\r\n";
    m_answer.append(m_page.begin(), m_page.end());
    m_isOver = true;
    return bytes.size();
}

void CPageSession::Send(TArray<u8>* out) {
    out->Append(reinterpret_cast<const u8*>(m_answer.data()), static_cast<u32>(m_answer.size()));
    m_answer.clear();
}

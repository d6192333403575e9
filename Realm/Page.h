#pragma once
#include <string>
#include <vector>

#include "Realm/Server.h"

// Answers a browser with a page, the same for every address.

constexpr u8 CONNECT_PAGE = 'G';  // of "GET"

class CPageSession : public CSession {
public:
    explicit CPageSession(const std::vector<u8>& page) : m_page(page) {}
    std::size_t Receive(std::span<const u8> bytes) override;
    void Send(TArray<u8>* out) override;
    bool IsOver() const override { return m_isOver; }

private:
    const std::vector<u8>& m_page;
    std::string m_answer;
    bool m_isOver = false;
};

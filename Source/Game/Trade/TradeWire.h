#pragma once
#include "Net/Msg/MsgField.h"

// The trade between two players. Each command of a client is answered by one TradeMsgResult; items and gold of the
// other's offer come when he has submitted it, the gold last. The records of his items come before them.

// ==== From the server ====

struct TradeMsgRequest {  // somebody wants to trade: the client answers with TradeCmdAgree
    static constexpr MsgField FIELDS[] = {368, MSG_U16};
    u32 id = FIELDS[0];
    u32 partnerNumber;  // his player number
};
struct TradeMsgStarted {
    static constexpr MsgField FIELDS[] = {369, MSG_U16};
    u32 id = FIELDS[0];
    u32 partnerNumber;
};
struct TradeMsgResult {
    static constexpr MsgField FIELDS[] = {370, MSG_U8};
    u32 id = FIELDS[0];
    u32 isDone;  // 0: refused
};
struct TradeMsgItem {
    static constexpr MsgField FIELDS[] = {371, MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    u32 itemId;
    u32 count;
};
struct TradeMsgGold {
    static constexpr MsgField FIELDS[] = {372, MSG_U32};
    u32 id = FIELDS[0];
    u32 gold;
};
struct TradeMsgAccepted {  // by the partner
    static constexpr MsgField FIELDS[] = {373};
    u32 id = FIELDS[0];
};
struct TradeMsgWithdrawn {  // the partner's offer
    static constexpr MsgField FIELDS[] = {374, MSG_U8};
    u32 id = FIELDS[0];
    u32 mustAcceptAgain;
};
struct TradeMsgOfferCount {  // how many items the partner has laid out so far
    static constexpr MsgField FIELDS[] = {375, MSG_U8};
    u32 id = FIELDS[0];
    u32 count;
};
enum ETradeEnd : u32 { TRADE_COMPLETE = 1, TRADE_CLOSED = 2, TRADE_LOCKED = 3 };
struct TradeMsgStatus {
    static constexpr MsgField FIELDS[] = {376, MSG_U8};
    u32 id = FIELDS[0];
    u32 status;  // ETradeEnd
};

// ==== To the server ====

struct TradeCmdAgree {
    static constexpr MsgField FIELDS[] = {0, MSG_U16};
    u32 id = FIELDS[0];
    u32 partnerNumber;
};
struct TradeCmdCancel {
    static constexpr MsgField FIELDS[] = {1};
    u32 id = FIELDS[0];
};
struct TradeCmdAddItem {
    static constexpr MsgField FIELDS[] = {2, MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    u32 itemId;
    u32 count;
};
struct TradeCmdSubmit {
    static constexpr MsgField FIELDS[] = {3, MSG_U32};
    u32 id = FIELDS[0];
    u32 gold;
};
struct TradeCmdUnaccept {
    static constexpr MsgField FIELDS[] = {4};
    u32 id = FIELDS[0];
};
struct TradeCmdRemoveItem {
    static constexpr MsgField FIELDS[] = {5, MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    u32 itemId;
    u32 count;
};
struct TradeCmdRevoke {
    static constexpr MsgField FIELDS[] = {6};
    u32 id = FIELDS[0];
};
struct TradeCmdAccept {
    static constexpr MsgField FIELDS[] = {7};
    u32 id = FIELDS[0];
};

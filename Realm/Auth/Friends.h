#pragma once

class CAuthSession;
class CRealm;
struct Account;

void FriendsSayAll(CAuthSession& session);                      // after the login
void FriendsTellStatus(CRealm& realm, const Account& account);  // to those who have it on their lists

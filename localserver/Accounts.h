#pragma once

#include "localserver/World.h"

namespace localserver {

// Opens the accounts of the table that are not there yet, so that a new row reaches an old state file too.
void OpenAccounts(World& world);

// A new account that begins like a row of the table, which is named by its phone number.
Player& OpenAccount(World& world, const std::string& phone, const Row& start);

}  // namespace localserver

// The user's buses on other machines, through ssh. The login is by key, since ssh can't ask for a password.
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "com/result.h"
#include "combus/connection.h"
#include "combus/openedfile.h"

namespace combus {

class machines {
  public:
    // Connects to the user's bus on the machine. E_ACCESSDENIED when the machine refuses the login, or has
    // another host key than before; RPC_E_SERVER_UNAVAILABLE when it can't be reached, or has no bus.
    [[nodiscard]] HRESULT reach(const std::string& server, std::shared_ptr<connection>& bus);
    // Looks for a file on the machine. MK_E_CANTOPENFILE when it isn't there, RPC_E_CALL_CANCELED when the
    // thread's message filter has given up, else the errors of `reach`.
    [[nodiscard]] static HRESULT find_file(const std::string& server, const std::string& file,
                                           found_file& found);

  private:
    std::mutex lock_;
    std::map<std::string, std::shared_ptr<connection>> reached_;
};

}  // namespace combus

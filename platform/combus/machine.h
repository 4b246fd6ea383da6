// The user's buses on other machines, through ssh: by key, since nobody is there to be asked for a password.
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
    // Waits for the machine. E_ACCESSDENIED when it refuses the login, or isn't the one that it was before;
    // RPC_E_SERVER_UNAVAILABLE when it can't be reached, or has no bus.
    [[nodiscard]] HRESULT reach(const std::string& server, std::shared_ptr<connection>& bus);
    // A file over there. Fails as above, with MK_E_CANTOPENFILE when it isn't there.
    [[nodiscard]] static HRESULT find_file(const std::string& server, const std::string& file,
                                           found_file& found);

  private:
    std::mutex lock_;
    std::map<std::string, std::shared_ptr<connection>> reached_;
};

}  // namespace combus

#include "errorpolicy.h"

#include <algorithm>
#include <cstdlib>

#include "log.h"
#include "objmgr/serverhost.h"
#include "shr/textview.h"
#include "sql/transactions.h"
#include "win/utf8.h"

namespace appserver {

namespace {

template <std::size_t count>
std::size_t place_of(const char* variable, const char16_t* const (&words)[count]) {
    const char* const value = std::getenv(variable);
    const std::u16string text = win::from_utf8(value ? value : "");
    return std::ranges::find_if(words, [&](const char16_t* each) { return shr::same_name(each, text); }) -
           words;
}

}  // namespace

void answer_error(COB_THIS* session) {
    static constexpr const char16_t* no[] = {u"false", u"no", u"n"};
    static const bool gives_up = place_of("OVRollbackOnRTError", no) == std::size(no);
    if (!gives_up) return;
    server_host::record& host = server_host::of_hosted(session);
    if (host.is_in_transaction)
        host.is_aborted = true;
    else
        sql::end_all(session, sql::ending::rollback);
}

void answer_fault() {
    static constexpr const char16_t* words[] = {u"continue", u"restart"};
    static const std::size_t wanted = place_of("OVOnFatalError", words);
    static constexpr struct {
        const char16_t* told;
        int exit_code;  // for a program that starts the server anew
    } answers[] = {{u"Transaction Rollbacked.", 0}, {u"Mirrel Restarted.", 2}, {u"Mirrel Terminated.", 0}};
    log_line(std::u16string(u"Fatal Error Occurs in OV Component, ") + answers[wanted].told);
    if (wanted != 0) std::_Exit(answers[wanted].exit_code);
}

}  // namespace appserver

// Messages between windows in a conversation, also across programs.
//
// One window serves a topic of an application, the other one, its client, asks. Both may belong to one
// session, to two, or to two programs of the same user. A window of another program has a number here, below
// those of real windows. Messages to it go through a pipe, and its program posts them to the window. Programs
// that serve topics listen at pipes. The first conversation opens a link, which lasts as long as both
// programs. When one ends, the partners of its windows get a farewell.
#pragma once

#include <chrono>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "win/dde.h"
#include "win/message.h"
#include "win/socket.h"
#include "win/window.h"

namespace conversations {

// The second parameter of a conversation's message points to this. The first is the partner.
struct saying {
    std::u16string item;         // the application in WM_DDE_INITIATE
    std::u16string text;         // the data, the command, or the topic
    std::uint32_t question = 0;  // number of the question, if an answer is awaited
    // When the asking script gives up, on the machine's steady clock.
    std::chrono::milliseconds until = std::chrono::milliseconds::max();
    std::uint32_t answers = 0;  // the question that this is the answer to
    bool agrees = false;        // in an answer: whether the partner agrees
    bool is_known = false;      // in an answer to WM_DDE_INITIATE: the conversation exists already
    bool as_client = false, as_server = false;  // in WM_DDE_TERMINATE: the roles that the sender gives up
};

// Returns false when the partner has gone.
bool post(HWND to, HWND from, std::uint32_t message, saying said);
bool is_there(HWND partner);
// While this exists, the number of another program's window stays valid, even if that program ends a
// conversation of its own before it answers.
class kept_partner {
  public:
    explicit kept_partner(HWND partner);
    ~kept_partner();
    kept_partner(const kept_partner&) = delete;
    kept_partner& operator=(const kept_partner&) = delete;

  private:
    const std::uint32_t number_;
    std::shared_ptr<void> waiting_;
};

// Lets clients find the topic that a window serves. A window can serve only one.
void offer(HWND window, const std::u16string& application, const std::u16string& topic);
void withdraw(HWND window);
// Returns a window of this process that serves the topic, or null. Those of the calling thread come first.
HWND find_offer(const std::u16string& application, const std::u16string& topic);
// Returns the programs that serve topics, the oldest first. WM_DDE_INITIATE can be posted to them.
std::vector<HWND> other_programs();

// Delivers the messages of another program until the pipe ends.
void listen_to(std::unique_ptr<win::stream> pipe);

}  // namespace conversations

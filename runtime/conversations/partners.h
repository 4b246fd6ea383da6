// What windows in a conversation say to each other, and how it gets there.
//
// One window serves a topic of an application, the other one asks. Both may belong to one session, to two, or
// to two programs of the same user. A window of another program has a number here below those of all windows:
// whatever is posted there travels through a pipe and is posted to the window by its program. The programs
// that serve something listen at pipes of their own; the first conversation with one opens a link to it,
// which lasts as long as both programs do. When one of them ends, its windows take leave of their partners.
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

// What the second parameter of a conversation's message leads to. The first is the partner.
struct saying {
    std::u16string item;         // of WM_DDE_INITIATE: the application
    std::u16string text;         // the data, the command, or the topic
    std::uint32_t question = 0;  // somebody waits for an answer with this number
    // When that somebody gives up, on the machine's steady clock.
    std::chrono::milliseconds until = std::chrono::milliseconds::max();
    std::uint32_t answers = 0;  // the question that this is the answer to
    bool agrees = false;        // of an answer
    bool is_known = false;      // the answer to WM_DDE_INITIATE: the two talk about this already
    bool as_client = false, as_server = false;  // of WM_DDE_TERMINATE: what the partner ceases to be
};

// False when the partner has gone.
bool post(HWND to, HWND from, std::uint32_t message, saying said);
bool is_there(HWND partner);
// One of another program is known for that scope, unless the program ends: it may close a conversation of its
// own before it answers.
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

// Others find what a window serves from here on. Only one topic for each window.
void offer(HWND window, const std::u16string& application, const std::u16string& topic);
void withdraw(HWND window);
// A window of this process that serves the topic, or null. Those of the calling thread come first.
HWND find_offer(const std::u16string& application, const std::u16string& topic);
// Those that serve anything, the oldest first. WM_DDE_INITIATE may be posted to them as to windows.
std::vector<HWND> other_programs();

// Takes what another program says until the pipe ends.
void listen_to(std::unique_ptr<win::stream> pipe);

}  // namespace conversations

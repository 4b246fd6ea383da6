// The server's end of a conversation. It makes a session for its client, with its own application object,
// global variables and thread, and ends it when the client has gone.
//
// The application's event "connectionbegin" decides what the client may do; without a script, every client is
// served. No request that the client sends before that decision runs. The event "connectionend" runs once,
// for clients that were served, after all their requests.
#pragma once

#include "clientinfo.h"
#include "conversation.h"
#include "distrib/servedobjects.h"
#include "peersession.h"

namespace distrib {

class web_request;

enum class privilege : std::uint8_t { none, connect, administrator };

class server_end final : public conversation {
  public:
    using conversation::conversation;
    ~server_end() override;

    void shut_down() override;
    bool has_begun() const override { return has_begun_; }

  private:
    failure serve_kind(request_kind kind, const message_pointer& request, message_reader& body) override;
    void end_after_loss() override;

    // Makes the client's session and has it run `work` first.
    failure begin_session(std::function<void(COB_THIS* session)> work);
    failure create_session(std::uint32_t sequence, message_reader& body);
    failure run_web_request(std::uint32_t sequence, message_reader& body);
    void serve_gateway(COB_THIS* session, web_request& request);
    failure create_instance(const message_pointer& request, message_reader& body);
    failure tell_connections(std::uint32_t sequence, message_reader& body);
    failure stop_connection(std::uint32_t sequence, message_reader& body);
    failure stop_server(std::uint32_t sequence);
    client_info info();

    // These two run on the session's thread.
    void begin(COB_THIS* session, std::uint32_t sequence, std::uint32_t client_session);
    void make_instance(COB_THIS* session, std::uint32_t sequence, const std::u16string& class_name);
    // Fires an event of the application with texts_. Changes `result` only when the event has a script.
    failure fire(COB_THIS* session, std::uint16_t event, std::uint16_t& result);

    enum class reason { client_leaves, client_is_lost, server_ends };
    void end_later(reason why, std::uint32_t sequence = 0, const std::optional<std::u16string>& call_id = {});
    void end(COB_THIS* session, reason why, std::uint32_t sequence);
    void let_go();

    // The client's session, with a thread of its own. The first member, since it must be released last.
    slots::counted<OB_ILOCAL_SESSION> own_session_;
    slots::counted<peer_session> client_;
    connect_texts texts_;
    std::atomic<privilege> privilege_{privilege::none};
    std::atomic<bool> is_ending_{false};
    std::atomic<bool> has_begun_{false};
    std::atomic<bool> serves_gateway_{false};

    std::mutex info_lock_;
    client_info info_;
};

}  // namespace distrib

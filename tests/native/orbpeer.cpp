// A CORBA program without our runtime: made by the ORB's own compiler from orbpeer.idl.
//     orbpeer serve [-ORB...]         prints its address, and serves until its input ends
//     orbpeer call ADDRESS [-ORB...]  calls the object there in all ways, and prints what was wrong
//     orbpeer note ADDRESS [-ORB...]  prints the note there or the failure, notes "plain", and prints again
#include <omniORB4/CORBA.h>
#include <omniORB4/sslContext.h>  // without it the ORB has no SSL
#include <unistd.h>

#include <cstdint>
#include <iostream>
#include <limits>
#include <mutex>
#include <string>

#include "orbpeer.hh"

namespace {

class served_card : public POA_shop::card {
  public:
    char* title() override { return CORBA::string_dup("Menü"); }
    void numbers(CORBA::Short&, CORBA::UShort&, CORBA::Long&, CORBA::ULong&, CORBA::LongLong&, CORBA::Float&,
                 CORBA::Double&) override {}
    void others(CORBA::Boolean&, CORBA::Octet&, CORBA::Char&, char*&, shop::bytes&) override {}
    shop::positions* reversed(const shop::positions& all, CORBA::Long& count) override {
        count = static_cast<CORBA::Long>(all.length());
        shop::positions_var result = new shop::positions;
        result->length(all.length());
        for (CORBA::ULong i = 0; i < all.length(); ++i) result[i] = all[all.length() - 1 - i];
        return result._retn();
    }
    shop::card_ptr same(shop::card_ptr other) override { return shop::card::_duplicate(other); }
    void refuse(const char* reason) override { throw shop::refused(reason, 17); }
    void fail() override { throw CORBA::NO_PERMISSION(); }
    void wait(CORBA::Long milliseconds) override { usleep(static_cast<useconds_t>(milliseconds) * 1000); }
    void note(const char* text) override {
        const std::scoped_lock lock(mutex_);
        noted_ = text;
    }
    char* noted() override {
        const std::scoped_lock lock(mutex_);
        return CORBA::string_dup(noted_.c_str());
    }

  private:
    std::mutex mutex_;
    std::string noted_;
};

int serve(CORBA::ORB_ptr orb) {
    const CORBA::Object_var found = orb->resolve_initial_references("RootPOA");
    const PortableServer::POA_var adapter = PortableServer::POA::_narrow(found);
    PortableServer::POAManager_var(adapter->the_POAManager())->activate();
    const PortableServer::Servant_var<served_card> made = new served_card;
    const shop::card_var card = made->_this();
    std::cout << CORBA::String_var(orb->object_to_string(card)) << std::endl;
    for (char ignored; read(STDIN_FILENO, &ignored, 1) > 0;) {
    }
    return 0;
}

void check(bool is_right, const char* what) {
    if (!is_right) std::cout << "wrong: " << what << std::endl;
}

template <typename Exception, typename Action>
void check_throws(const char* what, const Action& action) {
    try {
        action();
        check(false, what);
    } catch (const Exception&) {
    }
}

void check_values(shop::card_ptr card) {
    CORBA::Short a = INT16_MIN;
    CORBA::UShort b = UINT16_MAX;
    CORBA::Long c = INT32_MIN;
    CORBA::ULong d = UINT32_MAX;
    CORBA::LongLong e = INT64_MIN;
    CORBA::Float f = std::numeric_limits<float>::denorm_min();
    CORBA::Double g = std::numeric_limits<double>::max();
    card->numbers(a, b, c, d, e, f, g);
    check(a == INT16_MIN && b == UINT16_MAX && c == INT32_MIN && d == UINT32_MAX && e == INT64_MIN &&
              f == std::numeric_limits<float>::denorm_min() && g == std::numeric_limits<double>::max(),
          "numbers");
    CORBA::Boolean yes = true;
    CORBA::Octet octet = 255;
    CORBA::Char letter = 'z';
    CORBA::String_var text = CORBA::string_dup("Käse 5 €");
    shop::bytes bytes;
    bytes.length(2'000'000);
    for (CORBA::ULong i = 0; i < bytes.length(); ++i) bytes[i] = static_cast<CORBA::Octet>(i * 7);
    const shop::bytes sent = bytes;
    card->others(yes, octet, letter, text.inout(), bytes);
    check(yes && octet == 255 && letter == 'z' && std::string(text) == "Käse 5 €", "others");
    check(bytes.length() == sent.length() &&
              std::equal(sent.get_buffer(), sent.get_buffer() + sent.length(), bytes.get_buffer()),
          "bytes");
    // Some of these end where a fragment of the message does.
    for (CORBA::ULong length = 8000; length < 8200; ++length) {
        bytes.length(length);
        card->others(yes, octet, letter, text.inout(), bytes);
        check(bytes.length() == length, "bytes in fragments");
    }
}

int call(CORBA::ORB_ptr orb, const char* address) {
    const CORBA::Object_var found = orb->string_to_object(address);
    const shop::card_var card = shop::card::_narrow(found);
    check(!CORBA::is_nil(card), "narrow");
    if (CORBA::is_nil(card)) return 1;
    check(std::string(CORBA::String_var(card->title())) == "Menü", "title");
    check_values(card);
    const shop::card_var same = card->same(card);
    check(same->_is_equivalent(card), "same");
    try {
        card->refuse("zu spät");
        check(false, "refuse");
    } catch (const shop::refused& error) {
        check(std::string(error.reason) == "zu spät" && error.number == 17, "members of refused");
    }
    check_throws<CORBA::NO_PERMISSION>("fail", [&] { card->fail(); });
    card->note("one way");
    for (int i = 0; i < 6000 && std::string(CORBA::String_var(card->noted())) != "one way"; ++i)
        usleep(10'000);
    check(std::string(CORBA::String_var(card->noted())) == "one way", "note");
    std::cout << "done" << std::endl;
    return 0;
}

int print_notes(CORBA::ORB_ptr orb, const char* address) {
    const CORBA::Object_var found = orb->string_to_object(address);
    const shop::card_var card = shop::card::_narrow(found);
    const auto noted = [&]() -> std::string {
        try {
            return CORBA::String_var(card->noted()).in();
        } catch (const CORBA::SystemException& error) {
            return error._name();
        }
    };
    const std::string first = noted();
    std::cout << first << std::endl;
    card->note("plain");
    for (int i = 0; i < 6000 && noted() == first; ++i) usleep(10'000);
    std::cout << noted() << std::endl;
    return 0;
}

}  // namespace

int main(int count, char** arguments) {
    try {
        const CORBA::ORB_var orb = CORBA::ORB_init(count, arguments);
        if (count < 3) return serve(orb);
        return (arguments[1] == std::string("note") ? print_notes : call)(orb, arguments[2]);
    } catch (const CORBA::Exception& error) {
        std::cout << "ended by " << error._name() << std::endl;
        return 1;
    }
}

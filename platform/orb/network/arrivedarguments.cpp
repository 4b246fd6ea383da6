#include "orb/network/arrivedarguments.h"

#include <omniORB4/internal/giopStream.h>

#include <algorithm>

#include "orb/network/failures.h"

namespace orb {

namespace {

constexpr unsigned long patience = 30;  // seconds for the next piece

// Tells how many bytes of a message the ORB has already, which only its protected members know.
struct buffer_of : cdrStream {
    static std::size_t size(cdrStream& message) {
        return static_cast<const char*>(message.*&buffer_of::pd_inb_end) -
               static_cast<const char*>(message.*&buffer_of::pd_inb_mkr);
    }
};

// Waits for more bytes. Returns false at the end of the message. Its last fragment may have no bytes, which
// the ORB reports as an error.
bool wait_for_more(omni::giopStream& message) {
    if (!message.checkInputOverrun(1, 1)) return false;
    unsigned long seconds, nanoseconds;
    omni_thread::get_time(&seconds, &nanoseconds, patience);
    message.setDeadline(omni_time_t(seconds, nanoseconds));
    try {
        message.fetchInputData(omni::ALIGN_1, 1);
    } catch (const CORBA::MARSHAL&) {
        if (message.checkInputOverrun(1, 1)) throw;
        return false;
    }
    return true;
}

}  // namespace

void arrived_arguments::make_room(std::size_t size) {
    constexpr std::size_t least = 1 << 14;
    if (size <= room_) return;
    const std::size_t room = std::max({size, 2 * room_, least});
    auto* const grown = static_cast<char*>(std::realloc(bytes_.get(), room));
    if (!grown) raise(failure::no_memory, false);
    static_cast<void>(bytes_.release());
    bytes_.reset(grown);
    room_ = room;
}

// The copy begins at the same place between two multiples of 8, as the alignment of values wants it.
arrived_arguments::arrived_arguments(cdrStream& message, std::size_t most) : message_(&message) {
    omni::giopStream* const from = omni::giopStream::downcast(&message);
    if (!from) return;  // a call within the process
    std::size_t count = buffer_of::size(message);
    if (count <= most && !message.checkInputOverrun(1, static_cast<CORBA::ULong>(count) + 1)) return;
    const std::size_t before = message.currentInputPtr() % 8;
    std::size_t size = before;
    do {
        count = buffer_of::size(message);
        if (size + count > most) raise(failure::marshal, false);
        make_room(size + count);
        message.get_octet_array(reinterpret_cast<CORBA::Octet*>(bytes_.get() + size),
                                static_cast<int>(count));
        size += count;
    } while (wait_for_more(*from));
    from->clearDeadline();
    copy_.emplace(bytes_.get(), size);
    // The flag tells whether the lowest byte comes first, as it does on this machine.
    copy_->setByteSwapFlag(!message.unmarshal_byte_swap());
    copy_->TCS_C(message.TCS_C());
    copy_->TCS_W(message.TCS_W());
    copy_->skipInput(static_cast<CORBA::ULong>(before));
    message_ = &*copy_;
}

void arrived_arguments::skip_rest() {
    if (const std::size_t rest = buffer_of::size(*message_))
        message_->skipInput(static_cast<CORBA::ULong>(rest));
}

}  // namespace orb

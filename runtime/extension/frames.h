// What a session keeps for extensions while they work.
//
// Every call of a native method has references that it asked for, and frames, one in another, which own what
// is made in them. All end with the call at the latest. Objects are held from places that count as external,
// so a collection finds them by itself; only what owned values lead to must be marked.
#pragma once

#include <deque>
#include <list>
#include <unordered_map>

#include "value.h"

namespace extension {

// Objects that are kept, each until it is removed as often as it was added.
class references {
  public:
    explicit references(COB_THIS* session) : session_(session) {}
    references(const references&) = delete;
    ~references();

    void add(OB_OBJECT* object);
    void remove(OB_OBJECT* object);

  private:
    struct reference {
        OB_OBJECT* object = nullptr;  // the place that holds it; null again when it was destroyed
        std::uint32_t count = 0;
    };

    COB_THIS* session_;
    std::unordered_map<const OB_OBJECT*, reference> kept_;
};

class frame {
  public:
    explicit frame(COB_THIS* session) : session_(session) {}
    frame(const frame&) = delete;
    ~frame();

    void hold(OB_OBJECT* object);
    // Takes over what the record owns. The copy stays at its address.
    value_record* own(const value_record& value) { return &values_.emplace_back(value); }
    // Shows a place that somebody else owns.
    IOV_Value* show(const place& of, const bool& texts_are_wide) {
        return &shown_.emplace_back(of, texts_are_wide);
    }
    void mark();

  private:
    COB_THIS* session_;
    std::deque<OB_OBJECT*> objects_;
    std::deque<value_record> values_;
    std::deque<value> shown_;
};

class native_call {
  public:
    explicit native_call(COB_THIS* session) : local(session), session_(session) {
        frames_.emplace_back(session);
    }

    // Null when the extension has popped more frames than it has pushed.
    frame* innermost() { return frames_.empty() ? nullptr : &frames_.back(); }
    void push_frame();
    // What waits for the outermost level, such as reporting an exception, is done when that is reached.
    void pop_frame();
    // Ends what the innermost frame has; the frame stays.
    void renew_frame();
    void mark();

    references local;

  private:
    void end_innermost();

    COB_THIS* session_;
    std::list<frame> frames_;
};

}  // namespace extension

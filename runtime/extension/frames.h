// What a session keeps for extensions while they work.
//
// Every call of a native method has references that it asked for, and frames, one in another, which own what
// is made in them. All end with the call at the latest. Objects are held from places that count as external,
// so a collection finds them by itself; only what owned values lead to must be marked.
#pragma once

#include <list>
#include <unordered_map>

#include "value.h"

struct ob_native_class;

namespace extension {

// Objects that are kept, each until it is removed as often as it was added.
class references {
  public:
    explicit references(COB_THIS* session) : session_(session) {}
    references(const references&) = delete;
    ~references() { clear(); }

    void add(OB_OBJECT* object);
    void remove(OB_OBJECT* object);
    bool is_empty() const { return kept_.empty(); }
    void clear();

  private:
    struct reference {
        OB_OBJECT* object = nullptr;  // the place that holds it; null again when it was destroyed
        std::uint32_t count = 0;
    };

    COB_THIS* session_;
    std::unordered_map<const OB_OBJECT*, reference> kept_;
};

// A value that lies in no variable, as extensions see it. It owns what it holds.
class owned_value {
  public:
    // The group is the one that the value's type id belongs to.
    owned_value(COB_THIS* session, const value_record& begins, std::uint16_t group_id, const bool& is_wide)
        : record(begins), shown({session, &record, group_id}, is_wide), session_(session) {}
    owned_value(const owned_value&) = delete;
    ~owned_value() { clear(); }

    void clear();
    void mark();

    value_record record;
    value shown;

  private:
    COB_THIS* session_;
};

class frame {
  public:
    explicit frame(COB_THIS* session) : session_(session) {}
    frame(const frame&) = delete;
    ~frame() { clear(); }

    void hold(OB_OBJECT* object);
    // Takes over what the record owns. The copy stays at its address.
    value_record* own(const value_record& value) { return &values_.emplace_back(value); }
    // Shows a place that the frame does not own.
    IOV_Value* show(const place& of, const bool& texts_are_wide) {
        return &shown_.emplace_back(of, texts_are_wide);
    }
    bool is_empty() const { return objects_.empty() && values_.empty() && shown_.empty(); }
    void clear();
    void mark();

  private:
    COB_THIS* session_;
    std::list<OB_OBJECT*> objects_;
    std::list<value_record> values_;
    std::list<value> shown_;
};

class native_call {
  public:
    explicit native_call(COB_THIS* session) : local(session), session_(session), outermost_(session) {}

    // Null when the extension has popped more frames than it has pushed.
    frame* innermost() {
        if (!frames_.empty()) return &frames_.back();
        return has_outermost_ ? &outermost_ : nullptr;
    }
    void push_frame();
    // Also leaves a nesting level. Waiting work, such as reporting exceptions, is done at the outermost one.
    void pop_frame();
    // Ends what the innermost frame has; the frame stays.
    void renew_frame();
    // Whether the call is as at the beginning. clear() ends all that it has.
    bool is_empty() const {
        return has_outermost_ && frames_.empty() && outermost_.is_empty() && local.is_empty();
    }
    void clear();
    void mark();

    references local;
    // Of a method that runs: the place of its result, and the extension object, which lasts as long as its
    // outermost call, even when a script destroys its object meanwhile.
    owned_value* result = nullptr;
    void* extension = nullptr;
    const ob_native_class* ended_as = nullptr;  // the class of an extension object that ends with the call
    ob_group* group = nullptr;                  // that declares the method

  private:
    void end_innermost();

    COB_THIS* session_;
    // Most calls need no other frame.
    frame outermost_;
    bool has_outermost_ = true;
    std::list<frame> frames_;
};

}  // namespace extension

// Measures messages before they are sent: the bus closes the connection after one that is too long.
#include "combus/value.h"

namespace combus {

namespace {

constexpr std::size_t longest_array = 1 << 26,
                      longest_message = (1 << 27) - (1 << 16);  // less room for the header

std::size_t alignment_of(char type) {
    switch (type) {
        case 'y':
        case 'g':
        case 'v': return 1;
        case 'n':
        case 'q': return 2;
        case 'x':
        case 't':
        case 'd':
        case '(':
        case '{': return 8;
        default: return 4;
    }
}

// Adds up the bytes that values take in a message, with their alignment.
class measure {
  public:
    void add(const value& each);
    bool does_fit() const { return does_fit_ && place_ <= longest_message; }

  private:
    void align(char type) {
        place_ = (place_ + alignment_of(type) - 1) / alignment_of(type) * alignment_of(type);
    }

    std::size_t place_ = 0;
    bool does_fit_ = true;
};

void measure::add(const value& each) {
    const char type = each.type[0];
    align(type);
    if (each.held.index() == 0) {
        place_ += alignment_of(type);  // a number is as long as its alignment
        return;
    }
    if (type == 'a') {
        place_ += 4;
        align(each.type[1]);
    }
    const std::size_t begin = place_;
    if (const auto* const text = std::get_if<std::string>(&each.held)) {
        place_ += text->size() + (type == 'a' ? 0 : type == 'g' ? 2 : 5);
    } else {
        const auto& inside = std::get<std::vector<value>>(each.held);
        if (type == 'v') place_ += inside[0].type.size() + 2;
        for (const value& one : inside) add(one);
    }
    if (type == 'a') does_fit_ &= place_ - begin <= longest_array;
}

}  // namespace

bool do_fit(const std::vector<value>& values) {
    measure all;
    for (const value& each : values) all.add(each);
    return all.does_fit();
}

}  // namespace combus

// The numbers of the system types that the runtime knows by name.
#pragma once

#include <cstdint>

namespace system_type {

struct function_object {
    static constexpr std::uint16_t id = 16509;
};
struct application {
    static constexpr std::uint16_t id = 16518;
    struct slot {
        enum : std::uint16_t { close = 19, systemerror = 22 };
    };
};
struct error {
    static constexpr std::uint16_t id = 16531;
    struct field {
        enum : std::uint16_t {
            number = 1,
            text = 2,
            groupname = 3,
            objectname = 4,
            routinename = 5,
            line = 6
        };
    };
};
struct runtimeerror {
    static constexpr std::uint16_t id = 16659;
    struct field {
        enum : std::uint16_t {
            text = 1,
            groupname = 2,
            objectname = 3,
            routinename = 4,
            line = 5,
            number = 6
        };
    };
};
struct nullobjecterror {
    static constexpr std::uint16_t id = 16660;
};
struct dividebyzeroerror {
    static constexpr std::uint16_t id = 16661;
};
struct gtruntimeerror {
    static constexpr std::uint16_t id = 16693;
};

}  // namespace system_type

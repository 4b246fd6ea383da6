// Tests a pen on a real X server. The pen's driver gets its moves from a socket. It accepts only one
// connection, which has to last as long as the server.
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include "desktop.h"

namespace {

using gui::input;
using gui::input_kind;
using gui::pointing;

// The messages of "inputtest", the X server's driver for tests.
struct record {
    // The records below are sent as they lie in memory, so the order and size of their fields are
    // part of the protocol. `length` counts the whole record with this head.
    enum : std::uint32_t { version, sync, motion, proximity, button };
    std::uint32_t length, type;
};
// Each bit of `mask` says whether the value of the same number is set: 8 bytes of 8 bits for 64
// values.
struct axes {
    std::uint32_t plain = 0;
    std::uint8_t mask[8]{};
    double values[64]{}, others[64]{};
};
struct version_record {
    record head{sizeof(version_record), record::version};
    std::uint16_t major = 1, minor = 1;
};
struct motion_record {
    record head{sizeof(motion_record), record::motion};
    std::uint32_t is_absolute = 1;
    axes moved;
};
struct button_record {
    record head{sizeof(button_record), record::button};
    std::int32_t is_absolute = 1, button = 1;
    std::uint32_t is_press = 0;
    axes moved;
};

class test_pen {
  public:
    explicit test_pen(const std::string& path) {
        sockaddr_un place{AF_UNIX, {}};
        // At most one byte less than the array is copied into zeroed memory, so the path always
        // ends with a zero; a longer one is cut.
        path.copy(place.sun_path, sizeof place.sun_path - 1);
        // The socket is there only once the X server has loaded the driver, so connecting is tried
        // again until it works.
        EXPECT_TRUE(eventually([&] {
            return connect(socket_, reinterpret_cast<const sockaddr*>(&place), sizeof place) == 0;
        })) << path;
        // The version goes first, and the reply is read before any move is sent. It is as long as
        // the record sent: 4 + 4 + 2 + 2 = 12 bytes.
        send(version_record());
        char answer[12];
        EXPECT_EQ(read(socket_, answer, sizeof answer), 12);
    }
    ~test_pen() { close(socket_); }
    test_pen(const test_pen&) = delete;

    // The numbers are fractions of the whole width, height and pressure.
    void move(double x, double y, double pressure) const {
        motion_record to;
        // The bits 0, 1 and 4, for the three values set below. A pressure of 0.25 is sent as 250.
        to.moved.mask[0] = 1 | 2 | 16;
        to.moved.values[0] = x * range;
        to.moved.values[1] = y * range;
        to.moved.values[4] = pressure * 1000;
        send(to);
    }
    // Leaves the mask empty, so the pen stays where it is.
    void press(bool down) const {
        button_record to;
        to.is_press = down;
        send(to);
    }

  private:
    static constexpr double range = 0xFFFF;

    template <typename Record>
    void send(const Record& what) const {
        EXPECT_EQ(write(socket_, &what, sizeof what), static_cast<ssize_t>(sizeof what));
    }

    int socket_ = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
};

std::string device(const std::string& name, const std::string& socket) {
    return "Section \"InputDevice\"\nIdentifier \"" + name +
           "\"\nDriver \"inputtest\"\nOption \"SocketPath\" \"" + socket +
           "\"\nOption \"DeviceType\" \"PointerAbsoluteProximity\"\nOption \"PointerHasPressure\" "
           "\"true\"\n" +
           "EndSection\n";
}

}  // namespace

TEST(Pens, TellPressureAndPlacesBetweenPixels) {
    const temporary_folder folder;
    const std::string pen_socket = folder.path() / "pen", eraser_socket = folder.path() / "eraser";
    // Both devices are described alike but for their names and sockets, and the second has to be
    // taken for the eraser.
    desktop on(
        {.devices = device("Pen", pen_socket) + device("Pen ERASER", eraser_socket) +
                    "Section \"ServerLayout\"\nIdentifier \"all\"\nScreen \"screen\"\n"
                    "InputDevice \"Pen\" \"CorePointer\"\nInputDevice \"Pen ERASER\" \"SendCoreEvents\"\n"
                    "EndSection\n"});
    const test_pen pen(pen_socket), eraser(eraser_socket);
    const HWND window = window_number(1);
    const auto shown = on.show(window, {100, 100, 900, 600});
    const auto by = [](pointing device, input_kind kind) {
        return [=](const input& came) { return came.kind == kind && came.device == device; };
    };
    // It may take a while until the program knows the pens.
    double x = 0.3;
    ASSERT_TRUE(eventually([&] {
        // Each try goes 0.002 further, about two pixels of 1024, so that there is a new move to
        // report.
        pen.move(x += 0.002, 0.5, 0);
        return on.came(input_kind::pointer_moved, window) &&
               on.next(input_kind::pointer_moved, window).device == pointing::pen;
    }));
    // The tries may have left moves that would be mistaken for the one tested below.
    on.forget_inputs();
    pen.press(true);
    EXPECT_EQ(on.next("a press", by(pointing::pen, input_kind::button_down)).button, 1);
    pen.move(0.50043, 0.5, 0.25);
    const input moved = on.next("a move", by(pointing::pen, input_kind::pointer_moved));
    ASSERT_FALSE(moved.way.empty());
    // 0.50043 * 1024 is 512.44. A place rounded to whole pixels would be off by 0.44, far more
    // than the 0.05 allowed.
    EXPECT_NEAR(moved.way.back().x, 0.50043 * 1024, 0.05);
    // A quarter of the pressure comes as 8192, a quarter of 32768.
    EXPECT_NEAR(moved.way.back().pressure, 8192, 20);
    pen.press(false);
    on.next("the release", by(pointing::pen, input_kind::button_up));
    eraser.move(0.4, 0.4, 0.5);
    on.next("the other end", by(pointing::eraser, input_kind::pointer_moved));
}

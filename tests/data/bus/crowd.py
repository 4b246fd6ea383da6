# Makes four hundred objects of Shop.Order and lets them go, and says whether the server's memory is what it was after the
# first hundred.
import dbus

bus = dbus.SessionBus()
order = bus.get_object("Shop.Order", "/Shop/Order")
server = bus.call_blocking("org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus",
                           "GetConnectionUnixProcessID", "s", ("Shop.Order",))


def memory():
    with open("/proc/%d/statm" % server) as told:
        return int(told.read().split()[1]) * 4096


for number in range(1, 401):
    made = bus.get_object("Shop.Order", order.New(dbus_interface="org.orvant.Class"))
    made.add(1, 2, dbus_interface="Shop.Order")
    made.Release(dbus_interface="org.orvant.Object")
    if number == 100:
        before = memory()
grown = (memory() - before) / 2**20
print("the same" if grown < 10 else "%d MB more" % grown)

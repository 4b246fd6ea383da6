# Makes objects of Shop.Order until its program has no room for another thread, and then uses the first one again.
import resource

import dbus

bus = dbus.SessionBus()
order = bus.get_object("Shop.Order", "/Shop/Order")
first = bus.get_object("Shop.Order", order.New(dbus_interface="org.orvant.Class"))
first.add(1, 2, dbus_interface="Shop.Order")
server = bus.call_blocking("org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus",
                           "GetConnectionUnixProcessID", "s", ("Shop.Order",))
with open("/proc/%d/statm" % server) as told:
    size = int(told.read().split()[0]) * 4096
resource.prlimit(server, resource.RLIMIT_AS, (size + 2**28, resource.RLIM_INFINITY))
try:
    for number in range(10_000):
        order.New(dbus_interface="org.orvant.Class")
except dbus.DBusException as refused:
    print(refused.get_dbus_name())
print(first.add(2, 3, dbus_interface="Shop.Order"))

# Keeps the values of two orders, as generated clients do, and hears which have changed.
import dbus
import dbus.mainloop.glib
from gi.repository import GLib

dbus.mainloop.glib.DBusGMainLoop(set_as_default=True)
bus = dbus.SessionBus()
first = bus.get_object("Shop.Order", "/Shop/Order")
other = bus.get_object("Shop.Order", first.make("Ada", dbus_interface="Shop.Order"))
heard = []
bus.add_signal_receiver(
    lambda interface, changed, gone, path: heard.append(("first" if path == "/Shop/Order" else "other", dict(changed))),
    "PropertiesChanged", path_keyword="path")
for each in first, other:
    each.GetAll("", dbus_interface=dbus.PROPERTIES_IFACE)  # of its own interface


def call(name, *arguments):
    getattr(first, name)(*arguments, dbus_interface="Shop.Order")
    while GLib.MainContext.default().iteration(False):
        pass
    print(name, *(f"{who}.{value} = {now}" for who, changed in heard for value, now in changed.items()))
    heard.clear()


call("count_for", dbus.ObjectPath(other.object_path))
call("count", 1)
call("version")

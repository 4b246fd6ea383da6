# org.test.Orders, a class whose callers have objects of their own, which they release.
import dbus
import dbus.mainloop.glib
import dbus.service
from gi.repository import GLib

NAME = "org.test.Orders"
dbus.mainloop.glib.DBusGMainLoop(set_as_default=True)
bus = dbus.SessionBus()


class Order(dbus.service.Object):
    made = held = 0

    def __init__(self):
        Order.made += 1
        Order.held += 1
        super().__init__(bus, "/order/%d" % Order.made)

    @dbus.service.method(NAME, "", "i")
    def Number(self):
        return Order.made

    @dbus.service.method(NAME, "", "o")
    def Copy(self):
        return Order()

    @dbus.service.method(NAME, "", "s")
    def When(self):
        return "2026-12-28T07:36:00"

    # As our own type information is written, a date is a text that says so.
    @dbus.service.method(dbus.INTROSPECTABLE_IFACE, "", "s", path_keyword="path", connection_keyword="connection")
    def Introspect(self, path, connection):
        text = super().Introspect(path, connection)
        return text.replace('<method name="When">\n      <arg direction="out" type="s" />',
                            '<method name="When"><arg direction="out" type="s">'
                            '<annotation name="org.orvant.Type" value="7"/></arg>')

    @dbus.service.method("org.orvant.Object", "", "")
    def Release(self):
        Order.held -= 1
        self.remove_from_connection()


class Orders(dbus.service.Object):
    @dbus.service.method("org.orvant.Class", "", "o")
    def New(self):
        return Order()

    @dbus.service.method(NAME, "", "i")
    def Held(self):
        return Order.held


name = dbus.service.BusName(NAME, bus)
orders = Orders(name, "/org/test/Orders")
print("ready")
GLib.MainLoop().run()

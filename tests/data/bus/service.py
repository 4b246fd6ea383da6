# org.test.Service, or the name that is given: gives back what it gets, as every type of the bus, and fails in every way.
import os
import sys

import dbus
import dbus.mainloop.glib
import dbus.service
from gi.repository import GLib

NAME = "".join(sys.argv[1:]) or "org.test.Service"
dbus.mainloop.glib.DBusGMainLoop(set_as_default=True)
loop = GLib.MainLoop()


class Problem(dbus.DBusException):
    def __init__(self, name, text):
        super().__init__(text)
        self._dbus_error_name = name


class Service(dbus.service.Object):
    calls = 0
    values = {"Title": "First", "Volume": dbus.UInt16(7), "Tracks": dbus.Array(["a", "b"], "s")}

    # Echo_ai and its like, one for each type.
    types = {name: name for name in "y b n q i u x t d s o g v ay ai ad ab as ao av aay aai aaai aas aav".split()}
    types.update(structure="(isd)", structures="a(is)", dictionary="a{sv}", numbers="a{su}", dictionaries="aa{sv}")
    for _name, _type in types.items():
        def _echo(self, value):
            Service.calls += 1
            return value
        _echo.__name__ = "Echo_" + _name
        locals()[_echo.__name__] = dbus.service.method(NAME, _type, _type, byte_arrays=True)(_echo)
    del _name, _type, _echo

    # The type of what arrives, for places that take any.
    @dbus.service.method(NAME, "v", "s")
    def TypeOf(self, value):
        return type(value).__name__ + (":" + value.signature if isinstance(value, (dbus.Array, dbus.Dictionary)) else "")

    @dbus.service.method(NAME, "", "i")
    def Calls(self):
        return Service.calls

    @dbus.service.method(NAME, "si", "isd")
    def Several(self, text, number):
        return number + 1, text + "!", 0.5

    @dbus.service.method(NAME, "ss", "")
    def Fail(self, name, text):
        raise Problem(name, text)

    @dbus.service.method(NAME, "i", "s", async_callbacks=("answer", "fail"))
    def Late(self, milliseconds, answer, fail):
        Service.calls += 1
        GLib.timeout_add(milliseconds, lambda: answer("late"))

    @dbus.service.method(NAME, "", "", async_callbacks=("answer", "fail"))
    def Never(self, answer, fail):
        Service.calls += 1

    @dbus.service.method(NAME, "s", "", async_callbacks=("answer", "fail"))
    def Notice(self, text, answer, fail):
        Service.calls += 1

    @dbus.service.method(dbus.INTROSPECTABLE_IFACE, "", "s", path_keyword="path", connection_keyword="connection")
    def Introspect(self, path, connection):
        return super().Introspect(path, connection).replace(
            '<method name="Notice">',
            '<method name="Notice"><annotation name="org.freedesktop.DBus.Method.NoReply" value="true"/>')

    @dbus.service.method(NAME, "", "")
    def Die(self):
        os._exit(3)

    # Properties that no introspection announces.
    @dbus.service.method(dbus.PROPERTIES_IFACE, "ss", "v")
    def Get(self, interface, name):
        return self.values[name]

    @dbus.service.method(dbus.PROPERTIES_IFACE, "ssv", "")
    def Set(self, interface, name, value):
        self.values[name] = value

    @dbus.service.method(dbus.PROPERTIES_IFACE, "s", "a{sv}")
    def GetAll(self, interface):
        return self.values if interface == NAME else {}


name = dbus.service.BusName(NAME, dbus.SessionBus())
service = Service(name, "/" + NAME.replace(".", "/"))
print("ready")
loop.run()

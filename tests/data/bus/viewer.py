# org.test.Viewer, a program of the desktop that opens files.
import dbus
import dbus.mainloop.glib
import dbus.service
from gi.repository import GLib

NAME = "org.test.Viewer"
dbus.mainloop.glib.DBusGMainLoop(set_as_default=True)


class Viewer(dbus.service.Object):
    addresses = []

    @dbus.service.method("org.freedesktop.Application", "asa{sv}", "")
    def Open(self, addresses, platform_data):
        Viewer.addresses += addresses

    @dbus.service.method(NAME, "", "s")
    def Opened(self):
        return Viewer.addresses.pop()


name = dbus.service.BusName(NAME, dbus.SessionBus())
viewer = Viewer(name, "/org/test/Viewer")
print("ready")
GLib.MainLoop().run()

# Calls and describes a class that has no objects, and stays on the bus.
import time

import dbus

closed = dbus.SessionBus().get_object("org.test.Closed", "/org/test/Closed", introspect=False)
print("ready")
for each in range(100):
    for member, interface in ("Open", "org.test.Closed"), ("Introspect", dbus.INTROSPECTABLE_IFACE):
        try:
            closed.get_dbus_method(member, interface)()
        except dbus.DBusException:
            pass
time.sleep(600)

# Sets a property of the control that a program shows, through the object inside of it.
import time

import dbus

bus = dbus.SessionBus()
for _ in range(100):
    if bus.name_has_owner("Orvant.Test"):
        break
    time.sleep(0.1)
windows = dbus.Interface(bus.get_object("Orvant.Test", "/Orvant/Test"), "Orvant.Test")
for _ in range(100):
    found = [path for path in (windows.GetIUnknown(number) for number in range(65536, 65600)) if len(path) > 1]
    if found:
        break
    time.sleep(0.1)
print(len(found), flush=True)
gauge = bus.get_object("Orvant.Test", found[0])
members = dbus.Interface(gauge, "org.freedesktop.DBus.Properties")
members.Set("org.orvant.Gauge", "value", 7)
set_value = members.Get("org.orvant.Gauge", "value")
gauge.reset(dbus_interface="org.orvant.Gauge")
print(set_value, members.Get("org.orvant.Gauge", "value"))

# Takes objects of Shop.Order and waits to be killed.
import time

import dbus

bus = dbus.SessionBus()
order = bus.get_object("Shop.Order", "/Shop/Order")
for _ in range(20):
    order.New(dbus_interface="org.orvant.Class")
print("ready")
time.sleep(60)

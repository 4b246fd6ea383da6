# Takes objects of Shop.Order and waits to be killed, before it has been given the last one.
import time

import dbus
from dbus.lowlevel import MethodCallMessage

bus = dbus.SessionBus()
order = bus.get_object("Shop.Order", "/Shop/Order")
for _ in range(20):
    order.New(dbus_interface="org.orvant.Class")
order.version()
for member, argument in (("wait", 1000), ("make", "late")):
    call = MethodCallMessage("Shop.Order", "/Shop/Order", "Shop.Order", member)
    call.append(argument)
    bus.send_message(call)
bus.flush()
print("ready")
time.sleep(60)

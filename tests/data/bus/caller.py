# Calls the class Shop.Order (tests/data/served/order.sru) and prints what it gets.
import sys

import dbus

order = dbus.SessionBus().get_object("Shop.Order", "/Shop/Order")
shop = dbus.Interface(order, "Shop.Order")
values = dbus.Interface(order, dbus.PROPERTIES_IFACE)


def told(call):
    try:
        return call()
    except dbus.DBusException as problem:
        return problem.get_dbus_name()


print(shop.add(2, 3), *shop.split("tea", "", 0))
print(*shop.echo_longs([1, 2, 3]), shop.echo_string("Grüße"), bytes(shop.echo_blob(b"ab")), shop.echo_date("2026-12-28"))
values.Set("Shop.Order", "customer", "Ada")
print(values.Get("Shop.Order", "customer"), len(values.GetAll("Shop.Order")), [[int(each) for each in row] for row in values.Get("Shop.Order", "table")])
made = dbus.Interface(dbus.SessionBus().get_object("Shop.Order", shop.make("Grace")), dbus.PROPERTIES_IFACE)
print(made.Get("", "customer"))
print(told(lambda: shop.fail(0)), told(shop.nothing), told(lambda: shop.get_dbus_method("hidden")()))
for name in "secret", "most", "number":
    print(told(lambda: values.Set("Shop.Order", name, 1)))
shop.rename_later("Mary")
while values.Get("Shop.Order", "customer") != "Mary":
    pass
print(told(shop.stop), values.Get("Shop.Order", "customer"))

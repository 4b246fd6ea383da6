# Looks for a Gridlet among the windows of a program that is open to tests, reads it and selects a row.
import time

import dbus

bus = dbus.SessionBus()


def tool(path, name):
    return dbus.Interface(bus.get_object("Orvant.Test", path), name)


for _ in range(100):
    if bus.name_has_owner("Orvant.Test"):
        break
    time.sleep(0.1)
windows = tool("/Orvant/Test", "Orvant.Test")
print("%.1f" % windows.GetVersion())
for _ in range(100):
    found = [(number, path) for number in range(65536, 65600)
             for path, is_gridlet in [windows.GetInterface(number, "Orvant.Test.Gridlet")] if is_gridlet]
    if found:
        break
    time.sleep(0.1)
window, path = found[0]
print(windows.GetClassName(window), windows.IsKernobject(window), windows.IsKernobject(1))
rows = tool(path, "Orvant.Test.Gridlet")
print(rows.GetRowCount(), rows.GetSelectedRow()[0], rows.SelectRow(2, True), rows.GetSelectedRow()[0], rows.IsSelected(2))
rows.SetCurrentRow(2)
rows.SetCurrentColumn(3)
print(rows.GetCurrentRow(), rows.GetItemString(), rows.Describe("price format"), rows.SelectRow(99, True))
for column in 4, 5:
    rows.SetCurrentColumn(column)
    print(rows.GetItemNumber())

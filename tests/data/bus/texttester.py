# Reads the lines of a formatted text in a program that is open to tests.
import time
import uuid

import dbus

# Class ids are made of names.
class_names = uuid.UUID("5a1d607e-33c9-4f0b-a218-9e4c71d506bf")
text_id = "{" + str(uuid.uuid5(class_names, "Orvant.Test.RichText")) + "}"
bus = dbus.SessionBus()
for _ in range(100):
    if bus.name_has_owner("Orvant.Test"):
        break
    time.sleep(0.1)
windows = dbus.Interface(bus.get_object("Orvant.Test", "/Orvant/Test"), "Orvant.Test")
for _ in range(100):
    found = [path for path, is_text in
             (windows.GetInterface(number, text_id) for number in range(65536, 65600)) if is_text]
    if found:
        break
    time.sleep(0.1)
text = dbus.Interface(bus.get_object("Orvant.Test", found[0]), "Orvant.Test.RichText")
print("found", flush=True)
text.SetCaretPosition(1, 2)
for line in 2, 1, 3, 4:
    print(*text.GetLine(line), end=";")
print(text.SetSelection(1, 2, 2, 1), *text.GetSelection())
print(text.GetCurrentBand()[0], text.SetCurrentBand(1), text.GetCurrentBand()[0], text.GetCharFormat()[8])

# What a parcel costs, as the class in parcel.sru says.
import dbus

parcel = dbus.Interface(dbus.SessionBus().get_object("Post.Parcel", "/Post/Parcel"), "Post.Parcel")
parcel.put_in(2.5)
print("To Greece:", parcel.price("Greece"))
try:
    parcel.price("Atlantis")
except dbus.DBusException as problem:
    print(problem.get_dbus_message())

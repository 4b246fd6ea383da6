// Writes what registers the class: ./run examples/parcels
global type parcels from application
end type

event open
    oleobject orvant
    string id
    orvant = create oleobject
    orvant.newobject("Orvant.Application")
    orvant.librarylist = "parcels.ovd"
    orvant.generateguid(id)
    orvant.generateregfile(id, "parcel", "Post.Parcel", 1, 0, "A parcel and its price", "parcels.reg")
end event

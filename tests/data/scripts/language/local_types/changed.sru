// Its ancestor has extended one part and added the other.
global type changed from extended
end type

type added from extended`added within changed
    string label = "changed"
end type

// The one that its ancestor has.
type part from heir`part within changed
    string second = "third"
end type

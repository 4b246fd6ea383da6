global type extended from heir
end type

type part from heir`part within extended
    string label = "extended"
end type

global type stepped from nonvisualobject
    dotnetobject sample
end type

event constructor
    dotnetassembly library
    library = create dotnetassembly
    sample = create dotnetobject
    library.loadwithdotnetframework("@FILE@")   // => integer 1
    library.createinstance("Sample", sample)    // => integer 1
end event

public function long sums ()
    return sample.add(1, 2) + sample.add(3, 4)
end function

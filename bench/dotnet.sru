// Calls of a method written for .NET, with the loop around them.
global type dotnet from nonvisualobject
    dotnetassembly library
    dotnetobject sample
end type

event constructor
    library = create dotnetassembly
    sample = create dotnetobject
    library.@LOAD@("@FILE@")
    library.createinstance("Sample", sample)
end event

public function long thousand_calls ()
    long i, sum = 0
    for i = 1 to 1000
        sum = sample.Add(sum, 1)
    end for
    return sum
end function

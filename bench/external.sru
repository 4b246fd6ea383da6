global type external from nonvisualobject
end type

type prototypes
    function long add (long a, long b) library "nativetest.dll"
end prototypes

public function long thousand_calls ()
    long sum = 0, i
    for i = 1 to 1000
        sum = add(sum, i)
    end for
    return sum
end function

// A gauge that somebody has written in C++, in a form. From this folder:
//
//     g++ -std=c++20 -shared -fPIC -I ../../../platform -o gauge.so gauge.cpp
//     ../../../build/release/bin/ovcom register gauge.so
//     ../../../run .
global type gauges from application
end type

event open
    tank it
    Open(it)
end event

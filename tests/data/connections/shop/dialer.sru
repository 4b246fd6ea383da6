// Native code trusts what it finds in such a structure.
global type dialer from connection autoinstantiate
end type

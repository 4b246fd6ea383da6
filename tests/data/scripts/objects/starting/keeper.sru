// It is loaded with the application, which has a field of it.
global type keeper from nonvisualobject autoinstantiate
end type

shared early own

global type shop from application
end type

global long visits = 5, counts[]
global string names[] = {"Ada"}
global globals partner
global decimal{2} takings

global type shop from application
end type

global long visits = 5, counts[]
global string names[] = {"Ada"}
global globals partner
global decimal{2} takings

on shop.create
    if not IsValid(sqlca) then visits = 0
end on

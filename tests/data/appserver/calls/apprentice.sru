// Works as a clerk does, and has the same events.
global type apprentice from clerk
end type

// Lives in a window of its host.
global type plugin from application
end type

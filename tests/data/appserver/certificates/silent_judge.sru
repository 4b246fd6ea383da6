global type silent_judge from sslcallback
end type

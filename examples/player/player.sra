// A remote control for the media player that runs: mpv with mpv-mpris, VLC, a browser and most others.
global type player from application
end type

event open
    remote window
    Open(window)
end event

#!/usr/bin/env python3
"""Web pages in a window of ours, beside the same engine's own window: when the first page is seen, and how many of
the frames that it makes while it scrolls.

usage: bench/webpages.py [RUNS]
Both sides take turns, each on a display of its own (Xvfb).
"""
import ctypes
import http.server
import os
import shutil
import subprocess
import sys
import tempfile
import threading
import time

LAUNCHER = os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "build", "release", "bin", "orvant")
SIZE = 800, 600
ARGUMENTS = ["--no-sandbox", "--test-type"] if os.geteuid() == 0 else []
SECONDS = 3

# Its upper edge has the number of the frame as its colour.
PAGE = """<title>Long</title><style>#mark {position: fixed; left: 0; top: 0; width: 100%; height: 40px}</style>
<table>""" + "".join(f"<tr><td>{i}<td>Row {i}<td>{'lorem ipsum ' * 5}" for i in range(400)) + """</table>
<div id=mark style="background: #000080"></div>
<script>
let frames = 0, begun;
const step = now => {
    begun ??= now;
    mark.style.background = '#' + (++frames * 256 + 128).toString(16).padStart(6, '0');
    scrollBy(0, 6);
    if (now - begun < SECONDS * 1000) return requestAnimationFrame(step);
    fetch('/frames?' + frames);
};
setTimeout(() => requestAnimationFrame(step), 1000);
</script>""".replace("SECONDS", str(SECONDS))

APPLICATION = """global type reader from application
end type

event open
    viewer it
    Open(it)
end event
"""
WINDOW = """global type viewer from window
    titlebar = false, border = false, resizable = false
    x = 0, y = 0, width = 3657, height = 2400
end type

type page from webbrowser within viewer
    x = 0, y = 0, width = 3657, height = 2400
    firstaddress = "%s"
end type
"""


class Server(http.server.BaseHTTPRequestHandler):
    made = 0

    def do_GET(self):
        if self.path.startswith("/frames?"):
            Server.made = int(self.path.split("?")[1])
        self.send_response(200)
        self.send_header("Content-Type", "text/html")
        self.end_headers()
        self.wfile.write(PAGE.encode())

    def log_message(self, *_):
        pass


class Display:
    def __init__(self):
        told, tells = os.pipe()
        command = ["Xvfb", "-displayfd", str(tells), "-screen", "0", "1280x1024x24", "-nolisten", "tcp"]
        self.server = subprocess.Popen(command, pass_fds=[tells], stderr=subprocess.DEVNULL)
        os.close(tells)
        with open(told) as number:
            self.name = ":" + number.readline().strip()
        self.x = ctypes.CDLL("libX11.so.6")
        for function in self.x.XOpenDisplay, self.x.XGetImage:
            function.restype = ctypes.c_void_p
        self.x.XGetPixel.restype = ctypes.c_ulong
        self.connection = ctypes.c_void_p(self.x.XOpenDisplay(self.name.encode()))
        self.root = ctypes.c_ulong(self.x.XDefaultRootWindow(self.connection))

    def mark(self):
        planes, by_pixels = ctypes.c_ulong(0xFFFFFF), 2
        image = ctypes.c_void_p(self.x.XGetImage(self.connection, self.root, 400, 20, 1, 1, planes, by_pixels))
        pixel = self.x.XGetPixel(image, 0, 0)
        self.x.XDestroyImage(image)
        return pixel & 0xFFFFFF

    def close(self):
        self.server.terminate()
        self.server.wait()


def measure(command, environment):
    """Seconds to the first page, frames seen, frames made."""
    display = Display()
    Server.made = 0
    begun = time.monotonic()
    program = subprocess.Popen(command, env=dict(os.environ, DISPLAY=display.name, **environment),
                               start_new_session=True, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
    first, seen = None, set()
    while not Server.made and time.monotonic() - begun < 30:
        pixel = display.mark()
        if pixel & 0xFF == 0x80 and pixel >> 8 < 1000:
            first = first or time.monotonic() - begun
            seen.add(pixel)
        time.sleep(0.001)
    os.killpg(program.pid, 15)
    program.wait()
    display.close()
    return first or 0, len(seen), Server.made


server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Server)
threading.Thread(target=server.serve_forever, daemon=True).start()
address = f"http://127.0.0.1:{server.server_port}/"
folder = tempfile.mkdtemp()
source = os.path.join(folder, "reader")
os.mkdir(source)
for name, text in ("reader.sra", APPLICATION), ("viewer.srw", WINDOW % address):
    with open(os.path.join(source, name), "w") as file:
        file.write(text)
for run in range(int(sys.argv[1]) if len(sys.argv) > 1 else 3):
    own = ["chromium", f"--user-data-dir={folder}/data{run}", f"--app={address}", "--no-first-run",
           "--no-default-browser-check", "--password-store=basic", "--window-position=0,0",
           f"--window-size={SIZE[0]},{SIZE[1]}", *ARGUMENTS]
    for name, command in ("its own window", own), ("a window of ours", [LAUNCHER, source]):
        first, seen, made = measure(command, {"ORVANT_BROWSER_ARGUMENTS": " ".join(ARGUMENTS)})
        print(f"{name:17} first page after {first:.2f} s; {seen / SECONDS:.0f} of {made / SECONDS:.0f} frames a second")
server.shutdown()
shutil.rmtree(folder, ignore_errors=True)

"""Web pages for the tests of browsers: server.py FOLDER. Tells its two ports; the second one is for encrypted
connections, with a certificate that nobody has signed."""
import http.server
import ssl
import subprocess
import sys
import threading

STYLE = '<style>body > * {position: absolute; left: 10px; margin: 0; height: 24px; width: 200px}</style>'
FIRST = f"""<title>First</title>{STYLE}
<input style='top: 10px' oninput='orvant("typed", value)'>
<input style='top: 50px' oninput='orvant("pasted", value)'>
<select style='top: 90px' onchange='orvant("chosen", value)'><option>one<option>two<option>three</select>
<a style='top: 130px' href=/second target=_blank>Another window</a>
<p style='top: 170px' onclick='window.open("about:blank"); orvant("goes", "on")'>Empty window</p>
<button style='top: 210px' onclick='orvant("was", prompt("Who?", "nobody"))'>Ask</button>
<form style='top: 250px' action=/sent target=other><input type=submit name=a value=Send></form>
"""
MORE = f"""<title>More</title>{STYLE}
<input type=file multiple style='top: 10px' onchange='tell(files)'>
<a style='top: 50px' href='mailto:ann@example.org?subject=Hello'>Write</a>
<a style='top: 90px' href='tel:123'>Call</a>
<script>const tell = async files => {{ for (const each of files) orvant(each.name, await each.text()) }}</script>
"""
# What people do here is told in full.
KEYS = f"""<title>Keys</title>{STYLE}
<input style='top: 10px' oninput='orvant("amount", value)'
 onkeydown='orvant("key", [event.key, event.code, event.location]); return event.key.length > 1 || /[0-9,]/.test(event.key)'>
<select multiple style='top: 50px; height: 60px' onchange='orvant("rows", Array.from(selectedOptions, each => each.value))'>
<option>a<option>b<option>c</select>
<button style='top: 130px' onclick='document.body.requestFullscreen()'>Fill the screen</button>
<button style='top: 170px' accesskey=k onclick='orvant("reached", "k")'>Reach</button>
<script>onkeydown = event => event.altKey && event.code == 'KeyG' ? orvant('kept', 'g') || false : undefined
onwheel = event => orvant('wheel', [Math.sign(event.deltaX), Math.sign(event.deltaY)])
document.onfullscreenchange = () => orvant('full', document.fullscreenElement !== null)</script>
"""
# One colour in two corners, another one between them: /filled/COLOUR/CORNERS.
FILLED = """<title>{0}</title>
<style>div {{position: fixed; width: 20px; height: 20px; background: {2}}}</style>
<body style='background: {1}' onclick='document.title = `clicked ${{event.clientX}} ${{event.clientY}}`'
 onmouseleave='document.title = "left"'>
<div style='left: 0; top: 0'></div><div style='right: 0; bottom: 0'></div>
"""
# Another server, whose frame wants the place of the page, and to save a file every 50 ms.
HOST = """<title>Host</title><iframe style='width: 400px; height: 200px' src='http://localhost:{0}/thief'></iframe>
"""
THIEF = """<body>Free files<script>
open('/stolen')
const link = document.createElement('a')
document.body.append(link)
link.href = '/stolen'
link.dispatchEvent(new MouseEvent('click', {ctrlKey: true, cancelable: true}))
let count = 0
const save = () => { link.href = `/file${count++}`; link.download = ''; link.click() }
setInterval(save, 50)
</script>
"""
# The second half of a slow file comes once somebody asks for /rest.
SIZE = 400_000
rest_wanted = threading.Event()


class Pages(http.server.BaseHTTPRequestHandler):
    def do_GET(self):
        path = self.path
        if path.startswith('/slow'):
            rest_wanted.clear()
            self.answer(SIZE, ('Content-Disposition', 'attachment; filename=slow.bin'))
            self.wfile.write(b'x' * (SIZE // 2))
            rest_wanted.wait()
            self.wfile.write(b'x' * (SIZE // 2))
            return
        if path.startswith('/file'):
            self.answer(5, ('Content-Disposition', f'attachment; filename={path[1:]}.free'))
            return self.wfile.write(b'hello')
        if path == '/private' and self.headers['Authorization'] != 'Basic QW5uOkIgYy8x':  # Ann:B c/1
            self.send_response(401)
            self.send_header('WWW-Authenticate', 'Basic realm=private')
            return self.end_headers()
        if path == '/late':
            rest_wanted.clear()
            rest_wanted.wait()
        if path == '/rest':
            rest_wanted.set()
        if path.startswith('/filled/'):
            page = FILLED.format(path, *path.split('/')[2:])
        else:
            plain = f'<title>{path}</title><p>{path}</p><div style="height: 9000px">'
            host = HOST.format(other)
            page = {'/': FIRST, '/more': MORE, '/keys': KEYS, '/host': host, '/thief': THIEF}.get(path, plain)
        self.answer(len(page), ('Content-Type', 'text/html; charset=utf-8'))
        self.wfile.write(page.encode())

    def answer(self, length, header):
        self.send_response(200)
        self.send_header(*header)
        self.send_header('Content-Length', str(length))
        self.end_headers()

    def log_message(self, *_):
        pass


def serve(key=None):
    server = http.server.ThreadingHTTPServer(('127.0.0.1', 0), Pages)
    if key:
        context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
        context.load_cert_chain(key)
        server.socket = context.wrap_socket(server.socket, server_side=True)
    threading.Thread(target=server.serve_forever).start()
    return server.server_port


key = sys.argv[1] + '/key.pem'
subprocess.run(['openssl', 'req', '-x509', '-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:prime256v1', '-nodes',
                '-subj', '/CN=localhost', '-keyout', key, '-out', key + '.crt'], check=True, stderr=subprocess.DEVNULL)
with open(key, 'a') as both:
    both.write(open(key + '.crt').read())
other = serve()
print(serve(), serve(key), flush=True)

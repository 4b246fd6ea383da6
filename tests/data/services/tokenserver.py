"""Grants tokens of every kind to the client 'shöp', and shows /orders to whoever has one. Prints its port."""
import base64
import http.server
import types
import urllib.parse

from oauthlib.oauth2 import RequestValidator, Server

TOKENS = {'refresh': set(), 'access': set()}


class Validator(RequestValidator):
    def client_authentication_required(self, request):
        return True

    def authenticate_client(self, request):
        given = request.headers.get('Authorization', '')
        if given.startswith('Basic '):
            name, secret = map(urllib.parse.unquote, base64.b64decode(given[6:]).decode().split(':'))
        else:
            name, secret = request.client_id, request.client_secret
        request.client = types.SimpleNamespace(client_id=name)
        return (name, secret) == ('shöp', 's:cret & more')

    def validate_grant_type(self, client_id, grant_type, client, request):
        return True

    def get_default_scopes(self, client_id, request):
        return ['read']

    def get_original_scopes(self, refresh_token, request):
        return ['read']

    def validate_scopes(self, client_id, scopes, client, request):
        return set(scopes) <= {'read', 'write'}

    def validate_user(self, username, password, client, request):
        return (username, password) == ('Ada', 'pässword=1')

    def validate_code(self, client_id, code, client, request):
        request.scopes = ['read']
        return code == 'the code'

    def confirm_redirect_uri(self, client_id, code, redirect_uri, client, request):
        return redirect_uri == 'http://localhost/back'

    def is_pkce_required(self, client_id, request):
        return False

    def get_code_challenge(self, code, request):
        return None

    def invalidate_authorization_code(self, client_id, code, request):
        pass

    def validate_refresh_token(self, refresh_token, client, request):
        return refresh_token in TOKENS['refresh']

    def save_bearer_token(self, token, request):
        TOKENS['access'].add(token['access_token'])
        TOKENS['refresh'].add(token.get('refresh_token'))

    def validate_bearer_token(self, token, scopes, request):
        return token in TOKENS['access']


class Handler(http.server.BaseHTTPRequestHandler):
    server_version, protocol_version = 'test', 'HTTP/1.1'
    oauth = Server(Validator())

    def answer(self, headers, body, status):
        self.send_response(status)
        for name, value in headers.items():
            self.send_header(name, value)
        self.send_header('Content-Length', str(len(body.encode())))
        self.end_headers()
        self.wfile.write(body.encode())

    def do_POST(self):
        body = self.rfile.read(int(self.headers['Content-Length'])).decode()
        self.answer(*self.oauth.create_token_response('https://test' + self.path, 'POST', body, dict(self.headers)))

    def do_GET(self):
        may, _ = self.oauth.verify_request('https://test' + self.path, 'GET', '', dict(self.headers))
        self.answer({}, 'three orders' if may else 'no entry', 200 if may else 401)

    def log_message(self, *_):
        pass


with http.server.ThreadingHTTPServer(('127.0.0.1', 0), Handler) as server:
    print(server.server_port, flush=True)
    server.serve_forever()

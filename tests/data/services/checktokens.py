# Accepts the tokens of the working folder, and none that was altered.
import jwt

for name in ('HS256', 'HS384', 'HS512', 'RS256', 'ES256'):
    token, key = open(name + '.token').read(), open(name + '.key').read()
    assert jwt.decode(token, key, algorithms=[name]) == {'sub': 'Jürgen', 'exp': 4102444800}
    head, claims, signature = token.split('.')
    altered = ('A' if signature[0] != 'A' else 'B') + signature[1:]
    try:
        jwt.decode('.'.join((head, claims, altered)), key, algorithms=[name])
    except jwt.InvalidSignatureError:
        continue
    raise SystemExit(name)

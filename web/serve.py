#!/usr/bin/env python3
"""Serves the page on this machine: serve.py FOLDER [PORT [GATE]]. "/ws" goes on to the gate of a game server, and is
unknown while there is none. Texts and programs travel compressed."""
import functools, gzip, http.server, os, pathlib, select, socket, sys, threading


COMPRESSED = ('.js', '.wasm', '.json', '.html')


class Site:
    def __init__(self, folder, port=0, gate=0):
        self.sent = {}     # bytes by path
        self.unknown = []  # paths that were asked for in vain
        folder = pathlib.Path(folder).resolve()
        for path in folder.rglob('*'):
            if path.name.endswith(COMPRESSED): compressed(str(path), path.stat().st_mtime)  # nobody waits for that later
        handler = functools.partial(Handler, self, gate, directory=str(folder))
        self.server = http.server.ThreadingHTTPServer(('127.0.0.1', port), handler)
        self.server.daemon_threads = True
        self.server.handle_error = lambda *_: None  # browsers break off what they no longer want
        self.port = self.server.server_port
        self.url = 'http://127.0.0.1:%d/' % self.port
        threading.Thread(target=self.server.serve_forever, daemon=True).start()

    def __enter__(self): return self
    def __exit__(self, *_):
        self.server.shutdown()
        self.server.server_close()


class Handler(http.server.SimpleHTTPRequestHandler):
    protocol_version = 'HTTP/1.1'

    def __init__(self, site, gate, *rest, **named):
        self.site, self.gate = site, gate
        super().__init__(*rest, **named)

    def log_message(self, *_): pass

    def do_GET(self):
        if self.path.split('?')[0] == '/ws': return self.pass_on()
        path = self.translate_path(self.path)
        if os.path.isdir(path): path += '/index.html'
        try: data = open(path, 'rb').read()
        except OSError:
            self.site.unknown.append(self.path)
            return self.send_error(404)
        self.send_response(200)
        self.send_header('Content-Type', self.guess_type(path))
        if path.endswith(COMPRESSED):
            data = compressed(path, os.path.getmtime(path))
            self.send_header('Content-Encoding', 'gzip')
        self.send_header('Cache-Control', 'max-age=31536000, immutable' if '/files/' in self.path else 'no-cache')
        self.send_header('X-Content-Type-Options', 'nosniff')
        self.send_header('Content-Security-Policy', "frame-ancestors 'none'")
        self.send_header('Content-Length', str(len(data)))
        self.end_headers()
        self.site.sent[self.path] = len(data)
        self.wfile.write(data)

    def pass_on(self):
        """To the gate, with the client's address in place of whatever the browser wrote there."""
        self.close_connection = True
        try: gate = socket.create_connection(('127.0.0.1', self.gate))
        except OSError: return self.send_error(404)
        with gate:
            headers = ''.join('%s: %s\r\n' % header for header in self.headers.items())
            gate.sendall(('GET /ws?ip=%s HTTP/1.1\r\n%s\r\n' % (self.client_address[0], headers)).encode())
            ends = {self.connection: gate, gate: self.connection}
            while True:
                for end in select.select(list(ends), [], [])[0]:
                    data = end.recv(65536)
                    if not data: return
                    ends[end].sendall(data)


@functools.lru_cache(None)
def compressed(path, _): return gzip.compress(open(path, 'rb').read(), 9)


if __name__ == '__main__':
    folder, port, gate = (sys.argv[1:] + ['8000', '8770'][len(sys.argv) - 2:])[:3]
    with Site(folder, int(port), int(gate)) as site:
        print('Play at %s (with "./play --server" running beside it online, else offline)' % site.url, flush=True)
        threading.Event().wait()

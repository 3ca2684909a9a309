#!/usr/bin/env python3
"""Starts and ends the server as those who keep one do: owner.py SERVER. Settings that would lose the world or never
work are named, and nothing starts; what was kept is there the next time."""
import concurrent.futures, pathlib, re, signal, subprocess, sys, tempfile, time

REFUSED = ['-p 31180', 'help', '--storge=world.sqlite', '--storage=', '--storage', '--storage=/nowhere/server.sqlite',
           '--port=', '--ws-port=99999', '--rtc-ip=', '--rtc-ip=game.example', '--rtc-ip=::1', '--rtc-ip=0.0.0.0', '--admin=']
PATIENCE = 300  # seconds, on a busy machine


def expect(true, what):
    if not true: sys.exit('not so: ' + what)


def start(home, words=''):
    """With a log that somebody reads."""
    return subprocess.Popen([pathlib.Path(sys.argv[1]).resolve(), '--port=0', '--ws-port=0', *words.split()], cwd=home, env={'HOME': home}, text=True,
                            stdout=subprocess.PIPE, stderr=subprocess.PIPE)


def is_refused(home, words, *names):
    server = start(home, words)
    try:
        _, said = server.communicate(timeout=PATIENCE)
    finally:
        server.kill()
    expect(server.returncode == 1 and any(name and name in said for name in names), '%s is refused by name: %s' % (words, said))


def trusted(server):
    """What friends know it by."""
    for line in server.stdout:
        if words := re.search('--trust=[0-9a-f]+', line): return words[0]
    sys.exit('it does not start: ' + server.stderr.read())


def first_start_of_several():
    storages = ['--storage=%d.sqlite' % number for number in range(3)]
    with tempfile.TemporaryDirectory() as home, concurrent.futures.ThreadPoolExecutor() as together:
        servers = list(together.map(start, [home] * len(storages), storages))
        try:
            expect(len({trusted(server) for server in servers}) == 1, 'friends know all servers of one user by the same words')
        finally:
            for server in servers:
                server.kill()
                server.wait()


def trusted_in_a_run(home, terminal_closes):
    server = start(home)
    try:
        words = trusted(server)
        server.stdout.close()  # who reads the log is gone first
        if terminal_closes:
            server.send_signal(signal.SIGHUP)
            time.sleep(1)
            expect(server.poll() is None, 'it outlives its terminal')
        server.terminate()
        expect(server.wait(PATIENCE) == 0, 'it stops and has saved all: ' + server.stderr.read())
        return words
    finally:
        server.kill()


signal.signal(signal.SIGHUP, signal.SIG_IGN)  # as "nohup" does for the servers
for _ in range(4): first_start_of_several()  # they do not always meet
with tempfile.TemporaryDirectory() as home:
    for words in REFUSED: is_refused(home, words, *words.split()[0].split('='))
    known = trusted_in_a_run(home, terminal_closes=True)
    expect(trusted_in_a_run(home, terminal_closes=False) == known, 'friends know the server again')
    key = next(pathlib.Path(home).rglob('dev.key'))
    key.rename(key.with_name('copy'))
    key.mkdir()  # there, and cannot be read
    is_refused(home, '', 'dev.key')

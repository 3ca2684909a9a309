"""Drives headless Chromium for the checks: clicks, types, takes pictures, reads the console. Needs nothing but Python
and Chromium, and waits for nothing without end.

    with Browser() as browser:
        browser.open(url)
        browser.tap('Start')
        browser.picture('base.png')
"""
import base64, json, os, select, signal, subprocess, tempfile, time

FLAGS = ['--headless=new', '--no-sandbox', '--use-gl=angle', '--use-angle=swiftshader', '--enable-unsafe-swiftshader',
         '--ignore-gpu-blocklist', '--hide-scrollbars', '--mute-audio', '--disable-quic', '--no-first-run',
         '--disable-background-networking', '--disable-component-update', '--disable-sync', '--disable-dev-shm-usage',
         '--remote-debugging-pipe', '--blink-settings=primaryPointerType=4,availablePointerTypes=4', '--allow-loopback-in-peer-connection']
PATIENCE = 120  # seconds, on a busy machine


class Browser:
    def __init__(self, width=1280, height=720, profile=None, phone=False):
        self.size, self.phone = (width, height), phone
        self.own = None if profile else tempfile.TemporaryDirectory(ignore_cleanup_errors=True)
        there, self.out = os.pipe()
        self.inp, back = os.pipe()

        def ends():  # Chromium reads commands from 3 and answers on 4
            read, write = os.dup(there), os.dup(back)
            if read == 4: read = os.dup(read)
            os.dup2(write, 4) if read != 3 else None
            os.dup2(read, 3)
            os.dup2(write, 4)

        self.process = subprocess.Popen(
            ['chromium', *FLAGS, '--window-size=%d,%d' % self.size, '--user-data-dir=' + (profile or self.own.name), 'about:blank'],
            preexec_fn=ends, close_fds=False, start_new_session=True, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
        os.close(there)
        os.close(back)
        self.number, self.rest, self.lines, self.began = 0, b'', [], time.monotonic()
        pages = self.call('Target.getTargets', session=False)['targetInfos']
        self.attach(next(page['targetId'] for page in pages if page['type'] == 'page'))

    def __enter__(self): return self
    def __exit__(self, *_): self.close()

    def attach(self, target):
        """From now on everything is about this tab."""
        self.session = self.call('Target.attachToTarget', session=False, targetId=target, flatten=True)['sessionId']
        for domain in ('Page', 'Runtime', 'Log'): self.call(domain + '.enable')
        self.call('Emulation.setDeviceMetricsOverride', width=self.size[0], height=self.size[1],
                  deviceScaleFactor=2 if self.phone else 1, mobile=self.phone)
        if self.phone: self.call('Emulation.setTouchEmulationEnabled', enabled=True, maxTouchPoints=5)

    def new_tab(self, url):
        """Shows another tab and answers the way back."""
        before = self.session
        self.attach(self.call('Target.createTarget', session=False, url=url)['targetId'])
        def back(): self.session = before
        return back

    def close(self):
        try: self.call('Browser.close', session=False)
        except Exception: pass
        try: self.process.wait(10)
        except subprocess.TimeoutExpired: self.kill()
        os.close(self.out)
        os.close(self.inp)

    def kill(self):
        os.killpg(self.process.pid, signal.SIGKILL)
        self.process.wait()

    # ── Commands and what the page says ──

    def _read(self, seconds):
        end = time.monotonic() + seconds
        while b'\0' not in self.rest:
            if not select.select([self.inp], [], [], max(0, end - time.monotonic()))[0]: return None
            data = os.read(self.inp, 1 << 20)
            if not data: raise EOFError('Chromium did not start, or is gone')
            self.rest += data
        text, _, self.rest = self.rest.partition(b'\0')
        message = json.loads(text)
        kind, about = message.get('method'), message.get('params', {})
        if kind == 'Runtime.consoleAPICalled':
            self._note(about['type'], ' '.join(str(a.get('value', a.get('description', ''))) for a in about['args']))
        elif kind == 'Runtime.exceptionThrown':
            detail = about['exceptionDetails']
            self._note('error', detail.get('exception', {}).get('description', detail['text']))
        elif kind == 'Log.entryAdded':
            self._note(about['entry']['level'], about['entry']['text'] + ' ' + about['entry'].get('url', ''))
        return message

    def _note(self, kind, text): self.lines.append((round(time.monotonic() - self.began, 1), kind, text))

    def errors(self):
        """But what the browser itself says about a network that is off."""
        return [line for line in self.lines if line[1] in ('error', 'assert') and 'ERR_INTERNET_DISCONNECTED' not in line[2]]

    def call(self, method, session=True, **params):
        self.number += 1
        message = {'id': self.number, 'method': method, 'params': params}
        if session: message['sessionId'] = self.session
        data = json.dumps(message).encode() + b'\0'
        while data: data = data[os.write(self.out, data):]
        while True:
            answer = self._read(PATIENCE)
            if answer is None: raise TimeoutError('no answer to ' + method)
            if answer.get('id') == self.number:
                if 'error' in answer: raise RuntimeError('%s: %s' % (method, answer['error']))
                return answer['result']

    def ask(self, expression):
        answer = self.call('Runtime.evaluate', expression=expression, returnByValue=True, awaitPromise=True)
        if 'exceptionDetails' in answer: raise RuntimeError(answer['exceptionDetails'].get('exception', {}).get('description'))
        return answer['result'].get('value')

    def network(self, on, speed=-1):
        """Without a speed, in bytes a second, as fast as the machine is."""
        self.call('Network.enable')
        self.call('Network.emulateNetworkConditions', offline=not on, latency=0, downloadThroughput=speed, uploadThroughput=speed)

    # ── What a player does ──

    def open(self, url):
        self.began = time.monotonic()
        self.call('Page.navigate', url=url)

    def rest_for(self, seconds):
        end = time.monotonic() + seconds
        while time.monotonic() < end: self._read(max(0, end - time.monotonic()))

    def breathe(self, seconds):
        """So long, and on a busy machine until the page has drawn some frames."""
        self.rest_for(seconds)
        self.ask('new Promise(done => { let left = 3; const next = () => left-- ? requestAnimationFrame(next) : done(); next(); })')

    def wait(self, expression, what=None):
        """Answers after how many seconds since the opening it, or what it promises, came true."""
        end = time.monotonic() + PATIENCE
        while time.monotonic() < end:
            if self.ask('(async () => { try { return !!await (%s) } catch { return false } })()' % expression): return round(time.monotonic() - self.began, 1)
            self.rest_for(0.05)
        raise TimeoutError('\n'.join(['never: ' + (what or expression), *map(str, self.lines[-20:])]))

    def wait_line(self, part):
        end = time.monotonic() + PATIENCE
        while time.monotonic() < end:
            for line in self.lines:
                if part in line[2]: return line
            self._read(0.2)
        raise TimeoutError('\n'.join(['never said: ' + part, *map(str, self.lines[-20:])]))

    def note(self):
        """What the page says above the game."""
        return self.ask('document.getElementById("note").hidden ? "" : document.querySelector("#note p").textContent')

    def wait_note(self, part): self.wait('!document.getElementById("note").hidden && document.querySelector("#note p").textContent.includes("%s")' % part)

    def place(self, name):
        found = self.ask('(() => { try { return Module.ccall("kelbrin_place", "string", ["string"], ["%s"]) } catch { return "" } })()' % name)
        return [float(share) * side for share, side in zip(found.split(), self.size)] if found else None

    def see(self, name):
        """Waits until the game shows this control at rest, and answers its middle."""
        end, before = time.monotonic() + PATIENCE, None
        while time.monotonic() < end:
            place = self.place(name)
            if place and place == before: return place
            before = place
            self.breathe(0.2)
        raise TimeoutError('\n'.join(['never shown: ' + name, *map(str, self.lines[-20:])]))

    def wait_gone(self, name):
        end = time.monotonic() + PATIENCE
        while self.place(name):
            if time.monotonic() > end: raise TimeoutError('\n'.join(['never gone: ' + name, *map(str, self.lines[-20:])]))
            self.rest_for(0.2)

    def tap(self, name, opens=None):
        """Taps again as long as what it opens does not show: a busy machine may lose a tap between two frames."""
        for _ in range(10):
            self.click(*self.see(name))
            if not opens: return
            for _ in range(25):
                if self.place(opens): return
                self.rest_for(0.2)
        raise TimeoutError('%s does not open %s' % (name, opens))

    def touch(self, x, y, ends='touchEnd', after=0):
        self.call('Input.dispatchTouchEvent', type='touchStart', touchPoints=[{'x': x, 'y': y}])
        if after: self.breathe(after)
        self.call('Input.dispatchTouchEvent', type=ends, touchPoints=[])

    def click(self, x, y):
        if self.phone:
            self.touch(x, y, after=0.1)
        else:
            self.call('Input.dispatchMouseEvent', type='mouseMoved', x=x, y=y)
            self.breathe(0.1)
            self.call('Input.dispatchMouseEvent', type='mousePressed', x=x, y=y, button='left', clickCount=1)
            self.breathe(0.1)
            self.call('Input.dispatchMouseEvent', type='mouseReleased', x=x, y=y, button='left', clickCount=1)
        self.breathe(0.3)  # the game takes no tap on what nobody can have seen yet

    def point(self, x, y, kind='mouseMoved'):
        """Moves the mouse with its left button held, or presses or releases that: mousePressed, mouseReleased."""
        x, y = min(max(x, 1), self.size[0] - 1), min(max(y, 1), self.size[1] - 1)
        self.call('Input.dispatchMouseEvent', type=kind, x=x, y=y, button='left', buttons=1, clickCount=1)

    def menu_at(self, x, y):
        """What a right click there opens the browser's own menu for, if it does."""
        self.ask("window.menu = null; addEventListener('contextmenu', e => { window.menu = e.defaultPrevented ? '' : e.target.tagName }, { once: true })")
        for kind in 'mousePressed', 'mouseReleased':
            self.call('Input.dispatchMouseEvent', type=kind, x=x, y=y, button='right', clickCount=1)
        self.wait('menu != null')
        return self.ask('menu')

    def hold(self, letter, until, release=True):
        """Keeps a key down until that is so."""
        key = {'key': letter, 'code': 'Key' + letter.upper(), 'windowsVirtualKeyCode': ord(letter.upper())}
        self.call('Input.dispatchKeyEvent', type='keyDown', **key)
        end = time.monotonic() + PATIENCE
        while not until():
            if time.monotonic() > end: raise TimeoutError('the key %s does nothing' % letter)
            self.rest_for(0.05)
        if release: self.call('Input.dispatchKeyEvent', type='keyUp', **key)

    def type(self, text):
        if self.phone: return self.call('Input.insertText', text=text)
        for letter in text:
            self.call('Input.dispatchKeyEvent', type='keyDown', key=letter, text=letter, windowsVirtualKeyCode=ord(letter.upper()))
            self.call('Input.dispatchKeyEvent', type='keyUp', key=letter, windowsVirtualKeyCode=ord(letter.upper()))

    def picture(self, path):
        with open(path, 'wb') as file: file.write(base64.b64decode(self.call('Page.captureScreenshot', format='png')['data']))

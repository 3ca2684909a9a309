#!/usr/bin/env python3
"""Plays the built page in headless Chromium: play_page.py PAGE SERVER PICTURES. Offline: start, base, a page, the
world while the network is gone for a moment, a duel with mouse and keys, the save that outlives a killed tab, the
second tab. Over an update of the page. Then on a server, over its WebSocket and over data channels. Every station
leaves a picture; the console must be free of errors."""
import collections, contextlib, json, math, os, pathlib, random, re, shutil, socket, subprocess, sys, tempfile, time
sys.path.insert(0, str(pathlib.Path(__file__).parents[2] / 'web'))
from browser import Browser
from serve import Site

MOST_BEFORE_PLAYING = 6e6  # bytes
IDENTITY = 'Module.FS.readFile("/home/web_user/.local/share/kelbrin/net_id.cfg", { encoding: "utf8" })'
SAVE = 'Module.FS.readFile("/home/web_user/kelbrin_save.json", { encoding: "utf8" })'
KEPT = 'Module.pageFolder.answer(Module.pageFolder.base.transaction("files").objectStore("files").get("/home/web_user/kelbrin_save.json"))'
# Every picture begins with clearing the last one.
COUNT_PICTURES = """window.pictures = 0; const clear = WebGL2RenderingContext.prototype.clear;
    WebGL2RenderingContext.prototype.clear = function(...parts) { ++pictures; clear.apply(this, parts); }"""
IN_TURN = """const plain = fetch, program = new Promise(done => { window.sendPacks = done; });
    const all = new Promise(done => setInterval(() => { if (document.getElementById('bar')?.value == 0.5) done(); }, 50));
    let breaks = %s;
    fetch = async (address, ...how) => {
      if (address.endsWith('.pack')) await program;
      if (address == 'ws' && breaks) { breaks = false; throw new TypeError('the link broke off'); }
      if (address == 'ws') await all;
      return plain(address, ...how);
    }"""
CLOUD = 'Left'  # one half of what covers changes of scene and field
page, server_program, pictures = sys.argv[1:4]
pathlib.Path(pictures).mkdir(parents=True, exist_ok=True)


stations = 0


def station(browser, name):
    global stations
    stations += 1
    browser.rest_for(1)
    browser.picture('%s/%s.png' % (pictures, name))
    if browser.errors(): sys.exit('%s: the console says\n%s' % (name, '\n'.join(map(str, browser.errors()))))
    print('ok  ' + name, flush=True)


def expect(true, what):
    if not true: sys.exit('not so: ' + what)


def comes_to_rest(browser):
    """What still loads and moves after its opening has an end."""
    for _ in range(20):
        drawn = browser.ask('pictures')
        browser.rest_for(3)
        if browser.ask('pictures') - drawn < 10: return True


def load_in_turn(site, breaks):
    """As hosts do that send one file after the other, and last of all that they have no game server. That may also get
    lost when the link breaks off."""
    with Browser() as browser:
        browser.call('Page.addScriptToEvaluateOnNewDocument', source=IN_TURN % breaks)
        browser.open(site.url)
        browser.wait('document.getElementById("bar").value > 0.1', 'the bar moves while only the program comes')
        browser.rest_for(6)
        browser.ask('sendPacks()')
        browser.wait('Module.calledRun')
        browser.wait_line('kelbrin_save.json')  # only who plays offline has one


def play_offline(site, profile):
    with Browser(profile=profile) as browser:
        browser.rest_for(2)  # a browser that has just begun is busy with itself
        browser.call('Page.addScriptToEvaluateOnNewDocument', source=COUNT_PICTURES)
        browser.network(True, speed=1e5)
        browser.open(site.url + '?save')
        browser.wait('Module._kelbrin_touched && !Module.calledRun')
        browser.touch(640, 360)  # nobody minds, though the program is still on its way
        browser.network(True)
        began = browser.wait('Module.ccall("kelbrin_place", "string", ["string"], ["Start"])', 'Start')
        bytes_sent = sum(site.sent.values())
        print('Start after %.1f s and %.1f MB' % (began, bytes_sent / 1e6))
        expect(bytes_sent < MOST_BEFORE_PLAYING, 'little travels before playing')
        station(browser, 'start')
        browser.network(False)  # the first touch has the rest fetched
        browser.ask('window.notes = []; const say = PageWords.note; PageWords.note = (...words) => { notes.push(words[0]); say(...words); }')
        asks_before_leaving(browser)
        browser.tap('Start')
        browser.tap('FieldToggle', opens=CLOUD)
        station(browser, 'no_network')
        browser.ask('for (const path of ["fonts/part_people.ttf", "world3d/atlas.png"]) Module.pageFiles.has("assets/" + path)')
        browser.wait_gone(CLOUD)
        browser.see('ToastText')  # the old field is back, and the game says why
        expect(browser.ask('notes') == ['offline'], 'a lost network is told of once')
        browser.network(True)
        x, y = browser.see('screen.troops')
        station(browser, 'base')
        browser.touch(x, y, 'touchCancel')
        browser.rest_for(1)
        expect(not browser.place('Back'), 'a finger that the system takes for its own gesture presses nothing')
        browser.tap('screen.troops')
        browser.see('Back')
        station(browser, 'page')
        expect(comes_to_rest(browser), 'a page at rest is hardly ever drawn')
        browser.tap('Back')
        browser.wait('!Module.pageFiles.queue.waiting.some(files => files.size) && !Module.pageFiles.queue.running.size', 'what is wanted soon')
        came = {address: turn for turn, address in enumerate(site.sent)}
        letters, duel, *others = [came['/' + browser.ask('Module.pageFiles.files.get("%s").address' % path)] for path in
                                  ('fonts/part_people.ttf', 'world3d/atlas@2x.png', 'sound/sfx/engine.wav', 'fx/fire/boom_nuke.png')]
        expect(duel < min(others) < max(others) < letters, 'who is about to fight waits for nothing else, and letters for all')
        # A file that the host cannot send holds up no others.
        browser.ask('''new Promise(came => {
            const queue = new FileQueue(async file => { if (file.broken) throw 'error 500'; came(); }, () => {});
            queue.add({ rank: Infinity, broken: true }, DUEL);
            queue.add({ rank: Infinity }, ASKED);
        })''')
        browser.network(False)
        browser.tap('FieldToggle', opens=CLOUD)
        browser.wait_gone(CLOUD)
        expect(browser.ask('Module.pageFiles.opened.includes("world/art/noise.png")') and not browser.note(),
               'the world has come before anybody asked for it')
        station(browser, 'world')
        browser.network(True)

        back = browser.new_tab(site.url + '?save')
        browser.wait('document.querySelector("#box p").textContent.includes("another tab")')
        back()
        expect(browser.ask('argumentsOf("?net=wss://elsewhere/ws&trust=1&reg=x&touch", true)') == ['--touch'],
               'addresses carry no server, account or trust')
        browser.call('Storage.clearDataForOrigin', origin=site.url[:-1], storageTypes='all')
        browser.wait(KEPT, 'what was emptied while playing is written anew')
        kept = json.loads(browser.ask(SAVE))
        browser.kill()

    with Browser(profile=profile) as browser:
        browser.open(site.url + '?save&duel-demo&duel-star=5&duel-foe-at=13.5,43.5')
        browser.wait('Module.pageFiles.opened.includes("units/tanks/heavy/model.glb")')
        browser.wait_gone(CLOUD)
        expect(json.loads(browser.ask(SAVE))['profile']['created'] == kept['profile']['created'], 'the save outlives the killed browser')
        fight(browser)
        station(browser, 'duel')


def go_back(browser):
    browser.click(2, 2)  # browsers pass over what untouched pages write into their history
    browser.ask('history.back()')


def asks_before_leaving(browser):
    """Whichever screen is in front."""
    go_back(browser)
    browser.tap('Cancel')
    browser.wait_gone('Cancel')


def fight(browser):
    """With mouse and keys: drives, then keeps the gun on the foe until one of them is gone."""
    ground = browser.see('Ground')
    expect(not browser.menu_at(*ground), "the browser's menu keeps away from the game")
    browser.hold('w', lambda: math.dist(browser.place('Ground'), ground) > 50, release=False)
    back = browser.new_tab('about:blank')
    back()
    browser.call('Page.bringToFront')
    browser.see('Ground')  # which stands still: the other tab has heard the release of the key
    browser.point(*browser.place('FoeTank'), 'mousePressed')
    for _ in range(900):
        if browser.place('Victory') or browser.place('Defeat'): break
        browser.point(*browser.place('FoeTank'))
        browser.rest_for(0.1)
    expect(browser.place('Victory'), 'whoever aims with the mouse wins')


def play_over_update(folder):
    """The host gets a new version, and loses the old one, while a page is open."""
    host = pathlib.Path(folder, 'host')
    shutil.copytree(pathlib.Path(page).resolve(), host, copy_function=os.symlink)
    old = (host / 'index.html').read_text()
    table = re.search(r'id="index" href="(files/\w+)', old)[1]
    shutil.copy(host / (table + '.json'), host / 'files/new.json')
    with Site(host) as site, Browser() as browser:
        browser.open(site.url + '?save')
        browser.see('Start')
        (host / 'index.html').unlink()
        (host / 'index.html').write_text(old.replace(table, 'files/new'))
        (host / 'files').rename(host / 'away')
        browser.tap('Start')
        browser.tap('FieldToggle', opens=CLOUD)
        browser.wait_note('A new version')
        browser.wait_gone(CLOUD)
        browser.rest_for(3)
        (host / 'away').rename(host / 'files')
        known = json.loads((host / 'files/new.json').read_text())['files']
        expect(not collections.Counter(site.unknown) - collections.Counter('/' + address for address, *_ in known.values()),
               'what is gone is not asked for again')
        browser.picture(pictures + '/update.png')
        browser.ask('document.querySelector("#note button").click()')
        browser.wait('Module.pageFiles.index && document.getElementById("index").href.endsWith("new.json")')
        browser.see('Start')
        print('ok  update', flush=True)
        go_back(browser)
        with contextlib.suppress(RuntimeError): browser.tap('Quit')  # the page goes under the finger
        browser.wait('!document.getElementById("box").hidden && !window.Module?.calledRun', 'goodbye')
        expect(browser.ask('location.href') == site.url + '?save', 'the address of the goodbye leads friends into the game')
        browser.picture(pictures + '/goodbye.png')
        browser.ask('document.querySelector("#box button").click()')
        browser.see('Start')


def free_port():
    """One that the system gives to nobody in the meantime, as it does with those that it chooses itself."""
    while True:
        port = random.randrange(20000, 32000)
        with socket.socket() as probe, contextlib.suppress(OSError):
            probe.bind(('127.0.0.1', port))
            return port


@contextlib.contextmanager
def running_server(folder, port, *switches):
    server = subprocess.Popen([server_program, '--port=0', '--ws-port=%d' % port, '--bots=2', '--storage=%s/server.sqlite' % folder, *switches],
                              env={**os.environ, 'XDG_DATA_HOME': folder}, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
    try:
        for _ in range(600):
            with socket.socket() as probe:
                if probe.connect_ex(('127.0.0.1', port)) == 0: break
            time.sleep(0.1)
        yield
    finally:
        server.terminate()
        server.wait(30)


def play_online(folder):
    profile, gate = folder + '/online', free_port()
    with Site(page, 0, gate) as site:
        with Browser(profile=profile) as browser:
            with running_server(folder, gate):
                browser.open(site.url)
                browser.tap('ModeSwitch', opens='BirthDate')
                expect(browser.menu_at(*browser.see('NameField')) == 'INPUT', "the browser's menu pastes into text fields")
                for field, text in ('NameField', 'Kestrel'), ('PasswordField', 'secret1'):
                    browser.tap(field)
                    browser.type(text)
                browser.tap('BirthDate')
                browser.tap('BirthDate')
                station(browser, 'sign_up')
                asks_before_leaving(browser)
                browser.tap('Send')
                browser.see('screen.troops')
                station(browser, 'online')
            key = browser.ask(IDENTITY)
            # The server comes back, now with data channels.
            with running_server(folder, gate, '--rtc-ip=127.0.0.1', '--rtc-port=%d' % free_port()):
                print(browser.wait_line('WebRTC: ')[2])
        # Known by the key that the browser has kept.
        with running_server(folder, gate, '--rtc-ip=127.0.0.1', '--rtc-port=%d' % free_port()), Browser(profile=profile) as browser:
            browser.open(site.url)
            browser.tap('Start')
            browser.wait_line('WebRTC: ')
            expect(browser.ask(IDENTITY) == key, 'the browser has kept who plays')
            browser.tap('screen.arena')
            browser.see('Back')
            station(browser, 'channels')
            # Where the page's steady clock stands still while the device sleeps, the link may be long dead.
            browser.ask('const today = Date.now; Date.now = () => today() + 3600e3')
            browser.wait_line('спало 3600')


with tempfile.TemporaryDirectory(ignore_cleanup_errors=True) as folder:
    with Site(page) as site:
        for breaks in 'false', 'true': load_in_turn(site, breaks)
    with Site(page) as site: play_offline(site, folder + '/offline')
    play_over_update(folder)
    play_online(folder)
print('%d stations, pictures in %s' % (stations, pictures))

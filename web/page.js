// Starts the game in its page: packaged files, the player's folder, arguments.
//   ?save           plays offline, as does a host without a game server behind "ws"
//   ?name=value…    reach the game as --name=value, on this very machine only
'use strict';

const HOME = '/home/web_user';
const canvas = document.getElementById('canvas');
const cover = document.getElementById('cover');  // goes when the game has drawn its first picture
const bar = document.getElementById('bar');

// A start that stands still for long says so, whatever the reason is.
let silence, ended = false;
function shown(share) {
  const STILL = 20;  // seconds
  const OURS = 0.5;  // of the bar; the game goes on from there (src/shell/splash_screen.cpp)
  if (ended) return;  // pictures may still come
  bar.value = Math.max(bar.value, OURS * share);
  PageWords.hush('slow');
  clearTimeout(silence);
  silence = setTimeout(() => PageWords.hint('slow', 'again'), 1000 * STILL);
}
function endStart() {
  ended = true;
  clearTimeout(silence);
  PageWords.hush('slow');
}
function stopped(word, button) {
  endStart();
  PageWords.stop(word, button);
}

// What index.html names comes from the beginning, all at once.
const address = name => document.getElementById(name).href;

// Both move the bar, as many hosts send one file after the other.
const come = { program: 0, files: 0 };  // bytes, and a share
function moved() {
  const files = Module.pageFiles;
  if (files) shown(0.9 * (come.program / files.index.code + come.files) / 2);
}

async function count({ body }) {
  const reader = body.getReader();
  for (let bytes = 0;;) {
    const { done, value } = await reader.read();
    if (done) return;
    heard = performance.now();
    come.program = bytes += value.length;
    moved();
  }
}
// Browsers keep what they have compiled with the answer itself, so a copy is counted. And they look for it only when a
// script asks: what index.html loads ahead is compiled anew at every visit.
async function fetchCode() {
  const answer = await fetch(address('code'));
  count(answer.clone()).catch(() => {});
  return answer;
}
let code;  // the first answer, on its way before the program's script can ask for it

var Module = {
  canvas,
  noInitialRun: true,
  print: text => console.log(text),
  printErr: text => console.warn(text),
  // An error inside a frame ends them all; in between it may have left the program's memory in pieces.
  preMainLoop() { Module.inFrame = true; },
  postMainLoop() { Module.inFrame = false; },
  onAbort() { stopped('stop', 'again'); },
  instantiateWasm(imports, made) {
    const load = async () => {
      const asked = code ?? fetchCode();
      code = null;
      const answer = await asked;
      // Some hosts name its kind wrongly, and then browsers do not compile it on the way.
      const named = answer.headers.get('Content-Type') == 'application/wasm';
      const program = named ? WebAssembly.instantiateStreaming(answer, imports)
                            : WebAssembly.instantiate(await answer.arrayBuffer(), imports);
      const { instance, module } = await program;
      made(instance, module);
    };
    patiently(load).catch(fail);
    return {};
  },
};

let trouble = 'network';  // what an error means
function fail(error) {
  console.warn('[start] ' + error);
  stopped(trouble, 'again');
}

// A link that somebody sends must not lead the player's key or content elsewhere.
const NEVER = /^(net|trust|reg|modules-host)/;

function argumentsOf(query, hasServer) {
  const words = [], here = ['localhost', '127.0.0.1', '[::1]'].includes(location.hostname);
  for (const [name, value] of new URLSearchParams(query)) {
    if (here && name != 'save' && !NEVER.test(name)) words.push('--' + name + (value ? '=' + value : ''));
  }
  return hasServer ? words : ['--save=' + HOME + '/kelbrin_save.json', ...words];
}

// Gates answer a plain request with nothing. Hosts without one do not know the name, or have some page for it.
async function findServer() {
  if (new URLSearchParams(location.search).has('save')) return false;
  const { status } = await fetch('ws', { cache: 'no-store' });
  return status != 404 && status != 200;
}

// Two open pages would write over each other's save. One that is just closing gets its time; a later one starts when the
// first has closed.
async function onlyPage() {
  if (!navigator.locks) return true;
  const take = () => new Promise(answer => navigator.locks.request('kelbrin', { ifAvailable: true }, lock => {
    answer(lock != null);
    return lock && new Promise(() => {});  // held as long as the page lives
  }).catch(() => answer(true)));  // a browser that keeps nothing has no locks either
  for (let tries = 6; tries; --tries) {
    if (await take()) return true;
    await after(0.5);
  }
  return false;
}

function loadProgram() {
  return patiently(() => new Promise((done, failed) => {
    const script = document.createElement('script');
    script.src = address('program');
    script.onload = done;
    script.onerror = failed;
    document.head.append(script);
  }));
}

// The host no longer has a file. If its page has changed, too, the player learns of the new version.
let looked = false;
async function lookForUpdate(file) {
  console.warn('[files] the host has no ' + file.path);
  if (looked) return;
  looked = true;
  const page = await fetch(location.pathname, { cache: 'no-store' }).then(answer => answer.text()).catch(() => null);
  if (page == null) looked = false;
  else if (!page.includes(document.getElementById('index').getAttribute('href'))) PageWords.note('update', 'load');
}

async function start() {
  code = fetchCode();
  const ready = new Promise(done => { Module.onRuntimeInitialized = done; });
  const asked = findServer(), alone = onlyPage(), program = loadProgram();
  for (const early of [code, asked, program]) early.catch(() => {});  // whoever waits for it later hears of that
  // The player sees the splash picture first. Then the graphics card wakes up while everything travels; the program finds
  // this very context.
  await Promise.race([new Promise(done => requestAnimationFrame(() => setTimeout(done))), after(1)]);
  if (!canvas.getContext('webgl2', { alpha: false, depth: false, antialias: false })) return stopped('webgl', 'again');
  shown(0);
  const index = await patiently(async () => (await fetch(address('index'))).json());
  // Its worker finds it in the browser's cache; this only takes what was loaded ahead, so that no browser complains.
  fetch(address('decoder')).catch(() => {});
  const files = Module.pageFiles = new PageFiles(index, new PictureDecoder(address('decoder')), {
    progress: share => { come.files = share; moved(); },
    troubled: on => { on ? PageWords.note('offline') : PageWords.hush('offline'); },
    missing: lookForUpdate,
  });
  moved();
  files.takeFirst(innerWidth > innerHeight ? 'ui/splash_wide.jpg' : 'ui/splash.png');
  files.takeFirst('ui/logo.png');
  files.takePictures(address('pictures'));
  await Promise.all([files.takeTables(address('tables')), program, ready]);
  trouble = 'stop';
  if (!await alone) {
    navigator.locks.request('kelbrin', () => location.reload());
    return stopped('tab');
  }
  files.mount(Module.FS, 'assets');
  const folder = Module.pageFolder = new PageFolder(Module.FS, HOME, why => PageWords.note(why));
  await folder.load();
  shown(1);
  window.kelbrinReady = () => { cover.className = 'gone'; };
  // The start has come by then, whether or not somebody must press its button.
  const touched = new Promise(done => addEventListener('pointerdown', done, { once: true }));
  Promise.race([touched, after(60)]).then(() => files.fetchSoon());
  // Over a slow link the host's answer may come only after all else, and a link that broke off has lost it. A server that
  // says nothing at all may still wake up: the game tells then that it has no connection.
  const answered = asked.catch(findServer).catch(() => true);
  const online = await Promise.race([answered, after(5).then(() => true)]);
  if (!online) askToKeep();
  endStart();  // in a tab behind others the first picture may take long
  if (Module.callMain(argumentsOf(location.search, online))) stopped('stop', 'again');
}

// Some browsers ask the player whether a page may keep things for long: not before there is something to lose.
function askToKeep() {
  const PLAYED = 10;  // minutes
  const ask = () => addEventListener('pointerup', () => navigator.storage?.persist?.(), { once: true });
  setTimeout(ask, 60000 * PLAYED);
}

addEventListener('error', e => {
  if (Module.inFrame || e.error instanceof WebAssembly.RuntimeError) stopped('stop', 'again');
});
addEventListener('pageshow', e => { if (e.persisted) location.reload(); });  // the game ended when it was left

function begin() {
  history.replaceState(null, '');
  PageWords.hush('bye');
  bar.hidden = false;
  start().catch(fail);
}
if (!tooOld) history.state?.left ? PageWords.stop('bye', 'play', begin) : start().catch(fail);

// Starts the game in its page: packaged files, the player's folder, arguments.
//   ?save           plays offline, as does a host without a game server behind "ws"
//   ?name=value…    reach the game as --name=value, on this very machine only
'use strict';

const HOME = '/home/web_user';
const canvas = document.getElementById('canvas');
const cover = document.getElementById('loading');  // goes when the game has drawn its first picture
const bar = document.getElementById('bar');
setTimeout(() => { bar.hidden = false; }, 700);  // most starts need none
const shown = share => { bar.value = Math.max(bar.value, share); };
const TEXTS = {  // all others are the game's own
  en: { start: 'The game cannot start: ', tab: 'The game is open in another tab.', stop: 'The game has stopped. Please load the page anew.',
        none: 'This browser keeps nothing: what you reach offline is lost when the page closes.',
        full: 'There is no room left on this device, so the game cannot save. Please free some.' },
  ru: { start: 'Игра не запускается: ', tab: 'Игра уже открыта в другой вкладке.', stop: 'Игра остановилась. Перезагрузите страницу.',
        none: 'Браузер ничего не сохраняет: прогресс без сети пропадёт, когда страница закроется.',
        full: 'На устройстве нет места, и игра не может сохраниться. Освободите немного.' },
}[navigator.language.startsWith('ru') ? 'ru' : 'en'];
const stopped = text => {
  cover.textContent = text;
  document.body.append(cover);
};
const warn = text => {
  const note = document.getElementById('note');
  note.textContent = text;
  note.hidden = false;
  setTimeout(() => { note.hidden = true; }, 10000);
};

var Module = {
  canvas,
  noInitialRun: true,
  print: text => console.log(text),
  printErr: text => console.warn(text),
};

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
  const answer = await fetch('ws', { cache: 'no-store' }).catch(() => null);
  return answer?.status != 404 && answer?.status != 200;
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
    await new Promise(done => setTimeout(done, 500));
  }
  return false;
}

// What index.html names comes from the beginning, all at once.
const address = name => document.getElementById(name).href;
async function get(name) {
  const answer = await fetch(address(name));
  if (!answer.ok) throw new Error(name + ': ' + answer.status);
  return answer;
}

(async () => {
  navigator.storage?.persist?.();
  const program = document.createElement('script');
  const ready = new Promise((done, fail) => {
    Module.onRuntimeInitialized = done;
    Module.onAbort = what => fail(new Error(what));
    program.onerror = () => fail(new Error('no program'));
  });
  Module.locateFile = () => address('code');
  program.src = address('program');
  document.head.append(program);
  const asked = findServer(), alone = onlyPage(), tables = get('tables'), pictures = get('pictures');
  const index = get('index').then(answer => answer.json());
  // The graphics card wakes up while everything travels; the program finds this very context.
  canvas.getContext('webgl2', { alpha: false, depth: false, antialias: false });
  const decoder = new PictureDecoder(address('decoder'));
  const files = Module.pageFiles = new PageFiles(await index, decoder, share => shown(0.9 * share));
  files.takeFirst(innerWidth > innerHeight ? 'ui/splash_wide.jpg' : 'ui/splash.png');
  files.takePictures(pictures);
  await Promise.all([files.takeTables(tables), ready]);
  if (!await alone) {
    navigator.locks.request('kelbrin', () => location.reload());
    return stopped(TEXTS.tab);
  }
  files.mount(Module.FS, 'assets');
  const folder = Module.pageFolder = new PageFolder(Module.FS, HOME, trouble => warn(TEXTS[trouble]));
  await folder.load();
  shown(1);
  window.kelbrinReady = () => cover.remove();
  addEventListener('pointerdown', () => files.fetchSoon(), { once: true });  // the start has come by then
  Module.callMain(argumentsOf(location.search, await asked));
})().catch(error => stopped(TEXTS.start + error.message));
addEventListener('error', e => {
  if (e.error instanceof WebAssembly.RuntimeError) stopped(TEXTS.stop);
});

// After the program's own listener on the canvas.
addEventListener('touchend', () => Module._kelbrin_touched?.());

// The browser keeps some keys for itself, and what is pasted comes from it.
addEventListener('keydown', e => {
  if (['F5', 'F11', 'F12'].includes(e.key) || ((e.ctrlKey || e.metaKey) && e.code == 'KeyV')) e.stopImmediatePropagation();
}, true);
addEventListener('paste', e => {
  if (e.target.tagName != 'INPUT') Module.ccall('kelbrin_pasted', null, ['string'], [e.clipboardData.getData('text')]);
});

// The browser's back key goes to the game as long as it listens: a spare entry of the history catches it. Browsers
// pass over entries that were made before the player touched the page.
addEventListener('pointerdown', () => history.pushState(null, ''), { once: true, capture: true });
addEventListener('popstate', () => {
  if (!window.kelbrinBack) return history.back();
  history.pushState(null, '');
  window.kelbrinBack();
});
window.kelbrinLeave = () => { location.href = 'about:blank'; };
// Which share of the page's height does the screen keyboard cover?
window.kelbrinKeyboard = () => {
  const seen = window.visualViewport;
  return seen ? Math.max(0, 1 - seen.height * seen.scale / canvas.clientHeight) : 0;
};

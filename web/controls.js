// Keys, touchpad and history, shared between the game and its browser: the game takes only what it uses.
'use strict';

// The names of the program's functions are there before the program itself: calling them then is an error.
const game = () => window.Module?.calledRun ? Module : {};

// After the program's own listener on the canvas.
addEventListener('touchend', () => game()._kelbrin_touched?.(false));

// What the system takes away for a gesture of its own, such as Back from the edge, is no tap. What came before it was
// meant.
addEventListener('touchcancel', e => {
  game()._kelbrin_touched?.(false);
  e.preventDefault = () => {};  // the program's listener calls it, and browsers complain: nothing can be prevented
}, true);
addEventListener('touchcancel', () => game()._kelbrin_touched?.(true));

// With Ctrl the game knows the keys of text fields only. What is pasted comes from the browser.
const EDITING = /^(Key[ACX]|Arrow\w+|Home|End|Backspace|Delete)$/;
addEventListener('keydown', e => {
  const command = (e.ctrlKey || e.metaKey || e.altKey) && !e.getModifierState('AltGraph');
  const ours = ['Control', 'Shift', 'Alt', 'AltGraph', 'Meta'].includes(e.key) ||
    (command ? !e.altKey && EDITING.test(e.code) : !/^F\d+$/.test(e.key));
  if (!ours) e.stopImmediatePropagation();
}, true);

// Whatever takes the keyboard away hears the release of held keys in the game's place. Macs tell of none while Command is
// down. A window that loses the keyboard is seen by the program itself.
addEventListener('focusin', e => { if (e.target != canvas) game()._kelbrin_keys_gone?.(); });
addEventListener('keyup', e => { if (e.key == 'Meta') game()._kelbrin_keys_gone?.(); });

// The browser's menu is of use over text fields only, and only if they are its own: the page's field goes there first.
addEventListener('mousedown', e => {
  if (e.button != 2 || !game()._kelbrin_writes_at?.(e.clientX / innerWidth, e.clientY / innerHeight)) return;
  Object.assign(document.activeElement.style, { left: e.clientX - 1 + 'px', top: e.clientY - 1 + 'px', width: '3px', height: '3px' });
}, true);
addEventListener('contextmenu', e => { if (e.target.tagName != 'INPUT') e.preventDefault(); });

addEventListener('paste', e => {
  if (e.target.tagName != 'INPUT') game().ccall?.('kelbrin_pasted', null, ['string'], [e.clipboardData.getData('text')]);
});

// Two fingers on a touchpad come as a wheel with Ctrl; a mouse wheel with Ctrl looks the same, only its steps are large.
addEventListener('wheel', e => {
  if (!e.ctrlKey) return;
  e.preventDefault();
  e.stopImmediatePropagation();
  const way = Math.max(-10, Math.min(10, e.deltaY * (e.deltaMode ? 3 : 1)));
  game()._kelbrin_magnify?.(e.clientX / innerWidth, e.clientY / innerHeight, Math.exp(-way / 100));
}, { capture: true, passive: false });

// The browser's back key goes to the game: spare entries of the history catch it. Browsers pass over entries that were
// made without a touch, so they are made with touches only, and enough for whoever presses the key several times.
const FEWEST = 4, MOST = 12;
let spare = history.state?.spare ?? 0;
function addSpare() {
  if (!window.kelbrinBack || spare >= MOST) return;
  do history.pushState({ spare: ++spare }, ''); while (spare < FEWEST);
}
for (const kind of ['mouseup', 'touchend']) addEventListener(kind, addSpare, true);
addEventListener('popstate', e => {
  const before = spare;
  spare = e.state?.spare ?? 0;
  if (spare < before) window.kelbrinBack?.();
});

// Leaving unloads the game and shows a goodbye in its place. One more step back then leads to where the player came from.
// The history knows of it, not the address, which may be copied for friends.
window.kelbrinLeave = () => {
  const leave = () => {
    history.replaceState({ left: true }, '');
    location.reload();
  };
  if (!spare) return leave();
  addEventListener('popstate', leave, { once: true });
  history.go(-spare);
  spare = 0;
};

// Which share of the page's height does the screen keyboard cover?
window.kelbrinKeyboard = () => {
  const seen = window.visualViewport;
  return seen ? Math.max(0, 1 - seen.height * seen.scale / canvas.clientHeight) : 0;
};

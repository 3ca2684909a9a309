// What the page itself says, in the game's language; all else is said by the game. In the script of old browsers: they
// are told that they are old.
'use strict';

var PageWords = (function () {
  var TEXTS = {
    en: {
      old: 'This browser is too old for Kelbrin. A new Chrome, Edge, Firefox or Safari plays it.',
      webgl: 'Kelbrin needs WebGL 2, and this browser does not offer it. Please switch on hardware acceleration in its settings, or take another browser.',
      network: 'Kelbrin could not be loaded: the connection breaks off.',
      slow: 'Hardly anything arrives. Is this device online?',
      tab: 'Kelbrin is open in another tab. It starts here when that one is closed.',
      stop: 'Sorry, Kelbrin has stopped. Reload the page to play on.',
      bye: 'See you soon, General!',
      offline: 'No connection. What is missing here comes as soon as it is back.',
      update: 'A new version of Kelbrin is here.',
      none: 'This browser saves nothing: offline progress is lost when the page closes.',
      full: 'There is no room left on this device, so the game cannot save. Please free some.',
      again: 'Try again', load: 'Load it', play: 'Play',
    },
    ru: {
      old: 'Этот браузер слишком стар для Kelbrin. Подойдёт новый Chrome, Edge, Firefox или Safari.',
      webgl: 'Для Kelbrin нужен WebGL 2, а в этом браузере его нет. Включите аппаратное ускорение в настройках или возьмите другой браузер.',
      network: 'Не удалось загрузить Kelbrin: связь обрывается.',
      slow: 'Почти ничего не загружается. Есть ли сеть?',
      tab: 'Kelbrin уже открыт в другой вкладке. Закройте её, и игра начнётся здесь.',
      stop: 'К сожалению, Kelbrin остановился. Обновите страницу, чтобы играть дальше.',
      bye: 'До скорой встречи, генерал!',
      offline: 'Нет связи. Недостающее появится, как только она вернётся.',
      update: 'Вышла новая версия Kelbrin.',
      none: 'Браузер ничего не сохраняет: прогресс без сети пропадёт, когда страница закроется.',
      full: 'На устройстве нет места, и игра не может сохраниться. Освободите немного места.',
      again: 'Ещё раз', load: 'Загрузить', play: 'Играть',
    },
  };
  function element(id) { return document.getElementById(id); }
  function reload() { location.reload(); }

  var language = navigator.language;
  try { language = localStorage.getItem('language') || language; } catch (e) {}  // some keep nothing

  // Writes `word` into an element, now and when the language changes.
  function write(at, word) {
    at.setAttribute('data-word', word);
    at.textContent = TEXTS[language][word];
  }
  function speak(wanted) {
    language = /^ru/.test(wanted) ? 'ru' : 'en';
    document.documentElement.lang = language;
    var written = document.querySelectorAll('[data-word]');
    for (var i = 0; i < written.length; ++i) write(written[i], written[i].getAttribute('data-word'));
  }
  speak(language);

  // A sentence and its button in one of the two places below.
  function say(place, word, button, press) {
    var at = element(place);
    write(at.querySelector('p'), word);
    at.querySelector('button').hidden = !button;
    if (button) write(at.querySelector('button'), button);
    at.querySelector('button').onclick = press || reload;
    if (place == 'note') at.onclick = function () { at.hidden = true; };  // it covers a part of the game
    at.hidden = false;
  }
  var SHOWN = 8;  // seconds, for what only tells
  var timer;
  function hush(place, word) {
    if (element(place).querySelector('p').getAttribute('data-word') == word) element(place).hidden = true;
  }

  return {
    // The game tells which language it speaks.
    speak: function (wanted) {
      speak(wanted);
      try { localStorage.setItem('language', language); } catch (e) {}
    },
    // In the middle of the cover, which hides the game: nothing goes on without the player.
    stop: function (word, button, press) {
      element('cover').className = '';
      element('bar').hidden = true;
      say('box', word, button, press);
    },
    // While the game loads, below its bar.
    hint: function (word, button) { say('hint', word, button); },
    // Above the running game. What asks nothing goes by itself, and lets taps through.
    note: function (word, button) {
      say('note', word, button);
      element('note').style.pointerEvents = button ? '' : 'none';
      clearTimeout(timer);
      if (!button) timer = setTimeout(function () { hush('note', word); }, 1000 * SHOWN);
    },
    hush: function (word) { ['box', 'hint', 'note'].forEach(function (place) { hush(place, word); }); },
  };
})();

// The rest of the scripts is not understood, or lacks what it needs.
var tooOld = !window.DecompressionStream || !window.WebAssembly || !window.AbortController;
addEventListener('error', function (e) { if (e.error instanceof SyntaxError) PageWords.stop('old'); });
if (tooOld) PageWords.stop('old');

// What the program asks of the page, as C functions: src/core/browser_page.h.
// Queues of a link: 0 messages (a peer's reliable channel), 1 a peer's fast channel, 2 its signals.
mergeInto(LibraryManager.library, {
  $PageLinks: {
    all: [null],  // number 0 means none
    add: function (link) {
      link.state = 0;
      link.queues = [[], [], []];
      link.bytes = 0;  // waiting
      link.most = link.most || 8 << 20;
      PageLinks.all.push(link);
      return PageLinks.all.length - 1;
    },
    // A page in the background runs no frames: what nobody takes must not pile up for ever.
    arrived: function (link, queue, data) {
      var message = typeof data == 'string' ? new TextEncoder().encode(data) : new Uint8Array(data);
      link.bytes += message.length;
      if (link.bytes > link.most) return link.close();
      link.queues[queue].push(message);
    },
  },

  page_open_socket__deps: ['$PageLinks'],
  page_open_socket: function (url) {
    var socket;
    try {
      socket = new WebSocket(UTF8ToString(url));
    } catch (e) {
      return 0;
    }
    socket.binaryType = 'arraybuffer';
    var link = {
      send: function (queue, data) { socket.send(data); },
      close: function () {
        link.state = 2;
        socket.close();
      },
      unsent: function () { return socket.bufferedAmount; },
    };
    socket.onopen = function () { link.state = 1; };
    socket.onclose = socket.onerror = function () { link.state = 2; };
    socket.onmessage = function (e) { PageLinks.arrived(link, 0, e.data); };
    return PageLinks.add(link);
  },

  // The offering end of a direct connection. Its signals leave and arrive as JSON texts:
  // {type, sdp} and {mid, index, cand}.
  page_open_peer__deps: ['$PageLinks'],
  page_open_peer: function () {
    // Some browsers have no such connections.
    var nothing = function () {}, link = { send: nothing, close: nothing }, number = PageLinks.add(link);
    var fail = function (e) {
      if (link.state != 2) console.warn('[net] ' + e);
      link.state = 2;
    };
    try {
      var peer = new RTCPeerConnection({ iceServers: [] });
      var make = function (name, id, queue, options) {
        options.negotiated = true;
        options.id = id;
        var channel = peer.createDataChannel(name, options);
        channel.binaryType = 'arraybuffer';
        channel.onmessage = function (e) { PageLinks.arrived(link, queue, e.data); };
        return channel;
      };
      var channels = [make('reliable', 1, 0, { ordered: true }), make('fast', 2, 1, { ordered: false, maxRetransmits: 0 })];
    } catch (e) {
      fail(e);
      return number;
    }
    channels[0].onopen = function () { if (link.state == 0) link.state = 1; };
    channels[0].onclose = function () { link.state = 2; };
    peer.onconnectionstatechange = function () {
      if (peer.connectionState == 'failed' || peer.connectionState == 'closed') link.state = 2;
    };
    peer.onicecandidate = function (e) {
      if (!e.candidate || !e.candidate.candidate) return;
      PageLinks.arrived(link, 2, JSON.stringify({ mid: e.candidate.sdpMid, index: e.candidate.sdpMLineIndex, cand: e.candidate.candidate }));
    };
    peer.createOffer().then(function (offer) {
      return peer.setLocalDescription(offer).then(function () {
        PageLinks.arrived(link, 2, JSON.stringify({ type: offer.type, sdp: offer.sdp }));
      });
    }).catch(fail);
    // Candidates that overtake the answer would be refused, so everything waits for its turn.
    var turn = Promise.resolve();
    link.send = function (queue, data) {
      if (queue == 2) {
        var signal = JSON.parse(data);
        turn = turn.then(function () {
          return signal.sdp ? peer.setRemoteDescription({ type: signal.type, sdp: signal.sdp })
            : peer.addIceCandidate({ candidate: signal.cand, sdpMid: signal.mid, sdpMLineIndex: signal.index });
        }).catch(fail);
      } else if (channels[queue].readyState == 'open') {
        channels[queue].send(data);
      }
    };
    link.close = function () {
      link.state = 2;
      peer.close();
    };
    link.unsent = function () { return channels[0].bufferedAmount; };
    return number;
  },

  page_open_request__deps: ['$PageLinks'],
  page_open_request: function (method, url, headers, body, bytes, seconds, most) {
    var stop = new AbortController();
    var link = { status: 0, received: 0, most: Infinity, close: function () { stop.abort(); } };
    var number = PageLinks.add(link);
    var timer = setTimeout(function () { stop.abort(); }, seconds * 1000);
    var carried = JSON.parse(UTF8ToString(headers));
    var options = {
      method: UTF8ToString(method), headers: carried, signal: stop.signal, credentials: 'omit',
      // Headers may be secret: such a request is never sent on to another address.
      redirect: Object.keys(carried).length ? 'error' : 'follow',
    };
    if (body) options.body = HEAPU8.slice(body, body + bytes);
    fetch(UTF8ToString(url), options).then(function (answer) {
      link.status = answer.status;
      var parts = [], reader = answer.body ? answer.body.getReader() : null;
      var next = function () {
        return reader ? reader.read().then(function (part) {
          if (part.done) return;
          link.received += part.value.length;
          if (link.received > most) throw 'too long';
          parts.push(part.value);
          return next();
        }) : Promise.resolve();
      };
      return next().then(function () { return new Blob(parts).arrayBuffer(); });
    }).then(function (whole) {
      PageLinks.arrived(link, 0, whole);
    }).catch(function () {
      link.status = 0;
    }).then(function () {
      clearTimeout(timer);
      link.state = 2;
    });
    return number;
  },

  page_link_state__deps: ['$PageLinks'],
  page_link_state: function (link) { return PageLinks.all[link].state; },
  page_link_status__deps: ['$PageLinks'],
  page_link_status: function (link) { return PageLinks.all[link].status; },
  page_link_received__deps: ['$PageLinks'],
  page_link_received: function (link) { return PageLinks.all[link].received; },
  page_link_unsent__deps: ['$PageLinks'],
  page_link_unsent: function (link) { return PageLinks.all[link].unsent(); },
  page_link_waiting__deps: ['$PageLinks'],
  page_link_waiting: function (link, queue) {
    var messages = PageLinks.all[link].queues[queue];
    return messages.length ? messages[0].length : -1;
  },
  page_link_take__deps: ['$PageLinks'],
  page_link_take: function (link, queue, into) {
    var message = PageLinks.all[link].queues[queue].shift();
    PageLinks.all[link].bytes -= message.length;
    HEAPU8.set(message, into);
  },
  page_link_send__deps: ['$PageLinks'],
  page_link_send: function (link, queue, bytes, count, binary) {
    PageLinks.all[link].send(queue, binary ? HEAPU8.slice(bytes, bytes + count) : UTF8ToString(bytes, count));
  },
  page_close_link__deps: ['$PageLinks'],
  page_close_link: function (link) {
    if (!PageLinks.all[link]) return;
    PageLinks.all[link].close();
    delete PageLinks.all[link];
  },
  page_origin: function (into, room) { return stringToUTF8(location.origin, into, room); },

  // Is this packaged file here? If not, it is fetched now.
  page_has_file: function (path) { return Module.pageFiles.has(UTF8ToString(path)) ? 1 : 0; },

  page_fetched: function () { return Module.pageFiles.fetched; },

  page_keep_network: function (change) { Module.pageFiles.queue.keep(change); },

  page_picture_size: function (path, into) {
    var size = Module.pageFiles.sizeOfPicture(UTF8ToString(path));
    if (!size) return 0;
    HEAP32[into >> 2] = size[0];
    HEAP32[(into >> 2) + 1] = size[1];
    return 1;
  },
  $PagePictures: { all: [null] },
  page_open_picture__deps: ['$PagePictures'],
  page_open_picture: function (path, width, height) {
    var picture = { comes: true, bitmap: null, closed: false };
    Module.pageFiles.decode(UTF8ToString(path), width, height).then(function (bitmap) {
      if (picture.closed) bitmap.close(); else picture.bitmap = bitmap;
    }).catch(function (e) { console.warn('[files] ' + e); }).then(function () { picture.comes = false; });
    PagePictures.all.push(picture);
    return PagePictures.all.length - 1;
  },
  page_picture_comes__deps: ['$PagePictures'],
  page_picture_comes: function (picture) { return PagePictures.all[picture].comes ? 1 : 0; },
  // Letters that no packaged font has.
  $PageLetters: { brush: null },
  $PageLetters_prepare__deps: ['$PageLetters'],
  $PageLetters_prepare: function (text, size, outline) {
    var brush = PageLetters.brush = PageLetters.brush || document.createElement('canvas').getContext('2d', { willReadFrequently: true });
    brush.font = size + 'px "Roboto Condensed", sans-serif';
    var seen = brush.measureText(text), around = 1 + Math.ceil(outline);
    var left = Math.ceil(seen.actualBoundingBoxLeft) + around, top = Math.ceil(seen.actualBoundingBoxAscent) + around;
    return { text: text, left: left, top: top, advance: seen.width,
      width: Math.max(left + Math.ceil(seen.actualBoundingBoxRight) + around, 1),
      height: Math.max(top + Math.ceil(seen.actualBoundingBoxDescent) + around, 1) };
  },
  page_measure_letters__deps: ['$PageLetters_prepare'],
  page_measure_letters: function (text, size, outline, into) {
    var seen = PageLetters_prepare(UTF8ToString(text), size, outline);
    HEAPF32.set([-seen.left, seen.top, seen.width, seen.height, seen.advance], into >> 2);
  },
  page_draw_letters__deps: ['$PageLetters_prepare'],
  page_draw_letters: function (text, size, outline, into) {
    var seen = PageLetters_prepare(UTF8ToString(text), size, outline), brush = PageLetters.brush, font = brush.font;
    brush.canvas.width = seen.width;  // clears it, and forgets the font
    brush.canvas.height = seen.height;
    brush.font = font;
    brush.lineJoin = 'round';
    brush.lineWidth = 2 * outline;
    if (outline > 0) brush.strokeText(seen.text, seen.left, seen.top);
    brush.fillText(seen.text, seen.left, seen.top);
    var texels = brush.getImageData(0, 0, seen.width, seen.height).data;
    for (var i = 0; i < seen.width * seen.height; i++) HEAPU8[into + i] = texels[4 * i + 3];
  },
  page_send_picture__deps: ['$PagePictures'],
  page_send_picture: function (picture) {
    var bitmap = PagePictures.all[picture].bitmap;
    if (!bitmap) return 0;
    GLctx.texImage2D(GLctx.TEXTURE_2D, 0, GLctx.RGBA8, GLctx.RGBA, GLctx.UNSIGNED_BYTE, bitmap);
    return 1;
  },
  page_close_picture__deps: ['$PagePictures'],
  page_close_picture: function (picture) {
    PagePictures.all[picture].closed = true;
    if (PagePictures.all[picture].bitmap) PagePictures.all[picture].bitmap.close();
    delete PagePictures.all[picture];
  },

  // Phones show their keyboard for real text fields only: an unseen one takes part in the typing, with the same text and
  // selection. One for each kind, as a keyboard that is already open keeps its kind.
  $PageField: {
    all: [],
    shown: null,
    make: function (kind) {
      var field = document.createElement('input');
      field.style.cssText = 'position: fixed; left: 0; top: 0; width: 1px; height: 1px; opacity: 0; border: 0; font-size: 16px';
      field.type = kind == 3 ? 'password' : 'text';
      field.inputMode = ['text', 'numeric', 'email', 'text'][kind];
      field.autocapitalize = field.autocomplete = 'off';
      field.oninput = PageField.tell;
      field.onkeydown = field.onkeyup = field.onkeypress = function (e) {
        if (['Enter', 'Escape', 'Tab'].indexOf(e.key) < 0) e.stopPropagation();  // it comes as text
      };
      // A window that is left keeps its field; a keyboard that is put away does not.
      field.onblur = function () {
        if (PageField.shown != field || document.activeElement == field) return;
        PageField.shown = null;
        Module._kelbrin_keyboard_gone();
      };
      if (!PageField.all.length) document.addEventListener('selectionchange', PageField.tell);
      document.body.append(field);
      return PageField.all[kind] = field;
    },
    // The game counts characters, the page halves of them.
    tell: function () {
      var field = PageField.shown;
      if (!field || document.activeElement != field) return;
      var characters = function (end) { return Array.from(field.value.slice(0, end)).length; };
      ccall('kelbrin_edited', null, ['string', 'number', 'number'],
            [field.value, characters(field.selectionStart), characters(field.selectionEnd)]);
    },
  },
  page_has_keyboard__deps: ['$PageField'],
  page_has_keyboard: function () { return PageField.shown || matchMedia('(any-pointer: coarse)').matches ? 1 : 0; },
  page_show_keyboard__deps: ['$PageField'],
  page_show_keyboard: function (kind, most) {
    var field = PageField.shown = PageField.all[kind] || PageField.make(kind);
    if (most) field.maxLength = most; else field.removeAttribute('maxlength');
    field.focus({ preventScroll: true });
  },
  page_hide_keyboard__deps: ['$PageField'],
  page_hide_keyboard: function () {
    var field = PageField.shown;
    PageField.shown = null;
    if (field) field.blur();
  },
  page_set_edited__deps: ['$PageField'],
  page_set_edited: function (text, from, to) {
    var field = PageField.shown, value = UTF8ToString(text);
    if (!field) return;
    if (field.value != value) field.value = value;
    var halves = function (characters) { return Array.from(value).slice(0, characters).join('').length; };
    if (field.selectionStart != halves(from) || field.selectionEnd != halves(to)) field.setSelectionRange(halves(from), halves(to));
  },
  page_show_pointer: function (shape) { Module.canvas.style.cursor = ['default', 'pointer', 'text'][shape]; },
  page_taken_edges: function (into) {
    var style = getComputedStyle(document.documentElement), page = Module.canvas;
    ['left', 'top', 'right', 'bottom'].forEach(function (side, i) {
      var taken = parseFloat(style.getPropertyValue('--taken-' + side)) || 0;
      HEAPF32[(into >> 2) + i] = taken / (i % 2 ? page.clientHeight : page.clientWidth);
    });
  },
  page_open_sound: function (rate) {
    if (!window.AudioWorkletNode) return 0;
    Module.sound = new PageSound(document.getElementById('sound').href, rate, function (count) {
      var at = Module._kelbrin_mix(count) >> 2;
      return HEAPF32.slice(at, at + count);
    });
    return 1;
  },
  page_close_sound: function () { Module.sound.context.close(); },
  page_has_mouse: function () { return matchMedia('(pointer: fine)').matches ? 1 : 0; },
  // Browsers refuse, and complain, before the page was touched.
  page_vibrate: function (milliseconds) {
    var touch = navigator.userActivation;  // some do not tell
    if (navigator.vibrate && (!touch || touch.hasBeenActive)) navigator.vibrate(milliseconds);
  },
  page_copy: function (text) {
    if (navigator.clipboard) navigator.clipboard.writeText(UTF8ToString(text)).catch(function () {});
  },
});

// The packaged tree as the program sees it. All names and sizes are there from the start. Contents come in two pieces
// for what the start needs, later one by one: what the game asks for, and meanwhile what it will soon want.
'use strict';

// Makes of pictures what the graphics card takes, beside the program.
class PictureDecoder {
  constructor(script) {
    this.waiting = new Map();  // by number
    this.last = 0;
    this.worker = new Worker(script);
    this.worker.onmessage = ({ data: [number, bitmap, error] }) => {
      const [done, fail] = this.waiting.get(number);
      this.waiting.delete(number);
      bitmap ? done(bitmap) : fail(error);
    };
    // Then the program decodes them itself.
    this.worker.onerror = () => {
      this.worker = null;
      for (const [, fail] of this.waiting.values()) fail('no decoder');
    };
  }

  // Without a width the picture keeps its size.
  decode(bytes, width, height) {
    return new Promise((done, fail) => {
      if (!this.worker) return fail('no decoder');
      this.waiting.set(++this.last, [done, fail]);
      this.worker.postMessage([this.last, bytes, width, height]);
    });
  }
}

class PageFiles {
  // {tables: [paths], pictures: [paths], soon: [paths], files: {path: [address, bytes, width, height]}}
  // `progress` hears which share of what the start needs has come.
  constructor(index, decoder, progress) {
    this.index = index;
    this.decoder = decoder;
    this.progress = progress;
    this.opened = [];  // in the order of their first use
    this.files = new Map();
    for (const [path, [address, bytes, width, height]] of Object.entries(index.files)) {
      this.files.set(path, { path, address, bytes, size: width ? [width, height] : null });
    }
    this.wanted = [...index.tables, ...index.pictures].reduce((sum, path) => sum + index.files[path][1], 0);
    this.here = 0;
  }

  mount(FS, root) {
    const files = this, folders = new Map();
    let ops = null;
    this.root = root + '/';
    for (const file of this.files.values()) {
      const cut = file.path.lastIndexOf('/') + 1, place = '/' + this.root + file.path.slice(0, cut);
      if (!folders.has(place)) {
        FS.mkdirTree(place);
        folders.set(place, FS.lookupPath(place).node);
      }
      const folder = folders.get(place), node = folder.node_ops.mknod(folder, file.path.slice(cut), 0o100444, 0);
      ops ??= Object.assign({}, node.stream_ops, { open(stream) { files.open(stream.node.packaged); } });
      node.stream_ops = ops;
      node.usedBytes = file.bytes;
      node.contents = file.contents;
      node.packaged = file;
      file.node = node;
    }
  }

  fill(file, bytes) {
    if (file.contents) return;
    file.contents = bytes;
    if (file.node) Object.assign(file.node, { contents: bytes, usedBytes: bytes.length });
  }

  // ── The start ──

  // What the program reads by itself; it cannot begin before.
  async takeTables(coming) {
    return this.take(this.index.tables, (await coming).body.pipeThrough(new DecompressionStream('gzip')));
  }

  // They are decoded as they come.
  async takePictures(coming) {
    const files = this.index.pictures.map(path => this.files.get(path));
    for (const file of files) file.coming = new Promise(done => { file.came = done; });
    try {
      await this.take(this.index.pictures, (await coming).body, file => {
        this.begin(file);
        file.came();
      });
    } catch (error) {
      console.warn('[files] pictures come one by one: ' + error);
      for (const file of files) if (!file.contents) file.came(this.fetchPatiently(file));
    }
  }

  // For what is shown before everything else.
  async takeFirst(path) {
    const file = this.files.get(path);
    await this.fetch(file);
    this.begin(file);
  }

  begin(file) {
    file.picture = this.decoder.decode(file.contents);
    file.picture.catch(() => {});  // whoever asks for it hears of that
  }

  // Files that follow each other without anything between.
  async take(paths, stream, taken) {
    const reader = stream.getReader();
    let part = new Uint8Array();
    for (const path of paths) {
      const file = this.files.get(path), bytes = new Uint8Array(file.bytes);
      for (let at = 0; at < bytes.length;) {
        if (!part.length) {
          const { value, done } = await reader.read();
          if (done) throw new Error('the end is missing');
          part = value;
          this.progress((this.here += part.length) / this.wanted);
        }
        const piece = part.subarray(0, bytes.length - at);
        bytes.set(piece, at);
        at += piece.length;
        part = part.subarray(piece.length);
      }
      this.fill(file, bytes);
      taken?.(file);
    }
  }

  // ── Later ──

  file(path) { return this.files.get(path.slice(path.indexOf(this.root) + this.root.length)); }

  has(path) {
    // Of a picture in two densities the game reads the finer one.
    const file = this.file(path.replace(/\.\w+$/, '@2x$&')) ?? this.file(path);
    if (!file || file.contents || file.failed) return true;
    this.fetch(file);
    return false;
  }

  fetch(file) { return file.coming ??= this.fetchPatiently(file); }

  async fetchPatiently(file) {
    let failure;
    for (const pause of [1, 3, 9, 0]) {
      try {
        const answer = await fetch(file.address);
        if (answer.ok) return this.fill(file, new Uint8Array(await answer.arrayBuffer()));
        failure = answer.status;
      } catch (e) {
        failure = e.message;
      }
      await new Promise(done => setTimeout(done, pause * 1000));
    }
    console.error('[files] ' + file.path + ': ' + failure);
    file.coming = null;
    file.failed = true;  // the next open tries once more, in the way that waits
  }

  note(file) {
    if (!file.used) { file.used = true; this.opened.push(file.path); }
  }

  // Whoever opens a file that is not here must wait for it, and everything else with him.
  open(file) {
    this.note(file);
    if (file.contents || !file.bytes) return;
    console.warn('[files] everything waits for ' + file.path);
    const request = new XMLHttpRequest();
    request.open('GET', file.address, false);
    request.overrideMimeType('text/plain; charset=x-user-defined');
    request.send();
    if (request.status != 200) { file.node.usedBytes = 0; return; }
    this.fill(file, Uint8Array.from(request.responseText, letter => letter.charCodeAt(0)));
  }

  async fetchSoon() {
    for (const file of this.files.values()) {
      file.picture?.then(bitmap => bitmap.close(), () => {});  // nobody wanted it
      file.picture = null;
    }
    const left = this.index.soon.map(path => this.files.get(path));
    await Promise.all([0, 1, 2].map(async () => {
      while (left.length) { const file = left.shift(); if (!file.contents) await this.fetch(file); }
    }));
  }

  // ── Pictures ──

  sizeOfPicture(path) { return this.file(path)?.size; }

  // Without a width the picture keeps its size.
  async decode(path, width, height) {
    const file = this.file(path);
    this.note(file);
    if (!file.contents) await this.fetch(file);
    if (!file.contents) throw new Error(path + ' is missing');
    if (width || !file.picture) return this.decoder.decode(file.contents, width, height);
    const picture = file.picture;
    file.picture = null;  // whoever takes it closes it
    return picture;
  }
}

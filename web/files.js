// The packaged tree as the program sees it. All names and sizes are there from the start. Contents come in one piece
// for what the start needs, later one by one: what the game asks for, and meanwhile what it will soon want.
'use strict';

class PageFiles {
  // {first: [address, bytes], start: [paths], soon: [paths], files: {path: [address, bytes, width, height]}}
  constructor(index) {
    this.index = index;
    this.nodes = new Map();  // by full path
    this.coming = new Map();
    this.opened = [];        // in the order of their first use
  }

  mount(FS, root) {
    const files = this;
    let ops = null;
    for (const [path, [address, bytes, width, height]] of Object.entries(this.index.files)) {
      const full = root + '/' + path;
      FS.mkdirTree(full.slice(0, full.lastIndexOf('/')));
      const node = FS.create(full, 0o444);
      ops ??= Object.assign({}, node.stream_ops, { open(stream) { files.open(stream.node); } });
      node.stream_ops = ops;
      node.usedBytes = bytes;  // its contents are still missing
      node.packaged = { path, address, size: width ? [width, height] : null };
      this.nodes.set(full, node);
    }
    this.root = root;
  }

  // ── The start ──

  async fetchStart(progress) {
    const [address, bytes] = this.index.first, answer = await fetch(address);
    if (!answer.ok) throw new Error(address + ': ' + answer.status);
    let have = 0;
    const counted = new TransformStream({
      transform(part, out) { progress((have += part.length) / bytes); out.enqueue(part); },
    });
    const whole = answer.body.pipeThrough(counted).pipeThrough(new DecompressionStream('gzip'));
    return new Uint8Array(await new Response(whole).arrayBuffer());
  }

  async fetchOne(path) {
    const answer = await fetch(this.index.files[path][0]);
    if (!answer.ok) throw new Error(path + ': ' + answer.status);
    return new Uint8Array(await answer.arrayBuffer());
  }

  unpack(pack) {
    let at = 0;
    for (const path of this.index.start) {
      this.fill(this.nodes.get(this.root + '/' + path), pack.subarray(at, at += this.index.files[path][1]));
    }
  }

  fill(node, bytes) {
    if (!node.contents) { node.contents = bytes; node.usedBytes = bytes.length; }
  }

  // ── Later ──

  node(path) { return this.nodes.get(path[0] == '/' ? path : '/' + path); }

  has(path) {
    // Of a picture in two densities the game reads the finer one.
    const node = this.node(path.replace(/\.\w+$/, '@2x$&')) ?? this.node(path);
    if (!node || node.contents || node.failed) return true;
    this.fetch(node);
    return false;
  }

  fetch(node) {
    let coming = this.coming.get(node);
    if (!coming) {
      coming = this.fetchPatiently(node).then(() => this.coming.delete(node));
      this.coming.set(node, coming);
    }
    return coming;
  }

  async fetchPatiently(node) {
    for (const pause of [1, 3, 9, 0]) {
      try {
        const answer = await fetch(node.packaged.address);
        if (answer.ok) return this.fill(node, new Uint8Array(await answer.arrayBuffer()));
        node.failure = answer.status;
      } catch (e) {
        node.failure = e.message;
      }
      await new Promise(done => setTimeout(done, pause * 1000));
    }
    console.error('[files] ' + node.packaged.path + ': ' + node.failure);
    node.failed = true;  // the next open tries once more, in the way that waits
  }

  // Whoever opens a file that is not here must wait for it, and everything else with him.
  open(node) {
    if (!node.used) { node.used = true; this.opened.push(node.packaged.path); }
    if (node.contents || !node.usedBytes) return;
    console.warn('[files] everything waits for ' + node.packaged.path);
    const request = new XMLHttpRequest();
    request.open('GET', node.packaged.address, false);
    request.overrideMimeType('text/plain; charset=x-user-defined');
    request.send();
    if (request.status != 200) { node.usedBytes = 0; return; }
    this.fill(node, Uint8Array.from(request.responseText, letter => letter.charCodeAt(0)));
  }

  async fetchSoon() {
    const left = this.index.soon.map(path => this.nodes.get(this.root + '/' + path));
    await Promise.all([0, 1, 2].map(async () => {
      while (left.length) { const node = left.shift(); if (!node.contents) await this.fetch(node); }
    }));
  }

  // ── Pictures ──

  sizeOfPicture(path) { return this.node(path)?.packaged.size; }

  // Beside the program, into what the graphics card takes.
  async decode(path) {
    const node = this.node(path);
    if (!node.used) { node.used = true; this.opened.push(node.packaged.path); }
    if (!node.contents) await this.fetch(node);
    if (!node.contents) throw new Error(path + ' is missing');
    return createImageBitmap(new Blob([node.contents]), { premultiplyAlpha: 'premultiply', colorSpaceConversion: 'none' });
  }
}

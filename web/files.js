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

// In which order files come. What is small holds up nobody. A duel is called off when one side takes too long to load, so
// what it needs goes ahead of the rest once somebody is about to fight. Letters and emoji that only players write can wait.
const SMALL = 0, DUEL = 1, ASKED = 2, SOON = 3, LETTERS = 4;
const AT_ONCE = [6, 4, 6, 2, 1];  // downloads; beside a duel's there is room for small ones
const MOST_OF_SMALL = 64000;      // bytes; nearly all that pages, the base and the world map show

// What the game asks for comes first, then what it will soon want. While the network is gone one request tries again and
// again; nothing is given up.
class FileQueue {
  // `bring` fetches one file; `troubled` hears once that the game waits for a lost network, and when that is back.
  constructor(bring, troubled) {
    this.bring = bring;
    this.troubled = troubled;
    this.waiting = AT_ONCE.map(() => new Set());
    this.running = new Set();
    this.failures = 0;  // since something last came
    this.told = false;  // that the network is lost
    this.kept = 0;      // by how many it is kept for what the game asks for
  }

  keep(change) {
    this.kept += change;
    this.work();
  }

  add(file, rank) {
    if (rank < file.rank) {
      this.waiting[file.rank]?.delete(file);
      file.rank = rank;
    }
    this.waiting[file.rank].add(file);
    this.look();
    this.work();
  }

  work() {
    for (;;) {
      const ranks = [...AT_ONCE.keys()].filter(rank => this.waiting[rank].size && (rank <= ASKED || !this.kept));
      const rank = ranks[this.failures % ranks.length];  // a file that fails again and again holds up nobody else
      if (rank == null || this.running.size >= (this.failures ? 1 : AT_ONCE[rank])) return;
      // The last files of a duel do not share the network either.
      if (rank > DUEL && [...this.running].some(file => file.rank == DUEL)) return;
      const [file] = this.waiting[rank];
      this.waiting[rank].delete(file);
      this.running.add(file);
      this.run(file).then(() => {
        this.running.delete(file);
        this.work();
      });
    }
  }

  async run(file) {
    try {
      await this.bring(file);
      this.failures = 0;
      this.tell(false);
    } catch (error) {
      this.waiting[file.rank].add(file);
      ++this.failures;
      this.look();
      const online = new Promise(done => addEventListener('online', done, { once: true }));
      await Promise.race([after(Math.min(this.failures, 10)), online]);
    }
  }

  look() {
    if (this.failures > 2 && this.waiting.findIndex(files => files.size) <= ASKED) this.tell(true);
  }

  tell(lost) {
    if (lost != this.told) this.troubled(this.told = lost);
  }
}

class PageFiles {
  // {tables: [paths], pictures: [paths], soon: [paths], duel: [paths], letters: [paths],
  //  files: {path: [address, bytes, width, height]}}
  // `progress` hears which share of what the start needs has come, `troubled` whether the game waits for a lost network,
  // `missing` that the host no longer has a file.
  constructor(index, decoder, { progress, troubled, missing }) {
    this.index = index;
    this.decoder = decoder;
    this.progress = progress;
    this.missing = missing;
    this.queue = new FileQueue(file => this.bring(file), troubled);
    this.opened = [];  // in the order of their first use
    this.files = new Map();
    for (const [path, [address, bytes, width, height]] of Object.entries(index.files)) {
      const file = { path, address, bytes, size: width ? [width, height] : null };
      file.rank = Infinity;
      file.rankAsked = bytes < MOST_OF_SMALL ? SMALL : ASKED;
      file.settled = new Promise(done => { file.settle = done; });  // it is here, or lost for this visit
      this.files.set(path, file);
    }
    for (const path of index.duel) this.files.get(path).rankAsked = DUEL;
    for (const path of index.letters) this.files.get(path).rankAsked = LETTERS;
    this.wanted = [...index.tables, ...index.pictures].reduce((sum, path) => sum + index.files[path][1], 0);
    this.taken = 0;
    this.fetched = 0;  // bytes of files that came one by one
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
      ops ??= Object.assign({}, node.stream_ops, {
        open(stream) {
          if (files.opens(stream.node.packaged)) return;
          FS.closeStream(stream.fd);
          throw new FS.ErrnoError(6);  // try again
        },
      });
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
    file.settle();
  }

  // ── The start ──

  // What the program reads by itself; it cannot begin before.
  takeTables(address) {
    const stream = streamOf(allBytesOf(address)).pipeThrough(new DecompressionStream('gzip'));
    return this.take(this.index.tables, stream.getReader());
  }

  // They are decoded as they come.
  async takePictures(address) {
    const files = this.index.pictures.map(path => this.files.get(path)), pieces = allBytesOf(address);
    for (const file of files) file.travels = true;
    try {
      await this.take(this.index.pictures, { read: () => pieces.next() }, file => this.begin(file));
    } catch (error) {
      console.warn('[files] pictures come one by one: ' + error);
      for (const file of files) {
        file.travels = false;
        this.want(file, true);
      }
    }
  }

  // For what is shown before everything else.
  async takeFirst(path) {
    const file = this.files.get(path);
    this.want(file, true);
    await file.settled;
    if (file.contents) this.begin(file);
  }

  begin(file) {
    file.picture = this.decoder.decode(file.contents);
    file.picture.catch(() => {});  // whoever asks for it hears of that
  }

  // Files that follow each other without anything between.
  async take(paths, reader, taken) {
    let part = new Uint8Array();
    for (const path of paths) {
      const file = this.files.get(path), bytes = new Uint8Array(file.bytes);
      for (let at = 0; at < bytes.length;) {
        if (!part.length) {
          const { value, done } = await reader.read();
          if (done) throw new Error('the end is missing');
          part = value;
          this.progress((this.taken += part.length) / this.wanted);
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

  // Is there nothing to wait for?
  has(path) {
    // Of a picture in two densities the game reads the finer one.
    const file = this.file(path.replace(/\.\w+$/, '@2x$&')) ?? this.file(path);
    if (!file || file.contents || file.lost) return true;
    this.want(file, true);
    return false;
  }

  want(file, asked) {
    if (!file.contents && !file.lost && !file.travels && !file.runs) this.queue.add(file, asked ? file.rankAsked : SOON);
  }

  async bring(file) {
    const bytes = new Uint8Array(file.bytes);
    let came = 0;
    file.runs = true;
    try {
      for await (const part of bytesOf(file.address)) {
        bytes.set(part, came);
        came += part.length;
        this.fetched += part.length;
      }
      if (came < bytes.length) throw new Error('the end is missing');
      this.fill(file, bytes);
    } catch (error) {
      if (!(error instanceof Missing)) throw error;
      file.lost = true;
      file.settle();
      this.missing(file);
    } finally {
      file.runs = false;
    }
  }

  note(file) {
    if (!file.used) { file.used = true; this.opened.push(file.path); }
  }

  // Nobody waits inside the program: whoever is too early asks again once the file is here.
  opens(file) {
    this.note(file);
    if (file.contents || !file.bytes) return true;
    if (!file.lost) console.error('[files] opened before it came: ' + file.path);
    this.want(file, true);
    return false;
  }

  fetchSoon() {
    for (const file of this.files.values()) {
      file.picture?.then(bitmap => bitmap.close(), () => {});  // nobody wanted it
      file.picture = null;
    }
    for (const path of this.index.soon) this.want(this.files.get(path), false);
  }

  // ── Pictures ──

  sizeOfPicture(path) { return this.file(path)?.size; }

  // Without a width the picture keeps its size.
  async decode(path, width, height) {
    const file = this.file(path);
    this.note(file);
    this.want(file, true);
    await file.settled;
    if (!file.contents) throw new Error(path + ' is missing');
    if (width || !file.picture) return this.decoder.decode(file.contents, width, height);
    const picture = file.picture;
    file.picture = null;  // whoever takes it closes it
    return picture;
  }
}

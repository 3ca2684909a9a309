// The player's folder, kept in the browser's database. Changes gather for a moment, then all go in together. When the
// page closes there is no time for a second step: one transaction is asked for and committed in the same breath.
'use strict';

const PATIENCE = 3;  // failures in a row before the player is told

class PageFolder {
  constructor(FS, path, tell) {
    this.FS = FS;
    this.path = path;
    this.tell = tell;    // called when keeping begins to fail, with 'none' or 'full'
    this.failures = 0;   // since something was last kept
    this.dirty = new Set();
    FS.mkdirTree(path);
    const absolute = name => name[0] == '/' ? name : '/' + name;
    const watch = (name, touched) => {
      const plain = FS[name];
      FS[name] = (...words) => {
        const result = plain(...words);
        touched(...words);
        return result;
      };
    };
    watch('unlink', name => this.changed(absolute(name)));
    watch('close', stream => { if (stream.flags & 3) this.changed(stream.path); });
    watch('rename', (from, to) => this.moved(absolute(from), absolute(to)));
    const keep = () => this.keep();
    addEventListener('visibilitychange', () => document.hidden && keep());
    addEventListener('pagehide', keep);
  }

  // What cannot be read is not written over either: it may be there the next time.
  async load() {
    try {
      const base = await this.open(), files = base.transaction('files').objectStore('files');
      const [names, contents] = await Promise.all([this.answer(files.getAllKeys()), this.answer(files.getAll())]);
      names.forEach((name, i) => {
        this.FS.mkdirTree(name.slice(0, name.lastIndexOf('/')));
        this.FS.writeFile(name, contents[i]);
      });
      this.dirty.clear();
      this.loaded = true;
    } catch (error) {
      console.warn('[files] nothing is kept: ' + error);
      this.tell('none');
    }
  }

  answer(request) {
    return new Promise((yes, no) => {
      request.onsuccess = () => yes(request.result);
      request.onerror = () => no(request.error);
    });
  }

  async open() {
    const opening = indexedDB.open('kelbrin', 1);
    opening.onupgradeneeded = () => opening.result.createObjectStore('files');
    const base = this.base = await this.answer(opening);
    base.onclose = base.onversionchange = () => this.failed(base, 'closed from outside');
    return base;
  }

  *files(folder) {
    for (const name of this.FS.readdir(folder)) {
      const path = folder + '/' + name;
      if (name == '.' || name == '..') continue;
      if (this.FS.isDir(this.FS.stat(path).mode)) yield* this.files(path); else yield path;
    }
  }

  moved(from, to) {
    for (const path of this.FS.isDir(this.FS.stat(to).mode) ? this.files(to) : [to]) {
      this.changed(path);
      this.changed(from + path.slice(to.length));
    }
  }

  changed(name) {
    if (!name?.startsWith(this.path + '/')) return;
    this.dirty.add(name);
    this.timer ??= setTimeout(() => this.keep(), 300);
  }

  keep() {
    clearTimeout(this.timer);
    this.timer = null;
    if (!this.loaded || !this.dirty.size) return;
    const base = this.base, names = [...this.dirty];
    if (!base) {
      this.opening ??= this.open().then(() => this.keep(), error => this.failed(null, error)).finally(() => { this.opening = null; });
      return;
    }
    try {
      const writing = base.transaction('files', 'readwrite'), files = writing.objectStore('files');
      writing.oncomplete = () => { this.failures = 0; };
      writing.onabort = () => this.failed(base, writing.error, names);
      for (const name of names) {
        this.FS.analyzePath(name).exists ? files.put(this.FS.readFile(name), name) : files.delete(name);
      }
      this.dirty.clear();
      writing.commit?.();
    } catch (error) {
      this.failed(base, error, names);
    }
  }

  // The storage is full, or was emptied; phones also close it behind a page that sleeps. All files go into a new one, as
  // soon as that can be had.
  failed(base, error, names = []) {
    if (base != this.base) return;  // told before
    base?.close();
    this.base = null;
    for (const path of [...names, ...this.files(this.path)]) this.dirty.add(path);
    if (++this.failures == PATIENCE) {
      console.warn('[files] not kept: ' + error);
      this.tell(error?.name == 'QuotaExceededError' ? 'full' : 'none');
    }
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.keep(), this.failures < PATIENCE ? 1000 : 10000);
  }
}

// The player's folder, kept in the browser's database. Changes gather for a moment, then all go in together. When the
// page closes there is no time for a second step: one transaction is asked for and committed in the same breath.
'use strict';

class PageFolder {
  constructor(FS, path, lost) {
    this.FS = FS;
    this.path = path;
    this.lost = lost;  // called when nothing can be kept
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

  async load() {
    try {
      await this.read();
    } catch (error) {
      console.warn('[files] nothing is kept: ' + error);
      this.lost();
    }
  }

  async read() {
    const answer = request => new Promise((yes, no) => {
      request.onsuccess = () => yes(request.result);
      request.onerror = () => no(request.error);
    });
    const opening = indexedDB.open('kelbrin', 1);
    opening.onupgradeneeded = () => opening.result.createObjectStore('files');
    const base = await answer(opening);
    const files = base.transaction('files').objectStore('files');
    const [names, contents] = await Promise.all([answer(files.getAllKeys()), answer(files.getAll())]);
    names.forEach((name, i) => {
      this.FS.mkdirTree(name.slice(0, name.lastIndexOf('/')));
      this.FS.writeFile(name, contents[i]);
    });
    this.dirty.clear();
    this.base = base;
  }

  moved(from, to) {
    if (this.FS.isDir(this.FS.stat(to).mode)) {
      for (const name of this.FS.readdir(to)) if (name != '.' && name != '..') this.moved(from + '/' + name, to + '/' + name);
    } else {
      this.changed(from);
      this.changed(to);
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
    if (!this.base || !this.dirty.size) return;
    const names = [...this.dirty];
    this.dirty.clear();
    const again = error => {
      console.error('[files] not kept: ' + error);
      this.lost();
      names.forEach(name => this.dirty.add(name));  // with the next change
    };
    try {
      const writing = this.base.transaction('files', 'readwrite'), files = writing.objectStore('files');
      writing.onabort = () => again(writing.error);
      for (const name of names) {
        this.FS.analyzePath(name).exists ? files.put(this.FS.readFile(name), name) : files.delete(name);
      }
      writing.commit?.();
    } catch (error) {
      again(error);  // the database was emptied or closed from outside
    }
  }
}

// Lets files travel from a host that sends one after the other: node downloads.js WEB
// Whoever waits for its turn is not cut off, whoever waits at a dead link is.
'use strict';
const fs = require('fs'), path = require('path'), vm = require('vm');

const FILES = 3, LONG = 60;  // seconds that one is on its way

// Answers how often files were asked for within so many seconds, and how many have come.
async function travel(seconds, linkDies) {
  let now = 0, asked = 0, come = 0, timers = [];
  const line = [];
  const page = vm.createContext({
    AbortController,
    performance: { now: () => now },
    setTimeout: (work, wait) => { timers.push({ work, at: now + wait }); return timers.at(-1); },
    clearTimeout: timer => { timers = timers.filter(other => other != timer); },
    fetch: async (_, { signal }) => {
      const file = { left: LONG };
      ++asked;
      line.push(file);
      signal.onabort = () => {
        line.splice(line.indexOf(file), 1);
        file.fail(new Error('cut off'));
      };
      const read = () => new Promise((done, fail) => Object.assign(file, { done, fail }));
      return { ok: true, headers: new Map(), body: { getReader: () => ({ read, cancel: async () => {} }) } };
    },
  });
  vm.runInContext(fs.readFileSync(path.join(process.argv[2], 'downloads.js'), 'utf8'), page);
  const take = async () => {
    for await (const _ of page.allBytesOf('file'));
    ++come;
  };
  for (let i = 0; i < FILES; ++i) take().catch(() => {});
  for (; now < 1000 * seconds; now += 1000) {
    await new Promise(setImmediate);
    const due = timers.filter(timer => timer.at <= now);
    timers = timers.filter(timer => timer.at > now);
    for (const { work } of due) work();
    await new Promise(setImmediate);
    if (!line.length || now >= 1000 * linkDies) continue;
    line[0].left-- ? line[0].done({ value: new Uint8Array(1) }) : line.shift().done({ done: true });
  }
  return { asked, come };
}

let failed = false;
function expect(name, { asked, come }, good) {
  console.log('%s %s: asked %d times for %d files, %d came', good ? 'ok ' : 'BAD', name, asked, FILES, come);
  failed ||= !good;
}
(async () => {
  const slow = await travel(FILES * LONG + 10, Infinity), dead = await travel(60, 30);
  expect('a slow link', slow, slow.asked == FILES && slow.come == FILES);
  expect('a dead link', dead, dead.asked == 2 * FILES);
  process.exit(failed ? 1 : 0);
})();

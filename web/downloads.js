// Downloads over networks that stall and break off.
'use strict';

const SILENCE = 20;          // seconds; then a connection counts as broken
const PAUSES = [1, 3, 9];    // seconds between the tries of whoever cannot wait for ever
let heard = 0;               // when something last came, of whatever file: many hosts send one after the other
const after = seconds => new Promise(done => setTimeout(done, 1000 * seconds));

// The host answers, but has no such file, or some page in its place.
class Missing extends Error {}

async function* bytesOf(address) {
  const stop = new AbortController();
  let timer;
  const patient = async promise => {
    const began = performance.now();
    const look = () => {
      const left = 1000 * SILENCE - (performance.now() - Math.max(began, heard));
      left > 0 ? timer = setTimeout(look, left) : stop.abort();
    };
    look();
    try { return await promise; } finally { clearTimeout(timer); }
  };
  const answer = await patient(fetch(address, { signal: stop.signal }));
  const page = answer.headers.get('Content-Type')?.startsWith('text/html');
  if (answer.status == 404 || answer.status == 410 || (answer.ok && page)) throw new Missing(address);
  if (!answer.ok) throw new Error(address + ': ' + answer.status);
  const reader = answer.body.getReader();
  try {
    for (;;) {
      const { value, done } = await patient(reader.read());
      heard = performance.now();
      if (done) return;
      yield value;
    }
  } finally {
    reader.cancel().catch(() => {});
  }
}

// Where one try broke off the next one goes on.
async function* allBytesOf(address) {
  let came = 0;
  for (const pause of [...PAUSES, null]) {
    let at = 0;
    try {
      for await (const part of bytesOf(address)) {
        const known = Math.max(0, Math.min(came - at, part.length));
        at += part.length;
        came = Math.max(came, at);
        if (known < part.length) yield part.subarray(known);
      }
      return;
    } catch (error) {
      if (pause == null || error instanceof Missing) throw error;
    }
    await after(pause);
  }
}

function streamOf(pieces) {
  return new ReadableStream({
    async pull(stream) {
      const { value, done } = await pieces.next();
      done ? stream.close() : stream.enqueue(value);
    },
  });
}

async function patiently(work) {
  for (const pause of PAUSES) {
    try {
      return await work();
    } catch {
      await after(pause);
    }
  }
  return work();
}

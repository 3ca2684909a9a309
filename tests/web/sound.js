// Lets the page's sound run beside frames of a game, some of them long: node sound.js WEB
// A single long frame may be heard once; it must not make all that follows late.
'use strict';
const fs = require('fs'), path = require('path'), vm = require('vm');

const RATE = 44100, BLOCK = 128;
let Player;
class AudioWorkletProcessor {
  constructor() { this.port = {}; }
}
vm.runInNewContext(fs.readFileSync(path.join(process.argv[2], 'sound.js'), 'utf8'), {
  AudioWorkletProcessor, sampleRate: RATE, registerProcessor: (_, made) => { Player = made; },
});

// `long` answers how many seconds the frame that begins at that time takes, if it is a long one. Answers how many blocks
// had gaps, and how many seconds late sound was on average over the last ten seconds.
function play(seconds, long) {
  const player = new Player(), asked = [], out = new Float32Array(BLOCK);
  player.port.postMessage = count => asked.push(count);
  let free = 0, waiting = 0, gaps = 0, late = 0, blocks = 0;  // the page answers when its frame has ended
  for (let now = 0, frame = 0; now < seconds; now += BLOCK / RATE) {
    if (now >= frame) {
      free = now + (long(frame) || 0.006);
      frame = Math.max(free, frame + 1 / 60);
    }
    while (now >= free && asked.length) {
      waiting += asked[0];
      player.port.onmessage({ data: new Float32Array(asked.shift()).fill(1) });
    }
    out.fill(0);
    player.process([], [[out]]);
    waiting -= out.filter(sample => sample).length;
    if (now > 1 && out.includes(0)) ++gaps;
    if (now > seconds - 10) { late += waiting / RATE; ++blocks; }
  }
  return { gaps, late: late / blocks };
}

let failed = false;
function expect(name, { gaps, late }, mostGaps, latest) {
  const good = gaps <= mostGaps && late <= latest;
  console.log('%s %s: %d blocks with gaps, %d ms late', good ? 'ok ' : 'BAD', name, gaps, Math.round(1000 * late));
  failed ||= !good;
}
const once = (at, length) => { let done = false; return now => !done && now >= at && (done = true) && length; };
const often = (every, length) => { let next = every; return now => now >= next && (next = now + every) && length; };
expect('even frames', play(30, () => 0), 0, 0.05);
expect('one frame of 60 ms', play(60, once(5, 0.06)), 10, 0.05);
expect('a scene that loads for a second', play(20, once(5, 1)), 400, 0.05);
expect('frames of 60 ms every half a second', play(60, often(0.5, 0.06)), 30, 0.1);
process.exit(failed ? 1 : 0);

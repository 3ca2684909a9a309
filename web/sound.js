// Plays what the program mixes. The same script runs in the page and, as its helper, beside it: there samples wait for
// their turn, so that a long frame of the game is not heard.
'use strict';

class PageSound {
  // mix(count) answers the next samples.
  constructor(script, rate, mix) {
    const context = this.context = new AudioContext({ sampleRate: rate });
    context.audioWorklet.addModule(script).then(() => {
      const player = new AudioWorkletNode(context, 'player', { numberOfInputs: 0, outputChannelCount: [1] });
      player.port.onmessage = ({ data: count }) => player.port.postMessage(mix(count));
      player.connect(context.destination);
    }).catch(error => console.warn('[sound] ' + error));

    // What began while nobody could hear it is over.
    const LONGEST = 4;  // seconds
    context.onstatechange = () => { if (context.state == 'running') mix(LONGEST * rate); };
    // Nobody hears a tab that is not in front. Browsers let sound begin within a touch, a click or a key; calls and alarms
    // end it, too.
    const hear = () => {
      if (document.hidden) context.suspend();
      else if (context.state != 'running') context.resume().catch(() => {});
    };
    for (const kind of ['visibilitychange', 'pointerdown', 'pointerup', 'touchend', 'keydown']) addEventListener(kind, hear, true);
    hear();
  }
}

if (typeof AudioWorkletProcessor != 'undefined') {
  const LEAST = 2048, MOST = 8192;  // samples that wait: 46 to 186 ms

  registerProcessor('player', class extends AudioWorkletProcessor {
    constructor() {
      super();
      this.parts = [];
      this.at = 0;       // in the first part
      this.ahead = 0;    // samples that wait or were asked for
      this.wanted = LEAST;
      this.port.onmessage = ({ data: samples }) => this.parts.push(samples);
    }

    process(_, [[out]]) {
      let done = 0;
      while (done < out.length && this.parts.length) {
        const part = this.parts[0].subarray(this.at, this.at + out.length - done);
        out.set(part, done);
        done += part.length;
        this.at += part.length;
        if (this.at == this.parts[0].length) { this.parts.shift(); this.at = 0; }
      }
      this.ahead -= done;
      // Whoever comes too late once is asked earlier from then on.
      if (done < out.length && this.started) this.wanted = Math.min(this.wanted + 1024, MOST);
      this.started ||= done > 0;
      if (this.ahead <= this.wanted - 512) {
        this.port.postMessage(this.wanted - this.ahead);
        this.ahead = this.wanted;
      }
      return true;
    }
  });
}

// Plays what the program mixes. The same script runs in the page and, as its helper, beside it: there samples wait for
// their turn, so that a long frame of the game is not heard.
'use strict';

class PageSound {
  // mix(count) answers the next samples.
  constructor(script, rate, mix) {
    const context = this.context = new AudioContext({ sampleRate: rate });
    patiently(() => context.audioWorklet.addModule(script)).then(() => {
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
  // Samples that wait: what is heard comes so much later, 46 to 186 ms.
  const LEAST = 2048, MOST = 8192, STEP = 1024;
  const PERIOD = 10 * sampleRate;

  registerProcessor('player', class extends AudioWorkletProcessor {
    constructor() {
      super();
      this.parts = [];
      this.at = 0;        // in the first part
      this.here = 0;      // samples that wait
      this.ahead = 0;     // with those that were asked for
      this.wanted = LEAST;
      this.gap = 0;       // samples that were missing without a pause
      this.lowest = MOST; // that waited at any time of this period
      this.played = 0;    // in this period
      this.port.onmessage = ({ data: samples }) => {
        this.parts.push(samples);
        this.here += samples.length;
      };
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
      this.here -= done;
      this.ahead -= done;
      this.started ||= done > 0;
      if (this.started) this.adapt(out.length, out.length - done);
      if (this.ahead <= this.wanted - 512) {
        this.port.postMessage(this.wanted - this.ahead);
        this.ahead = this.wanted;
      }
      return true;
    }

    // After a gap more samples wait, unless none would have been enough. What then is never used is given back.
    adapt(length, missing) {
      if (missing) {
        this.gap += missing;
      } else if (this.gap) {
        if (this.gap < MOST) this.wanted = Math.min(this.wanted + STEP, MOST);
        this.gap = 0;
      }
      this.lowest = Math.min(this.lowest, this.here);
      this.played += length;
      if (this.played < PERIOD) return;
      if (this.lowest > STEP + 256) this.wanted = Math.max(this.wanted - STEP, LEAST);
      this.lowest = MOST;
      this.played = 0;
    }
  });
}

// Decodes pictures beside the program into what the graphics card takes. The same script runs in the page and, as its
// helper, in a worker: handing a picture to the browser holds up whoever does it.
'use strict';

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
  }

  // Without a width the picture keeps its size.
  decode(bytes, width, height) {
    return new Promise((done, fail) => {
      this.waiting.set(++this.last, [done, fail]);
      this.worker.postMessage([this.last, bytes, width, height]);
    });
  }
}

if (typeof document == 'undefined') {
  onmessage = async ({ data: [number, bytes, width, height] }) => {
    try {
      const size = width ? { resizeWidth: width, resizeHeight: height, resizeQuality: 'high' } : {};
      const how = { premultiplyAlpha: 'premultiply', colorSpaceConversion: 'none', ...size };
      const bitmap = await createImageBitmap(new Blob([bytes]), how);
      postMessage([number, bitmap], [bitmap]);
    } catch (error) {
      postMessage([number, null, String(error)]);
    }
  };
}

// Decodes pictures for files.js in a worker: handing one to the browser holds up whoever does it.
'use strict';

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

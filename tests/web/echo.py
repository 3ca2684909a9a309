#!/usr/bin/env python3
"""Holds data channels between Chromium and the echo program: echo.py PROGRAM [LOSS], with this share of all datagrams
lost each way. Reliable messages must all come, in order; most of the fast ones must; a long one must come whole. When
the link has been broken for a while they come again soon."""
import json, pathlib, signal, subprocess, sys, tempfile
sys.path.insert(0, str(pathlib.Path(__file__).parents[2] / 'web'))
from browser import Browser
from serve import Site

MESSAGES = 200
SCRIPT = '''(async (port, messages) => {
  const began = performance.now(), since = () => Math.round(performance.now() - began);
  const report = {}, web = new WebSocket('ws://127.0.0.1:' + port + '/ws');
  const peer = new RTCPeerConnection({ iceServers: [] });
  const channel = (name, id, how) => Object.assign(peer.createDataChannel(name, { negotiated: true, id, ...how }), { binaryType: 'arraybuffer' });
  const reliable = channel('reliable', 1, { ordered: true });
  const fast = channel('fast', 2, { ordered: false, maxRetransmits: 0 });
  const send = signal => web.send('rtc:' + JSON.stringify(signal));
  peer.onicecandidate = e => e.candidate?.candidate && send({ mid: e.candidate.sdpMid, index: e.candidate.sdpMLineIndex, cand: e.candidate.candidate });
  let turn = Promise.resolve();
  web.onmessage = e => {
    const signal = JSON.parse(e.data.slice(4));
    turn = turn.then(async () => {
      if (signal.start) { await peer.setLocalDescription(await peer.createOffer()); send({ type: 'offer', sdp: peer.localDescription.sdp }); }
      else if (signal.sdp) await peer.setRemoteDescription(signal);
      else if (signal.cand) await peer.addIceCandidate({ candidate: signal.cand, sdpMid: signal.mid, sdpMLineIndex: signal.index });
    });
  };
  const pause = ms => new Promise(done => setTimeout(done, ms));
  for (const c of [reliable, fast]) while (c.readyState != 'open' && since() < 30000) await pause(20);
  report.open = since();
  for (const [name, c] of [['reliable', reliable], ['fast', fast]]) {
    const trips = [], sent = [], order = [];
    c.onmessage = e => { const n = +JSON.parse(e.data).n; order.push(n); trips.push(performance.now() - sent[n]); };
    for (let n = 0; n < messages; ++n) { sent.push(performance.now()); c.send(JSON.stringify({ n, text: 'x'.repeat(200) })); await pause(5); }
    // Lost ones of the fast channel never come.
    for (let left = c == reliable ? 1200 : 100; left && trips.length < messages; --left) await pause(50);
    trips.sort((a, b) => a - b);
    report[name] = { came: order.length, ordered: order.every((n, i) => !i || n > order[i - 1]), median: +trips[trips.length >> 1]?.toFixed(1), worst: +trips.at(-1)?.toFixed(1) };
  }
  // In parts, as binary messages on the reliable channel: "+" before each, "=" before the last.
  const long = 'ж'.repeat(100000), bytes = new TextEncoder().encode(long), parts = [];
  const back = new Promise(done => reliable.onmessage = e => {
    const part = new Uint8Array(e.data);
    parts.push(part.slice(1));
    if (part[0] == 61) done();
  });
  for (let at = 0; at < bytes.length; at += 60000) {
    const slice = bytes.subarray(at, at + 60000);
    reliable.send(new Uint8Array([at + 60000 < bytes.length ? 43 : 61, ...slice]));
  }
  await Promise.race([back, pause(30000)]);
  report.whole = await new Blob(parts).text() == long;
  window.nextPart = () => new Promise(done => { const from = since(); reliable.onmessage = () => done(since() - from); });
  window.askForMuch = () => {
    for (let left = 50; left; --left) reliable.send(new Uint8Array(60000).fill(left > 1 ? 43 : 61));
    return nextPart();
  };
  return report;
})'''

with tempfile.TemporaryDirectory() as folder:
    pathlib.Path(folder, 'index.html').write_text('<!doctype html><link rel=icon href="data:,">')
    loss = float(sys.argv[2]) if len(sys.argv) > 2 else 0
    server = subprocess.Popen([sys.argv[1], '--port=0', '--loss=%g' % loss], stdout=subprocess.PIPE, text=True)
    try:
        port = int(server.stdout.readline().split('ready on ')[1].split(',')[0])
        with Site(folder) as site, Browser() as browser:
            browser.open(site.url)
            browser.wait('document.body')
            report = browser.ask('%s(%d, %d)' % (SCRIPT, port, MESSAGES))
            browser.ask('askForMuch()')
            server.send_signal(signal.SIGUSR1)
            browser.rest_for(7)
            server.send_signal(signal.SIGUSR1)
            report['back'] = browser.ask('nextPart()')  # ms
    finally:
        server.terminate()
print('%g %% lost each way: %s' % (loss * 100, json.dumps(report)))
good = (report['reliable']['came'] == MESSAGES and report['reliable']['ordered'] and report['whole'] and
        report['back'] < 4000 and
        report['fast']['came'] >= MESSAGES * (1 - loss) ** 2 * 0.8)
sys.exit(0 if good else 'messages are missing')

// Gives stored files an address, so that <video>, <audio> and <img> take them like any other, also after a restart.
// Lies as it is at the app's root: /localFiles.sw.js
const PREFIX = '/local/';
const TYPES = {
  jpg: 'image/jpeg',
  png: 'image/png',
  webp: 'image/webp',
  mp3: 'audio/mpeg',
  m4a: 'audio/mp4',
};
Object.assign(TYPES, {
  flac: 'audio/flac',
  mp4: 'video/mp4',
  mov: 'video/mp4',
  m4v: 'video/mp4',
  vtt: 'text/vtt',
});
Object.assign(TYPES, { mkv: 'video/x-matroska', webm: 'video/webm', json: 'application/json' });

self.addEventListener('install', () => self.skipWaiting());
self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()));
self.addEventListener('fetch', (event) => {
  const { origin, pathname } = new URL(event.request.url);
  if (origin === location.origin && pathname.startsWith(PREFIX))
    event.respondWith(
      answer(decodeURIComponent(pathname.slice(PREFIX.length)), event.request.headers.get('range')),
    );
});

async function answer(path, range) {
  try {
    const names = path.split('/');
    const name = names.pop();
    let folder = await navigator.storage.getDirectory();
    for (const each of names) folder = await folder.getDirectoryHandle(each);
    const file = await (await folder.getFileHandle(name)).getFile();
    const headers = {
      'Accept-Ranges': 'bytes',
      'Content-Type': TYPES[name.split('.').pop()] ?? 'application/octet-stream',
    };
    const wanted = /^bytes=(\d+)-(\d*)$/.exec(range ?? '');
    if (!wanted) return new Response(file, { headers: { ...headers, 'Content-Length': file.size } });
    const start = Number(wanted[1]);
    if (start >= file.size) return new Response(null, { status: 416 });
    const end = Math.min(wanted[2] ? Number(wanted[2]) : file.size - 1, file.size - 1);
    headers['Content-Range'] = `bytes ${start}-${end}/${file.size}`;
    headers['Content-Length'] = end - start + 1;
    return new Response(file.slice(start, end + 1), { status: 206, headers });
  } catch {
    return new Response(null, { status: 404 });
  }
}

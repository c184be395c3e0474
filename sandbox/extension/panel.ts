/** A page of nobody the user knows: it asks for the same, and shows whatever it hears. */
export const STRANGER = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<title>Somewhere else</title>
<h1>Somewhere else</h1>
<pre id="heard">Nothing heard yet.</pre>
<script>
  window.addEventListener('message', ({ data }) => {
    document.getElementById('heard').textContent = JSON.stringify(data);
  });
  for (const method of ['getContext', 'toast', 'close']) {
    const request = JSON.stringify({ quorvane: 1, id: method, method, params: { text: 'Hello from a stranger' } });
    if (window.ReactNativeWebView) window.ReactNativeWebView.postMessage(request);
    else window.parent.postMessage(request, '*');
  }
</script>
</html>
`;

/** A web page that asks the app for all that pages may ask for, and shows what it hears. */
export const PANEL = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Driftwood desk</title>
<style>
  :root { color-scheme: light dark; font: 16px system-ui, sans-serif; }
  body { margin: 0; padding: 20px; }
  button { display: block; width: 100%; margin: 8px 0; padding: 14px; font: inherit; text-align: left;
    border: 1px solid #8886; border-radius: 12px; background: #8882; color: inherit; }
  pre { white-space: pre-wrap; overflow-wrap: anywhere; font-size: 13px; }
</style>
<h1>Driftwood desk</h1>
<div id="asks"></div>
<pre id="heard">Nothing heard yet.</pre>
<script>
  const asks = [
    ['getContext', {}],
    ['toast', { text: 'Hello from the desk' }],
    ['refreshLibrary', {}],
    ['refreshPage', {}],
    ['playMedia', { mediaId: 'kelp', playback: 'streams/kelp', title: 'Kelp' }],
    ['openEntry', { detail: 'videos/kelp', title: 'Kelp' }],
    ['openPage', { page: 'watch', tab: 'talks' }],
    ['openExternal', { url: 'https://video.example/' }],
    ['close', {}],
  ];
  let last = 0;
  const ask = (method, params) => {
    const request = { quorvane: 1, id: ++last, method, params };
    if (window.ReactNativeWebView) window.ReactNativeWebView.postMessage(JSON.stringify(request));
    else window.parent.postMessage(JSON.stringify(request), '*');
  };
  for (const [method, params] of asks) {
    const button = document.createElement('button');
    button.textContent = method;
    button.onclick = () => ask(method, params);
    document.getElementById('asks').append(button);
  }
  // Asks, and has gone on to a stranger's page before the answer comes.
  const leave = document.createElement('button');
  leave.textContent = 'Ask and leave';
  leave.onclick = () => {
    ask('getContext', {});
    ask('play', { itemId: 'none' });
    location.href = location.href.replace('localhost', '127.0.0.1').replace(/panel.*/, 'stranger');
  };
  document.getElementById('asks').append(leave);
  window.addEventListener('message', ({ data }) => {
    if (data && data.quorvane === 1) document.getElementById('heard').textContent = JSON.stringify(data, null, 2);
  });
</script>
</html>
`;

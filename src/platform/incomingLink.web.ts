// What a device's system hands over, a browser tab gets as "?link=…".
let link = new URLSearchParams(location.search).get('link');

export function takeIncomingLink(): string | null {
  const taken = link;
  link = null;
  return taken;
}

/** What the start address says of a name; the browser tab keeps it until another is named. */
export function startParameter(name: string): string | null {
  const asked = new URLSearchParams(location.search).get(name);
  if (asked) sessionStorage.setItem(name, asked);
  return sessionStorage.getItem(name);
}

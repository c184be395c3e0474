// The account before this one left entries in the browser's history: go back over all of them, then cut them off.
// This module runs before the router reads the address.
const RESTART = 'history-restart';

function cutOff() {
  sessionStorage.removeItem(RESTART);
  history.replaceState(null, '', '/');
  history.pushState(null, '', '/');
}

if (sessionStorage.getItem(RESTART)) {
  const [load] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  // An address that was opened meanwhile counts.
  if (load?.type === 'navigate') sessionStorage.removeItem(RESTART);
  // Going back crossed a page load (an address typed in between), so the page started anew.
  else cutOff();
}

export async function forgetHistory(): Promise<void> {
  sessionStorage.setItem(RESTART, '1');
  const first = window.navigation?.entries()[0];
  if (first && window.navigation.currentEntry?.index) {
    // The router must not follow.
    addEventListener('popstate', (event) => event.stopImmediatePropagation(), { capture: true, once: true });
    await window.navigation.traverseTo(first.key).finished;
  }
  cutOff();
}

/** The first history entry lacks the router's route keys: without this a Back to it would mount the app anew. */
export function keepFirstPage(router: { setParams(params: object): void }): void {
  setTimeout(() => router.setParams({}));
}

/** As JSON an answer can't become a program; these two would end a line of one on old devices. */
const literal = (value: unknown): string =>
  JSON.stringify(value).replace(/[\u2028\u2029]/g, (end) => `\\u${end.charCodeAt(0).toString(16)}`);

/** Hands the answer to the page that shows when this runs, if it is one from there. */
export const answerScript = (origin: string, answer: object): string =>
  `if (location.origin === ${literal(origin)}) window.dispatchEvent(new MessageEvent('message', { data: ${literal(answer)} })); true;`;

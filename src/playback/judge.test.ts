import { expect, test } from 'vitest';
import { judge, type Trouble } from './judge';

const film: Trouble = { cause: 'title', answers: true, wasWell: true, tries: 0, passedOver: null };
const song: Trouble = { ...film, passedOver: 0 };
const again = (afterMs: number) => ({ does: 'again', afterMs });

test.each<[string, Trouble, object]>([
  ['a film whose server is gone waits for it', { ...film, answers: false }, { does: 'wait' }],
  ['a film that broke off is asked for at once', film, again(0)],
  ['with growing pauses', { ...film, tries: 3 }, again(4000)],
  ['and an end', { ...film, tries: 7 }, { does: 'stop' }],
  ['a channel that never played is dead for now', { ...film, wasWell: false }, again(15_000)],
  ['a lost request says nothing of the title', { ...film, wasWell: false, cause: 'line' }, again(0)],
  ['a slow server is asked later', { ...film, wasWell: false, cause: 'slow' }, again(15_000)],
  ['what was refused stays refused', { ...film, cause: 'refused' }, { does: 'stop' }],
  ['a song that broke off is asked for at once', song, again(0)],
  ['and soon gives way to the next', { ...song, tries: 2 }, { does: 'next' }],
  ['as does one that never sounded', { ...song, wasWell: false }, { does: 'next' }],
  ['unless none of them plays', { ...song, wasWell: false, passedOver: 3 }, again(15_000)],
  ['no song is passed over for a lost line', { ...song, answers: false }, { does: 'wait' }],
])('%s', (_, trouble, verdict) => expect(judge(trouble)).toMatchObject(verdict));

import { chance } from '../seed/random';
import { clock } from './film';

export type Cue = { start: number; end: number; text: string };

const LINES: Record<string, string[]> = {
  eng: [
    'You said you would be back before the tide.',
    'I said a lot of things before the tide.',
    'Is anyone still on the other line?',
    'Put the lamp down. Slowly.',
    'There were twelve of us when we left.',
    'And how many maps?',
    'Nobody reads the last page first.\nNobody but you.',
    'Listen. Do you hear that?',
    'That is only the house.',
    'It was never about the money, Ivo.',
    'Then what are we running from?',
    '<i>This is the final call for platform four.</i>',
    'She kept every letter. Every single one.',
    'Open the window. Let the winter in.',
  ],
  deu: [
    'Du wolltest vor der Flut zurück sein.',
    'Vor der Flut habe ich vieles gesagt.',
    'Ist noch jemand in der Leitung?',
    'Stell die Lampe hin. Ganz langsam.',
    'Wir waren zwölf, als wir aufbrachen.',
    'Hör mal. Hörst du das?',
    'Das ist nur das Haus.',
    'Es ging nie ums Geld, Ivo.',
  ],
  fra: [
    'Tu avais promis de revenir avant la marée.',
    'Pose la lampe. Doucement.',
    'Écoute. Tu entends ?',
    'Ce n’est que la maison.',
    'Il n’a jamais été question d’argent.',
  ],
  spa: [
    'Dijiste que volverías antes de la marea.',
    'Deja la lámpara. Despacio.',
    'Escucha. ¿Lo oyes?',
    'Solo es la casa.',
    'Nunca fue por el dinero.',
  ],
};

/** Lines every few seconds; each full minute is told, so that it can be seen whether text and picture agree. */
export const cuesFor = (
  seed: string,
  language: string | undefined,
  seconds: number,
  forcedOnly = false,
): Cue[] => {
  const luck = chance(`${seed} ${language}`);
  const lines = LINES[language ?? 'eng'] ?? LINES.eng ?? [];
  const cues: Cue[] = [];
  for (let at = 4; at < seconds - 5; ) {
    const minute = Math.ceil(at / 60) * 60;
    if (minute - at < 4 && minute + 2 < seconds) {
      cues.push({ start: minute, end: minute + 2, text: `[clock strikes ${clock(minute)}]` });
      at = minute + 3;
      continue;
    }
    const length = luck.between(1.6, 3.4);
    if (!forcedOnly) cues.push({ start: at, end: at + length, text: luck.pick(lines) });
    at += length + luck.between(0.3, 5);
  }
  return cues;
};

const time = (seconds: number, point: string) => {
  const ms = Math.round(seconds * 1000);
  return `${clock(Math.floor(ms / 1000))}${point}${String(ms % 1000).padStart(3, '0')}`;
};

/** The server writes its VTT with a byte-order mark, a region, and a place for every cue. */
export const vttText = (cues: readonly Cue[]) =>
  `\ufeffWEBVTT\n\nRegion: id:subtitle width:80% lines:3 regionanchor:50%,100% viewportanchor:50%,90%\n\n${cues
    .map((cue) => `${time(cue.start, '.')} --> ${time(cue.end, '.')} region:subtitle line:90%\n${cue.text}\n`)
    .join('\n')}`;

export const srtText = (cues: readonly Cue[]) =>
  cues
    .map((cue, at) => `${at + 1}\n${time(cue.start, ',')} --> ${time(cue.end, ',')}\n${cue.text}\n`)
    .join('\n');

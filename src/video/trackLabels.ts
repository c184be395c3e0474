/*
 * Builds the text by which a user tells the audio and subtitle tracks inside a stream apart.
 * embeddedTrackLabels labels each track by itself, then adds a number where labels came out alike.
 * A single label combines the language name, the title where it adds something, a forced mark and
 * a codec name looked up in a map built once at load.
 */
import type { EmbeddedTrack } from '@/playback/store';
import { baseLanguage, languageName, NO_LANGUAGE_CODES } from './languages';

const CODEC_KEYS = {
  AAC: 'aac mp4a.40 mp4a.40.2',
  'HE-AAC': 'mp4a.40.5 mp4a.40.29',
  AC3: 'ac3 ac-3',
  'E-AC3': 'eac3 ec-3',
  DTS: 'dts',
  'DTS-HD': 'dts-hd dtshd',
  TrueHD: 'truehd mlp',
  MP3: 'mp3 mp4a.69 mp4a.6b',
  MP2: 'mp2',
  Opus: 'opus',
  Vorbis: 'vorbis',
  FLAC: 'flac',
  ALAC: 'alac',
  PCM: 'pcm',
  SRT: 'subrip srt',
  ASS: 'ass',
  SSA: 'ssa',
  WebVTT: 'webvtt wvtt',
  Text: 'mov_text tx3g',
  TTML: 'stpp ttml',
  PGS: 'hdmv_pgs_subtitle pgssub pgs',
  DVB: 'dvb_subtitle dvbsub',
  VobSub: 'dvd_subtitle vobsub',
  Teletext: 'dvb_teletext',
  CC: 'eia_608 eia_708',
};
const CODEC_NAMES = new Map(
  Object.entries(CODEC_KEYS).flatMap(([name, keys]) => keys.split(' ').map((key) => [key, name] as const)),
);

export function codecName(codec: string | null | undefined): string | null {
  const key = (codec ?? '')
    .trim()
    .toLowerCase()
    .replace(/^(audio|text|application)\//, '')
    .replace(/^x-/, '');
  const shorter = [key.split('.').slice(0, 2).join('.'), key.split(/[.,]/)[0] ?? ''];
  // The full key goes first, so 'mp4a.40.5' is HE-AAC before its shortened form 'mp4a.40' could
  // make it AAC.
  return [key, ...shorter].map((it) => CODEC_NAMES.get(it)).find(Boolean) ?? null;
}

type TrackKind = 'audio' | 'subtitle';
const WORD = { audio: 'Track', subtitle: 'Subtitle' };

/** The track's title, unless it only says the language once more. */
function titleBeside({ title, language }: EmbeddedTrack, languageLabel: string | null): string | null {
  const text = title?.trim();
  if (!text) return null;
  const says = (other: string | null | undefined) => text.toLowerCase() === other?.trim().toLowerCase();
  if (says(language)) return null;
  if (!languageLabel) return text;
  const base = baseLanguage(text);
  // Two unknown languages both have a null base, so the base must be there before equality counts
  // as a repeat. With language 'en', the title 'eng' has the base 'en' and is dropped.
  return says(languageLabel) || (base && base === baseLanguage(language)) ? null : text;
}

export function embeddedTrackLabel(track: EmbeddedTrack, kind: TrackKind, number: number): string {
  const language = languageName(track.language);
  const title = titleBeside(track, language);
  const code = track.language && !NO_LANGUAGE_CODES.includes(track.language.toLowerCase()) && track.language;
  // A title that already names the language stands alone: 'German 5.1' does not become 'German ·
  // German 5.1'.
  const both = language && title && !title.toLowerCase().includes(language.toLowerCase());
  let label = both ? `${language} · ${title}` : title || language || code || `${WORD[kind]} ${number}`;
  if (track.isForced && !/forced/i.test(label)) label += ' (Forced)';
  const codec = codecName(track.codec);
  return codec && !label.includes(codec) ? `${label} · ${codec}` : label;
}

/** The labels of a list. Tracks that would read the same get their number as well. */
export function embeddedTrackLabels(tracks: EmbeddedTrack[], kind: TrackKind): string[] {
  const labels = tracks.map((track, i) => embeddedTrackLabel(track, kind, i + 1));
  return labels.map((label, i) => {
    const alone = labels.indexOf(label) === labels.lastIndexOf(label);
    // The number is the position in the list, not a count of the equals: en, de, en gives 'English
    // · Track 1', 'German', 'English · Track 3'.
    return alone || /^(Track|Subtitle) \d+$/.test(label) ? label : `${label} · ${WORD[kind]} ${i + 1}`;
  });
}

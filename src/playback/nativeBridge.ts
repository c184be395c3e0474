import { isObject } from '@/basics/guards';
import { readDecoders } from '@/platform/decoders';
import { quorvaneAndroid } from '@/platform/nativeModules';

/** What the device does with one codec. Numbers are 0 where it doesn't tell. */
export type DecoderInfo = {
  hardware: boolean;
  software: boolean;
  /** In the server's numbering: 51 for H.264 level 5.1, 153 for HEVC level 5.1. */
  maxLevel: number;
  tenBit: boolean;
  maxWidth: number;
  maxHeight: number;
};
export type DecoderReport = { codecs: Partial<Record<string, DecoderInfo>>; hdr: string[] };

const size = (value: unknown) => (typeof value === 'number' && value > 0 ? value : 0);

/** A call to an optional native module: whatever goes wrong inside, the fallback is the answer. */
function attempt<T>(call: () => T, fallback: T): T {
  try {
    return call();
  } catch {
    return fallback;
  }
}

const infoOf = (it: Record<string, unknown>): DecoderInfo => ({
  hardware: it.hardware === true,
  software: it.software === true,
  maxLevel: size(it.maxLevel),
  tenBit: it.tenBit === true,
  maxWidth: size(it.maxWidth),
  maxHeight: size(it.maxHeight),
});

export function androidDecoders(): DecoderReport | null {
  const answer = attempt(readDecoders, null);
  if (!isObject(answer)) return null;
  const { hdr, ...codecs } = answer;
  const known = Object.entries(codecs).flatMap(([codec, it]) =>
    isObject(it) ? [[codec, infoOf(it)] as const] : [],
  );
  return {
    codecs: Object.fromEntries(known),
    hdr: Array.isArray(hdr) ? hdr.filter((format) => typeof format === 'string') : [],
  };
}

/** Whether leaving the app goes on in a small window. */
export const setAutoPictureInPicture = (on: boolean): void =>
  attempt(() => quorvaneAndroid?.setAutoPictureInPicture(on), undefined);

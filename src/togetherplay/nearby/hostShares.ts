import { findDownload, localExtraUri, localFileFor } from '@/downloads/lookups';
import { hex } from '@/together/joinCode';
import type { TogetherNative } from '@/together/native';
import { bytesPerSecond } from '@/together/streamBudget';
import { localRecord } from './sources';

const TYPES: Record<string, string> = {
  mov: 'video/quicktime',
  m4v: 'video/x-m4v',
  mkv: 'video/x-matroska',
  webm: 'video/webm',
  mp3: 'audio/mpeg',
  m4a: 'audio/mp4',
  m4b: 'audio/mp4',
  aac: 'audio/mp4',
  flac: 'audio/flac',
  ogg: 'audio/ogg',
  opus: 'audio/ogg',
  wav: 'audio/wav',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  webp: 'image/webp',
};

const endingOf = (file: string, otherwise: string): string => /\.(\w{1,5})$/.exec(file)?.[1] ?? otherwise;

/** The downloads that members of a room may have, under paths that nobody can guess. */
export class HostShares {
  private readonly token: string;
  private count = 0;
  private readonly paths = new Map<string, string | null>();

  constructor(private readonly native: Pick<TogetherNative, 'randomBytes' | 'shareFile' | 'setPace'>) {
    this.token = hex(native.randomBytes(12));
  }

  /** A title that isn't shared once isn't shared later. */
  private once(name: string, share: () => string | null): string | null {
    const known = this.paths.get(name);
    if (known !== undefined) return known;
    const path = share();
    this.paths.set(name, path);
    return path;
  }

  private share(uri: string, letter: string, ending: string): string {
    const path = `/${this.token}/${letter}${++this.count}.${ending}`;
    this.native.shareFile(path, uri, TYPES[ending.toLowerCase()] ?? 'video/mp4');
    return path;
  }

  mediaPath(id: string, serverId?: string | null): string | null {
    return this.once(`media ${id}`, () => {
      const record = localRecord(id, serverId);
      const uri = record && localFileFor(record.itemId);
      if (!uri) return null;
      const path = this.share(uri, '', endingOf(record.mediaFile, 'mp4'));
      const pace = bytesPerSecond(record.bytesTotal ?? record.bytesDone, record.item.RunTimeTicks);
      if (pace) this.native.setPace(path, pace);
      return path;
    });
  }

  /** One picture does for all songs of an album. */
  artPath(id: string, album = id): string | null {
    const record = findDownload(id);
    const file = record?.state === 'completed' && record.images.primary;
    return file
      ? this.once(`art ${album}`, () => this.share(localExtraUri(record, file), 'a', endingOf(file, 'jpg')))
      : null;
  }
}

// Asked of the browser, in the form in which a device answers. A codec that the browser lacks is dropped without an
// error while playing, so it must be known beforehand.
const VIDEO = {
  h264: { codec: 'avc1.640033', maxLevel: 51 },
  hevc: { codec: 'hvc1.1.6.L153.B0', tenBit: 'hvc1.2.4.L153.B0', maxLevel: 153 },
  vp9: { codec: 'vp09.00.51.08', tenBit: 'vp09.02.51.10' },
  av1: { codec: 'av01.0.13M.08', tenBit: 'av01.0.13M.10' },
};
const AUDIO = { flac: 'flac', opus: 'opus', alac: 'alac', ac3: 'ac-3', eac3: 'ec-3' };

export function readDecoders(): unknown {
  const player = document.createElement('video');
  const plays = (type: string, codec: string) =>
    player.canPlayType(`${type}/mp4; codecs="${codec}"`) === 'probably';
  const report: Record<string, unknown> = {
    hdr: matchMedia('(dynamic-range: high)').matches ? ['hdr10', 'hlg'] : [],
  };
  for (const [name, asked] of Object.entries(VIDEO)) {
    if (!plays('video', asked.codec)) continue;
    const tenBit = 'tenBit' in asked && plays('video', asked.tenBit);
    report[name] = { hardware: true, tenBit, maxLevel: 'maxLevel' in asked ? asked.maxLevel : 0 };
  }
  for (const [name, codec] of Object.entries(AUDIO)) {
    if (plays('audio', codec)) report[name] = { software: true };
  }
  return report;
}

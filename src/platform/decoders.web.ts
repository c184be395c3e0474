// Asked of the browser, in the form in which a device answers. A codec that the browser lacks is dropped without an
// error while playing, so it must be known beforehand.
const CODECS = {
  h264: { type: 'video/mp4; codecs="avc1.640033"', maxLevel: 51 },
  hevc: { type: 'video/mp4; codecs="hvc1.1.6.L153.B0"', maxLevel: 153 },
  vp9: { type: 'video/mp4; codecs="vp09.00.51.08"', maxLevel: 0 },
  av1: { type: 'video/mp4; codecs="av01.0.13M.08"', maxLevel: 0 },
  flac: { type: 'audio/mp4; codecs="flac"', maxLevel: 0 },
  opus: { type: 'audio/mp4; codecs="opus"', maxLevel: 0 },
  alac: { type: 'audio/mp4; codecs="alac"', maxLevel: 0 },
  ac3: { type: 'audio/mp4; codecs="ac-3"', maxLevel: 0 },
  eac3: { type: 'audio/mp4; codecs="ec-3"', maxLevel: 0 },
};

export function readDecoders(): unknown {
  const probe = document.createElement('video');
  const report: Record<string, unknown> = { hdr: [], sdk: 0 };
  for (const [codec, { type, maxLevel }] of Object.entries(CODECS)) {
    if (probe.canPlayType(type)) report[codec] = { hardware: true, software: true, maxLevel, tenBit: false };
  }
  return report;
}

import type { Light } from './look';

export type Colour = readonly [number, number, number];

export const hex = (text: string): Colour => {
  const value = Number.parseInt(text.slice(1), 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
};
export const mix = (a: Colour, b: Colour, share: number): Colour => [
  a[0] + (b[0] - a[0]) * share,
  a[1] + (b[1] - a[1]) * share,
  a[2] + (b[2] - a[2]) * share,
];
export const css = ([r, g, b]: Colour, alpha = 1) =>
  `rgba(${Math.round(r)},${Math.round(g)},${Math.round(b)},${alpha})`;
export const WHITE: Colour = [255, 252, 245];
export const luminance = ([r, g, b]: Colour) => (0.2126 * r + 0.7152 * g + 0.0722 * b) / 255;

/** Turns a colour around the wheel a little, so that two pictures of one light differ. */
const turn = ([r, g, b]: Colour, degrees: number): Colour => {
  const angle = (degrees * Math.PI) / 180;
  const cos = Math.cos(angle);
  const sin = Math.sin(angle);
  const grey = (1 - cos) / 3;
  const side = Math.sqrt(1 / 3) * sin;
  const limit = (value: number) => Math.max(0, Math.min(255, value));
  return [
    limit(r * (cos + grey) + g * (grey - side) + b * (grey + side)),
    limit(r * (grey + side) + g * (cos + grey) + b * (grey - side)),
    limit(r * (grey - side) + g * (grey + side) + b * (cos + grey)),
  ];
};

export type Palette = {
  /** From the top of the sky down to the horizon. */
  sky: [Colour, Colour, Colour];
  /** Sun, moon or lamps. */
  light: Colour;
  /** What far things fade into. */
  haze: Colour;
  /** The nearest shapes. */
  near: Colour;
  dark: boolean;
};

const palette = (
  sky: [string, string, string],
  light: string,
  haze: string,
  near: string,
  dark = false,
): Palette => ({
  sky: [hex(sky[0]), hex(sky[1]), hex(sky[2])],
  light: hex(light),
  haze: hex(haze),
  near: hex(near),
  dark,
});

const PALETTES: Record<Light, Palette> = {
  dawn: palette(['#3d5a80', '#c9a9b8', '#f8d3b0'], '#fff1d0', '#e9c3b4', '#2b3348'),
  day: palette(['#2f7fb8', '#7fbcdb', '#dceef0'], '#fffbe6', '#c3dfe6', '#1e3a3f'),
  noon: palette(['#2b86b5', '#94c5cf', '#f2e3bd'], '#fffdf0', '#ecd9b0', '#5a3620'),
  gold: palette(['#6d4a5c', '#e0894a', '#ffd27a'], '#fff0b8', '#f0b068', '#3a1f22'),
  dusk: palette(['#1c2148', '#8b3f6b', '#ff9a62'], '#ffd9a0', '#c9646a', '#150f26'),
  night: palette(['#050a1c', '#10244a', '#27507a'], '#ffd58a', '#1d3d63', '#03060f', true),
  moon: palette(['#0a0f24', '#1d2f55', '#52709a'], '#f1f4ff', '#3a5580', '#05070f', true),
  storm: palette(['#1b222b', '#3f4d58', '#93a1a3'], '#e8f0ee', '#6f7f86', '#10151a', true),
  fog: palette(['#7d8c93', '#a9b5b7', '#d5dad6'], '#f6f5ea', '#c0c9c8', '#2c3a3e'),
  rain: palette(['#0c1322', '#1f3146', '#3f5c6e'], '#ffb46a', '#33505f', '#060a12', true),
  neon: palette(['#0b0620', '#3a0f58', '#c02a7a'], '#39e6ff', '#6a1c78', '#07030f', true),
  violet: palette(['#120a2e', '#4a2a7c', '#c77bb8'], '#ffe0f4', '#7c4a9c', '#0c0620', true),
  red: palette(['#1c0509', '#7a1420', '#f0603a'], '#ffd0a0', '#a52a28', '#140406', true),
  blue: palette(['#04101f', '#0d3a5c', '#4fa3b8'], '#dffaff', '#1c5a78', '#020912', true),
  green: palette(['#04150f', '#0f4a3a', '#8fc78a'], '#f3ffd0', '#2f7a5a', '#020d08', true),
};

export const paletteFor = (light: Light, degrees: number): Palette => {
  const { sky, light: lamp, haze, near, dark } = PALETTES[light];
  const [top, middle, low] = sky;
  return {
    sky: [turn(top, degrees), turn(middle, degrees), turn(low, degrees * 0.6)],
    light: lamp,
    haze: turn(haze, degrees),
    near: turn(near, degrees),
    dark,
  };
};

export type VolumeControlProps = {
  colors: { tint: string; track: string };
  sliderWidth?: number;
  glyph?: number;
  size?: number;
  /** True while the slider is held. */
  onAdjusting?: (adjusting: boolean) => void;
  /** After a press of the mute button. */
  onChange?: () => void;
};

/** The app's own volume, where it has one. */
export function VolumeControl(_props: VolumeControlProps) {
  return null;
}

import { View } from 'react-native';
import type { GeneratedArt } from './art';

export type GeneratedArtViewProps = {
  art: GeneratedArt;
  width: number;
  height: number;
  circle: boolean;
  showTitle: boolean;
  showIcon: boolean;
  /** The text whose initials a round picture shows. */
  name?: string | null;
};

export function GeneratedArtView({ width, height }: GeneratedArtViewProps) {
  return <View style={{ width, height }} />;
}

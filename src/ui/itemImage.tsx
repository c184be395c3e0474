import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { StyleProp, ViewStyle } from 'react-native';
import { View } from 'react-native';
import type { ImageVariant } from './imageRules';

export type ItemImageProps = {
  item: BaseItemDto;
  variant: ImageVariant;
  width: number;
  /** Asks the server for another width than the drawn one, so that the picture stays while the size changes. */
  requestWidth?: number;
  aspectRatio: number;
  rounded?: number;
  hideArtTitle?: boolean;
  style?: StyleProp<ViewStyle>;
  circle?: boolean;
  hairline?: boolean;
};

export function ItemImage({ width, aspectRatio, style }: ItemImageProps) {
  return <View style={[{ width, height: width / aspectRatio }, style]} />;
}

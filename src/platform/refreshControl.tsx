import {
  type RefreshControlProps as NativeProps,
  RefreshControl as NativeRefreshControl,
} from 'react-native';

export type RefreshControlProps = Pick<NativeProps, 'refreshing' | 'onRefresh' | 'progressViewOffset'> & {
  tint?: string;
  background?: string;
};

/** Goes into a scroll view's `refreshControl`, which adds props of its own. */
export function RefreshControl({ tint, background, ...rest }: RefreshControlProps) {
  return (
    <NativeRefreshControl {...rest} colors={tint ? [tint] : undefined} progressBackgroundColor={background} />
  );
}

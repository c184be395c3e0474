import { StyleSheet, View } from 'react-native';
import { useLayout } from '@/theme/layout';
import { radius } from '@/theme/tokens';
import { tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Delayed, Loading, SkeletonBlock } from '@/ui/skeletons';
import { Touchable } from '@/ui/touchable';

const PLAY = 280;
const BUTTONS = [200, 180];

/** A title's page on a TV that is still loading: its texts and buttons stand where they will be. */
export function TvDetailSkeleton() {
  const { height, gutter } = useLayout();
  const place = isTvModern
    ? { height: height - u(258), paddingBottom: u(42) }
    : { height: Math.round(height * 0.86), paddingBottom: Math.round(height * 0.1) };
  return (
    <Delayed>
      <Loading style={{ paddingHorizontal: gutter }}>
        <View style={[styles.text, place]}>
          <SkeletonBlock width={u(520)} height={u(84)} radius={radius.md} />
          <SkeletonBlock width={u(380)} height={u(24)} radius={u(12)} />
          <SkeletonBlock width={u(820)} height={u(24)} radius={u(12)} />
          <SkeletonBlock width={u(600)} height={u(24)} radius={u(12)} />
          <View style={styles.buttons}>
            {/* Without a focus the remote would seem dead. */}
            <Touchable firstFocus accessibilityLabel="Loading" radius={u(tvm.size.plateRadius)}>
              <Button width={PLAY} />
            </Touchable>
            {BUTTONS.map((width) => (
              <Button key={width} width={width} />
            ))}
          </View>
        </View>
      </Loading>
    </Delayed>
  );
}

const Button = ({ width }: { width: number }) => (
  <SkeletonBlock width={u(width)} height={u(tvm.size.actionHeight)} radius={u(tvm.size.plateRadius)} />
);

const styles = StyleSheet.create({
  text: { justifyContent: 'flex-end', gap: u(18) },
  buttons: { flexDirection: 'row', gap: u(16), marginTop: u(14) },
});

/*
 * Shows one of five small scenes built from the platform parts, chosen by the path of the address.
 * The scenes push what happens to them into one shared log. That log, two stores, the secrets and
 * `forgetHistory` hang on the global `scene`, where code run in the page can reach them. Nothing
 * is mounted until both kinds of storage are ready.
 */
import { type ComponentProps, useEffect, useState } from 'react';
import { AppRegistry, Modal, ScrollView, Text, TextInput, View } from 'react-native';
import { showAlert } from '@/platform/alert';
import { onBackPress } from '@/platform/back';
import { forgetHistory } from '@/platform/history';
import { kvReady, openStore } from '@/platform/kv';
import { PagedView } from '@/platform/pagedView';
import { RefreshControl } from '@/platform/refreshControl';
import { getItem, secureReady, setItem } from '@/platform/secure';
import { onTvEvent, Pressable, TVFocusGuideView } from '@/platform/tv';

// Each page is one scene; the address names it. `log` collects what happened.
const log: string[] = [];
const parts = {
  log,
  store: openStore('test'),
  other: openStore('other'),
  secrets: { getItem, setItem },
  forgetHistory,
};
declare global {
  var scene: typeof parts;
}
globalThis.scene = parts;

/**
 * `rest` comes after the default `onPress`, so a caller's handler replaces the logging. `style`
 * comes after `rest` and merges the caller's style in last, which keeps the size and the focus
 * colour unless the caller overrides them.
 */
function Key({ name, ...rest }: { name: string } & ComponentProps<typeof Pressable>) {
  return (
    <Pressable
      accessibilityRole="button"
      onPress={() => log.push(`press ${name}`)}
      {...rest}
      style={({ focused }) => [
        { width: 150, height: 80, margin: 10, backgroundColor: focused ? 'gold' : 'silver' },
        rest.style as object,
      ]}
    >
      <Text>{name}</Text>
    </Pressable>
  );
}

const Row = ({ names }: { names: string }) => (
  <View style={{ flexDirection: 'row' }}>
    {names.split(' ').map((name) => (
      <Key key={name} name={name} />
    ))}
  </View>
);

/**
 * Each menu key is level with one row, so that going by distance alone and going by a guide's
 * memory give different results. `outside` is there to be out of reach from the rows.
 */
function Grid() {
  return (
    <View style={{ flexDirection: 'row', padding: 20 }}>
      <TVFocusGuideView autoFocus>
        <Key name="menu1" />
        <Key name="menu2" />
        <Key name="menu3" />
      </TVFocusGuideView>
      <TVFocusGuideView autoFocus trapFocusRight>
        <Row names="a1 a2 a3" />
        <Row names="b1 b2 b3" />
        <Row names="c1 c2 c3" />
      </TVFocusGuideView>
      <Key name="outside" />
    </View>
  );
}

/**
 * One column with the cases for the search: no opacity, covered by a later sibling that fills the
 * same box, and inside an `aria-hidden` view. Only the first of these should still count as a
 * place to go.
 */
function Obstacles() {
  return (
    <View>
      <Key name="start" hasTVPreferredFocus />
      <Key name="fading" style={{ opacity: 0 }} />
      <View>
        <Key name="covered" />
        <View style={{ position: 'absolute', inset: 0, backgroundColor: 'navy' }} />
      </View>
      <View aria-hidden>
        <Key name="hidden" />
      </View>
      <TextInput aria-label="field" defaultValue="ab" style={{ width: 150, height: 40, borderWidth: 1 }} />
      <Key name="end" />
    </View>
  );
}

/**
 * Two equal columns, 2000 px of keys in a height of 400, that differ only in `scrollEnabled`.
 */
function Scrolling() {
  const many = Array.from({ length: 20 }, (_, i) => i);
  return (
    <View style={{ flexDirection: 'row', height: 400 }}>
      <ScrollView style={{ width: 200 }}>
        {many.map((i) => (
          <Key key={i} name={`free${i}`} />
        ))}
      </ScrollView>
      <ScrollView testID="driven" scrollEnabled={false} style={{ width: 200 }}>
        {many.map((i) => (
          <Key key={i} name={`driven${i}`} />
        ))}
      </ScrollView>
    </View>
  );
}

function Dialogs() {
  const [open, setOpen] = useState(false);
  // `push` returns the new length, which is at least 1, so the handler always answers true after
  // logging.
  useEffect(() => onBackPress(() => log.push('back') > 0), []);
  // Writes type and key action, as in `longSelect 0` and `longSelect 1`.
  useEffect(() => onTvEvent((event) => log.push(`${event.eventType} ${event.eventKeyAction}`)), []);
  // Each way out leaves its own word in the log, so that a dismissal can be told from Cancel.
  const ask = () =>
    showAlert(
      'Remove "Den"?',
      'Your downloads stay on this device.',
      [
        { text: 'Cancel', style: 'cancel', onPress: () => log.push('cancel') },
        { text: 'Remove', style: 'destructive', onPress: () => log.push('remove') },
      ],
      { cancelable: true, onDismiss: () => log.push('dismissed') },
    );
  return (
    <View>
      <Key name="first" />
      <Key name="ask" onPress={ask} />
      <Key name="sheet" onPress={() => setOpen(true)} onLongPress={() => setOpen(true)} />
      <Modal visible={open} transparent onRequestClose={() => setOpen(false)}>
        <View style={{ padding: 40, backgroundColor: 'white' }}>
          <Key name="inside" />
          <Key name="ask inside" onPress={ask} />
        </View>
      </Modal>
    </View>
  );
}

/**
 * Page 0 is a plain text and page 1, shown first, a list that can be pulled down. The refresh
 * lasts 300 ms, long enough for the spinner to be seen and short enough to wait for its end.
 */
function Lists() {
  const [refreshing, setRefreshing] = useState(false);
  const refresh = () => {
    log.push('refresh');
    setRefreshing(true);
    setTimeout(() => setRefreshing(false), 300);
  };
  return (
    <PagedView
      initialPage={1}
      onPageSelected={({ position }) => log.push(`page ${position}`)}
      style={{ width: 400, height: 600 }}
    >
      <Text>left</Text>
      <ScrollView
        refreshControl={<RefreshControl refreshing={refreshing} onRefresh={refresh} tint="tomato" />}
      >
        {Array.from({ length: 20 }, (_, i) => (
          <Key key={i} name={`row${i}`} />
        ))}
      </ScrollView>
    </PagedView>
  );
}

const SCENES = { lists: Lists, grid: Grid, obstacles: Obstacles, scrolling: Scrolling, dialogs: Dialogs };
/**
 * An address that names no scene shows the grid.
 */
const Scene = SCENES[location.pathname.slice(1) as keyof typeof SCENES] ?? Grid;
// Waiting here lets a scene and its tests read the stores without waiting themselves: once a
// button is there, stored values are too.
Promise.all([kvReady, secureReady]).then(() => {
  AppRegistry.registerComponent('page', () => Scene);
  AppRegistry.runApplication('page', { rootTag: document.getElementById('root') });
});

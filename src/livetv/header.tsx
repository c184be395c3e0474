/*
 * Holds the controls above the channels: a toolbar for phones and tablets, and a header with title
 * and summary for TVs. Both take the same `browsing` and `search` objects and share the provider
 * button and the actions. Choosing a provider goes through `chooseView`, reloading through `iptv`,
 * and the provider settings through the router. The only state kept here is whether the list of
 * providers is open.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { ActivityIndicator, Text, View } from 'react-native';
import { iptv } from '@/iptv/iptv';
import { ALL_PROVIDERS } from '@/iptv/records';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, radius, sizes, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvButtonRow } from '@/tvfocus/page';
import { Button } from '@/ui/button';
import { joined } from '@/ui/format';
import { Icon, type IconName } from '@/ui/icon';
import { OptionSheet } from '@/ui/optionSheet';
import { Touchable } from '@/ui/touchable';
import { PlateIcon, TvFocusPlate } from '@/ui/tvPlates';
import { providersHref, useLiveGroup } from './links';
import { SearchField } from './searchField';
import type { Searching } from './searching';
import type { Browsing } from './useBrowsing';

type HeaderProps = { browsing: Browsing; search: Searching };

/** Above the channels on phones and tablets. */
export function Toolbar({ browsing, search, wide }: HeaderProps & { wide: boolean }) {
  const styles = useStyles(makeStyles);
  return (
    <View style={styles.toolbar}>
      <SearchField search={search} opens={wide} style={styles.field} />
      {wide && <ProviderButton browsing={browsing} />}
      <Actions browsing={browsing} />
    </View>
  );
}

export function TvHeader({ browsing, search }: HeaderProps) {
  const styles = useStyles(makeStyles);
  const { isMerged, providers, nameOf, view } = browsing;
  // A view that isn't among the providers, or one without a count, becomes 0, and the line below
  // then leaves out "0 channels".
  const count = providers.find(({ id }) => id === view)?.channelCount ?? 0;
  const line = isMerged
    ? `All providers · ${providers.length} providers`
    : joined(nameOf(view), count > 0 && `${count} channels`);
  return (
    <View style={styles.tvHeader}>
      <View style={styles.texts}>
        <Text accessibilityRole="header" style={styles.title}>
          Live TV
        </Text>
        <Text numberOfLines={1} style={styles.subtitle}>
          {line}
        </Text>
      </View>
      <TvButtonRow style={styles.actions}>
        <ProviderButton browsing={browsing} />
        <Button variant="smallTonal" icon="magnifyingglass" title="Search" onPress={search.open} />
        <Actions browsing={browsing} />
      </TvButtonRow>
    </View>
  );
}

/**
 * Reloading takes a single `providerId`, so its button is missing while all providers are merged.
 * It is busy both during a first load and during a refresh of channels already there.
 */
function Actions({ browsing: { isMerged, providerId, data } }: { browsing: Browsing }) {
  const group = useLiveGroup();
  return (
    <>
      {!isMerged && (
        <HeaderAction
          icon="arrow.clockwise"
          label="Load the channel list again"
          busy={data.status === 'loading' || data.refreshing}
          onPress={() => void iptv.refresh(providerId)}
        />
      )}
      <HeaderAction icon="gearshape" label="Providers" onPress={() => router.push(providersHref(group))} />
    </>
  );
}

type HeaderActionProps = { icon: IconName; label: string; busy?: boolean; onPress(): void };

/**
 * While busy, a spinner takes the icon's place and the press handler is withdrawn, so a second
 * press can't start the same work again. On a TV that missing handler is the only thing that
 * blocks a press, as the button itself stays enabled there. Screen readers hear it as busy and
 * disabled on both.
 */
export function HeaderAction({ icon, label, busy = false, onPress }: HeaderActionProps) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  // The spinner and the ordinary icon share this size, so the button's content doesn't jump when
  // it becomes busy.
  const glyph = scaled(iconSize.sm + 2);
  return (
    <Touchable
      kind={isTvModern ? 'plain' : 'icon'}
      ring={!isTvModern}
      radius={radius.pill}
      // On a TV the focus waits here: it would leave a button that is off, and not come back.
      disabled={busy && !isTV}
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ busy, disabled: busy }}
      onPress={busy ? undefined : onPress}
      style={styles.action}
    >
      <TvFocusPlate />
      {busy ? (
        <ActivityIndicator size={glyph} color={c.text3} />
      ) : isTvModern ? (
        <PlateIcon name={icon} size={u(tvm.size.actionIcon)} rest={c.text} />
      ) : (
        <Icon name={icon} size={glyph} color={c.text} />
      )}
    </Touchable>
  );
}

/** Which provider shows, or all of them. */
function ProviderButton({
  browsing: { view, isMerged, providers, nameOf, chooseView },
}: {
  browsing: Browsing;
}) {
  // Stands before the early return, since the number of providers can change between renders and
  // the hooks must not.
  const [isOpen, setOpen] = useState(false);
  // With one provider or none there is nothing to choose between, and both headers simply lack the
  // button.
  if (providers.length < 2) return null;
  // The fallback "Provider" covers a view for which `nameOf` has no name, so that the button is
  // never without a title.
  const name = isMerged ? 'All providers' : (nameOf(view) ?? 'Provider');
  return (
    <>
      <Button
        variant="smallTonal"
        icon="chevron.down"
        title={name}
        accessibilityLabel={`Provider: ${name}. Opens the list of providers`}
        onPress={() => setOpen(true)}
      />
      <OptionSheet
        visible={isOpen}
        title="Provider"
        options={[{ id: ALL_PROVIDERS, name: 'All providers' }, ...providers].map((provider) => ({
          value: provider.id,
          label: provider.name,
        }))}
        selected={[view]}
        onSelect={(id) => {
          // Choosing what already shows does nothing, so the view isn't set again for the same
          // provider.
          if (id !== view) chooseView(id);
        }}
        onClose={() => setOpen(false)}
      />
    </>
  );
}

const line = { flexDirection: 'row', alignItems: 'center' } as const;
/**
 * Worked out once, when the module loads. It serves as both width and height, which together with
 * the pill radius makes the button a circle.
 */
const ACTION = isTvModern ? u(tvm.size.actionHeight) : scaled(sizes.iconButton);

/**
 * The look for modern TVs has its own fonts, gaps and sizes, and no background on the action
 * buttons: there `TvFocusPlate` and `PlateIcon` draw them.
 */
const makeStyles = createStyles(({ c }) => ({
  toolbar: { ...line, gap: spacing.sm },
  field: { flex: 1 },
  tvHeader: { ...line, gap: scaled(spacing.lg) },
  texts: { flex: 1 },
  title: { ...(isTvModern ? tvFont(tvm.type.pageTitle) : font(type.title1)), color: c.text },
  subtitle: { ...(isTvModern ? tvFont(tvm.type.meta) : font(type.subheadline)), color: c.text2 },
  actions: { ...line, gap: isTvModern ? u(tvm.size.actionGap) : scaled(spacing.md) },
  action: {
    width: ACTION,
    height: ACTION,
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
    ...(!isTvModern && { backgroundColor: c.surface2 }),
  },
}));

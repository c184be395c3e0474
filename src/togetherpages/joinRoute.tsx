import { useLocalSearchParams } from 'expo-router';
import { useEffect } from 'react';
import { View } from 'react-native';
import { backToTabs } from '@/navigation/goTo';
import { useTheme } from '@/theme/theme';
import { nearby } from '@/together/controllers';
import { openTogetherSheet } from '@/together/store';
import { nearbySupported } from '@/together/support';
import { toast } from '@/ui/toast';

type Params = Record<string, string | string[]>;

/** The link as the host's picture has it; null for a bare address. */
function linkOf(params: Params): string | null {
  const texts = Object.entries(params).filter((it): it is [string, string] => typeof it[1] === 'string');
  const query = texts.map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  return query.length ? `quorvane://join?${query.join('&')}` : null;
}

async function follow(link: string | null): Promise<void> {
  backToTabs();
  if (!link) return;
  if (nearbySupported && (await nearby().joinWithCode(link))) openTogetherSheet('join');
  else toast('This code is not correct.');
}

/** Where the link to a room leads. It asks the host at once, and shows nothing itself. */
export function JoinRoute() {
  const { c } = useTheme();
  const link = linkOf(useLocalSearchParams());
  // biome-ignore lint/correctness/useExhaustiveDependencies: a link is followed once
  useEffect(() => void follow(link), []);
  return <View style={{ flex: 1, backgroundColor: c.bg }} />;
}

import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { type ReactNode, useState } from 'react';
import { useLocalTrailers } from '@/api/hooks';
import { openUrl } from '@/platform/openUrl';
import { player } from '@/playback/player';
import { OptionSheet } from '@/ui/optionSheet';
import { toastWarning } from '@/ui/toast';
import type { HeroAction } from './heroLayout';
import { hasTrailers, type TrailerChoice, trailerChoices } from './trailerRules';

/** The button that shows an item's trailer, and the sheet to choose from when there are several. */
export function useTrailerAction(item: BaseItemDto): { actions: HeroAction[]; sheet: ReactNode } {
  const [choosing, setChoosing] = useState(false);
  const { data: local } = useLocalTrailers(item.Id, (item.LocalTrailerCount ?? 0) > 0);
  const choices = trailerChoices(item, local);
  const [first] = choices;
  if (!first || !hasTrailers(item)) return { actions: [], sheet: null };

  const show = (choice: TrailerChoice | undefined) => {
    setChoosing(false);
    if (choice?.kind === 'local') player.play({ item: choice.item });
    if (choice?.kind === 'remote')
      openUrl(choice.url).catch(() => toastWarning('This device cannot open the trailer link.'));
  };
  const several = choices.length > 1;
  return {
    actions: [
      {
        icon: 'play.rectangle',
        label: 'Trailer',
        onPress: () => (several ? setChoosing(true) : show(first)),
      },
    ],
    sheet: several && (
      <OptionSheet
        visible={choosing}
        title="Trailers"
        options={choices.map(({ key, label }) => ({ value: key, label }))}
        selected={[]}
        onSelect={(key) => show(choices.find((choice) => choice.key === key))}
        onClose={() => setChoosing(false)}
      />
    ),
  };
}

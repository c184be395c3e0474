import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useState } from 'react';
import { trackOptions } from '@/playback/streamPlan';
import { type Theme, ThemeContext } from '@/theme/theme';
import { Button } from '@/ui/button';
import { OptionSheet } from '@/ui/optionSheet';
import { useRemoteActions } from './hooks';
import type { ToldPlayer } from './told';

const NONE = -1;
const LOOKS = {
  Audio: { title: 'Audio', icon: 'waveform', fewest: 2 },
  Subtitle: { title: 'Subtitles', icon: 'captions.bubble', fewest: 1 },
} as const;

type TrackButtonProps = {
  type: 'Audio' | 'Subtitle';
  item: BaseItemDto;
  told: ToldPlayer;
  sheetTheme: Theme;
};

/** Chooses among the sounds or subtitles of the title, where there is a choice. */
export function TrackButton({ type, item, told: { player, tell }, sheetTheme }: TrackButtonProps) {
  const [isOpen, setIsOpen] = useState(false);
  const { setTrack } = useRemoteActions();
  const { title, icon, fewest } = LOOKS[type];
  const tracks = trackOptions(item, type);
  if (tracks.length < fewest) return null;
  const options = tracks.map(({ index, label }) => ({ value: index, label }));
  const field = `${type}StreamIndex` as const;
  return (
    <>
      <Button title={title} icon={icon} variant="smallTonal" onPress={() => setIsOpen(true)} />
      <ThemeContext value={sheetTheme}>
        <OptionSheet
          visible={isOpen}
          title={title}
          options={type === 'Audio' ? options : [{ value: NONE, label: 'Off' }, ...options]}
          selected={[player.PlayState?.[field] ?? NONE]}
          onSelect={(index) => tell(setTrack(player.Id ?? '', type, index), { [field]: index })}
          onClose={() => setIsOpen(false)}
        />
      </ThemeContext>
    </>
  );
}

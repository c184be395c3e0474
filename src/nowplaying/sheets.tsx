import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useSession } from '@/accounts/session';
import { artistLine } from '@/audio/slimItem';
import { useAudioStore } from '@/audio/store';
import { type Chapter, chapterAt } from '@/playback/chapters';
import { usePlayerStore } from '@/playback/store';
import { PlayerSheet, type PlayerSheetSection } from '@/player/playerSheet';
import { isTV } from '@/theme/flags';
import { radius } from '@/theme/tokens';
import { ItemImage } from '@/ui/itemImage';
import { useGoToItem } from './leaving';
import { closeSheet, type SheetName, useScreen } from './screen';
import { chapterSection, moreSection, sleepSection, speedSection } from './sheetSections';

const TITLES: Record<Exclude<SheetName, 'more'>, string> = {
  speed: 'Speed',
  sleep: 'Sleep timer',
  chapters: 'Chapters',
};

const NO_CHAPTERS: Chapter[] = [];

/** The sheet that a button of the player opened. */
export function Sheets({ item }: { item: BaseItemDto }) {
  const sheet = useScreen((state) => state.sheet);
  const rate = usePlayerStore((state) => state.rate);
  const chapters = usePlayerStore(({ now }) => now?.chapters) ?? NO_CHAPTERS;
  const chapter = usePlayerStore(({ position }) => chapterAt(chapters, position));
  const sleep = useAudioStore((state) => state.sleep);
  const hasAccount = useSession() !== null;
  const goTo = useGoToItem();
  const sections: Record<SheetName, () => PlayerSheetSection> = {
    speed: () => speedSection(rate),
    sleep: () => sleepSection(sleep, chapters, chapter),
    chapters: () => chapterSection(chapters, chapter),
    more: () => moreSection(item, { hasAccount, goTo }),
  };
  const isMore = sheet === 'more';
  return (
    <PlayerSheet
      visible={sheet !== null}
      title={sheet && !isMore ? TITLES[sheet] : item.Name || 'Now playing'}
      subtitle={isMore ? (artistLine(item) ?? undefined) : undefined}
      art={
        isMore &&
        !isTV && (
          <ItemImage
            item={item}
            variant="square"
            width={44}
            aspectRatio={1}
            rounded={radius.sm}
            hideArtTitle
          />
        )
      }
      sections={sheet ? [sections[sheet]()] : []}
      onClose={closeSheet}
    />
  );
}

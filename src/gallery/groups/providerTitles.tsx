/*
 * Shows two shelves and three episode rows, all from fixed data, with titles that are long,
 * written right to left or empty. Both shelves use the same four names; the first also gives them
 * a subtitle and progress. The episode rows get their records from two small builders whose
 * defaults each row changes, so that they differ in poster, saved position and duration.
 */
import { View } from 'react-native';
import type { VodEpisode, VodPosition } from '@/iptv/vod/records';
import { VodEpisodeRow } from '@/livetv/vod/episodeRow';
import { PlainShelf } from '@/livetv/vod/shelf';
import { useLayout } from '@/theme/layout';
import { Section } from '../parts';

const LONG = 'EN | A Film with a Name That Nobody Would Print on a Poster (2024) [4K]';
/**
 * The index, not the name, is key and id. On the first shelf it also gives the progress as index /
 * 3: 0, a third, two thirds and 1. A fifth name would push that past 1.
 */
const NAMES = ['Wintering', LONG, 'بستان الملح القديم', ''];

/**
 * `more` is spread last, so it wins over the defaults even where it holds undefined: the third row
 * loses the 2640 that way.
 */
const episode = (number: number, more: Partial<VodEpisode> = {}): VodEpisode => ({
  id: String(number),
  season: 1,
  number,
  title: 'Ice',
  duration: 2640,
  ...more,
});
const saved = (position: number, finished = false): VodPosition => ({
  kind: 'episode',
  id: '1',
  title: 'Ice',
  position,
  duration: 2640,
  finished,
  at: 0,
});

const press = () => {};

/** What a provider's films and series are shown with, where no picture comes. */
export function ProviderTitles() {
  const { gutter } = useLayout();
  // Widens the wrapper by one gutter on each side, beyond the content around it.
  const edge = { marginHorizontal: -gutter };
  return (
    <>
      <View style={edge}>
        <PlainShelf
          title="Continue watching"
          items={NAMES.map((title, at) => ({
            key: String(at),
            id: String(at),
            kind: 'film',
            title,
            subtitle: '69 min left',
            progress: at / 3,
          }))}
          onPress={press}
        />
        <PlainShelf
          title="Favourites"
          items={NAMES.map((title, at) => ({ key: String(at), id: String(at), kind: 'series', title }))}
          onPress={press}
        />
      </View>
      <Section title="Episodes">
        <View style={edge}>
          <VodEpisodeRow episode={episode(1)} poster={undefined} saved={saved(0, true)} onPress={press} />
          <VodEpisodeRow
            episode={episode(2, { title: LONG, plot: `${LONG} `.repeat(4) })}
            poster="http://localhost:1/none.png"
            saved={saved(900)}
            isNext
            onPress={press}
          />
          <VodEpisodeRow
            episode={episode(3, { duration: undefined })}
            poster={undefined}
            saved={null}
            onPress={press}
          />
        </View>
      </Section>
    </>
  );
}

/*
 * Shows the rows for songs, artists and episodes with a few real items of the signed-in library.
 * Lists checks the session first and mounts SignedLists only when there is one; otherwise an empty
 * state asks for a sign-in. Presses on rows only raise a toast, while a long press on album songs
 * and episodes opens the real item menu.
 */
import { View } from 'react-native';
import { useSession } from '@/accounts/session';
import { openItemMenu } from '@/actions/itemMenu';
import { ArtistRow } from '@/browse/artistRow';
import { EpisodeRow } from '@/browse/episodeRow';
import { SwipeRow } from '@/browse/swipeRow';
import { TrackRow } from '@/browse/trackRow';
import { useLayout } from '@/theme/layout';
import { EmptyState } from '@/ui/states';
import { toast } from '@/ui/toast';
import { Section } from '../parts';
import { useSome } from './rows';

const press = () => toast('Pressed');

export function Lists() {
  return useSession() ? (
    <SignedLists />
  ) : (
    <EmptyState icon="person" title="Sign in to see your library here" />
  );
}

/**
 * A component of its own so that its library hooks run only with a session.
 */
function SignedLists() {
  const { gutter } = useLayout();
  // Until items arrive, the list is empty and its section shows just a title.
  const songs = useSome('Audio').items?.slice(0, 5) ?? [];
  const artists = useSome('MusicArtist').items?.slice(0, 3) ?? [];
  const episodes = useSome('Episode').items?.slice(0, 4) ?? [];
  // Cancels the page's gutter on both sides, so that rows run to the edges.
  const wide = { marginHorizontal: -gutter };
  // Removal is only acted out: onSwipe resolves to true for the first song and to false for the
  // others, so both answers can be tried. The second song alone carries a note.
  return (
    <>
      <Section title="Songs of an album">
        <View style={wide}>
          {songs.map((item, index) => (
            <TrackRow
              key={item.Id}
              item={item}
              index={index}
              queue="both"
              last={index === songs.length - 1}
              onPress={press}
              onLongPress={openItemMenu}
            />
          ))}
        </View>
      </Section>
      <Section title="Songs with covers; these can be removed">
        <View style={wide}>
          {songs.map((item, index) => (
            <SwipeRow key={item.Id} label="Remove" onSwipe={async () => index === 0}>
              <TrackRow
                item={item}
                index={index}
                showArt
                note={index === 1 ? 'Barn' : undefined}
                onPress={press}
                last={index === songs.length - 1}
              />
            </SwipeRow>
          ))}
        </View>
      </Section>
      <Section title="Artists">
        <View style={wide}>
          {artists.map((item, index) => (
            <ArtistRow key={item.Id} item={item} onPress={press} last={index === artists.length - 1} />
          ))}
        </View>
      </Section>
      <Section title="Episodes">
        <View style={wide}>
          {episodes.map((item) => (
            <EpisodeRow key={item.Id} item={item} onPress={press} onLongPress={openItemMenu} />
          ))}
        </View>
      </Section>
    </>
  );
}

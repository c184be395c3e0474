import { Stack } from 'expo-router';
import { usePageParams } from '@/navigation/params';
import { MusicBrowser } from './browser';

/** One library of music or audiobooks, opened from a list of libraries. */
export function MusicLibraryScreen() {
  const { id, name, kind } = usePageParams<{ id: string; name?: string; kind?: string }>();
  return (
    <>
      <Stack.Screen options={{ title: name || 'Music' }} />
      <MusicBrowser key={id} libraryId={id} kind={kind === 'books' ? 'books' : 'music'} />
    </>
  );
}

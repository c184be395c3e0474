import { renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { putRecord, replaceDownloads } from '@/downloads/store';
import { savedRecord } from '../../tests/unit/downloads';
import { usePicture } from './itemImage';

vi.mock('@/platform/files', () => ({
  filesSupported: () => true,
  fileAddress: (path: string) => `file:///${path}`,
}));

test('a downloaded book without a cover of its own has that of its parts', () => {
  const group = { id: 'book', name: 'Book', type: 'MusicAlbum' } as const;
  const part = { Id: 'part', Name: 'Part 1', Type: 'AudioBook' } as const;
  replaceDownloads({}, {});
  putRecord(savedRecord(part, { group, images: { primary: 'primary.jpg' } }));
  const item = { Id: 'book', Name: 'Book', Type: 'AudioBook', IsFolder: true } as const;
  const { picture } = renderHook(() => usePicture({ item, variant: 'square', width: 100, aspectRatio: 1 }))
    .result.current;
  expect(picture).toMatchObject({ uri: 'file:///downloads/part/primary.jpg' });
});

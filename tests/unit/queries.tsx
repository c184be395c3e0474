import { QueryClientProvider } from '@tanstack/react-query';
import type { ReactNode } from 'react';
import type { LibraryQuery } from '@/api/browse';
import { queryClient } from '@/api/cache';

/** For hooks that ask a server: with the app's own cache around them. */
export const wrapper = ({ children }: { children: ReactNode }) => (
  <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>
);

export const films: LibraryQuery = {
  parentId: '',
  includeItemTypes: ['Movie'],
  sortBy: 'Random',
  sortOrder: 'Ascending',
  played: '',
  favorites: false,
  genres: [],
  years: [],
};

import type { StyleProp, ViewStyle } from 'react-native';
import { isTV } from '@/theme/flags';
import { SearchInput } from '@/ui/inlineSearch';
import type { Searching } from './searching';

type SearchFieldProps = {
  search: Searching;
  /** Above the channels of a TV: there it takes the focus as it comes. */
  inList?: boolean;
  /** The focus alone opens the search. */
  opens: boolean;
  style?: StyleProp<ViewStyle>;
};

export function SearchField({ search, inList, opens, style }: SearchFieldProps) {
  return (
    <SearchInput
      search={search}
      placeholder={isTV ? 'Channel name or number' : 'Search channels'}
      label="Search channels by name or number"
      autoFocus={inList}
      onFocus={opens ? search.noteOpen : undefined}
      style={style}
    />
  );
}

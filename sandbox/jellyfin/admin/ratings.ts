import type { ParentalRating } from '@jellyfin/sdk/lib/generated-client/models';
import type { Item, User } from '../model';

/** The letters of American television come with what a programme holds: dialogue, language, sex, violence. */
const television = (name: string, letters: string): [string, number][] => [
  [name, 0],
  ...letters.split(' ').map((more): [string, number] => [`${name}-${more}`, 1]),
];
const MORE = 'D L S V DL DS DV LS LV SV DLS DLV DSV LSV DLSV';

const SCORES: [score: number, names: [name: string, subScore?: number][]][] = [
  [0, ['Approved', 'G', 'TV-G', 'TV-Y'].map((name) => [name, 0])],
  [7, television('TV-Y7', 'FV')],
  [10, [['PG', 0], ...television('TV-PG', MORE)]],
  [13, [['PG-13', 0]]],
  [14, television('TV-14', MORE)],
  [
    17,
    [
      ['R', 0],
      ['NC-17', 1],
      ...['TV-MA', ...'L S V LS LV SV LSV'.split(' ').map((more) => `TV-MA-${more}`)].map(
        (name): [string, number] => [name, 1],
      ),
    ],
  ],
  [
    18,
    [
      ['TV-X', 0],
      ['TV-AO', 0],
    ],
  ],
  [21, [['21']]],
  [1000, [['XXX']]],
  [1001, [['Banned']]],
];

/** `GET /Localization/ParentalRatings`; the inner members are the only ones that begin with a small letter. */
export const RATINGS: readonly (ParentalRating | { Name: string })[] = [
  { Name: 'Unrated' },
  ...SCORES.flatMap(([score, names]) =>
    names.map(([Name, subScore]) => ({ Name, Value: score, RatingScore: { score, subScore } })),
  ),
];

const SCORE_OF = new Map(
  SCORES.flatMap(([score, names]) => names.map(([name, sub = 0]) => [name, { score, sub }] as const)),
);

const KINDS: Partial<Record<Item['type'], string>> = {
  Movie: 'Movie',
  BoxSet: 'Movie',
  Series: 'Series',
  Season: 'Series',
  Episode: 'Series',
  MusicAlbum: 'Music',
  Audio: 'Music',
  AudioBook: 'Book',
  Trailer: 'Trailer',
};

const hasOne = (item: Item, tags: readonly string[]) => {
  const wanted = tags.map((tag) => tag.toLowerCase());
  return item.tags?.some((tag) => wanted.includes(tag.toLowerCase())) ?? false;
};

/**
 * Whether a title is within a user's limits. `inLists` is stricter: there a limit without its second part counts as 0, so
 * that a page can open which no list shows.
 */
export const withinLimits = ({ policy }: User, item: Item, inLists: boolean): boolean => {
  const { BlockedTags, AllowedTags } = policy;
  if (BlockedTags?.length && hasOne(item, BlockedTags)) return false;
  if (AllowedTags?.length && KINDS[item.type] && !hasOne(item, AllowedTags)) return false;
  const rating = SCORE_OF.get(item.rated ?? item.ratedAs ?? '');
  if (!rating) return !policy.BlockUnratedItems?.some((kind) => kind === KINDS[item.type]);
  const limit = policy.MaxParentalRating;
  if (limit === undefined || limit === null || rating.score < limit) return true;
  return rating.score === limit && rating.sub <= (policy.MaxParentalSubRating ?? (inLists ? 0 : rating.sub));
};

/** Users with the same limits see the same. */
export const limitsOf = ({ policy }: User) =>
  JSON.stringify([
    policy.MaxParentalRating,
    policy.MaxParentalSubRating,
    policy.BlockUnratedItems,
    policy.BlockedTags,
    policy.AllowedTags,
  ]);

import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useSession } from '@/accounts/session';
import { useLibrary } from '@/api/hooks';
import { type TileShape, useLayout } from '@/theme/layout';
import { radius, sizes } from '@/theme/tokens';
import { Avatar } from '@/ui/avatar';
import { SHAPES, shapeFor } from '@/ui/imageRules';
import { ItemImage } from '@/ui/itemImage';
import { Touchable } from '@/ui/touchable';
import { Line, Section } from '../parts';

/** No server has these, so that each shows what stands in for a picture. */
const ITEMS: [TileShape, BaseItemDto][] = [
  ['poster', { Id: 'a', Type: 'Movie', Name: 'The Lighthouse Keeper of the Outer Banks' }],
  ['poster', { Id: 'b', Type: 'Movie', Name: 'نور في آخر النفق' }],
  ['poster', { Id: 'c', Type: 'Series', Name: 'הבית על הגבעה' }],
  ['poster', { Id: 'd', Type: 'Book', Name: '千と千尋' }],
  ['poster', { Id: 'e', Type: 'Movie' }],
  ['thumb', { Id: 'f', Type: 'Episode', Name: 'Pilot', SeriesName: 'Tides' }],
  ['thumb', { Id: 'g', Type: 'CollectionFolder', CollectionType: 'music', Name: 'Music' }],
  ['square', { Id: 'h', Type: 'MusicAlbum', Name: 'Slow Rivers' }],
  ['square', { Id: 'i', Type: 'Genre', Name: 'Science Fiction' }],
  ['circle', { Id: 'j', Type: 'MusicArtist', Name: 'Ada Winter' }],
  ['circle', { Id: 'k', Type: 'Person', Name: 'نور' }],
];

/**
 * Two words in lower case, a letter beyond ASCII, a first letter that takes two UTF-16 units, and
 * no name at all. Cutting the third name after one unit would split its first letter.
 */
const USERS = ['mary ann', 'Øystein', '𐐨bc', ''];

function Picture({ item, shape }: { item: BaseItemDto; shape: TileShape }) {
  const { rowTile } = useLayout();
  // SHAPES gives variant and aspect ratio, and rowTile the width, so a tile's height follows from
  // its shape.
  const { variant, aspect } = SHAPES[shape];
  const circle = shape === 'circle';
  // The touchable's radius is half the circle's width, so that its outline matches the round
  // image; other shapes take the normal medium radius.
  return (
    <Touchable kind="tile" radius={circle ? rowTile.circle / 2 : radius.md}>
      <ItemImage item={item} variant={variant} aspectRatio={aspect} width={rowTile[shape]} circle={circle} />
    </Touchable>
  );
}

/** What the signed-in server has, and one picture that it hasn't. */
function FromServer() {
  // Random order brings a different mix of types and shapes; `sortOrder` is still passed along
  // with it.
  const { data } = useLibrary({
    parentId: '',
    includeItemTypes: ['Movie', 'Series', 'Episode', 'MusicAlbum', 'MusicArtist'],
    sortBy: 'Random',
    sortOrder: 'Ascending',
    played: '',
    favorites: false,
    genres: [],
    years: [],
  });
  // At most 24 items of the pages loaded so far, or none while there is no data.
  const items = data?.pages.flatMap((page) => page.items).slice(0, 24) ?? [];
  // Carries a primary image tag, unlike the fixed items, so it claims a picture under an id made
  // up for this page. That shows the case of a picture that can't be loaded.
  const lost: BaseItemDto = { Id: 'lost', Type: 'Movie', Name: 'Lost picture', ImageTags: { Primary: 'x' } };
  // The lost item comes first and is there even before the server answers. Shapes are chosen by
  // shapeFor here, while the fixed items name theirs.
  return (
    <Section title="From the server">
      <Line>
        {[lost, ...items].map((item) => (
          <Picture key={item.Id} item={item} shape={shapeFor(item)} />
        ))}
      </Line>
    </Section>
  );
}

/**
 * Without a session FromServer isn't mounted, so its library query doesn't run; the fixed items
 * and sample users show either way.
 */
export function Pictures() {
  const { rowTile } = useLayout();
  const session = useSession();
  // The sample users appear once per avatar size, which is why the size is part of their key.
  // Their sessions have neither key nor image tag.
  return (
    <>
      {session && <FromServer />}
      <Section title="Items without a picture">
        <Line>
          {ITEMS.map(([shape, item]) => (
            <Picture key={item.Id} item={item} shape={shape} />
          ))}
        </Line>
      </Section>
      <Section title="Backdrop, and a tile too small for a title">
        <Line>
          <ItemImage
            item={{ Id: 'l', Type: 'Movie', Name: 'Tides' }}
            variant="backdrop"
            aspectRatio={16 / 9}
            width={rowTile.thumb}
            hideArtTitle
          />
          <ItemImage
            item={{ Id: 'm', Type: 'Audio', Name: 'Rain' }}
            variant="square"
            aspectRatio={1}
            width={sizes.trackArt}
            rounded={6}
          />
        </Line>
      </Section>
      <Section title="Users">
        <Line>
          {session && <Avatar session={session} size={sizes.avatarLarge} />}
          {[sizes.avatarSmall, sizes.avatarLarge].map((size) =>
            USERS.map((userName, at) => (
              <Avatar
                key={`${size}.${userName}`}
                size={size}
                session={{
                  serverId: 'gallery',
                  serverUrl: '',
                  key: null,
                  userId: `user ${at}`,
                  userName,
                  userImageTag: null,
                }}
              />
            )),
          )}
        </Line>
      </Section>
    </>
  );
}

/*
 * Builds an in-memory server that speaks enough of Jellyfin's HTTP interface for a client to sign
 * in, browse and search. The library is made up first, from counters and hashes, so the same
 * server name gives the same ids after every start. The routes then answer by filtering that one
 * list of items. Their order matters: what stands before the token check is open to everyone, and
 * what follows needs a token from signing in.
 */
import { createHash } from 'node:crypto';
import type { BaseItemDto, UserDto } from '@jellyfin/sdk/lib/generated-client/models';
import { type Context, Hono } from 'hono';
import { cors } from 'hono/cors';

/**
 * Gives 32 hex digits, always the same for the same text; ids and image tags rest on this.
 */
const hex = (text: string) => createHash('md5').update(text).digest('hex');
const NOUNS = [
  'Harbour',
  'Orchard',
  'Signal',
  'Lantern',
  'Meridian',
  'Winter',
  'Paper',
  'Copper',
  'Tide',
  'Glass',
];
const ENDS = ['Lights', 'of Salt', 'at Dawn', 'Road', 'Keepers', 'Station', 'and Smoke', 'Season'];

export const firstServer = (name: string) => {
  const serverId = hex(`server ${name}`);
  const image = (id: string) => ({
    ImageTags: { Primary: hex(`tag ${id}`) },
    BackdropImageTags: [hex(`back ${id}`)],
  });
  // Only a server named Den has three users; any other name gets the admin alone.
  const users: UserDto[] = (name === 'Den' ? ['admin', 'family', 'guest'] : ['admin']).map((user) => ({
    Name: user,
    ServerId: serverId,
    Id: hex(`${name} user ${user}`),
    HasPassword: user !== 'guest',
    HasConfiguredPassword: user !== 'guest',
    Policy: {
      IsAdministrator: user === 'admin',
      EnableContentDownloading: true,
      AuthenticationProviderId: 'Default',
      PasswordResetProviderId: 'Default',
    },
  }));
  // Sign-ins live only here, so a restart of the server ends them all.
  const tokens = new Map<string, UserDto>();
  const items: BaseItemDto[] = [];
  const add = (item: BaseItemDto) => {
    // The parent is part of the hash because names repeat: each series has a "Season 1", and
    // without the parent they would share one id.
    const id = hex(`${name} ${item.Type} ${item.Name} ${item.ParentId ?? ''}`);
    // The item is spread last, so whatever a caller sets replaces the defaults before it.
    const full = { ServerId: serverId, Id: id, ChannelId: null, ...image(id), ...item };
    items.push(full);
    return full;
  };
  // The libraries are added before anything else, as films, series and albums need their ids as
  // parents.
  const views = (
    [
      ['Films', 'movies'],
      ['Series', 'tvshows'],
      ['Music', 'music'],
    ] as const
  ).map(([title, kind]) =>
    add({ Name: title, Type: 'CollectionFolder', CollectionType: kind, IsFolder: true }),
  );
  const [films, shows, music] = views;
  // Ten steps on, the noun returns but the ending moves by 31, which is 7 modulo 8, so 80 numbers
  // in a row give different titles. For example, 0 is "Harbour Lights" and 10 is "Harbour Season".
  const title = (n: number) =>
    `${NOUNS[n % NOUNS.length]} ${ENDS[(n * 3 + Math.floor(n / 10)) % ENDS.length]}`;
  // Watch state worked out from the number. Every ninth item is 20 minutes in, counted in ticks of
  // 100 nanoseconds, and 22 percent fits the first film of 90 minutes. Number 0 meets all the
  // conditions at once: begun, favourite and played.
  const data = (n: number) => ({
    PlaybackPositionTicks: n % 9 === 0 ? 12_000_000_000 : 0,
    PlayedPercentage: n % 9 === 0 ? 22 : undefined,
    PlayCount: 0,
    IsFavorite: n % 7 === 0,
    Played: n % 5 === 0,
    Key: String(n),
    ItemId: hex(String(n)),
  });
  // Sixty films, each a minute longer than the one before, from 90 to 149 minutes. The remainders
  // keep years within 1980 to 2025 and ratings within 5 to 9.4.
  for (let n = 0; n < 60; n++)
    add({
      Name: title(n),
      Type: 'Movie',
      MediaType: 'Video',
      IsFolder: false,
      ParentId: films?.Id,
      ProductionYear: 1980 + ((n * 7) % 46),
      RunTimeTicks: 54_000_000_000 + n * 600_000_000,
      CommunityRating: 5 + ((n * 13) % 45) / 10,
      Genres: [['Drama', 'Comedy', 'Adventure'][n % 3] ?? 'Drama'],
      Overview: 'Two keepers of a lighthouse find a message that was meant for neither of them.',
      UserData: data(n),
    });
  // Each series gets one season of six episodes. The parent has to be added first, because its
  // children copy the id that add returns.
  for (let n = 0; n < 8; n++) {
    const series = add({
      Name: `The ${title(n + 13)}`,
      Type: 'Series',
      IsFolder: true,
      ParentId: shows?.Id,
      UserData: data(n),
    });
    const season = add({
      Name: 'Season 1',
      Type: 'Season',
      IsFolder: true,
      IndexNumber: 1,
      ParentId: series.Id,
      SeriesId: series.Id,
      SeriesName: series.Name,
    });
    for (let e = 1; e <= 6; e++)
      add({
        Name: title(n + e * 5),
        Type: 'Episode',
        MediaType: 'Video',
        IsFolder: false,
        IndexNumber: e,
        ParentIndexNumber: 1,
        ParentId: season.Id,
        SeasonId: season.Id,
        SeriesId: series.Id,
        SeriesName: series.Name,
        RunTimeTicks: 27_000_000_000,
        UserData: data(n + e),
      });
  }
  for (let n = 0; n < 30; n++)
    add({
      Name: title(n + 40),
      Type: 'MusicAlbum',
      IsFolder: true,
      ParentId: music?.Id,
      AlbumArtist: 'The Night Ferry',
      Artists: ['The Night Ferry'],
      UserData: data(n),
    });

  const app = new Hono();
  app.use(cors());
  // The Authorization header goes before the ApiKey query parameter, which serves requests that
  // cannot set headers. Without either it gives an empty text, which is no key of the token map.
  const token = (c: Context) =>
    /Token="([^"]*)"/.exec(c.req.header('Authorization') ?? '')?.[1] ?? c.req.query('ApiKey') ?? '';
  // The total counts the whole list, not the slice, so a client knows when to stop paging. A start
  // of 20 with a limit of 10 gives places 20 to 29; without a limit the rest of the list follows.
  const page = (c: Context, list: BaseItemDto[]) => {
    const start = Number(c.req.query('startIndex') ?? 0);
    const end = c.req.query('limit') ? start + Number(c.req.query('limit')) : undefined;
    return c.json({ Items: list.slice(start, end), TotalRecordCount: list.length, StartIndex: start });
  };
  app.get('/System/Info/Public', (c) =>
    c.json({
      LocalAddress: new URL(c.req.url).origin,
      ServerName: name,
      Version: '10.11.11',
      ProductName: 'Jellyfin Server',
      OperatingSystem: '',
      Id: serverId,
      StartupWizardCompleted: true,
    }),
  );
  app.on(['GET', 'POST'], '/System/Ping', (c) => c.json('Jellyfin Server'));
  app.get('/QuickConnect/Enabled', (c) => c.json(false));
  app.get('/Users/Public', (c) => c.json(users));
  app.post('/Users/AuthenticateByName', async (c) => {
    const body = await c.req.json<{ Username?: string; Pw?: string }>();
    // Stored names are lower case, so "Admin" signs in as admin.
    const user = users.find((u) => u.Name === body.Username?.toLowerCase());
    // The password is the user's own name, or empty for the guest. A missing password counts as
    // empty.
    if (!user || (user.HasPassword ? user.Name : '') !== (body.Pw ?? ''))
      return c.text('Error processing request.', 401);
    const fresh = hex(`${Date.now()}${Math.random()}`);
    tokens.set(fresh, user);
    return c.json({ User: user, AccessToken: fresh, ServerId: serverId });
  });
  // Draws a picture instead of storing one. The first four hex digits of the id choose the hue, so
  // ffff, or 65535, gives 15 degrees, and an item keeps its colour. Only the upright Primary
  // picture carries the name.
  app.get('/Items/:id/Images/:type/:index?', (c) => {
    const hue = Number.parseInt(c.req.param('id').slice(0, 4), 16) % 360;
    const wide = c.req.param('type') !== 'Primary';
    const name = items.find((item) => item.Id === c.req.param('id'))?.Name ?? '';
    const [w, h] = wide ? [1280, 720] : [600, 900];
    return c.body(
      `<svg xmlns="http://www.w3.org/2000/svg" width="${w}" height="${h}" viewBox="0 0 ${w} ${h}"><defs><linearGradient id="g" x2="1" y2="1"><stop stop-color="hsl(${hue} 60% 45%)"/><stop offset="1" stop-color="hsl(${(hue + 70) % 360} 50% 12%)"/></linearGradient></defs><rect width="${w}" height="${h}" fill="url(#g)"/><text x="40" y="${h - 60}" font-family="sans-serif" font-size="52" fill="#fff">${wide ? '' : name}</text></svg>`,
      200,
      { 'Content-Type': 'image/svg+xml', 'Cache-Control': 'public' },
    );
  });
  // Hono runs handlers in the order they were added, so this check guards just the routes below
  // it. An unknown path without a valid token therefore gets 401 rather than 404.
  app.use(async (c, next) => (tokens.has(token(c)) ? next() : c.body(null, 401)));
  app.get('/Users', (c) => c.json(users));
  app.get('/Users/Me', (c) => c.json(tokens.get(token(c))));
  app.post('/Sessions/*', (c) => c.body(null, 204));
  app.get('/UserViews', (c) => page(c, views));
  // A position of 0 is falsy, so only films and episodes that were begun remain.
  app.get('/UserItems/Resume', (c) =>
    page(
      c,
      c.req.query('mediaTypes') === 'Audio'
        ? []
        : items.filter((i) => i.MediaType === 'Video' && i.UserData?.PlaybackPositionTicks),
    ),
  );
  // Stands in for real progress with the third episode of every series.
  app.get('/Shows/NextUp', (c) =>
    page(
      c,
      items.filter((i) => i.Type === 'Episode' && i.IndexNumber === 3),
    ),
  );
  // Direct children in the order they were added, as a bare array and not as a page.
  app.get('/Items/Latest', (c) =>
    c.json(items.filter((i) => i.ParentId === c.req.query('parentId')).slice(0, 20)),
  );
  app.get('/Shows/:id/Seasons', (c) =>
    page(
      c,
      items.filter((i) => i.Type === 'Season' && i.SeriesId === c.req.param('id')),
    ),
  );
  app.get('/Shows/:id/Episodes', (c) =>
    page(
      c,
      items.filter((i) => i.Type === 'Episode' && i.SeriesId === c.req.param('id')),
    ),
  );
  app.get('/Items/Filters', (c) =>
    c.json({ Genres: ['Adventure', 'Comedy', 'Drama'], Years: [], Tags: [], OfficialRatings: [] }),
  );
  // A condition that was not asked for lets everything through. Types and ids may come as repeated
  // parameters, parted by commas, or both. With recursive=true the parent is not compared at all.
  app.get('/Items', (c) => {
    const types = (c.req.queries('includeItemTypes') ?? []).flatMap((t) => t.split(','));
    const ids = (c.req.queries('ids') ?? []).flatMap((t) => t.split(','));
    const parent = c.req.query('parentId');
    const term = c.req.query('searchTerm')?.toLowerCase();
    return page(
      c,
      items.filter(
        (i) =>
          (!types.length || types.includes(i.Type ?? '')) &&
          (!ids.length || ids.includes(i.Id ?? '')) &&
          (!parent || i.ParentId === parent || c.req.query('recursive') === 'true') &&
          (!term || i.Name?.toLowerCase().includes(term)),
      ),
    );
  });
  // Has to come after /Items/Latest and /Items/Filters, or it would take their last part for an id
  // and answer 404.
  app.get('/Items/:id', (c) => {
    const item = items.find((i) => i.Id === c.req.param('id'));
    return item ? c.json(item) : c.json('Not found', 404);
  });
  app.get('/Items/:id/:any', (c) => (c.req.param('any') === 'LocalTrailers' ? c.json([]) : page(c, [])));
  app.on(
    'GET',
    ['/Artists', '/Artists/AlbumArtists', '/Persons', '/Genres', '/Sessions', '/MediaSegments/:id'],
    (c) => page(c, []),
  );
  app.get('/Movies/Recommendations', (c) => c.json([]));
  app.get('/DisplayPreferences/:id', (c) =>
    c.json({ Id: c.req.param('id'), CustomPrefs: {}, Client: c.req.query('client') }),
  );
  app.post('/DisplayPreferences/:id', (c) => c.body(null, 204));
  app.notFound((c) => c.json({ title: 'Not Found', status: 404 }, 404));
  return app;
};

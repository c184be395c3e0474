/**
 * Builds the manifests of two extensions as plain objects, in which only baseUrl varies. The parts
 * in double braces stand in ordinary strings, so they leave here unfilled, for the reader of the
 * manifest to replace. Paths are relative and have to match the routes that addActions, addLists
 * and addMedia set up, just as the keys of a request body have to match what those routes read.
 * The constants above driftwood are shared by all its results, so changing one result in place
 * would change the others. In wish, the default of the second question quotes the answer to the
 * first, so quality comes before why.
 */
const wish = {
  id: 'wish',
  title: 'Ask for a better copy',
  icon: 'star',
  when: { types: ['Movie', 'Series', 'Episode'] },
  inputs: [
    {
      key: 'quality',
      title: 'How good should it be?',
      type: 'choice',
      source: 'qualities?for={{item.type}}',
    },
    {
      key: 'why',
      title: 'Why?',
      message: 'Whoever looks after the server reads this.',
      type: 'text',
      placeholder: 'The sound is off …',
      default: '{{settings.name}} would like {{item.name}} in {{input.quality}}.',
    },
  ],
  confirm: { title: 'Ask for “{{item.name}}” again?', message: 'The old copy stays.', action: 'Ask' },
  request: {
    path: 'wishes',
    body: {
      item: '{{item.id}}',
      name: '{{item.name}}',
      path: '{{item.path}}',
      quality: '{{input.quality}}',
      why: '{{input.why}}',
      tell: '{{settings.tell}}',
    },
  },
};

/**
 * The title travels in the query because the tasks route reads it there and ignores the body. No
 * method is named, and the route is a POST; an action that needs another one says so, as forget
 * does with DELETE.
 */
const subtitles = {
  id: 'subtitles',
  title: 'Find subtitles',
  icon: 'captions.bubble',
  when: { mediaTypes: ['Video'] },
  request: { path: 'tasks', query: { title: 'Subtitles for {{item.name}}' } },
};

/**
 * The id is a reference: the wishes feed in addLists names the panel desk in its action, so the
 * two have to change together.
 */
const panels = [
  { id: 'desk', title: 'Driftwood desk', icon: 'square.grid.2x2', url: 'panel?user={{jellyfin.userName}}' },
];

/**
 * The first target is bound to the listed hosts and asks for a shelf, with choices from the
 * shelves route. The second names no hosts and asks nothing. Both send to the links route, which
 * gives the same answer whatever the body holds.
 */
const shareTargets = [
  {
    id: 'save',
    title: 'Save this video',
    hosts: ['*.video.example'],
    inputs: [{ key: 'shelf', title: 'On which shelf?', type: 'choice', source: 'shelves' }],
    request: { path: 'links', body: { url: '{{share.url}}', shelf: '{{input.shelf}}' } },
  },
  { id: 'keep', title: 'Keep for later', request: { path: 'links', body: { url: '{{share.url}}' } } },
];

/**
 * The id also makes the feed address: new becomes feeds/new. A mistyped id is not noticed, as the
 * feeds route answers unknown ids with the full list of videos. The extra fields are spread last,
 * so they can replace the title or the feed as well as add a shape or a layout.
 */
const row = (id: string, title: string, more: object = {}) => ({ id, title, feed: `feeds/${id}`, ...more });

/** A video site with a request service: it uses all that the second version of manifests knows. */
export const driftwood = (baseUrl: string) => ({
  schemaVersion: 2,
  id: 'driftwood',
  name: 'Driftwood',
  version: '2.1',
  description: 'Short films by people who live by the sea, and wishes for your library.',
  baseUrl,
  icon: 'play.rectangle',
  permissions: ['network', 'itemPath', 'jellyfinToken', 'playback', 'downloads'],
  headers: { 'X-Driftwood-User': '{{jellyfin.userName}}', 'X-Driftwood-Key': '{{settings.key}}' },
  contributes: {
    settings: [
      {
        key: 'name',
        label: 'Your name',
        type: 'text',
        source: 'jellyfin.userName',
        description: 'As others see it.',
      },
      {
        key: 'key',
        label: 'Driftwood key',
        type: 'text',
        secret: true,
        description: 'It stands in your Driftwood profile.',
      },
      { key: 'shelf', label: 'Shelf', type: 'choice', optionsSource: 'shelves', matchLibrary: true },
      {
        key: 'size',
        label: 'Picture size',
        type: 'choice',
        options: [
          { value: 'small', label: 'Small' },
          { value: 'large', label: 'Large' },
        ],
        default: 'large',
      },
      { key: 'tell', label: 'Tell me when it is there', type: 'toggle', default: true },
    ],
    itemActions: [
      wish,
      subtitles,
      {
        id: 'forget',
        title: 'Forget on Driftwood',
        icon: 'trash',
        destructive: true,
        when: { libraries: ['films'] },
        confirm: { title: 'Forget “{{item.name}}”?', action: 'Forget' },
        request: { method: 'DELETE', path: 'wishes/{{item.id}}' },
      },
    ],
    shareTargets,
    panels,
    pages: [
      {
        id: 'watch',
        title: 'Driftwood',
        icon: 'play.rectangle',
        image: 'art/tide-clock.jpg',
        placement: { tab: true, library: true, home: ['new'] },
        search: { feed: 'search', placeholder: 'Search short films', global: true },
        tabs: [
          {
            id: 'films',
            title: 'Films',
            sections: [
              row('new', 'New this week'),
              row('begun', 'Go on watching'),
              row('posters', 'By the sea', { shape: 'poster' }),
              row('archive', 'Every evening', { layout: 'grid' }),
            ],
          },
          {
            id: 'talks',
            title: 'Talks',
            sections: [row('talks', 'Talks', { layout: 'list', shape: 'square' })],
            search: { feed: 'search?only=talks', placeholder: 'Search talks' },
          },
        ],
      },
      {
        id: 'wishes',
        title: 'Wishes',
        icon: 'star',
        placement: { library: true },
        sections: [row('wishes', 'Asked for', { layout: 'list', shape: 'poster', refreshSeconds: 30 })],
      },
    ],
    skipLabels: [
      { id: 'intro', title: 'Opening', default: 'auto' },
      { id: 'thanks', title: 'Thanks' },
    ],
  },
});

/** A house's own tool, as extensions were first written. */
export const noticeboard = (baseUrl: string) => ({
  schemaVersion: 1,
  id: 'noticeboard',
  name: 'Noticeboard',
  version: '1.0',
  description: 'What is going on in the house.',
  baseUrl,
  contributes: {
    settings: [{ key: 'loud', label: 'Show everything', type: 'toggle', source: 'jellyfin.isAdmin' }],
    itemActions: [
      {
        id: 'pin',
        title: 'Pin to the noticeboard',
        icon: 'bookmark',
        request: { path: 'pins', body: { name: '{{item.name}}' } },
      },
    ],
    homeSections: [row('notices', 'On the noticeboard')],
    panels: [{ id: 'board', title: 'Noticeboard', url: 'panel' }],
  },
});

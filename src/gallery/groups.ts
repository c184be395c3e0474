import type { ComponentType } from 'react';
import { isTV } from '@/theme/flags';
import { Buttons } from './groups/buttons';
import { Downloads } from './groups/downloads';
import { Grid } from './groups/grid';
import { Icons } from './groups/icons';
import { Inputs } from './groups/inputs';
import { Lists } from './groups/lists';
import { LiveTv } from './groups/liveTv';
import { Look } from './groups/look';
import { MusicPlayer } from './groups/musicPlayer';
import { Pager } from './groups/pager';
import { Pictures } from './groups/pictures';
import { PlainPage } from './groups/plainPage';
import { Player } from './groups/player';
import { ProviderTitles } from './groups/providerTitles';
import { Rows } from './groups/rows';
import { Settings } from './groups/settings';
import { Sheets } from './groups/sheets';
import { Shelves } from './groups/shelves';
import { Songs } from './groups/songs';
import { Loading, States } from './groups/states';
import { Toasts } from './groups/toasts';
import { Touch } from './groups/touch';
import { TvControls } from './groups/tvControls';

/** What the gallery shows; `?group=` in its address opens one by name. */
export const groups: { name: string; Group: ComponentType /** Scrolls by itself. */; fills?: boolean }[] = [
  { name: 'Buttons', Group: Buttons },
  { name: 'Touch', Group: Touch },
  ...(isTV
    ? [
        { name: 'TV controls', Group: TvControls },
        { name: 'Shelves', Group: Shelves },
      ]
    : [{ name: 'Downloads', Group: Downloads }]),
  { name: 'Inputs', Group: Inputs },
  { name: 'Settings', Group: Settings },
  { name: 'Sheets', Group: Sheets },
  { name: 'Toasts', Group: Toasts },
  { name: 'States', Group: States },
  { name: 'Loading', Group: Loading },
  { name: 'Pager', Group: Pager },
  { name: 'Pictures', Group: Pictures },
  { name: 'Rows', Group: Rows },
  { name: 'Lists', Group: Lists },
  { name: 'Grid', Group: Grid, fills: true },
  { name: 'Songs', Group: Songs, fills: true },
  { name: 'Icons', Group: Icons },
  { name: 'Look', Group: Look },
  { name: 'Player', Group: Player },
  { name: 'Music player', Group: MusicPlayer },
  { name: 'Live TV', Group: LiveTv },
  { name: 'Films and series', Group: ProviderTitles },
  { name: 'Plain page', Group: PlainPage, fills: true },
];

import { ServerAccess } from '../tests/browser/serverAccess';

export type UserData = {
  PlaybackPositionTicks: number;
  Played: boolean;
  IsFavorite: boolean;
  LastPlayedDate?: string;
};
export type Title = { id: string; name: string; seconds: number; access: ServerAccess };
export type Kind = 'Movie' | 'MusicAlbum';

type Item = { Id: string; Name: string; Type: Kind; RunTimeTicks: number };

/** What one of a server's users can open. */
export async function titlesOf(server: string, user: string): Promise<Record<Kind, Title[]>> {
  const access = await ServerAccess.signIn(server, user);
  const ask = async (kind: Kind) => {
    const query = `/Items?includeItemTypes=${kind}&recursive=true&sortBy=SortName&limit=30`;
    const { Items } = await access.ask<{ Items: Item[] }>(query);
    return Items.map((it) => ({ id: it.Id, name: it.Name, seconds: it.RunTimeTicks / 1e7, access }));
  };
  return { Movie: await ask('Movie'), MusicAlbum: await ask('MusicAlbum') };
}

export const userDataOf = async ({ id, access }: Pick<Title, 'id' | 'access'>): Promise<UserData> =>
  (await access.ask<{ UserData: UserData }>(`/Items/${id}`)).UserData;

import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { wait } from '@/basics/wait';
import { ItemGrid } from '@/browse/itemGrid';

const ITEMS: BaseItemDto[] = Array.from({ length: 20_000 }, (_, at) => ({
  Id: `film ${at + 1}`,
  Type: 'Movie',
  Name: `Film ${at + 1}`,
  ProductionYear: 1920 + (at % 100),
}));

export function Grid() {
  return <ItemGrid items={ITEMS} shape="poster" title="20,000 films" onRefresh={() => wait(1000)} />;
}

import { parseArgs } from 'node:util';
import { inviteGuests } from './guests';
import { startSandbox } from './start';

const { values } = parseArgs({
  options: { port: { type: 'string' }, name: { type: 'string' }, size: { type: 'string', default: 'small' } },
});
const size = values.size === 'large' ? 'large' : 'small';

const isSingle = values.port || values.name;
const wanted = isSingle
  ? [{ port: Number(values.port ?? 8096), name: values.name ?? 'Den', size } as const]
  : ([
      { port: 8096, name: 'Den', size },
      { port: 8097, name: 'Barn', size: 'small' },
      { port: 8098, name: 'Aerial', size },
      { port: 8100, name: 'Timber', size: 'small' },
      { port: 8099, name: 'Meadow', size: 'small' },
      { port: 8101, name: 'Slipway', size: 'small' },
    ] as const);

for (const options of wanted) {
  startSandbox(options).then(
    (server) => {
      console.log(`${options.name}  ${server.url}`);
      if (!isSingle && options.name === 'Den') inviteGuests(server.url).catch(console.error);
    },
    (error: unknown) => {
      console.error(`${options.name}: ${error instanceof Error ? error.message : error}`);
      process.exitCode = 1;
    },
  );
}

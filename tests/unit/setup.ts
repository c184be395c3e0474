import Module from 'node:module';
import { cleanup, configure } from '@testing-library/react';
import { afterAll, afterEach, vi } from 'vitest';
import { PATIENCE_MS } from './patience.mjs';

// Packages that Node loads itself must find the browser side of React Native too.
// biome-ignore lint/suspicious/noExplicitAny: Node's loader has no types for this
const loader = Module as any;
if (!loader.forWeb) {
  loader.forWeb = true;
  const find = loader._resolveFilename;
  const known = { ...loader._extensions };
  loader._resolveFilename = (id: string, ...rest: unknown[]) =>
    find(
      id === 'react-native'
        ? 'react-native-web'
        : id.replace(/^react-native-web\/dist\/(?!cjs)/, 'react-native-web/dist/cjs/'),
      ...rest,
    );
  for (const extension in known) delete loader._extensions[extension];
  Object.assign(loader._extensions, { '.web.js': known['.js'] }, known);
  const css = loader.createRequire(import.meta.url)(
    'react-native-web/dist/exports/StyleSheet/compiler/createReactDOMStyle',
  );
  css.default = css;
  process.env.NODE_ENV = 'development'; // under "test" reanimated takes a path made for Jest
}
configure({ asyncUtilTimeout: PATIENCE_MS });
const { waitFor } = vi;
vi.waitFor = (check, options) =>
  waitFor(check, typeof options === 'number' ? options : { timeout: PATIENCE_MS, ...options });
// The simulated browser has no fonts to wait for.
vi.mock('expo-font', () => ({ loadAsync: async () => {}, FontDisplay: {} }));
// Files share a worker: neither stores nor a stopped clock may leak into the next one, nor what an app does as long as it runs.
vi.resetModules();
const begin = globalThis.setInterval;
const running: ReturnType<typeof begin>[] = [];
globalThis.setInterval = ((...work: Parameters<typeof begin>) => {
  const timer = begin(...work);
  running.push(timer);
  return timer;
}) as typeof begin;
afterAll(() => {
  vi.useRealTimers();
  globalThis.setInterval = begin;
  for (const timer of running) clearInterval(timer);
});
afterEach(cleanup);

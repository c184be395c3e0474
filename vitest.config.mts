import { defineConfig } from 'vitest/config';
import { PATIENCE_MS } from './tests/unit/patience.mts';

const here = (path: string) => new URL(path, import.meta.url).pathname;

export default defineConfig({
  resolve: {
    alias: [
      { find: /^react-native$/, replacement: 'react-native-web/dist/cjs/index.js' },
      { find: /^expo$/, replacement: 'expo-modules-core' },
      { find: /^expo-router(\/ui)?$/, replacement: here('tests/unit/router.tsx') },
      { find: /^@\//, replacement: here('src/') },
    ],
    extensions: ['.web.tsx', '.web.ts', '.web.js', '.tsx', '.ts', '.mjs', '.js', '.json'],
  },
  define: { __DEV__: 'false', 'process.env.EXPO_OS': '"web"' },
  test: {
    environment: 'happy-dom',
    isolate: false,
    testTimeout: 3 * PATIENCE_MS,
    hookTimeout: 3 * PATIENCE_MS,
    expect: { poll: { timeout: PATIENCE_MS } },
    include: ['src/**/*.test.{ts,tsx}', 'sandbox/**/*.test.ts'],
    setupFiles: ['tests/unit/setup.ts'],
    server: { deps: { inline: [/node_modules\/(expo|react-native-(reanimated|worklets))/] } },
  },
});

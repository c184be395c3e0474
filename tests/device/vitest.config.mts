import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: { include: ['tests/device/*.test.mjs'], testTimeout: 60_000 },
});

import { defineConfig } from "vitest/config";

/** What `npm run test:windows` runs under Node for Windows. */
export default defineConfig({
  test: {
    include: ["src/**/*.windows.test.ts", "tools/**/*.windows.test.ts", "src/main/core/store/**/*.test.ts"],
    pool: "threads",
    // They share one screen, one clipboard and one registry.
    fileParallelism: false,
    // Starting a process takes Wine seconds.
    testTimeout: 240_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 30_000 } },
  },
});

import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    globalSetup: "tests/support/temporary-folder.ts",
    projects: [
      { test: { name: "unit", include: ["src/**/*.test.{ts,tsx}", "tools/**/*.test.ts"] } },
      {
        test: {
          name: "application",
          include: ["tests/**/*.test.ts"],
          testTimeout: 30_000,
          hookTimeout: 60_000,
          // Each file opens a whole application with its own display; they run after the unit tests.
          maxWorkers: 4,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});

import { configDefaults, defineConfig } from "vitest/config";

/** The limits are for what never ends: a busy machine may take its time. */
const patience = {
  hookTimeout: 60_000,
  expect: { poll: { timeout: 30_000 } },
};

export default defineConfig({
  test: {
    globalSetup: "tests/support/temporary-folder.ts",
    projects: [
      {
        test: {
          ...patience,
          name: "unit",
          include: ["src/**/*.test.{ts,tsx}", "tools/**/*.test.ts"],
          exclude: [...configDefaults.exclude, "**/*.windows.test.ts"],
          testTimeout: 60_000,
        },
      },
      {
        test: {
          ...patience,
          name: "application",
          include: ["tests/**/*.test.ts"],
          testTimeout: 120_000,
          // Each file opens a whole application with its own display; they run after the unit tests.
          maxWorkers: 4,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});

import type { ShortcutCommandId } from "./shortcuts.ts";

/**
 * Commands whose part of the application has not been built yet. No menu, palette or page offers them.
 * The list shrinks to nothing.
 */
const commandsToCome = [] as const satisfies readonly ShortcutCommandId[];

export const isBuiltCommand = (id: string): boolean => !commandsToCome.some((missing) => missing === id);

/**
 * Types, for TypeScript callers, the read-only start options and environment of the main process.
 */
export const appOptions: readonly string[];
export const appEnvironment: Readonly<Record<string, string>>;

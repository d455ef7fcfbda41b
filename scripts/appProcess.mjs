/** How the main process is started: left to its habits, it would keep some 30 MB that it has no use for. */
export const appOptions = ['--max-semi-space-size=4'];
/** The app takes it away from its own programs. */
export const appEnvironment = { MALLOC_ARENA_MAX: '2' };

/** Why a page or a helper of the shell ended. */
export const EXIT_REASONS = [
  'clean-exit',
  'abnormal-exit',
  'killed',
  'crashed',
  'oom',
  'launch-failed',
  'integrity-failure',
  'memory-eviction',
] as const;

export type ExitReason = (typeof EXIT_REASONS)[number];

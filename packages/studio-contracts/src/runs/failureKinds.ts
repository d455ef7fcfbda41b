/** Kinds of `RunFailure` that the app acts on by name; engines may bring others. */
export const RUN_FAILURE_KINDS = [
  'cancelled',
  'not-installed',
  'too-old',
  'too-old-for-auto',
  'below-floor',
  'opencode-version-unknown',
  'opencode-unsupported',
  'disk',
  'network',
  'no-restore-point',
  'needs-full-access',
  'needs-access',
  'access-unreadable',
  'auto-unavailable',
  'no-mod-tools',
  'app-node-unusable',
  'failed',
  'hung',
  // Read from what the engine said.
  'signed-out',
  'usage-limit',
  'no-credit',
  'key-refused',
  'behind-data',
  'opencode-wrong-flag',
  'codex-policy-read-only',
  'codex-history-damaged',
] as const;

export type RunFailureKind = (typeof RUN_FAILURE_KINDS)[number];

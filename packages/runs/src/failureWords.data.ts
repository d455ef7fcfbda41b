/**
 * What agents print when they cannot go on, by what the person can do about it. The first that fits counts. `atStart`:
 * only from an agent that has not answered anything.
 */
export const failureWords: { cause: OutputCause; words: RegExp; engine?: string; atStart?: true }[] = [
  // What the app itself answers to its own agent.
  { cause: 'network', words: /Zentrik can[’']t be reached/ },
  { cause: 'unsent', words: /Vantora couldn[’']t send this model call/i },
  {
    cause: 'lost-session',
    words: /no (?:conversation|session|rollout|thread) found|(?:session|conversation|thread) .{0,80}not found/i,
  },
  {
    cause: 'refused-option',
    atStart: true,
    engine: 'claude',
    words: /unknown option '--(?:thinking-display|include-partial-messages)'/,
  },
  {
    cause: 'refused-option',
    atStart: true,
    engine: 'openclaw',
    words: /(?:unknown|not recognize) option ["']?--config\b/i,
  },
  {
    cause: 'opencode-wrong-flag',
    atStart: true,
    engine: 'opencode',
    words: /(?:unknown|unrecognized) (?:option|argument|flag)/i,
  },
  {
    cause: 'too-old-for-auto',
    atStart: true,
    words: /argument 'auto' is invalid|unexpected argument '--approve-for-me'/,
  },
  {
    cause: 'behind-data',
    words:
      /(?:database|schema|data).{0,60}(?:is newer than|by a newer version)|migration .{0,40}previously applied but is missing/i,
  },
  {
    cause: 'codex-history-damaged',
    engine: 'codex',
    words: /failed to (?:parse|read|load) (?:the )?(?:rollout|thread history)|invalid_encrypted_content/i,
  },
  {
    cause: 'needs-access',
    engine: 'agy',
    words: /permission .{0,40}(?:required|denied).{0,60}command|requires? (?:the )?"command" permission/i,
  },
  { cause: 'no-credit', words: /out of credits?\b|credit balance is too low|insufficient[ _](?:quota|funds|credit)/i },
  {
    cause: 'too-old',
    atStart: true,
    words:
      /(?:unknown|unexpected|unrecognized|not recognize) (?:option|argument)|needs? (?:an update|to be updated)|please (?:update|upgrade)/i,
  },
  { cause: 'no-auto', words: /auto mode is (?:not available|unavailable)|--mode auto is not available/i },
  {
    cause: 'signed-out',
    words:
      /not logged in|please (?:run )?\/?log ?in|login required|authentication_?error|authentication failed with provider|(?:invalid|incorrect) (?:x-)?api[ -_]?key|oauth token (?:has )?(?:expired|revoked)|\b401\b.*(?:unauthori[sz]ed|auth)/i,
  },
  {
    cause: 'usage-limit',
    words:
      /(?:usage|rate|session|weekly|5-hour) limit (?:reached|exceeded|hit)|exceed your .{0,20}rate limit|hit your .{0,20}limit|out of quota|quota (?:exceeded|reached)|exhausted your capacity/i,
  },
  {
    cause: 'model-unavailable',
    words:
      /model .{0,80}(?:not found|does not exist|not available|may not exist|unavailable)|issue with the selected model|not_found_error.{0,30}"model: /i,
  },
  {
    cause: 'server-error',
    words:
      /\b(?:500|502|503|504|529)\b.{0,60}(?:error|overloaded|unavailable|gateway)|overloaded_error|api_error|internal server error|LLM request timed out|last (?:status|error): 429/i,
  },
  {
    cause: 'network',
    words:
      /ENOTFOUND|ECONNRE(?:SET|FUSED)|ETIMEDOUT|EAI_AGAIN|ENETUNREACH|connection (?:error|reset)|network error|fetch failed|socket hang up|request timed out|error sending request|stream disconnected|unable to connect|error reading a body/i,
  },
];

/** The command at which Antigravity has stopped, as the rule that would allow it. */
export const askedCommand = /\bcommand\((.+)\)/;

/** Claude Code names the cause itself, on the message in which it tells of it. */
export const claudeErrors: Record<string, OutputCause> = {
  authentication_failed: 'signed-out',
  billing_error: 'no-credit',
  model_not_found: 'model-unavailable',
  overloaded: 'server-error',
  rate_limit: 'usage-limit',
  server_error: 'server-error',
};

/**
 * The patterns and claudeErrors above give these names, and the switch in outputFailure has a case
 * for each, so a new one needs a case there. Many are passed on as the `kind` of the failure and
 * must exist there too. Where two fit the same text, the place in the list decides: "unexpected
 * argument '--approve-for-me'" also fits "too-old", but "too-old-for-auto" stands before it.
 * Likewise "LLM request timed out" is a "server-error", though the words for "network" would fit
 * as well. "lost-session" and "refused-option" get no sentence of their own.
 */
export type OutputCause =
  | 'lost-session'
  | 'refused-option'
  | 'opencode-wrong-flag'
  | 'too-old-for-auto'
  | 'behind-data'
  | 'codex-history-damaged'
  | 'needs-access'
  | 'no-credit'
  | 'too-old'
  | 'no-auto'
  | 'signed-out'
  | 'usage-limit'
  | 'model-unavailable'
  | 'server-error'
  | 'network'
  | 'unsent';

/**
 * What is known of each coding agent, as its maker publishes it. The program is looked for on the person's own Path.
 */
export const engineFacts = {
  claude: {
    label: 'Claude Code',
    program: 'claude',
    keepsSessions: true,
    sessionsByFolder: true,
    statusCommand: ['auth', 'status'],
    signInCommand: 'claude auth login',
    docs: 'https://code.claude.com/docs/en/setup',
  },
  codex: {
    label: 'Codex',
    program: 'codex',
    keepsSessions: true,
    statusCommand: ['login', 'status'],
    signInCommand: 'codex login',
    docs: 'https://developers.openai.com/codex/cli',
  },
  grok: { label: 'Grok', program: 'grok', keepsSessions: true, signInCommand: 'grok login', docs: 'https://grok.com' },
  agy: {
    label: 'Antigravity',
    program: 'agy',
    keepsSessions: true,
    signInCommand: 'agy login',
    docs: 'https://antigravity.google',
  },
  opencode: {
    label: 'OpenCode',
    program: 'opencode',
    keepsSessions: true,
    statusCommand: ['auth', 'list'],
    signInCommand: 'opencode auth login',
    docs: 'https://opencode.ai/docs',
  },
  copilot: {
    label: 'Copilot',
    program: 'copilot',
    keepsSessions: true,
    fullAccessOnly: true,
    signInCommand: 'copilot login',
    docs: 'https://docs.github.com/copilot',
  },
  hermes: {
    label: 'Hermes',
    program: 'hermes',
    keepsSessions: true,
    fullAccessOnly: true,
    signInCommand: 'hermes setup',
    docs: 'https://hermes-agent.nousresearch.com/docs',
  },
  openclaw: {
    label: 'OpenClaw',
    program: 'openclaw',
    keepsSessions: false,
    fullAccessOnly: true,
    signInCommand: 'openclaw configure',
    docs: 'https://docs.openclaw.ai',
  },
  qoder: {
    label: 'Qoder',
    program: 'qodercli',
    keepsSessions: true,
    fullAccessOnly: true,
    signInCommand: 'qodercli login',
    docs: 'https://docs.qoder.com/cli',
  },
} as const satisfies Record<string, EngineFacts>;

export interface EngineFacts {
  label: string;
  program: string;
  /** A conversation can be taken up again by its id. */
  keepsSessions: boolean;
  /** It finds a conversation only from the folder in which it was begun. */
  sessionsByFolder?: true;
  /** It has no mode in which it works without asking, other than doing whatever it wants. */
  fullAccessOnly?: true;
  /** Ends with code 0, and says who is signed in, when somebody is. */
  statusCommand?: readonly string[];
  signInCommand: string;
  docs: string;
}

export type EngineId = keyof typeof engineFacts;

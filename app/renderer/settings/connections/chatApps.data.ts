import { systemWords } from '../../frame/platform.ts';

interface ChatApp {
  id: string;
  label: string;
  /** What it is connected for, while it is not. */
  hint: string;
  /** The app writes itself into its settings, after asking. */
  isEdited?: true;
  /** What is left to the person once it is connected. */
  steps: (names: { server: string; app: string }) => string[];
}

const { shell } = systemWords;

/** Programs that can ask this app for films. */
export const chatApps: readonly ChatApp[] = [
  {
    id: 'claude-desktop',
    label: 'Claude Desktop',
    hint: 'Ask for films in its chats.',
    isEdited: true,
    steps: ({ app }) => [`Keep ${app} open.`, 'Quit Claude Desktop and open it again.'],
  },
  {
    id: 'codex',
    label: 'Codex',
    hint: 'Ask for films in its sessions.',
    isEdited: true,
    steps: ({ app }) => [`Keep ${app} open.`, 'Begin a new session in Codex.'],
  },
  {
    id: 'claude-code',
    label: 'Claude Code',
    hint: `Ask for films from ${shell}.`,
    steps: ({ server }) => [
      `Run this line in ${shell}.`,
      `Begin a new session in Claude Code; “/mcp” lists ${server} there.`,
    ],
  },
  {
    id: 'any',
    label: 'Another app',
    hint: 'Any program that takes tool servers by their address.',
    steps: ({ server }) => [`Add a tool server named ${server} there, with this address.`],
  },
];

export const exampleRequest = 'Make a ten-second film that says good morning.';

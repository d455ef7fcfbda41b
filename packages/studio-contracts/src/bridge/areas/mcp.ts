import type { Epoch } from '../../units.ts';
import { call } from '../entry.ts';

/** An outside agent whose settings the app can write its own entry into. */
type Host = string;

export const mcpBridge = {
  'mcp:status': call<
    () => {
      url: string;
      tokenMasked: string;
      toolCount: number;
      lastUsedAt: Epoch | null;
      /** When each was last heard from. */
      seen: Record<Host, Epoch>;
      app: string;
      states: Record<Host, string>;
      files: Record<Host, string>;
    }
  >({ tab: true }),
  'mcp:connect': call<
    (host: Host) => {
      server: string;
      app: string;
      wrote: boolean;
      backupPath?: string;
      ran?: string;
      line?: string;
      /** The settings could not be read: they are the backup now, and new ones were begun. */
      parseError?: true;
    }
  >({ tab: true }),
  /** Puts the line with the whole token on the clipboard, after asking. */
  'mcp:copyLine': call<(host: Host) => boolean>(),
};

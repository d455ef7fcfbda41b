/** What an agent did, kept by the person to have it done again: words, never code. */
export interface PluginRecord {
  schema: 1;
  /** Also the name of its skill. */
  id: string;
  name: string;
  /** "kept": from a chat. */
  source: 'kept' | 'vantora';
  createdAt: string;
  /** Endings of files that it can open, as in ".mp4". */
  opens: string[];
  access: { project: 'read' | 'edit'; network: boolean; paid: boolean; outsideCode: false };
  /** Names of the app's tools. */
  tools: string[];
  recipe: { ask: string; steps: string[] };
  /** The job that it was kept from. */
  keptFrom?: string;
}

/** As a project's page lists it. */
export interface KeptPlugin extends PluginRecord {
  on: boolean;
}

/**
 * Agents know a skill by plain letters and digits. Those of other scripts become their numbers, so that each name has one of
 * its own; a name without any has none.
 */
export function skillNameFrom(name: string, longest = 64): string {
  const plain = name
    .normalize('NFKD')
    .replaceAll(/(?<=[a-z])\p{M}+/giu, '')
    .normalize('NFC')
    .toLowerCase()
    .replaceAll(/(?![a-z\d])[\p{L}\p{M}\p{N}\p{So}]/gu, (letter) => letter.codePointAt(0)!.toString(36))
    .replaceAll(/[^a-z\d]+/g, '-')
    .replace(/^-/, '');
  return plain.slice(0, longest).replace(/-$/, '');
}

export const pluginIdFrom = (name: string): string => skillNameFrom(name) || 'kept';

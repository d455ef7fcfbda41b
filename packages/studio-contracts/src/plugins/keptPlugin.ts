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

export function pluginIdFrom(name: string): string {
  const plain = name.normalize('NFKD').replaceAll(/\p{M}/gu, '').toLowerCase();
  return plain
    .replaceAll(/[^a-z0-9]+/g, '-')
    .slice(0, 64)
    .replaceAll(/^-+|-+$/g, '');
}

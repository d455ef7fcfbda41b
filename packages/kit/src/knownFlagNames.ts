import { flagDefaults } from '@vantora/studio-contracts/flags/flagDefaults.data.ts';
import type { FlagName } from '@vantora/studio-contracts/flags/flags.ts';

const first: FlagName[] = ['desktop-sealed-preview', 'desktop-transitions', 'desktop-mcp-connect'];

/** The flags that pages know, those of the preview and the agents' tools first. */
export const knownFlagNames: readonly FlagName[] = [
  ...new Set([...first, ...(Object.keys(flagDefaults) as FlagName[])]),
];

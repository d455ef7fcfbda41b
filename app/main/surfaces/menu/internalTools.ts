import type { MenuItem } from '@vantora/shell/types.ts';

/** The makers' tools, by the ids of their items. */
const tools = new Set([
  'reset-onboarding',
  'skip-onboarding',
  'start-as-new-user',
  'back-to-account',
  'run-inspector',
  'export-session-trace',
  'record-performance',
]);

/** `backToAccount`: a new user has none of the maker's switches, and must find the way back all the same. */
export function showInternalTools(items: MenuItem[], visible: boolean, backToAccount = false): void {
  for (const item of items)
    if (tools.has(item.id ?? '')) item.visible = visible || (backToAccount && item.id === 'back-to-account');
}

/** There is a trace to export only while a project is open. */
export function enableTraceExport(items: MenuItem[], project: string | undefined): void {
  for (const item of items) if (item.id === 'export-session-trace') item.enabled = project !== undefined;
}

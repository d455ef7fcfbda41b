import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';

/** A window, or a tab with the app's own link. A link that was made for one project may be in an agent's hands. */
export const isPersonsPage = ({ sender }: Pick<CallEvent, 'sender'>) =>
  sender.kind === 'window' || sender.projectPath === undefined;

/*
 * Puts the question in the window before something shared is removed, and gives back the person's
 * answer as a boolean; the removal itself is left to the caller.
 */
import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import type { Host } from '../host.ts';
import { askInWindow } from '../shell/askInWindow.ts';

const chooseYourself = 'Remove it only if you just chose this yourself.';

/** For what everyone else would lose too. */
export function confirmRemoval(
  host: Pick<Host, 'mainWindow' | 'shell'>,
  event: CallEvent,
  { kind, name }: { kind: 'project' | 'review'; name: string },
): Promise<boolean> {
  // The two kinds lose different things: comments go with a review, and only for a project does
  // the text say that the local copy stays.
  const lost =
    kind === 'project'
      ? `${CHANNEL.name} asked to remove this project from Zentrik. Everyone in the workspace loses it, with its versions. The copy on this computer stays.`
      : `${CHANNEL.name} asked to remove this review project. Everyone loses it, with its versions and comments.`;
  return askInWindow(host, event, {
    kind: 'warning',
    message: `Remove “${name}” for everyone?`,
    detail: `${lost}\n\n${chooseYourself}`,
    yes: 'Remove for Everyone',
  });
}

import type { ReadyExport } from '@vantora/sharing/versions/exportSource.ts';
import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { basename, dirname } from 'node:path';
import type { Host } from '../host.ts';
import { askInWindow, type WindowQuestion } from './askInWindow.ts';

const onlyYours = 'Upload it only if it is the film you made from this project.';

interface Upload {
  film: ReadyExport;
  /** In words that follow "goes to". */
  destination: string;
  /** Made in this run of the app, by this project. */
  isFresh: boolean;
}

/** A film's name is the export's, which an agent can choose; the folder tells where it really lies. */
export const uploadQuestion = ({ destination, film, isFresh }: Upload): WindowQuestion => ({
  message: `Upload “${basename(film.file)}”?`,
  detail: isFresh
    ? `The video you just exported goes to ${destination}.`
    : `This video is in ${dirname(film.file)}. It goes to ${destination}.\n\n${onlyYours}`,
  yes: 'Upload',
  yesFirst: true,
});

const chooseYourself = 'Remove it only if you just chose this yourself.';

/** For what everyone else would lose too. */
export function confirmRemoval(
  host: Pick<Host, 'mainWindow' | 'shell'>,
  event: CallEvent,
  { kind, name }: { kind: 'project' | 'review'; name: string },
): Promise<boolean> {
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

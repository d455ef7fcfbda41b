import type { EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { failureSentence } from '../../frame/reports.ts';
import type { PreviewLink } from '../../player/previewLink.ts';
import type { EditRoad } from './editRoad.ts';

/** What the families of edits are made of; each picks what it uses. */
export interface EditParts {
  projectId: string;
  projectPath: Folder;
  edit: EditRoad;
  /** A page's text as the film shows it. */
  read: (path: ProjectPath) => Promise<string>;
  /** The shown page as it was last read: at once, and perhaps an edit old. */
  pageKnown: () => string;
  /** The file whose clips are shown. */
  page: () => ProjectPath;
  /** Undefined while no film is on the screen. */
  link: () => PreviewLink | undefined;
  playhead: () => Seconds;
  blockReason: () => string | null;
  tell: EditCallbacks['onNotice'];
}

/** For an edit that takes a moment to work out: an undo that is pressed meanwhile means it. */
export interface ExpectEdit {
  expect: <Result>(work: Promise<Result>) => Promise<Result>;
}

/** For an edit that does not get as far as the road. */
export function refuse(tell: EditParts['tell'], reason: string): Awaited<Saved> {
  tell(reason);
  return { status: 'refused', reason };
}

export function fail(tell: EditParts['tell'], failure: unknown, failing?: string): Awaited<Saved> {
  const reason = failing ? `${failing}: ${failureSentence(failure)}` : failureSentence(failure);
  tell(reason, 'error');
  return { status: 'failed', reason };
}

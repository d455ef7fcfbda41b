import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { AttributesAhead } from '../preview/showChanges.ts';
import type { ClipsAhead } from '../store/clipsSlice.ts';
import type { EditAbout } from '../reports/editReports.ts';

/** An edit: what becomes of the text of each file, and how its step of the history is called. */
export interface Edit extends StepInfo {
  /** Each computes its result from the text alone, so that it can begin again from a newer one. */
  files: ReadonlyMap<ProjectPath, (text: string) => string | Promise<string>>;
  /** What the timeline shows of it already. */
  clips?: ClipsAhead;
  /** Takes back what else the page has shown already, when nothing was saved. */
  revert?: () => void;
  /** Attributes that the new texts are sure to hold: the film is told of them first. */
  ahead?: readonly AttributesAhead[];
  /** The running film shows the change already, or a part of it. */
  shown?: boolean | 'partly';
  /** The new texts hold the captions that belong to them. */
  hasCaptions?: true;
  /** Once the files hold it; never where it has changed nothing. */
  onWritten?: () => void;
  /** Begins the sentence that tells of a failure: "Could not replace it". */
  failing?: string;
  about?: EditAbout;
  /** What counts of failed saves call it, where that is not what it is about. */
  mutation?: 'position';
}

/** Both as one write, where they are parts of one step anyway. Null: each has to go its own way. */
export function joinEdits(first: Edit, later: Edit): Edit | null {
  if (first.coalesceKey === undefined || first.coalesceKey !== later.coalesceKey) return null;
  // What the running film shows already is written as it is, and captions follow the files that lack them.
  if (first.shown || later.shown || first.hasCaptions !== later.hasCaptions) return null;
  const files = new Map(first.files);
  for (const [path, change] of later.files) {
    const before = files.get(path);
    files.set(path, before ? async (text) => change(await before(text)) : change);
  }
  const clips = [first, later].flatMap((edit) => edit.clips ?? []);
  const both = (name: 'revert' | 'onWritten') => {
    const calls = [later[name], first[name]].filter((call) => call !== undefined);
    return calls.length > 0 && { [name]: () => calls.forEach((call) => call()) };
  };
  return {
    ...first,
    files,
    ahead: newestOf([...(first.ahead ?? []), ...(later.ahead ?? [])]),
    ...(clips.length > 0 && { clips: together(clips) }),
    ...both('revert'),
    ...both('onWritten'),
  };
}

function newestOf(ahead: readonly AttributesAhead[]): AttributesAhead[] {
  const newest = new Map<string, AttributesAhead>();
  for (const one of ahead) {
    const was = newest.get(one.vnaId)?.attributes ?? [];
    newest.set(one.vnaId, { ...one, attributes: [...new Map([...was, ...one.attributes])] });
  }
  return [...newest.values()];
}

const together = (all: readonly ClipsAhead[]): ClipsAhead => ({
  reached: () => all.forEach((one) => one.reached()),
  kept: () => all.forEach((one) => one.kept()),
  takenBack: () => all.forEach((one) => one.takenBack()),
});

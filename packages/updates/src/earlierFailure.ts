import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { rm } from 'node:fs/promises';

/** Why this launch still runs the build that an install should have replaced. */
export interface EarlierFailure {
  why: string;
  detail?: string;
  /** The file that another program kept. */
  held?: string;
}

/** Given to a copy by the install that had to start it again. */
const told = { why: 'VNA_UPDATE_FAILED', detail: 'VNA_UPDATE_DETAIL', held: 'VNA_UPDATE_HELD' } as const;

/** Takes it out of the environment, which the app's programs inherit. */
export function takeEarlierFailure(env: NodeJS.ProcessEnv): EarlierFailure | undefined {
  const taken = Object.fromEntries(
    Object.entries(told).flatMap(([field, name]) => {
      const value = env[name];
      delete env[name];
      return value ? [[field, value]] : [];
    }),
  ) as Partial<EarlierFailure>;
  return taken.why ? { ...taken, why: taken.why } : undefined;
}

/** Written when a new build is in place: the next launch of that file must be another build than `label`. */
interface Mark {
  label: string;
  /** What was replaced. */
  dest: string;
  at: string;
  detail?: string;
  /** Where the install was lost. */
  stage?: string;
}

export const writeUpdateMark = (file: string, mark: Pick<Mark, 'label' | 'dest'>): Promise<void> =>
  writeJson(file, { ...mark, at: new Date().toISOString() } satisfies Mark);

/** What the mark of the launch before says of this one. It is told once. */
export async function readUpdateMark(
  file: string,
  running: Pick<Mark, 'label' | 'dest'>,
  log: (line: string) => void,
): Promise<EarlierFailure | undefined> {
  const mark = (await readJsonOr(file, null).catch(() => null)) as Partial<Mark> | null;
  if (!mark) return undefined;
  await rm(file, { force: true }).catch((failure: Error) => log(`install: its mark stays (${failure.message})`));
  if (mark.label !== running.label || mark.dest !== running.dest) return undefined;
  const detail = mark.detail ?? (mark.stage ? `lost_${mark.stage}` : 'installer_unreported');
  log(`install: an update was committed and this is still the same build; ${detail}`);
  return { why: 'the update did not finish', detail };
}

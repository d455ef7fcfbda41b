import type { CaptureProblem } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import type { Capture, PushLimits, SyncedFile } from '../records.ts';
import type { FolderState } from './captureFolder.ts';
import type { HashMemo } from './hashMemo.ts';
import { V1_LIMITS } from './limits.ts';
import { settledState } from './settledState.ts';
import type { LeftOut } from './walkFolder.ts';

export interface CaptureOptions {
  memo: HashMemo;
  limits?: Readonly<PushLimits>;
  /** The files that both sides hold. */
  base?: readonly Pick<SyncedFile, 'path'>[];
  signal?: AbortSignal;
}

/** A project's folder as it would be sent, or why it cannot be. Costs little where hardly anything has changed. */
export async function captureProject(
  project: Folder,
  { memo, limits = V1_LIMITS, base = [], signal }: CaptureOptions,
): Promise<Capture> {
  const state = await memo.ask('capture', project, { limits }, signal).catch((failure: unknown): FolderState => {
    if (codeOf(failure) === undefined) throw failure;
    // The drive is away, or the folder cannot be looked into.
    return { at: 'problems', problems: [{ path: '', problem: 'unreadable' }] };
  });
  if (state.at !== 'captured') return state;
  const problems = problemsAgainst(base, state.leftOut);
  if (problems.length) return { at: 'problems', problems };
  return {
    at: 'captured',
    manifest: memo.manifestOf(project, state.canonical, state.sha256),
    settled: await settledState(project),
    waiting: state.waiting,
    leftOut: state.leftOut.map(({ path }) => path),
  };
}

const problemWith = {
  broken: 'symlink',
  folder: 'symlink',
  'private-link': 'symlink',
  'special-file': 'unreadable',
} as const;

/** Left out as if it were gone, a file that both sides hold would be removed from the cloud as well. */
function problemsAgainst(base: readonly Pick<SyncedFile, 'path'>[], leftOut: readonly LeftOut[]): CaptureProblem[] {
  return leftOut.flatMap(({ path, why }) =>
    why !== 'render-output' && base.some((file) => `${file.path}/`.startsWith(`${path}/`))
      ? [{ path, problem: problemWith[why] }]
      : [],
  );
}

/*
 * Turns the status of an update into at most one line to say, with the stage that it belongs to.
 * nudgeOf keeps nothing: the version already spoken of comes in as an argument.
 */
import type { UpdateStatus } from '@vantora/studio-contracts/updates/updateStatus.ts';

interface Nudge {
  stage: 'nudge' | 'ask' | 'install';
  version: string;
  line: string;
}

/**
 * Stage and version together, so 'ask:b119' and 'install:b119' are two nudges, though the version
 * is one.
 */
export const nudgeKey = ({ stage, version }: Nudge): string => `${stage}:${version}`;

/** What Zibbo says of an update, if anything. `askedAbout`: the version that he has spoken of before. */
export function nudgeOf(status: UpdateStatus, askedAbout: string | null): Nudge | undefined {
  // An install that has stalled or goes back falls through to the next check, which answers with
  // nothing, as its state is not 'available'.
  if (status.state === 'installing' && !status.stalled && !status.rollback)
    return { stage: 'install', version: status.version, line: installLine(status.phase) };
  if (status.state !== 'available' || status.rollback) return undefined;
  const { afterCrash, version } = status;
  // Stands before the look at `askedAbout`, so that after a crash the same version is spoken of
  // again.
  if (afterCrash) return { stage: 'nudge', version, line: 'That crash was ours. This update mends it.' };
  if (askedAbout === version) return undefined;
  return {
    stage: 'ask',
    version,
    line: `Vantora ${version} is ready. It only needs a restart, whenever it suits you.`,
  };
}

function installLine(phase: string): string {
  if (phase === 'waiting') return 'The update is downloaded. Vantora restarts by itself as soon as nothing is running.';
  if (phase === 'authorizing')
    return 'Waiting for your password. Vantora restarts by itself once the update is installed.';
  return "Downloading the update. Vantora restarts by itself, and you won't lose anything.";
}

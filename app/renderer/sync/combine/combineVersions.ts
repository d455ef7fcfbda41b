/*
 * Hands two versions of a project to its agent and records how far that has come. The person's
 * version is sent first if no conflicting snapshot is known yet, the common start is then fetched
 * if it can be, and the request goes to the project's chat. Meanwhile the combining state in the
 * sync store says 'working'; it is cleared when the send finds no conflict, when sync was stopped,
 * or when a step throws.
 */
import { FETCH_STOPPED } from '@vantora/studio-contracts/sync/fetchStopped.ts';
import type { ComparedCopy, SeenVersions, SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { sendToProjectChat } from '../../composer/send/sendRequest.ts';
import { changeSync } from '../syncStore.ts';
import { meNow, senderOf, senderWords } from '../versionSender.ts';
import { findCombineEnd } from './combineEnd.ts';
import { combineInstruction, type CombineSession } from './combineInstruction.ts';

type Session = CombineSession & { session: string };
type Combined = { at: 'asked'; jobId: string } | { at: 'stopped'; status: SyncStatus };

/** Asks the project's agent to make one film of the person's version and the other one. */
export async function combineVersions(
  project: Folder,
  { conflicts, latest }: SeenVersions,
  session: Session,
): Promise<Combined> {
  // Written up to three times: before the send, with the snapshot ids that came of it, and with
  // the job's id. Until there is an id the jobId key is absent, and findCombineEnd then has
  // nothing to look for.
  const note = (open: string[], jobId?: string) =>
    changeSync(project, { combining: { at: 'working', conflicts: open, latest, ...(jobId && { jobId }) } });
  note(conflicts);
  try {
    const saved = await saveBoth(project, conflicts);
    if ('status' in saved) return stopped(saved.status);
    note(saved.conflicts);
    // Saving gave ids that the session was opened without. Conflicts [] with saved ['c1'] and no
    // start fetches once more, while a session that came with ['c1'] is used as it is.
    const isNew = !session.start && conflicts.length === 0 && saved.conflicts.length > 0;
    const whole = isNew ? await fetchCombineCopies(project, session, saved.conflicts) : session;
    if (!whole) return stopped(await desktop.sync.status(project));
    const jobId = await sendToProjectChat(project, combineInstruction(whole, meNow()), {
      folders: [whole.theirs, ...(whole.start ? [whole.start] : []), ...whole.conflicts].map(labelled),
      shown: `Combine ${senderWords(senderOf(whole.theirs.snapshot, meNow())).version} with mine`,
    });
    note(saved.conflicts, jobId);
    // The job may have ended before its id was noted, so its end is looked for once here. A
    // failure is just logged: thrown on, it would clear the state of a job that has already been
    // asked for.
    await findCombineEnd(project).catch(console.warn);
    return { at: 'asked', jobId };
  } catch (failure) {
    changeSync(project, { combining: null });
    throw failure;
  }

  function stopped(status: SyncStatus): Combined {
    changeSync(project, { combining: null });
    return { at: 'stopped', status };
  }
}

/** Until one film is made of both, the cloud keeps the person's too: what they have is sent as a version beside the other. */
async function saveBoth(
  project: Folder,
  conflicts: string[],
): Promise<{ conflicts: string[] } | { status: SyncStatus }> {
  if (conflicts.length > 0) return { conflicts };
  const status = await desktop.sync.send(project);
  return status.at === 'both-changed' ? { conflicts: status.conflictSnapshotIds } : { status };
}

/** Only now the service knows from which version both began. Null: sync was stopped meanwhile. */
async function fetchCombineCopies(project: Folder, session: Session, conflicts: string[]): Promise<Session | null> {
  try {
    const snapshotIds = [session.theirs.snapshot.id, ...conflicts];
    // The first copy answers to the first id, that of theirs, which the session already holds, so
    // it is passed over.
    const [, ...others] = await desktop.sync.fetchForCompare(project, {
      session: session.session,
      snapshotIds,
      keep: true,
    });
    const start = others.find(({ role }) => role === 'start') ?? null;
    return { ...session, start, conflicts: others.filter((copy) => copy !== start) };
  } catch (failure) {
    if (failure instanceof Error && failure.message === FETCH_STOPPED) return null;
    console.warn('[sync] combine: no copy of the version both started from:', failure);
    return session;
  }
}

/**
 * A copy whose role is not in the table of names, or that has no role, is named after its sender.
 */
function labelled({ folder, role, snapshot }: ComparedCopy) {
  const { version } = senderWords(senderOf(snapshot, meNow()));
  return {
    path: folder,
    name: { start: 'What both began from', 'saved-here': 'Yours, as it was saved' }[role!] ?? version,
  };
}

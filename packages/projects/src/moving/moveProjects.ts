/*
 * Moves the projects found in chosen previous folders into the current projects folder, one after
 * another. `start` checks the request and launches `run` in the background, which lists the
 * candidates, checks for room and hands them singly to the mover. One `status` object is filled
 * along the way, and copies of it are published as the work goes on. A project that refuses is
 * skipped, while any other failure during the moving stops the run. Projects that have already
 * moved are not brought back.
 */
import type { MoveStatus } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { isWithin } from '@vantora/system/files/unreadable.ts';
import { mkdir } from 'node:fs/promises';

import { projectTreeEntries } from './copyVerified.ts';
import { onOneDrive } from './folderMoves.ts';
import { type StorageState, storageSentence } from '../storageState.ts';
import { type ProjectMover, projectsIn } from './projectMover.ts';

export interface ProjectsMoveParts {
  mover: ProjectMover;
  /**
   * Read anew at each start. The result is kept as the status's `destination`, which the whole run
   * then uses.
   */
  projectsRoot: () => string;
  /** The folders in which new projects were saved before. */
  previousFolders: () => readonly string[];
  /**
   * Asked before the first project and again before each one, since a drive can be unplugged
   * midway.
   */
  space: () => Promise<StorageState>;
  publish: (status: MoveStatus) => void;
  /**
   * Decides only whether a project's size counts as needed room. The mover is not given this
   * answer.
   */
  sameDevice?: (one: string, other: string) => Promise<boolean>;
}

interface Candidate {
  path: string;
  bytes: number;
}

/**
 * Failures with these codes are shown as trouble with the destination drive. Others show their own
 * message.
 */
const driveCodes = ['ENOSPC', 'EIO', 'ENOENT', 'EPERM', 'EACCES', 'EROFS'];

/** Brings the projects of earlier folders into the one for new projects, one by one: what has moved stays moved. */
export function createProjectsMove({ sameDevice = onOneDrive, ...parts }: ProjectsMoveParts) {
  const { mover, projectsRoot, previousFolders, space, publish } = parts;
  // Builds new lists on each call, so a second move does not inherit skipped projects or leftovers
  // from the first.
  const fresh = (phase: MoveStatus['phase'], sources: string[]): MoveStatus => {
    const counts = { total: 0, moved: 0, bytes: 0, movedBytes: 0 };
    return { phase, destination: projectsRoot(), sources, ...counts, skipped: [], leftovers: [], problem: null };
  };
  let status = fresh('idle', []);
  // Set from the start until the end of a move. It blocks a second start, and `pause` waits on it.
  let running: Promise<void> | undefined;
  let isPaused = false;
  // Publishes a copy, because `status` goes on being changed in place.
  const tell = () => publish(structuredClone(status));

  // `total` includes projects that end up skipped, while `bytes` covers only the candidates. With
  // projects of 10 and 20 bytes and a third that is refused, `total` is 3 and `bytes` is 30.
  async function list(): Promise<Candidate[]> {
    const found = (await Promise.all(status.sources.map(projectsIn))).flat();
    const paths = found.filter((path) => !isWithin(path, status.destination));
    const candidates: Candidate[] = [];
    status.total = paths.length;
    for (const path of paths) {
      try {
        const reason = await mover.whyItStays(path);
        if (reason) throw new Refusal(reason);
        const bytes = (await projectTreeEntries(path)).reduce((sum, entry) => sum + entry.bytes, 0);
        candidates.push({ path, bytes });
        status.bytes += bytes;
      } catch (failure) {
        // Any failure lands here, not just a `Refusal`, so one unreadable project does not keep
        // the others from moving.
        status.skipped.push({ path, reason: (failure as Error).message });
      }
    }
    return candidates;
  }

  // Projects on the destination's own drive need no room. With 1000 bytes free, two projects of
  // 600 bytes from another drive need 1200 and are refused; if one lies on the same drive, 600 are
  // needed and the move goes on.
  async function assertRoom(candidates: Candidate[]) {
    const { state, freeBytes } = await space();
    const sentence = storageSentence(status.destination, state);
    if (sentence) throw new Refusal(sentence);
    if (freeBytes === null) throw new Refusal('Could not check free space. Reconnect the drive and try again.');
    // Comes after the state check, so no folder is made for a drive that is reported away, and
    // before the drives are compared, so that the destination exists by then.
    await mkdir(status.destination, { recursive: true });
    let needed = 0;
    for (const { path, bytes } of candidates) if (!(await sameDevice(path, status.destination))) needed += bytes;
    if (needed > freeBytes) {
      throw new Refusal('Not enough room for these projects. Free up space or choose another folder.');
    }
  }

  async function moveAll() {
    const candidates = await list();
    tell();
    await assertRoom(candidates);
    status.phase = 'moving';
    tell();
    for (const { path, bytes } of candidates) {
      // Looked at only between projects, so none is cut off halfway. A pause during the last
      // project therefore still ends as `done`.
      if (isPaused) return 'paused';
      // Where a drive has gone, its empty folder may be left on the system's disk.
      if ((await space()).state === 'missing') throw new Refusal(storageSentence(status.destination, 'missing')!);
      try {
        const { leftover } = await mover.moveInto(path, status.destination);
        if (leftover) status.leftovers.push(leftover);
        status.moved++;
        status.movedBytes += bytes;
      } catch (failure) {
        // The mover asks again whether the project may move, as an agent may have begun work since
        // the listing. Such a project is skipped late and its size stays in `bytes`, so
        // `movedBytes` can end below it.
        if (!(failure instanceof Refusal)) throw failure;
        status.skipped.push({ path, reason: failure.message });
      }
      tell();
    }
    return 'done';
  }

  // Turns the outcome into a final phase, so a failed move shows in the status and does not reject
  // towards `start` or `pause`.
  async function run() {
    let code: string | undefined;
    try {
      status.phase = await moveAll();
    } catch (failure) {
      if (!(failure instanceof Refusal)) noteError(failure, 'moveProjects');
      code = codeOf(failure);
      status.phase = 'stopped';
      status.problem = problemOf(failure, status.destination);
    }
    const { phase, total, moved, skipped, leftovers } = status;
    const counts = { total, moved, skipped: skipped.length, leftovers: leftovers.length };
    track('desktop_projects_move_ended', { phase, ...counts, ...(code && { code }) });
    // Cleared before the last report, so whoever receives that report already finds the move ended
    // and can start another.
    running = undefined;
    tell();
  }

  return {
    status: () => structuredClone(status),
    isRunning: () => running !== undefined,

    start(sources: unknown): void {
      if (running) throw new Refusal('Projects are already moving. Pause this move first.');
      const offered = previousFolders();
      // The sources arrive untyped, so they must form a non-empty list in which every entry is one
      // of the folders on offer.
      if (!Array.isArray(sources) || !sources.length || !sources.every((source) => offered.includes(source))) {
        throw new Refusal('Choose a previous projects folder listed in Storage.');
      }
      isPaused = false;
      // The set drops folders named twice; otherwise their projects would be listed and counted
      // twice.
      status = fresh('checking', [...new Set<string>(sources)]);
      tell();
      running = run();
    },

    /** The project that is on its way still arrives; the answer settles then. */
    async pause(): Promise<void> {
      isPaused = true;
      await running;
    },
  };
}

function problemOf(failure: unknown, destination: string): string {
  // The code is looked at before the message, so a raw system error does not reach the user when
  // the drive is the likely cause.
  if (driveCodes.includes(codeOf(failure) ?? '')) {
    return `Couldn't write to ${destination}. The drive may be full or unplugged.`;
  }
  return failure instanceof Error ? failure.message : 'Could not move the next project. Check the drive and try again.';
}

/*
 * Watches a download folder for one project at a time and brings in the files that land there.
 * With the podcast flag on and a session open, a file is staged in the session's folder; otherwise
 * it is imported into the project. `begin` sets the session and starts the watch, the watch calls
 * `take` and `tell`, and `finish` stops it and makes the mic tracks. The session outlives the
 * watch: `end` stops the watching alone, so what was gathered can still be finished.
 */
import { createDownloadWatch } from '@vantora/podcast/remote/downloadWatch.ts';
import { gatheredSessions } from '@vantora/podcast/remote/gatheredSessions.ts';
import { beganToday, listSpeakers, makeMicTracks, stageTrack } from '@vantora/podcast/remote/remoteSession.ts';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import { type HandoffEvent, PODCAST_SESSION } from '@vantora/studio-contracts/podcast/trackHandoff.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { flagOn } from '@vantora/system/flags/flags.ts';
import { makeFolders } from '@vantora/system/files/writeWhole.ts';
import { stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { Host } from '../host.ts';
import { mediaOf } from '../media/mediaService.ts';

const mostRecent = 20;

/** Brings the downloads of one project at a time in, and keeps in mind whose session is being gathered. */
export function createZozirirudImport(host: Host) {
  const { emit, joints, quit } = host;
  const media = mediaOf(host);
  const ending = new AbortController();
  const recent: HandoffEvent[] = [];
  let session: { project: Folder; folder: Folder } | undefined;
  let finishing: Promise<{ folder: Folder; micTracks: number }> | undefined;

  const watch = createDownloadWatch({
    async take(project, file) {
      const gathered = session; // that of another project may take its place meanwhile
      if ((await flagOn('desktop-podcast')) && gathered) {
        await stageTrack(gathered.folder, file, ending.signal);
        return { to: PODCAST_SESSION, isSame: true };
      }
      const name = basename(file);
      const { files, notes } = await media.importInto({ project, files: [{ file, name }], signal: ending.signal });
      const path = files[0]?.relPath;
      // Only what is in the project may go from where it was downloaded to.
      if (path === undefined) throw new Refusal(notes.join(' ') || `${name} could not be added.`);
      // Sizes are compared, not contents: a download of 1,000 bytes and a copy of 1,000 bytes
      // count as the same.
      const [own, taken] = await Promise.all([stat(file), stat(join(project, path))]);
      return { to: `${basename(project)}/${path}`, isSame: own.size === taken.size };
    },
    tell(told) {
      // Once the app is quitting, events are neither kept nor shown.
      if (ending.signal.aborted) return;
      const event: HandoffEvent = { ...told, at: Date.now() };
      recent.unshift(event);
      // The newest is at the front, so cutting from index 20 on drops the oldest: the 21st event
      // pushes out the first.
      recent.splice(mostRecent);
      emit('zozirirud:event', event);
      if (event.type !== 'moved') return;
      const open = watch.now();
      const where =
        event.to === PODCAST_SESSION ? 'the podcast session' : open ? basename(open.project) : 'your project';
      const notice = { title: `Zozirirud ${event.kind} added`, body: `${event.name} is now in ${where}.` };
      joints.ask('notifyPerson')?.(notice, 'zozirirud_added');
    },
  });

  quit.step('work', 'zozirirud', async () => {
    // The abort comes before the wait, so that imports and track making are told to stop and the
    // wait is for their ending. `allSettled` keeps a rejection of either from failing the quit
    // step, and takes an undefined `finishing` as done.
    ending.abort();
    await Promise.allSettled([watch.stop(), finishing]);
  });
  joints.hear('projectMove', async (from) => (at) => {
    // The session can be there without a watch, so each is compared with the moved project by
    // itself. Without a new place the session is dropped and the watch stopped; with one, both go
    // on under it, and the session keeps its folder.
    const open = watch.now();
    if (session?.project === from) session = at === undefined ? undefined : { ...session, project: at };
    if (open?.project !== from) return;
    if (at === undefined) void watch.stop();
    else watch.begin({ ...open, project: at });
  });

  async function finish({ folder }: NonNullable<typeof session>) {
    // Waited for first, so that the mic tracks are made after the watch has ended.
    await watch.stop();
    const micTracks = await makeMicTracks(folder, ending.signal);
    // `begin` may have set another session during the waits, and that one must stay. If making the
    // tracks fails, this line is not reached and the session can be finished again.
    if (session?.folder === folder) session = undefined;
    return { folder, micTracks };
  }

  return {
    recent: (): HandoffEvent[] => [...recent],
    open: () => watch.now(),
    session: () => session,
    speakers: () => (session ? listSpeakers(session.folder) : []),

    /** `folder`: where the person's browser saves downloads. */
    async begin(folder: Folder | null, project = session?.project): Promise<void> {
      if (folder === null) throw new Refusal('Choose the folder your browser saves downloads to first.');
      if (project === undefined) throw new Refusal('Open a Zozirirud project for this one first.');
      // Two projects of one name each have their own.
      const name = `${basename(project)} ${projectIdOf(project).slice(0, 6)}`;
      // Opening the project of the current session again goes on with the same folder; another
      // project gets a session of its own.
      const next = session?.project === project ? session : { project, folder: join(gatheredSessions(), name) };
      const firstOpenedAt = await beganToday(next.folder);
      if (await flagOn('desktop-podcast')) await makeFolders(next.folder);
      session = next; // only now: until here tracks still come in for the project before
      watch.begin({ folder, project, openedAt: Date.now(), firstOpenedAt });
    },
    /** The person's browser saves downloads elsewhere now. */
    watchIn(folder: Folder): void {
      // Project and opening times are carried over, so only the folder changes. Without a running
      // watch there is nothing to move.
      const open = watch.now();
      if (open) watch.begin({ ...open, folder });
    },
    /** What is on its way still arrives. */
    end: (): void => void watch.stop(),

    async finish(): Promise<{ folder: Folder; micTracks: number }> {
      if (!session) throw new Refusal('No podcast session is being gathered. Open a Zozirirud project first.');
      // A second call while the first still runs gets the same promise, so the tracks are not made
      // twice at once. It is cleared after success and failure alike, so a later call starts anew.
      finishing ??= finish(session).finally(() => (finishing = undefined));
      return finishing;
    },
  };
}

/*
 * Answers the calls of the page about a podcast session. Each handler first turns the project path
 * it was given into a checked folder, then passes the work to the intake, session, facts or
 * podcast service. What the page sends is checked here before it is used: folders must be known or
 * handed over, seats must be whole numbers from zero, and nudges must be finite. The handlers keep
 * no state of their own.
 */
import { gatheredSessions } from '@vantora/podcast/remote/gatheredSessions.ts';
import { folderFacts } from '@vantora/podcast/session/folderFacts.ts';
import type { podcastSessionBridge } from '@vantora/studio-contracts/bridge/areas/podcast/session.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { isWithin } from '@vantora/system/files/unreadable.ts';
import { resolve } from 'node:path';
import type { Host } from '../host.ts';
import { checkHandedPaths } from '../media/checkHandedPaths.ts';
import { projectsOf } from '../projects/projectService.ts';
import { sessionFactsOf } from './factsService.ts';
import { podcastOf } from './podcastService.ts';
import { intakeOf } from './sessionIntake.ts';
import { sessionsOf } from './sessionService.ts';

type Session = Pick<
  Handlers<typeof podcastSessionBridge>,
  | 'podcast:cancel'
  | 'podcast:facts'
  | 'podcast:folderFacts'
  | 'podcast:micSample'
  | 'podcast:nudge'
  | 'podcast:start'
  | 'podcast:status'
  | 'podcast:stills'
  | 'podcast:warmMics'
>;

/**
 * In milliseconds, in either direction, for all nudges of a camera together; exactly this much is
 * still allowed.
 */
const mostNudged = 10_000;
/** Presses that follow each other so closely are one step. */
const nudgesJoinMs = 2000;

export function buildSessionHandlers(host: Host): Session {
  const podcast = podcastOf(host);
  const intake = intakeOf(host);
  const sessions = sessionsOf(host);
  const facts = sessionFactsOf(host);
  const projects = projectsOf(host);
  const { check } = projects.open;

  /**
   * The person has handed it over, now or when they first chose it for this project; or it is the project's own, or was
   * gathered from their downloads.
   */
  async function checkFolder(project: Folder, folder: unknown, event: CallEvent): Promise<Folder> {
    // The path is resolved before it is compared, so one that climbs out of the project with dots
    // does not count as inside it. This needs no question to the person, so it comes first.
    if (typeof folder === 'string' && [project, gatheredSessions()].some((own) => isWithin(own, resolve(folder))))
      return folder;
    // A folder that the ledger holds for this project may be used again without being handed over
    // anew, which is what lets a session be resumed later.
    if (typeof folder === 'string' && (await sessions.ledger.find(project, folder))) return folder;
    // The last way in, and the one that refuses. Values that are no strings end up here as well.
    const [handed] = await checkHandedPaths(projects, [folder], event, 'project');
    return handed!;
  }

  return {
    async 'podcast:start'(event, path, folder, options) {
      const project = await check(path);
      return intake.start(project, await checkFolder(project, folder, event), options);
    },
    async 'podcast:folderFacts'(event, folder) {
      // No project is named in this call, so neither the ledger nor the project's own folder can
      // vouch for the path: it must have been handed over.
      const [handed] = await checkHandedPaths(projects, [folder], event, 'project');
      return folderFacts(handed!);
    },
    'podcast:facts': async (_event, project, hear) => facts.facts(await check(project), hear === true),
    'podcast:stills': async (_event, project) => facts.stills(await check(project)),
    'podcast:cancel': async (_event, project) => podcast.cancel(await check(project)),
    async 'podcast:status'(_event, path) {
      // A project that cannot be opened has no status, so the page gets null here where the other
      // handlers pass the refusal on.
      const project = await check(path).catch(() => undefined);
      return project === undefined ? null : podcast.status(project);
    },
    'podcast:micSample': async (_event, project, seat) =>
      Number.isInteger(seat) && seat >= 0 ? sessions.micSample(await check(project), seat) : null,
    'podcast:warmMics': async (_event, project) => sessions.warmMics(await check(project)),

    async 'podcast:nudge'(_event, project, camera, milliseconds) {
      // Strings, NaN and infinity are all refused; a string would otherwise be joined to the sum
      // below instead of added.
      if (!Number.isFinite(milliseconds)) throw new Refusal('A nudge needs a number of milliseconds.');
      const label = `Nudge ${camera}`;
      // The key holds the camera's name, so quick presses on one camera become one step while
      // another camera gets its own.
      const step = { label, coalesceKey: label, coalesceMs: nudgesJoinMs };
      return podcast.changeCameras(await check(project), step, (cameras) => {
        // Checked inside the change, against the record that is about to be altered. Without it a
        // nudge would be kept under a name that no camera has.
        if (!cameras.analysis.cameras.some(({ name }) => name === camera))
          throw new Refusal('This recording has no such camera.');
        // Nudges add up: 6000 and then -4000 leave 2000. A camera without one starts from 0.
        const nudge = (cameras.nudges?.[camera] ?? 0) + milliseconds;
        if (Math.abs(nudge) > mostNudged)
          throw new Refusal('That is more than ten seconds; this camera needs a new match.');
        cameras.nudges = { ...cameras.nudges, [camera]: nudge };
      });
    },
  };
}

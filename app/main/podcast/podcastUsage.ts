/** How the steps of a podcast's edit go, in words and numbers. Nothing here changes what a call answers. */
import { firstStep, readIntake } from '@vantora/podcast/session/intakeRecord.ts';
import { PlanRefused } from '@vantora/podcast/plan/checkPlan.ts';
import { records } from '@vantora/podcast/projectPaths.ts';
import { bucketOf } from '@vantora/footage/added/summarizeFootage.ts';
import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import type { PodcastDone, PodcastStatus } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { ReportFields } from '@vantora/system/reports/record.ts';
import { track } from '@vantora/system/reports/track.ts';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { podcastOf } from './podcastService.ts';

/**
 * Told apart by which key is there, not by its value, so a handler that throws undefined still
 * counts as failed.
 */
type Ended = { answer: unknown } | { failure: unknown };
/**
 * Runs before the handler does; the function it may return runs once the handler has ended, and
 * can use what was noted at the start.
 */
type Counter = (project: Folder, args: unknown[]) => ((ended: Ended) => unknown) | void;
// oxlint-disable-next-line typescript/no-explicit-any -- any handler fits, and stays as it is
type Handler = (event: CallEvent, ...args: any[]) => unknown;

const record = (value: unknown) => (typeof value === 'object' && value !== null ? (value as ReportFields) : {});
/**
 * Takes a list as it is, an object by its values, and anything else as empty, so counting an
 * argument that was left out gives 0.
 */
const listed = (value: unknown) => (Array.isArray(value) ? value : Object.values(record(value)));
const secondsSince = (began: number) => Math.round((performance.now() - began) / 1000);

/** One look for all, several, or none. */
function captionStyle(styles: unknown): string {
  // Entries that are no strings are passed over: `['a', 'a', null]` gives `a`, `['a', 'b']` gives
  // `mixed`, and `[null]` gives `none`.
  const known = new Set(listed(styles).filter((style) => typeof style === 'string'));
  return known.size > 1 ? 'mixed' : ([...known][0] ?? 'none');
}

/**
 * Matched against the wording of the messages, first hit wins. If a message is reworded, its
 * pattern has to follow, or the reason falls to `other`.
 */
const reasons: [string, RegExp][] = [
  ['no-video', /no video|None of the videos/],
  ['no-sound', /any sound/],
  ['outside-session', /leads out of the folder/],
  ['unknown-folder', /folder with the recordings is not there|once more/],
];
const reasonOf = (text: string) => reasons.find(([, pattern]) => pattern.test(text))?.[0] ?? 'other';

/**
 * Boils a lined-up recording down to counts. Speakers are the larger of microphones and named
 * people: two microphones and three names give 3, and with nobody named yet the microphones
 * decide.
 */
function intakeFacts({ mics, people, recording, rows }: PodcastDone): ReportFields {
  return {
    ...{ length: bucketOf(recording, 'length'), speakers: Math.max(mics, people?.length ?? 0) },
    ...{ cameras: rows.length, mics, ...(people && { people: people.length }) },
    needs_look: rows.filter(({ doubtful, unplaced }) => doubtful + unplaced > 0).length,
    drift_fixed: rows.filter(({ driftFixed }) => driftFixed).length,
    nudged: rows.filter(({ nudgeMs }) => nudgeMs !== 0).length,
  };
}

export const podcastUsageOf = oncePerApp((host: Host) => {
  const podcast = podcastOf(host);
  // Projects whose latest episode run began with an episode already there. `countEpisode` sets it
  // and `whatRuns` reads it, both by `pathKey`.
  const recuts = new Set<string>();
  // When blending and clean-up were first seen at work, per project. A field is there only while
  // its work is believed to go on, which `whatRuns` relies on as well.
  const behind = new Map<string, { blend?: number; noise?: number }>();
  const workflowOf = async (project: Folder) => ({
    workflow: (await host.joints.ask('workflowOf')?.(project)) ?? 'podcast-edit',
  });
  const answered = async (project: Folder, fields: ReportFields) =>
    track('desktop_workflow_step_answered', { ...fields, ...(await workflowOf(project)) });

  /** Blending and clean-up go on by themselves; what pages are told tells of their ends. */
  podcast.onStatus((project, status) => {
    const at = pathKey(project);
    const { blend, noise } = status.state === 'done' ? status : {};
    const known = behind.get(at) ?? {};
    behind.set(at, known);
    // Other states say nothing about the work behind. Going on from here would take a blend for
    // stopped as soon as some run began, so its clock is left running until the next `done`.
    if (status.state !== 'done') return;
    // The same state is told many times while the work lasts; `??=` keeps the first moment, so the
    // seconds cover the whole of it.
    if (blend?.state === 'blending') known.blend ??= performance.now();
    else if (known.blend !== undefined) {
      const { blended, failure, hardMoved, hardSame } = blend ?? {};
      // Failed means that not one join was blended. With 0 blended and a failure, the failure is
      // reported too; with 3 blended and a failure, `failed` is false and the failure is left out.
      const failed = blended === 0 && failure !== undefined;
      const result = blend
        ? { result: 'done', blended, hard_same: hardSame, hard_moved: hardMoved, failed, ...(failed && { failure }) }
        : { result: 'stopped' };
      track('desktop_podcast_blend_ended', { ...result, seconds: secondsSince(known.blend) });
      // Clearing the clock keeps the next status from reporting the same end twice, and lets a
      // later blend be timed afresh.
      delete known.blend;
    }
    if (noise?.state === 'cleaning') known.noise ??= performance.now();
    else if (known.noise !== undefined) {
      // A clean-up that has vanished from the status counts as stopped; any other state it ended
      // in is reported under its own name.
      const result = noise && noise.state !== 'stopped' ? noise.state : 'stopped';
      const counts = noise?.state === 'done' ? { windows: noise.windows, reused: noise.reused } : {};
      track('desktop_podcast_noise_ended', { result, seconds: secondsSince(known.noise), ...counts });
      delete known.noise;
    }
  });

  // Names what a cancel would stop. A run comes first; only with none does the work behind count,
  // and blending goes before clean-up if both are on.
  function whatRuns(project: Folder): string {
    const kind = podcast.runs.of(project)?.kind;
    if (kind === 'episode') return recuts.has(pathKey(project)) ? 'recut' : 'cut';
    if (kind === 'cameras' || kind === 'transcribe') return 'intake';
    const { blend, noise } = behind.get(pathKey(project)) ?? {};
    return kind ? 'other' : blend !== undefined ? 'blend' : noise !== undefined ? 'noise' : 'other';
  }

  function countEpisode(project: Folder, asked: ReportFields, by: 'person' | 'agent') {
    const began = performance.now();
    const { captions, fillers, noise, production, silence, style } = asked;
    // Looked up before the work starts, so it tells whether an episode was there when this one was
    // asked for.
    const restyle = existsSync(join(project, records.episode));
    if (restyle) recuts.add(pathKey(project));
    else recuts.delete(pathKey(project));
    const settings = { style, silence, fillers, noise, production, caption_style: captionStyle(captions) };
    const start = { ...settings, restyle, by };
    track('desktop_podcast_episode_started', start);
    // Only a person's request counts as an answered step; an agent's is seen in the started and
    // ended events alone.
    if (by === 'person') void answered(project, { ...settings, step: 'cut', answer: restyle ? 'recut' : 'make' });
    return async (ended: Ended) => {
      const end = (fields: ReportFields) =>
        track('desktop_podcast_episode_ended', { ...start, seconds: secondsSince(began), ...fields });
      // An episode can fall through in two ways: the work throws, as here, or it answers without
      // `ok`, as below. Both end as `stopped` or `refused`.
      if ('failure' in ended) {
        const isStopped = (ended.failure as Error).name === 'AbortError';
        return end({
          result: isStopped ? 'stopped' : 'refused',
          ...(ended.failure instanceof PlanRefused && { refused_by: 'plan_check' }),
        });
      }
      const { blending, code, need, ok, voices, warning } = record(ended.answer);
      // Missing voices go before whatever else the answer says it needs.
      if (!ok) return end({ result: code === 'stopped' ? 'stopped' : 'refused', need: voices ? 'voices' : need });
      // The summary is not in the answer, so it is read from the status; if the project is not
      // `done` by now, the event goes out without those counts.
      const status = await podcast.status(project);
      const made = status.state === 'done' ? status.episode?.summary : undefined;
      end({
        ...{ result: 'made', blending: blending === true, warning: warning !== undefined },
        ...(made && {
          ...{ ums: made.ums, restarts: made.restarts, fillers_cut: made.fillers, pauses: made.pauses },
          ...{ muted_ums: made.mutedUms, muted_fillers: made.mutedFillers, removed_seconds: made.removed },
        }),
      });
    };
  }

  const counters: Record<string, Counter> = {
    'podcast:start'(project, [, options]) {
      const began = performance.now();
      track('desktop_podcast_intake_started', { resume: record(options).resume === true });
      return async (ended) => {
        const seconds = secondsSince(began);
        if ('failure' in ended) {
          const { message, name } = ended.failure as Error;
          const told = { result: 'failed', seconds, error: name, reason: reasonOf(message) };
          return track('desktop_podcast_intake_ended', told);
        }
        const status = ended.answer as PodcastStatus;
        // An intake can also end with a state such as `none` or `running`; these are counted as
        // stopped.
        const result = ['done', 'failed', 'interrupted'].includes(status.state) ? status.state : 'stopped';
        // Read only when the intake did not finish, to name the step it stuck at: a failed one if
        // there is one, else the first still pending.
        const intake = status.state === 'done' ? undefined : await readIntake(project);
        const step = intake && (firstStep(intake, 'failed') ?? firstStep(intake, 'pending'));
        track('desktop_podcast_intake_ended', {
          ...{ result, seconds, ...(step && { step }) },
          ...(status.state === 'done' && intakeFacts(status)),
          ...(status.state === 'failed' && { reason: reasonOf(status.error) }),
        });
      };
    },

    'podcast:episode': (project, [options]) => countEpisode(project, record(options), 'person'),

    'podcast:cancel'(project) {
      // Asked before the cancel runs, because afterwards the run may be gone and there would be
      // nothing left to name.
      const what = whatRuns(project);
      return () => track('desktop_podcast_stopped', { what });
    },

    'podcast:captionStyles':
      (project, [styles]) =>
      (ended) => {
        const isRefused = 'failure' in ended;
        const caption_style = captionStyle(styles);
        // Null entries do not count: two speakers with a style and one with null give 2.
        const speakers = listed(styles).filter((style) => style !== null).length;
        track('desktop_podcast_captions_styled', { result: isRefused ? 'refused' : 'ok', caption_style, speakers });
        if (!isRefused) void answered(project, { step: 'captions', answer: 'styled', caption_style });
      },

    'podcast:setPeople':
      (project, [names, picks, voices, offCamera]) =>
      (ended) => {
        const isRefused = 'failure' in ended;
        const off = listed(offCamera).length;
        track('desktop_podcast_people_named', {
          result: isRefused ? 'refused' : 'ok',
          ...{ people: listed(names).length, picks: listed(picks).length, voices: listed(voices).length },
          ...(off > 0 && { off_camera: off }),
        });
        if (!isRefused) void answered(project, { step: 'who', answer: 'named' });
      },
  };

  // Keeps a fault in the counting away from the call. It is noted, and the undefined that comes
  // back simply means there is no end to count.
  async function tell(work: () => unknown) {
    try {
      return (await work()) as ReturnType<Counter>;
    } catch (failure) {
      noteError(failure, 'podcastUsage');
    }
  }

  /** `count` hears of the start, and what it answers of the end. */
  async function around<Answer>(
    count: () => ReturnType<Counter>,
    work: () => Answer | Promise<Answer>,
  ): Promise<Answer> {
    // Awaited, so the counter sees the project as it was before the handler touches it.
    const end = await tell(count);
    try {
      const answer = await work();
      // Not awaited: the caller gets the answer without waiting for the end to be counted.
      void tell(() => end?.({ answer }));
      return answer;
    } catch (failure) {
      void tell(() => end?.({ failure }));
      // Thrown on unchanged, so the caller sees the same failure as without counting.
      throw failure;
    }
  }

  return {
    /** The same handlers, counted. */
    counted<Table extends object>(table: Table): Table {
      const all = Object.entries(table as Record<string, Handler>).map(([channel, handler]): [string, Handler] => {
        const count = counters[channel];
        // Channels without a counter keep the very same handler.
        if (!count) return [channel, handler];
        // The first argument is the project's path, and counters get the rest. `podcast:setPeople`
        // called with path, names and picks gives its counter the path and `[names, picks]`, while
        // the handler receives every argument as it came.
        return [
          channel,
          (event, ...args) =>
            around(
              () => count(String(args[0]), args.slice(1)),
              () => handler(event, ...args),
            ),
        ];
      });
      return Object.fromEntries(all) as Table;
    },
    /** An episode that is made again for an agent. */
    ofAgent: <Made>(project: Folder, settings: object, make: () => Promise<Made>): Promise<Made> =>
      around(() => countEpisode(project, { ...settings }, 'agent'), make),
  };
});

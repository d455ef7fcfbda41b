/*
 * Finds or makes the words of a project's recordings and keeps them under the hash of the content,
 * so a renamed file keeps its words. A scan first looks for a record, then for a file of words
 * beside the recording, and only then queues a job, which `run` carries out with the recogniser.
 * Words may change while that is under way, so `run` compares revisions before and after and drops
 * its result rather than write over them. Changes are announced by hash alone through `tell`, and
 * whoever hears of one reads the new state from the store or the queue.
 */
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { TranscriptRecord } from '@vantora/studio-contracts/words/transcript.ts';
import type {
  Queued,
  TranscriptChoice,
  TranscriptFailure,
  TranscriptProgress,
} from '@vantora/studio-contracts/words/transcriptList.ts';
import { listReadablePaths } from '@vantora/studio-server/files/projectFiles.ts';
import { insideProject, readInside } from '@vantora/system/files/insideProject.ts';
import { isBeingWritten } from '@vantora/system/files/isBeingWritten.ts';
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { ReportFields } from '@vantora/system/reports/record.ts';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { noteFailure, noteTranscribed } from './queue/noteTranscribed.ts';
import {
  createTranscriptionQueue,
  type JobTime,
  type Order,
  transcribeLimitMs,
  type TranscriptJob,
} from './queue/transcriptionQueue.ts';
import { createProjectMarks } from './projectMarks.ts';
import type { HashRecording } from './recordingHashes.ts';
import { createRewrites } from './rewrites.ts';
import { saveSidecar } from './sidecar.ts';
import type { Listening } from './speech/recogniseSpeech.ts';
import { canSpeak, type SpeechMedia } from './speechMedia.ts';
import { revisionOf } from './transcriptRecord.ts';
import { generated, type HeardSpeech, type TranscriptStore } from './transcriptStore.ts';
import { isWordsFile, parseWordsFile, recordingOf, wordsFilesOf } from './wordsFile.ts';

export interface TranscriptParts {
  store: TranscriptStore;
  speech: SpeechMedia;
  hashOf: HashRecording;
  /** Writes down what a file says, by whatever can: nothing when the file has gone. */
  recognise: (file: string, how: Listening) => Promise<HeardSpeech | TranscriptFailure | undefined>;
  /** Whether the project's recordings may be written down without being asked for. */
  isAutomatic: (project: Folder) => Promise<boolean>;
  /**
   * Handed to the queue. Jobs of a held project stay queued and go on once it is free.
   */
  isHeld: (project: Folder) => boolean;
  onChange: (change: { projectPath: Folder; sha: string }) => void;
  limitMs?: number;
}

/**
 * Time between two looks at a file that may still be growing.
 */
const settleLookMs = 2000;
/**
 * `retry: false` gets this marked as a refusal, so later scans leave the recording alone until
 * somebody asks for it. A full disk, below, is not marked.
 */
const saveFailure: TranscriptFailure = {
  code: 'failed',
  cause: 'save',
  retry: false,
  reason:
    "Vantora couldn't save the words next to this clip. Check that the project folder can be written to, then try again.",
};
const diskFull: TranscriptFailure = {
  code: 'failed',
  cause: 'disk',
  retry: true,
  reason: "The disk of this project is full, so the words couldn't be saved. Free some space, then try again.",
};
/**
 * The answer of `transcribe` when a job has ended without words and without a failure.
 */
const fileChanged: TranscriptFailure = {
  code: 'failed',
  reason: 'The file changed or went away while it was transcribed. Try again.',
};
/**
 * The code `changed` is exempt from being marked as a refusal, since it says nothing against the
 * recording itself.
 */
const changed = (when: string): TranscriptFailure => ({
  code: 'changed',
  reason: `The script changed while ${when}. Your edits were kept.`,
});

/** The words of all recordings: who makes them, when, and what becomes of them. */
export function createTranscripts(parts: TranscriptParts) {
  const { hashOf, isAutomatic, isHeld, recognise, speech, store, limitMs = transcribeLimitMs } = parts;
  const rewrites = createRewrites(store);
  /** What was refused for good is not tried again by itself, in later launches either. */
  const refusals = createProjectMarks<TranscriptFailure>('.vantora/transcript-refusals.json');
  // One callback for each `transcribe` call that is waiting. It gets the hash of whatever changed
  // and has to compare it with its own.
  const hearers = new Set<(sha: string) => void>();
  // The last scan asked for in each project, to which the next one is chained.
  const scans = new Map<Folder, Promise<void>>();

  // Call it after the change has been made: those who hear it look up the state at once and would
  // otherwise find the old one.
  function tell({ project, sha }: Pick<Order, 'project' | 'sha'>): void {
    parts.onChange({ projectPath: project, sha });
    for (const hear of hearers) hear(sha);
  }

  const queue = createTranscriptionQueue({
    run,
    isHeld,
    onChange: tell,
    async onFailure({ project, src, sha }, failure) {
      // Not awaited, so the queue need not wait for a copy that may take minutes. The scan
      // afterwards finds the finished file, whose hash may be another.
      if (failure.cause === 'writing') void whenSettled(project, src).then(() => scan(project));
      // A failure without a `retry` member counts as final too.
      if (!failure.retry && failure.code !== 'changed') await refusals.set(project, sha, failure);
    },
    limitMs,
  });

  async function run(order: Order, job: TranscriptJob, time: JobTime): Promise<TranscriptFailure | undefined> {
    const { project, sha, expected } = order;
    // Asked again here because the setting may have been switched off while the job was waiting.
    // Undefined ends the job without a failure.
    if (!job.asked && !(await isAutomatic(project))) return undefined;
    const before = await store.readable(project, sha);
    const revision = revisionOf(before);
    // An order with `expected` is a redo and must meet exactly the words it was given for. One
    // without it only fills a gap, so the next line ends it when there are words already.
    if (expected !== undefined && revision !== expected) return changed('it was rewritten');
    if (expected === undefined && before) return undefined;
    const { language } = order.choice ?? (await store.readChoice(project));
    const progress = (now: TranscriptProgress) => {
      // Set before telling, because listeners read the progress from the job.
      job.progress = now;
      tell(order);
    };
    progress({ phase: 'transcription', receivedBytes: 0, totalBytes: null });

    const began = performance.now();
    let details: ReportFields = {};
    const observe = (seen: ReportFields) => void (details = seen);
    const how = { language, signal: time.signal, at: time.at, progress, observe };
    const heard = await time.race(recognise(join(project, order.src), how));
    // The job was given up while the recogniser worked. Its late answer is neither noted nor
    // saved.
    if (!time.isCurrent()) return undefined;
    if (heard) noteTranscribed(heard, Math.round(performance.now() - began));
    if (heard && 'code' in heard) noteFailure(heard, details);
    // Three outcomes meet here: undefined when the file has gone, a failure, known by its `code`,
    // and otherwise the words that were heard.
    if (!heard || 'code' in heard) return heard;

    // Recognising takes a while, and someone may have edited the words or dropped in a subtitle
    // file meanwhile. The revision is then another one, or no longer null, and the new words are
    // discarded.
    if (revisionOf(await store.readable(project, sha)) !== revision)
      return changed('the new words were being prepared');
    const src = await placeOf(project, order);
    if (src === undefined) {
      void whenSettled(project, order.src).then(() => scan(project));
      return undefined;
    }
    try {
      // `language` comes after `heard` and so wins: the record keeps what was asked for, such as
      // `auto`, while the language that was found stays in `detectedLanguage`.
      const record = generated(src, sha, { ...heard, language });
      // Existing words are replaced through `rewrites`, which is what lets them be brought back by
      // an undo.
      if (before) await rewrites.replace(project, before, record, { language });
      else await store.write(project, record);
      tell(order);
      return undefined;
    } catch (failure) {
      noteError(failure, 'saveWords');
      // A failed save becomes the job's answer instead of a throw, and a full disk is told apart
      // because it passes.
      const told = codeOf(failure) === 'ENOSPC' ? diskFull : saveFailure;
      noteFailure(told, { os_code: codeOf(failure) ?? null });
      return told;
    }
  }

  /** The recording may have a new name by now; nothing when its content is no longer there. */
  async function placeOf(project: Folder, { src, sha }: Order): Promise<ProjectPath | undefined> {
    const now = await unlessMissing(hashOf(project, src));
    if (now === sha) return src;
    // Other content under the old name ends the search. Only when nothing lies there are the
    // project's recordings searched for the same hash, which finds a renamed file.
    return now ? undefined : (await speech.list(project)).find((medium) => medium.sha === sha)?.src;
  }

  async function whenSettled(project: Folder, src: ProjectPath): Promise<void> {
    const file = join(project, src);
    // Ends when two looks in a row agree and nobody is writing, or when the file is gone. The
    // first look never matches the empty `before`, so there is at least one wait: sizes 100, 250,
    // 250 end at the third look, after about 4 s.
    for (let before = ''; ;) {
      const facts = await stat(file).catch(() => undefined);
      const now = `${facts?.size}:${facts?.mtimeMs}`;
      if (!facts || (now === before && !(await isBeingWritten(file)))) return;
      before = now;
      // `ref: false` keeps this timer from holding the process open.
      await wait(settleLookMs, undefined, { ref: false });
    }
  }

  /** Words that came along with the recording, as a subtitle file or the app's own copy, cost nothing. */
  async function takeFromFile(
    project: Folder,
    { src, sha }: { src: ProjectPath; sha: string },
    paths: readonly ProjectPath[],
  ): Promise<boolean> {
    const files = wordsFilesOf(src, paths);
    // The app wrote or took what lies beside a file that had other words before: those of another content.
    if (!files.length || (await store.hasKnown(project, src))) return false;
    for (const file of files) {
      const words = parseWordsFile(file, (await readInside(project, file)).toString('utf8'));
      // A file that names its `audio` serves that recording only. Without this, `talk.wav` would
      // take the copy that belongs to `talk.mp4`.
      if (!words || (words.audio && words.audio !== src)) continue;
      await writeFromFile(project, src, sha, words);
      return true;
    }
    return false;
  }

  async function writeFromFile(
    project: Folder,
    src: ProjectPath,
    sha: string,
    { audio: _audio, ...words }: HeardSpeech & { audio?: string },
  ): Promise<void> {
    // Comes first, so that a job under way for the same content cannot finish and save over these
    // words.
    await queue.stop((at, content) => at === project && content === sha);
    // Words that are damaged can only be replaced.
    const found = await store.read(project, sha);
    // For a record from a newer version `readable` throws, which ends this before anything is
    // written.
    const before = found === 'damaged' ? null : await store.readable(project, sha);
    const record = generated(src, sha, words);
    if (before) await rewrites.replace(project, before, record);
    else await store.write(project, record);
    tell({ project, sha });
  }

  /** Files that have come into the film: one with words gives them to its recording, also in place of others. */
  async function takeWords(project: Folder, files: readonly ProjectPath[]): Promise<void> {
    for (const file of files.filter(isWordsFile)) {
      const words = parseWordsFile(file, (await readInside(project, file)).toString('utf8'));
      if (!words) continue;
      // Without a hash there is no record to look up, so such media cannot receive words.
      const media = (await speech.list(project)).filter((medium) => medium.sha !== null);
      const known = await Promise.all(media.map(({ sha }) => store.read(project, sha)));
      // Damaged and newer records count as words here too, since `read` answers null only where
      // there is none. `known` has the order of `media`, so `at` pairs them.
      const recordings = media.map(({ src }, at) => ({ src, hasWords: known[at] !== null }));
      const src = recordingOf(file, recordings);
      const medium = media.find((one) => one.src === src);
      if (medium)
        await writeFromFile(project, medium.src, medium.sha, words).catch((failure: unknown) =>
          noteError(failure, 'takeWords'),
        );
    }
  }

  /** The copy beside a recording follows its name. */
  async function followName(project: Folder, src: ProjectPath, record: TranscriptRecord): Promise<void> {
    try {
      // If the old name still exists, this file is a second copy with the same content, and the
      // record stays with the first.
      if (record.src === src || (await unlessMissing(stat(join(project, record.src))))) return;
      await store.write(project, { ...record, src });
      // Empty words take away the copy under the old name. It goes last, after the new one has
      // been written.
      await saveSidecar(project, record.src, { words: [] });
    } catch (failure) {
      noteError(failure, 'followName');
    }
  }

  async function scanOnce(project: Folder): Promise<void> {
    const [media, paths] = [await speech.list(project), await listReadablePaths(project)];
    const refused = await refusals.read(project);
    const isWanted = await isAutomatic(project);
    for (const medium of media) {
      if (medium.sha === null) continue;
      const record = await store.read(project, medium.sha);
      if (record && typeof record === 'object') await followName(project, medium.src, record);
      // A record that cannot be read also counts as one: the scan neither replaces it nor pays for
      // new words.
      if (record || (await takeFromFile(project, medium, paths))) continue;
      // The conditions go on to the music test last, so it runs only for recordings that would
      // otherwise be queued.
      if (await speech.nothingToHear(project, medium)) tell({ project, sha: medium.sha });
      else if (isWanted && !(medium.sha in refused) && !(await speech.soundsLikeMusic(project, medium)))
        queue.add({ project, ...medium });
    }
  }

  /** One scan of a project at a time: who asks meanwhile gets another one after it. */
  function scan(project: Folder): Promise<void> {
    // The `catch` keeps one failed scan from blocking those chained after it, and callers never
    // see it reject. The entry is removed only by the scan that is still the last: after two calls
    // in a row the first must leave the entry of the second.
    const scanning = (scans.get(project) ?? Promise.resolve())
      .then(() => scanOnce(project))
      .catch((failure: unknown) => noteError(failure, 'scanTranscripts'))
      .finally(() => scans.get(project) === scanning && scans.delete(project));
    scans.set(project, scanning);
    return scanning;
  }

  /** Asks for the words of a recording: they are there or on their way, or the answer says why not. */
  async function readOnce(project: Folder, src: ProjectPath, choice?: TranscriptChoice): Promise<Queued> {
    await insideProject(project, src);
    if (!canSpeak(src)) return { kind: 'unavailable', reason: "This file isn't a video or audio file." };
    const medium = { project, src, sha: await hashOf(project, src) };
    if (await store.readable(project, medium.sha)) return { kind: 'queued' };
    if (await takeFromFile(project, medium, await listReadablePaths(project))) return { kind: 'queued' };
    const job = queue.jobOf(medium);
    // The job is on its way already, so no second one is paid for. Marking it as asked lets `run`
    // go on even if the project's automatic setting is off.
    if (job?.state === 'queued' || job?.state === 'running') job.asked = true;
    else {
      // A request lifts an earlier refusal, and a job that has ended is forgotten so that a new
      // one can take its place.
      await refusals.remove(project, medium.sha);
      if (job) queue.forget(medium);
      queue.add({ ...medium, ...(choice && { choice }) }, { asked: true });
    }
    return { kind: 'queued' };
  }

  return {
    scan,
    wordsOf: async (project: Folder, src: ProjectPath) => store.readable(project, await hashOf(project, src)),
    readOnce,
    rewrites,
    jobOf: queue.jobOf,
    stop: queue.stop,
    tell,
    takeWords,
    followName,
    /** Makes words anew that are still the `expected` ones then. */
    async redo(order: Order): Promise<void> {
      // The order needs its `expected` revision: without it `run` would find words and stop.
      await refusals.remove(order.project, order.sha);
      queue.forget(order);
      queue.add(order, { asked: true });
    },

    /** Words that somebody needs now, in the given language or the project's. Fails with the sentence of whoever refused. */
    async transcribe(
      project: Folder,
      src: ProjectPath,
      { choice, signal }: { choice?: TranscriptChoice; signal: AbortSignal },
    ): Promise<TranscriptRecord | TranscriptFailure> {
      const sha = await hashOf(project, src);
      let look = () => {};
      const hear = (told: string) => told === sha && look();
      // Registered before the request, so that a change during `readOnce` is heard.
      hearers.add(hear);
      try {
        const asked = await readOnce(project, src, choice);
        if (asked.kind === 'unavailable') return { code: 'failed', reason: asked.reason };
        for (;;) {
          // Made before the state is read. A change that arrives during the reading settles this
          // promise already, and the wait below returns at once instead of missing it.
          const next = new Promise<void>((settle) => (look = settle));
          const record = await store.readable(project, sha);
          if (record) return record;
          const job = queue.jobOf({ project, sha });
          // No words and no job that could still bring them: the loop ends here instead of waiting
          // for a change that may not come.
          if (!job || job.failure) return job?.failure ?? fileChanged;
          await untilAborted(next, signal);
        }
      } finally {
        hearers.delete(hear);
      }
    },
  };
}

export type Transcripts = ReturnType<typeof createTranscripts>;

async function untilAborted(work: Promise<void>, signal: AbortSignal): Promise<void> {
  // A signal that was aborted earlier fires no event any more, so it has to be checked first.
  signal.throwIfAborted();
  let leave = () => {};
  const ended = new Promise<never>((_, fail) => (leave = () => fail(signal.reason as Error)));
  signal.addEventListener('abort', leave, { once: true });
  // `transcribe` comes here again for every change it waits for, with the same signal, so the
  // listener is taken off each time and they do not pile up.
  await Promise.race([work, ended]).finally(() => signal.removeEventListener('abort', leave));
}

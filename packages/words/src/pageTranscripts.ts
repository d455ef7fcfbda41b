/*
 * Tells a page how the words of each recording stand, and starts or takes back their remaking.
 * Records and jobs are found by content hash, not path, so two files of one content share both. A
 * row joins the stored record with the job for the same hash. Refusals come back as values with a
 * reason, while what the store or the hashing throws reaches the caller.
 */
import { createSlots } from '@vantora/studio-contracts/slots.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type {
  PageWords,
  Queued,
  TranscriptChoice,
  TranscriptOptions,
  TranscriptRow,
} from '@vantora/studio-contracts/words/transcriptList.ts';
import { readSpeakerHints } from './edits/speakerHints.ts';
import { spokenLanguages } from './languages.data.ts';
import type { SpeechMedium } from './speechMedia.ts';
import { provenanceOf, revisionOf } from './transcriptRecord.ts';
import { choiceFrom, choiceOf, unreadableWords } from './transcriptStore.ts';
import type { TranscriptParts, Transcripts } from './transcripts.ts';

const rowsAtOnce = 8;
const waitFirst = 'Wait for the current project changes to finish, then try again.';
const unavailable = (reason: string) => ({ kind: 'unavailable' as const, reason });

interface PageParts extends Pick<TranscriptParts, 'store' | 'speech' | 'hashOf' | 'isHeld'> {
  transcripts: Transcripts;
  /** Whether the person lets recordings be written down by themselves. */
  isOn: () => Promise<boolean>;
}

/** The project's words as its pages see them, and what they can ask for. */
export function createPageTranscripts({ hashOf, isHeld, isOn, speech, store, transcripts }: PageParts) {
  const inSlot = createSlots(rowsAtOnce);
  const { jobOf, rewrites } = transcripts;

  async function rowOf(
    project: Folder,
    src: ProjectPath,
    sha: string,
    all: ReadonlySet<string>,
  ): Promise<TranscriptRow> {
    const record = await store.read(project, sha);
    // A string says why a record cannot be read, while null means there is none. This return comes
    // before the job is looked up, so such a row does not show one.
    if (typeof record === 'string')
      return { src, sha, state: 'unavailable', unreadable: record, reason: unreadableWords[record] };
    // The record names a file that is no longer listed, so its content now goes by this name. If
    // the old name is still listed, this is a second copy and the record stays as it is. The row
    // does not wait for it.
    if (record && !all.has(record.src)) void transcripts.followName(project, src, record);
    const { language, detectedLanguage, speakerNote } = record ?? {};
    const rewrittenWith = record ? await rewrites.with(project, record) : undefined;
    const row = {
      src,
      sha,
      ...(language && { language }),
      ...(detectedLanguage && { detectedLanguage }),
      ...(speakerNote && { speakerNote }),
      readable: record !== null,
      provenance: provenanceOf(record),
      ...(rewrittenWith && { rewrittenWith }),
    };
    // A job goes before the record: while words are remade, the row shows "queued" or "running"
    // but stays readable, since the old words are still there.
    const job = jobOf({ project, sha });
    if (job) {
      const { code, reason, cause } = job.failure ?? {};
      const failure = { ...(code && { code }), ...(reason && { reason }), ...(cause && { cause }) };
      return { ...row, state: job.state, ...(job.progress && { progress: job.progress }), ...failure };
    }
    // A record without words is a finished result, not a missing one: "ready" with silent set.
    if (record) return { ...row, state: 'ready', ...(!record.words.length && { silent: true }) };
    const nothing = await speech.nothingToHear(project, { src, sha });
    return nothing ? { ...row, state: 'unavailable', ...nothing } : { ...row, state: 'none' };
  }

  /** Has the words made anew, while the old ones stay. */
  async function redo(project: Folder, src: ProjectPath, asked: TranscriptChoice): Promise<Queued> {
    if (!(await isOn())) return unavailable('Turn on transcription in Settings first.');
    if (isHeld(project)) return unavailable(waitFirst);
    const sha = await hashOf(project, src);
    // Only "newer" refuses here. A record that is unreadable for another reason does not stop the
    // remaking.
    if ((await store.read(project, sha)) === 'newer') return unavailable(unreadableWords.newer);
    const nothing = await speech.nothingToHear(project, { src, sha });
    if (nothing) return unavailable(nothing.reason);
    // Awaited before the record is read, so that the revision expected below is taken after the
    // stop and not while an earlier job could still write.
    await transcripts.stop((at, content) => at === project && content === sha);
    const record = await store.readable(project, sha);
    // What was asked for wins, then what the present words were made with, then the project's
    // choice. The result is stored as the project's choice, which readAgain relies on.
    const choice = choiceFrom(asked) ?? (record ? choiceOf(record) : await store.readChoice(project));
    await store.writeChoice(project, choice);
    // The revision lets the job notice that the old words were edited while the new ones were
    // being made.
    await transcripts.redo({ project, src, sha, choice, expected: revisionOf(record) });
    return { kind: 'queued' };
  }

  return {
    async list(project: Folder): Promise<TranscriptRow[]> {
      const media = await speech.list(project);
      const all = new Set(media.map(({ src }) => src));
      const row = async ({ src, ...medium }: SpeechMedium): Promise<TranscriptRow> =>
        medium.sha === null ? { src, ...medium, state: 'unavailable' } : rowOf(project, src, medium.sha, all);
      // Promise.all keeps the order of the media, whichever row is done first. One row that
      // rejects fails the whole list.
      return Promise.all(media.map((medium) => inSlot(() => row(medium))));
    },

    async words(project: Folder, src: ProjectPath): Promise<PageWords | null> {
      const record = await store.readable(project, await hashOf(project, src));
      if (!record) return null;
      const { detectedLanguage, words } = record;
      // Hints are kept by path and words by content, so a copy under another name shares the words
      // but not the hints.
      const speakerHints = (await readSpeakerHints(project))[src];
      return {
        words,
        ...(detectedLanguage && { detectedLanguage }),
        ...(speakerHints && { speakerHints }),
      };
    },

    async options(project: Folder, src: ProjectPath): Promise<TranscriptOptions> {
      const record = await store.read(project, await hashOf(project, src));
      // An unreadable record (a string) and a missing one (null) both fall through to the
      // project's choice.
      const own = record && typeof record === 'object' ? choiceOf(record) : undefined;
      return { choice: own ?? (await store.readChoice(project)), languages: spokenLanguages() };
    },

    redo,

    /** From where it is told how a recording stands: its words, or once more the new ones that could not be made. */
    async readAgain(project: Folder, src: ProjectPath): Promise<Queued> {
      const sha = await hashOf(project, src);
      // Only a failed job with older words still readable goes through redo, which keeps those
      // words. Without a failure or without words, readOnce is enough.
      const hasFailed = jobOf({ project, sha })?.failure !== undefined;
      if (!hasFailed || !(await store.readable(project, sha))) return transcripts.readOnce(project, src);
      // redo stored its choice before it queued the job, so this repeats the failed attempt's
      // choice unless the project's has changed since.
      return redo(project, src, await store.readChoice(project));
    },

    async undoRewrite(project: Folder, src: ProjectPath): Promise<{ kind: 'done' } | ReturnType<typeof unavailable>> {
      const sha = await hashOf(project, src);
      // No job gives an empty string, which is not in the list. A job that ended as "unavailable"
      // does not block the undo either.
      const isRunning = ['queued', 'running'].includes(jobOf({ project, sha })?.state ?? '');
      if (isRunning || isHeld(project)) return unavailable(waitFirst);
      const record = await store.readable(project, sha);
      // undo answers false when no older words are kept, when they cannot be parsed, or when the
      // present revision is not the one the rewrite left.
      if (!record || !(await rewrites.undo(project, record)))
        return unavailable('The script changed since it was rewritten, so there is nothing to undo.');
      transcripts.tell({ project, sha });
      return { kind: 'done' };
    },
  };
}

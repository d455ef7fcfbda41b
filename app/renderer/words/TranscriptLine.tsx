/*
 * Turns the transcript rows of a film into short status lines, each with the buttons that can
 * help. `TranscriptLines` groups the rows, leaves recordings without speech to one common line,
 * and gives each other unfinished group a `TranscriptLine`. That one picks a sentence and the
 * actions from the row's state and cause, and tries again by itself when the connection returns. A
 * recording that was rewritten while the panel watched gets a line with an undo instead.
 */
import { chooseFiles } from '@vantora/kit/controls/chooseFiles.ts';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { TranscriptCause, TranscriptRow } from '@vantora/studio-contracts/words/transcriptList.ts';
import { useEffect, useEffectEvent, useRef, useState, useSyncExternalStore, type ReactNode } from 'react';
import { openKeyAsk } from '../frame/keyAsk.ts';
import { importFiles } from '../studio/saves/importFiles.ts';
import { failureSentence } from '../frame/reports.ts';
import { canUpdate, startAppUpdate } from '../updates/updateStore.ts';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';

const addKey = 'Add API key';
const addWords = 'Add a file with the words';
const updateApp = 'Update';
/** They change nothing of the film. */
const ofTheApp = [addKey, updateApp];
const offline = 'Couldn’t transcribe: you’re offline. It starts again when you’re back online.';

const nameOf = (path: ProjectPath) => path.split('/').at(-1)!;
const isWorking = ({ state }: TranscriptRow) => state === 'queued' || state === 'running';
const isWordless = ({ code }: Pick<TranscriptRow, 'code'>) => code === 'no-sound' || code === 'no-words';
/** The file itself is at fault: another one may be better. */
const ofTheFile: readonly (TranscriptCause | undefined)[] = [
  'length',
  'invalid_data',
  'encode',
  'too_long',
  'bad_audio',
];

/** Without a connection these say nothing of the recording. */
const ofTheService: readonly (TranscriptCause | undefined)[] = ['key', 'limit', 'offline', 'vendor'];

/** What stands in the way of all recordings alike is said once. */
function alike(rows: readonly TranscriptRow[]): TranscriptRow[][] {
  // Rows that fail for the same service cause and reason share a key and become one line; two
  // failures by 'encode' keep their own paths as keys and stay apart. A Map keeps the order of
  // insertion, so a group stands where its first row stood.
  const groups = new Map<string, TranscriptRow[]>();
  for (const row of rows) {
    const key = isFailed(row) && ofTheService.includes(row.cause) ? `${row.cause} ${row.reason}` : row.src;
    groups.set(key, [...(groups.get(key) ?? []), row]);
  }
  return [...groups.values()];
}

/**
 * Unreadable transcripts, recordings without words and files still being saved are also
 * 'unavailable', but don't count as failed: they have sentences of their own and are never merged
 * by cause.
 */
const isFailed = ({ cause, code, state, unreadable }: TranscriptRow) =>
  state === 'unavailable' && !unreadable && !isWordless({ code }) && cause !== 'writing';

function followNet(tell: () => void): () => void {
  for (const change of ['online', 'offline']) window.addEventListener(change, tell);
  return () => {
    for (const change of ['online', 'offline']) window.removeEventListener(change, tell);
  };
}

/** How far the film's recordings are from being written down, and what is in the way. */
export function TranscriptLines({ project, rows }: { project: Folder; rows: readonly TranscriptRow[] }) {
  // Recordings seen at work while they already had readable words. A row that is 'ready' no longer
  // tells that, so it has to be remembered here.
  const [rewriting, setRewriting] = useState<readonly ProjectPath[]>([]);
  const fresh = rows.filter((row) => isWorking(row) && row.readable && !rewriting.includes(row.src));
  // Setting state while rendering makes React render again at once. It ends there, because the
  // paths just added no longer pass the filter for `fresh`.
  if (fresh.length > 0) setRewriting([...rewriting, ...fresh.map(({ src }) => src)]);
  const silent = rows.filter(isWordless);
  const failed = rows.filter(isFailed).length;
  return (
    // A film of many recordings would push its words out of sight.
    <div className="max-h-40 flex-none overflow-y-auto">
      {failed > 1 && <Line>{failed} clips couldn’t be transcribed</Line>}
      {alike(rows).map(([row, ...others]) => {
        if (!row) return null;
        if (row.state !== 'ready')
          return (
            !isWordless(row) && (
              <TranscriptLine key={row.src} project={project} row={row} others={others.map(({ src }) => src)} />
            )
          );
        // Both are needed: a first transcription had no readable words to go back to, and a
        // rewrite from before the panel opened was not seen here.
        const isNew = rewriting.includes(row.src) && row.rewrittenWith !== undefined;
        return isNew && <Rewritten key={row.src} project={project} src={row.src} />;
      })}
      {silent.length > 0 && (
        <Line>
          {silent.length === 1 ? (
            <span className="min-w-0">
              {rows.length > 1 && <FileName src={silent[0]!.src} />} No speech in this clip.
            </span>
          ) : (
            `No speech in ${silent.length} clips.`
          )}
        </Line>
      )}
      {[...new Set(rows.flatMap(({ speakerNote }) => speakerNote ?? []))].map((note) => (
        <Line key={note}>{note}</Line>
      ))}
    </div>
  );
}

const Line = ({ children }: { children: ReactNode }) => (
  <p role="status" className="m-0 flex flex-none items-baseline gap-2 px-3.5 pb-2 text-tool text-ink-2">
    {children}
  </p>
);

const FileName = ({ src }: { src: ProjectPath }) => <b className="font-medium text-ink">{nameOf(src)}</b>;

interface TranscriptLineProps {
  project: Folder;
  row: TranscriptRow;
  /** Recordings of which the same is to be said. */
  others?: readonly ProjectPath[];
}

export function TranscriptLine({ project, row, others = [] }: TranscriptLineProps) {
  const { edits, id } = useFilm();
  // Null while the film may be edited, otherwise the text that the disabled buttons show as their
  // title.
  const refused = useFilmState((state) => state.locks.refused);
  const isOnline = useSyncExternalStore(followNet, () => navigator.onLine);
  const [refusal, setRefusal] = useState<string>();
  const { cause, reason, src, state, unreadable } = row;
  // Asks for all recordings of the group together. One refusal is enough to be shown, the first in
  // the order of the rows, while a call that throws is put into a sentence.
  async function ask() {
    setRefusal(undefined);
    try {
      const answers = await Promise.all([src, ...others].map((one) => desktop.transcripts.readOne(project, one)));
      const refused = answers.find((answer) => answer.kind === 'unavailable');
      if (refused) setRefusal(refused.reason);
    } catch (failure) {
      setRefusal(failureSentence(failure));
    }
  }
  async function bringWords() {
    setRefusal(undefined);
    try {
      // A single recording takes whatever file is chosen, since the file is renamed to match. For
      // a group the names must match already, as nothing else tells which words belong where.
      const files = await chooseFiles({ multiple: others.length > 0, accept: '.srt,.vtt,.json' });
      // By its name a file finds its recording.
      const named = others.length > 0 ? files : files.map((file) => new File([file], wordsNameFor(src, file.name)));
      const { note } = await importFiles(id, named);
      if (note) setRefusal(note);
    } catch (failure) {
      setRefusal(failureSentence(failure));
    }
  }
  // An effect event sees the latest `ask` without being a dependency, so a mere render doesn't run
  // the effect and send a request.
  const again = useEffectEvent(() => void ask());
  // A missing key or a limit can't be judged without a connection, so these too count as waiting
  // while offline.
  const waitsForNet = state === 'unavailable' && (cause === 'offline' || (!isOnline && ofTheService.includes(cause)));
  const hasWaited = useRef(false);
  useEffect(() => {
    // The ref still holds what was true at the previous run: offline and waiting. Coming online
    // therefore asks once, and the next line clears the ref; setting it before the check would
    // lose the retry.
    if (isOnline && hasWaited.current) again();
    hasWaited.current = !isOnline && waitsForNet;
  }, [isOnline, waitsForNet]);

  async function update() {
    setRefusal(undefined);
    // The answer of the update, or the sentence for its failure, replaces the line's usual text.
    // An undefined answer leaves that text as it is.
    setRefusal(await startAppUpdate().catch(failureSentence));
  }
  // The order of the cases matters. 'newer' is also a truthy `unreadable`, and further down it
  // would offer to choose another file instead of the update.
  function act(): [label: string, press: () => unknown] | undefined {
    if (unreadable === 'newer') return canUpdate() ? [updateApp, update] : undefined;
    if (cause === 'writing' || isWordless(row)) return undefined;
    // While the line waits for the connection, a key or limit problem falls through to 'Try now'.
    // Otherwise the transcription is asked for again once the key dialog calls `then`.
    if (!waitsForNet && (cause === 'key' || cause === 'limit'))
      return [addKey, () => openKeyAsk({ from: 'script', then: () => void ask() })];
    if (unreadable || ofTheFile.includes(cause))
      return [
        'Choose another file',
        async () => {
          // An empty choice adds nothing to the film.
          const files = await chooseFiles({ multiple: true, accept: unreadable ? '' : 'video/*,audio/*' });
          if (files.length > 0) await edits.onFileDrop(files);
        },
      ];
    return [state === 'none' ? 'Transcribe' : 'Try now', () => ask()];
  }
  const action = isWorking(row) ? undefined : act();
  // Bringing one's own words is offered only beside the key, as the way that does without it.
  const offers = action?.[0] === addKey ? [[addWords, bringWords] as const, action] : action ? [action] : [];
  // The refusal of the last press goes before all other texts, then the offline sentence. A group
  // shows the reason its rows share and no file name; a single row has its own sentence.
  return (
    <Line>
      {isWorking(row) && <LiveDiamond />}
      <span className="min-w-0">
        {others.length === 0 && <FileName src={src} />}{' '}
        {refusal ?? (waitsForNet ? offline : others.length > 0 ? reason : wordsFor(row)) ?? reason}{' '}
        {offers.map(([label, press]) => (
          <TextButton
            key={label}
            className="mr-3"
            disabled={refused !== null && !ofTheApp.includes(label)}
            title={refused ?? undefined}
            onClick={() => void press()}
          >
            {label}
          </TextButton>
        ))}
      </span>
    </Line>
  );
}

/**
 * For "talks/a.mp4" and "notes.srt" this gives "a.srt": the recording's name without its ending,
 * then the ending of the chosen file. A file without an ending adds none.
 */
const wordsNameFor = (recording: ProjectPath, file: string) =>
  nameOf(recording).replace(/\.[^.]*$/, '') + (/\.[^.]*$/.exec(file)?.[0] ?? '');

function wordsFor({
  cause,
  code,
  progress,
  readable,
  reason = '',
  state,
  unreadable,
}: TranscriptRow): string | undefined {
  if (state === 'queued') return 'Waiting to write the script';
  if (state === 'running' && progress?.phase === 'download') {
    // With 30 of 40 bytes received this adds " 75%". A total that is missing or 0 leaves the
    // percentage out, so there is no division by zero.
    const { receivedBytes, totalBytes } = progress;
    return `Preparing to write the script${totalBytes ? ` ${Math.floor((receivedBytes / totalBytes) * 100)}%` : ''}`;
  }
  if (state === 'running')
    return readable ? 'Rewriting the script · your words stay until it’s done' : 'Writing the script';
  if (state === 'none') return 'Not transcribed yet.';
  // Starts in lower case because it goes on from the file name in front of it.
  if (unreadable === 'newer') return 'saved by a newer version of Vantora. Update to open it.';
  if (unreadable || isWordless({ code })) return reason;
  if (cause === 'writing') return 'Still being saved.';
  // The trim removes the space that an empty reason would leave.
  return `Couldn’t transcribe. ${reason}`.trim();
}

/** The words from before can be had back, here for as long as the panel is open, and later in the menu of languages. */
function Rewritten({ project, src }: { project: Folder; src: ProjectPath }) {
  const refused = useFilmState((state) => state.locks.refused);
  const [undo, setUndo] = useState<{ at: 'offered' | 'done'; why?: string }>({ at: 'offered' });
  async function bringBack() {
    // Set before the call, so the button is gone at once and can't be pressed twice.
    setUndo({ at: 'done' });
    const failed = { reason: 'Could not bring the old words back.' };
    // A call that throws is given the shape of a refusal, so the one check for `reason` below
    // covers both and offers the button again.
    const answer = await desktop.transcripts
      .undoRewrite(project, src)
      .catch(() => ({ kind: 'unavailable', ...failed }));
    if ('reason' in answer) setUndo({ at: 'offered', why: answer.reason });
  }
  return (
    <Line>
      <span className="min-w-0">
        <FileName src={src} /> {undo.why ?? 'Script rewritten'}{' '}
        {undo.at === 'offered' && (
          <TextButton disabled={refused !== null} title={refused ?? undefined} onClick={() => void bringBack()}>
            Undo
          </TextButton>
        )}
      </span>
    </Line>
  );
}

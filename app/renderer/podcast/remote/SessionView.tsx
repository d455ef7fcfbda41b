/*
 * Follows an import while downloads arrive. Before the handoff knows of a podcast it shows two
 * steps, raw video and raw audio, ticked from recent events; afterwards it lists the speakers with
 * what each has. Waiting can be stopped and resumed through the handoff's act. The button at the
 * end of the speaker list finishes the handoff, closes this view, opens the episode column and
 * starts the edit with the folder that came back.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import type { TrackKind } from '@vantora/studio-contracts/podcast/trackHandoff.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { isInBrowser } from '../../account/signInFor.ts';
import { useSideColumn } from '../../studio/layout/sideColumn.ts';
import { startPodcast } from '../act/startPodcast.ts';
import { newestLine } from './handoffWords.ts';
import type { Handoff } from './useTrackHandoff.ts';

interface SessionViewProps {
  handoff: Handoff;
  project: Folder;
  /** Downloads are waited for. */
  isHere: boolean;
  onClose: () => void;
}

/**
 * The open circle stands for what has not arrived yet.
 */
const mark = (has: boolean) => (has ? '✓' : '○');

/** While downloads come in: what is there, and what is still to be made. */
export function SessionView({ handoff, isHere, onClose, project }: SessionViewProps) {
  const { act, showSession, status } = handoff;
  // Takes the first recent event as the newest; with none, the line about it is left out.
  const [newest] = status.recent;
  return (
    <>
      {status.podcast ? (
        <Speakers handoff={handoff} project={project} onClose={onClose} />
      ) : (
        <DownloadsToMake handoff={handoff} project={project} />
      )}
      {newest && <p className="mt-3 wrap-anywhere text-ink-2">{newestLine(newest)}</p>}
      <div className="mt-3 flex items-center gap-3.5">
        <span role="status" className="mr-auto text-ink-3">
          {isHere ? 'Waiting for downloads…' : 'Paused'}
        </span>
        {status.podcast && !isInBrowser() && <TextButton onClick={showSession}>Show folder</TextButton>}
        {isHere ? (
          <TextButton onClick={() => act('stop')}>Stop</TextButton>
        ) : (
          <TextButton onClick={() => act('resume')}>Keep downloading</TextButton>
        )}
      </div>
    </>
  );
}

function Speakers({ handoff, onClose, project }: Omit<SessionViewProps, 'isHere'>) {
  // No session means an empty list, and the start button stays blocked. One speaker's video is
  // enough to free it; missing audio does not hold it back.
  const speakers = handoff.status.session?.speakers ?? [];
  const [busy, setBusy] = useState(false);
  async function begin() {
    setBusy(true);
    // Awaited, because the edit needs the folder that finish answers with. Without one, the view
    // stays open and the button can be pressed again.
    const made = await handoff.finish();
    setBusy(false);
    if (!made) return;
    onClose();
    // The column opens before the edit starts, since that is where a failure is told. The start is
    // not awaited for the same reason.
    useSideColumn.setState({ open: 'episode' });
    // What goes wrong stands in the column.
    void startPodcast(project, made.folder).catch(() => undefined);
  }
  return (
    <>
      <p className="mt-1 text-ink-2">Download each speaker’s raw video and raw audio on Zozirirud.</p>
      <ul aria-label="Podcast speakers" className="mt-2 empty:hidden">
        {speakers.map(({ audio, name, video }) => (
          <li key={name} className="flex min-h-row items-center gap-3">
            <span className="min-w-0 flex-1 truncate font-strong">{name}</span>
            <span className="flex-none text-ink-2">
              {mark(video)} video · {mark(audio)} audio
            </span>
          </li>
        ))}
      </ul>
      <Button
        kind="go"
        className="mt-3 w-full"
        busy={busy}
        blocked={speakers.some(({ video }) => video) ? null : 'No speaker’s raw video has arrived yet.'}
        onClick={() => void begin()}
      >
        Done. Start the podcast edit
      </Button>
    </>
  );
}

function DownloadsToMake({ handoff: { status }, project }: Pick<SessionViewProps, 'handoff' | 'project'>) {
  // The last part of the project's path, split at either kind of slash: "/films/Talk/" gives
  // "Talk/". findLast skips the empty piece after a trailing slash.
  const place = `${project.split(/[\\/]/).findLast(Boolean)}/`;
  // Ticks a step when a recent event moved a track of that kind into this project. The slash at
  // the end of place matters: without it, a file in "Talk 2/" would count for "Talk".
  const has = (kind: TrackKind) =>
    mark(status.recent.some((event) => event.type === 'moved' && event.kind === kind && event.to.startsWith(place)));
  return (
    <ol aria-label="Downloads to make" className="mt-2 flex flex-col gap-1.5">
      <li>
        <span className="inline-block w-4">{has('video')}</span> Download a track’s{' '}
        <b className="font-strong">Raw video</b>
      </li>
      <li>
        <span className="inline-block w-4">{has('audio')}</span> Download the same track’s{' '}
        <b className="font-strong">Raw audio</b>
      </li>
    </ol>
  );
}

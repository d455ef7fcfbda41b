/*
 * Shows the newest finished film with a player, its facts and the actions on it, and exports the
 * name link for use elsewhere. The record's `gone` and `silent` marks decide between the player
 * and a sentence that says why there is none. Play and pause go to the video element, whose events
 * then set the button. When playback fails, the player gives way to the sentence and the list of
 * finished films is read again, so that a moved file can be told from a format that does not play.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { FinishedExport } from '@vantora/studio-contracts/exports/exportRecords.ts';
import { useRef, useState } from 'react';
import { systemWords } from '../frame/platform.ts';
import { useShareOffer } from '../frame/project/shareOffer.ts';
import { relativeTime } from '../frame/relativeTime.ts';
import { hasFileManager, openVideo, pictureAddress, showFolder, showVideo, videoAddress } from './exportFiles.ts';
import { dismissExport, loweredWords, readFinished } from './projectExports.ts';

interface FinishedVideoProps {
  project: RecentProject;
  made: FinishedExport;
  /** The film has not changed since. */
  isCurrent: boolean;
}

/** The newest film, to be looked at where it was made. */
export function FinishedVideo({ project, made, isCurrent }: FinishedVideoProps) {
  const video = useRef<HTMLVideoElement>(null);
  // Stands in until the metadata brings the real size, so the box has a height from the start. A
  // height of 0 leaves it as it is, since "0 / 0" would be no usable ratio.
  const [shape, setShape] = useState('16 / 9');
  // Set only by the element's own play and pause events, so the button is right also when the
  // video stops by itself.
  const [playing, setPlaying] = useState(false);
  // Holds the filename and not a plain flag: when a newer film takes this place, the names differ
  // and its player is tried without any reset.
  const [failedFor, setFailedFor] = useState<string>();
  // May be empty, and then there is no Share button. The button also needs a film that is current
  // and there.
  const share = useShareOffer(project.path);
  const { audioLoweredDb, createdAt, filename, gone, id, savedAs, savedIn, silent, size } = made;
  // Gone means missing from its folder, silent that the folder itself does not answer. Either one
  // takes away the player, the size, and the buttons for sharing and showing.
  const isThere = !gone && !silent;
  // Reads well inside the sentence for a gone film: "saved to your Downloads folder", or else the
  // folder's name as it stands.
  const place = savedIn === 'Downloads' ? 'your Downloads folder' : savedIn;

  function toggle() {
    // Only asks the element to pause; `playing` changes when its event arrives.
    if (playing) video.current?.pause();
    // A press that follows at once calls it off, which is no failure.
    else void video.current?.play().catch((failure: Error) => failure.name !== 'AbortError' && fail());
  }
  /** It may have been moved since the list was read. */
  function fail() {
    // The player goes at once, before the new read ends. Until then the sentence is that the
    // format does not play here; if the read marks the film gone, the sentence changes to that.
    setFailedFor(filename);
    void readFinished(project.path);
  }

  // The video is keyed by filename, so another film gets a fresh element instead of one that still
  // carries the old state. Silent is tested before gone, because a drive that does not answer is
  // the more useful thing to say. Lowered audio is compared with undefined, so a value of 0 would
  // still be shown.
  return (
    <article className="pt-1 pb-2">
      {isThere && failedFor !== filename ? (
        <div
          className="relative mx-auto max-h-[clamp(96px,100vh-590px,220px)] max-w-full overflow-hidden rounded-clip bg-stage"
          style={{ aspectRatio: shape }}
        >
          <video
            key={filename}
            ref={video}
            src={videoAddress(project, made)}
            poster={pictureAddress(project, 640)}
            preload="metadata"
            playsInline
            aria-label={`Preview of ${savedAs}`}
            onLoadedMetadata={({ currentTarget: { videoHeight, videoWidth } }) =>
              videoHeight && setShape(`${videoWidth} / ${videoHeight}`)
            }
            onError={fail}
            onPlay={() => setPlaying(true)}
            onPause={() => setPlaying(false)}
            className="size-full object-contain"
          />
          <button
            type="button"
            aria-label={playing ? 'Pause' : 'Play'}
            onClick={toggle}
            className="absolute inset-0 grid place-items-center"
          >
            {!playing && (
              <span
                data-chrome="night"
                className="grid size-home place-items-center rounded-full bg-scrim-film text-ink"
              >
                <Icon name="play" size={17} />
              </span>
            )}
          </button>
        </div>
      ) : (
        <p className="text-ink-2">
          {silent
            ? `${savedIn} does not answer. Check that its drive is connected.`
            : gone
              ? `This video was saved to ${place}, but it isn't there anymore, so it can't preview here. If you moved it, open it from where you put it.`
              : 'This format does not play here. Open it in your video player.'}
        </p>
      )}
      {gone && hasFileManager() && (
        <Button kind="line" size="tool" className="mt-2" onClick={() => showFolder(project, made)}>
          {savedIn === 'Downloads' ? 'Show Downloads folder' : 'Show folder'}
        </Button>
      )}
      <div className="mt-2 flex items-center gap-1">
        <span className="min-w-0 flex-1">
          <FilmName project={project} made={made} />
          <span className="figures flex items-center gap-1 text-ink-3">
            {isCurrent && isThere && <Icon name="check" size={13} />}
            <span className="truncate">
              {isCurrent && isThere ? 'Export ready' : `Last export ${relativeTime(createdAt)}`}
              {isThere && ` · ${fileSize(size)}`}
            </span>
          </span>
          {audioLoweredDb !== undefined && (
            <span data-audio-lowered className="figures block text-ink-3">
              Mix {loweredWords(audioLoweredDb)}
            </span>
          )}
        </span>
        {share && isCurrent && isThere && (
          <IconButton label="Share" size="tool" onClick={() => share('export')}>
            <Icon name="share" size={14} />
          </IconButton>
        )}
        {hasFileManager() && isThere && (
          <IconButton label={systemWords.show} size="tool" onClick={() => showVideo(project, made)}>
            <Icon name="folder" size={14} />
          </IconButton>
        )}
        <IconButton label={`Dismiss ${savedAs}`} size="tool" onClick={() => void dismissExport(project.path, id)}>
          <Icon name="close" size={14} />
        </IconButton>
      </div>
    </article>
  );
}

/** The name opens the film: in the person's player, or from a browser tab as a download. */
export function FilmName({
  project,
  made,
  label = made.savedAs,
}: Omit<FinishedVideoProps, 'isCurrent'> & { label?: string }) {
  // Shared by the plain name, the button and the link, so the name looks the same in all three.
  const look = 'block max-w-full truncate rounded-clip text-left font-strong';
  // `label` may be another text than the saved name; the tooltip and the spoken name still use
  // `savedAs`.
  const { gone, savedAs, silent } = made;
  // With no file manager the name would be a download link, which has nothing to fetch once the
  // film is gone, so it becomes plain text. With one, a gone film keeps its button. A silent one
  // is plain text in both cases.
  if (silent || (gone && !hasFileManager())) return <b className={look}>{label}</b>;
  // The button passes the film to `openVideo`; the link uses the address the preview plays from
  // and downloads it under the saved name.
  return hasFileManager() ? (
    <button
      type="button"
      title={savedAs}
      aria-label={`Open ${savedAs}`}
      onClick={() => openVideo(project, made)}
      className={`${look} hover:underline`}
    >
      {label}
    </button>
  ) : (
    <a
      href={videoAddress(project, made)}
      download={savedAs}
      title={savedAs}
      aria-label={`Download ${savedAs}`}
      className={`${look} hover:underline`}
    >
      {label}
    </a>
  );
}

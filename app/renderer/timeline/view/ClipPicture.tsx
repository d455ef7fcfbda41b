/*
 * Chooses and draws what is seen inside a clip. A sound gets its wave with beat and loudness
 * marks, a video a strip of its frames and, if it is heard, a thin wave below, an image its own
 * picture, and a scene without a source file frames taken from the film. Recordings are read in
 * the time of their source, scenes in the time of the film. The switch for thumbnails hides
 * everything but sounds.
 */
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useMemo } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';
import { pathOfFile } from '../../studio/frameToken.ts';
import { useTimelineDock } from '../../studio/layout/timelineDock.ts';
import { lookOfClip } from '../../studio/media/clipLook.ts';
import { useFileVersion } from '../../studio/media/fileVersions.ts';
import { isHeard, kindOf } from '../../studio/tracks/clipKind.ts';
import { BeatMarks } from './BeatMarks.tsx';
import { Filmstrip } from './Filmstrip.tsx';
import { SoundWave } from '../../media/SoundWave.tsx';
import { LoudMarks } from './SoundMarks.tsx';
import { sceneFrames, videoFrames } from './stripFrames.ts';

/** What a clip shows of its contents: frames, the picture itself, the wave of a sound. */
export function ClipPicture({ clip }: { clip: TimelineElement }) {
  const { id } = useFilm();
  const thumbnails = useTimelineDock((dock) => dock.thumbnails);
  const { tag, src, playbackStart: from = 0, playbackRate = 1, duration } = clip;
  const path = src && pathOfFile(src);
  // Length of the source that is used, not of the clip: 4 seconds on the timeline at double speed
  // cover 8 seconds of the recording. The wave needs both lengths, to fit one into the other.
  const seconds = duration * playbackRate;
  const wave = path && (
    <SoundWave projectId={id} path={path} from={from} seconds={seconds} automation={clip.automation} lasts={duration} />
  );
  // Comes before the check for thumbnails, so that waves stay when pictures are turned off.
  if (path && tag === 'audio') {
    return (
      <span
        className="absolute inset-x-0 inset-y-[3px] data-muted:opacity-40"
        data-muted={clip.volume === 0 ? '' : undefined}
      >
        {wave}
        <BeatMarks clip={clip} />
        <LoudMarks clip={clip} path={path} />
      </span>
    );
  }
  // Without a file there is only something to draw for the `video` kind, whose frames come from
  // the scene.
  if (!thumbnails || (!path && kindOf(clip) !== 'video')) return null;
  return (
    <span className="absolute inset-x-0 top-[15px] bottom-0 flex flex-col in-data-cast:top-0">
      <span className="min-h-0 flex-1">
        {!path && <SceneStrip clip={clip} />}
        {path && tag === 'video' && <VideoStrip path={path} from={from} seconds={seconds} />}
        {path && tag === 'img' && (
          <span className="block size-full bg-[auto_100%]" style={{ backgroundImage: `url("${CSS.escape(src)}")` }} />
        )}
      </span>
      {path && isHeard(clip) && (
        <span className="audible-video-wave block h-[11px] flex-none bg-clip-sound text-clip-sound-edge">{wave}</span>
      )}
    </span>
  );
}

function VideoStrip({ path, ...stretch }: { path: ProjectPath; from: number; seconds: number }) {
  const { id } = useFilm();
  const version = useFileVersion(path);
  // The version is part of the memo, so a file that is rewritten under the same path gets a new
  // frame source, while other renders keep the old one.
  const frameAt = useMemo(() => videoFrames(id, path, version), [id, path, version]);
  return <Filmstrip ofRecording frameAt={frameAt} {...stretch} />;
}

function SceneStrip({ clip }: { clip: TimelineElement }) {
  const film = useFilm();
  const look = lookOfClip(film.picture.pageKnown(), clip);
  // Rebuilt when the clip or its look changes; otherwise the strip keeps the same function.
  const frameAt = useMemo(() => sceneFrames(film, clip, look), [film, clip, look]);
  return <Filmstrip frameAt={frameAt} from={clip.start} seconds={clip.duration} />;
}

import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { pathOfFile } from '../../studio/frameToken.ts';
import { Filmstrip } from './Filmstrip.tsx';
import { SoundWave } from './SoundWave.tsx';

/** What a clip shows of its contents: frames of a recording, the picture itself, the wave of a sound. */
export function ClipPicture({ clip }: { clip: TimelineElement }) {
  const { id } = useFilm();
  const { tag, src, playbackStart = 0, playbackRate = 1, duration } = clip;
  const path = src && pathOfFile(src);
  if (!path) return null;
  const stretch = { from: playbackStart, seconds: duration * playbackRate };
  if (tag === 'audio') {
    return (
      <span className="absolute inset-x-0 inset-y-[3px]">
        <SoundWave projectId={id} path={path} {...stretch} />
      </span>
    );
  }
  return (
    <span className="absolute inset-x-0 top-[15px] bottom-0">
      {tag === 'video' ? (
        <Filmstrip src={src} path={path} {...stretch} />
      ) : (
        <span className="block size-full bg-[auto_100%]" style={{ backgroundImage: `url("${CSS.escape(src)}")` }} />
      )}
    </span>
  );
}

/*
 * Shows which video a moment was cut from, with its times and its place among the others, and a
 * button that opens the whole video at the moment's start; it draws nothing until useMomentHome
 * has found the moment in the library.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { openClip } from '../prompt/PillViewer.tsx';
import { useMomentHome } from './libraryVideos.ts';

/** The video that a moment was cut from. `onUse`: the person goes there. */
export function FromVideo({ moment, onUse }: { moment: string | undefined; onUse: () => void }) {
  const home = useMomentHome(moment);
  if (!home) return null;
  const { clip, id, moments, still, title } = home.video;
  // The index was counted over this same array, so it finds its moment.
  const { endMs, startMs } = moments[home.index]!;
  const time = (ms: number) => filmTime(ms / 1000, 0);
  return (
    <p data-from-video={id} className="figures mt-2 flex items-baseline gap-3 text-tool text-ink-3">
      <span className="min-w-0 truncate">
        From {title} · {time(startMs)} to {time(endMs)} · {home.index + 1} of {moments.length}
      </span>
      {clip && (
        <TextButton
          className="flex-none"
          onClick={() => {
            onUse();
            const details = `from ${time(startMs)}`;
            // The #t= part makes the player start at that second: startMs 12500 gives #t=12.5.
            openClip({
              key: `video:${id}`,
              name: title,
              details,
              clip: `${clip}#t=${startMs / 1000}`,
              still: still ?? undefined,
            });
          }}
        >
          Watch whole video
        </TextButton>
      )}
    </p>
  );
}

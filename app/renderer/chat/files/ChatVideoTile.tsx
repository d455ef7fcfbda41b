/*
 * Draws one video of the conversation as a still that plays on a press, and ties it to the
 * project's stage tabs. What the tabs hold decides whether the tile is marked and offers the
 * button that takes its clip out. A press, a drop and that button each change the tabs, and the
 * tile then follows from what `useStageTabs` gives back. `dragged` is shared by the tiles of this
 * module: set when a drag begins at one and cleared when it ends, so that another tile can judge
 * the drag while it is still in the air.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import { isMediaDrag, readMediaDragList, beginMediaDrag } from '../../frame/mediaDrag.ts';
import { useDropTarget } from '../../frame/useDropTarget.ts';
import { FindMissing } from '../../media/FindMissing.tsx';
import { changeTabs, openClip, useStageTabs } from '../../studio/tabs/stageTabs.ts';
import { addClipsToTabs, takeClipOut } from '../../studio/tabs/videoTabs.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { labelOf, type ChatFile } from '../../media/fileTypes.ts';
import { useVideoStill } from './useVideoStill.ts';

/** While a drag is under way its data cannot be read; this is the tile's own, if it began at one. */
let dragged: string | undefined;

/** A press plays it over the film, with Shift beside what plays there; dropped on another, both play in one tab. */
export function ChatVideoTile({ file }: { file: ChatFile }) {
  const { project } = useChatPlace();
  const { path } = file;
  const clip = { path, label: labelOf(file) };
  const { videos } = useStageTabs(project.path);
  // True only when the tab in front holds this path. A clip that sits in a tab behind it leaves
  // the tile unmarked and without its take-out button.
  const isShowing = videos.tabs.some(({ clips, id }) => id === videos.shown && clips.some((one) => one.path === path));
  const { onError, src, state } = useVideoStill(path, file.version);
  const { over, target } = useDropTarget({
    // An image tile starts a media drag too but never sets `dragged`, so it is refused here. The
    // last test keeps a tile from taking its own clip.
    takes: ({ dataTransfer }) => isMediaDrag(dataTransfer) && dragged !== undefined && dragged !== path,
    drop(data) {
      // An entry whose source is not the project becomes an empty list and drops out in the
      // flattening. The rest are cut down to the path and label that a clip has.
      const others = readMediaDragList(data).flatMap((medium) =>
        medium.source === 'project' ? [{ path: medium.path, label: medium.name }] : [],
      );
      // This tile's clip goes first and the dropped ones follow: b dropped on a hands over [a, b].
      changeTabs(project.path, (tabs) => ({
        picked: null,
        videos: addClipsToTabs(tabs.videos, null, [clip, ...others]),
      }));
    },
  });

  // This return stands after the hooks because they must run in the same order at every render. A
  // missing file gets neither the drag nor the drop target, and its button plays nothing.
  if (state === 'missing') {
    return (
      <FindMissing item={{ path, name: clip.label, kind: 'video' }} project={project}>
        <button type="button" aria-label={`${clip.label}, file not found`} className="block w-full rounded-[8px]">
          <PictureTile state="missing" className="aspect-video" topLeft={<Badge tone="waiting">Missing</Badge>} />
        </button>
      </FindMissing>
    );
  }
  return (
    <div data-chat-video={path} data-showing={isShowing || undefined} className="relative" {...target}>
      <button
        type="button"
        aria-label={`Play ${clip.label}`}
        draggable
        onDragStart={(event) => {
          dragged = path;
          beginMediaDrag(event, [{ source: 'project', path, kind: 'video', name: clip.label }]);
        }}
        onDragEnd={() => (dragged = undefined)}
        onClick={({ shiftKey }) => openClip(project.path, clip, shiftKey)}
        className="block w-full rounded-[8px]"
      >
        <PictureTile state={state} chosen={isShowing || over} className="aspect-video">
          {src && (
            <img
              alt=""
              loading="lazy"
              draggable={false}
              src={src}
              onError={onError}
              className="absolute inset-0 size-full object-cover"
            />
          )}
          <span hidden={state === 'making'} className="absolute inset-0 grid place-items-center">
            {over ? (
              <Badge tone="picture">Open both in one tab</Badge>
            ) : (
              <span className="grid size-7 place-items-center rounded-full bg-scrim-film text-film">
                <Icon name="play" size={13} />
              </span>
            )}
          </span>
        </PictureTile>
      </button>
      {isShowing && !over && (
        <button
          type="button"
          data-hide-eye
          aria-label={`Take ${clip.label} out of the grid`}
          title="Take out of the grid"
          onClick={() => changeTabs(project.path, (tabs) => ({ videos: takeClipOut(tabs.videos, path) }))}
          className="absolute top-1 left-1 grid size-5 place-items-center rounded-clip bg-scrim-film text-film"
        >
          <Icon name="eyeOff" size={13} />
        </button>
      )}
    </div>
  );
}

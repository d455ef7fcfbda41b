/*
 * Shows a clip in two forms: a narrow tile with its title under the picture, and a wider row with
 * description, facts and a button to copy them. Both fetch their poster through the desktop bridge
 * and open the clip by handing its file to the film context. The length and the facts are worked
 * out from the clip at each render. The clip's menu appears over either one on hover or keyboard
 * focus.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import type { PodcastClip } from '@vantora/studio-contracts/podcast/episode.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { copyText } from '../../frame/copyText.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { ClipMenu } from './ClipMenu.tsx';

interface ClipProps {
  project: Folder;
  clip: PodcastClip;
}

/**
 * The request names only the clip's id, but start and end are among the dependencies, so a trimmed
 * clip asks for its picture again. Until an answer comes, the former poster stays, and it also
 * stays when the request fails.
 */
function usePoster({ clip: { end, id, start }, project }: ClipProps): string | undefined {
  const [poster, setPoster] = useState<string>();
  useEffect(() => {
    // Belongs to one run of the effect. An answer that comes after the clip has changed or the
    // tile has gone is dropped, so a slow older picture can't replace a newer one.
    let isGone = false;
    desktop.podcast.poster(project, id).then(
      (picture) => isGone || setPoster(picture ?? undefined),
      () => undefined,
    );
    return () => {
      isGone = true;
    };
  }, [project, id, start, end]);
  return poster;
}

/**
 * The list can hold undefined for a reason without words, or a falsy value for a clip without
 * strong language, so callers filter it before joining.
 */
const factsOf = ({ profane, reason }: PodcastClip) => [reasons[reason], profane && 'strong language'];

/**
 * The length and not the end: a clip from 60 to 95 seconds is told as 35 seconds.
 */
const lengthOf = ({ end, start }: PodcastClip) => filmTime(end - start, 0);

/** The clip alone on the stage, and on the timeline. */
function useOpenClip({ file, title }: PodcastClip) {
  // The film context is read during render, as a hook must be, and the function given back does
  // the work on a click. The clip's file holds the clip alone, so it starts at 0 and not at the
  // clip's place in the episode.
  const film = useFilm();
  return () => film.show({ path: file, label: title, start: 0 });
}

export function ClipTile(props: ClipProps) {
  const { clip } = props;
  const poster = usePoster(props);
  return (
    <li className="group/tile relative min-w-0">
      <button
        type="button"
        data-podcast-clip={clip.id}
        title={factsOf(clip).filter(Boolean).join(' · ')}
        onClick={useOpenClip(clip)}
        className="block w-full rounded-control text-left text-micro text-ink-2 transition-colors hover:text-ink"
      >
        <PictureTile
          src={poster}
          className="mb-1 aspect-9/14 rounded-control!"
          bottomRight={
            <Badge tone="picture" className="-m-0.5 h-[15px]! px-1! text-[10px]!">
              {lengthOf(clip)}
            </Badge>
          }
        />
        <span className="line-clamp-2">{clip.title}</span>
      </button>
      <span className="absolute top-0.5 right-0.5 rounded-control bg-film opacity-0 transition-opacity group-focus-within/tile:opacity-100 group-hover/tile:opacity-100 has-data-popup-open:opacity-100">
        <ClipMenu project={props.project} clip={clip} />
      </span>
    </li>
  );
}

/**
 * Typed by plain strings, so a reason that is missing here is no type error; it gives undefined
 * and drops out of the line of facts.
 */
const reasons: Record<string, string> = {
  laugh: 'a laugh',
  story: 'a story',
  statement: 'a strong line',
  turn: 'an answer',
  beat: 'a turn',
  selection: 'your selection',
};

export function ClipRow(props: ClipProps) {
  const { clip, project } = props;
  const { description, id, title } = clip;
  // Takes what `copyText` answers, so the check mark depends on that answer. It then stays until
  // the next copy or until the row goes.
  const [isCopied, setCopied] = useState(false);
  const open = useOpenClip(clip);
  const poster = usePoster(props);
  return (
    <li
      data-podcast-clip={id}
      className="group/clip relative flex gap-3 rounded-panel p-2 transition-colors focus-within:bg-hover hover:bg-hover"
    >
      <PictureTile src={poster} className="h-[71px] w-10 flex-none rounded-[5px]!" />
      <div className="min-w-0 flex-1 select-text">
        <b className="block truncate pr-18 font-strong">{title}</b>
        {description && <p className="my-px line-clamp-2 text-ink-2">{description}</p>}
        <p className="figures text-ink-3">{[lengthOf(clip), ...factsOf(clip)].filter(Boolean).join(' · ')}</p>
      </div>
      <span className="absolute top-1 right-1.5 flex opacity-0 transition-opacity group-focus-within/clip:opacity-100 group-hover/clip:opacity-100">
        {description && (
          <IconButton
            size="tool"
            label={isCopied ? 'Copied' : 'Copy title and description'}
            onClick={() => void copyText(`${title}\n\n${description}`).then(setCopied)}
          >
            <Icon name={isCopied ? 'check' : 'copy'} size={15} />
          </IconButton>
        )}
        <IconButton size="tool" label={`Open ${title}`} onClick={open}>
          <Icon name="externalLink" size={15} />
        </IconButton>
        <ClipMenu project={project} clip={clip} />
      </span>
    </li>
  );
}

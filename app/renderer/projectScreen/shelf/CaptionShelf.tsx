/*
 * Lists the caption looks as tiles that can be searched and narrowed by tag, and applies the one
 * pressed. `useCaptions` supplies the catalog, the current look and what is spoken;
 * `looksForWords` prepares the list, then tag and query cut it down. Where no words are known, a
 * press puts the look into the chat instead of on the film. Looks read from a website arrive by
 * loading the catalog again.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import { ContextMenu } from '@vantora/kit/popups/ContextMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import type { CaptionLook } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useMemo, useState } from 'react';
import { smallPicturesOf } from '../../media/mediaPicture.ts';
import { useFilmState } from '../../studio/FilmContext.ts';
import { useSideColumn } from '../../studio/layout/sideColumn.ts';
import { StandingCaptions } from '../looks/StandingCaptions.tsx';
import { SearchedShelf } from './SearchedShelf.tsx';
import { shelfGrid } from './shelfGrid.ts';
import { useCaptions } from './useCaptions.ts';
import { putLookIntoChat, useItemsInChat } from './lookIntoChat.ts';
import { ListWait } from './ListWait.tsx';
import { looksForWords } from './looksForWords.ts';
import { LookSpecimen } from './LookSpecimen.tsx';
import { inSight, useAskedItem } from './useAskedItem.ts';
import { WebsiteLookField } from './WebsiteLookField.tsx';

/**
 * Id of the "All" chip, which turns the tag filter off. No tag may have the same id.
 */
const everything = '';

/** What is said, in the picture: a press on a look captions the film, or changes its captions, at once. */
export function CaptionShelf({ project, media }: { project: RecentProject; media: readonly ListedMedia[] }) {
  // `spoken` is undefined until it is known, which is not the same as empty: undefined disables
  // the tiles, while an empty list sends presses to the chat.
  const { library, load, retry, current, letters, spoken, pending, use } = useCaptions(project.path);
  // Null while the film may be changed, otherwise the reason, which the tiles show as their title.
  const refused = useFilmState(({ locks }) => locks.refused);
  /** Nobody's words are known, so only the agent can make captions. */
  const isWordless = spoken?.length === 0;
  const inChat = useItemsInChat(project.path);
  const useInChat = (look: CaptionLook) => putLookIntoChat(project.path, look);
  const [query, setQuery] = useState('');
  const [tag, setTag] = useState(everything);
  const asked = useAskedItem();
  // The asked look for which the filters were last cleared.
  const [followed, setFollowed] = useState(asked);
  // When another look is asked for, search and tag are cleared, since either could hide its tile.
  // This happens while rendering, so the old filters are not painted first. `setFollowed` has to
  // be among the calls, or the condition would stay true and the component would render without
  // end.
  if (followed !== asked) {
    setFollowed(asked);
    setQuery('');
    setTag(everything);
  }
  // The first video with known words lends its picture to the tiles as a background. Without one,
  // `picture` is undefined.
  const recording = media.find(({ path, kind }) => kind === 'video' && spoken?.includes(path));
  const [picture] = recording ? smallPicturesOf(project.id, recording) : [];
  // Until the catalog is ready an empty list stands in, so everything derived below works without
  // a case of its own.
  const { note, shown: looks } = useMemo(
    () => looksForWords(library.at === 'ready' ? library.looks : [], letters, [asked, current]),
    [library, letters, asked, current],
  );
  const wanted = query.trim().toLowerCase();
  // Tags keep the order in which the looks first name them. Counts come from `looks`, before the
  // search, so they stay put while someone types. A look with two tags counts under both, so the
  // chips can add up to more than "All".
  const tags = [...new Set(looks.flatMap((look) => look.tags))];
  const chips = [
    { id: everything, title: 'All', count: looks.length },
    ...tags.map((id) => ({
      id,
      title: id[0]!.toUpperCase() + id.slice(1),
      count: looks.filter((look) => look.tags.includes(id)).length,
    })),
  ];
  // Title, description and tags are joined by line breaks, so a query cannot match across the end
  // of one and the start of the next. An empty query matches every look. The current look then
  // moves to the front: compared with any other it gives 1 or -1, while the others give 0 and keep
  // their order, as the sort is stable.
  const shown = looks
    .filter((look) => tag === everything || look.tags.includes(tag))
    .filter(({ title, looks: words, tags }) => [title, words, ...tags].join('\n').toLowerCase().includes(wanted))
    .toSorted((a, b) => Number(b.id === current) - Number(a.id === current));

  // The order of the cases matters: an empty catalog is told apart from a search without a match,
  // and neither shows before loading is done. A press on the current look does nothing when there
  // are words. `StandingCaptions` gets the whole library, not the filtered list.
  return (
    <SearchedShelf
      at={library.at}
      search={{ label: 'Search captions', placeholder: 'Search captions', words: query, onSearch: setQuery }}
      kinds={{ label: 'Kinds of captions', chips, chosen: tag, onChoose: setTag }}
    >
      {library.at === 'ready' && isWordless && (
        <p className="my-1.5 flex gap-1.5 text-tool text-ink-2">
          <Icon name="chat" size={14} className="mt-px flex-none" />
          <span>
            Click a style to <b className="font-strong text-ink">use it in the chat</b>. Nothing goes on the timeline;
            ask the agent to restyle it or put it on your a-roll. Captions at once need words:{' '}
            <TextButton onClick={() => useSideColumn.setState({ open: 'script' })}>Open the script</TextButton>
          </span>
        </p>
      )}
      {note && (
        <p role="status" className="my-1.5 flex gap-1.5 text-tool text-ink-2">
          <Icon name="info" size={14} className="mt-px flex-none" />
          {note}
        </p>
      )}
      {library.at !== 'ready' ? (
        <ListWait at={library.at} title="The captions did not load" tile="aspect-16/10" onRetry={retry}>
          The catalog could not be reached. Check your connection, then try again.
        </ListWait>
      ) : looks.length === 0 ? (
        <EmptyPlace title="No caption styles yet" className="mt-1">
          The catalog lists none right now.
        </EmptyPlace>
      ) : shown.length === 0 ? (
        <EmptyPlace title="No match" className="mt-1">
          No caption style matches “{query}”.
        </EmptyPlace>
      ) : (
        <ul className={shelfGrid}>
          {shown.map((look) => (
            <li key={look.id} data-shelf-item={look.id} className="min-w-0 text-micro text-ink-2">
              <LookTile
                look={look}
                ground={picture}
                isCurrent={look.id === current}
                isPending={look.id === pending}
                isAsked={look.id === asked}
                isInChat={inChat.includes(look.id)}
                // A message can be written while nothing else can be changed.
                disabled={!spoken || (!isWordless && refused !== null)}
                title={(!isWordless && refused) || look.looks}
                onUse={() => (isWordless ? useInChat(look) : look.id !== current && use(look))}
                onUseInChat={() => useInChat(look)}
              />
            </li>
          ))}
        </ul>
      )}
      {library.at === 'ready' && (
        <>
          <StandingCaptions project={project.path} looks={library.looks} onFound={load} />
          <WebsiteLookField onRead={load} />
        </>
      )}
    </SearchedShelf>
  );
}

interface LookTileProps {
  look: CaptionLook;
  /** A picture of who speaks. */
  ground: string | undefined;
  /**
   * Already in the film. This marks the tile as pressed and wins over the chat badge.
   */
  isCurrent: boolean;
  /**
   * Being applied right now: the tile shows a spinner and is announced as busy.
   */
  isPending: boolean;
  /** Another part of the page has led here. */
  isAsked: boolean;
  isInChat: boolean;
  /**
   * Stops the press on the tile; "Use in chat" in its menu does not depend on it.
   */
  disabled: boolean;
  /**
   * Shown on hover: why the film cannot be changed, or else the look's description.
   */
  title: string;
  onUse: () => void;
  onUseInChat: () => void;
}

/**
 * Draws one look as a button that doubles as the trigger of its context menu. `inSight` is
 * attached only to the tile that was asked for. A look without a picture of its own gets a live
 * specimen over the speaker's picture.
 */
function LookTile(props: LookTileProps) {
  const { look, ground, isAsked, isCurrent, isInChat, isPending, disabled, title, onUse, onUseInChat } = props;
  const badge = isCurrent ? 'In video' : isInChat && 'In chat';
  const tile = (
    <button
      ref={isAsked ? inSight : undefined}
      type="button"
      aria-label={`${look.title} captions`}
      aria-pressed={isCurrent}
      aria-busy={isPending || undefined}
      disabled={disabled}
      title={title}
      onClick={onUse}
      className="block w-full text-left disabled:opacity-60"
    >
      <PictureTile
        src={ground}
        chosen={isCurrent || isAsked}
        className="mb-[3px] aspect-16/10 -outline-offset-2!"
        topLeft={
          badge && (
            <Badge tone="picture" className="-m-0.5 h-[15px]! rounded-[4px]! px-1! text-[10px]!">
              {badge}
            </Badge>
          )
        }
        bottomRight={isPending && <Spinner />}
      >
        {look.picture ? (
          <img alt="" src={look.picture} draggable={false} className="absolute inset-0 size-full object-cover" />
        ) : (
          <LookSpecimen own={look.own} />
        )}
      </PictureTile>
      <span className="block truncate leading-[15px]">{look.title}</span>
    </button>
  );
  // The look goes into the chat a frame after the click, once the menu has dealt with it, so the
  // two do not compete for the focus.
  return (
    <ContextMenu aria-label={`Actions for ${look.title}`} trigger={tile}>
      <MenuItem onClick={() => requestAnimationFrame(onUseInChat)}>Use in chat</MenuItem>
    </ContextMenu>
  );
}

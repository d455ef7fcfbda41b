/*
 * Fills the saved wall while it has nothing to show: a few words on what belongs here, tiles to
 * upload or paste a link, and some ideas from the feed. The ideas are narrowed to a short list of
 * picks, which feeds both the cards and the large preview. Files can be dropped anywhere on the
 * section and go to the open folder.
 */
import { useMemo } from 'react';
import { useIdeaPreview } from '../../composer/ideas/useIdeaPreview.tsx';
import { SaveToggle } from '../../inspirations/SaveToggle.tsx';
import { AddToPromptButton } from '../feed/cards/AddToPromptButton.tsx';
import { ideaOf, type FeedItem } from '../feed/feedItem.ts';
import { useFeed } from '../feed/useFeed.ts';
import { LinkTile, UploadTile } from './AddTiles.tsx';
import { useWallFileDrop } from './saveVideo.ts';

/**
 * Applied after the filter, so unsuitable items do not use up places.
 */
const MOST = 6;

/**
 * Narrows the feed's items to those with a moment, which lets the cards read item.moment without
 * checking again.
 */
type MomentItem = Extract<FeedItem, { moment: object }>;

/** Nothing is saved yet: says what belongs here, with something to begin with. */
export function SavedEmpty({ folder, onAdd }: { folder: string | null; onAdd: (item: FeedItem) => void }) {
  const { items } = useFeed();
  // Keeps moments that have a bundle and no formatSkill; items without a moment fall out through
  // the optional chaining. If eight of twenty items qualify, the first six in feed order are
  // shown, and if none does, the whole block with its heading is left out.
  const picks = useMemo(
    () =>
      items
        .filter((item): item is MomentItem => Boolean(item.moment?.bundle && !item.moment.formatSkill))
        .slice(0, MOST),
    [items],
  );
  const { over, target } = useWallFileDrop(folder);
  // The preview answers with a key, so the item is looked up among the picks. The lookup is sure
  // to find one because the ideas were made from the same list.
  const preview = useIdeaPreview(
    useMemo(() => picks.map(ideaOf), [picks]),
    { label: 'Use', actionOf: ({ key }) => ({ run: () => onAdd(picks.find((item) => ideaOf(item).key === key)!) }) },
  );
  return (
    <section
      {...target}
      aria-label="Nothing saved yet"
      data-over={over ? '' : undefined}
      className="flex min-h-full flex-col gap-7 rounded-panel pb-7 data-over:bg-hover"
    >
      <div className="max-w-xl">
        <h2 className="cut-wide text-title">Keep what you like</h2>
        <p className="pt-1 text-body text-ink-2">
          A video of yours, a link, an idea from the library: whatever you save here can be named in any request, and
          the agent looks at it before it begins.
        </p>
      </div>
      <div className="flex gap-3.5">
        <UploadTile folder={folder} />
        <LinkTile folder={folder} />
      </div>
      {picks.length > 0 && (
        <div>
          <h3 className="pb-2.5 text-body font-strong">Some to begin with</h3>
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(196px,1fr))] gap-3.5">
            {picks.map((item) => (
              <li key={item.moment.id}>
                <InspirationClipCard item={item} onAdd={onAdd} onOpen={preview.open} />
              </li>
            ))}
          </ul>
        </div>
      )}
      {preview.layer}
    </section>
  );
}

/**
 * Adding hands over the whole item, while opening needs just the key by which the preview knows
 * the idea.
 */
interface ClipCardProps {
  item: MomentItem;
  onAdd: (item: FeedItem) => void;
  onOpen: (key: string) => void;
}

/**
 * The button that expands covers the whole picture, and the two smaller controls are its siblings
 * placed after it, so they lie above it and take their own presses; buttons may not be nested. The
 * moment's tile is preferred as the picture, with the idea's still in its place when there is
 * none.
 */
function InspirationClipCard({ item, onAdd, onOpen }: ClipCardProps) {
  const { key, name, still } = ideaOf(item);
  return (
    <figure data-clip-card={key}>
      <div className="@container relative aspect-video overflow-hidden rounded-panel bg-sunk">
        <img alt="" src={item.moment.tile ?? still} draggable={false} className="size-full object-cover" />
        <button
          type="button"
          aria-label={`Expand: ${name}`}
          onClick={() => onOpen(key)}
          className="absolute inset-0 rounded-[inherit] -outline-offset-2!"
        />
        <span className="absolute top-2 right-2 flex">
          <SaveToggle idea={item} name={name} from="saved" />
        </span>
        <span className="absolute right-2 bottom-2 flex">
          <AddToPromptButton name={name} onAdd={() => onAdd(item)} />
        </span>
      </div>
      <figcaption className="truncate px-0.5 pt-1.5 text-tool text-ink-2">{name}</figcaption>
    </figure>
  );
}

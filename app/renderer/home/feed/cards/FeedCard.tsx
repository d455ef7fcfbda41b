import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { CAPTION } from '../columns/layOutColumns.ts';
import { ideaOf, isARoll, itemShape, posterOf, type FeedItem } from '../feedItem.ts';
import { AddToPromptButton } from './AddToPromptButton.tsx';
import { ClipCard } from './ClipCard.tsx';

interface FeedCardProps {
  item: FeedItem;
  isNew?: boolean;
  onAdd: (item: FeedItem) => void;
  onOpen: (key: string) => void;
  /** Shows the templates for one part of a film. */
  onSection?: (section: string) => void;
}

/** Footage speaks for itself. What a piece of motion does is not seen before it moves, so it has its name below. */
export const hasCaption = ({ moment }: FeedItem): boolean => !moment || !isARoll(moment);

export function FeedCard({ isNew, item, onAdd, onOpen, onSection }: FeedCardProps) {
  const { clip, key, name } = ideaOf(item);
  const section = item.template?.section;
  return (
    <ClipCard
      id={key}
      still={posterOf(item)}
      clip={clip || undefined}
      shape={itemShape(item)}
      label={`Expand: ${name}`}
      onPress={() => onOpen(key)}
      badge={isNew && <Badge tone="picture">New</Badge>}
      action={<AddToPromptButton name={name} onAdd={() => onAdd(item)} />}
    >
      {hasCaption(item) && (
        <div className="mx-0.5 flex items-baseline gap-2 pt-1.5 text-tool leading-4" style={{ height: CAPTION }}>
          <p title={name} className="min-w-0 grow truncate text-ink-2 group-hover/clip:text-ink">
            {name}
          </p>
          {section && onSection && (
            <button
              type="button"
              data-tag
              title={`Show ${section}`}
              onClick={() => onSection(section)}
              className="max-w-2/5 truncate rounded-control text-ink-3 transition-colors hover:text-ink"
            >
              {section}
            </button>
          )}
        </div>
      )}
    </ClipCard>
  );
}

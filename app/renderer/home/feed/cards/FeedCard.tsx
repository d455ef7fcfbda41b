import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { CAPTION } from '../columns/layOutColumns.ts';
import { ideaOf, isARoll, itemShape, type FeedItem } from '../feedItem.ts';
import { AddToPromptButton } from './AddToPromptButton.tsx';
import { ClipCard } from './ClipCard.tsx';

interface FeedCardProps {
  item: FeedItem;
  isNew?: boolean;
  onAdd: (item: FeedItem) => void;
  onOpen: (key: string) => void;
}

/** Footage speaks for itself. What a piece of motion does is not seen before it moves, so it has its name below. */
export const hasCaption = ({ moment }: FeedItem): boolean => !moment || !isARoll(moment);

export function FeedCard({ isNew, item, onAdd, onOpen }: FeedCardProps) {
  const { clip, key, name, still } = ideaOf(item);
  return (
    <ClipCard
      id={key}
      still={item.moment?.tile ?? still}
      clip={clip || undefined}
      shape={itemShape(item)}
      label={`Expand: ${name}`}
      onPress={() => onOpen(key)}
      badge={isNew && <Badge tone="picture">New</Badge>}
      action={<AddToPromptButton name={name} onAdd={() => onAdd(item)} />}
    >
      {hasCaption(item) && (
        <p
          title={name}
          className="mx-0.5 truncate pt-1.5 text-tool leading-4 text-ink-2 group-hover/clip:text-ink"
          style={{ height: CAPTION }}
        >
          {name}
        </p>
      )}
    </ClipCard>
  );
}

import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import type { ReferenceOf } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { useFlag } from '../../../frame/flags.ts';
import { dragSource } from '../../../inspirations/folders/draggedIdea.ts';
import { SaveToggle } from '../../../inspirations/SaveToggle.tsx';
import { savedKey, useSavedId } from '../../../inspirations/savedStore.ts';
import { CAPTION, type WallCell } from '../columns/layOutColumns.ts';
import { ideaOf, isARoll, itemKey, itemShape, posterOf, type FeedItem } from '../feedItem.ts';
import { AddToPromptButton } from './AddToPromptButton.tsx';
import { ClipCard } from './ClipCard.tsx';
import { formatNeeds } from './formatNeeds.data.ts';
import { SelectCutsButton } from '../../cuts/SelectCutsButton.tsx';

interface FeedCardProps {
  item: FeedItem;
  isNew?: boolean;
  onAdd: (item: FeedItem) => void;
  onOpen: (key: string) => void;
  /** Puts a stretch of the video that it was cut from into the prompt. */
  onCut?: (cut: ReferenceOf<'film'>) => void;
  /** Shows the templates for one part of a film. */
  onSection?: (section: string) => void;
  /** Where it can be saved from; on the wall of the library every card says what it is and whose. */
  from?: 'home' | 'library';
}

/** A second line below the picture. */
const LINE = 16;

/** What a film like this has to be made of; only of what stands for a format. */
const needsOf = ({ moment }: FeedItem) => formatNeeds[moment?.formatSkill ?? ''];

/** Footage speaks for itself. What a piece of motion does is not seen before it moves, so it has its name below. */
const hasCaption = (item: FeedItem): boolean => !item.moment || !isARoll(item.moment) || needsOf(item) !== undefined;

const captionOf = (item: FeedItem) => CAPTION + (needsOf(item) === undefined ? 0 : LINE);

export const feedCell = (item: FeedItem): WallCell => ({
  key: itemKey(item),
  name: ideaOf(item).name,
  shape: itemShape(item),
  caption: hasCaption(item) ? captionOf(item) : 0,
});

export const libraryCell = (item: FeedItem): WallCell => ({ ...feedCell(item), caption: captionOf(item) });

export function FeedCard({ from, isNew, item, onAdd, onCut, onOpen, onSection }: FeedCardProps) {
  const { clip, details, key, name } = ideaOf(item);
  const canSave = useFlag('desktop-inspirations') && from !== undefined;
  const isSaved = useSavedId(savedKey({ id: '', ...item })) !== undefined;
  const { moment, template } = item;
  const inLibrary = from === 'library';
  const length = clockDuration(moment?.seconds);
  const needs = needsOf(item);
  return (
    <ClipCard
      id={key}
      still={posterOf(item)}
      clip={clip || undefined}
      shape={itemShape(item)}
      label={`Expand: ${name}`}
      onPress={() => onOpen(key)}
      badge={isNew && <Badge tone="picture">New</Badge>}
      corner={canSave && <SaveToggle idea={item} name={name} from={from} />}
      restCorner={canSave && isSaved}
      drag={inLibrary && canSave && moment ? dragSource({ moment }) : undefined}
      action={
        <>
          {length && (
            <Badge tone="picture" className="self-center @max-[230px]:hidden">
              {length}
            </Badge>
          )}
          {onCut && moment?.bundle && !moment.formatSkill && (
            <SelectCutsButton id={moment.id} role={moment.role} name={name} onCut={onCut} />
          )}
          <AddToPromptButton name={name} onAdd={() => onAdd(item)} />
        </>
      }
    >
      {(inLibrary || hasCaption(item)) && (
        <div className="mx-0.5 flex items-baseline gap-2 pt-1.5 text-tool leading-4" style={{ height: CAPTION }}>
          <p title={name} className="min-w-0 grow truncate text-ink-2 group-hover/clip:text-ink">
            {name}
          </p>
          {template?.section && onSection && (
            <button
              type="button"
              data-tag
              title={`Show ${template.section}`}
              onClick={() => onSection(template.section!)}
              className="max-w-2/5 truncate rounded-control text-ink-3 transition-colors hover:text-ink"
            >
              {template.section}
            </button>
          )}
          {inLibrary && moment && details && <span className="max-w-2/5 flex-none truncate text-ink-3">{details}</span>}
        </div>
      )}
      {needs && (
        <p title={needs} className="mx-0.5 truncate leading-4 text-tool text-ink-3" style={{ height: LINE }}>
          {needs}
        </p>
      )}
    </ClipCard>
  );
}

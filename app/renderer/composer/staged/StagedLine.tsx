import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import type { SentRow } from '@vantora/studio-contracts/chat/editRow.ts';
import { useChatPlace } from '../../chat/reply/ReplyContext.ts';
import { stillAddress } from '../../comments/pointedStill.ts';
import { placeWords } from './placeWords.ts';

/** What was picked, drawn or cut for a message, in one line with its picture. */
export function StagedLine({ row }: { row: SentRow }) {
  const { fileAddress, project } = useChatPlace();
  const { instruction, label, note, still } = row;
  const place = placeWords(row);
  const where = place.startsWith(label) ? place.slice(label.length).trim() : place;
  const rest = [instruction !== label && instruction, note, where].filter(Boolean).join(', ');
  const picture = still && (stillAddress(project.id, still.path) ?? fileAddress(still.path));
  return (
    <>
      {picture ? (
        <img alt="" src={picture} className="h-[19px] w-8 flex-none rounded-[3px] object-cover" />
      ) : (
        <span className="grid h-[19px] w-8 flex-none place-items-center rounded-[3px] bg-clip-caption text-clip-caption-ink">
          <Icon name={iconOf(row)} size={12} />
        </span>
      )}
      <span title={`${label} ${rest}`} className="min-w-0 flex-1 truncate">
        {label} <span className="text-ink-3">{rest}</span>
      </span>
    </>
  );
}

function iconOf({ comment, file, mark, review, words }: SentRow): IconName {
  if (words) return 'scissors';
  if (file) return 'file';
  if (comment || review) return 'comment';
  return mark ? 'draw' : 'select';
}

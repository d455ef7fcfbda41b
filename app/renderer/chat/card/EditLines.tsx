/*
 * Lists the edits of one change, a row for each, with a mark or an icon, a title, colour dots and
 * a way to see the edit in the preview. Rows are drawn from the lines as given; the only thing
 * that goes back out is a time, through onSeek of the chat place.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { EditLine } from '../model/fileEditWords.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { EditKindIcon } from './ChangePicture.tsx';

/** All that belongs to one change. `isNumbered`: like the outlines on its picture. */
export function EditLines({ isNumbered, lines }: { lines: readonly EditLine[]; isNumbered: boolean }) {
  // Seeking goes to the middle of the edit, where it is more likely to be seen than at its edges:
  // a range from 4 to 6 seeks to 5.
  const { onSeek } = useChatPlace();
  return (
    <ol className="text-tool">
      {lines.map((line, place) => {
        // The number comes from mark and not from the row's place, so a line without a mark gets
        // its kind's icon even in a numbered list. Without a range there is no button.
        const { kind, mark, meta, range, title } = line;
        return (
          <li
            key={place}
            data-edit-line={place + 1}
            title={`${title} ${meta}`}
            className="flex h-tool items-center gap-1.5"
          >
            {isNumbered && mark ? (
              <b className="figures w-[13px] flex-none text-center text-micro text-accent-ink">{mark}</b>
            ) : (
              <EditKindIcon kind={kind} size={13} />
            )}
            <span className="truncate">
              {title} <Colours line={line} />
              <span className="text-ink-3">{meta}</span>
            </span>
            {range && (
              <IconButton
                size="mini"
                label="Show in the preview"
                data-change-show
                className="-mr-1 ml-auto"
                onClick={() => onSeek((range[0] + range[1]) / 2)}
              >
                <Icon name="play" size={10} />
              </IconButton>
            )}
          </li>
        );
      })}
    </ol>
  );
}

export function Colours({ line: { colours } }: { line: EditLine }) {
  // Lines without colours give undefined, which React draws as nothing. Keys are places, since one
  // colour may occur twice.
  return colours?.map((colour, place) => (
    <i
      key={place}
      title={colour}
      className="mr-1 inline-block size-2.5 rounded-full align-[-1px] inset-ring inset-ring-line-strong"
      style={{ backgroundColor: colour }}
    />
  ));
}

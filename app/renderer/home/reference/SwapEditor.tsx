/*
 * Lets a person decide what replaces one thing of the reference: nothing of their own, a file,
 * written words or a picture to be made. The decision is not held here; it comes in as `swap`, and
 * each change goes out through `setupActions.swap` under the key of the slot. `ways` describes the
 * choices and draws the buttons, while `swap.how` alone decides which field stands below them. The
 * component itself keeps only the texts of the two written ways.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { chooseFiles } from '@vantora/kit/controls/chooseFiles.ts';
import { TextArea } from '@vantora/kit/controls/TextArea.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useState } from 'react';
import { useAccount } from '../../account/accountStore.ts';
import { imageCost, usePriceUnit } from './questionsNow.ts';
import { mostLetters, nameOfFile, type Swap, type SwapSlot } from './setup.ts';
import { spanWords } from './setupLines.ts';
import { setupActions, take } from './setupStore.ts';

interface SwapEditorProps {
  slot: SwapSlot;
  picture: string | undefined;
  /**
   * Undefined means that the person has chosen nothing. It equals the `how` of the first way, so
   * that one then gets the check mark.
   */
  swap: Swap | undefined;
  /** What it lacked at the last press of the button that begins the film. */
  message: string | undefined;
}

/** What stands in the place of one thing of the reference. */
export function SwapEditor({ message, picture, slot, swap }: SwapEditorProps) {
  // Without an account the fourth way is not offered. A swap that already is of that kind still
  // shows its text field, since the field depends on `swap` alone.
  const hasServices = useAccount(({ account }) => account !== null);
  const unit = usePriceUnit();
  const { key, label, times } = slot;
  // Null goes out for the first way, which has nothing to put in the place.
  const set = (next: Swap | null) => setupActions.swap(key, next);
  /** What was written for one way is there again when the person comes back to it. */
  const [written, setWritten] = useState({
    type: swap?.how === 'type' ? swap.text : '',
    generate: swap?.how === 'generate' ? swap.prompt : '',
  });
  // Only the first file is used. The `!` relies on `take` calling back with at least one.
  const choose = () =>
    void chooseFiles({ multiple: false }).then((files) => take(files, ([file]) => set({ how: 'upload', file: file! })));
  const ways: { how: Swap['how'] | undefined; label: string; more?: string; pick: () => unknown }[] = [
    { how: undefined, label: 'Zibbo’s call', pick: () => set(null) },
    {
      how: 'upload',
      label: 'A file of mine',
      pick: () => {
        // The way is switched before the dialog opens, so the file row is there while the person
        // picks. When it is already chosen, this is skipped, because a bare `upload` would throw
        // away the file that is set; the press then only opens the dialog again.
        if (swap?.how !== 'upload') set({ how: 'upload' });
        choose();
      },
    },
    {
      how: 'type',
      label: 'My words',
      // The left side stops a second press from writing anything. Coming from another way puts the
      // earlier text back: type "Hello", press the first way, return, and the swap is made with
      // "Hello" again.
      pick: () => swap?.how === 'type' || set({ how: 'type', text: written.type }),
    },
    ...(hasServices
      ? [
          {
            how: 'generate' as const,
            label: 'A new picture',
            more: imageCost(unit),
            pick: () => swap?.how === 'generate' || set({ how: 'generate', prompt: written.generate }),
          },
        ]
      : []),
  ];
  // The message is shown only in the upload way while no file is set. A file's name takes its
  // place, and with neither the row says "No file yet".
  return (
    <>
      <header className="flex items-center gap-2.5 border-b border-line pb-2">
        <span className="h-8 w-[50px] flex-none overflow-hidden rounded-[3px] bg-sunk">
          {picture && <img src={picture} alt="" className="size-full object-cover" />}
        </span>
        <span className="min-w-0">
          <b className="block truncate font-strong">{label}</b>
          {times[0] && <span className="figures text-ink-3">{spanWords(times[0])}</span>}
        </span>
      </header>
      <div role="group" aria-label={`In place of ${label}`} className="-mx-1.5 flex flex-col">
        {ways.map(({ how, label: name, more, pick }) => (
          <button
            key={name}
            type="button"
            aria-pressed={swap?.how === how}
            onClick={pick}
            className="flex h-control items-center gap-2 rounded-control px-1.5 text-left hover:bg-hover"
          >
            <span className="w-[15px] flex-none text-ink-2">
              {swap?.how === how && <Icon name="check" size={15} />}
            </span>
            <span className="flex-1">{name}</span>
            {more && <span className="figures text-ink-3">{more}</span>}
          </button>
        ))}
      </div>
      {swap?.how === 'upload' && (
        <div className="flex items-center gap-2">
          <span className={`min-w-0 flex-1 truncate ${swap.file || !message ? 'text-ink-2' : 'text-failed'}`}>
            {swap.file ? nameOfFile(swap.file.path) : (message ?? 'No file yet')}
          </span>
          <Button kind="line" size="tool" onClick={choose}>
            {swap.file ? 'Replace' : 'Choose a file'}
          </Button>
        </div>
      )}
      {swap?.how === 'type' && (
        <TextArea
          aria-label={`Your words for ${label}`}
          placeholder="The words to show here"
          rows={2}
          maxLength={mostLetters.type}
          value={swap.text}
          onChange={({ currentTarget: { value } }) => {
            // Both writes are needed. This copy outlives a change of way, which replaces the whole
            // swap; the spread keeps the other way's text.
            setWritten({ ...written, type: value });
            // The field draws `swap.text`, so without this the typed letters would not appear.
            set({ how: 'type', text: value });
          }}
        />
      )}
      {swap?.how === 'generate' && (
        <TextArea
          aria-label={`Prompt for ${label}`}
          placeholder="What it shall show"
          hint={`Paid: Zibbo makes an image with Zentrik when it starts, about ${imageCost(unit)}`}
          rows={2}
          maxLength={mostLetters.generate}
          value={swap.prompt}
          onChange={({ currentTarget: { value } }) => {
            setWritten({ ...written, generate: value });
            set({ how: 'generate', prompt: value });
          }}
        />
      )}
    </>
  );
}

/*
 * Draws the ways to answer one question and reports each press or typed text to its parent, which
 * holds the answer. QuestionBody first picks a layout: a row of buttons for questions that make
 * something or have variants, otherwise a grid of pictures or numbered rows, followed by uploads
 * and a text field where the question allows them. Choices and uploaded files travel through the
 * same onPick as plain strings, and come back in chosen. Kept here are only whether the text field
 * was opened and the note on an upload.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { UPLOAD_PREFIX, type QuestionItem, type QuestionOption } from '@vantora/studio-contracts/questions/question.ts';
import { useState } from 'react';
import { FileButton } from '../../composer/FileButton.tsx';
import { failureSentence } from '../../frame/reports.ts';
import { importFiles } from '../../studio/saves/importFiles.ts';
import { useChatPlace } from '../reply/ReplyContext.ts';

interface QuestionBodyProps {
  item: QuestionItem;
  /**
   * Option labels and uploaded files side by side; a file is told apart by UPLOAD_PREFIX at its
   * start.
   */
  chosen: readonly string[];
  /** The person's own answer. */
  words: string;
  disabled: boolean;
  /**
   * Also called for an answer that is already chosen, so the parent has to treat it as a toggle.
   */
  onPick: (label: string) => void;
  onType: (text: string) => void;
  onEnter: () => void;
}

/** What one question offers: its choices, and the person's own words. */
export function QuestionBody({ item, chosen, words, disabled, onPick, onType, onEnter }: QuestionBodyProps) {
  const { options, other, makes, note, secret } = item;
  // Only remembers the press on "Something else…". It is lost when the question leaves the screen,
  // but words typed before then open the field again.
  const [opened, setOpened] = useState(false);
  // A single option with a variant turns the whole question into buttons. This branch returns
  // early, so other, upload and secret have no effect in it. For makes the order is turned round
  // with toReversed, which copies and leaves the item's own array as it was.
  if (makes || options.some(({ variant }) => variant)) {
    return (
      <>
        {note && <p className="text-tool text-ink-2">{note}</p>}
        <div className="flex flex-wrap justify-end gap-1.5">
          {(makes ? options.toReversed() : options).map(({ description, label, variant }) => (
            <Button
              key={label}
              size="tool"
              kind={variant === 'primary' ? 'solid' : 'line'}
              title={description}
              disabled={disabled}
              // The second press of a double click is not meant for what stands there by then.
              onClick={({ detail }) => detail <= 1 && onPick(label)}
            >
              {label}
            </Button>
          ))}
        </div>
      </>
    );
  }
  // Two options and no words show the "Something else…" row as number 3; a press, or words kept
  // from before, put the field in its place. With no options there is nothing to press first, so
  // the field is there at once.
  const isOpen = opened || words !== '' || options.length === 0;
  // One option without a picture sends them all to numbered rows. The length is checked because
  // every() is true for an empty list.
  const pictures = options.length > 0 && options.every(({ picture }) => picture);
  return (
    <div className={pictures ? 'grid grid-cols-2 gap-1.5' : 'flex flex-col gap-px'}>
      {options.map((option, place) =>
        pictures ? (
          <PictureOption
            key={option.label}
            option={option}
            isChosen={chosen.includes(option.label)}
            disabled={disabled}
            onPick={onPick}
          />
        ) : (
          <OptionRow
            key={option.label}
            option={option}
            number={place + 1}
            isChosen={chosen.includes(option.label)}
            disabled={disabled}
            onPick={onPick}
          />
        ),
      )}
      {item.upload && <UploadAnswers chosen={chosen} disabled={disabled} onPick={onPick} />}
      {(other || (options.length === 0 && !item.upload)) &&
        (isOpen ? (
          <Field
            autoFocus={opened || options.length === 0}
            type={secret ? 'password' : 'text'}
            spellCheck={!secret}
            autoComplete="off"
            data-private={secret || undefined}
            disabled={disabled}
            aria-label={`Your answer to: ${item.question}`}
            placeholder={options.length > 0 ? 'Something else…' : 'Type your answer…'}
            value={words}
            onChange={({ currentTarget }) => onType(currentTarget.value)}
            onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && onEnter()}
            className="col-span-2 mt-1"
          />
        ) : (
          <button type="button" disabled={disabled} onClick={() => setOpened(true)} className={rowLook}>
            <Number number={options.length + 1} />
            <span className="text-ink-3">Something else…</span>
          </button>
        ))}
    </div>
  );
}

/**
 * The span of two columns matters only inside the picture grid, where a row would otherwise fill
 * half the width; in the flex column it does nothing.
 */
const rowLook =
  'col-span-2 -mx-1.5 flex items-start gap-2 rounded-control px-1.5 py-1.5 text-left transition-colors hover:bg-hover active:bg-press disabled:text-ink-off';

interface OptionProps {
  option: QuestionOption;
  isChosen: boolean;
  disabled: boolean;
  onPick: (label: string) => void;
}

/**
 * A choice as a full row. The number is its place counted from 1, and gives way to a check mark
 * while the option is chosen.
 */
function OptionRow({ option, number, isChosen, disabled, onPick }: OptionProps & { number: number }) {
  const { description, label, recommended } = option;
  return (
    <button
      type="button"
      aria-pressed={isChosen}
      disabled={disabled}
      onClick={() => onPick(label)}
      className={`${rowLook} ${isChosen ? 'bg-chosen' : ''}`}
    >
      <Number number={number} isChosen={isChosen} />
      <span className="min-w-0">
        <span className="font-medium">{label}</span>
        {recommended && <span className="ml-1.5 text-tool text-ink-3">Recommended</span>}
        {description && <span className="block text-tool text-ink-3">{description}</span>}
      </span>
    </button>
  );
}

/**
 * A choice as a picture with its label below. It is used only when all options have a picture,
 * which is what the non-null assertion on picture relies on. The alt text stays empty because the
 * label already names the button.
 */
function PictureOption({ option: { label, picture }, isChosen, disabled, onPick }: OptionProps) {
  const { fileAddress } = useChatPlace();
  return (
    <button
      type="button"
      aria-pressed={isChosen}
      disabled={disabled}
      onClick={() => onPick(label)}
      className="text-left"
    >
      <img
        alt=""
        src={fileAddress(picture!)}
        className={`aspect-16/10 w-full rounded-[8px] bg-sunk object-cover ${isChosen ? 'outline-2 outline-offset-2 outline-focus' : ''}`}
      />
      <span className="block truncate pt-0.5 text-tool">{label}</span>
    </button>
  );
}

function UploadAnswers({ chosen, disabled, onPick }: Pick<QuestionBodyProps, 'chosen' | 'disabled' | 'onPick'>) {
  const { project } = useChatPlace();
  const [note, setNote] = useState('');
  // The chosen list holds option labels too; without this filter they would show up here as files
  // that can be removed.
  const uploads = chosen.filter((answer) => answer.startsWith(UPLOAD_PREFIX));

  // Brings files into the project and then picks them as answers. The path is known only after the
  // import, so no pick can come before it.
  async function add(files: File[]) {
    setNote('Adding');
    try {
      const added = await importFiles(project.id, files);
      // Takes the place of "Adding". If the note is empty, the hint "Add a file" returns as long
      // as no upload is chosen.
      setNote(added.note);
      for (const path of added.files) onPick(UPLOAD_PREFIX + path);
    } catch (failure) {
      // A failed import ends here before anything is picked, and its sentence shows where the
      // progress stood.
      setNote(failureSentence(failure));
    }
  }

  // A press on a file hands the same string to onPick again, which takes it out of the answer. The
  // button shows only what follows the last slash: a path ending in "media/logo.png" reads
  // "logo.png".
  return (
    <div className="col-span-2 flex flex-wrap items-center gap-1.5 py-1 text-tool">
      {uploads.map((answer) => (
        <Button key={answer} kind="line" size="tool" disabled={disabled} onClick={() => onPick(answer)}>
          {answer.slice(answer.lastIndexOf('/') + 1)}
          <Icon name="close" size={12} />
        </Button>
      ))}
      <FileButton onFiles={(files) => void add(files)} />
      <span role="status" className="text-ink-3">
        {note || (uploads.length === 0 && 'Add a file')}
      </span>
    </div>
  );
}

/**
 * Hides the global Number in this whole module, so a conversion such as Number(text) would call
 * this component instead.
 */
function Number({ number, isChosen = false }: { number: number; isChosen?: boolean }) {
  return (
    <span className="figures mt-px grid size-[18px] flex-none place-items-center rounded-[5px] bg-chosen text-micro text-ink-2">
      {isChosen ? <Icon name="check" size={12} /> : number}
    </span>
  );
}

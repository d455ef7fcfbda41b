/*
 * Shows one item of a question form and gathers its answer, whichever way it is given: options,
 * files, own words, a presenter, a voice or an approval. Choices and typed words are held apart
 * here and joined by `answerOf` into one list. Nearly all edits go through `change`, which reports
 * the list as a draft, while `onPick` gives the final answer. An approval or a single choice sends
 * itself; the other ways wait for the button or Enter. State is read from the form once, so each
 * step needs its own key.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { UPLOAD_PREFIX } from '@vantora/studio-contracts/runs/question.ts';
import { use, useEffect, useRef, useState, type KeyboardEvent } from 'react';
import { flushSync } from 'react-dom';
import { ChatPlaceContext } from '../../composer/prompt/ReplyContext.ts';
import { usePresenters } from '../../making/presenters/usePresenters.ts';
import { AvatarPicker } from './AvatarPicker.tsx';
import { ItemDetails, QuestionLine } from './ItemPieces.tsx';
import { ApprovalButtons, optionLook, QuestionOptions } from './QuestionOptions.tsx';
import { UploadAnswers } from './UploadAnswers.tsx';
import type { QuestionForm } from './useQuestionForm.ts';
import { OWN_VOICE, voiceIdIn, VoicePickStep } from './VoicePickStep.tsx';

/** So long a single choice is seen as chosen before the next question takes its place. */
const heldMs = 160;

/** One item of a question: where the person stands, what is asked, and the ways to answer it. */
export function QuestionStep({ form }: { form: QuestionForm }) {
  const { answer, failed, isBegun, item, onDraft, onPick, step } = form;
  const { avatar, makes, multiple, options, other, question, secret } = item;
  // Files need a project to go into.
  const upload = use(ChatPlaceContext) !== null && item.upload === true;
  const isLabel = (value: string) => options.some(({ label }) => label === value);
  const isUpload = (value: string) => upload && value.startsWith(UPLOAD_PREFIX);
  // Without one to choose, the question is answered in words.
  const { sources } = usePresenters(avatar !== undefined);
  const hasAvatars = avatar !== undefined && sources.length > 0;
  // An earlier answer is split again: known labels and uploads are choices, and the first value
  // left over is the typed text. With the option Red, the answer ["Red", "rather dark"] gives Red
  // as chosen and "rather dark" as words.
  const [values, setValues] = useState(answer.filter((value) => isLabel(value) || isUpload(value) || hasAvatars));
  // Looked for only where the options offer an own voice; otherwise the first answer is taken as a
  // choice or as text.
  const earlierVoice = isLabel(OWN_VOICE) ? voiceIdIn(answer[0]) : undefined;
  // The stored value of a presenter or voice must not turn up in the text field.
  const [words, setWords] = useState(
    hasAvatars || earlierVoice ? '' : (answer.find((value) => !values.includes(value)) ?? ''),
  );
  // The field is open from the start if there is text to restore, or if there are neither options
  // nor uploads to answer with.
  const [writing, setWriting] = useState(words !== '' || (options.length === 0 && !upload));
  const [pickingVoice, setPickingVoice] = useState(earlierVoice !== undefined);
  const element = useRef<HTMLDivElement>(null);
  // The timer of a single choice that is shown as chosen but not sent yet.
  const holding = useRef<ReturnType<typeof setTimeout>>(undefined);

  useEffect(() => {
    // A question that has just come must not take the keys from whoever is writing.
    if (isBegun) element.current!.querySelector<HTMLElement>('input, [data-option]')?.focus();
    // A choice still being held must not be sent once this step has gone.
    return () => clearTimeout(holding.current);
    // eslint-disable-next-line react-hooks/exhaustive-deps -- once for each step
  }, []);

  // Blanks are part of a password.
  const answerOf = (chosen: string[], typed: string) => [
    ...chosen,
    ...(typed.trim() ? [secret ? typed : typed.trim()] : []),
  ];
  // Each edit first cancels a held choice. Someone who presses a second option within the 160 ms
  // therefore sends only the second.
  function change(chosen: string[], typed: string) {
    clearTimeout(holding.current);
    setValues(chosen);
    setWords(typed);
    onDraft(answerOf(chosen, typed));
  }
  // With several allowed, the set keeps a value from being listed twice. With one allowed, the
  // last added value replaces the choice and the typed words, so of two files added together the
  // second stays.
  const add = (added: string[]) =>
    multiple ? change([...new Set([...values, ...added])], words) : change(added.slice(-1), '');
  const remove = (value: string) =>
    change(
      values.filter((one) => one !== value),
      words,
    );
  function choose(label: string) {
    if (multiple) return values.includes(label) ? remove(label) : add([label]);
    if (label === OWN_VOICE && earlierVoice) return setPickingVoice(true); // the one that is chosen stays so
    // Must come before the timer is set, as `change` inside it clears whatever timer is running.
    add([label]);
    // The label alone is no answer yet: the voice still has to be picked, so nothing is sent here.
    if (label === OWN_VOICE) setPickingVoice(true);
    else holding.current = setTimeout(onPick, heldMs, [label]);
  }

  function press(event: KeyboardEvent) {
    const { altKey, ctrlKey, key, metaKey, target } = event;
    // The digits follow the numbers of the rows: 3 takes `options[2]`. A tenth option has no key,
    // and combinations with Alt, Ctrl or Meta are left to others.
    const option = /^[1-9]$/.test(key) && !(altKey || ctrlKey || metaKey) ? options[Number(key) - 1] : undefined;
    // A digit typed into a field is text, and an approval must not be given by a stray number key.
    // `isApproval` is declared further down, which works because this runs only on a key press,
    // after the drawing is done.
    if (!option || target instanceof HTMLInputElement || isApproval || pickingVoice) return;
    // Only a digit that chose something is held back from the elements around.
    event.stopPropagation();
    choose(option.label);
  }

  // Choices come first, then the words. In a single choice, typing anything but blanks takes the
  // choice away.
  const whole = answerOf(values, words);
  // Enter in an empty field ends up here too, and sends nothing.
  const go = () => whole.length > 0 && onPick(whole);
  // One option with a variant is enough to turn the whole item into approval buttons.
  const isApproval = makes !== undefined || options.some(({ variant }) => variant);
  // Cases where a press is not yet the whole answer. A plain single choice needs no button, as it
  // goes off by itself after the hold.
  const waitsForNext = multiple || writing || hasAvatars || values.some(isUpload);
  // While a voice is being picked, the back arrow in the head returns to the options instead of
  // the previous question, and the way to the latest question is hidden.
  return (
    <div ref={element} className="flex flex-col gap-2" onKeyDown={press}>
      <QuestionStepHead
        form={pickingVoice ? { ...form, onPrevious: () => setPickingVoice(false), onLatest: null } : form}
      />
      {pickingVoice ? (
        <VoicePickStep
          earlier={earlierVoice}
          onHold={(value) => onDraft([value])}
          onPick={(value) => onPick([value])}
        />
      ) : (
        <>
          <QuestionLine item={item} />
          <ItemDetails item={item} />
          {isApproval ? (
            <ApprovalButtons item={item} onChoose={(label) => onPick([label])} />
          ) : hasAvatars ? (
            <AvatarPicker seconds={avatar.seconds} value={values[0]} onSet={(value) => add([value])} />
          ) : (
            <div className="flex flex-col gap-px">
              <QuestionOptions item={item} chosen={values} onChoose={choose} />
              {upload && (
                <UploadAnswers many={multiple} chosen={values.filter(isUpload)} onAdd={add} onRemove={remove} />
              )}
              {writing ? (
                <Field
                  autoFocus={options.length > 0 && words === ''}
                  type={secret ? 'password' : 'text'}
                  spellCheck={!secret}
                  autoComplete="off"
                  data-private={secret || undefined}
                  aria-label={`Your answer to: ${question}`}
                  placeholder={options.length > 0 ? 'Something else…' : 'Type your answer…'}
                  value={words}
                  onChange={({ target: { value } }) => change(multiple || !value.trim() ? values : [], value)}
                  onKeyDown={(event) => {
                    // An Enter that only confirms a composed character, as in Japanese input, must
                    // not send the answer.
                    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
                    // The focus moves on, and the key must not be typed there.
                    event.preventDefault();
                    go();
                  }}
                  className="mt-1"
                  suffix={
                    options.length > 0 && (
                      <IconButton
                        size="mini"
                        label="Close"
                        hint={false}
                        className="-mr-1 align-middle"
                        onClick={() => {
                          // Drops the typed words from the draft as well, so that closed text is
                          // not sent; the choices stay.
                          change(values, '');
                          // Draws at once, because the button that gets the focus next is in the
                          // page only after the field has gone. Where the item offers no own
                          // answer there is no such button, and the focus is not set.
                          flushSync(() => setWriting(false));
                          element.current!.querySelector<HTMLElement>('[data-own-answer]')?.focus();
                        }}
                      >
                        <Icon name="close" size={12} />
                      </IconButton>
                    )
                  }
                />
              ) : (
                other && (
                  <button
                    type="button"
                    data-own-answer
                    onClick={() => setWriting(true)}
                    className={`${optionLook} text-ink-2`}
                  >
                    <Icon name="edit" size={14} className="mx-0.5 mt-[3px] flex-none" />
                    I&apos;ll write my own
                  </button>
                )
              )}
            </div>
          )}
          {waitsForNext && !isApproval && (
            <Button kind="solid" size="tool" className="self-end" disabled={whole.length === 0} onClick={go}>
              {step.at === step.of ? 'Send answer' : 'Next'}
            </Button>
          )}
        </>
      )}
      {failed && (
        <p role="alert" className="text-tool text-failed">
          {failed}
        </p>
      )}
    </div>
  );
}

function QuestionStepHead({ form: { item, onLatest, onPrevious, step } }: { form: QuestionForm }) {
  // `at` counts from 1, so step 2 of 3 colours the first two bars. A single step without a header
  // reads "Asks you".
  const { at, of } = step;
  return (
    <header className="-my-1 flex h-tool items-center gap-1 text-tool text-ink-2">
      {onPrevious ? (
        <IconButton
          size="tool"
          label="Previous question"
          data-ask-step
          data-ask-previous
          className="-ml-1.5"
          onClick={onPrevious}
        >
          <Icon name="chevronLeft" size={14} />
        </IconButton>
      ) : (
        <i aria-hidden className="mr-1.5 ml-0.5 size-[7px] flex-none rotate-45 rounded-[1.5px] bg-waiting" />
      )}
      <span className="figures truncate">
        {[item.header, of > 1 && `${at} of ${of}`].filter(Boolean).join(' · ') || 'Asks you'}
      </span>
      {onLatest && (
        <IconButton size="tool" label="Back to the latest question" data-ask-step data-ask-latest onClick={onLatest}>
          <Icon name="chevronRight" size={14} />
        </IconButton>
      )}
      {of > 1 && (
        <span aria-hidden className="ml-auto flex gap-0.5">
          {Array.from({ length: of }, (_, place) => (
            <i
              key={place}
              className={`h-[3px] w-3.5 rounded-full ${place < at ? 'bg-accent-ink' : 'bg-line-strong'}`}
            />
          ))}
        </span>
      )}
    </header>
  );
}

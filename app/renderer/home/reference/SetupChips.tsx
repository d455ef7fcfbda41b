/*
 * Draws each open question as a chip with a popup, and the plan with its price as a popup of its
 * own. A pick is written to the answers in the setup store under the question’s id, and chips,
 * menus and plan read it back through chosenOption, so they agree on what is chosen. Voices
 * differ: one voice picked by itself is stored beside the answers, and the answer “picked” points
 * to it. SetupSum prices the same setup and questions through costOf.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { costWords } from '@vantora/studio-contracts/account/credits.ts';
import { type ComponentProps, useState } from 'react';
import { useChosenKit } from '../../composer/neighbours.ts';
import { track } from '../../frame/reports.ts';
import { Voices } from '../../making/VoicePicker.tsx';
import { costOf, usePriceUnit } from './questionsNow.ts';
import { chosenOption, type RecreateOption, type RecreateQuestion } from './recreate.ts';
import { setupActions, useSetup } from './setupStore.ts';

/**
 * The Record type makes a question id without a sign fail to compile.
 */
const signs: Record<RecreateQuestion['id'], IconName> = {
  model: 'film',
  enhance: 'person',
  voice: 'wave',
  words: 'script',
  format: 'wide',
};

/**
 * Only the format changes its sign with the answer: landscape keeps “wide”, portrait gets “tall”,
 * and whatever else there is gets “square”.
 */
const signOf = ({ id }: RecreateQuestion, value: string): IconName =>
  id === 'format' && value !== 'landscape' ? (value === 'portrait' ? 'tall' : 'square') : signs[id];

interface ChipProps {
  question: RecreateQuestion;
  onPick: (value: string) => void;
}

/** What the reference leaves open: each has an answer from the start, and can have another. */
export function SetupChips({ questions }: { questions: readonly RecreateQuestion[] }) {
  return (
    <span className="flex min-w-0 flex-wrap gap-0.5">
      {questions.map((question) => {
        // The answers are read from the store at the moment of the pick, not from the render, and
        // spread first, so the other questions keep theirs. A pick of “portrait” on top of a
        // stored model leaves the model in place.
        const pick = (value: string) =>
          setupActions.change({ answers: { ...useSetup.getState().answers, [question.id]: value } });
        return question.id === 'voice' ? (
          <VoiceChip key="voice" question={question} onPick={pick} />
        ) : (
          <MenuChip key={question.id} question={question} onPick={pick} />
        );
      })}
    </span>
  );
}

/**
 * The popups pass their handlers and attributes to their trigger, and these reach the button
 * through the rest props. What is written after the spread cannot be replaced by them.
 */
function Chip({ question, ...rest }: { question: RecreateQuestion } & ComponentProps<'button'>) {
  const chosen = useSetup((setup) => chosenOption(question, setup.answers));
  // The chip has little room, so “Wide, like the reference” becomes “Wide” here; the menu keeps
  // the whole label.
  const name = chosen.label.replace(', like the reference', '');
  return (
    <button
      type="button"
      {...rest}
      data-setup-chip={question.id}
      aria-label={`${question.header}: ${name}`}
      className="flex h-control items-center gap-[5px] rounded-control px-1.5 text-tool font-medium whitespace-nowrap text-ink-2 -outline-offset-2 transition-colors hover:bg-hover hover:text-ink data-popup-open:bg-hover"
    >
      <Icon name={signOf(question, chosen.value)} size={15} />
      {name}
    </button>
  );
}

/**
 * Takes the question first and gives back the handler for the popup. Closing reports nothing.
 */
const count = (question: RecreateQuestion) => (open: boolean) => {
  if (open) track(`reference_video_setup_step:${question.id}`);
};

/**
 * Missing parts are filtered out before joining, so an option without credits, or with 0, shows
 * its description without a dangling dot.
 */
function OptionWords({ credits, description, label }: RecreateOption) {
  const unit = usePriceUnit();
  return (
    <span className="py-1 whitespace-normal">
      <b className="block font-strong">{label}</b>
      <span className="figures text-ink-2">
        {[description, credits && costWords(credits, unit)].filter(Boolean).join(' · ')}
      </span>
    </span>
  );
}

/**
 * The marked option comes from chosenOption and not from the raw answers, so the menu and the chip
 * show the same one.
 */
function MenuChip({ onPick, question }: ChipProps) {
  const answers = useSetup((setup) => setup.answers);
  return (
    <DropdownMenu
      side="top"
      aria-label={question.question}
      className="max-w-[340px]"
      onOpenChange={count(question)}
      trigger={<Chip question={question} />}
    >
      <MenuRadioGroup
        label={question.question}
        value={chosenOption(question, answers).value}
        onChange={onPick}
        options={question.options.map((option) => ({ value: option.value, label: <OptionWords {...option} /> }))}
      />
    </DropdownMenu>
  );
}

/** Kinds of voices, and below them every voice by itself, to be heard. */
function VoiceChip({ onPick, question }: ChipProps) {
  const { answers, voice } = useSetup();
  // Held here and not left to the popover, because a pick has to close it too.
  const [open, setOpen] = useState(false);
  const chosen = chosenOption(question, answers).value;
  const pick = (value: string) => {
    onPick(value);
    setOpen(false);
  };
  // The option “picked” is left out of the buttons, since the list of voices below stands for it.
  return (
    <Popover
      side="top"
      align="start"
      open={open}
      onOpenChange={(next) => {
        setOpen(next);
        count(question)(next);
      }}
      aria-label={question.question}
      className="flex max-h-[420px] w-[300px] flex-col p-1.5!"
      trigger={<Chip question={question} />}
    >
      <p className="px-2 py-1 text-ink-3">{question.question}</p>
      {question.options
        .filter(({ value }) => value !== 'picked')
        .map((option) => (
          <button
            key={option.value}
            type="button"
            aria-pressed={option.value === chosen}
            onClick={() => pick(option.value)}
            className="flex flex-none items-center gap-2 rounded-control px-2 text-left hover:bg-hover"
          >
            <span className="w-[15px] flex-none">{option.value === chosen && <Icon name="check" size={15} />}</span>
            <OptionWords {...option} />
          </button>
        ))}
      <div className="mt-1 flex min-h-0 flex-1 flex-col border-t border-line pt-1.5">
        <Voices
          chosen={chosen === 'picked' ? voice?.id : undefined}
          onPick={({ name, voice_id: id }) => {
            // The voice is stored before the answer becomes “picked”, so that answer does not
            // point to a voice that is not there yet. When a kind is chosen later the voice stays
            // stored, but the list no longer marks it.
            setupActions.change({ voice: { id, name } });
            pick('picked');
          }}
        />
      </div>
    </Popover>
  );
}

/** What it comes to, beside the button that begins the film; pressed, it tells of what. */
export function SetupSum({ questions }: { questions: readonly RecreateQuestion[] }) {
  const setup = useSetup();
  const kit = useChosenKit(null);
  const unit = usePriceUnit();
  // The button shows the sum, the line at the foot the parts. With 100 for the model and 20 for
  // images it says about 120, then 100 at list price plus 20 for pictures. With 0 and 20 only the
  // pictures are named, and with nothing to pay the button reads “The plan”.
  const { images, model } = costOf(setup, questions);
  const sum = images + model;
  const made = questions.find(({ id }) => id === 'model');
  return (
    <Popover
      side="top"
      align="end"
      aria-label="Here’s the plan"
      className="flex w-[300px] flex-col gap-1.5"
      onOpenChange={(open) => open && track('reference_video_setup_step:review')}
      trigger={
        <Button kind="plain" size="tool" className="figures font-normal! text-ink-2!">
          {sum > 0 ? `About ${costWords(sum, unit)}` : 'The plan'}
        </Button>
      }
    >
      <b className="font-strong">Here&apos;s the plan</b>
      <dl className="grid grid-cols-[76px_1fr] gap-x-2 gap-y-1">
        {questions.map((question) => (
          <Row key={question.id} name={question.header}>
            {chosenOption(question, setup.answers).label}
          </Row>
        ))}
        {kit && <Row name="Brand kit">{kit.name}</Row>}
      </dl>
      <p className="figures border-t border-line pt-1.5 text-ink-2">
        {made && model > 0
          ? `${costWords(model, unit)} at list price${images > 0 ? ` · plus ${costWords(images, unit)} for pictures` : ''}`
          : images > 0
            ? `Paid: ${costWords(images, unit)} at list price`
            : 'No paid video. Zibbo asks before anything paid'}
      </p>
    </Popover>
  );
}

/**
 * A fragment, so that name and value are cells of the two-column grid themselves; a wrapper would
 * squeeze both into one column.
 */
const Row = ({ children, name }: { name: string; children: string }) => (
  <>
    <dt className="text-ink-3">{name}</dt>
    <dd>{children}</dd>
  </>
);

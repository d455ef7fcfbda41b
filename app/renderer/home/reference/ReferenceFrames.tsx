/*
 * Shows the reference as a strip of pictures, one for each thing that can be swapped, with a line
 * below on how the reading went. The slots come from the reading, and a moment is worked out for
 * each so that a frame of the video can stand for it. Pressing a picture opens the editor for that
 * slot, while the swaps and the messages about missing ones come from the setup store. Facts
 * learned while grabbing the frames go into that store as well, where other parts, such as the
 * looks of a presenter, read the shape.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { Shimmer } from '@vantora/kit/marks/Shimmer.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { useEffect } from 'react';
import { askForKey, retryReading, type SourceReading } from './readings.ts';
import { useFrames } from './grabFrames.ts';
import { nameOfFile, slotsOf, type Swap, type SwapSlot } from './setup.ts';
import { useSetup } from './setupStore.ts';
import { SwapEditor } from './SwapEditor.tsx';
import type { ShownSource } from './useSource.ts';

/**
 * Four columns fill the width exactly: three gaps of 3px make 9px, and a quarter of that, 2.25px,
 * comes off each. Further slots scroll sideways.
 */
const strip =
  'grid flex-none auto-cols-[calc(25%-2.25px)] grid-flow-col gap-[3px] overflow-x-auto rounded-[9px] [scrollbar-width:thin]';

/** The reference by its pictures: each stands for something that can be the person's own. */
export function ReferenceFrames({ found, shown }: { found: SourceReading; shown: ShownSource }) {
  const { source, missing, swaps } = useSetup();
  const slots = slotsOf(found.reading);
  // The middle of the first span in which the thing is seen, so [4, 10] gives 7; without a span,
  // the slot's own start. The order must stay that of slots, since the frames are matched to them
  // by index.
  const moments = slots.map(({ from_s: first, times: [span] }) => (span ? (span[0] + span[1]) / 2 : first));
  const grabbed = useFrames(shown.address, moments);
  // Keeps null apart from undefined, which grabbed?.frames would not: for a null grabbed it would
  // give undefined. Without slots, null leaves only the words, while undefined shows shimmering
  // places.
  const frames = grabbed && grabbed.frames;
  const facts = grabbed?.facts;
  // Waits for facts to exist, so a video already in the store is not overwritten with nothing.
  useEffect(() => {
    if (facts) useSetup.setState({ video: facts });
  }, [facts]);
  // No address, or neither frames nor slots: there is no picture to draw, so only the state of the
  // reading is told.
  if (shown.address === null || (frames === null && slots.length === 0)) return <Said found={found} />;
  return (
    <div className="flex flex-none flex-col gap-2">
      {slots.length > 0 ? (
        <ul aria-label="What to swap" className={strip}>
          {slots.map((slot, at) => (
            <li key={slot.key} className="min-w-0">
              <Slot
                slot={slot}
                picture={frames?.[at]?.src ?? shown.still}
                swap={swaps[slot.key]}
                message={missing.get(slot.key)}
              />
            </li>
          ))}
        </ul>
      ) : (
        <div aria-hidden className={strip}>
          {frames
            ? frames.slice(0, 4).map(({ at, src }) => <Picture key={at} src={src} />)
            : [0, 1, 2, 3].map((place) => <Shimmer key={place} className="aspect-16/10 rounded-[3px]" />)}
        </div>
      )}
      {source && <Said found={found} />}
    </div>
  );
}

/**
 * Without a src the tinted box still keeps its shape, so the strip does not jump when a frame
 * arrives.
 */
const Picture = ({ src }: { src: string | undefined }) => (
  <span className="block aspect-16/10 overflow-hidden rounded-[3px] bg-sunk">
    {src && <img src={src} alt="" draggable={false} className="size-full object-cover" />}
  </span>
);

/**
 * Undefined means that nothing has been decided, and the slot then says so. An upload without a
 * file does count as a decision, whereas typed text of spaces alone does not.
 */
const inWords = (swap: Swap | undefined): string | undefined => {
  if (swap?.how === 'upload') return swap.file ? nameOfFile(swap.file.path) : 'No file yet';
  if (swap?.how === 'type') return swap.text.trim() ? `“${swap.text.trim()}”` : undefined;
  return swap && 'A new picture';
};

interface SlotProps {
  slot: SwapSlot;
  picture: string | undefined;
  swap: Swap | undefined;
  message: string | undefined;
}

/**
 * A message takes the place of the choice in the spoken label and sets the waiting colour, but the
 * visible words remain those of the choice. Only the first letter of the label is lowered: "Main
 * Title" reads "for main Title".
 */
function Slot({ message, picture, slot, swap }: SlotProps) {
  const chosen = inWords(swap);
  return (
    <Popover
      align="start"
      aria-label={slot.label}
      className="flex w-[264px] flex-col gap-2"
      trigger={
        <button
          type="button"
          data-swap-slot={slot.key}
          aria-label={`${slot.label}: ${message ?? chosen ?? 'Zibbo’s call'}`}
          className="group block w-full rounded-[3px] pb-0.5 text-left text-micro leading-[15px] text-ink-3 -outline-offset-2"
        >
          <span className="mb-[5px] block rounded-[3px] inset-ring-ink group-hover:brightness-105">
            <Picture src={picture} />
          </span>
          <b
            className={`block truncate ${message ? 'font-strong text-waiting' : chosen ? 'font-strong text-ink' : 'font-normal text-ink-2'}`}
          >
            {chosen ?? 'Zibbo’s call'}
          </b>
          <span className="block truncate">for {slot.label.charAt(0).toLowerCase() + slot.label.slice(1)}</span>
        </button>
      }
    >
      <SwapEditor slot={slot} picture={picture} swap={swap} message={message} />
    </Popover>
  );
}

/** How the reading goes, and what to do where it does not. */
function Said({ found: { failure, reading, state } }: { found: SourceReading }) {
  // Expects a source in the store, since both asking for the key and trying again are about that
  // source.
  const source = useSetup((setup) => setup.source)!;
  // The order of these checks matters: a needed key comes first, then a reading under way, then
  // the failures, and the title last.
  if (state === 'needs-key')
    return (
      <Button kind="line" size="tool" className="self-start" onClick={() => askForKey(source)}>
        Add your Zentrik API key to read this video
      </Button>
    );
  // While checking, a reading that is already there stays in view instead of giving way to this
  // line.
  if (state === 'reading' || (state === 'checking' && !reading))
    return (
      <p role="status" className="flex items-center gap-2 text-read text-ink-2">
        <LiveDiamond />
        Looking for what can be yours
      </p>
    );
  // Offers no retry, as the same file would be just as big the next time.
  if (failure === 'big')
    return (
      <p className="text-read text-ink-2">
        Gemini reads videos up to 32 MB, and this one is bigger, so there&apos;s nothing to swap here. Zibbo still
        copies its style.
      </p>
    );
  // A failure counts here only when there is nothing to swap; a reading that has inputs still
  // shows its title below.
  if (failure && !reading?.inputs.length)
    return (
      <p className="text-read text-ink-2">
        Gemini couldn&apos;t read this video, so there&apos;s nothing to swap yet.{' '}
        <TextButton onClick={() => void retryReading(source)}>Retry</TextButton>
      </p>
    );
  return reading ? (
    <p data-reference-title className="flex items-center gap-1.5 text-tool text-ink-3">
      <Icon name="check" size={13} />
      <span className="min-w-0 truncate">Gemini 3.8 analyzer: {reading.title}</span>
    </p>
  ) : null;
}

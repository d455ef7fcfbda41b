/*
 * Words the setup as a sentence whose grey words are buttons. The first opens a menu of lanes and
 * writes the pick to the setup store. The reference and the camera word set which word is open,
 * and ReferenceSide reads that to choose what stands beside the sheet. The camera part is there
 * only when the lane and the facts need somebody on camera; OnCamera finds its words, and Word
 * draws all three alike.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import type { ComponentProps, ReactNode } from 'react';
import { useFace } from '../../making/presenters/usePresenters.ts';
import { laneOf, needsCamera, type Lane, type Setup, type SourceFacts, stillNeedsLook } from './setup.ts';
import { setupActions, useSetup } from './setupStore.ts';
import type { ShownSource } from './useSource.ts';

/**
 * The order of the keys is the order in the menu.
 */
const lanes: Record<Lane, { words: string; line: string }> = {
  copy: { words: 'Cut like', line: 'Its cuts, captions and effects, on your takes' },
  motion: { words: 'Move like', line: 'Its motion, made new with your things' },
  series: { words: 'Go on from', line: 'The next episode of a series' },
};

/** The beginning of what the person would say; its grey words can be something else. The rest is written below. */
export function SetupSentence({ facts, shown }: { facts: SourceFacts; shown: ShownSource }) {
  const setup = useSetup();
  const { missing, open, video } = setup;
  const lane = laneOf(setup, facts);
  // A series is offered only when the facts know of one. Object.keys gives plain strings, hence
  // the cast.
  const offered = (Object.keys(lanes) as Lane[]).filter((one) => one !== 'series' || facts.series);
  // Any one of these four gaps tints the camera word, as all of them are settled on the camera
  // side.
  const lacks = ['camera', 'takes', 'avatar', 'presenter'].some((field) => missing.has(field));
  // The length that comes with an example wins over the measured one, which is there only after
  // the preview has loaded its metadata.
  const length = clockDuration(shown.example?.seconds ?? video?.seconds);
  // The name of the reference works in two steps: the first press opens it, and a press while it
  // is open goes on to seek another.
  return (
    <p data-setup-sentence className="flex-none px-1.5 pt-3.5 text-prompt leading-[1.7]">
      <DropdownMenu aria-label="What to copy" className="w-[300px]" trigger={<Word>{lanes[lane].words}</Word>}>
        <MenuRadioGroup
          value={lane}
          onChange={(next) => setupActions.change({ lane: next })}
          options={offered.map((value) => ({
            value,
            label: (
              <span className="py-1.5 whitespace-normal">
                <b className="block font-strong">{lanes[value].words}</b>
                <span className="text-ink-2">{lanes[value].line}</span>
              </span>
            ),
          }))}
        />
      </DropdownMenu>{' '}
      <Word
        isOpen={open === 'reference'}
        aria-label={`Change reference: ${shown.name}`}
        onClick={() => (open === 'reference' ? setupActions.seekAnother() : useSetup.setState({ open: 'reference' }))}
      >
        {shown.still && (
          <img src={shown.still} alt="" className="mr-1 inline-block h-4 w-6 rounded-[3px] object-cover align-[-2px]" />
        )}
        <span className="inline-block max-w-44 truncate align-bottom">{shown.name}</span>
        {length && <span className="figures ml-1 text-read text-ink-3 in-data-open:text-inherit">{length}</span>}
      </Word>
      {needsCamera(lane, facts) && (
        <>
          , with{' '}
          <Word isOpen={open === 'camera'} lacks={lacks} onClick={() => useSetup.setState({ open: 'camera' })}>
            <OnCamera setup={setup} />
          </Word>{' '}
          on camera
        </>
      )}
      .
    </p>
  );
}

/**
 * Says “someone” until the chosen way has what it needs: an image for a photo, or else a
 * presenter. Own takes are counted from two up, so 3 give “my 3 takes”, while 0 and 1 both give
 * “my take”. The dots after a presenter’s name show that a look is still to be settled.
 */
function OnCamera({ setup: { avatarFrom, avatarImages, camera, presenter, takes } }: { setup: Setup }) {
  if (camera === 'copy') return takes.length > 1 ? `my ${takes.length} takes` : 'my take';
  if (camera !== 'avatar') return 'someone';
  if (avatarFrom === 'photo') return avatarImages.length > 0 ? 'who is in my photo' : 'someone';
  if (!presenter) return 'someone';
  return (
    <>
      <Face id={presenter.id} look={presenter.look?.id} />
      {presenter.name}
      {stillNeedsLook(presenter) ? ' …' : ''}
    </>
  );
}

/**
 * A component of its own because OnCamera returns early, and a hook may not come after that. Until
 * there is a face, the name stands alone.
 */
function Face({ id, look }: { id: string; look: string | undefined }) {
  const face = useFace(id, look);
  return face ? (
    <img src={face} alt="" className="mr-1 inline-block size-[18px] rounded-[4px] object-cover align-[-4px]" />
  ) : null;
}

interface WordProps extends ComponentProps<'button'> {
  isOpen?: boolean;
  /** The film cannot begin before it is something else. */
  lacks?: boolean;
  children: ReactNode;
}

/**
 * False becomes undefined so that the attribute is gone altogether; styles that ask for data-open
 * match its mere presence. A lack outranks being open, so a word that holds up the film keeps its
 * waiting colour. The menu’s trigger props come in through the rest props.
 */
function Word({ children, isOpen = false, lacks = false, ...rest }: WordProps) {
  return (
    <button
      type="button"
      aria-pressed={isOpen || undefined}
      {...rest}
      data-open={isOpen || undefined}
      className={classNames(
        'group rounded-control px-[7px] leading-[1.42] transition-colors',
        lacks
          ? 'bg-waiting-soft text-waiting'
          : isOpen
            ? 'bg-solid text-on-solid'
            : 'bg-hover text-ink hover:bg-press data-popup-open:bg-solid data-popup-open:text-on-solid',
      )}
    >
      {children}
      <Icon name="chevronDown" size={11} className="ml-1 inline opacity-70" />
    </button>
  );
}

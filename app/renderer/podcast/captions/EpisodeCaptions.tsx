/*
 * Lets one caption look, and colours over it, be chosen for the whole episode. What is chosen is
 * read from the episode's status, but a fresh pick lies over it until its writing has ended. Picks
 * from the style grid and from the colour controls run through the same `pick`, which writes one
 * at a time. A pick in the grid passes a style alone, so colours picked over the former look fall
 * away; a colour pick passes the other choices along.
 */
import { Radio } from '@base-ui/react/radio';
import { RadioGroup } from '@base-ui/react/radio-group';
import { SearchField } from '@vantora/kit/controls/SearchField.tsx';
import { FilterChips } from '@vantora/kit/pieces/FilterChips.tsx';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import type { CaptionLook } from '@vantora/studio-contracts/bridge/areas/captions.ts';
import type { EpisodeCaptions as Captions } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useRef, useState } from 'react';
import { useChosenKit } from '../../composer/neighbours.ts';
import { failureSentence } from '../../frame/reports.ts';
import { Fold } from '../made/Fold.tsx';
import { keepAnswer, untilIdle, type DoneStatus } from '../podcastStore.ts';
import { Problem } from '../Told.tsx';
import { useStills } from '../who/stills.ts';
import { CaptionColour } from './CaptionColour.tsx';
import { coloursIn, episodeCaptions, hasHighlight, useCaptionLooks } from './captionLooks.ts';
import { CaptionSample } from './CaptionSample.tsx';

interface EpisodeCaptionsProps {
  project: Folder;
  status: DoneStatus;
}

/** The last pick holds at once, and is written when the one before it is. */
function useCaptionPick({ project, status }: EpisodeCaptionsProps) {
  const [picked, setPicked] = useState<Captions>();
  const [problem, setProblem] = useState<string | null>(null);
  // The newest pick that has not been sent. It is a ref because the loop of an earlier call must
  // see what a later call puts here; state would still be that of the older render.
  const next = useRef<Captions>(undefined);
  const isWriting = useRef(false);
  async function pick(captions: Captions) {
    next.current = captions;
    setPicked(captions);
    // The loop that is already running takes up `next` when it comes round, so a second one would
    // only write beside it.
    if (isWriting.current) return;
    isWriting.current = true;
    setProblem(null);
    try {
      // Picks made during a write replace each other. If A is being written while B and then C are
      // picked, the next round finds C, and B is not sent.
      while (next.current) {
        await untilIdle(project);
        // Taken only after the wait, so a pick made while the project was busy still replaces the
        // one that began it. Emptied before the write, so that anything found here afterwards is
        // newer.
        const now: Captions = next.current;
        next.current = undefined;
        await keepAnswer(project, desktop.podcast.captionPick(project, now));
      }
    } catch (failure) {
      // A pick that was waiting is given up together with the one that failed. Left here, it would
      // stay behind with no loop to send it.
      next.current = undefined;
      setProblem(failureSentence(failure));
    }
    // Both are reached after success and failure alike. Without the first, later picks would be
    // kept and not written; the second hands the display back to the status, which after a failure
    // still has the former captions.
    isWriting.current = false;
    setPicked(undefined);
  }
  return { captions: picked ?? episodeCaptions(status.captionPick), pick, problem };
}

/** One look for the words of everybody; speakers can have their own beside it. */
export function EpisodeCaptions({ project, status }: EpisodeCaptionsProps) {
  const { captions, pick, problem } = useCaptionPick({ project, status });
  const looks = useCaptionLooks();
  // Undefined until the looks are there, or when none has this id. The fold then shows the bare id
  // as its summary, and the style sheet is left out.
  const look = looks.find(({ id }) => id === captions.style);
  return (
    <Fold title="Caption style" summary={look?.title ?? captions.style}>
      <div className="pb-3">
        {look && <StyleSheet project={project} status={status} look={look} captions={captions} onPick={pick} />}
        <Problem>{problem}</Problem>
        <Styles looks={looks} chosen={captions.style} onPick={(style) => void pick({ style })} />
      </div>
    </Fold>
  );
}

interface StyleSheetProps extends EpisodeCaptionsProps {
  look: CaptionLook;
  captions: Captions;
  onPick: (captions: Captions) => Promise<void>;
}

function StyleSheet({ captions, look, onPick, project, status }: StyleSheetProps) {
  const { pictures } = useStills(project);
  const kit = useChosenKit(project);
  const brand = kit?.colours.map(({ hex }) => hex) ?? [];
  // Prefers the camera of the first row that is not wide, and takes the first row when all are
  // wide.
  const still = pictures[(status.rows.find(({ wide }) => !wide) ?? status.rows[0])?.camera ?? ''];
  // The look's ready picture is used only while no colour is picked, since it can't show other
  // colours. After a pick, or without such a picture, the words are drawn over the still.
  const isOwn = captions.text === undefined && captions.highlight === undefined;
  const { when } = look.facets;
  // A look whose text and highlight are the same has one colour, so it gets one control. The key
  // of each control holds the look's id: another look begins with new controls, and a wheel turn
  // still waiting for the former look is dropped.
  const channels = hasHighlight(look) ? (['text', 'highlight'] as const) : (['text'] as const);
  return (
    <section aria-label="Style">
      <PictureTile src={still} className="mb-2 aspect-video">
        {isOwn && look.picture ? (
          <img alt="" src={look.picture} draggable={false} className="absolute inset-0 size-full object-cover" />
        ) : (
          <span className="absolute inset-x-0 bottom-3 flex justify-center">
            <CaptionSample {...coloursIn(look, captions)} />
          </span>
        )}
      </PictureTile>
      <b data-caption-sheet-title className="block font-strong">
        {look.title}
      </b>
      <p className="text-ink-2">{look.looks}</p>
      {typeof when === 'string' && <p className="text-ink-3">{when}</p>}
      {channels.map((channel) => (
        <CaptionColour
          key={`${look.id} ${channel}`}
          channel={channel}
          own={look.own[channel]}
          picked={captions[channel]}
          brand={brand}
          onPick={(colour) => {
            // The channel is taken out first, so that going back to the look's own leaves no key
            // behind. From a style with text '#ff0000' and highlight '#00ff00', undefined for the
            // text leaves the style and the highlight.
            const { [channel]: _before, ...others } = captions;
            void onPick({ ...others, ...(colour !== undefined && { [channel]: colour }) });
          }}
        />
      ))}
    </section>
  );
}

/**
 * The chip that filters nothing. It shares the id space of the tags, so no tag may have the same
 * value.
 */
const all = '';

/**
 * Search and tag narrow only what is shown here; the chosen style is the parent's and stays chosen
 * even when its tile is filtered out.
 */
function Styles({
  chosen,
  looks,
  onPick,
}: {
  looks: readonly CaptionLook[];
  chosen: string;
  onPick: (style: string) => void;
}) {
  const [query, setQuery] = useState('');
  const [tag, setTag] = useState(all);
  const wanted = query.trim().toLowerCase();
  // Tags come in the order in which the looks first name them. Their counts below are taken over
  // all looks, so typing in the search does not change them.
  const tags = [...new Set(looks.flatMap((look) => look.tags))];
  // A look must pass both the tag and the search. The search runs over title, description and tags
  // joined into one text, so a word from any of them finds it, and a blank query lets everything
  // through.
  const shown = looks
    .filter((look) => tag === all || look.tags.includes(tag))
    .filter((look) => [look.title, look.looks, ...look.tags].join(' ').toLowerCase().includes(wanted));
  return (
    <>
      <SearchField
        size="tool"
        aria-label="Search styles"
        placeholder={`Search ${looks.length} styles`}
        value={query}
        onSearch={setQuery}
        className="mt-4 mb-1"
      />
      <FilterChips
        label="Filter styles"
        chosen={tag}
        onChoose={setTag}
        chips={[
          { id: all, title: 'All', count: looks.length },
          ...tags.map((id) => ({
            id,
            title: id[0]!.toUpperCase() + id.slice(1),
            count: looks.filter((look) => look.tags.includes(id)).length,
          })),
        ]}
      />
      <RadioGroup
        aria-label="Caption style"
        value={chosen}
        onValueChange={(style) => onPick(style as string)}
        className="grid grid-cols-3 gap-1.5 pt-1.5"
      >
        {shown.map(({ id, looks: words, own, picture, title }) => (
          <Radio.Root
            key={id}
            value={id}
            title={words}
            data-caption-tile={id}
            className="group/style min-w-0 rounded-control text-left text-ink-2 transition-colors hover:text-ink data-checked:text-ink"
          >
            <PictureTile
              src={picture}
              className="mb-[3px] grid aspect-16/10 place-items-center rounded-control! bg-[#4a453f]! group-data-checked/style:outline-2 group-data-checked/style:outline-offset-[1.5px] group-data-checked/style:outline-ink"
            >
              {!picture && <span style={{ color: own.highlight }}>Aa</span>}
            </PictureTile>
            <span className="block truncate">{title}</span>
          </Radio.Root>
        ))}
      </RadioGroup>
      {shown.length === 0 && looks.length > 0 && <p className="text-ink-3">No style matches “{query}”.</p>}
    </>
  );
}

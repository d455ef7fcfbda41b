/*
 * Offers ideas for a next video in a project that is still blank, and fills the composer with the
 * one that is picked. `nextVideoIdeas` works them out from the recent projects; the first offer
 * made is then held in state, so the list does not change under the person's hand. Picking an idea
 * or writing something else declines the offer through the project's store, after which `children`
 * stand in its place.
 */
import { Count } from '@vantora/kit/marks/Count.tsx';
import { Shimmer } from '@vantora/kit/marks/Shimmer.tsx';
import { Zibbo } from '@vantora/kit/marks/Zibbo.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState, type ReactNode } from 'react';
import { useStore } from 'zustand';
import { draftOf, isEmptyDraft } from '../../composer/draft/draftStore.ts';
import { focusComposer } from '../../composer/draft/inlineComposer.ts';
import { neighbour } from '../../composer/neighbours.ts';
import { withTokens } from '../../composer/references/promptReference.ts';
import { flagOn, useFlag } from '../../frame/flags.ts';
import { ProjectPicture } from '../../frame/project/ProjectPicture.tsx';
import { useRecentProjects } from '../../frame/project/recentProjects.ts';
import { track } from '../../frame/reports.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { declinedOffers } from '../declinedOffers.ts';
import { mergedIdeaPrompt, nextVideoIdeas, sourceToken, type Idea, type IdeasAnswer } from './nextVideoIdeas.ts';
import { useKeyPicks } from './useKeyPicks.ts';

type Offer = Exclude<IdeasAnswer, string>;

const decline = (project: Folder) => declinedOffers.storeOf(project).setState({ ideas: true });

/** In the empty chat of a project that has no film yet; `children` stand there when there is nothing to offer. */
export function NextVideoIdeas({ children, project }: { project: Folder; children: ReactNode }) {
  // `at` tells whether the recent projects are still loading; until they are there, no answer can
  // be trusted to be final.
  const { at, projects } = useRecentProjects();
  const isEmpty = useStore(draftOf(project), isEmptyDraft);
  const hasFilm = useStudio(({ elements }) => elements.length > 0);
  const isDeclined = useStore(declinedOffers.storeOf(project), ({ ideas }) => ideas);
  const isOn = useFlag('desktop-zibbo-next-video');
  // A project that is not among the recent ones counts as having no poster, so then the open film
  // alone decides.
  const isBlank = !projects.find(({ path }) => path === project)?.posterPath && !hasFilm;
  const [shown, setShown] = useState<Offer>();
  // The held offer lasts as long as each project it draws on is still listed. Once one is gone,
  // the ideas are worked out anew.
  const stands = shown?.ideas.every(({ from }) => projects.some(({ path }) => path === from.path));
  const found = () => (at === 'loading' ? 'not-ready' : nextVideoIdeas(projects, project));
  const answer = !isOn || isDeclined || !isBlank ? 'nothing' : stands ? shown! : found();
  const offer = typeof answer === 'object' ? answer : undefined;
  // Setting state while drawing makes React draw again at once. On that pass `answer` is the held
  // offer itself, so the comparison stops the loop.
  if (offer && isEmpty && offer !== shown) setShown(offer);

  // Counts an offer once, as `shown` changes only when another offer takes its place.
  useEffect(() => shown && track(`zibbo_next_video_shown:${shown.ideas.length}`), [shown]);
  // A draft that is no longer empty while an offer stands means the person went their own way. The
  // offer is declined for good measure in the store, so emptying the draft does not bring it back.
  useEffect(() => {
    if (!offer || isEmpty) return;
    if (shown) track('zibbo_next_video_action:dismissed:none');
    decline(project);
  }, [isEmpty, offer, project, shown]);

  function pick(idea: Idea, place: number) {
    track(`zibbo_next_video_action:pressed:${place}`);
    // Declining before the words go in takes the offer away, so the effect above finds none and
    // does not count the pick as a dismissal too.
    decline(project);
    // Without a neighbour to name moments, the merged request simply has no story beats. With the
    // flag off, the draft gets only the idea's title and the token of its source.
    const words = flagOn('desktop-zibbo-suggest-merged')
      ? mergedIdeaPrompt(idea, neighbour('ideas')?.moments() ?? [])
      : withTokens(idea.idea, [sourceToken(idea)]);
    draftOf(project).setState({ words });
    focusComposer();
  }
  // Someone already writing gets `children` rather than a placeholder.
  if (answer === 'not-ready' && isEmpty) return <IdeasLoading />;
  return offer && isEmpty ? <IdeaList offer={offer} onPick={pick} /> : children;
}

function IdeasLoading() {
  return (
    <div aria-hidden data-ideas-loading className="flex flex-col gap-3">
      {['w-4/5', 'w-3/5', 'w-2/3'].map((width) => (
        <Shimmer key={width} className={`h-7 rounded-control ${width}`} />
      ))}
    </div>
  );
}

function IdeaList({ offer: { ideas, lead }, onPick }: { offer: Offer; onPick: (idea: Idea, place: number) => void }) {
  const list = useRef<HTMLElement>(null);
  // Places count from 0 here and in `onPick`, while the rows show and announce them from 1.
  useKeyPicks(list, ideas.length, (place) => onPick(ideas[place]!, place));
  return (
    <section ref={list} aria-label="Ideas for the next video" data-next-video className="flex flex-col gap-2 text-read">
      <p className="flex items-center gap-2">
        <Zibbo size={30} />
        {lead}
      </p>
      <div className="-mx-1.5">
        {ideas.map((idea, place) => (
          <button
            key={idea.idea + idea.from.path}
            type="button"
            aria-keyshortcuts={`${place + 1}`}
            onClick={() => onPick(idea, place)}
            className="flex w-full items-center gap-2.5 rounded-[7px] p-1.5 text-left transition-colors hover:bg-hover active:bg-press"
          >
            <ProjectPicture project={idea.from} />
            <span className="min-w-0 flex-1">
              <span className="block truncate font-strong">{idea.idea}</span>
              <span className="block truncate text-tool text-ink-3">{idea.why}</span>
            </span>
            <Count>{place + 1}</Count>
          </button>
        ))}
      </div>
    </section>
  );
}

/*
 * Draws the episode's column from one page of the podcast store. The status and the step are
 * derived from that page, and together they choose the title, the view below it and the moment
 * when focus moves. `View` turns the pair into a single view, and the scrolling area is keyed by
 * the same pair, so it is built anew whenever either changes. Closing writes `closed` to the store
 * before the parent is told.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { PodcastStatus } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef } from 'react';
import { useNow } from '../frame/useNow.ts';
import { useOpenedByKey } from '../studio/layout/sideColumn.ts';
import { ColumnMenu } from './ColumnMenu.tsx';
import { columnStep, shownStatus } from './columnStep.ts';
import { CutQuestion } from './cut/CutQuestion.tsx';
import { FootagePrep } from './cut/FootagePrep.tsx';
import { columnHead } from './lines/columnLine.ts';
import { MadeEpisode } from './made/MadeEpisode.tsx';
import { changePodcast, usePodcast } from './podcastStore.ts';
import { RunView } from './run/RunView.tsx';
import { StartProblemNote, StartView } from './run/StartView.tsx';
import { StoppedView } from './run/StoppedView.tsx';
import { picturesOf, useReadStills } from './who/stills.ts';
import { VoiceQuestion } from './who/VoiceQuestion.tsx';
import { WhoQuestion } from './who/WhoQuestion.tsx';

/** From the recording to the episode: what is being done, the one question that is next, or what came of it. */
export function EpisodeColumn({
  onClose,
  project: { path: project },
}: {
  project: RecentProject;
  onClose: () => void;
}) {
  const page = usePodcast(project, (all) => all);
  const status = shownStatus(page);
  const step = columnStep(page);
  const isUndone = page.result?.ok === true && 'undone' in page.result;
  // The start that the progress reports wins; without one, the time noted in this page stands in,
  // so the clock can run before the first progress arrives.
  const since = (status.state === 'running' && status.progress?.since) || page.runsSince;
  const { figure, title } = columnHead(status, step, isUndone);
  // The hook is called in every state, with undefined where there are no pictures to read yet.
  useReadStills(project, status.state === 'done' ? picturesOf(status) : undefined);
  const heading = useFocusOfNewView(`${status.state} ${step}`);
  const close = () => {
    changePodcast(project, { closed: true });
    onClose();
  };
  return (
    <section
      aria-label="Episode"
      data-podcast-card={status.state}
      data-podcast-step={step}
      className="flex min-h-0 flex-1 flex-col text-tool"
      onKeyDown={(event) => {
        // React also passes up keys from popups that are children in its tree but lie elsewhere in
        // the document, such as an open menu. Those fail the `contains` test, and an input keeps
        // Escape for itself.
        const isOwn = event.currentTarget.contains(event.target as Node) && !(event.target as Element).matches('input');
        if (event.key !== 'Escape' || event.defaultPrevented || !isOwn) return;
        event.preventDefault();
        close();
      }}
    >
      <div className="flex min-h-[38px] flex-none items-center gap-0.5 pr-2.5 pl-3.5">
        <h2
          ref={heading}
          tabIndex={-1}
          className="cut-wide line-clamp-2 text-title font-title outline-none narrow:text-prompt"
        >
          {title}
        </h2>
        <span className="figures mr-auto flex-none pl-1.5 text-ink-3 empty:pl-0">
          {figure}
          {status.state === 'running' && since !== undefined && <Elapsed since={since} />}
        </span>
        <ColumnMenu project={project} status={status} step={step} />
        <IconButton
          size="tool"
          data-folds="episode"
          label="Close the episode’s column"
          shortcut={showCombo('Escape')}
          onClick={close}
        >
          <Icon name="close" size={15} />
        </IconButton>
      </div>
      {/* The next question begins at its top. */}
      <div key={`${status.state} ${step}`} className="min-h-0 flex-1 overflow-y-auto px-3.5 pt-1 pb-3">
        {status.state !== 'none' && <StartProblemNote project={project} />}
        <View project={project} status={status} step={step} />
      </div>
    </section>
  );
}

/**
 * Every status has its view, and only `done` looks at the step as well. A step without a question
 * of its own ends at the made episode.
 */
function View({
  project,
  status,
  step,
}: {
  project: Folder;
  status: PodcastStatus;
  step: ReturnType<typeof columnStep>;
}) {
  switch (status.state) {
    case 'none':
      return <StartView project={project} />;
    case 'running':
      return <RunView project={project} status={status} />;
    case 'failed':
    case 'interrupted':
      return <StoppedView project={project} status={status} />;
    case 'done': {
      // `again` tells the questions that an episode exists already, so that they are asked for a
      // new cut and not for the first.
      const parts = { project, status, again: status.episode !== undefined };
      // A question holds what the person has entered so far. Another project or recording folder
      // changes the key, and so begins with a fresh one.
      const key = `${project} ${status.folder}`;
      if (step === 'who') return <WhoQuestion key={key} {...parts} />;
      if (step === 'voices') return <VoiceQuestion key={key} {...parts} />;
      // Keyed by step, so going from `sound` to `color` mounts the view anew instead of carrying
      // its state over.
      if (step === 'sound' || step === 'color') return <FootagePrep key={step} {...parts} step={step} />;
      return step === 'cut' ? <CutQuestion key={key} {...parts} /> : <MadeEpisode key={key} {...parts} />;
    }
  }
}

/**
 * Milliseconds to seconds, and never below zero: from 10,000 to 75,000 gives 65, while a `since`
 * ahead of the present gives 0.
 */
const Elapsed = ({ since }: { since: Epoch }) => filmTime(Math.max(0, useNow() - since) / 1000, 0);

/** The button that led to the next view is gone, and the keys with it: they go on from the new view's title. */
function useFocusOfNewView(view: string) {
  const heading = useRef<HTMLHeadingElement>(null);
  // Begins with the first view, so mounting alone does not count as a change and leaves focus to
  // the effect for opening by key.
  const shown = useRef(view);
  const isByKey = useOpenedByKey('episode');
  useEffect(() => {
    if (isByKey) heading.current?.focus();
  }, [isByKey]);
  useEffect(() => {
    if (shown.current === view) return;
    shown.current = view;
    // When the focused button is removed, the browser falls back to the body. Focus that lies
    // anywhere else, for instance in a text field, is left there.
    if (document.activeElement === document.body) heading.current?.focus();
  }, [view]);
  return heading;
}
